#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyCanonicalToolKit.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "conversion/ZEOQDPolyBodyImporter.h"

class ZEOQDPolyBodyVolumeImporter;
class ZEOQDPolyImportCustomizer;
class ZEOTopObject;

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
  void AuthorizeSegmentationGrid(unsigned char authorized) override { _MayDivide = authorized; }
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
  void SetFreezeMode(unsigned char freezeMode) override { _FreezeMode = freezeMode; }

  // Lets new edges and faces refer to the exact line, circle, plane … on which they lie, as at first.
  virtual void SetCanonicalGeoCreationMode(unsigned char created) { _CreatesCanonicalGeometry = created; }
  virtual ZEOVolume* GetImage(ZEOPolyVolume& volume) const;

  ZEOSoftwareConfiguration* GetConfig() const { return _VersioningHelp.GetSoftwareConfiguration(); }
  // Null when the result stays in place.
  const ZEOMathTransformation* GetMatrix() const { return _Position ? &*_Position : nullptr; }

 private:
  friend class ZEOQDPolyBodyFaceImporter;
  friend class ZEOQDPolyBodyPartImporter;
  friend class ZEOQDPolyBodyVolumeImporter;

  // Of a new face by those of the polyhedral one, where they differ.
  struct MeshNumbers {
    ZEOMapOfIntToInt vertices, triangles;
  };

  // What became of a polyhedral cell.
  struct Import {
    const ZEOPolyCell* polyCell = nullptr;
    ZEOCell* image = nullptr;  // null when it could not be made
    bool isPlaced = false;     // The image stands in a domain of the result, or bounds a cell that does.
  };

  // What a run made and found out.
  struct Outcome {
    std::vector<Import> imports;  // by the tags of the polyhedral cells
    std::unordered_map<const ZEOPolyFace*, MeshNumbers> meshNumbers;
    int nbDomains[4] = {};              // of the result, by dimension
    bool doSurfacesShareEdges = false;  // An edge is the image of several.

    ZEOSetOfPtr nonWatertightEdges;
    ZEOSetOfPtr edgesOffMeshBoundaries;
    ZEOSetOfPtr nonManifoldFaces;
    ZEOMapOfPtrToInt disconnectedFaces;  // with the number of parts
    ZEOSetOfPtr facesWithMissingEdges;
    ZEOListPtrZEOCell missingEdges;
    ZEORawCollPV facesWithMissingVertices;  // parallel to:
    ZEORawCollint missingVertices;          // numbers in their meshes

    // When the cells go with the body, after a failure or a division.
    void ForgetImages();
  };

  // The steps of a run.
  void AskCustomizer();
  std::optional<bool> IsInputReady() const;
  bool IsDivisionAskedFor() const;
  ZEOBody* Divide(ZEOBody& body);
  HRESULT Build(ZEOBody& body);
  void CountDomains(const ZEOBody& body);
  HRESULT FillShells(ZEOBody& shells, ZEOBody*& filled) const;
  HRESULT GetFullDomains(const ZEOBody& shells, ZEOListPtrZEODomain& fullDomains) const;
  bool IsWithinReach(const ZEOBody& body) const;
  HRESULT CheckResult(ZEOBody& body) const;
  HRESULT ComputeGlobalDiagnosis() const;
  HRESULT Capture(const char* name, HRESULT status) const;

  // Cells.
  void CreateQDVertices();
  // By the vertex from which they come, with their places.
  using NewVertices = std::unordered_map<const ZEOCell*, std::vector<std::pair<ZEOMathPoint, ZEOVertex*>>>;
  ZEOVertex* CreateVertex(const ZEOPolyVertex& polyVertex, NewVertices& made) const;
  void CreateQDEdges();
  ZEOEdge* RetrieveEdgeToReuse(ZEOPolyEdge& polyEdge) const;
  ZEOEdge* CreateEdge(ZEOPolyEdge& polyEdge) const;
  ZEOCurve* GetReferenceCurve(ZEOPolyEdge& polyEdge, const ZEOIPolyCurve& polyCurve, const ZEOIPolyCurve& line) const;
  void CreateQDFaces();
  HRESULT CreateQDVolumes(ZEOQDPolyBodyVolumeImporter& volumes);
  void CleanUnusedCells();

  // Domains. Cells that stand somewhere already are left out.
  HRESULT CreateQDLumps(ZEOBody& body);
  HRESULT CreateQDShells(ZEOBody& body);
  void CreateQDWires(ZEOBody& body);
  void CreateQDWiresInTopObject(ZEOTopObject& holder, const std::vector<ZEOPolyEdge*>& polyEdges);
  void CreateQDVerticesInDomain(ZEOBody& body);
  void AddLoneVertex(ZEOTopObject& holder, ZEOPolyVertex& polyVertex);
  HRESULT CreateDomains(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations,
                        ZEOListPtrZEODomain& domains) const;
  void UpdatePolyFaceInfoInDomain(ZEOPolyFace& polyFace);

  bool IsPartOfSheet() const { return _PolyBody->IsPart() && !ExpectsVolumes(); }
  bool IsEndOfExcerpt(const ZEOPolyCell& polyCell) const;
  HRESULT FailUnlessTolerated() const { return _IsWithoutFailure ? S_OK : E_FAIL; }
  void SetImage(const ZEOPolyCell& polyCell, ZEOCell* image);
  bool IsPlaced(const ZEOPolyCell& polyCell) const { return _Outcome.imports[polyCell.GetCellTag()].isPlaced; }
  // No when it was placed before.
  bool Place(const ZEOPolyCell& polyCell) {
    return !std::exchange(_Outcome.imports[polyCell.GetCellTag()].isPlaced, true);
  }
  // Of the polyhedral cell against its image; 2 when it is not known.
  short RetrieveImportedCellOriVsPolyCell(ZEOCell& image) const;
  // Does the polyhedral body hold domains of that dimension? 0 no, 1 yes, 2 not known.
  int GetDomainAttribute(int dimension) const;
  bool ExpectsVolumes() const { return _IsVolumicForced || GetDomainAttribute(3) == 1; }

  const ZEORef<ZEOPolyBody> _PolyBody;
  ZEOGeoPolyFactory& _Factory;
  ZEOQDPolyVersioningHelp _VersioningHelp;
  ZEOQDPolyImportCustomizer* const _Customizer;
  ZEOQDPolyBasicToolKit _BasicToolKit;
  ZEOQDPolyCanonicalToolKit _CanonicalToolKit;

  // Set by the caller.
  std::optional<ZEOMathTransformation> _Position;
  unsigned char _FreezeMode;
  bool _CreatesCanonicalGeometry = true;
  bool _KeepsVertexMaps = false, _KeepsTriangleMaps = false;
  bool _MayDivide = true;
  short _ShellOrientationVsMesh = -1;

  // Set by the customizer.
  short _WireOrientationVsPolyEdge = 1;
  short _MatterOrientationVsMesh = 2;
  bool _SharesMeshes = false, _SharesPolylines = false;
  bool _IsWithoutFailure = false;
  bool _IsInputReady = false;  // Then all faces are known to be manifold, and each hangs together.
  bool _IsVolumicForced = false;
  ZEOListPtrZEOBody _SmartVolumeBodies;

  Outcome _Outcome;
};
