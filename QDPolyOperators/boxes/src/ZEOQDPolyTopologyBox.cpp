/*
 * Computes a box around a topology and turns boxes into cuboid bodies that can be saved or shown.
 * TopologyBoxMaker gets the bodies from ZEOQDPolyBoxBodies, computes an aligned and possibly an
 * oriented box for each, and chooses between a single box and a cloud by volume.
 * ZEOQDPolyMakeCuboids works in the other direction, from a box to bodies, and
 * ZEOQDPolyShowCuboids uses it for debugging.
 */
#include "boxes/ZEOQDPolyTopologyBox.h"

#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDPolyBoxBodies.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// Meant for a single call of Run, which moves the result out. If no body has a bounding box, the
// result has its margin but a null box.
class TopologyBoxMaker {
 public:
  TopologyBoxMaker(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration)
      : _Tolerance(topology.GetContainer()->GetTolerance()), _Bodies(topology, configuration) {
    // The margin makes up for the tessellation, whose points may lie off the exact geometry by the
    // sag. With a resolution of 0.01 and a sag of 0.2, it is 0.21.
    _Result.margin = _Tolerance.LargeResolutionForLengthTest() + _Bodies.GetSag();
  }

  ZEOQDPolyTopologyBox Run() {
    const std::vector<Part> parts = MakeParts();
    if (!parts.empty()) _Result.box = Choose(parts);
    return std::move(_Result);
  }

 private:
  // The boxes around one body.
  struct Part {
    ZEOMathBox aligned;
    ZEOMathOBB tighter;  // undefined unless it is clearly smaller
    // No comparison is needed, because MakeParts sets the oriented box only if it has the smaller
    // volume.
    double GetVolume() const { return tighter.IsDefined() ? tighter.Volume() : aligned.Volume(); }
  };

  // The difference must exceed a millionth of the smaller volume, so rounding does not decide.
  // Against 100, a volume of 100.001 is clearly larger, but 100.00005 is not.
  static bool IsClearlySmaller(double volume, double other) { return other - volume > 1e-6 * volume; }

  // Returns a box for each body, and an oriented one if that is clearly smaller. All boxes lie within the limits of the
  // model.
  std::vector<Part> MakeParts() const {
    const double limit = _Tolerance.ModelSize();
    const ZEOMathBox model(-limit, limit, -limit, limit, -limit, limit);
    std::vector<Part> parts;
    for (const ZEOBody* body : _Bodies.Get()) {
      Part part;
      // A body without a bounding box contributes nothing, and the other bodies still do.
      if (body->GetBoundingBox(part.aligned) != S_OK) continue;
      // Inflating comes before clipping, as the margin could otherwise push the box out of the
      // model again.
      part.aligned.Inflate(_Result.margin);
      part.aligned.Clip(model);
      ZEOMathOBB oriented;
      if (body->HasOrientedBox(1) && body->GetOrientedBox(oriented) == S_OK) {
        oriented.Inflate(_Result.margin);
        // An oriented box is not clipped, so it is taken only if it lies inside the model as a
        // whole. Both volumes include the margin, which keeps the comparison fair.
        if (IsInside(oriented, model) && IsClearlySmaller(oriented.Volume(), part.aligned.Volume())) {
          part.tighter = oriented;
        }
      }
      parts.push_back(part);
    }
    return parts;
  }

  // Testing the corners is enough because the model is convex. If they cannot be computed, the box
  // counts as outside.
  static bool IsInside(const ZEOMathOBB& box, const ZEOMathBox& model) {
    ZEOListValZEOMathPoint corners;
    if (box.GetCorners(corners) < 0) return false;
    for (const ZEOMathPoint& corner : corners) {
      if (!model.IsContaining(corner, 0.0)) return false;
    }
    return true;
  }

  static std::unique_ptr<ZEOMathAdvancedBox> Choose(const std::vector<Part>& parts) {
    // MakeParts has already found this oriented box clearly smaller than the aligned one.
    if (parts.size() == 1 && parts[0].tighter.IsDefined()) return std::make_unique<ZEOMathOBB>(parts[0].tighter);
    ZEOMathBox all;
    double sum = 0.0;
    std::vector<ZEOMathOBB> cloud;
    for (const Part& part : parts) {
      all.Add(part.aligned);
      sum += part.GetVolume();
      cloud.push_back(part.tighter.IsDefined() ? part.tighter : ZEOMathOBB(part.aligned));
    }
    // Two unit cubes at the ends of a 10 x 1 x 1 box have a sum of 2 against 10 and become a
    // cloud. If they touch, it is 2 against 2, and one aligned box is enough. Volumes that overlap
    // count twice in the sum, which favours the single box.
    if (parts.size() > 1 && IsClearlySmaller(sum, all.Volume())) {
      return std::make_unique<ZEOMathOBBCloud>(cloud.data(), static_cast<int>(cloud.size()));
    }
    return std::make_unique<ZEOMathAABB>(all);
  }

  const ZEOTolerance& _Tolerance;
  const ZEOQDPolyBoxBodies _Bodies;
  ZEOQDPolyTopologyBox _Result;
};

// Builds the cuboid from a corner and its three neighbours.
ZEOBody* CreateCuboidBody(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration, const ZEOMathOBB& box) {
  ZEOListValZEOMathPoint corners;
  if (box.GetCorners(corners) < 0) return nullptr;
  // Declared before the operator that receives its address, so it is destroyed after it.
  ZEOTopData topData(configuration);
  // The indices 5, 3 and 2 are 4, 2 and 1 above that of the corner, one for each edge that meets
  // there.
  const ZEORef<ZEOIPQDTopOperator> oper(
      ZEOPQDCreateSolidCuboid(&factory, &topData, corners[1], corners[5], corners[3], corners[2]));
  return oper && oper->Run() == 0 ? oper->GetResult() : nullptr;
}

}  // namespace

ZEOQDPolyTopologyBox ZEOQDPolyMakeTopologyBox(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration) {
  return TopologyBoxMaker(topology, configuration).Run();
}

HRESULT ZEOQDPolyMakeCuboids(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration,
                             const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids) {
  cuboids.RemoveAll();
  ZEOMathOBB single;
  // An aligned or oriented box is copied into the single element, while a cloud redirects the
  // pointer and the count to its children. The loop below then treats all kinds alike.
  const ZEOMathOBB* parts = &single;
  int count = 1;
  switch (box.GetType()) {
    case ZEOMathAABBType:
      single = ZEOMathOBB(static_cast<const ZEOMathAABB&>(box).GetBox());
      break;
    case ZEOMathOBBType:
      single = static_cast<const ZEOMathOBB&>(box);
      break;
    case ZEOMathOBBCloudType:
      static_cast<const ZEOMathOBBCloud&>(box).GetChildren(parts, count);
      break;
    default:
      return E_FAIL;
  }
  for (int i = 0; i < count; ++i) {
    if (ZEOBody* cuboid = CreateCuboidBody(factory, configuration, parts[i])) {
      cuboids.Append(cuboid);
    } else {
      // A box that fails is traced with its number, counted from 1, and the loop goes on with the
      // next one.
      ZEOKVXOutput::GetOut() << "ZEOQDPolyAdvancedBoxGeoExt::CreateCuboidsFromAdvancedBox : BOXERROR : ikid : " << i + 1
                             << " : " << (parts[i].IsDefined() ? "Cuboid NULL" : "GetCorners KO") << "\n";
    }
  }
  // The count is tested first, so an empty cloud gives E_FAIL without an access before the first
  // element.
  return count > 0 && parts[count - 1].IsDefined() ? S_OK : E_FAIL;
}

// Saves the objects under the name "prefix_suffix".
static void Save_LKVXObject_BOX(const ZEOListPtrZEOIKVXObject& objects, const char* suffix, const char* prefix) {
  const ZEOUnicodeString name = ZEOUnicodeString(prefix) + "_" + suffix;
  ZEOKVXOutput::GetOut() << "\nZEOQDPolyAdvancedBoxGeoExt::Save_LKVXObject_BOX : strcatcxname : " << name << "\n\n";
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(name, {}, 0)) debug->SaveObjects(objects, {}, nullptr, 0);
}

void ZEOQDPolyShowCuboids(ZEOTopology& enclosed, ZEOSoftwareConfiguration* configuration, const ZEOMathAdvancedBox& box,
                          const char* operatorId, int isShown, const std::array<int, 3>& colour) {
  const int isSaved = ZEOQDPolyVariables::savebodyBOX;
  // Leaves early because the cuboids are real bodies, created in the container of the enclosed
  // topology.
  if (!isSaved && !isShown) return;
  ZEOListPtrZEOBody cuboids;
  ZEOQDPolyMakeCuboids(*enclosed.GetContainer(), configuration, box, cuboids);
  if (isSaved) {
    // The enclosed topology is saved in front of its cuboids, so both can be looked at together.
    ZEOListPtrZEOIKVXObject objects = {&enclosed};
    objects.Append(ZEOListPtrZEOIKVXObject(cuboids));
    Save_LKVXObject_BOX(objects, operatorId, "Cuboids");
  }
  for (ZEOBody* cuboid : cuboids) {
    if (!isShown) break;
    ZEOKVXDebug::PutColor(cuboid, colour[0], colour[1], colour[2]);
    ZEOKVXDebug::Show(cuboid);
  }
}
