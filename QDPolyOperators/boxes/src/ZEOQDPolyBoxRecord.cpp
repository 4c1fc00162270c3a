/*
 * Writes and reads the parts of records that box operators share, and compares the kinds of two
 * boxes. A box is stored as a number for its kind followed by its data, and reading uses the
 * number to create an empty box that the stream then fills.
 */
#include "ZEOQDPolyBoxRecord.h"

#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyRecord.h"

void ZEOQDPolyDescribeTopology(ZEOQDPolyRecord& record, const char* loader, ZEOTopology*& topology) {
  record.Header();
  // On writing, this initial value goes into the record. On reading, it is replaced by what the
  // record holds, and then checked.
  unsigned char type = 'T';
  record.UnsignedChar("Type", type);
  if (type != 'T') {
    ZEOKVXOutput::GetOut() << loader << " : ERROR : Unknown object type : " << static_cast<char>(type) << "\n";
  }
  record.Require(type == 'T');
  record.Object("Topology", topology);
}

// Creates an empty box of the kind with this number in records. Returns null for an unknown number.
static std::unique_ptr<ZEOMathAdvancedBox> MakeBox(unsigned int code) {
  switch (code) {
    case 1:
      return std::make_unique<ZEOMathAABB>();
    case 2:
      return std::make_unique<ZEOMathOBB>();
    case 3:
      return std::make_unique<ZEOMathOBBCloud>();
    default:
      return nullptr;
  }
}

void ZEOQDPolyWriteBox(ZEOKVXStream& stream, short version, const ZEOMathAdvancedBox* box) {
  ZEOQDPolyRecord record(stream, version);
  record.Header();
  // Kinds start at 0, so they are shifted by one to leave 0 for a missing box. An OBB has kind 1
  // and is written as 2, which MakeBox turns back into an OBB.
  unsigned int code = box ? box->GetType() + 1 : 0;
  record.UnsignedLong("BoxType", code);
  if (box) stream.WriteAdvancedBox("AdvBox", *box);
}

std::unique_ptr<ZEOMathAdvancedBox> ZEOQDPolyReadBox(ZEOKVXStream& stream, int version, ZEOKVXOutput& report) {
  const ZEOKVXTQBScaleManager unscaled(1.0);
  ZEOQDPolyRecord record(stream, static_cast<short>(version), unscaled);
  record.Header();
  unsigned int code = 0;
  record.UnsignedLong("BoxType", code);
  std::unique_ptr<ZEOMathAdvancedBox> box = MakeBox(code);
  // The number 0 of a missing box is reported here too.
  if (!box) report << "ERROR : wrong BoxType : " << code << "\n";
  const bool isRead = box && stream.ReadAdvancedBox(*box, "") == S_OK;
  // Close comes first in the condition so that the record is closed even if the box could not be
  // read.
  return record.Close() && isRead ? std::move(box) : nullptr;
}

bool ZEOQDPolyCompareKinds(const ZEOMathAdvancedBox& reference, const ZEOMathAdvancedBox& current,
                           ZEOUnicodeString& text) {
  static constexpr const char* names[] = {"AABB", "OBB", "OBBCloud"};
  const int expected = reference.GetType(), found = current.GetType();
  // This check keeps the index into the names within range. Two boxes of the same unknown kind
  // therefore do not count as equal.
  if (std::max(expected, found) > ZEOMathOBBCloudType) {
    text = ZEOUnicodeString::Format("incorrect type of ZEOMathAdvancedBox : %d : %d", expected, found);
  } else if (expected != found) {
    text = ZEOUnicodeString::Format("BoxType_Ref = %d : BoxType_Cur = %d : different types", expected, found);
  } else {
    text = ZEOUnicodeString::Format("BoxType_Ref = %s : BoxType_Cur = %s\n", names[expected], names[found]);
    return true;
  }
  return false;
}
