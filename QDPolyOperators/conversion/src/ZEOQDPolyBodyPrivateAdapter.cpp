#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"

#include "PolyBodyAdapterBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// The level at which the adapter works when its caller gives no configuration.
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
  return source ? new ZEOQDPolyBodyPrivateAdapter(*source, configuration) : nullptr;
}

ZEOQDPolyBodyPrivateAdapter::ZEOQDPolyBodyPrivateAdapter(ZEOTopology& source, ZEOSoftwareConfiguration* configuration)
    : _Source(source),
      _VersioningHelp(configuration),
      _CanonicalToolKit(source.GetContainer(), nullptr, configuration) {
  if (!configuration) _VersioningHelp.UpdateLevel(DefaultLevel);
}

void ZEOQDPolyBodyPrivateAdapter::SetMatrixPosition(const ZEOMathTransformation* transformation) {
  _Options.position.reset();
  if (transformation && !transformation->IsIdentity()) _Options.position = *transformation;
}

// The run

HRESULT ZEOQDPolyBodyPrivateAdapter::Run(ZEOPolyBody*& image, unsigned char check) {
  image = nullptr;
  _Cells = Cells();
  UpdateSettings();
  Domains domains;
  HRESULT status = CollectDomains(domains);
  if (status != S_OK) return status;

  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(_Options.makeVolumes && domains.volumes.Size() > 0));
  status = PolyBodyAdapterBuilder(_Options, _CanonicalToolKit, _Cells, *body).Run(domains, _Source);
  ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), _Source.GetContainer(),
                                       ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_SavePath, "QDPolyBodyAdapter", {});
  if (status >= 0) status = AssociateLabelToPolyBody(*body, check);
  if (status >= 0) image = ZEORef<ZEOPolyBody>(body).Detach();
  return status;
}

// Versions and configuration variables have the last word on some options.
void ZEOQDPolyBodyPrivateAdapter::UpdateSettings() {
  using Variables = ZEOQDPolyVariables;
  const short level = _VersioningHelp.GetLevel();
  _Options.isStrict = Variables::ZEOQDPolyBodyAdapter_CheckLevel != 0
                          ? Variables::ZEOQDPolyBodyAdapter_CheckLevel > 0
                          : level >= ZEOKVXVersionLevel_PolyBodyAdapter_DoNotIgnoreFailures;

  if (const int force = Variables::ZEOQDPolyBodyAdapter_ForceCanonicityMode) _Options.transferCanonicity = force > 0;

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
        if (GetHighDomainsFromLump(*domain, domains) < 0) status = E_FAIL;
    }
  }
  return status >= 0 && sources.Size() == 0 ? S_FALSE : status;
}

// Each volume must have one outer shell. What lies inside it is built with the volume, if the image has volumes.
HRESULT ZEOQDPolyBodyPrivateAdapter::GetHighDomainsFromLump(const ZEODomain& lump, Domains& domains) {
  ZEOSetOfPtr facesMet;
  for (int i = 1; i <= lump.GetNbCells(); ++i) {
    auto* volume = static_cast<ZEOVolume*>(lump.GetCell(i));
    domains.volumes.Append(volume);
    int nbOuterShells = 0;
    for (int k = 1; k <= volume->GetNbDomains(); ++k) {
      short side = 0;
      ZEODomain* domain = volume->GetDomain(k, &side);
      const short dimension = domain->GetDimension();
      if (dimension == 2 && side != 2) {
        if (side == 1) ++nbOuterShells;
        domains.volumeShells.Append(domain);
        CollectFacesMetTwice(*domain, facesMet, domains);
        continue;
      }
      UpdateSetOfFullCells(*domain);
      if (dimension == 2) domains.fullShells.Append(domain);
      if (dimension == 1 && !_Options.makeVolumes) domains.wires.Append(domain);
      if (dimension == 0 && !_Options.makeVolumes) domains.vertices.Append(domain);
    }
    if (nbOuterShells != 1) return E_FAIL;
  }
  return lump.GetNbCells() > 0 ? S_OK : E_FAIL;
}

void ZEOQDPolyBodyPrivateAdapter::CollectFacesMetTwice(const ZEODomain& shell, ZEOSetOfPtr& met, Domains& domains) {
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    auto* face = static_cast<ZEOFace*>(shell.GetCell(i));
    if (met.Insert(face) != S_FALSE) continue;
    domains.facesMetTwice.Append(face);
    _Cells.full[2].Insert(face);
  }
}

void ZEOQDPolyBodyPrivateAdapter::UpdateSetOfFullCells(const ZEODomain& domain) {
  for (int i = 1; i <= domain.GetNbCells(); ++i) _Cells.full[domain.GetDimension()].Insert(domain.GetCell(i));
}

// Writes on the image what is known about its validity. With `check`, an image that isn't known to be ready is
// examined.
HRESULT ZEOQDPolyBodyPrivateAdapter::AssociateLabelToPolyBody(ZEOPolyBody& body, unsigned char check) const {
  const ZEOTolerance& tolerance = _Source.GetContainer()->GetTolerance();
  Poly::OriginLabel label = GetOriginLabel();
  if (check && label != Poly::eOriginReady) {
    if (ZEOPolyIsZEOBodyReady(&body, tolerance, 0, nullptr, nullptr) != S_OK) return E_FAIL;
    label = Poly::eOriginReady;
  }
  return ZEOPolyBodyGeoServicesHelper().UpdateOrPutCertificate(&body, nullptr, label, tolerance.GetScaleCategory());
}

// What earlier checks of the source found out.
Poly::OriginLabel ZEOQDPolyBodyPrivateAdapter::GetOriginLabel() const {
  int isReady = 0;
  _Source.GetLabel(ZEOTopology::GeometricLabel, isReady);
  if (isReady) return Poly::eOriginReady;
  return _Source.IsInvalid() ? Poly::eOriginInvalid : Poly::eOriginTopoValid;
}

// Answers

namespace {

// Leaves the orientation as it is when the cell has none.
void ReadOrientation(const ZEOMapOfPtrToInt& orientations, const ZEOPolyCell* image, short* orientation) {
  int known;
  if (orientation && orientations.Locate(image, known)) *orientation = static_cast<short>(known);
}

}  // namespace

ZEOPolyVertex* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOVertex& vertex) const {
  return static_cast<ZEOPolyVertex*>(_Cells.images[0].Get(&vertex));
}
ZEOPolyEdge* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOEdge& edge, short* orientation) const {
  auto* image = static_cast<ZEOPolyEdge*>(_Cells.images[1].Get(&edge));
  ReadOrientation(_Cells.imageOrientations[1], image, orientation);
  return image;
}
ZEOPolyFace* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOFace& face, short* orientation) const {
  auto* image = static_cast<ZEOPolyFace*>(_Cells.images[2].Get(&face));
  ReadOrientation(_Cells.imageOrientations[2], image, orientation);
  return image;
}
ZEOPolyVolume* ZEOQDPolyBodyPrivateAdapter::GetImage(ZEOVolume& volume) const {
  return static_cast<ZEOPolyVolume*>(_Cells.images[3].Get(&volume));
}

HRESULT ZEOQDPolyBodyPrivateAdapter::GetMapOfQDCellToPolyCell(ZEOMapOfPtrToPtr& map, int dimension) const {
  map.RemoveAll();
  for (Iterator it(*this, dimension); !it.End(); ++it) map.Insert(it.GetSource(), it.GetImage());
  return S_OK;
}
HRESULT ZEOQDPolyBodyPrivateAdapter::GetMapOfPolyCellToQDCell(ZEOMapOfPtrToPtr& map, int dimension) const {
  map.RemoveAll();
  for (Iterator it(*this, dimension); !it.End(); ++it) map.Insert(it.GetImage(), it.GetSource());
  return S_OK;
}

// The iterator

using Iterator = ZEOQDPolyBodyPrivateAdapter::Iterator;

Iterator::Iterator(const ZEOPQDPolyBodyAdapter& adapter, int dimension)
    : _Cells(static_cast<const ZEOQDPolyBodyPrivateAdapter&>(adapter)._Cells),
      _FirstDimension(dimension < 0 ? 0 : dimension),
      _LastDimension(dimension < 0 || dimension > 3 ? 3 : dimension),
      _Pair(_Cells.images[0]) {
  Begin();
}

void Iterator::Begin() {
  _Dimension = _FirstDimension;
  StartDimension();
}

Iterator& Iterator::operator++() {
  ++_Pair;
  if (_Pair.End()) {
    ++_Dimension;
    StartDimension();
  }
  return *this;
}

// Passes dimensions without pairs.
void Iterator::StartDimension() {
  for (; !End(); ++_Dimension) {
    _Pair = ZEOMapOfPtrToPtr::Iterator(_Cells.images[_Dimension]);
    if (!_Pair.End()) return;
  }
}

ZEOCell* Iterator::GetSource() const { return End() ? nullptr : static_cast<ZEOCell*>(_Pair.GetKey()); }
ZEOPolyCell* Iterator::GetImage() const { return End() ? nullptr : static_cast<ZEOPolyCell*>(_Pair.GetData()); }

ZEOVertex* Iterator::GetVertexSource() const { return ZEOKVXCast<ZEOVertex>(GetSource()); }
ZEOVolume* Iterator::GetVolumeSource() const { return ZEOKVXCast<ZEOVolume>(GetSource()); }
ZEOPolyVertex* Iterator::GetVertexImage() const { return GetImage() ? GetImage()->CastToVertex() : nullptr; }
ZEOPolyVolume* Iterator::GetVolumeImage() const { return GetImage() ? GetImage()->CastToVolume() : nullptr; }

ZEOEdge* Iterator::GetEdgeSource(short* orientation) const {
  auto* edge = ZEOKVXCast<ZEOEdge>(GetSource());
  int known = 2;
  if (edge) _Cells.sourceOrientations[1].Locate(edge, known);
  if (orientation) *orientation = static_cast<short>(known);
  return edge;
}
ZEOFace* Iterator::GetFaceSource(short* orientation) const {
  auto* face = ZEOKVXCast<ZEOFace>(GetSource());
  int known = 2;
  if (face) _Cells.sourceOrientations[2].Locate(face, known);
  if (orientation) *orientation = static_cast<short>(known);
  return face;
}
ZEOPolyEdge* Iterator::GetEdgeImage(short* orientation) const {
  ZEOPolyEdge* edge = GetImage() ? GetImage()->CastToEdge() : nullptr;
  ReadOrientation(_Cells.imageOrientations[1], edge, orientation);
  return edge;
}
ZEOPolyFace* Iterator::GetFaceImage(short* orientation) const {
  ZEOPolyFace* face = GetImage() ? GetImage()->CastToFace() : nullptr;
  ReadOrientation(_Cells.imageOrientations[2], face, orientation);
  return face;
}

unsigned char Iterator::GetImageOrientationVsSource(short& orientation) const {
  int known = 2;
  const bool isKnown = !End() && _Dimension < 3 && _Cells.imageOrientations[_Dimension].Locate(GetImage(), known);
  orientation = static_cast<short>(known);
  return isKnown;
}

unsigned char Iterator::IsAFullCell() const {
  return !End() && _Dimension < 3 && _Cells.full[_Dimension].Contains(GetSource());
}
