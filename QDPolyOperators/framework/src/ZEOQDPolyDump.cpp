#include "framework/ZEOQDPolyDump.h"

#include <string>

#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

void ZEOQDPolyDumpHeading(ZEOKVXOutput& out, int nbDashes, const char* title,
                          const ZEOSoftwareConfiguration* configuration) {
  const std::string line = "# " + std::string(nbDashes, '-') + "\n";
  out << line.c_str() << title << "\n" << line.c_str() << "\n";
  out << "#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6) << GetKVXLevel(configuration, title) << "\n\n";
}

ZEOKVXOutput& operator<<(ZEOKVXOutput& out, ZEOQDPolyNameAndTag name) {
  return name.object ? out << name.object->GetTypeName() << "#" << name.object->GetTag() : out;
}
