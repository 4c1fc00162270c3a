#include "public/ZEOQDPolySculptingTopOper.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "support/OperatorTest.h"
#include "support/Tool.h"

namespace {

using namespace support;

class Sculpting : public OperatorTest {
 protected:
  ZEOQDPolySculptingTopOper* Create(const Triangles& body, const Tool& tool) {
    auto* oper = ZEOCreatePolySculptingTopOper(factory.Get(), NewTopData(), MakeBody(factory, body));
    if (oper) {
      oper->AddBodyToSew(*MakeBody(factory, tool.MakeFloor(), Kind::Skin), 1,
                         MakeBody(factory, tool.MakeWalls(13), Kind::Skin),
                         MakeBody(factory, tool.MakeWalls(7), Kind::Skin));
    }
    return oper;
  }
};

TEST_F(Sculpting, GivesABodyTheShapeOfATool) {
  const Triangles block = MakeBox({0, 0, 0}, {10, 10, 10});
  const struct {
    const char* name;
    Triangles body;
    Tool tool;
    double cut, fill;
  } cases[] = {
      {"pocket", block, Tool::Make(9, 9), 36, 0},
      {"pad", block, Tool::Make(11, 11), 0, 36},
      {"both", block, Tool::Make(9.1, 10.9), 8.1, 8.1},
      {"nothing", block, Tool::Make(10, 10), 0, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body, test.tool);
    ASSERT_TRUE(oper);
    const int nbObjects = factory->GetNbObjects();
    oper->RequestCutBody(nullptr, 0);
    oper->RequestFillBody(nullptr, 0);
    ZEOBody *cut = nullptr, *fill = nullptr;
    ZEOBody* result = Run(oper, [&] {
      cut = oper->GetCutBody();
      fill = oper->GetFillBody();
    });
    EXPECT_TRUE(result) << (error ? error->GetNLSMessage().CStr() : "");
    if (!result) continue;
    EXPECT_NEAR(cut ? GetTriangles(*cut).GetVolume() : 0, test.cut, 1e-6);
    EXPECT_NEAR(fill ? GetTriangles(*fill).GetVolume() : 0, test.fill, 1e-6);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.body.GetVolume() - test.cut + test.fill, 1e-6);
    EXPECT_TRUE(GetTriangles(*result).IsClosed());
    for (ZEOBody* body : {result, cut, fill}) factory->Remove(body);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace
