// Checks, dumps and records of distances.

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDistanceBodyBodyGeoExt.h"
#include "framework/ZEOQDPolyRecord.h"

// ---------------------------------------------------------------------------------------------------------------------
// Checks

int ZEOQDPolyDistanceBodyBodyGeoExt::CheckInputExt(ZEOKVXOutput& out) {
  // A body counts as one input, even with cells beside it; without a body, the cells are counted.
  // A body and three cells on side 1 and only two cells on side 2 print 1, 2.
  const bool hasBody[] = {_Operand1.GetOperandBody() != nullptr, _Operand2.GetOperandBody() != nullptr};
  const int nbCells[] = {_Operand1.GetTargetCells().Size(), _Operand2.GetTargetCells().Size()};
  out << "InputBodies == " << (hasBody[0] ? 1 : nbCells[0]) << ", " << (hasBody[1] ? 1 : nbCells[1]) << "\n";

  // Only the first finding that applies is printed. Errors come before warnings, so that a missing
  // second body isn't hidden by a surplus input for the first one.
  const struct {
    bool applies;
    const char* text;
    int status;
  } findings[] = {
      {!hasBody[0] && nbCells[0] == 0, "No input for first body selected", ZEOKVXOperator::CheckError},
      {!hasBody[1] && nbCells[1] == 0, "No input for second body selected", ZEOKVXOperator::CheckError},
      {hasBody[0] && nbCells[0] > 0, "More than one input for first body selected", ZEOKVXOperator::CheckWarning},
      {hasBody[1] && nbCells[1] > 0, "More than one input for second body selected", ZEOKVXOperator::CheckWarning}};
  int status = ZEOKVXOperator::CheckOK;
  for (const auto& finding : findings) {
    if (!finding.applies || status != ZEOKVXOperator::CheckOK) continue;
    out << finding.text << "\n";
    status = finding.status;
  }
  // The measure is created only to see whether a run would find one, and is dropped at once. This
  // error replaces a warning found before.
  if (!CreateMeasure()) {
    out << "No implementation for this selection type and mode.\n";
    status = ZEOKVXOperator::CheckError;
  }
  // The status is the index, so the texts must stay in the order OK, warning, error.
  constexpr const char* Verdicts[] = {"OK - Ready for RUN", "Warning - Ready for RUN", "Error - Incomplete"};
  out << "CheckInput of ZEOQDPolyDistanceBodyBody: " << Verdicts[status] << "\n";
  return status;
}

int ZEOQDPolyDistanceBodyBodyGeoExt::CheckOutputExt(ZEOKVXOutput& out) {
  out << "Specific CheckOutput of ZEOQDPolyDistanceBodyBody\n";
  if (!_Results[0].cell || !_Results[1].cell) {
    out << "ERROR: no result given \n";
    return ZEOKVXOperator::CheckError;
  }
  // GetSign makes a distance negative only if signed distances are active. The option must
  // therefore not be switched off between the run and this check.
  if (_Distance < 0 && !options._ActivateSignedDistance) {
    out << "ERROR: unexpected negative distance \n";
    return ZEOKVXOperator::CheckError;
  }
  out << "Result defined\n";
  // TakeResult asks the factory for a point wherever one is still lacking, so a null here means
  // that the factory made none. Distance and cells are still set, hence only a warning.
  if (_Results[0].geoPoint && _Results[1].geoPoint) return ZEOKVXOperator::CheckOK;
  out << "WARNING: part of the result may be at infinity\n";
  return ZEOKVXOperator::CheckWarning;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

namespace {

void DumpTag(ZEOKVXOutput& out, const char* label, const ZEOIKVXObject* object) {
  out << label << (object ? object->GetTag() : 0) << "\n";
}

void DumpSwitch(ZEOKVXOutput& out, const char* label, unsigned char isOn) {
  out << label << (isOn ? "ACTIVATED !!!" : "De-activated") << "\n";
}

void DumpCells(ZEOKVXOutput& out, const char* label, const ZEOListPtrZEOCell& cells) {
  out << label;
  for (const ZEOCell* cell : cells) {
    if (cell) out << cell->GetTag() << " ; ";
  }
  out << "\n";
}

}  // namespace

void ZEOQDPolyDistanceBodyBodyGeoExt::DumpExt(ZEOKVXOutput& out) {
  // Two arguments select the inherited overload, so this call doesn't come back here.
  DumpExt(out, 1);
  out << "ZEOKVXPolyDistanceBodyBody Operation Options: \n" << std::string(70, '-').c_str() << "\n";
  DumpTag(out, " _Body1 : ", _Operand1.GetOperandBody());
  DumpTag(out, " _Body2 : ", _Operand2.GetOperandBody());
  // Both lists are indexed by the enum values and must follow their order. The range checks in
  // Inputs::DescribeRecord matter here, as a loaded value outside them would index past the end.
  constexpr const char* Types[] = {"Deviation", "Maximum", "Minimum"};
  constexpr const char* Modes[] = {"Perpendicular", "Directional", "General"};
  out << " Distance Type : " << Types[options._DistanceType] << "\n Distance Mode : " << Modes[options._DistanceMode]
      << "\n";
  DumpSwitch(out, "SignedDistance ", options._ActivateSignedDistance);
  DumpSwitch(out, "VolumeContainmentCheck ", options._ActivateVolumeContainmentCheck);
  DumpSwitch(out, "MultipleUse ", options._ActivateMultipleUse);
  out << "Accuracy Mode = " << (options._AccuracyMode ? "ADVANCED" : "BASIC") << "\n";
  out << " RefPoint : " << options._RefPoint << "\n RefDirection : " << options._RefDirection << "\n";
  DumpCells(out, " _TargetCells1 : ", _Operand1.GetTargetCells());
  DumpCells(out, " _TargetCells2 : ", _Operand2.GetTargetCells());
}

void ZEOQDPolyDistanceBodyBodyGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperGeoExt::DumpOutputExt(out);
  out << " _Distance : " << _Distance << "\n";
  const double measured = _Results[0].point.DistanceTo(_Results[1].point);
  // A signed distance may be negative but a measured one can't, so the amounts are compared: -3
  // with points 3 apart gives a difference of 0.
  const double difference = std::abs(measured - std::abs(_Distance));
  const double resolution = _PolyFactory.GetTolerance().ResolutionForLengthTest();
  if (!_Results[0].geoPoint || !_Results[1].geoPoint) {
    out << "Solution is outside ModelSizeBox; ignore the result points\n";
  } else if (difference > resolution) {
    out << "_Distance claimed (" << _Distance << ") != Actual Distance between ResultPoints (" << measured
        << "),\nDiff (" << difference << ") >  Resolution (" << resolution << ")\n";
  }
  for (int i = 0; i < 2; ++i) {
    const auto& [cell, point, geoPoint] = _Results[i];
    out << " _ResultPoint" << i + 1 << " : \n             X : " << point.GetX() << "\n             Y : " << point.GetY()
        << "\n             Z : " << point.GetZ() << "\n             le point ";
    if (geoPoint) {
      out << geoPoint->GetTag() << " est rendu\n";
    } else {
      out << i + 1 << " est en dehors du modele\n";
    }
    if (cell) {
      out << "             Support Cell" << i + 1 << " (" << cell->GetTypeName() << ") Tag: " << cell->GetTag() << "\n";
    } else {
      out << "             No Support Cell" << i + 1 << "\n";
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Records

void ZEOQDPolyDistanceBodyBodyGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  // The calls fix the order of the fields in the record. Moving one would make existing records
  // unreadable.
  record.Header();
  if (record.GetVersion() < 4) record.Version("iVersion", 4);
  record.Short("ZEODistanceType", options._DistanceType);
  record.Short("ZEODistanceMode", options._DistanceMode);
  record.Require(options._DistanceType >= ZEODistanceDeviation && options._DistanceType <= ZEODistanceMinimum);
  record.Require(options._DistanceMode >= ZEODistancePerpendicular && options._DistanceMode <= ZEODistanceGeneral);
  record.Boolean("_ActivateSignedDistance", options._ActivateSignedDistance, 2);
  record.Boolean("_ActivateVolumeContainmentCheck", options._ActivateVolumeContainmentCheck, 2);
  record.Boolean("_ActivateMultipleUse", options._ActivateMultipleUse, 2);
  record.Boolean("_AccuracyMode", options._AccuracyMode, 3);

  // The record works on single numbers, so the coordinates go into an array and back. When
  // writing, the point is rebuilt from its own values.
  double place[] = {options._RefPoint.GetX(), options._RefPoint.GetY(), options._RefPoint.GetZ()};
  record.Length("_RefPoint.X", place[0]);
  record.Length("_RefPoint.Y", place[1]);
  record.Length("_RefPoint.Z", place[2]);
  options._RefPoint = ZEOMathPoint(place[0], place[1], place[2]);
  const ZEOMathVector& vector = options._RefDirection;
  double direction[] = {vector.GetX(), vector.GetY(), vector.GetZ()};
  record.Double("_RefDirection.X", direction[0]);
  record.Double("_RefDirection.Y", direction[1]);
  record.Double("_RefDirection.Z", direction[2]);
  options._RefDirection = ZEOMathDirection(direction[0], direction[1], direction[2]);
  DescribeObjects(record);
  record.TopData(topData);
}

void ZEOQDPolyDistanceBodyBodyGeoExt::Inputs::DescribeObjects(ZEOQDPolyRecord& record) {
  constexpr int AnyNumber = std::numeric_limits<int>::max();  // the lists themselves know their sizes
  const bool isTogether = record.GetVersion() >= 4;           // in older versions, cells follow their numbers
  // When reading, the lists are still empty and both numbers start at 0, to be filled by Count
  // below. When writing, they are the real sizes.
  int nbCells1 = cells1.Size(), nbCells2 = cells2.Size();
  // The cells of the first operand come before those of the second, so that two numbers are enough
  // to split the list again.
  ZEOListPtrZEOIKVXObject objects, cells(cells1);
  cells.Append(cells2);
  if (isTogether) {
    // Two bodies with 3 and 2 cells give 7 objects, bodies first, and the numbers 3 and 2 follow
    // later. A missing body is left out, not written as null.
    for (ZEOBody* body : {body1, body2}) {
      if (body) objects.Append(body);
    }
    objects.Append(cells);
    int nbObjects = objects.Size();
    record.Count("NbTopoAll", nbObjects, AnyNumber);
    record.Objects("AllObjects", nbObjects, objects);
  } else {
    record.Objects("_Bodies", 2, objects);
  }
  // Has to come before the numbers are read, since the cells found here limit them.
  if (record.IsReading()) TakeBodies(record, objects, cells);

  // With 5 cells and a first number of 3, the second may be at most 2, which keeps the index below
  // within the list. In older versions, the limit keeps the sum of both numbers within an int.
  record.Count("NbTgtCells1", nbCells1, isTogether ? cells.Size() : AnyNumber);
  record.Count("NbTgtCells2", nbCells2, (isTogether ? cells.Size() : AnyNumber) - nbCells1);
  if (!isTogether && nbCells1 + nbCells2 > 0) record.Objects("TargetCells", nbCells1 + nbCells2, cells);
  // Writing ends here. An unsound record must not reach the loop, since its numbers may not fit
  // the list.
  if (!record.IsReading() || !record.IsSound()) return;
  ZEOKVXOutput::GetOut() << "NumTgtCells1 = " << nbCells1 << ", NumTgtCells2 = " << nbCells2 << "\n";
  for (int i = 0; i < nbCells1 + nbCells2; ++i) {
    // The list counts from 1, so the loop index is shifted. With numbers 3 and 2, entries 1 to 3
    // go to the first operand and 4 and 5 to the second.
    auto* cell = ZEOKVXCast<ZEOCell>(cells[i + 1]);
    record.Require(cell);
    (i < nbCells1 ? cells1 : cells2).Append(cell);
  }
}

// Takes the first two bodies. The other objects are cells.
void ZEOQDPolyDistanceBodyBodyGeoExt::Inputs::TakeBodies(ZEOQDPolyRecord& record,
                                                         const ZEOListPtrZEOIKVXObject& objects,
                                                         ZEOListPtrZEOIKVXObject& cells) {
  for (ZEOIKVXObject* object : objects) {
    record.Require(object);
    auto* body = ZEOKVXCast<ZEOBody>(object);
    if (!body) {
      cells.Append(object);
    } else if (body2) {
      // A third body is only reported: it neither replaces one of the first two nor joins the
      // cells.
      ZEOKVXOutput::GetOut() << "ZEOLoadPolyDistanceBB error, extra body unexpected\n";
    } else {
      (body1 ? body2 : body1) = body;
    }
  }
  record.Require(body1 && body2);
}

// Works on a copy of the inputs, so values read through it wouldn't reach the operator; loading
// uses Inputs directly. The initialisers go by position and must follow the order of the fields in
// Inputs.
void ZEOQDPolyDistanceBodyBodyGeoExt::DescribeRecord(ZEOQDPolyRecord& record) {
  Inputs inputs{options,
                _Operand1.GetOperandBody(),
                _Operand2.GetOperandBody(),
                _Operand1.GetTargetCells(),
                _Operand2.GetTargetCells(),
                ZEOTopData(_Configuration.Get())};
  inputs.DescribeRecord(record);
}

void ZEOQDPolyDistanceBodyBodyGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperGeoExt::WriteOutputExt(stream);
  ZEOMathPoint points[2];
  // GetPoints doesn't set a point that has no object, so its default value is written then.
  GetPoints(points[0], points[1]);
  stream.WritePoint("_ResultPoint1", points[0]);
  stream.WritePoint("_ResultPoint2", points[1]);
  stream.WriteDouble("DistanceBodyBody", _Distance);
}

unsigned char ZEOQDPolyDistanceBodyBodyGeoExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                                 int version) {
  // Starts from the inherited verdict, which the tests below can only lower. None of them ends the
  // comparison, so one report can show several differences.
  unsigned char isSame = ZEOQDPolyOperGeoExt::ValidateOutputExt(reference, report, version);
  ZEOMathPoint expected[2], points[2];
  double distance = -1;
  reference.ReadPoint("ResultPoint1", expected[0]);
  reference.ReadPoint("ResultPoint2", expected[1]);
  reference.ReadDouble("Distance", distance);
  // The reference distance and points are multiplied by the scale ratio, while the actual results
  // are taken as they are.
  const double ratio = GetKVXTQBScaleManager() ? GetKVXTQBScaleManager()->GetScaleRatio() : 1;
  distance *= ratio;
  report << "Reference Distance: " << distance << "\nActual Distance: " << _Distance << "\n";

  const ZEOTolerance& tolerance = _PolyFactory.GetTolerance();
  const double resolution = tolerance.ResolutionForLengthTest();
  // With a resolution of 0.001 and a large one of 0.1, 0 against 0.0005 passes by the first and 50
  // against 50.05 by the second. The sign counts: 5 against -5 differs by 10. The same limit is
  // used for the points below.
  const bool areTiny = std::abs(distance) < resolution && std::abs(_Distance) < resolution;
  const double allowed = areTiny ? resolution : tolerance.LargeResolutionForLengthTest();
  if (const double difference = _Distance - distance; std::abs(difference) > allowed) {
    report << "Distance Mapping KO!!: " << difference
           << (difference < 0 ? " (Actual < Reference)\n" : " (Actual > Reference)\n");
    isSame = 0;
  }
  GetPoints(points[0], points[1]);
  const double relative = ZEOGetDefaultTolerance().EpsgForRelativeTest();
  for (int i = 0; i < 2; ++i) {
    const ZEOMathPoint scaled = ratio * expected[i];
    bool isThere = true;
    // Each axis has to pass by itself, and the limit grows with the coordinate. With a relative
    // tolerance of 1e-6 and 0.1 allowed, 1000 against 1000.05 passes, as 0.05 is below about 0.001
    // + 0.1.
    for (int axis = 0; axis < 3; ++axis) {
      const double a = points[i].GetCoord(axis), b = scaled.GetCoord(axis);
      isThere = isThere && std::abs(a - b) <= std::max(std::abs(a), std::abs(b)) * relative + allowed;
    }
    if (isThere) continue;
    report << "ResultPoint" << i + 1 << " Mapping KO!!: " << points[i].DistanceTo(scaled) << "\n";
    isSame = 0;
  }
  if (isSame) report << "Quick tests completed successfully.\n";
  return isSame;
}
