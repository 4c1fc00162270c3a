#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;
class ZEOMathDirection;

// Gives a body the shape of other ones. A body to sew becomes part of its skin. What of the body lies between that and
// a cutting body goes, and what is missing up to a filling body is added.
//
// Orientation 1 of a body to sew says that its oriented normals point out of the matter, -1 that they point into it.
// Matter bodies, imprints and stoppers may also be exact with planar faces.
class ZEO_OPERATORS_API ZEOPolyhedralSculptingOper : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSculptingOper, ZEOQDPolyTopOperator)

 public:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;

  // Cutting and filling body connect the border of the body to sew with the body to sculpt. Each may be null; without
  // both the body to sew changes nothing. Answers the number of bodies to sew.
  virtual int AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) = 0;
  // Only what the bodies to sew bound is cut out, or filled in.
  virtual void SetCuttingSpecification(unsigned char onlyForInlay) = 0;
  virtual void SetFillingSpecification(unsigned char onlyForInlay) = 0;
  // The same, with the bodies that belong to the tool with which the operator was made.
  virtual void SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  virtual void SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  // Nothing is sewn: the result is what the cut leaves of the body to sculpt, or the new skin alone. Only
  // in this way may a cut go across a face that two volumes share.
  virtual void EnableSplitMode(unsigned char splitBodyToSculpt) = 0;

  // A volume that the sculpting divides, too. The journals, which may be null, tell of what stays and of what goes. An
  // exact one comes back exact when nothing cuts it, else polyhedral. Answers the number of such bodies, 0 for none.
  virtual int AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) = 0;
  // A volume or surface that cuts out, or fills in, what it has in common with the body, without a body to sew. Answers
  // the number of such bodies, or of stoppers; 0 for null.
  virtual int AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) = 0;
  // What is cut out or filled in ends at the stopper; what that has in common with the body is cut out, too. Answers
  // their number, 0 for null.
  virtual int AddStopperBody(ZEOBody* body, double anchoringLength) = 0;

  // Raises the walls of what is cut out or filled in where the bodies to sew need them, at angles to the direction, in
  // degrees: one along the bodies to sew, and one along the cutting or filling bodies. Without angles that side stays
  // as it is. E_FAIL for more than two angles; 1 where the environment decides.
  virtual HRESULT EnableFootprintMinimization(const ZEOMathDirection& outwardDirection,
                                              const ZEORawColldouble& cuttingAngles,
                                              const ZEORawColldouble& fillingAngles, const double* minLength) = 0;

  // Further results: what was cut out, what was filled in, and the seam between the new skin and the old one. Journals
  // may be null. Lumps that a connecting body doesn't bound may be left out.
  virtual void RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestScarBody(ZEOKVXJournalList* journal) = 0;
  // After the run. They belong to the caller once they were asked for.
  virtual ZEOBody* GetCutBody() = 0;
  virtual ZEOBody* GetFillBody() = 0;
  // On which side of the seam the new skin lies, and the old one.
  virtual ZEOBody* GetScarBody(short& orientation1, short& orientation2) = 0;
  // What stays of a matter body and what goes; the index counts from 1. Both null for another index.
  virtual HRESULT GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) = 0;
};

// With or without a first tool, which is a body to sew. Null unless all bodies are polyhedral, and for side 2.
ZEO_OPERATORS_API ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOBody* bodyToSculpt, ZEOBody* toolBody,
                                                                               short side);
ZEO_OPERATORS_API ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOBody* bodyToSculpt);
