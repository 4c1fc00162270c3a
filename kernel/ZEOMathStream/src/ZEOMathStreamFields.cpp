/*
 * Stores numbers, texts, arrays and geometric objects as fields of a stream, and reads them back.
 * A write function turns its value into bytes and passes them to WriteField with a kind. The read
 * function asks for the same kind, so reads have to follow the order of the writes; it ignores the
 * label. Numbers are copied as they lie in memory, while geometry goes through ZEOByteWriter and
 * ZEOByteReader, whose calls must match one by one. Content that can't be decoded ends in Fail(),
 * a request that doesn't fit the field in plain E_FAIL.
 */
#include <cstring>

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOMathStream/ZEOMathStream.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

// Stores the bytes of the object itself, in the byte order of the machine. So T has to be
// trivially copyable, without pointers.
template <class T>
HRESULT ZEOMathStream::WriteValue(Kind kind, const char* label, const T& value) {
  return WriteField(kind, label, std::string_view(reinterpret_cast<const char*>(&value), sizeof value));
}

template <class T>
HRESULT ZEOMathStream::ReadValue(Kind kind, T& value) {
  std::string_view content;
  if (ReadField(kind, content) < 0) return E_FAIL;
  // Copied instead of cast, since the bytes in the stream need not be aligned for T.
  std::memcpy(&value, content.data(), sizeof value);
  return S_OK;
}

// The number of values isn't stored separately, only the bytes: three doubles give 24. The reader
// has to know the count. An empty array gives a field without content.
template <class T>
HRESULT ZEOMathStream::WriteArray(Kind kind, const char* label, const ZEOColl<T>& values) {
  return WriteField(kind, label, {reinterpret_cast<const char*>(values.Data()), values.Size() * sizeof(T)});
}

// Empties `values` first, so after a failure the caller finds no old values in it.
template <class T>
HRESULT ZEOMathStream::ReadArray(Kind kind, int count, ZEOColl<T>& values) {
  values.RemoveAll();
  Item item;
  if (!IsNext(kind, item)) return E_FAIL;
  const std::string_view content = GetBytes(item.content);
  // A negative count has to be caught first, because the multiplication would turn it into a huge
  // unsigned number. The size must fit exactly: for 24 bytes of doubles, only a count of 3 is
  // accepted.
  if (count < 0 || content.size() != count * sizeof(T)) return E_FAIL;
  values.SetSize(count);
  // memcpy must not get a null pointer, even for 0 bytes, and an empty array may have no memory.
  if (count > 0) std::memcpy(values.Data(), content.data(), content.size());
  // Moves on only after success, so a wrong count doesn't skip the field.
  _position = item.content.end;
  return S_OK;
}

HRESULT ZEOMathStream::WriteBoolean(const char* label, unsigned char value) {
  // Any value but 0 is stored as 1. Without the cast, T would be bool instead of the type that
  // ReadBoolean uses.
  return WriteValue(BooleanField, label, static_cast<unsigned char>(value != 0));
}
HRESULT ZEOMathStream::ReadBoolean(const char*, unsigned char& value) {
  if (ReadValue(BooleanField, value) < 0) return E_FAIL;
  // Normalizes again, so that a stored 7 also arrives as 1.
  value = value != 0;
  return S_OK;
}
HRESULT ZEOMathStream::WriteUnsignedChar(const char* label, unsigned char value) {
  return WriteValue(UnsignedCharField, label, value);
}
HRESULT ZEOMathStream::ReadUnsignedChar(const char*, unsigned char& value) {
  return ReadValue(UnsignedCharField, value);
}
HRESULT ZEOMathStream::WriteShort(const char* label, short value) { return WriteValue(ShortField, label, value); }
HRESULT ZEOMathStream::ReadShort(const char*, short& value) { return ReadValue(ShortField, value); }
HRESULT ZEOMathStream::WriteLong(const char* label, int value) { return WriteValue(LongField, label, value); }
HRESULT ZEOMathStream::ReadLong(const char*, int& value) { return ReadValue(LongField, value); }
HRESULT ZEOMathStream::WriteUnsignedLong(const char* label, unsigned int value) {
  return WriteValue(UnsignedLongField, label, value);
}
HRESULT ZEOMathStream::ReadUnsignedLong(const char*, unsigned int& value) {
  return ReadValue(UnsignedLongField, value);
}
HRESULT ZEOMathStream::WriteFloat(const char* label, float value) { return WriteValue(FloatField, label, value); }
HRESULT ZEOMathStream::ReadFloat(const char*, float& value) { return ReadValue(FloatField, value); }
HRESULT ZEOMathStream::WriteDouble(const char* label, double value) { return WriteValue(DoubleField, label, value); }
HRESULT ZEOMathStream::ReadDouble(const char*, double& value) { return ReadValue(DoubleField, value); }

HRESULT ZEOMathStream::WriteText(const char* label, const ZEOUnicodeString& value) {
  return WriteField(TextField, label, value.CStr());
}
HRESULT ZEOMathStream::ReadText(const char*, ZEOUnicodeString& value) {
  std::string_view content;
  if (ReadField(TextField, content) < 0) return E_FAIL;
  // The content is a view without a terminator, so the temporary string adds one. A zero byte
  // inside would end the text there.
  value = std::string(content).c_str();
  return S_OK;
}

HRESULT ZEOMathStream::WriteLongs(const char* label, const ZEORawCollint& values) {
  return WriteArray(LongsField, label, values);
}
HRESULT ZEOMathStream::ReadLongs(const char*, int count, ZEORawCollint& values) {
  return ReadArray(LongsField, count, values);
}
HRESULT ZEOMathStream::WriteFloats(const char* label, const ZEOColl<float>& values) {
  return WriteArray(FloatsField, label, values);
}
HRESULT ZEOMathStream::ReadFloats(const char*, int count, ZEOColl<float>& values) {
  return ReadArray(FloatsField, count, values);
}
HRESULT ZEOMathStream::WriteDoubles(const char* label, const ZEORawColldouble& values) {
  return WriteArray(DoublesField, label, values);
}
HRESULT ZEOMathStream::ReadDoubles(const char*, int count, ZEORawColldouble& values) {
  return ReadArray(DoublesField, count, values);
}

HRESULT ZEOMathStream::WritePoint(const char* label, const ZEOMathPoint& value) {
  std::string content;
  ZEOByteWriter(content).PutCoordinates(value);
  return WriteField(PointField, label, content);
}
HRESULT ZEOMathStream::ReadPoint(const char*, ZEOMathPoint& value) {
  std::string_view content;
  if (ReadField(PointField, content) < 0) return E_FAIL;
  ZEOByteReader reader(content);
  const auto point = reader.GetCoordinates<ZEOMathPoint>();
  if (reader.HasFailed()) return Fail();
  // Assigned only after the test, so the caller keeps the old point if the content is too short or
  // invalid.
  value = point;
  return S_OK;
}

HRESULT ZEOMathStream::WriteVector(const char* label, const ZEOMathVector& value) {
  std::string content;
  ZEOByteWriter(content).PutCoordinates(value);
  return WriteField(VectorField, label, content);
}
HRESULT ZEOMathStream::ReadVector(const char*, ZEOMathVector& value) {
  std::string_view content;
  if (ReadField(VectorField, content) < 0) return E_FAIL;
  ZEOByteReader reader(content);
  const auto vector = reader.GetCoordinates<ZEOMathVector>();
  if (reader.HasFailed()) return Fail();
  value = vector;
  return S_OK;
}

// The normal isn't stored, because Set derives it from the two directions.
HRESULT ZEOMathStream::WritePlane(const char* label, const ZEOMathPlane& value) {
  std::string content;
  ZEOByteWriter writer(content);
  writer.PutCoordinates(value.GetOrigin());
  writer.PutCoordinates(value.GetFirstDirection());
  writer.PutCoordinates(value.GetSecondDirection());
  return WriteField(PlaneField, label, content);
}
HRESULT ZEOMathStream::ReadPlane(const char*, ZEOMathPlane& value) {
  std::string_view content;
  if (ReadField(PlaneField, content) < 0) return E_FAIL;
  ZEOByteReader reader(content);
  // Read into variables first: the order in which function arguments are evaluated is unspecified,
  // so calls inside Set(...) could mix up the vectors.
  const auto origin = reader.GetCoordinates<ZEOMathPoint>();
  const auto first = reader.GetCoordinates<ZEOMathVector>();
  const auto second = reader.GetCoordinates<ZEOMathVector>();
  // Set is only reached with complete data. It refuses parallel or null vectors and then leaves
  // the plane as it was.
  return reader.HasFailed() || value.Set(origin, first, second) < 0 ? Fail() : S_OK;
}

HRESULT ZEOMathStream::WriteMatrix(const char* label, const ZEOMath3x3Matrix& value) {
  std::string content;
  ZEOByteWriter writer(content);
  writer.PutCoordinates(value.GetFirstColumn());
  writer.PutCoordinates(value.GetSecondColumn());
  writer.PutCoordinates(value.GetThirdColumn());
  return WriteField(MatrixField, label, content);
}
HRESULT ZEOMathStream::ReadMatrix(const char*, ZEOMath3x3Matrix& value) {
  std::string_view content;
  if (ReadField(MatrixField, content) < 0) return E_FAIL;
  ZEOByteReader reader(content);
  // Filled column by column in separate statements, which fixes the reading order, and copied to
  // `value` only if all three were read.
  ZEOMath3x3Matrix matrix;
  matrix.SetFirstColumn(reader.GetCoordinates<ZEOMathVector>());
  matrix.SetSecondColumn(reader.GetCoordinates<ZEOMathVector>());
  matrix.SetThirdColumn(reader.GetCoordinates<ZEOMathVector>());
  if (reader.HasFailed()) return Fail();
  value = matrix;
  return S_OK;
}

namespace {

constexpr std::size_t LimitsSize = 6 * sizeof(double);
// 3 coordinates of the centre, 3 * 3 of the axes and 3 half lengths: 15 doubles, or 120 bytes.
constexpr std::size_t OrientedBoxSize = 15 * sizeof(double);

// Writes the limits of a box. An empty box has none.
void PutBox(ZEOByteWriter& writer, const ZEOMathBox& box) {
  double limits[6];
  const bool empty = box.GetLimits(limits[0], limits[1], limits[2], limits[3], limits[4], limits[5]) < 0;
  // The count serves as a flag. For an empty box, GetLimits fails and `limits` must not be used.
  writer.PutCount(empty ? 0 : 1);
  if (!empty) writer.PutBytes(limits, sizeof limits);
}

ZEOMathBox GetBox(ZEOByteReader& reader) {
  if (reader.GetCount(LimitsSize) == 0) return {};
  double limits[6];
  for (double& limit : limits) limit = reader.GetFinite();
  // If a minimum exceeds its maximum, such as 2 and 1 along x, the constructor makes the box
  // empty.
  return {limits[0], limits[1], limits[2], limits[3], limits[4], limits[5]};
}

void PutOrientedBoxes(ZEOByteWriter& writer, const ZEOMathOBB* boxes, int count) {
  writer.PutCount(count);
  for (int k = 0; k < count; ++k) {
    ZEOMathPoint centre;
    boxes[k].GetCenter(centre);
    writer.PutCoordinates(centre);
    for (int axis = 0; axis < 3; ++axis) writer.PutCoordinates(boxes[k].GetAxis(axis));
    // An undefined box is written as well. Its negative first half length, -1e100 by default,
    // keeps it recognisable.
    for (int axis = 0; axis < 3; ++axis) writer.Put(boxes[k].GetHalfLength(axis));
  }
}

// Reads in the order of PutOrientedBoxes. The loop doesn't stop if the reader fails, so callers
// have to test HasFailed before they use the boxes.
std::vector<ZEOMathOBB> GetOrientedBoxes(ZEOByteReader& reader) {
  std::vector<ZEOMathOBB> boxes(reader.GetCount(OrientedBoxSize));
  for (ZEOMathOBB& box : boxes) {
    const auto centre = reader.GetCoordinates<ZEOMathPoint>();
    ZEOMathDirection axes[3];
    for (ZEOMathDirection& axis : axes) axis = reader.GetDirection<ZEOMathDirection>();
    double halfLengths[3];
    for (double& length : halfLengths) length = reader.GetFinite();
    box.SetElements(centre, axes, halfLengths);
  }
  return boxes;
}

}  // namespace

HRESULT ZEOMathStream::WriteAdvancedBox(const char* label, const ZEOMathAdvancedBox& box) {
  std::string content;
  ZEOByteWriter writer(content);
  // The type comes first, since it decides how the rest is laid out.
  writer.Put(static_cast<unsigned char>(box.GetType()));
  switch (box.GetType()) {
    case ZEOMathAABBType:
      PutBox(writer, static_cast<const ZEOMathAABB&>(box).GetBox());
      break;
    case ZEOMathOBBType:
      // A single box is stored like a cloud with one child, so both kinds share the same reading
      // code.
      PutOrientedBoxes(writer, &static_cast<const ZEOMathOBB&>(box), 1);
      break;
    case ZEOMathOBBCloudType: {
      const ZEOMathOBB* children = nullptr;
      int count = 0;
      static_cast<const ZEOMathOBBCloud&>(box).GetChildren(children, count);
      PutOrientedBoxes(writer, children, count);
      break;
    }
    default:
      // Other types, such as ZEOMathOBB2DType, fail before WriteField, so no field is written.
      return E_FAIL;
  }
  return WriteField(AdvancedBoxField, label, content);
}

// The caller has to pass a box of the stored kind. It is changed only after the whole content has
// been decoded.
HRESULT ZEOMathStream::ReadAdvancedBox(ZEOMathAdvancedBox& box, const char*) {
  Item item;
  if (!IsNext(AdvancedBoxField, item)) return E_FAIL;
  ZEOByteReader reader(GetBytes(item.content));
  const int type = reader.Get<unsigned char>();
  if (reader.HasFailed()) return Fail();
  // If a cloud (2) is stored and `box` is a single box (1), this returns without moving
  // `_position`, so the caller can try again with a cloud.
  if (type != box.GetType()) return E_FAIL;

  if (type == ZEOMathAABBType) {
    const ZEOMathBox limits = GetBox(reader);
    if (reader.HasFailed()) return Fail();
    static_cast<ZEOMathAABB&>(box).SetBox(limits);
  } else {
    const std::vector<ZEOMathOBB> boxes = GetOrientedBoxes(reader);
    const bool cloud = type == ZEOMathOBBCloudType;
    // A single box needs exactly one element, while a cloud may have any number, even 0.
    if (reader.HasFailed() || (!cloud && boxes.size() != 1)) return Fail();
    if (cloud) {
      static_cast<ZEOMathOBBCloud&>(box).SetChildren(boxes.data(), static_cast<int>(boxes.size()));
    } else {
      static_cast<ZEOMathOBB&>(box) = boxes[0];
    }
  }
  _position = item.content.end;
  return S_OK;
}
