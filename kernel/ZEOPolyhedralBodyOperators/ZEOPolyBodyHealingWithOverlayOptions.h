#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"

// What a healed body is to be. A solid without partition has the matter that the faces enclose.
class ZEO_KERNEL_API ZEOPolyBodyHealingWithOverlayOptions : public ZEOPolyBodyOverlayOptions {
 public:
  // Every bounded region becomes a volume; the overlay options say which faces stay between and beside them.
  void SetVolumePartition(unsigned char on) { _volumePartition = on; }
  unsigned char GetVolumePartition() const { return _volumePartition; }
  // Of a partition with dividing faces only the room between the volumes of the body stays.
  void SetOnlyVoids(unsigned char on) { _onlyVoids = on; }
  unsigned char GetOnlyVoids() const { return _onlyVoids; }
  // Borders that lie nearer to each other are joined.
  void SetHealingGap(double gap) { _healingGap = gap; }
  double GetHealingGap() const { return _healingGap; }
  // Faces without source close what is open then.
  void SetFillHoles(unsigned char on) { _fillHoles = on; }
  unsigned char GetFillHoles() const { return _fillHoles; }
  // Smaller pieces of faces that bound no volume of a partition go.
  void SetMinFaceArea(double area) { _minFaceArea = area; }
  double GetMinFaceArea() const { return _minFaceArea; }

  // The result is a solid, whatever the body is; else a skin.
  unsigned char IsVolumic() const { return _isVolumic; }

 protected:
  void SetVolumic(unsigned char on) { _isVolumic = on; }

 private:
  unsigned char _isVolumic = 1;
  unsigned char _volumePartition = 0;
  unsigned char _onlyVoids = 0;
  unsigned char _fillHoles = 0;
  double _healingGap = 0.0;
  double _minFaceArea = 0.0;
};

class ZEO_KERNEL_API ZEOPolyBodyHealingWithOverlayVolumicOptions : public ZEOPolyBodyHealingWithOverlayOptions {
 public:
  ZEOPolyBodyHealingWithOverlayVolumicOptions() { SetFillHoles(1); }
};

class ZEO_KERNEL_API ZEOPolyBodyHealingWithOverlaySurfacicOptions : public ZEOPolyBodyHealingWithOverlayOptions {
 public:
  ZEOPolyBodyHealingWithOverlaySurfacicOptions() { SetVolumic(0); }
};
