#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOKVXOrmModel;
class ZEOMathSparseMxNMatrix;

// Reads, measures and edits a density-field model. Edits are kept beside the model, which stays locked from the first
// call that needs more than the model itself; the run writes them: into the model, or in duplicate mode into a new one.
// A run that fails leaves the model as it was.
//
// Nodes and elements are known by the ids of the model, bars and facets of an element by numbers from 0. The calls
// answer 0, 1 when there was nothing to do or to tell, E_FAIL for what does not exist and for a model that somebody
// else works on. The calls with [append] add to the list that they are given.
class ZEO_OPERATORS_API ZEOPolyhedralORMModelEditor : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMModelEditor, ZEOQDPolyGeoOperator)

 public:
  // 2 or 3.
  virtual int GetModelDimension() = 0;
  virtual unsigned char DoElementsHaveDensities() = 0;

  // Nodes
  virtual HRESULT GetListNodesIdx(ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodePosition(int node, ZEOMathPoint& position) = 0;
  // Measures see it after the run.
  virtual HRESULT SetNodePosition(int node, const ZEOMathPoint& position) = 0;
  // The densities of nodes from those of the elements around, weighted by their size or not. Frozen elements have
  // density 1, or are left out. 1 when elements have no densities.
  virtual HRESULT ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weighted,
                                      unsigned char keepElementDensities) = 0;
  virtual HRESULT SetNodeDensity(int node, float density) = 0;
  // What the model holds, else computed as above.
  virtual HRESULT GetNodeDensity(int node, float& density, unsigned char ignoreFrozen, unsigned char weighted) = 0;
  virtual HRESULT GetNodeTags(int node, ZEORawCollint& tags) = 0;
  // An empty list changes nothing.
  virtual HRESULT SetNodeTags(int node, ZEORawCollint tags) = 0;
  // The other ends of its bars. [append]
  virtual HRESULT GetNeighborsOfNode(int node, ZEORawCollint& nodes) = 0;
  virtual HRESULT GetElementsAroundNode(int node, ZEORawCollint& elements) = 0;

  // Elements
  virtual HRESULT GetListElementsIdx(ZEORawCollint& elements) = 0;
  // [append]
  virtual HRESULT GetElementNodes(int element, ZEORawCollint& nodes) = 0;
  // Types: tetrahedron or triangle 1, pyramid or quadrangle 2, prism 3, hexahedron 4.
  virtual HRESULT GetElementTypeAndNbFacet(int element, int& nbFacets, int& type) = 0;
  virtual HRESULT GetElementTypeAndNbBars(int element, int& nbBars, int& type) = 0;
  // The facets that hold the bar between two nodes.
  virtual HRESULT GetFacetAroundBarInElement(int element, int node1, int node2, ZEORawCollint& facets) = 0;
  virtual HRESULT GetNodesOfFacet(int element, int facet, ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodesOfBar(int element, int bar, int& node1, int& node2) = 0;
  // 1 in a model whose elements have none.
  virtual HRESULT SetElementDensity(int element, float density) = 0;
  virtual HRESULT GetElementDensity(int element, float& density) = 0;
  // One for each facet, in a surface model for each bar; -1 where there is none. [append]
  virtual HRESULT GetElementNeighbors(int element, ZEORawCollint& neighbors) = 0;
  virtual HRESULT IsElementFrozen(int element, unsigned char& frozen) = 0;
  virtual HRESULT SetElementFrozen(int element, unsigned char frozen) = 0;
  // One for each facet. 1 when one of them is 0.
  virtual HRESULT GetElementFacetsTags(int element, ZEORawCollint& tags) = 0;
  // All of the first bar, then of the second and so on, with their numbers.
  virtual HRESULT GetElementBarsTags(int element, ZEORawCollint& tags, ZEORawCollint& counts) = 0;
  // E_FAIL for a facet that has one already.
  virtual HRESULT SetElementFacetTag(int element, int facet, int tag) = 0;
  virtual HRESULT SetElementBarTags(int element, int bar, ZEORawCollint tags) = 0;

  // Elements that are no tetrahedra or triangles are divided into such. The measures need that.
  virtual HRESULT GetIdxOfHybridElements(ZEORawCollint& elements) = 0;
  virtual HRESULT ConvertHybridElements() = 0;
  // What replaces it. 1 for one that was not divided. [append]
  virtual HRESULT GetNewElementsAfterConversion(int element, ZEORawCollint& newElements) = 0;

  // Measures take densities as they are: compute those of the nodes first where they have none. Frozen elements are
  // full. So are, for volumes, elements whose tag is not in the list, unless it is 0 or there is no list. Volumes lie
  // where the density exceeds the iso-value.
  virtual HRESULT ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes = nullptr) = 0;
  virtual HRESULT ComputeVolumeAtIsoValue(double iso, double& volume, ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT ComputeVolumeAtIsoValue(double iso, double& volume,
                                          const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest, ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest,
                                                const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  // By bisection, to 1/256. 1 with the nearest that can be reached.
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                ZEORawCollint tagsToOptimize) = 0;
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                const ZEOListPtrZEOCell* volumesToOptimize = nullptr) = 0;
  // Of a surface model, where the density is at least the iso-value, or where it is below.
  virtual HRESULT ComputeAreaAtIsoValue(double iso, unsigned char above, double& area) = 0;
  // E_FAIL for an area that can't be reached.
  virtual HRESULT ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& iso, double& reached) = 0;
  // A row for each node, a column for each element: times the densities of the elements it gives those of the nodes.
  // The caller deletes it. The list receives the rows, from 1, of nodes without elements that count.
  virtual HRESULT GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix, ZEORawCollint& nodesWithoutElement,
                                             unsigned char weighted) = 0;

  // Those that the iso-value cuts or touches, with up to 10 rings of neighbours. [append]
  virtual HRESULT GetElementsAroundIsoValue(float iso, int nbRings, ZEORawCollint& elements) = 0;
  // Those without a node below the iso-value, or `reverse` above. [append]
  virtual HRESULT GetInternalElements(float iso, unsigned char reverse, ZEORawCollint& elements) = 0;
  // The run writes the elements of all such calls and their nodes, nothing else.
  virtual HRESULT KeepOnlyElements(ZEORawCollint elements, unsigned char keepAlsoFrozen) = 0;

  // In duplicate mode what the last run wrote, with a reference for the caller; else null.
  virtual ZEOKVXOrmModel* GetOrmModelResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Null without factory or model.
ZEO_OPERATORS_API ZEOPolyhedralORMModelEditor* ZEOCreatePolyhedralORMModelEditor(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOKVXOrmModel* model, unsigned char duplicate);
