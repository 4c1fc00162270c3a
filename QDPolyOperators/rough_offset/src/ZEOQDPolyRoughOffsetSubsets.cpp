// Determines which domains are offset together, on which grid, and which distances that allows.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "RoughOffsetCapture.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRoughOffsetTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyDistanceBodyBody.h"

using Ext = ZEOQDPolyRoughOffsetTopExt;

namespace {

// The longest side counts, because a grid has the same number of voxels in each direction. A box
// of 3 x 5 x 2 gives 5.
double GetExtent(const ZEOMathBox& box) { return std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)}); }

ZEOMathBox GetBox(const ZEODomain& domain) {
  ZEOMathBox box;
  domain.GetBoundingBox(box);
  return box;
}

}  // namespace

// Half the diagonal of a voxel, about 0.87 times its size, plus a margin that is proportional to
// the size, too.
double Ext::GetDeviation(double voxelSize) { return (std::sqrt(3.0) / 2 + Margin) * voxelSize; }

// The grid has to hold the box and the offset on both sides: an extent of 80 and a distance of 10
// make 100, shared among the usable voxels. It fits if the distance spans at least MinVoxels of
// them; if not, `voxelSize` is 0.
HRESULT Ext::ComputeVoxelSize(const ZEOMathBox& box, int depth, double offset, double& voxelSize) {
  const double size = (2 * std::abs(offset) + GetExtent(box)) / (std::ldexp(1.0, depth) - GridBorder);
  const bool fits = MinVoxels * size <= std::abs(offset);
  voxelSize = fits ? size : 0;
  return fits ? S_OK : E_FAIL;
}

// Takes the first depth from `startDepth` on whose voxels are small enough for the distance. After
// a failure, `depth` is beyond the last one tried and mustn't be used.
HRESULT Ext::ComputeDepthAndVoxelSize(const ZEOMathBox& box, int startDepth, double& voxelSize, int& depth) const {
  for (depth = startDepth; depth <= GetMaxDepth(); ++depth) {
    if (ComputeVoxelSize(box, depth, options.offset, voxelSize) == S_OK) return S_OK;
  }
  return E_FAIL;
}

// Returns 0 and leaves `box` as it was if no domain has an extent above 0.
double Ext::GetLargestDomainBox(ZEOMathBox& box) const {
  double largest = 0;
  for (const ZEODomain* domain : _Body.GetDomains()) {
    const ZEOMathBox domainBox = GetBox(*domain);
    if (GetExtent(domainBox) <= largest) continue;
    largest = GetExtent(domainBox);
    box = domainBox;
  }
  return largest;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries before a run

HRESULT Ext::GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) const {
  // The diagnosis is 0 on success, 3 without an offset, 2 if a usable grid was found but none was
  // accurate enough, and 1 if no grid was usable.
  level = 0;
  diagnosis = 3;
  if (!options.hasOffset) return E_FAIL;
  ZEOMathBox box;
  // The largest box has the largest voxels at a given depth, so its deviation is the worst among
  // the domains.
  GetLargestDomainBox(box);
  bool isAnyTooCoarse = false;
  for (int depth = BaseDepth; depth <= DeepestDepth; ++depth) {
    double voxelSize = 0;
    if (ComputeVoxelSize(box, depth, options.offset, voxelSize) < 0) continue;
    if (voxelSize <= 4 * _Tolerance.ResolutionForLengthTest()) continue;
    if (deviation < GetDeviation(voxelSize)) {
      isAnyTooCoarse = true;
      continue;
    }
    // A run at this level would start with a depth that is too coarse.
    const bool isBetweenLevels = (depth - BaseDepth) % DepthStep != 0;
    // If DepthStep were 2, BaseDepth + 3 would give 3 / 2 + 1 = 2. As 3 isn't a multiple of 2, the
    // level becomes 3 if a coarser grid has missed the deviation and 2 is below Fine.
    level = (depth - BaseDepth) / DepthStep + 1;
    if (level < Fine && isBetweenLevels && isAnyTooCoarse) ++level;
    diagnosis = 0;
    return S_OK;
  }
  diagnosis = isAnyTooCoarse ? 2 : 1;
  return E_FAIL;
}

HRESULT Ext::GetApproximationOfMinMaxDeviation(double& deviation) const {
  deviation = 0;
  if (!options.hasOffset) return E_FAIL;
  ZEOMathBox box;
  GetLargestDomainBox(box);
  double voxelSize = 0;
  int depth = 0;
  // Without a requested accuracy, Fine is assumed. The voxel size may be compared with the
  // resolution only after the search has succeeded.
  if (ComputeDepthAndVoxelSize(box, GetDepth(options.hasAccuracy ? options.accuracy : Fine), voxelSize, depth) < 0 ||
      voxelSize <= 4 * _Tolerance.ResolutionForLengthTest()) {
    return E_FAIL;
  }
  deviation = GetDeviation(voxelSize);
  return S_OK;
}

// Tries without the extra fine mode first, then with it. `needed` becomes 1 only if the first try
// fails and the second succeeds; if both fail, it stays 0 and the error is returned.
HRESULT Ext::IsExtraFineModeNeeded(unsigned char& needed) {
  needed = 0;
  if (!options.hasOffset) return E_FAIL;
  const bool isExtraFine = options.isExtraFine;
  double deviation = 0;
  options.isExtraFine = false;
  HRESULT code = GetApproximationOfMinMaxDeviation(deviation);
  if (code < 0) {
    options.isExtraFine = true;
    code = GetApproximationOfMinMaxDeviation(deviation);
    needed = code >= 0;
  }
  // Both tries have used the option as a switch, so the caller's value has to be put back on each
  // path.
  options.isExtraFine = isExtraFine;
  return code;
}

// Both values are written even on failure, so the caller has to check the result.
// FailAsOffsetIsTooSmall is one place that causes the failure.
HRESULT Ext::GetMaxDeviation(double& deviation, int* level) const {
  deviation = _MaxDeviation;
  if (level) *level = _ReachedLevel;
  return _DeviationChanged < 0 ? E_FAIL : S_OK;
}

// Starts with the finest grid, because more voxels allow a smaller distance. At BaseDepth no
// coarser grid is left, so there the distance may be raised to get voxels that are large enough.
HRESULT Ext::GetApproximationOfMinOffsetValue(double& value) {
  for (int depth = GetMaxDepth(); depth >= BaseDepth; --depth) {
    if (ApproximateMinOffsetValue(depth, depth == BaseDepth, value)) return S_OK;
  }
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains whose offsets would meet

// Measuring distances between domains is slow. So each is measured only once, and only if it is needed and the bounding
// boxes aren't sufficient.
struct Ext::DomainDistances {
  explicit DomainDistances(Ext& asking) : ext(asking) {
    for (const ZEODomain* domain : ext._Body.GetDomains()) boxes.push_back(GetBox(*domain));
  }

  Ext& ext;
  // In the order of the domains: the box of domain 1 is at position 0, as domains are counted from
  // 1.
  std::vector<ZEOMathBox> boxes;
  ZEOQDPolyWorkingObjects working;
  std::map<int, ZEOBody*> bodies;
  // The key has the smaller number first. A value of -1 marks a measurement that failed, and it
  // isn't repeated.
  std::map<std::pair<int, int>, double> distances;
  bool hasFailed = false;

  ZEOBody* GetBody(int domain) {
    // A reference into the map: it is null for a new number, and the assignment below stores the
    // body for later calls.
    ZEOBody*& body = bodies[domain];
    if (!body) {
      body = working.Add(ext._PolyFactory.CreateBody());
      body->AddDomain(*ext._Body.GetDomain(domain));
    }
    return body;
  }

  bool AreClose(int one, int two, double limit) {
    limit += ext._Tolerance.EpsgForLengthTest();
    // The boxes are at most as far apart as the domains in them. If they are beyond the limit, the
    // slow measurement isn't needed.
    if (boxes[one - 1].SquareDistanceTo(boxes[two - 1]) > limit * limit) return false;
    // Sorting the numbers makes (5, 2) and (2, 5) the same entry. The stored distance doesn't
    // depend on `limit`, so it remains valid when the offset or the voxels change.
    const auto [place, isNew] = distances.try_emplace(std::minmax(one, two), -1);
    double& distance = place->second;
    if (isNew) {
      const std::unique_ptr<ZEOQDPolyDistanceBodyBody> measure(ZEOCreateQDPolyDistanceBodyBodyOp(
          &ext._PolyFactory, ext.GetSoftwareConfiguration(), GetBody(one), GetBody(two)));
      if (measure) {
        measure->SetDistanceType(ZEODistanceMinimum);
        measure->SetDistanceMode(ZEODistanceGeneral);
      }
      if (measure && measure->Run() == 0) distance = measure->GetDistance();
    }
    // The answer is then false, which doesn't mean that the domains are apart. MergeSubsets checks
    // this flag for that reason.
    if (distance < 0) hasFailed = true;
    return distance >= 0 && distance < limit;
  }

  // Returns whether offsets by this distance would meet, including their errors.
  bool AreClose(const Subset& one, const Subset& two, double offset) {
    const double first = GetDeviation(one.voxelSize), second = GetDeviation(two.voxelSize);
    ZEOMathBox box = one.box;
    // Both offsets and both errors are put on one box. With an offset of 5 and errors of 0.5 each,
    // it grows by 11, the same limit as for the single domains below.
    box.Inflate(first + second + 2 * offset);
    if (!box.IsIntersecting(two.box)) return false;
    for (const int a : one.domains) {
      for (const int b : two.domains) {
        if (AreClose(a, b, 2 * offset + first + second)) return true;
      }
    }
    return false;
  }

  // Unites the first two subsets that are close. Returns the position of the united subset, or -1. `grown` is the only
  // subset that has changed since the last call; those before it are still apart from all others.
  int UniteTwo(std::vector<Subset>& subsets, double offset, int grown = 0) {
    const auto known = static_cast<std::size_t>(grown);
    for (std::size_t i = 0; i < subsets.size(); ++i) {
      // With `grown` = 2 and five subsets, 0 and 1 are compared with 2 only, then 2 with 3 and 4,
      // and 3 with 4. With 0, all pairs are compared.
      const std::size_t end = i < known ? known + 1 : subsets.size();
      for (std::size_t j = std::max(i + 1, i < known ? known : 0); j < end; ++j) {
        if (!AreClose(subsets[i], subsets[j], offset)) continue;
        // The depth and voxel size of the united subset are still the old ones. The caller has to
        // compute them for the larger box before the next call.
        subsets[i].domains.insert(subsets[i].domains.end(), subsets[j].domains.begin(), subsets[j].domains.end());
        subsets[i].box.Add(subsets[j].box);
        subsets.erase(subsets.begin() + static_cast<std::ptrdiff_t>(j));
        return static_cast<int>(i);
      }
    }
    return -1;
  }
};

// Offsets can meet if they grow outwards from solids, or in an envelope. The first domain decides
// on the dimension, so there has to be one.
bool Ext::MergesSubsets() const {
  return options.isEnvelope || (_Body.GetDomain(1)->GetDimension() == 3 && options.offset > 0);
}

HRESULT Ext::GenerateSubsets(std::vector<Subset>& subsets) {
  int rank = 0;
  for (const ZEODomain* domain : _Body.GetDomains()) {
    if (domain->GetDimension() == 3 && domain->GetNbCells() > 1) {
      ZEOKVXOutput::GetOut()
          << "PolyRoughOffset FAILED : lumps with more than one volume are not implemented yet. [Case 2]\n";
      return FailWith("QDPolyInPolyRoughOffsetBadInput_ERR_9226", "the input body has a multi-volumes lump");
    }
    Subset subset;
    // Counted from 1 to match GetDomain.
    subset.domains = {++rank};
    subset.box = GetBox(*domain);
    if (ComputeDepthAndVoxelSize(subset.box, GetDepth(options.accuracy), subset.voxelSize, subset.depth) < 0) {
      return FailAsOffsetIsTooSmall(GetMaxDepth(), 1);
    }
    subsets.push_back(subset);
  }
  // Merging chooses the grids of united subsets anew, so coarsening has to come after it.
  if (MergesSubsets() && MergeSubsets(subsets) < 0) return E_FAIL;
  for (Subset& subset : subsets) {
    if (CoarsenSubset(subset) < 0) return E_FAIL;
  }
  return S_OK;
}

// A larger box may need larger voxels, whose larger error can bring further subsets within reach.
// So the search goes on from the united subset until no pair is left; it ends because each round
// removes one subset.
HRESULT Ext::MergeSubsets(std::vector<Subset>& subsets) {
  DomainDistances distances(*this);
  for (int united = 0;;) {
    united = distances.UniteTwo(subsets, options.offset, united);
    // Has to come before the test of `united`, as -1 may also result from a failed measurement.
    if (distances.hasFailed) return E_FAIL;
    if (united < 0) return S_OK;
    Subset& subset = subsets[united];
    if (ComputeDepthAndVoxelSize(subset.box, GetDepth(options.accuracy), subset.voxelSize, subset.depth) < 0) {
      return FailAsOffsetIsTooSmall(GetDepth(Fine), 3);
    }
  }
}

// Unites shells that have a vertex in common. Returns false if there are none, or if the grid for them would be too
// coarse.
bool Ext::UniteTouchingShells(std::vector<Subset>& subsets) const {
  std::map<const ZEOCell*, int> subsetAt;
  ZEODisjointSets groups(static_cast<int>(subsets.size()));
  for (int k = 0; k < std::ssize(subsets); ++k) {
    for (const int domain : subsets[k].domains) {
      for (const ZEOCell* vertex : _Body.GetDomain(domain)->GetCells(0)) {
        // The map keeps the first subset seen at a vertex, and later ones are joined to it. Groups
        // are chained: if 0 and 1 share one vertex and 1 and 2 another, all three are united.
        groups.Join(subsetAt.try_emplace(vertex, k).first->second, k);
      }
    }
  }
  std::vector<Subset> united;
  std::vector<int> placeOfGroup(subsets.size(), -1);
  for (int k = 0; k < std::ssize(subsets); ++k) {
    int& place = placeOfGroup[groups.Find(k)];
    if (place < 0) {
      place = static_cast<int>(united.size());
      united.push_back(subsets[k]);
      continue;
    }
    Subset& group = united[place];
    group.domains.insert(group.domains.end(), subsets[k].domains.begin(), subsets[k].domains.end());
    group.box.Add(subsets[k].box);
    // `subsets` is still untouched here, so the caller keeps its old grids on failure.
    if (ComputeDepthAndVoxelSize(group.box, GetDepth(options.accuracy), group.voxelSize, group.depth) < 0) return false;
  }
  // Has to be evaluated before the move, which changes the size of `subsets`.
  const bool hasUnited = united.size() < subsets.size();
  subsets = std::move(united);
  return hasUnited;
}

// Chooses a coarser grid if the voxels are too close to the resolution.
HRESULT Ext::CoarsenSubset(Subset& subset) {
  const double least = 4 * _Tolerance.ResolutionForLengthTest();
  if (subset.voxelSize >= least) return S_OK;
  TraceRoughOffset("WARNING: the voxelSize is too small in comparison to the resolution. Try with another accuracy.");
  // If the depth is beyond the first one, the coarser grids from there on have already failed to
  // fit, so trying them again is useless.
  if (subset.depth == GetDepth(options.accuracy)) {
    for (int depth = subset.depth - 1; depth >= BaseDepth; --depth) {
      double voxelSize = 0;
      // Even coarser grids have even larger voxels, so they can't fit either.
      if (ComputeVoxelSize(subset.box, depth, options.offset, voxelSize) < 0) break;
      // One depth less roughly doubles the voxels. With a least size of 0.004, 0.0015 becomes
      // about 0.003, which is still too small, and then about 0.006, which is taken.
      if (voxelSize < least) continue;
      subset.depth = depth;
      subset.voxelSize = voxelSize;
      return S_OK;
    }
  }
  return FailAsOffsetIsTooSmall(GetDepth(Fine), 2);
}

// Chooses the next finer grid. Returns false if that is too fine.
bool Ext::RefineSubset(Subset& subset) const {
  double voxelSize = 0;
  // The box stays the same, so the voxels are about half as large. The subset changes only if all
  // three conditions are passed, which lets OffsetShell give up with the grid it has.
  if (subset.depth >= GetMaxDepth() || ComputeVoxelSize(subset.box, subset.depth + 1, options.offset, voxelSize) < 0 ||
      voxelSize < 4 * _Tolerance.ResolutionForLengthTest()) {
    return false;
  }
  ++subset.depth;
  subset.voxelSize = voxelSize;
  return true;
}

// Fails with an error that states the smallest possible distance.
HRESULT Ext::FailAsOffsetIsTooSmall(int firstDepth, int ofCase) {
  ZEOKVXOutput::GetOut()
      << "FAILED : the offset can not be performed without reaching the max_depth allowed by the operator. [Case "
      << ofCase << "]\n";
  // This makes GetMaxDeviation fail. Case 2, voxels too close to the resolution, leaves the state
  // alone.
  if (ofCase != 2) _DeviationChanged = E_FAIL;
  // The first depth that yields a distance supplies the number in the error text. Only BaseDepth
  // may raise the distance for the sake of the resolution.
  for (int depth = firstDepth; depth >= BaseDepth; --depth) {
    double least = 0;
    if (!ApproximateMinOffsetValue(depth, depth == BaseDepth, least)) continue;
    const ZEOUnicodeString text = ZEOUnicodeString::Format("%g", least);
    if (ofCase == 1) TraceRoughOffset("Min offset-value approximated=%s", text.CStr());
    return FailWith("QDPolyInPolyRoughOffsetOffsetValue_ERR_9225", "", text);
  }
  ZEOKVXOutput::GetOut() << "ERROR : impossible to find a minimum offsetValue for this input.\n";
  return FailWith("QDPolyInPolyRoughOffsetInternalError_ERR_9227",
                  "OffsetValue invalid for this input, but ERROR while looking for the minimum offsetValue.");
}

// A larger distance means that more domains are offset together. Their larger box in turn requires a larger distance.
// So the distance is increased until nothing changes any more.
bool Ext::ApproximateMinOffsetValue(int depth, bool isLastTry, double& value) {
  value = 0;
  if (depth > GetMaxDepth() || depth < BaseDepth) return false;
  const double resolution = _Tolerance.ResolutionForLengthTest();
  const double leastVoxel = 4 * resolution, safeVoxel = 4.001 * resolution;
  const double nbVoxels = std::ldexp(1.0, depth) - GridBorder;
  // Solves MinVoxels * (2 * offset + extent) / nbVoxels = offset for the offset. If MinVoxels were
  // 2 and nbVoxels 64, an extent of 90 would need 2 * 90 / 60 = 3: the voxels are then 96 / 64 =
  // 1.5, and two of them make 3. The added resolution keeps rounding from missing the limit.
  const auto getLeastOffset = [&](const ZEOMathBox& box) {
    return (MinVoxels + resolution) * GetExtent(box) / (nbVoxels - 2 * MinVoxels);
  };

  std::vector<Subset> subsets;
  double offset = 0;
  for (const ZEODomain* domain : _Body.GetDomains()) {
    Subset subset;
    subset.domains = {static_cast<int>(subsets.size()) + 1};
    subset.box = GetBox(*domain);
    offset = std::max(offset, getLeastOffset(subset.box));
    subsets.push_back(subset);
  }
  if (subsets.empty()) return false;

  // Stores the voxel size for the current `offset` in each subset and returns the smallest. A grid
  // that doesn't fit counts as 0.
  const auto measureVoxels = [&](std::vector<Subset>& measured) {
    double least = ZEOMathInfinite;
    for (Subset& subset : measured) {
      ComputeVoxelSize(subset.box, depth, offset, subset.voxelSize);
      least = std::min(least, subset.voxelSize);
    }
    return least;
  };
  // If domains aren't merged, each has its own grid, and the smallest domain has the smallest voxels.
  std::vector<Subset> domains = subsets;
  std::vector<Subset>& grids = MergesSubsets() ? subsets : domains;
  // Lives through all rounds, so that a larger offset doesn't cause the same distances to be
  // measured again.
  DomainDistances distances(*this);
  for (;;) {
    // UniteTwo takes the errors from the voxel sizes, so these have to match the current offset
    // first.
    measureVoxels(subsets);
    // Compares all pairs again, as a larger offset may have brought any of them together.
    const int united = distances.UniteTwo(subsets, offset);
    if (united >= 0) {
      offset = std::max(offset, getLeastOffset(subsets[united].box));
      continue;
    }
    double least = measureVoxels(grids);
    if (least < leastVoxel && isLastTry) {
      const double before = offset;
      for (const Subset& subset : grids) {
        if (subset.voxelSize >= leastVoxel) continue;
        // Solves (2 * offset + extent) / nbVoxels = safeVoxel. With 60 voxels of 0.004 and an
        // extent of 0.2, this is (0.24 - 0.2) / 2 = 0.02. The last term makes the distance span
        // MinVoxels such voxels, too.
        offset = std::max({offset, (safeVoxel * nbVoxels - GetExtent(subset.box)) / 2, MinVoxels * safeVoxel});
      }
      // The raised distance may make more domains meet, so the search for close ones starts again.
      if (offset > before) continue;
      least = measureVoxels(grids);
    }
    // The caller can then go on with a coarser depth, whose voxels are larger.
    if (least < leastVoxel) return false;
    value = offset;
    return true;
  }
}
