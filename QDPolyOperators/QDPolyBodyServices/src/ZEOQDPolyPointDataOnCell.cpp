/*
 * Writes and reads points that lie on a cell. Both directions go through the same record calls,
 * which take variables by reference, so the order of version, type, cell and specific data must be
 * the same in Stream and Unstream. On reading, the type and the cell decide which class is
 * created, and the new object then reads its own data.
 */
#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

// Unstream accepts this value only, so records with another version are not read.
constexpr short StreamVersion = 1;

// Creates an object whose points are still to be read. Returns null if the type doesn't fit the cell.
ZEOQDPolyPointDataOnCell* CreatePoint(ZEOCell* cell, short type) {
  // The parameters, positions and empty sets given here are placeholders, which StreamSpecData
  // replaces.
  ZEOVertex* vertex = ZEOKVXCast<ZEOVertex>(cell);
  if (vertex && type == ZEOQDPolyVertexPointType) return new ZEOQDPolyVertexPoint(*vertex);
  ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(cell);
  if (!edge) return nullptr;
  switch (type) {
    case ZEOQDPolyEdgePointParameterType:
      return new ZEOQDPolyEdgePointParameter(*edge, ZEOCrvParam());
    case ZEOQDPolyEdgePointPositionType:
      return new ZEOQDPolyEdgePointPosition(*edge, 0);
    case ZEOQDPolySetOfEdgePtParametersType:
      return new ZEOQDPolySetOfEdgePtParameters(*edge, {});
    case ZEOQDPolySetOfEdgePtPositionsType:
      return new ZEOQDPolySetOfEdgePtPositions(*edge, {});
    default:
      return nullptr;
  }
}

}  // namespace

void ZEOQDPolyPointDataOnCell::Dump(ZEOKVXOutput& out) const { out << " " << ZEOQDPolyNameAndTag{&_Cell} << " "; }

void ZEOQDPolyPointDataOnCell::Stream(ZEOQDPolyRecord& record) {
  short version = StreamVersion, type = GetType();
  ZEOCell* cell = &_Cell;
  record.Short("PointDataOnCellStreamVersion", version);
  record.Short("PointDataOnCellType", type);
  record.Object("CellSupport", cell);
  StreamSpecData(record);
}

ZEOQDPolyPointDataOnCell* ZEOQDPolyPointDataOnCell::Unstream(ZEOQDPolyRecord& record) {
  short version = -1, type = 0;
  record.Short("PointDataOnCellStreamVersion", version);
  // Stops before reading more, since the layout after another version isn't known.
  if (version != StreamVersion) return nullptr;
  ZEOCell* cell = nullptr;
  record.Short("PointDataOnCellType", type);
  record.Object("CellSupport", cell);
  // The reference owns the point until Detach hands it to the caller, so the point is released if
  // the record turns out to be unsound.
  ZEORef<ZEOQDPolyPointDataOnCell> point(CreatePoint(cell, type));
  if (point) point->StreamSpecData(record);
  return record.IsSound() ? point.Detach() : nullptr;
}

// The curve isn't written, since it is that of the edge.
void ZEOQDPolyPointDataOnCell::StreamParam(ZEOQDPolyRecord& record, const char* localLabel, const char* arcLabel,
                                           const ZEOEdge& edge, ZEOCrvParam& param) {
  // When writing, these hold the values to be written. When reading, the record overwrites them,
  // and the parameter is then rebuilt on the curve of the edge, which must therefore be known
  // already.
  double localParam = param.GetLocalParam();
  int arcNumber = param.GetArcNumber();
  record.Length(localLabel, localParam);
  record.Long(arcLabel, arcNumber);
  if (record.IsReading()) param.Set(edge.GetPolyCurve(), arcNumber, localParam);
}
