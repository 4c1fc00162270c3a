#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"

#include <algorithm>
#include <cstdarg>
#include <unordered_map>

#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

namespace {

constexpr char Catalogue[] = "QDPolyOperators";
constexpr int ParallelProfileError = 9224;

// Results for bodies that were already tested, since many anomalies may be in one body.
using OutOfRange = std::unordered_map<const ZEOBody*, bool>;

const char* ReasonOf(const ZEOQDPolyAnomaly& anomaly, const ZEOListPtrZEOBody& bodies, OutOfRange& outOfRange) {
  if (std::any_of(bodies.begin(), bodies.end(), [&](const ZEOBody* body) {
        const auto [known, isNew] = outOfRange.try_emplace(body);
        if (isNew) known->second = ZEOQDPolyTopoTools::LeavesModel(*body);
        return known->second;
      })) {
    return "QDPolyInOutOfRange_Input_ERR_9248";
  }
  return anomaly.HasError(ZEOQDPolyAnomaly::ParallelToDirection) ? "QDPolyInPolyProfileParallel_ERR_9224"
                                                                 : "QDPolyInPolyBody_InvalidInput_ERR_9230";
}

ZEOListPtrZEOBody GetLivingBodies(const ZEOQDPolyAnomaly& anomaly) {
  ZEOListPtrZEOTopology topologies;
  anomaly.GetTopologies(topologies);
  ZEOListPtrZEOBody bodies;
  for (ZEOTopology* topology : topologies) {
    ZEOBody* body = ZEOKVXCast<ZEOBody>(topology);
    if (body && !body->IsRemoved()) bodies.Append(body);
  }
  return bodies;
}

ZEOKVXDiagnosis* CreateDiagnosis(const ZEOQDPolyAnomaly& anomaly, const ZEOString& reason, OutOfRange& outOfRange) {
  const ZEOListPtrZEOBody bodies = GetLivingBodies(anomaly);
  auto* diagnosis = new ZEOKVXDiagnosis(reason.IsEmpty() ? ReasonOf(anomaly, bodies, outOfRange) : reason, Catalogue);
  diagnosis->SetLocation(bodies, {});
  return diagnosis;
}

}  // namespace

ZEOQDPolyAnomaly::~ZEOQDPolyAnomaly() = default;

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::New(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type,
                                        int description, const ZEOUnicodeString& text) {
  auto* anomaly = new ZEOQDPolyAnomaly(type, description, text);
  anomaly->_PolyBody = ZEORef<ZEOPolyBody>::Share(body);
  anomaly->_PolyCells = {cell, other};
  anomaly->_PolyCells.RemoveNulls();
  return anomaly;
}

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::New(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type,
                                        int description, const ZEOUnicodeString& text) {
  auto* anomaly = new ZEOQDPolyAnomaly(type, description, text);
  anomaly->_Topologies = {body, offender, other};
  anomaly->_Topologies.RemoveNulls();
  return anomaly;
}

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type,
                                            int description) {
  return New(body, cell, other, type, description, {});
}

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type,
                                            int description, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const ZEOUnicodeString text = ZEOUnicodeString::FormatList(format, arguments);
  va_end(arguments);
  return New(body, cell, other, type, description, text);
}

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type,
                                            int description) {
  return New(body, offender, other, type, description, {});
}

ZEOQDPolyAnomaly* ZEOQDPolyAnomaly::Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type,
                                            int description, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const ZEOUnicodeString text = ZEOUnicodeString::FormatList(format, arguments);
  va_end(arguments);
  return New(body, offender, other, type, description, text);
}

void ZEOQDPolyAnomaly::AddRefList(const ZEOListPtrZEOQDPolyAnomaly& list) {
  for (ZEOQDPolyAnomaly* anomaly : list) anomaly->AddRef();
}

void ZEOQDPolyAnomaly::ReleaseList(ZEOListPtrZEOQDPolyAnomaly& list) {
  for (ZEOQDPolyAnomaly* anomaly : list) anomaly->Release();
  list.RemoveAll();
}

void ZEOQDPolyAnomaly::UpdateList(const ZEOListPtrZEOQDPolyAnomaly& list, const ZEOMapOfPtrToPtr& map,
                                  unsigned char oneToOne) {
  for (ZEOQDPolyAnomaly* anomaly : list) oneToOne ? anomaly->Replace(map) : anomaly->AddImages(map);
}

void ZEOQDPolyAnomaly::Replace(const ZEOMapOfPtrToPtr& map) {
  const auto imageOf = [&map](const void* object) {
    return ZEOKVXCast<ZEOTopology>(static_cast<ZEOIKVXObject*>(map.Get(object)));
  };
  ZEOListPtrZEOTopology topologies;
  if (ZEOTopology* body = imageOf(_PolyBody.Get())) topologies.Append(body);
  for (ZEOTopology* topology : _Topologies) {
    ZEOTopology* image = imageOf(topology);
    topologies.AppendOnce(image ? image : topology);
  }
  ZEOListPtrZEOPolyCell unknownCells;
  for (ZEOPolyCell* cell : _PolyCells) {
    if (ZEOTopology* image = imageOf(cell)) {
      topologies.AppendOnce(image);
    } else {
      unknownCells.Append(cell);
    }
  }
  _Topologies = topologies;
  _PolyCells = unknownCells;
}

void ZEOQDPolyAnomaly::AddImages(const ZEOMapOfPtrToPtr& map) {
  for (const ZEOPolyCell* cell : _PolyCells) {
    const auto* images = static_cast<const ZEOSetOfPtr*>(map.Get(cell));
    if (!images) continue;
    for (ZEOSetOfPtr::Iterator list(*images); !list.End(); ++list) {
      for (ZEOTopology* topology : *static_cast<ZEOListPtrZEOTopology*>(list.GetKey())) {
        if (topology) _Topologies.AppendOnce(topology);
      }
    }
  }
}

void ZEOQDPolyAnomaly::DumpList(const ZEOListPtrZEOQDPolyAnomaly& list, int counter) {
  const ZEOQDPolyTraceBlock block("ZEOQDPolyAnomaly::DumpList %d : %d anomalies", counter, list.Size());
  for (const ZEOQDPolyAnomaly* anomaly : list) {
    QDPOLYTRA("type %d description %d %s", anomaly->_Type, anomaly->_Description, anomaly->_Text.CStr());
    for (const ZEOPolyCell* cell : anomaly->_PolyCells) QDPOLYTRANI(" polycell(T%d)", cell->GetCellTag());
    for (const ZEOTopology* topology : anomaly->_Topologies) {
      QDPOLYTRANI(" %s#%u", topology->GetTypeName(), topology->GetTag());
    }
    QDPOLYTRANI("\n");
  }
}

bool ZEOQDPolyAnomaly::IsCrossing() const {
  return _Description == Clash || _Description == FaceFaceIntersection || _Description == FaceSelfIntersection;
}

int ZEOQDPolyAnomaly::CheckList(const ZEOListPtrZEOQDPolyAnomaly& list, ZEOSoftwareConfiguration*, int, unsigned char) {
  const bool onlyMeetingFaces = std::all_of(list.begin(), list.end(), [](const ZEOQDPolyAnomaly* anomaly) {
    return anomaly->IsCrossing() || anomaly->HasError(FaceSelfContact);
  });
  return onlyMeetingFaces ? 0 : 1;
}

int ZEOQDPolyAnomaly::GetErrorLevel(const ZEOListPtrZEOQDPolyAnomaly& list) {
  if (list.Size() == 0) return 0;
  return std::all_of(list.begin(), list.end(), [](const ZEOQDPolyAnomaly* anomaly) { return anomaly->IsCrossing(); })
             ? 2
             : 1;
}

void ZEOQDPolyAnomaly::GetIntersectingPairs(const ZEOListPtrZEOQDPolyAnomaly& list,
                                            std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs,
                                            std::vector<int>& statuses) {
  pairs.clear();
  for (const ZEOQDPolyAnomaly* anomaly : list) {
    if (!anomaly->IsCrossing()) continue;
    std::vector<ZEOFace*> faces;
    for (ZEOTopology* topology : anomaly->_Topologies) {
      if (ZEOFace* face = ZEOKVXCast<ZEOFace>(topology)) faces.push_back(face);
    }
    if (faces.empty()) continue;
    std::pair<ZEOFace*, ZEOFace*> pair(faces.front(), faces.back());
    if (pair.first->GetTag() > pair.second->GetTag()) std::swap(pair.first, pair.second);
    pairs.push_back(pair);
  }
  const auto tagsOf = [](const std::pair<ZEOFace*, ZEOFace*>& pair) {
    return std::pair(pair.first->GetTag(), pair.second->GetTag());
  };
  std::sort(pairs.begin(), pairs.end(), [&](const auto& a, const auto& b) { return tagsOf(a) < tagsOf(b); });
  pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
  statuses.assign(pairs.size(), 0);
}

void ZEOQDPolyAnomaly::BuildError(const ZEOListPtrZEOQDPolyAnomaly& list, ZEOSoftwareConfiguration*,
                                  const ZEOString& operation, const ZEOString& reason, ZEOError*& error) {
  if (list.Size() == 0) return;
  const bool allParallel = std::all_of(
      list.begin(), list.end(), [](const ZEOQDPolyAnomaly* anomaly) { return anomaly->HasError(ParallelToDirection); });
  auto* inputError = allParallel ? new ZEOTopOpInError(ParallelProfileError, operation, Catalogue)
                                 : new ZEOTopOpInError(operation, Catalogue);
  inputError->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage(Catalogue, operation));

  ZEOListPtrZEOKVXDiagnosis diagnoses;
  OutOfRange outOfRange;
  for (const ZEOQDPolyAnomaly* anomaly : list) diagnoses.Append(CreateDiagnosis(*anomaly, reason, outOfRange));
  inputError->SetDiagnosisList(diagnoses);
  for (ZEOKVXDiagnosis* diagnosis : diagnoses) diagnosis->Release();
  ZEOError::Replace(error, inputError);
}
