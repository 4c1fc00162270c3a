#pragma once

#include <memory>

#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOKVXOutput;
class ZEOKVXStream;
class ZEOQDPolyRecord;
class ZEOTopology;
class ZEOUnicodeString;

// With what the input records of box operators begin: the object that is enclosed. The trace names the loader when it
// is no such record.
void ZEOQDPolyDescribeTopology(ZEOQDPolyRecord& record, const char* loader, ZEOTopology*& topology);

// The result of a box operator in its output record. The box may be null; so is what comes back then, or when the
// record is damaged.
void ZEOQDPolyWriteBox(ZEOKVXStream& stream, short version, const ZEOMathAdvancedBox* box);
std::unique_ptr<ZEOMathAdvancedBox> ZEOQDPolyReadBox(ZEOKVXStream& stream, int version, ZEOKVXOutput& report);

// Are both of the same kind? The text tells which they are.
bool ZEOQDPolyCompareKinds(const ZEOMathAdvancedBox& reference, const ZEOMathAdvancedBox& current,
                           ZEOUnicodeString& text);
