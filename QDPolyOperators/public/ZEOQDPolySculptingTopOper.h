#pragma once

#include "public/ZEOPolyhedralSculptingOper.h"

class ZEOQDPolySculptingTopExt;

// Adds what other operators need of a sculpting.
class ZEO_OPERATORS_API ZEOQDPolySculptingTopOper : public ZEOPolyhedralSculptingOper {
  ZEO_POLY_OPERATOR(ZEOQDPolySculptingTopOper, ZEOPolyhedralSculptingOper, ZEOQDPolySculptingTopExt)

  int AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) override;
  void SetCuttingSpecification(unsigned char onlyForInlay) override;
  void SetFillingSpecification(unsigned char onlyForInlay) override;
  void SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) override;
  void SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) override;
  void EnableSplitMode(unsigned char splitBodyToSculpt) override;
  int AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) override;
  int AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) override;
  int AddStopperBody(ZEOBody* body, double anchoringLength) override;
  HRESULT EnableFootprintMinimization(const ZEOMathDirection& outwardDirection, const ZEORawColldouble& cuttingAngles,
                                      const ZEORawColldouble& fillingAngles, const double* minLength) override;
  void RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) override;
  void RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) override;
  void RequestScarBody(ZEOKVXJournalList* journal) override;
  ZEOBody* GetCutBody() override;
  ZEOBody* GetFillBody() override;
  ZEOBody* GetScarBody(short& orientation1, short& orientation2) override;
  HRESULT GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) override;

  // Sets how the cut or filled matter is reduced: 0 not at all, 1 and 2 along the bodies to sew, 3 and more everywhere.
  // Modes 2, 4 and 7 leave out walls that would meet.
  void SetPrivateFootprintMinimization(const ZEOMathDirection& outwardDirection, int mode, double cuttingAngle,
                                       double fillingAngle, const double* minLength);
};

ZEO_OPERATORS_API ZEOQDPolySculptingTopOper* ZEOCreatePolySculptingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* bodyToSculpt, ZEOBody* toolBody,
                                                                           short side);
ZEO_OPERATORS_API ZEOQDPolySculptingTopOper* ZEOCreatePolySculptingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* bodyToSculpt);
