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

// A sequence of typed fields and nested blocks of them, in a file or in memory. It is written once, and read in the
// same order.
//
// A field is identified by its position and kind. Its label is only for human readers. If the next field of the open
// block has another kind, or there is none, a read function returns E_FAIL, leaves the caller's value as it was, and
// consumes nothing. So set values to their defaults before. Damage makes the whole stream fail permanently.
class ZEO_KERNEL_API ZEOMathStream {
 public:
  // These numbers are stored in files. Kinds from HeaderBlock on are blocks; unknown ones are skipped.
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

  // Creates a stream in memory, for writing.
  ZEOMathStream();
  // Type 11 writes a file, and replaces an existing one. Type 12 reads a file.
  ZEOMathStream(const ZEOUnicodeString& path, int type);
  ZEOMathStream(const ZEOMathStream&) = delete;
  ZEOMathStream& operator=(const ZEOMathStream&) = delete;
  // Completes the file.
  virtual ~ZEOMathStream();

  // Starts to read from the beginning, also what was written until now.
  virtual void Rewind();
  // Writes everything so far to the file, which is then complete. More may follow. Closes open blocks.
  HRESULT Save();

  // Returns whether the file can't be opened or written, or what was read is damaged. Then all calls return E_FAIL.
  unsigned char HasFailed() const { return _failed; }
  // Called by readers that find the content of a field damaged. Returns E_FAIL.
  HRESULT Fail();
  // Returns the version with which the content was written.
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

  // `count` is what the caller expects from a field that was read before. If the record has another length, reading
  // returns E_FAIL and an empty list.
  HRESULT WriteLongs(const char* label, const ZEORawCollint& values);
  HRESULT ReadLongs(const char* label, int count, ZEORawCollint& values);
  HRESULT WriteFloats(const char* label, const ZEOColl<float>& values);
  HRESULT ReadFloats(const char* label, int count, ZEOColl<float>& values);
  HRESULT WriteDoubles(const char* label, const ZEORawColldouble& values);
  HRESULT ReadDoubles(const char* label, int count, ZEORawColldouble& values);

  // Reading returns E_FAIL if the record contains another type of box than `box`.
  HRESULT WriteAdvancedBox(const char* label, const ZEOMathAdvancedBox& box);
  HRESULT ReadAdvancedBox(ZEOMathAdvancedBox& box, const char* label);

  // Fields whose content is defined by other classes. What is read belongs to the stream, and is valid as long as that
  // exists.
  HRESULT WriteField(Kind kind, const char* label, std::string_view content);
  HRESULT ReadField(Kind kind, std::string_view& content);

  // Returns whether that many fields can follow in the open block. Test every count from a record with this before you
  // use it for a loop over fields.
  unsigned char IsSoundCount(int count) const;

  // Blocks. If one is closed for reading, the next field is the one behind it, whatever was left unread in it.
  HRESULT OpenWriteBlock(Kind kind, const char* label = "");
  HRESULT CloseWriteBlock();
  HRESULT OpenReadBlock(Kind kind);
  HRESULT CloseReadBlock();
  // Returns to the first field of the operator's block that is open.
  HRESULT RereadStreamHeader();

  // A block for an operator. `position` and `word` are only kept to be passed to the function that closes the block,
  // which also closes blocks that are still open inside. When reading, `word` receives the version that was written,
  // which isn't compared with `version`.
  HRESULT OpenWriteStreamHeader(int& position, short& word, short version, const char* name);
  HRESULT CloseWriteStreamHeader(int position, short word);
  HRESULT OpenReadStreamHeader(int& position, short& word, short version, const char* name);
  HRESULT CloseReadStreamHeader(int position, short word);

  // These open and close the block of a factory, which isn't changed.
  HRESULT OpenFactoryForWrite(ZEOGeoFactory* factory, int& key, short& word, unsigned char flag = 1);
  HRESULT CloseFactoryForWrite(int key, short word, unsigned char flag = 1);
  HRESULT OpenFactoryForRead(ZEOGeoFactory*& factory, int& key, short& word, unsigned char flag = 1);
  HRESULT CloseFactoryForRead(int key, short word, unsigned char flag = 1);

 protected:
  // Called for every field that is unread when its block is closed, in order, including those of inner blocks.
  virtual void PassOver(Kind kind, std::string_view content);

 private:
  // The content of a block or field, as offsets in the bytes.
  struct Range {
    std::size_t start;
    std::size_t end;
  };
  struct Item {
    Kind kind;
    Range content;
  };

  void Load(const ZEOUnicodeString& path);
  // Closes all open blocks for writing, and writes the length into the head.
  void Complete();
  void AppendItemHead(Kind kind, const char* label, std::size_t size);
  // Returns whether the block that had `position` blocks around it is still open. The whole content counts as a block.
  bool IsOpen(int position) const { return position > 0 && static_cast<std::size_t>(position) < _blocks.size(); }
  // Reads the item at the start of the range. Returns false if it is damaged.
  bool Parse(Range range, Item& item) const;
  // Returns whether the next item of the open block is of that kind. Blocks of unknown kinds are skipped before.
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

  std::string _bytes;                    // the whole file, including its head
  std::vector<Range> _blocks;            // open blocks, the whole content first; while writing, an end isn't known yet
  std::size_t _position = 0;             // while reading: start of the next item
  std::unique_ptr<std::ofstream> _file;  // null in memory and while reading
  std::size_t _saved = 0;                // number of bytes that are in the file
  short _version = CurrentVersion;
  bool _reading = false;
  bool _failed = false;
};

using ZEOMathStreamImpl = ZEOMathStream;
