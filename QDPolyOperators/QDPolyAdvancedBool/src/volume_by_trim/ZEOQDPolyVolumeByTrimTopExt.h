#pragma once

#include <array>
#include <memory>
#include <optional>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyTrimVolumeMinimization;

// Trims the shell and its extension by each other, fills what they enclose with matter, and may reduce the volume.
class ZEOQDPolyVolumeByTrimTopExt : public ZEOQDPolyVolumeStepsTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyVolumeByTrimTopExt, "PolyVolumeByTrim")

  // The body from which a face of the result comes. New faces count as faces of the body to join.
  enum Category { Shell, Extension, Joined, Stopper };
  static constexpr int Unknown = -1;

  struct Options {
    ZEOBody* bodyToJoin = nullptr;
    bool keepsVolumesFromExtension = false;
    bool ignoresUnconnectedLumps = false;

    int minimizationLevel;  // see SetConnectingShape
    bool hasDraft = false;  // given with the connecting shape
    bool isDraftPositive;
    ZEOMathDirection draftDirection;
    std::array<double, 2> draftAngles{};
    std::optional<double> minLength;

    ZEOBody* stopper = nullptr;
    double anchoringLength = 0.0;
    ZEOListPtrZEODomain stopperDomains;
    ZEORawColldouble anchoringLengths;
  };
  Options options;

  // The lists of result cells that the caller has requested. They belong to the caller or to the operator.
  struct FaceRequest {
    bool ownsLists = false;
    std::shared_ptr<ZEOListPtrZEOCell> originFaces, resultFaces;
    std::shared_ptr<ZEORawCollint> orientations;
  };
  struct EdgeRequest {
    bool ownsLists = false;
    std::shared_ptr<ZEOListPtrZEOCell> origins1, origins2, resultEdges;
    std::shared_ptr<ZEORawCollint> orientations;
  };
  std::array<FaceRequest, 3> faceRequests;  // by category
  std::array<EdgeRequest, 6> edgeRequests;
  static constexpr Category EdgePairs[6][2] = {{Shell, Extension},  {Shell, Joined}, {Extension, Shell},
                                               {Extension, Joined}, {Joined, Shell}, {Joined, Extension}};

  ZEOQDPolyVolumeByTrimTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& shellBody1,
                              ZEOBody& shellBody2, short side1, short side2);

  // Returns `Unknown` for a body that isn't one of the first three.
  int GetCategoryOf(const ZEOBody& body) const;

  void Clear() override;
  void ManageVersioning() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 7; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  // Faces of the result with the faces from which they come, null for new ones, and their orientations in the shell.
  struct CategoryFaces {
    ZEOListPtrZEOCell faces, origins;
    ZEORawCollint orientations;
    ZEOMapOfPtrToInt positions;  // in these lists

    void Append(ZEOCell& face, ZEOCell* origin, int orientation);
    void Append(const CategoryFaces& others);
    ZEOMathVector GetAreaVector() const;
  };
  using Classes = std::array<CategoryFaces, 4>;
  // The domains of a trimmed shell that can't become volumes.
  struct Rejected {
    ZEOListPtrZEODomain dropped;
    ZEOListPtrZEODomain unclosed;  // they touch the extension
  };

  // The faces of the first shell that the source may meet, with their orientations, and the other faces.
  struct NearFaces {
    ZEOQDPolyOrientedCells faces;
    ZEOListPtrZEOGeometry others;
  };

  void SetDefaultDraft();

  // The run
  int RunSteps() override;
  HRESULT BuildVolume();
  HRESULT EncloseVolume(ZEOBody& source);
  HRESULT FillShells(ZEOBody& closed);
  void ReplaceResult(ZEOBody* body);
  void Minimize(ZEOQDPolyTrimVolumeMinimization& engine, double start, double end);
  void MinimizeAlongDraft();
  void MinimizeAgainstStopper();
  ZEOMathDirection GetDraftBesideStopper() const;
  HRESULT RemoveStopper();
  void KeepConnectedLumps(ZEOBody& body);
  void FillResultFaces(int category);
  void FillResultEdges(int request);
  void AddResultEdges(const CategoryFaces& faces, Category other, bool isTurned, const EdgeRequest& request) const;

  // Where cells come from
  int LocateInMap(const ZEOCell& cell, int notFound) const;
  ZEOCell* FindOriginInBody(int category, ZEOCell& cell) const;
  void ClassifyResultFaces(const ZEOBody* body = nullptr, Rejected* rejected = nullptr);
  bool ClassifyFace(ZEOCell& face, int orientation, Classes& classes);

  // From the shells to closed ones
  ZEOBody* JoinTwoBodies(ZEOBody& first, ZEOBody& second, double start, double end);
  HRESULT MakeClosedShells(ZEOBody& source, ZEOBody*& closed);
  bool TakeFastPath(ZEOBody& source, ZEOBody*& closed);
  NearFaces FindFacesNear(const ZEOBody& source) const;
  ZEOBody* TrimShells(ZEOBody& source);
  bool CheckTrimTooShort(ZEOBody& trimmed, const ZEOKVXJournalList& journal, ZEOListPtrZEOCell& gap);
  HRESULT TrimWithFallback(ZEOBody& source, ZEOBody*& trimmed);
  ZEOBody* SplitShell(ZEOBody& shell, ZEOBody& splitter, short side);
  ZEOBody* CheckSplitDomains(ZEOBody& split);
  HRESULT CheckClosedShells(ZEOBody& shell);
  HRESULT FailWhereShellEnds(const ZEOBody& source);
  HRESULT FailWithOpenShells(ZEOBody& shell, const ZEOListPtrZEODomain& open);
  // Where shell and source nearly coincide
  bool IsDoubtful(const ZEOBody& source);
  bool IsThin();
  bool CombineVolume(ZEOBody& source, const ZEOKVXJournalList& journalOfSource);
  bool IsWrong(ZEOBody& source);
  bool IsInside(ZEOBody& extension);
  bool IsApart(const ZEOBody& body, ZEOBody& shells, short side) const;
  bool TakeVolume(ZEOQDPolySubOperatorBase& combine, const ZEOBody& source, const ZEOBody& tool,
                  const ZEOKVXJournalList& journalOfSource);

  void FailWithDiagnosis(const char* id, const ZEOListPtrZEOBody& first, const ZEOListPtrZEOBody& second);

  ZEOBody& _ShellBody1;
  ZEOBody& _ShellBody2;
  short _SidesToKeep[2];
  bool _ReversesSlope = false;

  // The state of the run.
  ZEOBody* _Shell = &_ShellBody1;         // the part of the first shell that is trimmed
  bool _HasOpenShells = false;            // among those that were dropped
  ZEORef<ZEOKVXJournalList> _RunJournal;  // from the input bodies to the latest step
  ZEOBody* _Volume = nullptr;             // the result so far
  Classes _Classes;                       // its faces; all empty until they are needed
  ZEOListPtrZEOCell _NewFaces;            // its new faces
};
