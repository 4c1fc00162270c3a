#pragma once

#include <memory>

#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOKVXOutput;
class ZEOKVXStream;

// The result of a box operator in its output record. The box may be null; so is what comes back then, or when the
// record is damaged.
void ZEOQDPolyWriteBox(ZEOKVXStream& stream, short version, const ZEOMathAdvancedBox* box);
std::unique_ptr<ZEOMathAdvancedBox> ZEOQDPolyReadBox(ZEOKVXStream& stream, int version, ZEOKVXOutput& report);
