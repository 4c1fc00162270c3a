#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"

class ZEOKVXTQBScaleManager;
class ZEOMathDirection;
class ZEOTopData;

// The fields of an operator's replay record, described once for writing and reading: each function below writes the
// value, or replaces it by the recorded one. Fields are identified by their order and kind, never by their label.
//
//   void ZEOQDPolyCutTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
//     record.Version("iVersion", 2);
//     record.Short("Side", _Side);
//     record.Require(_Side >= -1 && _Side <= 1);
//     record.Length("Gap", _Gap, 2);  // since version 2; older records leave the default
//   }
//
// Values may be of any type that can be converted to the kind of the field and back.
class ZEO_OPERATORS_API ZEOQDPolyRecord {
 public:
  // For writing, in the newest version.
  ZEOQDPolyRecord(ZEOKVXStream& stream, short version);
  // For reading. Lengths, points and objects are scaled to the size of the replay.
  ZEOQDPolyRecord(ZEOKVXStream& stream, short version, const ZEOKVXTQBScaleManager& scaling);
  // For inspecting the options. Nothing is written. `found` lists the lengths, angles and other single numbers for
  // which `isWanted` returns true, as "Gap 0.1, Angle 2". Points, vectors and planes are only listed if they contain
  // NaN.
  using NumberTest = bool (*)(double);
  ZEOQDPolyRecord(ZEOKVXStream& unused, short version, NumberTest isWanted, ZEOUnicodeString& found);
  bool IsLookingThrough() const { return _IsWanted != nullptr; }
  ~ZEOQDPolyRecord() { Close(); }
  ZEOQDPolyRecord(const ZEOQDPolyRecord&) = delete;
  ZEOQDPolyRecord& operator=(const ZEOQDPolyRecord&) = delete;

  // Opens the block around all fields that follow. For topological operators, the framework does that. A geometric
  // operator calls it first if its record has such a block.
  void Header(short version = 1);
  // Returns to the first field of the block that is being read. Not possible after a field with objects.
  void Reread();
  // Closes the block. Returns false if the record was refused or is damaged.
  bool Close();

  bool IsReading() const { return _Reading; }
  // When reading, this is the version of the record, which determines its fields.
  short GetVersion() const { return _Version; }
  // A version that is stored in the record itself. Versions outside 1 to `newest` are refused.
  void Version(const char* label, short newest);

  // Refuses the record unless the condition holds: the loader then returns null. A record may be damaged, so every
  // value that the operator's setters wouldn't accept needs such a condition.
  void Require(bool condition) { _Sound = _Sound && (condition || !_Reading); }
  bool IsSound() const { return _Sound; }

  template <class T>
  void Boolean(const char* label, T& value, short since = 1) {
    ConvertedField<unsigned char>(label, value, since, &ZEOMathStream::WriteBoolean, &ZEOMathStream::ReadBoolean);
  }
  // For an option that can only be turned on. If a configuration variable has turned it on, a replay leaves it on.
  template <class T>
  void Switch(const char* label, T& value, short since = 1) {
    bool isOn = value;
    Boolean(label, isOn, since);
    if (isOn) value = 1;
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

  // These are scaled in a replay at another size; `Double` and `Vector` aren't. For an area, record its square root.
  void Length(const char* label, double& value, short since = 1);
  void Point(const char* label, ZEOMathPoint& value, short since = 1);
  void Plane(const char* label, ZEOMathPlane& value, short since = 1);
  void Vector(const char* label, ZEOMathVector& value, short since = 1);
  // Uses the same field as `Vector`. A recorded direction without length is refused.
  void Direction(const char* label, ZEOMathDirection& value, short since = 1);

  // A Boolean that says whether the option is set. If it returns true, the option exists, and its fields follow.
  template <class T>
  bool Optional(const char* label, std::optional<T>& option, short since = 1) {
    bool isGiven = option.has_value();
    Boolean(label, isGiven, since);
    if (!isGiven) option.reset();
    if (isGiven && !option) option.emplace();
    return isGiven;
  }

  // A number of items. It is refused if it is negative or above the limit. The default limit is the number of fields
  // that are left, which suits a loop that reads at least one field for each item.
  void Count(const char* label, int& count, int limit = FieldsLeft, short since = 1);
  static constexpr int FieldsLeft = -1;
  // Lists whose length was recorded before, in a `Long`. An empty list has no field. A list of another length is
  // refused.
  void Longs(const char* label, int count, ZEORawCollint& values, short since = 1);
  void Doubles(const char* label, int count, ZEORawColldouble& values, short since = 1);
  // Records the length and then the list.
  void CountedLongs(const char* countLabel, const char* label, ZEORawCollint& values, short since = 1);

  // Objects with everything that they contain. Entries may be null. Geometric operators record their inputs in this
  // way, and scale them afterwards. Topological operators declare their inputs, and record only objects that belong to
  // an option.
  void Objects(const char* label, int count, ZEOListPtrZEOIKVXObject& objects, short since = 1);
  template <class T>
  void Object(const char* label, T*& object, short since = 1) {
    ZEOIKVXObject* recorded = object;
    SingleObject(label, recorded, since);
    object = ZEOKVXCast<T>(recorded);
  }
  // The configuration. A record never contains a journal.
  void TopData(ZEOTopData& topData);

  // For data for which there is no function here.
  ZEOKVXStream& GetStream() const { return _Stream; }
  double GetScaleRatio() const { return _ScaleRatio; }

 private:
  // Writes or reads the value with these functions of the stream. Returns whether it was read.
  template <class T, class Write, class Read>
  bool Field(const char* label, T& value, short since, Write write, Read read) {
    if (_IsWanted) {
      Inspect(label, value);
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
  void Inspect(const char*, const T&) {}  // for types without numbers
  void Inspect(const char* label, const double& value);
  void Inspect(const char* label, const ZEOMathPoint& value);
  void Inspect(const char* label, const ZEOMathVector& value);
  void Inspect(const char* label, const ZEOMathPlane& value);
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

  // The stream's data for the open header.
  bool _HasHeader = false;
  int _HeaderPosition = 0;
  short _HeaderWord = 0;
};
