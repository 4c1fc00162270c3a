#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/Bodies.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Cells without geometry, named by their vertices: "a" is a vertex, "ab" the edge from a to b, "abc" the face whose
// border runs from a over b to c.
class Net {
 public:
  ZEOCell* Get(const std::string& name) {
    if (const auto known = _cells.find(name); known != _cells.end()) return known->second;
    return _cells[name] = Make(name);
  }
  std::string GetName(const ZEOCell* cell) const {
    for (const auto& [name, known] : _cells) {
      if (known == cell) return name;
    }
    return "?";
  }

  support::Factory factory;

 private:
  ZEOCell* Make(const std::string& name) {
    if (name.size() == 1) return factory->CreateVertex();
    if (name.size() == 2) {
      ZEOEdge* edge = factory->CreateEdge();
      edge->SetVertex(static_cast<ZEOVertex&>(*Get(name.substr(0, 1))), 1);
      edge->SetVertex(static_cast<ZEOVertex&>(*Get(name.substr(1))), -1);
      return edge;
    }
    ZEOFace* face = factory->CreateFace();
    ZEOLoop* loop = factory->CreateLoop();
    for (std::size_t k = 0; k < name.size(); ++k) {
      const std::string there{name[k], name[(k + 1) % name.size()]}, back{there[1], there[0]};
      const bool isReversed = _cells.count(back) > 0;
      face->AddEdge(static_cast<ZEOEdge&>(*Get(isReversed ? back : there)), isReversed ? -1 : 1, *loop, nullptr);
    }
    face->AddDomain(*loop, ZEOLocationOuter);
    return face;
  }

  std::map<std::string, ZEOCell*> _cells;
};

// "+" and "-" before a name give an orientation. Cells without a sign can get either one.
std::unique_ptr<ZEOTopToolsCreateDomains> MakeCreator(Net& net, const std::string& text) {
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    const int given = word[0] == '+' ? 1 : word[0] == '-' ? -1 : 2;
    cells.Append(net.Get(given == 2 ? word : word.substr(1)));
    orientations.Append(given);
  }
  ZEOTopData topData;
  return std::unique_ptr<ZEOTopToolsCreateDomains>(
      ZEOCreateNewTopCreateDomains(net.factory.Get(), topData, cells, orientations));
}

// Lists domains with their cells and orientations. An "o" marks closed domains.
std::string Read(const Net& net, const ZEOListPtrZEODomain& domains) {
  std::string text;
  for (const ZEODomain* domain : domains) {
    const ZEOShell* shell = ZEOKVXCast<ZEOShell>(domain);
    const ZEOWire* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!text.empty()) text += " |";
    if ((shell && shell->IsClosed()) || (wire && wire->IsClosed())) text += " o";
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      text += (orientation == 1 ? " +" : " -") + net.GetName(cell);
    }
  }
  return text;
}

}  // namespace

TEST(CreateDomains, CellsThatHangTogetherMakeOneDomain) {
  const struct {
    const char *cells, *domains;
  } cases[] = {
      // A box with one face whose border runs the other way.
      {"-efgh abfe bcgf abcd daeh cdhg", " o -efgh -abfe -bcgf +abcd -daeh -cdhg"},
      // Two boxes with a common edge cg.
      {"abfe mlkc cdhg gnpi dcba efgh ckng bcgf klpn daeh lmip mcgi",
       " o +abfe +cdhg +dcba +efgh +bcgf +daeh | o +mlkc +gnpi +ckng +klpn +lmip +mcgi"},
      // Three faces on one edge, and one more beside the first.
      {"abc abd abe bcf", " +abc -bcf | +abd | +abe"},
      // A hexagon, of which one edge gives the orientation.
      {"cd ab fe -bc ed af", " o -cd -bc -ab +af +fe +ed"},
      // An open wire runs in the direction of the first cell, and begins at its free end.
      {"bc de ab cd", " +ab +bc +cd +de"},
      {"-bc de ab cd", " -de -cd -bc -ab"},
      // A star.
      {"ab bc bd", " +ab | +bc | +bd"},
      // A wire that is one closed edge.
      {"aa", " o +aa"},
      // Dimensions are kept apart, and each cell is used once.
      {"-a abc a bc", " +a | +abc | +bc"},
  };
  for (const auto& [cells, expected] : cases) {
    Net net;
    const auto creator = MakeCreator(net, cells);
    ASSERT_EQ(creator->Run(), 0) << cells;
    ZEOListPtrZEODomain created, inBody;
    creator->GetCreatedDomains(created);
    EXPECT_EQ(Read(net, created), expected) << cells;
    creator->GetResult()->GetDomains(inBody);
    EXPECT_EQ(inBody, created);
  }
}

TEST(CreateDomains, ContradictingOrientations) {
  const struct {
    const char* cells;
    int codes[2];  // by check option
  } cases[] = {
      {"+abc -bcf -cfg", {E_FAIL, 0}},
      {"+ab +bc +dc", {E_FAIL, 0}},
      {"acdb cefd ebaf", {E_FAIL, E_FAIL}},  // a Moebius strip
      {"+acdb +cefd -ebaf", {E_FAIL, 0}},    // the same strip with orientations that contradict at one edge
  };
  for (const auto& [cells, codes] : cases) {
    for (const int option : {0, 1}) {
      Net net;
      const auto creator = MakeCreator(net, cells);
      const int nbObjects = net.factory->GetNbObjects();
      creator->SetCheckOption(option);
      EXPECT_EQ(creator->Run(), codes[option]) << cells;
      EXPECT_EQ(creator->GetResult() != nullptr, codes[option] == 0);
      EXPECT_EQ(net.factory->GetNbObjects() > nbObjects, codes[option] == 0);
    }
  }
}

TEST(CreateDomains, EndWhereOrientationsContradict) {
  const struct {
    const char *cells, *expected;
  } cases[] = {{"+abc -bcf -cfg", " +abc -bcf | -cfg"}, {"+abc +bcf", " +abc | +bcf"}};
  for (const auto& [cells, expected] : cases) {
    Net net;
    const auto creator = MakeCreator(net, cells);
    creator->SetCheckOption(2);
    ASSERT_EQ(creator->Run(), 0) << cells;
    ZEOListPtrZEODomain created;
    creator->GetCreatedDomains(created);
    EXPECT_EQ(Read(net, created), expected) << cells;
  }
}

// Volumes in a row share faces. They make one lump if all are listed, but two without the middle one.
TEST(CreateDomains, VolumesThatTouchMakeOneLump) {
  Net net;
  const auto makeVolume = [&](const std::string& faces) {
    ZEOVolume* volume = net.factory->CreateVolume();
    ZEOShell* shell = net.factory->CreateShell();
    std::istringstream words(faces);
    for (std::string word; words >> word;) shell->AddCell(*net.Get(word.substr(1)), word[0] == '+' ? 1 : -1);
    volume->AddDomain(*shell, ZEOLocationOuter);
    return volume;
  };
  // Tetrahedra in a row, each sharing a face with the next one.
  ZEOVolume* first = makeVolume("+abc +adb +bdc +cda");
  ZEOVolume* middle = makeVolume("-bdc +bde +dce +cbe");
  ZEOVolume* last = makeVolume("-dce +dcf +cef +edf");
  for (const bool withMiddle : {true, false}) {
    ZEOListPtrZEOCell cells{last, first, nullptr};
    if (withMiddle) cells[3] = middle;
    ZEOBody* body = net.factory->CreateBody();
    ZEOListPtrZEODomain domains;
    ZEOTopData topData;
    const std::unique_ptr<ZEOTopToolsCreateDomains> creator(
        ZEOPQDCreateTopCreateDomains(body, cells, {1, -1, 2}, domains, topData));
    ASSERT_EQ(creator->Run(), 0);
    EXPECT_EQ(creator->GetResult(), body);
    EXPECT_EQ(domains.Size(), withMiddle ? 1 : 2);
    short orientation = 0;
    EXPECT_EQ(domains[1]->GetCell(1, &orientation), last);
    EXPECT_EQ(orientation, 1);
  }
}

TEST(CreateDomains, RefusedInput) {
  Net net;
  ZEOTopData topData;
  const ZEOListPtrZEOCell cells{net.Get("a"), net.Get("b")};
  EXPECT_EQ(ZEOCreateNewTopCreateDomains(net.factory.Get(), topData, {}, {}), nullptr);
  EXPECT_EQ(ZEOCreateNewTopCreateDomains(net.factory.Get(), topData, {nullptr}, {1}), nullptr);
  EXPECT_EQ(ZEOCreateNewTopCreateDomains(net.factory.Get(), topData, cells, {1}), nullptr);
  EXPECT_EQ(ZEOCreateNewTopCreateDomains(nullptr, topData, cells, {1, 1}), nullptr);
}
