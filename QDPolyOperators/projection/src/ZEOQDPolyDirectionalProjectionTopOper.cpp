/*
 * Projects wires or points onto a target body along a direction, as an operator that can be
 * recorded, reloaded and dumped. The operator class only passes its settings on to the extension,
 * which needs them before it runs. A run sends the whole body, or its domains one after the other,
 * through ZEOQDPolyDirProjectTopElement, keeps the best image with its journal, and can then
 * extend wires that end inside the target. Working objects hold the images made on the way until
 * the final one is released as the result.
 */
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"

#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBasicProjectionTopExt.h"
#include "ZEOQDPolyDirProjectTopElement.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyExtrapolWireOnShellTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

class ZEOQDPolyDirectionalProjectionTopExt : public ZEOQDPolyBasicProjectionTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDirectionalProjectionTopExt, "PolyDirProjection")

  ZEOQDPolyDirectionalProjectionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                       ZEOBody& target, const ZEOMathDirection& direction,
                                       const std::optional<ZEOMathPlane>& plane = std::nullopt)
      : ZEOQDPolyBasicProjectionTopExt(factory, topData, body, target), _Direction(direction), _Plane(plane) {}

  // Projects the domains separately and keeps a single image. If two domains are equally near, the
  // run fails instead of picking one.
  bool keepsNearestOnly = false;
  bool keepsOriginalOrientation = false;
  bool extrapolates = false;

  int RunOperator() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  // The image of the whole body, or the nearest image of its domains so far.
  struct Image {
    // Held by the working objects of the run, not by this struct. Null as long as no projection
    // has given a result.
    ZEOBody* body = nullptr;
    // Each projection writes to a journal of its own, so the steps of an image that isn't chosen
    // never reach the journal of the operator.
    ZEORef<ZEOKVXJournalList> journal;
    // 0 if distances weren't computed, which is harmless when the body is projected as a whole,
    // since there is nothing to compare then.
    double distance = 0;
    // Whether another image came within the resolution of this one. A clearly nearer image
    // replaces the whole struct and so clears the flag.
    bool isTied = false;
  };
  HRESULT ProjectAll(ZEOBody& target, ZEOQDPolyWorkingObjects& working, Image& best);
  HRESULT Project(ZEOBody& body, ZEOBody& target, double start, double end, ZEOQDPolyWorkingObjects& working,
                  Image& best);
  // Extends the wires that end inside the target.
  HRESULT ExtrapolateResultOnTarget(ZEOBody& target, ZEOQDPolyWorkingObjects& working, Image& image);

  ZEOMathDirection _Direction;
  std::optional<ZEOMathPlane> _Plane;  // the plane in which the body lies; the direction is then its normal
};

using Ext = ZEOQDPolyDirectionalProjectionTopExt;

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyDirectionalProjectionTopExt::RunOperator");
  Clear();
  ZEOQDPolyWorkingObjects working;
  ZEOBody* target = GetTargetBody(working);
  if (!target) return E_FAIL;
  if (ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(target)) SetReferencePlanarSurface(*surface);

  Image image;
  // The extension is skipped if the projection fails. A result code of 1 isn't negative, so it
  // passes here and shows up below as a null body.
  if (ProjectAll(*target, working, image) < 0 || ExtrapolateResultOnTarget(*target, working, image) < 0) {
    QDPOLYTRA("%s E_FAIL !\n", "ZEOQDPolyDirectionalProjectionTopExt::RunOperator");
    // The lists may already be filled from an earlier domain when a later one fails or a tie is
    // found, so they are emptied to match the missing result.
    _ResultDomains.RemoveAll();
    _Distances.RemoveAll();
    return E_FAIL;
  }
  // Finding no image is a success without a result, so callers can't take S_OK as proof that there
  // is a body.
  if (!image.body) return S_OK;
  // Done after the extension, which writes its steps to the same journal. Without a journal on the
  // operator, the steps are dropped with the image.
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->InsertJournal(image.journal.Detach());
  ReportExtractedCellsDeletion();
  // Releasing takes the body out of the working objects, which still hold the other images when
  // the function ends.
  SetResult(working.Release(image.body));
  return S_OK;
}

HRESULT Ext::ProjectAll(ZEOBody& target, ZEOQDPolyWorkingObjects& working, Image& best) {
  if (!keepsNearestOnly) return Project(_Body, target, 5.0, 95.0, working, best);
  const ZEOListPtrZEODomain domains = _Body.GetDomains();
  // The domains share the progress from 5 to 95 evenly: three domains get 30 each, running 5 to
  // 35, 35 to 65 and 65 to 95.
  const double share = 90.0 / domains.Size();
  double start = 5.0;
  for (ZEODomain* domain : domains) {
    const ZEOQDPolyTemporaryBody body(*domain);
    // A domain without an image returns 1 and is passed over; only a real failure ends the loop.
    if (Project(*body.Get(), target, start, start + share, working, best) < 0) return E_FAIL;
    start += share;
  }
  // Ties are judged only after the last domain, because a later one may be nearer than both.
  // Distances 10, 10 and 4 succeed with 4, whereas 10, 4 and 4 fail.
  return best.isTied ? Fail("TopObInSmartProjEqualSolution_ERR_4520", "ZEOTopologicalObjects") : S_OK;
}

// Replaces the best image if there is none yet, or if the new one is nearer.
HRESULT Ext::Project(ZEOBody& body, ZEOBody& target, double start, double end, ZEOQDPolyWorkingObjects& working,
                     Image& best) {
  // Distances are computed even if the caller doesn't want them when several domains compete,
  // since they decide which image is kept.
  const ZEOQDPolyDirProjectTopElement::Options ofElement{
      .plane = _Plane,
      .liesOnTarget = options.liesOnTarget,
      .isPlanarModeling = _PlanarModelingRequest != 0,
      .computesDistances = options.computesDistances || (keepsNearestOnly && _Body.GetNbDomains() > 1),
      .maxDistance = options.hasMaxDistance ? std::optional(options.maxDistance) : std::nullopt,
      .keepsNearestOnly = keepsNearestOnly,
      .keepsOriginalOrientation = keepsOriginalOrientation};
  ZEOQDPolyDirProjectTopElement element(_PolyFactory, GetSoftwareConfiguration(), body, target, _Direction, ofElement);
  element.RecordKVXProgressBar(CreateChildProgressBar(start, end));
  Image image{.journal = ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration()))};
  const HRESULT code = element.Run(image.body, image.journal.Get());
  // Handed over before the code is checked, so none of the returns below has to deal with the
  // body.
  working.Add(image.body);
  if (element.HasBeenInterrupted()) Interrupt();
  if (ZEOError* error = element.TakeError()) SetPendingError(error);
  if (code < 0 && _Plane) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", body.GetCells());  // not in its plane
  if (code != S_OK) return code;

  image.distance = element.GetMinimumDistance();
  const double resolution = _Tolerance.GetResolution();
  // An image has to be nearer by at least the resolution to win. With a best distance of 10 and a
  // resolution of 0.001, 9.998 replaces it, 9.9995 and 10.0005 mark a tie but leave the first
  // image in place, and 10.002 changes nothing.
  if (best.body && image.distance > best.distance - resolution) {
    if (image.distance < best.distance + resolution) best.isTied = true;
    return S_OK;
  }
  best = std::move(image);
  // Only reached by an image that has become the best. Distances that were computed just to
  // compare domains aren't passed on.
  if (options.computesDistances) element.CopyResultDomainsAndDistances(_ResultDomains, _Distances);
  return S_OK;
}

// Lays the image down on the target, asks that operator which wire ends stop inside it, and
// extends the wires from there. It changes the image in place, or leaves it alone if there are no
// such ends.
HRESULT Ext::ExtrapolateResultOnTarget(ZEOBody& target, ZEOQDPolyWorkingObjects& working, Image& image) {
  if (!extrapolates || !image.body) return S_OK;
  const ZEOTopData topData(GetSoftwareConfiguration(), image.journal.Get());
  ZEOQDPolySubOperator layDown(
      topData, [&](ZEOTopData* data) { return ZEOCreatePolyLayDownTopOper(&_PolyFactory, data, image.body, &target); });
  if (layDown) layDown->SetDuplicationMode(0);
  // Unlike in Project, a code of 1 counts as a failure here, because an image that exists has to
  // give a result.
  if (RunSubOperator(layDown, 95.0, 96.0) != S_OK) return E_FAIL;
  ZEOListPtrZEOCell ends;
  ZEOListPtrZEODomain wires;
  layDown->IsResultDisconnectingTargetBody(ends, wires);
  if (ends.Size() == 0) return S_OK;

  ZEOQDPolySubOperator extend(topData, [&](ZEOTopData* data) {
    return ZEOCreatePolyExtrapolWireOnShellTopOper(&_PolyFactory, data, layDown.GetResult(), &target, ends, wires);
  });
  if (RunSubOperator(extend, 96.0, 100.0) != S_OK) return E_FAIL;
  // The former image stays with the working objects, so its domains can still be read in the next
  // line.
  image.body = working.Add(extend.TakeResult());
  // The listed domains belong to the former body, so each is looked up again through its first
  // cell. Replacing them in place keeps their ranks in step with _Distances, whose values remain
  // those from before the extension.
  for (ZEODomain*& domain : _ResultDomains) domain = image.body->GetSingleDomain(*domain->GetCell(1));
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // The same calls serve reading and writing, so their names, order and version numbers make up
  // the record format.
  record.Version("iVersion", 9);
  if (record.GetVersion() >= 5) DescribePolyInputs(record);
  // A record holds either the plane or the direction. With a plane, the direction is taken from
  // its normal again, as it was on creation.
  if (record.Optional("InputBodyIsPlanar", _Plane)) {
    record.Plane("InputBodyPlane", *_Plane);
    _Direction = _Plane->GetNormal();
  } else {
    double coordinates[] = {_Direction.GetX(), _Direction.GetY(), _Direction.GetZ()};
    record.Double("ProjectDirectionX", coordinates[0]);
    record.Double("ProjectDirectionY", coordinates[1]);
    record.Double("ProjectDirectionZ", coordinates[2]);
    // The coordinates are local copies, so what was read has to be put back into the direction.
    // Writing leaves it untouched.
    if (record.IsReading()) _Direction = ZEOMathDirection(coordinates[0], coordinates[1], coordinates[2]);
  }
  record.Boolean("LyingOnMode", options.liesOnTarget, 2);
  record.Boolean("ExtrapolationMode", extrapolates, 3);
  // Records before version 6 have a single entry for the nearest mode and none for the
  // orientation, which keeps its default.
  if (record.GetVersion() >= 6) {
    record.Boolean("_KeepNearestOnly", keepsNearestOnly);
    record.Boolean("_KeepOriginalOri", keepsOriginalOrientation);
  } else {
    record.Short("SmartContext", keepsNearestOnly, 3);
  }
  if (record.IsReading()) options.computesDistances = true;  // old records imply it
  record.Boolean("DistanceComputation", options.computesDistances, 4);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 7);
  record.Boolean("_MaxDistanceMode", options.hasMaxDistance, 8);
  record.Length("_MaxDistanceValue", options.maxDistance, 8);
  // The value is still read above, but a version 8 record with the mode on runs without a limit,
  // as it did when it was written.
  if (record.IsReading() && record.GetVersion() < 9) options.hasMaxDistance = false;  // it had no effect
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  const auto yesNo = [](bool value) { return value ? " TRUE " : " FALSE "; };
  ZEOQDPolyBasicProjectionTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 36, "#     ZEOQDPolyDirectionalProjection      ");
  out << "\n";
  if (_Plane) out << "  Input Body Plane  = " << *_Plane << "\n";
  out << "  Projection Direction = " << _Direction << "\n";
  DumpPlanarModeling(out);
  out << "  Extrapolation Mode = " << yesNo(extrapolates) << "\n  Keep Nearest Only = " << yesNo(keepsNearestOnly)
      << "\n  Keep Original Ori = " << yesNo(keepsOriginalOrientation) << "\n";
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyBasicProjectionTopExt::DumpOutputExt(out);
  // Both lists count from 1 and share their ranks. Nothing is printed if no distances were handed
  // over.
  for (int rank = 1; rank <= _Distances.Size(); ++rank) {
    const ZEODomain* domain = _ResultDomains[rank];
    if (!domain) continue;
    out << "ZEOQDPolyDirectionalProjectionTopExt::DumpOutputExt " << ZEOQDPolyNameAndTagInBrackets{domain}
        << " maxdist " << _Distances[rank] << "\n";
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDirectionalProjectionTopOper)

using Oper = ZEOQDPolyDirectionalProjectionTopOper;

void Oper::SetLyingOnMode(unsigned char on) { GetExtension().options.liesOnTarget = on; }
void Oper::SetNearestMode(unsigned char on) { GetExtension().keepsNearestOnly = on; }
void Oper::SetOriginalOriMode(unsigned char on) { GetExtension().keepsOriginalOrientation = on; }
void Oper::SetExtrapolationMode(unsigned char on) { GetExtension().extrapolates = on; }
void Oper::SetCoveredFaces(const ZEOListPtrZEOFace& faces) { GetExtension().options.coveredFaces = faces; }
void Oper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }
void Oper::SetMaxDistanceValue(double distance) { GetExtension().SetMaxDistanceValue(distance); }
// Turning this off leaves the result lists empty, though the nearest mode may still compute
// distances for its own use.
void Oper::SetDistComputation(unsigned char on) { GetExtension().options.computesDistances = on; }
void Oper::GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const {
  GetExtension().GetResultDomainsAndDistances(domains, distances);
}

// Accepts points or wires, not a mixture, on a target of one higher dimension at least: points may
// go onto wires, but wires need faces or more.
unsigned char Oper::CheckIfOperandsAreBothCompliant(ZEOBody& body, ZEOBody& target,
                                                    ZEOSoftwareConfiguration* configuration) {
  short dimension = 0, ofTarget = 2;
  unsigned char isHomogeneous = 1, isTargetHomogeneous = 1;
  body.GetHighestDimension(dimension, isHomogeneous);
  target.GetHighestDimension(ofTarget, isTargetHomogeneous);
  if (!isHomogeneous || dimension > 1 || !isTargetHomogeneous || ofTarget <= dimension) return 0;
  // For points, the dimensions are enough; the form of the target isn't looked at.
  if (dimension == 0) return 1;
  const bool isOnMesh = ZEOQDPolyArePolyhedral(&target);
  // Polyhedral wires may also go onto an infinite plane. Other wires need a polyhedral target and
  // must pass the linear check.
  if (ZEOQDPolyArePolyhedral(&body)) return isOnMesh || ZEOTopBodyTools::GetInfinitePlanarBodySurface(&target);
  return isOnMesh && ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, &body);
}

namespace {

// Null operands count as not compliant, so the create functions return null for them. Missing top
// data only means that there is no configuration.
bool AreCompliant(const ZEOTopData* topData, ZEOBody* body, ZEOBody* target) {
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  return body && target && Oper::CheckIfOperandsAreBothCompliant(*body, *target, configuration);
}

}  // namespace

Oper* ZEOCreatePolyDirectionalProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                ZEOBody* target, const ZEOMathDirection& direction) {
  if (!AreCompliant(topData, body, target)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, *target, direction);
}
// The plane gives the direction through its normal, and the body has to lie in it.
Oper* ZEOCreatePolyDirectionalProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                ZEOBody* target, const ZEOMathPlane& plane) {
  if (!AreCompliant(topData, body, target)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, *target, plane.GetNormal(), plane);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDirProjection(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  if (loader.GetReadInputs().Size() != 2) return nullptr;
  // The first input is the body and the second the target. The default direction only serves to
  // create the operator, as DescribeRecord sets the recorded one on reading.
  Oper* loaded = ZEOCreatePolyDirectionalProjectionTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                           loader.GetReadInput<ZEOBody>(1),
                                                           loader.GetReadInput<ZEOBody>(2), ZEOMathDirection());
  // Inputs after the first two are the covered faces, which aren't part of what DescribeRecord
  // itself lists.
  if (loaded) loaded->SetCoveredFaces(loader.Select<ZEOFace>(loader.GetFurtherInputs()));
  return loader.Finish(loaded);
}
