#pragma once

#include <memory>

#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOKVXOutput;
class ZEOKVXStream;
class ZEOQDPolyRecord;
class ZEOTopology;
class ZEOUnicodeString;

// Describes the beginning of the input records of box operators: the enclosed object. If the record is of another kind,
// the trace names the loader.
void ZEOQDPolyDescribeTopology(ZEOQDPolyRecord& record, const char* loader, ZEOTopology*& topology);

// Write and read the result of a box operator in its output record. The box may be null. Reading returns null for such
// a record, and for a damaged one.
void ZEOQDPolyWriteBox(ZEOKVXStream& stream, short version, const ZEOMathAdvancedBox* box);
std::unique_ptr<ZEOMathAdvancedBox> ZEOQDPolyReadBox(ZEOKVXStream& stream, int version, ZEOKVXOutput& report);

// Returns whether both boxes are of the same kind. `text` receives their kinds.
bool ZEOQDPolyCompareKinds(const ZEOMathAdvancedBox& reference, const ZEOMathAdvancedBox& current,
                           ZEOUnicodeString& text);
