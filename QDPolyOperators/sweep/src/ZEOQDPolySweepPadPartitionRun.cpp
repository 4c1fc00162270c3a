// The run of the pad partition.

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyClosedEdges.h"
#include "ZEOQDPolyMoveValues.h"
#include "ZEOQDPolySweepPadPartitionTopExt.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyDisconnectShellBoundaryTopOper.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "sweep/ZEOQDPolySweepWireCoupling.h"

using Ext = ZEOQDPolySweepPadPartitionTopExt;

// Percentages of the progress, according to the time that the steps take. The last step checks the result.
static constexpr double StripsStart = 20, LayersStart = 30, CheckStart = 50;

// Prepares the surface once, splits its border into groups of wires, and builds all layers on each
// group as a separate part. The volumes of all parts then go into one result, and the bodies of
// the same layer are joined across the parts. Journals and layer bodies reach the caller only
// after the last step that can fail.
int Ext::RunOperator() {
  Clear();
  if (options.layers.empty()) return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
  Pad pad;
  if (SetProgressionValue(2) < 0 || PrepareSurface(pad) < 0) return E_FAIL;
  const std::vector<ZEOBody*> borders = GroupWiresByLevel(*pad.border, pad.surface, pad.sketches.empty(), pad.made);
  std::vector<std::vector<Sketch>> sketches = ZEOQDPolyDistributeValues(borders, pad.sketches);
  std::vector<Pad> parts(borders.size());
  ZEOListPtrZEOCell volumes;
  for (std::size_t k = 0; k < parts.size(); ++k) {
    parts[k].shareOfProgress = 1 / static_cast<double>(parts.size());
    // With four parts, each has a share of 0.25, and the third one starts at 0.5.
    parts[k].progress = static_cast<double>(k) * parts[k].shareOfProgress;
    // TakePart looks for a common value among the sketches of the part, so they must be there
    // before it is called.
    parts[k].sketches = std::move(sketches[k]);
    TakePart(pad, *borders[k], parts[k]);
    if (BuildPart(parts[k], volumes) < 0) return E_FAIL;
  }
  if (volumes.Size() == 0) return E_FAIL;
  ZEOBody* result = pad.made.Add(CreateBodyFromListOfCells(volumes));
  if (!result) return E_FAIL;
  if (!IsResultZEOBodyReady(*result)) return Fail("QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
  if (SetProgressionValue(99) < 0) return E_FAIL;

  // Deletions are reported only now, since later steps still refer to the working cells as the
  // origin of their own cells.
  const auto deleteWorkingCells = [&](ZEOKVXJournalList& journal) {
    for (const Pad& part : parts) DeleteWorkingCells(part, journal);
    if (pad.cutCells.Size() > 0) journal.ReportDeletion(pad.cutCells);
  };
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) deleteWorkingCells(*journal);
  for (std::size_t layer = 0; layer < options.layers.size(); ++layer) {
    // Layers for which the caller gave no journal have an empty entry here, which keeps the
    // indices equal to those of the layers.
    if (!pad.journals[layer]) continue;
    deleteWorkingCells(*pad.journals[layer]);
    // Up to this point the layer's events are kept in a journal of this run, so a run that fails
    // earlier leaves the caller's journal as it was.
    options.layers[layer].journal->InsertCopy(*pad.journals[layer]);
    options.layers[layer].journal->Tass();
  }
  for (int layer = 1; layer <= parts.front().layerBodies.Size(); ++layer) {
    // The body of the first part becomes the one handed out, so it has to leave the list of bodies
    // that the part keeps. Each part has built the layers in the same order, so equal indices mean
    // the same layer.
    ZEOBody* const body = parts.front().made.Release(parts.front().layerBodies[layer]);
    for (std::size_t k = 1; k < parts.size(); ++k) {
      for (ZEODomain* domain : parts[k].layerBodies[layer]->GetDomains()) body->AddDomain(*domain);
    }
    _LayerResults.Append(body);
  }
  SetResult(pad.made.Release(result));
  return S_OK;
}

// The bodies of an earlier run belong to the caller.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _LayerResults.RemoveAll();
}

// Removes working wires from the journal: their edges lie inside the borders of the layers.
void Ext::DeleteWorkingCells(const Pad& pad, ZEOKVXJournalList& journal) {
  for (const Copy& copy : pad.copies) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*copy.border, journal, 1, 0);
  }
  for (const ZEOBody* wires : pad.wires) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*wires, journal, 1, 0);
  }
  // A copy stays unused if no layer has it as an end, or if an inner part took its place in each
  // layer that ends there. None of its cells are in the result then.
  for (const Copy& copy : pad.copies) {
    if (!copy.isUsed) journal.ReportDeletion(ZEOListPtrZEOGeometry(copy.surface->GetCells()));
  }
}

// Adds what a step reports to the operator's journal, and to that of each layer.
void Ext::KeepJournal(const Pad& pad, const ZEOKVXJournalList& journal) {
  InsertJournal(&journal);
  for (const auto& ofLayer : pad.journals) {
    if (ofLayer) ofLayer->InsertCopy(journal);
  }
}

// Created faces get `mark`, which stands for their position in the layer.
void Ext::CopyToLayer(const ZEOKVXJournalList& source, ZEOKVXJournalList* target, int mark) {
  // Without a target the loop ends at once, so callers need not check whether the layer has a
  // journal.
  for (const ZEOKVXJournal* item = source.Next(nullptr); target && item; item = source.Next(item)) {
    ZEOListPtrZEOGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    // Events that leave no cell behind, such as deletions, are not passed on.
    if (lasts.Size() == 0) continue;
    if (item->GetType() != ZEOKVXJournal::Creation) {
      target->Report(item->GetType(), firsts, lasts);
      continue;
    }
    // Created cells are reported one by one, because each face needs its own mark. Edges and
    // vertices get none.
    for (ZEOGeometry* created : lasts) {
      target->ReportCreation(firsts, created, ZEOKVXCast<ZEOFace>(created) ? new ZEOKVXJournalInfo(mark) : nullptr);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The surface

static bool AreSame(const ZEOQDPolySweepSketch& first, const ZEOQDPolySweepSketch& second) {
  // Vertices are left out on purpose of the comparison: two sketches at different places count as
  // the same if their dots agree.
  return first.dots == second.dots;
}

// Brings the surface into a state that the other steps can rely on: cut at the sketch vertices,
// without sheets that touch in vertices only, and with all sheets turned alike. Steps that replace
// the surface come before the border is found, or are followed by finding it again. Filling holes
// comes last, because it needs the final sketches, the border and the orientation.
HRESULT Ext::PrepareSurface(Pad& pad) {
  for (const Layer& layer : options.layers) {
    // The journals must exist before the first cut, as KeepJournal writes to them from then on.
    pad.journals.emplace_back(layer.journal ? new ZEOKVXJournalList(GetSoftwareConfiguration()) : nullptr);
  }
  pad.surface = &_Surface;
  pad.globalSketch = options.globalSketch;
  pad.sketches = options.localSketches;
  // If the vertices belong to the surface itself, there is nothing to cut.
  if (options.bodyOfVertices && options.bodyOfVertices != &_Surface) {
    ZEOListPtrZEOCell vertices;
    for (const Sketch& sketch : pad.sketches) vertices.Append(sketch.vertices);
    if (vertices.Size() > 0 && CutSurface(vertices, pad) < 0) return E_FAIL;
  }
  if (DoSheetsTouch(*pad.surface) && PartSheets(pad) < 0) return E_FAIL;
  TurnSheets(pad);
  if (FindBorder(pad) < 0) return E_FAIL;
  // Cutting at these vertices changes the surface, so the border found just before is out of date
  // and is computed once more.
  const ZEOListPtrZEOCell inClosedEdges(ZEOQDPolyMakeVerticesInClosedEdges(*pad.border, _ToolKit, pad.made));
  if (inClosedEdges.Size() > 0 && (CutSurface(inClosedEdges, pad) < 0 || FindBorder(pad) < 0)) return E_FAIL;
  // This has to run before CloseHoles, which does nothing as long as local sketches are left.
  ZEOQDPolyTakeCommonValue(*pad.border, pad.globalSketch, pad.sketches, AreSame);
  const HRESULT code = ZEOQDPolyOperUtil::EstimateTopoAreaOrientation(GetSoftwareConfiguration(), pad.border,
                                                                      _ProfilePlane.GetNormal(), pad.areaOrientation);
  if (code < 0) return code;
  // Layers on a tube, or on a wall along the direction, would enclose nothing.
  const bool hasArea = pad.areaOrientation == 1 || pad.areaOrientation == -1;
  return hasArea ? CloseHoles(pad) : Fail("QDPolyInPolyProfileParallel_ERR_9224", _Surface.GetCells(2));
}

// Derives the border from the current surface. It must be called again whenever a step changes the
// outline of pad.surface. The previous border stays in pad.made, so pointers to it remain usable
// during the run.
HRESULT Ext::FindBorder(Pad& pad) {
  ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, pad.surface, nullptr, nullptr, ZEOHybPropagateMode{});
  });
  if (!boundary || RunSubOperator(boundary, 2, 4) != S_OK) return E_FAIL;
  pad.border = pad.made.Add(boundary.TakeResult());
  return S_OK;
}

// Cuts the surface at vertices that lie on its border.
HRESULT Ext::CutSurface(const ZEOListPtrZEOCell& vertices, Pad& pad) {
  ZEOBody* const body = pad.made.Add(CreateBodyFromListOfCells(vertices));
  // S_FALSE is not negative, so the callers go on with the uncut surface.
  if (!body) return S_FALSE;
  ZEOQDPolySubOperator cut(
      ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get()),
      [&](ZEOTopData* topData) {
        return ZEOCreatePolyDisconnectShellBoundaryTopOper(&_PolyFactory, topData, pad.surface, body);
      });
  if (!cut || RunSubOperator(cut, 2, 3) != S_OK) return E_FAIL;
  for (Sketch& sketch : pad.sketches) {
    for (ZEOVertex*& vertex : sketch.vertices) {
      // The sketches must refer to vertices of the cut surface, or later steps would not find them
      // on its border. A vertex without an image stays as it is.
      if (ZEOVertex* image = cut->GetImageOfDisconnectingVertex(vertex)) vertex = image;
    }
  }
  KeepJournal(pad, *cut.GetJournal());
  for (const ZEOKVXJournal* item = cut.GetJournal()->Next(nullptr); item; item = cut.GetJournal()->Next(item)) {
    ZEOListPtrZEOGeometry made;
    item->GetLastObjs(made);
    // Cells that were merely kept are those of the input, and must not be reported as deleted at
    // the end.
    if (item->GetType() != ZEOKVXJournal::Keeping) pad.cutCells.Append(made);
  }
  // The operator may hand back its input if nothing was cut. That body must not be added to
  // pad.made a second time.
  if (cut.GetResult() != pad.surface) pad.surface = pad.made.Add(cut.TakeResult());
  return S_OK;
}

// Returns whether sheets touch in vertices only.
bool Ext::DoSheetsTouch(const ZEOBody& surface) {
  int nbVertices = 0, nbEdges = 0;
  for (const ZEODomain* sheet : surface.GetDomains()) {
    nbVertices += sheet->GetCells(0).Size();
    nbEdges += sheet->GetCells(1).Size();
  }
  // A vertex shared by two sheets is counted once for each of them. Two triangles that meet in one
  // vertex give 6 vertices against 5 in the body, but 6 edges against 6. If they shared an edge,
  // it would be 6 edges against 5, and they would not count as touching.
  return nbVertices > surface.GetCells(0).Size() && nbEdges == surface.GetCells(1).Size();
}

// Gives each sheet its own vertices, as layers follow a border by its vertices.
HRESULT Ext::PartSheets(Pad& pad) {
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* const parted = pad.made.Add(_PolyFactory.CreateBody());
  std::map<const ZEOCell*, ZEOListPtrZEOGeometry> images;
  for (ZEODomain* sheet : pad.surface->GetDomains()) {
    // One copier for each sheet is what separates them: a shared vertex gets a new image in every
    // run. A single copier for all sheets would keep it shared.
    ZEOCloneManager copier(&_PolyFactory, 1, GetSoftwareConfiguration());
    copier.Add(sheet);
    if (copier.Run() != 0) return E_FAIL;
    parted->AddDomain(*ZEOKVXCast<ZEODomain>(copier.ReadImage(sheet)));
    for (ZEOCell* cell : sheet->GetCells()) images[cell].Append(ZEOKVXCast<ZEOGeometry>(copier.ReadImage(cell)));
  }
  for (ZEOCell* cell : pad.surface->GetCells()) {
    // A shared vertex is reported once, with the images from all its sheets, so the journal shows
    // that it was split.
    journal->Report(ZEOKVXJournal::Modification, {cell}, images[cell]);
    pad.cutCells.Append(images[cell]);
  }
  for (Sketch& sketch : pad.sketches) {
    ZEOListPtrZEOVertex vertices;
    for (ZEOVertex* vertex : sketch.vertices) {
      // A vertex that is not on the surface is kept. The lookup in the next loop then yields an
      // empty list and adds nothing. A shared vertex is replaced by all its images, so its sketch
      // holds on each sheet.
      if (!images.contains(vertex)) vertices.Append(vertex);
      for (ZEOGeometry* image : images[vertex]) vertices.Append(ZEOKVXCast<ZEOVertex>(image));
    }
    sketch.vertices = vertices;
  }
  KeepJournal(pad, *journal);
  pad.surface = parted;
  return S_OK;
}

// Reverses sheets so that all face the same direction as the first one. The whole surface has only one side on which
// layers lead outwards.
void Ext::TurnSheets(Pad& pad) {
  const ZEOListPtrZEODomain sheets = pad.surface->GetDomains(2);
  if (sheets.Size() < 2) return;
  std::vector<short> orientations;
  for (ZEODomain* sheet : sheets) {
    ZEOQDPolyOperUtil::EstimateTopoAreaOrientation(GetSoftwareConfiguration(), sheet, _ProfilePlane.GetNormal(),
                                                   orientations.emplace_back());
  }
  // Orientations of 1, -1 and 1 mean that the second sheet gets reversed.
  const auto isTurned = [&](short orientation) { return orientation == -orientations.front(); };
  if (std::ranges::none_of(orientations, isTurned)) return;
  ZEOBody* const alike = pad.made.Add(_PolyFactory.CreateBody());
  for (int k = 1; k <= sheets.Size(); ++k) {
    auto& sheet = static_cast<ZEOShell&>(*sheets[k]);
    // Sheets count from 1 and orientations from 0. Sheets that already face the right way are used
    // again without a copy.
    alike->AddDomain(isTurned(orientations[k - 1]) ? *_ToolKit.CreateShellWithReverseOrientation(sheet) : sheet);
  }
  pad.surface = alike;
}

// Takes the sheets within these borders as one part of the surface.
void Ext::TakePart(const Pad& pad, ZEOBody& border, Pad& part) {
  part.border = &border;
  part.surface = pad.surface;
  // If the group is the whole border, the part takes the whole surface. Otherwise a sheet belongs
  // to the part as soon as one of its vertices lies on the border of the part.
  if (&border != pad.border) {
    part.surface = part.made.Add(_PolyFactory.CreateBody());
    for (ZEODomain* sheet : pad.surface->GetDomains()) {
      const auto isOnBorder = [&](const ZEOCell* vertex) { return border.IsHolding(*vertex); };
      if (std::ranges::any_of(sheet->GetCells(0), isOnBorder)) part.surface->AddDomain(*sheet);
    }
  }
  part.areaOrientation = pad.areaOrientation;
  part.globalSketch = pad.globalSketch;
  // Sketches that differ over the whole border may still agree within one part, which then gets by
  // with a global one.
  ZEOQDPolyTakeCommonValue(border, part.globalSketch, part.sketches, AreSame);
  // The parts share these journals with the whole pad, so all of them write to the same one for a
  // given layer.
  part.journals = pad.journals;
}

// Runs the steps for one part in the order in which they depend on each other. The coupling object
// gathers the copies of the border and the strips between dots, and BuildLayers refers to them by
// rank. Ranks are valid only for this object and hence for this part. The first step that fails
// stops the others.
HRESULT Ext::BuildPart(Pad& part, ZEOListPtrZEOCell& volumes) {
  ZEOQDPolySweepWireCoupling coupling;
  Master master(*part.border, _PolyFactory, GetSoftwareConfiguration());
  const bool isBuilt = PrepareMaster(part, master) >= 0 && CopySurface(part, coupling) >= 0 &&
                       ComputeStrips(master, part, coupling) >= 0 && BuildLayers(master, part, coupling, volumes) >= 0;
  return isBuilt ? S_OK : E_FAIL;
}

// Converts a percentage between the first strip and the last layer of one part to that of the whole run.
static double GetProgress(double percent, double start, double share) {
  // For the second of two parts, start and share are 0.5. A percentage of 35 is halfway between 20
  // and 50, so the part is at 0.75 of the range, which gives 42.5.
  return std::lerp(StripsStart, CheckStart, start + share * (percent - StripsStart) / (CheckStart - StripsStart));
}

// Gives the master all it needs to split the profiles into steps between nodes and into segments
// for each layer: the plane, the directions at the border's vertices, the sketches, the layers and
// the translations. ComputeStrips and BuildLayer read the outcome.
HRESULT Ext::PrepareMaster(const Pad& pad, Master& master) {
  ZEOQDPolyBisectorPlanesEngine bisectors(_PolyFactory, *pad.border, GetSoftwareConfiguration(), _ProfilePlane);
  bisectors.SetSide(1);
  bisectors.KeepCorners();
  master.SetPlane(_ProfilePlane);
  master.SetBisectors(bisectors.ComputeBisectorDirections());
  if (pad.globalSketch) master.sketches.push_back(*pad.globalSketch);
  master.sketches.insert(master.sketches.end(), pad.sketches.begin(), pad.sketches.end());
  if (master.sketches.empty()) master.sketches.emplace_back();  // for layers without dots
  master.layers = options.layers;
  master.translations = options.translations;
  ZEOError* error = nullptr;
  const HRESULT code = master.AnalyzeProfiles(error);
  // An error is passed on even if the code does not report a failure.
  if (error) SetPendingError(error);
  return code < 0 ? Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232") : code;
}

// Copies the surface for each translation, and records the step from the border to its copy.
HRESULT Ext::CopySurface(Pad& pad, ZEOQDPolySweepWireCoupling& coupling) {
  // There is one copy for each translation, in the same order. BuildLayer finds the copy of
  // translation n at index n - 1, so none may be left out, even if two values are equal.
  for (const double value : options.translations) {
    ZEOTransfoManager copier(value * _ProfilePlane.GetNormal(), &_PolyFactory, 10, GetSoftwareConfiguration());
    copier.Add(pad.surface);
    // The border goes through the same run as the surface, since RecordCopy reads the images of
    // its cells from this copier.
    copier.Add(pad.border);
    if (copier.Run() != 0) return E_FAIL;
    Copy copy{pad.made.Add(ZEOKVXCast<ZEOBody>(copier.ReadImage(pad.surface))),
              pad.made.Add(ZEOKVXCast<ZEOBody>(copier.ReadImage(pad.border))), 0,
              ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration()))};
    if (!copy.surface || !copy.border) return E_FAIL;
    for (const int dimension : {2, 1, 0}) {  // also what lies inside a face
      for (ZEOCell* cell : pad.surface->GetCells(dimension)) {
        const bool isOnWire = dimension == 1 && pad.border->IsHolding(*cell);
        // Edges of the border are reported in any case, other cells only if they count as being on
        // the border of the surface.
        if (!isOnWire && !cell->IsOnBorder(*pad.surface)) continue;
        copy.journal->ReportCreation({cell}, ZEOKVXCast<ZEOGeometry>(copier.ReadImage(cell)));
      }
    }
    copy.coupling = coupling.RecordCopy(*pad.border, *copy.border, copier);
    // BuildLayer uses the sign of a rank for the direction, so zero cannot stand for a coupling.
    if (copy.coupling == 0) return E_FAIL;
    // Only the operator's journal gets this now. A layer receives it in BuildLayer, and only if it
    // ends at this copy.
    InsertJournal(copy.journal.Get());
    pad.copies.push_back(copy);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The wires of the dots

HRESULT Ext::ComputeStrips(const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling) {
  // The wire at a node, with the values that the next steps need there.
  struct Level {
    ZEOBody* wire = nullptr;
    // Runs in parallel with the directions: entry n of one belongs to entry n of the other.
    ZEOListPtrZEOVertex directedVertices = {};
    std::vector<ZEOMathVector2D> directions = {};
    std::vector<Sketch> sketches = {};
  };
  const auto& steps = master.GetSteps();
  // Node 0 is the border, and each step leads to one more node, hence one level more than there
  // are steps. A step reads the level it starts from, so the step that fills this level must come
  // earlier.
  std::vector<Level> levels(steps.size() + 1);
  levels[0] = {pad.border, {}, {}, pad.sketches};
  for (const auto& [vertex, direction, isCorner] : master.GetBisectors()) {
    // Corners are left without a prescribed direction.
    if (isCorner) continue;
    levels[0].directedVertices.Append(vertex);
    levels[0].directions.push_back(direction);
  }
  // The lower limit of 1 avoids a division by zero if the layers have no dots. With four steps
  // each one takes 2.5 percent, so the third goes from 25 to 27.5.
  const double share = (LayersStart - StripsStart) / static_cast<double>(std::max<std::size_t>(steps.size(), 1));
  for (std::size_t k = 0; k < steps.size(); ++k) {
    const auto& [from, to, type] = steps[k];
    const Level& source = levels[from];
    Engine engine(_PolyFactory, *source.wire, _ProfilePlane, GetSoftwareConfiguration());
    const auto getProgress = [&](std::size_t step) {
      return GetProgress(StripsStart + static_cast<double>(step) * share, pad.progress, pad.shareOfProgress);
    };
    engine.RecordKVXProgressBar(CreateChildProgressBar(getProgress(k), getProgress(k + 1)));
    if (SetStripValues(master.GetNodeID(from), master.GetNodeID(to), pad, source.sketches, engine.options) < 0) {
      return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
    }
    engine.options.roundedMode = options.roundedMode;
    engine.options.smoothBisectorMode = true;
    // The strip follows the directions at the vertices of its source wire, which the step before
    // has computed. So strips that follow one another fit together at their common wire.
    engine.options.directedVertices = source.directedVertices;
    engine.options.planarDirections = source.directions;
    engine.options.keepFiliation = true;
    // Only the wire is needed here. The faces are made later in BuildRibbon, from the couplings
    // between the wires.
    engine.options.offsetOnly = true;
    engine.options.isOfVolume = true;
    engine.SetWireCoupling(&coupling);
    const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    if (engine.ComputeStrip(journal.Get(), nullptr) < 0) return TakeFailure(engine);
    if (engine.GetCouplingRank() == 0) return Fail("QDPolyInOffsetWithoutResult");  // one of the wires has none
    // Gets exactly one entry for each step, because BuildLayer looks up step n at index n - 1.
    pad.couplingOf.push_back(engine.GetCouplingRank());
    // One such strip is enough to make BuildVolumes check the shells of this part for contact with
    // themselves.
    pad.mayTouchItself = pad.mayTouchItself || engine.DoStripsMeetEverywhere();
    KeepJournal(pad, *journal);

    Level& target = levels[to];
    // The sketches move on to the vertices of the new wire, so that a step starting there finds
    // its values at its own vertices. This and the directions are read before the engine gives the
    // wire away.
    target.sketches = ZEOQDPolyMoveValues(*source.wire, source.sketches, engine.GetOffsetVerticesFiliation(),
                                          Sketch::CreateLinearBlend);
    engine.ComputeOffsetVertexDirections(target.directedVertices, target.directions);
    target.wire = pad.made.Add(engine.TakeOffsetWire());
    pad.wires.Append(target.wire);
  }
  return S_OK;
}

// Sets the values of a strip from dot to dot, everywhere and at the vertices with sketches. Returns E_FAIL unless all
// lead to the same side.
HRESULT Ext::SetStripValues(int from, int to, const Pad& pad, const std::vector<Sketch>& sketches,
                            ZEOQDPolyDraftStripOptions& values) const {
  const short onPositiveSide = GetOuterSide(pad);
  const auto findDraft = [&](const Sketch& sketch) {
    // Without a start dot the strip begins at the border, which is the origin of the sketch. From
    // dot (2, 1) to dot (5, 1) the draft is (3, 0).
    const ZEOMathPoint2D start = from > 0 ? sketch.dots[from - 1] : ZEOMathPoint2D();
    ZEOQDPolySweepDraft draft(sketch.dots[to - 1] - start, _Tolerance);
    // The side in the sketch is relative to the outside of the surface, so it changes its sign if
    // outside is the negative side. A value of 2 is no sign and must stay as it is.
    if (draft.side != 2) draft.side = static_cast<short>(draft.side * onPositiveSide);
    return draft;
  };
  if (pad.globalSketch) values.AddDraft(findDraft(*pad.globalSketch));
  for (const Sketch& sketch : sketches) {
    if (!values.AddDraft(findDraft(sketch), sketch.vertices)) {
      ZEOKVXOutput::GetOut() << " Inconsistency of sides from local sketches\n";
      return E_FAIL;
    }
  }
  // No sketch has decided on a side, but the strip needs one.
  if (values.draftSide == 2) values.draftSide = ZEOSideLeft;
  return pad.globalSketch || !sketches.empty() ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The layers

HRESULT Ext::BuildLayers(const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling,
                         ZEOListPtrZEOCell& volumes) {
  // The order of the layers matters for the work but not for the shape: faces made for one layer
  // are kept in the part and used again by those after it.
  for (std::size_t layer = 0; layer < options.layers.size(); ++layer) {
    if (BuildLayer(layer, master, pad, coupling, volumes) < 0) return E_FAIL;
    const double share = static_cast<double>(layer + 1) / static_cast<double>(options.layers.size());
    // After the first of two layers this gives 40, which GetProgress then converts to the share of
    // the part.
    const double percent = std::lerp(LayersStart, CheckStart, share);
    if (SetProgressionValue(GetProgress(percent, pad.progress, pad.shareOfProgress)) < 0) return E_FAIL;
  }
  return S_OK;
}

// The border of a layer consists of the surface at both translations, and of the faces along the chain of dots between
// them. Oriented normals point into the matter.
HRESULT Ext::BuildLayer(std::size_t layer, const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling,
                        ZEOListPtrZEOCell& volumes) {
  const ZEORawCollint& ids = options.layers[layer].ids;
  // These are numbers of translations and count from 1, while the ids between them are numbers of
  // dots.
  const int ends[] = {ids[1], ids[ids.Size()]};
  const double height = options.translations[ends[1] - 1] - options.translations[ends[0] - 1];
  // Without a height between its ends the layer would have no volume.
  if (std::fabs(height) <= _Tolerance.ResolutionForLengthTest()) return E_FAIL;
  // This is 1 if the surface already faces the way the layer grows. Translations 0 and 5 with an
  // area orientation of 1 give 1, and swapping the translations gives -1.
  const int orientation = pad.areaOrientation == (height > 0 ? 1 : -1) ? 1 : -1;

  ZEOQDPolyOrientedCells faces;
  ZEOKVXJournalList* const journal = pad.journals[layer].Get();
  const auto addFaces = [&](const ZEOBody& body, int sense, const ZEOKVXJournalList& ofBody, int mark) {
    for (const ZEODomain* domain : body.GetDomains()) faces.Append(*domain, sense);
    CopyToLayer(ofBody, journal, mark);
  };
  const auto addSurface = [&](int end, const ZEOBody& surface, const ZEOKVXJournalList& ofSurface) {
    // The two ends face each other, so they enter with opposite senses. Their marks are negative
    // to keep them apart from the segments, which count from 1.
    addFaces(surface, end == 0 ? orientation : -orientation, ofSurface, end == 0 ? -1 : -2);
  };

  const auto& segments = master.GetSegments(layer);
  const int dotsBesideEnds[] = {segments.front().toDot, segments.back().fromDot};
  const bool isInnerPart[] = {LiesOnSurface(dotsBesideEnds[0], ends[0], pad),
                              LiesOnSurface(dotsBesideEnds[1], ends[1], pad)};
  for (const int end : {0, 1}) {
    Copy& copy = pad.copies[ends[end] - 1];
    // An inner part will take the place of this copy when its segment is reached. Adding both
    // would put two faces on top of each other.
    if (isInnerPart[end]) continue;
    copy.isUsed = true;
    addSurface(end, *copy.surface, *copy.journal);
  }
  for (std::size_t k = 0; k < segments.size(); ++k) {
    const bool isFirst = k == 0, isLast = k + 1 == segments.size();
    ZEORawCollint steps;
    // Copies are recorded from the border outwards, so the way from the first copy starts by going
    // back to the border. If the copy has rank 1 and the strip to the first dot has rank 3, the
    // steps are -1 and 3.
    if (isFirst) steps.Append(-pad.copies[ends[0] - 1].coupling);
    for (const int step : segments[k].steps) {
      // The number of a step counts from 1 and its sign tells the direction. The rank takes over
      // the sign.
      const int rank = pad.couplingOf[std::abs(step) - 1];
      steps.Append(step > 0 ? rank : -rank);
    }
    if (isLast) steps.Append(pad.copies[ends[1] - 1].coupling);
    // Translations enter with a minus sign, so that translation 2 and dot 2 cannot be mistaken for
    // each other in the keys of the ribbons.
    const int from = isFirst ? -ends[0] : segments[k].fromDot, to = isLast ? -ends[1] : segments[k].toDot;

    if ((isFirst && isInnerPart[0]) || (isLast && isInnerPart[1])) {
      const int end = isFirst ? 0 : 1;
      const std::pair<int, int> place(ends[end], dotsBesideEnds[end]);
      ZEOBody* wires[2] = {};
      std::vector<ZEOQDPolyCouple> couples;
      // Another layer may have filled the same place already. Otherwise the wires at both ends of
      // the chain are needed. The one to fill belongs to the dot: the second wire at the start of
      // the layer, and the first one at its end.
      if (!pad.innerParts.contains(place) &&
          (coupling.ComputeCouplingFromRanks(steps) < 0 || coupling.GetCoupling(wires[0], wires[1], couples) < 0 ||
           FillInnerPart(*wires[1 - end], place, pad) < 0)) {
        return E_FAIL;
      }
      const Ribbon& part = pad.innerParts.at(place);
      addSurface(end, *part.body, *part.journal);
      continue;
    }

    // A neighbouring layer may have made these faces already, in the same direction or the opposite one.
    auto ribbon = pad.ribbons.find({from, to});
    // A ribbon found in the same direction enters with the opposite sense of the start surface,
    // one found in reverse with the same sense. This lets two layers share a face while each has
    // its matter on its own side.
    int sense = -orientation;
    if (ribbon == pad.ribbons.end()) {
      ribbon = pad.ribbons.find({to, from});
      sense = orientation;
    }
    if (ribbon == pad.ribbons.end()) {
      if (BuildRibbon(steps, {from, to}, pad, coupling) < 0) return E_FAIL;
      ribbon = pad.ribbons.find({from, to});
      sense = -orientation;
    }
    // The mark tells the position of the segment in the chain, counted from 1.
    addFaces(*ribbon->second.body, sense, *ribbon->second.journal, static_cast<int>(k) + 1);
  }
  ZEOBody* body = pad.made.Add(BuildVolumes(faces, volumes, pad));
  if (!body) return E_FAIL;
  // Each layer adds one body here, since RunOperator joins the parts by this index.
  pad.layerBodies.Append(body);
  const ZEOMathVector direction = (height > 0 ? 1 : -1) * _ProfilePlane.GetNormal();
  return IsInsideOut(*body, *pad.copies[ends[0] - 1].surface, orientation, direction)
             ? Fail("QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242")
             : S_OK;
}

// Finds points right behind a surface where it faces against `direction`, one for each such face.
static std::vector<ZEOMathPoint> FindPlacesBehind(const ZEOBody& surface, int orientation,
                                                  const ZEOMathVector& direction, const ZEOTolerance& tolerance) {
  std::vector<ZEOMathPoint> places;
  for (const ZEODomain* sheet : surface.GetDomains()) {
    for (const auto& [face, inSheet] : sheet->GetOrientedCells<ZEOFace>()) {
      short onSurface = 1;
      const ZEOPolyMeshView mesh = face->GetPolySurface(&onSurface)->GetMesh()->GetView();
      double largest = 0;
      ZEOMathPoint place;
      for (int k = 0; k < mesh.count; ++k) {
        const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
        const ZEOMathVector first = mesh.position[b] - mesh.position[a], second = mesh.position[c] - mesh.position[a];
        // Three signs turn the normal of the triangle into that of the layer's border: the sense
        // of the start surface, that of the face in its sheet, and that of the face on its mesh.
        const ZEOMathVector normal = orientation * inSheet * onSurface * (first ^ second);
        const double area = -(normal * direction);
        // Triangles nearly parallel to the direction are left out, as a point behind them would
        // tell little. Of the others the largest one in projection wins.
        if (area <= largest || area <= tolerance.EpsgForRelativeTest() * normal.Norm()) continue;
        largest = area;
        // Takes the centre of the triangle and moves it against the normal by a small length. For
        // corners (0, 0, 0), (3, 0, 0) and (0, 3, 0) with a normal upwards, the point lies just
        // below (1, 1, 0).
        place =
            mesh.position[a] + (first + second) / 3 - tolerance.LargeResolutionForLengthTest() / normal.Norm() * normal;
      }
      if (largest > 0) places.push_back(place);
    }
  }
  return places;
}

// Returns whether the layer has matter on the wrong side. If the surface turns back, its copies may coincide. Then no
// face crosses another one, and yet the layer may be inside out.
bool Ext::IsInsideOut(ZEOBody& layer, const ZEOBody& start, int orientation, const ZEOMathVector& direction) const {
  const std::vector<ZEOMathPoint> places = FindPlacesBehind(start, orientation, direction, _Tolerance);
  // Without a face that turns back, or without contact between the faces of the layer, the costly
  // conversion below is not needed.
  if (places.empty() || !_ToolKit.IsSelfIntersecting(layer, 2)) return false;
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(&layer, GetSoftwareConfiguration()));
  ZEORef<ZEOPolyBody> image;
  // If the layer cannot be converted, it passes as not inside out.
  if (!adapter || adapter->Run(image.Out(), 0) != S_OK) return false;
  // The normals point into the matter, so a point behind the surface should be outside. One point
  // enclosed by the layer is enough to reject it.
  return std::ranges::any_of(
      places, [&](const ZEOMathPoint& place) { return _ToolKit.IsPolyBodyEnclosingPoint(*image, place) == S_OK; });
}

// Returns whether a dot lies on the copy of a flat surface, inside its border. Between the two, the layer would have no
// thickness.
bool Ext::LiesOnSurface(int dot, int translation, const Pad& pad) const {
  // Numbers up to zero do not stand for a dot.
  if (dot <= 0) return false;
  const double resolution = _Tolerance.ResolutionForLengthTest(), height = options.translations[translation - 1];
  const auto liesThere = [&](const Sketch& sketch) {
    const ZEOMathPoint2D& place = sketch.dots[dot - 1];
    // Negative X values lie inside the border. With a translation of 5, the dot (-2, 5) lies on
    // the copy, but (3, 5) lies beside it.
    return place.GetX() < -resolution && std::fabs(place.GetY() - height) < resolution;
  };
  // All sketches have to agree, because the inner part replaces the copy along the whole border.
  if ((pad.globalSketch && !liesThere(*pad.globalSketch)) || !std::ranges::all_of(pad.sketches, liesThere)) {
    return false;
  }
  ZEOMathPoint first, point;
  const ZEOListPtrZEOCell vertices = pad.surface->GetCells(0);
  static_cast<const ZEOVertex*>(vertices[1])->GetPoint(first);
  const auto isLevel = [&](const ZEOMathPoint& other) {
    return std::fabs((other - first) * _ProfilePlane.GetNormal()) < resolution;
  };
  // The surface counts as flat only if every vertex of its meshes is level with the first vertex.
  // Looking at the border alone would miss a bulge within a face.
  return std::ranges::all_of(pad.surface->GetCells(2), [&](const ZEOCell* face) {
    const ZEOIPolyMesh* mesh = static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh();
    for (int vertex = 1; vertex <= mesh->GetNbVertices(); ++vertex) {
      mesh->GetVertexPosition(vertex, point);
      if (!isLevel(point)) return false;
    }
    return true;
  });
}

// Fills the part of the surface that lies inside the wires of a dot.
HRESULT Ext::FillInnerPart(ZEOBody& wires, std::pair<int, int> ends, Pad& pad) {
  ZEOMathPoint origin;
  static_cast<const ZEOVertex*>(wires.GetCells(0)[1])->GetPoint(origin);
  // The normal of the plane follows the orientation of the surface, so the new faces can enter the
  // layer with the same senses as the copy they replace.
  const double sense = pad.areaOrientation == 1 ? 1 : -1;
  ZEOQDPolySubOperator fill(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires,
                                               ZEOMathPlane(origin, sense * _ProfilePlane.GetNormal()));
  });
  if (!fill) return E_FAIL;
  // The faces have to share the edges of the wires with the ribbons beside them, or BuildVolumes
  // would find an open shell.
  fill->EnableKeepEdges();
  fill->SetPartitionOrientation(1);
  fill->SetFaceSelectionMode(2);  // faces and holes alternate
  // Start and end are equal, as this step is not planned for in the progress and must not move it.
  const double progress = GetProgress(LayersStart, pad.progress, pad.shareOfProgress);
  if (RunSubOperator(fill, progress, progress) != S_OK) return E_FAIL;
  Ribbon part{pad.made.Add(fill.TakeResult()), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration()))};
  for (ZEOCell* face : part.body->GetCells(2)) {
    // It is not known which face of the surface a new face comes from, so all of them are given as
    // its origin.
    part.journal->ReportCreation(ZEOListPtrZEOGeometry(pad.surface->GetCells(2)), face);
  }
  InsertJournal(part.journal.Get());
  pad.innerParts.emplace(ends, part);
  return S_OK;
}

// Makes the faces between two wires that the chain of steps connects, and stores them under the
// pair of ends. BuildLayer looks there first, so it calls this only if neither direction is
// present. The layer journals get the events from BuildLayer, where the position in the layer is
// known.
HRESULT Ext::BuildRibbon(const ZEORawCollint& steps, std::pair<int, int> ends, Pad& pad,
                         ZEOQDPolySweepWireCoupling& coupling) {
  const std::unique_ptr<Engine> engine = MakeEngineBetween(steps, coupling);
  if (!engine) return E_FAIL;
  // The strips used the same mode for their wires, and the faces have to fit these.
  engine->options.roundedMode = options.roundedMode;
  Ribbon ribbon{nullptr, ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration()))};
  if (engine->ComputeStrip(ribbon.journal.Get(), nullptr) < 0) return TakeFailure(*engine);
  ribbon.body = pad.made.Add(engine->TakeStrip());
  InsertJournal(ribbon.journal.Get());
  pad.ribbons.emplace(ends, ribbon);
  return S_OK;
}

// Builds one volume for each closed shell of these faces. Returns null if a shell is open.
ZEOBody* Ext::BuildVolumes(const ZEOQDPolyOrientedCells& faces, ZEOListPtrZEOCell& volumes, Pad& pad) {
  ZEOBody* skins = pad.made.Add(_ToolKit.CreateBodyFromListOfCells(faces, nullptr, 0, 0));
  if (!skins) return nullptr;
  for (ZEODomain* domain : skins->GetDomains()) {
    const auto* shell = ZEOKVXCast<ZEOShell>(domain);
    if (!shell || !shell->IsClosed()) return nullptr;
  }
  // The check is made only if a strip has given reason for it.
  if (pad.mayTouchItself && DoesShellTouchItself(*skins)) {
    Fail("QDPolyInOffsetWithoutResult");
    return nullptr;
  }
  ZEOBody* body = _PolyFactory.CreateBody();
  for (ZEODomain* shell : skins->GetDomains()) {
    ZEOVolume* volume = _PolyFactory.CreateVolume();
    volume->AddDomain(*shell, ZEOLocationOuter);
    ZEOLump* lump = _PolyFactory.CreateLump();
    lump->AddCell(*volume, 1);
    body->AddDomain(*lump);
    // RunOperator builds the result from these volumes, so it shares them with the bodies of the
    // layers.
    volumes.Append(volume);
  }
  // The caller has to add this body to pad.made, which has not happened here.
  return body;
}
