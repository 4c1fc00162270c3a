#pragma once

#include <functional>
#include <map>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "orm/ZEOQDPolyORMMesh.h"

class ZEOIPQDDistancePointBody;
class ZEOPoint;
class ZEOQDPolyTopLoader;

// What iso-curves and iso-surfaces can be told alike.
struct ZEOQDPolyORMOptions {
  // The body from which the model was made, and its frozen cells.
  ZEOListPtrZEOBody originBodies;
  ZEOListPtrZEOCell originCells;
  std::vector<ZEOListPtrZEOFace> mergedFaces;  // Groups that count as one face.
  bool convergesToOrigin = false;
  bool ignoresFrozenElements = false;
  bool ignoresNonOptimizableElements = false;
  bool ignoresInvalidTags = false;
  bool mergesIsoNodes = true;
  double mergeTolerance = 0.0;

  // The common block of the records. The objects are declared as inputs; the record holds their numbers, and the model.
  void DescribeBlock(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model);
  // After the fields of a record were read: finds the objects among its inputs. Answers what is left of the further
  // ones; E_FAIL when there are fewer than the record says.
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
  // Without an origin body it has no effect.
  bool IsConvergenceToOriginActivated() const { return _Common.convergesToOrigin && IsOriginContextSet(); }
  void SetIgnoreFrozenElements(unsigned char on) { _Common.ignoresFrozenElements = on != 0; }
  bool IsIgnoreFrozenElementsActivated() const { return _Common.ignoresFrozenElements; }
  void SetIgnoreNonOptimizableElements(unsigned char on) { _Common.ignoresNonOptimizableElements = on != 0; }
  bool IsIgnoreNonOptimizableElementsActivated() const { return _Common.ignoresNonOptimizableElements; }
  void SetIgnoreInvalidTags(unsigned char on) { _Common.ignoresInvalidTags = on != 0; }
  // Without a tolerance that of the factory.
  virtual void SetMergeOfIsoNodes(unsigned char on, const double* tolerance = nullptr);
  bool IsIsoNodesMergingActivated(double& tolerance) const;
  // E_FAIL, and nothing changes, unless it is exactly one body.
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

  // With a list, only elements of these volumes take part in the optimisation. For the needs of an iso-surface the mesh
  // may hold fewer elements.
  HRESULT CreateAndInitializePolyOrmMesh(const ZEOListPtrZEOCell* volumesToOptimize,
                                         const ZEOQDPolyORMSurfaceNeeds* needs = nullptr);
  // It is large. The model stays locked until the operator is cleared or deleted.
  void DropMesh();

  // Makes a body of a polyhedral one. The maps that are given receive the values of the cells and their orientations,
  // and the polyhedral volume of each volume.
  HRESULT GenerateBodyPH(ZEOPolyBody* polyBody, const ZEOMapOfPtrToInt& valueOfPolyCell, ZEOBody*& result,
                         ZEOMapOfPtrToInt& valueOfCell, ZEOMapOfPtrToPtr* imageOfPolyCell = nullptr,
                         ZEOMapOfPtrToPtr* polyVolumeOfVolume = nullptr) const;

  // Moves iso-nodes to the nearest place on these cells of the origin body, unless that lies at one of the nodes, or
  // the iso-node is nearer already. 1 when the last one stayed.
  HRESULT ProjectIsoNodesOnOriginElement(const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                         const ZEOListPtrZEOCell& originCells, const ZEOListPtrZEOQDPolyORMNode& nodes,
                                         double referenceLength);

  // The same for the iso-nodes of a bar. Those whose new place isn't sound go back: there the result would fold.
  using IsSound = std::function<bool(const ZEOQDPolyORMIsoNode&)>;
  HRESULT ConvergeIsoNodesOfEdge(const ZEOQDPolyORMEdge& edge, const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                 const ZEOListPtrZEOCell& originCells, const char* elements, const IsSound& isSound);

  // Gives a result face the plane, cylinder, sphere, cone or torus on which all these faces lie. 1 when there is none.
  HRESULT AddCanonicityToFace(ZEOFace* face, const ZEOListPtrZEOGeometry& originFaces) const;
  // 0 equal, 1 different, E_FAIL for other kinds.
  static HRESULT CompareCanonicalSurfaces(const ZEOSurface* first, const ZEOSurface* second);

  void DumpORMExt(ZEOKVXOutput& out) const;
  // For developers, when "ZEOOrmSaveModel" is set: all that the factory holds before a run.
  void CaptureFactory() const;

  ZEORef<ZEOKVXOrmModel> _Model;
  ZEOQDPolyORMOptions _Common;
  std::unique_ptr<ZEOQDPolyORMMesh> _Mesh;  // While somebody works on it.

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

  ZEOQDPolyORMLock _Lock;       // Between the uses of the mesh.
  ZEOPoint* _AnchorPoint;       // Carries the factory into records that name no other object.
  Distances _DistancesToCell;   // Of a cell with its merged neighbours.
  Distances _DistancesToGroup;  // By the first face of the group.
};
