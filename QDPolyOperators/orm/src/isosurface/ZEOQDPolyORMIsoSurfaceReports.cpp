/*
 * Writes the state of an iso-surface computation to the trace: the volume groups, the maps from
 * the cells of the polyhedral body, and the types and origins of the resulting volumes and faces.
 * The number stored for a volume packs two values, with the group in number / 6 and the type in
 * number % 6. CheckMaps also returns a status, and DisplayVolumes can save a selection of the
 * volumes to a file.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

// What an iso-surface reports while debugging.

namespace {

const char* GetNameOfVolumeType(int type) {
  static constexpr const char* names[] = {"unknown",
                                          "Frozen",
                                          "inside the isoSurface",
                                          "outside the isoSurface",
                                          "not optimizable",
                                          "outside the designSpace"};
  return type >= 0 && type <= 5 ? names[type] : "ERROR ! NOT A VALID TYPE ! ";
}

// The type must be from 0 to 8, as it is used directly as an index. Several types share a name,
// such as 2 and 6, so the trace can't tell them apart.
const char* GetNameOfFaceType(int type) {
  static constexpr const char* names[] = {"unknown",      "frozen",          "BorderDesign",
                                          "Optimized",    "FrozenAndBorder", "BorderOfVolume (internal)",
                                          "BorderDesign", "frozen",          "frozen"};
  return names[type];
}

}  // namespace

void ZEOQDPolyORMIsoSurfaceTopExt::DisplayVolumeGroups() const {
  Trace() << "DISPLAY of the group of volumes :\n";
  int group = 0;
  for (const ZEOListPtrZEOCell& volumes : _VolumeGroups) {
    Trace() << "Grp " << ++group << " : ";
    for (const ZEOCell* volume : volumes) Trace() << volume->GetTag() << " | ";
    Trace() << "\n";
  }
  // CheckMaps reads the limit for group numbers from entry 0 of this map, so a line for volume 0,
  // if there is one, shows that limit.
  for (ZEOMapOfIntToInt::Iterator it(_Run.groupOfTag); !it.End(); ++it) {
    Trace() << "Vol " << it.GetKey() << " is in grp " << it.GetData() << "\n";
  }
}

// Returns E_FAIL if a face has no key. In a partition, also warns about volumes without a tag.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::CheckMaps() const {
  const auto compare = [](const char* text, int nbCells, int nbEntries) {
    if (nbCells != nbEntries) Trace() << text << "PolyBody : " << nbCells << " | Map : " << nbEntries << "\n";
  };
  compare("WARNING : not the same number of faces in the PolyBody and in the map.\n", _Run.polyBody->GetNbFaces(),
          _Run.keyOfPolyFace.Size());
  HRESULT result = S_OK;
  for (int i = 1; i <= _Run.polyBody->GetNbFaces(); ++i) {
    const ZEOPolyFace* face = _Run.polyBody->GetFace(i);
    // A key of 0 counts as none. This alone makes the result E_FAIL; differing counts and problems
    // with volumes are just traced.
    if (_Run.keyOfPolyFace.Get(face) != 0) continue;
    Trace() << "ERROR : Face not in map between polyFace and type. Face : " << face->GetCellTag() << "\n";
    result = E_FAIL;
  }
  if (!options.partitions) return result;
  compare("WARNING : not the same number of volumes in the PolyBody and in the map.\n", _Run.polyBody->GetNbVolumes(),
          _Run.tagOfPolyVolume.Size());
  for (int i = 1; i <= _Run.polyBody->GetNbVolumes(); ++i) {
    const int tag = _Run.tagOfPolyVolume.Get(_Run.polyBody->GetVolume(i)),
              nbGroups = static_cast<int>(_VolumeGroups.size());
    if (tag == 0) Trace() << "WARNING : polyVol id" << i << " is not in the map PolyVol->Idp\n";
    // Group numbers must stay below the limit in entry 0. A tag of 15 means group 2 and type 3,
    // which passes with a limit of 3; 18 means group 3 and is reported, and once more below for
    // its type 0.
    if (tag / 6 >= _Run.groupOfTag.Get(0)) {
      Trace() << "WARNING : a polyVolume is linked to an invalid volumeGroupId : " << tag / 6
              << "\n    Size of list of groups = " << nbGroups << " and nbFakeGroups = " << _Run.groupOfTag.Get(0)
              << "\n";
    }
    if (tag != 0 && tag % 6 == 0) Trace() << "Invalid Type of volume : 0\n";
  }
  return result;
}

void ZEOQDPolyORMIsoSurfaceTopExt::DisplayVolumes(const ZEOBody& result) const {
  for (const auto& [face, type] : _TypeOfFace) {
    Trace() << "face " << face->GetTag() << " is of type : " << GetNameOfFaceType(type) << "\n";
  }
  ZEOListPtrZEOCell kept;
  for (ZEOCell* volume : result.GetCells(3)) {
    // Type 0 is the sign that nothing was found, so it must be set anew for each volume.
    int type = 0;
    ZEOListPtrZEOCell origins;
    const HRESULT code = GetVolumeFiliation(static_cast<const ZEOVolume*>(volume), type, origins);
    Trace() << "\nVolume: " << volume->GetTag() << "    "
            << (type != 0 ? GetNameOfVolumeType(type) : "    ERROR, not linked to a type in the map") << "\n";
    if (code < 0) {
      Trace() << "    ERROR, not linked to a list of origins\n";
    } else {
      Trace() << "    list origins : ";
      for (const ZEOCell* origin : origins) Trace() << origin->GetTag() << " ; ";
      Trace() << "\n";
    }
    if (type == ZEOORMFrozenVolume || type == ZEOORMInside || type == ZEOORMNotOptimizable) kept.Append(volume);
  }
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (!folder || kept.Size() == 0) return;
  ZEOBody* body = CreateBodyFromListOfCells(kept);
  // The body is made for the file alone, so it is removed from the factory again once it has been
  // saved.
  ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(folder, "visu_ResultVolumesToKeep.poly", body,
                                                      GetSoftwareConfiguration());
  if (body) _PolyFactory.Remove(body);
}

void ZEOQDPolyORMIsoSurfaceTopExt::PrintReferences(const ZEOBody& result) const {
  // One list serves both lines below, so types and origins stand in the same order.
  const ZEOListPtrZEOCell volumes = result.GetCells(3);
  Trace() << "Print of RefResultVolumeType=";
  for (const ZEOCell* volume : volumes) Trace() << _TagOfVolume.Get(volume) % 6 << " ";
  Trace() << "\nPrint of RefResultVolumeFirstOrigin=";
  for (const ZEOCell* volume : volumes) {
    const int group = _TagOfVolume.Get(volume) / 6;
    const bool isKnown = group >= 1 && group <= std::ssize(_VolumeGroups);
    // Group numbers start at 1 but the vector at 0, while the cells within a group count from 1.
    // So 15 gives group 2, and the tag of the first volume in _VolumeGroups[1] is printed. An
    // unknown group gives 0, which keeps the entries aligned with the types above.
    Trace() << (isKnown ? _VolumeGroups[group - 1][1]->GetTag() : 0u) << " ";
  }
  const std::pair<const char*, int> lists[] = {{"RefTagsOfOptimizedFaces", ZEOORMOptimized},
                                               {"RefTagsOfFrozenFaces", ZEOORMFrozenFace},
                                               {"RefTagsOfBorderFaces", ZEOORMBorderDesign},
                                               {"RefTagsOfFrozenAndBorderFaces", ZEOORMFrozenAndBorder}};
  for (const auto& [name, type] : lists) {
    Trace() << "\nPrint of " << name << "=";
    ZEOListPtrZEOFace faces;
    GetZEOFacesOfType(type, faces);
    for (const ZEOFace* face : faces) Trace() << face->GetTag() << " ";
  }
  Trace() << "\n";
}
