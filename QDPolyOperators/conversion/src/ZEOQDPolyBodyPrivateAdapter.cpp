/*
 * Converts a body or a single domain into a polyhedral body and keeps track of which source cell
 * became which image cell. Run settles the options, sorts the source's domains by dimension, has
 * PolyBodyAdapterBuilder fill the new body and then writes a validity label on it. The options
 * come first because collecting the domains already depends on them. Pairs of cells and the sets
 * of full cells are held in _Cells, which the image queries, the two maps and the iterator read,
 * so their answers belong to the latest run.
 */
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"

#include "PolyBodyAdapterBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// The version level if the caller gives no configuration.
constexpr short DefaultLevel = 10313;

}  // namespace

ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEOBody* body, ZEOSoftwareConfiguration* configuration) {
  return ZEOQDPolyBodyPrivateAdapter::New(body, configuration);
}
ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEODomain* domain, ZEOSoftwareConfiguration* configuration) {
  return ZEOQDPolyBodyPrivateAdapter::New(domain, configuration);
}

ZEOQDPolyBodyPrivateAdapter* ZEOQDPolyBodyPrivateAdapter::New(ZEOTopology* source,
                                                              ZEOSoftwareConfiguration* configuration) {
  // A null source gives a null adapter, so the constructor can take a reference.
  return source ? new ZEOQDPolyBodyPrivateAdapter(*source, configuration) : nullptr;
}

ZEOQDPolyBodyPrivateAdapter::ZEOQDPolyBodyPrivateAdapter(ZEOTopology& source, ZEOSoftwareConfiguration* configuration)
    : _Source(source),
      _VersioningHelp(configuration),
      _CanonicalToolKit(source.GetContainer(), nullptr, configuration) {
  // UpdateSettings compares the level with thresholds, so it needs a defined one even without a
  // configuration.
  if (!configuration) _VersioningHelp.UpdateLevel(DefaultLevel);
}

void ZEOQDPolyBodyPrivateAdapter::SetMatrixPosition(const ZEOMathTransformation* transformation) {
  // Null and the identity both mean no position, and they clear one that was set before.
  _Options.position.reset();
  if (transformation && !transformation->IsIdentity()) _Options.position = *transformation;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

HRESULT ZEOQDPolyBodyPrivateAdapter::Run(ZEOPolyBody*& image, unsigned char check) {
  // Done first, so that the early return and failures leave the caller with null.
  image = nullptr;
  // Forgets the pairs of an earlier run, so that queries don't mix two images.
  _Cells = Cells();
  UpdateSettings();
  Domains domains;
  HRESULT status = CollectDomains(domains);
  // Also stops at S_FALSE, which CollectDomains returns for a source without domains: there is no
  // image then, but no failure either.
  if (status != S_OK) return status;

  // Even with makeVolumes, a source that has only shells or wires gets an image without volumes.
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(_Options.makeVolumes && domains.volumes.Size() > 0));
  status = PolyBodyAdapterBuilder(_Options, _CanonicalToolKit, _Cells, *body).Run(domains, _Source);
  ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), _Source.GetContainer(),
                                       ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_SavePath, "QDPolyBodyAdapter", {});
  if (status >= 0) status = AssociateLabelToPolyBody(*body, check);
  // body gives up its own reference at the end of the function. Detaching a copy leaves the caller
  // with a reference that outlasts it; after a failure the caller gets none.
  if (status >= 0) image = ZEORef<ZEOPolyBody>(body).Detach();
  return status;
}

// Versions and configuration variables override some options.
void ZEOQDPolyBodyPrivateAdapter::UpdateSettings() {
  using Variables = ZEOQDPolyVariables;
  const short level = _VersioningHelp.GetLevel();
  // A variable other than 0 overrides the level: 1 makes the run strict and -1 tolerant, whatever
  // the version.
  _Options.isStrict = Variables::ZEOQDPolyBodyAdapter_CheckLevel != 0
                          ? Variables::ZEOQDPolyBodyAdapter_CheckLevel > 0
                          : level >= ZEOKVXVersionLevel_PolyBodyAdapter_DoNotIgnoreFailures;

  // 0 leaves the present option alone; a positive value switches it on and a negative one off.
  if (const int force = Variables::ZEOQDPolyBodyAdapter_ForceCanonicityMode) _Options.transferCanonicity = force > 0;

  // The level can switch volumes on but not off. The variable is read afterwards and has the last
  // word, so -1 switches them off at a high level too.
  if (level >= ZEOKVXVersionLevel_QDPolyBodyAdapter_ActivatePolyVolumeMode) _Options.makeVolumes = true;
  if (const int force = Variables::ZEOQDPolyBodyAdapter_EnablePolyVolumeMode) _Options.makeVolumes = force > 0;
}

HRESULT ZEOQDPolyBodyPrivateAdapter::CollectDomains(Domains& domains) {
  ZEOListPtrZEODomain sources;
  if (auto* domain = ZEOKVXCast<ZEODomain>(&_Source)) {
    sources.Append(domain);
  } else {
    _Source.GetDomains(sources);
  }
  HRESULT status = S_OK;
  for (ZEODomain* domain : sources) {
    switch (domain->GetDimension()) {
      case 0:
        domains.vertices.Append(domain);
        break;
      case 1:
        domains.wires.Append(domain);
        break;
      case 2:
        domains.shells.Append(domain);
        break;
      case 3:
        // The loop goes on after a bad lump, but nothing sets the status back, so the whole call
        // fails.
        if (GetHighDomainsFromLump(*domain, domains) < 0) status = E_FAIL;
    }
  }
  return status >= 0 && sources.Size() == 0 ? S_FALSE : status;
}

// Each volume must have one outer shell. What lies inside it is built with the volume, if the image has volumes.
HRESULT ZEOQDPolyBodyPrivateAdapter::GetHighDomainsFromLump(const ZEODomain& lump, Domains& domains) {
  // Counts across all volumes of the lump, so that a face between two of them is met from both
  // sides.
  ZEOObjectNumbers nbMeetings;
  for (ZEOVolume* volume : lump.GetOrientedCells<ZEOVolume>()) {
    // A volume away from the part is left out altogether, even from the check for one outer shell.
    if (_Options.part && !_Options.part->IsNear(*volume)) continue;
    domains.volumes.Append(volume);
    int nbOuterShells = 0;
    for (const auto& [domain, side] : volume->GetLocatedDomains()) {
      const short dimension = domain->GetDimension();
      // A shell with side 2 isn't taken as a boundary of the volume. It goes on to the full cells
      // below.
      if (dimension == 2 && side != 2) {
        if (side == 1) ++nbOuterShells;
        domains.volumeShells.Append(domain);
        CollectFacesMetTwice(*domain, nbMeetings, domains);
        continue;
      }
      UpdateSetOfFullCells(*domain);
      // Listed whether or not the image has volumes, unlike the wires and vertices below.
      if (dimension == 2) domains.fullShells.Append(domain);
      if (dimension == 1 && !_Options.makeVolumes) domains.wires.Append(domain);
      if (dimension == 0 && !_Options.makeVolumes) domains.vertices.Append(domain);
    }
    if (nbOuterShells != 1) return E_FAIL;
  }
  // A lump without cells fails, but one whose volumes are all away from the part succeeds and adds
  // nothing.
  return lump.GetNbCells() > 0 ? S_OK : E_FAIL;
}

void ZEOQDPolyBodyPrivateAdapter::CollectFacesMetTwice(const ZEODomain& shell, ZEOObjectNumbers& nbMeetings,
                                                       Domains& domains) {
  const auto meet = [&](ZEOCell* face) {
    // The count starts at 0, so the first meeting gives 1 and returns. The second gives 2 and
    // records the face.
    if (++nbMeetings[*face] == 1) return;
    domains.facesMetTwice.Append(static_cast<ZEOFace*>(face));
    _Cells.full[2].Insert(face);
  };
  if (_Options.part) {
    // Faces away from the part aren't counted, so a face between two volumes isn't recorded there.
    for (const int rank : _Options.part->GetNearFaces(shell)) meet(shell.GetCell(rank));
  } else {
    for (ZEOCell* face : shell.GetOrientedCells()) meet(face);
  }
}

void ZEOQDPolyBodyPrivateAdapter::UpdateSetOfFullCells(const ZEODomain& domain) {
  // The dimension of the domain picks the set: faces of a shell go to 2, edges of a wire to 1.
  for (ZEOCell* cell : domain.GetOrientedCells()) _Cells.full[domain.GetDimension()].Insert(cell);
}

// Writes on the image what is known about its validity. With `check`, an image that isn't known to be ready is
// examined.
HRESULT ZEOQDPolyBodyPrivateAdapter::AssociateLabelToPolyBody(ZEOPolyBody& body, unsigned char check) const {
  const ZEOTolerance& tolerance = _Source.GetContainer()->GetTolerance();
  Poly::OriginLabel label = GetOriginLabel();
  // A source known to be ready spares the examination. Otherwise a passed examination raises the
  // label, so even the image of an invalid source can end up as ready.
  if (check && label != Poly::eOriginReady) {
    if (ZEOPolyIsZEOBodyReady(&body, tolerance, 0, nullptr, nullptr) != S_OK) return E_FAIL;
    label = Poly::eOriginReady;
  }
  return ZEOPolyBodyGeoServicesHelper().UpdateOrPutCertificate(&body, nullptr, label, tolerance.GetScaleCategory());
}

// Returns what earlier checks of the source found out.
Poly::OriginLabel ZEOQDPolyBodyPrivateAdapter::GetOriginLabel() const {
  int isReady = 0;
  _Source.GetLabel(ZEOTopology::GeometricLabel, isReady);
  // Takes precedence over IsInvalid: a source with both marks counts as ready.
  if (isReady) return Poly::eOriginReady;
  return _Source.IsInvalid() ? Poly::eOriginInvalid : Poly::eOriginTopoValid;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

void ZEOQDPolyBodyPrivateAdapter::Cells::Add(const Pair& pair) {
  std::vector<Pair>& ofDimension = pairs[pair.source->GetDimension()];
  ofDimension.push_back(pair);
  // The rank is that of the source's first pair, counted from 1 so that 0 means none. If the third
  // and fourth pair of a dimension have the same source, its rank stays 3 and the fourth pair is
  // marked as further.
  int& rank = rankOf[*pair.source];
  ofDimension.back().isFurther = rank != 0;
  if (rank == 0) rank = static_cast<int>(ofDimension.size());
}

auto ZEOQDPolyBodyPrivateAdapter::Cells::Find(const ZEOCell* source) const -> const Pair* {
  const std::size_t rank = source ? rankOf.Get(*source) : 0;
  // Gives the first pair of the source; further ones can be reached through the iterator. The
  // pointer leads into a vector, so it may become invalid when pairs are added.
  return rank == 0 ? nullptr : &pairs[source->GetDimension()][rank - 1];
}

ZEOPolyVertex* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOVertex& vertex) const {
  return _Cells.GetImage<ZEOPolyVertex>(&vertex);
}
// Without a pair, orientation keeps the value that the caller gave it.
ZEOPolyEdge* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOEdge& edge, short* orientation) const {
  const Pair* pair = _Cells.Find(&edge);
  if (pair && orientation) *orientation = pair->imageOrientation;
  return pair ? pair->image->CastToEdge() : nullptr;
}
ZEOPolyFace* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOFace& face, short* orientation) const {
  const Pair* pair = _Cells.Find(&face);
  if (pair && orientation) *orientation = pair->imageOrientation;
  return pair ? pair->image->CastToFace() : nullptr;
}
ZEOPolyVolume* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOVolume& volume) const {
  return _Cells.GetImage<ZEOPolyVolume>(&volume);
}

HRESULT ZEOQDPolyBodyPrivateAdapter::GetMapOfQDCellToPolyCell(ZEOMapOfPtrToPtr& map, int dimension) const {
  map.RemoveAll();
  // A negative dimension covers all four. A source with further pairs is inserted once for each of
  // them.
  for (Iterator it(*this, dimension); !it.End(); ++it) map.Insert(it.GetSource(), it.GetImage());
  return S_OK;
}
HRESULT ZEOQDPolyBodyPrivateAdapter::GetMapOfPolyCellToQDCell(ZEOMapOfPtrToPtr& map, int dimension) const {
  map.RemoveAll();
  for (Iterator it(*this, dimension); !it.End(); ++it) map.Insert(it.GetImage(), it.GetSource());
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The iterator

using Iterator = ZEOQDPolyBodyPrivateAdapter::Iterator;

// The adapter must really be a ZEOQDPolyBodyPrivateAdapter, as the cast doesn't check it.
// Dimension -1 gives the range 0 to 3 and 2 gives 2 to 2, while 5 gives 5 to 3, which holds
// nothing.
Iterator::Iterator(const ZEOPQDPolyBodyAdapter& adapter, int dimension)
    : _Cells(static_cast<const ZEOQDPolyBodyPrivateAdapter&>(adapter)._Cells),
      _FirstDimension(dimension < 0 ? 0 : dimension),
      _LastDimension(dimension < 0 || dimension > 3 ? 3 : dimension) {
  Begin();
}

void Iterator::Begin() {
  _Dimension = _FirstDimension;
  _Position = 0;
  SkipFinishedDimensions();
}

Iterator& Iterator::operator++() {
  ++_Position;
  SkipFinishedDimensions();
  return *this;
}

void Iterator::SkipFinishedDimensions() {
  // End is tested first, because _Dimension may already be past the last list. With 2, 0 and 3
  // pairs in the first three dimensions, moving on from the second vertex passes the empty list
  // and stops at the first face.
  for (; !End() && _Position >= _Cells.pairs[_Dimension].size(); ++_Dimension) _Position = 0;
}

ZEOCell* Iterator::GetSource() const { return End() ? nullptr : GetPair()->source; }
ZEOPolyCell* Iterator::GetImage() const { return End() ? nullptr : GetPair()->image; }

ZEOVertex* Iterator::GetVertexSource() const { return ZEOKVXCast<ZEOVertex>(GetSource()); }
ZEOVolume* Iterator::GetVolumeSource() const { return ZEOKVXCast<ZEOVolume>(GetSource()); }
ZEOPolyVertex* Iterator::GetVertexImage() const { return GetImage() ? GetImage()->CastToVertex() : nullptr; }
ZEOPolyVolume* Iterator::GetVolumeImage() const { return GetImage() ? GetImage()->CastToVolume() : nullptr; }

ZEOEdge* Iterator::GetEdgeSource(short* orientation) const {
  auto* edge = ZEOKVXCast<ZEOEdge>(GetSource());
  // 2 tells the caller that the current cell is no edge, or that the iterator is at its end.
  if (orientation) *orientation = edge ? GetPair()->sourceOrientation : 2;
  return edge;
}
ZEOFace* Iterator::GetFaceSource(short* orientation) const {
  auto* face = ZEOKVXCast<ZEOFace>(GetSource());
  if (orientation) *orientation = face ? GetPair()->sourceOrientation : 2;
  return face;
}
ZEOPolyEdge* Iterator::GetEdgeImage(short* orientation) const {
  ZEOPolyEdge* edge = GetImage() ? GetImage()->CastToEdge() : nullptr;
  // Leaves orientation untouched if there is no edge, whereas GetEdgeSource sets it to 2.
  if (edge && orientation) *orientation = GetPair()->imageOrientation;
  return edge;
}
ZEOPolyFace* Iterator::GetFaceImage(short* orientation) const {
  ZEOPolyFace* face = GetImage() ? GetImage()->CastToFace() : nullptr;
  if (face && orientation) *orientation = GetPair()->imageOrientation;
  return face;
}

unsigned char Iterator::GetImageOrientationVsSource(short& orientation) const {
  // Vertices and volumes get the value of their pair too, but the result is true for edges and
  // faces only.
  orientation = End() ? 2 : GetPair()->imageOrientation;
  return !End() && (_Dimension == 1 || _Dimension == 2);
}

unsigned char Iterator::IsAFullCell() const {
  // Volumes never count as full. Testing the dimension first also keeps the index within 0 to 2.
  return !End() && _Dimension < 3 && _Cells.full[_Dimension].Contains(GetSource());
}
