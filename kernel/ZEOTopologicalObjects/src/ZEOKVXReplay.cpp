/*
 * Writes an operator with its input to a record, and replays such a record to see whether the
 * operator still gives the recorded results. The record head names the replay class, the operator
 * id, the level and the version. Reading goes from these names to a loader function in the
 * operator's library, which rebuilds the operator from the input section. A replay then runs it
 * and has it compare its results with the recorded outputs. The head has to be read first, because
 * the loader is found from it.
 */
#include "ZEOGeometricObjects/ZEOKVXReplay.h"

#include <cctype>
#include <cstring>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOKVXStreamVersion.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

namespace {

// Returns whether a text from a record can be a name. Names become part of function names, so only letters, digits and
// "_" are allowed.
bool IsName(const char* text) {
  const std::size_t length = std::strlen(text);
  for (std::size_t k = 0; k < length; ++k) {
    // The cast matters: std::isalnum has undefined behaviour for negative values, which a plain
    // char can hold. Values above 127 are refused first, so that no locale can let in other
    // letters.
    const auto character = static_cast<unsigned char>(text[k]);
    if (character > 127 || (!std::isalnum(character) && character != '_')) return false;
  }
  return length > 0 && length <= 60;
}

// Returns the loader that the operator's library exports, or null.
ZEOKVXLoader FindLoader(const ZEOString& replayClass, const ZEOString& operatorId, int level) {
  // The class name from the record becomes an object through the dictionary. A name that gives no
  // object, or one of another type, ends in null at the cast.
  const ZEORef<ZEOBaseUnknown> created(ZEOFillDictionary::CreateObject(replayClass.CStr()));
  auto* replay = dynamic_cast<ZEOExtKVXReplay*>(created.Get());
  if (!replay) return nullptr;
  char* name = nullptr;
  replay->GetLibraryName(operatorId.CStr(), level, name);
  // Takes over the array that GetLibraryName allocated, so that it is freed on each way out. The
  // name stays null when the call sets nothing.
  const std::unique_ptr<char[]> library(name);
  if (!library) return nullptr;
  // For the id "Abc" the function looked up is "ZEOLoadAbc". The cast checks nothing: the exported
  // function must have exactly the signature of ZEOKVXLoader.
  return reinterpret_cast<ZEOKVXLoader>(ZEOFindFunction(library.get(), ("ZEOLoad" + operatorId).CStr()));
}

// Calls the loader. Returns null for a record that it doesn't know, whether it returns null or throws.
ZEOKVXOperator* Load(ZEOKVXLoader load, ZEOKVXStream& stream, short level, short version) {
  try {
    return load(stream, level, version);
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
    return nullptr;
  }
}

// Returns the result of the step. If it throws, returns false and writes the reason to the report.
template <class Step>
bool Succeeds(Step step, ZEOKVXOutput& report) {
  try {
    return step();
  } catch (ZEOError* error) {
    report << "Error: " << error->GetNLSMessage() << "\n";
    ZEOError::Flush(error);
    return false;
  }
}

}  // namespace

ZEOExtKVXReplay::ZEOExtKVXReplay() = default;
ZEOExtKVXReplay::~ZEOExtKVXReplay() {
  for (ZEOKVXOrmModel* model : _Models) ZEOKVXOrmModel::Remove(model);
}
void ZEOExtKVXReplay::AddToolsToDelete(ZEOKVXOrmModel* model) { _Models.Append(model); }

const ZEOOMMetaClass& ZEOExtKVXReplay::StaticMetaObject() {
  static const ZEOOMMetaClass metaClass("ZEOExtKVXReplay", &ZEOBaseUnknown::StaticMetaObject(), "ZEONull");
  return metaClass;
}
const ZEOOMMetaClass& ZEOExtKVXReplay::GetMetaObject() const { return StaticMetaObject(); }

const char* ZEOExtKVXReplay::GetShortName() { return "KVX"; }
const char* ZEOExtKVXReplay::GetOperatorString() { return _OperatorId.CStr(); }
char* ZEOExtKVXReplay::GetLibraryName(const char*, int, char*&) { return nullptr; }
int ZEOExtKVXReplay::AppendOperatorIds(int, ZEOListValZEOString&) { return 0; }
ZEOExtKVXReplay* ZEOExtKVXReplay::GetKVXExtension() { return this; }

// Returns S_FALSE for an operator that can't be recorded and E_FAIL for unfit names, in both cases
// before anything is written to the stream.
HRESULT ZEOExtKVXReplay::WriteOperator(ZEOKVXStream& stream, ZEOKVXOperator& recorded) {
  // The operator and its implementation object may have different ids; the loader belongs to the implementation object.
  ZEOExtGeoOperator* implementation = recorded.GetExtensible(0);
  short level = 0, version = 0;
  const ZEORef<ZEOExtKVXReplay> replay(implementation ? implementation->IsRecordableExt(level, version) : nullptr);
  const ZEOString* id = replay ? implementation->GetOperatorId() : nullptr;
  if (!id) return S_FALSE;
  const char* replayClass = replay->GetMetaObject().GetName();
  if (!IsName(id->CStr()) || !IsName(replayClass)) return E_FAIL;
  _OperatorId = *id;

  stream.OpenWriteBlock(ZEOKVXStream::RecordHeadBlock);
  stream.WriteText("ReplayFactory", replayClass);
  stream.WriteText("OperatorId", *id);
  stream.WriteShort("Level", level);
  stream.WriteShort("Version", version);
  stream.CloseWriteBlock();

  stream.OpenWriteSection(ZEOKVXStream::InputBlock);
  recorded.WriteInput(stream);
  return stream.CloseWriteBlock();
}

// Returns an operator that the caller owns, or null. The id and the outcome of the search for the
// loader are stored before the input is read, so that a caller can tell a missing loader from
// damaged input.
ZEOKVXOperator* ZEOExtKVXReplay::ReadOperator(ZEOKVXStream& stream) {
  stream.SetReplay(this);
  const ZEOKVXReplayedVersion replayed(stream.GetVersion());
  if (stream.OpenReadBlock(ZEOKVXStream::RecordHeadBlock) < 0) return nullptr;
  ZEOString replayClass, id;
  short level = 0;
  stream.ReadText("ReplayFactory", replayClass);
  stream.ReadText("OperatorId", id);
  stream.ReadShort("Level", level);
  stream.ReadShort("Version", _RecordVersion);
  if (stream.CloseReadBlock() < 0 || !IsName(replayClass.CStr()) || !IsName(id.CStr())) return nullptr;

  const ZEOKVXLoader load = FindLoader(replayClass, id, level);
  _HasLoader = load != nullptr;
  _OperatorId = id;
  if (!load || stream.OpenReadSection(ZEOKVXStream::InputBlock) < 0) return nullptr;
  std::unique_ptr<ZEOKVXOperator> loaded(Load(load, stream, level, _RecordVersion));
  // An operator built from a stream that failed on the way may have incomplete input, so it is
  // dropped.
  if (!loaded || stream.HasFailed()) return nullptr;
  if (ZEOTopOperator* topological = loaded->IsTopological()) topological->SetFreezeMode(_FreezeMode);
  return loaded.release();
}

ZEOKVXContainer* ZEOKVXContainer::GetContainer(ZEOGeoFactory*, int) {
  static ZEOKVXContainer container;
  return &container;
}

// Returns S_OK if the outputs agree, S_FALSE if they differ, and E_FAIL if the record can't be
// read, the run fails or the recorded outputs are damaged.
HRESULT ZEOKVXReplayRecord(const ZEOUnicodeString& path, ZEOKVXOutput& report) {
  // These are destroyed in reverse order, since the operator may work on objects loaded by the streams. The run changes
  // the inputs, so the recorded outputs are loaded by separate streams, with their own objects.
  ZEOKVXStream inputs(path, 12);
  std::unique_ptr<ZEOKVXStream> outputs[2];
  const ZEORef replay(new ZEOExtKVXReplay);
  const ZEOKVXReplayedVersion replayed(inputs.GetVersion());
  const std::unique_ptr<ZEOKVXOperator> loaded(replay->ReadOperator(inputs));
  if (!loaded) {
    report << "The record cannot be read: " << path << "\n";
    if (!replay->HasLoader()) {
      report << "There is no loader for the operator " << replay->GetOperatorString()
             << ". Does the program link the library that holds it?\n";
    }
    return E_FAIL;
  }
  ZEOExtGeoOperator* implementation = loaded->GetExtensible(0);
  // An implementation object decides itself which return codes count as an answer; without one
  // only 0 does.
  const auto run = [&] { return implementation ? implementation->IsAnswer(loaded->Run()) : loaded->Run() == 0; };
  if (!Succeeds(run, report)) {
    report << "The run fails.\n";
    return E_FAIL;
  }

  bool isSame = true, isSound = true;
  const auto compare = [&](int which, ZEOKVXStream::Kind block, auto validate) {
    outputs[which] = std::make_unique<ZEOKVXStream>(path, 12);
    ZEOKVXStream& reference = *outputs[which];
    reference.SetReplay(replay.Get());
    // A section that doesn't open with S_OK is not compared and makes no difference. A validation
    // that throws counts as a difference, and its message goes to the report.
    if (reference.OpenReadSection(block) == S_OK && !Succeeds([&] { return validate(reference); }, report)) {
      isSame = false;
    }
    if (reference.HasFailed()) isSound = false;
  };
  const int version = replay->GetRecordVersion();
  compare(0, ZEOKVXStream::FrameworkOutputsBlock, [&](ZEOKVXStream& reference) {
    return !implementation || implementation->ValidateTopOutputExt(reference, report, version);
  });
  compare(1, ZEOKVXStream::OutputBlock,
          [&](ZEOKVXStream& reference) { return loaded->ValidateOutput(reference, report, version); });
  // Damage outweighs a difference, since a comparison with broken data says nothing about the
  // operator.
  if (!isSound) {
    report << "The recorded outputs are damaged.\n";
    return E_FAIL;
  }
  return isSame ? S_OK : S_FALSE;
}
