/*
 * Turns a polyhedral body of lone vertices or wires into a new body with exact cells: each vertex
 * gets a Cartesian point, and each edge becomes a chain of edges, one for each pair of
 * neighbouring points. RunOperator picks the conversion by dimension. For wires, an optimizer
 * first gives a body with fewer points, and a map leads from its cells back to the input, so that
 * images and journal entries refer to input cells. The image maps are filled during the run and
 * answer the operator's queries until Clear empties them.
 */
#include "public/ZEOQDPolyBodyConvertToExactTopOper.h"

#include <algorithm>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

class ZEOQDPolyWorkingObjects;

class ZEOQDPolyBodyConvertToExactTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyConvertToExactTopExt, "PolyBodyConvertToExact")

  ZEOQDPolyBodyConvertToExactTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  // Takes effect only if set before the run, because Report reads it while cells are converted.
  // Clear leaves it as it is.
  void SetJournalType(int type) { _JournalType = type; }
  ZEODomain* GetDomainImage(const ZEODomain* source) const;
  const ZEOListPtrZEOCell& GetCellImages(const ZEOCell* source) const;
  const ZEOListPtrZEOGeometry& GetCreatedGeometries() const { return _CreatedGeometries; }

  int RunOperator() override;
  void Clear() override;
  void GetResultConversionStatus(unsigned char& converted) override { converted = 1; }
  unsigned char AuthorizeConversionToExactResult() override { return 1; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // A body of wires with fewer points. `sources` leads from its cells and wires to those of the input. Cells and wires
  // that aren't in it are their own source.
  struct OptimizedWires {
    // Either a body made by the optimizer or the input body itself. In the second case `sources`
    // stays empty.
    ZEOBody* body = nullptr;
    ZEOMapOfPtrToPtr sources;

    template <class T>
    T& GetSource(T& object) const {
      void* source = sources.Get(&object);
      return source ? *static_cast<T*>(source) : object;
    }
  };

  HRESULT ConvertVerticesInSpace(ZEOBody& result);
  HRESULT OptimizeWires(OptimizedWires& wires, ZEOQDPolyWorkingObjects& working) const;
  HRESULT ConvertWires(const OptimizedWires& wires, ZEOBody& result);
  HRESULT ConvertWire(const OptimizedWires& wires, const ZEOWire& wire, ZEOWire& result);
  HRESULT ConvertEdge(const OptimizedWires& wires, const ZEOEdge& edge, ZEOListPtrZEOCell& chain);
  ZEOVertex& ConvertVertex(ZEOVertex& source);
  void SetImages(ZEOCell& source, const ZEOListPtrZEOCell& images);
  void Report(ZEOCell& source, const ZEOListPtrZEOCell& images);

  ZEOBody& _Body;
  int _JournalType = ZEOKVXJournal::Creation;

  // The keys are source domains as GetSource gives them, not the optimizer's wires.
  ZEOMapOfPtrToPtr _DomainImages;
  // Grows with each SetImages. A reference from GetCellImages may dangle after that, so don't hold
  // one across a conversion.
  std::vector<ZEOListPtrZEOCell> _CellImages;
  ZEOMapOfPtrToInt _CellImagesOf;  // by cell: position of its list
  ZEOListPtrZEOGeometry _CreatedGeometries;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

void ZEOQDPolyBodyConvertToExactTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _DomainImages.RemoveAll();
  _CellImages.clear();
  _CellImagesOf.RemoveAll();
  _CreatedGeometries.RemoveAll();
}

int ZEOQDPolyBodyConvertToExactTopExt::RunOperator() {
  // Keeps images of an earlier run out of this one. A run that fails sets no result, but the
  // images found until then stay in the maps.
  Clear();
  // Starts above the limit tested below, so if the call leaves it as it is, the run ends without a
  // result.
  short dimension = 4;
  unsigned char isHomogeneous = 0;
  _Body.GetHighestDimension(dimension, isHomogeneous);
  if (dimension >= 3 || (dimension == 1 && !isHomogeneous)) return S_OK;  // bodies that aren't converted give no result

  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = working.Add(static_cast<ZEOGeoFactory&>(_PolyFactory).CreateBody());
  // True for bodies of vertices alone and for mixed bodies of dimension 2, where only the lone
  // vertices are converted. Mixed bodies of dimension 1 have already left above.
  if ((dimension == 0 || !isHomogeneous) && ConvertVerticesInSpace(*result) < 0) return E_FAIL;
  if (dimension == 1) {
    OptimizedWires wires;
    if (OptimizeWires(wires, working) < 0 || ConvertWires(wires, *result) < 0) return E_FAIL;
  }
  // A homogeneous body of dimension 2 gets here with an empty body: the run succeeds but sets no
  // result. The result is released from `working` because that ends with this method.
  if (result->GetNbDomains() > 0) SetResult(working.Release(result));
  return S_OK;
}

HRESULT ZEOQDPolyBodyConvertToExactTopExt::ConvertVerticesInSpace(ZEOBody& result) {
  ZEOGeoFactory& factory = _PolyFactory;
  for (ZEODomain* source : _Body.GetDomains()) {
    // Other domains are passed over without an error and get no image.
    if (source->GetDimension() != 0 || source->GetNbCells() != 1) continue;
    auto& vertex = static_cast<ZEOVertex&>(*source->GetCell(1));
    ZEOMathPoint position;
    ZEOPoint* point = vertex.GetPoint(position) == S_OK ? factory.CreateCartesianPoint(position) : nullptr;
    // One vertex without a position or point fails the whole run.
    if (!point) return E_FAIL;
    ZEOVertex& image = *factory.CreateVertex();
    image.SetGeometry(point);
    SetImages(vertex, {&image});
    ZEOVertexInVolume& domain = *factory.CreateVertexInVolume(image);
    result.AddDomain(domain);
    _DomainImages.Set(source, &domain);
    Report(vertex, {&image});
  }
  return S_OK;
}

HRESULT ZEOQDPolyBodyConvertToExactTopExt::OptimizeWires(OptimizedWires& wires,
                                                         ZEOQDPolyWorkingObjects& working) const {
  // The optimizer writes to a journal of its own, so its cells don't show up in the journal of
  // this operator. The entries are only used to fill `sources`.
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOQDPolySubOperator optimizer(ZEOTopData(GetSoftwareConfiguration(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, &_Body);
  });
  if (!optimizer || optimizer.Run() < 0) return E_FAIL;
  wires.body = optimizer.TakeResult();
  if (!wires.body) wires.body = &_Body;
  // The input body must not get into `working`, which holds objects made during the run.
  if (wires.body == &_Body) return S_OK;
  working.Add(wires.body);

  for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
    ZEOListPtrZEOGeometry sources, images;
    item->GetFirstObjs(sources);
    item->GetLastObjs(images);
    // Each entry must lead from one object to one other. With two sources, an image couldn't be
    // traced back to a single input cell.
    if (sources.Size() != 1 || images.Size() != 1) return E_FAIL;
    wires.sources.Set(images[1], sources[1]);
  }
  // A wire is traced through its first cell, so this loop needs the cell entries made above.
  for (ZEODomain* domain : wires.body->GetDomains()) {
    if (ZEODomain* source = _Body.GetSingleDomain(wires.GetSource(*domain->GetCell(1)))) {
      wires.sources.Set(domain, source);
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyBodyConvertToExactTopExt::ConvertWires(const OptimizedWires& wires, ZEOBody& result) {
  for (ZEODomain* domain : wires.body->GetDomains()) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    ZEOWire& image = *static_cast<ZEOGeoFactory&>(_PolyFactory).CreateWire();
    result.AddDomain(image);
    _DomainImages.Set(&wires.GetSource(*wire), &image);
    if (ConvertWire(wires, *wire, image) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyBodyConvertToExactTopExt::ConvertWire(const OptimizedWires& wires, const ZEOWire& wire,
                                                       ZEOWire& result) {
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    ZEOListPtrZEOCell chain;
    if (ConvertEdge(wires, *edge, chain) < 0) return E_FAIL;
    ZEOEdge& source = wires.GetSource(*edge);
    SetImages(source, chain);
    Report(source, chain);
    // Images and journal keep the order along the edge; only the wire needs the order of its own
    // course. Points A, B, C give the chain AB, BC. A wire that runs through the edge backwards
    // gets BC, then AB, both with the orientation of the edge.
    if (orientation != 1) std::reverse(chain.begin(), chain.end());
    for (ZEOCell* part : chain) result.AddCell(*part, orientation);
  }
  // Closure depends on ConvertVertex giving neighbouring edges the same vertex. A chain that
  // doesn't join up would change it.
  if (result.IsClosed() != wire.IsClosed()) return E_FAIL;
  ZEOVertex *first = nullptr, *last = nullptr;
  // Only the two ends of an open wire are reported. Vertices between edges have images, but no
  // entry of their own.
  if (wire.GetExtremities(first, last) == 2) {
    for (ZEOVertex* end : {first, last}) {
      ZEOVertex& source = wires.GetSource(*end);
      Report(source, GetCellImages(&source));
    }
  }
  return S_OK;
}

// The chain has the direction of the edge.
HRESULT ZEOQDPolyBodyConvertToExactTopExt::ConvertEdge(const OptimizedWires& wires, const ZEOEdge& edge,
                                                       ZEOListPtrZEOCell& chain) {
  const ZEOListValZEOMathPoint points = edge.GetPolyPoints();
  const int count = points.Size();
  // No points is an error, but a single point isn't: the chain stays empty, and the edge then adds
  // nothing to the wire and isn't reported.
  if (count == 0 || !edge.GetStartVertex() || !edge.GetEndVertex()) return E_FAIL;
  ZEOExactCellBuilder builder(_PolyFactory);
  ZEOVertex* start = &ConvertVertex(wires.GetSource(*edge.GetStartVertex()));
  // Lists count from 1. Four points give three edges at ranks 2, 3 and 4. The first two end at new
  // vertices, the last at the image of the edge's end vertex, and each edge starts where the one
  // before it ended.
  for (int rank = 2; rank <= count; ++rank) {
    ZEOVertex* end = rank == count ? &ConvertVertex(wires.GetSource(*edge.GetEndVertex())) : builder.CreateVertex();
    ZEOEdge* part = builder.CreateEdge(points[rank - 1], points[rank], *start, *end);
    if (!part) return E_FAIL;
    chain.Append(part);
    start = end;
  }
  return S_OK;
}

// A vertex has one image for all edges that meet there.
ZEOVertex& ZEOQDPolyBodyConvertToExactTopExt::ConvertVertex(ZEOVertex& source) {
  // The images last for the whole run, so wires that share a vertex share its image too. The list
  // is looked up again below because SetImages has just added it.
  if (GetCellImages(&source).Size() == 0) SetImages(source, {ZEOExactCellBuilder(_PolyFactory).CreateVertex()});
  return static_cast<ZEOVertex&>(*GetCellImages(&source)[1]);
}

void ZEOQDPolyBodyConvertToExactTopExt::Report(ZEOCell& source, const ZEOListPtrZEOCell& images) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  // Without a working journal, nothing is added to _CreatedGeometries either.
  if (!journal || images.Size() == 0) return;
  ZEOListPtrZEOGeometry reported(images);
  if (_JournalType == ZEOKVXJournal::Creation) {
    // A chain AB, BC, CD gives three entries in the order CD, BC, AB, and _CreatedGeometries gets
    // them in the same order.
    reported.Reverse();  // one by one, the last first
    for (ZEOGeometry* image : reported) journal->ReportCreation({&source}, image);
  } else {
    // Here the chain is one entry and keeps its order along the edge. A single image is reported
    // with the journal type that was set, several as a subdivision.
    journal->Report(images.Size() == 1 ? _JournalType : ZEOKVXJournal::Subdivision, {&source}, reported);
  }
  _CreatedGeometries.Append(reported);
}

// ---------------------------------------------------------------------------------------------------------------------
// Images

void ZEOQDPolyBodyConvertToExactTopExt::SetImages(ZEOCell& source, const ZEOListPtrZEOCell& images) {
  // The position must be taken before the list is appended: the first list has position 0.
  _CellImagesOf.Set(&source, static_cast<int>(_CellImages.size()));
  _CellImages.push_back(images);
}

const ZEOListPtrZEOCell& ZEOQDPolyBodyConvertToExactTopExt::GetCellImages(const ZEOCell* source) const {
  // Stands in for cells without images, so callers get a reference to an empty list and need no
  // null check.
  static const ZEOListPtrZEOCell none;
  int position = 0;
  return _CellImagesOf.Locate(source, position) ? _CellImages[position] : none;
}

ZEODomain* ZEOQDPolyBodyConvertToExactTopExt::GetDomainImage(const ZEODomain* source) const {
  return static_cast<ZEODomain*>(_DomainImages.Get(source));
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyConvertToExactTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // The body isn't described here, because RequireDefinitionOfInputAndOutputObjects registers it
  // as an input.
  record.Version("iVersion", 1);
  record.Short("JournalType", _JournalType);
}

void ZEOQDPolyBodyConvertToExactTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 39, "#       ZEOQDPolyBodyConvertToExact      ", GetSoftwareConfiguration());
  out << "  * Input body = " << ZEOQDPolyNameAndTag{&_Body} << "\n\n Journal Type = ";
  if (_JournalType == ZEOKVXJournal::Creation) {
    out << "ZEOKVXJournal::Creation";
  } else if (_JournalType == ZEOKVXJournal::Modification) {
    out << "ZEOKVXJournal::Modification";
  } else {
    out << " ( Unexpected value ) ";
  }
  const ZEOTopOperator* owner = GetTopOperator();
  out << "\n  CellTracker Status" << (owner && owner->IsCellTrackerEnable() ? "   => ENABLED" : "   => DISABLED")
      << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyConvertToExactTopOper)

void ZEOQDPolyBodyConvertToExactTopOper::SetJournalType(int type) { GetExtension().SetJournalType(type); }
ZEODomain* ZEOQDPolyBodyConvertToExactTopOper::GetDomainImage(ZEODomain* source) {
  return GetExtension().GetDomainImage(source);
}
ZEOCell* ZEOQDPolyBodyConvertToExactTopOper::GetCellImage(ZEOCell* source) {
  const ZEOListPtrZEOCell& images = GetExtension().GetCellImages(source);
  // Null means no image or several. An edge converted from three points has two, which only
  // GetCellImages returns.
  return images.Size() == 1 ? images[1] : nullptr;
}
void ZEOQDPolyBodyConvertToExactTopOper::GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) {
  images = GetExtension().GetCellImages(source);
}
void ZEOQDPolyBodyConvertToExactTopOper::GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) {
  geometries = GetExtension().GetCreatedGeometries();
}

ZEOConverterPolyToExactBody* ZEOCreateConverterPolyToExactBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body) {
  // A body that fails this test gets no operator, so callers must expect null.
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyConvertToExactTopOper>(factory, topData, *body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyConvertToExact(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Mirrors RequireDefinitionOfInputAndOutputObjects, which registers the body as the one changed
  // input. With any other number, `body` is null.
  auto* body = loader.GetChangedInputs().Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  return loader.Finish(ZEOCreateConverterPolyToExactBody(loader.GetFactory(), &loader.GetTopData(), body));
}
