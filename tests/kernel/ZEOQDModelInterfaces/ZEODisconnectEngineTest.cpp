#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Each skin is given by its box. Its oriented normals point into what it encloses.
class Rooms : public ZEODisconnectEngine {
 public:
  Rooms() : ZEODisconnectEngine(nullptr, 0) {}
  int Add(const ZEOMathBox& box) {
    _Boxes.push_back(box);
    return AddSkinCell();
  }

 protected:
  int IsMatterInsideCB(const SkinCells&, const std::vector<int>& orientations) override { return orientations[0]; }
  double GetVolumeInsideCB(const SkinCells&, const std::vector<int>& orientations) override { return orientations[0]; }
  int IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>&, const SkinCells& others) override {
    ZEOMathBox box;
    for (const int skin : set) box.Add(_Boxes[skin]);
    return box.IsContaining(_Boxes[others[0]]);
  }
  ZEOMathBox GetBoxCB(int skin) override { return _Boxes[skin]; }

 private:
  std::vector<ZEOMathBox> _Boxes;
};

std::vector<std::array<int, 3>> GetSkins(const ZEODisconnectCell& region) {
  std::vector<std::array<int, 3>> skins;
  for (int k = 0; k < region.GetNumberOfSkinCells(); ++k) {
    int group = 0, side = 0;
    const int skin = region.GetSkinCell(k, group, side);
    skins.push_back({skin, group, side});
  }
  return skins;
}

TEST(ZEODisconnectEngine, RoomsWithACommonWall) {
  Rooms rooms;
  const int left = rooms.Add({{0, 0, 0}, {2, 2, 2}}), right = rooms.Add({{2, 0, 0}, {4, 2, 2}});
  const int wall = rooms.Add({{2, 0, 0}, {2, 2, 2}});  // its normal points to the right
  const int ball = rooms.Add({{0.5, 0.5, 0.5}, {1, 1, 1}}), core = rooms.Add({{0.6, 0.6, 0.6}, {0.7, 0.7, 0.7}});
  const int sheet = rooms.Add({{3, 1, 1}, {3, 2, 2}});
  // Around the upper end of the wall, clockwise from the top: the right room, the wall, the left room.
  rooms.AddConnection({{right, 0}, {wall, 1}, {left, 1}});
  rooms.AddConnection({{sheet, 0}});

  ASSERT_EQ(rooms.Disconnect(), 4);
  constexpr int Inside = ZEODisconnectCell::Inside;
  using Use = std::array<int, 3>;
  EXPECT_THAT(GetSkins(*rooms.GetDisconnectCell(0)), ElementsAre(Use{left, 0, 1}, Use{wall, 0, 0}, Use{ball, 1, 0}));
  EXPECT_THAT(GetSkins(*rooms.GetDisconnectCell(1)),
              ElementsAre(Use{right, 0, 1}, Use{wall, 0, 1}, Use{sheet, Inside, 1}));
  EXPECT_THAT(GetSkins(*rooms.GetDisconnectCell(2)), ElementsAre(Use{ball, 0, 1}, Use{core, 1, 0}));
  EXPECT_THAT(GetSkins(*rooms.GetDisconnectCell(3)), ElementsAre(Use{core, 0, 1}));
  EXPECT_THAT(GetSkins(*rooms.GetExteriorDisconnectCell()), ElementsAre(Use{left, 1, 0}, Use{right, 1, 0}));
}

// The two walls are so near to each other that one edge lists them in the wrong order.
TEST(ZEODisconnectEngine, OtherEdgesTellTheOrderOfNearWalls) {
  Rooms rooms;
  const int left = rooms.Add({{0, 0, 0}, {2, 2, 2}}), right = rooms.Add({{2, 0, 0}, {4, 2, 2}});
  const int wall = rooms.Add({{2, 0, 0}, {2, 2, 2}}), second = rooms.Add({{2, 0, 0}, {2, 2, 2}});
  rooms.AddConnection({{right, 0}, {wall, 1}, {second, 1}, {left, 1}}, {1, 0, 1, 1});
  rooms.AddConnection({{right, 0}, {second, 1}, {wall, 1}, {left, 1}});
  ASSERT_EQ(rooms.Disconnect(), 3);
  EXPECT_EQ(GetSkins(*rooms.GetDisconnectCell(2)), (std::vector<std::array<int, 3>>{{wall, 0, 1}, {second, 0, 0}}));
}

}  // namespace
