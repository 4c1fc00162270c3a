/*
 * Heals a body and keeps the outcome only if it passes the readiness check for a ZEO body. Run
 * makes up to four attempts through Heal, from the strictest to the most lenient: first with the
 * resolution and then with the sag as overlay tolerance, and for a solid, if allowed, both again
 * as a surface body. Heal stores a body only on full success, and GetResult hands it out after
 * Run.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRepair.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"

namespace {

// A body without volumes still counts as solid if its attribute for domain dimension 3 is 1.
bool IsSolid(const ZEOPolyBody& body) {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body.GetAttributes(attributes.Out());
  return body.GetNbVolumes() > 0 || attributes->GetDomainAttribute(3) == 1;
}

}  // namespace

HRESULT ZEOPolyBodyRepair::Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation,
                               ZEOPolyBodyNaryObserver* observer) {
  _status = {};
  _result.Reset();
  if (!body) return E_FAIL;
  const double resolution = _options._tolerance.GetResolution();
  const bool isSolid = IsSolid(*body);
  // For a body that isn't solid both entries are false, so the break below prevents a repetition
  // of the same attempts.
  for (const bool asSolid : {isSolid, false}) {
    if (Heal(*body, transformation, asSolid, resolution, observer) == S_OK) return S_OK;
    // A sag no larger than the resolution would not loosen the overlay, so that attempt is
    // skipped.
    if (_options._sag > resolution && Heal(*body, transformation, asSolid, _options._sag, observer) == S_OK) {
      _status.GlobalTolerantUsed = 1;
      return S_OK;
    }
    if (!isSolid || !_options._isSolidRemovalEnabled) break;
  }
  return E_FAIL;
}

HRESULT ZEOPolyBodyRepair::Heal(ZEOPolyBody& body, const ZEOMathTransformation* transformation, bool isSolid,
                                double tolerance, ZEOPolyBodyNaryObserver* observer) {
  ZEOPolyBodyHealingWithOverlayVolumicOptions volumic;
  ZEOPolyBodyHealingWithOverlaySurfacicOptions surfacic;
  ZEOPolyBodyHealingWithOverlayOptions& options =
      isSolid ? static_cast<ZEOPolyBodyHealingWithOverlayOptions&>(volumic) : surfacic;
  options.SetSoftwareConfiguration(_options._configuration);
  options.SetQDTolerance(_options._tolerance);
  options.SetOverlayTolerance(tolerance);
  options.SetFillHoles(0);
  options.SetKeepFull(2, 3, true);
  ZEOPolyBodyHealingWithOverlay healing(options);
  healing.SetProgressCallback(_callback);
  ZEORef<ZEOPolyBody> healed;
  if (healing.Run(&body, transformation) < 0 || healing.GetResult(healed.Out(), nullptr) != S_OK) return E_FAIL;
  // The check uses the configured tolerance even if the overlay ran with the larger sag.
  if (ZEOPolyIsZEOBodyReady(healed.Get(), _options._tolerance, 0, _options._configuration, nullptr) != S_OK)
    return E_FAIL;
  // Build the same result again, this time for the observer.
  if (observer && healing.GetResult(healed.Out(), observer) != S_OK) return E_FAIL;
  _result = std::move(healed);
  return S_OK;
}

HRESULT ZEOPolyBodyRepair::GetResult(ZEOPolyBody*& result) const {
  // Detaching a temporary copy leaves _result in place, so the result can be fetched repeatedly.
  result = ZEORef(_result).Detach();
  return result ? S_OK : E_FAIL;
}
