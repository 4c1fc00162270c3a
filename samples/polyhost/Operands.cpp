/*
 * Turns the OBJ files of both operands into bodies for the operators. ReadOperand parses a file
 * and checks its mesh in a fixed order: size, closed edges, then triangles that enclose nothing.
 * MakeCheckedBody builds a body from such a mesh and has the library check it. The helpers share
 * one `Bars` table, in which half h belongs to triangle h / 3. It describes the mesh as read, so
 * it must not be used once DropTwins has moved triangles.
 */
#include "Operands.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <optional>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "support/Bars.h"
#include "support/ObjFile.h"

using support::ObjError;
using support::Triangles;

namespace {

std::string Print(const ZEOMathPoint& point) {
  return ZEOUnicodeString::Format("%.9g %.9g %.9g", point.GetX(), point.GetY(), point.GetZ()).CStr();
}

ZEOMathBox GetBox(const Triangles& mesh) {
  ZEOMathBox box;
  for (const auto& corners : mesh.corners)
    for (const int corner : corners) box.Add(mesh.points[corner]);
  return box;
}

void CheckSize(const Triangles& mesh) {
  const ZEOMathBox box = GetBox(mesh);
  for (const ZEOMathPoint& corner : {box.GetLow(), box.GetHigh()})
    for (int axis = 0; axis < 3; ++axis)
      if (std::abs(corner.GetCoord(axis)) > ModelSize)
        throw ObjError("the mesh reaches " + Print(corner) + ", but coordinates end at a million");
}

// Counts for each bar how many triangles run along it in the direction of its first half, and how
// many against. Both numbers must match: 1 and 1 at a plain edge, 2 and 2 where two solids touch
// along it.
void CheckClosed(const Triangles& mesh, const support::Bars& bars) {
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    const int first = bars.GetHalf(bar, 0);
    const int start = bars.StartOf(first);
    int along = 0, against = 0;
    for (int i = 0; i < bars.CountHalves(bar); ++i) ++(bars.StartOf(bars.GetHalf(bar, i)) == start ? along : against);
    if (along == against) continue;
    const std::string place = Print(mesh.points[start]) + " to " + Print(mesh.points[bars.EndOf(first)]);
    // Turning triangles round can't balance an odd total, such as 2 and 1, so the surface has a
    // gap. An even one, such as 2 and 0, is put down to orientation.
    const bool isOpen = (along + against) % 2 == 1;
    throw ObjError((isOpen ? "the mesh is open from " : "polygons face opposite ways at the edge from ") + place);
  }
}

// Finds triangles with a reversed twin, which enclose nothing: where solids touch wall to wall, and on both sides of
// sheets without thickness.
std::vector<bool> FindTwins(const Triangles& mesh, const support::Bars& bars) {
  std::vector<bool> isTwin(mesh.corners.size());
  // The bar supplies two corners and the apex the third, so two halves of a bar with equal apexes
  // belong to triangles with the same three points.
  const auto apexOf = [&](int half) { return bars.EndOf(support::Bars::NextInTriangle(half)); };
  // The marks are read anew for each pair, so a triangle gets at most one twin: of three on the
  // same points, at least one stays unmarked.
  const auto forEachPair = [&](int bar, auto use) {
    for (int i = 1; i < bars.CountHalves(bar); ++i) {
      for (int j = 0; j < i; ++j) {
        const int one = bars.GetHalf(bar, i), other = bars.GetHalf(bar, j);
        if (apexOf(one) == apexOf(other) && !isTwin[one / 3] && !isTwin[other / 3]) use(one, other);
      }
    }
  };
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    // These come first: where a sheet lies on a wall, two of the three triangles face the same way.
    forEachPair(bar, [&](int one, int other) {
      if (bars.StartOf(one) != bars.StartOf(other)) isTwin[one / 3] = isTwin[other / 3] = true;
    });
    // A pair that is still unmarked here faces the same way, or the first pass would have matched
    // it.
    forEachPair(bar, [&](int one, int /*other*/) {
      throw ObjError("a polygon is there twice at " + Print(mesh.points[apexOf(one)]));
    });
  }
  return isTwin;
}

// Finds the twins that are sheets: from free borders inwards, where only their two sides meet.
std::vector<bool> FindSheets(const std::vector<bool>& isTwin, const support::Bars& bars) {
  std::vector<bool> isSheet(isTwin.size());
  std::vector<int> nbLeft;   // by bar: number of its triangles that aren't known as sheets
  std::vector<int> borders;  // bars with two of these
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    nbLeft.push_back(bars.CountHalves(bar));
    // If one of these two is a twin, the other is its partner, because twins share all three bars.
    // At the rim of a common wall the outer walls add two more, so the search can't start there.
    if (nbLeft[bar] == 2) borders.push_back(bar);
  }
  while (!borders.empty()) {
    const int border = borders.back();
    borders.pop_back();
    for (int i = 0; i < bars.CountHalves(border); ++i) {
      const int t = bars.GetHalf(border, i) / 3;
      if (!isTwin[t] || isSheet[t]) continue;
      isSheet[t] = true;
      // A bar is queued when its count falls to exactly 2, thus at most once. Inside a sheet it
      // falls from 4 over 3 to 2 when the pair on one side is marked, which carries the search on
      // to the next pair.
      for (int half = 3 * t; half < 3 * t + 3; ++half)
        if (const int bar = bars.GetBar(half); --nbLeft[bar] == 2) borders.push_back(bar);
    }
  }
  return isSheet;
}

// Finds the connected parts with triangles of common walls that have no twin. If the solids were merged, these
// triangles would stay inside.
std::vector<bool> FindSolidsApart(const Triangles& mesh, const support::Bars& bars, const std::vector<bool>& isTwin) {
  const int nbTriangles = static_cast<int>(isTwin.size());
  ZEODisjointSets parts(nbTriangles);
  for (int bar = 0; bar < bars.GetCount(); ++bar)
    for (int i = 1; i < bars.CountHalves(bar); ++i) parts.Join(bars.GetHalf(bar, 0) / 3, bars.GetHalf(bar, i) / 3);
  constexpr double Folded = std::numbers::pi - 0.01;  // angle between triangles that would stay; points may be rounded
  std::vector<bool> isApart(nbTriangles);
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    if (bars.CountHalves(bar) <= 2) continue;
    std::vector<int> kept;
    for (int i = 0; i < bars.CountHalves(bar); ++i)
      if (const int t = bars.GetHalf(bar, i) / 3; !isTwin[t]) kept.push_back(t);
    // Without the twins, two triangles are left that lie back to back: parts of a common wall that
    // the solids divide differently.
    if (kept.size() == 2 && mesh.GetNormal(kept[0]).GetAngleTo(mesh.GetNormal(kept[1])) > Folded)
      isApart[parts.Find(kept[0])] = true;
  }
  // Only the representative of a part was marked. Its own entry doesn't change here, so the marks
  // can be spread in place.
  for (int t = 0; t < nbTriangles; ++t) isApart[t] = isApart[parts.Find(t)];
  return isApart;
}

// Merges solids that touch wall to wall, and leaves out sheets without thickness. The solids of a connected part stay
// apart if some triangles of their common walls differ.
void DropTwins(Triangles& mesh, const support::Bars& bars) {
  const std::vector<bool> isTwin = FindTwins(mesh, bars);
  const std::vector<bool> isSheet = FindSheets(isTwin, bars), isApart = FindSolidsApart(mesh, bars, isTwin);
  std::size_t nbKept = 0;
  for (std::size_t t = 0; t < isTwin.size(); ++t) {
    if (isTwin[t] && (isSheet[t] || !isApart[t])) continue;
    // `nbKept` never exceeds `t`, so no triangle is overwritten before it was read.
    mesh.corners[nbKept] = mesh.corners[t];
    mesh.groups[nbKept++] = mesh.groups[t];
  }
  if (nbKept == 0) throw ObjError("the mesh encloses nothing");
  mesh.corners.resize(nbKept);
  mesh.groups.resize(nbKept);
}

ZEOMathBox GetBoxOfTriangle(ZEOPolyCell& face, int triangle) {
  const ZEOPolyMeshView view = face.CastToFace()->GetSurface()->GetMesh()->GetView();
  ZEOMathBox box;
  for (const int vertex : view.GetVertices(triangle)) box.Add(view.position[vertex]);
  return box;
}

// Returns a point near two triangles that cross, or if there are none, near two that overlap.
std::optional<ZEOMathPoint> FindCrossing(const ZEOPolyBody& solid, const ZEOTolerance& tolerance) {
  ZEOPolyMeetingFinder finder(tolerance);
  finder.SetWithContacts(1);
  finder.Run(solid);
  for (const ZEOPolyMeeting::Kind kind : {ZEOPolyMeeting::Crossing, ZEOPolyMeeting::Overlap}) {
    const auto found = std::ranges::find(finder.GetMeetings(), kind, &ZEOPolyMeeting::kind);
    if (found == finder.GetMeetings().end()) continue;
    const ZEOMathBox one = GetBoxOfTriangle(*found->cell[0], found->element[0]);
    const ZEOMathBox other = GetBoxOfTriangle(*found->cell[1], found->element[1]);
    // The middle of the range that both boxes share on an axis: for 0 to 4 and 3 to 10 it is 3.5.
    const auto middle = [&](int axis) {
      return 0.5 * (std::max(one.GetLow().GetCoord(axis), other.GetLow().GetCoord(axis)) +
                    std::min(one.GetHigh().GetCoord(axis), other.GetHigh().GetCoord(axis)));
    };
    return ZEOMathPoint(middle(0), middle(1), middle(2));
  }
  return std::nullopt;
}

std::string DescribeFault(const ZEOQDPolyBodyChecker& checker, const ZEOTolerance& tolerance) {
  const ZEOPolyBody* image = checker.GetPolyBody();
  if (const auto place = image ? FindCrossing(*image, tolerance) : std::nullopt)
    return "the mesh crosses itself near " + Print(*place);
  std::string fault = "the mesh is no sound volume";
  ZEOListPtrZEOQDPolyAnomaly errors;
  checker.GetErrors(errors);
  // The list counts from 1. The text is copied into `fault` before the anomalies are released.
  if (errors.Size() > 0) fault += std::string(": ") + errors[1]->GetText().CStr();
  ZEOQDPolyAnomaly::ReleaseList(errors);
  return fault;
}

}  // namespace

double ChooseResolution(const Operand& first, const Operand& second) {
  double diagonal = 0;
  for (const ZEOMathBox& box : {GetBox(first.mesh), GetBox(second.mesh)})
    diagonal = std::max(diagonal, box.GetLow().DistanceTo(box.GetHigh()));
  // The cap holds from a diagonal of 100 upwards; a diagonal of 2 gives 0.00002.
  return std::min(0.001, 1e-5 * diagonal);
}

Operand ReadOperand(const std::string& path) {
  try {
    Triangles mesh = support::ReadObjFile(path);
    if (mesh.corners.empty()) throw ObjError("there are no polygons in it");
    CheckSize(mesh);
    const support::Bars bars(mesh);
    CheckClosed(mesh, bars);
    DropTwins(mesh, bars);
    // DropTwins throws if nothing is left, so there is a front element. A single group tells
    // nothing about faces, hence the division by creases.
    const bool isOneGroup = std::ranges::count(mesh.groups, mesh.groups.front()) == std::ssize(mesh.groups);
    if (isOneGroup) support::GroupByCreases(mesh, 30);
    return {path, std::move(mesh)};
  } catch (const ObjError& error) {
    throw ObjError(path + ": " + error.what());
  }
}

ZEOBody* MakeCheckedBody(ZEOGeoFactory& factory, const Operand& operand) {
  ZEOBody* body = support::MakeBody(factory, operand.mesh);
  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(&factory, nullptr, body));
  if (checker->Run() != 0) throw ObjError(operand.path + ": " + DescribeFault(*checker, factory.GetTolerance()));
  return body;
}
