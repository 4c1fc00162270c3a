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

// The only implementation of the importer. Operators that need more than its setters offer give it a customizer.
class ZEO_OPERATORS_API ZEOQDPolyBodyPrivateImporter : public ZEOQDPolyBodyImporter {
 public:
  // `customizer` may be null. It must outlive the importer.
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

  // Lets new edges and faces refer to the exact line, circle, plane … on which they lie. On by default.
  virtual void SetCanonicalGeoCreationMode(unsigned char created) { _CreatesCanonicalGeometry = created; }
  virtual ZEOVolume* GetImage(ZEOPolyVolume& volume) const;

  ZEOSoftwareConfiguration* GetConfig() const { return _VersioningHelp.GetSoftwareConfiguration(); }
  // Returns null if the result isn't moved.
  const ZEOMathTransformation* GetMatrix() const { return _Position ? &*_Position : nullptr; }

 private:
  friend class ZEOQDPolyBodyFaceImporter;
  friend class ZEOQDPolyBodyPartImporter;
  friend class ZEOQDPolyBodyVolumeImporter;

  // For a new face: its vertex and triangle numbers by those of the polyhedral face, if they differ.
  struct MeshNumbers {
    ZEOMapOfIntToInt vertices, triangles;
  };

  // What became of a polyhedral cell.
  struct Import {
    const ZEOPolyCell* polyCell = nullptr;
    ZEOCell* image = nullptr;  // null if it couldn't be created
    bool isPlaced = false;     // the image is in a domain of the result, or bounds a cell that is
  };

  // The results of a run.
  struct Outcome {
    std::vector<Import> imports;  // by tag of the polyhedral cell
    std::unordered_map<const ZEOPolyFace*, MeshNumbers> meshNumbers;
    int nbDomains[4] = {};              // of the result, by dimension
    bool doSurfacesShareEdges = false;  // an edge is the image of several polyhedral edges

    ZEOSetOfPtr nonWatertightEdges;
    ZEOSetOfPtr edgesOffMeshBoundaries;
    ZEOSetOfPtr nonManifoldFaces;
    ZEOMapOfPtrToInt disconnectedFaces;  // with their number of parts
    ZEOSetOfPtr facesWithMissingEdges;
    ZEOListPtrZEOCell missingEdges;
    ZEORawCollPV facesWithMissingVertices;  // parallel to the next list
    ZEORawCollint missingVertices;          // vertex numbers in the meshes of these faces

    // For a failure or a division, when the cells are removed with the body.
    void ForgetImages();
  };

  // The steps of a run.
  void ApplyCustomizer();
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
  // New vertices with their positions, by the vertex from which they come.
  using NewVertices = std::unordered_map<const ZEOCell*, std::vector<std::pair<ZEOMathPoint, ZEOVertex*>>>;
  ZEOVertex* CreateVertex(const ZEOPolyVertex& polyVertex, NewVertices& made) const;
  void CreateQDEdges();
  ZEOEdge* RetrieveEdgeToReuse(ZEOPolyEdge& polyEdge) const;
  ZEOEdge* CreateEdge(ZEOPolyEdge& polyEdge) const;
  ZEOCurve* GetReferenceCurve(ZEOPolyEdge& polyEdge, const ZEOIPolyCurve& polyCurve, const ZEOIPolyCurve& line) const;
  void CreateQDFaces();
  HRESULT CreateQDVolumes(ZEOQDPolyBodyVolumeImporter& volumes);
  void CleanUnusedCells();

  // Domains. Cells that are in a domain already are left out.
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
  // Marks the cell as placed. Returns false if it was placed before.
  bool Place(const ZEOPolyCell& polyCell) {
    return !std::exchange(_Outcome.imports[polyCell.GetCellTag()].isPlaced, true);
  }
  // Returns the orientation of the polyhedral cell relative to its image, or 2 if it is unknown.
  short RetrieveImportedCellOriVsPolyCell(ZEOCell& image) const;
  // Returns whether the polyhedral body has domains of that dimension: 0 no, 1 yes, 2 unknown.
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
  bool _IsInputReady = false;  // all faces are known to be manifold and connected
  bool _IsVolumicForced = false;
  ZEOListPtrZEOBody _SmartVolumeBodies;

  Outcome _Outcome;
};
