#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;
class ZEOKVXJournalList;
class ZEOKVXStream;
class ZEOSoftwareConfiguration;

// What an operator does with its finished result: 0 leaves it open, 1 freezes it.
using ZEOBodyFreezeMode = int;

// How an operator uses a declared input: 32 only reads its cells, 33 changes or reuses them, 34 marks any other object.
using ZEOTopCheckJournalType = int;

// The context of a topological operator: a software configuration and a journal, both optional. It holds a counted
// reference to each; a copy shares the same journal.
class ZEO_KERNEL_API ZEOTopData {
 public:
  ZEOTopData(ZEOSoftwareConfiguration* configuration = nullptr, ZEOKVXJournalList* journal = nullptr);
  ZEOTopData(const ZEOTopData&);
  ZEOTopData& operator=(const ZEOTopData&);
  ~ZEOTopData();

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }
  void SetJournal(ZEOKVXJournalList* journal);
  ZEOKVXJournalList* GetJournal() const { return _Journal.Get(); }

  // Records contain the level of the configuration, but no journal. Reading sets the shared configuration of that
  // level, or none if none was written. Factory and mode have no effect.
  void Stream(ZEOGeoFactory* factory, ZEOKVXStream& stream) const;
  HRESULT UnStream(ZEOGeoFactory* factory, ZEOKVXStream& stream, int mode = 1);

 private:
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  ZEORef<ZEOKVXJournalList> _Journal;
};
