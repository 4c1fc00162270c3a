#pragma once

#include <array>
#include <memory>
#include <vector>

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
struct Mouth;

// Divides the space in and around bodies into matter and cavities. For that, openings and gaps between the bodies are
// closed: whatever a ball of the largest size can't reach from outside is a cavity. If such a space was open, and is
// nowhere wider than the internal gap size, it isn't a cavity but only fills a gap between surfaces. The source file
// begins with a map of the steps, and with a way to find out why a cavity is missing.
class ZEO_KERNEL_API ZEOMshRWTPolyPreciseWrap {
 public:
  ZEOMshRWTPolyPreciseWrap();
  ~ZEOMshRWTPolyPreciseWrap();

  // Returns E_FAIL if there are no bodies or no configuration. The bodies must not change afterwards.
  HRESULT Init(const ZEORawCollPV& polyBodies, ZEOSoftwareConfiguration* configuration);

  // Largest size, in chordal errors, that is handled without a ball, which would need too many points. Such sizes only
  // close what nearly touches.
  static constexpr double SmallSize = 10;

  void SetNumericalResolution(double resolution) { _resolution = resolution; }
  void SetHoleSize(double size) { _holeSize = size; }
  void SetExternalGapSize(double size) { _externalGapSize = size; }
  void SetInternalGapSize(double size) { _internalGapSize = size; }
  // Surfaces that are nearer to each other than this touch.
  void SetChordalError(double error) { _chordalError = error; }
  // Smaller cavities are left out.
  void SetNruExtractCavitiesVolumeThreshold(double volume) { _minVolume = volume; }
  // By default, all cavities are extracted. Without this, only those at the lid faces are: all of them if extraction is
  // enforced (see below), otherwise those with at least the volume of a ball of the largest size.
  void SetNruExtractCavities(bool on) { _takesAllCavities = on; }
  // `lidFaces` are polyhedral faces of the bodies.
  HRESULT AddInternalWrapConstraint(const ZEORawCollPV& lidFaces);
  void SetEnforceCavityExtractionForInternalWrapConstraint(bool on) { _enforcesConstraint = on; }
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }  // not owned

  HRESULT Mesh();
  // Returns whether `Mesh` failed because the bodies are too large for such small sizes.
  bool NeedsTooManyPoints() const { return _needsTooManyPoints; }

  // Makes a body of the volumes. Its faces come from those of the bodies and are reported with them as their sources;
  // only faces that close something have no source. Returns null with code 1 if there are no volumes. May be called
  // several times.
  enum Content { AllVolumes, CavitiesAndGaps, Cavities };
  ZEOPolyBody* GetPolyBody(ZEOPolyBodyNaryObserver* observer, HRESULT& code, Content content = AllVolumes);
  // Returns whether a volume of the body made last fills a gap.
  unsigned char IsFromGapFill(const ZEOPolyCell& volume) const { return _gapFills.Contains(&volume); }

 private:
  double GetLargestSize() const;
  void HangCurtains();
  HRESULT CloseOpenings(double diameter, double& enclosed, std::vector<Mouth>& mouths);
  void MakeMouths(const std::vector<Mouth>& mouths);
  std::vector<char> FindOpenRegions() const;
  bool AddMouthsInside(std::vector<Mouth>& mouths);
  HRESULT ArrangeTightly(double enclosed, double& progress);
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
  bool _needsTooManyPoints = false;

  // What closes openings and gaps, in the order of the arrangement's operands. There, these follow the bodies, and null
  // ones are left out.
  std::array<const ZEORef<ZEOPolyBody>*, 5> GetClosings() const {
    return {&_caps, &_mouths, &_hoods, &_ends, &_widenings};
  }
  int GetOperand(const ZEORef<ZEOPolyBody>& closing) const;

  // Null if there is nothing to close, or no gap to divide.
  ZEORef<ZEOPolyBody> _caps, _mouths, _hoods, _ends, _widenings;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  ZEOSetOfPtr _gapFills;
};
