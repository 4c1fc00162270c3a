/*
 * Extends an error with two lists of bodies that locate it; both lists are replaced together and
 * copied out together, in the same order.
 */
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"

ZEOKVXDiagnosis::ZEOKVXDiagnosis(const ZEOString& messageId, const ZEOString& catalogue)
    : ZEOError(messageId, catalogue) {}

ZEOKVXDiagnosis::~ZEOKVXDiagnosis() = default;

void ZEOKVXDiagnosis::SetLocation(const ZEOListPtrZEOBody& first, const ZEOListPtrZEOBody& second) {
  _first = first;
  _second = second;
}

void ZEOKVXDiagnosis::GetLocation(ZEOListPtrZEOBody& first, ZEOListPtrZEOBody& second) const {
  first = _first;
  second = _second;
}
