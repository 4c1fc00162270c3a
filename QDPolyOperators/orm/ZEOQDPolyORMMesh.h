#pragma once

#include <optional>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "orm/ZEOQDPolyORMMemory.h"
#include "orm/ZEOQDPolyORMPlainCuts.h"

class ZEOQDPolyORMElementChoice;

// Keeps others from working on a model, for as long as it lives.
class ZEOQDPolyORMLock {
 public:
  ZEOQDPolyORMLock() = default;
  ~ZEOQDPolyORMLock() { Open(); }
  ZEOQDPolyORMLock(const ZEOQDPolyORMLock&) = delete;
  ZEOQDPolyORMLock& operator=(const ZEOQDPolyORMLock&) = delete;

  // E_FAIL while somebody else works on it.
  HRESULT Close(ZEOKVXOrmModel& model);
  void Open();
  bool IsOn(const ZEOKVXOrmModel* model) const { return _Model.Get() == model; }

 private:
  ZEORef<ZEOKVXOrmModel> _Model;
  int _Key = 0;
};

// What an iso-surface needs of a mesh.
struct ZEOQDPolyORMSurfaceNeeds {
  double iso = 0.0;
  bool reverses = false;
  double densityMargin = 0.0;   // Nodes so near to the iso-value may get another density.
  double mergeTolerance = 0.0;  // Iso-nodes so near to each other may be merged; 0 for none.
  bool mayBePlain = false;      // Of most cut elements nothing but their densities counts.
  bool areTagsPlain = false;    // Nor does it matter then that they have a tag, which is that of their volume.
};

// The working copy of a model: nodes, elements and the bars between them as a graph. It keeps the model locked as long
// as it lives, links its tags to the cells of the origin body, and can be written back.
class ZEOQDPolyORMMesh {
 public:
  virtual ~ZEOQDPolyORMMesh() = default;
  ZEOQDPolyORMMesh(const ZEOQDPolyORMMesh&) = delete;
  ZEOQDPolyORMMesh& operator=(const ZEOQDPolyORMMesh&) = delete;

  // A mesh for models of that dimension; null for others than 2 and 3.
  static std::unique_ptr<ZEOQDPolyORMMesh> Create(int dimension);
  virtual int GetDimension() const = 0;
  // Do elements with that tag take part in the optimisation?
  virtual bool IsTagToOptimize(int tag) const = 0;
  // Surface meshes ignore the list.
  virtual void SetTagsToOptimize(const ZEORawCollint& tags) = 0;

  // Before the initialisation. The body from which the model was made, and those of its cells that are frozen. E_FAIL
  // unless it is exactly one body.
  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells);
  // Faces of the origin body that count as one. E_FAIL for a face in two groups.
  HRESULT SetGroupsOfMergedFaces(const std::vector<ZEOListPtrZEOFace>& groups);

  // E_FAIL also for a model that somebody else works on, and for one that makes no mesh: the trace output says why.
  // Only for convergence the neighbours of merged faces are collected.
  // For an iso-surface alone, elements far from it stay out where it can be told how all lie.
  HRESULT InitializeFromOrmModel(ZEOKVXOrmModel& model, bool ignoreInvalidTags, bool convergence,
                                 const ZEOQDPolyORMSurfaceNeeds* needs = nullptr);

  ZEOQDPolyORMMemory& GetMemory() { return _Memory; }
  const std::vector<ZEOQDPolyORMEdge*>& GetEdges() const { return _Memory.GetEdges(); }

  // Nodes in the order of the model.
  const std::vector<ZEOQDPolyORMNode*>& GetNodes() const { return _Nodes; }
  // All positions of nodes lie below it.
  int GetNbPositions() const { return _NbPositions; }
  HRESULT GetNode(int id, ZEOQDPolyORMNode*& node) const;
  void GetNodeIds(ZEORawCollint& ids) const;
  // Those with tags, in the order in which they got their first.
  const ZEORawCollint& GetTaggedNodeIds() const { return _TaggedNodeIds; }

  // Elements in the order of the model, positions from 1.
  const std::vector<ZEOQDPolyORMElement*>& GetElements() const { return _Elements; }
  // Those that an iso-surface cuts, where that is all: they stand between the others.
  const ZEOQDPolyORMPlainCuts& GetPlainCuts() const { return _PlainCuts; }
  HRESULT GetElementById(int id, ZEOQDPolyORMElement*& element) const;
  void GetElementIds(ZEORawCollint& ids) const;
  // All elements are tetrahedra of one sense, none is folded, and neighbours lie side by side.
  bool IsNumberedAlike() const { return _IsNumberedAlike; }
  // Of such a mesh the facets without a neighbour. They look outwards.
  ZEORef<ZEOPolyMeshImpl> MakeBorder() const;
  bool HasElementDensities() const { return _HasElementDensities; }
  bool AreAllElementsTagged() const;

  // From the densities of the elements, as ZEOQDPolyORMNode::ComputeDensity says. 1 when these have none.
  HRESULT ComputeNodesDensity(bool ignoreFrozen, bool weighted);
  HRESULT GetNodeDensity(int id, float& density, bool ignoreFrozen, bool weighted);
  HRESULT SetNodeDensity(int id, float density);
  HRESULT SetNodePosition(int id, const ZEOMathPoint& position);

  // Elements that are no tetrahedra or triangles.
  bool HasHybridElements() const { return _HybridPositions.Size() > 0; }
  // Also those that were converted.
  void GetHybridElementIds(ZEORawCollint& ids) const { ids = _HybridIds; }
  // Divides them, see ZEOQDPolyORMHybridConverter.h. The map receives the old ids with the new ones. 1 when there are
  // none. After a failure the mesh is of no use.
  HRESULT ConvertHybridElements(std::vector<std::pair<int, ZEORawCollint>>* newIds = nullptr);

  // On all bars that have none yet and lead through the iso-value.
  HRESULT ComputeIsoNodes(double iso);

  // The mean; kept unless forced. Bars that stayed out don't count.
  double ComputeEdgeLengthStatistics(bool force, double* smallest = nullptr, double* largest = nullptr);

  // The origin body
  bool HasOriginContext() const { return _OriginBody != nullptr; }
  bool IsOriginCell(const ZEOCell* cell) const { return _OriginCells.Contains(cell); }
  // 1 and null without origin context, E_FAIL for an unknown tag.
  HRESULT GetCellOfTag(int tag, ZEOCell*& cell) const;
  // 1 for an element whose tag has no cell.
  HRESULT GetCellOfElement(const ZEOQDPolyORMElement& element, ZEOCell*& cell) const;
  // Groups of merged faces, from 1; other faces get groups of their own when asked for with `create`, else -1 and 1.
  int GetNbGroupsOfMergedFaces() const { return static_cast<int>(_Groups.size()); }
  HRESULT GetFacesOfGroup(int group, ZEOListPtrZEOGeometry& faces) const;
  HRESULT GetGroupOfFace(ZEOFace* face, int& group, bool create);
  // The faces of its group around the face.
  const ZEOListPtrZEOFace& GetMergedNeighbourFaces(const ZEOCell* face) const;

  // Replaces what the model holds by the mesh: all, or these elements with their nodes. Nothing is changed unless all
  // can be written. The model may be the mesh's own.
  HRESULT WriteIntoOrmModel(ZEOKVXOrmModel* target, const ZEORawCollint* elementsToKeep, bool dropElementDensities);

 protected:
  ZEOQDPolyORMMesh() = default;
  // The kind of an element with so many nodes; -1 when there is none.
  virtual int GetTypeOfElement(int nbNodes) const = 0;

 private:
  friend class ZEOQDPolyORMHybridConverter;
  friend class ZEOQDPolyORMTagChecker;

  void ReadNeeded(const ZEOQDPolyORMElementChoice& choice);
  void DivideNeeded(const ZEOQDPolyORMElementChoice& choice);
  HRESULT ReadNodes(const ZEOKVXOrmModel& model);
  HRESULT ReadElements(const ZEOKVXOrmModel& model);
  HRESULT CreateElement(const ZEOKVXOrmModel& model, int rank);
  void AddNode(ZEOQDPolyORMNode* node, int position);
  // 0 appends it.
  void PutElement(ZEOQDPolyORMElement* element, int position);
  bool LookWhetherNumberedAsUsual();
  void SetSenses();
  HRESULT CheckForWriting(const std::vector<ZEOQDPolyORMNode*>& nodes,
                          const std::vector<ZEOQDPolyORMElement*>& elements) const;

  ZEOQDPolyORMMemory _Memory;
  std::vector<ZEOQDPolyORMNode*> _Nodes;
  std::vector<ZEOQDPolyORMElement*> _Elements;
  ZEOQDPolyORMPlainCuts _PlainCuts;
  int _NbPositions = 0;
  ZEOMapOfIntToPtr _NodeOfId;
  mutable ZEOMapOfIntToInt _PositionOfElement;  // By id. Filled by the first question.
  ZEORawCollint _TaggedNodeIds;
  ZEORawCollint _HybridPositions;  // Emptied by the conversion.
  ZEORawCollint _HybridIds;
  bool _IsNumberedAlike = false;

  ZEOQDPolyORMLock _Lock;
  ZEORawCollint _BodyTags;
  bool _HasElementDensities = false;
  bool _AreOldTagsUsed = false;
  bool _AreNodesDensityComputed = false;

  ZEOBody* _OriginBody = nullptr;
  ZEOSetOfPtr _OriginCells;  // The frozen ones.
  ZEOMapOfIntToPtr _CellOfTag;
  std::vector<ZEOListPtrZEOFace> _Groups;
  ZEOMapOfPtrToInt _GroupOfFace;
  std::vector<ZEOListPtrZEOFace> _NeighbourLists;
  ZEOMapOfPtrToInt _NeighboursOfFace;  // Positions in the lists, from 1.

  struct EdgeLengths {
    double mean, smallest, largest;
  };
  std::optional<EdgeLengths> _EdgeLengths;
};

class ZEOQDPolyORMSurfaceMesh : public ZEOQDPolyORMMesh {
 public:
  int GetDimension() const override { return 2; }
  bool IsTagToOptimize(int) const override { return true; }
  void SetTagsToOptimize(const ZEORawCollint&) override {}

 protected:
  int GetTypeOfElement(int nbNodes) const override;
};

class ZEOQDPolyORMVolumeMesh : public ZEOQDPolyORMMesh {
 public:
  int GetDimension() const override { return 3; }
  bool IsTagToOptimize(int tag) const override { return !_TagsToOptimize || _TagsToOptimize->Contains(tag); }
  void SetTagsToOptimize(const ZEORawCollint& tags) override;

 protected:
  int GetTypeOfElement(int nbNodes) const override;

 private:
  std::optional<ZEOHTable_D> _TagsToOptimize;
};
