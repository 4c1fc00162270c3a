#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOKVXOrmModel;
class ZEOMathSparseMxNMatrix;

// Reads, measures and edits a density-field model. Edits are kept beside the model until the run writes them, into the
// model itself or, in duplicate mode, into a new one. A run that fails leaves the model as it was. The model stays
// locked from the first call that needs more than the model itself.
//
// Nodes and elements are identified by their ids in the model, bars and facets of an element by numbers from 0. The
// functions return 0 on success, 1 if there was nothing to do or to return, and E_FAIL for an invalid id or number, or
// if the model is locked by somebody else. Functions marked [append] add to the list that they are given.
class ZEO_OPERATORS_API ZEOPolyhedralORMModelEditor : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMModelEditor, ZEOQDPolyGeoOperator)

 public:
  // Returns 2 or 3.
  virtual int GetModelDimension() = 0;
  virtual unsigned char DoElementsHaveDensities() = 0;

  // Nodes
  virtual HRESULT GetListNodesIdx(ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodePosition(int node, ZEOMathPoint& position) = 0;
  // Measures take the new position into account only after the run.
  virtual HRESULT SetNodePosition(int node, const ZEOMathPoint& position) = 0;
  // Computes the densities of all nodes from those of the elements around them. With `weighted`, larger elements count
  // more. Frozen elements count with density 1 or, with `ignoreFrozen`, not at all. Without `keepElementDensities`, the
  // run writes no densities of elements. Returns 1 if elements have no densities.
  virtual HRESULT ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weighted,
                                      unsigned char keepElementDensities) = 0;
  virtual HRESULT SetNodeDensity(int node, float density) = 0;
  // Returns the density that the model holds. If it has none, the density is computed as in `ComputeNodesDensity`.
  virtual HRESULT GetNodeDensity(int node, float& density, unsigned char ignoreFrozen, unsigned char weighted) = 0;
  virtual HRESULT GetNodeTags(int node, ZEORawCollint& tags) = 0;
  // An empty list changes nothing.
  virtual HRESULT SetNodeTags(int node, ZEORawCollint tags) = 0;
  // Returns the nodes at the other ends of the node's bars. [append]
  virtual HRESULT GetNeighborsOfNode(int node, ZEORawCollint& nodes) = 0;
  virtual HRESULT GetElementsAroundNode(int node, ZEORawCollint& elements) = 0;

  // Elements
  virtual HRESULT GetListElementsIdx(ZEORawCollint& elements) = 0;
  // [append]
  virtual HRESULT GetElementNodes(int element, ZEORawCollint& nodes) = 0;
  // Types: tetrahedron or triangle 1, pyramid or quadrangle 2, prism 3, hexahedron 4.
  virtual HRESULT GetElementTypeAndNbFacet(int element, int& nbFacets, int& type) = 0;
  virtual HRESULT GetElementTypeAndNbBars(int element, int& nbBars, int& type) = 0;
  // Returns the facets that contain the bar between two nodes.
  virtual HRESULT GetFacetAroundBarInElement(int element, int node1, int node2, ZEORawCollint& facets) = 0;
  virtual HRESULT GetNodesOfFacet(int element, int facet, ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodesOfBar(int element, int bar, int& node1, int& node2) = 0;
  // Returns 1 if the elements of the model have no densities.
  virtual HRESULT SetElementDensity(int element, float density) = 0;
  virtual HRESULT GetElementDensity(int element, float& density) = 0;
  // Returns one neighbour for each facet, in a surface model for each bar; -1 where there is none. [append]
  virtual HRESULT GetElementNeighbors(int element, ZEORawCollint& neighbors) = 0;
  virtual HRESULT IsElementFrozen(int element, unsigned char& frozen) = 0;
  virtual HRESULT SetElementFrozen(int element, unsigned char frozen) = 0;
  // Returns one tag for each facet. The return value is 1 if one of them is 0.
  virtual HRESULT GetElementFacetsTags(int element, ZEORawCollint& tags) = 0;
  // Returns the tags of the first bar, then those of the second and so on, and the number of tags of each bar.
  virtual HRESULT GetElementBarsTags(int element, ZEORawCollint& tags, ZEORawCollint& counts) = 0;
  // Returns E_FAIL if the facet has a tag already.
  virtual HRESULT SetElementFacetTag(int element, int facet, int tag) = 0;
  virtual HRESULT SetElementBarTags(int element, int bar, ZEORawCollint tags) = 0;

  // Hybrid elements are those other than tetrahedra and triangles. The conversion divides them into such, which the
  // measures need.
  virtual HRESULT GetIdxOfHybridElements(ZEORawCollint& elements) = 0;
  virtual HRESULT ConvertHybridElements() = 0;
  // Returns the elements that replace a hybrid element. The return value is 1 for an element that wasn't divided.
  // [append]
  virtual HRESULT GetNewElementsAfterConversion(int element, ZEORawCollint& newElements) = 0;

  // The measures use the present densities: call `ComputeNodesDensity` first if the nodes have none. Frozen elements
  // count as full. In volume measures, so do elements whose tag isn't in the list, unless the tag is 0 or there is no
  // list. The measured volume is that where the density exceeds the iso-value.
  //
  // `ComputeSumVolumePonderatedByDensity` is an exception: it multiplies the volume of each element by the density of
  // the element itself, and leaves out frozen elements. `sumOfVolumes` receives the sum without densities.
  virtual HRESULT ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes = nullptr) = 0;
  virtual HRESULT ComputeVolumeAtIsoValue(double iso, double& volume, ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT ComputeVolumeAtIsoValue(double iso, double& volume,
                                          const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest, ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest,
                                                const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  // Finds the iso-value by bisection, to 1/256. Returns 1, and the nearest volume that can be reached, if that isn't
  // `aimed`.
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  // Computes the area of a surface model where the density is at least the iso-value or, without `above`, where it is
  // below.
  virtual HRESULT ComputeAreaAtIsoValue(double iso, unsigned char above, double& area) = 0;
  // Returns E_FAIL if the area can't be reached.
  virtual HRESULT ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& iso, double& reached) = 0;
  // Returns the matrix that computes node densities from element densities, with a row for each node and a column for
  // each element. The caller deletes it. `nodesWithoutElement` receives the rows, from 1, of nodes without elements
  // that count.
  virtual HRESULT GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix, ZEORawCollint& nodesWithoutElement,
                                             unsigned char weighted) = 0;

  // Returns the elements that the iso-value cuts or touches, with up to 10 rings of neighbours. [append]
  virtual HRESULT GetElementsAroundIsoValue(float iso, int nbRings, ZEORawCollint& elements) = 0;
  // Returns the elements without a node below the iso-value, with `reverse` those without a node above it. [append]
  virtual HRESULT GetInternalElements(float iso, unsigned char reverse, ZEORawCollint& elements) = 0;
  // The run writes only the elements of all such calls, and their nodes.
  virtual HRESULT KeepOnlyElements(ZEORawCollint elements, unsigned char keepAlsoFrozen) = 0;

  // In duplicate mode, returns the model that the last run wrote, with a reference for the caller. Otherwise returns
  // null.
  virtual ZEOKVXOrmModel* GetOrmModelResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Returns null if the factory or the model is missing.
ZEO_OPERATORS_API ZEOPolyhedralORMModelEditor* ZEOCreatePolyhedralORMModelEditor(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOKVXOrmModel* model, unsigned char duplicate);
