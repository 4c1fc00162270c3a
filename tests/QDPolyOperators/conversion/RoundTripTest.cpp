// Converts bodies of every kind to polyhedral bodies and back.

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>

#include "QDPolyOperators/framework/ZEOQDPolyWrappingTest.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/InnerCells.h"
#include "support/Row.h"

using namespace support;

namespace {

// The cell that a cell of the source became, and its orientation relative to it.
struct Image {
  // Null if the cell has no image, which CompareCell reports. A `turn` of -1 says that the image
  // runs the other way.
  const ZEOCell* cell = nullptr;
  int turn = 1;
};
using Images = std::map<const ZEOCell*, Image>;

// Checks that the result has the same domains with the same cells and orientations, down to the vertices.
class Comparison {
 public:
  // The whole comparison happens here. Walking the domains checks the topology; the triangles then
  // check the geometry as a whole, which cells matched in pairs don't show.
  Comparison(const ZEOBody& source, const ZEOBody& result, const Images& images) : _images(images) {
    CompareDomains(source, result, 1);
    const Triangles before = GetTriangles(source), after = GetTriangles(result);
    EXPECT_EQ(after.corners.size(), before.corners.size());
    EXPECT_EQ(after.IsClosed(), before.IsClosed());
    EXPECT_NEAR(after.GetArea(), before.GetArea(), 1e-9);
    EXPECT_NEAR(after.GetVolume(), before.GetVolume(), 1e-9);
  }

 private:
  using Uses = std::multiset<std::pair<const ZEOCell*, int>>;
  using Domain = std::tuple<ZEOKVXKind, int, Uses>;  // with its location

  // If a face is reversed, its loops are, too: `sense` is -1.
  void CompareDomains(const ZEOTopObject& source, const ZEOTopObject& image, int sense) {
    std::multiset<Domain> expected, found;
    for (int i = 1; i <= source.GetNbDomains(); ++i) {
      expected.insert(Describe(source, i, [&](const ZEOCell& cell) {
        CompareCell(cell);
        // A vertex has no direction to reverse. For other cells the turns multiply: a reversed
        // edge (-1) in a reversed face (-1) is used with its old orientation (1). A cell without
        // an entry makes `at` throw.
        return Image{_images.at(&cell).cell, cell.GetDimension() == 0 ? 1 : _images.at(&cell).turn * sense};
      }));
    }
    for (int i = 1; i <= image.GetNbDomains(); ++i) {
      found.insert(Describe(image, i, [](const ZEOCell& cell) { return Image{&cell, 1}; }));
    }
    EXPECT_EQ(found, expected) << "in a " << source.GetTypeName();
    // Equal domains are neighbours in a sorted multiset. Without this check, a domain doubled in
    // both bodies would pass the comparison above.
    EXPECT_EQ(std::adjacent_find(found.begin(), found.end()), found.end()) << "a domain is there twice";
  }

  static Domain Describe(const ZEOTopObject& holder, int rank, const std::function<Image(const ZEOCell&)>& follow) {
    short location, orientation;
    const ZEODomain& domain = *holder.GetDomain(rank, &location);
    Uses uses;
    for (int i = 1; i <= domain.GetNbCells(); ++i) {
      const Image image = follow(*domain.GetCell(i, &orientation));
      // An orientation of 2 stays as it is when the cell is turned; multiplied by -1 it would
      // match nothing. GetCell sets `orientation`, so it's read only in this later statement.
      uses.emplace(image.cell, orientation == 2 ? 2 : orientation * image.turn);
    }
    // Any of several border loops of equal length may be the outer one.
    return {domain.GetKind(), holder.GetDimension() == 2 && location == ZEOLocationVoid ? 1 : location, uses};
  }

  void CompareCell(const ZEOCell& cell) {
    // Cells are shared by several domains. Each is compared once, on the first visit, and is
    // entered before its own domains are walked.
    if (!_compared.insert(&cell).second) return;
    const auto [image, turn] = _images.at(&cell);
    // Leaves only this call, so the other cells are still compared.
    ASSERT_TRUE(image);
    CompareDomains(cell, *image, turn);
    if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
      ZEOMathPoint before, after;
      vertex->GetPoint(before);
      static_cast<const ZEOVertex*>(image)->GetPoint(after);
      // Points have to be equal to the last bit, as they are only passed on. Lengths are computed
      // and get a tolerance.
      EXPECT_EQ(after, before);
    } else if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
      const auto& other = static_cast<const ZEOEdge&>(*image);
      // If the edge is turned, the image of its start is the end of the other edge.
      EXPECT_EQ(_images.at(edge->GetStartVertex()).cell, turn == 1 ? other.GetStartVertex() : other.GetEndVertex());
      EXPECT_EQ(_images.at(edge->GetEndVertex()).cell, turn == 1 ? other.GetEndVertex() : other.GetStartVertex());
      EXPECT_NEAR(other.GetLength(), edge->GetLength(), 1e-9);
      // The walk over the domains finds only cells that domains contain, so the ends of an edge
      // are visited here. Those already compared return at once.
      CompareCell(*edge->GetStartVertex());
      CompareCell(*edge->GetEndVertex());
    }
  }

  // Only a reference, so the map has to outlive the comparison.
  const Images& _images;
  std::set<const ZEOCell*> _compared;
};

// The body has to be in a container for which there is a polyhedral factory, as the answer is
// dereferenced.
ZEOGeoPolyFactory& GetFactory(const ZEOBody& body) { return *ZEOGeoPolyFactory::GetPolyFactory(body.GetContainer()); }

// Returns the image of each cell that the adapter knows. New cells have the orientation of the polyhedral ones.
Images Follow(const ZEOQDPolyBodyAdapter& adapter, const std::function<ZEOCell*(ZEOCell&, ZEOPolyCell&)>& find) {
  Images images;
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(adapter, -1); !it.End(); ++it) {
    short turn;
    // `turn` is read only if the adapter has set it; otherwise the orientation counts as
    // unchanged.
    images[it.GetSource()] = {find(*it.GetSource(), *it.GetImage()), it.GetImageOrientationVsSource(turn) ? turn : 1};
  }
  return images;
}

// Lets the result share all geometry, as operators do.
struct Sharing : ZEOQDPolyImportCustomizer {
  unsigned char DisableCopyOfPolySurfaces() const override { return 1; }
  unsigned char DisableCopyOfPolyLines() const override { return 1; }
};

// Goes from the source to a polyhedral body with the adapter, and from there to a new body with
// the importer. The images join the two: the adapter knows the polyhedral cell of a source cell,
// and the importer the new cell of that one.
void ExpectSameAfterImport(ZEOBody& source, bool isShared) {
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(&source, nullptr));
  ZEORef<ZEOPolyBody> polyBody;
  ASSERT_EQ(adapter->Run(polyBody.Out(), 1), S_OK);
  // Declared before the importer, which gets its address, so that it lives longer.
  Sharing sharing;
  ZEOQDPolyBodyPrivateImporter importer(*polyBody, GetFactory(source), nullptr, isShared ? &sharing : nullptr, 0);
  ZEOBody* result = nullptr;
  ASSERT_EQ(importer.Run(result), S_OK);
  const Images images = Follow(*adapter, [&](ZEOCell&, ZEOPolyCell& cell) { return importer.GetImage(&cell); });
  Comparison(source, *result, images);

  // Compares addresses, not coordinates: equal addresses prove that the geometry is shared,
  // different ones that it was copied.
  const auto getPoints = [](const ZEOCell* face) {
    return static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh()->GetView().position;
  };
  for (const auto& [cell, image] : images) {
    if (cell->GetDimension() != 2) continue;
    EXPECT_EQ(getPoints(image.cell) == getPoints(cell), isShared) << "one array of points, there and back";
  }
}

// An operator that copies its operand, and reports either all cells as edited or none. With a tool, it only gets the
// faces near the tool.
class Copying : public ZEOQDPolyWrappingTestExt {
 public:
  // The constructor does the whole run, and the members below hold what came out. The order
  // counts: the settings and the fast path come before the operand is prepared, each cell is
  // reported before the result is built, and the journal is filled last. If the operand can't be
  // prepared, `result` stays null and the journal empty.
  Copying(ZEOBody& source, bool hasEdited, ZEOBody* tool = nullptr) : ZEOQDPolyWrappingTestExt(GetFactory(source)) {
    ManageVersioning();
    SetCellsJournalExpected(1, 1, 1);
    if (tool) {
      EXPECT_TRUE(TakeFastPath({source, {1}}, {*tool, {1}}, 1e-3));
    }
    ZEOPolyBody* operand = nullptr;
    ZEOQDPolyOperBodyJournal* operandJournal = nullptr;
    if (!PreparePolyBodyOperand(source, 0, 1, operand, operandJournal)) return;
    ZEOMapOfPtrToPtr copies;
    ZEORef<ZEOPolyBody> copy;
    // Fills `copies` with the operand's cells as keys and their copies as data.
    ZEOPolyBodyCopier(4).DoCopy(operand, copy.Out(), nullptr, nullptr, nullptr, &copies);
    // On the fast path the operand lacks the faces far from the tool. The copy has to be marked as
    // such a part as well, and its certificate brought up to date, before the result is built from
    // it.
    if (operand->IsPart()) {
      copy->SetPart();
      ZEOPolyBodyGeoServicesHelper().UpdateOrPutCertificate(copy.Get(), nullptr, Poly::eOriginReady,
                                                            GetFactory(source).GetTolerance().GetScaleCategory());
    }
    nbFacesInRun = operand->GetNbFaces();
    for (ZEOMapOfPtrToPtr::Iterator it(copies); !it.End(); ++it) {
      Tell(*operand, *static_cast<ZEOPolyCell*>(it.GetKey()), *static_cast<ZEOPolyCell*>(it.GetData()), hasEdited);
    }
    if (BuildResultBody(*copy, result, nullptr) == S_OK) FillOperJournal(*result, *journal);
  }

  // These initializers run before the constructor's body, though they stand below it, so the
  // journal exists when it's filled.
  int nbFacesInRun = 0;
  ZEOBody* result = nullptr;
  ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};

 private:
  // Tells the observer where a copied cell comes from. That its points, curves or surface are
  // unedited has to be said before the call that ends the cell. For a volume there is no such
  // call, only its source is given.
  void Tell(ZEOPolyBody& operand, ZEOPolyCell& source, ZEOPolyCell& copy, bool hasEdited) {
    ZEOPolyBodyOperandCellIterator sources;
    sources.Append(1, &operand, &source, 1);
    if (auto* vertex = copy.CastToVertex()) {
      if (!hasEdited) _Observer.UneditedPoints(*vertex, *source.CastToVertex(), operand, 1);
      _Observer.EndVertex(vertex, &sources);
    } else if (auto* edge = copy.CastToEdge()) {
      if (!hasEdited) _Observer.UneditedCurves(*edge, *source.CastToEdge(), operand, 1, 1);
      _Observer.EndEdge(edge, &sources);
    } else if (auto* face = copy.CastToFace()) {
      if (!hasEdited) _Observer.UneditedSurface(*face, *source.CastToFace(), operand, 1, 1, nullptr);
      _Observer.EndFace(face, &sources);
    } else {
      _Observer.EndVolume(copy.CastToVolume(), &sources);
    }
  }
};

// Returns whether a volume contains wires or vertices, or a face contains vertices. Such cells are never kept.
bool HoldsLooseCells(const ZEOCell& cell) {
  for (ZEODomain* domain : cell.GetDomains()) {
    // A shell in a volume has dimension 2, which isn't below 3 - 1. A wire in it has 1 and a
    // vertex 0, so these count as loose, as does a vertex in a face: 0 is below 2 - 1. Edges and
    // vertices can't hold anything loose.
    if (domain->GetDimension() < cell.GetDimension() - 1) return true;
  }
  return false;
}

// The journal has one item for each cell. Unedited cells are kept, edited ones are modified.
void ExpectSameByJournal(ZEOBody& source, bool hasEdited) {
  const Copying copying(source, hasEdited);
  ASSERT_TRUE(copying.result);
  // Leads from each source cell to its cell in the result. It later replaces the importer's answer
  // as the source of the images.
  std::map<const ZEOGeometry*, ZEOCell*> lastOf;
  for (const ZEOKVXJournal* item = copying.journal->Next(nullptr); item; item = copying.journal->Next(item)) {
    ZEOListPtrZEOGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    // An item with several cells on one side would mean that cells were split or merged, which a
    // plain copy doesn't do.
    ASSERT_TRUE(firsts.Size() == 1 && lasts.Size() == 1);
    auto* last = static_cast<ZEOCell*>(lasts[1]);
    const bool isKept = !hasEdited && !HoldsLooseCells(*last);
    EXPECT_EQ(item->GetType(), isKept ? ZEOKVXJournal::Keeping : ZEOKVXJournal::Modification) << last->GetTypeName();
    EXPECT_EQ(last == firsts[1], isKept);
    // Fails if a second item starts from the same cell.
    EXPECT_TRUE(lastOf.emplace(firsts[1], last).second);
  }
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(&source, nullptr));
  // The polyhedral body is dropped at once; only the adapter's pairs of cells and their
  // orientations are needed here.
  adapter->Run(ZEORef<ZEOPolyBody>().Out(), 0);
  // A cell without a journal item gets a null image, which the comparison reports.
  Images images = Follow(*adapter, [&](ZEOCell& cell, ZEOPolyCell&) { return lastOf[&cell]; });
  for (auto& [cell, image] : images) {
    // A kept cell is its own image. The adapter's turn is relative to the polyhedral cell, and
    // would make the comparison expect a reversal that isn't there.
    if (image.cell == cell) image.turn = 1;
  }
  Comparison(source, *copying.result, images);
}

void ExpectRoundTrips(ZEOBody& source) {
  // Two runs cover both values of both options; they aren't combined in all four ways.
  for (const bool variant : {false, true}) {
    SCOPED_TRACE(variant ? "shared, edited" : "copied, untouched");
    ExpectSameAfterImport(source, variant);
    ExpectSameByJournal(source, variant);
  }
}

// The bodies

ZEOBody* Combine(ZEODynBooleanType type, ZEOBody* first, const Triangles& second, bool isDivided = false) {
  // The second body is made in the container of the first, so both operands belong to one factory.
  ZEOGeoFactory& factory = *first->GetContainer();
  const std::unique_ptr<ZEOQDPolyBodyBooleanTopOper> boolean(
      ZEOCreatePolyBooleanTopOper(&factory, nullptr, type, first, MakeBody(factory, second)));
  if (isDivided) boolean->ForcePartitioningMode();
  ZEOBody* result = nullptr;
  // The error is dropped. A failure shows as a null result, which Carve passes on and the test
  // asserts against.
  boolean->RunAndGetResult(result, ZEORef<ZEOError>().Out());
  return result;
}

// Returns the cube from 0 to 4 without the tools.
ZEOBody* Carve(ZEOGeoFactory& factory, const std::vector<Triangles>& tools) {
  ZEOBody* body = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}));
  for (const Triangles& tool : tools) body = body ? Combine(ZEOBoolRemoval, body, tool) : nullptr;
  return body;
}

// Moves the faces of the volume's void to its outer shell.
ZEOBody* JoinShells(ZEOBody* body) {
  ZEOCell& volume = *body->GetDomain(1)->GetCell(1);
  ZEODomain &skin = *volume.GetDomain(1), &ofVoid = *volume.GetDomain(2);
  for (const auto& [face, orientation] : ofVoid.GetOrientedCells()) {
    skin.AddCell(*face, orientation);
  }
  volume.RemoveDomain(ofVoid);
  return body;
}

ZEOBody* Gather(ZEOBody* body, const std::vector<ZEOBody*>& others) {
  // Takes only the first domain of each of the others.
  for (ZEOBody* other : others) body->AddDomain(*other->GetDomain(1));
  return body;
}

// Makes a tube of one rolled face. It has two closed edges, and a seam with the face on both sides.
ZEOBody* MakeTube(ZEOGeoFactory& factory) {
  const ZEORef mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const double z : {0, 1}) {
    // The points of one ring are a triangle whose first corner comes again at the end. So mesh
    // vertices 1 to 4 are the lower ring and 5 to 8 the upper one, where 1 and 4 are at the same
    // place, as are 5 and 8.
    for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {0, 1}, {0, 0}}) mesh->AddVertex(ZEOMathPoint(x, y, z));
  }
  // Each round makes one wall of two triangles. For k = 1 these are 1 2 6 and 1 6 5, for k = 3
  // they are 3 4 8 and 3 8 7. The mesh stays open between its first and last column; only the seam
  // edge closes it.
  for (int k = 1; k <= 3; ++k) {
    mesh->AddTriangle(k, k + 1, k + 5);
    mesh->AddTriangle(k, k + 5, k + 4);
  }
  const ZEORef tube(ZEOPolyBody::NewNative(0));
  ZEOPolyFace* face = tube->MakeFace(mesh.Get());
  const auto add = [&](ZEOPolyEdge* edge, const std::vector<int>& vertices) {
    const ZEORef line(ZEOPolySurfaceVertexLine::New(mesh.Get()));
    for (const int vertex : vertices) line->Append(vertex);
    tube->FaceAddEdge(face, edge, line.Get(), 0);
  };
  ZEOPolyVertex *low = tube->MakeVertex(), *high = tube->MakeVertex();
  ZEOPolyEdge* seam = tube->MakeEdge(low, high);
  // The same edge is added to the face twice, along different mesh vertices that lie at the same
  // places: 1 to 5 where the roll begins, and 4 to 8 where it ends.
  add(seam, {1, 5});
  add(seam, {4, 8});
  // A closed edge has one vertex as both start and end, while its line still names both mesh
  // vertices there, 1 and 4.
  add(tube->MakeEdge(low, low), {1, 2, 3, 4});
  add(tube->MakeEdge(high, high), {5, 6, 7, 8});
  ZEOBody* body = nullptr;
  ZEOQDPolyBodyPrivateImporter(*tube, *ZEOGeoPolyFactory::GetPolyFactory(&factory), nullptr, nullptr, 0).Run(body);
  return body;
}

// Makes three sheets with a common edge.
Triangles MakeFins() {
  Triangles fins;
  fins.points = {{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, -1, 0}};
  // Points count from 0 here, unlike the vertices of the mesh above. The triangles are 0 1 2, 0 1
  // 3 and 0 1 4, so all three have the edge from 0 to 1.
  for (int k = 0; k < 3; ++k) fins.AddTriangle(0, 1, 2 + k, k);
  return fins;
}

ZEOBody* MakeWires(ZEOGeoFactory& factory) {
  ZEOBody* closed = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}, {0, 0, 0}});
  // One wire is inverted, so that a body with a reversed wire goes through the round trip, too.
  // The wire is closed because its last point is its first.
  static_cast<ZEOWire*>(closed->GetDomain(1))->Invert();
  return Gather(closed, {MakeWire(factory, {{0, 0, 5}, {1, 0, 5}, {1, 1, 5}})});
}

}  // namespace

TEST(RoundTrip, KeepsCellsAndOrientations) {
  Factory factory;
  // The corner of the diamond at (2, 0) lies on the side y = 0 of the carved cube, which reaches
  // from 0 to 4. This is where its holes and voids touch the border.
  const Triangles octahedron = MakeSphere(1, 2, 4),
                  diamond = MakePrism({{2, 0, 0}, {3, 1, 0}, {2, 2, 0}, {1, 1, 0}}, 2);
  // Unit cubes make the contacts easy to see: those at (0, 0, 0) and (1, 1, 0) have only the edge
  // at x = 1, y = 1 in common, and those at (0, 0, 0) and (1, 1, 1) only one corner.
  const auto cubeAt = [](double x, double y, double z) { return MakeBox({x, y, z}, {x + 1, y + 1, z + 1}); };
  const struct {
    const char* name;
    ZEOBody* body;
  } cases[] = {
      {"box", MakeBody(factory, MakeCube(2))},
      {"tunnel and void", Carve(factory, {MakeBox({1, 1, -1}, {2, 2, 5}), cubeAt(2.5, 2.5, 1)})},
      {"volumes with common faces", Row(factory).body},
      {"two lumps", MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(5, 0, 0)))},
      {"island in a void", MakeBody(factory, MakeCube(6).Append(MakeCube(4)).Append(MakeCube(2)))},
      {"wire, wall and vertex in the matter", MakeFilledCube(factory)},
      {"cylinder", MakeBody(factory, MakeCylinder(1, 3, 20))},
      {"sphere without edges", MakeBody(factory, MakeSphere(1, 8, 12))},
      {"boxes on one edge", Combine(ZEOBoolUnion, MakeBody(factory, cubeAt(0, 0, 0)), cubeAt(1, 1, 0))},
      {"boxes at one vertex", Combine(ZEOBoolUnion, MakeBody(factory, cubeAt(0, 0, 0)), cubeAt(1, 1, 1))},
      {"skin that touches itself", Carve(factory, {MakeBox({0, 0, 1}, {2, 2, 3}), MakeBox({2, 2, 1}, {4, 4, 3})})},
      {"holes that touch", Carve(factory, {cubeAt(1, 1, 3), cubeAt(2, 2, 3)})},
      {"hole that touches the border", Carve(factory, {Triangles(diamond).Move(0, 0, 2)})},
      {"void on the skin along an edge", Carve(factory, {Triangles(diamond).Move(0, 0, 1)})},
      {"the same in one shell", JoinShells(Carve(factory, {Triangles(diamond).Move(0, 0, 1)}))},
      {"walls that end inside a face",
       Combine(ZEOBoolUnion, Carve(factory, {}), Triangles(diamond).Move(0, 0, 2), true)},
      {"void on the skin in a point", Carve(factory, {Triangles(octahedron).Move(1.5, 2, 1)})},
      {"voids on one edge", Carve(factory, {cubeAt(1, 1, 1), cubeAt(2, 2, 1)})},
      {"open shell", MakeBody(factory, MakeSquare(2, 4, 2), Kind::Skin)},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin)},
      {"three sheets on one edge", MakeBody(factory, MakeFins(), Kind::Skin)},
      {"seam and closed edges", MakeTube(factory)},
      {"edge and vertex in a face", FilledFace(factory).body},
      {"wires", MakeWires(factory)},
      {"lone vertices", MakeLoneVertices(factory, {{1, 2, 3}, {4, 5, 6}})},
      {"all dimensions",
       Gather(MakeBody(factory, cubeAt(7, 7, 7)), {FilledFace(factory).body, MakeWire(factory, {{0, 0, 5}, {1, 0, 5}}),
                                                   MakeLoneVertices(factory, {{1, 2, 3}})})},
  };
  for (const auto& [name, body] : cases) {
    SCOPED_TRACE(name);
    // A body that couldn't be made ends the test here, with its name in the trace; the cases after
    // it don't run.
    ASSERT_TRUE(body);
    ExpectRoundTrips(*body);
  }
}

// The face contains the edges of the walls only once, though it continues on both sides of them.
TEST(RoundTrip, FacesInWhichWallsEndStayUntouched) {
  Factory factory;
  const Triangles diamond = MakePrism({{2, 0, 0}, {3, 1, 0}, {2, 2, 0}, {1, 1, 0}}, 2).Move(0, 0, 2);
  ZEOBody* divided = Combine(ZEOBoolUnion, Carve(factory, {}), diamond, true);
  // This cube is at the side y = 4, while the wall's edge at (2, 0) ends in the side y = 0. So
  // only one face of the divided body may be replaced, and a second one would mean that a face
  // with such an edge was rebuilt without need.
  const ZEOBody* result = Combine(ZEOBoolUnion, divided, MakeCube(1).Move(2, 4, 1), true);
  const ZEOListPtrZEOCell faces = divided->GetCells(2);
  EXPECT_EQ(std::count_if(faces.begin(), faces.end(), [&](ZEOCell* face) { return !result->IsHolding(*face); }), 1);
}

// Only the faces around one corner are processed.
TEST(RoundTrip, TakesOverFacesFarFromTheTool) {
  Factory factory;
  const Triangles tiles = MakeTiledCube(12, 6, 1);
  // The source has a tiled cube with a void and a second lump far from the tool, so whole shells
  // are left out of the run and have to come back in the result.
  ZEOBody* source = MakeBody(factory, Triangles(tiles).Append(MakeCube(2)).Append(MakeCube(2).Move(20, 0, 0)));
  source->SetLabel(ZEOTopology::GeometricLabel, 1);
  ZEOBody* tool = MakeBody(factory, MakeCube(2).Move(6, 6, 6));
  const Copying copying(*source, false, tool);
  ASSERT_TRUE(copying.result);
  // The three faces that meet at the corner.
  EXPECT_EQ(copying.nbFacesInRun, 3);
  const Triangles before = GetTriangles(*source), after = GetTriangles(*copying.result);
  EXPECT_TRUE(after.IsClosed());
  EXPECT_NEAR(after.GetVolume(), before.GetVolume(), 1e-9);
  const ZEOListPtrZEOCell volumes = copying.result->GetCells(3);
  ASSERT_EQ(volumes.Size(), 2);
  EXPECT_EQ(volumes[1]->GetNbDomains(), 2) << "The void stays in its volume.";
  // Holds for the faces in the run as well, since they are reported as unedited and so kept.
  for (const ZEOCell* face : source->GetCells(2)) EXPECT_TRUE(copying.result->IsHolding(*face));

  // Edited cells are replaced by new ones, while the faces outside the run still use the old
  // edges. The build has to refuse this instead of answering a body with gaps.
  EXPECT_FALSE(Copying(*source, true, tool).result) << "New edges don't fit the faces that were left out.";
}
