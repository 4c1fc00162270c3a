#include <algorithm>
#include <cmath>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRoughOffsetBorderSmoother.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"

using Smoother = ZEOQDPolyRoughOffsetBorderSmoother;

namespace {

constexpr const char* Intersection = "QDPolyInPolyRoughOffsetThickSurfaceIntersection_ERR_9245";

}  // namespace

HRESULT Smoother::FailWith(const char* messageId, const char* diagnosis, const char* advice) {
  auto* error = new ZEOTopOpInError(messageId, "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyBodyRoughOffset_ERR_9207"));
  error->SetNLSDiagnosticParams(diagnosis);
  if (advice) error->SetNLSAdviceParams(advice);
  _Error.Reset(error);
  return E_FAIL;
}

// A point of a mesh curve above a vertex of the input's border.
struct Smoother::Facing {
  int point, vertex;         // Of the input mesh.
  double onInput, onOffset;  // Lengths from the first one.
  bool isNeeded = false;
};

// Above a corner that sticks out lies a part of the curve: of that, the ends.
std::vector<Smoother::Facing> Smoother::FindFacingPoints(const MeshCurve& curve) const {
  std::vector<Facing> facing;
  const std::size_t count = curve.size() - 1;  // The last point of a closed curve is its first.
  double length = 0;
  for (std::size_t k = 0; k <= count; ++k) {
    const MCPoint& point = _Curves.points[curve[k]];
    if (k > 0) length += point.position.DistanceTo(_Curves.points[curve[k - 1]].position);
    if (point.border < 0) continue;
    const InputBorder& border = _Curves.borders[point.border];
    const auto vertex = std::ranges::lower_bound(border.along, point.along);
    if (*vertex != point.along) continue;
    const auto isAtSameVertex = [&](std::size_t other) {
      const MCPoint& beside = _Curves.points[curve[other % count]];
      return beside.border == point.border && beside.along == point.along;
    };
    if (isAtSameVertex(k + count - 1) && isAtSameVertex(k + 1)) continue;
    double onInput = facing.empty() ? 0 : facing.back().onInput;
    if (!facing.empty()) {
      const double way = point.along - _Curves.points[facing.back().point].along;
      onInput += way < 0 ? way + border.along.back() : way;
    }
    facing.push_back({curve[k], border.vertices[vertex - border.along.begin()], onInput, length});
  }
  return facing;
}

// Between two points that face their vertices, equal shares of both lengths face each other. More are needed where this
// would be wrong by half a voxel.
void Smoother::FindNeededPoints(std::vector<Facing>& facing, std::size_t first, std::size_t last) const {
  double worst = _Input.voxelSize / 2;
  std::size_t needed = first;
  const Facing &start = facing[first], &end = facing[last];
  const double onInput = end.onInput - start.onInput, onOffset = end.onOffset - start.onOffset;
  for (std::size_t k = first + 1; k < last; ++k) {
    const double share = onInput > 0 ? (facing[k].onInput - start.onInput) / onInput : 0;
    const double error = std::abs(start.onOffset + share * onOffset - facing[k].onOffset);
    if (error <= worst) continue;
    worst = error;
    needed = k;
  }
  if (needed == first) return;
  facing[needed].isNeeded = true;
  FindNeededPoints(facing, first, needed);
  FindNeededPoints(facing, needed, last);
}

std::vector<Smoother::Couple> Smoother::FindCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder) const {
  ZEOQDPolyCellsUVPartition onInput(inputBorder, _Configuration.Get()), onOffset(offsetBorder, _Configuration.Get());
  onInput.Compute();
  onOffset.Compute();
  std::vector<Couple> couples;
  for (const MeshCurve& curve : _Curves.curves) {
    std::vector<Facing> facing = FindFacingPoints(curve);
    if (facing.empty()) continue;
    facing.front().isNeeded = true;
    std::size_t last = 0;
    for (std::size_t k = 1; k < facing.size(); ++k) {
      const bool isVertex = onInput.RetrieveVertexInContactWith(_Curves.input.GetPosition(facing[k].vertex)) != nullptr;
      if (!isVertex && k + 1 < facing.size()) continue;
      facing[k].isNeeded = isVertex;
      FindNeededPoints(facing, last, k);
      last = k;
    }
    for (const Facing& point : facing) {
      Couple couple;
      if (point.isNeeded &&
          onInput.RetrieveAContactWith(_Curves.input.GetPosition(point.vertex), &couple.onInput.Out()) &&
          onOffset.RetrieveAContactWith(_Curves.points[point.point].position, &couple.onOffset.Out())) {
        couples.push_back(std::move(couple));
      }
    }
  }
  return couples;
}

HRESULT Smoother::CreateRibbon(ZEOBody& offset, ZEOBody*& ribbon, bool& isUntouched) {
  const ZEOTopData silent(_Configuration.Get());
  const auto findBorder = [&](ZEOBody& body, ZEODomain* domain) {
    return ZEOQDPolySubOperator(silent, [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &body, domain, nullptr, ZEOPropagateNone);
    });
  };
  auto ofInput = findBorder(_Input.body, &_Input.shell), ofOffset = findBorder(offset, nullptr);
  if (TrySubOperator(ofInput, 80, 81) != S_OK || TrySubOperator(ofOffset, 81, 82) != S_OK) return E_FAIL;
  ZEOBody &inputBorder = *ofInput.GetResult(), &offsetBorder = *ofOffset.GetResult();

  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator oper(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyRibbonWireWireTopOper(&_PolyFactory, topData, &inputBorder, &offsetBorder, 1);
  });
  if (!oper) return E_FAIL;
  oper->DoKeepUntouchedRefBoundaries();
  oper->DoKeepUntouchedTargetBoundaries();
  oper->SetMaxDistForEdgePointParamShift(2 * std::abs(_Input.offsetValue));
  for (const Couple& couple : FindCouples(inputBorder, offsetBorder)) {
    oper->SetCouplingPoints(couple.onInput.Get(), couple.onOffset.Get());
  }
  if (TrySubOperator(oper, 82, 88) != S_OK) {
    const ZEORef<ZEOError> error(oper.TakeError());
    constexpr int WrongWires = 9243, SelfIntersecting = 9242;
    if (error && error->GetId() == WrongWires) {
      return FailWith("QDPolyInPolyRoughOffsetThickSurfaceImpossible_ERR_9244",
                      "The ThickSurface is impossible: not the same number of borders in the input and the offset "
                      "surface.",
                      "The offset must not close a hole or merge two.");
    }
    if (error && error->GetId() == SelfIntersecting) {
      return FailWith(Intersection, "Intersection in the Ribbon between the offset and the input.");
    }
    return E_FAIL;
  }
  isUntouched = !oper->GetTouchedStatusForRefWireBody() && !oper->GetTouchedStatusForTargetWireBody();
  ribbon = oper.TakeResult();
  if (_Input.journal) {
    for (ZEOCell* face : ribbon->GetCells(2)) {
      ZEOListPtrZEOGeometry origins;
      journal->FindFirsts(face, origins);
      _Input.journal->ReportCreation(origins, face);
    }
  }
  return S_OK;
}

// New faces on the shell's own edges.
ZEOBody* Smoother::CopyInput() const {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* source = working.Add(_PolyFactory.CreateBody());
  source->AddDomain(_Input.shell);
  const ZEOListPtrZEOCell faces = source->GetCells(2);
  for (ZEOCell* face : faces) face->Touch(*source);
  ZEOBody* copy = working.Add(_PolyFactory.CreateBody());
  const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(*source, ZEOTopData(_Configuration.Get())));
  if (!duplicator->Run()) return nullptr;
  for (ZEOCell* face : faces) {
    auto* image = static_cast<ZEOGeometry*>(duplicator->GetImage(*face));
    if (_Input.journal && image) _Input.journal->ReportCreation({face}, image, new ZEOKVXJournalInfo(1));
  }
  return working.Release(copy);
}

HRESULT Smoother::CreateThickSurface(ZEOBody& offset, ZEOBody*& volume) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* ribbon = nullptr;
  bool isUntouched = false;
  if (CreateRibbon(offset, ribbon, isUntouched) < 0) return E_FAIL;
  working.Add(ribbon);
  ZEOBody* input = working.Add(CopyInput());
  const auto failOfIntersection = [&] {
    return FailWith(Intersection, "Intersection between the Ribbon and the offset or the input surface.");
  };
  if (!input) return failOfIntersection();

  const ZEORef<ZEOKVXJournalList> journal(_Input.journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
  const ZEOTopData topData(_Configuration.Get(), journal.Get());
  const auto run = [&](auto create) {
    ZEOQDPolySubOperator oper(topData, create);
    if constexpr (requires { oper->SetVolumeCreationMode(1, 1); }) oper->SetVolumeCreationMode(1, 1);
    if (TrySubOperator(oper, 90, 95) != S_OK) return failOfIntersection();
    volume = oper.TakeResult();
    if (_Input.journal) _Input.journal->InsertCopy(*journal);
    return S_OK;
  };
  if (!isUntouched) {  // The ribbon has borders of its own.
    return run([&](ZEOTopData* data) {
      return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, data, {input, ribbon, &offset});
    });
  }
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  for (const auto& [body, orientation] : {std::pair{input, 1}, std::pair{&offset, -1}, std::pair{ribbon, -1}}) {
    for (ZEOCell* face : body->GetCells(2)) {
      cells.Append(face);
      orientations.Append(orientation);
    }
  }
  ZEOBody* skin = working.Add(_ToolKit.CreateBodyFromListOfCells(cells, &orientations));
  if (!skin) return failOfIntersection();
  return run([&](ZEOTopData* data) { return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, data, skin); });
}
