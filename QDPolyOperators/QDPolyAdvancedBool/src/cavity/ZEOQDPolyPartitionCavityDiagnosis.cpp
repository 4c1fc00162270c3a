// Edges of the result at which its faces branch, and where they come from.

#include <cstdlib>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOQDPolyPartitionCavityEngine.h"

namespace {

// Counts the faces around an edge. Below 0 the edge lies inside a face, which counts twice.
class Valence {
 public:
  // Answers whether the edge has become full or non-manifold.
  bool Add(bool isInside) {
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
        if (numberOfEdge.Insert(edge, static_cast<int>(ofEdge.size())) == S_OK) ofEdge.emplace_back();
        if (ofEdge[numberOfEdge.Get(edge)].Add(location == ZEOLocationInside)) edges.Append(edge);
      }
    }
  }
  for (const ZEOCell* edge : edges) valences.Append(ofEdge[numberOfEdge.Get(edge)].Get());
}

void ZEOQDPolyPartitionCavityEngine::CollectInputTopologicalDefects() {
  if (_SolidMatter.Size() == 0) return;
  const ZEOBody* solids = _Created.Add(_ToolKit.CreateBodyFromListOfCells(_SolidMatter));
  if (!solids) return;
  ZEOListPtrZEOCell edges, images;
  ZEORawCollint valences;
  GetFullAndNonManifoldEdges(*solids, edges, valences);
  for (const ZEOCell* edge : edges) {
    for (ZEOQDPolyWrappingOperandJournalIterator it(_Owner); !it.IsEnd(); it.Next()) {
      const ZEOQDPolyOperCellJournal* journal = it.GetJournal()->GetPolyOperCellJournal(*edge);
      if (!journal) continue;
      journal->GetImageCells(images, 1, 1);
      for (const ZEOCell* image : images) _InputTopologicalDefects.Insert(image);
    }
  }
}

void ZEOQDPolyPartitionCavityEngine::CheckFullAndNonManifoldEdges(const ZEOBody& result) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  ZEOListPtrZEOCell fromInput, introduced;
  for (const ZEOCell* volume : result.GetCells(3)) {
    ZEOListPtrZEOCell edges;
    ZEORawCollint valences;
    GetFullAndNonManifoldEdges(*volume, edges, valences);
    if (edges.Size() == 0) continue;
    const bool isContainer = _ContainersWithoutCavities || FindImageLink(volume);
    out << edges.Size() << " Full / Non Manifold edges detected in the PH Cavity Extract Result "
        << volume->GetTypeName() << "#" << volume->GetTag()
        << (_ExteriorWrap ? " - WRAPPED Volume\n"
            : isContainer ? " - CONTAINER Volume\n"
                          : " - CAVITY Volume\n");
    for (int rank = 1; rank <= edges.Size(); ++rank) {
      const int valence = valences[rank];
      out << " - Output Cell[" << rank << "] " << edges[rank]->GetTypeName() << "#" << edges[rank]->GetTag()
          << (valence < 0 ? " is FULL with Valence=" : " is NON Manifold with Valence=") << std::abs(valence);
      const bool isFromInput = _InputTopologicalDefects.Contains(edges[rank]);
      out << (isFromInput ? " coming from the input given by CX cavity extract operation\n"
                          : " introduced by the PH cavity extract operation\n");
      (isFromInput ? fromInput : introduced).Append(edges[rank]);
    }
  }
  out << "PolyCavityTracker NbNonManifoldEdges = " << fromInput.Size() << " + " << introduced.Size() << "\n";
  const auto capture = [&](const ZEOListPtrZEOCell& edges, const char* name, Color color) {
    if (!_StreamDir || edges.Size() == 0) return;
    ZEOBody* body = _Created.Add(_ToolKit.CreateBodyFromListOfCells(edges));
    PutNameAndColor(body, name, color);
    Capture(body);
  };
  capture(fromInput, "NonManifoldEdgeBody_FromInput", {0, 0, 0});
  capture(introduced, "NonManifoldEdgeBody_FromOutput", {15, 0, 0});
}
