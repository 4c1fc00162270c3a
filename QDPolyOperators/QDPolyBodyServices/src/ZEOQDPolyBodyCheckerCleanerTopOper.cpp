#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyBodyCheckerCleanerTopExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyCheckerCleanerTopOper)

using Oper = ZEOQDPolyBodyCheckerCleanerTopOper;

void Oper::DoCleaner(unsigned char on) { GetExtension().DoCleaner(on); }
void Oper::SetConversionSAG(double sag) { GetExtension().SetConversionSAG(sag); }
void Oper::EnableSolidRemoval() { GetExtension().EnableSolidRemoval(); }
void Oper::EnableVolumeJournalMode() { GetExtension().EnableVolumeJournalMode(); }
void Oper::EnableCanonicityOnPolyBody() { GetExtension().EnableCanonicityOnPolyBody(); }
void Oper::SetMeshOriVsSurfacicShell(short orientation) { GetExtension().SetMeshOriVsSurfacicShell(orientation); }

void Oper::GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const {
  errors = GetExtension().GetErrors();
  ZEOQDPolyAnomaly::AddRefList(errors);
}
void Oper::GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const {
  warnings = GetExtension().GetWarnings();
  ZEOQDPolyAnomaly::AddRefList(warnings);
}

ZEOGeoPolyBody* Oper::GetGeoPolyBodyOperand() { return GetExtension().GetGeoPolyBodyOperand(); }
ZEOGeoPolyBody* Oper::GetGeoPolyBodyOutput() { return GetExtension().GetGeoPolyBodyOutput(); }
void Oper::GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const {
  GetExtension().GetMapsOfCellsToListOfCells(cells, polyCells);
}

ZEOQDPolyBodyCheckerCleanerTopOper* ZEOCreatePolyBodyCheckerCleanerTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  auto* created = ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body);
  if (created) created->SetPersistencyTransactionMode(0);
  return created;
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyCheckerCleaner(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInputs().Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  return loader.Finish(ZEOCreatePolyBodyCheckerCleanerTopOper(loader.GetFactory(), &loader.GetTopData(), body));
}
