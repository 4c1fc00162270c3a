#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOKVXOutput;

// Follows volumes through a division: finds the volume of the source body from which each volume of the image body
// comes, and on which side of the dividing bodies it lies. This information is taken from the journal of the division,
// which may name faces only.
//
//   ZEOQDPolyVolumePartitionJournaling filiation(body, result, journal, configuration);
//   filiation.SetListOfPartitioningBodies(planes);
//   filiation.Compute();
//   for (int i = 1; i <= filiation.GetNbImageVolumes(); ++i) {
//     ZEOVolume* volume = filiation.GetImageVolumeFiliation(i, source);
//     …
//   }
//
// Volumes are numbered from 1. The results are valid as long as both bodies exist, and empty before Compute.
class ZEO_OPERATORS_API ZEOQDPolyVolumePartitionJournaling {
 public:
  ZEOQDPolyVolumePartitionJournaling(ZEOBody& source, ZEOBody& image, ZEOKVXJournalList& journal,
                                     ZEOSoftwareConfiguration* configuration);

  void SetListOfPartitioningBodies(const ZEOListPtrZEOBody& bodies) { _PartitioningBodies = bodies; }
  // Makes Compute report volumes in the journal: lost ones as deleted, and all pieces of a volume in one item, as its
  // subdivision, in place of one creation for each piece.
  void EnableVolumeReportingInJournal(unsigned char deletionReporting, unsigned char groupedSplitReporting);

  HRESULT Compute();

  int GetNbSourceVolumes() const { return static_cast<int>(_Source.volumes.size()); }
  int GetNbImageVolumes() const { return static_cast<int>(_Image.volumes.size()); }
  // These return null for an index outside the range.
  ZEOVolume* GetSourceVolume(int index) const { return _Source.Get(index); }
  ZEOVolume* GetImageVolume(int index) const { return _Image.Get(index); }
  // Returns E_FAIL if it isn't a source volume.
  HRESULT GetImageVolumesIndexesFromSourceVolume(ZEOVolume& source, ZEORawCollint& indexes) const;

  // These return the image volume, or null for an index outside the range. `source` is null for a volume that comes
  // from none.
  ZEOVolume* GetImageVolumeFiliation(int index, ZEOVolume*& source) const;
  // Lists the neighbours of the volume, each with the face in between. With `sameSourceOnly`, these are only pieces of
  // the same source.
  ZEOVolume* GetImageVolumeNeighborhood(int index, unsigned char sameSourceOnly, ZEOListPtrZEOFace& faces,
                                        ZEOListPtrZEOCell& neighbours) const;
  // Lists the faces that divide the volume from pieces of the same source, with the volume behind each. There is one
  // entry for each face of a dividing body from which such a face comes: the number of that body, and the side of it on
  // which the volume lies. Side 1 is the one to which the body's oriented normals point.
  ZEOVolume* GetImageVolumePartitioningInfo(int index, ZEOVolume*& source, ZEOListPtrZEOFace& faces,
                                            ZEORawCollint& partitioningBodies, ZEORawCollint& matterSides,
                                            ZEOListPtrZEOCell* neighbours) const;

  void Dump(ZEOKVXOutput& out) const;

 private:
  // Volumes, faces and bodies are given by their number from 1; 0 is none.
  struct ZEOQDPolyVolumeFaceFiliation {
    ZEOFace* face;
    int positiveVolume = 0;  // the side to which its normal points
    int negativeVolume = 0;
    // For a face of the image body: the partitioning bodies from which it comes, and whether its normal points in the
    // direction of their oriented normals (1) or against it (-1).
    ZEORawCollint partitioningBodies = {};
    ZEORawCollint relativeOrientations = {};

    // Returns the only volume that the face bounds, or 0 if it lies between two.
    int GetSingleVolume() const;
    // Returns the volume on the other side of the face.
    int GetOtherVolume(int volume) const;
  };
  struct ZEOQDPolyVolumeFiliation {
    ZEOVolume* volume;
    ZEORawCollint faces = {};   // one for each use
    int source = 0;             // for a volume of the image body: the number of its source
    ZEORawCollint images = {};  // for a volume of the source body: the numbers of its images
  };
  // The volumes of a body with their faces.
  struct Volumes {
    explicit Volumes(const ZEOBody& body);
    Volumes() = default;

    const ZEOQDPolyVolumeFaceFiliation* FindFace(const ZEOGeometry* face) const;
    ZEOVolume* Get(int number) const;

    std::vector<ZEOQDPolyVolumeFiliation> volumes;
    std::vector<ZEOQDPolyVolumeFaceFiliation> faces;
    ZEOMapOfPtrToInt numberOfVolume, numberOfFace;
  };
  void ComputeImageVolumesFiliation();
  void FollowVolumes();
  void FollowFaces();
  void FollowNeighbours();
  int FindSourceOfNeighbour(const ZEOQDPolyVolumeFaceFiliation& face, int source) const;
  void SetSource(int image, int source);
  void UpdateJournal();
  void ComputePartitioningInformation();

  ZEOBody& _SourceBody;
  ZEOBody& _ImageBody;
  ZEOKVXJournalList& _Journal;
  const ZEORef<ZEOSoftwareConfiguration> _Configuration;
  ZEOListPtrZEOBody _PartitioningBodies;
  bool _ReportsVolumes = false;
  bool _ReportsDeletions = false;
  bool _GroupsSplits = false;

  Volumes _Source, _Image;
  std::vector<int> _Followed;  // volumes of the image body in the order in which their sources were found
};
