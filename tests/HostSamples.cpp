// Runs the functions of samples/README.md, and reports wrong results.

#include "samples.h"

#include <cmath>
#include <cstdio>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"
#include "public/ZEOQDPolyShellBodyTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"

namespace {

// Counts the failed checks of all runs. main returns it, so 0 means that no check failed.
int nbWrong = 0;

// Prints only deviations of 1e-6 or more. Counts and conditions are passed as numbers too: a
// comparison with null gives 0 or 1. A result that is not a number fails, since it isn't below the
// tolerance either.
void Expect(const char* what, double found, double right) {
  if (std::abs(found - right) < 1e-6) return;
  std::printf("%s: %.9g, right: %.9g\n", what, found, right);
  ++nbWrong;
}

// Each run has a container of its own, which is closed when the run returns. So the helpers can
// leave their intermediate objects there, and runs don't affect each other.
struct Host {
  ZEOGeoFactory* const factory = ZEOCreateKVXContainer(0.001);
  ~Host() { ZEOCloseKVXContainer(factory); }

  double GetVolume(ZEOBody* body) const { return Measure(body)->GetVolume(); }
  double GetArea(ZEOBody* body) const { return Measure(body)->GetWetArea(); }
  std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> Measure(ZEOBody* body) const {
    return std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper>(
        ZEOCreatePolyMassProperties3DGeoOper(factory, nullptr, body));
  }

  // Makes an upright rectangle above the line, with height 2.
  ZEOBody* MakeWall(double x, double y, double X, double Y) const {
    return MakeFace(factory, {{x, y, 0}, {X, Y, 0}, {X, Y, 2}, {x, y, 2}});
  }
  ZEOBody* MakeFloor(double x, double y, double X, double Y, double z) const {
    return MakeFace(factory, {{x, y, z}, {X, y, z}, {X, Y, z}, {x, Y, z}});
  }
  // Makes an exact cuboid from its low corner and the three corners next to that, then converts it
  // to a mesh, on which the polyhedral operators work.
  ZEOBody* MakeBox(const ZEOMathPoint& low, const ZEOMathPoint& high) const {
    const auto [x, y, z] = std::array{low.GetX(), low.GetY(), low.GetZ()};
    const ZEORef cuboid(ZEOPQDTopCreateSolidCuboid(factory, nullptr, low, {high.GetX(), y, z}, {x, high.GetY(), z},
                                                   {x, y, high.GetZ()}));
    cuboid->Run();
    const std::unique_ptr<ZEOQDPolyTopOperator> mesher(
        ZEOCreateConverterToPolyhedralBody(factory, nullptr, cuboid->GetResult()));
    mesher->Run();
    return mesher->GetResult();
  }
  ZEOBody* Close(ZEOBody* shells) const {
    const std::unique_ptr<ZEOQDPolyTopOperator> closing(ZEOCreatePolyBodyCloseTopOper(factory, nullptr, shells));
    closing->Run();
    return closing->GetResult();
  }
};

using Corners = std::array<ZEOMathPoint, 3>;

// Returns the volume of the matter from which the triangles face outwards.
double GetVolumeWithin(const std::vector<Corners>& triangles) {
  // Adds up signed tetrahedra between the origin and each triangle. Over a closed surface, what
  // lies outside cancels out. Triangles that face inwards would give a negative volume, so the
  // checks cover orientation too.
  double volume = 0;
  for (const auto& [a, b, c] : triangles) volume += ZEOMathVector(a) * (ZEOMathVector(b) ^ ZEOMathVector(c));
  return volume / 6;
}

void RunShells() {
  const Host host;
  ZEOBody* shells = MakeShells(host.factory, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}},
                               {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}, {1, 1, 2, 3});
  Expect("faces of groups", shells->GetCells(2).Size(), 3);
  // The second triangle names point 3, but there are only points 0 to 2. The expected answer is
  // null.
  Expect("shells with a corner that is no point",
         MakeShells(host.factory, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}}, {{0, 1, 2}, {0, 1, 3}}, {1, 1}) != nullptr, 0);
  ZEOBody* solid = host.Close(shells);

  for (ZEOBody* body : {shells, solid}) {
    std::vector<ZEOMathPoint> points;
    std::vector<std::array<int, 3>> corners;
    GetTriangles(host.factory, *body, points, corners);
    Expect("points of a body", points.size(), 4);
    std::vector<Corners> ofBody;
    for (const auto& [a, b, c] : corners) ofBody.push_back({points[a], points[b], points[c]});
    // Only the slanted triangle counts, as the planes of the others contain the origin: 6 * 6 * 6
    // / 6 = 36.
    Expect("volume within the triangles of a body", GetVolumeWithin(ofBody), 36);
  }
  std::vector<Corners> ofFaces;
  for (const ZEOCell* face : solid->GetCells(2)) {
    for (const Corners& each : GetTriangles(*solid, static_cast<const ZEOFace&>(*face))) ofFaces.push_back(each);
  }
  Expect("volume within the triangles of its faces", GetVolumeWithin(ofFaces), 36);
}

// Makes a box of triangles as in an STL file, where they share no points.
void RunLooseTriangles() {
  const Host host;
  std::vector<ZEOMathPoint> points, loose;
  std::vector<std::array<int, 3>> triangles;
  GetTriangles(host.factory, *host.MakeBox({0, 0, 0}, {1, 2, 3}), points, triangles);
  for (std::array<int, 3>& corners : triangles) {
    for (int& corner : corners) {
      // Each corner gets a point of its own, and its index is replaced by that of the new point.
      // Twelve triangles would thus have 36 points, many of which coincide.
      loose.push_back(points[corner]);
      corner = static_cast<int>(loose.size()) - 1;
    }
  }
  // JoinTriangles works on the lists in place: afterwards `loose` should hold just the 8 corners
  // of the box, with the triangles referring to these. The groups it returns should give one face
  // per side.
  const std::vector<int> groups = JoinTriangles(loose, triangles);
  ZEOBody* box = host.Close(MakeShells(host.factory, loose, triangles, groups));
  Expect("points of loose triangles", loose.size(), 8);
  Expect("faces of a box of loose triangles", box->GetCells(2).Size(), 6);
  Expect("its volume", host.GetVolume(box), 6);
}

void RunCurves() {
  const Host host;
  std::vector<ZEOMathPoint> circle;
  // Steps of 22.5 degrees: point 16 falls on point 0 but for rounding, so all 17 points make a
  // closed circle, with one vertex, and the first 9 an open half circle, with two.
  for (int k = 0; k <= 16; ++k) {
    const double angle = k * std::numbers::pi / 8;
    circle.emplace_back(std::cos(angle), std::sin(angle), 0.0);
  }
  const double offsets[2] = {0, 2};
  for (const int nbPoints : {17, 9}) {
    ZEOBody* curve = MakeCurve(host.factory, {circle.begin(), circle.begin() + nbPoints});
    Expect("edges of a curve", curve->GetCells(1).Size(), 1);
    Expect("its vertices", curve->GetCells(0).Size(), nbPoints == 17 ? 1 : 2);
    const std::unique_ptr<ZEOQDPolyTopOperator> extruding(
        ZEOCreatePolyLinearExtrusionTopOper(host.factory, nullptr, curve, ZEOMathDirection(0, 0, 1), offsets));
    extruding->Run();
    Expect("faces along a curve", extruding->GetResult()->GetCells(2).Size(), 1);
    // Each chord is 2 sin(pi / 16) long and the height is 2, which gives about 12.486 for 16
    // chords and 6.243 for 8.
    Expect("their area", host.GetArea(extruding->GetResult()),
           2 * (nbPoints - 1) * 2 * std::sin(std::numbers::pi / 16));
  }
}

void RunMoves() {
  const Host host;
  ZEOBody* box = host.MakeBox({0, 0, 0}, {1, 2, 3});
  ZEOMath3x3Matrix mirror;
  // Only x changes its sign. That reverses the sense in which corners run round a triangle, unlike
  // the other moves.
  for (int i = 0; i < 3; ++i) mirror.SetCoef(i, i, i == 0 ? -1 : 1);
  const struct {
    const char* name;
    ZEOMathTransformation transformation;
    double volume;
  } moves[] = {{"volume of a moved box", ZEOMathTransformation(ZEOMathVector(5, 0, 0)), 6},
               {"volume of a turned box", {ZEOMath3x3Matrix({0, 0, 1}, 0.5), {5, 0, 0}}, 6},
               {"volume of a mirrored box", {mirror, {0, 0, 0}}, 6},
               {"volume of a larger box", {ZEOMathPoint(), 2.0}, 48}};
  // Doubling all lengths multiplies the volume by 8, from 6 to 48; the other moves keep it.
  for (const auto& [name, transformation, volume] : moves) {
    ZEOBody* moved = Move(host.factory, box, transformation);
    Expect(name, host.GetVolume(moved), volume);
    // The copy can be used by operators.
    ZEORef<ZEOKVXJournalList> journal;
    // No moved box reaches x = 50, so the union just adds the volume 1 of the second box.
    ZEOBody* both = Combine(host.factory, ZEOBoolUnion, moved, host.MakeBox({50, 0, 0}, {51, 1, 1}), journal);
    Expect(name, host.GetVolume(both), volume + 1);
  }
  Expect("area of a moved face", host.GetArea(Move(host.factory, host.MakeWall(0, 0, 3, 0), moves[1].transformation)),
         6);
}

void RunSection() {
  const Host host;
  ZEORef<ZEOKVXJournalList> journal;
  ZEOBody* plateWithPost = Combine(host.factory, ZEOBoolUnion, host.MakeBox({0, 0, 0}, {100, 60, 10}),
                                   host.MakeBox({40, 20, 10}, {60, 40, 50}), journal);
  // At 5 the sheet cuts the plate, 100 * 60, and at 30 the post, 20 * 20. At 10 it lies in the
  // plane where the top of the plate meets the foot of the post, and the area of the whole plate
  // is expected.
  for (const auto& [height, area] : {std::pair(5.0, 6000.0), {10, 6000}, {30, 400}}) {
    ZEOBody* sheet = host.MakeFloor(-1, -1, 101, 61, height);
    Expect("area of a section", host.GetArea(MakeSection(host.factory, plateWithPost, sheet)), area);
  }
  // The tool extends beyond the frame above and below, so the hole goes right through and a
  // section has 16 - 1 = 15.
  ZEOBody* frame = Combine(host.factory, ZEOBoolRemoval, host.MakeBox({0, 0, 0}, {4, 4, 2}),
                           host.MakeBox({1, 1, -1}, {2, 2, 3}), journal);
  const std::unique_ptr<ZEOQDPolyTopOperator> outlining(ZEOCreatePolyBoundaryTopOper(
      host.factory, nullptr, MakeSection(host.factory, frame, host.MakeFloor(-1, -1, 5, 5, 1)), nullptr, nullptr,
      ZEOPropagateNone));
  outlining->Run();
  double within = 0;
  for (const std::vector<ZEOMathPoint>& line : GetLines(*outlining->GetResult())) {
    Expect("points along a closed outline", line.size(), 5);
    for (std::size_t k = 1; k < line.size(); ++k) {
      // Sums up the signed area of each line. The outline of the hole has to run the other way
      // round and count as -1, beside 16 for the outer one.
      within += (ZEOMathVector(line[k - 1]) ^ ZEOMathVector(line[k])).GetZ() / 2;
    }
  }
  Expect("area within the outlines of a section", within, 15);
  const std::unique_ptr<ZEOQDPolyTopOperator> cutting(ZEOCreatePolySplitVolumeTopOper(
      host.factory, nullptr, plateWithPost, MakePlane(host.factory, {0, 0, 30}, {0, 0, 1}), ZEOSplitPositiveSideOnly));
  cutting->Run();
  Expect("volume above a plane", host.GetVolume(cutting->GetResult()), 400 * 20);
  Expect("sections above the body",
         MakeSection(host.factory, plateWithPost, host.MakeFloor(-1, -1, 101, 61, 60)) != nullptr, 0);
}

// Picks the top of a cube, which is then drilled and cut in two.
void RunPicks() {
  const Host host;
  ZEOBody* cube = host.MakeBox({0, 0, 0}, {10, 10, 10});
  const ZEOFace* top = nullptr;
  for (const ZEOCell* face : cube->GetCells(2)) {
    ZEOMathBox box;
    face->GetBoundingBox(box);
    // Only the top lies above 9 as a whole; the sides begin at 0.
    if (box.GetLow().GetZ() > 9) top = static_cast<const ZEOFace*>(face);
  }
  Expect("height of the outer normal of a top", GetNormal(*cube, *top).GetZ(), 1);
  ZEORef<ZEOKVXJournalList> ofDrilling, ofUpper, ofLower;
  ZEOBody* drilled = Combine(host.factory, ZEOBoolRemoval, cube, host.MakeBox({4, 4, 5}, {6, 6, 11}), ofDrilling);
  ZEOBody* half = host.MakeBox({-1, -1, 5}, {11, 11, 11});
  ZEOBody* upper = Combine(host.factory, ZEOBoolIntersection, drilled, half, ofUpper);
  Combine(host.factory, ZEOBoolRemoval, drilled, half, ofLower);

  double area = 0;
  // The journals are given in the order of the operations, since each one leads from the faces of
  // one body to those of the next.
  for (const ZEOGeometry* image : FindAgain(*top, {ofDrilling, ofUpper})) {
    for (const auto& [a, b, c] : GetTriangles(*upper, static_cast<const ZEOFace&>(*image))) {
      area += ((b - a) ^ (c - a)).Norm() / 2;
    }
  }
  // The drill leaves a hole of 2 * 2 in the top; the cut at 5 doesn't touch it.
  Expect("area of a picked face in the upper half", area, 100 - 4);
  Expect("picked faces in the lower half", FindAgain(*top, {ofDrilling, ofLower}).Size(), 0);

  const ZEORef ofMove(new ZEOKVXJournalList(nullptr));
  const ZEOBody* moved = Move(host.factory, upper, ZEOMathTransformation(ZEOMathVector(0, 0, 5)), ofMove.Get());
  for (const ZEOGeometry* image : FindAgain(*top, {ofDrilling, ofUpper, ofMove})) {
    const auto& face = static_cast<const ZEOFace&>(*image);
    Expect("height of a picked face that was moved", GetTriangles(*moved, face)[0][0].GetZ(), 15);
  }
}

// Moves the outlines of all faces of an extruded plate inwards. Its lower face is a copy of the one that was extruded.
void RunOutlines() {
  const Host host;
  const double offsets[2] = {0, 4};
  const std::unique_ptr<ZEOQDPolyTopOperator> extruding(ZEOCreatePolyLinearExtrusionTopOper(
      host.factory, nullptr, host.MakeFloor(0, 0, 8, 6, 0), ZEOMathDirection(0, 0, 1), offsets));
  extruding->Run();
  ZEOBody* plate = extruding->GetResult();
  double length = 0;
  for (ZEOCell* cell : plate->GetCells(2)) {
    auto* face = static_cast<ZEOFace*>(cell);
    const std::unique_ptr<ZEOQDPolyTopOperator> keeping(
        ZEOCreatePolyShellBodyTopOper(host.factory, nullptr, plate, {face}, 1));
    keeping->Run();
    const std::unique_ptr<ZEOQDPolyTopOperator> outlining(
        ZEOCreatePolyBoundaryTopOper(host.factory, nullptr, keeping->GetResult(), nullptr, nullptr, ZEOPropagateNone));
    outlining->Run();
    // The plane takes the outer normal of each face, so that the same side means inwards on all
    // six. An outline that went outwards would get longer and spoil the sum.
    const ZEOMathPlane plane(GetTriangles(*plate, *face)[0][0], GetNormal(*plate, *face));
    const std::unique_ptr<ZEOQDPolyPlanarParallelTopOper> moving(
        ZEOCreatePolyPlanarParallelTopOper(host.factory, nullptr, outlining->GetResult(), plane));
    moving->SetOffsetValue(1);
    moving->SetParallelSide(ZEOSideRight);
    moving->Run();
    for (const std::vector<ZEOMathPoint>& line : GetLines(*moving->GetResult())) {
      for (std::size_t k = 1; k < line.size(); ++k) length += line[k].DistanceTo(line[k - 1]);
    }
  }
  // Moving a rectangle's outline inwards by 1 shortens it by 8. The faces of 8 * 6, 8 * 4 and 6 *
  // 4 go from 28, 24 and 20 to 20, 16 and 12, and each occurs twice.
  Expect("length of the outlines of a plate, moved inwards", length, 2 * (20 + 16 + 12));
}

void RunPreview() {
  const Host host;
  ZEOBody *plate = host.MakeBox({0, 0, 0}, {100, 10, 1}), *drill = host.MakeBox({1, 1, -1}, {2, 2, 2}),
          *shown = nullptr;
  // Taken after plate and drill are made, so it separates them from the objects of the previews
  // that follow.
  const unsigned int last = host.factory->GetLastTag();
  for (int x = 0; x < 5; ++x) {
    shown = ShowNext(host.factory, plate, drill, ZEOMathTransformation(ZEOMathVector(x, 0, 0)), shown, last);
    // Each step starts from the whole plate of 1000 and removes 1. If the holes added up, the
    // second step would give 998.
    Expect("volume of a plate while the drill moves", host.GetVolume(shown), 999);
  }
}

void RunRoomsAndPanels() {
  const Host host;
  // One wall extends beyond the room on both sides and divides it. Another one ends on that wall.
  ZEOBody* rooms =
      MakeRooms(host.factory, {host.MakeFloor(0, 0, 4, 3, 0), host.MakeFloor(0, 0, 4, 3, 2), host.MakeWall(0, 0, 4, 0),
                               host.MakeWall(4, 0, 4, 3), host.MakeWall(4, 3, 0, 3), host.MakeWall(0, 3, 0, 0),
                               host.MakeWall(1, -1, 1, 4), host.MakeWall(1, 2, 4, 2)});
  const ZEOListPtrZEOCell volumes = rooms->GetCells(3);
  // The rooms have 1 * 3 * 2 = 6, 3 * 2 * 2 = 12 and 3 * 1 * 2 = 6, together 24. The ends of the
  // long wall outside enclose nothing.
  Expect("rooms", volumes.Size(), 3);
  double ofRooms = 0;
  for (ZEOCell* volume : volumes) ofRooms += host.GetVolume(TakeRooms(host.factory, rooms, {volume}));
  Expect("volume of the rooms, one by one", ofRooms, 24);
  ZEORef<ZEOKVXJournalList> journal;
  ZEOBody* left = Combine(host.factory, ZEOBoolRemoval, TakeRooms(host.factory, rooms, volumes),
                          host.MakeBox({2, 0.5, 0}, {3, 1, 2}), journal);
  Expect("volume of the rooms without a pillar", host.GetVolume(left), 23);

  ZEOBody* sheet = host.MakeFloor(0, 0, 4, 3, 0);
  ZEOBody* panels =
      MakePanels(host.factory, sheet,
                 {MakeWire(host.factory, {{1, 0, 0}, {1, 3, 0}}), MakeWire(host.factory, {{0, 2, 0}, {4, 2, 0}}),
                  MakeWire(host.factory, {{3, 2, 0}, {3, 3, 0}})});
  // The first two wires cross and give four panels; the third one divides the panel from x = 1 to
  // 4 above y = 2.
  Expect("panels", panels->GetCells(2).Size(), 5);
  Expect("their area", host.GetArea(panels), 12);
  // Some of its points differ only by rounding.
  const std::vector<ZEOMathPoint> outline{{0, 0, 0}, {4, 0, 0}, {4, 1e-12, 0}, {4, 3, 0}, {0, 1e-12, 0}};
  // The third point coincides with the second and the last with the first. What remains is a
  // triangle with legs of 4 and 3, thus an area of 6.
  Expect("vertices of a closed wire", MakeWire(host.factory, outline)->GetCells(0).Size(), 3);
  Expect("area in it", host.GetArea(MakeFace(host.factory, outline)), 6);
}

// The functions remove their intermediate objects. Everything else is removed with the bodies that they return.
void RunRemovals() {
  const Host host;
  ZEOBody* sheet = host.MakeFloor(0, 0, 4, 3, 0);
  ZEOBody* bar = MakeWire(host.factory, {{1, 0, 0}, {1, 3, 0}});
  ZEOBody* panels = MakePanels(host.factory, sheet, {bar});
  ZEOBody* moved = Move(host.factory, panels, ZEOMathTransformation(ZEOMathVector(0, 0, 5)));
  for (ZEOBody* body : {sheet, bar, panels, moved, MakePlane(host.factory, {0, 0, 0}, {0, 0, 1})}) {
    host.factory->Remove(body);
  }
  Expect("objects that stay behind", host.factory->GetNbObjects(), 0);
}

void RunErrors() {
  const Host host;
  const std::unique_ptr<ZEOQDPolyTopOperator> joining(ZEOCreatePolyBodyJoinTopOper(
      host.factory, nullptr, {host.MakeBox({0, 0, 0}, {2, 2, 2}), host.MakeBox({1, 1, 1}, {3, 3, 3})}));
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  joining->RunAndGetResult(result, error.Out());
  // The boxes share the cube from 1 to 2, so joining them should fail with an error that points
  // out two bodies. Without an error, 0 is compared and the check fails.
  Expect("bodies that show where boxes overlap", error ? GetPlaces(*error).Size() : 0, 2);
}

}  // namespace

int main() {
  try {
    RunShells();
    RunLooseTriangles();
    RunCurves();
    RunMoves();
    RunSection();
    RunPicks();
    RunOutlines();
    RunPreview();
    RunRoomsAndPanels();
    RunRemovals();
    RunErrors();
  } catch (ZEOError* error) {
    // An exception skips the remaining runs. Comparing 1 with 0 always fails, so the message is
    // printed and counted.
    Expect(ZEORef(error)->GetNLSMessage().CStr(), 1, 0);
  }
  return nbWrong;
}
