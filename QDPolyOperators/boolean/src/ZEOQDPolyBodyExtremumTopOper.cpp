/*
 * Finds where a polyhedral body ends along a direction, on its low or high side, and returns that
 * end as a new body. RunOperator first lets FindPlace measure one extreme point, then tries the
 * results from the largest to the smallest: cells of the body that lie in the plane through this
 * point, a line cut out by that plane, and at last a single vertex. The signed distance of the
 * point from an origin is kept beside the result, written with the output and compared when an
 * output is validated.
 */
#include "public/ZEOQDPolyBodyExtremumTopOper.h"

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyDistanceBodyBody.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

class ZEOQDPolyBodyExtremumTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyExtremumTopExt, "PolyBodyExtremum")

  ZEOQDPolyBodyExtremumTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOMinMax type,
                              const ZEOMathVector& direction, const ZEOMathPoint& origin)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Type(type), _Direction(direction), _Origin(origin) {}

  // Set at the end of a successful run and read by the public operator's getter. It belongs to the
  // extreme point, so it is the same whichever kind of body is returned.
  double distance = 0;

  int RunOperator() override;
  // Must agree with DescribeRecord and ValidateOutputExt, which branch on this number: the output
  // holds the distance from version 3 on.
  short GetRecordVersion() const override { return 3; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOReadInput); }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // The extreme point of the body, and the cell on which it lies.
  struct Place {
    ZEOMathPoint point;
    // Can be null after the measurement; CreateVertex then reports the vertex without sources.
    ZEOCell* cell = nullptr;
  };
  HRESULT FindPlace(Place& place);
  ZEOBody* CreatePlanarBody(const ZEOMathPoint& point, ZEOMathBox box);
  ZEOBody* CopyCells(const ZEOMathPlane& plane);
  ZEOBody* FindLine(const Place& place);
  ZEOBody* CreateVertex(const Place& place);

  ZEOBody& _Body;
  // In the run it only selects the corner of the box in FindPlace. The later steps start from the
  // point found there and are the same for both types.
  ZEOMinMax _Type;
  // Its length need not be 1, but a zero vector makes the run fail.
  ZEOMathVector _Direction;
  // Changes the reported distance alone, not the resulting body.
  ZEOMathPoint _Origin;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyExtremumTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyBodyExtremumTopExt::RunOperator");
  Clear();
  Place place;
  // The zero test has to come first, because the planes and the distance below are built from a
  // direction that a zero vector doesn't have.
  if (_Direction.Norm() == 0 || FindPlace(place) < 0) return E_FAIL;
  const bool isWire = _Body.GetDimension() == 1;
  ZEOBody* result = nullptr;
  // Wires have their own versioning level, so an older level can give faces for a solid but still
  // a vertex for a wire. A body of dimension 0 goes straight to CreateVertex.
  if (_Body.GetDimension() > 0 && ZEOQDPolyVars::qdpolyextremumboolean != 0 &&
      CheckVersioningLevel(isWire ? ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_003
                                  : ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_002)) {
    result = CopyCells(ZEOMathPlane(place.point, ZEOMathDirection(_Direction)));
    if (!result) result = FindLine(place);
  }
  // A null from the steps above can also come from an interrupted sub-operator, so the
  // interruption is tested before a vertex is built in place of a larger result.
  if (!result && !HasBeenInterrupted()) result = CreateVertex(place);
  if (!result) return E_FAIL;
  SetResult(result);
  // The sign is kept: with the origin at z = 1 and the direction (0, 0, 1), an extreme point at z
  // = 5 gives 4 and one at z = -2 gives -3.
  distance = (place.point - _Origin) * ZEOMathDirection(_Direction);
  QDPOLYTRA("_DistFromOriginAlongDirection = %f\n", distance);
  return S_OK;
}

// Finds the point of the body that is nearest to a plane that touches its box.
HRESULT ZEOQDPolyBodyExtremumTopExt::FindPlace(Place& place) {
  ZEOMathBox box;
  if (_Body.GetBoundingBox(box) != S_OK) return E_FAIL;
  ZEOMathPoint corner;
  for (int axis = 0; axis < 3; ++axis) {
    // Picks the corner farthest along the direction for a maximum, and farthest against it for a
    // minimum. For the direction (1, 0, -1) and a maximum this is high x, low y, low z. Where a
    // coordinate is 0 either end will do, as moving along that axis stays in the plane.
    const bool isHigh = (_Direction.GetCoord(axis) > 0) == (_Type == ZEOMaximum);
    corner.SetCoord(axis, (isHigh ? box.GetHigh() : box.GetLow()).GetCoord(axis));
  }
  ZEOMathBox around = box;
  // The corner is on the plane, so a point of the body is at most one diagonal away from its
  // projection onto the plane. The larger box leaves room for these projections: a box of 3 x 4 x
  // 12 grows by 13.
  around.Inflate(box.GetLow().DistanceTo(box.GetHigh()));
  ZEOQDPolyWorkingObjects working;
  ZEOBody* plane = working.Add(CreatePlanarBody(corner, around));
  const std::unique_ptr<ZEOQDPolyDistanceBodyBody> measure(
      ZEOCreateQDPolyDistanceBodyBodyOp(&_PolyFactory, GetSoftwareConfiguration(), &_Body, plane));
  if (!measure) return E_FAIL;
  measure->SetDistanceType(ZEODistanceMinimum);
  measure->SetDistanceMode(ZEODistanceGeneral);
  if (measure->Run() != 0) return E_FAIL;
  ZEOMathPoint onPlane;
  ZEOCell* ofPlane = nullptr;
  // The plane touches the box from outside, so the point of the body nearest to it is also the
  // extreme one. The point on the plane isn't needed.
  measure->GetPoints(place.point, onPlane);
  measure->GetSupportCells(place.cell, ofPlane);
  QDPOLYTRA("  _MinDistPoint = %f %f %f\n", place.point.GetX(), place.point.GetY(), place.point.GetZ());
  return SetProgressionValue(30.0) < 0 ? E_FAIL : S_OK;
}

ZEOBody* ZEOQDPolyBodyExtremumTopExt::CreatePlanarBody(const ZEOMathPoint& point, ZEOMathBox box) {
  ZEOBody* body = nullptr;
  ZEOFace* face = nullptr;
  ZEOQDPolyPlanarBodyBuilder builder(ZEOMathPlane(point, ZEOMathDirection(_Direction)), box, _PolyFactory,
                                     GetSoftwareConfiguration());
  return builder.Run(body, face, nullptr) < 0 ? nullptr : body;
}

// Copies the faces that lie in the plane, or the edges of wires. Returns null if there are none.
ZEOBody* ZEOQDPolyBodyExtremumTopExt::CopyCells(const ZEOMathPlane& plane) {
  ZEOCloneManager clone(&_PolyFactory, 1, GetSoftwareConfiguration());
  ZEOListPtrZEOCell originals, copies;
  // Solids and surfaces are searched for faces, wires for edges. Loose edges of a body that also
  // has faces are not looked at here; they are left to FindLine.
  const int dimension = std::min<int>(_Body.GetDimension(), 2);
  for (ZEOCell* cell : _Body.GetCells(dimension)) {
    if (!ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(GetSoftwareConfiguration(), *cell, _Tolerance.GetResolution(),
                                                      plane)) {
      continue;
    }
    originals.Append(cell);
    clone.Add(cell);
  }
  // A failed copy looks the same to the caller as an empty list: both lead on to FindLine.
  if (originals.Size() == 0 || clone.Run() != 0) return nullptr;
  for (ZEOCell* original : originals) {
    copies.Append(static_cast<ZEOCell*>(clone.ReadImage(original)));
    if (!GetWorkingJournal()) continue;
    clone.WriteReport(original, GetWorkingJournal(), ZEOKVXJournal::Creation);
    // The boundary of a copied cell is copied with it, so it needs its own journal entries: the
    // edges of a face, or the vertices of an edge.
    ZEOListPtrZEOCell bounding = original->GetCells(dimension - 1);
    for (const ZEODomain* domain : original->GetDomains()) {
      if (domain->GetDimension() < dimension - 1) bounding.Append(domain->GetCells());  // a single vertex in a face
    }
    for (ZEOCell* cell : bounding) clone.WriteReport(cell, GetWorkingJournal(), ZEOKVXJournal::Creation);
  }
  return CreateBodyFromListOfCells(copies);
}

// Returns the line in which the body ends, or null if it ends in a point, or if no line can be found.
ZEOBody* ZEOQDPolyBodyExtremumTopExt::FindLine(const Place& place) {
  ZEOMathBox box;
  _Body.GetBoundingBox(box);
  ZEOQDPolyWorkingObjects working;
  // The box isn't enlarged as in FindPlace, because this plane passes through the body and the
  // line can't leave the body's box.
  ZEOBody* plane = working.Add(CreatePlanarBody(place.point, box));
  if (!plane) return nullptr;
  ZEOQDPolySubOperator intersect(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, &_Body, plane);
  });
  if (intersect) {
    // Operands are counted from 1 here, so this is _Body, not the plane.
    intersect->SetLyingOnOperand(1, 1);
    intersect->AuthorizeNotReadyBody();
  }
  // A result of dimension 0 means that the body ends in points; the null then makes the caller
  // build a vertex.
  if (TrySubOperator(intersect, 30.0, 90.0) != S_OK || intersect.GetResult()->GetDimension() != 1) return nullptr;
  // In the journal, the line comes from the body alone.
  ReportCreation({}, plane->GetCells(2)[1]);
  // The order matters: the temporary face is entered as created before this journal, which may
  // name it as a source, and as deleted after it, so that it doesn't remain in the final journal.
  InsertJournalOf(intersect);
  ReportDeletion(plane->GetCells(2)[1]);
  ZEOBody* line = intersect.TakeResult();
  for (ZEODomain* corner : line->GetDomains(0)) {  // the body may also end in single points
    // Reported before the removal, while the domain still belongs to the line.
    ReportDeletion(corner->GetCells());
    line->RemoveDomain(*corner, 1);
  }
  return line;
}

ZEOBody* ZEOQDPolyBodyExtremumTopExt::CreateVertex(const Place& place) {
  // Holds the vertex body until the end. It is released to the caller only if the lay-down ends
  // without an error but also without S_OK; otherwise the laid-down body, or null, is returned.
  ZEOQDPolyWorkingObjects working;
  ZEOVertex* vertex = _ToolKit.BuildPolyVertexInSpace(place.point);
  ZEOBody* body = working.Add(CreateBodyFromListOfCells({vertex}));
  if (GetWorkingJournal()) {
    ZEOListPtrZEOGeometry sources;
    short dimension = 0;
    if (place.cell) ZEOQDPolyOperBodyJournal::RetrieveBodyCellsForReporting(*place.cell, _Body, sources, dimension);
    ReportCreation(sources, vertex);
  }
  ZEOQDPolySubOperator layDown(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, body, &_Body);
  });
  // The vertex has already been reported as created, so laying it down on the body counts as a
  // change to it.
  if (layDown) layDown->SetJournalType(ZEOKVXJournal::Modification);
  const HRESULT code = RunSubOperator(layDown, 90.0, 100.0);
  if (code != S_OK) return code < 0 ? nullptr : working.Release(body);
  InsertJournalOf(layDown);
  return layDown.TakeResult();
}

// ---------------------------------------------------------------------------------------------------------------------
// Records and dump

void ZEOQDPolyBodyExtremumTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Records before version 3 carry a version entry of their own, and the inputs follow from
  // version 2 on. The order of the entries is the format and must stay.
  if (record.GetVersion() < 3) record.Version("iVersion", 3);
  if (record.GetVersion() >= 2) DescribePolyInputs(record);
  record.Point("", _Origin);
  record.Vector("", _Direction);
  // The same code serves both ways: the side is prepared for writing, and _Type is set again from
  // what the record leaves in it. Minimum is -1; other values give a maximum.
  short side = _Type == ZEOMinimum ? -1 : 1;
  record.Short("", side);
  _Type = side == -1 ? ZEOMinimum : ZEOMaximum;
}

void ZEOQDPolyBodyExtremumTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperTopExt::WriteOutputExt(stream);
  // Follows the output of the base class, the order in which ValidateOutputExt reads it back.
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  record.Length("_DistFromOriginAlongDirection", distance);
}

unsigned char ZEOQDPolyBodyExtremumTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                             int version) {
  if (!ZEOQDPolyOperTopExt::ValidateOutputExt(reference, report, version)) return 0;
  // Older references hold no distance, so the verdict of the base class stands.
  if (version < 3) return 1;
  // Without a scale manager, lengths are read with the factor 1.
  const ZEOKVXTQBScaleManager unscaled(1.0), *scaling = GetKVXTQBScaleManager();
  ZEOQDPolyRecord record(reference, static_cast<short>(version), scaling ? *scaling : unscaled);
  record.Header();
  double expected = 0;
  record.Length("_DistFromOriginAlongDirection", expected);
  const double difference = distance - expected;
  // Close is called first, so the record is finished even if the distances differ. With a
  // resolution of 0.001, a difference of 0.002 passes and one of 0.004 fails.
  const bool isValid = record.Close() && std::abs(difference) <= 3 * _Tolerance.LargeResolutionForLengthTest();
  const int precision = report.SetPrecision(20);
  report << "ZEOQDPolyBodyExtremumTopExt::ValidateOutputExt refDistFromOriginAlongDirection : " << expected
         << "\nZEOQDPolyBodyExtremumTopExt::ValidateOutputExt   _DistFromOriginAlongDirection : " << distance;
  if (!isValid) report << " delta " << difference;
  report << (isValid ? " : OK\n" : " : KO\n");
  // The report belongs to the caller, so its precision is put back.
  report.SetPrecision(precision);
  return isValid;
}

void ZEOQDPolyBodyExtremumTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyExtremumTopExt::DumpExt", GetSoftwareConfiguration());
  out << "_Type = " << _Type << "\n_Dir  = " << _Direction.GetX() << " " << _Direction.GetY() << " "
      << _Direction.GetZ() << "\n_Orig = " << _Origin.GetX() << " " << _Origin.GetY() << " " << _Origin.GetZ()
      << "\n_Body " << ZEOQDPolyNameAndTagInBrackets{&_Body} << " CellsMaxDim " << _Body.GetDimension()
      << " IsHomogeneous " << ZEOQDPolyTrueFalse(_Body.IsHomogeneous(_Body.GetDimension())) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyExtremumTopOper)

double ZEOQDPolyBodyExtremumTopOper::GetDistanceFromOriginAlongDirection() const { return GetExtension().distance; }

ZEOQDPolyBodyExtremumTopOper* ZEOCreatePolyBodyExtremumTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, ZEOMinMax type,
                                                               const ZEOMathVector& direction,
                                                               const ZEOMathPoint& origin) {
  // Tested before the body is dereferenced. A zero direction isn't refused here but in
  // RunOperator, so an operator can be created before its direction is known.
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyExtremumTopOper>(factory, topData, *body, type, direction, origin);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyExtremum(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Type, direction and origin are starting values; DescribeRecord covers all three. The body is
  // input 1, the one that AddInputBody registers.
  return loader.Finish(ZEOCreatePolyBodyExtremumTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                        loader.GetReadInput<ZEOBody>(1), ZEOMinimum, {}, {}));
}
