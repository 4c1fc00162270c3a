/*
 * Helpers around models and the bodies made from them. A model can be stored in a record or, for
 * debugging, in a file of its own, which is only written if a capture folder is set. Another part
 * turns a surface mesh into a polyhedral body: the subdivision is given a manager that chooses two
 * positions at which a closed edge is cut, preferably at sharp corners. The creator of vertices is
 * one shared object per thread, which is filled anew each time it is requested.
 */
#include "orm/ZEOQDPolyORMUtilities.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

// Heron's formula. Due to rounding, the product may be negative.
double ZEOQDPolyORMTriangleArea(const ZEOMathPoint& p, const ZEOMathPoint& q, const ZEOMathPoint& r) {
  const double a = p.DistanceTo(q), b = q.DistanceTo(r), c = r.DistanceTo(p), s = (a + b + c) / 2.0;
  return std::sqrt(std::max(0.0, s * (s - a) * (s - b) * (s - c)));
}

// `path` is emptied first, so it stays empty whenever this returns false: if no folder is set, or
// if it neither exists nor can be created. The name is appended to the folder without a separator.
bool ZEOQDPolyORMGetDebugFilePath(const ZEOUnicodeString& name, ZEOUnicodeString& path) {
  path = ZEOUnicodeString();
  if (!ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface) return false;
  const ZEOUnicodeString folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (ZEOFileAccess(folder) != 0 && ZEOCreateDirectory(folder) != 0) return false;
  path = folder + name;
  return true;
}

// Reading replaces the caller's model by a new one, and only reading applies the scale ratio, so
// models are written unscaled.
void ZEOQDPolyORMRecordModel(ZEOQDPolyRecord& record, ZEORef<ZEOKVXOrmModel>& model) {
  if (record.IsLookingThrough()) return;
  ZEOKVXStream& stream = record.GetStream();
  if (!record.IsReading()) {
    model->Write(stream, 1);
    return;
  }
  model.Reset(ZEOKVXOrmModel::Create(3));
  record.Require(model->Read(stream) == S_OK);
  if (record.GetScaleRatio() != 1.0) model->Transform(ZEOMathTransformation(ZEOMathPoint(), record.GetScaleRatio()));
  // The replay gets a reference of its own. It is detached so that the temporary doesn't release
  // it at the end of the statement.
  if (ZEOExtKVXReplay* replay = stream.GetReplay()) {
    replay->AddToolsToDelete(ZEORef<ZEOKVXOrmModel>::Share(model.Get()).Detach());
  }
}

void ZEOQDPolyORMSaveModel(const ZEOKVXOrmModel& model, const char* name) {
  ZEOUnicodeString path;
  if (!ZEOQDPolyORMGetDebugFilePath(name, path)) return;
  ZEOKVXStream stream(path, 11);
  // Opening the header fills in `position` and `word`, which closing it needs again after the
  // model is written.
  int position = 0;
  short word = 0;
  stream.OpenWriteStreamHeader(position, word, 1, "");
  model.Write(stream, 0);
  stream.CloseWriteStreamHeader(position, word);
}

// Each call empties the set and fills it again, so a reference from an earlier call in the same
// thread sees the new vertices. Null leaves the set empty.
ZEOQDPolyORMBoundingEdgesVertexCreator& ZEOQDPolyORMBoundingEdgesVertexCreator::GetInstance(
    const ZEORawCollint* meshVertices) {
  static thread_local ZEOQDPolyORMBoundingEdgesVertexCreator instance;
  instance._MeshVertices.RemoveAll();
  if (meshVertices) {
    for (const int vertex : *meshVertices) instance._MeshVertices.Insert(vertex);
  }
  return instance;
}

unsigned char ZEOQDPolyORMBoundingEdgesVertexCreator::IsVertexToCreate(ZEOPolyBody*, ZEOPolyFace*, int meshVertex) {
  return _MeshVertices.Contains(meshVertex);
}

// Adds the positions at which a closed edge is to be cut. A cut that is already there is kept, and
// only the opposite position is added: with 8 bars, `half` is 5, and a cut at 6 leads to 6 + 4 =
// 10, which wraps to 2.
void ZEOQDPolyORMEdgesVtxManager::GetVerticesIdxAmongClosedEdge(
    const ZEORawCollint& vertices, const ZEOIPolySurfaceVertexPositionConstLayer& positions, ZEORawCollint& cuts) {
  // Positions in the list run from 1 to the number of bars; the last entry repeats the first.
  const int nbBars = vertices.Size() - 1, half = (vertices.Size() + 1) / 2;
  if (nbBars < 2) return;
  // Adding twice the number of bars keeps the dividend from becoming negative for positions a
  // little below 1. With 8 bars, 0 becomes 8, and 9 becomes 1.
  const auto wrap = [&](int k) { return (k - 1 + 2 * nbBars) % nbBars + 1; };
  if (cuts.Size() > 0) {
    cuts.Append(wrap(cuts[1] + half - 1));
    return;
  }
  const auto getPoint = [&](int k) {
    ZEOMathPoint point;
    positions.GetPosition(vertices[wrap(k)], point);
    return point;
  };
  std::vector<double> turns(nbBars + 1);
  ZEOMathPoint last = getPoint(0), point = getPoint(1);
  for (int k = 1; k <= nbBars; ++k) {
    const ZEOMathPoint next = getPoint(k + 1);
    // The angle between the bar that arrives at the point and the one that leaves it: 0 where the
    // edge runs straight on. Entry 0 of the list isn't used.
    turns[k] = (point - last).GetAngleTo(next - point);
    last = std::exchange(point, next);
  }
  const auto getTurn = [&](int k) { return turns[wrap(k)]; };
  // Decides between equal turns by coordinates, so that the choice doesn't depend on the point at
  // which the list begins.
  const auto isLower = [](const ZEOMathPoint& a, const ZEOMathPoint& b) {
    return std::tuple(a.GetX(), a.GetY(), a.GetZ()) < std::tuple(b.GetX(), b.GetY(), b.GetZ());
  };
  int sharpest = 1;
  double largest = -1.0;
  for (int k = 1; k <= nbBars; ++k) {
    const double turn = getTurn(k);
    if (turn < largest || (turn == largest && !isLower(getPoint(k), getPoint(sharpest)))) continue;
    sharpest = k;
    largest = turn;
  }

  // On the other side, a corner near the middle is better than the middle itself.
  const int middle = wrap(sharpest + half - 1), width = std::max((vertices.Size() + 1) / 6, 1);
  int second = middle;
  double turnAtCorner = 0.0;
  // With 24 bars and the sharpest corner at 3, the middle is 15 and the width 4, so positions 11
  // to 19 are compared. `k` may leave the range of the list, which is why it is wrapped before it
  // is stored.
  for (int k = middle - width; k <= middle + width; ++k) {
    if (getTurn(k) <= turnAtCorner) continue;
    second = wrap(k);
    turnAtCorner = getTurn(k);
  }
  // A corner must turn at least 1.8 degrees more than the middle to be preferred to it.
  if (turnAtCorner - getTurn(middle) < ZEOPI / 100.0) second = middle;
  // With 2 or 3 bars, the search around the middle reaches the sharpest position itself. Positions
  // 1 and 2 are then used, since the two cuts must differ.
  if (second == sharpest) {
    cuts = {1, half};
  } else {
    cuts = {sharpest, second};
  }
}

// `body` receives a new object before the run, so a pointer that isn't null doesn't mean success:
// only the returned code tells.
HRESULT ZEOQDPolyORMSubdivideSurface(ZEOIPolyMesh& mesh, ZEOPolyTrianglePartitionDefiner& partition, ZEOPolyBody*& body,
                                     ZEOMapOfPtrToInt* faceValues, const ZEORawCollint* linkedVertices) {
  body = ZEOPolyBody::NewNative(false);
  ZEOPolySurfaceSubdividor subdividor(mesh, partition);
  subdividor.AllowNonManifoldPolyBody();
  if (linkedVertices) subdividor.SetListOfSurfVtxLinkedToPolyVtx(*linkedVertices);
  ZEOQDPolyORMEdgesVtxManager manager;
  subdividor.SetEdgesVtxManager(&manager);
  return subdividor.Run(body, faceValues);
}
