#pragma once

#include <cstddef>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOGeoFactory;
class ZEOMath3x3Matrix;
class ZEOMathAdvancedBox;
class ZEOMathPlane;

// A sequence of typed fields and nested blocks of them, in a file or in memory, written once and read in the same
// order.
//
// A field is matched by position and kind, never by its label, which only serves people. When the next field of the
// open block has another kind, or there is none, the read answers E_FAIL, leaves the caller's value as it was and
// consumes nothing: preset values with their defaults. Damage makes the whole stream fail, for good.
class ZEO_KERNEL_API ZEOMathStream {
 public:
  // The numbers stand in files. Kinds from HeaderBlock on are blocks; unknown ones are passed over.
  enum Kind : unsigned char {
    BooleanField = 1,
    UnsignedCharField = 2,
    ShortField = 3,
    LongField = 4,
    UnsignedLongField = 5,
    FloatField = 6,
    DoubleField = 7,
    TextField = 8,
    PointField = 9,
    VectorField = 10,
    PlaneField = 11,
    MatrixField = 12,
    LongsField = 15,
    FloatsField = 16,
    DoublesField = 17,
    AdvancedBoxField = 18,
    TopDataField = 19,
    ObjectsField = 20,
    OrmModelField = 21,
    HeaderBlock = 32,
    FrameworkInputsBlock = 33,
    RecordHeadBlock = 64,
    InputBlock = 65,
    FrameworkOutputsBlock = 66,
    OutputBlock = 67
  };

  static constexpr short CurrentVersion = 1800;

  // In memory, for writing.
  ZEOMathStream();
  // 11 writes a file, replacing an existing one; 12 reads one.
  ZEOMathStream(const ZEOUnicodeString& path, int type);
  ZEOMathStream(const ZEOMathStream&) = delete;
  ZEOMathStream& operator=(const ZEOMathStream&) = delete;
  // Completes the file.
  virtual ~ZEOMathStream();

  // From now on reads from the start what is there or was written.
  virtual void Rewind();
  // Brings what was written so far into the file, which is complete then; more may follow. Closes open blocks.
  HRESULT Save();

  // The file cannot be opened or written, or what was read is damaged. Then all calls answer E_FAIL.
  unsigned char HasFailed() const { return _failed; }
  // For readers of a field's content that find it damaged. Answers E_FAIL.
  HRESULT Fail();
  // The version that the content was written with.
  short GetVersion() const { return _version; }

  HRESULT WriteBoolean(const char* label, unsigned char value);
  HRESULT ReadBoolean(const char* label, unsigned char& value);
  HRESULT WriteUnsignedChar(const char* label, unsigned char value);
  HRESULT ReadUnsignedChar(const char* label, unsigned char& value);
  HRESULT WriteShort(const char* label, short value);
  HRESULT ReadShort(const char* label, short& value);
  HRESULT WriteLong(const char* label, int value);
  HRESULT ReadLong(const char* label, int& value);
  HRESULT WriteUnsignedLong(const char* label, unsigned int value);
  HRESULT ReadUnsignedLong(const char* label, unsigned int& value);
  HRESULT WriteFloat(const char* label, float value);
  HRESULT ReadFloat(const char* label, float& value);
  HRESULT WriteDouble(const char* label, double value);
  HRESULT ReadDouble(const char* label, double& value);
  HRESULT WriteText(const char* label, const ZEOUnicodeString& value);
  HRESULT ReadText(const char* label, ZEOUnicodeString& value);
  HRESULT WritePoint(const char* label, const ZEOMathPoint& value);
  HRESULT ReadPoint(const char* label, ZEOMathPoint& value);
  HRESULT WriteVector(const char* label, const ZEOMathVector& value);
  HRESULT ReadVector(const char* label, ZEOMathVector& value);
  HRESULT WritePlane(const char* label, const ZEOMathPlane& value);
  HRESULT ReadPlane(const char* label, ZEOMathPlane& value);
  HRESULT WriteMatrix(const char* label, const ZEOMath3x3Matrix& value);
  HRESULT ReadMatrix(const char* label, ZEOMath3x3Matrix& value);

  // The count is what the caller expects from a field read before. Another length in the record: E_FAIL, empty list.
  HRESULT WriteLongs(const char* label, const ZEORawCollint& values);
  HRESULT ReadLongs(const char* label, int count, ZEORawCollint& values);
  HRESULT WriteFloats(const char* label, const ZEOColl<float>& values);
  HRESULT ReadFloats(const char* label, int count, ZEOColl<float>& values);
  HRESULT WriteDoubles(const char* label, const ZEORawColldouble& values);
  HRESULT ReadDoubles(const char* label, int count, ZEORawColldouble& values);

  // E_FAIL when the record holds another type of box than the one given.
  HRESULT WriteAdvancedBox(const char* label, const ZEOMathAdvancedBox& box);
  HRESULT ReadAdvancedBox(ZEOMathAdvancedBox& box, const char* label);

  // Fields whose content other classes define. What is read lies in the stream and lives as long as it.
  HRESULT WriteField(Kind kind, const char* label, std::string_view content);
  HRESULT ReadField(Kind kind, std::string_view& content);

  // Can that many fields follow in the open block? Ask it about every count from a record that rules a loop over
  // fields.
  unsigned char IsSoundCount(int count) const;

  // Blocks. Closing one for reading goes on behind it, whatever was left unread in it.
  HRESULT OpenWriteBlock(Kind kind, const char* label = "");
  HRESULT CloseWriteBlock();
  HRESULT OpenReadBlock(Kind kind);
  HRESULT CloseReadBlock();
  // Goes back to the first field of the operator's own block that is open.
  HRESULT RereadStreamHeader();

  // An operator's own block. Position and word are only kept to be handed back; blocks left open within are closed too.
  // Reading gives the version that was written as the word, and does not compare it with the one given.
  HRESULT OpenWriteStreamHeader(int& position, short& word, short version, const char* name);
  HRESULT CloseWriteStreamHeader(int position, short word);
  HRESULT OpenReadStreamHeader(int& position, short& word, short version, const char* name);
  HRESULT CloseReadStreamHeader(int position, short word);

  // The same kind of block; the factory stays as it is.
  HRESULT OpenFactoryForWrite(ZEOGeoFactory* factory, int& key, short& word, unsigned char flag = 1);
  HRESULT CloseFactoryForWrite(int key, short word, unsigned char flag = 1);
  HRESULT OpenFactoryForRead(ZEOGeoFactory*& factory, int& key, short& word, unsigned char flag = 1);
  HRESULT CloseFactoryForRead(int key, short word, unsigned char flag = 1);

 protected:
  // Called for every field that is left unread when its block is closed, in order, those of inner blocks too.
  virtual void PassOver(Kind kind, std::string_view content);

 private:
  // Content of a block or field, as offsets into the bytes.
  struct Range {
    std::size_t start;
    std::size_t end;
  };
  struct Item {
    Kind kind;
    Range content;
  };

  void Load(const ZEOUnicodeString& path);
  // Closes all open blocks for writing and notes the length in the head.
  void Complete();
  void AppendItemHead(Kind kind, const char* label, std::size_t size);
  // Is the block still open that had that many blocks around it, the whole content included?
  bool IsOpen(int position) const { return position > 0 && static_cast<std::size_t>(position) < _blocks.size(); }
  // Reads the item at the start of the range; no when it is damaged.
  bool Parse(Range range, Item& item) const;
  // Is the next item of the open block, behind blocks of unknown kind, of that kind?
  bool IsNext(Kind kind, Item& item);
  void PassOverAll(Range range, std::size_t depth);
  std::string_view GetBytes(Range range) const {
    return std::string_view(_bytes).substr(range.start, range.end - range.start);
  }

  template <class T>
  HRESULT WriteValue(Kind kind, const char* label, const T& value);
  template <class T>
  HRESULT ReadValue(Kind kind, T& value);
  template <class T>
  HRESULT WriteArray(Kind kind, const char* label, const ZEOColl<T>& values);
  template <class T>
  HRESULT ReadArray(Kind kind, int count, ZEOColl<T>& values);

  std::string _bytes;          // The whole file, head included.
  std::vector<Range> _blocks;  // Open blocks, the whole content first. While writing, an end is not known yet.
  std::size_t _position = 0;   // Reading: start of the next item.
  std::unique_ptr<std::ofstream> _file;  // Null in memory and while reading.
  std::size_t _saved = 0;                // So many bytes are in the file.
  short _version = CurrentVersion;
  bool _reading = false;
  bool _failed = false;
};

using ZEOMathStreamImpl = ZEOMathStream;
