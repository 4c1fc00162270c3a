/*
 * Creates errors whose diagnoses show the bodies at fault, tests whether an error gives a reason,
 * and rewords the error of a step for the operator around it. When an error is dropped,
 * ZEOQDPolyRemoveLocations removes the bodies that were made for it. It recognizes them by the
 * class of their diagnosis, so rewording has to preserve that class.
 */
#include "framework/ZEOQDPolyErrorLocations.h"

#include <algorithm>

#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"

namespace {

// Marks diagnoses with bodies that were made for them. Other diagnoses show bodies of the caller.
class DiagnosisWithOwnBodies final : public ZEOKVXDiagnosis {
 public:
  using ZEOKVXDiagnosis::ZEOKVXDiagnosis;

 protected:
  ~DiagnosisWithOwnBodies() override = default;
};

bool GivesReason(const ZEOError& error) {
  // An internal error never counts as a reason, whatever its message. For others, the catalogue
  // decides by message.
  return !dynamic_cast<const ZEOQDPolyInternalError*>(&error) &&
         ZEOMsgCatalog::GivesReason(error.GetMsgCatalog(), error.GetMsgId());
}

}  // namespace

ZEOError* ZEOQDPolyCreateError(const ZEOQDPolyReason& reason, const std::vector<ZEOQDPolyErrorLocation>& locations) {
  // The list below has plain pointers, so these references keep the new diagnoses alive until the
  // error has received them.
  std::vector<ZEORef<ZEOKVXDiagnosis>> held;
  ZEOListPtrZEOKVXDiagnosis diagnoses;
  for (const auto& [first, second] : locations) {
    held.emplace_back(
        new DiagnosisWithOwnBodies(reason.atLocations ? reason.atLocations : reason.id, reason.catalogue));
    held.back()->SetLocation(first, second);
    diagnoses.Append(held.back().Get());
  }
  auto* error = new ZEOTopOpInError(reason.id, reason.catalogue);
  if (reason.operation) error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage(reason.catalogue, reason.operation));
  error->SetDiagnosisList(diagnoses);
  return error;
}

bool ZEOQDPolyHasReason(const ZEOError* error) {
  if (!error) return false;
  if (GivesReason(*error)) return true;
  const auto* inputError = dynamic_cast<const ZEOTopOpInError*>(error);
  // An error without a reason of its own still has one if at least one of its diagnoses does.
  return inputError && std::ranges::any_of(inputError->GetDiagnosisList(),
                                           [](const ZEOKVXDiagnosis* diagnosis) { return GivesReason(*diagnosis); });
}

void ZEOQDPolyRemoveLocations(const ZEOError* dropped) {
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(dropped);
  if (!error) return;
  for (const ZEOKVXDiagnosis* diagnosis : error->GetDiagnosisList()) {
    // Other diagnoses show bodies of the caller, which must stay in their factory.
    if (!dynamic_cast<const DiagnosisWithOwnBodies*>(diagnosis)) continue;
    ZEOListPtrZEOBody bodies, second;
    diagnosis->GetLocation(bodies, second);
    bodies.Append(second);
    for (ZEOBody* body : bodies) body->GetContainer()->Remove(body);
  }
}

ZEOError* ZEOQDPolyExplainError(ZEOError* ofStep, const char* messageId, const char* catalogue) {
  // Takes over the caller's reference: the error is either returned itself or released at the end,
  // so the caller must not use ofStep afterwards.
  ZEORef<ZEOError> held(ofStep);
  // The step's own message is kept if it gives a reason and the new one merely names an operation.
  // That name then becomes a parameter of the message.
  if (held && GivesReason(*held) && ZEOMsgCatalog::IsOperationName(catalogue, messageId)) {
    held->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage(catalogue, messageId));
    return held.Detach();
  }
  auto* explained = new ZEOTopOpInError(messageId, catalogue);
  const auto* former = dynamic_cast<const ZEOTopOpInError*>(ofStep);
  // Also the way out for a null ofStep: the new error then has no diagnoses.
  if (!former) return explained;
  std::vector<ZEORef<ZEOKVXDiagnosis>> made;
  ZEOListPtrZEOKVXDiagnosis diagnoses;
  for (ZEOKVXDiagnosis* diagnosis : former->GetDiagnosisList()) {
    // Diagnoses with a reason are reused as they are. The others are replaced, in the same place,
    // by one with the new message and the same bodies.
    if (!GivesReason(*diagnosis)) {
      // Without this distinction, bodies made for the error would stay in the factory when it is
      // dropped, or those of the caller would be removed.
      const bool hasOwnBodies = dynamic_cast<const DiagnosisWithOwnBodies*>(diagnosis);
      ZEOListPtrZEOBody first, second;
      diagnosis->GetLocation(first, second);
      diagnosis =
          hasOwnBodies ? new DiagnosisWithOwnBodies(messageId, catalogue) : new ZEOKVXDiagnosis(messageId, catalogue);
      diagnosis->SetLocation(first, second);
      made.emplace_back(diagnosis);
    }
    diagnoses.Append(diagnosis);
  }
  explained->SetDiagnosisList(diagnoses);
  return explained;
}
