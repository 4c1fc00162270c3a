#pragma once

#include <vector>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace Arrangement {

// Keeps the matter of all operands, divided as the options of the arrangement say, with the faces beside it.
class PartitionRule : public ZEOPolyArrangementRule {
 public:
  // With `keepsExternal`, faces without matter on either side are kept, too. Operands from `firstClosing` on belong to
  // no body, but only close openings; -1 if there are none.
  PartitionRule(const ZEOPolyArrangement& arrangement, bool keepsExternal, int firstClosing = -1);

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _matter[region]; }
  bool IsSourceOfVolume(int region) const override { return _joinedTo[region] == region; }
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override;
  unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const override;

 private:
  void JoinSmallRegions(const ZEOPolyArrangement& arrangement, int firstClosing);
  int Find(int region) const;
  void OrientFreeFaces(const ZEOPolyArrangement& arrangement);
  static short GetSenseOfFree(const ZEOPolyArrangement& arrangement, int patch);

  std::vector<int> _joinedTo;  // by region: itself, or the region into which it was merged
  std::vector<int> _matter;
  std::vector<short> _senseOfFree;  // by patch: the orientation of a free face; empty if none is kept
};

}  // namespace Arrangement
