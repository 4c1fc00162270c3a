/*
 * Connects the public lay-down operator with the extensions that do the work. The setters write
 * into the options of the extension and belong before the run; the getters read the outcome that
 * the run leaves there. ZEOCreatePolyLayDownTopOper checks the bodies and chooses the extension by
 * the kind of support. The loader restores a recorded operator through the same function, so a
 * record must pass the same checks.
 */
#include "public/ZEOQDPolyLayDownTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyLayDownOnExactSupportTopExt.h"
#include "ZEOQDPolyLayDownOnPolySupportTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyLayDownTopOper)

void ZEOQDPolyLayDownTopOper::SetTolerance(double tolerance) {
  GetExtension().options.tolerance = tolerance;
  // The flag lets records and dumps tell a given tolerance from the default, even if the values
  // are equal.
  GetExtension().options.hasClientTolerance = true;
}
void ZEOQDPolyLayDownTopOper::SetDuplicationMode(unsigned char duplicate) {
  // With 0, a run may change the cells of the caller's body in place.
  GetExtension().options.duplicatesCells = duplicate;
}
void ZEOQDPolyLayDownTopOper::SetSimplificationMode(unsigned char simplify) {
  GetExtension().options.simplifiesCells = simplify;
}
void ZEOQDPolyLayDownTopOper::SetJournalType(ZEOKVXJournal::Type type) { GetExtension().options.journalType = type; }
ZEOLayDownDiagnostic ZEOQDPolyLayDownTopOper::GetDiagnostic() const { return GetExtension().GetDiagnostic(); }
ZEOLayDownAnalysis ZEOQDPolyLayDownTopOper::GetAnalysis() const { return GetExtension().GetAnalysis(); }
unsigned char ZEOQDPolyLayDownTopOper::IsResultFullyCoveringInitialBody() const {
  return GetExtension().IsResultFullyCoveringInitialBody();
}
unsigned char ZEOQDPolyLayDownTopOper::IsResultDisconnectingTargetBody(ZEOListPtrZEOCell& cells,
                                                                       ZEOListPtrZEODomain& domains) {
  return GetExtension().IsResultDisconnectingTargetBody(cells, domains);
}

ZEOQDPolyLayDownTopOper* ZEOCreatePolyLayDownTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                     ZEOBody* bodyToLayDown, ZEOBody* support) {
  if (!bodyToLayDown || !support) return nullptr;
  short dimension = 0;
  unsigned char isHomogeneous = 0;
  bodyToLayDown->GetHighestDimension(dimension, isHomogeneous);
  // A polyhedral body may have wires and points, an exact one only points. An exact wire has
  // dimension 1, which exceeds 0, and is refused.
  if (dimension > (ZEOQDPolyArePolyhedral(bodyToLayDown) ? 1 : 0)) return nullptr;
  if (ZEOQDPolyArePolyhedral(support)) {
    return ZEOQDPolyCreateTopOperator<ZEOQDPolyLayDownTopOper, ZEOQDPolyLayDownOnPolySupportTopExt>(
        factory, topData, *bodyToLayDown, *support);
  }
  const bool isPlaneKnown = ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(1712);
  // An exact support must be an infinite plane, and streams that aren't newer than this version
  // don't know that case.
  if (!isPlaneKnown || !ZEOTopBodyTools::GetInfinitePlanarBodySurface(support)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyLayDownTopOper, ZEOQDPolyLayDownOnExactSupportTopExt>(
      factory, topData, *bodyToLayDown, *support);
}

// The body is one of the changed inputs if its own cells are laid down. Otherwise it precedes the support among the
// read inputs.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyLayDown(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyLayDownOptions options;
  if (!loader.PeekFields(options)) return nullptr;
  const bool isChanged = loader.GetChangedInputs().Size() == 1;
  if (loader.GetReadInputs().Size() != (isChanged ? 1 : 2)) return nullptr;
  // Duplication and a changed body exclude each other, so a record that has both or neither is
  // refused. Version 1 records are exempt.
  if (options.recordVersion >= 2 && options.duplicatesCells == isChanged) return nullptr;
  ZEOBody* body = isChanged ? loader.GetChangedInput<ZEOBody>(1) : loader.GetReadInput<ZEOBody>(1);
  // Ranks start at 1. The support is the only read input if the body is changed, and the second
  // one otherwise.
  ZEOBody* support = loader.GetReadInput<ZEOBody>(isChanged ? 1 : 2);
  return loader.Finish(ZEOCreatePolyLayDownTopOper(loader.GetFactory(), &loader.GetTopData(), body, support));
}
