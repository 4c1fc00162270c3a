/*
 * Holds a mesh of nodes and elements, with lists that link tags to nodes, elements, bars and
 * facets, and writes it to a stream or reads it back. Nodes and elements lie in vectors and are
 * addressed by rank from 1; maps lead from their ids to these ranks and must be kept in step with
 * the vectors. The node ids of all elements share one vector, in which each element knows its
 * first position. While the model is locked, ClearData() and Read() refuse to work.
 */
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <string>

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

// Creation and lock

ZEOKVXOrmModel::~ZEOKVXOrmModel() = default;

// Returns null for other dimensions. The model is given back through Remove(), which releases it
// instead of deleting it.
ZEOKVXOrmModel* ZEOKVXOrmModel::Create(short dimension) {
  return dimension == 2 || dimension == 3 ? new ZEOKVXOrmModel(dimension) : nullptr;
}

void ZEOKVXOrmModel::Remove(ZEOKVXOrmModel* model) {
  if (model) model->Release();
}

HRESULT ZEOKVXOrmModel::Lock(int& key) {
  // Shared by all models and atomic, so that the key of one model doesn't unlock another. Keys
  // start at 1, as 0 stands for unlocked.
  static std::atomic<int> lastKey = 0;
  key = 0;
  if (IsLocked()) return E_FAIL;
  key = _key = ++lastKey;
  return S_OK;
}

HRESULT ZEOKVXOrmModel::Unlock(int key) {
  // S_FALSE is a success code, so a caller that must know whether the key fitted has to compare
  // with S_OK.
  if (!IsLocked() || key != _key) return S_FALSE;
  _key = 0;
  return S_OK;
}

// Nodes

const ZEOKVXOrmModel::Node* ZEOKVXOrmModel::GetNode(int rank) const {
  // Ranks start at 1. Rank 0 and others out of range give null, which the methods below turn into
  // E_FAIL or -1.
  return rank >= 1 && rank <= GetNbNodes() ? &_nodes[rank - 1] : nullptr;
}

int ZEOKVXOrmModel::GetNodeId(int rank) const {
  const Node* node = GetNode(rank);
  return node ? node->id : -1;
}

HRESULT ZEOKVXOrmModel::GetNodePosition(int rank, ZEOMathPoint& position) const {
  const Node* node = GetNode(rank);
  if (!node) return E_FAIL;
  position = node->position;
  return S_OK;
}
HRESULT ZEOKVXOrmModel::GetNodePositionById(int id, ZEOMathPoint& position) const {
  return GetNodePosition(_rankOfNode.Get(id), position);
}

HRESULT ZEOKVXOrmModel::GetNodeDensity(int rank, float& density, unsigned char& stored) const {
  const Node* node = GetNode(rank);
  // A density that wasn't given also reads as 0; `stored` tells it from a real 0.
  density = node ? node->density : 0.0f;
  stored = node && node->isDensityStored;
  return node ? S_OK : E_FAIL;
}
HRESULT ZEOKVXOrmModel::GetNodeDensityById(int id, float& density, unsigned char& stored) const {
  return GetNodeDensity(_rankOfNode.Get(id), density, stored);
}

HRESULT ZEOKVXOrmModel::AddNodes(int count, int firstId, const double* xyz, const float* densities) {
  // Everything is checked before anything is stored, so a failure leaves the model as it was. The
  // last test keeps `firstId + k` from overflowing: 10 nodes may start at INT32_MAX - 10 at most.
  if (count < 0 || firstId < 1 || (count > 0 && !xyz) || firstId > INT32_MAX - count) return E_FAIL;
  if (!std::all_of(xyz, xyz + 3 * std::size_t(count), [](double value) { return std::isfinite(value); })) return E_FAIL;
  for (int k = 0; k < count; ++k) {
    if (_rankOfNode.Contains(firstId + k) || (densities && !std::isfinite(densities[k]))) return E_FAIL;
  }
  ForgetSideBySide();
  for (int k = 0; k < count; ++k) {
    const double* place = xyz + 3 * std::size_t(k);
    _nodes.push_back(
        {firstId + k, densities ? densities[k] : 0.0f, {place[0], place[1], place[2]}, densities != nullptr});
    // The node is already stored, so the number of nodes is its rank.
    _rankOfNode.Insert(firstId + k, GetNbNodes());
  }
  return S_OK;
}

// Elements

const ZEOKVXOrmModel::Element* ZEOKVXOrmModel::GetElement(int rank) const {
  return rank >= 1 && rank <= GetNbElements() ? &_elements[rank - 1] : nullptr;
}

// Volume and surface models have different kinds of elements.
bool ZEOKVXOrmModel::IsKind(int kind) const {
  // Kind 4 belongs to both. A kind must pass this check before it is used as an index into
  // NbNodesOfKind.
  return _dimension == 3 ? kind >= 0 && kind <= 4 : kind >= 4 && kind <= 6;
}

int ZEOKVXOrmModel::GetElementId(int rank, float* density) const {
  const Element* element = GetElement(rank);
  if (density) *density = element ? element->density : 0.0f;
  return element ? element->id : -1;
}

int ZEOKVXOrmModel::GetElementNodes(int rank, ZEORawCollint& nodeIds) const {
  // Emptied first, so that an unknown rank leaves no former ids behind.
  nodeIds.RemoveAll();
  const Element* element = GetElement(rank);
  if (!element) return -1;
  for (int k = 0; k < NbNodesOfKind[element->kind]; ++k) nodeIds.Append(_nodeIds[element->firstNode + k]);
  return element->id;
}

HRESULT ZEOKVXOrmModel::AddElements(int count, int kind, const int* ids, const int* nodeIds, const float* densities) {
  if (count < 0 || !IsKind(kind) || (count > 0 && (!ids || !nodeIds))) return E_FAIL;
  const std::size_t nbNodeIds = std::size_t(count) * NbNodesOfKind[kind];
  // firstNode is an int, so the node ids of all elements together must stay within its range.
  if (_nodeIds.size() + nbNodeIds > INT32_MAX) return E_FAIL;
  const int nbFormer = GetNbElements();
  int nbAdded = 0;
  // Inserting also finds duplicates, both among former elements and within the batch. With the new
  // ids 7, 8, 7 the third is refused, and 8 and 7 are taken out again, so a failure leaves the map
  // as it was.
  while (nbAdded < count && ids[nbAdded] > 0 && (!densities || std::isfinite(densities[nbAdded])) &&
         _rankOfElement.Insert(ids[nbAdded], nbFormer + nbAdded + 1) == S_OK) {
    ++nbAdded;
  }
  if (nbAdded < count) {
    while (nbAdded > 0) _rankOfElement.Remove(ids[--nbAdded]);
    return E_FAIL;
  }
  ForgetSideBySide();
  for (int k = 0; k < count; ++k) {
    // `_nodeIds` grows only after the loop, so k gives the offset: with 12 ids stored and 4 per
    // element, the third element begins at 12 + 2 * 4 = 20.
    const int firstNode = static_cast<int>(_nodeIds.size()) + k * NbNodesOfKind[kind];
    _elements.push_back({ids[k], densities ? densities[k] : 0.0f, firstNode, static_cast<unsigned char>(kind), 0});
  }
  _nodeIds.insert(_nodeIds.end(), nodeIds, nodeIds + nbNodeIds);
  // Stays true when elements without densities are added later; theirs are 0.
  _hasElementDensities = _hasElementDensities || (densities && count > 0);
  return S_OK;
}

unsigned char ZEOKVXOrmModel::IsElementFrozen(int id) const {
  const Element* element = GetElement(GetElementRank(id));
  return element && element->isFrozen;
}

// Replaces the former selection. Ids without an element are passed over.
void ZEOKVXOrmModel::SetFrozenElements(const ZEORawCollint& ids) {
  for (Element& element : _elements) element.isFrozen = 0;
  for (const int id : ids) {
    if (const int rank = GetElementRank(id)) _elements[rank - 1].isFrozen = 1;
  }
}

// Links

void ZEOKVXOrmModel::Links::GetTags(ZEORawCollint& tags) const {
  tags.RemoveAll();
  for (const Entry& entry : entries) tags.Append(entry.tag);
}

// The pointer leads into `entries`, so it must not be used after a later Set().
const ZEOKVXOrmModel::Links::Entry* ZEOKVXOrmModel::Links::Find(int tag) const {
  const int rank = rankOf.Get(tag);
  return rank > 0 ? &entries[rank - 1] : nullptr;
}

// An empty list removes the tag, so no entry is left with an empty list. Removing an unknown tag
// succeeds too.
HRESULT ZEOKVXOrmModel::Links::Set(int tag, const ZEORawCollint& ids, const ZEORawCollint& numbers) {
  const int rank = rankOf.Get(tag);
  if (ids.Size() > 0) {
    if (rank > 0) {
      entries[rank - 1] = {tag, ids, numbers};
    } else {
      entries.push_back({tag, ids, numbers});
      rankOf.Set(tag, static_cast<int>(entries.size()));
    }
  } else if (rank > 0) {
    entries.erase(entries.begin() + (rank - 1));
    // Erasing moves the later entries up, so all ranks are built anew: with tags 5, 9 and 7,
    // removing 5 gives 9 rank 1 and 7 rank 2.
    rankOf.RemoveAll();
    for (int k = 0; k < std::ssize(entries); ++k) rankOf.Set(entries[k].tag, k + 1);
  }
  return S_OK;
}

HRESULT ZEOKVXOrmModel::GetNodesOfTag(int tag, ZEORawCollint& nodeIds) const {
  const Links::Entry* entry = _nodeLinks.Find(tag);
  nodeIds = entry ? entry->ids : ZEORawCollint();
  return entry ? S_OK : E_FAIL;
}
HRESULT ZEOKVXOrmModel::GetElementsOfTag(int tag, ZEORawCollint& elementIds) const {
  const Links::Entry* entry = _elementLinks.Find(tag);
  elementIds = entry ? entry->ids : ZEORawCollint();
  return entry ? S_OK : E_FAIL;
}
HRESULT ZEOKVXOrmModel::GetBarsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& bars) const {
  const Links::Entry* entry = _barLinks.Find(tag);
  elementIds = entry ? entry->ids : ZEORawCollint();
  bars = entry ? entry->numbers : ZEORawCollint();
  return entry ? S_OK : E_FAIL;
}
HRESULT ZEOKVXOrmModel::GetFacetsOfTag(int tag, ZEORawCollint& elementIds, ZEORawCollint& facets) const {
  const Links::Entry* entry = _facetLinks.Find(tag);
  elementIds = entry ? entry->ids : ZEORawCollint();
  facets = entry ? entry->numbers : ZEORawCollint();
  return entry ? S_OK : E_FAIL;
}

HRESULT ZEOKVXOrmModel::SetNodesOfTag(int tag, const ZEORawCollint& nodeIds) {
  return _nodeLinks.Set(tag, nodeIds, ZEORawCollint());
}
HRESULT ZEOKVXOrmModel::SetElementsOfTag(int tag, const ZEORawCollint& elementIds) {
  return _elementLinks.Set(tag, elementIds, ZEORawCollint());
}
HRESULT ZEOKVXOrmModel::SetBarsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& bars) {
  // The k-th bar goes with the k-th element, so the sizes must match; Write() reads both lists
  // with one index.
  return elementIds.Size() == bars.Size() ? _barLinks.Set(tag, elementIds, bars) : E_FAIL;
}
HRESULT ZEOKVXOrmModel::SetFacetsOfTag(int tag, const ZEORawCollint& elementIds, const ZEORawCollint& facets) {
  return elementIds.Size() == facets.Size() ? _facetLinks.Set(tag, elementIds, facets) : E_FAIL;
}

// The whole model

void ZEOKVXOrmModel::RemoveAll() {
  // The dimension and the lock stay as they are. The lock isn't checked here but in ClearData()
  // and Read().
  _nodes.clear();
  _elements.clear();
  _nodeIds.clear();
  _rankOfNode.RemoveAll();
  _rankOfElement.RemoveAll();
  _bodyTags.RemoveAll();
  _nodeLinks = _elementLinks = _barLinks = _facetLinks = Links();
  _hasElementDensities = false;
}

HRESULT ZEOKVXOrmModel::ClearData() {
  if (IsLocked()) return E_FAIL;
  RemoveAll();
  return S_OK;
}

HRESULT ZEOKVXOrmModel::Transform(const ZEOMathTransformation& transformation) {
  ForgetSideBySide();
  for (Node& node : _nodes) node.position = transformation * node.position;
  return S_OK;
}

// Records

namespace {

// Bits of one byte, so both can be set at once.
constexpr unsigned char ElementDensitiesMark = 1, OldTagsMark = 2;

void PutList(ZEOByteWriter& writer, const ZEORawCollint& values) {
  writer.PutCount(values.Size());
  for (const int value : values) writer.Put(value);
}

ZEORawCollint GetList(ZEOByteReader& reader) {
  ZEORawCollint values;
  for (std::uint32_t count = reader.GetCount(sizeof(int)); count > 0; --count) values.Append(reader.Get<int>());
  return values;
}

}  // namespace

// ReadContent() expects the same fields in the same order and widths, so the two must change
// together. The second parameter isn't used.
HRESULT ZEOKVXOrmModel::Write(ZEOKVXStream& stream, int) const {
  std::string content;
  ZEOByteWriter writer(content);
  writer.Put(_dimension);
  writer.Put<unsigned char>((_hasElementDensities ? ElementDensitiesMark : 0) | (_areOldTagsUsed ? OldTagsMark : 0));
  writer.PutCount(_nodes.size());
  for (const Node& node : _nodes) {
    writer.Put(node.id);
    writer.PutCoordinates(node.position);
    writer.Put(node.isDensityStored);
    writer.Put(node.density);
  }
  writer.PutCount(_elements.size());
  for (const Element& element : _elements) {
    writer.Put(element.id);
    writer.Put(element.kind);
    // No count is written, as the reader gets it from the kind.
    for (int k = 0; k < NbNodesOfKind[element.kind]; ++k) writer.Put(_nodeIds[element.firstNode + k]);
    writer.Put(element.isFrozen);
    writer.Put(element.density);
  }
  PutList(writer, _bodyTags);
  for (const Links* links : {&_nodeLinks, &_elementLinks, &_barLinks, &_facetLinks}) {
    writer.PutCount(links->entries.size());
    for (const Links::Entry& entry : links->entries) {
      writer.Put(entry.tag);
      writer.PutCount(entry.ids.Size());
      // These lists count from 1, unlike the vectors.
      for (int k = 1; k <= entry.ids.Size(); ++k) {
        writer.Put(entry.ids[k]);
        if (links == &_barLinks || links == &_facetLinks) writer.Put(entry.numbers[k]);
      }
    }
  }
  return stream.WriteField(ZEOKVXStream::OrmModelField, "OrmModel", content);
}

HRESULT ZEOKVXOrmModel::Read(ZEOKVXStream& stream) {
  if (IsLocked()) return E_FAIL;
  // The former content is gone even if the field then can't be read.
  RemoveAll();
  std::string_view content;
  if (stream.ReadField(ZEOKVXStream::OrmModelField, content) < 0) return E_FAIL;
  ZEOByteReader reader(content);
  // Bytes left over count as a failure too. What was read up to a failure is dropped, so the model
  // ends up either complete or empty.
  if (ReadContent(reader) == S_OK && !reader.HasFailed() && reader.GetLeft() == 0) return S_OK;
  RemoveAll();
  return stream.Fail();
}

// Adds everything through AddNodes() and AddElements(), so their checks apply to the record as
// well. The model must be empty before, or ids could clash with former ones.
HRESULT ZEOKVXOrmModel::ReadContent(ZEOByteReader& reader) {
  const short dimension = reader.Get<short>();
  const unsigned char marks = reader.Get<unsigned char>();
  if (dimension != 2 && dimension != 3) return E_FAIL;
  // Set before any element is read, as IsKind() depends on it.
  _dimension = dimension;

  // 33 is the size of a node as Write() puts it: 4 bytes for the id, 24 for the coordinates, 1 for
  // the mark and 4 for the density.
  for (std::uint32_t count = reader.GetCount(33); count > 0; --count) {
    const int id = reader.Get<int>();
    const ZEOMathPoint place = reader.GetCoordinates<ZEOMathPoint>();
    const bool isStored = reader.Get<unsigned char>() != 0;
    const float density = reader.Get<float>();
    const double xyz[3] = {place.GetX(), place.GetY(), place.GetZ()};
    if (reader.HasFailed() || AddNodes(1, id, xyz, isStored ? &density : nullptr) < 0) return E_FAIL;
  }
  const bool hasDensities = (marks & ElementDensitiesMark) != 0;
  ZEORawCollint frozen;
  // An element takes 10 bytes besides its node ids, so 18 leaves room for two of these.
  for (std::uint32_t count = reader.GetCount(18); count > 0; --count) {
    const int id = reader.Get<int>(), kind = reader.Get<unsigned char>();
    if (!IsKind(kind)) return E_FAIL;
    int nodeIds[8];
    for (int k = 0; k < NbNodesOfKind[kind]; ++k) nodeIds[k] = reader.Get<int>();
    // Collected for a single call at the end, as SetFrozenElements() clears the earlier marks each
    // time and AddElements() adds elements unfrozen.
    if (reader.Get<unsigned char>()) frozen.Append(id);
    const float density = reader.Get<float>();
    if (reader.HasFailed() || AddElements(1, kind, &id, nodeIds, hasDensities ? &density : nullptr) < 0) return E_FAIL;
  }
  SetFrozenElements(frozen);
  _bodyTags = GetList(reader);
  for (Links* links : {&_nodeLinks, &_elementLinks, &_barLinks, &_facetLinks}) {
    const bool areNumbered = links == &_barLinks || links == &_facetLinks;
    for (std::uint32_t nbTags = reader.GetCount(8); nbTags > 0; --nbTags) {
      const int tag = reader.Get<int>();
      ZEORawCollint ids, numbers;
      for (std::uint32_t count = reader.GetCount(areNumbered ? 8 : 4); count > 0; --count) {
        ids.Append(reader.Get<int>());
        if (areNumbered) numbers.Append(reader.Get<int>());
      }
      // Set() would ignore a new tag with an empty list and overwrite a repeated tag, so both are
      // refused before.
      if (ids.Size() == 0 || links->Find(tag)) return E_FAIL;
      links->Set(tag, ids, numbers);
    }
  }
  // Taken from the mark, as AddElements() doesn't set it when there are no elements.
  _hasElementDensities = hasDensities;
  SetOldTagsUsed(marks & OldTagsMark);
  return S_OK;
}
