#pragma once

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSoftwareConfiguration;

// Options for all operators on the arrangement of polyhedral bodies.
class ZEO_KERNEL_API ZEOPolyBodyOverlayOptions {
 public:
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _configuration; }

  // Also sets the overlay tolerance to the resolution.
  void SetQDTolerance(const ZEOTolerance& tolerance);
  const ZEOTolerance& GetQDTolerance() const { return _tolerance; }
  // Cells that are nearer to each other than this become common. Without tolerant mode, the tolerance is at most
  // `EpsgForLengthTest`.
  void SetOverlayTolerance(double tolerance) { _overlayTolerance = tolerance; }
  double GetOverlayTolerance() const { return _overlayTolerance; }
  double GetEffectiveTolerance() const;

  void SetTolerantMode(bool on) { _isTolerant = on; }  // the default

  // A surface that cuts stands for a half space, which includes the surface: what lies on it is on side 1, as on the
  // skin of a solid. By default, such faces are separated from those beside them.
  void SetHalfSpace(bool on) { _isHalfSpace = on; }
  bool IsHalfSpace() const { return _isHalfSpace; }

  // These options say which faces are kept besides those that bound matter. Only dimension 2 (faces) in dimension 3
  // (volumes) has an effect.
  //
  // Keeps faces between two kept pieces, as two-sided ones; otherwise the pieces are merged.
  void SetKeepDividing(int dimension, bool keep) {
    if (dimension == 2) _keepsDividingFaces = keep;
  }
  bool KeepsDividingFaces() const { return _keepsDividingFaces; }
  // Keeps faces that end inside a kept piece without dividing it.
  void SetKeepFull(int dimension, int inDimension, bool keep) {
    if (dimension == 2 && inDimension == 3) _keepsFullFaces = keep;
  }
  bool KeepsFullFaces() const { return _keepsFullFaces; }
  // Keeps faces with no matter on either side.
  void SetKeepExternal(int dimension, bool keep) {
    if (dimension == 2) _keepsExternalFaces = keep;
  }
  bool KeepsExternalFaces() const { return _keepsExternalFaces; }

  // Every bounded region becomes a volume, even if it is in no operand.
  void SetAllSpacePartitionAsVolume(unsigned char on) { _allSpaceAsVolume = on; }
  unsigned char GetAllSpacePartitionAsVolume() const { return _allSpaceAsVolume; }
  // Smaller or thinner regions are merged with the neighbour with the largest common area.
  void SetMinSpacePartitionValue(double volume) { _minVolume = volume; }
  double GetMinSpacePartitionValue() const { return _minVolume; }
  void SetMinSpacePartitionThickness(double thickness) { _minThickness = thickness; }
  double GetMinSpacePartitionThickness() const { return _minThickness; }

 private:
  ZEOSoftwareConfiguration* _configuration = nullptr;
  ZEOTolerance _tolerance;
  double _overlayTolerance = ZEOTolerance().GetResolution();
  bool _isTolerant = true, _isHalfSpace = false;
  bool _keepsDividingFaces = false, _keepsFullFaces = false, _keepsExternalFaces = false;
  unsigned char _allSpaceAsVolume = 0;
  double _minVolume = 0.0, _minThickness = 0.0;
};
