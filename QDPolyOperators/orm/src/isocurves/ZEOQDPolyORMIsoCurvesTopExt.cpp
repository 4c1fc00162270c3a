/*
 * Cuts the mesh of an ORM model along iso-lines of its node densities and turns the pieces into a
 * polyhedral body from which the result is built. RunOperator chains the stages: check the
 * options, prepare the mesh, freeze elements, move iso-nodes towards the origin body, build the
 * polyhedral body, add border edges, heal if needed. The stages talk through members: LinkToOrigin
 * records which new mesh vertices and bars lie on the origin body, CreateBorderEdges turns that
 * into origins of edges and vertices, and healing carries these and the face keys over to the new
 * cells. They therefore depend on their order.
 */
#include "ZEOQDPolyORMIsoCurvesTopExt.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoLineMesher.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMHealingObserver.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

// One sequence serves both reading and writing, so the order of the calls is the layout of the
// record.
void ZEOQDPolyORMIsoCurvesTopExt::Options::Describe(ZEOQDPolyRecord& record, ZEOQDPolyORMOptions& block,
                                                    ZEORef<ZEOKVXOrmModel>& ofModel) {
  if (IsDebugging() && record.IsReading() && record.GetScaleRatio() != 1.0) {
    Trace() << "CAUTION : not normal scale ! ScaleFactor : " << record.GetScaleRatio() << "\n";
  }
  block.DescribeBlock(record, ofModel);
  int nbValues = isoValues.Size(), nbAreas = areasToKeep.Size();
  record.Count("NbIsoValues", nbValues);
  // When reading, the count has just been replaced by the stored one, so the array takes its size
  // before the loop fills it. When writing, the size stays as it is. The areas below follow the
  // same pattern.
  isoValues.SetSize(nbValues);
  for (double& value : isoValues) record.Double("", value);
  record.Count("NbAreasToKeep", nbAreas);
  areasToKeep.SetSize(nbAreas);
  for (int& flag : areasToKeep) record.Long("", flag);
  record.Boolean("WireMode", isInWireMode);
}

void ZEOQDPolyORMIsoCurvesTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyORMIsoCurves      ", GetSoftwareConfiguration());
  DumpORMExt(out);
  if (options.isInWireMode) out << "#  Wire Mode Activated\n";
  if (options.isoValues.Size() > 0) {
    out << "#  List of IsoValues : ";
    for (const double value : options.isoValues) out << value << " | ";
    out << "\n";
  }
  if (options.areasToKeep.Size() > 0) {
    out << "#  List of Areas to keep : ";
    for (const int flag : options.areasToKeep) out << flag << " | ";
    out << "\n";
  }
  if (_Common.convergesToOrigin) out << "#  Convergence to OriginBody activated\n";
  if (OldTagUsed()) out << "#  OLD TAGS used\n";
}

// Resets what a run produces and leaves the options alone, so the same operator can run again with
// them.
void ZEOQDPolyORMIsoCurvesTopExt::Clear() {
  ZEOQDPolyORMOperatorsTopExt::Clear();
  _HasRun = false;
  _Keys = {};
  _VertexOfMeshVertex.RemoveAll();
  _EdgeOfMeshBar.RemoveAll();
  _PolyBody.Reset();
  _FormerPolyBody.Reset();
  // This map and the origins below are keyed by addresses of cells of the body. They have to be
  // emptied along with it, or a cell of a later body at the same address would find an old entry.
  _KeyOfPolyFace.RemoveAll();
  _OriginsOf.clear();
  _FullAreas = nullptr;
  _KeyOfFace.RemoveAll();
  _FacesOfEdge.clear();
  _Edges.RemoveAll();
  _NbEdgesAt.clear();
  _EdgesOfCurve.clear();
  _AreaOfBorderEdge.clear();
  _WireEdges = {};
  _Areas.clear();
  _Curves.clear();
  _WiresOfCurve.clear();
  _WiresOfArea.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyORMIsoCurvesTopExt::RunOperator() {
  Clear();
  _HasRun = true;
  CaptureFactory();
  Trace() << "\nBeginning of ZEOQDPolyORMIsoCurvesTopExt\n\n";
  // Without values there are no curves to return as wires. This succeeds with an empty result and
  // leaves before a mesh exists. Outside wire mode an empty list is accepted and the run goes on.
  if (options.isInWireMode && options.isoValues.Size() == 0) {
    Trace() << "WARNING : wire mode without isoValues will always return an empty Body.\n";
    return S_OK;
  }
  if (OldTagUsed()) {
    Trace() << "WARNING : old tags used in the OrmModel, the result may not be valid\n\n";
  } else if (IsDebugging()) {
    Trace() << "NEW TAGS ACTIVATED\n";
  }
  HRESULT result = CheckInputs();
  // A stage runs only while the result isn't negative. Iso-nodes move before the new mesh is made
  // from them, and border edges exist before the check, because healing has to carry their origins
  // over.
  if (result >= 0) result = PrepareMesh();
  if (result >= 0) result = FreezeElements();
  if (result >= 0) result = ConvergeIsoNodes();
  if (result >= 0) result = BuildPolyBody();
  if (result >= 0) result = CreateBorderEdges();
  if (result >= 0) result = CheckPolyBody();
  if (result >= 0) result = BuildResult();
  // Reached after a failed stage too, so the mesh is dropped on both paths.
  DropMesh();
  // Progress is not reported again once the run has been interrupted. A negative answer here turns
  // even a finished run into a failure.
  if (!HasBeenInterrupted() && SetProgressionValue(99) < 0) result = E_FAIL;
  Trace() << "End of ZEOQDPolyORMIsoCurvesTopExt\n\n";
  return result < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::CheckInputs() {
  const ZEORawColldouble& values = options.isoValues;
  if (values.Size() == 0) return S_OK;
  // N values split the range into N + 1 areas. With 0.3 and 0.5 there are three: below 0.3,
  // between the two, and above 0.5, so three flags are needed. Defaulted areas skip this test.
  if (!AreAreasDefaulted() && options.areasToKeep.Size() != values.Size() + 1) {
    Trace() << "ERROR : Nb of areas is not equal to the number of isoValues + 1\n";
    return E_FAIL;
  }
  // Indices start at 1, so the first pair is 2 and 1. The list 0.3, 0.3 fails at k = 2, and so
  // does a NaN in a pair, since its comparison is false.
  for (int k = 2; k <= values.Size(); ++k) {
    if (values[k] > values[k - 1]) continue;
    Trace() << "ERROR : the isoValues MUST be stored by increasing value, without duplicates\n";
    return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::PrepareMesh() {
  if (CreateAndInitializePolyOrmMesh(nullptr) < 0) {
    Trace() << "FAILED to create or initialize the PolyORMMesh\n";
    return E_FAIL;
  }
  // Densities are needed only to place iso-lines, so they are skipped when there are no values.
  if (options.isoValues.Size() > 0) _Mesh->ComputeNodesDensity(true, true);
  // Must come before the steps that read elements as triangles, such as IsProjectionSound, which
  // takes exactly three corners from an element.
  if (_Mesh->ConvertHybridElements() < 0) {
    Trace() << "FAILED to convert the hybrid elements or to compute the node densities\n";
    return E_FAIL;
  }
  // Written before FreezeElements runs, so the file shows the elements that were already frozen
  // and not those forced later.
  if (IsDebugging()) SaveFrozenElements();
  return SetProgressionValue(4) < 0 ? E_FAIL : S_OK;
}

// Freezes the elements on frozen faces of the origin body.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::FreezeElements() {
  if (!IsOriginContextSet()) return S_OK;
  // Starting at true outside debugging silences the warning. While debugging, the first forced
  // element prints it and then sets the flag.
  bool isTold = !IsDebugging();
  for (ZEOQDPolyORMElement* element : _Mesh->GetElements()) {
    ZEOCell* cell = nullptr;
    _Mesh->GetCellOfElement(*element, cell);
    if (!cell) continue;
    if (cell->GetDimension() != 2) {
      // Indexed by the dimension of the cell. The entry for 2 is blank because faces don't get
      // into this branch.
      static constexpr const char* names[] = {"Vertex", "Edge", "", "Volume"};
      if (IsDebugging()) {
        Trace() << "ERROR : an element is linked to a cell that is not a ZEOFace. Should not happen.\n     "
                << names[cell->GetDimension()] << " detected for element " << element->GetPositionInMesh() << "\n";
      }
      return E_FAIL;
    }
    if (!_Mesh->IsOriginCell(cell) || element->IsFrozen()) continue;
    element->SetFrozen(true);
    if (!isTold) {
      Trace()
          << "WARNING : at least one element not frozen BUT linked to a frozen ZEOFace in the OriginContext. Forced "
             "to frozen.\n";
    }
    isTold = true;
  }
  return S_OK;
}

// Moves iso-nodes onto the edge or the faces of the origin body to which their bar is linked.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::ConvergeIsoNodes() {
  if (!IsConvergenceToOriginActivated() || options.isoValues.Size() == 0) return S_OK;
  for (ZEOQDPolyORMEdge* edge : _Mesh->GetEdges()) {
    ZEOColl<ZEOQDPolyORMIsoNode*> isoNodes;
    // Bars without elements and bars that no iso-line crosses have nothing to move.
    if (edge->GetElements().empty() ||
        edge->ComputeIsoNodes(options.isoValues, _Mesh->GetMemory(), isoNodes, false) < 0 || isoNodes.Size() == 0) {
      continue;
    }
    ZEOListPtrZEOCell cells;
    ZEOCell* cell = nullptr;
    // A tagged bar lies on a cell of the origin body, and that cell is its only target. An
    // untagged bar takes the faces of its adjacent elements, and two triangles on the same face
    // give that face once.
    if (edge->GetFirstTag() != 0) {
      if (_Mesh->GetCellOfTag(edge->GetFirstTag(), cell) != S_OK || !cell) {
        Trace() << "ERROR : impossible to get the originCell of an edge\n";
        // A bar whose cell can't be found is left out of the convergence, and the run goes on with
        // the others.
        continue;
      }
      cells.Append(cell);
    } else {
      for (const ZEOQDPolyORMElement* element : edge->GetElements()) {
        if (_Mesh->GetCellOfElement(*element, cell) == S_OK) cells.AppendOnce(cell);
      }
    }
    if (cells.Size() == 0) continue;
    const auto isSound = [&](const ZEOQDPolyORMIsoNode& isoNode) { return IsProjectionSound(*edge, isoNode); };
    ConvergeIsoNodesOfEdge(*edge, isoNodes, cells, "triangles", isSound);
  }
  return S_OK;
}

// Returns false if the result would be folded with this projection, so that it has to be undone.
bool ZEOQDPolyORMIsoCurvesTopExt::IsProjectionSound(const ZEOQDPolyORMEdge& edge,
                                                    const ZEOQDPolyORMIsoNode& isoNode) const {
  // Holds one triangle next to the bar. The normal follows the order of the corners and isn't
  // scaled to unit length.
  struct Face {
    std::array<ZEOMathPoint, 3> corners;
    int apex = 0;  // the corner that isn't an end of the bar
    ZEOMathVector normal;
  };
  const ZEOMathPoint &place = isoNode.GetPosition(), &origin = isoNode.GetReferencePosition();
  // A point that hardly moved can't fold anything. Leaving here also keeps a nearly null vector
  // from being turned into a direction below.
  if (place.DistanceTo(origin) < _Tolerance.ResolutionForLengthTest()) return true;
  const ZEOMathDirection direction(place - origin);
  std::vector<Face> faces;
  for (const ZEOQDPolyORMElement* element : edge.GetElements()) {
    Face& face = faces.emplace_back();
    for (int k = 0; k < 3; ++k) {
      face.corners[k] = element->GetNodes()[k]->GetPosition();
      if (!edge.HasNode(element->GetNodes()[k])) face.apex = k;
    }
    face.normal = (face.corners[1] - face.corners[0]) ^ (face.corners[2] - face.corners[1]);
  }
  // On a free border, normal ^ side points from the bar into the triangle. For corners (0,0,0),
  // (1,0,0), (0,1,0) with apex 2, side is (1,0,0), the normal is (0,0,1) and the product is
  // (0,1,0). A move along (0,-1,0) gives -1 and is accepted, as it only extends the surface. A
  // move inwards still has to pass the test below.
  if (faces.size() == 1) {
    const Face& face = faces[0];
    const ZEOMathVector side = face.corners[(face.apex + 2) % 3] - face.corners[(face.apex + 1) % 3];
    if ((face.normal ^ side) * direction < _Tolerance.EpsgForLengthTest()) return true;
  }
  // Drops the point onto the plane of the triangle and checks that the foot lies on the inner side
  // of the three sides.
  const auto isAbove = [&](const Face& face) {
    const ZEOMathDirection normal(face.normal);
    const ZEOMathPoint foot = place - ((place - face.corners[0]) * normal) * ZEOMathVector(normal);
    for (int k = 0; k < 3; ++k) {
      const ZEOMathDirection along(face.corners[(k + 1) % 3] - face.corners[k]);
      const ZEOMathVector inwards = normal ^ along;
      // The vector from the corner is a direction, so the limit bounds the sine of an angle and
      // not a distance. A foot may lie about 0.06 degrees outside a side, whatever the size of the
      // triangle.
      if (ZEOMathDirection(foot - face.corners[k]) * inwards < -0.001) return false;
    }
    return true;
  };
  if (std::ranges::any_of(faces, isAbove)) return true;
  // The ridge and valley test needs exactly two triangles. With any other number, a point that
  // lies over none of them is refused.
  if (faces.size() != 2) return false;

  // Above a ridge or under a valley the point lies over neither triangle.
  const ZEOMathDirection first(faces[0].normal), second(faces[1].normal);
  const Face& other = faces[1];
  const ZEOMathDirection toApex(other.corners[other.apex] - other.corners[(other.apex + 1) % 3]);
  // Negative when the second triangle falls away behind the plane of the first, which makes a
  // ridge, and positive when it rises in front of it, which makes a valley.
  const double bend = first * toApex;
  // Up to 0.4, about 24 degrees, the pair counts as nearly flat. The move must then stay within
  // about 26 degrees of both normals, on either side.
  if (std::abs(bend) <= 0.4) return std::abs(first * direction) > 0.9 && std::abs(second * direction) > 0.9;
  // For a sharper bend the point must be on the outer side of the fold. With bend = -0.7 it has to
  // be in front of the first triangle, with 0.7 it must not be.
  const bool isInFront = (place - faces[0].corners[0]) * first > 0.0;
  return isInFront == (bend < 0.0);
}

// ---------------------------------------------------------------------------------------------------------------------
// The polyhedral body of all areas

HRESULT ZEOQDPolyORMIsoCurvesTopExt::BuildPolyBody() {
  ZEOQDPolyORMIsoLineMesher mesher(options.isoValues, *_Mesh);
  // LinkToOrigin needs the vertex numbers that Run hands out, and has to fill its maps before the
  // linked vertices are gathered for the subdivision below.
  if (mesher.Run() < 0 || LinkToOrigin(mesher) < 0) return E_FAIL;
  if (SetProgressionValue(20) < 0) return E_FAIL;
  const ZEORef<ZEOPolyCompactMeshConst> mesh = mesher.MakeMesh();
  if (const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface) {
    ZEOQDPolyBodyDebugUtilities::SavePolyMeshIntoObjFile(folder, "visu_PolyMesh_Surf.obj", mesh.Get());
  }

  // Tells the subdivision which key a triangle has. Triangles count from 1 and the vector from 0,
  // so triangle 1 reads keys[0]. The keys must be pushed in the order in which the mesh numbers
  // its triangles.
  struct Partition : ZEOPolyTrianglePartitionDefiner {
    int GetValue(int triangle) const override { return keys[triangle - 1]; }
    std::vector<int> keys;
  } partition;
  bool isTold = !IsDebugging();
  for (const ZEOQDPolyORMIsoLineMesher::Triangle& triangle : mesher.GetTriangles()) {
    // The key joins the group of the origin face with the area between iso-values. A triangle
    // without a cell keeps group 0 and is still sorted by its area.
    FaceKey key = {0, triangle.area};
    ZEOCell* cell = nullptr;
    if (_Mesh->GetCellOfElement(*triangle.element, cell) == S_OK) {
      _Mesh->GetGroupOfFace(ZEOKVXCast<ZEOFace>(cell), key.group, true);
    } else if (!isTold) {
      Trace() << "WARNING : at least an element is not linked to a ZEOFace Tag in the OrmModel\n";
      isTold = true;
    }
    partition.keys.push_back(_Keys.GetNumber(key));
  }
  ZEORawCollint linkedVertices;
  for (ZEOMapOfIntToPtr::Iterator it(_VertexOfMeshVertex); !it.End(); ++it) linkedVertices.Append(it.GetKey());
  if (ZEOQDPolyORMSubdivideSurface(*mesh, partition, _PolyBody.Out(), &_KeyOfPolyFace, &linkedVertices) < 0) {
    Trace() << "FAILED to generate a polyBody from the iso-mesh.\n";
    return E_FAIL;
  }
  Poly::SetSkinType(_PolyBody.Get());
  SaveCapture("visu_PolyBodyBeforeEdgeCreator.poly", _PolyBody.Get());
  return SetProgressionValue(22) < 0 ? E_FAIL : S_OK;
}

// Finds the vertices and bars of the new mesh that lie on vertices and edges of the origin body.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::LinkToOrigin(const ZEOQDPolyORMIsoLineMesher& mesher) {
  // With old tags, or without an origin body, both maps stay empty and later lookups in them find
  // nothing.
  if (OldTagUsed() || !IsOriginContextSet()) return S_OK;
  const char* failure = "FAILED while saving the link between mesh-vtx/mesh-bar and the OriginBody\n";
  ZEOCell* cell = nullptr;
  for (const int id : _Mesh->GetTaggedNodeIds()) {
    ZEOQDPolyORMNode* node;
    _Mesh->GetNode(id, node);
    const int vertex = mesher.GetMeshVertex(node);
    // Zero means that the node has no vertex in the new mesh, so there is nothing to link.
    if (vertex == 0) continue;
    _Mesh->GetCellOfTag(node->GetFirstTag(), cell);
    if (!ZEOKVXCast<ZEOVertex>(cell)) {
      Trace() << "ERROR while linking a mesh-vtx to a ZEOVertex\n" << failure;
      return E_FAIL;
    }
    _VertexOfMeshVertex.Insert(vertex, cell);
  }
  for (ZEOQDPolyORMEdge* edge : _Mesh->GetEdges()) {
    if (edge->GetFirstTag() == 0 || edge->GetElements().empty()) continue;
    _Mesh->GetCellOfTag(edge->GetFirstTag(), cell);
    if (!ZEOKVXCast<ZEOEdge>(cell)) {
      static constexpr const char* kinds[] = {" a vertex : ", "", " a face : ", " unknowType : "};
      Trace() << "ERROR : a bar is linked to " << (cell ? kinds[cell->GetDimension()] : "NULL. Tag : ")
              << edge->GetFirstTag() << "\n"
              << failure;
      return E_FAIL;
    }
    const std::vector<int> vertices = mesher.GetMeshVerticesOf(*edge);
    // Iso-nodes can split a bar into several pieces. Consecutive vertices form the pieces, and all
    // of them are linked to the same origin edge.
    for (std::size_t k = 1; k < vertices.size(); ++k) {
      // The pair is stored with the lower number first, so the direction of travel doesn't matter:
      // vertices 12, 40, 7 give (12, 40) and (7, 40). CreateBorderEdges must look pairs up in the
      // same order. The braces make minmax return values rather than references.
      const auto [low, high] = std::minmax({vertices[k - 1], vertices[k]});
      _EdgeOfMeshBar.Insert(low, high, cell);
    }
  }
  return S_OK;
}

// Creates edges on the free borders, and links them to the origin edges on which they lie.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::CreateBorderEdges() {
  // New edges get the numbers after this count, so the loop below visits only the border edges
  // that have just been created.
  const int nbFormerEdges = _PolyBody->GetNbEdges();
  if (OldTagUsed()) {
    if (ZEOPolyBodyBoundingEdgesCreator().Run(_PolyBody.Get()) < 0) {
      Trace() << "FAILED to create the border-edges of the PolyBody\n";
      return E_FAIL;
    }
  } else {
    ZEORawCollint vertices;
    for (ZEOMapOfIntToPtr::Iterator it(_VertexOfMeshVertex); !it.End(); ++it) vertices.Append(it.GetKey());
    auto& creator = ZEOQDPolyORMBoundingEdgesVertexCreator::GetInstance(&vertices);
    const HRESULT result = ZEOPolyBodyBoundingEdgesCreator().Run(_PolyBody.Get(), &creator);
    // The creator was given the address of a local array. It is reset before the result is tested,
    // so that this also happens after a failure.
    ZEOQDPolyORMBoundingEdgesVertexCreator::GetInstance(nullptr);
    if (result < 0) {
      Trace() << "FAILED to create the border-edges of the PolyBody, NewTags process.\n";
      return E_FAIL;
    }
  }
  for (int i = nbFormerEdges + 1; i <= _PolyBody->GetNbEdges(); ++i) {
    const ZEOPolyEdge* edge = _PolyBody->GetEdge(i);
    const ZEOPolyEdgeOrbitCurveIterator use(edge->GetFirstOrbit());
    const auto* line = use.End() ? nullptr : dynamic_cast<const ZEOIPolySurfaceVertexLine*>(use.GetCurve());
    if (!line) return E_FAIL;
    ZEOListPtrZEOGeometry origins;
    // Walks the border line segment by segment and gathers the origin edges on which it lies. A
    // line running over several of them lists each one once, and a segment without a link adds
    // nothing.
    for (int rank = 2; rank <= line->GetNbVertices(); ++rank) {
      const auto [low, high] = std::minmax({line->GetVertexId(rank - 1), line->GetVertexId(rank)});
      if (void* origin = _EdgeOfMeshBar.Get(low, high)) origins.AppendOnce(static_cast<ZEOGeometry*>(origin));
    }
    if (origins.Size() == 0 && IsDebugging()) {
      Trace() << "WARNING : impossible to find an origin-edge for a border-edge of fullResult\n";
    }
    _OriginsOf[edge] = origins;
    // Vertex ranks start at 1, so the start vertex matches the first rank and the end vertex the
    // last one.
    const std::pair<const ZEOPolyVertex*, int> ends[] = {{edge->GetStartVertex(), 1},
                                                         {edge->GetEndVertex(), line->GetNbVertices()}};
    for (const auto& [vertex, rank] : ends) {
      auto* origin = static_cast<ZEOGeometry*>(_VertexOfMeshVertex.Get(line->GetVertexId(rank)));
      // An end on an origin vertex gets that vertex, any other end inherits the origins of its
      // edge. A vertex shared by several border edges keeps the entry of the first one visited, as
      // try_emplace doesn't overwrite.
      _OriginsOf.try_emplace(vertex, origin ? ZEOListPtrZEOGeometry{origin} : origins);
    }
  }
  SaveCapture("visu_PolyBodyAfterEdgeCreator.poly", _PolyBody.Get());
  return SetProgressionValue(24) < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::CheckPolyBody() {
  const HRESULT ready = ZEOPolyIsZEOBodyReady(_PolyBody.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr);
  if (SetProgressionValue(55) < 0) return E_FAIL;
  // A negative answer means that the check itself failed, a positive one that the body needs
  // healing, and zero that it can be used as it is.
  if (ready < 0) {
    Trace() << "FAILED to check the polyBody FullResult\n";
    return ready;
  }
  if (ready > 0) {
    Trace() << "WARNING : PolyBody manifold after the subdividor, but still not BodyReady. Heal is used.\n";
    ZEOPolyBodyHealingWithOverlaySurfacicOptions healingOptions;
    healingOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
    healingOptions.SetQDTolerance(_Tolerance);
    healingOptions.SetOverlayTolerance(_Tolerance.GetResolution());
    ZEOPolyBodyHealingWithOverlay healing(healingOptions);
    ZEOQDPolyORMHealingObserver origins;
    ZEORef<ZEOPolyBody> healed;
    // The result is asked for only if the healing ran. A null pointer stands for success.
    const char* failure = healing.Run(_PolyBody.Get(), nullptr) < 0 ? "PolyBodyHealingWithOverlay FAILED\n"
                          : healing.GetResult(healed.Out(), &origins) != S_OK
                              ? "FAILED to get the result of PolyBodyHealingWithOverlay\n"
                              : nullptr;
    if (!failure) {
      // The former body is kept because the healing sources and the old maps refer to its cells by
      // address. The healed body has to be in place before the update, which walks through
      // _PolyBody.
      _FormerPolyBody = _PolyBody;
      _PolyBody = healed;
      if (UpdateMapsAfterOverlayHealing(origins) < 0) failure = "FAILED to update the maps after the OverlayHealing.\n";
    }
    if (failure) {
      Trace() << failure << "FAILED to heal the polyBody\n";
      return E_FAIL;
    }
    SaveCapture("visu_HealedPolyBody.poly", _PolyBody.Get());
  }
  return SetProgressionValue(80) < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::UpdateMapsAfterOverlayHealing(const ZEOQDPolyORMHealingObserver& origins) {
  // Moves the old maps aside and leaves the members empty, so they end up holding only cells of
  // the healed body.
  const ZEOMapOfPtrToInt formerKeys = std::exchange(_KeyOfPolyFace, ZEOMapOfPtrToInt());
  const auto formerOrigins = std::exchange(_OriginsOf, {});
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    const ZEOPolyFace* face = _PolyBody->GetFace(i);
    const ZEOQDPolyORMHealingObserver::Sources* sources = origins.GetSources(face);
    // A face without a source would have no group and no area, so this is an error. For edges and
    // vertices it is allowed.
    if (!sources || sources->empty()) {
      Trace() << "FAIL : HealingWithOverlay generated a new face without linking it to the input faces.\n";
      return E_FAIL;
    }
    if (sources->size() > 1 && IsDebugging()) {
      Trace() << "WARNING : healing with overlay, a new polyFace is generated by more than one old polyFaces.\n   Not "
                 "managed if the old polyFaces are optimized (take the first optimized one as origin).\n";
    }
    // The first key that isn't frozen is chosen, otherwise the last one.
    int key = 0;
    // If the sources have a frozen key 3 and then an unfrozen key 5, the loop stops at 5. If both
    // are frozen, the second one remains. A key of 0 means that the source isn't in the map.
    for (const auto& source : *sources) {
      key = formerKeys.Get(source.cell);
      if (key != 0 && _Keys.Get(key).area != FrozenArea) break;
    }
    if (key == 0) {
      Trace() << "ERROR : a polyFace is not in the map polyFace<->TypeOfFace.\n";
      return E_FAIL;
    }
    _KeyOfPolyFace.Set(face, key);
  }
  const auto update = [&](const ZEOPolyCell* cell) {
    ZEOListPtrZEOGeometry& list = _OriginsOf[cell];  // stays empty if nothing is linked to the origin body
    const ZEOQDPolyORMHealingObserver::Sources* sources = origins.GetSources(cell);
    // A cell without sources goes through an empty list. The loop keeps that temporary alive until
    // it ends.
    for (const auto& source : sources ? *sources : ZEOQDPolyORMHealingObserver::Sources()) {
      const auto found = formerOrigins.find(source.cell);
      if (found != formerOrigins.end()) list.Append(found->second);
    }
  };
  // Only edges and vertices are updated here, because faces are followed by their key and not by a
  // list of origins.
  for (int i = 1; i <= _PolyBody->GetNbEdges(); ++i) update(_PolyBody->GetEdge(i));
  for (int i = 1; i <= _PolyBody->GetNbVertices(); ++i) update(_PolyBody->GetVertex(i));
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// While debugging

void ZEOQDPolyORMIsoCurvesTopExt::SaveFrozenElements() const {
  ZEOUnicodeString path;
  std::ofstream file;
  // This is only a debugging aid, so the method returns quietly if there is no path or the file
  // can't be opened.
  if (!ZEOQDPolyORMGetDebugFilePath("allFrozenElements.obj", path) || !ZEOOpenTextFile(path, file)) return;
  ZEOMapOfPtrToInt numberOf;
  for (const ZEOQDPolyORMElement* element : _Mesh->GetElements()) {
    if (!element->IsFrozen()) continue;
    for (const ZEOQDPolyORMNode* node : element->GetNodes()) {
      // OBJ files number vertices from 1 in the order they are written, hence Size() + 1. Insert
      // returns S_OK only for a new node, so two triangles sharing a bar write four vertices and
      // not six.
      if (numberOf.Insert(node, numberOf.Size() + 1) != S_OK) continue;
      const ZEOMathPoint& place = node->GetPosition();
      file << "v " << place.GetX() << " " << place.GetY() << " " << place.GetZ() << "\n";
    }
    // Comes after the loop over the nodes, so the vertices it refers to are already in the file.
    file << "f";
    for (const ZEOQDPolyORMNode* node : element->GetNodes()) file << " " << numberOf.Get(node);
    file << "\n";
  }
}
