/*
 * Checks the operator that cuts a body down to chosen cells, either by keeping them or by removing
 * them. The tests select cells by rank, run the operator through the fixture, and then compare the
 * resulting body and the journal, which tells what was kept, created or deleted. The journal is
 * read through the fixture's items, so it has to be examined before the next run. Other tests
 * cover orientations, a result whose walls can't be oriented consistently, and input that is
 * refused at creation or only at the run.
 */
#include "public/ZEOQDPolyExtractCellsTopOper.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

// Values of the operator's last argument. The type matters, because the same function also takes a
// list of orientations in that place.
constexpr unsigned char Remove = 0, Keep = 1;

class ExtractCells : public support::OperatorTest {
 protected:
  // Ranks count from 1, as in the lists of cells, and must not exceed the size of the list.
  static ZEOListPtrZEOCell Select(const ZEOListPtrZEOCell& cells, const std::vector<int>& ranks) {
    ZEOListPtrZEOCell selected;
    for (const int rank : ranks) selected.Append(cells[rank]);
    return selected;
  }
  // Returns the number of cells of this dimension that the journal reports with this type.
  int CountReported(int type, int dimension) const {
    int count = 0;
    for (const Item& item : GetItems()) {
      if (item.type != type) continue;
      // A deleted cell exists only in the source, so it is found among the first objects of its
      // item. Kept and created cells are found among the last ones. A cell that occurs in two
      // items counts twice.
      for (const ZEOGeometry* object : type == ZEOKVXJournal::Deletion ? item.firsts : item.lasts) {
        if (ZEOKVXCast<ZEOCell>(object)->GetDimension() == dimension) ++count;
      }
    }
    return count;
  }
};

TEST_F(ExtractCells, ResultAndJournal) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1));
  ZEOBody* tiles = support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin);
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
  support::Row row(factory);
  // Each face has the area 1, each edge of the wire the length 1.
  const auto getSize = [](const ZEOBody& result) {
    return result.GetDimension() == 1 ? support::GetLength(result) : support::GetTriangles(result).GetArea();
  };
  // Numbers of reported cells of one dimension.
  struct Report {
    int kept, created, deleted;
    bool operator==(const Report&) const = default;
  };
  // `cells` counts the journal's entries of the selected dimension, `bounding` those one dimension
  // lower. A border cell is reported as created when the cut turns it into a border. Taking one
  // face off the cube frees its 4 edges. Keeping the middle edge of the wire turns its 2 vertices
  // into ends. Removing the first edge creates 1 such end and deletes the old one.
  const struct {
    const char* name;
    ZEOBody* body;
    int dimension;
    std::vector<int> ranks;
    unsigned char keep;
    int nbLeft;
    Report cells, bounding;
  } cases[] = {
      {"two faces of a solid", cube, 2, {1, 3}, Keep, 2, {2, 0, 0}, {0, 6, 0}},
      {"two faces of a shell", tiles, 2, {1, 2}, Keep, 2, {2, 0, 0}, {2, 2, 0}},
      {"solid without a face", cube, 2, {1}, Remove, 5, {0, 0, 1}, {0, 4, 0}},
      {"shell without a corner", tiles, 2, {1}, Remove, 3, {0, 0, 1}, {0, 2, 1}},
      {"one edge of a wire", wire, 1, {2}, Keep, 1, {1, 0, 0}, {0, 2, 0}},
      {"wire without its first edge", wire, 1, {1}, Remove, 2, {0, 0, 1}, {0, 1, 1}},
      {"all of it", wire, 1, {1, 2, 3}, Remove, 0, {0, 0, 0}, {0, 0, 0}},
      {"vertices", cube, 0, {1, 2}, Keep, 2, {2, 0, 0}, {0, 0, 0}},
  };
  for (const auto& [name, body, dimension, ranks, keep, nbLeft, cells, bounding] : cases) {
    SCOPED_TRACE(name);
    const ZEOListPtrZEOCell selected = Select(body->GetCells(dimension), ranks);
    const ZEOBody* result = Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), body, selected, keep));
    // Removing everything isn't an error: the code is S_FALSE, there is no body and the journal
    // reports nothing.
    ASSERT_EQ(code, nbLeft ? S_OK : S_FALSE);
    const auto getReport = [&](int of) {
      return Report{CountReported(ZEOKVXJournal::Keeping, of), CountReported(ZEOKVXJournal::Creation, of),
                    CountReported(ZEOKVXJournal::Deletion, of)};
    };
    EXPECT_EQ(getReport(dimension), cells);
    EXPECT_EQ(getReport(dimension - 1), bounding);
    EXPECT_EQ(result ? result->GetCells(dimension).Size() : 0, nbLeft);
    if (result && dimension > 0) {
      // With cells of size 1 the total equals their number, which also shows that the right
      // geometry came along.
      EXPECT_NEAR(getSize(*result), nbLeft, 1e-9);
    }
  }

  // Volumes are reported by their faces. A face between two volumes is still there if only one of them is removed.
  ASSERT_TRUE(Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), row.body, {row.volumes[0]}, Keep)));
  EXPECT_EQ(CountReported(ZEOKVXJournal::Keeping, 2), 6);
  ASSERT_TRUE(Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), row.body, {row.volumes[0]}, Remove)));
  // Volume 0 shares one of its 6 faces with its neighbour, so only 5 disappear.
  EXPECT_EQ(CountReported(ZEOKVXJournal::Deletion, 2), 5);
}

TEST_F(ExtractCells, SourcesOfNewBorders) {
  ZEOBody* tiles = support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin);
  const ZEOListPtrZEOCell faces = tiles->GetCells(2);
  // Keeping one face and removing it cut the shell along the same edges, so the same sources are
  // expected both times.
  for (const unsigned char keep : {Keep, Remove}) {
    Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), tiles, {faces[1]}, keep));
    for (const Item& item : GetItems()) {
      if (item.type != ZEOKVXJournal::Creation) continue;
      // A new border lies between two faces of the source, the selected one and its neighbour, and
      // the journal must name both.
      ASSERT_EQ(item.firsts.Size(), 2);
      EXPECT_TRUE(item.firsts.Locate(faces[1]));
      for (const ZEOGeometry* face : item.firsts) {
        short side = 0;
        // The reported edge must still bound both source faces, including the one that is no
        // longer in the result. `side` is only there because the call needs it.
        EXPECT_TRUE(ZEOKVXCast<ZEOCell>(item.lasts[1])->IsBounding(*ZEOKVXCast<ZEOFace>(face), side));
      }
    }
  }
}

TEST_F(ExtractCells, OrientationsStayOrAreGiven) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOBody* turned = kit.CreateShellBodyWithReverseOrientation(*cube);
  // Without given orientations the faces keep those of the source: -1 for the cube and 1 for the
  // reversed one. A full list of two overrides them. The single -1 doesn't cover two faces, so the
  // turned cube stays at 1.
  const struct {
    ZEOBody* body;
    ZEORawCollint given;
    short expected;
  } cases[] = {{cube, {}, -1}, {turned, {}, 1}, {cube, {1, 1}, 1}, {turned, {-1}, 1}};  // too few: ignored
  for (const auto& [body, given, expected] : cases) {
    const ZEOListPtrZEOCell faces = Select(body->GetCells(2), {1, 3});
    const ZEOBody* result = Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), body, faces, given));
    ASSERT_TRUE(result);
    short orientation = 0;
    // Only the first face of the first domain is looked at.
    result->GetDomain(1)->GetCell(1, &orientation);
    EXPECT_EQ(orientation, expected);
  }
}

// Five walls of eight cubes are removed. Then no orientation fits all the others, and where four walls met, two that
// contradict each other stay in one shell.
TEST_F(ExtractCells, WallsWithOneSideOnly) {
  using support::MakeSquare, support::Kind;
  ZEOListPtrZEOBody planes;
  for (const ZEOMathVector& axis : {ZEOMathVector(ZEOMathI), {ZEOMathJ}, {ZEOMathK}}) {
    // Moving the square by -4 centres it, so that the quarter turns leave it centred at the
    // origin. The turns about x and y give the planes y = 0 and x = 0, and the one about z leaves
    // it in z = 0. With a side of 8, each plane cuts right through the cube of 4.
    support::Triangles plane = MakeSquare(8).Move(-4, -4, 0).Turn(axis, std::numbers::pi / 2);
    planes.Append(MakeBody(factory, plane, Kind::Skin));
  }
  ZEOBody* cubes = Run(ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(),
                                                        support::MakeBody(factory, support::MakeCube(4)), planes));
  ASSERT_TRUE(cubes);
  // Centres of the walls to remove, each a square of side 2. Those with a coordinate of -2 are on
  // the outside of the cube, the other three between two small cubes.
  const std::vector<ZEOMathPoint> places = {{-2, 1, -1}, {-1, 1, 0}, {-1, -1, -2}, {-1, -1, 0}, {-1, 0, 1}};
  ZEOListPtrZEOCell removed;
  for (ZEOCell* face : cubes->GetCells(2)) {
    ZEOMathPoint inner;
    face->GetInnerPoint(inner);
    // An inner point may lie anywhere in its wall. All other walls are at least 1 away from these
    // centres, so 0.9 can't pick a neighbour.
    const auto isThere = [&](const ZEOMathPoint& place) { return place.DistanceTo(inner) < 0.9; };
    if (std::ranges::any_of(places, isThere)) removed.Append(face);
  }
  // If an inner point were more than 0.9 from its centre, a wall would be missed and the case
  // would lose its point, so the count is checked first.
  ASSERT_EQ(removed.Size(), 5);
  ZEOBody* result = Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), cubes, removed, Remove));
  ASSERT_TRUE(result);
  // The contradicting walls may stay together, but the result must still pass the toolkit's check
  // of a body.
  EXPECT_TRUE(
      ZEOQDPolyExpertToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr).IsZEOBodyReady(*result));
}

TEST_F(ExtractCells, RefusedCells) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1));
  const auto create = [&](ZEOBody* body, const ZEOListPtrZEOCell& cells) {
    return ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), body, cells, Keep);
  };
  // A missing body or a null cell is refused at creation already, so there is no operator to run.
  EXPECT_FALSE(create(nullptr, cube->GetCells(2)));
  EXPECT_FALSE(create(cube, {nullptr}));

  const int nbObjects = factory->GetNbObjects();
  // These get an operator, and the refusal comes only from the run, as E_FAIL with a message.
  const std::pair<ZEOListPtrZEOCell, const char*> refused[] = {
      {cube->GetCells(-1), "This combination is not available."},
      {{}, "A needed object is missing."},
  };
  for (const auto& [cells, text] : refused) {
    EXPECT_FALSE(Run(create(cube, cells)));
    EXPECT_EQ(code, E_FAIL);
    EXPECT_STREQ(error->GetNLSMessage().CStr(), text);
    // A failed run must leave no half-made objects in the factory.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace
