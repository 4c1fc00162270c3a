// How a drafted strip is extended until it reaches a target.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"
#include "sweep/ZEOQDPolySweepLengthComputer.h"
#include "sweep/ZEOQDPolyValuesOnWires.h"

using Engine = ZEOQDPolyDraftStripEngine;

// Extends the strip at its own angle, straight along the draft direction, or straight only if the angle gives no strip.
// If nothing can be extended, the strip stays as it is.
void Engine::ExtendToTarget(double start, double end, ZEOQDPolySideEdges* sideEdges) {
  const int nbTries = options.extrapolMode == 2 ? 2 : 1;
  for (int attempt = 1; attempt <= nbTries && !_Extension; ++attempt) {
    const std::unique_ptr<Engine> extension = PrepareExtension(attempt == options.extrapolMode);
    if (!extension) return;
    extension->RecordKVXProgressBar(CreateSubProgressBar(start + (attempt - 1) * (end - start) / nbTries,
                                                         start + attempt * (end - start) / nbTries));
    ZEOQDPolySideEdges edges;
    _ExtensionStatus = extension->ComputeStrip(_Journal.Get(), &edges);
    if (extension->HasBeenInterrupted()) Interrupt();
    if (_ExtensionStatus < 0) continue;
    if (sideEdges) sideEdges->Append(edges);
    _OnOffset = extension->_OnOffset;
    if (extension->_OffsetExtremities.Size() == _OffsetExtremities.Size()) {
      _OffsetExtremities = extension->_OffsetExtremities;
    }
    _Extension = _Working.Add(extension->TakeStrip());
    _ExtensionWire = _Working.Add(extension->TakeOffsetWire());
  }
}

// Returns null if the strip leads both along the normal of the profile plane and against it, and if there is nothing to
// reach.
std::unique_ptr<Engine> Engine::PrepareExtension(bool isPerpendicular) {
  std::vector<double> angles = options.localDraftAngles;
  if (options.draftAngle) angles.push_back(*options.draftAngle);
  if (angles.empty()) return nullptr;
  const auto [least, most] = std::ranges::minmax(angles);
  const std::optional<double> angle = ChooseExtensionAngle(least, most, isPerpendicular);
  if (!angle) return nullptr;

  const int level = options.extrapolAccuracyLevel;
  ZEOQDPolySweepLengthComputer::Options wanted;
  ZEOListPtrZEOVertex angleVertices;
  std::vector<double> vertexAngles;
  if (!isPerpendicular && least < most)
    FindOffsetVertexAngles(options.draftAngle.value_or(*angle), angleVertices, vertexAngles);
  wanted.draftAngle = *angle;
  wanted.side = options.draftSide;
  wanted.stopLength = 10 * _Tolerance.CoarseResolutionForLengthTest();
  wanted.allowUpToPlane = options.extrapolatesToPlane;
  wanted.offsetByPlane = options.offsetByPlane;
  wanted.perVertexMode = level > 0;
  if (level > 0) {
    wanted.angleVertices = angleVertices;
    wanted.angles = vertexAngles;
  }
  ZEOQDPolySweepLengthComputer computer(*_OffsetWire, *options.targetBody, _Plane);
  if (computer.Run(wanted) != S_OK) return nullptr;

  auto extension = std::make_unique<Engine>(_PolyFactory, *_OffsetWire, _Plane, _Configuration.Get());
  extension->strip = strip;
  extension->strip.isFirst = false;
  ZEOQDPolyDraftStripOptions& values = extension->options;
  values.draftSide = options.draftSide;
  values.draftAngle = *angle;
  values.offsetValue = computer.GetGlobalLength();
  values.offsetByPlane = computer.IsUpToPlane();
  values.bodyToPass = options.targetBody;
  values.roundedMode = options.roundedMode;
  values.coneEnvelope = options.coneEnvelope;
  values.innerLoopsRemoval = level > 0 || options.extrapolMode != 2;
  values.keepFinalAutoCheck = level > 1;
  values.localVertices = angleVertices;
  values.localDraftAngles = vertexAngles;
  if (!isPerpendicular && options.smoothBisectorMode) {
    values.smoothBisectorMode = true;
    ComputeOffsetVertexDirections(values.directedVertices, values.planarDirections);
  }
  if (level > 0 && !computer.IsUpToPlane())
    SetVertexValues(computer.GetResults(), !vertexAngles.empty(), level > 1, values);
  ExtendDeviations(values);
  return extension;
}

// Returns the angle of the strip that leads farthest across the direction or, with `isPerpendicular`, the one that
// leads straight along it, to the same side of the plane. Returns nothing if the strip's angles lead to both sides.
std::optional<double> Engine::ChooseExtensionAngle(double least, double most, bool isPerpendicular) const {
  const auto getSide = [&](double angle) {
    const double lean = angle - std::numbers::pi / 2;
    return std::fabs(lean) <= _Tolerance.LargeEpsgForAngleTest() ? 0 : lean < 0 ? -1 : 1;
  };
  const int low = getSide(least), high = getSide(most), side = low + high;
  if (low * high < 0) return std::nullopt;
  if (side == 0) return std::numbers::pi;
  if (isPerpendicular) return side < 0 ? 0 : std::numbers::pi;
  return side < 0 ? most : least;
}

void Engine::SetVertexValues(const std::vector<ZEOQDPolySweepLengthComputer::Result>& results, bool hasAngles,
                             bool hasLengths, ZEOQDPolyDraftStripOptions& values) {
  values.localVertices.RemoveAll();
  values.localDraftAngles.clear();
  values.smoothBisectorMode = true;
  if (!hasAngles && !hasLengths) return;
  for (const auto& [vertex, length, angle] : results) {
    values.localVertices.Append(vertex);
    if (hasAngles) values.localDraftAngles.push_back(angle);
    if (hasLengths) values.localOffsetValues.push_back(length);
  }
}

// Interpolates the angles of the offset vertices: from the angles at vertices of the input wire, at the points from
// which the offset vertices were moved. Vertices without such a point get the `common` angle.
void Engine::FindOffsetVertexAngles(double common, ZEOListPtrZEOVertex& vertices, std::vector<double>& angles) const {
  if (options.localDraftAngles.empty()) return;
  const ZEOQDPolyValuesOnWires known(GetInputBody(), options.localVertices);
  for (const auto& [vertex, sources] : _Filiation) {
    double sum = 0;
    int count = 0;
    for (const auto& source : sources) {
      const auto neighbours = source ? known.Find(*source) : std::nullopt;
      if (!neighbours) continue;
      const auto& [before, behind, share] = *neighbours;
      sum += (1 - share) * options.localDraftAngles[before - 1] + share * options.localDraftAngles[behind - 1];
      ++count;
    }
    vertices.Append(vertex);
    angles.push_back(count > 0 ? sum / count : common);
  }
}

// Lets ends that were moved elsewhere continue in the same direction, as far as the strip beside them.
void Engine::ExtendDeviations(ZEOQDPolyDraftStripOptions& values) const {
  for (const auto& [vertex, target, type] : options.deviations) {
    const int end = _InputExtremities.Locate(vertex);
    ZEOMathPoint from;
    if (end == 0 || vertex->GetPoint(from) < 0) continue;
    ZEOVertex* const next = _OffsetExtremities[end];
    const int local = values.localVertices.Locate(next);
    const double angle =
        local && !values.localDraftAngles.empty() ? values.localDraftAngles[local - 1] : *values.draftAngle;
    const double length =
        local && !values.localOffsetValues.empty() ? values.localOffsetValues[local - 1] : *values.offsetValue;
    const int newType = type > 0 && options.roundedMode ? 0 : type;
    const ZEOMathDirection way(target - from);
    const double lean = (way ^ _Plane.GetNormal()).Norm();
    double distance = length;
    if (lean > _Tolerance.LargeEpsgForAngleTest()) {
      distance = std::fabs(std::sin(angle) * length) / lean;
      const int directed = newType < 0 ? values.directedVertices.Locate(next) : 0;
      ZEOMathVector2D inPlane;
      if (directed && ProjectVectorOnProfilePlane(target - from, inPlane)) {
        const double cosine = std::fabs(values.planarDirections[directed - 1] * inPlane);
        if (cosine > _Tolerance.LargeEpsgForAngleTest()) distance /= cosine;
      }
    }
    values.deviations.push_back({next, target + distance * way, newType});
  }
}

// Makes one body of both strips. In a skeleton, they share the edges between them.
HRESULT Engine::MergeExtension() {
  if (!_Extension) return S_OK;
  ZEOQDPolyOrientedCells cells;
  for (const ZEODomain* domain : _Extension->GetDomains()) cells.Append(*domain);
  if (!strip.skeletonMode) _ExtensionCells = cells.cells;
  for (const ZEODomain* domain : _Strip->GetDomains()) {
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      if (!strip.skeletonMode || !_Extension->IsHolding(*cell)) cells.Append(*cell, orientation);
    }
  }
  _Strip = _Working.Add(_ToolKit.CreateBodyFromListOfCells(cells));
  if (_Journal && !strip.skeletonMode) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*_OffsetWire, *_Journal, 0, 0);
  }
  _OffsetWire = _ExtensionWire;
  return _Strip ? S_OK : E_FAIL;
}
