#pragma once

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSoftwareConfiguration;

// What all operators on the arrangement of polyhedral bodies can be told. Dimensions: 0 vertices, 1 edges, 2 faces,
// 3 volumes.
class ZEO_KERNEL_API ZEOPolyBodyOverlayOptions {
 public:
  // The last two are kept and change nothing.
  enum Flag : unsigned int { TolerantMode = 0x1, OptionalOverlay = 0x800, ForcedOverlay = 0x1000 };

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _configuration; }

  // Sets the overlay tolerance to the resolution too.
  void SetQDTolerance(const ZEOTolerance& tolerance);
  const ZEOTolerance& GetQDTolerance() const { return _tolerance; }
  // What lies nearer becomes common. Without tolerant mode it is at most `EpsgForLengthTest`.
  void SetOverlayTolerance(double tolerance) { _overlayTolerance = tolerance; }
  double GetOverlayTolerance() const { return _overlayTolerance; }
  double GetEffectiveTolerance() const;

  void SetFlags(unsigned int bits, unsigned char on = 1) { _flags = on ? _flags | bits : _flags & ~bits; }

  // Cells between two kept pieces stay, as two-sided ones; else the pieces are merged.
  void SetKeepDividing(int dimension, bool keep) { Set(_keepDividing, dimension, keep); }
  bool GetKeepDividing(int dimension) const { return _keepDividing >> dimension & 1; }
  // Cells that end inside a kept piece without dividing it stay.
  void SetKeepFull(int dimension, int inDimension, bool keep) { Set(_keepFull, 4 * dimension + inDimension, keep); }
  bool GetKeepFull(int dimension, int inDimension) const { return _keepFull >> (4 * dimension + inDimension) & 1; }
  // Cells with no matter on either side stay.
  void SetKeepExternal(int dimension, bool keep) { Set(_keepExternal, dimension, keep); }
  bool GetKeepExternal(int dimension) const { return _keepExternal >> dimension & 1; }

  // Every bounded region becomes a volume, also those in no operand.
  void SetAllSpacePartitionAsVolume(unsigned char on) { _allSpaceAsVolume = on; }
  unsigned char GetAllSpacePartitionAsVolume() const { return _allSpaceAsVolume; }
  // Smaller or thinner regions join the neighbour with the largest common area.
  void SetMinSpacePartitionValue(double volume) { _minVolume = volume; }
  double GetMinSpacePartitionValue() const { return _minVolume; }
  void SetMinSpacePartitionThickness(double thickness) { _minThickness = thickness; }
  double GetMinSpacePartitionThickness() const { return _minThickness; }

  void SetContactMode(int) {}  // changes nothing

 private:
  static void Set(unsigned int& bits, int bit, bool on) { bits = on ? bits | 1u << bit : bits & ~(1u << bit); }

  ZEOSoftwareConfiguration* _configuration = nullptr;
  ZEOTolerance _tolerance;
  double _overlayTolerance = ZEOTolerance().GetResolution();
  unsigned int _flags = TolerantMode;
  unsigned int _keepDividing = 0, _keepFull = 0, _keepExternal = 0;
  unsigned char _allSpaceAsVolume = 0;
  double _minVolume = 0.0, _minThickness = 0.0;
};
