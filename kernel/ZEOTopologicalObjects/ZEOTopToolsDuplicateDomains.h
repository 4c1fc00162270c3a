#pragma once

#include "ZEOTopologicalObjects/ZEOTopOperator.h"

// Adds reversed copies of a body's domains to another body: new domains with the same cells in the opposite
// orientation. `Run` returns the number of domains that couldn't be copied.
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

// An empty list stands for all domains. The unnamed numbers are always 2, 3 and 1. Returns null without source or
// target. The caller deletes the operator.
ZEO_KERNEL_API ZEOTopToolsDuplicateDomains* ZEOCreateTopToolsDuplicateDomains(ZEOBody* source, int, int,
                                                                              const ZEOListPtrZEODomain& domains,
                                                                              const ZEOTopData& topData,
                                                                              ZEOBody* target, int);
