#include "public/ZEOQDPolyDirectionalParallelTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySideDump.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"

// The implementation object: a parallel in the plane across the direction, projected onto the support.
class ZEOQDPolyDirectionalParallelTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDirectionalParallelTopExt, "PolyDirParallel")

  ZEOQDPolyDirectionalParallelTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wireBody,
                                     ZEOBody& support, const ZEOMathDirection& direction, bool isInSupport)
      : ZEOQDPolyOperTopExt(factory, topData), _WireBody(wireBody), _SupportBody(support), _Direction(direction) {
    options.isInSupport = isInSupport;
    if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&support)) return;
    SetReferencePlanarSurface(static_cast<ZEOSurface&>(*support.GetCells(2)[1]->GetGeometry()));
  }

  struct Options {
    double offsetValue = 0;
    short parallelSide = ZEOSideRight;
    unsigned char roundedMode = 1;
    unsigned char lyingOnMode = 0;
    unsigned char isInSupport = 0;  // The support is the plane across the direction.
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(&_WireBody, ZEOReadInput);
    AddInputBody(&_SupportBody, ZEOReadInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  HRESULT FindSupportSide(short& side);
  short GetSideAlong(const ZEOBody& laid) const;
  template <class Create>
  HRESULT MakeParallel(Create create, double progress, ZEOBody*& parallel);
  HRESULT Project(ZEOBody& parallel, const ZEOMathPlane& plane);

  ZEOBody& _WireBody;
  ZEOBody& _SupportBody;
  ZEOMathDirection _Direction;
};

int ZEOQDPolyDirectionalParallelTopExt::RunOperator() {
  Clear();
  short side = 0;
  if (!_WireBody.IsHomogeneous(1) || FindSupportSide(side) < 0) return E_FAIL;
  ZEOBody* parallel = nullptr;
  if (options.isInSupport) {
    const auto create = [&](ZEOTopData* topData) {
      return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, &_WireBody, &_SupportBody);
    };
    if (MakeParallel(create, 100, parallel) != S_OK) return E_FAIL;
    SetResult(parallel);
    return S_OK;
  }

  ZEOMathPoint centre;
  if (side == 0 || _ToolKit.EstimateCenterPointOnTopologicalObject(_WireBody, centre) < 0) return E_FAIL;
  const ZEOMathPlane plane(centre, side * _Direction);
  const auto create = [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, &_WireBody, plane);
  };
  if (MakeParallel(create, 60, parallel) != S_OK) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  working.Add(parallel);
  return Project(*parallel, plane);
}

// 1 when the normals of the support along the wires point where the direction does, -1 when they point against it, else
// 0. Fails when the wires don't lie on the support.
HRESULT ZEOQDPolyDirectionalParallelTopExt::FindSupportSide(short& side) {
  ZEOQDPolySubOperator layDown(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &_WireBody, &_SupportBody);
  });
  if (layDown) {
    layDown->SetDuplicationMode(1);
    // Wires that were projected onto the support without spare points leave it by the resolution, or hardly more.
    layDown->SetTolerance(2 * _Tolerance.ResolutionForLengthTest());
  }
  if (RunSubOperator(layDown, 0, 20) != S_OK || !layDown->IsResultFullyCoveringInitialBody()) return E_FAIL;
  if (!options.isInSupport) side = GetSideAlong(*layDown.GetResult());
  return S_OK;
}

short ZEOQDPolyDirectionalParallelTopExt::GetSideAlong(const ZEOBody& laid) const {
  short common = 0;
  for (const ZEOCell* edge : laid.GetCells(1)) {
    ZEOListValZEOMathDirection normals;
    _ToolKit.AverageNormalsOnShellAlongEdgeLyingOn(static_cast<const ZEOEdge&>(*edge), _SupportBody, nullptr, normals);
    if (normals.Size() == 0) return 0;
    for (const ZEOMathDirection& normal : normals) {
      const double along = normal * _Direction;
      if (std::abs(along) <= _Tolerance.EpsgForRelativeTest()) return 0;
      const short side = along > 0 ? 1 : -1;
      if (common == -side) return 0;
      common = side;
    }
  }
  return common;
}

template <class Create>
HRESULT ZEOQDPolyDirectionalParallelTopExt::MakeParallel(Create create, double progress, ZEOBody*& parallel) {
  ZEOQDPolySubOperator offset(MakeChildTopData(), create);
  if (!offset) return E_FAIL;
  offset->SetOffsetValue(options.offsetValue);
  offset->SetParallelSide(options.parallelSide);
  offset->SetRoundedMode(options.roundedMode);
  if (options.isInSupport) {
    offset->SetLyingOnMode(options.lyingOnMode);
    if (_PlanarModelingRequest) offset->EnablePlanarModeling();
  }
  if (const HRESULT code = RunSubOperator(offset, 20, progress); code != S_OK) return code;
  InsertJournalOf(offset);
  parallel = offset.TakeResult();
  return S_OK;
}

HRESULT ZEOQDPolyDirectionalParallelTopExt::Project(ZEOBody& parallel, const ZEOMathPlane& plane) {
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDirectionalProjectionTopOper(&_PolyFactory, topData, &parallel, &_SupportBody, plane);
  });
  if (!project) return E_FAIL;
  project->SetLyingOnMode(options.lyingOnMode);
  if (_PlanarModelingRequest) project->EnablePlanarModeling();
  if (RunSubOperator(project, 60, 100) != S_OK) return E_FAIL;
  InsertJournalOf(project);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(parallel, *journal, 0, 0);
  }
  SetResult(project.TakeResult());
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyDirectionalParallelTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 3);
  double x = _Direction.GetX(), y = _Direction.GetY(), z = _Direction.GetZ();
  record.Double("ParallelDirectionX", x);
  record.Double("ParallelDirectionY", y);
  record.Double("ParallelDirectionZ", z);
  _Direction = ZEOMathDirection(ZEOMathVector(x, y, z));
  record.Length("OffsetValue", options.offsetValue);
  record.Short("ParallelSide", options.parallelSide);
  record.Boolean("RoundedMode", options.roundedMode);
  record.Boolean("LyingOnMode", options.lyingOnMode, 2);
  record.Boolean("_PlanarParallelMode", options.isInSupport, 3);
  record.Require(!options.isInSupport || _ReferencePlanarSurface);
  record.Boolean("_PlanarModelingRequest", _PlanarModelingRequest, 3);
}

void ZEOQDPolyDirectionalParallelTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 36, "#     ZEOQDPolyDirectionalParallel      ", GetSoftwareConfiguration());
  out << "  * Wire Body  = " << ZEOQDPolyNameAndTag{&_WireBody}
      << "\n  * Support Body = " << ZEOQDPolyNameAndTag{&_SupportBody} << "\n  Parallel Direction = " << _Direction
      << (options.isInSupport ? " = IMPLICIT Direction normal to the input infinite planar Body !\n" : "\n")
      << "  Offset Value   = " << kvxsetw(6) << options.offsetValue << "\n  Parallel Side  = ";
  ZEOQDPolyDumpSide(out, options.parallelSide);
  out << "\n  Parallel Mode  =  " << (options.roundedMode ? " ROUNDED \n" : " SHARP \n");
  DumpPlanarModeling(out);
  out << "  LyingOnMode Mode = " << (options.lyingOnMode ? " TRUE \n" : " FALSE \n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDirectionalParallelTopOper)

using Oper = ZEOQDPolyDirectionalParallelTopOper;

void Oper::SetOffsetValue(double value) { GetExtension().options.offsetValue = value; }
void Oper::SetParallelSide(short side) { GetExtension().options.parallelSide = side; }
void Oper::SetRoundedMode(unsigned char on) { GetExtension().options.roundedMode = on; }
void Oper::SetLyingOnMode(unsigned char on) { GetExtension().options.lyingOnMode = on; }
void Oper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }

Oper* ZEOCreatePolyDirectionalParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                              ZEOBody* infinitePlanarBody) {
  ZEOMathPlane plane;
  int orientation = 1;
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(infinitePlanarBody, &plane, &orientation)) return nullptr;
  const ZEOMathDirection direction(orientation * plane.GetNormal());
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, *infinitePlanarBody, direction, true);
}

Oper* ZEOCreatePolyDirectionalParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                              ZEOBody* support, const ZEOMathDirection& direction) {
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  if (!ZEOQDPolyArePolyhedral(support) && !ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(support)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, *support, direction, false);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDirParallel(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyDirectionalParallelTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                               loader.GetReadInput<ZEOBody>(1),
                                                               loader.GetReadInput<ZEOBody>(2), ZEOMathDirection()));
}
