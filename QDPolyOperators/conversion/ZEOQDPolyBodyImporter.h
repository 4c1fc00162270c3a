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

// Converts a polyhedral body into a ZEOBody, with one cell for each of its cells, and records which cells correspond.
// Create it, set its options, run it once, query it, delete it. The factory owns the result.
//
//   const std::unique_ptr<ZEOQDPolyBodyImporter> importer(ZEOCreateQDPolyBodyImporter(factory, config, polyBody));
//   ZEOBody* body = nullptr;
//   if (!importer || importer->Run(body) < 0) return E_FAIL;
//   ZEOFace* face = importer->GetImage(*polyFace);
class ZEO_OPERATORS_API ZEOQDPolyBodyImporter : public ZEOPQDPolyBodyImporter {
 public:
  // Sets the orientation of free shells relative to the triangles: -1 (the default) or 1. Other values are ignored.
  virtual void SetSurfacicBodyOrientationVsMesh(short orientation) = 0;
  // Moves the result. Null removes the transformation. The run fails if the transformation flattens the body, or moves
  // it out of the model's range.
  virtual void SetMatrixPosition(const ZEOMathTransformation* transformation) = 0;
  // Keeps for each face the maps from the vertices and triangles of the polyhedral face's mesh to those of the new one.
  virtual void SetMeshMappingKnowledge(unsigned char vertexMaps, unsigned char triangleMaps) = 0;
  // Allows the importer to divide a result that is one heavy face or one edge, as it does at the newest version levels.
  // Allowed by default. The cells of a divided result are images of no polyhedral cell.
  virtual void AuthorizeSegmentationGrid(unsigned char authorized) = 0;

  HRESULT Run(ZEOBody*& result) override = 0;

  // Return the number of domains in the result, by dimension or by kind; -1 if the dimension isn't 0 to 3. `asExpected`
  // receives whether this agrees with the attributes of the polyhedral body.
  virtual int GetNbImportedHighLevelDomains(int dimension, unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedVerticesInSpace(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedWires(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedSurfaces(unsigned char* asExpected = nullptr) const = 0;
  virtual int GetNbImportedVolumes(unsigned char* asExpected = nullptr) const = 0;

  // Get the cells that couldn't be imported properly, in parallel lists. Return whether there are any. All lists but
  // the first may be null, and the images in them may be null, too.
  virtual unsigned char GetNonWatertightPolyEdges(ZEORawCollPV& edges, ZEOListPtrZEOCell* images = nullptr) const = 0;
  virtual unsigned char GetPolyFacesWithNonManifoldMesh(ZEORawCollPV& faces) const = 0;
  virtual unsigned char GetDisconnectedPolyFaces(ZEORawCollPV& faces, ZEORawCollint* nbComponents = nullptr,
                                                 ZEOListPtrZEOCell* images = nullptr) const = 0;
  // `missingEdges` receives the edges that were created where a border had none, for all faces together.
  virtual unsigned char GetPolyFacesWithMissingEdges(ZEORawCollPV& faces, ZEOListPtrZEOCell* images = nullptr,
                                                     ZEOListPtrZEOCell* missingEdges = nullptr) const = 0;
  // Gets faces whose border passes a mesh vertex twice although no edge ends there. There is one entry for each such
  // vertex.
  virtual unsigned char GetPolyFacesWithMissingNonManifoldVertices(ZEORawCollPV& faces,
                                                                   ZEORawCollint& vertexIndexes) const = 0;
  virtual unsigned char GetPolyEdgesNonLyingOnMeshBoundaries(ZEORawCollPV& edges,
                                                             ZEOListPtrZEOCell* images = nullptr) const = 0;

  // Return the cell made for a polyhedral cell, or null. `orientation` is that of the polyhedral cell relative to its
  // image, or 2 if there is none. The first function also gets the image's mesh, and returns null without one. The maps
  // lead from the numbers of the polyhedral face's vertices and triangles to those of the image; they are empty if all
  // numbers are the same.
  virtual ZEOFace* GetImage(ZEOPolyFace& face, const ZEOIPolyMesh*& mesh, ZEOMapOfIntToInt* vertexMap,
                            ZEOMapOfIntToInt* triangleMap) const = 0;
  virtual ZEOCell* GetImage(ZEOPolyCell* cell, short* orientation = nullptr) const = 0;
  virtual ZEOFace* GetImage(ZEOPolyFace& face, short* orientation = nullptr) const = 0;
  virtual ZEOEdge* GetImage(ZEOPolyEdge& edge, short* orientation = nullptr) const = 0;
  virtual ZEOVertex* GetImage(ZEOPolyVertex& vertex) const = 0;

  // Sets the freeze mode of the operators that the importer uses.
  virtual void SetFreezeMode(unsigned char freezeMode) = 0;
};

// Returns null without a polyhedral body or factory.
ZEO_OPERATORS_API ZEOQDPolyBodyImporter* ZEOCreateQDPolyBodyImporter(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration,
                                                                     ZEOPolyBody* body);
