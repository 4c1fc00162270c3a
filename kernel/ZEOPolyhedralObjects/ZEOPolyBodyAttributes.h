#pragma once

#include <memory>

#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosis.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoDiagnosis.h"

class ZEOPolyBody;

namespace Poly {

// Known validity of a body.
enum OriginLabel { eOriginTopoValid = 0x40000, eOriginReady = 0x80000, eOriginInvalid = 0x100000 };

}  // namespace Poly

// Known properties of a polyhedral body as a whole.
class ZEO_KERNEL_API ZEOPolyBodyAttributes : public ZEOPolyRefCounted {
 public:
  // Whether the body has domains of this dimension (0 to 3): 0 no, 1 yes, 2 not known.
  int GetDomainAttribute(int dimension) const;
  void SetDomainAttribute(int dimension, int value);

  // Returns 0 if the body is closed: it has faces, and each of their border bars lies on an edge that bounds an even
  // number of face sides.
  int GetOpenness() const;

  // Null if the body wasn't diagnosed. The setters take ownership.
  ZEOPolyBodyDiagnosis* GetDiagnosis() const { return _diagnosis.get(); }
  ZEOPolyBodyGeoDiagnosis* GetGeoDiagnosis() const { return _geoDiagnosis.get(); }
  void SetDiagnosis(ZEOPolyBodyDiagnosis* diagnosis) { _diagnosis.reset(diagnosis); }
  void SetGeoDiagnosis(ZEOPolyBodyGeoDiagnosis* diagnosis) { _geoDiagnosis.reset(diagnosis); }

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyBodyGeoServicesHelper;

  explicit ZEOPolyBodyAttributes(const ZEOPolyBody* body) : _body(body) {}

  const ZEOPolyBody* _body;  // null once the body is deleted
  int _domains[4] = {2, 2, 2, 2};
  int _certificate = 0;  // a `Poly::OriginLabel`, or 0
  std::unique_ptr<ZEOPolyBodyDiagnosis> _diagnosis;
  std::unique_ptr<ZEOPolyBodyGeoDiagnosis> _geoDiagnosis;
};
