#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyVertex;

// What an importer asks its caller: which cells and geometry that exist already to use, and how to orient the result.
// These answers change nothing.
class ZEO_OPERATORS_API ZEOQDPolyImportCustomizer {
 public:
  // Called once, before all others.
  virtual void Initialize() {}

  // An existing cell that takes the place of a new one. Orientations are those of the polyhedral cell against it, 2
  // when not known.
  virtual ZEOCell* RetrieveUntouchedCellToReuse(ZEOPolyCell&) const { return nullptr; }
  virtual ZEOVertex* RetrieveUntouchedVertexToReuse(ZEOPolyVertex& polyVertex) const;
  virtual ZEOEdge* RetrieveUntouchedEdgeToReuse(ZEOPolyEdge& polyEdge, short* orientation) const;
  virtual ZEOFace* RetrieveUntouchedFaceToReuse(ZEOPolyFace& polyFace, short* orientation) const;
  virtual unsigned char RetrieveRelativeOrientationForUntouchedCell(ZEOCell& cell, short& orientation) const;

  // The exact curve or surface for which the geometry of a new edge or face stands.
  virtual ZEOGeometry* RetrieveGeometryToReference(ZEOPolyCell&) const { return nullptr; }
  // Of the edge whose polyline this is, along it. No when there are none.
  virtual unsigned char RetrieveTangentsAtEdgeExtremities(ZEOPolyEdge&, ZEOIPolyCurve&, ZEOVertex* /*start*/,
                                                          ZEOVertex* /*end*/, ZEOMathVector& /*startTangent*/,
                                                          ZEOMathVector& /*endTangent*/) const {
    return 0;
  }

  // The first vertex from which this one comes.
  virtual const ZEOCell* RetrieveOriginalVertex(const ZEOPolyVertex&) const { return nullptr; }
  // Whether the edges have a source in common.
  virtual bool HaveCommonSource(const ZEOPolyEdge&, const ZEOPolyEdge&) const { return false; }

  // Lets the result share the meshes of faces and the polylines of wires.
  virtual unsigned char DisableCopyOfPolySurfaces() const { return 0; }
  virtual unsigned char DisableCopyOfPolyLines() const { return 0; }

  // Closed shells are to become volumes, even if nothing else says so. The list, if any, receives the bodies whose
  // shells, volumes and lumps may be used again.
  virtual unsigned char ForceToImportAVolumicBody(ZEOListPtrZEOBody* bodies) const;
  // How shells of volumes face against the triangles: 1 or -1, else 2.
  virtual void GetMatterOrientationForMeshesBoundingVolumes(short& orientation) const { orientation = 2; }
  // The same for free shells, and for wires against their edges. Preset.
  virtual void UpdateSurfacicShellOrientationVsMesh(short&) const {}
  virtual void UpdateWireOrientationVsPolyEdge(short&) const {}

  // The records of the operands, ZEOQDPolyOperBodyJournal: a result of parts shares what is missing in it.
  virtual const ZEORawCollPV* GetOperandJournals() const { return nullptr; }
  // Whether an edge or vertex only stands where the excerpt of a face ends. It becomes no cell.
  virtual bool IsEndOfExcerpt(const ZEOPolyCell&) const { return false; }

  // What can be imported is kept, even if something is wrong.
  virtual unsigned char ForceImportWithoutFailure() const { return 0; }

 protected:
  ZEOQDPolyImportCustomizer() = default;
  virtual ~ZEOQDPolyImportCustomizer();

 private:
  void RetrieveOrientation(ZEOCell* cell, short* orientation) const;
};
