// Runs operators on OBJ files and replays records, in the way an application would use the library.

#include <cstdio>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Operands.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "Terminal.h"
#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ObjFile.h"

namespace {

constexpr const char* Usage =
    "polyhost boolean union|intersection|removal A.obj B.obj [-o result.obj] [--record run.rec] [--journal]\n"
    "polyhost replay run.rec [-o result.obj]\n";

struct Options {
  std::vector<std::string> words;
  std::optional<std::string> result, record;
  bool journal = false;
};

// Gives no options if one is unknown or lacks its value; RunCommand then shows the usage.
std::optional<Options> ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string word = arguments[i];
    if (word == "--journal") {
      options.journal = true;
    } else if (word == "-o" || word == "--record") {
      // The value is taken as it is, even if it starts with a dash. If an option is repeated, the
      // last value wins.
      if (++i == count) return std::nullopt;
      (word == "-o" ? options.result : options.record) = arguments[i];
    } else if (word[0] == '-') {
      return std::nullopt;
    } else {
      options.words.push_back(word);
    }
  }
  return options;
}

int Fail(ExitCode code, const char* message) {
  std::fprintf(stderr, "polyhost: %s\n", message);
  return code;
}

int ShowUsage() {
  std::fputs(Usage, stderr);
  return UnusableInput;
}

template <class Dump>
void Print(Dump dump) {
  ZEOUnicodeString text;
  ZEOKVXOutput out(text);
  dump(out);
  std::fputs(text.CStr(), stdout);
}

// A null body, which stands for an empty result, has no cells.
int CountCells(const ZEOBody* body, int dimension) {
  ZEOListPtrZEOCell cells;
  if (body) body->GetCells(cells, dimension);
  return cells.Size();
}

double MeasureVolume(ZEOBody* body) {
  // A body without volume cells, such as a mere sheet, measures 0 without asking the operator.
  if (CountCells(body, 3) == 0) return 0.0;
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(body->GetContainer(), nullptr, body));
  return measure ? measure->GetVolume() : 0.0;
}

// `body` is null if the result is empty.
void ShowResult(ZEOBody* body, const Options& options) {
  const support::Triangles mesh = body ? support::GetTriangles(*body) : support::Triangles();
  // An empty result is passed on as well, as a mesh without triangles, rather than skipping the
  // file.
  if (options.result) support::WriteObjFile(*options.result, mesh);
  std::printf("result: volume %.12g area %.12g faces %d edges %d vertices %d triangles %zu\n", MeasureVolume(body),
              mesh.GetArea(), CountCells(body, 2), CountCells(body, 1), CountCells(body, 0), mesh.corners.size());
}

int MakeBody(ZEOQDPolyTopOperator& oper, Progress& progress, const Options& options) {
  ZEOBody* body = nullptr;
  ZEORef<ZEOError> error;
  oper.SetProgressBarCB(&progress, 0, 100);
  const HRESULT code = oper.RunAndGetResult(body, error.Out());
  // The percentage has to go before anything else is printed, or the text would continue its line.
  progress.Erase();
  // Only negative codes are failures, and only then is `error` read. Positive codes, such as
  // S_FALSE, count as success.
  if (code < 0) return Fail(OperatorFailed, error->GetNLSMessage().CStr());
  ShowResult(body, options);
  if (options.journal && oper.GetJournal()) Print([&](ZEOKVXOutput& out) { oper.GetJournal()->Dump(out); });
  return Success;
}

// Runs an operator that measures or checks. It makes no body, so its findings are printed.
int Measure(ZEOKVXOperator& oper) {
  const int code = oper.Run();
  Print([&](ZEOKVXOutput& out) { oper.DumpOutput(out); });
  return code == 0 ? Success : Fail(OperatorFailed, "the operator answers with a failure");
}

int RunBoolean(const Options& options) {
  static const std::map<std::string, ZEODynBooleanType> types = {
      {"union", ZEOBoolUnion}, {"intersection", ZEOBoolIntersection}, {"removal", ZEOBoolRemoval}};
  const auto type = types.find(options.words[1]);
  if (type == types.end()) return ShowUsage();

  // The second file may be read on another thread meanwhile. If both are unusable, the error of
  // the first is reported, because an exception from `reading` only surfaces in get().
  std::future<Operand> reading = std::async(ReadOperand, options.words[3]);
  const Operand first = ReadOperand(options.words[2]), second = reading.get();
  // One resolution serves both bodies, so both meshes must be read before the first body is made.
  const support::Factory factory(ChooseResolution(first, second), ModelSize);
  ZEOBody* const bodies[] = {MakeCheckedBody(factory, first), MakeCheckedBody(factory, second)};

  const ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  // From here on Ctrl-C only sets a flag, so that a record being written is completed. `progress`
  // is declared before the operator and therefore outlives it, as the operator is given its
  // address.
  Progress progress;
  const std::unique_ptr<ZEOQDPolyTopOperator> boolean(
      ZEOCreatePolyBooleanTopOper(factory.Get(), &topData, type->second, bodies[0], bodies[1]));
  if (!boolean) return Fail(UnusableInput, "the bodies cannot be combined");
  // Written before the run, the record is there even if the run fails or is stopped.
  if (options.record) {
    support::WriteWholeFile(*options.record,
                            [&](const std::string& path) { return ZEOKVXWriteRecord(*boolean, path.c_str()) == S_OK; });
  }
  return MakeBody(*boolean, progress, options);
}

int Replay(const Options& options) {
  const std::string& path = options.words[1];
  constexpr int ForReading = 12;
  ZEOKVXStream record(path.c_str(), ForReading);
  const ZEORef replay(new ZEOExtKVXReplay);
  const std::unique_ptr<ZEOKVXOperator> loaded(replay->ReadOperator(record));
  if (!loaded) {
    // A null result comes without a reason, so a second look at the file tells whether it could be
    // opened at all.
    const char* reason =
        ZEOFileAccess(path.c_str()) == 0 ? ": is no record of an operator, or a damaged one" : ": cannot be opened";
    return Fail(UnusableInput, (path + reason).c_str());
  }
  // Operators that make a body are run for it; others only have findings to print.
  auto* topological = dynamic_cast<ZEOQDPolyTopOperator*>(loaded.get());
  if (!topological) return Measure(*loaded);
  Progress progress;
  return MakeBody(*topological, progress, options);
}

int RunCommand(const std::optional<Options>& options) {
  // Without options there are no words, so the conditions below fail before they use `options`.
  const std::size_t nbWords = options ? options->words.size() : 0;
  try {
    if (nbWords == 4 && options->words[0] == "boolean") return RunBoolean(*options);
    if (nbWords == 2 && options->words[0] == "replay" && !options->record) return Replay(*options);
    return ShowUsage();
  } catch (const support::ObjError& error) {
    return Fail(UnusableInput, error.what());
  } catch (ZEOError* error) {
    // The temporary reference lives until Fail has printed the message.
    return Fail(OperatorFailed, ZEORef(error)->GetNLSMessage().CStr());
  } catch (const std::exception& error) {
    return Fail(OperatorFailed, error.what());
  }
}

}  // namespace

int main(int count, char** arguments) {
  // Holds until a Progress is made, which replaces the handler.
  QuitOnInterrupt();
  // The library's traces are meant for debugging. They are only shown if a run fails, because they may explain the
  // failure.
  ZEOUnicodeString traces;
  if (!ZEOKVXDebugAvailable()) ZEOKVXOutput::Redirect(&traces);
  const int code = RunCommand(ReadOptions(count, arguments));
  // Output must no longer go to `traces` when that is destroyed on return.
  ZEOKVXOutput::Redirect(nullptr);
  if (code == OperatorFailed) std::fputs(traces.CStr(), stderr);
  return code;
}
