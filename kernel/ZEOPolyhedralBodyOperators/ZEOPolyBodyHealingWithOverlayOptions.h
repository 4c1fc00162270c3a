#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"

// Describes what a healed body shall be. By default, it is a solid with the matter that the faces enclose.
class ZEO_KERNEL_API ZEOPolyBodyHealingWithOverlayOptions : public ZEOPolyBodyOverlayOptions {
 public:
  // Every bounded region becomes a volume. The overlay options say which faces are kept between and beside the volumes.
  void SetVolumePartition(unsigned char on) { _volumePartition = on; }
  unsigned char GetVolumePartition() const { return _volumePartition; }
  // For a partition with dividing faces: only the spaces between the volumes of the body are kept.
  void SetOnlyVoids(unsigned char on) { _onlyVoids = on; }
  unsigned char GetOnlyVoids() const { return _onlyVoids; }
  // Borders that are nearer to each other than this are joined.
  void SetHealingGap(double gap) { _healingGap = gap; }
  double GetHealingGap() const { return _healingGap; }
  // Lets new faces without a source close what is still open.
  void SetFillHoles(unsigned char on) { _fillHoles = on; }
  unsigned char GetFillHoles() const { return _fillHoles; }
  // Smaller pieces of faces are left out of a partition, unless they bound one of its volumes.
  void SetMinFaceArea(double area) { _minFaceArea = area; }
  double GetMinFaceArea() const { return _minFaceArea; }

  // Returns whether the result is a solid, whatever the body is; otherwise it is a skin.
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
