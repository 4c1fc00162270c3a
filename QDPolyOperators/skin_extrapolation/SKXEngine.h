#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "framework/ZEOQDPolyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "skin_extrapolation/SKXDrawable.h"

// The direction in which the skin is extended at a vertex of its border.
enum CompDirextType_t {
  CompDirextType_UNK = 0,
  // The mean direction out of the skin, perpendicular to the border.
  CompDirextType_AVERAGELPERPEND = 1,
  // The line in which the planes of the faces on both sides meet; if there is none, perpendicular to the border.
  CompDirextType_LINEINTERNORMAL = 2,
  // As LINEINTERNORMAL, but if there is no such line, the direction of the edges inside the skin that end at the
  // vertex. At the ends of an open border, the direction of the skin's border beyond them.
  CompDirextType_LINEPLUSEDGINC1 = 3,
  // As LINEPLUSEDGINC1, but perpendicular to the border at the ends of an open border.
  CompDirextType_LINEPLUSEDGINC2 = 4
};

// What to do about points inside the border's edges that wouldn't move correctly: nothing, report their number, or turn
// them into vertices first. If one of the two kinds of points below is corrected, what was found of the other kind is
// corrected, too.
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

// Which normals are used at a vertex where two edges of the border meet: that of the face at each edge, or the mean of
// both.
enum NormalType_t { NormalType_UNK = 0, NormalType_NVEF = 1, NormalType_NVAV = 2 };

// Initial settings of every engine. A host may change these values between runs; engines never do.
extern ZEO_OPERATORS_API CompDirextType_t STATIC_CompDirextTypeCUR;
extern ZEO_OPERATORS_API FoldEdgesType_t STATIC_FoldEdgesTypeCUR;
extern ZEO_OPERATORS_API OffsetDispersionType_t STATIC_OffsetDispersionTypeCUR;
extern ZEO_OPERATORS_API NormalType_t STATIC_NormalType;
// Faces or edges that meet at a smaller angle than this count as smooth continuations.
extern ZEO_OPERATORS_API double STATIC_CompDirextAngleMinDeg;
// Rotates the skin's normals around the border, and with them the directions of the extension. With 90, walls stand on
// the border of a plate.
extern ZEO_OPERATORS_API double STATIC_NormalAngleRotationDegCUR;
// 1: where edges inside the skin end at the border obliquely, the border moves perpendicularly to itself, in the planes
// that these edges define.
extern ZEO_OPERATORS_API int STATIC_korrTangEDNBAVE;
// 0: points inside the edges of the border are matched with their copies by length, not one by one.
extern ZEO_OPERATORS_API int STATIC_WWR_IsoTopoCoupling;
// 1: the result only has the edges of the new faces.
extern ZEO_OPERATORS_API int STATIC_WWR_SkeletonMode;

// Extends a skin beyond its border, or beyond a part of it, by a length.
//
// The vertices of the border are moved outwards, and its edges follow point by point. A strip of faces connects the
// border with this copy. Where the copy would run backwards, as in a bay that is narrower than the extension, the strip
// is twisted: there the copied edges are cut out, and their neighbours are joined.
//
//   SKXEngine engine(factory, configuration);
//   if (engine.ENG_SetShellBody(shell) < 0 || engine.ENG_SetLength(3) < 0) …
//   engine.Set_ENG_CompDirextType(CompDirextType_LINEPLUSEDGINC1);
//   engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(edges);
//   if (engine.PreEXTRAPOL() && engine.AnaEXTRAPOL() && engine.RunEXTRAPOL()) SetResult(engine.TakeResultBody());
//
// All intermediate objects are removed with the engine. A host can display them, see SKXVisuAdapterXXX.
class ZEO_OPERATORS_API SKXEngine : public ZEOQDPolyBasicEngine {
 public:
  SKXEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  // Returns E_FAIL if a setting has an invalid value. The run checks that, too.
  HRESULT ENG_CheckSettings() const;

  HRESULT ENG_SetShellBody(ZEOBody* shell);
  // Returns E_FAIL unless the length exceeds the resolution and stays within the model size. If it is set after
  // PreEXTRAPOL, it applies to the next call of that.
  HRESULT ENG_SetLength(double length);
  void Set_ENG_CompDirextType(CompDirextType_t type) { _ENG_CompDirextType = type; }
  CompDirextType_t Get_ENG_CompDirextType() const { return _ENG_CompDirextType; }
  void Set_CompDirextAngleMinDeg(double angle) { _CompDirextAngleMinDeg = angle; }
  // For corners inside edges.
  void Set_ENG_FoldEdgesType(FoldEdgesType_t type) { _ENG_FoldEdgesType = type; }
  FoldEdgesType_t Get_ENG_FoldEdgesType() const { return _ENG_FoldEdgesType; }
  // For points whose copies are too near to them, or away from the direction in which the skin is extended.
  void Set_ENG_OffsetDispersionType(OffsetDispersionType_t type) { _ENG_OffsetDispersionType = type; }
  OffsetDispersionType_t Get_ENG_OffsetDispersionType() const { return _ENG_OffsetDispersionType; }
  // Set the border to extend: edges of the skin that follow each other, in any order and orientation, or a wire of such
  // edges. Return E_FAIL if there are none; then the previous ones are kept.
  HRESULT ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(const ZEOListPtrZEOEdge& edges);
  HRESULT ENG_Set_ENG_WireBodyINP_and_TypeSKXInput(ZEOBody* wire);

  // The three steps of a run. Each runs the previous one first if that wasn't called. They return false on failure, and
  // write the reason to the trace output.

  // Sorts the border and moves it outwards.
  unsigned char PreEXTRAPOL();
  // Cuts out twisted parts.
  unsigned char AnaEXTRAPOL();
  // Makes the new faces.
  unsigned char RunEXTRAPOL();

  // To be called after a failed step. Returns the id of the message for users, or null if there is none.
  const char* GetReason() const { return _Reason; }

  // Return the border, with the skin on its left, and the border of the extended skin, which has the same direction.
  // Null before they are made.
  ZEOBody* Get_WWR_WireBodyWirIni() const { return _WWR_WireBodyWirIni; }
  ZEOBody* Get_WWR_WireBodyOffEnd() const { return _WWR_WireBodyOffEnd; }
  // Returns only the new faces. They start at the border's own vertices.
  ZEOBody* TakeResultBody() { return _Working.Release(_ENG_ResultBody); }

 private:
  // An edge of the border.
  struct EdgeInf {
    ZEOEdge* _BordurEdgeCell;
    ZEOEdge* rootEdge;  // the edge of the skin of which this one is a piece, or the edge itself
    short _orieEI;      // orientation in the border
    ZEOFace* _faceEI;
    short faceOrientation;               // orientation in the skin
    ZEOEdge* _OffsetEdgeCell = nullptr;  // its copy; null if both ends of the copy are merged
    bool isTwisted = false;              // whether the copy runs backwards
    bool isCorrected = false;            // whether it was twisted and has been cut out
    ZEOEdge* whole = nullptr;  // the edge to which this piece will be joined again; null if it isn't a temporary piece
    int firstRank = 1;         // rank of a piece's first point on the polyline of the root edge
    ZEORawCollint ranks = {}, ranksOfCopy = {};  // points that face each other, where several points have one copy
  };
  // The skin at a vertex, on the side of one edge of the border. All directions have length 1.
  struct Side {
    ZEOMathDirection tangent;  // along the border
    ZEOMathDirection normal;
    ZEOMathDirection perpendicular;  // out of the skin
  };
  // A vertex of the border.
  struct VertexInf {
    ZEOVertex* _vtx = nullptr;
    ZEOMathPoint _PntVI;
    std::vector<Side> sides;  // of the edges that end and start here; only one at an end of the border
    ZEOMathDirection _NormalAve;
    ZEOMathDirection _PerpendsAVE;
    ZEOMathDirection _DirextFIELD;  // direction in which the vertex moves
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
  // Return directions at the points of an edge: along it, and normal to the skin. GetNormals returns nothing if one of
  // them can't be determined.
  static std::vector<ZEOMathDirection> GetTangents(const EdgeInf& edge);
  std::vector<ZEOMathDirection> GetNormals(const EdgeInf& edge) const;
  void TurnNormal(const ZEOMathDirection& tangent, ZEOMathDirection& normal) const;
  unsigned char AddSide(const EdgeInf& edge, short end, VertexInf& vertex);
  unsigned char Make_VertexInf_ONE_DirextFIELD(VertexInf& vertex);
  unsigned char Eval_DIN(VertexInf& vertex) const;
  static bool LeadsOut(const VertexInf& vertex, const ZEOMathDirection& line, double angle);
  // Sets the direction of the vertex from edges of the skin that end there: those inside the skin (with `nbFaces` 2),
  // or the edge that continues the border (with 1). Returns 1 if none of them leads outwards. With `isAhead`, only
  // edges count that lie in that direction themselves, otherwise also those that lead there if they are extended.
  HRESULT FollowEdges(VertexInf& vertex, int nbFaces, bool isAhead = false);
  bool IsInCurve(const VertexInf& vertex) const;
  unsigned char StraightenDirection(VertexInf& vertex) const;

  // The new position of the border. At a needle, a corner would move infinitely far, so it is limited to this number of
  // lengths.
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

  // For each edge, the ranks of points on its polyline that don't move correctly.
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
  // These get the first and the last edge of a row of twisted edges. They return the edges before and after what has to
  // be cut out, and the point at which the copies of these two end.
  bool FindMeeting(int& first, int& last, ZEOMathPoint& place) const;
  void ComeCloser(int first, int last, int& before, int& after, ZEOMathPoint& place) const;
  bool CutByPlanes(int& first, int& last, ZEOMathPoint& place) const;
  static void GetEndOfCopy(const EdgeInf& edge, short end, ZEOMathPoint bar[2]);
  // Returns whether nothing of the edge is kept in the new border.
  static bool IsLeftOut(const EdgeInf& edge) { return edge.isTwisted || !edge._OffsetEdgeCell; }
  bool StopsSearch(const EdgeInf& edge) const;
  bool FindCut(const VertexInf& vertex, int step, int& position, ZEOMathPoint& point) const;

  // Twists of a flat border. Its planar parallel shows what is left of each copy.
  struct CopyInPlane {
    int edge;
    ZEOMathPoint end;
  };
  bool IsFlat(ZEOMathPlane& plane) const;
  std::vector<CopyInPlane> FindCopiesInPlane();
  int GetNbPassed(const std::vector<CopyInPlane>& copies, std::size_t k) const;
  unsigned char MoveInPlane(const std::vector<CopyInPlane>& copies);

  // Traces. Details are only written if the variable "SKXGLOBAL_traceALL" is set.
  void TraceOperator_KVXOUT(const char* method) const;
  void Trace_Records() const;
  void Trace_LTransitionSKX_Intersections_Type() const;
  void Trace_ProblemEdges(const char* kind, const ProblemPnts& points) const;

  // Display. On a closed border, positions may continue beyond the start.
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

  // Make and check the new faces, each of which has its edge of the border.
  unsigned char MakeFaces();
  bool AreInSkin() const;
  bool IsFolded(const ZEOListPtrZEOFace& faces, const ZEOListPtrZEOCell& edges) const;

  // Edge i of the border runs from vertex i to vertex i + 1. On a closed border, positions may continue beyond the
  // start.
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
  bool _Build_niouBodyWireINP_ProblemXXX = false;  // corrects even what is only to be analysed
  bool _Reject_TWI_Transitions = true;             // twisted edges aren't cut by other twisted edges
  ZEOListPtrZEOEdge _ENG_EdgeListINP;
  ZEORawCollint _OrientationsINP;  // only for a closed wire

  // What the steps of a run hand over to each other. It is valid until a function in the last column runs, or else
  // until the next `PreEXTRAPOL`. After `Disconnect_ProblemEdges`, `MoveBorder` has to run again. `AnaEXTRAPOL` and
  // `RunEXTRAPOL` call `MoveEachPoint` if the first way fails, so positions are only final once `MakeFaces` succeeded.
  //
  //   field                meaning                               set by                      valid until
  //   _Edges               edges of the border, or their pieces  MakeBorder, JoinPieces      Disconnect_ProblemEdges
  //   _Vertices            the ends of these edges               MoveBorder, JoinPieces      Disconnect_ProblemEdges
  //   _OffsetVertexPerp    the new position of a vertex          MoveBorder, JoinCopies
  //   _OffsetEdgeCell      the copy of an edge                   MakeOffsetEdge, JoinPieces  JoinCopies
  //   isTwisted            the copy runs backwards               CutOutTwists                JoinCopies
  //   isCorrected          a copy was cut out, perhaps in an     JoinCopies                  DivideEdges, JoinPieces
  //                        attempt that was given up
  //   whole                the edge of which this is a piece     DivideEdges                 JoinPieces
  //   ranks, ranksOfCopy   points that face each other           JoinPieces
  //   _HasDents            a copy has points that couldn't move  MakeOffsetEdge
  //   _MovesEachPoint      each bar was moved by itself          MoveEachPoint
  //   _WWR_WireBodyWirIni  the border                            PreEXTRAPOL, MoveEachPoint
  //   _WWR_WireBodyOffEnd  the border of the extended skin       AnaEXTRAPOL, MoveEachPoint
  //   _ENG_ResultBody      the new faces                         MakeFaces                   TakeResultBody

  std::vector<EdgeInf> _Edges;
  std::vector<VertexInf> _Vertices;
  bool _WireBodyIsClosed = false;
  const char* _Reason = nullptr;
  bool _HasDents = false;  // a copy has points that couldn't move correctly
  bool _MovesEachPoint = false;

  ZEOBody* _WWR_WireBodyWirIni = nullptr;
  ZEOBody* _WWR_WireBodyOffEnd = nullptr;
  ZEOBody* _ENG_ResultBody = nullptr;
  ZEOQDPolyWorkingObjects _Working;
  const std::unique_ptr<SKXVisuAdapterXXX> _VisuAdapter;  // the last member: destroyed before what it shows
};
