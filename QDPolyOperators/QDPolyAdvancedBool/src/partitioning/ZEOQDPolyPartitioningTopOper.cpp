/*
 * Connects the partitioning to its surroundings: passes the options of a caller on to the
 * extension, registers the inputs, stores and loads an operator, and dumps or checks its results.
 * Storing and loading share one description of the fields, whose counts split the flat lists of
 * loaded inputs into common bodies, named cells and cells with their own bodies. The order in
 * which inputs are registered must therefore match the order in which the loader takes them. The
 * check against a stored reference compares, per dividing body, how many result cells lie on which
 * side, and so rests on the filiation of the last run.
 */
#include "public/ZEOQDPolyPartitioningTopOper.h"

#include <algorithm>
#include <numeric>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartitioningTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

using Ext = ZEOQDPolyPartitioningTopExt;

// Callers test for null, which stands for a cell without filiation. The pointer is good until the
// next Clear, and a run starts with one.
const ZEOQDPolyPartitioningCellFiliation* Ext::GetFiliation(const ZEOCell& resultCell) const {
  return static_cast<const ZEOQDPolyPartitioningCellFiliation*>(_FiliationOfCell.Get(&resultCell));
}

void Ext::GetFiliations(ZEOListPtrZEOCell& cells, ZEORawCollPV& filiations) const {
  for (ZEOMapOfPtrToPtr::Iterator it(_FiliationOfCell); !it.End(); ++it) {
    // Both lists grow in step, so an entry of one belongs to the entry at the same place in the
    // other. The order is that of the map, not that of the result body.
    cells.Append(static_cast<ZEOQDPolyPartitioningCellFiliation*>(it.GetData())->resultCell);
    filiations.Append(it.GetData());
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, ZEOChangedInput);
  // ZEOLoadPolyPartitioning takes the inputs back in this order: common bodies before those of
  // single cells, and cells to divide before cells with their own bodies. Another order here would
  // give loaded bodies to the wrong cells.
  for (ZEOBody* body : _DividingBodies) AddInputBody(body, ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.cellsToDivide), ZEOFurtherInput);
  for (const auto& [cell, dividingBodies] : options.cellsWithOwnBodies) {
    AddInputObject(cell, ZEOFurtherInput);
    for (ZEOBody* body : dividingBodies) AddInputBody(body, ZEOReadInput);
  }
}

namespace {

// The fields of a record beside its inputs. They determine to which options the inputs belong.
struct Fields {
  Ext::Options options;  // without cells
  int nbDividingBodies;
  int nbCellsToDivide;
  ZEORawCollint nbOwnBodies = {};  // by cell

  void DescribeRecord(ZEOQDPolyRecord& record) {
    record.Short("ExtrapolMode", options.extrapolationMode);
    record.Short("ExtrapolLimit", options.extrapolationLimit);
    record.Boolean("ImprintFollowUpMode", options.followsImprints);
    record.Boolean("_ProjectionMode", options.projects);
    record.Boolean("_CellsFiliation", options.wantsFiliation, 2);
    // Older records have no bodies for single cells.
    int nbCellsWithOwnBodies = nbOwnBodies.Size();
    record.Short("NbDividingBodies", nbDividingBodies, 3);
    record.Short("NbCellsToDivide", nbCellsToDivide, 3);
    record.Short("nbSpecCellsToDivide", nbCellsWithOwnBodies, 3);
    record.Require(nbDividingBodies >= 0 && nbCellsToDivide >= 0 && nbCellsWithOwnBodies >= 0);
    // Leaves before SetSize, so that a negative or unreadable count doesn't become a size.
    if (!record.IsSound()) return;
    nbOwnBodies.SetSize(nbCellsWithOwnBodies);
    for (int& count : nbOwnBodies) {
      record.Short("nbDivBodiesPerCell", count, 3);
      record.Require(count >= 0);
    }
  }
  // With 2 common bodies, and 3 and 1 bodies for two cells, this gives 2 + 3 + 1 = 6. The loader
  // compares it with the number of read inputs.
  int GetNbBodies() const { return std::accumulate(nbOwnBodies.begin(), nbOwnBodies.end(), nbDividingBodies); }
  int GetNbCells() const { return nbCellsToDivide + nbOwnBodies.Size(); }
};

}  // namespace

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // The fields are copies, so describing the record leaves the extension as it is.
  Fields fields{options, _DividingBodies.Size(), options.cellsToDivide.Size()};
  for (const auto& [cell, dividingBodies] : options.cellsWithOwnBodies) {
    fields.nbOwnBodies.Append(dividingBodies.Size());
  }
  fields.DescribeRecord(record);
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyPartitioningTopExt::DumpExt      ", GetSoftwareConfiguration());
  out << "  * Body to partition  = " << ZEOQDPolyNameAndTag{&_Body} << "\n\n";
  out << "  * Number of dividing bodies = " << _DividingBodies.Size() << "\n\n";
  for (int i = 1; i <= _DividingBodies.Size(); ++i) {
    out << "  * dividing OperandBody[" << i << "]     = " << ZEOQDPolyNameAndTag{_DividingBodies[i]} << "\n\n";
  }
  out << "  * Number of cells to divide = " << options.cellsToDivide.Size() << "\n\n";
  for (int i = 1; i <= options.cellsToDivide.Size(); ++i) {
    out << "  * Cell to divide [" << i << "]     = " << ZEOQDPolyNameAndTag{options.cellsToDivide[i]} << "\n\n";
  }
  out << " - Number of Spec cells to divide : " << static_cast<int>(options.cellsWithOwnBodies.size()) << "\n";
  int index = 0;
  for (const auto& [cell, dividingBodies] : options.cellsWithOwnBodies) {
    out << "       " << ++index << " - Cell " << cell->GetTag() << " has " << dividingBodies.Size()
        << " dividing bodies : ";
    for (const ZEOBody* body : dividingBodies) out << body->GetTag() << ", ";
    out << "\n";
  }

  const auto getName = [](int value, std::initializer_list<const char*> names) {
    // The value of the enumeration picks the name, so the lists must keep its order. A value
    // outside gives an empty text, such as 3 with three names.
    return value >= 0 && value < std::ssize(names) ? names.begin()[value] : "";
  };
  const auto getState = [](bool isOn) { return isOn ? "Active" : "Inactive"; };
  out << " - Extrapolation Mode: "
      << getName(options.extrapolationMode, {"NO_EXTRAPOLATION", "TANGENT_DIRECTION", "CURVATURE_EXTRAPOLATION"})
      << "\n - Extrapolation Limit: " << getName(options.extrapolationLimit, {"BODYBOUNDINGBOX", "THRUNEXTCONNECTED"})
      << "\n - ImprintFollowUpMode: " << getState(options.followsImprints)
      << "\n - ProjectionMode: " << getState(options.projects)
      << "\n - CellsFiliation: " << (options.wantsFiliation ? "Enabled" : "Disabled") << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Outputs of a run, and their check

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpOutputExt(out);
  const ZEOBody* result = GetResult();
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyPartitioningTopOper", *result);
  out << "\n";
  for (const ZEOCell* cell : result->GetCells(GetDimensionOfCells())) {
    const ZEOQDPolyPartitioningCellFiliation* filiation = GetFiliation(*cell);
    // Cells without a known source are passed over, so without filiation only the result body is
    // dumped.
    if (!filiation || !filiation->sourceCell) continue;
    out << "Result Cell " << cell->GetTag() << " :\n     Source Cell " << filiation->sourceCell->GetTag()
        << " and Number of Disconnecting bodies : " << filiation->dividingBodies.Size() << "\n";
    for (int i = 1; i <= filiation->dividingBodies.Size(); ++i) {
      const int side = filiation->sides[i];
      out << "     Disconnecting body " << filiation->dividingBodies[i]->GetTag()
          << (side == 1 ? "  POSITIVE Side " : "  NEGATIVE Side ") << "  = " << side << "\n";
    }
  }
}

// The bodies of single cells only count if there are no others.
std::vector<Ext::SideCounts> Ext::CountSides() const {
  const ZEOListPtrZEOBody bodies = _DividingBodies.Size() > 0 ? _DividingBodies : GetAllDividingBodies();
  ZEOMapOfPtrToInt numbers;
  // Numbers count from 1 because the map gives 0 for a body that it doesn't hold. If there are
  // common bodies, those given only for single cells get this 0 below and are left out.
  for (int i = 1; i <= bodies.Size(); ++i) numbers.Insert(bodies[i], i);
  std::vector<SideCounts> counts(bodies.Size());
  for (ZEOMapOfPtrToPtr::Iterator it(_FiliationOfCell); !it.End(); ++it) {
    const auto& filiation = *static_cast<ZEOQDPolyPartitioningCellFiliation*>(it.GetData());
    for (int i = 1; i <= filiation.dividingBodies.Size(); ++i) {
      const int number = numbers.Get(filiation.dividingBodies[i]), side = filiation.sides[i];
      // Side 1 goes to the first count, -1 to the second and the rest, such as 2, to the third.
      // Sides 1, 1, -1 and 2 for a body give the counts 2, 1 and 1. Sums don't depend on the order
      // of the map, so they can be compared between runs.
      if (number != 0) ++counts[number - 1][side == 1 ? 0 : side == -1 ? 1 : 2];
    }
  }
  return counts;
}

static void DescribeOutput(ZEOQDPolyRecord& record, std::vector<std::array<int, 3>>& counts) {
  record.Header();
  record.Version("iVersion", 1);
  // The same code writes and reads. While writing, `count` is the current size and the resize
  // changes nothing. While reading, the resize makes room for the stored numbers, which the
  // references in the loop then fill. An unsound record leaves before its count is used as a size.
  int count = static_cast<int>(counts.size());
  record.Count("NbDividingBodies", count);
  if (!record.IsSound()) return;
  counts.resize(count);
  for (auto& [positive, negative, unknown] : counts) {
    record.Long("NbPositiveOri", positive);
    record.Long("NbNegativeOri", negative);
    record.Long("NbUnknownOri", unknown);
  }
}

void Ext::WriteOutputExt(ZEOKVXStream& stream) {
  // The part of the base class goes first, and ValidateOutputExt reads the stream in the same
  // order.
  ZEOQDPolyWrappingOperTopExt::WriteOutputExt(stream);
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  std::vector<SideCounts> counts = CountSides();
  DescribeOutput(record, counts);
}

unsigned char Ext::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  // Outputs from before version 4 pass without being read.
  if (version < 4) return 1;
  // The base class has to read its part of the stream before the record below starts on the
  // counts.
  if (!ZEOQDPolyWrappingOperTopExt::ValidateOutputExt(reference, report, version) || CheckOutputExt(report) != 0) {
    return 0;
  }
  ZEOQDPolyRecord record(reference, static_cast<short>(version), ZEOKVXTQBScaleManager());
  std::vector<SideCounts> expected;
  DescribeOutput(record, expected);
  const bool isRead = record.Close();
  report << "ReadReferenceOutput returns " << (isRead ? "OK" : "KO") << "\n";
  // A different number of bodies also makes the check fail, as vectors of unequal size are
  // unequal.
  return isRead && expected == CountSides();
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPartitioningTopOper)

using Oper = ZEOQDPolyPartitioningTopOper;

void Oper::SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells) {
  // Replaces an earlier list. Nulls have to go because GetDimensionOfCells and AddSplitterInfos
  // dereference the cells. A list of nothing but nulls becomes empty and so stands for all cells.
  GetExtension().options.cellsToDivide = cells;
  GetExtension().options.cellsToDivide.RemoveNulls();
}

unsigned char Oper::AddCellToDivide(ZEOCell* cell, const ZEOListPtrZEOBody& dividingBodies) {
  if (!cell) return 0;
  // Calls add up and don't replace each other: the same cell given twice makes two entries.
  GetExtension().options.cellsWithOwnBodies.push_back({cell, dividingBodies});
  GetExtension().options.cellsWithOwnBodies.back().dividingBodies.RemoveNulls();
  return 0;
}

// Has to be called before the run, as BuildResult computes the filiation only if the option is on.
unsigned char Oper::EnableResultCellsFiliationInfoRequest() { return GetExtension().options.wantsFiliation = true; }

HRESULT Oper::GetFiliationInfoFromResultCell(ZEOCell* resultCell, ZEOCell*& sourceCell,
                                             ZEOListPtrZEOBody& dividingBodies, ZEORawCollint& sides) const {
  const ZEOQDPolyPartitioningCellFiliation nothing,
      *known = resultCell ? GetExtension().GetFiliation(*resultCell) : nullptr;
  // A null or unknown cell gives a null source and empty lists, still with S_OK, so a caller has
  // to test `sourceCell`. Otherwise `sides[i]` belongs to `dividingBodies[i]`. For volumes it is
  // 1, -1, or 2 if faces contradict each other.
  const ZEOQDPolyPartitioningCellFiliation& filiation = known ? *known : nothing;
  sourceCell = filiation.sourceCell;
  dividingBodies = filiation.dividingBodies;
  sides = filiation.sides;
  return S_OK;
}

void Oper::GetResultCellsAndFiliation(ZEOListPtrZEOCell& cells, ZEORawCollPV& filiations) const {
  GetExtension().GetFiliations(cells, filiations);
}

void Oper::SetExtrapolationMode(ZEODynExtrapolationMode mode) { GetExtension().options.extrapolationMode = mode; }
void Oper::SetExtrapolationLimit(ZEODynExtrapolationLimit limit) { GetExtension().options.extrapolationLimit = limit; }
void Oper::SetImprintFollowUpMode(unsigned char on) { GetExtension().options.followsImprints = on; }
void Oper::SetProjectionMode(unsigned char on) { GetExtension().options.projects = on; }

namespace {

// Returns whether all bodies have the same dimension, at most `highest`, and are polyhedral or straight.
bool AreDividingBodies(const ZEOListPtrZEOBody& bodies, int highest, ZEOSoftwareConfiguration* configuration) {
  // The bodies are tested in order, so a null first body ends the test before `bodies[1]` is
  // dereferenced. An empty list passes without a look at `bodies[1]`, which allows an operator
  // without common bodies.
  return std::ranges::all_of(bodies, [&](const ZEOBody* body) {
    return body && body->GetDimension() <= highest && body->IsHomogeneous(bodies[1]->GetDimension()) &&
           (ZEOQDPolyArePolyhedral(body) || !ZEOTopBodyTools::IsACurvedBody(configuration, body));
  });
}

}  // namespace

ZEOQDPolyPartitioningTopOper* ZEOCreatePolyPartitioningTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body, const ZEOListPtrZEOBody& dividingBodies) {
  // Null tells the caller that the inputs don't fit. The loader passes it on.
  if (!ZEOQDPolyArePolyhedral(body) || !(body->IsHomogeneous(2) || body->IsHomogeneous(3))) return nullptr;
  if (!AreDividingBodies(dividingBodies, 2, topData ? topData->GetSoftwareConfiguration() : nullptr)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPartitioningTopOper>(factory, topData, *body, dividingBodies);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPartitioning(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Counts that the record doesn't hold keep these values: the loaded bodies are then all common,
  // and the loaded cells are all cells to divide.
  Fields fields{{}, loader.GetReadInputs().Size(), loader.GetFurtherInputs().Size()};
  // The counts must use up the inputs exactly. Otherwise the functions below would run past the
  // end or leave inputs over.
  if (!loader.ReadFields(fields) || loader.GetChangedInputs().Size() != 1 ||
      fields.GetNbBodies() != loader.GetReadInputs().Size() ||
      fields.GetNbCells() != loader.GetFurtherInputs().Size()) {
    return nullptr;
  }

  int nextBody = 1, nextCell = 1;
  const auto takeCell = [&] { return ZEOKVXCast<ZEOCell>(loader.GetFurtherInputs().Get(nextCell++)); };
  // Both functions advance a counter, so a call continues where the last one stopped. With 2
  // common bodies and the counts 1 and 2, inputs 1 and 2 are common, 3 goes to the first cell, and
  // 4 and 5 go to the second.
  const auto takeBodies = [&](int count) {
    ZEOListPtrZEOBody bodies;
    for (; count > 0; --count) bodies.Append(loader.GetReadInput<ZEOBody>(nextBody++));
    // Nulls are dropped only after `count` inputs were taken, so a missing body doesn't shift the
    // following ones.
    bodies.RemoveNulls();
    return bodies;
  };
  auto* loaded =
      ZEOCreatePolyPartitioningTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1),
                                       takeBodies(fields.nbDividingBodies));
  if (!loaded) return nullptr;
  // This assignment replaces the cell lists too, so it has to come before the cells are set.
  static_cast<Ext&>(loaded->GetPolyOperExtension()).options = fields.options;
  ZEOListPtrZEOCell cells;
  while (cells.Size() < fields.nbCellsToDivide) cells.Append(takeCell());
  loaded->SetListOfSpecCellsToDivide(cells);
  // C++ leaves open which argument is evaluated first. This makes no difference here, as cells and
  // bodies have separate counters. The bodies of a null cell are taken as well, which keeps the
  // counter right for the next cell.
  for (const int count : fields.nbOwnBodies) loaded->AddCellToDivide(takeCell(), takeBodies(count));
  return loader.Finish(loaded);
}
