#pragma once

#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOKVXJournalList;
class ZEOQDPolySimplifyTools;
class ZEOVolumePartitionBodyToolKit;

// The volumes of containers that are to stand in the result of a cavity extraction, and which volumes of the partition
// each of them gets. Where several claim one, the lowest priority that is not negative has it; of equal ones that with
// the largest contact around it.
class ZEOQDPolyContainerVolumes {
 public:
  // None gets anything unless there is a priority for each.
  void Set(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities);
  bool AreWanted() const { return _Volumes.Size() > 0; }

  // What a volume of an operand has become, be it one of these or not.
  void AddImages(ZEOCell& volume, const ZEOListPtrZEOCell& images);

  using GetArea = std::function<double(ZEOFace*)>;
  // Settles all claims. Volumes that fill gaps go to a container beside them. Areas that differ by less than the
  // tolerance are equal.
  void ShareOut(const ZEOVolumePartitionBodyToolKit& kit, const ZEOListPtrZEOCell& gapFillingVolumes,
                const GetArea& getArea, double tolerance);
  bool HasClaimsOn(const ZEOCell* volume) const { return FindImage(volume) != nullptr; }
  // All volumes of the partition that come from containers or fill gaps.
  ZEOListPtrZEOCell GetAllImages() const;

  // The results, from what was shared out.
  void MakeResults();
  // Those of one container are to become one. No when each has a single one.
  bool AddToMerge(ZEOQDPolySimplifyTools& tools) const;
  // What merging has made of them; a journal is told.
  void FollowMerging(const ZEOMapOfPtrToPtr& volumeMap, ZEOKVXJournalList* journal);
  void Follow(const std::function<ZEOListPtrZEOCell(ZEOCell&)>& getImages);
  void ForgetAllBut(const ZEOSetOfPtr& volumes);
  // E_FAIL for a volume that was not to be kept.
  HRESULT GetResults(const ZEOVolume* volume, ZEOListPtrZEOVolume& images, ZEOListValZEOBoolean& gapFilled,
                     unsigned char& partial) const;

 private:
  // A container's volume, or one of the partition that comes from such ones. Numbers of links are positions in the
  // other list, from 0.
  struct Link {
    ZEOCell* volume;
    int priority;
    std::vector<int> links;   // all images, or all sources
    std::vector<int> claims;  // the images that it gets, or the sources of the best priority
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
