#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "orm/ZEOQDPolyORMOperatorsTopExt.h"
#include "orm/src/common/ZEOQDPolyORMKeyTable.h"

class ZEOQDPolyORMHealingObserver;
class ZEOQDPolyORMIsoLineMesher;

// Computes the iso-curves of a surface model. The run first makes a body of all areas, and then selects the result from
// it.
class ZEOQDPolyORMIsoCurvesTopExt : public ZEOQDPolyORMOperatorsTopExt {
 public:
  struct Options {
    ZEORawColldouble isoValues;
    ZEORawCollint areasToKeep;
    bool isInWireMode = false;
    ZEOQDPolyORMOptions common;  // options of a record that all these operators have
    ZEORef<ZEOKVXOrmModel> model;

    void DescribeRecord(ZEOQDPolyRecord& record) { Describe(record, common, model); }
    void Describe(ZEOQDPolyRecord& record, ZEOQDPolyORMOptions& block, ZEORef<ZEOKVXOrmModel>& ofModel);
  };

  ZEO_POLY_EXTENSION(ZEOQDPolyORMIsoCurvesTopExt, "PolyORMIsoCurves")
  ZEOQDPolyORMIsoCurvesTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOKVXOrmModel& model)
      : ZEOQDPolyORMOperatorsTopExt(factory, topData, model) {}

  Options options;

  HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) const;
  HRESULT GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges, ZEORawCollint& groupStarts,
                             ZEORawCollint* orientations) const;
  HRESULT GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) const;
  HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) const;

  int RunOperator() override;
  void Clear() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override { options.Describe(record, _Common, _Model); }

 private:
  static constexpr int FrozenArea = -1;

  // The key of a face of the body of all areas.
  struct FaceKey {
    int group = 0;  // group of origin faces, 0 for none
    int area = 0;
    friend auto operator<=>(const FaceKey&, const FaceKey&) = default;
  };
  struct FaceAtEdge {
    ZEOFace* face;
    short orientation;  // of the edge, seen from the face as it lies in its shell
  };
  struct Group {
    ZEOListPtrZEOFace faces;
    ZEORawCollint starts;
  };
  struct Curve {
    ZEOListPtrZEOEdge edges;
    ZEORawCollint starts, orientations;
  };

  // The steps of the run, in order.
  HRESULT CheckInputs();
  HRESULT PrepareMesh();
  HRESULT FreezeElements();
  HRESULT ConvergeIsoNodes();
  bool IsProjectionSound(const ZEOQDPolyORMEdge& edge, const ZEOQDPolyORMIsoNode& isoNode) const;
  HRESULT BuildPolyBody();
  HRESULT LinkToOrigin(const ZEOQDPolyORMIsoLineMesher& mesher);
  HRESULT CreateBorderEdges();
  HRESULT CheckPolyBody();
  HRESULT UpdateMapsAfterOverlayHealing(const ZEOQDPolyORMHealingObserver& origins);
  HRESULT BuildFullAreas();
  HRESULT BuildResult();
  void SaveFrozenElements() const;

  // The result
  FaceKey GetKey(const ZEOCell* face) const { return _Keys.Get(_KeyOfFace.Get(face)); }
  bool AreAreasDefaulted() const { return options.areasToKeep.Size() == 0; }
  bool IsKept(int area) const;
  void CollectFacesOfEdges();
  HRESULT BuildAreasResult();
  HRESULT ReportFace(ZEOFace* face);
  std::array<FaceAtEdge, 2> GetSides(const std::vector<FaceAtEdge>& around) const;
  HRESULT ReportInnerEdge(ZEOEdge* edge, const std::vector<FaceAtEdge>& around);
  HRESULT ReportBorderEdge(ZEOEdge* edge);
  HRESULT ReportBorderCell(ZEOCell* cell, const ZEOListPtrZEOGeometry& origins);
  void GroupFaces(const ZEOListPtrZEOFace& faces, Group& group) const;
  void DisplayGroups() const;
  HRESULT BuildWireResult();
  HRESULT AddWireEdge(ZEOEdge* edge, const std::vector<FaceAtEdge>& around);
  HRESULT ReportWireVertices(const ZEOBody& result);
  HRESULT CollectWires(const ZEOBody& result);
  HRESULT ChainIsoCurveEdges();
  void ChainEdges(const ZEOListPtrZEOEdge& edges, int rank, Curve& curve) const;
  HRESULT RetrieveOriginCellsForJournal(const ZEOListPtrZEOGeometry& origins, ZEOListPtrZEOGeometry& cells) const;
  HRESULT AppendCellsAround(const ZEOCell& vertex, ZEOListPtrZEOGeometry& cells) const;
  HRESULT AppendFacesAround(const ZEOCell& edge, const char* text, ZEOListPtrZEOGeometry& cells) const;
  ZEOListPtrZEOGeometry GetOriginFaces(const std::vector<FaceAtEdge>& around) const;

  bool _HasRun = false;

  // The working data of the run.
  ZEOQDPolyORMKeyTable<FaceKey> _Keys;
  ZEOMapOfIntToPtr _VertexOfMeshVertex;            // origin vertices
  ZEOMapOfIntIntToPtr _EdgeOfMeshBar;              // origin edges, by the lower and the higher mesh vertex
  ZEORef<ZEOPolyBody> _PolyBody, _FormerPolyBody;  // the second one was replaced by a healing
  ZEOMapOfPtrToInt _KeyOfPolyFace;
  std::map<const void*, ZEOListPtrZEOGeometry> _OriginsOf;  // of polyhedral edges and vertices, later of cells
  ZEOBody* _FullAreas = nullptr;                            // the body of all areas
  ZEOMapOfPtrToInt _KeyOfFace;
  std::map<const ZEOCell*, std::vector<FaceAtEdge>> _FacesOfEdge;
  ZEOListPtrZEOEdge _Edges;  // of the body of all areas, in its order
  std::map<const ZEOVertex*, int> _NbEdgesAt;
  std::vector<ZEOListPtrZEOEdge> _EdgesOfCurve;
  std::map<const ZEOCell*, int> _AreaOfBorderEdge;  // in wire mode
  ZEOQDPolyOrientedCells _WireEdges;

  // For questions after the run.
  std::vector<Group> _Areas;  // the last one is that of the frozen elements
  std::vector<Curve> _Curves;
  std::vector<ZEOListPtrZEOWire> _WiresOfCurve, _WiresOfArea;
};
