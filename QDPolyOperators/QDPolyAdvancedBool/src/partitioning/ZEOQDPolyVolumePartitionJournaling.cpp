/*
 * Finds out from which source volume each volume of a partitioned body comes, and on which side of
 * the partitioning bodies it lies. Both bodies are first indexed into tables of volumes and faces,
 * where numbers count from 1 and 0 means none. Compute then determines the sources from the
 * journal, the skin and the neighbours, in this order, and after that the partitioning bodies at
 * faces between volumes of the same source. If asked to, it also adds the volumes to the journal.
 * The queries and the dump only read the tables, so they need a preceding Compute.
 */
#include "QDPolyAdvancedBool/ZEOQDPolyVolumePartitionJournaling.h"

#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDividingCells.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "framework/ZEOQDPolyDump.h"

using Journaling = ZEOQDPolyVolumePartitionJournaling;

Journaling::ZEOQDPolyVolumePartitionJournaling(ZEOBody& source, ZEOBody& image, ZEOKVXJournalList& journal,
                                               ZEOSoftwareConfiguration* configuration)
    : _SourceBody(source),
      _ImageBody(image),
      _Journal(journal),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

// Has to be called before Compute, which is where the journal is updated.
void Journaling::EnableVolumeReportingInJournal(unsigned char deletionReporting, unsigned char groupedSplitReporting) {
  _ReportsVolumes = true;
  _ReportsDeletions = deletionReporting;
  _GroupsSplits = groupedSplitReporting;
}

// ---------------------------------------------------------------------------------------------------------------------
// The computation

HRESULT Journaling::Compute() {
  _Source = Volumes(_SourceBody);
  _Image = Volumes(_ImageBody);
  // The sources are read from the journal before UpdateJournal adds volumes to it. The
  // partitioning information comes last because it compares the sources of the two volumes at a
  // face.
  ComputeImageVolumesFiliation();
  if (_ReportsVolumes) UpdateJournal();
  ComputePartitioningInformation();
  return S_OK;
}

Journaling::Volumes::Volumes(const ZEOBody& body) {
  for (const ZEODomain* lump : body.GetDomains(3)) {
    for (const auto& [volume, unused] : lump->GetOrientedCells<ZEOVolume>()) {
      // The reference is good only within this pass, as adding the next volume may move the
      // elements of the vector.
      ZEOQDPolyVolumeFiliation& filiation = volumes.emplace_back(ZEOQDPolyVolumeFiliation{volume});
      const int number = static_cast<int>(volumes.size());
      numberOfVolume.Insert(volume, number);
      for (const auto& [shell, location] : volume->GetLocatedDomains()) {
        for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
          // A face between two volumes is met twice but gets one entry, and the second visit fills
          // the other side. Orientation 1 in volume 1 and -1 in volume 2 give `positiveVolume` 1
          // and `negativeVolume` 2. A face on the skin keeps 0 on one side.
          if (numberOfFace.Insert(face, static_cast<int>(faces.size()) + 1) == S_OK) {
            faces.push_back(ZEOQDPolyVolumeFaceFiliation{face});
          }
          filiation.faces.Append(numberOfFace.Get(face));
          ZEOQDPolyVolumeFaceFiliation& use = faces[filiation.faces.Last() - 1];
          // A face that lies inside a volume has this volume on both sides, whatever its
          // orientation.
          if (orientation == 1 || location == ZEOLocationInside) use.positiveVolume = number;
          if (orientation == -1 || location == ZEOLocationInside) use.negativeVolume = number;
        }
      }
    }
  }
}

ZEOVolume* Journaling::Volumes::Get(int number) const {
  // The number 0 of a missing source or neighbour gives null, as does a number beyond the end.
  return number >= 1 && number <= std::ssize(volumes) ? volumes[number - 1].volume : nullptr;
}

const Journaling::ZEOQDPolyVolumeFaceFiliation* Journaling::Volumes::FindFace(const ZEOGeometry* face) const {
  // The journal may name geometry that isn't a face of this body. The map gives 0 for it.
  const int number = numberOfFace.Get(face);
  return number == 0 ? nullptr : &faces[number - 1];
}

int Journaling::ZEOQDPolyVolumeFaceFiliation::GetSingleVolume() const {
  // With volumes (3, 0), (0, 3) or (3, 3) on the two sides, this gives 3. With (3, 5) it gives 0,
  // as such a face doesn't single out a volume.
  if (positiveVolume == 0 || positiveVolume == negativeVolume) return negativeVolume;
  return negativeVolume == 0 ? positiveVolume : 0;
}

int Journaling::ZEOQDPolyVolumeFaceFiliation::GetOtherVolume(int volume) const {
  // Seen from volume 3, a face with (3, 5) leads to 5, one with (3, 3) back to 3, and one with (3,
  // 0) to 0. A volume that isn't at the face gives 0 as well.
  if (positiveVolume == volume) return negativeVolume;
  return negativeVolume == volume ? positiveVolume : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources of the volumes

namespace {

// Returns the cells from which a cell comes, or the cell itself if the journal names none.
ZEOListPtrZEOGeometry GetOrigins(const ZEOKVXJournalList& journal, const ZEOCell& cell) {
  return journal.GetFirsts(cell, ZEOKVXJournal::ItselfWithoutOrigin);
}

}  // namespace

// Finds the source of each volume. The journal may name it. Otherwise the skin determines it, as a face comes from a
// face of the same volume. Volumes without such a face lie next to others: behind a new face, they come from the same
// volume as their neighbour.
void Journaling::ComputeImageVolumesFiliation() {
  // The most direct evidence comes first, and the later passes leave volumes alone that have a
  // source. The last pass starts from the volumes in `_Followed`, so it finds nothing unless the
  // others have filled it.
  _Followed.clear();
  FollowVolumes();
  FollowFaces();
  FollowNeighbours();
}

void Journaling::SetSource(int image, int source) {
  // Links both directions and queues the volume for FollowNeighbours. An image must come here only
  // once, or it would appear twice among the images of its source. FollowVolumes visits each
  // volume once, and the other two passes first test for a source of 0.
  _Image.volumes[image - 1].source = source;
  _Source.volumes[source - 1].images.Append(image);
  _Followed.push_back(image);
}

void Journaling::FollowVolumes() {
  for (int image = 1; image <= GetNbImageVolumes(); ++image) {
    const ZEOListPtrZEOGeometry origins = GetOrigins(_Journal, *GetImageVolume(image));
    // Several origins don't name a single source, and an origin outside the source body gives 0.
    // Such volumes are left to the next passes.
    const int source = origins.Size() == 1 ? _Source.numberOfVolume.Get(origins[1]) : 0;
    if (source != 0) SetSource(image, source);
  }
}

void Journaling::FollowFaces() {
  for (const ZEOQDPolyVolumeFaceFiliation& face : _Image.faces) {
    const int image = face.GetSingleVolume();
    if (image == 0 || _Image.volumes[image - 1].source != 0) continue;
    const ZEOListPtrZEOGeometry origins = GetOrigins(_Journal, *face.face);
    const ZEOQDPolyVolumeFaceFiliation* origin = origins.Size() == 1 ? _Source.FindFace(origins[1]) : nullptr;
    // A source face between two volumes doesn't tell from which of them the image comes, so the
    // image waits for another face or for its neighbours.
    if (origin && origin->GetSingleVolume() != 0) SetSource(image, origin->GetSingleVolume());
  }
}

void Journaling::FollowNeighbours() {
  // `_Followed` is a queue that grows while it is worked through: SetSource appends a neighbour,
  // whose own neighbours are tried later. An index is used because growth may invalidate
  // iterators. The loop ends early once all volumes have a source. Volumes that can't be reached
  // keep source 0.
  for (std::size_t next = 0; next < _Followed.size() && _Followed.size() < _Image.volumes.size(); ++next) {
    const int image = _Followed[next];
    const ZEOQDPolyVolumeFiliation& volume = _Image.volumes[image - 1];
    for (const int number : volume.faces) {
      const ZEOQDPolyVolumeFaceFiliation& face = _Image.faces[number - 1];
      const int neighbour = face.GetOtherVolume(image);
      if (neighbour == 0 || _Image.volumes[neighbour - 1].source != 0) continue;
      const int source = FindSourceOfNeighbour(face, volume.source);
      if (source != 0) SetSource(neighbour, source);
    }
  }
}

// Returns the source of the volume behind a face, given the source of the volume in front of it. Returns 0 if the face
// comes from faces that contradict each other: another neighbour may determine the source.
int Journaling::FindSourceOfNeighbour(const ZEOQDPolyVolumeFaceFiliation& face, int source) const {
  int found = 0;
  for (const ZEOGeometry* geometry : GetOrigins(_Journal, *face.face)) {
    const ZEOQDPolyVolumeFaceFiliation* origin = _Source.FindFace(geometry);
    const int behind = origin ? origin->GetOtherVolume(source) : 0;
    // Suppose the volume in front comes from source 1. An old face between 1 and 2 gives 2. A new
    // face or one on the old skin has nothing behind it, so the result stays 1.
    if (behind == 0 || behind == found) continue;
    // Two different volumes behind the face decide only if one of them is the source itself. If a
    // face inside volume 1 coincides with one between 1 and 2, the result is 1. With 2 and 3
    // behind it, the result is 0.
    if (found != 0) return found == source || behind == source ? source : 0;
    found = behind;
  }
  return found != 0 ? found : source;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sides of the partitioning bodies

namespace {

// Returns whether the normal of a face points in the direction of the oriented normals of the body from which it comes
// (1) or against it (-1). If both are perpendicular, this can't be determined, and the faces count as having the same
// orientation.
int ComputeRelativeOrientation(ZEOQDPolyDividingCells& dividing, const ZEOQDPolyDividingCells::Cell& origin,
                               const ZEOFace& face) {
  constexpr double HalfDegree = std::numbers::pi / 360;
  ZEOMathPoint point;
  ZEOMathDirection normal;
  // Without a point and a normal there is nothing to compare, so the face is treated as in the
  // perpendicular case.
  if (ZEOTopMathEvalToolKit(ZEOTolerance(), nullptr).EvalPointAndNormalInFace(face, point, normal) < 0) {
    return origin.orientation;
  }
  // The slope is 90 degrees minus the angle between the normals. An angle of 60 degrees gives 30
  // and thus 1, and 120 gives -30 and thus -1. At 90.3 degrees the slope of -0.3 is within half a
  // degree of zero, too little for its sign to count.
  const double slope = std::numbers::pi / 2 - normal.GetAngleTo(dividing.GetNormalInside(origin, point));
  return std::abs(slope) <= HalfDegree ? origin.orientation : slope > 0 ? 1 : -1;
}

}  // namespace

void Journaling::ComputePartitioningInformation() {
  ZEOQDPolyDividingCells dividing(_PartitioningBodies);
  for (ZEOQDPolyVolumeFaceFiliation& face : _Image.faces) {
    // A face separates volumes only if it has a different one on each side. Faces on the skin or
    // inside one volume are passed over.
    if (face.positiveVolume == 0 || face.negativeVolume == 0 || face.positiveVolume == face.negativeVolume) continue;
    const int source = _Image.volumes[face.positiveVolume - 1].source;
    // A face between volumes of different sources isn't attributed to a partitioning body, even if
    // one lies on it, because it doesn't divide a source volume.
    if (source == 0 || source != _Image.volumes[face.negativeVolume - 1].source) continue;
    for (const ZEOGeometry* geometry : GetOrigins(_Journal, *face.face)) {
      const ZEOQDPolyDividingCells::Cell* origin = dividing.Find(geometry);
      // Origins that don't belong to a partitioning body, or aren't faces, are skipped. If several
      // bodies coincide, the face gets several entries, in two lists that grow in step.
      if (!origin || origin->cell->GetDimension() != 2) continue;
      face.partitioningBodies.Append(origin->body);
      face.relativeOrientations.Append(ComputeRelativeOrientation(dividing, *origin, *face.face));
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

HRESULT Journaling::GetImageVolumesIndexesFromSourceVolume(ZEOVolume& source, ZEORawCollint& indexes) const {
  // Emptied before the test, so that an unknown volume leaves no old indexes behind.
  indexes.RemoveAll();
  const int number = _Source.numberOfVolume.Get(&source);
  if (number == 0) return E_FAIL;
  indexes = _Source.volumes[number - 1].images;
  return S_OK;
}

ZEOVolume* Journaling::GetImageVolumeFiliation(int index, ZEOVolume*& source) const {
  ZEOVolume* volume = GetImageVolume(index);
  // An index out of range gives a null volume, and the table isn't accessed.
  source = volume ? GetSourceVolume(_Image.volumes[index - 1].source) : nullptr;
  return volume;
}

ZEOVolume* Journaling::GetImageVolumeNeighborhood(int index, unsigned char sameSourceOnly, ZEOListPtrZEOFace& faces,
                                                  ZEOListPtrZEOCell& neighbours) const {
  faces.RemoveAll();
  neighbours.RemoveAll();
  ZEOVolume* volume = GetImageVolume(index);
  if (!volume) return nullptr;
  const ZEOQDPolyVolumeFiliation& record = _Image.volumes[index - 1];
  for (const int number : record.faces) {
    const ZEOQDPolyVolumeFaceFiliation& face = _Image.faces[number - 1];
    const int neighbour = face.GetOtherVolume(index);
    if (neighbour == 0 || neighbour == index) continue;
    // Two volumes without a source count as having the same one, as both hold 0.
    if (sameSourceOnly && _Image.volumes[neighbour - 1].source != record.source) continue;
    // A neighbour is listed once per common face, which keeps `faces` and `neighbours` parallel.
    faces.Append(face.face);
    neighbours.Append(GetImageVolume(neighbour));
  }
  return volume;
}

ZEOVolume* Journaling::GetImageVolumePartitioningInfo(int index, ZEOVolume*& source, ZEOListPtrZEOFace& faces,
                                                      ZEORawCollint& partitioningBodies, ZEORawCollint& matterSides,
                                                      ZEOListPtrZEOCell* neighbours) const {
  faces.RemoveAll();
  partitioningBodies.RemoveAll();
  matterSides.RemoveAll();
  if (neighbours) neighbours->RemoveAll();
  ZEOVolume* volume = GetImageVolumeFiliation(index, source);
  if (!volume) return nullptr;
  for (const int number : _Image.volumes[index - 1].faces) {
    const ZEOQDPolyVolumeFaceFiliation& face = _Image.faces[number - 1];
    // The relative orientation applies to the volume on the positive side and is reversed for the
    // other one. With orientation -1, the volume on the positive side gets -1 and the one on the
    // negative side gets -1 * -1 = 1.
    const int side = face.positiveVolume == index ? 1 : -1;
    for (int i = 1; i <= face.partitioningBodies.Size(); ++i) {
      // A face appears once per body on it, with its entries in a row.
      // ComputeResultVolumesFiliation derives the number of bodies on a face from this, so the
      // entries must stay together.
      faces.Append(face.face);
      partitioningBodies.Append(face.partitioningBodies[i]);
      matterSides.Append(side * face.relativeOrientations[i]);
      if (neighbours) neighbours->Append(GetImageVolume(face.GetOtherVolume(index)));
    }
  }
  return volume;
}

// ---------------------------------------------------------------------------------------------------------------------
// Journal and dump

void Journaling::UpdateJournal() {
  // Single images are reported as changes of the source if splits are grouped, otherwise as new
  // volumes.
  const int type = _GroupsSplits ? ZEOKVXJournal::Modification : ZEOKVXJournal::Creation;
  ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOListPtrZEOGeometry deleted;
  for (const ZEOQDPolyVolumeFiliation& volume : _Source.volumes) {
    ZEOVolume* source = volume.volume;
    ZEOListPtrZEOGeometry images;
    for (const int image : volume.images) images.Append(GetImageVolume(image));
    // An unchanged volume is the same object in both bodies. It isn't reported as deleted, and its
    // keeping is reported only if deletions aren't.
    if (images.Size() == 1 && images[1] == source) {
      if (!_ReportsDeletions) journal->ReportKeeping(source);
      continue;
    }
    if (images.Size() > 1 && _GroupsSplits) {
      journal->Report(ZEOKVXJournal::Subdivision, {source}, images);
    } else {
      for (ZEOGeometry* image : images) journal->Report(type, {source}, {image});
    }
    // With three images, a grouped split gives one subdivision and no deletion. An ungrouped one
    // gives three creations and, if asked for, the deletion of the source. A source without images
    // counts as deleted in both modes.
    if (_ReportsDeletions && (images.Size() == 0 || !_GroupsSplits)) deleted.Append(source);
  }
  if (deleted.Size() > 0) journal->ReportDeletion(deleted);
  for (const ZEOQDPolyVolumeFiliation& image : _Image.volumes) {
    // A volume whose source wasn't found still enters the journal, as a creation without origin.
    if (image.source == 0) journal->ReportCreation({}, image.volume);
  }
  // The entries are collected in a list of their own and inserted in one step. Detach gives up the
  // reference held here, so the list isn't released when this function ends.
  _Journal.InsertJournal(journal.Detach());
}

void Journaling::Dump(ZEOKVXOutput& out) const {
  out << "\n# -------------------------------------------------------\n"
      << "#  start   ZEOQDPolyVolumePartitionJournaling::Dump      \n\n"
      << " source Partition Body = " << ZEOQDPolyNameAndTag{&_SourceBody} << " containing " << GetNbSourceVolumes()
      << " volumes\n";
  for (int i = 1; i <= GetNbSourceVolumes(); ++i) {
    const ZEORawCollint& images = _Source.volumes[i - 1].images;
    out << "     - source volume [" << kvxsetw(3) << i << "] = " << ZEOQDPolyNameAndTag{GetSourceVolume(i)};
    if (images.Size() == 0) {
      out << " without any image volume\n";
      continue;
    }
    out << " with " << images.Size() << " image volumes = { ";
    for (int k = 1; k <= images.Size(); ++k) {
      out << (k > 1 ? ", " : "") << ZEOQDPolyNameAndTag{GetImageVolume(images[k])};
    }
    out << " }\n";
  }

  const int nbBodies = _PartitioningBodies.Size();
  if (nbBodies == 0) {
    out << "\n without partitioning body = { ";
  } else {
    out << "\n with " << nbBodies << (nbBodies == 1 ? " partitioning body = { " : " partitioning bodies = { ");
    for (int i = 1; i <= nbBodies; ++i) out << (i > 1 ? ", " : "") << ZEOQDPolyNameAndTag{_PartitioningBodies[i]};
    out << " }";
  }

  out << "\n\n image Partition Body = " << ZEOQDPolyNameAndTag{&_ImageBody} << " containing " << GetNbImageVolumes()
      << " volumes\n";
  for (int i = 1; i <= GetNbImageVolumes(); ++i) {
    ZEOVolume* source = nullptr;
    ZEOListPtrZEOFace faces;
    ZEORawCollint bodies, sides;
    // The call fills `source` and the lists while this statement prints, so they are read only in
    // the statements after it.
    out << "     - image volume [" << kvxsetw(3) << i
        << "] = " << ZEOQDPolyNameAndTag{GetImageVolumePartitioningInfo(i, source, faces, bodies, sides, nullptr)};
    if (source) {
      out << " with 1 source volume = " << ZEOQDPolyNameAndTag{source};
    } else {
      out << " without any source volume\n";
    }
    if (faces.Size() == 0) {
      out << "\n";
      continue;
    }
    // The number counts pairs of face and body: a face on which two bodies lie counts as two and
    // is printed twice.
    out << " cut by " << faces.Size() << " partitioning faces :\n";
    for (int k = 1; k <= faces.Size(); ++k) {
      // The three lists are parallel, and `bodies[k]` is a position in `_PartitioningBodies`,
      // counted from 1.
      out << "             image face [" << k << "] = " << ZEOQDPolyNameAndTag{faces[k]} << " from partitioning Body "
          << bodies[k] << " = " << ZEOQDPolyNameAndTag{_PartitioningBodies[bodies[k]]}
          << (sides[k] > 0 ? " with POSITIVE Matter side\n" : " with NEGATIVE Matter side\n");
    }
  }
  out << "\n#  end   ZEOQDPolyVolumePartitionJournaling::Dump      \n"
      << "# -------------------------------------------------------\n\n";
}
