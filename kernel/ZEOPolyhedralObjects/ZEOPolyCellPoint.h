#pragma once

#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

class ZEOPolyCell;

// A position on the mesh of a face of a polyhedral body.
class ZEOPolyCellPoint {
 public:
  ZEOPolyCellPoint(ZEOPolyCell* cell, const ZEOPolyMeshPointDef& def) : _cell(cell), _def(def) {}

  ZEOPolyCell* GetCell() const { return _cell; }
  const ZEOPolyMeshPointDef& GetDef() const { return _def; }

 private:
  ZEOPolyCell* _cell;
  ZEOPolyMeshPointDef _def;
};
