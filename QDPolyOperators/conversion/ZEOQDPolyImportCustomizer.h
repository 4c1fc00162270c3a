#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyVertex;

// Lets the caller of an importer decide which existing cells and geometry to use, and how to orient the result. The
// functions of this base class change nothing.
class ZEO_OPERATORS_API ZEOQDPolyImportCustomizer {
 public:
  // Called once, before all other functions.
  virtual void Initialize() {}

  // Return an existing cell that replaces a new one, or null. Orientations are those of the polyhedral cell relative to
  // it, or 2 if unknown.
  virtual ZEOCell* RetrieveUntouchedCellToReuse(ZEOPolyCell&) const { return nullptr; }
  virtual ZEOVertex* RetrieveUntouchedVertexToReuse(ZEOPolyVertex& polyVertex) const;
  virtual ZEOEdge* RetrieveUntouchedEdgeToReuse(ZEOPolyEdge& polyEdge, short* orientation) const;
  virtual ZEOFace* RetrieveUntouchedFaceToReuse(ZEOPolyFace& polyFace, short* orientation) const;
  virtual unsigned char RetrieveRelativeOrientationForUntouchedCell(ZEOCell& cell, short& orientation) const;

  // Returns the exact curve or surface that the geometry of a new edge or face represents, or null.
  virtual ZEOGeometry* RetrieveGeometryToReference(ZEOPolyCell&) const { return nullptr; }
  // Gets the tangents at the ends of the edge with this polyline, in its direction. Returns false if there are none.
  virtual unsigned char RetrieveTangentsAtEdgeExtremities(ZEOPolyEdge&, ZEOIPolyCurve&, ZEOVertex* /*start*/,
                                                          ZEOVertex* /*end*/, ZEOMathVector& /*startTangent*/,
                                                          ZEOMathVector& /*endTangent*/) const {
    return 0;
  }

  // Returns the first vertex from which this one comes.
  virtual const ZEOCell* RetrieveOriginalVertex(const ZEOPolyVertex&) const { return nullptr; }
  // Returns whether the edges have a common source.
  virtual bool HaveCommonSource(const ZEOPolyEdge&, const ZEOPolyEdge&) const { return false; }

  // Return whether the result may share the meshes of faces and the polylines of wires instead of copying them.
  virtual unsigned char DisableCopyOfPolySurfaces() const { return 0; }
  virtual unsigned char DisableCopyOfPolyLines() const { return 0; }

  // Returns whether closed shells have to become volumes, even if nothing else says so. `bodies`, which may be null,
  // receives the bodies whose shells, volumes and lumps may be reused.
  virtual unsigned char ForceToImportAVolumicBody(ZEOListPtrZEOBody* bodies) const;
  // Gets the orientation of shells of volumes relative to the triangles: 1 or -1, or 2 if it is left open.
  virtual void GetMatterOrientationForMeshesBoundingVolumes(short& orientation) const { orientation = 2; }
  // May change the preset orientation of free shells relative to the triangles, and of wires relative to their edges.
  virtual void UpdateSurfacicShellOrientationVsMesh(short&) const {}
  virtual void UpdateWireOrientationVsPolyEdge(short&) const {}

  // Returns the records of the operands, of type ZEOQDPolyOperBodyJournal. If only parts of the operands were in the
  // run, the result shares the rest with them.
  virtual const ZEORawCollPV* GetOperandJournals() const { return nullptr; }
  // Returns whether an edge or vertex exists only because the excerpt of a face ends there. It becomes no cell.
  virtual bool IsEndOfExcerpt(const ZEOPolyCell&) const { return false; }

  // Returns whether to keep everything that can be imported, even if something is wrong.
  virtual unsigned char ForceImportWithoutFailure() const { return 0; }

 protected:
  ZEOQDPolyImportCustomizer() = default;
  virtual ~ZEOQDPolyImportCustomizer();

 private:
  void RetrieveOrientation(ZEOCell* cell, short* orientation) const;
};
