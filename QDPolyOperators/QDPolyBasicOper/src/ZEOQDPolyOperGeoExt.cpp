/*
 * Forms the common base of extensions for polyhedral geometric operators: it holds the factory,
 * configuration and tool kit, writes records and dumps the settings. A derived class describes its
 * fields once in `DescribeRecord`, and `WriteInputExt` calls that after the base's own inputs.
 */
#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyTopOpFactory.h"

ZEOSoftwareConfiguration* ZEOQDPolyOperGeoExt::CreateConfigForPolyExtensible(short level) {
  // From level 1 on, the configuration of that level is used; for 0 or less a new default one is
  // made.
  return level >= 1 ? GetKVXSoftwareConfiguration(level) : new ZEOSoftwareConfiguration;
}

ZEOQDPolyOperGeoExt::ZEOQDPolyOperGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration)
    : _PolyFactory(factory),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(&configuration)),
      _ToolKit(factory, &configuration) {}

ZEOQDPolyOperGeoExt::~ZEOQDPolyOperGeoExt() = default;

unsigned char ZEOQDPolyOperGeoExt::IsPolyOperator() { return 1; }

ZEOExtKVXReplay* ZEOQDPolyOperGeoExt::IsRecordableExt(short& level, short& version) {
  level = 1;
  version = GetRecordVersion();
  return new ZEOQDPolyTopOpFactory;
}

void ZEOQDPolyOperGeoExt::WriteInputExt(ZEOKVXStream& stream) {
  // The base's inputs come first in the stream, so a reader must take them before the fields of
  // the record.
  ZEOExtGeoOperator::WriteInputExt(stream);
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  DescribeRecord(record);
}

void ZEOQDPolyOperGeoExt::OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject&) {}
void ZEOQDPolyOperGeoExt::OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject&) {}

void ZEOQDPolyOperGeoExt::DumpExt(ZEOKVXOutput& out, unsigned char header) {
  constexpr const char* Line = "# -----------------------------\n";
  if (header) out << Line << "# ZEOQDPolyOperGeoExt::DumpExt\n" << Line << "\n";
  out << "#  Contextual SoftwareConfig - KVXLevel = " << kvxsetw(6)
      << GetKVXLevel(_Configuration.Get(), "ZEOQDPolyOperGeoExt::DumpExt") << "\n\n";
  out << "ZEOQDPolyOperGeoExt::DumpExt";
  if (_ScaleManager) {
    out << " ScaleManager Ratio " << _ScaleManager->GetScaleRatio() << "\n";
  } else {
    out << " No ScaleManager defined, ERROR\n";
  }
}
