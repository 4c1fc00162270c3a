/*
 * Reads and edits a model of nodes and elements that carry densities, and measures the volume or
 * area that an iso value bounds. Nodes and elements are addressed by index, and facets and bars by
 * their number within an element, so callers list the indices first and then query each one.
 * Densities exist on elements and on nodes; the node densities can be computed from those of the
 * elements, or set one by one. The edited model is fetched at the end.
 */
#pragma once

#include "public/ZEOPolyhedralORMModelEditor.h"

class ZEOQDPolyORMModelEditorGeoExt;

// Implements ZEOPolyhedralORMModelEditor.
class ZEO_OPERATORS_API ZEOQDPolyORMModelEditorGeoOper : public ZEOPolyhedralORMModelEditor {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyORMModelEditorGeoOper, ZEOPolyhedralORMModelEditor, ZEOQDPolyORMModelEditorGeoExt)

  int GetModelDimension() override;
  unsigned char DoElementsHaveDensities() override;
  HRESULT GetListNodesIdx(ZEORawCollint& nodes) override;
  HRESULT GetNodePosition(int node, ZEOMathPoint& position) override;
  HRESULT SetNodePosition(int node, const ZEOMathPoint& position) override;
  // Derives the densities of the nodes from the elements around them. Run it again after changing
  // element densities if the node densities are to follow.
  HRESULT ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weighted,
                              unsigned char keepElementDensities) override;
  HRESULT SetNodeDensity(int node, float density) override;
  HRESULT GetNodeDensity(int node, float& density, unsigned char ignoreFrozen, unsigned char weighted) override;
  HRESULT GetNodeTags(int node, ZEORawCollint& tags) override;
  HRESULT SetNodeTags(int node, ZEORawCollint tags) override;
  HRESULT GetNeighborsOfNode(int node, ZEORawCollint& nodes) override;
  HRESULT GetElementsAroundNode(int node, ZEORawCollint& elements) override;
  HRESULT GetListElementsIdx(ZEORawCollint& elements) override;
  HRESULT GetElementNodes(int element, ZEORawCollint& nodes) override;
  HRESULT GetElementTypeAndNbFacet(int element, int& nbFacets, int& type) override;
  HRESULT GetElementTypeAndNbBars(int element, int& nbBars, int& type) override;
  // Here the bar is given by its two end nodes, not by its number; GetNodesOfBar turns a number
  // into these nodes.
  HRESULT GetFacetAroundBarInElement(int element, int node1, int node2, ZEORawCollint& facets) override;
  HRESULT GetNodesOfFacet(int element, int facet, ZEORawCollint& nodes) override;
  HRESULT GetNodesOfBar(int element, int bar, int& node1, int& node2) override;
  HRESULT SetElementDensity(int element, float density) override;
  HRESULT GetElementDensity(int element, float& density) override;
  HRESULT GetElementNeighbors(int element, ZEORawCollint& neighbors) override;
  HRESULT IsElementFrozen(int element, unsigned char& frozen) override;
  HRESULT SetElementFrozen(int element, unsigned char frozen) override;
  HRESULT GetElementFacetsTags(int element, ZEORawCollint& tags) override;
  // A bar can have several tags, so they come in one flat list that counts divides by bar. With
  // counts 2, 0, 1, the first two tags belong to the first bar, none to the second, and the third
  // tag to the last.
  HRESULT GetElementBarsTags(int element, ZEORawCollint& tags, ZEORawCollint& counts) override;
  HRESULT SetElementFacetTag(int element, int facet, int tag) override;
  HRESULT SetElementBarTags(int element, int bar, ZEORawCollint tags) override;
  HRESULT GetIdxOfHybridElements(ZEORawCollint& elements) override;
  HRESULT ConvertHybridElements() override;
  // Is meant for use after ConvertHybridElements: maps the index of an element that was converted
  // to the indices of those that replace it.
  HRESULT GetNewElementsAfterConversion(int element, ZEORawCollint& newElements) override;
  // Adds up volume times density over the elements. Volumes 2 and 3 with densities 0.5 and 1 give
  // 1 + 3 = 4, while the plain sum of volumes is 5.
  HRESULT ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes) override;
  HRESULT ComputeVolumeAtIsoValue(double iso, double& volume, ZEORawCollint tagsToOptimize) override;
  HRESULT ComputeVolumeAtIsoValue(double iso, double& volume, const ZEOListPtrZEOCell* volumesToOptimize) override;
  HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest, ZEORawCollint tagsToOptimize) override;
  HRESULT GetLowerAndUpperBoundOfVolume(double& lowest, double& highest,
                                        const ZEOListPtrZEOCell* volumesToOptimize) override;
  // The inverse of ComputeVolumeAtIsoValue. The volume that was reached is returned beside the iso
  // value, so that callers can compare it with the aimed one. GetLowerAndUpperBoundOfVolume tells
  // which volumes can be aimed at; use the same tags for both.
  HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                        ZEORawCollint tagsToOptimize) override;
  HRESULT ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                        const ZEOListPtrZEOCell* volumesToOptimize) override;
  HRESULT ComputeAreaAtIsoValue(double iso, unsigned char above, double& area) override;
  HRESULT ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& iso, double& reached) override;
  HRESULT GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix, ZEORawCollint& nodesWithoutElement,
                                     unsigned char weighted) override;
  // The iso value is a float here and in GetInternalElements, but the searches for an aimed volume
  // or area return a double, so passing their result on rounds it.
  HRESULT GetElementsAroundIsoValue(float iso, int nbRings, ZEORawCollint& elements) override;
  HRESULT GetInternalElements(float iso, unsigned char reverse, ZEORawCollint& elements) override;
  HRESULT KeepOnlyElements(ZEORawCollint elements, unsigned char keepAlsoFrozen) override;
  ZEOKVXOrmModel* GetOrmModelResult() override;
};

// With duplicate, the operator edits a copy; without it, the setters act on the model that the
// caller passed in.
ZEO_OPERATORS_API ZEOQDPolyORMModelEditorGeoOper* ZEOCreatePolyORMModelEditorGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOKVXOrmModel* model, unsigned char duplicate);
