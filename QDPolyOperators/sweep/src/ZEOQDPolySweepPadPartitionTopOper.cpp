/*
 * Collects the settings of the pad operator in one options object, describes them for records,
 * prints them, and creates the operator either directly or from a stream. The setters store what
 * they get, and ids of layers are not compared with the dots here. One set of describing functions
 * serves both writing and reading, so the order of their calls is the layout of the record. Bodies
 * and vertices travel separately as inputs of the operator. When loading, they are put into the
 * extension before the loader finishes, because the local sketches are rebuilt from
 * recordedVertices.
 */
#include <climits>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySweepPadPartitionTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

using Ext = ZEOQDPolySweepPadPartitionTopExt;
using Sketch = ZEOQDPolySweepSketch;
using Layer = ZEOQDPolySweepLayerProfile;

// ---------------------------------------------------------------------------------------------------------------------
// Record

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The loader fetches these bodies by rank, the surface as 1 and the body of vertices as 2, so
  // the two calls must keep their order.
  AddInputBody(&_Surface, ZEOReadInput);
  if (options.bodyOfVertices) AddInputBody(options.bodyOfVertices, ZEOReadInput);
  // The vertices of the local sketches go into one list, sketch after sketch. DescribeSketches
  // shares them out again by the recorded numbers, so both must go through the sketches in the
  // same order.
  ZEOListPtrZEOVertex vertices;
  for (const Sketch& sketch : options.localSketches) vertices.Append(sketch.vertices);
  if (vertices.Size() > 0) AddInputObjects(ZEOListPtrZEOIKVXObject(vertices), ZEOFurtherInput);
}

// On reading, the direction only reaches a local variable and _ProfilePlane stays as it is. The
// loader has by then passed the direction to the constructor.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  ZEOMathDirection direction(_ProfilePlane.GetNormal());
  record.Direction("_RefDir", direction);
  record.Boolean("_RoundedMode", options.roundedMode);
  int count = static_cast<int>(options.translations.size());
  record.Count("NbTranslationValues", count);
  // The vector needs its full length before the loop, which reads each value into its place. If
  // the record is unsound, the vector becomes empty and the count is not used.
  if (record.IsReading()) options.translations.resize(record.IsSound() ? count : 0);
  for (double& value : options.translations) record.Length("_TranslationValues", value);
  // This flag tells only whether there is a body. On reading, its value is not used further, since
  // the body itself is taken from the second input.
  bool hasBody = options.bodyOfVertices;
  record.Boolean("WithSpecBody", hasBody);
  DescribeSketches(record);
  DescribeLayers(record);
}

namespace {

// Records the first coordinates of all dots, then the second ones.
void DescribeDots(ZEOQDPolyRecord& record, const char* firstLabel, const char* secondLabel,
                  ZEOQDPolySweepProfileMaster::Points& dots) {
  // The dots (1, 2) and (3, 4) are recorded as 1, 3 under the first label and 2, 4 under the
  // second. On reading, the dots must already exist, because only their coordinates are replaced.
  for (const int axis : {0, 1}) {
    for (ZEOMathPoint2D& dot : dots) {
      double value = dot.GetCoord(axis);
      record.Length(axis == 0 ? firstLabel : secondLabel, value);
      dot.SetCoord(axis, value);
    }
  }
}

}  // namespace

// Flattens the local sketches into two lists of sizes and one list of dots, and cuts these up
// again on reading. Sketches that are read get appended, so the options must hold no local
// sketches before.
void Ext::DescribeSketches(ZEOQDPolyRecord& record) {
  if (record.Optional("WithGlobalSketch", options.globalSketch)) {
    ZEOQDPolySweepProfileMaster::Points& dots = options.globalSketch->dots;
    int count = static_cast<int>(dots.size());
    record.Count("Nb2DPoints", count);
    // When writing, the count is the present size and nothing changes. On reading, this makes room
    // for the coordinates.
    if (record.IsSound()) dots.resize(count);
    DescribeDots(record, "GlobalParamU", "GlobalParamV", dots);
  }
  int count = static_cast<int>(options.localSketches.size());
  record.Count("NbLocalSketches", count);
  // Writing and reading both stop here if there are no local sketches, so no empty lists follow
  // the count.
  if (count == 0 || !record.IsSound()) return;
  ZEORawCollint nbVertices, nbDots;
  ZEOQDPolySweepProfileMaster::Points all;
  for (const Sketch& sketch : options.localSketches) {
    nbVertices.Append(sketch.vertices.Size());
    nbDots.Append(static_cast<int>(sketch.dots.size()));
    all.insert(all.end(), sketch.dots.begin(), sketch.dots.end());
  }
  record.Longs("NbSpecVertices", count, nbVertices);
  record.Longs("NbLocal2DPts", count, nbDots);
  if (record.IsReading()) {
    // The sums have 64 bits so that large counts cannot overflow them. The vertices must add up
    // exactly to those that the loader supplied, because the loop at the end takes them from
    // recordedVertices without looking at its size.
    long long nbAllVertices = 0, nbAllDots = 0;
    for (const int number : nbVertices) nbAllVertices += std::max(number, 0);
    for (const int number : nbDots) nbAllDots += std::max(number, 0);
    record.Require(nbVertices.Size() == count && nbDots.Size() == count && nbAllVertices == recordedVertices.Size());
    // A sum that does not fit into an int becomes -1, which the next requirement rejects before
    // the dots are resized.
    const int total = nbAllDots <= INT_MAX ? static_cast<int>(nbAllDots) : -1;
    record.Require(total >= 0 && record.GetStream().IsSoundCount(total));
    if (!record.IsSound()) return;
    all.resize(total);
  }
  DescribeDots(record, "AllLocalParamU", "AllLocalParamV", all);
  if (!record.IsReading() || !record.IsSound()) return;
  // With vertex counts 2 and 1, the first sketch gets recordedVertices 1 and 2, and the second
  // gets 3. A negative count takes nothing, just as it added nothing to the sums.
  int vertex = 0;
  auto dot = all.begin();
  for (int k = 1; k <= count; ++k) {
    Sketch& sketch = options.localSketches.emplace_back();
    for (int i = 0; i < nbVertices[k]; ++i) sketch.vertices.Append(recordedVertices[++vertex]);
    sketch.dots.assign(dot, dot + std::max(nbDots[k], 0));
    dot += std::max(nbDots[k], 0);
  }
}

// Joins the ids of the layers into one list with the sizes beside it. The layers {1, 4, 2} and {2,
// 5, 6, 3} give the sizes 3 and 4 and a list of 7 ids, which is divided again in that order.
void Ext::DescribeLayers(ZEOQDPolyRecord& record) {
  int count = static_cast<int>(options.layers.size());
  record.Count("NbLayers", count);
  if (count == 0 || !record.IsSound()) return;
  ZEORawCollint sizes, ids;
  std::vector<short> hasJournal(count);
  for (const Layer& layer : options.layers) {
    sizes.Append(layer.ids.Size());
    ids.Append(layer.ids);
  }
  record.Longs("NbDotsInLayers", count, sizes);
  for (int k = 0; k < count; ++k) {
    if (!record.IsReading()) hasJournal[k] = options.layers[k].journal ? 1 : 0;
    record.Short("JournalInLayers", hasJournal[k]);
  }
  // Two ids are the least a layer can have, its start and its end translation. DumpExt also relies
  // on this when it prints the first and the last id.
  long long total = 0;
  for (const int size : sizes) {
    record.Require(size >= 2);
    total += std::max(size, 0);
  }
  record.Require(sizes.Size() == count && total <= INT_MAX);
  if (!record.IsSound()) return;
  record.Longs("AllDotsIDs", static_cast<int>(total), ids);
  // The number of ids is compared with the total once more, because the loop below indexes the
  // list up to that total.
  if (!record.IsReading() || !record.IsSound() || ids.Size() != total) return;
  int next = 0;
  for (int k = 1; k <= count; ++k) {
    Layer& layer = options.layers.emplace_back();
    for (int i = 0; i < sizes[k]; ++i) layer.ids.Append(ids[++next]);
    // The entries of a journal are not recorded, only that the layer had one. A new journal takes
    // its place so that the loaded operator can fill it.
    if (hasJournal[k - 1]) layer.journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#      ZEOQDPolySweepPadPartition       ", GetSoftwareConfiguration());
  out << "  * Body To Extrude  = " << ZEOQDPolyNameAndTag{&_Surface}
      << "\n Ref Direction = " << _ProfilePlane.GetNormal()
      << "\n RoundedMode = " << ZEOQDPolyTrueFalse(options.roundedMode)
      << "\n Nb translation values = " << static_cast<int>(options.translations.size()) << "\n";
  int rank = 0;
  for (const double value : options.translations) {
    out << "  Translation value [ " << kvxsetw(2) << ++rank << "] = " << value << "\n";
  }
  if (options.bodyOfVertices) {
    out << "  * Body of vertices with local sketches  = " << ZEOQDPolyNameAndTag{options.bodyOfVertices} << "\n";
  }
  const auto dumpDots = [&](const Sketch& sketch) {
    int number = 0;
    for (const ZEOMathPoint2D& dot : sketch.dots) {
      out << "  ZEOMathPoint2D [ " << kvxsetw(2) << ++number << "] = ( " << dot.GetX() << ", " << dot.GetY() << ")\n";
    }
  };
  if (options.globalSketch) {
    out << " *** A Global Sketch has been specified with " << kvxsetw(2)
        << static_cast<int>(options.globalSketch->dots.size()) << " dots *** \n";
    dumpDots(*options.globalSketch);
  }
  for (const Sketch& sketch : options.localSketches) {
    out << " *** A Local Sketch has been specified at " << kvxsetw(2) << sketch.vertices.Size() << " vertices with "
        << kvxsetw(2) << static_cast<int>(sketch.dots.size()) << " dots *** \n";
    for (int k = 1; k <= sketch.vertices.Size(); ++k) {
      out << " *** Spec Vertex [" << kvxsetw(1) << k << "] = " << ZEOQDPolyNameAndTag{sketch.vertices[k]} << "\n";
    }
    dumpDots(sketch);
  }
  out << "  Nb layer profiles = " << static_cast<int>(options.layers.size()) << "\n";
  rank = 0;
  for (const Layer& layer : options.layers) {
    // The ids {1, 4, 5, 2} are printed as 3 segments, from translation 1 over the dots 4 and 5 to
    // translation 2.
    const int count = layer.ids.Size();
    out << " Layer Profile [" << ++rank << "] defining " << count - 1
        << " segments connecting dots :\n      -> start translation ID = " << layer.ids[1] << " <-> ";
    for (int k = 2; k < count; ++k) out << (k == 2 ? "sketch dot ID = " : "") << layer.ids[k] << " <-> ";
    out << "end translation ID = " << layer.ids[count] << " <- "
        << (layer.journal ? " - with journal to fill" : " - without journal") << "\n";
  }
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << " Dump multi-layer results, Nb Layers = " << static_cast<int>(options.layers.size()) << "\n";
  // The loop counts from 1 as the list of results does, while the vector of layers starts at 0.
  for (int k = 1; k <= std::ssize(options.layers); ++k) {
    out << " Layer#" << k << " returns Result = ";
    if (ZEOBody* body = _LayerResults.Get(k)) {
      out << ZEOQDPolyNameAndTag{body};
    } else {
      out << "NULL";
    }
    const auto& journal = options.layers[k - 1].journal;
    out << (journal ? " with journal :\n" : " without journal\n");
    if (journal) journal->Dump(out);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySweepPadPartitionTopOper)

using Oper = ZEOQDPolySweepPadPartitionTopOper;

void Oper::SetTranslationValues(const ZEORawColldouble& values) {
  GetExtension().options.translations.assign(values.begin(), values.end());
}
// The first global sketch stays; later calls have no effect. SetTranslationValues, in contrast,
// replaces the earlier values.
void Oper::SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) {
  std::optional<Sketch>& sketch = GetExtension().options.globalSketch;
  if (!sketch) sketch = Sketch{{}, {dots.begin(), dots.end()}};
}
void Oper::SetBodyOfVerticesWithLocalSketches(ZEOBody* body) { GetExtension().options.bodyOfVertices = body; }
int Oper::AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) {
  return vertex ? AddLocalSketchAtVertices({vertex}, dots) : 0;
}
// Returns the rank of the new sketch, counted from 1. The result 0 means that nothing was added,
// for want of vertices.
int Oper::AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) {
  std::vector<Sketch>& sketches = GetExtension().options.localSketches;
  if (vertices.Size() == 0) return 0;
  sketches.push_back({vertices, {dots.begin(), dots.end()}});
  return static_cast<int>(sketches.size());
}
// Stores the whole profile as one list: start 1, dots {4, 5} and end 2 become {1, 4, 5, 2}. The
// position tells translation ids from dot ids, so the ends must stay first and last. The returned
// rank is the one GetLayerProfileResult expects.
int Oper::AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                          ZEOKVXJournalList* journal) {
  Layer layer{{startTranslation}, ZEORef<ZEOKVXJournalList>::Share(journal)};
  layer.ids.Append(dots);
  layer.ids.Append(endTranslation);
  GetExtension().options.layers.push_back(layer);
  return static_cast<int>(GetExtension().options.layers.size());
}
void Oper::SetRoundedMode(unsigned char rounded) { GetExtension().options.roundedMode = rounded; }
ZEOBody* Oper::GetLayerProfileResult(int layer) { return GetExtension().GetLayerResults().Get(layer); }

ZEOQDPolySweepPadPartitionTopOper* ZEOCreatePolySweepPadPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* surface,
                                                                         const ZEOMathDirection& direction) {
  // Creation fails with null unless the surface is polyhedral and has at least one domain, and
  // each domain is an open shell. A closed shell has no border that could be offset.
  if (!ZEOQDPolyArePolyhedral(surface) || surface->GetDomains().Size() == 0) return nullptr;
  for (const ZEODomain* domain : surface->GetDomains()) {
    const auto* shell = ZEOKVXCast<ZEOShell>(domain);
    if (!shell || shell->IsClosed()) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySweepPadPartitionTopOper>(factory, topData, *surface, direction);
}

ZEOPolyhedralSweepPadPartition* ZEOCreatePolyhedralSweepPadPartition(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* surface,
                                                                     const ZEOMathDirection& direction) {
  return ZEOCreatePolySweepPadPartitionTopOper(factory, topData, surface, direction);
}

namespace {

// Holds the one field that has to be known before the operator exists, since the constructor takes
// the direction.
struct DirectionField {
  ZEOMathDirection direction;
  void DescribeRecord(ZEOQDPolyRecord& record) { record.Direction("RefDirection", direction); }
};

}  // namespace

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySweepPadPartition(ZEOKVXStream& stream, short level,
                                                                          short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  DirectionField field;
  if (!loader.PeekFields(field)) return nullptr;
  ZEOQDPolySweepPadPartitionTopOper* loaded = ZEOCreatePolySweepPadPartitionTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1), field.direction);
  if (loaded) {
    // These inputs must be in place before Finish, because DescribeSketches compares its vertex
    // counts with recordedVertices. Finish is also called when creation gave null.
    auto& extension = static_cast<ZEOQDPolySweepPadPartitionTopExt&>(loaded->GetPolyOperExtension());
    extension.options.bodyOfVertices = loader.GetReadInput<ZEOBody>(2);
    extension.recordedVertices = ZEOQDPolyTopLoader::Select<ZEOVertex>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
