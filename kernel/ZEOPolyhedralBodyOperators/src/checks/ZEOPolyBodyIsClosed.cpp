/*
 * Accepts a body as closed only if it has faces and their skin, checked as a solid's, has no gaps.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIsClosed.h"

#include <cmath>

#include "SkinCheck.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

HRESULT ZEOPolyBodyIsClosed::IsBodyClosed(ZEOPolyBody* body, void*) {
  if (!body) return E_FAIL;
  if (body->GetNbFaces() == 0) return S_FALSE;
  const Checks::SkinReport report = Checks::CheckSkin(*body, true, INFINITY);
  return report.isOpen || report.hasFreeBorder ? S_FALSE : S_OK;
}
