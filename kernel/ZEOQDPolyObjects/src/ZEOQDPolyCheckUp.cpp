#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"

#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

namespace {

constexpr int FoundByChecker = 1;
constexpr int FailedRun = 66;

class Checker {
 public:
  Checker(ZEOBody& body, ZEOListPtrZEOQDPolyAnomaly& errors) : _Body(body), _Errors(errors) {}

  void Run() {
    CheckEdges();
    CheckWires();
    CheckLoops();
    CheckShells();
    CheckVolumes();
    CheckLumps();
  }

 private:
  void CheckEdges();
  void CheckWires();
  void CheckLoops();
  void CheckShells();
  void CheckVolumes();
  void CheckLumps();
  void CheckChain(const ZEOEdgeDomain& domain, bool mustClose, ZEOTopology& offender);

  void Report(int description, ZEOTopology& offender, ZEOTopology* other, const char* text) {
    _Errors.Append(ZEOQDPolyAnomaly::Offense(&_Body, &offender, other, FoundByChecker, description, "%s", text));
  }

  ZEOBody& _Body;
  ZEOListPtrZEOQDPolyAnomaly& _Errors;
};

void Checker::CheckEdges() {
  for (ZEOCell* cell : _Body.GetCells(1)) {
    const ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    if (edge.GetStartVertex() && edge.GetEndVertex()) continue;
    if (!edge.IsInfinite()) Report(ZEOQDPolyAnomaly::General, *cell, nullptr, "Edge without its two vertices");
  }
}

void Checker::CheckWires() {
  for (ZEODomain* wire : _Body.GetDomains(1)) CheckChain(*ZEOKVXCast<ZEOEdgeDomain>(wire), false, *wire);
}

void Checker::CheckLoops() {
  for (ZEOCell* face : _Body.GetCells(2)) {
    for (const auto& [domain, location] : face->GetLocatedDomains()) {
      const ZEOLoop* loop = ZEOKVXCast<ZEOLoop>(domain);
      if (loop && location != ZEOLocationInside) CheckChain(*loop, true, *face);
    }
  }
}

void Checker::CheckChain(const ZEOEdgeDomain& domain, bool mustClose, ZEOTopology& offender) {
  const auto vertexAt = [&domain](int rank, short end) {
    short orientation = 0;
    const ZEOEdge* edge = domain.GetEdge(rank, &orientation);
    return orientation == end ? edge->GetStartVertex() : edge->GetEndVertex();
  };
  const int count = domain.GetNbEdges();
  for (int rank = 1; rank < count; ++rank) {
    if (vertexAt(rank, -1) == vertexAt(rank + 1, 1)) continue;
    return Report(ZEOQDPolyAnomaly::General, offender, domain.GetEdge(rank), "Edges that do not follow each other");
  }
  if (mustClose && count > 0 && vertexAt(count, -1) != vertexAt(1, 1)) {
    Report(ZEOQDPolyAnomaly::General, offender, domain.GetEdge(count), "Border of a face that does not close");
  }
}

void Checker::CheckShells() {
  struct EdgeUses {
    int count, sumOfSides;
    int face;  // the first one, by its position in the shell, from 0
  };
  const ZEOListPtrZEODomain shells = _Body.GetDomains(2);
  for (ZEODomain* shell : shells) {
    ZEOObjectNumbers rankOfEdge;
    std::vector<std::pair<ZEOCell*, EdgeUses>> edges;
    ZEODisjointSets parts(shell->GetNbCells());
    const ZEOCell* latest = nullptr;
    int nbFaces = 0;
    ZEOForEachLowerUse(*shell, [&](ZEOCell& lower, int side, const ZEOCell& face) {
      if (std::exchange(latest, &face) != &face) ++nbFaces;
      int& rank = rankOfEdge[lower];
      if (rank == 0) {
        edges.push_back({&lower, {0, 0, nbFaces - 1}});
        rank = static_cast<int>(edges.size());
      }
      EdgeUses& uses = edges[rank - 1].second;
      parts.Join(uses.face, nbFaces - 1);
      uses.count += side == 0 ? 2 : 1;  // an edge inside a face has that face on both sides
      uses.sumOfSides += side;
    });
    bool isWhole = true;
    for (int face = 1; face < nbFaces && isWhole; ++face) isWhole = parts.Find(face) == 0;
    if (!isWhole) Report(ZEOQDPolyAnomaly::DomainConnection, *shell, nullptr, "Shell in several parts");
    for (const auto& [edge, uses] : edges) {
      if (uses.count != 2 || uses.sumOfSides == 0) continue;
      if (edge->GetBoundedTopObjects(&_Body, nullptr, nullptr, 0) > 2)
        continue;  // faces of other shells meet there, too
      Report(ZEOQDPolyAnomaly::FaceOrientations, *edge, shell, "Neighbouring faces of opposite orientations");
    }
  }
}

void Checker::CheckVolumes() {
  for (ZEOCell* volume : _Body.GetCells(3)) {
    for (const auto& [domain, location] : volume->GetLocatedDomains()) {
      ZEOShell* shell = ZEOKVXCast<ZEOShell>(domain);
      if (!shell || location == ZEOLocationInside || shell->IsClosed()) continue;
      Report(ZEOQDPolyAnomaly::General, *volume, shell, "Border of a volume that does not close");
    }
  }
}

void Checker::CheckLumps() {
  if (_Body.GetNbDomains() < 2) return;
  ZEOObjectNumbers lumpOfFace;  // the lump's position in the body
  for (int k = 1; k <= _Body.GetNbDomains(); ++k) {
    ZEOLump* lump = ZEOKVXCast<ZEOLump>(_Body.GetDomain(k));
    if (!lump) continue;
    const ZEOListPtrZEOCell faces = lump->GetCells(2);
    ZEOListPtrZEODomain touched;
    for (const ZEOCell* face : faces) {
      int& first = lumpOfFace[*face];
      if (first == 0) first = k;
      if (first != k) touched.AppendOnce(_Body.GetDomain(first));
    }
    for (ZEODomain* other : touched) {
      Report(ZEOQDPolyAnomaly::DomainConnection, *other, lump, "Lumps with a common face");
    }
  }
}

}  // namespace

HRESULT ZEOQDPolyCheckUp::CheckTopo(ZEOBody* body, unsigned char freezeMode, ZEOSoftwareConfiguration* configuration,
                                    int throwLevel) {
  ZEOListPtrZEOQDPolyAnomaly errors, warnings;
  const HRESULT status = CheckTopo(body, freezeMode, configuration, errors, warnings, 0);
  ZEOQDPolyAnomaly::ReleaseList(errors);
  if (status == S_FALSE && throwLevel > 0) ZEOError::Throw(new ZEOQDPolyInternalError(FailedRun), __FILE__, __LINE__);
  return status;
}

HRESULT ZEOQDPolyCheckUp::CheckTopo(ZEOBody* body, unsigned char, ZEOSoftwareConfiguration*,
                                    ZEOListPtrZEOQDPolyAnomaly& errors, ZEOListPtrZEOQDPolyAnomaly&, int throwLevel) {
  if (!body || body->IsRemoved()) return E_FAIL;
  const int nbKnownErrors = errors.Size();
  Checker(*body, errors).Run();
  const bool isValid = errors.Size() == nbKnownErrors;
  body->SetLabel(ZEOTopology::TopologicalLabel, isValid ? 1 : 0);
  if (!isValid && throwLevel > 0) ZEOError::Throw(new ZEOQDPolyInternalError(FailedRun), __FILE__, __LINE__);
  return isValid ? S_OK : S_FALSE;
}
