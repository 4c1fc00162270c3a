/*
 * Stores typed, labelled items in a byte buffer, optionally backed by a file, and reads them back
 * in the same order. After a fixed head, each item consists of its kind, a label, the size of its
 * content and the content; blocks contain further items. A stack of ranges holds the open blocks,
 * with the whole content at the bottom, and reading moves one position within the innermost range.
 * A stream writes until it is rewound or is loaded from a file, then it reads. Damage sets a
 * lasting failure, but asking for another kind than the next one doesn't.
 */
#include "ZEOMathStream/ZEOMathStream.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <fstream>

#include "WQ2CLAMP/ZEOBytes.h"

namespace {

constexpr std::string_view Signature = "KVXFILE1";
constexpr std::uint16_t LayoutVersion = 1;
// 8 bytes of signature, 2 of layout, 2 of version, 4 of zeros and 8 of length.
constexpr std::size_t HeadSize = 24;
constexpr std::size_t LengthPosition = 16;  // in the head
// The stack also holds the range of the whole content, so 32 nested blocks make 33 entries.
constexpr std::size_t DeepestBlock = 32;

bool IsBlock(int kind) { return kind >= ZEOMathStream::HeaderBlock; }

bool IsKnownBlock(int kind) {
  return (kind >= ZEOMathStream::HeaderBlock && kind <= ZEOMathStream::FrameworkInputsBlock) ||
         (kind >= ZEOMathStream::RecordHeadBlock && kind <= ZEOMathStream::OutputBlock);
}

// Returns whether the content of a field or block of that kind can have that size.
bool IsSoundSize(int kind, std::size_t size) {
  switch (kind) {
    case ZEOMathStream::BooleanField:
    case ZEOMathStream::UnsignedCharField:
      return size == 1;
    case ZEOMathStream::ShortField:
    case ZEOMathStream::TopDataField:
      return size == 2;
    case ZEOMathStream::LongField:
    case ZEOMathStream::UnsignedLongField:
    case ZEOMathStream::FloatField:
      return size == 4;
    case ZEOMathStream::DoubleField:
      return size == 8;
    case ZEOMathStream::PointField:
    case ZEOMathStream::VectorField:
      return size == 24;
    case ZEOMathStream::PlaneField:
    case ZEOMathStream::MatrixField:
      return size == 72;
    case ZEOMathStream::LongsField:
    case ZEOMathStream::FloatsField:
      return size % 4 == 0;
    case ZEOMathStream::DoublesField:
      return size % 8 == 0;
    case ZEOMathStream::TextField:
    case ZEOMathStream::AdvancedBoxField:
    case ZEOMathStream::ObjectsField:
    case ZEOMathStream::OrmModelField:
      return true;
    case ZEOMathStream::HeaderBlock:
      // The content starts with the version, which OpenReadStreamHeader reads and PassOverAll
      // skips without a further test.
      return size >= sizeof(std::int16_t);
    default:
      // An unknown block is accepted, since IsNext can skip it by its size. An unknown field
      // counts as damage.
      return IsBlock(kind);
  }
}

// Appends from the file until `bytes` has that length. Returns false if the file ends before. The length may be
// damaged, so memory is only allocated as the bytes are read.
bool ReadUpTo(std::uint64_t length, std::istream& file, std::string& bytes) {
  constexpr std::uint64_t FirstPart = 1 << 16;
  while (file && bytes.size() < length) {
    // Each part at most doubles what is there, beyond the first 65536 bytes. With 24 bytes known
    // and a length of 200000, the sizes are 65560, 131120 and 200000.
    const std::uint64_t known = bytes.size(), part = std::min(length - known, std::max(known, FirstPart));
    bytes.resize(known + part);
    file.read(bytes.data() + known, static_cast<std::streamsize>(part));
    bytes.resize(known + file.gcount());
  }
  return bytes.size() == length;
}

}  // namespace

// The length covers only the head at first; Complete replaces it.
ZEOMathStream::ZEOMathStream() {
  ZEOByteWriter head(_bytes);
  head.PutBytes(Signature.data(), Signature.size());
  head.Put(LayoutVersion);
  head.Put(static_cast<std::uint16_t>(CurrentVersion));
  head.Put(std::uint32_t{0});
  head.Put(std::uint64_t{HeadSize});
  _blocks.push_back({HeadSize, HeadSize});
}

// Type 11 writes to a new or emptied file, type 12 reads one. Any other type gives a failed
// stream.
ZEOMathStream::ZEOMathStream(const ZEOUnicodeString& path, int type) : ZEOMathStream() {
  if (type == 11) {
    _file = std::make_unique<std::ofstream>(path.CStr(), std::ios::binary);
    _failed = !*_file;
  } else if (type == 12) {
    Load(path);
  } else {
    _failed = true;
  }
}

ZEOMathStream::~ZEOMathStream() {
  if (!_reading) Save();
}

void ZEOMathStream::Load(const ZEOUnicodeString& path) {
  _reading = true;
  // Holds until all checks have passed, so each early return leaves a failed stream.
  _failed = true;
  _bytes.clear();
  std::ifstream file(path.CStr(), std::ios::binary);
  ReadUpTo(HeadSize, file, _bytes);

  ZEOByteReader head(_bytes);
  const char* signature = head.GetBytes(Signature.size());
  const auto layout = head.Get<std::uint16_t>();
  const auto version = head.Get<std::uint16_t>();
  const auto zero = head.Get<std::uint32_t>();
  const auto length = head.Get<std::uint64_t>();
  if (head.HasFailed() || Signature != std::string_view(signature, Signature.size())) return;
  if (layout != LayoutVersion || version > CurrentVersion || zero != 0) return;

  // If a writer stopped halfway, there are more bytes than `length`. What it saved before is complete.
  if (length < HeadSize || !ReadUpTo(length, file, _bytes)) return;

  _version = static_cast<short>(version);
  _failed = false;
  ZEOMathStream::Rewind();
}

// Saving first closes the open blocks, whose sizes would otherwise remain 0 when the stack is
// replaced. A failed stream stays failed.
void ZEOMathStream::Rewind() {
  if (!_reading) Save();
  _reading = true;
  _blocks = {{HeadSize, _bytes.size()}};
  _position = HeadSize;
}

// Needs a stream that is writing and hasn't failed, as Save ensures. Otherwise CloseWriteBlock
// would refuse and the loop wouldn't end.
void ZEOMathStream::Complete() {
  while (_blocks.size() > 1) CloseWriteBlock();
  const std::uint64_t length = _bytes.size();
  std::memcpy(_bytes.data() + LengthPosition, &length, sizeof length);
}

// Closes all open blocks, so the sizes in saved bytes don't change later and appending is enough.
// If 100 bytes are saved and the buffer has grown to 160, bytes 100 to 159 are written, then the
// length 160.
HRESULT ZEOMathStream::Save() {
  if (_reading || _failed) return E_FAIL;
  Complete();
  if (!_file) return S_OK;
  // The length is written last: until then, the file is what it was before.
  _file->seekp(_saved);
  _file->write(_bytes.data() + _saved, _bytes.size() - _saved);
  _file->flush();
  _file->seekp(LengthPosition);
  _file->write(_bytes.data() + LengthPosition, HeadSize - LengthPosition);
  _file->flush();
  _saved = _bytes.size();
  return *_file ? S_OK : Fail();
}

HRESULT ZEOMathStream::Fail() {
  _failed = true;
  return E_FAIL;
}

// The length of the label has one byte, hence the cut at 255. The size comes last, directly before
// the content, where CloseWriteBlock looks for it. The label "Area" makes a head of 1 + 1 + 4 + 8
// = 14 bytes.
void ZEOMathStream::AppendItemHead(Kind kind, const char* label, std::size_t size) {
  const std::string_view shown = std::string_view(label ? label : "").substr(0, 255);
  ZEOByteWriter item(_bytes);
  item.Put(static_cast<std::uint8_t>(kind));
  item.Put(static_cast<std::uint8_t>(shown.size()));
  item.PutBytes(shown.data(), shown.size());
  item.Put(static_cast<std::uint64_t>(size));
}

HRESULT ZEOMathStream::WriteField(Kind kind, const char* label, std::string_view content) {
  if (_reading || _failed) return E_FAIL;
  AppendItemHead(kind, label, content.size());
  _bytes.append(content);
  return S_OK;
}

// If another kind comes next, the item stays unread and the caller can ask for that kind instead.
HRESULT ZEOMathStream::ReadField(Kind kind, std::string_view& content) {
  Item item;
  if (!IsNext(kind, item)) return E_FAIL;
  content = GetBytes(item.content);
  _position = item.content.end;
  return S_OK;
}

bool ZEOMathStream::Parse(Range range, Item& item) const {
  ZEOByteReader reader(GetBytes(range));
  item.kind = static_cast<Kind>(reader.Get<std::uint8_t>());
  reader.GetBytes(reader.Get<std::uint8_t>());  // the label
  const auto size = reader.Get<std::uint64_t>();
  // The size is compared with what is left before it is added to a position, so a damaged size
  // can't overflow.
  if (reader.HasFailed() || size > reader.GetLeft() || !IsSoundSize(item.kind, size)) return false;
  // For a range from 24 to 100 and a head of 14 bytes, 62 bytes are left, so the content starts at
  // 38.
  const std::size_t start = range.end - reader.GetLeft();
  item.content = {start, start + size};
  return true;
}

bool ZEOMathStream::IsNext(Kind kind, Item& item) {
  if (!_reading) return false;
  while (!_failed && _position < _blocks.back().end) {
    if (!Parse({_position, _blocks.back().end}, item)) {
      Fail();
      return false;
    }
    if (!IsBlock(item.kind) || IsKnownBlock(item.kind)) return item.kind == kind;
    // The content of an unknown block is walked through, not just jumped over, so PassOver gets
    // its fields and damage in it is noticed.
    PassOverAll(item.content, _blocks.size());
    _position = item.content.end;
  }
  return false;
}

// Tests whether that many items follow in the innermost block, without moving the position. A
// caller can thus refuse a damaged count before using it: 3 gives 0 if only two items are left. An
// unsound item gives 0, too, but doesn't fail the stream.
unsigned char ZEOMathStream::IsSoundCount(int count) const {
  if (!_reading || _failed || count < 0) return 0;
  Item item;
  std::size_t position = _position;
  const std::size_t end = _blocks.back().end;
  for (; count > 0 && position < end && Parse({position, end}, item); --count) position = item.content.end;
  return count == 0;
}

HRESULT ZEOMathStream::OpenWriteBlock(Kind kind, const char* label) {
  if (_reading || _failed) return E_FAIL;
  if (_blocks.size() > DeepestBlock) return Fail();
  // The size isn't known yet; CloseWriteBlock puts it over this 0.
  AppendItemHead(kind, label, 0);
  _blocks.push_back({_bytes.size(), _bytes.size()});
  return S_OK;
}

HRESULT ZEOMathStream::CloseWriteBlock() {
  if (_reading || _failed || _blocks.size() == 1) return E_FAIL;
  const std::size_t start = _blocks.back().start;
  const std::uint64_t size = _bytes.size() - start;
  std::memcpy(_bytes.data() + start - sizeof size, &size, sizeof size);
  _blocks.pop_back();
  return S_OK;
}

HRESULT ZEOMathStream::OpenReadBlock(Kind kind) {
  Item item;
  if (!IsNext(kind, item)) return E_FAIL;
  if (_blocks.size() > DeepestBlock) return Fail();
  // From now on, reading ends at the end of this block, even if its parent has more items.
  _blocks.push_back(item.content);
  _position = item.content.start;
  return S_OK;
}

// Items that the caller hasn't read go through PassOverAll, so a reader may stop early and still
// continues behind the block.
HRESULT ZEOMathStream::CloseReadBlock() {
  if (!_reading || _failed || _blocks.size() == 1) return E_FAIL;
  const std::size_t end = _blocks.back().end;
  PassOverAll({_position, end}, _blocks.size());
  _position = end;
  _blocks.pop_back();
  return _failed ? E_FAIL : S_OK;
}

void ZEOMathStream::PassOver(Kind, std::string_view) {}

void ZEOMathStream::PassOverAll(Range range, std::size_t depth) {
  Item item;
  for (; !_failed && range.start < range.end; range.start = item.content.end) {
    // The limit also bounds the recursion, however deeply a damaged file nests its blocks.
    if (depth > DeepestBlock + 1 || !Parse(range, item)) {
      Fail();
    } else if (!IsBlock(item.kind)) {
      PassOver(item.kind, GetBytes(item.content));
    } else {
      // The version at the start of a header block isn't an item and can't be parsed as one.
      const std::size_t version = item.kind == HeaderBlock ? sizeof(std::int16_t) : 0;
      PassOverAll({item.content.start + version, item.content.end}, depth + 1);
    }
  }
}

// The position is the index of the new block on the stack, 1 for an outermost one. The closing
// method needs it.
HRESULT ZEOMathStream::OpenWriteStreamHeader(int& position, short& word, short version, const char* name) {
  position = static_cast<int>(_blocks.size());
  word = version;
  if (OpenWriteBlock(HeaderBlock, name) < 0) return E_FAIL;
  ZEOByteWriter(_bytes).Put(static_cast<std::int16_t>(version));
  return S_OK;
}

// Also closes blocks that were left open inside the header. If the header is already closed, for
// example by Save, this fails.
HRESULT ZEOMathStream::CloseWriteStreamHeader(int position, short) {
  if (!IsOpen(position)) return E_FAIL;
  while (IsOpen(position)) {
    if (CloseWriteBlock() < 0) return E_FAIL;
  }
  return S_OK;
}

// Returns the stored version in `word` and doesn't compare it with the expected one; that is up to
// the caller.
HRESULT ZEOMathStream::OpenReadStreamHeader(int& position, short& word, short, const char*) {
  position = static_cast<int>(_blocks.size());
  if (OpenReadBlock(HeaderBlock) < 0) return E_FAIL;
  word = ZEOByteReader(GetBytes(_blocks.back())).Get<std::int16_t>();
  _position += sizeof(std::int16_t);
  return S_OK;
}

// Goes back to the first item behind the version. The header must be the innermost open block, so
// blocks inside it have to be closed before.
HRESULT ZEOMathStream::RereadStreamHeader() {
  if (!_reading || _failed || _blocks.size() == 1) return E_FAIL;
  _position = _blocks.back().start + sizeof(std::int16_t);
  return S_OK;
}

HRESULT ZEOMathStream::CloseReadStreamHeader(int position, short) {
  if (!IsOpen(position)) return E_FAIL;
  while (IsOpen(position)) {
    if (CloseReadBlock() < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOMathStream::OpenFactoryForWrite(ZEOGeoFactory*, int& key, short& word, unsigned char) {
  return OpenWriteStreamHeader(key, word, 1, "Factory");
}

HRESULT ZEOMathStream::CloseFactoryForWrite(int key, short word, unsigned char) {
  return CloseWriteStreamHeader(key, word);
}

// Only opens the header; the caller's factory pointer stays as it is.
HRESULT ZEOMathStream::OpenFactoryForRead(ZEOGeoFactory*&, int& key, short& word, unsigned char) {
  return OpenReadStreamHeader(key, word, 1, "Factory");
}

HRESULT ZEOMathStream::CloseFactoryForRead(int key, short word, unsigned char) {
  return CloseReadStreamHeader(key, word);
}
