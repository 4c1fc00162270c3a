// Prepares what pads and pockets extrude: the caller's profile as polyhedral faces, or what it leaves free in its
// plane.

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyReach.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPadPocketTopExt.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "public/ZEOQDPolyPlanarBooleanTopOper.h"
#include "public/ZEOQDPolyShellFromClosedWireTopOper.h"

using Ext = ZEOQDPolyPadPocketTopExt;

// Finds the plane of a profile, which may leave it by the tolerance. The resolution is tried first: a profile that is
// narrower than the tolerance would otherwise count as a line.
static bool FindPlane(const ZEOBody& profile, const ZEOTolerance& lengths, double tolerance, ZEOMathPlane& plane) {
  // The second search runs only if the first fails, so a plane found at the resolution wins.
  // FillOutlines passes the resolution as its tolerance too, while ComputeComplement allows ten
  // times the large resolution.
  return ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(nullptr, profile, lengths.GetResolution(), plane) ||
         ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(nullptr, profile, tolerance, plane);
}

// Each step works on the profile that the step before it left in operands: conversion, then
// filling of wires, then the complement, which needs faces. A step that fails leaves a null
// profile, which skips the later ones and is caught by one test at the end. The range along the
// direction comes last, because it is measured from the final profile.
HRESULT Ext::PrepareOperands(ZEOQDPolyWorkingObjects& working, Operands& operands) {
  operands.bodyJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  operands.profileJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  operands.body = &_VolumeBody;
  // A body that is polyhedral already is used as it is, and its journal stays empty.
  if (!ZEOQDPolyArePolyhedral(operands.body)) {
    operands.body = Convert(working, _VolumeBody, ZEOKVXJournal::Modification, *operands.bodyJournal);
  }
  operands.profile = &_ProfileBody;
  const auto replaceProfile = [&](ZEOBody* profile) {
    operands.profile = profile;
    // Bodies made here are listed, the caller's own profile is not: Attempt deletes the cells of
    // the listed bodies from its journal.
    if (profile) operands.workingProfiles.push_back(profile);
  };
  ZEOKVXJournalList& journal = *operands.profileJournal;
  if (!ZEOQDPolyArePolyhedral(operands.profile)) {
    replaceProfile(Convert(working, _ProfileBody, ZEOKVXJournal::Creation, journal));
  }
  if (operands.profile && operands.profile->GetDimension() == 1) {
    replaceProfile(FillWires(working, *operands.profile, journal));
  }
  if (operands.profile && options.usesComplement) {
    replaceProfile(ComputeComplement(working, *operands.profile, journal));
  }
  if (!operands.body || !operands.profile) return E_FAIL;
  // For a profile beside the body, GetRange returns 1, and the extrusion meets nothing.
  const ZEOQDPolyReach reach(*operands.profile, options.direction);
  const double margin = _Tolerance.LargeResolutionForLengthTest();
  if (reach.GetRange(_VolumeBody, margin, operands.before, operands.behind) < 0) return E_FAIL;
  // The extrusion is longer than necessary, so that the diagonals of its sides don't leave the matter exactly at
  // corners.
  operands.before -= 0.1 * std::abs(operands.before);
  // The absolute value widens the range whatever the sign: a behind of 50 becomes 55 and one of
  // -10 becomes -9, just as a before of -20 becomes -22.
  operands.behind += 0.1 * std::abs(operands.behind);
  return S_OK;
}

ZEOBody* Ext::Convert(ZEOQDPolyWorkingObjects& working, ZEOBody& exact, ZEOKVXJournal::Type type,
                      ZEOKVXJournalList& journal) {
  // The conversion gets the given journal through topData, whereas the sub-operators below have
  // journals of their own that are copied afterwards.
  ZEOTopData topData(GetSoftwareConfiguration(), &journal);
  return working.Add(ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(&_PolyFactory, topData, &exact, type));
}

// Only the matter inside closed wires can be extruded.
ZEOBody* Ext::FillWires(ZEOQDPolyWorkingObjects& working, ZEOBody& wires, ZEOKVXJournalList& journal) {
  // The edges of all open wires are collected before the failure, so that the error shows each of
  // them. One open wire among closed ones is enough to refuse the profile.
  ZEOListPtrZEOCell edgesOfOpen;
  for (const ZEODomain* wire : wires.GetDomains()) {
    if (!static_cast<const ZEOWire*>(wire)->IsClosed()) edgesOfOpen.Append(wire->GetCells(1));
  }
  if (edgesOfOpen.Size() > 0) {
    Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", edgesOfOpen);
    return nullptr;
  }
  if (wires.GetNbDomains() > 1) return FillOutlines(working, wires, journal);
  // A single wire bounds its own sheet, and needs no plane.
  ZEOQDPolySubOperator fill(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyFillWireTopOper(&_PolyFactory, topData, &wires);
  });
  // Only one of the two ways of filling runs, so both use the progress from 0 to 5. The complement
  // takes 5 to 10, where Compute continues.
  if (RunSubOperator(fill, 0.0, 5.0) != S_OK) return nullptr;
  // The journal may already hold the conversion. Adding the fill keeps the chain from the caller's
  // wires to the new faces.
  journal.InsertCopy(*fill.GetJournal());
  return working.Add(fill.TakeResult());
}

// Fills several wires, which must lie in one plane. Wires inside others bound holes.
ZEOBody* Ext::FillOutlines(ZEOQDPolyWorkingObjects& working, ZEOBody& wires, ZEOKVXJournalList& journal) {
  ZEOMathPlane plane;
  if (!FindPlane(wires, _Tolerance, _Tolerance.GetResolution(), plane)) {
    Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", wires.GetCells(1));
    return nullptr;
  }
  ZEOPlane* surface = working.Add(_PolyFactory.CreatePlane(plane));
  ZEOQDPolySubOperator fill(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyShellFromClosedWireTopOper(&_PolyFactory, topData, wires, *surface);
  });
  if (RunSubOperator(fill, 0.0, 5.0) != S_OK) return nullptr;
  journal.InsertCopy(*fill.GetJournal());
  return working.Add(fill.TakeResult());
}

// ---------------------------------------------------------------------------------------------------------------------
// The complement

ZEOBody* Ext::ComputeComplement(ZEOQDPolyWorkingObjects& working, ZEOBody& profile, ZEOKVXJournalList& journal) {
  ZEOMathPlane plane;
  const double tolerance = 10 * _Tolerance.LargeResolutionForLengthTest();
  if (!FindPlane(profile, _Tolerance, tolerance, plane)) {
    Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", profile.GetCells(1));
    return nullptr;
  }
  ZEOBody* rectangle = MakeRectangle(working, plane);
  if (!rectangle) return nullptr;
  ZEOQDPolySubOperator remove(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarBooleanTopOper(&_PolyFactory, topData, rectangle, &profile);
  });
  // RunSubOperator is called even if no operator was created, so this setting needs its own test.
  if (remove) remove->SetBooleanType(ZEOBoolRemoval);
  if (RunSubOperator(remove, 5.0, 10.0) != S_OK) return nullptr;
  ZEOBody* complement = working.Add(remove.TakeResult());

  // Each face of the complement counts as a modification of all faces of the profile together: two
  // profile faces and three complement faces give three reports, each with both sources.
  ZEOListPtrZEOGeometry faces;
  for (ZEOCell* face : profile.GetCells(2)) faces.Append(face);
  for (ZEOCell* face : complement->GetCells(2)) journal.Report(ZEOKVXJournal::Modification, faces, {face});
  ZEOSetOfPtr isLeft;
  for (const ZEOCell* edge : complement->GetCells(1)) isLeft.Insert(edge);
  // The images are limited to edges that the complement really has. An edge that the removal left
  // alone is its own image.
  const auto getImages = [&](const ZEOCell* edge) {
    ZEOListPtrZEOGeometry images, left;
    remove.GetJournal()->FindLasts(edge, images, ZEOKVXJournal::OrItself);
    for (ZEOGeometry* image : images) {
      if (isLeft.Contains(image)) left.Append(image);
    }
    return left;
  };
  // The caller doesn't know the rectangle, so what is left of its edges is reported as created
  // from nothing.
  for (const ZEOCell* edge : rectangle->GetCells(1)) {
    for (ZEOGeometry* image : getImages(edge)) journal.ReportCreation({}, image);
  }
  for (ZEOCell* edge : profile.GetCells(1)) {
    const ZEOListPtrZEOGeometry images = getImages(edge);
    if (images.Size() > 0) journal.Report(ZEOKVXJournal::Modification, {edge}, images);
  }
  return complement;
}

// Creates a rectangle that covers the body, seen along the normal, and the origin of the plane.
ZEOBody* Ext::MakeRectangle(ZEOQDPolyWorkingObjects& working, const ZEOMathPlane& plane) {
  ZEOMathBox box;
  ZEOListValZEOMathPoint corners;
  if (_VolumeBody.GetBoundingBox(box) != S_OK || box.GetCorners(corners) < 0) return nullptr;
  const double margin = 10 * _Tolerance.LargeResolutionForLengthTest();
  // The limits only grow from their initial values, which keeps the origin inside. The margin
  // around each corner keeps the border clear of the outline of the box: with a margin of 1, a
  // corner at u = 80 pushes umax to at least 81.
  ZEOSurLimits limits;
  for (const ZEOMathPoint& corner : corners) {
    double u = 0, v = 0;
    plane.Project(corner, u, v);
    limits = {std::min(limits.umin, u - margin), std::max(limits.umax, u + margin), std::min(limits.vmin, v - margin),
              std::max(limits.vmax, v + margin)};
  }
  ZEOTopData topData(GetSoftwareConfiguration());
  return working.Add(ZEOQDPolyOperUtil::CreatePolyRectangle(&_PolyFactory, topData, plane, limits));
}
