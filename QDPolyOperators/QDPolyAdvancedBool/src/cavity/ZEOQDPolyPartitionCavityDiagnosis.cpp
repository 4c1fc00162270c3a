// Finds defects of the result: where it is folded, where its faces branch, and whether the operands already had these
// defects.

#include <cstdlib>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOQDPolyGeoDiagnosisOper.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOQDPolyPartitionCavityEngine.h"

namespace {

// Counts the faces around an edge. The value is negative if the edge lies inside a face, which counts twice.
class Valence {
 public:
  // Returns whether the edge has become full or non-manifold.
  bool Add(bool isInside) {
    // An edge becomes full when its first inside face arrives and non-manifold when the count
    // reaches 3, and true comes back only once for an edge. Two faces and then an inside one give
    // 2 and -4, the last with true; three faces and then an inside one give true at 3 and false at
    // -5.
    const int before = _value;
    if (before > 0 && isInside) {
      _value = -2 - before;
      return before < 3;
    }
    if (before < 0 || isInside) {
      _value -= isInside ? 2 : 1;
      return before == 0;
    }
    return ++_value == 3;
  }
  int Get() const { return _value; }

 private:
  int _value = 0;
};

}  // namespace

// A defect that the geometric diagnosis finds, with its names in traces.
struct ZEOQDPolyPartitionCavityEngine::GeometricDefect {
  HRESULT (ZEOQDPolyGeoDiagnosisOper::*getCells)(ZEOListPtrZEOCell&, ZEORawCollint*);
  const char *cells, *elements, *tracker, *body;
  Color color;
};
// The header fixes the number of rows at 3, so it has to change together with the table. The input
// and the result are examined in the same order of rows.
const ZEOQDPolyPartitionCavityEngine::GeometricDefect ZEOQDPolyPartitionCavityEngine::GeometricDefects[] = {
    {&ZEOQDPolyGeoDiagnosisOper::GetBladeEdges,
     "BLADE EDGES",
     " BLADE BARS ",
     " blade_bars_introduced ",
     "Diag_OutputBladeEdgesBody",
     {15, 0, 0}},
    {&ZEOQDPolyGeoDiagnosisOper::GetFoldedEdges,
     "FOLDED EDGES",
     " FOLD NODES ",
     " fold_nodes_introduced ",
     "Diag_OutputFoldedEdgesBody",
     {15, 8, 15}},
    {&ZEOQDPolyGeoDiagnosisOper::GetFoldedFaces,
     "FOLDED FACES",
     " FOLD BARS ",
     " fold_bars_introduced ",
     "Diag_OutputFoldedFacesBody",
     {13, 13, 3}}};

// Walks the loops of the faces and keeps a count for each edge. The two lists run in parallel: the
// valence at a rank belongs to the edge at that rank.
void ZEOQDPolyPartitionCavityEngine::GetFullAndNonManifoldEdges(const ZEOTopology& topology, ZEOListPtrZEOCell& edges,
                                                                ZEORawCollint& valences) {
  edges.RemoveAll();
  valences.RemoveAll();
  ZEOMapOfPtrToInt numberOfEdge;  // from 0
  std::vector<Valence> ofEdge;
  for (const ZEOCell* face : topology.GetCells(2)) {
    for (const auto& [domain, location] : face->GetLocatedDomains()) {
      if (domain->GetDimension() != 1) continue;
      for (const auto& [edge, orientation] : domain->GetOrientedCells()) {
        // The number is the size before the entry is added, and S_OK comes only for a new edge, so
        // numbers and entries of `ofEdge` stay in step.
        if (numberOfEdge.Insert(edge, static_cast<int>(ofEdge.size())) == S_OK) ofEdge.emplace_back();
        if (ofEdge[numberOfEdge.Get(edge)].Add(location == ZEOLocationInside)) edges.Append(edge);
      }
    }
  }
  // Read only after all faces, because an edge is listed at its third face but can still gain
  // more; with five faces its valence is 5.
  for (const ZEOCell* edge : edges) valences.Append(ofEdge[numberOfEdge.Get(edge)].Get());
}

// Looks for the same defects in the operands' volumes and keeps their images in the partition, so
// that the checks of the result can tell old defects from new ones. It has to run before those
// checks, or old defects would count as introduced.
void ZEOQDPolyPartitionCavityEngine::CollectInputDefects() {
  if (_SolidMatter.Size() == 0 || (!_GeoDiagnosis && !_TopoDiagnosis)) return;
  ZEOBody* solids = _Created.Add(_ToolKit.CreateBodyFromListOfCells(_SolidMatter));
  if (!solids) return;
  if (_TopoDiagnosis) {
    ZEOListPtrZEOCell edges;
    ZEORawCollint valences;
    GetFullAndNonManifoldEdges(*solids, edges, valences);
    InsertImages(edges, _InputTopologicalDefects);
  }
  if (!_GeoDiagnosis) return;
  const ZEORef<ZEOQDPolyGeoDiagnosisOper> diagnosis(
      ZEOCreatePolyGeoDiagnosisOper(_PolyFactory.GetGeoFactory(), _Configuration.Get(), solids));
  // If the diagnosis fails, nothing is recorded for geometry; the topological defects above are
  // kept.
  if (!diagnosis || diagnosis->Run() != 0) return;
  for (const GeometricDefect& defect : GeometricDefects) {
    ZEOListPtrZEOCell cells;
    (diagnosis.Get()->*defect.getCells)(cells, nullptr);
    InsertImages(cells, _InputGeometricDefects);
  }
}

// It isn't known here which operand a cell belongs to, so each operand journal is asked and those
// without an entry for the cell are passed over.
void ZEOQDPolyPartitionCavityEngine::InsertImages(const ZEOListPtrZEOCell& cells, ZEOSetOfPtr& images) const {
  for (const ZEOCell* cell : cells) {
    for (ZEOQDPolyWrappingOperandJournalIterator it(_Owner); !it.IsEnd(); it.Next()) {
      const ZEOQDPolyOperCellJournal* journal = it.GetJournal()->GetPolyOperCellJournal(*cell);
      if (!journal) continue;
      ZEOListPtrZEOCell ofCell;
      journal->GetImageCells(ofCell, 1, 1);
      for (const ZEOCell* image : ofCell) images.Insert(image);
    }
  }
}

// Splits each kind of defect by whether the cell is among the images of defective operand cells,
// and counts the mesh elements on both sides.
void ZEOQDPolyPartitionCavityEngine::CheckGeometryQualityDeviation(ZEOBody& result) {
  const ZEORef<ZEOQDPolyGeoDiagnosisOper> diagnosis(
      ZEOCreatePolyGeoDiagnosisOper(_PolyFactory.GetGeoFactory(), _Configuration.Get(), &result));
  if (!diagnosis) return;
  diagnosis->EnableBodiesOfFoldElements();
  diagnosis->Run();
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << " PolyCavityExtract GeoDiagnosis { \n";
  for (const GeometricDefect& defect : GeometricDefects) {
    ZEOListPtrZEOCell cells, introduced;
    ZEORawCollint counts;
    (diagnosis.Get()->*defect.getCells)(cells, &counts);
    // A kind without defects leaves no line at all, not even one for the tracker.
    if (cells.Size() == 0) continue;
    int nbElements[2] = {0, 0};  // from the input, introduced
    for (int rank = 1; rank <= cells.Size(); ++rank) {
      const bool isIntroduced = !_InputGeometricDefects.Contains(cells[rank]);
      // The flag serves as index. Three cells with counts 4, 2 and 5, of which the second comes
      // from the input, give 2 and 9.
      nbElements[isIntroduced] += counts[rank];
      if (isIntroduced) introduced.Append(cells[rank]);
    }
    out << cells.Size() - introduced.Size() << " Output " << defect.cells << " coming from the PH input with "
        << nbElements[0] << defect.elements << "\n";
    out << introduced.Size() << " Output " << defect.cells << " introduced in the result with " << nbElements[1]
        << defect.elements << "\n";
    out << "PolyCavityTracker" << defect.tracker << nbElements[1]
        << " @ ZEOQDPolyPartitionCavityEngine::CheckGeometryQualityDeviation\n";
    CaptureCells(introduced, defect.body, defect.color);
  }
  out << " } PolyCavityExtract GeoDiagnosis\n";
  const auto capture = [&](ZEOBody* elements, const char* name, Color color) {
    PutNameAndColor(_Created.Add(elements), name, color);
    Capture(elements);
  };
  capture(diagnosis->GetResultBodyOfBladeBars(), "Diag_AllBladeBarsBody", {8, 0, 0});
  capture(diagnosis->GetResultBodyOfFoldPoints(), "Diag_AllFoldNodesBody", {0, 0, 0});
  capture(diagnosis->GetResultBodyOfFoldBars(), "Diag_AllFoldBarsBody", {0, 0, 0});
}

void ZEOQDPolyPartitionCavityEngine::CheckFullAndNonManifoldEdges(const ZEOBody& result) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  ZEOListPtrZEOCell fromInput, introduced;
  // Each volume is examined alone, so that faces of neighbours don't add up. An edge where two
  // volumes meet with two faces each has valence 2 in both and isn't listed.
  for (const ZEOCell* volume : result.GetCells(3)) {
    ZEOListPtrZEOCell edges;
    ZEORawCollint valences;
    GetFullAndNonManifoldEdges(*volume, edges, valences);
    if (edges.Size() == 0) continue;
    const bool isContainer = _ContainersWithoutCavities || _Containers.HasClaimsOn(volume);
    out << edges.Size() << " Full / Non Manifold edges detected in the PH Cavity Extract Result "
        << volume->GetTypeName() << "#" << volume->GetTag()
        << (_ExteriorWrap ? " - WRAPPED Volume\n"
            : isContainer ? " - CONTAINER Volume\n"
                          : " - CAVITY Volume\n");
    for (int rank = 1; rank <= edges.Size(); ++rank) {
      // The sign only chooses the wording: -4 is written as full with valence 4, and 4 as
      // non-manifold with valence 4.
      const int valence = valences[rank];
      out << " - Output Cell[" << rank << "] " << edges[rank]->GetTypeName() << "#" << edges[rank]->GetTag()
          << (valence < 0 ? " is FULL with Valence=" : " is NON Manifold with Valence=") << std::abs(valence);
      const bool isFromInput = _InputTopologicalDefects.Contains(edges[rank]);
      out << (isFromInput ? " coming from the input given by CX cavity extract operation\n"
                          : " introduced by the PH cavity extract operation\n");
      (isFromInput ? fromInput : introduced).Append(edges[rank]);
    }
  }
  // An edge that is listed for two volumes is in these numbers twice. The line is written even
  // when both are 0.
  out << "PolyCavityTracker NbNonManifoldEdges = " << fromInput.Size() << " + " << introduced.Size() << "\n";
  CaptureCells(fromInput, "NonManifoldEdgeBody_FromInput", {0, 0, 0});
  CaptureCells(introduced, "NonManifoldEdgeBody_FromOutput", {15, 0, 0});
}
