#include "public/ZEOQDPolyShellBodyTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyShellBodyTopExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyShellBodyTopOper)

ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                         const ZEOListPtrZEOFace& faces,
                                                         const ZEORawCollint* orientations) {
  if (!ZEOQDPolyArePolyhedral(faces)) return nullptr;
  ZEOBody* noBody = nullptr;
  const unsigned char keep = 1;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyShellBodyTopOper>(factory, topData, noBody, faces, keep,
                                                               orientations ? *orientations : ZEORawCollint());
}

ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                         const ZEOListPtrZEOFace& faces, unsigned char keep) {
  if (!ZEOQDPolyArePolyhedral(body, faces)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyShellBodyTopOper>(factory, topData, body, faces, keep);
}

// The kind under which a body was recorded tells the mode; without one the faces were loose.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyShellBody(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const unsigned char keep = loader.GetChangedInputs().Size() != 1;
  const ZEOListPtrZEOIKVXObject& inputs = keep ? loader.GetReadInputs() : loader.GetChangedInputs();
  ZEOBody* body = loader.Select<ZEOBody>(inputs).Get(1);
  const ZEOListPtrZEOFace faces = loader.Select<ZEOFace>(loader.GetReadInputs());
  return loader.Finish(body
                           ? ZEOCreatePolyShellBodyTopOper(loader.GetFactory(), &loader.GetTopData(), body, faces, keep)
                           : ZEOCreatePolyShellBodyTopOper(loader.GetFactory(), &loader.GetTopData(), faces, nullptr));
}
