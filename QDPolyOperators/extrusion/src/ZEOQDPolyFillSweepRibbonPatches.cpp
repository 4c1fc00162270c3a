// Makes patches from the shells, and the result from all patches.

#include <algorithm>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDPolyFillSweepRibbonTopExt.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

using Ext = ZEOQDPolyFillSweepRibbonTopExt;
using Chain = ZEOQDPolyEdgeChain;

// ---------------------------------------------------------------------------------------------------------------------
// Patches of the shells

HRESULT Ext::CutSweep(int number, Work& work) {
  // Cuts one sweep into patches, one per shell, and places each on the guide. Sweep numbers begin
  // at 1, so that 0 can mark fills.
  const Sweep& sweep = sweeps[number - 1];
  // An invalid profile is passed over without an error.
  if (sweep.isProfile) return sweep.isValid ? AddProfile(number, work) : S_OK;
  if (!ZEOQDPolyArePolyhedral(sweep.body)) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  ZEOBody* body = sweep.body;
  if (sweep.removed.Size() > 0) {
    // Faces are looked up in a set, so that the loop below doesn't search the list of removed
    // faces for each one.
    ZEOSetOfPtr removed;
    for (const ZEOCell* face : sweep.removed) removed.Insert(face);
    ZEOListPtrZEOCell kept;
    for (ZEOCell* face : sweep.body->GetCells(2)) {
      if (!removed.Contains(face)) kept.Append(face);
    }
    ReportDeletion(sweep.removed);
    // If no face is left, the sweep yields no patch, and the gap finding simply sees its
    // neighbours. The deletion has to be reported before this return.
    if (kept.Size() == 0) return S_OK;
    body = work.made.Add(CreateBodyFromListOfBodyCells(*sweep.body, kept));
    if (!body) return E_FAIL;
  }
  for (ZEODomain* shell : body->GetDomains(2)) {
    ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, body, shell, nullptr, ZEOHybPropagateMode{});
    });
    if (!boundary || RunSubOperator(boundary, 5, 10) != S_OK) return E_FAIL;
    const ZEOBody* border = work.made.Add(boundary.TakeResult());
    Patch patch;
    patch.sweep = number;
    patch.shell = shell;
    // A shell may have several border wires. Their runs are collected in the same patch, which is
    // what lets a closed band get its guide from one wire and its opposite border from another.
    for (const ZEODomain* domain : border->GetDomains(1)) {
      if (CutBorder(static_cast<const ZEOWire&>(*domain), sweep, patch) < 0) return E_FAIL;
    }
    // A band has neither start nor end. Other patches need both, and guide and opposite border are
    // required in either case.
    const bool isBand = patch.start.GetNbEdges() == 0 && patch.end.GetNbEdges() == 0;
    if (patch.guide.GetNbEdges() == 0 || patch.opposite.GetNbEdges() == 0 ||
        (!isBand && (patch.start.GetNbEdges() == 0 || patch.end.GetNbEdges() == 0)) || Locate(patch, work) < 0) {
      return E_FAIL;
    }
    _Patches.push_back(patch);
  }
  return S_OK;
}

// Converts an exact profile to a polyhedral one.
HRESULT Ext::AddProfile(int number, Work& work) {
  const Sweep& sweep = sweeps[number - 1];
  // The profile's vertex on the guide. It decides the direction of the chain and the place of the
  // profile.
  const ZEOGeometry* foot = sweep.onGuide[1];
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* body = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *sweep.body,
                                                       ZEOKVXJournal::Modification, journal.Get(), work.made);
  if (!body) return E_FAIL;
  // If the conversion made a new body, the foot belongs to the old one and has to be followed
  // through the journal. It must have exactly one image, or the place on the guide would be
  // ambiguous.
  if (body != sweep.body) {
    ZEOListPtrZEOGeometry images;
    if (journal->FindLasts(foot, images) < 0 || images.Size() != 1) return E_FAIL;
    foot = images[1];
    InsertJournal(journal.Get());
  }
  const auto& wire = static_cast<const ZEOWire&>(*body->GetDomains()[1]);
  Patch profile;
  profile.sweep = number;
  // The end chain must begin at the guide, as it does for patches, so the wire is read backwards
  // if its first vertex isn't the foot.
  profile.end = Chain::FromWire(wire, wire.GetVertex(0) == foot ? 1 : -1);
  profile.start = profile.end.GetReversed();
  if (!LocateVertex(*profile.end.GetVertex(0), work, profile.wire, profile.from)) return E_FAIL;
  // A profile has no width. With start and end sides that are the same line, FindGaps can treat it
  // like a patch.
  profile.to = profile.from;
  _Profiles.push_back(profile);
  return S_OK;
}

// Finds one run of edges on each side, beginning with the guide's. The border of a closed band has a whole wire on
// either side.
HRESULT Ext::CutBorder(const ZEOWire& border, const Sweep& sweep, Patch& patch) const {
  const Chain edges = Chain::FromWire(border, 1);
  const int count = edges.GetNbEdges();
  ZEOSetOfPtr onGuide, opposite;
  for (const ZEOCell* cell : sweep.onGuide) onGuide.Insert(cell);
  for (const ZEOCell* cell : sweep.opposite) opposite.Insert(cell);
  // Gives 1 for the guide, 2 for the opposite border and 0 for other edges. Positions may go past
  // the last edge: with 4 edges, position 5 means edge 1 again.
  const auto getClass = [&](int position) {
    const ZEOCell* edge = edges.cells[(position - 1) % count + 1];
    return onGuide.Contains(edge) ? 1 : opposite.Contains(edge) ? 2 : 0;
  };
  // Looks for a guide edge whose predecessor isn't one, because the wire may begin in the middle
  // of the guide run. For the classes 1, 0, 2, 0, 1, this is position 5, and the guide run
  // consists of edges 5 and 1.
  int first = 1;
  while (first <= count && (getClass(first) != 1 || getClass(first + count - 1) == 1)) ++first;
  // Either the whole wire lies on the guide or none of it does. The first edge then decides where
  // the wire belongs. If that edge has class 0, as on the border of a hole, the wire is ignored.
  if (first > count) {
    if (getClass(1) != 0) (getClass(1) == 1 ? patch.guide : patch.opposite).Append(edges);
    return S_OK;
  }
  Chain* const sides[] = {&patch.guide, &patch.end, &patch.opposite, &patch.start};
  const int classes[] = {1, 0, 2, 0};
  int side = 0;
  for (int position = first; position < first + count; ++position) {
    // A change of class leads to the next side. The runs must come in the order 1, 0, 2, 0. A
    // guide run followed directly by an opposite one fails, as does a fifth run.
    if (getClass(position) != classes[side]) ++side;
    if (side > 3 || getClass(position) != classes[side]) return E_FAIL;
    const int rank = (position - 1) % count + 1;
    sides[side]->Append(edges.GetPart(rank - 1, rank));
  }
  return side == 3 ? S_OK : E_FAIL;
}

bool Ext::LocateVertex(const ZEOVertex& vertex, Work& work, int& wire, double& place) const {
  // Stops at the first wire on which the point is found, and leaves its index from 0 and the place
  // in the output arguments.
  const auto locate = [&](const ZEOQDPolyCellPoint& point) {
    for (wire = 0; wire < std::ssize(_Layouts); ++wire) {
      if (_Layouts[wire].Locate(point, place)) return true;
    }
    return false;
  };
  const ZEORef point(new ZEOQDPolyVertexPoint(const_cast<ZEOVertex&>(vertex)));
  if (locate(*point)) return true;
  // Only vertices that the layouts can't place directly need the search for contacts. It is
  // computed on first use and kept in the work data for later calls.
  if (!work.contacts) {
    work.contacts = std::make_unique<ZEOQDPolyCellsUVPartition>(_Guide, GetSoftwareConfiguration());
    work.contacts->SetTolValue(_Tolerance.LargeResolutionForLengthTest(), 1);
    work.contacts->Compute();
  }
  ZEOQDPolyCellPoint* touched = nullptr;
  if (!work.contacts->RetrieveAContactWith(vertex, &touched)) return false;
  const ZEORef contact(touched);
  return locate(*contact);
}

// Patches have the direction of the guide. If the guide is closed, the middle of the patch shows which direction that
// is.
HRESULT Ext::Locate(Patch& patch, Work& work) {
  const int count = patch.guide.GetNbEdges();
  int wires[2];
  double places[2];
  for (const int end : {0, 1}) {
    if (!LocateVertex(*patch.guide.GetVertex(end * count), work, wires[end], places[end])) return E_FAIL;
  }
  // A patch can't lead from one wire of the guide to another.
  if (wires[0] != wires[1]) return E_FAIL;
  patch.wire = wires[0];
  const ZEOQDPolyWireLayout& layout = _Layouts[patch.wire];
  // On an open wire, the places of the ends are enough: if they decrease, the patch runs against
  // the guide.
  if (!layout.IsClosed()) {
    if (places[0] > places[1]) Turn(patch);
    std::tie(patch.from, patch.to) = std::minmax(places[0], places[1]);
    return S_OK;
  }
  const double turn = layout.GetLength();
  // The way forward along the closed guide. With a turn of 100, from 90 to 10 it is 20. Equal
  // places give a whole turn, which is what a closed band needs.
  const auto getWay = [&](double from, double to) { return to > from ? to - from : to - from + turn; };
  double inner[2];
  for (const int k : {0, 1}) {
    const int rank = k == 0 ? 1 : count;
    const auto& edge = static_cast<const ZEOEdge&>(*patch.guide.cells[rank]);
    ZEOMathPoint point;
    // The first probe lies near the beginning of the chain and the second near its end. An edge
    // used backwards needs the complementary ratio. If the chain has a single edge, both probes
    // lie on it, at one and three quarters.
    const double ratio = (k == 0) == (patch.guide.orientations[rank] > 0) ? 0.25 : 0.75;
    if (_EvalToolKit.EvalPointOnEdge(edge, ratio, point) < 0) return E_FAIL;
    ZEOVertex* probe = work.made.Add(_ToolKit.BuildPolyVertexInSpace(point));
    int wire = 0;
    if (!LocateVertex(*probe, work, wire, inner[k]) || wire != patch.wire) return E_FAIL;
  }
  // Going forward from the first end, the first probe must come first. Take a turn of 100 and one
  // edge that runs backwards from 20 to 90. The probes are at 12.5 and 97.5, the ways to them are
  // 92.5 and 77.5, so the patch is turned and goes from 90 to 120.
  if (getWay(places[0], inner[0]) > getWay(places[0], inner[1])) {
    Turn(patch);
    std::swap(places[0], places[1]);
  }
  patch.from = places[0];
  patch.to = places[1] > places[0] ? places[1] : places[1] + turn;  // at a vertex, exactly its place
  return S_OK;
}

// Reversing the four chains and exchanging start and end keeps the cycle of the border intact. The
// shell itself isn't touched here; JoinPatches reverses it, guided by the flag.
void Ext::Turn(Patch& patch) {
  patch.isTurned = true;
  patch.guide = patch.guide.GetReversed();
  patch.opposite = patch.opposite.GetReversed();
  std::swap(patch.start, patch.end);
  patch.start = patch.start.GetReversed();
  patch.end = patch.end.GetReversed();
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

// Orients all shells so that they lie on the left of the guide.
ZEOBody* Ext::JoinPatches(Work& work) {
  for (Patch& patch : _Patches) {
    // Fills have no shell and keep the body that FillGap gave them.
    if (!patch.shell) continue;
    patch.body = work.made.Add(_PolyFactory.CreateBody());
    auto* shell = static_cast<ZEOShell*>(patch.shell);
    patch.body->AddDomain(patch.isTurned ? *_ToolKit.CreateShellWithReverseOrientation(*shell) : *shell);
  }
  ZEOListPtrZEOBody bodies;
  for (const Patch* patch : GetPatchesAlongGuide()) {
    if (!patch->isEmpty) bodies.Append(patch->body);
  }
  if (bodies.Size() == 0) return nullptr;
  // A single body needs no join. Without a journal, FindOutputCells takes its cells as they are.
  if (bodies.Size() == 1) {
    FindOutputCells(nullptr);
    return bodies[1];
  }
  ZEOQDPolySubOperator join(
      ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get()),
      [&](ZEOTopData* topData) { return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies); });
  if (!join) return nullptr;
  join->SetVolumeCreationMode(0, 0);
  if (RunSubOperator(join, 70, 95) != S_OK) return nullptr;
  // Joining may replace cells, so the faces and chains of the patches are looked up through its
  // journal. Later steps have to use these output chains.
  FindOutputCells(join.GetJournal());
  InsertJournal(join.GetJournal());
  return work.made.Add(join.TakeResult());
}

void Ext::FindOutputCells(const ZEOKVXJournalList* joining) {
  const auto findImages = [&](ZEOCell* cell) {
    ZEOListPtrZEOGeometry lasts;
    if (joining) {
      joining->FindLasts(cell, lasts, ZEOKVXJournal::OrItself);
    } else {
      lasts.Append(cell);
    }
    ZEOListPtrZEOCell images;
    for (ZEOGeometry* last : lasts) {
      auto* image = ZEOKVXCast<ZEOCell>(last);
      // Images of another dimension are dropped, such as an edge that came from a face. Several
      // sources may share an image, which is listed once.
      if (image && image->GetDimension() == cell->GetDimension()) images.AppendOnce(image);
    }
    return images;
  };
  const auto findChain = [&](const Chain& chain) {
    Chain images;
    for (int k = 1; k <= chain.GetNbEdges(); ++k) {
      const auto getWay = [](ZEOCell& cell) {
        ZEOMathPoint ends[2];
        static_cast<ZEOEdge&>(cell).GetStartVertex()->GetPoint(ends[0]);
        static_cast<ZEOEdge&>(cell).GetEndVertex()->GetPoint(ends[1]);
        return ends[1] - ends[0];
      };
      for (ZEOCell* image : findImages(chain.cells[k])) {
        // An image may run against its source. A negative product of their ways shows this, and
        // the orientation is then negated so that the chain keeps its direction.
        const bool isTurned = getWay(*image) * getWay(*chain.cells[k]) < 0;
        images.Append(*image, isTurned ? -chain.orientations[k] : chain.orientations[k]);
      }
    }
    return images;
  };
  for (Patch& patch : _Patches) {
    if (patch.isEmpty) continue;
    for (ZEOCell* face : patch.body->GetCells(2)) patch.faces.Append(findImages(face));
    patch.onGuide = findChain(patch.guide);
    patch.onOpposite = findChain(patch.opposite);
  }
}

bool Ext::IsOnPatch(const ZEOCell& guideCell, const Patch& patch) const {
  const ZEOWire& wire = *_Wires[patch.wire];
  const ZEOQDPolyWireLayout& layout = _Layouts[patch.wire];
  double places[2];
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&guideCell)) {
    if (!layout.GetEdgePlaces(*edge, places)) return false;
    // Touching at one end isn't enough, since the comparisons are strict. On a closed guide of
    // length 100, a patch from 90 to 120 covers the edge from 0 to 10 only after a shift by 100,
    // as 100 to 110.
    const auto covers = [&](double shift) { return places[0] + shift < patch.to && places[1] + shift > patch.from; };
    return covers(0) || (layout.IsClosed() && covers(layout.GetLength()));
  }
  // A cell that isn't an edge must be a vertex. It belongs to a fill in contact at exactly its
  // place, but not to a sweep or to a fill with some width.
  const int rank = wire.LocateVertex(static_cast<const ZEOVertex&>(guideCell));
  return rank >= 0 && patch.sweep == 0 && patch.from == patch.to &&
         layout.GetVertexPlaces()[rank] == layout.GetInFirstTurn(patch.from);
}
