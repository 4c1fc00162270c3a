#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEODomain;
class ZEOGeoPolyFactory;
class ZEOMapOfIntIntToPtr;
class ZEOMapOfIntToPtr;
class ZEOPolyCompactMeshConst;
class ZEOSoftwareConfiguration;

// Makes one mesh, with normals, of all faces of a polyhedral body, shell or lump. It is connected where faces share
// edges.
class ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter {
 public:
  virtual ~ZEOQDPolyMeshFromBodyConverter() = default;

  // With a reference for the caller. E_FAIL for anything but shells or lumps alone.
  virtual HRESULT Run(ZEOPolyCompactMeshConst*& mesh) = 0;

  // How the triangles face against the oriented normals of the shells, 1 or -1. Unless set, those of volumes face out.
  virtual void SetMeshOrientation(short orientation) = 0;

  // Triangles of different faces that lie on each other along an edge are left out, with the points of the edge that
  // only they have.
  virtual void EnableBladeDeletion() = 0;
  virtual int GetNbDeletedBladePoints() const = 0;
  // No for a body without edges at which more than two faces meet; with blade deletion, also without such bars inside
  // faces. Single domains are not looked at: yes.
  virtual unsigned char IsNonManifold() const = 0;

  // Asks for the way back: from vertices of the mesh to the body's vertices, and from bars, the lower vertex first, to
  // its edges. With `boundaryOnly` the maps hold the border of open shells alone; volumes leave them as they are.
  // E_FAIL, and nothing is changed, when a map is missing.
  virtual HRESULT SetCellMaps(unsigned char generate, ZEOMapOfIntToPtr* vertices, ZEOMapOfIntIntToPtr* bars,
                              unsigned char boundaryOnly) = 0;
};

// The caller deletes them. A domain comes with the body that holds it.
ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(
    ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody& body);
ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(
    ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody* body, ZEODomain& domain);
