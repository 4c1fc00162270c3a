#pragma once

#include <cstdint>

#include "ZEOGeometricObjects/ZEOIKVXObject.h"

// What a definition describes. The numbers are stored in records.
enum class ZEOKVXDefinition : std::uint8_t {
  Factory = 1,
  // Parts of objects: counted, without a tag, and in no factory.
  Mesh = 2,
  ProxyMesh = 3,
  SubMesh = 4,
  PolyLine = 5,
  VertexLine = 6,
  MeshCurve = 7,
  PolyBody = 8,
  Point = 10,
  PointOnCurve = 11,
  PointOnSurface = 12,
  MacroPoint = 13,
  ExactGeometry = 20,
  EdgeCurve = 21,
  PolyCurve = 22,
  CurveOnPolySurface = 23,
  CurveOnPlane = 24,
  CouplingCurve = 25,
  PolySurface = 26,
  GeoPolyBody = 27,
  CurveOnExactSurface = 28,
  Vertex = 40,
  Edge = 41,
  Loop = 42,
  VertexInFace = 43,
  Face = 44,
  Wire = 45,
  Shell = 46,
  VertexDomain = 47,
  Lump = 48,
  Volume = 49,
  Body = 50
};

// The definitions of topology, with the kinds of their objects, in the order in which they are written: after the
// factories and all geometry. Uses are created again in this order.
struct ZEOKVXTopologyDefinition {
  ZEOKVXDefinition type;
  ZEOKVXKind kind;
  int group;
};
inline constexpr ZEOKVXTopologyDefinition ZEOKVXTopologyDefinitions[] = {
    {ZEOKVXDefinition::Vertex, ZEOKVXKind::Vertex, 2}, {ZEOKVXDefinition::Edge, ZEOKVXKind::Edge, 3},
    {ZEOKVXDefinition::Loop, ZEOKVXKind::Loop, 4},     {ZEOKVXDefinition::VertexInFace, ZEOKVXKind::VertexInFace, 4},
    {ZEOKVXDefinition::Face, ZEOKVXKind::Face, 5},     {ZEOKVXDefinition::Wire, ZEOKVXKind::Wire, 6},
    {ZEOKVXDefinition::Shell, ZEOKVXKind::Shell, 7},   {ZEOKVXDefinition::VertexDomain, ZEOKVXKind::VertexInVolume, 8},
    {ZEOKVXDefinition::Volume, ZEOKVXKind::Volume, 9}, {ZEOKVXDefinition::Lump, ZEOKVXKind::Lump, 10},
    {ZEOKVXDefinition::Body, ZEOKVXKind::Body, 11},
};

// Returns null if the definition isn't one of topology.
inline const ZEOKVXTopologyDefinition* ZEOKVXFindTopologyDefinition(ZEOKVXDefinition type) {
  for (const ZEOKVXTopologyDefinition& definition : ZEOKVXTopologyDefinitions) {
    if (definition.type == type) return &definition;
  }
  return nullptr;
}

// Kinds of exact geometry, and flags.
enum class ZEOKVXExactKind : std::uint8_t { Line = 1, Circle, Plane, Cylinder, Sphere, Cone, Torus };
enum ZEOKVXMeshMarks : std::uint8_t { WithNormals = 1, WithUVs = 2, NotEditable = 4 };
enum ZEOKVXTopologyMarks : std::uint8_t {
  MadePolyhedral = 1,
  Frozen = 2,
  WithGeometricLabel = 4,
  WithTopologicalLabel = 8
};
