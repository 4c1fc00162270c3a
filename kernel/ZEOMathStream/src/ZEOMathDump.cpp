// Output of the mathematical types. Their own library doesn't use ZEOKVXOutput.

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOTolerance.h"

void ZEOMathPoint::Dump(ZEOKVXOutput& out) const { out << *this; }

void ZEOToleranceError(const ZEOTolerance& tolerance) {
  ZEOKVXOutput::GetOut().Print("Tolerance set in error state: %d errors\n", tolerance.GetErrorCount());
}
