#pragma once

#include <functional>
#include <map>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "orm/ZEOQDPolyORMMesh.h"

class ZEOIPQDDistancePointBody;
class ZEOPoint;
class ZEOQDPolyTopLoader;

// The options that iso-curves and iso-surfaces have in common.
struct ZEOQDPolyORMOptions {
  // The body from which the model was made, and its frozen cells.
  ZEOListPtrZEOBody originBodies;
  ZEOListPtrZEOCell originCells;
  std::vector<ZEOListPtrZEOFace> mergedFaces;  // groups that count as one face
  bool convergesToOrigin = false;
  bool ignoresFrozenElements = false;
  bool ignoresNonOptimizableElements = false;
  bool ignoresInvalidTags = false;
  bool mergesIsoNodes = true;
  double mergeTolerance = 0.0;

  // Reads or writes the block that all these records have in common. The objects are declared as inputs; the record
  // contains their numbers, and the model.
  void DescribeBlock(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model);
  // Finds the objects among the inputs of a record whose fields were read. `left` receives the further inputs that
  // remain. Returns E_FAIL if there are fewer than the record says.
  HRESULT TakeInputs(const ZEOQDPolyTopLoader& loader, ZEOListPtrZEOIKVXObject& left);

 private:
  short _version = 0;
  int _nbBodies = 0, _nbCells = 0;
  ZEORawCollint _groupSizes;
};

// Base of the implementation objects of iso-curves and iso-surfaces: the model with its working mesh, the common
// options, the import of the result, and the convergence of iso-nodes onto the origin body.
class ZEOQDPolyORMOperatorsTopExt : public ZEOQDPolyOperTopExt {
 public:
  void EnableConvergenceToOrigin() { _Common.convergesToOrigin = true; }
  // Convergence has no effect without an origin body.
  bool IsConvergenceToOriginActivated() const { return _Common.convergesToOrigin && IsOriginContextSet(); }
  void SetIgnoreFrozenElements(unsigned char on) { _Common.ignoresFrozenElements = on != 0; }
  bool IsIgnoreFrozenElementsActivated() const { return _Common.ignoresFrozenElements; }
  void SetIgnoreNonOptimizableElements(unsigned char on) { _Common.ignoresNonOptimizableElements = on != 0; }
  bool IsIgnoreNonOptimizableElementsActivated() const { return _Common.ignoresNonOptimizableElements; }
  void SetIgnoreInvalidTags(unsigned char on) { _Common.ignoresInvalidTags = on != 0; }
  // Without `tolerance`, that of the factory is used.
  virtual void SetMergeOfIsoNodes(unsigned char on, const double* tolerance = nullptr);
  bool IsIsoNodesMergingActivated(double& tolerance) const;
  // Returns E_FAIL, and changes nothing, unless it is exactly one body.
  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells);
  bool IsOriginContextSet() const { return _Common.originBodies.Size() == 1; }
  ZEOBody* GetOriginBody() const { return _Common.originBodies.Get(1); }
  void AddMergedFaces(const ZEOListPtrZEOFace& faces);
  bool OldTagUsed() const { return _Model->AreOldTagsUsed(); }

  void Clear() override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  void RequireDefinitionOfInputAndOutputObjects() override;

 protected:
  ZEOQDPolyORMOperatorsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOKVXOrmModel& model);
  ~ZEOQDPolyORMOperatorsTopExt() override;

  // With a list, only elements of these volumes take part in the optimisation. With the needs of an iso-surface, the
  // mesh may have fewer elements.
  HRESULT CreateAndInitializePolyOrmMesh(const ZEOListPtrZEOCell* volumesToOptimize,
                                         const ZEOQDPolyORMSurfaceNeeds* needs = nullptr);
  // Deletes the mesh, which is large. The model stays locked until the operator is cleared or deleted.
  void DropMesh();

  // Creates a body from a polyhedral one. The maps that are given receive the value of each cell, the image of each
  // polyhedral vertex and edge, and the polyhedral volume of each volume.
  HRESULT GenerateBodyPH(ZEOPolyBody* polyBody, const ZEOMapOfPtrToInt& valueOfPolyCell, ZEOBody*& result,
                         ZEOMapOfPtrToInt& valueOfCell, ZEOMapOfPtrToPtr* imageOfPolyCell = nullptr,
                         ZEOMapOfPtrToPtr* polyVolumeOfVolume = nullptr) const;

  // Moves iso-nodes to the nearest point on these cells of the origin body, unless that point lies at one of the nodes,
  // or the iso-node was moved to a nearer one before. Returns 1 if the last iso-node wasn't moved.
  HRESULT ProjectIsoNodesOnOriginElement(const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                         const ZEOListPtrZEOCell& originCells, const ZEOListPtrZEOQDPolyORMNode& nodes,
                                         double referenceLength);

  // Projects the iso-nodes of a bar in the same way. Iso-nodes whose new position isn't sound are moved back, as the
  // result would be folded there.
  using IsSound = std::function<bool(const ZEOQDPolyORMIsoNode&)>;
  HRESULT ConvergeIsoNodesOfEdge(const ZEOQDPolyORMEdge& edge, const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                 const ZEOListPtrZEOCell& originCells, const char* elements, const IsSound& isSound);

  // Gives a face of the result the plane, cylinder, sphere, cone or torus on which all these faces lie. Returns 1 if
  // there is none.
  HRESULT AddCanonicityToFace(ZEOFace* face, const ZEOListPtrZEOGeometry& originFaces) const;
  // Returns 0 if the surfaces are equal, 1 if they differ, and E_FAIL for other kinds of surfaces.
  static HRESULT CompareCanonicalSurfaces(const ZEOSurface* first, const ZEOSurface* second);

  void DumpORMExt(ZEOKVXOutput& out) const;
  // For developers: saves everything that the factory holds before a run, if "ZEOOrmSaveModel" is set.
  void CaptureFactory() const;

  ZEORef<ZEOKVXOrmModel> _Model;
  ZEOQDPolyORMOptions _Common;
  std::unique_ptr<ZEOQDPolyORMMesh> _Mesh;  // only exists while it is used

 private:
  struct Place;
  struct Targets;
  using Distance = ZEORef<ZEOIPQDDistancePointBody>;
  using Distances = std::map<const void*, Distance>;

  void DisplayOrigins() const;
  HRESULT CollectTargets(const ZEOListPtrZEOCell& originCells, Targets& targets);
  ZEOIPQDDistancePointBody* GetDistance(Distances& distances, const void* key, const ZEOListPtrZEOCell& cells) const;
  HRESULT ProjectIsoNode(ZEOQDPolyORMIsoNode& isoNode, const Targets& targets, const ZEOListPtrZEOQDPolyORMNode& nodes,
                         double referenceLength) const;

  ZEOQDPolyORMLock _Lock;       // locks the model while there is no mesh
  ZEOPoint* _AnchorPoint;       // puts the factory into records that name no other object
  Distances _DistancesToCell;   // by cell, measured together with its merged neighbours
  Distances _DistancesToGroup;  // by the first face of the group
};
