#pragma once

#include <memory>

#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosis.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoDiagnosis.h"

class ZEOPolyBody;

namespace Poly {

// What is known about a body's validity.
enum OriginLabel { eOriginTopoValid = 0x40000, eOriginReady = 0x80000, eOriginInvalid = 0x100000 };

}  // namespace Poly

// What is known about a polyhedral body as a whole.
class ZEO_KERNEL_API ZEOPolyBodyAttributes : public ZEOPolyRefCounted {
 public:
  // Does the body hold domains of this dimension (0 to 3)? 0 no, 1 yes, 2 not known.
  int GetDomainAttribute(int dimension) const;
  void SetDomainAttribute(int dimension, int value);

  // 0 = closed: there are faces, and each of their border bars lies on an edge that borders an even number of face
  // sides.
  int GetOpenness() const;

  // Null when the body wasn't diagnosed. The setters take the object over.
  ZEOPolyBodyDiagnosis* GetDiagnosis() const { return _diagnosis.get(); }
  ZEOPolyBodyGeoDiagnosis* GetGeoDiagnosis() const { return _geoDiagnosis.get(); }
  void SetDiagnosis(ZEOPolyBodyDiagnosis* diagnosis) { _diagnosis.reset(diagnosis); }
  void SetGeoDiagnosis(ZEOPolyBodyGeoDiagnosis* diagnosis) { _geoDiagnosis.reset(diagnosis); }

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyBodyGeoServicesHelper;

  explicit ZEOPolyBodyAttributes(const ZEOPolyBody* body) : _body(body) {}

  const ZEOPolyBody* _body;  // Null once the body is gone.
  int _domains[4] = {2, 2, 2, 2};
  int _certificate = 0;  // A Poly::OriginLabel, or 0.
  std::unique_ptr<ZEOPolyBodyDiagnosis> _diagnosis;
  std::unique_ptr<ZEOPolyBodyGeoDiagnosis> _geoDiagnosis;
};
