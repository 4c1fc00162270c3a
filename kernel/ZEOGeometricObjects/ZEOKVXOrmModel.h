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

// A mesh of elements with densities, as a host hands it over: the outcome of a material optimisation, for example.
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
// Nodes and elements are known by ids, which are positive and may have gaps, or by their rank, from 1, in the order in
// which they were added. Bars and facets of an element count from 0.
//
// Tags link nodes, elements, bars and facets to the cells of the body from which the model was made: a tag is that of a
// vertex, a volume (of a surface model: a face), an edge or a face; 0 is none. They serve the origins of a result, its
// partition, and surfaces that shall end on that body exactly. A bar between a plane and a round face needs a tag of
// its own for that.
class ZEO_KERNEL_API ZEOKVXOrmModel : public ZEOKVXUnknown {
 public:
  // Tetrahedron, pyramid, prism and hexahedron belong to volume models, the others to surface models.
  static constexpr std::array<int, 7> NbNodesOfKind = {4, 5, 6, 8, 2, 4, 3};

  // An empty model of dimension 2 or 3, with one reference for the caller; null for another dimension.
  static ZEOKVXOrmModel* Create(short dimension);
  // Drops one reference; null is legal.
  static void Remove(ZEOKVXOrmModel* model);
  int GetDimension() const { return _dimension; }

  // One user at a time may work on the model. E_FAIL and key 0 while it is locked. No key is given twice.
  HRESULT Lock(int& key);
  // Any key but that of the present lock is ignored, with 1.
  HRESULT Unlock(int key);
  unsigned char IsLocked() const { return _key != 0; }

  int GetNbNodes() const { return static_cast<int>(_nodes.size()); }
  int GetNbElements() const { return static_cast<int>(_elements.size()); }
  // -1 for a bad rank. The density is 0 when there is none.
  int GetNodeId(int rank) const;
  int GetElementId(int rank, float* density = nullptr) const;
  // 0 when absent.
  int GetElementRank(int id) const { return _rankOfElement.Get(id); }

  HRESULT GetNodePosition(int rank, ZEOMathPoint& position) const;
  HRESULT GetNodePositionById(int id, ZEOMathPoint& position) const;
  // E_FAIL only for an unknown node; `stored` tells whether it has a density of its own.
  HRESULT GetNodeDensity(int rank, float& density, unsigned char& stored) const;
  HRESULT GetNodeDensityById(int id, float& density, unsigned char& stored) const;
  // The ids of its nodes, in its order. Answers the element's id, -1 for a bad rank.
  int GetElementNodes(int rank, ZEORawCollint& nodeIds) const;

  // For passes over all elements: what there is to one, without copies. The rank must be good.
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
  // 0 when absent. Most models number their nodes one after the other.
  int GetNodeRank(int id) const {
    const std::size_t position = _nodes.empty() ? 0 : std::size_t(id) - std::size_t(_nodes[0].id);
    return position < _nodes.size() && _nodes[position].id == id ? int(position) + 1 : _rankOfNode.Get(id);
  }

  // Whoever has found out that no element reaches into another one by more than the resolution can leave that to the
  // next run. It is forgotten when nodes or elements change.
  void SetSideBySide(double resolution) { _resolutionSideBySide = resolution; }
  bool AreKnownSideBySide(double resolution) const { return _resolutionSideBySide <= resolution; }

  unsigned char HasElementDensities() const { return _hasElementDensities; }
  unsigned char IsElementFrozen(int id) const;
  // These and no others.
  void SetFrozenElements(const ZEORawCollint& ids);
  // Models of former times link everything through their nodes.
  unsigned char AreOldTagsUsed() const { return _areOldTagsUsed; }
  void SetOldTagsUsed(unsigned char used) { _areOldTagsUsed = used != 0; }

  // The bodies to whose cells the tags lead.
  void GetBodyTags(ZEORawCollint& tags) const { tags = _bodyTags; }
  void SetBodyTags(const ZEORawCollint& tags) { _bodyTags = tags; }

  // The tags with such links, in the order in which they were set first.
  void GetNodeTags(ZEORawCollint& tags) const { _nodeLinks.GetTags(tags); }
  void GetElementTags(ZEORawCollint& tags) const { _elementLinks.GetTags(tags); }
  void GetBarTags(ZEORawCollint& tags) const { _barLinks.GetTags(tags); }
  void GetFacetTags(ZEORawCollint& tags) const { _facetLinks.GetTags(tags); }

  // E_FAIL for a tag without links. Bars and facets are told by element and number.
  HRESULT GetNodesOfTag(int tag, ZEORawCollint& nodeIds) const;
  HRESULT GetElementsOfTag(int tag, ZEORawCollint& elementIds) const;
  HRESULT GetBarsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& bars) const;
  HRESULT GetFacetsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& facets) const;
  // They replace the links of the tag; an empty list removes it.
  HRESULT SetNodesOfTag(int tag, const ZEORawCollint& nodeIds);
  HRESULT SetElementsOfTag(int tag, const ZEORawCollint& elementIds);
  HRESULT SetBarsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& bars);
  HRESULT SetFacetsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& facets);

  // Nodes with the ids firstId, firstId + 1 and so on, three coordinates each. Without densities they have none.
  HRESULT AddNodes(int count, int firstId, const double* xyz, const float* densities);
  // Elements of one kind. Their nodes need not exist yet. Both calls refuse ids that are taken or not positive, wrong
  // kinds and numbers that are none, and then add nothing.
  HRESULT AddElements(int count, int kind, const int* ids, const int* nodeIds, const float* densities);

  // Everything but the dimension and the mark of old tags. E_FAIL, and nothing changes, while the model is locked.
  HRESULT ClearData();
  HRESULT Transform(const ZEOMathTransformation& transformation);

  // One field of a record, bit for bit. A damaged one gives E_FAIL and an empty model.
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
    int firstNode;  // In _nodeIds.
    unsigned char kind;
    unsigned char isFrozen;
  };
  // What hangs on one kind of links: for each tag a list of ids, for bars and facets with their numbers.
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
    ZEOMapOfIntToInt rankOf;  // Tag → its entry, from 1.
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
  int _key = 0;  // Of the present lock.
  double _resolutionSideBySide = std::numeric_limits<double>::infinity();
  bool _hasElementDensities = false;
  bool _areOldTagsUsed = false;
  std::vector<Node> _nodes;
  std::vector<Element> _elements;
  std::vector<int> _nodeIds;  // Of all elements, one after the other.
  ZEOMapOfIntToInt _rankOfNode;
  ZEOMapOfIntToInt _rankOfElement;
  ZEORawCollint _bodyTags;
  Links _nodeLinks, _elementLinks, _barLinks, _facetLinks;
};
