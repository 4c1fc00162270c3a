/*
 * Moves the vertices of a body over a shell, by a given length in a given direction. They are
 * first laid down on the shell, since the normals are retrieved at vertices that lie on it. For
 * each vertex a straight edge is then projected along the local normal to the nearby faces, and
 * the vertex is offset along the resulting wire. The moved vertices are gathered in one new body,
 * which can be laid down on the shell in turn. One vertex that fails makes the whole run fail.
 */
#include "public/ZEOQDPolyOffsetVtxOnShellTopOper.h"

#include <cmath>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyOffsetVtxOnWireTopOper.h"

namespace {

// The faces of a shell, found by their positions, so that a short path over a large shell costs little.
class PlacedFaces {
 public:
  explicit PlacedFaces(const ZEOBody& shell);
  ZEOListPtrZEOCell FindNear(const ZEOMathOBB& place, double margin) const;

 private:
  std::vector<ZEOCell*> _Faces;  // in the order of the tree
  std::vector<ZEOMathOBB> _Boxes;
  ZEOBoxTree _Tree;
};

PlacedFaces::PlacedFaces(const ZEOBody& shell) {
  const ZEOListPtrZEOCell faces = shell.GetCells(2);
  std::vector<ZEOMathBox> boxes;
  for (const ZEOCell* face : faces) face->GetBoundingBox(boxes.emplace_back());
  // Build gives box numbers counted from 0, while the cell list counts from 1. Both vectors are
  // filled in the order of Build, so that an index from ForEach fits them: if the order is 2, 0,
  // 1, index 0 means `faces[3]` and `boxes[2]`.
  for (const int number : _Tree.Build(boxes)) {
    _Faces.push_back(faces[number + 1]);
    _Boxes.emplace_back(boxes[number]);
  }
}

ZEOListPtrZEOCell PlacedFaces::FindNear(const ZEOMathOBB& place, double margin) const {
  ZEOListPtrZEOCell near;
  // The first function decides whether a branch of the tree is entered, the second tests a single
  // face. Only boxes are compared, so the list can hold faces that the path doesn't touch.
  _Tree.ForEach([&](const ZEOMathBox& box) { return place.IsIntersecting(ZEOMathOBB(box), margin); },
                [&](int k) {
                  if (place.IsIntersecting(_Boxes[k], margin)) near.Append(_Faces[k]);
                });
  return near;
}

}  // namespace

// The implementation object. The path of a vertex is a straight edge that is projected to the shell.
class ZEOQDPolyOffsetVtxOnShellTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyOffsetVtxOnShellTopExt, "PolyOffsetVtxOnShell")

  ZEOQDPolyOffsetVtxOnShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& vertexBody,
                                  ZEOBody& shellBody, double length, const ZEOMathDirection& direction)
      : ZEOQDPolyOperTopExt(factory, topData),
        _VertexBody(vertexBody),
        _ShellBody(shellBody),
        _Length(length),
        _Direction(direction) {}

  void SetLayDown(unsigned char on) { _LyingOnMode = on; }

  int RunOperator() override;
  // The loader relies on this order: it takes input 1 as the vertex body and input 2 as the shell.
  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(&_VertexBody, ZEOReadInput);
    AddInputBody(&_ShellBody, ZEOReadInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  using LayDown = ZEOQDPolySubOperator<ZEOQDPolyLayDownTopOper>;
  HRESULT Run(LayDown& layDown, unsigned char duplicates, double start, double end);
  HRESULT MoveVertex(const ZEOVertex& vertex, const PlacedFaces& faces, ZEOBody& body, ZEOVertex*& moved);
  ZEOBody* BuildLine(const ZEOMathPoint& start, const ZEOMathDirection& normal) const;
  ZEOMathOBB GetReach(const ZEOMathPoint& start, const ZEOMathDirection& normal) const;

  ZEOBody& _VertexBody;
  ZEOBody& _ShellBody;
  double _Length;
  ZEOMathDirection _Direction;
  unsigned char _LyingOnMode = 0;
};

int ZEOQDPolyOffsetVtxOnShellTopExt::RunOperator() {
  Clear();
  LayDown start(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &_VertexBody, &_ShellBody);
  });
  if (Run(start, 1, 0, 20) < 0) return E_FAIL;
  // Without a length there is no edge to project, so the laid-down vertices are already the
  // result.
  if (std::abs(_Length) <= _Tolerance.ResolutionForLengthTest()) {
    InsertJournalOf(start);
    SetResult(start.TakeResult());
    return S_OK;
  }

  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  const PlacedFaces faces(_ShellBody);
  for (ZEOCell* vertex : start.GetResult()->GetCells(0)) {
    ZEOVertex* moved = nullptr;
    if (MoveVertex(static_cast<ZEOVertex&>(*vertex), faces, *body, moved) < 0) return E_FAIL;
    if (const ZEOKVXJournalList* journal = start.GetJournal()) {
      ReportCreation(journal->GetFirsts(*vertex, ZEOKVXJournal::ItselfWithoutOrigin), moved);
    }
  }
  if (_LyingOnMode) {
    LayDown end(MakeChildTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, body, &_ShellBody);
    });
    if (Run(end, 0, 80, 100) < 0) return E_FAIL;
    // Without duplication the lay-down may return the very body it was given, which `working`
    // holds already. Only a different body is taken over, together with its journal.
    if (end.GetResult() != body) {
      InsertJournalOf(end);
      body = working.Add(end.TakeResult());
    }
  }
  SetResult(working.Release(body));
  return S_OK;
}

// Fails unless all vertices lie on the shell afterwards.
HRESULT ZEOQDPolyOffsetVtxOnShellTopExt::Run(LayDown& layDown, unsigned char duplicates, double start, double end) {
  if (!layDown) return E_FAIL;
  layDown->SetDuplicationMode(duplicates);
  if (RunSubOperator(layDown, start, end) < 0) return E_FAIL;
  // A run without an error isn't enough, since the lay-down can also end with vertices off the
  // shell. Vertices that lay on it beforehand count as a success.
  const ZEOLayDownDiagnostic diagnostic = layDown->GetDiagnostic();
  const ZEOLayDownAnalysis analysis = layDown->GetAnalysis();
  const bool isComplete = diagnostic != NoLayDown && diagnostic != BodyPartiallyLaid &&
                          (analysis == AlreadyLyingOn || analysis == AfterComputationResultIsLayDown);
  return isComplete ? S_OK : Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
}

HRESULT ZEOQDPolyOffsetVtxOnShellTopExt::MoveVertex(const ZEOVertex& vertex, const PlacedFaces& faces, ZEOBody& body,
                                                    ZEOVertex*& moved) {
  ZEOListPtrZEOFace facesAtStart;
  ZEOListValZEOMathDirection normals;
  ZEOMathDirection normal;
  ZEOMathPoint start;
  // Several faces can meet at the vertex, so their normals are averaged into the one direction
  // used for the projection.
  if (_ToolKit.RetrieveNormalsAtVertexLyingOn(vertex, _ShellBody, facesAtStart, normals, 2) < 0 ||
      ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(normals, normal) < 0 || vertex.GetPoint(start) < 0) {
    return E_FAIL;
  }
  ZEOQDPolyWorkingObjects working;
  // The edge has to come first: its test for a direction parallel to the normal also covers
  // GetReach, whose cross product would vanish.
  ZEOBody* line = working.Add(BuildLine(start, normal));
  if (!line) return Fail("QDPolyInPolyProfileParallel_ERR_9224");
  // The reach has no thickness across the path, so the margin is what catches faces that the path
  // only grazes.
  const ZEOListPtrZEOCell near = faces.FindNear(GetReach(start, normal), _Tolerance.LargeResolutionForLengthTest());
  const ZEOQDPolyTemporaryBody target(near, nullptr, GetSoftwareConfiguration());
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDirectionalProjectionTopOper(&_PolyFactory, topData, line, target.Get(), normal);
  });
  if (RunSubOperator(project, 20, 60) != S_OK) return E_FAIL;

  // The path may also meet other parts of the shell.
  for (ZEODomain* domain : project.GetResult()->GetDomains(1)) {
    auto& wire = static_cast<ZEOWire&>(*domain);
    // Only a wire that begins or ends at the vertex belongs to its path. Wire vertices count from
    // 0, so the last one has the number of edges as its index.
    for (const int end : {0, wire.GetNbEdges()}) {
      ZEOVertex* reference = wire.GetVertex(end);
      ZEOMathPoint place;
      if (reference->GetPoint(place) < 0) return E_FAIL;
      if (place.SquareDistanceTo(start) >= _Tolerance.SquareResolutionForLengthTest()) continue;
      // The edge was built with the sign of `_Length`, so only the distance matters here, but the
      // wire may run either way. If a wire of length 12 ends at the vertex, a length of 10 becomes
      // -10 and leads to place 12 - 10 = 2.
      const double length = end == 0 ? std::abs(_Length) : -std::abs(_Length);
      ZEOQDPolySubOperator offset(MakeChildTopData(), [&](ZEOTopData* topData) {
        return ZEOCreatePolyOffsetVtxOnWireTopOper(&_PolyFactory, topData, &wire, reference, length, ZEOLengthAbsolute);
      });
      // Extrapolation is not switched on, so a path that ends before the full length is covered
      // fails here.
      if (RunSubOperator(offset, 60, 80) != S_OK) return E_FAIL;
      body.AddDomain(*offset.GetResult()->GetDomain(1));
      moved = static_cast<ZEOVertex*>(offset.GetResult()->GetCells(0)[1]);
      return S_OK;
    }
  }
  return Fail("QDPolyInOffsetWithoutResult");  // it would leave the shell at once
}

// Creates a straight edge whose length, seen along the normal, is `_Length`. Returns null if the direction is parallel
// to the normal.
ZEOBody* ZEOQDPolyOffsetVtxOnShellTopExt::BuildLine(const ZEOMathPoint& start, const ZEOMathDirection& normal) const {
  const double angle = normal.GetAngleTo(_Direction);
  // Angles near 0 and near pi both count as parallel. The test also keeps the sine below away from
  // zero.
  if (std::min(angle, ZEOPI - angle) <= _Tolerance.EpsgForAngleTest()) return nullptr;
  // Dividing by the sine makes up for the part of the direction that runs along the normal. With a
  // length of 10 at 30 degrees to the normal, the edge is 10 / 0.5 = 20 long. A negative length
  // turns it round.
  ZEOVertex* const ends[2] = {
      _ToolKit.BuildPolyVertexInSpace(start),
      _ToolKit.BuildPolyVertexInSpace(start + _Length / std::sin(angle) * _Direction),
  };
  ZEOBody* line = nullptr;
  _ToolKit.BuildLinearBodyBetweenPolyVertices(ends, line);
  return line;
}

// Returns the region that the vertex can pass: above and below the path, but no farther than it moves.
ZEOMathOBB ZEOQDPolyOffsetVtxOnShellTopExt::GetReach(const ZEOMathPoint& start, const ZEOMathDirection& normal) const {
  const ZEOMathDirection aside(normal ^ _Direction);
  const ZEOMathDirection axes[3] = {ZEOMathDirection(aside ^ normal), aside, normal};
  // For a length of 10 the box runs from 0 to 10 along the path and from -10 to 10 along the
  // normal. For -10 its centre lies at -5 and it covers -10 to 0, so the centre needs the sign and
  // the half lengths must not have it.
  const double halfLengths[3] = {std::abs(_Length) / 2, 0, std::abs(_Length)};
  ZEOMathOBB reach;
  reach.SetElements(start + _Length / 2 * axes[0], axes, halfLengths);
  return reach;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyOffsetVtxOnShellTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  if (record.GetVersion() >= 2) DescribePolyInputs(record);
  record.Length("LengthValue", _Length);
  record.Direction("OffsetDirection", _Direction);
  record.Boolean("LyingOnMode", _LyingOnMode);
}

void ZEOQDPolyOffsetVtxOnShellTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 33, "#     ZEOQDPolyOffsetVtxOnShell      ", GetSoftwareConfiguration());
  out << "  * VertexBody  = " << ZEOQDPolyNameAndTag{&_VertexBody}
      << "\n  * ShellBody = " << ZEOQDPolyNameAndTag{&_ShellBody} << "\n  Length Value  = " << kvxsetw(6) << _Length
      << "\n  Offset Direction  = " << kvxsetw(6) << _Direction
      << "\n  Lying On Mode = " << ZEOQDPolyTrueFalse(_LyingOnMode) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyOffsetVtxOnShellTopOper)

void ZEOQDPolyOffsetVtxOnShellTopOper::SetLayDown(unsigned char on) { GetExtension().SetLayDown(on); }

ZEOQDPolyOffsetVtxOnShellTopOper* ZEOCreatePolyOffsetVtxOnShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* vertexBody, ZEOBody* shellBody,
                                                                       double length,
                                                                       const ZEOMathDirection& direction) {
  // RunOperator looks at cells of dimension 0 alone, so a body with anything else is refused with
  // null.
  if (!ZEOQDPolyArePolyhedral(vertexBody, shellBody) || !vertexBody->IsHomogeneous(0)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyOffsetVtxOnShellTopOper>(factory, topData, *vertexBody, *shellBody, length,
                                                                      direction);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyOffsetVtxOnShell(ZEOKVXStream& stream, short level,
                                                                         short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The length 0 and the default direction only fill the arguments, as DescribeRecord has an entry
  // for each.
  return loader.Finish(ZEOCreatePolyOffsetVtxOnShellTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                            loader.GetReadInput<ZEOBody>(1),
                                                            loader.GetReadInput<ZEOBody>(2), 0, ZEOMathDirection()));
}
