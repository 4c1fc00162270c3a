#pragma once

#include <array>
#include <limits>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOByteReader;
class ZEOKVXStream;
class ZEOMathTransformation;

// A mesh of elements with densities, as passed in by a host: for example the result of a material optimisation.
//
//   ZEOKVXOrmModel* model = ZEOKVXOrmModel::Create(3);
//   model->AddNodes(nbNodes, 1, xyz, nodeDensities);           // or null here, and densities on the elements
//   model->AddElements(nbElements, 3, ids, nodeIds, nullptr);  // hexahedra: 1-2-3-4 and 5-6-7-8, i joined to i + 4
//   ZEOPolyhedralORMIsoSurface* oper = ZEOCreatePolyhedralORMIsoSurface(factory, &topData, model);
//   oper->SetIsoValue(0.5);
//   oper->RunAndGetResult(body, error);
//   delete oper;  // until then the model stays locked
//   ZEOKVXOrmModel::Remove(model);
//
// Nodes and elements are identified by ids, which are positive and may have gaps, or by their rank, from 1, in the
// order in which they were added. Bars and facets of an element are counted from 0.
//
// Tags link nodes, elements, bars and facets to the cells of the body from which the model was made. A node has the tag
// of a vertex, an element that of a volume (in a surface model: a face), a bar that of an edge, and a facet that of a
// face; 0 is none. Tags are used for the origins of a result, its partition, and surfaces that have to end exactly on
// that body. For the latter, a bar between a planar and a curved face needs its own tag.
class ZEO_KERNEL_API ZEOKVXOrmModel : public ZEOKVXUnknown {
 public:
  // By kind. Tetrahedron, pyramid, prism and hexahedron belong to volume models, the others to surface models.
  static constexpr std::array<int, 7> NbNodesOfKind = {4, 5, 6, 8, 2, 4, 3};

  // Creates an empty model of dimension 2 or 3, with one reference for the caller; returns null for other dimensions.
  static ZEOKVXOrmModel* Create(short dimension);
  // Releases one reference; null is allowed.
  static void Remove(ZEOKVXOrmModel* model);
  int GetDimension() const { return _dimension; }

  // Only one user at a time may work on the model. Returns E_FAIL and key 0 if it is locked. Keys are never reused.
  HRESULT Lock(int& key);
  // Returns 1 and does nothing unless `key` is that of the present lock.
  HRESULT Unlock(int key);
  unsigned char IsLocked() const { return _key != 0; }

  int GetNbNodes() const { return static_cast<int>(_nodes.size()); }
  int GetNbElements() const { return static_cast<int>(_elements.size()); }
  // Return -1 for an invalid rank. The density is 0 if there is none.
  int GetNodeId(int rank) const;
  int GetElementId(int rank, float* density = nullptr) const;
  // Returns 0 if there is no such element.
  int GetElementRank(int id) const { return _rankOfElement.Get(id); }

  HRESULT GetNodePosition(int rank, ZEOMathPoint& position) const;
  HRESULT GetNodePositionById(int id, ZEOMathPoint& position) const;
  // Returns E_FAIL only for an unknown node. `stored` receives whether the node has its own density.
  HRESULT GetNodeDensity(int rank, float& density, unsigned char& stored) const;
  HRESULT GetNodeDensityById(int id, float& density, unsigned char& stored) const;
  // Returns the element's id, or -1 for an invalid rank. `nodeIds` receives its nodes in their order.
  int GetElementNodes(int rank, ZEORawCollint& nodeIds) const;

  // For loops over all elements: the data of one element, without copies. The rank must be valid.
  struct ElementData {
    int id;
    float density;
    bool isFrozen;
    std::span<const int> nodeIds;
  };
  ElementData GetElementData(int rank) const {
    const Element& element = _elements[rank - 1];
    return {element.id,
            element.density,
            element.isFrozen != 0,
            {_nodeIds.data() + element.firstNode, std::size_t(NbNodesOfKind[element.kind])}};
  }
  // Returns 0 if there is no such node. Most models have consecutive node ids, which need no table.
  int GetNodeRank(int id) const {
    const std::size_t position = _nodes.empty() ? 0 : std::size_t(id) - std::size_t(_nodes[0].id);
    return position < _nodes.size() && _nodes[position].id == id ? int(position) + 1 : _rankOfNode.Get(id);
  }

  // Stores a result for the next run: no element overlaps another one by more than this resolution. It is forgotten
  // when nodes or elements change.
  void SetSideBySide(double resolution) { _resolutionSideBySide = resolution; }
  bool AreKnownSideBySide(double resolution) const { return _resolutionSideBySide <= resolution; }

  unsigned char HasElementDensities() const { return _hasElementDensities; }
  unsigned char IsElementFrozen(int id) const;
  // Freezes these elements and no others.
  void SetFrozenElements(const ZEORawCollint& ids);
  // Old models link everything through their nodes.
  unsigned char AreOldTagsUsed() const { return _areOldTagsUsed; }
  void SetOldTagsUsed(unsigned char used) { _areOldTagsUsed = used != 0; }

  // Tags of the bodies to whose cells the other tags refer.
  void GetBodyTags(ZEORawCollint& tags) const { tags = _bodyTags; }
  void SetBodyTags(const ZEORawCollint& tags) { _bodyTags = tags; }

  // Return the tags that have such links, in the order in which they were first set.
  void GetNodeTags(ZEORawCollint& tags) const { _nodeLinks.GetTags(tags); }
  void GetElementTags(ZEORawCollint& tags) const { _elementLinks.GetTags(tags); }
  void GetBarTags(ZEORawCollint& tags) const { _barLinks.GetTags(tags); }
  void GetFacetTags(ZEORawCollint& tags) const { _facetLinks.GetTags(tags); }

  // Return E_FAIL for a tag without links. Bars and facets are given by element and number.
  HRESULT GetNodesOfTag(int tag, ZEORawCollint& nodeIds) const;
  HRESULT GetElementsOfTag(int tag, ZEORawCollint& elementIds) const;
  HRESULT GetBarsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& bars) const;
  HRESULT GetFacetsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& facets) const;
  // Replace the links of the tag; an empty list removes it.
  HRESULT SetNodesOfTag(int tag, const ZEORawCollint& nodeIds);
  HRESULT SetElementsOfTag(int tag, const ZEORawCollint& elementIds);
  HRESULT SetBarsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& bars);
  HRESULT SetFacetsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& facets);

  // Adds nodes with the ids `firstId`, `firstId` + 1 and so on, with three coordinates each. Without `densities` the
  // nodes have none.
  HRESULT AddNodes(int count, int firstId, const double* xyz, const float* densities);
  // Adds elements of one kind. Their nodes may be added later. `AddNodes` and `AddElements` refuse ids that are in use
  // or not positive, wrong kinds, and coordinates or densities that aren't finite; they add nothing then.
  HRESULT AddElements(int count, int kind, const int* ids, const int* nodeIds, const float* densities);

  // Removes everything except the dimension and the mark of old tags. Returns E_FAIL and changes nothing while the
  // model is locked.
  HRESULT ClearData();
  HRESULT Transform(const ZEOMathTransformation& transformation);

  // The model is one field of a record, stored exactly. If the field is damaged, reading returns E_FAIL and leaves the
  // model empty.
  HRESULT Write(ZEOKVXStream& stream, int flag) const;
  HRESULT Read(ZEOKVXStream& stream);

 private:
  struct Node {
    int id;
    float density;
    ZEOMathPoint position;
    unsigned char isDensityStored;
  };
  struct Element {
    int id;
    float density;
    int firstNode;  // position in `_nodeIds`
    unsigned char kind;
    unsigned char isFrozen;
  };
  // The links of one kind: for each tag a list of ids, for bars and facets also their numbers.
  struct Links {
    struct Entry {
      int tag;
      ZEORawCollint ids;
      ZEORawCollint numbers;
    };
    void GetTags(ZEORawCollint& tags) const;
    const Entry* Find(int tag) const;
    HRESULT Set(int tag, const ZEORawCollint& ids, const ZEORawCollint& numbers);

    std::vector<Entry> entries;
    ZEOMapOfIntToInt rankOf;  // from tag to position in `entries`, plus 1
  };

  explicit ZEOKVXOrmModel(short dimension) : _dimension(dimension) {}
  ~ZEOKVXOrmModel() override;

  const Node* GetNode(int rank) const;
  const Element* GetElement(int rank) const;
  bool IsKind(int kind) const;
  void RemoveAll();
  HRESULT ReadContent(ZEOByteReader& reader);

  void ForgetSideBySide() { _resolutionSideBySide = std::numeric_limits<double>::infinity(); }

  short _dimension;
  int _key = 0;  // of the present lock, or 0
  double _resolutionSideBySide = std::numeric_limits<double>::infinity();
  bool _hasElementDensities = false;
  bool _areOldTagsUsed = false;
  std::vector<Node> _nodes;
  std::vector<Element> _elements;
  std::vector<int> _nodeIds;  // of all elements, one after the other
  ZEOMapOfIntToInt _rankOfNode;
  ZEOMapOfIntToInt _rankOfElement;
  ZEORawCollint _bodyTags;
  Links _nodeLinks, _elementLinks, _barLinks, _facetLinks;
};
