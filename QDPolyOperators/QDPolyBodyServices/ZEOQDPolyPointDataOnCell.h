#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOKVXOutput;
class ZEOQDPolyCellPoint;
class ZEOQDPolyEdgePoint;
class ZEOQDPolyEdgePointParameter;
class ZEOQDPolyEdgePointPosition;
class ZEOQDPolyRecord;
class ZEOQDPolySetOfEdgePoints;
class ZEOQDPolySetOfEdgePtParameters;
class ZEOQDPolySetOfEdgePtPositions;
class ZEOQDPolyVertexPoint;

// The numbers are stored in records.
enum ZEOQDPolyPointDataOnCellType {
  ZEOQDPolyVertexPointType = 1,
  ZEOQDPolyEdgePointParameterType = 2,
  ZEOQDPolyEdgePointPositionType = 3,
  ZEOQDPolySetOfEdgePtParametersType = 4,
  ZEOQDPolySetOfEdgePtPositionsType = 5
};

// A point on a cell of a body, or several points on one edge, without geometry of its own. Operators pass these small
// objects around as couplings, limits and contacts.
//
// Tolerances are lengths along the edge; null means none.
class ZEO_OPERATORS_API ZEOQDPolyPointDataOnCell : public ZEOPolyRefCounted {
 public:
  ZEOCell& GetCell() const { return _Cell; }

  // Return the object itself if it is of that class, otherwise null.
  virtual ZEOQDPolyCellPoint* SafeCastToCellPoint() { return nullptr; }
  virtual ZEOQDPolyVertexPoint* SafeCastToVertexPoint() { return nullptr; }
  virtual ZEOQDPolyEdgePoint* SafeCastToEdgePoint() { return nullptr; }
  virtual ZEOQDPolyEdgePointParameter* SafeCastToEdgePointParameter() { return nullptr; }
  virtual ZEOQDPolyEdgePointPosition* SafeCastToEdgePointPosition() { return nullptr; }
  virtual ZEOQDPolySetOfEdgePoints* SafeCastToSetOfEdgePoints() { return nullptr; }
  virtual ZEOQDPolySetOfEdgePtParameters* SafeCastToSetOfEdgePtParameters() { return nullptr; }
  virtual ZEOQDPolySetOfEdgePtPositions* SafeCastToSetOfEdgePtPositions() { return nullptr; }

  virtual ZEOQDPolyPointDataOnCellType GetType() const = 0;
  // Returns the edge, or null for a vertex. The list receives the parameters of all points; it is empty if one of them
  // has none.
  virtual ZEOEdge* GetEdgeSupport(ZEOListValZEOCrvParam* = nullptr) const { return nullptr; }

  virtual void Dump(ZEOKVXOutput& out) const;

  // Write and read the object in the record of an operator. The caller owns what was read. `Unstream` returns null if
  // the version is unknown, or if the type doesn't fit the cell.
  void Stream(ZEOQDPolyRecord& record);
  static ZEOQDPolyPointDataOnCell* Unstream(ZEOQDPolyRecord& record);

 protected:
  explicit ZEOQDPolyPointDataOnCell(ZEOCell& cell) : _Cell(cell) {}
  ~ZEOQDPolyPointDataOnCell() override = default;

  // Writes or reads the data behind the cell.
  virtual void StreamSpecData(ZEOQDPolyRecord&) {}
  static void StreamParam(ZEOQDPolyRecord& record, const char* localLabel, const char* arcLabel, const ZEOEdge& edge,
                          ZEOCrvParam& param);

 private:
  ZEOCell& _Cell;
};
