#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOKVXOutput;

// Follows volumes through a division: tells from which volume of the source body each volume of the image body comes,
// and on which side of the dividing bodies it lies. It reads this from the journal of the division, which may name
// faces alone.
//
//   ZEOQDPolyVolumePartitionJournaling filiation(body, result, journal, configuration);
//   filiation.SetListOfPartitioningBodies(planes);
//   filiation.Compute();
//   for (int i = 1; i <= filiation.GetNbImageVolumes(); ++i) {
//     ZEOVolume* volume = filiation.GetImageVolumeFiliation(i, source);
//     …
//   }
//
// Volumes count from 1. Answers hold as long as both bodies live, and are empty before Compute.
class ZEO_OPERATORS_API ZEOQDPolyVolumePartitionJournaling {
 public:
  ZEOQDPolyVolumePartitionJournaling(ZEOBody& source, ZEOBody& image, ZEOKVXJournalList& journal,
                                     ZEOSoftwareConfiguration* configuration);

  void SetListOfPartitioningBodies(const ZEOListPtrZEOBody& bodies) { _PartitioningBodies = bodies; }
  // Compute also tells the journal what became of the volumes: that those which are gone were deleted; all pieces of a
  // volume in one item, as its subdivision, in place of one creation for each piece.
  void EnableVolumeReportingInJournal(unsigned char deletionReporting, unsigned char groupedSplitReporting);

  HRESULT Compute();

  int GetNbSourceVolumes() const { return static_cast<int>(_Source.volumes.size()); }
  int GetNbImageVolumes() const { return static_cast<int>(_Image.volumes.size()); }
  // Null outside.
  ZEOVolume* GetSourceVolume(int index) const { return _Source.Get(index); }
  ZEOVolume* GetImageVolume(int index) const { return _Image.Get(index); }
  // E_FAIL when it is no source volume.
  HRESULT GetImageVolumesIndexesFromSourceVolume(ZEOVolume& source, ZEORawCollint& indexes) const;

  // These answer the image volume, null outside. The source is null for a volume that comes from none.
  ZEOVolume* GetImageVolumeFiliation(int index, ZEOVolume*& source) const;
  // The volumes next to it, each with the face between them; on request only pieces of the same source.
  ZEOVolume* GetImageVolumeNeighborhood(int index, unsigned char sameSourceOnly, ZEOListPtrZEOFace& faces,
                                        ZEOListPtrZEOCell& neighbours) const;
  // The faces that divide it from pieces of the same source, with the volume behind each. There is one entry for each
  // face of a dividing body from which such a face comes: the number of that body, and the side of it on which the
  // volume lies. Side 1 is where the body's oriented normals point.
  ZEOVolume* GetImageVolumePartitioningInfo(int index, ZEOVolume*& source, ZEOListPtrZEOFace& faces,
                                            ZEORawCollint& partitioningBodies, ZEORawCollint& matterSides,
                                            ZEOListPtrZEOCell* neighbours) const;

  void Dump(ZEOKVXOutput& out) const;

 private:
  // Volumes, faces and bodies are named by their number from 1; 0 is none.
  struct ZEOQDPolyVolumeFaceFiliation {
    ZEOFace* face;
    int positiveVolume = 0;  // where its normal points
    int negativeVolume = 0;
    // Of a face of the image body: from which partitioning bodies it comes, and whether its normal runs as their
    // oriented normals do: 1 or -1.
    ZEORawCollint partitioningBodies = {};
    ZEORawCollint relativeOrientations = {};

    // The only volume that it bounds, 0 for a face between two.
    int GetSingleVolume() const;
    // The one on the other side of the volume.
    int GetOtherVolume(int volume) const;
  };
  struct ZEOQDPolyVolumeFiliation {
    ZEOVolume* volume;
    ZEORawCollint faces = {};   // one for each use
    int source = 0;             // of a volume of the image body
    ZEORawCollint images = {};  // of a volume of the source body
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
