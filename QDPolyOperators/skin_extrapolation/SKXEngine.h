#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "framework/ZEOQDPolyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "skin_extrapolation/SKXDrawable.h"

// Where the skin goes on at a vertex of its border.
enum CompDirextType_t {
  CompDirextType_UNK = 0,
  // Straight across the border: the mean perpendicular of the border in the skin.
  CompDirextType_AVERAGELPERPEND = 1,
  // Along the line in which the faces on both sides go on, else across the border.
  CompDirextType_LINEINTERNORMAL = 2,
  // The same, else along the edges that end there from inside the skin; the ends of an open border follow the border
  // beyond them.
  CompDirextType_LINEPLUSEDGINC1 = 3,
  // The same, but the ends of an open border go straight across.
  CompDirextType_LINEPLUSEDGINC2 = 4
};

// What to do about points inside the border's edges that would not move as they should: nothing, tell how many there
// are, or make them vertices first. Who corrects one kind also corrects what is found of the other.
enum FoldEdgesType_t {
  FoldEdgesType_UNK = -80,
  FoldEdgesType_NONE = 80,
  FoldEdgesType_ANALYZE = 81,
  FoldEdgesType_KORRECT = 82
};
enum OffsetDispersionType_t {
  OffsetDispersionType_UNK = -70,
  OffsetDispersionType_NONE = 70,
  OffsetDispersionType_ANALYZE = 71,
  OffsetDispersionType_KORRECT = 72
};

// Which normals count at a vertex where two edges of the border meet: those of the face at each edge, or their mean.
enum NormalType_t { NormalType_UNK = 0, NormalType_NVEF = 1, NormalType_NVAV = 2 };

// With what every engine starts. A host may change these values between runs; the engine changes none of them.
extern ZEO_OPERATORS_API CompDirextType_t STATIC_CompDirextTypeCUR;
extern ZEO_OPERATORS_API FoldEdgesType_t STATIC_FoldEdgesTypeCUR;
extern ZEO_OPERATORS_API OffsetDispersionType_t STATIC_OffsetDispersionTypeCUR;
extern ZEO_OPERATORS_API NormalType_t STATIC_NormalType;
// Faces or edges that meet at a smaller angle go on into each other.
extern ZEO_OPERATORS_API double STATIC_CompDirextAngleMinDeg;
// Turns the skin's normals around the border, and so what goes across it: with 90 walls stand on the border of a plate.
extern ZEO_OPERATORS_API double STATIC_NormalAngleRotationDegCUR;
// 1: where edges inside the skin lead on aslant, the border moves straight across itself in the planes to which they
// lead.
extern ZEO_OPERATORS_API int STATIC_korrTangEDNBAVE;
// 0: points inside the edges of the border face their copies by length, not one by one.
extern ZEO_OPERATORS_API int STATIC_WWR_IsoTopoCoupling;
// 1: the result has the edges of the new faces alone.
extern ZEO_OPERATORS_API int STATIC_WWR_SkeletonMode;

// Extends a skin beyond its border, or beyond a part of it, by a length.
//
// The border's vertices move outwards, its edges follow point by point, and a strip of faces joins both. Where the
// copies would run backwards, as in a bay that is narrower than the extension, the strip is twisted: these copies are
// cut out, and their neighbours meet.
//
//   SKXEngine engine(factory, configuration);
//   if (engine.ENG_SetShellBody(shell) < 0 || engine.ENG_SetLength(3) < 0) …
//   engine.Set_ENG_CompDirextType(CompDirextType_LINEPLUSEDGINC1);
//   engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(edges);
//   if (engine.PreEXTRAPOL() && engine.AnaEXTRAPOL() && engine.RunEXTRAPOL()) SetResult(engine.TakeResultBody());
//
// What the engine makes on the way is removed with it. A host can see it, see SKXVisuAdapterXXX.
class ZEO_OPERATORS_API SKXEngine : public ZEOQDPolyBasicEngine {
 public:
  SKXEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  // E_FAIL for a value that no setting has. The run checks it, too.
  HRESULT ENG_CheckSettings() const;

  HRESULT ENG_SetShellBody(ZEOBody* shell);
  // E_FAIL unless it exceeds the resolution. After PreEXTRAPOL it counts for the next one.
  HRESULT ENG_SetLength(double length);
  void Set_ENG_CompDirextType(CompDirextType_t type) { _ENG_CompDirextType = type; }
  CompDirextType_t Get_ENG_CompDirextType() const { return _ENG_CompDirextType; }
  void Set_CompDirextAngleMinDeg(double angle) { _CompDirextAngleMinDeg = angle; }
  // Corners inside edges.
  void Set_ENG_FoldEdgesType(FoldEdgesType_t type) { _ENG_FoldEdgesType = type; }
  FoldEdgesType_t Get_ENG_FoldEdgesType() const { return _ENG_FoldEdgesType; }
  // Points whose copies come to lie too near, or off the way on which the skin goes on.
  void Set_ENG_OffsetDispersionType(OffsetDispersionType_t type) { _ENG_OffsetDispersionType = type; }
  OffsetDispersionType_t Get_ENG_OffsetDispersionType() const { return _ENG_OffsetDispersionType; }
  // The border to extend: edges of the skin in any order and sense that follow each other, or a wire of such edges.
  // E_FAIL without any; the former ones stay.
  HRESULT ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(const ZEOListPtrZEOEdge& edges);
  HRESULT ENG_Set_ENG_WireBodyINP_and_TypeSKXInput(ZEOBody* wire);

  // The three steps of a run. Each begins with the one before if that wasn't called. They answer no when they fail, and
  // tell why on the trace output.

  // Orders the border and moves it outwards.
  unsigned char PreEXTRAPOL();
  // Cuts out what is twisted.
  unsigned char AnaEXTRAPOL();
  // Makes the new faces.
  unsigned char RunEXTRAPOL();

  // After a step that failed: the id of the message for users, or null when none tells why.
  const char* GetReason() const { return _Reason; }

  // The border, with the skin on its left, and the border of the extended skin, which runs alongside. Null before they
  // are made.
  ZEOBody* Get_WWR_WireBodyWirIni() const { return _WWR_WireBodyWirIni; }
  ZEOBody* Get_WWR_WireBodyOffEnd() const { return _WWR_WireBodyOffEnd; }
  // The new faces alone. They start at the border's own vertices.
  ZEOBody* TakeResultBody() { return _Working.Release(_ENG_ResultBody); }

 private:
  // An edge of the border.
  struct EdgeInf {
    ZEOEdge* _BordurEdgeCell;
    ZEOEdge* rootEdge;  // of the skin, when this one is a piece of it
    short _orieEI;      // in the border
    ZEOFace* _faceEI;
    short faceOrientation;               // in the skin
    ZEOEdge* _OffsetEdgeCell = nullptr;  // its copy; null when both ends of that are one vertex
    bool isTwisted = false;              // The copy runs backwards.
    bool isCorrected = false;            // It was twisted.
    ZEOEdge* whole = nullptr;            // with which it goes together again, when this one is a piece for a while
    int firstRank = 1;                   // on the root edge's polyline, of the first point of a piece
    ZEORawCollint ranks = {}, ranksOfCopy = {};  // of points that face each other where several have one copy
  };
  // What the skin is like at a vertex, on the side of one edge of the border. All directions have length 1.
  struct Side {
    ZEOMathDirection tangent;  // along the border
    ZEOMathDirection normal;
    ZEOMathDirection perpendicular;  // out of the skin
  };
  // A vertex of the border.
  struct VertexInf {
    ZEOVertex* _vtx = nullptr;
    ZEOMathPoint _PntVI;
    std::vector<Side> sides;  // Of the edge that arrives and of the one that leaves; one at an end of the border.
    ZEOMathDirection _NormalAve;
    ZEOMathDirection _PerpendsAVE;
    ZEOMathDirection _DirextFIELD;  // in which the vertex moves
    ZEOVertex* _OffsetVertexPerp = nullptr;
    ZEOMathPoint _PntOffsetVertexPerp;
  };

  void ReadVariables();

  // The border
  unsigned char MakeBorder();
  unsigned char TakeEdges(const ZEOWire& ring);
  unsigned char HalveClosedEdge();
  unsigned char MakeEdgeInf(ZEOEdge& edge, short orientation);
  unsigned char MakeVertexInfs();
  unsigned char MoveBorder();

  // Directions
  unsigned char MakeSides(int vertex);
  unsigned char AverageSides(VertexInf& vertex) const;
  // At the points of an edge, along it and out of the skin; no normals when one cannot be told.
  static std::vector<ZEOMathDirection> GetTangents(const EdgeInf& edge);
  std::vector<ZEOMathDirection> GetNormals(const EdgeInf& edge) const;
  void TurnNormal(const ZEOMathDirection& tangent, ZEOMathDirection& normal) const;
  unsigned char AddSide(const EdgeInf& edge, short end, VertexInf& vertex);
  unsigned char Make_VertexInf_ONE_DirextFIELD(VertexInf& vertex);
  unsigned char Eval_DIN(VertexInf& vertex) const;
  static bool LeadsOut(const VertexInf& vertex, const ZEOMathDirection& line, double angle);
  // Turns the vertex along the skin's edges there: those inside the skin, or the one with which its border goes on. 1
  // when none of them leads outwards, or, if asked for, none that lies ahead itself.
  HRESULT FollowEdges(VertexInf& vertex, int nbFaces, bool isAhead = false);
  bool IsInCurve(const VertexInf& vertex) const;
  unsigned char StraightenDirection(VertexInf& vertex) const;

  // The border's new place. At a needle it would go on without end: so many lengths are enough.
  static constexpr double LongestCorner = 10;
  void SetOffsetVI_VertexPerp(VertexInf& vertex, const ZEOMathPoint& place);
  double GetLength(const VertexInf& vertex) const;
  void Resolve_Confusion_LVertex_OffsetVertexPerp();
  bool MovePoints(const EdgeInf& edge, const ZEOMathPoint ends[2], ZEOListValZEOMathPoint& points) const;
  unsigned char MakeOffsetEdge(int edge);
  unsigned char FillSlot();
  unsigned char MoveEachPoint();
  unsigned char DivideEdges();
  unsigned char JoinPieces();
  ZEOBody* BuildWireBody(ZEOEdge* EdgeInf::*member);

  // Points that do not move as they should, by their ranks on the polylines of the edges
  using ProblemPnts = std::vector<ZEORawCollint>;
  unsigned char CorrectProblemEdges();
  ZEORawCollint FindFolds(const EdgeInf& edge) const;
  bool Eval_ProblemEdges(ProblemPnts& points) const;
  ZEORawCollint FindDispersion(const EdgeInf& edge) const;
  unsigned char Disconnect_ProblemEdges(const ProblemPnts& points);

  // Twists
  unsigned char CutOutTwists();
  bool AreStraight() const;
  unsigned char IsTwisted(int edge) const;
  unsigned char CutOutTwistedRow(int first, int last);
  unsigned char CutOutSpikes();
  unsigned char CutOut(int before, int after, const ZEOMathPoint& meeting);
  bool IsBeyondBend(int before, int after, const ZEOMathPoint& meeting) const;
  void JoinCopies(int before, int after, const ZEOMathPoint& meeting);
  bool RunsBack(int edge, const ZEOMathVector& copy) const;
  // Each takes the row, and answers the edges around what goes and the place where their copies end.
  bool FindMeeting(int& first, int& last, ZEOMathPoint& place) const;
  void ComeCloser(int first, int last, int& before, int& after, ZEOMathPoint& place) const;
  bool CutByPlanes(int& first, int& last, ZEOMathPoint& place) const;
  static void GetEndOfCopy(const EdgeInf& edge, short end, ZEOMathPoint bar[2]);
  // Nothing of the edge is to stay in the new border.
  static bool Goes(const EdgeInf& edge) { return edge.isTwisted || !edge._OffsetEdgeCell; }
  bool StopsSearch(const EdgeInf& edge) const;
  bool FindCut(const VertexInf& vertex, int step, int& position, ZEOMathPoint& point) const;

  // Twists of a flat border, whose parallel tells what is left of each copy
  struct CopyInPlane {
    int edge;
    ZEOMathPoint end;
  };
  bool IsFlat(ZEOMathPlane& plane) const;
  std::vector<CopyInPlane> FindCopiesInPlane();
  int GetNbPassed(const std::vector<CopyInPlane>& copies, std::size_t k) const;
  unsigned char MoveInPlane(const std::vector<CopyInPlane>& copies);

  // Traces. Details are written when the variable "SKXGLOBAL_traceALL" is set.
  void TraceOperator_KVXOUT(const char* method) const;
  void Trace_Records() const;
  void Trace_LTransitionSKX_Intersections_Type() const;
  void Trace_ProblemEdges(const char* kind, const ProblemPnts& points) const;

  // What a display sees. Positions may go on over the start of a closed border.
  void Visu_Arrow(const ZEOUnicodeString& name, const ZEOMathPoint& start, const ZEOMathDirection& direction,
                  double length, const C3_t& color, double anchor) const;
  void Visu_Arrow(const ZEOUnicodeString& name, const ZEOMathPoint& start, const ZEOMathPoint& end, const C3_t& color,
                  double anchor) const;
  void Visu_Input_Arrows() const;
  void Visu_FaceNormals() const;
  void Visu_EdgeNormals() const;
  void Visu_Sides(const char* name, bool isNumbered, ZEOMathDirection Side::*direction, double length) const;
  void Visu_WireBody(bool isSeen, ZEOBody* wire, const char* name, const C3_t& color) const;
  void Visu_OffsetEdges(int first, int last, const C3_t& color) const;
  void Visu_LBodyProf(int first, int last, const C3_t& color) const;
  void Visu_LTransitionSKX() const;
  void Visu_LProblemPnt(const ProblemPnts& folds, const ProblemPnts& dispersion) const;

  // The new faces, each with its edge of the border
  unsigned char MakeFaces();
  bool AreInSkin() const;
  bool IsFolded(const ZEOListPtrZEOFace& faces, const ZEOListPtrZEOCell& edges) const;

  // Edge i of the border runs from vertex i to vertex i + 1. On a closed border positions go on over the start.
  int GetNbEdges() const { return static_cast<int>(_Edges.size()); }
  bool IsOnBorder(int edge) const { return _WireBodyIsClosed || (edge >= 0 && edge < GetNbEdges()); }
  const EdgeInf& GetEdge(int edge) const { return _Edges[(edge + GetNbEdges()) % GetNbEdges()]; }
  EdgeInf& GetEdge(int edge) { return _Edges[(edge + GetNbEdges()) % GetNbEdges()]; }
  const VertexInf& GetVertex(int vertex) const { return _Vertices[(vertex + _Vertices.size()) % _Vertices.size()]; }
  VertexInf& GetVertex(int vertex) { return _Vertices[(vertex + _Vertices.size()) % _Vertices.size()]; }

  ZEOBody* _ShellBody = nullptr;
  double _ENG_ExtrapolLength = 0;
  CompDirextType_t _ENG_CompDirextType = STATIC_CompDirextTypeCUR;
  FoldEdgesType_t _ENG_FoldEdgesType = STATIC_FoldEdgesTypeCUR;
  OffsetDispersionType_t _ENG_OffsetDispersionType = STATIC_OffsetDispersionTypeCUR;
  NormalType_t _NormalType = STATIC_NormalType;
  double _CompDirextAngleMinDeg = STATIC_CompDirextAngleMinDeg;
  double _NormalAngleRotationDeg = STATIC_NormalAngleRotationDegCUR;
  int _korrTangEDNBAVE = STATIC_korrTangEDNBAVE;
  bool _Build_niouBodyWireINP_ProblemXXX = false;  // Corrects what is only to be analysed.
  bool _Reject_TWI_Transitions = true;             // What twists is not cut by other twists.
  ZEOListPtrZEOEdge _ENG_EdgeListINP;
  ZEORawCollint _OrientationsINP;  // of a closed wire

  std::vector<EdgeInf> _Edges;
  std::vector<VertexInf> _Vertices;
  bool _WireBodyIsClosed = false;
  const char* _Reason = nullptr;
  bool _HasDents = false;  // A copy has points that could not move as they should.
  bool _MovesEachPoint = false;

  ZEOBody* _WWR_WireBodyWirIni = nullptr;
  ZEOBody* _WWR_WireBodyOffEnd = nullptr;
  ZEOBody* _ENG_ResultBody = nullptr;
  ZEOQDPolyWorkingObjects _Working;
  const std::unique_ptr<SKXVisuAdapterXXX> _VisuAdapter;  // goes before the objects that it shows
};
