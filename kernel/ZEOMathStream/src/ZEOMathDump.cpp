// What the mathematical types write to an output, which their own library doesn't know.

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOTolerance.h"

void ZEOMathPoint::Dump(ZEOKVXOutput& out) const { out << *this; }

void ZEOToleranceError(const ZEOTolerance& tolerance) {
  ZEOKVXOutput::GetOut().Print("Tolerance set in error state: %d errors\n", tolerance.GetErrorCount());
}
