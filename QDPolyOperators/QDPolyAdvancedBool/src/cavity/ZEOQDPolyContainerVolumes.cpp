/*
 * Shares out the volumes of a partition among the containers they come from, and keeps each
 * container's list up to date afterwards. Containers and images sit in two lists that refer to
 * each other by position, with maps from cell to position. Set comes first, then AddImages for the
 * volumes, ShareOut to reduce the claims on each image to one, and MakeResults to turn these
 * claims into lists. FollowMerging, Follow and ForgetAllBut change those lists, and GetResults
 * reads them.
 */
#include "ZEOQDPolyContainerVolumes.h"

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

using Containers = ZEOQDPolyContainerVolumes;

// If the numbers of volumes and priorities differ, the map stays empty and AddImages ignores every
// volume, yet AreRequested still returns true for a list that isn't empty.
void Containers::Set(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities) {
  _Volumes = volumes;
  _PriorityOfVolume = {};
  if (priorities.Size() != volumes.Size()) return;
  for (int rank = 1; rank <= volumes.Size(); ++rank) _PriorityOfVolume.Set(volumes[rank], priorities[rank]);
}

void Containers::AddImages(ZEOCell& volume, const ZEOListPtrZEOCell& images) {
  int priority = 0;
  if (!_PriorityOfVolume.Locate(&volume, priority)) return;
  const int container = static_cast<int>(_Containers.size());
  _NumberOfContainer.Insert(&volume, container);
  _Containers.push_back({&volume, priority, {}, {}});
  for (ZEOCell* image : images) LinkImage(container, *image);
}

// An image belongs to its sources with the lowest priority. A negative priority never takes anything from others.
void Containers::LinkImage(int container, ZEOCell& image) {
  const int priority = _Containers[container].priority;
  // Insert returns S_OK only for an image that isn't in the map yet; otherwise the tentative
  // number is replaced by the known one.
  int number = static_cast<int>(_Images.size());
  if (_NumberOfImage.Insert(&image, number) == S_OK) {
    _Images.push_back({&image, priority, {}, {container}});
  } else {
    number = _NumberOfImage.Get(&image);
    Link& link = _Images[number];
    // With priority 5 from container 0, then 2 from containers 1 and 2, the claims go from {0} to
    // {1} and then to {1, 2}. Equal negative priorities share the claim until one from 0 up
    // replaces them.
    const bool isBetter = priority >= 0 && (link.priority < 0 || priority < link.priority);
    if (isBetter) {
      link.priority = priority;
      link.claims.clear();
    }
    if (priority == link.priority) link.claims.push_back(container);
  }
  // Linked even without a claim, so that MakeResults can tell that the container lost this image.
  _Containers[container].links.push_back(number);
  _Images[number].links.push_back(container);
}

const Containers::Link* Containers::FindImage(const ZEOCell* volume) const {
  int number = 0;
  // The address points into the list of images and is valid only until that list grows.
  return _NumberOfImage.Locate(volume, number) ? &_Images[number] : nullptr;
}

ZEOListPtrZEOCell Containers::GetAllImages() const {
  ZEOListPtrZEOCell volumes;
  for (const Link& image : _Images) volumes.Append(image.volume);
  return volumes;
}

// ---------------------------------------------------------------------------------------------------------------------
// Assignment of volumes to containers

namespace {

bool Contains(const std::vector<int>& numbers, int number) {
  return std::ranges::find(numbers, number) != numbers.end();
}

}  // namespace

// Neighbouring volumes with the same claims, which are decided together.
struct Containers::Cluster {
  std::vector<int> members;     // images; empty if another cluster has absorbed this one
  std::vector<int> candidates;  // the common claims
  std::vector<double> areas;    // by candidate: its contact around the cluster

  // Candidates {0, 2} with claims {2, 3} and an area of 4 add 4 to candidate 2 only.
  void AddContact(const std::vector<int>& claims, double area) {
    for (std::size_t k = 0; k < candidates.size(); ++k) {
      if (Contains(claims, candidates[k])) areas[k] += area;
    }
  }
};

// Does the work of one ShareOut call directly on the lists of its owner. It keeps references, so
// it must not outlive the arguments of that call.
class Containers::Settlement {
 public:
  Settlement(Containers& all, const ZEOVolumePartitionBodyToolKit& kit, const GetArea& getArea, double tolerance)
      : _All(all), _Images(all._Images), _Kit(kit), _GetArea(getArea), _Tolerance(tolerance) {}

  // Leaves each volume to one container. Volumes with the most claims come first: in each round, every one of them
  // loses the claims with the least contact.
  void SettleImages() {
    std::size_t most = 1;
    for (const Link& image : _Images) most = std::max(most, image.claims.size());
    // With a positive tolerance, each round takes at least one claim from its images, and a later
    // round finds them by their new count. An image with 3 claims that loses one is handled again
    // in round 2, together with those that had 2 from the start.
    for (std::size_t count = most; count >= 2; --count) {
      std::vector<int> shared;
      for (int image = 0; image < std::ssize(_Images); ++image) {
        if (_Images[image].claims.size() == count) shared.push_back(image);
      }
      SettleClusters(shared);
    }
    for (int image = 0; image < std::ssize(_Images); ++image) {
      const std::vector<int>& claims = _Images[image].claims;
      if (claims.size() == 1) _All._Containers[claims[0]].claims.push_back(image);
    }
  }

  void AssignGaps(const ZEOListPtrZEOCell& volumes) {
    std::vector<Link> gaps;
    for (ZEOCell* volume : volumes) {
      Link gap = ClaimGap(*volume);
      // A gap without an image beside it has no claim and goes to no container.
      if (!gap.claims.empty()) gaps.push_back(std::move(gap));
    }
    // Added only now, so that gaps don't pass on claims to each other.
    for (Link& gap : gaps) {
      const int number = static_cast<int>(_Images.size());
      _All._Containers[gap.claims[0]].claims.push_back(number);
      _All._NumberOfImage.Insert(gap.volume, number);
      _Images.push_back(std::move(gap));
    }
  }

 private:
  struct Neighbours {
    ZEOListPtrZEOVolume volumes;
    ZEOListPtrZEOFace faces;  // between the volume and each neighbour
  };
  Neighbours GetNeighbours(const ZEOCell& volume) const {
    Neighbours neighbours;
    _Kit.GetNeighbours(static_cast<const ZEOVolume&>(volume), neighbours.volumes, neighbours.faces);
    return neighbours;
  }

  void SettleClusters(const std::vector<int>& shared) {
    std::vector<Cluster> clusters;
    std::vector<int> clusterOf(_Images.size(), -1);
    // All clusters are grown before any claim is dropped, because growing compares claims. Changes
    // in between would make the result depend on the order of the images.
    for (const int image : shared) GrowCluster(image, clusters, clusterOf);
    for (const Cluster& cluster : clusters) {
      if (!cluster.members.empty()) DropWeakestClaims(cluster);
    }
  }

  // Puts the image in a cluster and looks at its neighbours: those with the same claims join, the
  // others add their contact. Members that join have the same number of claims, so they are in the
  // same round and their outer contact is counted in their own turn.
  void GrowCluster(int image, std::vector<Cluster>& clusters, std::vector<int>& clusterOf) const {
    const std::vector<int>& claims = _Images[image].claims;
    if (clusterOf[image] < 0) {
      clusterOf[image] = static_cast<int>(clusters.size());
      clusters.push_back({{image}, claims, std::vector<double>(claims.size())});
    }
    const int cluster = clusterOf[image];
    const auto [volumes, faces] = GetNeighbours(*_Images[image].volume);
    for (int rank = 1; rank <= volumes.Size(); ++rank) {
      int next = 0;
      if (!_All._NumberOfImage.Locate(volumes[rank], next)) continue;
      if (_Images[next].claims != claims) {
        clusters[cluster].AddContact(_Images[next].claims, _GetArea(faces[rank]));
      } else if (clusterOf[next] < 0) {
        clusterOf[next] = cluster;
        clusters[cluster].members.push_back(next);
      } else if (const int other = clusterOf[next]; other != cluster) {
        // Two clusters that meet become one: members move, contacts add up, and SettleClusters
        // skips the emptied one. Contacts {1, 0} and {2, 3} give {3, 3}.
        for (const int member : clusters[other].members) {
          clusterOf[member] = cluster;
          clusters[cluster].members.push_back(member);
        }
        for (std::size_t k = 0; k < claims.size(); ++k) clusters[cluster].areas[k] += clusters[other].areas[k];
        clusters[other].members.clear();
      }
    }
  }

  // Drops the claims with the least contact. If all have the same contact, only the last one is dropped.
  void DropWeakestClaims(const Cluster& cluster) {
    // Areas {5, 1, 1} with a tolerance of 0.01 keep only the first candidate, as the limit is
    // 1.01. Areas {3, 3} leave none above it, so the first stays and the last goes. The tolerance
    // has to be positive, or the least area would pass its own test.
    const double least = std::ranges::min(cluster.areas);
    std::vector<int> left;
    for (std::size_t k = 0; k < cluster.candidates.size(); ++k) {
      if (cluster.areas[k] >= least + _Tolerance) left.push_back(cluster.candidates[k]);
    }
    if (left.empty()) left.assign(cluster.candidates.begin(), cluster.candidates.end() - 1);
    for (const int member : cluster.members) _Images[member].claims = left;
  }

  // Returns the volume with a single claim, or with none.
  Link ClaimGap(ZEOCell& volume) const {
    const Neighbours neighbours = GetNeighbours(volume);
    Link gap{&volume, -1, {}, {}};
    for (const ZEOVolume* neighbour : neighbours.volumes) {
      const Link* image = _All.FindImage(neighbour);
      if (!image) continue;
      // Same rule as in LinkImage: neighbours with priorities -1, 3 and 3 first give the claims of
      // the -1, then those of the two others together.
      const bool isBetter = image->priority >= 0 && (gap.priority < 0 || image->priority < gap.priority);
      if (gap.claims.empty() || isBetter) {
        gap.priority = image->priority;
        gap.claims = image->claims;
      } else if (image->priority == gap.priority) {
        gap.claims.insert(gap.claims.end(), image->claims.begin(), image->claims.end());
      }
    }
    // Several neighbours may belong to the same container. Sorting puts equal numbers side by
    // side, which unique needs to remove them.
    std::ranges::sort(gap.claims);
    gap.claims.erase(std::ranges::unique(gap.claims).begin(), gap.claims.end());
    if (gap.claims.size() > 1) gap.claims = {FindLargestContact(gap, neighbours)};
    return gap;
  }

  int FindLargestContact(const Link& gap, const Neighbours& neighbours) const {
    Cluster contact{{}, gap.claims, std::vector<double>(gap.claims.size())};
    for (int rank = 1; rank <= neighbours.volumes.Size(); ++rank) {
      const Link* image = _All.FindImage(neighbours.volumes[rank]);
      if (image && image->priority == gap.priority) contact.AddContact(image->claims, _GetArea(neighbours.faces[rank]));
    }
    const double largest = std::ranges::max(contact.areas);
    // The first within the tolerance wins: areas {4.995, 5} with 0.01 choose the lower container
    // number. A positive tolerance is needed for the largest area itself to pass.
    const auto first = std::ranges::find_if(contact.areas, [&](double area) { return area > largest - _Tolerance; });
    return gap.claims[first - contact.areas.begin()];
  }

  Containers& _All;
  std::vector<Link>& _Images;
  const ZEOVolumePartitionBodyToolKit& _Kit;
  const GetArea& _GetArea;
  const double _Tolerance;
};

void Containers::ShareOut(const ZEOVolumePartitionBodyToolKit& kit, const ZEOListPtrZEOCell& gapFillingVolumes,
                          const GetArea& getArea, double tolerance) {
  if (_Images.empty()) return;
  Settlement settlement(*this, kit, getArea, tolerance);
  // Gaps take over the claims of their neighbours, so the images have to be settled first.
  settlement.SettleImages();
  settlement.AssignGaps(gapFillingVolumes);
}

// ---------------------------------------------------------------------------------------------------------------------
// The results

void Containers::MakeResults() {
  // Appends one result per container in the same order, so that a container's number also finds
  // its result. A second call would append them again.
  for (const Link& container : _Containers) {
    Results& results = _Results.emplace_back();
    ZEOSetOfPtr claimed;
    for (const int image : container.claims) {
      results.volumes.Append(_Images[image].volume);
      // Only gaps have no links, as LinkImage gives each of its images at least one.
      results.gapFilled.Append(_Images[image].links.empty());
      claimed.Insert(_Images[image].volume);
    }
    for (const int image : container.links) results.partial |= !claimed.Contains(_Images[image].volume);
  }
}

bool Containers::AddToMerge(ZEOQDPolySimplifyTools& tools) const {
  bool isAny = false;
  for (const Results& results : _Results) {
    if (results.volumes.Size() < 2) continue;
    tools.AddListOfVolumesToMerge(results.volumes);
    isAny = true;
  }
  return isAny;
}

void Containers::FollowMerging(const ZEOMapOfPtrToPtr& volumeMap, ZEOKVXJournalList* journal) {
  for (std::size_t container = 0; container < _Results.size(); ++container) {
    const Results old = std::move(_Results[container]);
    Results& results = _Results[container] = {old.partial, {}, {}};
    ZEOListPtrZEOGeometry merged;
    for (int rank = 1; rank <= old.volumes.Size(); ++rank) {
      ZEOCell* volume = old.volumes[rank];
      // Locate overwrites the volume if the map has an entry for it; otherwise the volume stays
      // and isn't reported.
      if (volumeMap.Locate(volume, volume) && volume != old.volumes[rank]) merged.AppendOnce(volume);
      if (results.volumes.AppendOnce(volume)) results.gapFilled.Append(0);
      // If a normal volume and a gap merge into one, their flags {0, 1} become a single 1.
      results.gapFilled[results.volumes.Locate(volume)] |= old.gapFilled[rank];
    }
    if (journal && merged.Size() > 0) {
      journal->Report(ZEOKVXJournal::Modification, {_Containers[container].volume}, merged);
    }
  }
}

// Replaces each volume by all its images, which inherit its flag. A volume without images drops
// out, and `partial` stays as it was.
void Containers::Follow(const std::function<ZEOListPtrZEOCell(ZEOCell&)>& getImages) {
  for (Results& results : _Results) {
    const Results old = std::move(results);
    results = {old.partial, {}, {}};
    for (int rank = 1; rank <= old.volumes.Size(); ++rank) {
      for (ZEOCell* image : getImages(*old.volumes[rank])) {
        results.volumes.Append(image);
        results.gapFilled.Append(old.gapFilled[rank]);
      }
    }
  }
}

void Containers::ForgetAllBut(const ZEOSetOfPtr& volumes) {
  for (Results& results : _Results) {
    // Runs backwards, since removing an entry moves up those behind it. Both lists lose the same
    // rank and so stay parallel.
    for (int rank = results.volumes.Size(); rank > 0; --rank) {
      if (volumes.Contains(results.volumes[rank])) continue;
      results.volumes.RemoveAt(rank);
      results.gapFilled.RemoveAt(rank);
      results.partial = true;
    }
  }
}

HRESULT Containers::GetResults(const ZEOVolume* volume, ZEOListPtrZEOVolume& images, ZEOListValZEOBoolean& gapFilled,
                               unsigned char& partial) const {
  // Cleared before the lookup, so that nothing old is left in them after E_FAIL.
  images.RemoveAll();
  gapFilled.RemoveAll();
  partial = 0;
  int container = 0;
  if (!_NumberOfContainer.Locate(volume, container)) return E_FAIL;
  // Before MakeResults has run, a known container gives S_OK with empty lists.
  if (container >= std::ssize(_Results)) return S_OK;
  const Results& results = _Results[container];
  for (ZEOCell* image : results.volumes) images.Append(static_cast<ZEOVolume*>(image));
  gapFilled = results.gapFilled;
  partial = results.partial;
  return S_OK;
}
