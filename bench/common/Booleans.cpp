/*
 * Makes pairs of operands and times their union on two levels: directly on polyhedral bodies, or
 * through the operator on the bodies of a factory. Meshes are turned into operands, with a check
 * if requested, and then go to the run for their level. Only that run is measured. `Adapt` and
 * `Import` convert between the two kinds of bodies. Failures of checks, conversions and runs
 * become exceptions, so no time is returned for them.
 */
#include "common/Booleans.h"

#include <cmath>
#include <memory>
#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Timing.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"

using namespace support;

namespace bench {

Operands MakeCrossingSpheres(int nbTriangles) {
  const Triangles sphere = MakeSphere(100, nbTriangles);
  // The centres are about 55 apart and the radii are 100, so the surfaces cross.
  return {sphere, Triangles(sphere).Move(50.3, 20.1, 10.7)};
}

// Both meshes are the same, so all triangles coincide with one of the other operand.
Operands MakeEqualSpheres(int nbTriangles) { return {MakeSphere(100, nbTriangles), MakeSphere(100, nbTriangles)}; }

Operands MakeTurnedSpheres(int nbTriangles) {
  const Triangles sphere = MakeSphere(100, nbTriangles);
  return {sphere, Triangles(sphere).Turn({1, 2, 3}, 0.01)};
}

Operands MakeCrossingCylinders(int nbSegments) {
  // Moving by -50 centres the length of 100 on the origin before turning. The last turn is the
  // same for both, so it doesn't change how they cross: that comes from the turn by 1.1 and the
  // small shift of the second one.
  return {MakeCylinder(10, 100, nbSegments).Move(0, 0, -50).Turn({1, 2, 3}, 0.7),
          MakeCylinder(8, 100, nbSegments).Move(0.3, 0.1, -50).Turn({1, 0, 0}, 1.1).Turn({1, 2, 3}, 0.7)};
}

Operands MakeCrossingTiledCubes(int nbFaces) {
  // Rounds to a full grid: 1000 faces give 13 divisions and thus 6 * 13 * 13 = 1014 faces.
  const Triangles cube = MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbFaces / 6.0))), 1);
  return {cube, Triangles(cube).Turn({1, 2, 3}, 0.5).Move(30, 20, 10)};
}

Triangles MakePlate() { return MakeBox({0, 0, 0}, {250, 250, 5}); }

// The remainder is the column and the integer quotient the row: hole 27 is at (25, 15). The drill
// reaches from -2 to 7, so it sticks out of the plate of thickness 5 on both sides. Holes 0 to 624
// fit on the plate.
Triangles MakeDrill(int hole) { return MakeCylinder(3, 9, 24).Move(5 + 10 * (hole % 25), 5 + 10 * (hole / 25), -2); }

ZEORef<ZEOPolyBody> MakePolyOperand(const Triangles& mesh, Checked checked) {
  ZEORef<ZEOPolyBody> body = MakePolyBody(mesh);
  // The check runs on the same body that is returned, so the Boolean gets the body that was
  // checked, not a copy.
  if (checked && ZEOPolyIsZEOBodyReady(body.Get(), ZEOTolerance(), 0, nullptr, nullptr) != S_OK)
    throw std::runtime_error("an operand is not valid");
  return body;
}

ZEOBody* MakeOperand(const Factory& factory, const Triangles& mesh, Checked checked, Kind kind) {
  ZEOBody* body = MakeBody(factory, mesh, kind);
  if (!checked) return body;
  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
  if (checker->Run() != 0) throw std::runtime_error("an operand is not valid");
  return body;
}

ZEORef<ZEOPolyBody> Adapt(ZEOBody& body) {
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(&body, nullptr));
  // Has to be set before Run.
  adapter->EnablePolyVolumeMode();
  ZEORef<ZEOPolyBody> image;
  if (adapter->Run(image.Out(), 0) != S_OK) throw std::runtime_error("the adapter has no result");
  return image;
}

ZEOBody* Import(const Factory& factory, ZEOPolyBody& polyBody) {
  // Overrides the one answer that makes the importer use the meshes of the polyhedral body instead
  // of copies. The importer gets its address, so it has to be declared first and live longer.
  struct : ZEOQDPolyImportCustomizer {
    unsigned char DisableCopyOfPolySurfaces() const override { return 1; }
  } sharing;
  ZEOQDPolyBodyPrivateImporter importer(polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr, &sharing,
                                        0);
  ZEOBody* body = nullptr;
  if (importer.Run(body) != S_OK) throw std::runtime_error("the importer has no result");
  return body;
}

ZEORef<ZEOPolyBody> RunPolyBoolean(ZEODynBooleanType type, ZEOPolyBody& first, ZEOPolyBody& second) {
  ZEOPolyBodyBoolean boolean(0.001);
  // The order matters for a removal, which isn't symmetric.
  boolean.AddOperand(&first);
  boolean.AddOperand(&second);
  ZEOPolyBodyNaryObserver observer;
  ZEORef<ZEOPolyBody> result;
  if (boolean.Run(type, result.Out(), &observer) != S_OK) throw std::runtime_error("the Boolean has no result");
  return result;
}

ZEOBody* RunOperator(const Factory& factory, ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
  // `topData` gets a plain pointer to the journal, so the reference has to be declared first to
  // outlive it. The journal is dropped on return: it is only there for its share of the time.
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePolyBooleanTopOper(factory.Get(), &topData, type, first, second));
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  oper->RunAndGetResult(result, error.Out());
  // The result alone decides about success. The returned status isn't looked at.
  if (!result) throw std::runtime_error("the operator has no result");
  return result;
}

double TimePolyUnion(const Operands& operands, Checked checked) {
  const ZEORef<ZEOPolyBody> first = MakePolyOperand(operands.first, checked);
  const ZEORef<ZEOPolyBody> second = MakePolyOperand(operands.second, checked);
  // Declared outside the lambda, so that releasing the result isn't measured.
  ZEORef<ZEOPolyBody> result;
  return Measure([&] { result = RunPolyBoolean(ZEOBoolUnion, *first, *second); });
}

double TimeOperatorUnion(const Operands& operands, Checked checked) {
  // Each call has its own factory and new operands, so nothing that one run leaves in a body can
  // speed up the next. The factory is destroyed after the measurement.
  const Factory factory;
  ZEOBody* first = MakeOperand(factory, operands.first, checked);
  ZEOBody* second = MakeOperand(factory, operands.second, checked);
  return Measure([&] { RunOperator(factory, ZEOBoolUnion, first, second); });
}

}  // namespace bench
