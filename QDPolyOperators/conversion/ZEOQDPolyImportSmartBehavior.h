#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"

class ZEOPolyFace;
class ZEOQDPolyOperBodyJournal;

// Lets an importer keep what an operation left unchanged. The journals of the operands show which cells of the result
// are cells of an operand, which exact geometry they represent, and from what its edges come.
class ZEO_OPERATORS_API ZEOQDPolyImportSmartBehavior : public ZEOQDPolyImportCustomizer {
 public:
  // `operandJournals` are of type ZEOQDPolyOperBodyJournal, and must outlive this object.
  explicit ZEOQDPolyImportSmartBehavior(const ZEORawCollPV& operandJournals);
  ~ZEOQDPolyImportSmartBehavior() override;

  // Sets the bodies whose shells, volumes and lumps may be reused.
  void SetBodiesForSmartVolumeManagement(const ZEOListPtrZEOBody& bodies) { _SmartVolumeBodies = bodies; }
  // From level 2 on, cells that an operand has changed are created again; from level 3 on, also cells with several
  // sources.
  void SetSmartLevel(int level) { _SmartLevel = level; }
  // 2 (the default) leaves the choice to the importer.
  void SetSurfacicShellOrientationVsMesh(short orientation) { _SurfacicShellOrientationVsMesh = orientation; }
  void SetWireOrientationVsPolyEdge(short orientation) { _WireOrientationVsPolyEdge = orientation; }
  // Sets whether domains of dimension 0 to 3 are wanted.
  void SetDomainDimSpecification(const unsigned char wanted[4]);
  void EnableWithoutFailureMode() { _WithoutFailure = true; }

  void Initialize() override;
  ZEOCell* RetrieveUntouchedCellToReuse(ZEOPolyCell& polyCell) const override;
  unsigned char RetrieveRelativeOrientationForUntouchedCell(ZEOCell& cell, short& orientation) const override;
  ZEOGeometry* RetrieveGeometryToReference(ZEOPolyCell& polyCell) const override;
  unsigned char RetrieveTangentsAtEdgeExtremities(ZEOPolyEdge& polyEdge, ZEOIPolyCurve& curve, ZEOVertex* start,
                                                  ZEOVertex* end, ZEOMathVector& startTangent,
                                                  ZEOMathVector& endTangent) const override;
  const ZEOCell* RetrieveOriginalVertex(const ZEOPolyVertex& polyVertex) const override;
  bool HaveCommonSource(const ZEOPolyEdge& one, const ZEOPolyEdge& other) const override;
  unsigned char DisableCopyOfPolySurfaces() const override { return 1; }
  unsigned char DisableCopyOfPolyLines() const override { return 1; }
  unsigned char ForceToImportAVolumicBody(ZEOListPtrZEOBody* bodies) const override;
  void GetMatterOrientationForMeshesBoundingVolumes(short& orientation) const override { orientation = -1; }
  void UpdateSurfacicShellOrientationVsMesh(short& orientation) const override;
  void UpdateWireOrientationVsPolyEdge(short& orientation) const override;
  unsigned char ForceImportWithoutFailure() const override { return _WithoutFailure; }
  const ZEORawCollPV* GetOperandJournals() const override { return &_OperandJournals; }
  bool IsEndOfExcerpt(const ZEOPolyCell& polyCell) const override;

  // Data for the importer, in parallel lists. Lists of different lengths are refused.
  // Sets the cells of the operands that can be reused, each with the orientation of the polyhedral cell relative to it.
  // From smart level 2 on, cells that are also in `touched` are created again, and so are the cells that they bound.
  HRESULT AssociatePolyCellsToExistingCells(const ZEORawCollPV& polyCells, const ZEOListPtrZEOCell& cells,
                                            const ZEORawCollint& orientations, const ZEORawCollPV& touched);
  HRESULT AssociatePolyCellsToGeometries(const ZEORawCollPV& polyCells, const ZEOListPtrZEOGeometry& geometries);
  // An edge that comes from several cells has no original.
  HRESULT AssociatePolyEdgesToOriginalCells(const ZEORawCollPV& polyEdges, const ZEOListPtrZEOCell& cells);

 private:
  void ForgetUntouchedCells();
  void Drop(int dimension, const void* polyCell);
  void DropIncompleteCells();
  bool HasSameCells(const ZEOPolyFace& polyFace, const ZEOFace& face) const;
  bool IsOutsideExcerpt(const ZEOCell& edge, const ZEOFace& face) const;

  const ZEORawCollPV _OperandJournals;
  std::vector<const ZEOQDPolyOperBodyJournal*> _JournalsOfParts;  // of operands that were in the run only in part
  ZEOListPtrZEOBody _SmartVolumeBodies;
  int _SmartLevel = 1;
  short _SurfacicShellOrientationVsMesh = 2;
  short _WireOrientationVsPolyEdge = 2;
  bool _IsDimensionWanted[4] = {};
  bool _WithoutFailure = false;

  ZEOMapOfPtrToPtr _UntouchedCells[3];     // by dimension: polyhedral cell → existing cell, null for several
  ZEOMapOfPtrToInt _RelativeOrientations;  // existing cell → orientation of the polyhedral cell relative to it, 1 or -1
  ZEOMapOfPtrToPtr _OriginalCells;         // polyhedral edge → cell from which it comes, null for several
  ZEOMapOfPtrToPtr _GeometriesToReference;  // polyhedral face or edge → exact surface or curve
};
