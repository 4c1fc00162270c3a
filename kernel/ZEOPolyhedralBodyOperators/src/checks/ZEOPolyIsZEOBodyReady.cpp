/*
 * Checks a body for flawed elements, gaps in its skin, normals that point back, cells that cross
 * or touch, and matter on the wrong side, and records the findings in the body's attributes. Both
 * entry points create a checker for a single run. It examines the single elements first, then
 * searches for meeting cells alongside the check of the skin, and merges the results afterwards.
 * Errors clear a common readiness flag, which decides between S_OK and S_FALSE. That result is
 * stored as a certificate, which a later call can accept instead of checking again.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <optional>

#include "FaceSides.h"
#include "MatterCheck.h"
#include "SkinCheck.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/src/arrangement/Meetings.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

namespace Checks {

namespace {

using Diagnosis = ZEOPolyBodyDiagnosis;
using GeoDiagnosis = ZEOPolyBodyGeoDiagnosis;

constexpr unsigned int ErrorBits = 3;  // fatal or error; all else is a warning

// Error codes for a cell, by its dimension.
constexpr unsigned int OutsideModelSize[] = {GeoDiagnosis::eBadVertex_OutsideModelSize,
                                             GeoDiagnosis::eBadEdge_OutsideModelSize,
                                             GeoDiagnosis::eBadFace_OutsideModelSize};
constexpr unsigned int Narrow[] = {0, GeoDiagnosis::eBadEdge_TooSmallBars, GeoDiagnosis::eBadFace_NeedlesAndCaps};
constexpr unsigned int Degenerate[] = {0, GeoDiagnosis::eBadEdge_DegenerateBars,
                                       GeoDiagnosis::eBadFace_DegenerateTriangles};
constexpr unsigned int SelfIntersecting[] = {0, GeoDiagnosis::eBadEdge_SelfIntersecting,
                                             GeoDiagnosis::eBadFace_SelfIntersecting};
constexpr unsigned int SelfContact[] = {0, GeoDiagnosis::eBadEdge_SelfContact, GeoDiagnosis::eBadFace_SelfContact};

// Error codes for two cells, by the lower and the higher dimension.
constexpr unsigned int Intersection[3][3] = {
    {0, 0, 0},
    {0, GeoDiagnosis::eBadEdgeEdgeIntersection, GeoDiagnosis::eBadEdgeFaceIntersection},
    {0, 0, GeoDiagnosis::eBadFaceFaceIntersection}};
// Only entries whose row doesn't exceed the column are filled, so the lower dimension must be the
// first index.
constexpr unsigned int Contact[3][3] = {
    {GeoDiagnosis::eBadVertexVertexContact, GeoDiagnosis::eBadVertexEdgeContact, GeoDiagnosis::eBadVertexFaceContact},
    {0, GeoDiagnosis::eBadEdgeEdgeContact, GeoDiagnosis::eBadEdgeFaceContact},
    {0, 0, GeoDiagnosis::eBadFaceFaceContact}};

// Two cells that meet, by their numbers. The first one has the higher dimension, or the same.
struct CellPair {
  // Indices into the cells of the body's elements. Both are equal if a cell meets itself.
  std::array<int, 2> cell;
  bool isCrossing;
};

// Good for one run only, because the diagnoses are given away at its end. The body and the
// tolerance are held by reference and must outlive the checker.
class ReadinessChecker {
 public:
  ReadinessChecker(ZEOPolyBody& body, const ZEOTolerance& tolerance, Search search)
      : _body(body), _tolerance(tolerance), _search(search), _sides(body), _elements(GetElements(body)) {
    body.GetAttributes(_attributes.Out());
    _isSolid = body.GetNbVolumes() > 0 || (body.GetNbFaces() > 0 && _attributes->GetDomainAttribute(3) == 1);
  }

  // Returns E_FAIL as soon as the callback asks to stop. The attributes are only written at the
  // very end, so a stopped run leaves the earlier diagnoses in place.
  HRESULT Run(ZEOProgressCallbackAdapter* callback) {
    const auto goesOn = [&](double percent) { return !callback || callback->SetProgress(percent, 100); };
    if (!goesOn(0)) return E_FAIL;
    const std::vector<unsigned int> flaws = FindFlaws();
    // A single boundless element rules out the search for pairs and the test of the matter's side
    // for the whole body, since both calculate with its coordinates.
    const bool areUsable = std::ranges::none_of(flaws, [](unsigned int found) { return found & IsBoundless; });
    if (!goesOn(10)) return E_FAIL;
    SkinReport skin;
    std::vector<CellPair> pairs;
    const auto findPairs = [&] {
      // With doubtful places, a cheap search around them decides whether the full one is needed.
      // If nothing crosses there, contacts aren't listed either.
      if (areUsable && (!doubtfulPlaces || IsAnyCrossingAt(*doubtfulPlaces))) pairs = FindMeetingCells();
    };
    const auto checkSkin = [&] { skin = CheckSkin(_body, _isSolid, _tolerance.GetResolution()); };
    // The two tasks may run at the same time, so each writes only to its own local variable. The
    // diagnoses and the readiness flag are touched only after both are done.
    Parallel::RunBoth(_elements.GetNbElements(), findPairs, checkSkin);
    if (!goesOn(80)) return E_FAIL;
    AddSkin(skin);
    AddFlaws(flaws);
    CheckNormals();
    for (const CellPair& pair : pairs) AddPair(pair);
    if (!goesOn(90)) return E_FAIL;
    // Must come after everything else was added: which side the matter is on is only asked for a
    // closed solid without any error so far. Mere warnings don't prevent it.
    const bool isClosed = _isReady && _isSolid && !skin.isOpen && !skin.hasFreeBorder;
    if (areUsable && isClosed && !IsMatterOnRightSide(_body, skin.uses, _tolerance.GetResolution()))
      AddToBody(GeoDiagnosis::eBadBody_WrongOrientation);
    if (!goesOn(100)) return E_FAIL;
    Finish();
    return _isReady ? S_OK : S_FALSE;
  }

  // If set, triangles can only pass through each other near these points.
  std::optional<std::span<const ZEOMathPoint>> doubtfulPlaces;

 private:
  void Add(unsigned int error, ZEOPolyCell* cell) {
    _diagnosis->Append(error, cell);
    // The flag can only go from true to false, so the order in which errors are added doesn't
    // affect the result.
    _isReady &= !(error & ErrorBits);
  }
  void AddGeo(unsigned int error, ZEOPolyCell* cell, ZEOPolyCell* other = nullptr) {
    _geoDiagnosis->Append(error, cell, other);
    _isReady &= !(error & ErrorBits);
  }
  void AddToBody(unsigned int error) {
    _geoDiagnosis->AddBodyError(error);
    // Errors of the whole body count regardless of their error bits.
    _isReady = false;
  }

  // Adds what was found on a skin. A free border is reported as a warning, but the body isn't ready then, because no
  // loop can be made along it.
  void AddSkin(const SkinReport& skin) {
    for (const Finding& finding : skin.findings) Add(finding.error, finding.cell);
    if (skin.hasFreeBorder) _isReady = false;
    if (!_isSolid) return;
    if (skin.isOpen) {
      _diagnosis->AddBodyError(Diagnosis::eBadBody_NonWatertight);
      _isReady = false;
    }
    if (skin.hasFreeBorder) AddToBody(GeoDiagnosis::eBadBody_NonGeometricallyWatertight);
  }

  // ---- Single elements ----

  enum Flaw : unsigned int { IsBoundless = 1, IsOutside = 2, IsNarrow = 4, IsDegenerate = 8 };

  // Returns the flaws by cell. Nothing can be calculated with boundless coordinates.
  std::vector<unsigned int> FindFlaws() {
    const auto isInside = [&](const ZEOMathPoint& p) {
      const double size = _tolerance.ModelSize();
      return std::fabs(p.GetX()) <= size && std::fabs(p.GetY()) <= size && std::fabs(p.GetZ()) <= size;
    };
    // Must be set before the loop below, whose threads read it. If all vertices are inside, the
    // limits needn't be tested again for each corner. A NaN fails the comparison and so leads to
    // the full test.
    _isModelLargeEnough = std::ranges::all_of(_elements.position, isInside);
    std::vector<unsigned int> flaws(_elements.cell.size());
    // The elements of cell i are those from first[i] up to, but not including, first[i + 1]. With
    // first = {0, 12, 15}, cell 1 has the elements 12 to 14 and costs 3.
    const auto getCost = [&](int i) { return _elements.first[i + 1] - _elements.first[i]; };
    Parallel::ForEachByCost(flaws.size(), Parallel::LongBlock, getCost, [&](int i) {
      const int first = _elements.first[i];
      const auto add = [&](unsigned int& found, int k) { found |= GetFlaws(_elements.vertex[first + k]); };
      // Flaws are bits that are joined by "or", so a cell has a flaw if at least one of its
      // elements has it, and the division into blocks has no influence.
      flaws[i] = Parallel::Reduce(_elements.first[i + 1] - first, Parallel::LongBlock, 0u, add, std::bit_or());
    });
    return flaws;
  }

  // Adds each kind of flaw at most once per cell, however many of its elements have it.
  void AddFlaws(const std::vector<unsigned int>& flaws) {
    unsigned int all = 0;
    for (std::size_t i = 0; i < flaws.size(); ++i) {
      if (flaws[i] == 0) continue;
      all |= flaws[i];
      ZEOPolyCell* cell = _elements.cell[i];
      const int dimension = cell->GetDimension();
      if (flaws[i] & IsBoundless)
        Add(dimension == 2 ? Diagnosis::eBadFace_OutsideBoundingBox : Diagnosis::eBadEdge_OutsideBoundingBox, cell);
      if (flaws[i] & IsOutside) AddGeo(OutsideModelSize[dimension], cell);
      if (flaws[i] & IsNarrow) AddGeo(Narrow[dimension], cell);
      if (flaws[i] & IsDegenerate) AddGeo(Degenerate[dimension], cell);
    }
    if (_isSolid && all & (IsBoundless | IsOutside)) AddToBody(GeoDiagnosis::eBadBody_OutsideModelSize);
  }

  // Returns the flaws of a triangle, bar or point. Rounding can put a corner exactly on the opposite bar. That counts
  // as a cap like any other: only equal corners are degenerate.
  unsigned int GetFlaws(const std::array<int, 3>& vertex) const {
    // Unused places are negative: {5, 9, -1} is a bar and {5, -1, -1} a point.
    const int count = vertex[1] < 0 ? 1 : vertex[2] < 0 ? 2 : 3;
    const auto getCorner = [&](int k) -> const ZEOMathPoint& { return _elements.position[vertex[k]]; };
    unsigned int flaws = 0;
    for (int k = 0; k < count && !_isModelLargeEnough; ++k) {
      for (int axis = 0; axis < 3; ++axis) {
        const double size = std::fabs(getCorner(k).GetCoord(axis));
        // Negated so that a NaN, for which each comparison is false, also counts as boundless.
        // Other flaws no longer matter then.
        if (!(size <= _tolerance.ModelInfinite())) return IsBoundless;
        if (size > _tolerance.ModelSize()) flaws |= IsOutside;
      }
    }
    // A single point has neither length nor width, so only its position could be wrong.
    if (count == 1) return flaws;
    const ZEOMathVector first = getCorner(1) - getCorner(0);
    // For a bar, the width is simply its length.
    double shortest = first.SquareNorm(), width = shortest;  // squares
    if (count == 3) {
      const ZEOMathVector second = getCorner(2) - getCorner(0);
      const double other = second.SquareNorm(), last = getCorner(1).SquareDistanceTo(getCorner(2));
      // The cross product is twice the area, and dividing it by the longest side gives the
      // smallest height. For the corners (0, 0, 0), (4, 0, 0) and (0, 3, 0), the squares are 144 /
      // 25 = 5.76, a height of 2.4.
      width = (first ^ second).SquareNorm() / std::max(std::max(shortest, other), last);
      shortest = std::min(std::min(shortest, other), last);
    }
    // Has to precede the test of the width: if all three corners are equal, the width is 0 / 0 and
    // can't be compared.
    if (shortest == 0) return flaws | IsDegenerate;
    return width < _tolerance.SquareResolutionForLengthTest() ? flaws | IsNarrow : flaws;
  }

  // ---- Faces ----

  // The normals at the vertices of a face must not all point against its triangles.
  void CheckNormals() {
    for (int i = 1; i <= _body.GetNbFaces(); ++i)
      if (ZEOPolyMeshNormalComputer::ArePointingBack(*_body.GetFace(i)->GetSurface()->GetMesh(),
                                                     _tolerance.GetResolution()))
        AddGeo(GeoDiagnosis::eBadFace_NonMatchingVertexNormals, _body.GetFace(i));
  }

  // ---- Pairs of elements ----

  // Returns one entry for each pair of cells; if they cross, no contact is listed.
  std::vector<CellPair> FindMeetingCells() const {
    std::vector<Meeting> meetings;
    FindMeetings(_elements, _tolerance, _search, meetings);
    std::vector<CellPair> pairs;
    for (const Meeting& meeting : meetings)
      pairs.push_back(
          {{_elements.GetCell(meeting.element[0]), _elements.GetCell(meeting.element[1])}, AreCrossing(meeting)});
    // Within a pair of cells, crossings are sorted before contacts. The removal of duplicates
    // keeps the first entry, so a contact and a crossing of cells 4 and 2 leave just the crossing.
    std::sort(pairs.begin(), pairs.end(), [](const CellPair& one, const CellPair& two) {
      return one.cell != two.cell ? one.cell < two.cell : one.isCrossing > two.isCrossing;
    });
    pairs.erase(std::unique(pairs.begin(), pairs.end(),
                            [](const CellPair& one, const CellPair& two) { return one.cell == two.cell; }),
                pairs.end());
    return pairs;
  }

  // Returns whether elements cross near the places. Only checks elements with a corner there, and all that come near
  // these.
  bool IsAnyCrossingAt(std::span<const ZEOMathPoint> places) const {
    const std::vector<ZEOMathBox> boxes = GetBoxesAt(places);
    // No element has a corner at these places, so there is nothing to search.
    if (boxes.empty()) return false;
    std::vector<Meeting> meetings;
    const Elements near = SelectNear(boxes);
    // The selection has its own numbering and doesn't know the cells of the body. That is enough
    // here, because only the existence of a crossing matters, not who is involved.
    FindMeetings(near, _tolerance, Search::Crossings, meetings);
    return !meetings.empty();
  }

  ZEOMathBox GetBox(int element) const {
    ZEOMathBox box;
    for (const int vertex : _elements.vertex[element])
      if (vertex >= 0) box.Add(_elements.position[vertex]);
    return box;
  }

  // Returns, for each place at which elements have a corner, the bounding box of these elements.
  std::vector<ZEOMathBox> GetBoxesAt(std::span<const ZEOMathPoint> places) const {
    if (places.empty()) return {};
    ZEOMapOf3DoublesToInt numberOf;
    // Numbers begin at 1, so that a positive number marks a vertex that lies at one of the places.
    // Places are matched by their coordinates, as they carry no vertex numbers.
    for (const ZEOMathPoint& p : places) numberOf.Insert(p.GetX(), p.GetY(), p.GetZ(), numberOf.Size() + 1);
    const auto numberAt = Arrangement::Tabulate(_elements.position.size(), Arrangement::LongBlock, [&](int vertex) {
      const ZEOMathPoint& p = _elements.position[vertex];
      return numberOf.Get(p.GetX(), p.GetY(), p.GetZ());
    });
    using Corner = std::pair<int, int>;  // the number of its place, and the element
    // An element is listed once for each of its corners at a place, so it can enlarge the boxes of
    // several places.
    const auto corners = Parallel::CollectFromRanges<Corner>(_elements.GetNbElements(),
                                                             [&](int begin, int end, std::vector<Corner>& found) {
                                                               for (int e = begin; e < end; ++e)
                                                                 for (const int vertex : _elements.vertex[e])
                                                                   if (vertex >= 0 && numberAt[vertex] > 0)
                                                                     found.emplace_back(numberAt[vertex], e);
                                                             });
    std::vector<ZEOMathBox> boxes(numberOf.Size());
    for (const auto& [number, element] : corners) boxes[number - 1].Add(GetBox(element));
    // A place where no element has a corner still has an empty box, which mustn't take part in the
    // search.
    std::erase_if(boxes, [](const ZEOMathBox& box) { return box.IsEmpty() != 0; });
    return boxes;
  }

  // Selects the elements that come near any of the boxes. Successive elements mostly lie side by side, so they are
  // first tested in blocks.
  Elements SelectNear(const std::vector<ZEOMathBox>& boxes) const {
    constexpr int BlockSize = 32;
    ZEOBoxTree tree;
    // The tree has its own order of the boxes; this list leads from a place in the tree back to
    // the box.
    const std::vector<int> boxAt = tree.Build(boxes);
    const auto isNear = [&](const ZEOMathBox& own) {
      bool isAny = false;
      const auto meets = [&](const ZEOMathBox& box) {
        // Once a box was found, this is false for all others, so the rest of the tree is passed
        // over quickly.
        return !isAny && own.IsIntersecting(box, _tolerance.GetResolution());
      };
      tree.ForEach(meets, [&](int place) { isAny = isAny || meets(boxes[boxAt[place]]); });
      return isAny;
    };
    const auto selected =
        Parallel::CollectFromRanges<int>(_elements.GetNbElements(), [&](int begin, int end, std::vector<int>& found) {
          for (int first = begin; first < end; first += BlockSize) {
            const int last = std::min(first + BlockSize, end);
            ZEOMathBox ofBlock;
            for (int e = first; e < last; ++e) ofBlock.Add(GetBox(e));
            // The box of a block encloses those of its elements, so none that is near can be lost
            // by skipping the block.
            if (!isNear(ofBlock)) continue;
            for (int e = first; e < last; ++e)
              if (isNear(GetBox(e))) found.push_back(e);
          }
        });
    Elements near;
    ZEOMapOfIntToInt numberOf;
    for (const int e : selected) {
      // Changes the copied element in place, from the body's vertex numbers to those of the
      // selection.
      for (int& vertex : near.vertex.emplace_back(_elements.vertex[e])) {
        if (vertex < 0) continue;
        // A vertex gets the next free position when it first occurs, and its number is reused
        // later. The elements {7, 3, 9} and {3, 7, 12} become {0, 1, 2} and {1, 0, 3}, with four
        // positions.
        if (numberOf.Insert(vertex, static_cast<int>(near.position.size())) == S_OK)
          near.position.push_back(_elements.position[vertex]);
        vertex = numberOf.Get(vertex);
      }
    }
    // Presents all selected elements as one single cell.
    near.first = {0, static_cast<int>(near.vertex.size())};
    return near;
  }

  // Returns whether surfaces or solids cross. Solids also do where the same matter occurs twice: there, faces coincide
  // and face the same way.
  bool AreCrossing(const Meeting& meeting) const {
    if (meeting.kind == ZEOPolyMeeting::Crossing) return true;
    // An overlap only counts as a crossing in a solid, and only if it has no depth and isn't in
    // doubt. All other meetings are contacts.
    if (meeting.kind != ZEOPolyMeeting::Overlap || meeting.depth != 0 || meeting.isInDoubt || !_isSolid) return false;
    // The product of three signs tells whether the faces look the same way. Like triangles on
    // faces with the orientations 1 and -1 give -1, a contact; with -1 and -1 they give 1, so
    // matter occurs twice.
    int sense = meeting.isAlike ? 1 : -1;
    for (const int element : meeting.element) {
      const ZEOPolyFace* face = _elements.cell[_elements.GetCell(element)]->CastToFace();
      // An element that isn't on a face makes the product 0, which is never a crossing.
      sense *= face ? _sides.GetOrientation(face->GetCellTag()) : 0;
    }
    return sense > 0;
  }

  void AddPair(const CellPair& pair) {
    // The cell with the higher dimension comes first.
    ZEOPolyCell *lower = _elements.cell[pair.cell[1]], *higher = _elements.cell[pair.cell[0]];
    // Cells of different dimension are reported with the lower one first: an edge that crosses a
    // face uses Intersection[1][2] and names the edge before the face.
    const int low = lower->GetDimension(), high = higher->GetDimension();
    if (lower == higher)
      AddGeo(pair.isCrossing ? SelfIntersecting[low] : SelfContact[low], lower);
    else if (low == high)
      AddGeo(pair.isCrossing ? Intersection[low][high] : Contact[low][high], higher, lower);
    else
      AddGeo(pair.isCrossing ? Intersection[low][high] : Contact[low][high], lower, higher);
  }

  // Hands the diagnoses over to the attributes. One without any entry is replaced by null, so that
  // a sound body doesn't keep findings of an earlier check. Nothing may be added afterwards,
  // because both pointers are null then.
  void Finish() {
    if (_diagnosis->GetNbErrors() == 0 && _diagnosis->GetError() == 0) _diagnosis.reset();
    if (_geoDiagnosis->GetNbErrors() == 0 && _geoDiagnosis->GetError() == 0) _geoDiagnosis.reset();
    _attributes->SetDiagnosis(_diagnosis.release());
    _attributes->SetGeoDiagnosis(_geoDiagnosis.release());
  }

  const ZEOPolyBody& _body;
  const ZEOTolerance& _tolerance;
  const Search _search;
  const FaceSides _sides;
  const BodyElements _elements;
  ZEORef<ZEOPolyBodyAttributes> _attributes;
  bool _isSolid, _isReady = true;
  // Stays false until the flaws are searched, which makes the test of each corner the default.
  bool _isModelLargeEnough = false;  // whether it is large enough for all vertices
  std::unique_ptr<ZEOPolyBodyDiagnosis> _diagnosis = std::make_unique<ZEOPolyBodyDiagnosis>();
  std::unique_ptr<ZEOPolyBodyGeoDiagnosis> _geoDiagnosis = std::make_unique<ZEOPolyBodyGeoDiagnosis>();
};

}  // namespace
}  // namespace Checks

namespace {

HRESULT Certify(ZEOPolyBody& body, const ZEOTolerance& tolerance, ZEOSoftwareConfiguration* configuration,
                HRESULT result) {
  // A failed or stopped check says nothing about the body, so its certificate isn't touched.
  // S_FALSE isn't negative and is recorded as invalid.
  if (result >= 0)
    ZEOPolyBodyGeoServicesHelper().UpdateOrPutCertificate(
        &body, configuration, result == S_OK ? Poly::eOriginReady : Poly::eOriginInvalid, tolerance.GetScaleCategory());
  return result;
}

}  // namespace

HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                              ZEOSoftwareConfiguration* configuration, ZEOProgressCallbackAdapter* callback) {
  if (!body) return E_FAIL;
  // Only a certificate of readiness saves the check; a body marked as invalid is examined again,
  // as it may have been repaired.
  if (!force && ZEOPolyBodyGeoServicesHelper().GetCertificate(body) == Poly::eOriginReady) return S_OK;
  // Force does two things: it ignores the certificate, and it widens the search for contacts.
  const Checks::Search search = force ? Checks::Search::AlsoContacts : Checks::Search::AlsoContactsOfParts;
  return Certify(*body, tolerance, configuration, Checks::ReadinessChecker(*body, tolerance, search).Run(callback));
}

HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody& body, const ZEOTolerance& tolerance,
                              std::span<const ZEOMathPoint> doubtfulPlaces, ZEOSoftwareConfiguration* configuration) {
  Checks::ReadinessChecker checker(body, tolerance, Checks::Search::AlsoContactsOfParts);
  // Only refers to the caller's points, which must exist until the run ends. An empty list differs
  // from none: it means that nothing is in doubt, and the search for pairs is left out.
  checker.doubtfulPlaces = doubtfulPlaces;
  return Certify(body, tolerance, configuration, checker.Run(nullptr));
}
