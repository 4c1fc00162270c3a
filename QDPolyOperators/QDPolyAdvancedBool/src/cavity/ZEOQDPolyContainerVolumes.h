#pragma once

#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOKVXJournalList;
class ZEOQDPolySimplifyTools;
class ZEOVolumePartitionBodyToolKit;

// The volumes of containers that have to be in the result of a cavity extraction, and the volumes of the partition that
// each of them gets. If several containers claim a volume, it goes to the one with the lowest priority that isn't
// negative. Among equal priorities, the container with the largest contact around the volume gets it.
class ZEOQDPolyContainerVolumes {
 public:
  // No container gets anything unless there is a priority for each.
  void Set(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities);
  bool AreRequested() const { return _Volumes.Size() > 0; }

  // Sets what a volume of an operand has become. Volumes that needn't be kept are ignored.
  void AddImages(ZEOCell& volume, const ZEOListPtrZEOCell& images);

  using GetArea = std::function<double(ZEOFace*)>;
  // Decides all claims. Volumes that fill gaps go to a container beside them. Areas that differ by less than the
  // tolerance count as equal.
  void ShareOut(const ZEOVolumePartitionBodyToolKit& kit, const ZEOListPtrZEOCell& gapFillingVolumes,
                const GetArea& getArea, double tolerance);
  bool HasClaimsOn(const ZEOCell* volume) const { return FindImage(volume) != nullptr; }
  // Returns all volumes of the partition that come from containers or fill gaps.
  ZEOListPtrZEOCell GetAllImages() const;

  // Makes the results from the decided claims.
  void MakeResults();
  // Lists the volumes of each container, so that they are merged. Returns false if each container has a single one.
  bool AddToMerge(ZEOQDPolySimplifyTools& tools) const;
  // Replaces merged volumes in the results, and reports them if there is a journal.
  void FollowMerging(const ZEOMapOfPtrToPtr& volumeMap, ZEOKVXJournalList* journal);
  void Follow(const std::function<ZEOListPtrZEOCell(ZEOCell&)>& getImages);
  void ForgetAllBut(const ZEOSetOfPtr& volumes);
  // Returns E_FAIL for a volume that wasn't to be kept.
  HRESULT GetResults(const ZEOVolume* volume, ZEOListPtrZEOVolume& images, ZEOListValZEOBoolean& gapFilled,
                     unsigned char& partial) const;

 private:
  // A container's volume, or a volume of the partition that comes from containers. `links` and `claims` hold positions
  // in the list of the other kind, from 0.
  struct Link {
    ZEOCell* volume;
    int priority;
    std::vector<int> links;   // all images, or all sources
    std::vector<int> claims;  // the images that it gets, or the sources with the best priority
  };
  struct Results {
    bool partial = false;  // another container got a part
    ZEOListPtrZEOCell volumes;
    ZEOListValZEOBoolean gapFilled;
  };
  struct Cluster;
  class Settlement;

  void LinkImage(int container, ZEOCell& image);
  const Link* FindImage(const ZEOCell* volume) const;

  ZEOListPtrZEOVolume _Volumes;
  ZEOMapOfPtrToInt _PriorityOfVolume;
  std::vector<Link> _Containers, _Images;
  ZEOMapOfPtrToInt _NumberOfContainer, _NumberOfImage;  // from 0
  std::vector<Results> _Results;                        // by container
};
