#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"

class ZEOKVXTQBScaleManager;
class ZEOMathDirection;
class ZEOTopData;

// The fields of an operator's replay record, described once for both ways: every call below writes the value, or
// replaces it by the recorded one. Fields are told apart by order and kind, never by label.
//
//   void ZEOQDPolyCutTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
//     record.Version("iVersion", 2);
//     record.Short("Side", _Side);
//     record.Require(_Side >= -1 && _Side <= 1);
//     record.Length("Gap", _Gap, 2);  // since version 2; older records leave the default
//   }
//
// Values may be of any type that converts to the kind of the field and back.
class ZEO_OPERATORS_API ZEOQDPolyRecord {
 public:
  // For writing, in the newest version.
  ZEOQDPolyRecord(ZEOKVXStream& stream, short version);
  // For reading. Lengths, places and objects come in the size of the replay.
  ZEOQDPolyRecord(ZEOKVXStream& stream, short version, const ZEOKVXTQBScaleManager& scaling);
  // For looking through the options: nothing is written, and `found` lists the lengths, angles and other single numbers
  // that are wanted, as "Gap 0.1, Angle 2". Points, vectors and planes only show when they hold what is not a number.
  using NumberTest = bool (*)(double);
  ZEOQDPolyRecord(ZEOKVXStream& unused, short version, NumberTest isWanted, ZEOUnicodeString& found);
  bool IsLookingThrough() const { return _IsWanted != nullptr; }
  ~ZEOQDPolyRecord() { Close(); }
  ZEOQDPolyRecord(const ZEOQDPolyRecord&) = delete;
  ZEOQDPolyRecord& operator=(const ZEOQDPolyRecord&) = delete;

  // Opens the block around all fields that follow. For topological operators the framework does that; a geometric one
  // calls it first when its record has such a block.
  void Header(short version = 1);
  // Goes back to the first field of the block that is read. Not behind a field with objects.
  void Reread();
  // Closes the block. Answers no when the record was refused or is damaged.
  bool Close();

  bool IsReading() const { return _Reading; }
  // While reading, this is the version of the record, which decides what fields it holds.
  short GetVersion() const { return _Version; }
  // A version that stands in the record itself. Versions outside 1 to newest are refused.
  void Version(const char* label, short newest);

  // Refuses the record unless the condition holds: the loader then answers null. A record may be damaged, so
  // every value that the operator's setters would not take needs such a condition.
  void Require(bool condition) { _Sound = _Sound && (condition || !_Reading); }
  bool IsSound() const { return _Sound; }

  template <class T>
  void Boolean(const char* label, T& value, short since = 1) {
    ConvertedField<unsigned char>(label, value, since, &ZEOMathStream::WriteBoolean, &ZEOMathStream::ReadBoolean);
  }
  template <class T>
  void UnsignedChar(const char* label, T& value, short since = 1) {
    ConvertedField<unsigned char>(label, value, since, &ZEOMathStream::WriteUnsignedChar,
                                  &ZEOMathStream::ReadUnsignedChar);
  }
  template <class T>
  void Short(const char* label, T& value, short since = 1) {
    ConvertedField<short>(label, value, since, &ZEOMathStream::WriteShort, &ZEOMathStream::ReadShort);
  }
  template <class T>
  void Long(const char* label, T& value, short since = 1) {
    ConvertedField<int>(label, value, since, &ZEOMathStream::WriteLong, &ZEOMathStream::ReadLong);
  }
  template <class T>
  void UnsignedLong(const char* label, T& value, short since = 1) {
    ConvertedField<unsigned int>(label, value, since, &ZEOMathStream::WriteUnsignedLong,
                                 &ZEOMathStream::ReadUnsignedLong);
  }
  template <class T>
  void Float(const char* label, T& value, short since = 1) {
    ConvertedField<float>(label, value, since, &ZEOMathStream::WriteFloat, &ZEOMathStream::ReadFloat);
  }
  void Double(const char* label, double& value, short since = 1);
  void Text(const char* label, ZEOUnicodeString& value, short since = 1);

  // These grow and shrink with a replay at another size; Double and Vector don't. Of an area record the root.
  void Length(const char* label, double& value, short since = 1);
  void Point(const char* label, ZEOMathPoint& value, short since = 1);
  void Plane(const char* label, ZEOMathPlane& value, short since = 1);
  void Vector(const char* label, ZEOMathVector& value, short since = 1);
  // The same field as a vector's. One without length in the record is refused.
  void Direction(const char* label, ZEOMathDirection& value, short since = 1);

  // A Boolean that tells whether the option is given. When it answers yes the option exists, and its fields follow.
  template <class T>
  bool Optional(const char* label, std::optional<T>& option, short since = 1) {
    bool isGiven = option.has_value();
    Boolean(label, isGiven, since);
    if (!isGiven) option.reset();
    if (isGiven && !option) option.emplace();
    return isGiven;
  }

  // A number of items. It is refused when it is negative or above the limit. The default limit is the number of fields
  // that are left, which suits a loop that reads at least one field for each item.
  void Count(const char* label, int& count, int limit = FieldsLeft, short since = 1);
  static constexpr int FieldsLeft = -1;
  // Lists whose length stands in a Long before; without entries there is no field. Another length is refused.
  void Longs(const char* label, int count, ZEORawCollint& values, short since = 1);
  void Doubles(const char* label, int count, ZEORawColldouble& values, short since = 1);
  // Both at once: the length, and right behind it the list.
  void CountedLongs(const char* countLabel, const char* label, ZEORawCollint& values, short since = 1);

  // Objects with all that they hold. Null entries are legal. Geometric operators record their inputs so, and scale them
  // afterwards; topological ones declare theirs, and record only what belongs to an option.
  void Objects(const char* label, int count, ZEOListPtrZEOIKVXObject& objects, short since = 1);
  template <class T>
  void Object(const char* label, T*& object, short since = 1) {
    ZEOIKVXObject* recorded = object;
    SingleObject(label, recorded, since);
    object = ZEOKVXCast<T>(recorded);
  }
  // The configuration: a record never holds a journal.
  void TopData(ZEOTopData& topData);

  // For what has no call here.
  ZEOKVXStream& GetStream() const { return _Stream; }
  double GetScaleRatio() const { return _ScaleRatio; }

 private:
  // Writes or reads the value with these operations of the stream. Answers whether it was read.
  template <class T, class Write, class Read>
  bool Field(const char* label, T& value, short since, Write write, Read read) {
    if (_IsWanted) {
      LookAt(label, value);
    } else if (!_Reading) {
      (_Stream.*write)(label, value);
    }
    return _Reading && Reads(since) && (_Stream.*read)(label, value) == S_OK;
  }
  template <class Stored, class T, class Write, class Read>
  void ConvertedField(const char* label, T& value, short since, Write write, Read read) {
    Stored stored = static_cast<Stored>(value);
    if (Field(label, stored, since, write, read)) value = static_cast<T>(stored);
  }
  template <class T>
  void LookAt(const char*, const T&) {}  // For what holds no numbers.
  void LookAt(const char* label, const double& value);
  void LookAt(const char* label, const ZEOMathPoint& value);
  void LookAt(const char* label, const ZEOMathVector& value);
  void LookAt(const char* label, const ZEOMathPlane& value);
  bool Reads(short since) const { return _Sound && _Version >= since; }
  void SingleObject(const char* label, ZEOIKVXObject*& object, short since);

  ZEOKVXStream& _Stream;
  const ZEOKVXTQBScaleManager* _Scaling = nullptr;  // null when writing
  double _ScaleRatio = 1.0;
  short _Version;
  bool _Reading;
  bool _Sound = true;
  NumberTest _IsWanted = nullptr;
  ZEOUnicodeString* _Found = nullptr;

  // What the stream gave for the open header.
  bool _HasHeader = false;
  int _HeaderPosition = 0;
  short _HeaderWord = 0;
};
