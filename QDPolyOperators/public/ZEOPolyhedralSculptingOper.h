#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;
class ZEOMathDirection;

// Reshapes a body by others. A body to sew becomes part of its skin. Matter between the body to sew and a cutting body
// is removed, and space between it and a filling body is filled.
//
// The orientation of a body to sew is 1 if its oriented normals point out of the matter, and -1 if they point into it.
// Matter bodies, imprints and stoppers may also be exact bodies with planar faces.
class ZEO_OPERATORS_API ZEOPolyhedralSculptingOper : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralSculptingOper, ZEOQDPolyTopOperator)

 public:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;

  // Adds a body to sew. The cutting and the filling body connect its border with the body to sculpt. Each may be null;
  // without both, the body to sew changes nothing. Returns the number of bodies to sew.
  virtual int AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) = 0;
  // With `onlyForInlay`, matter is only cut out, or filled in, where bodies to sew bound it.
  virtual void SetCuttingSpecification(unsigned char onlyForInlay) = 0;
  virtual void SetFillingSpecification(unsigned char onlyForInlay) = 0;
  // These set the cutting and the filling body of the tool with which the operator was made, and `onlyForInlay` as
  // above.
  virtual void SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  virtual void SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  // Nothing is sewn. The result is what the cut leaves of the body to sculpt or, without `splitBodyToSculpt`, the new
  // skin alone. Only in this mode may a cut cross a face between two volumes.
  virtual void EnableSplitMode(unsigned char splitBodyToSculpt) = 0;

  // Adds a volume that the sculpting divides, too. The journals, which may be null, receive what happens to the part
  // that is kept and to the part that is removed. An exact body stays exact if nothing cuts it, and becomes polyhedral
  // otherwise. Returns the number of matter bodies, or 0 for a null body.
  virtual int AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) = 0;
  // Adds a volume or surface that cuts out what it has in common with the body or, with `isFilling`, fills it in. It
  // needs no body to sew. With `isStopper`, it is a stopper without anchoring length. Returns the number of imprints or
  // of stoppers, or 0 for a null body.
  virtual int AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) = 0;
  // Adds a body at which the matter that is cut out or filled in ends. What it has in common with the body to sculpt is
  // cut out, too. Returns the number of stoppers, or 0 for a null body.
  virtual int AddStopperBody(ZEOBody* body, double anchoringLength) = 0;

  // Reduces what is cut out or filled in to what the bodies to sew need, with walls that lean against the direction.
  // The angles are in degrees: the first one applies along the bodies to sew, the second one along the cutting or
  // filling bodies. A side without angles isn't reduced. Gaps up to `minLength`, which may be null, are closed. Returns
  // E_FAIL for more than two angles, and 1 if an environment variable decides instead.
  virtual HRESULT EnableFootprintMinimization(const ZEOMathDirection& outwardDirection,
                                              const ZEORawColldouble& cuttingAngles,
                                              const ZEORawColldouble& fillingAngles, const double* minLength) = 0;

  // These request further results: what was cut out, what was filled in, and the seam (scar) between the new and the
  // old skin. The journals may be null. With `ignoreLumpsNotConnected`, lumps that no connecting body bounds are left
  // out.
  virtual void RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestScarBody(ZEOKVXJournalList* journal) = 0;
  // The further results, after the run. Each belongs to the caller once it was returned.
  virtual ZEOBody* GetCutBody() = 0;
  virtual ZEOBody* GetFillBody() = 0;
  // Returns the seam. The new skin lies on the side `orientation1` of it, and the old skin on the side `orientation2`.
  virtual ZEOBody* GetScarBody(short& orientation1, short& orientation2) = 0;
  // Returns the part of a matter body that is kept, and the part that is removed. The index counts from 1; for an
  // invalid one both are null.
  virtual HRESULT GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) = 0;
};

// The tool, which is optional, is a body to sew, and `side` is its orientation. Return null unless all bodies are
// polyhedral, and for side 2.
ZEO_OPERATORS_API ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOBody* bodyToSculpt, ZEOBody* toolBody,
                                                                               short side);
ZEO_OPERATORS_API ZEOPolyhedralSculptingOper* ZEOCreatePolyhedralSculptingOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOBody* bodyToSculpt);
