/*
 * Holds the software configuration and the journal for an operation, and streams the configuration
 * as a level number. The journal isn't written, so reading leaves the current one in place.
 */
#include "ZEOQDModelInterfaces/ZEOTopData.h"

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

ZEOTopData::ZEOTopData(ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* journal)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Journal(ZEORef<ZEOKVXJournalList>::Share(journal)) {}

ZEOTopData::ZEOTopData(const ZEOTopData&) = default;
ZEOTopData& ZEOTopData::operator=(const ZEOTopData&) = default;
ZEOTopData::~ZEOTopData() = default;

void ZEOTopData::SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) {
  _Configuration = ZEORef<ZEOSoftwareConfiguration>::Share(configuration);
}

void ZEOTopData::SetJournal(ZEOKVXJournalList* journal) { _Journal = ZEORef<ZEOKVXJournalList>::Share(journal); }

void ZEOTopData::Stream(ZEOGeoFactory*, ZEOKVXStream& stream) const {
  // Without a configuration the level is -1, so the field is written in either case and the reader
  // finds the same layout.
  const auto level = static_cast<std::int16_t>(_Configuration ? GetKVXLevel(_Configuration.Get(), "ZEOTopData") : -1);
  std::string content;
  ZEOByteWriter(content).Put(level);
  stream.WriteField(ZEOKVXStream::TopDataField, "TopData", content);
}

HRESULT ZEOTopData::UnStream(ZEOGeoFactory*, ZEOKVXStream& stream, int) {
  std::string_view content;
  if (stream.ReadField(ZEOKVXStream::TopDataField, content) < 0) return E_FAIL;
  // The type read must stay the 16-bit one that Stream writes. When the field can't be read, this
  // line isn't reached and the old configuration remains.
  _Configuration.Reset(GetKVXSoftwareConfiguration(ZEOByteReader(content).Get<std::int16_t>()));
  return S_OK;
}
