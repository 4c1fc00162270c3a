/*
 * Merges the volumes of a body by removing the faces between them, and builds closed shells and a
 * single volume from the boundary of a partition. The volume partition kit proposes the merges;
 * each group of volumes becomes one lump in a new body. With faces to keep, the volumes are merged
 * first and these faces are then put back as walls. A map leads from old volumes to new ones, and
 * null stands for failure. Objects made on the way are removed again, and lists and positions
 * mostly count from 1.
 */
#include "simplification/ZEOQDPolySimplifyTools.h"

#include <algorithm>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

namespace {

// Callers that don't need the faces pass null.
void Append(ZEOListPtrZEOFace* faces, const ZEOListPtrZEOFace& more) {
  if (faces) faces->Append(more);
}

ZEOLump* CreateLump(ZEOGeoFactory& factory, ZEOVolume& volume) {
  ZEOLump* lump = factory.CreateLump();
  lump->AddCell(volume, 1);
  return lump;
}

// Returns the volume without the walls in its matter, which is the volume itself if it has none. Returns null if it
// doesn't have exactly one outer shell.
ZEOVolume* RemoveWalls(ZEOGeoFactory& factory, ZEOVolume& volume) {
  // A wall is a two-dimensional domain located inside the matter, as AddWalls creates it.
  const auto isWall = [](const auto& located) {
    return located.location == ZEOLocationInside && located.domain->GetDimension() == 2;
  };
  const auto domains = volume.GetLocatedDomains();
  if (std::ranges::none_of(domains, isWall)) return &volume;
  if (std::ranges::count(domains, ZEOLocationOuter, [](const auto& located) { return located.location; }) != 1) {
    return nullptr;
  }
  // The given volume isn't changed. The new one refers to the same shells, but not to the walls.
  ZEOVolume* cleared = factory.CreateVolume();
  for (const auto& located : domains) {
    if (!isWall(located)) cleared->AddDomain(*located.domain, located.location);
  }
  return cleared;
}

// Returns a lump with a single volume that has this boundary, or null if the shells don't bound one.
ZEOLump* CreateLumpFromBoundary(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& boundary) {
  // A single domain can only be the outer shell. With several, the closing operator has to find
  // out how they bound the volume.
  if (boundary.GetNbDomains() == 1) {
    ZEOVolume* volume = factory.CreateVolume();
    volume->AddDomain(*boundary.GetDomain(1), ZEOLocationOuter);
    return CreateLump(factory, *volume);
  }
  ZEOTopData topData(configuration);
  const ZEORef<ZEOIPQDTopOperator> close(ZEOPQDCreateCloseOperator(&factory, &topData, &boundary));
  ZEOBody* closed = close && close->Run() == 0 ? close->GetResult() : nullptr;
  if (!closed) return nullptr;
  // Several domains would mean that the shells bound more than one lump, which counts as failure.
  ZEOLump* lump = closed->GetNbDomains() == 1 ? ZEOKVXCast<ZEOLump>(closed->GetDomain(1)) : nullptr;
  // With 0, only the body is removed and the lump to be returned survives. With 1, its contents go
  // too, as nobody uses them.
  factory.Remove(closed, lump ? 0 : 1);
  return lump;
}

// Returns the lump of the volume if it has no other volumes, otherwise a new one.
ZEOLump* GetOrCreateLump(const ZEOVolumePartitionBodyToolKit& kit, ZEOVolume& volume) {
  ZEOLump* present = kit.GetLump(volume);
  // A lump with other volumes would bring these into the result as well, so it can't be reused.
  return present && present->GetNbCells() == 1 ? present : CreateLump(*volume.GetContainer(), volume);
}

bool IsClosedShell(const ZEODomain& domain) {
  // The cast gives null for domains that aren't shells, and these count as not closed.
  const auto* shell = ZEOKVXCast<ZEOShell>(&domain);
  return shell && shell->IsClosed();
}

// Removes the domains from the factory, but not their faces.
void RemoveAlone(const ZEOListPtrZEODomain& domains) {
  for (ZEODomain* domain : domains) domain->GetContainer()->Remove(domain, 0);
}

}  // namespace

// Shares the ownership of the configuration but only refers to the body, which must outlive this
// object.
ZEOQDPolySimplifyTools::ZEOQDPolySimplifyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration)
    : _Body(body), _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEOQDPolySimplifyTools::ZEOQDPolySimplifyTools(const ZEOVolumePartitionBodyToolKit& kit)
    : ZEOQDPolySimplifyTools(kit.GetBody(), kit.GetSoftwareConfiguration()) {}

// Merging volumes.

ZEOBody* ZEOQDPolySimplifyTools::SimplifyVolumicBody(ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                                     ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap) {
  // Cleared at the start, so that the list is empty if no kit can be made.
  if (removedFaces) removedFaces->RemoveAll();
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(&body, configuration));
  return kit ? SimplifyPartitionBody(*kit, removedFaces, volumeMap) : nullptr;
}

// The volume map is added to and never cleared here. BuildSimplifiedVolumicBody relies on this
// when it calls for one group after the other.
ZEOBody* ZEOQDPolySimplifyTools::SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit,
                                                       ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap) {
  if (removedFaces) removedFaces->RemoveAll();
  std::vector<ZEOVolumePartitionBodyToolKit::MergeableVolumes> parts;
  ZEOListPtrZEOFace faces;
  if (!kit.GetMergeProposal(parts, faces)) return nullptr;
  ZEOQDPolyWorkingObjects working;
  for (const auto& part : parts) working.Add(part.boundary);

  ZEOBody& body = kit.GetBody();
  ZEOGeoFactory& factory = *body.GetContainer();
  // Registered with the working objects, so that an early return doesn't leave it behind. Release
  // hands it over to the caller.
  ZEOBody* result = working.Add(ZEOTopTools::CreateBodyWithTheSameTypeOf(body));
  // No face separates volumes that could be merged. The result is then a new body with the same
  // domains.
  if (faces.Size() == 0) {
    for (ZEODomain* domain : body.GetDomains()) result->AddDomain(*domain);
    return working.Release(result);
  }
  for (const auto& [volumes, boundary] : parts) {
    ZEOLump* lump = nullptr;
    // A part without a boundary has nothing to merge, so its first volume is taken over, without
    // walls if it has some.
    if (boundary) {
      lump = CreateLumpFromBoundary(factory, kit.GetSoftwareConfiguration(), *boundary);
    } else if (ZEOVolume* volume = RemoveWalls(factory, *ZEOKVXCast<ZEOVolume>(volumes[1]))) {
      lump = GetOrCreateLump(kit, *volume);
    }
    if (!lump) return nullptr;
    result->AddDomain(*lump);
    for (ZEOCell* volume : volumes) {
      // Volumes that are taken over as they are get no entry. If A and B become N and C stays, the
      // map holds A to N and B to N only.
      if (volumeMap && volume != lump->GetCell(1)) volumeMap->Set(volume, lump->GetCell(1));
    }
  }
  // Reported only now, when all parts have succeeded.
  Append(removedFaces, faces);
  return working.Release(result);
}

ZEOBody* ZEOQDPolySimplifyTools::SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit,
                                                       const ZEOListPtrZEOFace& keptFaces,
                                                       ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap) {
  if (keptFaces.Size() == 0) return SimplifyPartitionBody(kit, removedFaces, volumeMap);
  if (removedFaces) removedFaces->RemoveAll();
  ZEOMapOfPtrToPtr localMap;
  // AddWalls needs the map even if the caller doesn't.
  if (!volumeMap) volumeMap = &localMap;

  ZEOSetOfPtr isKept;
  for (const ZEOFace* face : keptFaces) isKept.Insert(face);
  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOVolume first, second;
  kit.GetInternalFaces(faces, &first, &second);
  ZEOQDPolySimplifyTools tools(kit);
  for (int k = 1; k <= faces.Size(); ++k) {
    // The three lists run in parallel: face k lies between first[k] and second[k]. If A and B
    // share the faces f and g and only g is kept, f still causes the merge.
    if (!isKept.Contains(faces[k])) tools.AddListOfVolumesToMerge({first[k], second[k]});
  }
  // The given body itself is returned here, not a copy, so a caller must compare before removing
  // either one.
  if (tools._VolumesToMerge.empty()) return &kit.GetBody();

  ZEOListPtrZEOFace mergedFaces;
  ZEOBody* result = tools.BuildSimplifiedVolumicBody(&mergedFaces, volumeMap);
  if (!result) return nullptr;

  // The merge has removed all faces between merged volumes, including those to keep. They are
  // restored here, and left out of the reported faces below.
  tools.AddWalls(kit, isKept, *volumeMap);
  for (ZEOFace* face : mergedFaces) {
    if (removedFaces && !isKept.Contains(face)) removedFaces->Append(face);
  }
  return result;
}

// Faces to keep that have the same new volume on both sides become walls in it.
void ZEOQDPolySimplifyTools::AddWalls(const ZEOVolumePartitionBodyToolKit& kit, const ZEOSetOfPtr& keptFaces,
                                      const ZEOMapOfPtrToPtr& volumeMap) const {
  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOVolume first, second, volumes;
  kit.GetInternalFaces(faces, &first, &second);
  std::vector<ZEOListPtrZEOCell> wallsOfVolume;
  ZEOMapOfPtrToInt positionOfVolume;
  for (int k = 1; k <= faces.Size(); ++k) {
    auto* volume = static_cast<ZEOVolume*>(volumeMap.Get(first[k]));
    // Without an entry in the map, the volume wasn't merged. With different new volumes on its
    // sides, the face still separates them and needs no wall.
    if (!keptFaces.Contains(faces[k]) || !volume || volume != volumeMap.Get(second[k])) continue;
    // Insert only succeeds for a volume that is new to the map, so each volume gets one position
    // and one list of walls.
    if (positionOfVolume.Insert(volume, volumes.Size() + 1) == S_OK) {
      volumes.Append(volume);
      wallsOfVolume.emplace_back();
    }
    wallsOfVolume[positionOfVolume.Get(volume) - 1].Append(faces[k]);
  }
  for (int k = 1; k <= volumes.Size(); ++k) {
    // Faces that are connected become one wall together, so they are collected for each volume
    // before any domain is built.
    for (ZEODomain* wall : BuildDomains(wallsOfVolume[k - 1])) volumes[k]->AddDomain(*wall, ZEOLocationInside);
  }
}

ZEOBody* ZEOQDPolySimplifyTools::BuildSimplifiedVolumicBody(ZEOListPtrZEOFace* removedFaces,
                                                            ZEOMapOfPtrToPtr* volumeMap) const {
  if (removedFaces) removedFaces->RemoveAll();
  // Cleared once, as the groups below all add their entries to the same map.
  if (volumeMap) volumeMap->RemoveAll();
  // Without lists of volumes to merge, whatever the kit proposes for the whole body is merged.
  if (_VolumesToMerge.empty()) return SimplifyVolumicBody(_Body, _Configuration.Get(), removedFaces, volumeMap);

  const ZEOListPtrZEOCell volumes = _Body.GetCells(3);
  ZEOSetOfPtr isMerged;
  ZEOListPtrZEOCell resultVolumes;
  ZEOQDPolyWorkingObjects working;
  const ZEOQDPolyBasicToolKit toolKit(*ZEOGeoPolyFactory::GetPolyFactory(_Body.GetContainer()), _Configuration.Get());
  for (const ZEOListPtrZEOCell& together : CollectVolumesToMerge()) {
    // The groups don't overlap, so a group of this size is the only one. The body can then be
    // simplified directly, without a partial copy.
    if (together.Size() == volumes.Size()) {
      return SimplifyVolumicBody(_Body, _Configuration.Get(), removedFaces, volumeMap);
    }
    ZEOBody* part = working.Add(toolKit.CreateBodyFromListOfBodyCells(_Body, together));
    // SimplifyVolumicBody empties the list it gets. With `removedFaces` itself, the faces of
    // earlier groups would be lost.
    ZEOListPtrZEOFace faces;
    ZEOBody* merged = part ? SimplifyVolumicBody(*part, _Configuration.Get(), &faces, volumeMap) : nullptr;
    if (!working.Add(merged)) return nullptr;
    Append(removedFaces, faces);
    const ZEOListPtrZEOCell mergedVolumes = merged->GetCells(3);
    resultVolumes.Append(mergedVolumes);
    for (const ZEOCell* volume : together) isMerged.Insert(volume);
  }
  ZEOListPtrZEOCell all;
  for (ZEOCell* volume : volumes) {
    if (!isMerged.Contains(volume)) all.Append(volume);
  }
  // The final body consists of the untouched volumes followed by the merged ones.
  all.Append(resultVolumes);
  return toolKit.CreateBodyFromListOfBodyCells(_Body, all);
}

// Returns one list for all lists that share a volume, directly or through others.
std::vector<ZEOListPtrZEOCell> ZEOQDPolySimplifyTools::CollectVolumesToMerge() const {
  ZEOListPtrZEOCell volumes;
  ZEOMapOfPtrToInt numberOf;
  for (const ZEOListPtrZEOCell& list : _VolumesToMerge) {
    for (ZEOCell* volume : list) {
      // The number is the size before the volume is appended, so numbers start at 0 while the list
      // starts at 1.
      if (numberOf.Insert(volume, volumes.Size()) == S_OK) volumes.Append(volume);
    }
  }
  ZEODisjointSets sets(volumes.Size());
  for (const ZEOListPtrZEOCell& list : _VolumesToMerge) {
    // Joining each volume with the first of its list is enough to connect the whole list. From
    // {A,B}, {C,D} and {B,E} come the groups {A,B,E} and {C,D}.
    for (ZEOCell* volume : list) sets.Join(numberOf.Get(list[1]), numberOf.Get(volume));
  }
  std::vector<ZEOListPtrZEOCell> merged;
  std::vector<int> positionOf(volumes.Size());
  for (int number = 0; number < volumes.Size(); ++number) {
    const int lowest = sets.Find(number);
    // Relies on Find returning the lowest number of a set. It is reached first, so the list exists
    // before other members of the set look up its position.
    if (lowest == number) {
      positionOf[number] = static_cast<int>(merged.size());
      merged.emplace_back();
    }
    merged[positionOf[lowest]].Append(volumes[number + 1]);
  }
  return merged;
}

ZEOListPtrZEODomain ZEOQDPolySimplifyTools::BuildDomains(const ZEOListPtrZEOCell& faces) const {
  ZEOGeoFactory* factory = _Body.GetContainer();
  const ZEOQDPolyBasicToolKit toolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory), _Configuration.Get());
  ZEOListPtrZEODomain domains;
  // The body only serves to sort the faces into domains. It is removed without its contents, so
  // the domains remain.
  factory->Remove(toolKit.CreateBodyFromListOfBodyCells(_Body, faces, nullptr, &domains), 0);
  // The test for a single face also ends the recursion below.
  if (domains.Size() > 0 || faces.Size() == 1) return domains;
  // The faces form a one-sided surface, which can't be a shell.
  for (ZEOCell* face : faces) domains.Append(BuildDomains({face}));
  return domains;
}

// Closing shells.

HRESULT ZEOQDPolySimplifyTools::GroupIntoClosedShells(ZEOSoftwareConfiguration* configuration,
                                                      const ZEOListPtrZEODomain& openShells,
                                                      ZEOListPtrZEODomain& closedShells) {
  // `closedShells` must be another list than `openShells`, which would otherwise be emptied before
  // it is read.
  closedShells.RemoveAll();
  // An empty list has no factory to work with and counts as failure.
  ZEOGeoFactory* factory = openShells.Get(1) ? openShells[1]->GetContainer() : nullptr;
  if (!factory) return E_FAIL;
  const ZEOQDPolyBasicToolKit toolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory), configuration);

  // Shells end at edges where more than two faces meet. Without the faces of closed shells, there may be only two left,
  // so that the other shells continue there. This takes several passes. What is still open in the end may only touch
  // itself, and is then closed as a whole.
  ZEOListPtrZEODomain open = openShells, trash;
  for (bool isJoining = true; isJoining && open.Size() > 0;) {
    ZEOQDPolyOrientedCells faces;
    for (const ZEODomain* shell : open) {
      if (shell) faces.Append(*shell);
    }
    ZEOListPtrZEODomain shells;
    ZEOBody* body = toolKit.CreateBodyFromListOfCells(faces, &shells, 0);
    if (!body) {
      ZEOKVXOutput::GetOut() << "\n ERROR in ZEOQDPolySimplifyTools::GroupIntoClosedShells - inconsistent orientations "
                                "of bounding faces\n";
      // The open shells remain in the list, so the function fails further down.
      break;
    }
    factory->Remove(body, 0);
    // Another pass is only worthwhile if the number of shells has dropped. From 3 open shells to 1
    // closed and 1 open is progress; this also guarantees that the loop ends.
    isJoining = shells.Size() < open.Size();
    if (!isJoining) {
      // These shells are replaced by those that CreateShells makes from the same faces.
      RemoveAlone(shells);
      shells = ZEOListPtrZEODomain(ZEOQDPolyDomainTools::CreateShells(faces.cells, faces.orientations));
    }
    open.RemoveAll();
    for (ZEODomain* shell : shells) (IsClosedShell(*shell) ? closedShells : open).Append(shell);
    // Holds only shells made here. The shells given by the caller are never removed.
    trash.Append(open);
  }
  const bool hasClosed = open.Size() == 0;
  if (!hasClosed) {
    ZEOKVXOutput::GetOut() << "\n ERROR in ZEOQDPolySimplifyTools::GroupIntoClosedShells - remaining OPEN groups of "
                              "bounding faces\n";
    // Success means that everything is closed. Otherwise the closed shells are dropped too, and
    // the caller gets an empty list.
    trash.Append(closedShells);
    closedShells.RemoveAll();
  }
  RemoveAlone(trash);
  return hasClosed ? S_OK : E_FAIL;
}

// Builds a body with one volume bounded by the shells of the boundary body. It fails if the open
// ones can't be closed or if there isn't exactly one outer shell.
ZEOBody* ZEOQDPolySimplifyTools::BuildLogicalVolumicBody(ZEOSoftwareConfiguration* configuration,
                                                         const ZEOBody& partitionBody, const ZEOBody& boundaryBody,
                                                         const ZEOVolumePartitionBodyToolKit& kit) {
  ZEOListPtrZEODomain domains, shells, open, grouped;
  boundaryBody.GetDomains(domains, 2);
  for (ZEODomain* domain : domains) (IsClosedShell(*domain) ? shells : open).Append(domain);
  if (open.Size() > 0 && GroupIntoClosedShells(configuration, open, grouped) < 0) return nullptr;
  shells.Append(grouped);

  ZEOSetOfPtr boundsVoid;
  for (const ZEOCell* volume : partitionBody.GetCells(3)) {
    ZEOListPtrZEOFace faces;
    ZEORawCollint locations;
    kit.GetFacesOfVolume(*ZEOKVXCast<ZEOVolume>(volume), faces, &locations);
    for (int k = 1; k <= faces.Size(); ++k) {
      // Faces that bound a cavity of any volume of the partition mark the shells that bound a
      // cavity of the whole.
      if (locations[k] == ZEOLocationVoid) boundsVoid.Insert(faces[k]);
    }
  }
  const auto isVoid = [&](const ZEODomain& shell) {
    for (ZEOCell* cell : shell.GetOrientedCells()) {
      // One such face is enough to make the shell a void.
      if (boundsVoid.Contains(cell)) return true;
    }
    return false;
  };
  ZEORawCollint locations;
  int nbOuter = 0;
  for (const ZEODomain* shell : shells) {
    // A single shell must be the outer one, whatever its faces say.
    const bool isOuter = shells.Size() == 1 || !isVoid(*shell);
    locations.Append(isOuter ? ZEOLocationOuter : ZEOLocationVoid);
    if (isOuter) ++nbOuter;
  }
  if (nbOuter != 1) {
    // Only the shells made by the grouping are removed. Those that were closed from the start
    // belong to the boundary body.
    RemoveAlone(grouped);
    return nullptr;
  }

  ZEOGeoFactory& factory = *partitionBody.GetContainer();
  ZEOVolume* volume = factory.CreateVolume();
  for (int k = 1; k <= shells.Size(); ++k) volume->AddDomain(*shells[k], locations[k]);
  ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(partitionBody);
  body->AddDomain(*CreateLump(factory, *volume));
  return body;
}
