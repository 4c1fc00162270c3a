#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "support/Bodies.h"

// The operands and runs that all benchmarks of the Boolean share. A run that fails throws.
namespace bench {

struct Operands {
  support::Triangles first, second;
};

// Of about so many triangles each.
Operands MakeCrossingSpheres(int nbTriangles);
Operands MakeEqualSpheres(int nbTriangles);
Operands MakeTurnedSpheres(int nbTriangles);  // By 0.01: nearly all triangles are cut.
// Of so many segments each, and square to no axis: all long triangles are tilted needles.
Operands MakeCrossingCylinders(int nbSegments);
// Of about so many faces each.
Operands MakeCrossingTiledCubes(int nbFaces);

// A plate, and the cylinders for its holes: 25 in a row.
support::Triangles MakePlate();
support::Triangles MakeDrill(int hole);

// Results of operators are checked, and so is what a host has read. Of checked operands only the surroundings of the
// cuts are looked at; of others the polyhedral Boolean leaves its result unchecked, and the operator checks all of it.
enum Checked : bool { NeverChecked, CheckedBefore };

ZEORef<ZEOPolyBody> MakePolyOperand(const support::Triangles& mesh, Checked checked);
ZEOBody* MakeOperand(const support::Factory& factory, const support::Triangles& mesh, Checked checked,
                     support::Kind kind = support::Kind::Solid);

// As operators do it: with volumes, and sharing the meshes.
ZEORef<ZEOPolyBody> Adapt(ZEOBody& body);
ZEOBody* Import(const support::Factory& factory, ZEOPolyBody& polyBody);

// With an observer; with a journal.
ZEORef<ZEOPolyBody> RunPolyBoolean(ZEODynBooleanType type, ZEOPolyBody& first, ZEOPolyBody& second);
ZEOBody* RunOperator(const support::Factory& factory, ZEODynBooleanType type, ZEOBody* first, ZEOBody* second);

// The seconds of one union. The bodies are made anew each time, before the clock starts.
double TimePolyUnion(const Operands& operands, Checked checked);
double TimeOperatorUnion(const Operands& operands, Checked checked);

}  // namespace bench
