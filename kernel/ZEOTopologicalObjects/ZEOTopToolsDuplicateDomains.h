#pragma once

#include "ZEOTopologicalObjects/ZEOTopOperator.h"

// Puts reversed copies of a body's domains into another body: new domains over the same cells, every orientation
// turned. `Run` answers the number of domains that could not be copied.
class ZEO_KERNEL_API ZEOTopToolsDuplicateDomains : public ZEOTopOperator {
  ZEO_META_CLASS(ZEOTopToolsDuplicateDomains, ZEOTopOperator)

 public:
  ~ZEOTopToolsDuplicateDomains() override;

 protected:
  int RunOperator() override;

 private:
  friend ZEO_KERNEL_API ZEOTopToolsDuplicateDomains* ZEOCreateTopToolsDuplicateDomains(
      ZEOBody* source, int, int, const ZEOListPtrZEODomain& domains, const ZEOTopData& topData, ZEOBody* target, int);

  ZEOTopToolsDuplicateDomains(ZEOBody& source, const ZEOListPtrZEODomain& domains, const ZEOTopData& topData,
                              ZEOBody& target);

  ZEOBody& _Source;
  ZEOListPtrZEODomain _Domains;
  ZEOBody& _Target;
};

// An empty list means all domains. The numbers are always 2, 3 and 1. Null without source or target; the caller deletes
// the operator.
ZEO_KERNEL_API ZEOTopToolsDuplicateDomains* ZEOCreateTopToolsDuplicateDomains(ZEOBody* source, int, int,
                                                                              const ZEOListPtrZEODomain& domains,
                                                                              const ZEOTopData& topData,
                                                                              ZEOBody* target, int);
