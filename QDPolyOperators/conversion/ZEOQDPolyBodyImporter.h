#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

class ZEOIPolyMesh;
class ZEOMapOfIntToInt;
class ZEOMathTransformation;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;

// Makes a body of a polyhedral body, with one cell for each of its cells, and tells which cell stands for which.
// Create, set, run once, ask, delete. The result belongs to the factory.
//
//   const std::unique_ptr<ZEOQDPolyBodyImporter> importer(ZEOCreateQDPolyBodyImporter(factory, config, polyBody));
//   ZEOBody* body = nullptr;
//   if (!importer || importer->Run(body) < 0) return E_FAIL;
//   ZEOFace* face = importer->GetImage(*polyFace);
class ZEO_OPERATORS_API ZEOQDPolyBodyImporter : public ZEOPQDPolyBodyImporter {
 public:
  // How free shells face against the triangles: -1, the default, or 1. Other values change nothing.
  virtual void SetSurfacicBodyOrientationVsMesh(short orientation) = 0;
  // Moves the result. Null takes the transformation away. One that would flatten the body, or take it beyond all
  // bounds, makes the run fail.
  virtual void SetMatrixPosition(const ZEOMathTransformation* transformation) = 0;
  // Keeps for each face which vertices and triangles of its mesh come from where.
  virtual void SetMeshMappingKnowledge(unsigned char vertexMaps, unsigned char triangleMaps) = 0;
  // Allows to divide a result of one heavy face or one edge, which the newest levels ask for; allowed at first. The
  // cells of a divided one are images of nothing.
  virtual void AuthorizeSegmentationGrid(unsigned char authorized) = 0;

  HRESULT Run(ZEOBody*& result) override = 0;

  // How many domains of that dimension there are in the result, by kind or with any dimension; -1 for others than 0 to
  // 3. The flag tells whether the attributes of the polyhedral body let expect it.
  virtual int GetNbImportedHighLevelDomains(int dimension, unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedVerticesInSpace(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedWires(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedSurfaces(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedVolumes(unsigned char* asExpected = nullptr) const = 0;

  // What could not be imported cleanly: yes when there is something. The lists run parallel; all but the first may be
  // null, and images may be null.
  virtual unsigned char GetNonWatertightPolyEdges(ZEORawCollPV& edges, ZEOListPtrZEOCell* images = nullptr) const = 0;
  virtual unsigned char GetPolyFacesWithNonManifoldMesh(ZEORawCollPV& faces) const = 0;
  virtual unsigned char GetDisconnectedPolyFaces(ZEORawCollPV& faces, ZEORawCollint* nbComponents = nullptr,
                                                 ZEOListPtrZEOCell* images = nullptr) const = 0;
  // The missing edges are those that were made where a border had none, of all faces.
  virtual unsigned char GetPolyFacesWithMissingEdges(ZEORawCollPV& faces, ZEOListPtrZEOCell* images = nullptr,
                                                     ZEOListPtrZEOCell* missingEdges = nullptr) const = 0;
  // The border of a face passes a mesh vertex twice, and no edge ends there. Once for each such vertex.
  virtual unsigned char GetPolyFacesWithMissingNonManifoldVertices(ZEORawCollPV& faces,
                                                                   ZEORawCollint& vertexIndexes) const = 0;
  virtual unsigned char GetPolyEdgesNonLyingOnMeshBoundaries(ZEORawCollPV& edges,
                                                             ZEOListPtrZEOCell* images = nullptr) const = 0;

  // The cell made for a polyhedral cell, null when there is none. The orientation is that of the polyhedral cell
  // against its image, 2 when there is none.
  // The first form also gives the image's mesh, without which there is no answer, and the numbers of its vertices and
  // triangles by those of the polyhedral face. Maps stay empty when all numbers are the same.
  virtual ZEOFace* GetImage(ZEOPolyFace& face, const ZEOIPolyMesh*& mesh, ZEOMapOfIntToInt* vertexMap,
                            ZEOMapOfIntToInt* triangleMap) const = 0;
  virtual ZEOCell* GetImage(ZEOPolyCell* cell, short* orientation = nullptr) const = 0;
  virtual ZEOFace* GetImage(ZEOPolyFace& face, short* orientation = nullptr) const = 0;
  virtual ZEOEdge* GetImage(ZEOPolyEdge& edge, short* orientation = nullptr) const = 0;
  virtual ZEOVertex* GetImage(ZEOPolyVertex& vertex) const = 0;

  // Given to the operators that take part.
  virtual void SetFreezeMode(unsigned char freezeMode) = 0;
};

// Null without polyhedral body or factory.
ZEO_OPERATORS_API ZEOQDPolyBodyImporter* ZEOCreateQDPolyBodyImporter(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration,
                                                                     ZEOPolyBody* body);
