#include "Operands.h"

#include <algorithm>
#include <cstdio>
#include <set>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"
#include "support/Bars.h"
#include "support/Bodies.h"
#include "support/ObjFile.h"

using support::Triangles;

namespace {

std::string Print(const ZEOMathPoint& point) {
  char text[96];
  std::snprintf(text, sizeof text, "%.9g %.9g %.9g", point.GetX(), point.GetY(), point.GetZ());
  return text;
}

void CheckClosed(const Triangles& mesh) {
  const support::Bars bars(mesh);
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    const int first = bars.GetHalf(bar, 0);
    const int start = bars.StartOf(first);
    int along = 0, against = 0;
    for (int i = 0; i < bars.CountHalves(bar); ++i) ++(bars.StartOf(bars.GetHalf(bar, i)) == start ? along : against);
    if (along == against) continue;
    const std::string place = Print(mesh.points[start]) + " to " + Print(mesh.points[bars.EndOf(first)]);
    const bool isOpen = (along + against) % 2 == 1;
    throw support::ObjError((isOpen ? "the mesh is open from " : "polygons face opposite ways at the edge from ") +
                            place);
  }
}

// Keeps the first place where the mesh crosses itself.
class CrossingObserver : public ZEOPolyBodyGeoCheckerObserver {
 public:
  void AddIntersection(ZEOPolyFace* face, int triangle, ZEOPolyFace*, int) override {
    int corners[3];
    const ZEOIPolyMesh* mesh = face->GetSurface()->GetMesh();
    if (place.empty() && mesh->GetTriangle(triangle, corners) == S_OK) {
      ZEOMathPoint point;
      mesh->GetVertexPosition(corners[0], point);
      place = Print(point);
    }
  }
  unsigned char Progress(double) override { return 1; }

  std::string place;
};

}  // namespace

Triangles ReadSolid(const std::string& path) {
  try {
    Triangles mesh = support::ReadObjFile(path);
    if (mesh.corners.empty()) throw support::ObjError("there are no polygons in it");
    CheckClosed(mesh);
    if (std::set(mesh.groups.begin(), mesh.groups.end()).size() < 2) support::GroupByCreases(mesh, 30);
    return mesh;
  } catch (const support::ObjError& error) {
    throw support::ObjError(path + ": " + error.what());
  }
}

void CheckCrossings(const std::string& path, const Triangles& solid, const ZEOTolerance& tolerance) {
  const ZEORef observer(new CrossingObserver);
  ZEOPolyBodyGeoChecker checker;
  checker.RegisterObserver(observer.Get());
  if (checker.FullCheck(support::MakePolyBody(solid, support::Kind::Skin).Get(), -1.0, tolerance) != S_OK)
    throw support::ObjError(path + ": the mesh crosses itself near " + observer->place);
}

double ChooseResolution(const std::vector<Triangles>& solids) {
  double diagonal = 0;
  for (const Triangles& solid : solids) {
    ZEOMathBox box;
    for (const ZEOMathPoint& point : solid.points) box.Add(point);
    diagonal = std::max(diagonal, box.GetLow().DistanceTo(box.GetHigh()));
  }
  return std::min(0.001, 1e-6 * diagonal);
}
