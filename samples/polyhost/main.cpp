// Runs operators on OBJ files and replays records, as an application that holds the library would.

#include <cstdio>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Operands.h"
#include "Progress.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/Bodies.h"
#include "support/ObjFile.h"

namespace {

enum ExitCode { Success = 0, OperatorFailed = 1, UnusableInput = 2 };

constexpr const char* Usage =
    "polyhost boolean union|intersection|removal A.obj B.obj [-o result.obj] [--record run.rec] [--journal]\n"
    "polyhost replay run.rec [-o result.obj]\n";

struct Options {
  std::vector<std::string> words;
  std::optional<std::string> result, record;
  bool journal = false;
};

std::optional<Options> ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string word = arguments[i];
    if (word == "--journal") {
      options.journal = true;
    } else if (word == "-o" || word == "--record") {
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

int CountCells(const ZEOBody* body, int dimension) {
  ZEOListPtrZEOCell cells;
  if (body) body->GetCells(cells, dimension);
  return cells.Size();
}

int Run(ZEOQDPolyTopOperator& oper, const Options& options) {
  ZEOBody* body = nullptr;
  ZEOError* error = nullptr;
  HRESULT code;
  {
    Progress progress;
    oper.SetProgressBarCB(&progress, 0, 100);
    code = oper.RunAndGetResult(body, error, 0, 0);
  }
  if (code < 0) {
    const ZEORef held(error);
    std::fprintf(stderr, "polyhost: %s\n", error ? error->GetNLSMessage().CStr() : "the operator failed");
    return OperatorFailed;
  }
  const support::Triangles mesh = body ? support::GetTriangles(*body) : support::Triangles();
  std::printf("result: volume %.10g area %.10g faces %d edges %d vertices %d triangles %zu\n", mesh.GetVolume(),
              mesh.GetArea(), CountCells(body, 2), CountCells(body, 1), CountCells(body, 0), mesh.corners.size());
  if (options.journal && oper.GetJournal()) oper.GetJournal()->Dump(ZEOKVXOutput::GetOut());
  if (options.result) support::WriteObjFile(*options.result, mesh);
  return Success;
}

int RunBoolean(const Options& options) {
  static const std::map<std::string, ZEODynBooleanType> types = {
      {"union", ZEOBoolUnion}, {"intersection", ZEOBoolIntersection}, {"removal", ZEOBoolRemoval}};
  const auto type = types.find(options.words[1]);
  if (type == types.end()) return std::fputs(Usage, stderr), UnusableInput;

  const std::vector<std::string> paths = {options.words[2], options.words[3]};
  const std::vector<support::Triangles> solids = {ReadSolid(paths[0]), ReadSolid(paths[1])};
  const support::Factory factory(ChooseResolution(solids));
  ZEOBody* bodies[2];
  for (int i = 0; i < 2; ++i) {
    CheckCrossings(paths[i], solids[i], factory->GetTolerance());
    bodies[i] = support::MakeBody(factory, solids[i]);
  }

  const ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const std::unique_ptr<ZEOQDPolyTopOperator> boolean(
      ZEOCreatePolyBooleanTopOper(factory.Get(), &topData, type->second, bodies[0], bodies[1]));
  if (!boolean) throw support::ObjError("the bodies cannot be combined");
  if (options.record && ZEOKVXWriteRecord(*boolean, options.record->c_str()) != S_OK)
    throw support::ObjError(*options.record + ": cannot be written");
  return Run(*boolean, options);
}

int Replay(const Options& options) {
  ZEOKVXStream record(options.words[1].c_str(), 12);
  const ZEORef replay(new ZEOExtKVXReplay);
  const std::unique_ptr<ZEOKVXOperator> loaded(replay->ReadOperator(record));
  auto* oper = dynamic_cast<ZEOQDPolyTopOperator*>(loaded.get());
  if (!oper) throw support::ObjError(options.words[1] + ": is no record of an operator, or a damaged one");
  return Run(*oper, options);
}

}  // namespace

int main(int count, char** arguments) {
  const std::optional<Options> options = ReadOptions(count, arguments);
  const std::size_t nbWords = options ? options->words.size() : 0;
  try {
    if (nbWords == 4 && options->words[0] == "boolean") return RunBoolean(*options);
    if (nbWords == 2 && options->words[0] == "replay") return Replay(*options);
  } catch (const support::ObjError& error) {
    std::fprintf(stderr, "polyhost: %s\n", error.what());
    return UnusableInput;
  }
  std::fputs(Usage, stderr);
  return UnusableInput;
}
