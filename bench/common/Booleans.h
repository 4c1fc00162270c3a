#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "support/Bodies.h"

// The operands and runs that all benchmarks of the Boolean share. Runs that fail throw an exception.
namespace bench {

struct Operands {
  support::Triangles first, second;
};

// These make operands with about `nbTriangles` triangles each.
Operands MakeCrossingSpheres(int nbTriangles);
Operands MakeEqualSpheres(int nbTriangles);
Operands MakeTurnedSpheres(int nbTriangles);  // rotated by 0.01, so that almost all triangles are cut
// Makes cylinders with this number of segments, which are oblique to all axes. All long triangles are tilted needles.
Operands MakeCrossingCylinders(int nbSegments);
// Makes cubes with about this number of faces.
Operands MakeCrossingTiledCubes(int nbFaces);

// A plate, and the cylinders for its holes, 25 in each row.
support::Triangles MakePlate();
support::Triangles MakeDrill(int hole);

// Whether the operands were checked, as results of operators are, and whatever a host has read. If they were, only the
// surroundings of the cuts are checked in the result. Otherwise, the polyhedral Boolean doesn't check its result, and
// the operator checks all of it.
enum Checked : bool { NeverChecked, CheckedBefore };

ZEORef<ZEOPolyBody> MakePolyOperand(const support::Triangles& mesh, Checked checked);
ZEOBody* MakeOperand(const support::Factory& factory, const support::Triangles& mesh, Checked checked,
                     support::Kind kind = support::Kind::Solid);

// These convert bodies as operators do: with volumes, and with shared meshes.
ZEORef<ZEOPolyBody> Adapt(ZEOBody& body);
ZEOBody* Import(const support::Factory& factory, ZEOPolyBody& polyBody);

// These run with an observer, or with a journal.
ZEORef<ZEOPolyBody> RunPolyBoolean(ZEODynBooleanType type, ZEOPolyBody& first, ZEOPolyBody& second);
ZEOBody* RunOperator(const support::Factory& factory, ZEODynBooleanType type, ZEOBody* first, ZEOBody* second);

// These return the seconds for one union. The bodies are made again each time, before the time is measured.
double TimePolyUnion(const Operands& operands, Checked checked);
double TimeOperatorUnion(const Operands& operands, Checked checked);

}  // namespace bench
