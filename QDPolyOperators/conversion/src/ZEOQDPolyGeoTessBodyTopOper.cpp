/*
 * Tessellates an exact body into a polyhedral one and records which cells of the two belong
 * together. The creation functions at the end make an operator that passes settings and queries on
 * to its extension, where the work is done. A run goes through RunOperator to the base class;
 * FinalizeGeoPolyBody then keeps the resulting body and fills two maps, one for each direction.
 * GetImage and GetSource read these maps, so they find nothing before a run or after Clear, which
 * empties the maps and the body holder.
 */
#include "public/ZEOQDPolyGeoTessBodyTopOper.h"

#include <atomic>
#include <numeric>

#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"
#include "QDPolyBodyServices/ZEOQDPolyGeoPolyBodyHolder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

class ZEOQDPolyGeoTessBodyTopExt : public ZEOQDPolyTessBodyTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyGeoTessBodyTopExt, "GeoTessBody")
  static constexpr short DefaultLevel = 11754;

  ZEOQDPolyGeoTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                             ZEOQDPolyTessBodyDriver* driver)
      : ZEOQDPolyTessBodyTopExt(factory, topData, body, driver) {
    _GeoMode = true;
    // The filter is on from the start here; a caller can still change that through the operator's
    // EnableHealingVolumeFilter.
    EnableHealingVolumeFilter();
  }

  // Calls HandOver rather than Get, so this is a transfer of the result, not a look at it. The
  // traces use Get and leave the body in the holder.
  ZEOGeoPolyBody* GetGeoPolyBody() { return _bestgeopolybody.HandOver(); }
  HRESULT GetImage(const ZEOCell& source, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) const;
  HRESULT GetSource(const ZEOPolyCell& image, ZEOListPtrZEOCell& sources) const;

  int RunOperator() override;
  void Clear() override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

 protected:
  ~ZEOQDPolyGeoTessBodyTopExt() override;

 private:
  void FinalizeGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper& cleaner, int checkIndex, ZEOBody* rebuilt) override;
  void ConvertRebuiltBody(ZEOBody& body);

  void CheckGeoPolyBody() const;
  void DumpImages(const ZEOCell& source) const;

  ZEOQDPolyGeoPolyBodyHolder _bestgeopolybody;
  // See ZEOQDPolyCounterparts.
  ZEOMapOfPtrToPtr _MapOfQDCellToPolyImages;
  // The values are pointers to lists of counterparts. Both maps must describe the same pairs, so
  // ZEOQDPolyCounterparts gets them together.
  ZEOMapOfPtrToPtr _MapOfPolyCellToQDSources;
};

ZEOQDPolyGeoTessBodyTopExt::~ZEOQDPolyGeoTessBodyTopExt() {
  ZEOQDPolyCounterparts::RemoveAll(_MapOfPolyCellToQDSources, _MapOfQDCellToPolyImages);
}

int ZEOQDPolyGeoTessBodyTopExt::RunOperator() {
  // Shared by the instances of this class and atomic, so that runs in parallel threads get
  // different numbers. The first run gets 1.
  static std::atomic<int> nbRuns = 0;
  return RunAs("ZEOQDPolyGeoTessBodyTopExt::RunOperator", ++nbRuns);
}

void ZEOQDPolyGeoTessBodyTopExt::Clear() {
  ZEOQDPolyTessBodyTopExt::Clear();
  _bestgeopolybody.Set(nullptr);
  ZEOQDPolyCounterparts::RemoveAll(_MapOfPolyCellToQDSources, _MapOfQDCellToPolyImages);
}

// Picks the body to keep, in this order: the one that was rebuilt, then the cleaner's output, then
// the cleaner's operand if there is no output. In the first case the maps come from the
// conversion, otherwise from the cleaner. With neither output nor operand, the holder becomes null
// and the cleaner isn't asked for maps.
void ZEOQDPolyGeoTessBodyTopExt::FinalizeGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper& cleaner, int checkIndex,
                                                     ZEOBody* rebuilt) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::FinalizeGeoPolyBody";
  // Stores the body even if it is null, so that a body from an earlier call can't remain. The
  // result lets the conditions below go on to the next candidate.
  const auto take = [&](ZEOGeoPolyBody* body, const char* format) {
    QDPOLYTRA(format, Label, body ? "defined" : "NULL", checkIndex);
    _bestgeopolybody.Set(body);
    return body != nullptr;
  };
  if (rebuilt) {
    ConvertRebuiltBody(*rebuilt);
    QDPOLYTRA("%s _bestgeopolybody already defined with fixed_by_check\n", Label);
  } else if (take(cleaner.GetGeoPolyBodyOutput(),
                  "%s _bestgeopolybody %s from _chkclnope[%d]->GetGeoPolyBodyOutput\n") ||
             take(cleaner.GetGeoPolyBodyOperand(),
                  "%s _bestgeopolybody %s from _chkclnope[%d]->GetGeoPolyBodyOperand\n")) {
    // The cleaner takes the map of images first, ZEOQDPolyCounterparts the map of sources. Both
    // have the same type, so the compiler doesn't notice a swap.
    cleaner.GetMapsOfCellsToListOfCells(_MapOfQDCellToPolyImages, _MapOfPolyCellToQDSources);
  }
  // So far, the maps contain the cells of the body that was checked.
  ZEOQDPolyCounterparts::RemapCells(GetSources(), _MapOfPolyCellToQDSources, _MapOfQDCellToPolyImages);
}

// The operator that made new domains has only the image of the body with the old ones.
void ZEOQDPolyGeoTessBodyTopExt::ConvertRebuiltBody(ZEOBody& body) {
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(&body, GetSoftwareConfiguration()));
  // The conversion repeats the run's settings, so that the rebuilt body follows the same
  // orientation and canonicity choices.
  adapter->SetMeshOrientationVsSurfacicShell(_MeshOriVsSurfacicShell);
  if (_EnableCanonicityTransfer) adapter->EnableCanonicityTransfer();
  ZEORef<ZEOPolyBody> image;
  // Anything but S_OK leaves the holder and both maps as they were.
  if (adapter->Run(image.Out(), 0) != S_OK) return;
  ZEOMapOfPtrToPtr cells;
  adapter->GetMapOfPolyCellToQDCell(cells, -1);
  // `cells` has one source for a polyhedral cell; FromMap makes lists in both directions. Two
  // polyhedral faces from the same face thus become one entry with two images.
  ZEOQDPolyCounterparts::FromMap(cells, _MapOfPolyCellToQDSources, _MapOfQDCellToPolyImages);
  _bestgeopolybody.Set(_PolyFactory.CreateGeoPolyBody(*image));
}

// Returns 1 if the cell is known and 0 if not. As an HRESULT neither is a failure, so callers must
// compare the value instead of testing for success. Even with 1 the list can be empty, if no image
// has the wanted dimension.
HRESULT ZEOQDPolyGeoTessBodyTopExt::GetImage(const ZEOCell& source, ZEOListPtrZEOPolyCell& images,
                                             unsigned char sameDimension) const {
  images.RemoveAll();
  const ZEOListPtrZEOPolyCell* known = nullptr;
  if (!_MapOfQDCellToPolyImages.Locate(&source, known)) return 0;
  // A face with two faces and an edge as images gives three cells if `sameDimension` is 0,
  // otherwise the two faces.
  for (ZEOPolyCell* image : *known) {
    if (!sameDimension || image->GetDimension() == source.GetDimension()) images.Append(image);
  }
  return 1;
}

HRESULT ZEOQDPolyGeoTessBodyTopExt::GetSource(const ZEOPolyCell& image, ZEOListPtrZEOCell& sources) const {
  sources.RemoveAll();
  const ZEOListPtrZEOCell* known = nullptr;
  if (!_MapOfPolyCellToQDSources.Locate(&image, known)) return 0;
  sources = *known;
  return 1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Traces

int ZEOQDPolyGeoTessBodyTopExt::CheckOutputExt(ZEOKVXOutput& out) {
  // The traces come after the base class's check and don't change its result.
  const int diagnostic = ZEOQDPolyTessBodyTopExt::CheckOutputExt(out);
  CheckGeoPolyBody();
  return diagnostic;
}

void ZEOQDPolyGeoTessBodyTopExt::CheckGeoPolyBody() const {
  ZEOListPtrZEOCell cells;
  for (int dimension = 3; dimension >= 0; --dimension) {
    _InputBody.GetCells(cells, dimension);
    for (const ZEOCell* cell : cells) DumpImages(*cell);
  }
  QDPOLYTRA(" _MapOfQDCellToPolyImages : %d element(s)\n", _MapOfQDCellToPolyImages.Size());
  QDPOLYTRA(" _MapOfPolyCellToQDSources : %d element(s)\n", _MapOfPolyCellToQDSources.Size());
  if (!_bestgeopolybody.Get()) return;
  const ZEOPolyBody& body = *_bestgeopolybody.Get()->GetPolyBody();
  // The index is the dimension, and `Names` has the same order. A cube with undivided sides has 8
  // + 12 + 6 + 1 = 27 cells.
  const int counts[] = {body.GetNbVertices(), body.GetNbEdges(), body.GetNbFaces(), body.GetNbVolumes()};
  QDPOLYTRA(" cells : %d\n", std::accumulate(std::begin(counts), std::end(counts), 0));
  constexpr const char* Names[] = {"vtx", "edg", "fac", "vol"};
  for (int dimension = 0; dimension <= 3; ++dimension) QDPOLYTRA("   %s : %d\n", Names[dimension], counts[dimension]);
}

void ZEOQDPolyGeoTessBodyTopExt::DumpImages(const ZEOCell& source) const {
  const char* kind = ZEOTopTools::IsAKVXExactTopology(&source)        ? "CX"
                     : ZEOTopTools::IsAKVXPolyhedralTopology(&source) ? "PH"
                                                                      : "UNK";
  ZEOListPtrZEOPolyCell images;
  GetImage(source, images, 0);
  QDPOLYTRA("%s %s%s(T%u) -> %d image(s)", "ZEOQDPolyTessBodyTopExt::DumpImages", source.GetTypeName(), kind,
            source.GetTag(), images.Size());
  if (images.Size() > 0) {
    int counts[4] = {};
    for (const ZEOPolyCell* image : images) ++counts[image->GetDimension()];
    // From volumes down to vertices: two faces and one edge as images give (0/2/1/0). This
    // continues the line begun above, which ends with the line break below.
    QDPOLYTRANI(" (%d/%d/%d/%d)", counts[3], counts[2], counts[1], counts[0]);
  }
  QDPOLYTRANI("\n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyGeoTessBodyTopOper)

using Oper = ZEOQDPolyGeoTessBodyTopOper;

void Oper::SetAccuracyLevel(ZEOQDTessAccuracyLevel level) { GetExtension().SetAccuracyLevel(level); }
void Oper::SetSag(double sag) { GetExtension().options._InputSAG.Set(sag); }
void Oper::SetMaxStep(double maxStep) { GetExtension().options._MaxStep.Set(maxStep); }
void Oper::SetMaxAngle(double maxAngle) { GetExtension().options._MaxAngle.Set(maxAngle); }
void Oper::EnableCanonicityTransfer() { GetExtension().EnableCanonicityTransfer(); }
// The three values have the same type, so a wrong order compiles. The angle comes before the step.
void Oper::AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) {
  GetExtension().AddListOfSpecFaces(faces, sag, angle, step);
}
void Oper::EnableHealingVolumeFilter(unsigned char enable) { GetExtension().EnableHealingVolumeFilter(enable); }

ZEOGeoPolyBody* Oper::GetGeoPolyBody() { return GetExtension().GetGeoPolyBody(); }
HRESULT Oper::GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) {
  return GetExtension().GetImage(cell, images, sameDimension);
}
HRESULT Oper::GetSource(ZEOPolyCell& image, ZEOListPtrZEOCell& sources) {
  return GetExtension().GetSource(image, sources);
}

ZEOQDPolyGeoTessBodyTopOper* ZEOCreatePolyGeoTessBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             ZEOQDPolyTessBodyDriver* driver) {
  // Polyhedral and removed bodies are refused with null, so callers have to check the result.
  if (!ZEOTopTools::IsAKVXExactTopology(body) || body->IsRemoved()) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, driver);
}

ZEOConverterToGeoPolyBody* ZEOCreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                           ZEOSoftwareConfiguration* configuration, ZEOBody* body) {
  ZEOTopData topData(configuration);
  return ZEOCreatePolyGeoTessBodyTopOper(factory, &topData, body, nullptr);
}
