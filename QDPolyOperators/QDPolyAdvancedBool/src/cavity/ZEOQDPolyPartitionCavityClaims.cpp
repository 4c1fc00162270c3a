// Which container volume gets a volume of the partition that several of them claim.

#include <algorithm>
#include <utility>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartitionCavityEngine.h"

namespace {

bool Contains(const std::vector<int>& numbers, int number) {
  return std::ranges::find(numbers, number) != numbers.end();
}

}  // namespace

// Neighbouring volumes with the same claims, which are settled together.
struct ZEOQDPolyPartitionCavityEngine::SharedVolumeCluster {
  std::vector<int> members;     // image links; empty when another cluster took it in
  std::vector<int> candidates;  // the common claims
  std::vector<double> areas;    // of the contact with what each candidate has around the cluster

  // The area counts for every candidate that the neighbour claims too. With candidates {2, 5}, a
  // neighbour claiming {5, 7} over an area of 3 adds 3 for 5 only.
  void AddContact(const std::vector<int>& claims, double area) {
    for (std::size_t k = 0; k < candidates.size(); ++k) {
      if (Contains(claims, candidates[k])) areas[k] += area;
    }
  }
};

// Returns null for a volume that has no link. The pointer leads into _ImageLinks, so it shouldn't
// be held while links are added.
ZEOQDPolyPartitionCavityEngine::CavityVolumeLink* ZEOQDPolyPartitionCavityEngine::FindImageLink(const ZEOCell* volume) {
  int number = 0;
  return _ImageLinkOfVolume.Locate(volume, number) ? &_ImageLinks[number] : nullptr;
}

// Volumes with most claims first: in each round every one of them loses the claims with the least contact.
void ZEOQDPolyPartitionCavityEngine::ResolveSharedImageVolumes() {
  std::size_t most = 1;
  for (const CavityVolumeLink& link : _ImageLinks) most = std::max(most, link.claims.size());
  // A round leaves its volumes at least one claim but fewer than before. Those that still have
  // several are taken up again in a later round, so none has more than one at the end.
  for (std::size_t count = most; count >= 2; --count) {
    std::vector<int> shared;
    for (int link = 0; link < std::ssize(_ImageLinks); ++link) {
      if (_ImageLinks[link].claims.size() == count) shared.push_back(link);
    }
    ResolveClusters(shared);
  }
  for (int link = 0; link < std::ssize(_ImageLinks); ++link) {
    const std::vector<int>& claims = _ImageLinks[link].claims;
    if (claims.size() == 1) _OperandLinks[claims[0]].claims.push_back(link);
  }
}

void ZEOQDPolyPartitionCavityEngine::ResolveClusters(const std::vector<int>& shared) {
  std::vector<SharedVolumeCluster> clusters;
  std::vector<int> clusterOfLink(_ImageLinks.size(), -1);
  // All clusters are complete before any claim is given up, so that the contacts within a round
  // are measured against the same claims, whatever the order of the volumes.
  for (const int link : shared) GrowCluster(link, clusters, clusterOfLink);
  for (const SharedVolumeCluster& cluster : clusters) {
    if (!cluster.members.empty()) LeaveWeakestClaims(cluster);
  }
}

// Looks only at direct neighbours. Clusters still spread, because neighbours with equal claims are
// in the same round and get their own call. The contacts of a volume are added only in its own
// call, hence just once.
void ZEOQDPolyPartitionCavityEngine::GrowCluster(int link, std::vector<SharedVolumeCluster>& clusters,
                                                 std::vector<int>& clusterOfLink) {
  const std::vector<int>& claims = _ImageLinks[link].claims;
  if (clusterOfLink[link] < 0) {
    clusterOfLink[link] = static_cast<int>(clusters.size());
    clusters.push_back({{link}, claims, std::vector<double>(claims.size())});
  }
  const int own = clusterOfLink[link];
  ZEOListPtrZEOVolume neighbours;
  ZEOListPtrZEOFace faces;
  _Kit->GetNeighbours(static_cast<ZEOVolume&>(*_ImageLinks[link].volume), neighbours, faces);
  for (int rank = 1; rank <= neighbours.Size(); ++rank) {
    int next = 0;
    if (!_ImageLinkOfVolume.Locate(neighbours[rank], next)) continue;
    // Compares element by element, so equal claims are recognised only in the same order.
    if (_ImageLinks[next].claims != claims) {
      clusters[own].AddContact(_ImageLinks[next].claims, GetFaceArea(faces[rank]));
    } else if (clusterOfLink[next] < 0) {
      clusterOfLink[next] = own;
      clusters[own].members.push_back(next);
    } else if (const int other = clusterOfLink[next]; other != own) {
      // Two clusters have met. For a row A, B, C visited as A, C, B, the call for A takes in B;
      // the call for C starts a second cluster, finds B in the first and takes over both A and B.
      for (const int member : clusters[other].members) {
        clusterOfLink[member] = own;
        clusters[own].members.push_back(member);
      }
      for (std::size_t k = 0; k < claims.size(); ++k) clusters[own].areas[k] += clusters[other].areas[k];
      // Emptied rather than erased, as clusterOfLink refers to clusters by index.
      clusters[other].members.clear();
    }
  }
}

// Where all have the same contact the last one leaves.
void ZEOQDPolyPartitionCavityEngine::LeaveWeakestClaims(const SharedVolumeCluster& cluster) {
  const double tolerance = _Tolerance.SquareLargeResolutionForLengthTest();
  const double least = std::ranges::min(cluster.areas);
  std::vector<int> left;
  for (std::size_t k = 0; k < cluster.candidates.size(); ++k) {
    // Several claims can go at once: with a tolerance of 0.01, areas {5, 1, 1} leave only the
    // first candidate.
    if (cluster.areas[k] >= least + tolerance) left.push_back(cluster.candidates[k]);
  }
  // At least one claim remains, as clusters are only formed from volumes with two or more.
  if (left.empty()) left.assign(cluster.candidates.begin(), cluster.candidates.end() - 1);
  for (const int member : cluster.members) _ImageLinks[member].claims = left;
}

// A volume that fills a gap goes to a container volume beside it.
void ZEOQDPolyPartitionCavityEngine::AssignGapFillingVolumes() {
  CaptureCells(_GapFillingVolumes, "PW_GapFillingVolBody", {3, 12, 7});
  std::vector<CavityVolumeLink> gaps;
  for (ZEOCell* volume : _GapFillingVolumes) {
    _SetOfMatterVolumes.Insert(volume);
    ZEOListPtrZEOVolume neighbours;
    ZEOListPtrZEOFace faces;
    _Kit->GetNeighbours(static_cast<ZEOVolume&>(*volume), neighbours, faces);
    CavityVolumeLink gap{volume, -1, {}, {}};
    for (const ZEOVolume* neighbour : neighbours) {
      const CavityVolumeLink* link = FindImageLink(neighbour);
      if (!link) continue;
      // The lowest priority from 0 upwards wins, and a negative one ranks behind all of these.
      // After neighbours with -1, 3 and 1 only the claims of the last remain; another with 1 adds
      // its claims, one with 4 is ignored.
      const bool isBetter = link->priority >= 0 && (gap.priority < 0 || link->priority < gap.priority);
      if (gap.claims.empty() || isBetter) {
        gap.priority = link->priority;
        gap.claims = link->claims;
      } else if (link->priority == gap.priority) {
        gap.claims.insert(gap.claims.end(), link->claims.begin(), link->claims.end());
      }
    }
    std::ranges::sort(gap.claims);
    // Removes only adjacent duplicates, hence the sorting: {4, 2, 4} becomes {2, 4}.
    gap.claims.erase(std::ranges::unique(gap.claims).begin(), gap.claims.end());
    if (gap.claims.size() > 1) ChooseLargestContact(gap, neighbours, faces);
    // A gap without a linked neighbour goes to no container, but it already counts as matter.
    if (!gap.claims.empty()) gaps.push_back(std::move(gap));
  }
  // Only now, so that gaps don't pass claims on to each other.
  for (CavityVolumeLink& gap : gaps) {
    // The index that the link gets when it is appended below. By now exactly one claim is left, so
    // claims[0] is the owner.
    const int number = static_cast<int>(_ImageLinks.size());
    _OperandLinks[gap.claims[0]].claims.push_back(number);
    _ImageLinkOfVolume.Insert(gap.volume, number);
    _ImageLinks.push_back(std::move(gap));
  }
}

void ZEOQDPolyPartitionCavityEngine::ChooseLargestContact(CavityVolumeLink& gap, const ZEOListPtrZEOVolume& neighbours,
                                                          const ZEOListPtrZEOFace& faces) {
  SharedVolumeCluster contact{{}, gap.claims, std::vector<double>(gap.claims.size())};
  for (int rank = 1; rank <= neighbours.Size(); ++rank) {
    const CavityVolumeLink* link = FindImageLink(neighbours[rank]);
    if (link && link->priority == gap.priority) contact.AddContact(link->claims, GetFaceArea(faces[rank]));
  }
  const double tolerance = _Tolerance.SquareLargeResolutionForLengthTest();
  const double largest = std::ranges::max(contact.areas);
  // Contacts within the tolerance of the largest count as equal, and the first one wins. As the
  // claims are sorted, this is the lowest number: claims {2, 4, 7} with areas {1, 3, 3} leave 4.
  const auto first = std::ranges::find_if(contact.areas, [&](double area) { return area > largest - tolerance; });
  gap.claims = {gap.claims[first - contact.areas.begin()]};
}
