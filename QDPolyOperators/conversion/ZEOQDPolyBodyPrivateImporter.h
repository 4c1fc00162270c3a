#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyCanonicalToolKit.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "conversion/ZEOQDPolyBodyImporter.h"

class ZEOPolyVolume;
class ZEOQDPolyImportCustomizer;

// The one importer. Operators that have more to say than its setters allow give it a customizer.
class ZEO_OPERATORS_API ZEOQDPolyBodyPrivateImporter : public ZEOQDPolyBodyImporter {
 public:
  // The customizer may be null; it must outlive the importer.
  ZEOQDPolyBodyPrivateImporter(ZEOPolyBody& body, ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                               ZEOQDPolyImportCustomizer* customizer, unsigned char freezeMode);
  ~ZEOQDPolyBodyPrivateImporter() override;

  void SetSurfacicBodyOrientationVsMesh(short orientation) override;
  void SetMatrixPosition(const ZEOMathTransformation* transformation) override;
  void SetMeshMappingKnowledge(unsigned char vertexMaps, unsigned char triangleMaps) override;
  void AuthorizeSegmentationGrid(unsigned char authorized) override;
  HRESULT Run(ZEOBody*& result) override;
  int GetNbImportedHighLevelDomains(int dimension, unsigned char* asExpected = nullptr) const override;
  int GetNbImportedVerticesInSpace(unsigned char* asExpected = nullptr) const override;
  int GetNbImportedWires(unsigned char* asExpected = nullptr) const override;
  int GetNbImportedSurfaces(unsigned char* asExpected = nullptr) const override;
  int GetNbImportedVolumes(unsigned char* asExpected = nullptr) const override;
  unsigned char GetNonWatertightPolyEdges(ZEORawCollPV& edges, ZEOListPtrZEOCell* images = nullptr) const override;
  unsigned char GetPolyFacesWithNonManifoldMesh(ZEORawCollPV& faces) const override;
  unsigned char GetDisconnectedPolyFaces(ZEORawCollPV& faces, ZEORawCollint* nbComponents = nullptr,
                                         ZEOListPtrZEOCell* images = nullptr) const override;
  unsigned char GetPolyFacesWithMissingEdges(ZEORawCollPV& faces, ZEOListPtrZEOCell* images = nullptr,
                                             ZEOListPtrZEOCell* missingEdges = nullptr) const override;
  unsigned char GetPolyFacesWithMissingNonManifoldVertices(ZEORawCollPV& faces,
                                                           ZEORawCollint& vertexIndexes) const override;
  unsigned char GetPolyEdgesNonLyingOnMeshBoundaries(ZEORawCollPV& edges,
                                                     ZEOListPtrZEOCell* images = nullptr) const override;
  ZEOFace* GetImage(ZEOPolyFace& face, const ZEOIPolyMesh*& mesh, ZEOMapOfIntToInt* vertexMap,
                    ZEOMapOfIntToInt* triangleMap) const override;
  ZEOCell* GetImage(ZEOPolyCell* cell, short* orientation = nullptr) const override;
  ZEOFace* GetImage(ZEOPolyFace& face, short* orientation = nullptr) const override;
  ZEOEdge* GetImage(ZEOPolyEdge& edge, short* orientation = nullptr) const override;
  ZEOVertex* GetImage(ZEOPolyVertex& vertex) const override;
  void SetFreezeMode(unsigned char freezeMode) override;

  // Lets new edges and faces refer to the exact line, circle, plane … on which they lie, as at first.
  virtual void SetCanonicalGeoCreationMode(unsigned char created);
  virtual ZEOVolume* GetImage(ZEOPolyVolume& volume) const;
};
