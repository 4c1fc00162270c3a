/*
 * Traces the time, the objects and, on request, the memory of a run, from the construction of a
 * transaction to its destruction. Transactions of one thread form a chain from `current` through
 * _Enclosing, so they must be destroyed on their own thread in the reverse order of their
 * construction. While one of them gathers and writes its information, the timers of all enclosing
 * ones stand still, which keeps the cost of tracing out of their times. If qdpolyperf is 0, a
 * transaction just takes its place in the chain.
 */
#include "framework/ZEOQDPolyTransaction.h"

#include <algorithm>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

// The innermost transaction of this thread.
thread_local ZEOQDPolyTransaction* current = nullptr;

const char* TextOf(const ZEOString* id) { return id ? id->CStr() : ""; }

// Faces whose geometry isn't a polyhedral surface add nothing.
int CountTriangles(const ZEOListPtrZEOCell& faces) {
  int count = 0;
  for (const ZEOCell* cell : faces) {
    const auto* face = ZEOKVXCast<ZEOFace>(cell);
    const auto* surface = face ? ZEOKVXCast<ZEOGeoPolySurface>(face->GetGeometry()) : nullptr;
    if (surface) count += surface->GetMesh()->GetNbTriangles();
  }
  return count;
}

void WriteObjects(const ZEOListPtrZEOIKVXObject& objects) {
  // Objects that aren't bodies get no line but still count in the numbering: of three objects with
  // a curve in second place, the trace shows 1/3 and 3/3.
  for (int rank = 1; rank <= objects.Size(); ++rank) {
    const auto* body = ZEOKVXCast<ZEOBody>(objects[rank]);
    if (!body) continue;
    short dimension = 4;
    unsigned char homogeneous = 1;
    body->GetHighestDimension(dimension, homogeneous);
    const ZEOListPtrZEOCell faces = body->GetCells(2);
    const bool isExact = ZEOTopTools::IsAKVXExactTopology(body);
    QDPOLYTRA(0, "Process obj %d/%d %sBody fac %d tri %d maxdim %d homo %s\n", rank, objects.Size(),
              isExact ? "CX" : "PH", faces.Size(), isExact ? 0 : CountTriangles(faces), dimension,
              homogeneous ? "TRUE" : "FALSE");
  }
}

}  // namespace

ZEOQDPolyTransaction::ZEOQDPolyTransaction(ZEOQDPolyOperTopExt& run)
    : ZEOQDPolyTransaction(TextOf(run.GetOperatorId()), &run, nullptr) {}

ZEOQDPolyTransaction::ZEOQDPolyTransaction(ZEOQDPolyOperGeoExt& run)
    : ZEOQDPolyTransaction(TextOf(run.GetOperatorId()), nullptr, &run) {}

ZEOQDPolyTransaction::ZEOQDPolyTransaction(const char* name) : ZEOQDPolyTransaction(name, nullptr, nullptr) {}

// Reads qdpolyperf once into _Active, so End runs exactly if Start did, even if the variable
// changes in between.
ZEOQDPolyTransaction::ZEOQDPolyTransaction(const char* name, ZEOQDPolyOperTopExt* topRun, ZEOQDPolyOperGeoExt* geoRun)
    : _Name(name), _TopRun(topRun), _GeoRun(geoRun), _Active(ZEOQDPolyVars::qdpolyperf != 0), _Enclosing(current) {
  // Inactive transactions join the chain too, since the destructor sets `current` back in either
  // case.
  current = this;
  if (_Active) Start();
}

ZEOQDPolyTransaction::~ZEOQDPolyTransaction() {
  if (_Active) End();
  current = _Enclosing;
}

// The own timer starts last, so that listing the inputs and reading the memory don't count in the
// time of the run.
void ZEOQDPolyTransaction::Start() {
  QDPOLYSTA(0, "ZEOQDPolyTransaction::Sta %s", _Name);
  PauseEnclosing();
  ZEOListPtrZEOIKVXObject inputs;
  if (_TopRun) _TopRun->OptionalDefinitionOfInputs(inputs);
  if (_GeoRun) _GeoRun->OptionalDefinitionOfInputs(inputs);
  WriteObjects(inputs);
  if (ZEOQDPolyVars::qdpolyperf >= 2) {
    WriteMemoryInUse();
    // The last three entries of _Memory are the available amounts, in the order of the three
    // totals before them. End compares with this copy.
    std::copy_n(_Memory + 3, 3, _AvailableAtStart);
  }
  ResumeEnclosing();
  _Timer.Start();
}

// Mirrors Start: the own timer stops first, before the outputs are gathered.
void ZEOQDPolyTransaction::End() {
  _Timer.Stop();
  PauseEnclosing();
  ZEOListPtrZEOIKVXObject outputs;
  if (_TopRun) _TopRun->OptionalDefinitionOfOutputs(outputs);
  if (_GeoRun) _GeoRun->OptionalDefinitionOfOutputs(outputs);
  WriteObjects(outputs);
  if (ZEOQDPolyVars::qdpolyperf >= 2) {
    WriteMemoryInUse();
    QDPOLYTRA(0, "ZEOQDPolyTransaction::Mem Available ");
    constexpr const char* Names[] = {"DeltaPhys", "DeltaVirt", "DeltaPage"};
    for (int kind = 0; kind < 3; ++kind) {
      // The amounts are unsigned, so the difference wraps if less is available than at the start;
      // the cast makes it negative again. From 1000 down to 600 gives -400.
      const auto delta = static_cast<long long>(_Memory[3 + kind] - _AvailableAtStart[kind]);
      QDPOLYTRANI(0, " %s=%lldKB", Names[kind], delta);
    }
    QDPOLYTRANI(0, "\n");
  }
  ResumeEnclosing();
  QDPOLYEND(0, "ZEOQDPolyTransaction::End %s CPU %f ELA %f", _Name, _Timer.GetCPUTime(), _Timer.GetElapsedTime());
}

// Entries 0 to 2 are totals and 3 to 5 what is available of each. Of 8000 KB with 2000 available,
// 6000 are used, which is 75%. A total of 0 gives 0% instead of a division by zero.
void ZEOQDPolyTransaction::WriteMemoryInUse() {
  ZEOSysGetMemoryInfo(_Memory);
  for (unsigned long long& amount : _Memory) amount /= 1024;
  QDPOLYTRA(0, "ZEOQDPolyTransaction::Mem Used ");
  constexpr const char* Names[] = {"PhysMem", "VirtMem", "PageMem"};
  for (int kind = 0; kind < 3; ++kind) {
    const unsigned long long total = _Memory[kind];
    const unsigned long long used = total - _Memory[3 + kind];
    const double share = total ? 100.0 * static_cast<double>(used) / static_cast<double>(total) : 0.0;
    QDPOLYTRANI(0, " %s=%f%% (%llu/%lluKB)", Names[kind], share, used, total);
  }
  QDPOLYTRANI(0, "\n");
}

void ZEOQDPolyTransaction::PauseEnclosing() {
  for (ZEOQDPolyTransaction* outer = _Enclosing; outer; outer = outer->_Enclosing) outer->_Timer.Stop();
}

// Starts the timers of active transactions only; those of inactive ones were never started and
// must stay so.
void ZEOQDPolyTransaction::ResumeEnclosing() {
  for (ZEOQDPolyTransaction* outer = _Enclosing; outer; outer = outer->_Enclosing) {
    if (outer->_Active) outer->_Timer.Start();
  }
}
