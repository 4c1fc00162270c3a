/*
 * Finds where the wires, surface borders and single vertices of two topologies touch, and whether
 * they run the same way there. Compute makes an Operand of each topology, which splits it into
 * components and collects their free cells in one body; an operand that the other is tested
 * against also gets a grid over that body. Then each analysed operand looks up a point of each
 * free vertex and edge in the other's grid, and the results are stored as flags and cell lists in
 * the components. The public queries read these and fail unless _Status is S_OK.
 */
#include "QDPolyBodyServices/ZEOQDPolyFreeCellsContactAnalyzer.h"

#include <cmath>
#include <cstdlib>
#include <deque>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

namespace {

// A domain of an operand, or a cell or domain that is the whole operand.
struct Component {
  ZEOTopology* source;
  ZEOListPtrZEODomain freeDomains;  // wires, and domains of one vertex each

  ZEOListPtrZEOCell cellsInContact;
  // Starts as true and is cleared by the first cell without contact, so a component without free
  // cells counts as fully in contact.
  bool isFullyInContact = true;
  // Relative to some component of the other operand.
  bool isAgreeing = false, isOpposing = false, isUndetermined = false;

  // Can be true while cellsInContact is empty, because Connect also sets the flags of the
  // component that was touched, whose own cells may not have been tested.
  bool HasContact() const { return isAgreeing || isOpposing || isUndetermined; }
};

// The position of a free cell: its wire, and its rank there, negative for an edge that the wire uses against its
// direction. The rank of a vertex is the number of edges before it. A single vertex has no wire.
struct Place {
  Component* component;
  ZEOWire* wire;
  int signedRank;
};

// What a free cell touches, if anything.
struct Contact {
  Component* component = nullptr;
  const ZEOWire* wire = nullptr;
  double cosine = 0;  // of the angle between both wires; 0 at a vertex

  bool IsOnSameAs(const Contact& other) const { return component == other.component && wire == other.wire; }
};

// Returns whether two wires run in the same direction along a stretch of contact (1), in opposite directions (-1), or
// partly in both (0). A wire that meets the other one at a vertex, or crosses it, counts as running in the same
// direction.
int GetSense(const std::vector<Contact>& stretch) {
  constexpr double across = 0.99, none = 1e-6;
  // A lone contact is a vertex or a crossing unless the wires are nearly parallel: a cosine of 0.5
  // returns 1 here, while -0.995 goes on to the loop and gives -1.
  if (stretch.size() == 1 && std::fabs(stretch[0].cosine) < across) return 1;
  bool isSame = false, isOpposite = false;
  // Vertices have cosine 0 and don't vote. The cosines 0, -1, 0 give -1, and 0, 1, 0, -1 give 0.
  for (const Contact& contact : stretch) {
    isSame = isSame || contact.cosine > none;
    isOpposite = isOpposite || contact.cosine < -none;
  }
  return isSame && isOpposite ? 0 : isOpposite ? -1 : 1;
}

// Records a contact for both components. Two surfaces agree if their borders run in opposite directions, since a border
// has its surface on the left.
void Connect(Component& component, Component& touched, int sense) {
  // Changes the sign just for two surfaces. Borders that run the same way, with sense 1, thus make
  // both shells opposing; an undetermined 0 stays 0.
  if (component.source->GetDimension() == 2 && touched.source->GetDimension() == 2) sense = -sense;
  for (Component* each : {&component, &touched}) {
    (sense > 0 ? each->isAgreeing : sense < 0 ? each->isOpposing : each->isUndetermined) = true;
  }
}

// Records what a wire touches, stretch by stretch. The wire may start inside a stretch, so the loop starts where one
// begins.
void ConnectWire(Component& component, const std::vector<Contact>& contacts) {
  const std::size_t size = contacts.size();
  // Becomes the first contact that differs from the one before it, going round. For A, A, none, A
  // it is 2, so the three A form one stretch instead of two. If all are alike it reaches size,
  // which the modulo below turns back into 0.
  std::size_t start = 0;
  while (start < size && contacts[start].IsOnSameAs(contacts[(start + size - 1) % size])) ++start;
  std::vector<Contact> stretch;
  for (std::size_t k = 0; k <= size; ++k) {
    // The extra round with k == size yields an empty contact, which differs from any stretch and
    // so closes the last one. It also keeps the modulo from being evaluated for an empty list.
    const Contact contact = k < size ? contacts[(start + k) % size] : Contact();
    if (!stretch.empty() && !contact.IsOnSameAs(stretch[0])) {
      // A touched component without a wire is a single vertex, which has no direction, so the
      // relation is undetermined.
      Connect(component, *stretch[0].component, stretch[0].wire ? GetSense(stretch) : 0);
      stretch.clear();
    }
    if (contact.component) stretch.push_back(contact);
  }
}

// Adds the shells of the operand that have an edge on the border of `shell` to the body.
void AddNeighbours(ZEOShell& shell, const ZEOBody& operand, ZEOBody& body) {
  ZEOListPtrZEOCell border;
  ZEOQDPolyDomainTools::GetBoundingCells(shell, border);
  for (const ZEOCell* edge : border) {
    ZEOListPtrZEOCell faces;
    edge->GetBoundedCells(operand, faces, 2);
    // The same shell can turn up for several edges, and the faces of `shell` itself are found too,
    // so this relies on AddDomain coping with a domain that the body already has.
    for (const ZEOCell* face : faces) {
      if (ZEODomain* neighbour = operand.GetSingleDomain(*face)) body.AddDomain(*neighbour);
    }
  }
}

}  // namespace

// One of the two topologies, with its free cells.
class ZEOQDPolyFreeCellsContactAnalyzer::Operand {
 public:
  Operand(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration)
      : _Topology(topology),
        _Factory(*ZEOGeoPolyFactory::GetPolyFactory(topology.GetContainer())),
        _Configuration(configuration),
        _FreeCells(*ZEOTopTools::CreateBodyWithTheSameTypeOf(topology)) {}
  // Removes the body before the domains that it uses. Wires that belong to the topology aren't in
  // _Created and so survive.
  ~Operand() {
    _Factory.Remove(&_FreeCells, 0);
    for (ZEODomain* domain : _Created) _Factory.Remove(domain, 0);
  }

  HRESULT PrepareComponents();
  HRESULT PrepareAsTarget(double tolerance);
  // Also sets flags in the components of `target`, although that is const, since its places hold
  // pointers to them.
  void FindContactsWith(const Operand& target);

  const std::deque<Component>& GetComponents() const { return _Components; }

 private:
  HRESULT AddComponent(ZEOTopology& part);
  HRESULT CreateBoundary(ZEOShell& shell, ZEOListPtrZEODomain& domains) const;
  HRESULT CreateDomains(ZEOTopology& part, ZEOListPtrZEODomain& domains) const;
  void LocateCells(Component& component, ZEODomain& domain);

  // Returns a contact for each vertex and each edge of a free domain, in order.
  std::vector<Contact> FindContacts(Component& component, const ZEODomain& domain, const Operand& target) const;
  // `direction` is 0 at a vertex.
  Contact FindContact(const ZEOMathPoint& point, const ZEOMathVector& direction) const;

  ZEOTopology& _Topology;
  ZEOGeoPolyFactory& _Factory;
  ZEOSoftwareConfiguration* const _Configuration;

  // Must be a deque or something else that keeps its elements in place when it grows, since
  // _Places points to them.
  std::deque<Component> _Components;
  ZEOBody& _FreeCells;           // of all components
  ZEOListPtrZEODomain _Created;  // its domains that the topology doesn't have
  std::vector<Place> _Places;
  ZEOMapOfPtrToInt _PlaceOfCell;  // counts from 1
  std::unique_ptr<ZEOQDPolyCellsUVPartition> _Grid;
};

// ---------------------------------------------------------------------------------------------------------------------
// Free cells

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Operand::PrepareComponents() {
  const auto* body = ZEOKVXCast<ZEOBody>(&_Topology);
  if (!body) return AddComponent(_Topology);
  for (ZEODomain* held : body->GetDomains()) {
    if (AddComponent(*held) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Operand::AddComponent(ZEOTopology& part) {
  // Volumes and lumps aren't supported; one of them makes the preparation of the whole operand
  // fail.
  if (part.GetDimension() == 3) return E_FAIL;
  ZEOListPtrZEODomain domains;
  if (auto* wire = ZEOKVXCast<ZEOWire>(&part)) {
    // The wire is its own free domain. It belongs to the topology and must stay out of _Created,
    // or the destructor would remove it.
    domains.Append(wire);
  } else {
    auto* shell = ZEOKVXCast<ZEOShell>(&part);
    if ((shell ? CreateBoundary(*shell, domains) : CreateDomains(part, domains)) < 0) return E_FAIL;
    _Created.Append(domains);
  }
  _Components.push_back({&part, domains, {}});
  for (ZEODomain* domain : domains) {
    _FreeCells.AddDomain(*domain);
    // Must follow the push_back above, because the places keep the address of the stored
    // component.
    LocateCells(_Components.back(), *domain);
  }
  return S_OK;
}

// The boundary operator examines the whole body that it is given. So this body contains only the shells that meet this
// one.
HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Operand::CreateBoundary(ZEOShell& shell,
                                                                   ZEOListPtrZEODomain& domains) const {
  // A closed shell has no border, hence no free cells to compare.
  if (shell.IsClosed()) return E_FAIL;
  ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(shell);
  body->AddDomain(shell);
  if (const auto* operand = ZEOKVXCast<ZEOBody>(&_Topology)) AddNeighbours(shell, *operand, *body);
  ZEOQDPolySubOperator boundary(ZEOTopData(_Configuration), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_Factory, topData, body, &shell, nullptr, ZEOPropagateNone);
  });
  const HRESULT code = boundary.Run();
  // The result is fetched even after a failure, so that its body is removed in that case too. The
  // domains are still needed; the destructor removes them through _Created.
  if (ZEOBody* result = boundary.TakeResult()) {
    result->GetDomains(domains);
    _Factory.Remove(result, 0);
  }
  _Factory.Remove(body, 0);
  return code;
}

// Creates domains of the loops of a face, of a loop, or of a single cell.
HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Operand::CreateDomains(ZEOTopology& part,
                                                                  ZEOListPtrZEODomain& domains) const {
  ZEOQDPolyOrientedCells cells;
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&part)) {
    cells.Append(*domain);
  } else if (const auto* face = ZEOKVXCast<ZEOFace>(&part)) {
    for (const ZEODomain* loop : face->GetDomains()) {
      // Skips what lies inside the face without being a loop, such as a single vertex.
      if (loop->GetDimension() == 1) cells.Append(*loop);
    }
  } else {
    // The cast holds because PrepareComponents splits bodies, and the branches above deal with
    // domains and faces, which leaves single cells.
    cells.Append(static_cast<ZEOCell&>(part), 1);
  }
  const ZEOQDPolyBasicToolKit toolKit(_Factory, _Configuration);
  ZEOBody* body = toolKit.CreateBodyFromListOfCells(cells, &domains);
  // The body was needed just to create the domains, which have been handed over in `domains`. The
  // code of its removal becomes the result.
  return body ? _Factory.Remove(body, 0) : E_FAIL;
}

void ZEOQDPolyFreeCellsContactAnalyzer::Operand::LocateCells(Component& component, ZEODomain& domain) {
  auto* wire = ZEOKVXCast<ZEOWire>(&domain);
  const auto locate = [&](const ZEOCell* cell, int signedRank) {
    _Places.push_back({&component, wire, signedRank});
    // The size after the push_back is the position counted from 1, so FindContact has to subtract
    // 1.
    _PlaceOfCell.Insert(cell, static_cast<int>(_Places.size()));
  };
  if (!wire) return locate(domain.GetCell(1), 0);
  // For two edges of which the second is reversed, the ranks are 0, 1, 1, -2, 2 in the order
  // vertex, edge, vertex, edge, vertex. On a closed wire the first vertex is located twice, as 0
  // and as the number of edges.
  locate(wire->GetVertex(0), 0);
  for (int rank = 1; rank <= wire->GetNbEdges(); ++rank) {
    short orientation = 1;
    const ZEOEdge* edge = wire->GetEdge(rank, &orientation);
    locate(edge, orientation == 1 ? rank : -rank);
    locate(wire->GetVertex(rank), rank);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Contacts

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Operand::PrepareAsTarget(double tolerance) {
  // The grid covers the cells present in _FreeCells, so PrepareComponents has to run first.
  _Grid = std::make_unique<ZEOQDPolyCellsUVPartition>(_FreeCells, _Configuration);
  _Grid->SetTolValue(tolerance);
  return _Grid->Compute();
}

Contact ZEOQDPolyFreeCellsContactAnalyzer::Operand::FindContact(const ZEOMathPoint& point,
                                                                const ZEOMathVector& direction) const {
  ZEORef<ZEOQDPolyCellPoint> found;
  if (!_Grid->RetrieveAContactWith(point, &found.Out())) return {};
  const auto& [component, wire, signedRank] = _Places[_PlaceOfCell.Get(&found->GetCell()) - 1];
  if (!wire) return {component};
  // Splits the signed rank again into a rank and an orientation. A vertex, whose rank isn't
  // negative, gets orientation 1.
  const ZEORef<ZEOQDPolyPointOnWire> touched(
      ZEOQDPolyPointOnWire::CreatePointOnWireCell(*wire, *found, std::abs(signedRank), signedRank < 0 ? -1 : 1));
  ZEOMathDirection directions[2];
  int count = 0;
  // Without a tangent the contact still counts, with cosine 0 as at a vertex.
  if (touched->RetrieveTangentDirections(0, directions, count) < 0) return {component, wire};
  // Averages the first and the last direction. If there is one, both terms are the same and the
  // result is the plain product; where two directions meet at a right angle and `direction` is the
  // first of them, it is 0.5.
  return {component, wire, direction * (directions[0] + directions[count - 1]) / 2};
}

void ZEOQDPolyFreeCellsContactAnalyzer::Operand::FindContactsWith(const Operand& target) {
  for (Component& component : _Components) {
    for (const ZEODomain* domain : component.freeDomains) {
      const std::vector<Contact> contacts = FindContacts(component, *domain, target);
      if (ZEOKVXCast<ZEOWire>(domain)) {
        ConnectWire(component, contacts);
      } else if (contacts[0].component) {
        // A free domain that isn't a wire has one vertex, so there is exactly one contact, and no
        // direction to compare.
        Connect(component, *contacts[0].component, 0);
      }
    }
  }
}

std::vector<Contact> ZEOQDPolyFreeCellsContactAnalyzer::Operand::FindContacts(Component& component,
                                                                              const ZEODomain& domain,
                                                                              const Operand& target) const {
  std::vector<Contact> contacts;
  const auto find = [&](ZEOCell* cell, const ZEOMathVector& direction) {
    ZEOMathPoint point;
    // One inner point stands for the whole cell, so an edge counts as touching if this point does,
    // whatever its other points do.
    cell->GetInnerPoint(point);
    contacts.push_back(target.FindContact(point, direction));
    if (contacts.back().component) component.cellsInContact.Append(cell);
    component.isFullyInContact = component.isFullyInContact && contacts.back().component;
  };
  const auto* wire = ZEOKVXCast<ZEOWire>(&domain);
  if (!wire) {
    find(domain.GetCell(1), {});
    return contacts;
  }
  for (int rank = 1; rank <= wire->GetNbEdges(); ++rank) {
    short orientation = 1;
    ZEOEdge* edge = wire->GetEdge(rank, &orientation);
    ZEOCrvParam start, end, middle;
    edge->GetParams(start, end);
    middle.SetParam(0.5, start, end);
    ZEOMathVector tangent;
    edge->EvalTangent(middle, tangent);
    find(wire->GetVertex(rank - 1), {});
    // The orientation turns the tangent of the edge into the direction of the wire, which GetSense
    // needs to compare contacts of differently oriented edges.
    find(edge, orientation * tangent);
  }
  // The last vertex of a closed wire is the first one, which was already tested. Two edges thus
  // give four contacts if the wire is closed, and five if it is open.
  if (!wire->IsClosed()) find(wire->GetVertex(wire->GetNbEdges()), {});
  return contacts;
}

// ---------------------------------------------------------------------------------------------------------------------
// The public functions

ZEOQDPolyFreeCellsContactAnalyzer::ZEOQDPolyFreeCellsContactAnalyzer(ZEOTopology& first, ZEOTopology& second,
                                                                     ZEOSoftwareConfiguration* configuration)
    : _Topologies{&first, &second},
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Tolerance(first.GetContainer()->GetTolerance().GetResolution()) {}

ZEOQDPolyFreeCellsContactAnalyzer::~ZEOQDPolyFreeCellsContactAnalyzer() = default;

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::Compute() {
  _Status = PrepareOperandComponents();
  if (_Status == S_OK) ComputeContacts();
  return _Status;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::PrepareOperandComponents() {
  for (const int k : {0, 1}) {
    _Operands[k] = std::make_unique<Operand>(*_Topologies[k], _Configuration.Get());
    // Operand k is a target if the other one is analysed, whose number counted from 1 is 2 - k: 2
    // for k = 0, and 1 for k = 1.
    const bool isTarget = IsAnalysed(2 - k);
    if (_Operands[k]->PrepareComponents() < 0) return E_FAIL;
    if (isTarget && _Operands[k]->PrepareAsTarget(_Tolerance) < 0) return E_FAIL;
  }
  return S_OK;
}

void ZEOQDPolyFreeCellsContactAnalyzer::ComputeContacts() {
  for (const int k : {0, 1}) {
    // If both operands are analysed, both passes add to the same flags, so a component may end up
    // both agreeing and opposing.
    if (IsAnalysed(k + 1)) _Operands[k]->FindContactsWith(*_Operands[1 - k]);
  }
}

// Returns null unless the computation succeeded and this operand, 1 or 2, was itself analysed.
// This keeps callers from reading the initial values of untested components.
const ZEOQDPolyFreeCellsContactAnalyzer::Operand* ZEOQDPolyFreeCellsContactAnalyzer::GetAnswers(int operand) const {
  const bool isKnown = _Status == S_OK && (operand == 1 || operand == 2) && IsAnalysed(operand);
  return isKnown ? _Operands[operand - 1].get() : nullptr;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::GetOperandFreeCellsInContact(int operand, ZEOListPtrZEOCell& cells,
                                                                        short dimension) const {
  cells.RemoveAll();
  const Operand* answers = GetAnswers(operand);
  if (!answers) return E_FAIL;
  for (const Component& component : answers->GetComponents()) {
    for (ZEOCell* cell : component.cellsInContact) {
      // A negative dimension selects cells of all dimensions.
      if (dimension < 0 || cell->GetDimension() == dimension) cells.Append(cell);
    }
  }
  return cells.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::GetOperandFreeCellsInContact(int operand, ZEOSetOfPtr& cells,
                                                                        short dimension) const {
  cells.RemoveAll();
  ZEOListPtrZEOCell list;
  const HRESULT code = GetOperandFreeCellsInContact(operand, list, dimension);
  for (const ZEOCell* cell : list) cells.Insert(cell);
  return code;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::IsOperandInContact(int operand, unsigned char* fully,
                                                              ZEOListPtrZEOTopology* withoutContact) const {
  const Operand* answers = GetAnswers(operand);
  if (!answers) return E_FAIL;
  bool isFully = true, hasContact = false;
  for (const Component& component : answers->GetComponents()) {
    isFully = isFully && component.isFullyInContact;
    hasContact = hasContact || component.HasContact();
    // Appends to the caller's list without emptying it first, unlike the functions that return
    // cells.
    if (withoutContact && !component.HasContact()) withoutContact->Append(component.source);
  }
  if (fully) *fully = isFully;
  return isFully || hasContact ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyFreeCellsContactAnalyzer::RetrieveRelativeOrientationsFromContacts(
    unsigned char& agreeing, unsigned char& opposing, unsigned char& undetermined,
    unsigned char& withoutContact) const {
  // Needed in addition to GetAnswers: the loop skips a null answer, so a failed computation would
  // otherwise return S_OK with all flags 0.
  if (_Status != S_OK) return E_FAIL;
  agreeing = opposing = undetermined = withoutContact = 0;
  for (const int operand : {1, 2}) {
    const Operand* answers = GetAnswers(operand);
    if (!answers) continue;
    for (const Component& component : answers->GetComponents()) {
      agreeing |= component.isAgreeing;
      opposing |= component.isOpposing;
      undetermined |= component.isUndetermined;
      withoutContact |= !component.HasContact();
    }
  }
  return S_OK;
}
