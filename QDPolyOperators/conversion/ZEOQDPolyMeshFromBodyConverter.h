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

// Creates one mesh, with normals, of all faces of a polyhedral body, shell or lump. The mesh is connected where faces
// share edges.
class ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter {
 public:
  virtual ~ZEOQDPolyMeshFromBodyConverter() = default;

  // Returns the mesh with a reference for the caller. Returns E_FAIL unless the source consists only of shells, or only
  // of lumps.
  virtual HRESULT Run(ZEOPolyCompactMeshConst*& mesh) = 0;

  // Sets the orientation of the triangles relative to the oriented normals of the shells, 1 or -1. By default, the
  // triangles of volumes face outwards.
  virtual void SetMeshOrientation(short orientation) = 0;

  // Leaves out triangles of different faces that coincide along an edge (blades), and the points of the edge that only
  // they have.
  virtual void EnableBladeDeletion() = 0;
  virtual int GetNbDeletedBladePoints() const = 0;
  // Returns false for a body without edges where more than two faces meet. With blade deletion, there must be no such
  // bars inside faces either. Single domains aren't examined: returns true.
  virtual unsigned char IsNonManifold() const = 0;

  // Requests maps from vertices of the mesh to the body's vertices, and from bars (lower vertex first) to its edges.
  // With `boundaryOnly`, the maps contain only the border of open shells; for volumes they aren't changed. If a map is
  // missing, returns E_FAIL and changes nothing.
  virtual HRESULT SetCellMaps(unsigned char generate, ZEOMapOfIntToPtr* vertices, ZEOMapOfIntIntToPtr* bars,
                              unsigned char boundaryOnly) = 0;
};

// Create a converter, which the caller deletes. A domain is passed with the body that contains it.
ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(
    ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody& body);
ZEO_OPERATORS_API ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(
    ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody* body, ZEODomain& domain);
