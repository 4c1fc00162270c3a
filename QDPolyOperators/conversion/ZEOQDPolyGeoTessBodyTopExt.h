/*
 * Tessellates a body as its base class does, and also provides the result as a polyhedral body for
 * the factory. The holder keeps that body until the caller takes it, and two maps link source
 * cells and polyhedral cells in both directions.
 */
#pragma once

#include "QDPolyBodyServices/ZEOQDPolyGeoPolyBodyHolder.h"
#include "conversion/ZEOQDPolyTessBodyTopExt.h"

class ZEOQDPolyGeoTessBodyTopExt : public ZEOQDPolyTessBodyTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyGeoTessBodyTopExt, "GeoTessBody")
  static constexpr short DefaultLevel = 11754;

  ZEOQDPolyGeoTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                             ZEOQDPolyTessBodyDriver* driver)
      : ZEOQDPolyTessBodyTopExt(factory, topData, body, driver) {
    // The base constructor has finished by now, so nothing it does can depend on these two
    // settings.
    _GeoMode = true;
    EnableHealingVolumeFilter();
  }

  ZEOGeoPolyBody* GetGeoPolyBody() { return _bestgeopolybody.HandOver(); }
  HRESULT GetImage(const ZEOCell& source, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) const;
  HRESULT GetSource(const ZEOPolyCell& image, ZEOListPtrZEOCell& sources) const;

  int RunOperator() override;
  void Clear() override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

 protected:
  // Protected, so outside code can't delete the operator through this type.
  ~ZEOQDPolyGeoTessBodyTopExt() override;

 private:
  void FinalizeGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper& cleaner, int checkIndex, ZEOBody* rebuilt) override;
  void ConvertRebuiltBody(ZEOBody& body);

  void CheckGeoPolyBody() const;
  void DumpImages(const ZEOCell& source) const;

  ZEOQDPolyGeoPolyBodyHolder _bestgeopolybody;
  // See ZEOQDPolyCounterparts.
  ZEOMapOfPtrToPtr _MapOfQDCellToPolyImages;
  ZEOMapOfPtrToPtr _MapOfPolyCellToQDSources;
};
