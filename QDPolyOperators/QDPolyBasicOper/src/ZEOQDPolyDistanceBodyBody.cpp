/*
 * Forwards the public interface of the distance between two bodies to
 * ZEOQDPolyDistanceBodyBodyGeoExt, which holds the options, operands and results. Changes made
 * here go straight into that extension, and the result getters read what its last run left there.
 * The create functions meet in one that checks the input before it builds the operator. The loader
 * rebuilds an operator from a stream: it reads the inputs, scales the objects, creates the
 * operator and then copies the options into it.
 */
#include "public/ZEOQDPolyDistanceBodyBody.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDistanceBodyBodyGeoExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyDistanceBodyBody)

void ZEOQDPolyDistanceBodyBody::SetDistanceType(ZEODistanceBodyBodyType type) {
  GetExtension().options._DistanceType = type;
}
void ZEOQDPolyDistanceBodyBody::SetDistanceMode(ZEODistanceBodyBodyMode mode) {
  GetExtension().options._DistanceMode = mode;
}
ZEODistanceBodyBodyType ZEOQDPolyDistanceBodyBody::GetDistanceType() const {
  return GetExtension().options._DistanceType;
}
ZEODistanceBodyBodyMode ZEOQDPolyDistanceBodyBody::GetDistanceMode() const {
  return GetExtension().options._DistanceMode;
}
// CreateMeasure reads this direction only for the smallest distance in directional mode; the other
// combinations ignore it.
void ZEOQDPolyDistanceBodyBody::SetReferenceDirection(const ZEOMathVector& direction) {
  GetExtension().options._RefDirection = direction;
}
void ZEOQDPolyDistanceBodyBody::GetReferenceDirection(ZEOMathVector& direction) const {
  direction = GetExtension().options._RefDirection;
}

// With this check and without a signed distance, the smallest distance becomes 0 when a part of
// one body lies inside the other.
void ZEOQDPolyDistanceBodyBody::ActivateVolumeContainmentCheck(unsigned char activate) {
  GetExtension().options._ActivateVolumeContainmentCheck = activate;
}
// Has an effect only together with the volume containment check, because the sign is worked out
// only then. A distance of 5 with a result point inside the other body then becomes -5.
void ZEOQDPolyDistanceBodyBody::ActivateSignedDistance(unsigned char activate) {
  GetExtension().options._ActivateSignedDistance = activate;
}
void ZEOQDPolyDistanceBodyBody::SetAccuracyMode(unsigned char mode) { GetExtension().options._AccuracyMode = mode; }

void ZEOQDPolyDistanceBodyBody::SetReferencePoint(const ZEOMathPoint& point) {
  GetExtension().options._RefPoint = point;
}
void ZEOQDPolyDistanceBodyBody::GetReferencePoint(ZEOMathPoint& point) const {
  point = GetExtension().options._RefPoint;
}
void ZEOQDPolyDistanceBodyBody::ActivateMultipleUse(unsigned char activate) {
  GetExtension().options._ActivateMultipleUse = activate;
}
void ZEOQDPolyDistanceBodyBody::SetDistanceMax(double) {}
void ZEOQDPolyDistanceBodyBody::SetDistanceUpperBound(double) {}

// Only the operand changes. Distance, points and cells of the last run stay readable until Clear
// or the next run.
void ZEOQDPolyDistanceBodyBody::ResetBody1(ZEOBody* body) { GetExtension().GetOperand(0).SetOperandBody(body); }
void ZEOQDPolyDistanceBodyBody::ResetBody2(ZEOBody* body) { GetExtension().GetOperand(1).SetOperandBody(body); }
void ZEOQDPolyDistanceBodyBody::SetTargetCells(const ZEOListPtrZEOCell& cells1, const ZEOListPtrZEOCell& cells2) {
  GetExtension().GetOperand(0).SetListOfOperandCells(cells1);
  GetExtension().GetOperand(1).SetListOfOperandCells(cells2);
}

double ZEOQDPolyDistanceBodyBody::GetDistance() const { return GetExtension().GetDistance(); }
// A point without a result object leaves its argument as it was, so callers should initialise
// both.
void ZEOQDPolyDistanceBodyBody::GetPoints(ZEOMathPoint& point1, ZEOMathPoint& point2) const {
  GetExtension().GetPoints(point1, point2);
}
// The caller takes over both point objects with this call: the next run or Clear no longer removes
// them from the factory.
void ZEOQDPolyDistanceBodyBody::GetPoints(ZEOPoint*& point1, ZEOPoint*& point2) {
  GetExtension().GetPoints(point1, point2);
}
void ZEOQDPolyDistanceBodyBody::GetSupportCells(ZEOCell*& cell1, ZEOCell*& cell2) const {
  GetExtension().GetSupportCells(cell1, cell2);
}

namespace {

constexpr const char* Name = "ZEOCreateQDPolyDistanceBodyBodyOp";

}  // namespace

ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             const ZEOListPtrZEOCell& cells1,
                                                             const ZEOListPtrZEOCell& cells2) {
  QDPOLYTRA("%s ListList\n", Name);
  return ZEOCreateQDPolyDistanceBodyBodyOp(factory, configuration, nullptr, nullptr, cells1, cells2);
}

ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration, ZEOBody* body1,
                                                             ZEOBody* body2) {
  QDPOLYTRA("%s BodyBody\n", Name);
  return ZEOCreateQDPolyDistanceBodyBodyOp(factory, configuration, body1, body2, {}, {});
}

ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration, ZEOBody* body1,
                                                             ZEOBody* body2, const ZEOListPtrZEOCell& cells1,
                                                             const ZEOListPtrZEOCell& cells2) {
  QDPOLYTRA("%s BodyBodyListList\n", Name);
  // Each side needs a body or at least one cell. A body on side 1 and two cells on side 2 pass; a
  // body on side 1 and nothing on side 2 gives null.
  if (!(body1 || cells1.Size() > 0) || !(body2 || cells2.Size() > 0)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyDistanceBodyBody>(factory, configuration, body1, body2, cells1, cells2);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDistanceBB(ZEOKVXStream& stream, short, short version) {
  ZEOQDPolyGeoLoader loader(stream, 1, version, 4);
  ZEOQDPolyDistanceBodyBodyGeoExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  // Creation has to get the scaled objects, so bodies and cells are replaced before it. The loop
  // takes the cells by reference to change the list entries themselves.
  inputs.body1 = loader.GetScaled(inputs.body1);
  inputs.body2 = loader.GetScaled(inputs.body2);
  for (ZEOListPtrZEOCell* cells : {&inputs.cells1, &inputs.cells2}) {
    for (ZEOCell*& cell : *cells) cell = loader.GetScaled(cell);
  }
  ZEOQDPolyDistanceBodyBody* distance =
      ZEOCreateQDPolyDistanceBodyBodyOp(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), inputs.body1,
                                        inputs.body2, inputs.cells1, inputs.cells2);
  if (!distance) return nullptr;
  // The create functions take no options, so the loaded ones are copied as a whole once the
  // operator exists.
  static_cast<ZEOQDPolyDistanceBodyBodyGeoExt&>(distance->GetPolyOperExtension()).options = inputs.options;
  return loader.Finish(distance);
}
