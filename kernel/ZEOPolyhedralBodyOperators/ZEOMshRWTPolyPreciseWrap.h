#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyArrangement;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOPolyCell;
class ZEOProgressCallbackAdapter;

// Divides the space in and around bodies into matter and cavities, and closes openings and gaps for that. What a ball
// of the largest size can't reach from outside is a cavity. Where it was open, and is nowhere wider than the internal
// gap size, it only fills a gap between surfaces. The source begins with a map, and with what tells why a cavity is
// missing.
class ZEO_KERNEL_API ZEOMshRWTPolyPreciseWrap {
 public:
  ZEOMshRWTPolyPreciseWrap();
  ~ZEOMshRWTPolyPreciseWrap();

  // E_FAIL without bodies or configuration. The bodies must stay as they are.
  HRESULT Init(const ZEORawCollPV& polyBodies, ZEOSoftwareConfiguration* configuration);

  // In chordal errors: a ball for sizes up to this would need too many points. They only close what nearly touches.
  static constexpr double SmallSize = 10;

  void SetNumericalResolution(double resolution) { _resolution = resolution; }
  void SetHoleSize(double size) { _holeSize = size; }
  void SetExternalGapSize(double size) { _externalGapSize = size; }
  void SetInternalGapSize(double size) { _internalGapSize = size; }
  // What lies nearer touches.
  void SetChordalError(double error) { _chordalError = error; }
  // Smaller cavities are left out.
  void SetNruExtractCavitiesVolumeThreshold(double volume) { _minVolume = volume; }
  // Whether all other cavities count, as they do at first. Else only those at the faces of the constraint do that could
  // hold a ball of the largest size, or any at these faces when they are enforced.
  void SetNruExtractCavities(bool on) { _takesAllCavities = on; }
  // Polyhedral faces of the bodies.
  HRESULT AddInternalWrapConstraint(const ZEORawCollPV& lidFaces);
  void SetEnforceCavityExtractionForInternalWrapConstraint(bool on) { _enforcesConstraint = on; }
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }  // not owned

  HRESULT Mesh();

  // The volumes as a body. Faces follow those of the bodies and are told as theirs; only the ones that close something
  // have no source. Null and 1 when there is nothing. May be called again.
  enum Content { AllVolumes, CavitiesAndGaps, Cavities };
  ZEOPolyBody* GetPolyBody(ZEOPolyBodyNaryObserver* observer, HRESULT& code, Content content = AllVolumes);
  // Of the body made last.
  unsigned char IsFromGapFill(const ZEOPolyCell& volume) const { return _gapFills.Contains(&volume); }

 private:
  double GetLargestSize() const;
  void HangCurtains();
  HRESULT CloseOpenings(double diameter, double& enclosed);
  HRESULT ArrangeTightly(double enclosed);
  std::unique_ptr<ZEOPolyArrangement> Arrange(double tolerance, double start, double end) const;
  bool MayGoOn(double percent) const;

  ZEORawCollPV _polyBodies;
  ZEORef<ZEOSoftwareConfiguration> _configuration;
  double _resolution = 0.001;
  double _holeSize = 0.0, _externalGapSize = 0.0, _internalGapSize = 0.0;
  double _chordalError = 0.01;
  double _minVolume = 0.0;
  bool _takesAllCavities = true, _enforcesConstraint = true;
  ZEOSetOfPtr _lidFaces;
  ZEOProgressCallbackAdapter* _callback = nullptr;

  // Operands of the arrangement behind the bodies, where there is something to close, or a gap to divide.
  ZEORef<ZEOPolyBody> _caps, _mouths, _hoods, _ends, _widenings;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  ZEOSetOfPtr _gapFills;
};
