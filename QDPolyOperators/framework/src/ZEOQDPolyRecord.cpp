/*
 * Lets an operator describe its fields once and use that description to write them, to read them,
 * or to look through their numbers. The constructor chosen decides which of these happens, and the
 * field methods branch on it. Failures are gathered by Require instead of being returned by each
 * method, so a caller describes all fields and asks Close at the end whether the record is sound.
 * Lengths, points, the origins of planes and objects are scaled on the way in; plain numbers,
 * vectors and directions aren't.
 */
#include "framework/ZEOQDPolyRecord.h"

#include <cmath>
#include <utility>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"

ZEOQDPolyRecord::ZEOQDPolyRecord(ZEOKVXStream& stream, short version)
    : _Stream(stream), _Version(version), _Reading(false) {}

// Keeps a pointer to the scaling, which must therefore outlive the record.
ZEOQDPolyRecord::ZEOQDPolyRecord(ZEOKVXStream& stream, short version, const ZEOKVXTQBScaleManager& scaling)
    : _Stream(stream), _Scaling(&scaling), _ScaleRatio(scaling.GetScaleRatio()), _Version(version), _Reading(true) {}

// Looks through the fields without using the stream. Numbers that isWanted accepts are added to
// `found`, which must outlive the record.
ZEOQDPolyRecord::ZEOQDPolyRecord(ZEOKVXStream& unused, short version, NumberTest isWanted, ZEOUnicodeString& found)
    : _Stream(unused), _Version(version), _Reading(false), _IsWanted(isWanted), _Found(&found) {}

// Drops one leading underscore and joins the entries by commas. "_Radius" with 2.5 and then
// "_Height" with NaN give "Radius 2.5, Height". A label that is empty or just "_" is shown as
// "value".
void ZEOQDPolyRecord::Inspect(const char* label, const double& value) {
  if (!_IsWanted(value)) return;
  const char* name = *label == '_' ? label + 1 : label;
  if (!*name) name = "value";
  if (!_Found->IsEmpty()) *_Found += ", ";
  *_Found += std::isnan(value) ? name : ZEOUnicodeString::Format("%s %g", name, value);
}

// The norm is NaN if a coordinate is.
void ZEOQDPolyRecord::Inspect(const char* label, const ZEOMathVector& value) {
  const double norm = value.Norm();
  // Only NaN is passed on, so a vector with large coordinates isn't listed even if _IsWanted would
  // accept such numbers.
  if (std::isnan(norm)) Inspect(label, norm);
}
void ZEOQDPolyRecord::Inspect(const char* label, const ZEOMathPoint& value) { Inspect(label, value - ZEOMathPoint()); }
void ZEOQDPolyRecord::Inspect(const char* label, const ZEOMathPlane& value) { Inspect(label, value.GetOrigin()); }

void ZEOQDPolyRecord::Header(short version) {
  const HRESULT code = _Reading ? _Stream.OpenReadStreamHeader(_HeaderPosition, _HeaderWord, version, "")
                                : _Stream.OpenWriteStreamHeader(_HeaderPosition, _HeaderWord, version, "");
  // Any code but S_OK, S_FALSE included, counts as no header, and Close then doesn't try to close
  // one.
  _HasHeader = code == S_OK;
  Require(_HasHeader);
}

void ZEOQDPolyRecord::Reread() { Require(_HasHeader && _Stream.RereadStreamHeader() == S_OK); }

// The exchange makes a second call skip the closing of the header, while the state of the stream
// is checked each time. Unlike the opening, closing accepts every code that isn't negative.
bool ZEOQDPolyRecord::Close() {
  if (std::exchange(_HasHeader, false)) {
    const HRESULT code = _Reading ? _Stream.CloseReadStreamHeader(_HeaderPosition, _HeaderWord)
                                  : _Stream.CloseWriteStreamHeader(_HeaderPosition, _HeaderWord);
    Require(code >= 0);
  }
  Require(!_Stream.HasFailed());
  return _Sound;
}

void ZEOQDPolyRecord::Version(const char* label, short newest) {
  // When reading, -1 fails the check below if the stream leaves the version unset.
  short version = _Reading ? -1 : newest;
  Short(label, version);
  Require(version >= 1 && version <= newest);
  // From here on, the version that was read replaces the one given to the constructor.
  _Version = version;
}

void ZEOQDPolyRecord::Double(const char* label, double& value, short since) {
  Field(label, value, since, &ZEOMathStream::WriteDouble, &ZEOMathStream::ReadDouble);
}

void ZEOQDPolyRecord::Text(const char* label, ZEOUnicodeString& value, short since) {
  Field(label, value, since, &ZEOMathStream::WriteText, &ZEOMathStream::ReadText);
}

void ZEOQDPolyRecord::Length(const char* label, double& value, short since) {
  if (Field(label, value, since, &ZEOMathStream::WriteDouble, &ZEOMathStream::ReadDouble)) {
    // With a ratio of 0.001, a stored 25 becomes 0.025.
    value *= _ScaleRatio;
  }
}

void ZEOQDPolyRecord::Point(const char* label, ZEOMathPoint& value, short since) {
  if (Field(label, value, since, &ZEOMathStream::WritePoint, &ZEOMathStream::ReadPoint)) {
    value = _ScaleRatio * value;
  }
}

void ZEOQDPolyRecord::Plane(const char* label, ZEOMathPlane& value, short since) {
  if (Field(label, value, since, &ZEOMathStream::WritePlane, &ZEOMathStream::ReadPlane)) {
    // Scaling moves the origin but doesn't turn the plane, so its directions stay as they were
    // read.
    value.SetOrigin(_ScaleRatio * value.GetOrigin());
  }
}

void ZEOQDPolyRecord::Vector(const char* label, ZEOMathVector& value, short since) {
  Field(label, value, since, &ZEOMathStream::WriteVector, &ZEOMathStream::ReadVector);
}

// Reads into a vector first, so that a zero length is found before a direction is made from it. In
// an unsound record, the value keeps its old direction.
void ZEOQDPolyRecord::Direction(const char* label, ZEOMathDirection& value, short since) {
  ZEOMathVector vector = value;
  Vector(label, vector, since);
  Require(vector.SquareNorm() > 0.0);
  if (_Reading && _Sound) value = ZEOMathDirection(vector);
}

// The limit itself is allowed: with a limit of 10, 10 passes and 11 makes the record unsound. For
// FieldsLeft, the stream judges the count instead. The count becomes 0 if the record is unsound
// for whatever reason, even an earlier one, so that callers don't loop or allocate by a wrong
// number.
void ZEOQDPolyRecord::Count(const char* label, int& count, int limit, short since) {
  Long(label, count, since);
  Require(limit == FieldsLeft ? _Stream.IsSoundCount(count) : count >= 0 && count <= limit);
  if (!_Sound) count = 0;
}

void ZEOQDPolyRecord::Longs(const char* label, int count, ZEORawCollint& values, short since) {
  if (IsLookingThrough()) return;
  if (!_Reading) {
    // An empty list leaves no trace in the stream, so the reading side must skip the call for a
    // count of 0 too.
    if (count > 0) _Stream.WriteLongs(label, values);
  } else if (Reads(since)) {
    values.RemoveAll();
    Require(count == 0 || _Stream.ReadLongs(label, count, values) == S_OK);
  }
}

void ZEOQDPolyRecord::Doubles(const char* label, int count, ZEORawColldouble& values, short since) {
  if (IsLookingThrough()) {
    // Wrapped in a vector, a number is listed if it is NaN and otherwise left out.
    for (const double value : values) Inspect(label, ZEOMathVector(value, 0, 0));
  } else if (!_Reading) {
    if (count > 0) _Stream.WriteDoubles(label, values);
  } else if (Reads(since)) {
    values.RemoveAll();
    Require(count == 0 || _Stream.ReadDoubles(label, count, values) == S_OK);
  }
}

void ZEOQDPolyRecord::CountedLongs(const char* countLabel, const char* label, ZEORawCollint& values, short since) {
  int count = values.Size();
  Long(countLabel, count, since);
  // The count must be checked before Longs uses it to read.
  Require(count >= 0);
  Longs(label, count, values, since);
}

void ZEOQDPolyRecord::Objects(const char* label, int count, ZEOListPtrZEOIKVXObject& objects, short since) {
  if (IsLookingThrough()) return;
  if (!_Reading) {
    // Writing goes by the size of the list, reading by the count. The caller must therefore have
    // recorded a count that equals the size.
    _Stream.WriteGeometryK2(objects.Data(), objects.Size(), label);
  } else if (Reads(since)) {
    objects.RemoveAll();
    Require(_Stream.ReadGeometryK2(count, objects, label) == S_OK);
    // The objects come as they were stored; the list must hold their scaled images.
    for (ZEOIKVXObject*& object : objects) object = _Scaling->ReadImage(object);
  }
}

void ZEOQDPolyRecord::SingleObject(const char* label, ZEOIKVXObject*& object, short since) {
  if (IsLookingThrough()) return;
  if (!_Reading) {
    _Stream.WriteGeometryK2(&object, 1, label);
  } else if (Reads(since)) {
    object = _Scaling->ReadImage(_Stream.ReadGeometryK2(label));
  }
}

void ZEOQDPolyRecord::TopData(ZEOTopData& topData) {
  if (IsLookingThrough()) return;
  if (!_Reading) {
    topData.Stream(nullptr, _Stream);
  } else if (_Sound) {
    topData.UnStream(nullptr, _Stream);
  }
}
