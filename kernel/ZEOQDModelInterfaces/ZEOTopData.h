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

// How an operator treats a declared input: 33 the run changes or reuses its cells, 32 it only reads them,
// 34 a further object.
using ZEOTopCheckJournalType = int;

// The context of a topological operator: a software configuration and a journal, both optional.
// It holds a reference of its own on both; a copy names the same journal.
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

  // Records hold the configuration's level and no journal. Reading gives the shared configuration of that level, or
  // none when none was written. Factory and mode change nothing.
  void Stream(ZEOGeoFactory* factory, ZEOKVXStream& stream) const;
  HRESULT UnStream(ZEOGeoFactory* factory, ZEOKVXStream& stream, int mode = 1);

 private:
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  ZEORef<ZEOKVXJournalList> _Journal;
};
