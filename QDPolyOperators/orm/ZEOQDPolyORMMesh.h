#pragma once

#include <optional>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "orm/ZEOQDPolyORMMemory.h"
#include "orm/ZEOQDPolyORMPlainCuts.h"

class ZEOQDPolyORMElementChoice;

// Keeps others from working on a model, as long as this object exists.
class ZEOQDPolyORMLock {
 public:
  ZEOQDPolyORMLock() = default;
  ~ZEOQDPolyORMLock() { Open(); }
  ZEOQDPolyORMLock(const ZEOQDPolyORMLock&) = delete;
  ZEOQDPolyORMLock& operator=(const ZEOQDPolyORMLock&) = delete;

  // Returns E_FAIL while somebody else works on the model.
  HRESULT Close(ZEOKVXOrmModel& model);
  void Open();
  bool IsOn(const ZEOKVXOrmModel* model) const { return _Model.Get() == model; }

 private:
  ZEORef<ZEOKVXOrmModel> _Model;
  int _Key = 0;
};

// The settings of an iso-surface that determine which parts of a mesh it needs.
struct ZEOQDPolyORMSurfaceNeeds {
  double iso = 0.0;
  bool reverses = false;
  double densityMargin = 0.0;   // nodes this near to the iso-value may get another density
  double mergeTolerance = 0.0;  // iso-nodes this near to each other may be merged; 0 for none
  bool mayBePlain = false;      // only the densities are needed for most cut elements
  bool areTagsPlain = false;    // this also holds for elements with a tag, which is that of their volume
};

// The working copy of a model: a graph of nodes, elements and the bars between them. It keeps the model locked as long
// as it exists, links the model's tags to the cells of the origin body, and can be written back.
class ZEOQDPolyORMMesh {
 public:
  virtual ~ZEOQDPolyORMMesh() = default;
  ZEOQDPolyORMMesh(const ZEOQDPolyORMMesh&) = delete;
  ZEOQDPolyORMMesh& operator=(const ZEOQDPolyORMMesh&) = delete;

  // Creates a mesh for models of this dimension. Returns null unless it is 2 or 3.
  static std::unique_ptr<ZEOQDPolyORMMesh> Create(int dimension);
  virtual int GetDimension() const = 0;
  // Returns whether elements with this tag take part in the optimisation.
  virtual bool IsTagToOptimize(int tag) const = 0;
  // Surface meshes ignore the list.
  virtual void SetTagsToOptimize(const ZEORawCollint& tags) = 0;

  // Sets the body from which the model was made, and those of its cells that are frozen. Must be called before the
  // initialisation. Returns E_FAIL unless it is exactly one body.
  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells);
  // Sets groups of faces of the origin body that count as one face. Returns E_FAIL if a face is in two groups.
  HRESULT SetGroupsOfMergedFaces(const std::vector<ZEOListPtrZEOFace>& groups);

  // Reads the model. Returns E_FAIL if somebody else works on it, or if it makes no mesh; the trace output says why.
  // The neighbours of merged faces are only collected with `convergence`. `needs` is given for an iso-surface: elements
  // far from it are left out, if the orientation of all elements can be determined without them.
  HRESULT InitializeFromOrmModel(ZEOKVXOrmModel& model, bool ignoreInvalidTags, bool convergence,
                                 const ZEOQDPolyORMSurfaceNeeds* needs = nullptr);

  ZEOQDPolyORMMemory& GetMemory() { return _Memory; }
  const std::vector<ZEOQDPolyORMEdge*>& GetEdges() const { return _Memory.GetEdges(); }

  // Nodes in the order of the model.
  const std::vector<ZEOQDPolyORMNode*>& GetNodes() const { return _Nodes; }
  // All positions of nodes are less than this.
  int GetNbPositions() const { return _NbPositions; }
  HRESULT GetNode(int id, ZEOQDPolyORMNode*& node) const;
  void GetNodeIds(ZEORawCollint& ids) const;
  // The ids of nodes with tags, in the order in which the nodes got their first tag.
  const ZEORawCollint& GetTaggedNodeIds() const { return _TaggedNodeIds; }

  // Elements in the order of the model, positions from 1.
  const std::vector<ZEOQDPolyORMElement*>& GetElements() const { return _Elements; }
  // The elements of which only the cut by the iso-surface is needed. In the order of the model, they stand between the
  // others.
  const ZEOQDPolyORMPlainCuts& GetPlainCuts() const { return _PlainCuts; }
  HRESULT GetElementById(int id, ZEOQDPolyORMElement*& element) const;
  void GetElementIds(ZEORawCollint& ids) const;
  // Returns whether all elements are tetrahedra of one sense, none is folded, and neighbours lie side by side.
  bool IsNumberedAlike() const { return _IsNumberedAlike; }
  // Returns the facets without a neighbour, facing outwards. Only for meshes that are numbered alike.
  ZEORef<ZEOPolyMeshImpl> MakeBorder() const;
  bool HasElementDensities() const { return _HasElementDensities; }
  bool AreAllElementsTagged() const;

  // Computes the densities of nodes from those of the elements, see ZEOQDPolyORMNode::ComputeDensity. Returns 1 if the
  // elements have none.
  HRESULT ComputeNodesDensity(bool ignoreFrozen, bool weighted);
  HRESULT GetNodeDensity(int id, float& density, bool ignoreFrozen, bool weighted);
  HRESULT SetNodeDensity(int id, float density);
  HRESULT SetNodePosition(int id, const ZEOMathPoint& position);

  // Returns whether there are elements that are neither tetrahedra nor triangles.
  bool HasHybridElements() const { return _HybridPositions.Size() > 0; }
  // Includes elements that were converted.
  void GetHybridElementIds(ZEORawCollint& ids) const { ids = _HybridIds; }
  // Divides the hybrid elements, see ZEOQDPolyORMHybridConverter.h. `newIds` receives the old ids with the new ones.
  // Returns 1 if there are none. After a failure, the mesh can't be used any more.
  HRESULT ConvertHybridElements(std::vector<std::pair<int, ZEORawCollint>>* newIds = nullptr);

  // Computes the iso-nodes of all bars that have none yet and pass the iso-value.
  HRESULT ComputeIsoNodes(double iso);

  // Returns the mean length of bars. It is only computed again if `force` is set. Bars that were left out don't count.
  double ComputeEdgeLengthStatistics(bool force, double* smallest = nullptr, double* largest = nullptr);

  // The origin body
  bool HasOriginContext() const { return _OriginBody != nullptr; }
  bool IsOriginCell(const ZEOCell* cell) const { return _OriginCells.Contains(cell); }
  // Returns 1 and null without origin context, and E_FAIL for an unknown tag.
  HRESULT GetCellOfTag(int tag, ZEOCell*& cell) const;
  // Returns 1 for an element whose tag has no cell.
  HRESULT GetCellOfElement(const ZEOQDPolyORMElement& element, ZEOCell*& cell) const;
  // Groups of merged faces are numbered from 1. With `create`, other faces get groups of their own. Otherwise their
  // group is -1, and GetGroupOfFace returns 1.
  int GetNbGroupsOfMergedFaces() const { return static_cast<int>(_Groups.size()); }
  HRESULT GetFacesOfGroup(int group, ZEOListPtrZEOGeometry& faces) const;
  HRESULT GetGroupOfFace(ZEOFace* face, int& group, bool create);
  // Returns the faces around the face that belong to the same group.
  const ZEOListPtrZEOFace& GetMergedNeighbourFaces(const ZEOCell* face) const;

  // Replaces the contents of the model by the mesh: by all of it, or by these elements with their nodes. Nothing is
  // changed unless everything can be written. The model may be the one from which the mesh was made.
  HRESULT WriteIntoOrmModel(ZEOKVXOrmModel* target, const ZEORawCollint* elementsToKeep, bool dropElementDensities);

 protected:
  ZEOQDPolyORMMesh() = default;
  // Returns the kind of an element with this number of nodes, or -1 if there is none.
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
  // Position 0 appends the element.
  void PutElement(ZEOQDPolyORMElement* element, int position);
  bool IsNumberedAsUsual();
  void SetSenses();
  HRESULT CheckForWriting(const std::vector<ZEOQDPolyORMNode*>& nodes,
                          const std::vector<ZEOQDPolyORMElement*>& elements) const;

  ZEOQDPolyORMMemory _Memory;
  std::vector<ZEOQDPolyORMNode*> _Nodes;
  std::vector<ZEOQDPolyORMElement*> _Elements;
  ZEOQDPolyORMPlainCuts _PlainCuts;
  int _NbPositions = 0;
  ZEOMapOfIntToPtr _NodeOfId;
  mutable ZEOMapOfIntToInt _PositionOfElement;  // by id; filled by the first call
  ZEORawCollint _TaggedNodeIds;
  ZEORawCollint _HybridPositions;  // emptied by the conversion
  ZEORawCollint _HybridIds;
  bool _IsNumberedAlike = false;

  ZEOQDPolyORMLock _Lock;
  ZEORawCollint _BodyTags;
  bool _HasElementDensities = false;
  bool _AreOldTagsUsed = false;
  bool _AreNodesDensityComputed = false;

  ZEOBody* _OriginBody = nullptr;
  ZEOSetOfPtr _OriginCells;  // the frozen ones
  ZEOMapOfIntToPtr _CellOfTag;
  std::vector<ZEOListPtrZEOFace> _Groups;
  ZEOMapOfPtrToInt _GroupOfFace;
  std::vector<ZEOListPtrZEOFace> _NeighbourLists;
  ZEOMapOfPtrToInt _NeighboursOfFace;  // positions in `_NeighbourLists`, from 1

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
