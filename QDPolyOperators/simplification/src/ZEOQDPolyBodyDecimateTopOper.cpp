/*
 * Simplifies a polyhedral body within chordal deviations for faces and edges. The setters and the
 * record fill the options of the extension, which RunOperator then uses. Bodies of dimension 1 go
 * to a wire optimizer that runs as a sub-operator, and those of dimension 2 or 3 to the decimator.
 * On both ways, the journal receives what became of the cells when the body has been changed. The
 * options must be set before the run.
 */
#include "public/ZEOQDPolyBodyDecimateTopOper.h"

#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyDecimator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

namespace {

// Reports to the operand's journal what happens to its cells.
class ZEOQDPolyBodyDecimateObserver : public ZEOPolyBodyUnaryObserver {
 public:
  // Only the reference is stored, so the journal must outlive the observer. Decimate keeps the
  // observer as a local variable for a single run.
  explicit ZEOQDPolyBodyDecimateObserver(ZEOQDPolyOperBodyJournal& journal) : _journal(journal) {}

  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, int orientation) override {
    Append(image, source, orientation);
  }
  void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, int orientation) override {
    Append(image, source, orientation);
  }
  // Vertices come without an orientation, so they are entered with 1.
  void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source) override { Append(image, source, 1); }
  void Image(ZEOPolyCell* image, ZEOPolyCell* source) override {
    // A cell that lacks its image or its source makes no entry. As no orientation is given here, 0
    // is passed.
    if (image && source) Append(*image, *source, 0);
  }

 private:
  void Append(ZEOPolyCell& image, ZEOPolyCell& source, int orientation) {
    _journal.AppendImagePolyCell(image, source, orientation, 0, 0, 0);
  }

  ZEOQDPolyOperBodyJournal& _journal;
};

}  // namespace

// Passes wires to the wire optimizer, and all other bodies to the kernel's decimator.
class ZEOQDPolyBodyDecimateTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyDecimateTopExt, "PolyBodyDecimate")

  ZEOQDPolyBodyDecimateTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyWrappingOperTopExt(factory, topData), _Body(body) {
    // Without a call of the setters, both deviations are the length resolution of the tolerance.
    options.faceDeviation = options.edgeDeviation = _Tolerance.ResolutionForLengthTest();
  }

  // The deviations have no initial values here; the constructor of the extension sets them.
  struct Options {
    double faceDeviation, edgeDeviation;
    unsigned char freezesBoundary = 0;
    // An empty value means that there is no limit, which differs from a limit of 0.
    std::optional<double> maxAngle;  // by which the bars may turn that one bar replaces
  };
  Options options;

  int RunOperator() override;
  // Matches the highest number that DescribeRecord passes along with its fields.
  short GetRecordVersion() const override { return 3; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  // Serves for writing as well as reading, so the order of its calls is the layout of the record.
  // A change of this order would make existing records unreadable.
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  unsigned char GetVolumicMode() override { return _Body.GetDimension() == 3; }
  // Only solids are listed. The list is emptied first, so for faces and wires it comes back empty.
  void GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies) override {
    bodies.RemoveAll();
    if (_Body.GetDimension() == 3) bodies.Append(&_Body);
  }

 private:
  int OptimizeWires();
  HRESULT Decimate(ZEOPolyBody& operand, ZEOQDPolyOperBodyJournal& journal, ZEORef<ZEOPolyBody>& result);

  ZEOBody& _Body;
};

// Accepts bodies whose cells all belong to one dimension, except for mere points. A body of faces
// with a loose wire isn't homogeneous and fails, and so does a body of dimension 0.
int ZEOQDPolyBodyDecimateTopExt::RunOperator() {
  Clear();
  short dimension = 0;
  unsigned char isHomogeneous = 0;
  if (_Body.GetHighestDimension(dimension, isHomogeneous) != S_OK || !isHomogeneous || dimension == 0) {
    return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  if (dimension == 1) return OptimizeWires();

  ZEOPolyBody* operand = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  if (!PreparePolyBodyOperand(_Body, ReportsDeletions, ReportsModifications, operand, journal)) return E_FAIL;
  // A negative answer ends the run. No result has been set by then, here as well as at 80 percent.
  if (SetProgressionValue(20) < 0) return E_FAIL;
  // Holds the decimated body until BuildResultBody has made the result from it.
  ZEORef<ZEOPolyBody> polyResult;
  if (Decimate(*operand, *journal, polyResult) < 0) {
    // The run fails in any case. The error is only set if one could be built for the operand.
    if (ZEOError* error = BuildErrorFromInvalidOpd("QDPolyInPolyBooleanOp_ERR_9291")) SetPendingError(error);
    return E_FAIL;
  }
  if (SetProgressionValue(80) < 0) return E_FAIL;
  ZEOBody* result = nullptr;
  if (BuildResultBody(*polyResult, result, nullptr) < 0) return E_FAIL;
  SetResult(result);
  // Comes last, as it needs the finished result body; the journal entries themselves were made
  // during the decimation.
  ManageJournaling(*result);
  return S_OK;
}

// Passes the options to a new decimator and runs it. Nothing is kept between runs, so options
// changed in between take effect.
HRESULT ZEOQDPolyBodyDecimateTopExt::Decimate(ZEOPolyBody& operand, ZEOQDPolyOperBodyJournal& journal,
                                              ZEORef<ZEOPolyBody>& result) {
  ZEOPolyBodyDecimator decimator;
  decimator.SetChordalDeviation(options.faceDeviation, options.edgeDeviation);
  decimator.DoFreezeBoundaryBars(options.freezesBoundary);
  decimator.DoProcessNormalLayer(1);
  decimator.DoCheckForSelfIntersections(1, _Tolerance);
  decimator.DoAvoidDuplicateTriangles(1);
  // Called only for a limit that was set, so that otherwise the decimator keeps its own default.
  if (options.maxAngle) decimator.SetEdgeBarAngleLimiter(*options.maxAngle);
  // Fills the journal while Run is working, and so must exist until Run returns.
  ZEOQDPolyBodyDecimateObserver observer(journal);
  return decimator.Run(operand, nullptr, &observer, 1, result.Out());
}

// The result is always another body, with the same wires if nothing has changed.
int ZEOQDPolyBodyDecimateTopExt::OptimizeWires() {
  ZEOQDPolySubOperator optimizer(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, &_Body);
  });
  // The function that creates the optimizer may return null, for instance for a body it doesn't
  // accept.
  if (!optimizer) return E_FAIL;
  // Wires have no faces, so only the edge deviation is passed on. The angular criterion is
  // switched on whether or not `maxAngle` is set.
  optimizer->SetChordalDeviation(options.edgeDeviation);
  optimizer->SetAngularCriterion(1);
  if (RunSubOperator(optimizer, 0, 100) != S_OK) return E_FAIL;
  if (optimizer.GetResult() != &_Body) {
    // The journal is taken over while the optimizer still holds its result; only then does the
    // result change hands.
    InsertJournalOf(optimizer);
    SetResult(optimizer.TakeResult());
    return S_OK;
  }
  ZEOKVXOutput::GetOut()
      << "ReplaceBodyAndShareDomains WireOptimizer result == Input body, creating new body and sharing domains\n";
  // The optimizer has returned the operand itself. The new body refers to the same domains at the
  // same locations; they aren't copied. No journal is inserted in this case.
  ZEOBody* result = _PolyFactory.CreateBody();
  for (const auto& [domain, location] : _Body.GetLocatedDomains()) result->AddDomain(*domain, location);
  SetResult(result);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyDecimateTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  short version = 1;
  record.Short("iVersion", version);
  record.Length("Face Chordal Deviation", options.faceDeviation);
  // Must stand between the two deviations. When a record without an edge deviation is read, the
  // face deviation, read just before, applies to the edges too.
  if (record.IsReading()) options.edgeDeviation = options.faceDeviation;
  record.Length("Edge Chordal Deviation", options.edgeDeviation, 2);
  record.Boolean("DoFreezeBoundaryBars", options.freezesBoundary);
  // The angle only follows if Optional reports that there is one. An empty optional must not be
  // dereferenced.
  if (record.Optional("_EdgeBarLimiter", options.maxAngle, 3)) record.Double("_EdgeBarMaxAngle", *options.maxAngle, 3);
}

void ZEOQDPolyBodyDecimateTopExt::DumpExt(ZEOKVXOutput& out) {
  // The part of the base class comes first, then the options under a heading of their own.
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyDecimate      ", GetSoftwareConfiguration());
  out << "  * Body  = " << ZEOQDPolyNameAndTag{&_Body} << "\n  Face Chordal Deviation = " << options.faceDeviation
      << "\n  Edge Chordal Deviation = " << options.edgeDeviation
      << "\n  DoFreezeBoundaryBars = " << (options.freezesBoundary ? " TRUE" : " FALSE") << "\n EdgeBarLimiter = ";
  if (options.maxAngle) {
    out << " ENABLED, MaxAngle = " << *options.maxAngle << "\n\n";
  } else {
    out << "Disabled\n\n";
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyDecimateTopOper)

void ZEOQDPolyBodyDecimateTopOper::SetChordalDeviation(double deviation) { SetChordalDeviations(deviation, deviation); }
// Bars on edges and bars inside faces can thus have different limits. SetChordalDeviation passes
// the same value for both.
void ZEOQDPolyBodyDecimateTopOper::SetChordalDeviations(double face, double edge) {
  GetExtension().options.faceDeviation = face;
  GetExtension().options.edgeDeviation = edge;
}
void ZEOQDPolyBodyDecimateTopOper::DoFreezeBoundaryBars(unsigned char on) {
  GetExtension().options.freezesBoundary = on;
}
// Any value switches the limiter on, even 0. No setter here switches it off again.
void ZEOQDPolyBodyDecimateTopOper::SetEdgeBarAngleLimiter(double maxAngle) {
  GetExtension().options.maxAngle = maxAngle;
}

// Returns null if the body isn't polyhedral. The check has to come first, as the body is passed on
// by reference.
ZEOQDPolyBodyDecimateTopOper* ZEOCreatePolyBodyDecimateTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyDecimateTopOper>(factory, topData, *body);
}

// Creates the same operator and returns it as its interface. Null is passed through.
ZEOPolyhedralBodyDecimator* ZEOCreatePolyhedralBodyDecimator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body) {
  return ZEOCreatePolyBodyDecimateTopOper(factory, topData, body);
}

// Has C linkage, so it can be found by its plain name. The operator is made by the same function
// as for other callers, with input 1, the body, and must pass the same check.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyDecimate(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(
      ZEOCreatePolyBodyDecimateTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1)));
}
