#include <gmock/gmock.h>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathStream/ZEOMathStream.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"

namespace {

// All outputs that a call may write, preset to recognisable values.
struct Outputs {
  double a = 7, b = 7, c = 7, d = 7, e = 7, f = 7;
  int whole = 7;
  short dimension = 7;
  unsigned char flag = 7;
  ZEOMathPoint point{7, 7, 7};
  ZEOMathVector vector{7, 7, 7};
  ZEOCrvParam param{nullptr, 7, 7};
  ZEOListValZEOMathPoint points{point};
  ZEORawCollint numbers{7};
};

struct CallWithoutAnswer {
  const char* name;
  HRESULT code;
  HRESULT (*call)(Outputs&);
  int pointsLeft = 1, numbersLeft = 1;  // 0 for a list that the call fills: it is emptied first
};

// A factory that is closed at the end of a call.
struct Container {
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(ZEOCreateKVXContainer());
  ~Container() { ZEOCloseKVXContainer(&factory); }

  ZEOGeoPolyCurve& CreateLine(double height) {
    const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({ZEOMathPoint(0, 0, height), ZEOMathPoint(1, 0, height)}));
    return *factory.CreateCurve(*line);
  }
};

const CallWithoutAnswer Calls[] = {
    {"limits of an empty box", E_FAIL, [](Outputs& o) { return ZEOMathBox().GetLimits(o.a, o.b, o.c, o.d, o.e, o.f); }},
    {"centre of an empty box", E_FAIL, [](Outputs& o) { return ZEOMathBox().GetBoxCenter(o.point); }},
    {"corners of an empty box", E_FAIL, [](Outputs& o) { return ZEOMathBox().GetCorners(o.points); }, 0},
    {"corners of an undefined box", E_FAIL, [](Outputs& o) { return ZEOMathOBB().GetCorners(o.points); }, 0},
    {"meeting of a plane and a parallel line", 0,
     [](Outputs& o) {
       const ZEOMathLine line(ZEOMathPoint(0, 0, 1), ZEOMathI);
       return ZEOMathPlane().Intersect(line, o.a, o.b, o.c, 1e-6);
     }},
    {"dimension of an empty body", S_FALSE,
     [](Outputs& o) { return Container().factory.CreateBody()->GetHighestDimension(o.dimension, o.flag); }},
    {"parameter of a third curve", E_FAIL,
     [](Outputs& o) {
       Container container;
       const ZEOGeoPolyCurve& third = container.CreateLine(3);
       return container.CreateLine(1).ConvertParam(third.ParamAtLength(0.5), container.CreateLine(2), o.param);
     }},
    {"normal of a mesh that has none", E_FAIL,
     [](Outputs& o) {
       const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(0, 0, 0));
       return mesh->GetVertexNormal(mesh->AddVertex(ZEOMathPoint()), o.vector);
     }},
    {"normal layer of a mesh that has none", S_FALSE,
     [](Outputs& o) {
       const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(0, 0, 0));
       auto* layer = reinterpret_cast<ZEOIPolySurfaceVertexNormalLayer*>(&o);  // anything but null
       const HRESULT result = mesh->GetVertexNormalLayer(layer);
       EXPECT_EQ(layer, nullptr);
       return result;
     }},
    {"missing record field", E_FAIL,
     [](Outputs& o) {
       ZEOMathStream stream;
       stream.Rewind();
       return stream.ReadLong("", o.whole);
     }},
    {"missing array in a record", E_FAIL,
     [](Outputs& o) {
       ZEOMathStream stream;
       stream.Rewind();
       return stream.ReadLongs("", 1, o.numbers);
     },
     1, 0},
};

}  // namespace

// A call without a result leaves values as the caller preset them, empties lists and sets pointers to new objects to
// null.
TEST(KernelConventions, Results) {
  for (const CallWithoutAnswer& call : Calls) {
    SCOPED_TRACE(call.name);
    Outputs outputs;
    EXPECT_EQ(call.call(outputs), call.code);
    for (const double value : {outputs.a, outputs.b, outputs.c, outputs.d, outputs.e, outputs.f}) EXPECT_EQ(value, 7);
    EXPECT_EQ(outputs.whole, 7);
    EXPECT_EQ(outputs.dimension, 7);
    EXPECT_EQ(outputs.flag, 7);
    EXPECT_EQ(outputs.point, ZEOMathPoint(7, 7, 7));
    EXPECT_EQ(outputs.vector, ZEOMathVector(7, 7, 7));
    EXPECT_EQ(outputs.param, ZEOCrvParam(nullptr, 7, 7));
    EXPECT_EQ(outputs.points.Size(), call.pointsLeft);
    EXPECT_EQ(outputs.numbers.Size(), call.numbersLeft);
  }
}
