/*
 * Checks the faces of a body one by one, then how they fit together at edges, and gathers the
 * findings in one report. The face checks also yield the uses of edges by faces, which are sorted
 * by edge so that the edge checks can look up their range. There, the uses are combined with the
 * sides of the faces to see whether each skin closes. Both loops run in parallel, but their
 * results are merged in the order of the cells.
 */
#include "SkinCheck.h"

#include <algorithm>
#include <atomic>
#include <tuple>

#include "FaceCheck.h"
#include "FaceSides.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosis.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Checks {

namespace {

using Diagnosis = ZEOPolyBodyDiagnosis;
using Findings = std::vector<Finding>;

class SkinChecker {
 public:
  SkinChecker(const ZEOPolyBody& body, bool isSolid, double resolution)
      : _body(body), _isSolid(isSolid), _resolution(resolution), _sides(body) {}

  SkinReport Run() {
    // The order matters: CheckEdges reads the sorted uses from CheckFaces, and it assigns isOpen,
    // which CheckVolumes may then only raise to true.
    CheckFaces();
    CheckEdges();
    CheckVolumes();
    SortFindings();
    // The report is moved out, so a checker can run only once.
    return std::move(_report);
  }

 private:
  void CheckFaces() {
    std::vector<FaceReport> reports(_body.GetNbFaces());
    const auto getCost = [&](int i) { return 1 + _body.GetFace(i + 1)->GetSurface()->GetMesh()->GetNbTriangles(); };
    // Each task writes only to its own slot, so no lock is needed.
    Parallel::ForEachByCost(reports.size(), Parallel::ShortBlock, getCost,
                            [&](int i) { reports[i] = CheckFace(*_body.GetFace(i + 1)); });
    for (const FaceReport& report : reports) {
      Add(report.findings);
      _report.hasFreeBorder |= report.hasFreeBorder;
      _report.uses.insert(_report.uses.end(), report.uses.begin(), report.uses.end());
    }
    // CheckSides searches the uses by edge. The stable sort keeps the uses of an edge in the order
    // of the faces.
    std::stable_sort(_report.uses.begin(), _report.uses.end(),
                     [](const BorderUse& one, const BorderUse& two) { return one.edge < two.edge; });
  }
  void Add(const Findings& findings) {
    _report.findings.insert(_report.findings.end(), findings.begin(), findings.end());
  }

  void CheckEdges() {
    std::vector<Findings> findings(_body.GetNbEdges());
    // Atomic because several tasks may set it. It only ever changes to true.
    std::atomic<bool> isOpen = false;
    Parallel::ForEach(_body.GetNbEdges(), Parallel::ShortBlock / 8, [&](int i) {
      ZEOPolyEdge& edge = *_body.GetEdge(i + 1);
      CheckCurves(edge, findings[i]);
      if (!CheckSides(edge, findings[i])) isOpen = true;
    });
    for (const Findings& ofEdge : findings) Add(ofEdge);
    _report.isOpen = isOpen;
  }

  void CheckVolumes() {
    for (int i = 1; i <= _body.GetNbVolumes(); ++i) {
      // Skips orbits without faces. A volume that has no other orbits counts as open.
      ZEOPolyCellOrbit* orbit = _body.GetVolume(i)->GetFirstOrbit();
      while (orbit && ZEOPolyCellOrbitFaceIterator(orbit).End()) orbit = orbit->GetNextOrbit();
      if (!orbit) _report.isOpen = true;
    }
  }

  // All curves of an edge have to run through the same points.
  void CheckCurves(ZEOPolyEdge& edge, Findings& findings) const {
    // The first curve is the reference for all others. At most one error is kept for the curves,
    // and a different number of vertices replaces a geometric mismatch found before. An edge
    // without curves gets an error too.
    const ZEOIPolyCurve* first = nullptr;
    unsigned int error = 0;
    for (ZEOPolyEdgeCurveIterator use(&edge); !use.End(); ++use) {
      if (!first)
        first = use.GetCurve();
      else if (use.GetCurve()->GetNbVertices() != first->GetNbVertices())
        error = Diagnosis::eBadEdge_NonMatchingSurfaceVertexLine;
      else if (error == 0 && !AreTogether(*first, *use.GetCurve()))
        error = Diagnosis::eBadEdge_NonMatchingGeometry;
    }
    if (!first) error = Diagnosis::eBadEdge_InvalidNbVertices;
    if (error != 0) findings.push_back({error, &edge});
    if (!HasPosition(*edge.GetStartVertex()) || !HasPosition(*edge.GetEndVertex()))
      findings.push_back({Diagnosis::eBadEdge_NoVertexPosition, &edge});
  }
  bool AreTogether(const ZEOIPolyCurve& one, const ZEOIPolyCurve& two) const {
    // Expects equal numbers of vertices, which the caller has compared before. Points are paired
    // by rank, and a pair is skipped if either position is not available.
    for (int rank = 1; rank <= one.GetNbVertices(); ++rank) {
      ZEOMathPoint p, q;
      if (one.GetVertexPosition(rank, p) == S_OK && two.GetVertexPosition(rank, q) == S_OK &&
          p.SquareDistanceTo(q) > _resolution * _resolution)
        return false;
    }
    return true;
  }
  // One point with a position is enough.
  static bool HasPosition(const ZEOPolyVertex& vertex) {
    ZEOMathPoint position;
    for (ZEOPolyVertexPointIterator it(&vertex); !it.End(); ++it)
      if (it.GetPoint()->GetPosition(position) == S_OK) return true;
    return false;
  }

  // Around an edge, the orientations of the faces have to cancel for each skin of matter. Any number of other faces may
  // meet there, but if there are only two, they have to be wound alike. Returns false if matter is open.
  bool CheckSides(ZEOPolyEdge& edge, Findings& findings) const {
    // Only the edge is compared, so the zeros for face and side have no effect.
    const auto [first, last] =
        std::equal_range(_report.uses.begin(), _report.uses.end(), BorderUse{edge.GetCellTag(), 0, 0},
                         [](const BorderUse& one, const BorderUse& two) { return one.edge < two.edge; });
    // Sides belong to one skin if they share the volume and are alike in being one-sided. The flag
    // keeps faces without sides apart from one-sided faces outside volumes, as both have a null
    // volume.
    struct Skin {
      const ZEOPolyVolume* volume;
      bool isOneSided, isMatter;
      int count = 0, sum = 0;
    };
    std::vector<Skin> skins;
    const auto add = [&](const Skin& added, int side) {
      auto skin = std::find_if(skins.begin(), skins.end(), [&](const Skin& known) {
        return known.volume == added.volume && known.isOneSided == added.isOneSided;
      });
      if (skin == skins.end()) skin = skins.insert(skin, added);
      ++skin->count;
      skin->sum += side;
    };
    for (auto use = first; use != last; ++use) {
      // The edge lies inside this face, which continues on both sides of it and so adds nothing to
      // the balance.
      if (use->side == 0) continue;
      const auto& sides = _sides.Get(use->face);
      // Without any side, the face is counted once with its own winding and never as matter.
      if (sides[0].orientation == 0) add({nullptr, false, false}, use->side);
      // A face between two volumes counts for the skins of both, with opposite signs if its
      // orientations differ.
      for (const FaceSides::Side& side : sides)
        if (side.orientation != 0)
          add({side.volume, true, _isSolid && _sides.IsMatter(side)}, use->side * side.orientation);
    }

    bool isClosed = true, isTurned = false;
    for (const Skin& skin : skins) {
      if (skin.sum == 0) continue;
      // An even number of sides could cancel if some were turned: two sides with 1 and 1 add up to
      // 2, which is a wrong orientation. An odd number, such as a single side, cannot cancel, so
      // it only makes matter open.
      isTurned |= skin.count % 2 == 0 && (skin.isMatter || last - first == 2);
      isClosed &= !skin.isMatter;
    }
    if (isTurned) findings.push_back({Diagnosis::eBadEdge_FaceOrientations, &edge});
    return isClosed;
  }

  // Removes duplicates: both faces at an edge may report the same finding for it.
  void SortFindings() {
    // The tag stands for the cell, so the order of the findings does not depend on addresses.
    const auto key = [](const Finding& finding) { return std::tuple(finding.cell->GetCellTag(), finding.error); };
    Findings& all = _report.findings;
    std::sort(all.begin(), all.end(), [&](const Finding& one, const Finding& two) { return key(one) < key(two); });
    // Only neighbours are compared, so this needs the sorting by the same key.
    all.erase(std::unique(all.begin(), all.end(),
                          [&](const Finding& one, const Finding& two) { return key(one) == key(two); }),
              all.end());
  }

  const ZEOPolyBody& _body;
  const bool _isSolid;
  const double _resolution;
  const FaceSides _sides;
  SkinReport _report;
};

}  // namespace

// If the body is not a solid, no side counts as matter, so edges never make the report open, but a
// volume without faces still does.
SkinReport CheckSkin(const ZEOPolyBody& body, bool isSolid, double resolution) {
  return SkinChecker(body, isSolid, resolution).Run();
}

}  // namespace Checks
