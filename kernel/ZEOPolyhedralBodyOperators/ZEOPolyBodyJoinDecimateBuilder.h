#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathTransformation;

// The join of ZEOPolyBodyNaryJoin for callers who follow cells by numbers. It decimates nothing.
class ZEO_KERNEL_API ZEOPolyBodyJoinDecimateBuilder {
 public:
  // Hears all cells of a body as it is added. Their numbers differ over all bodies.
  class ZEO_KERNEL_API InputCellObserver {
   public:
    virtual ~InputCellObserver();
    virtual void OnInputCell(ZEOPolyCell& cell, int id) = 0;
  };
  // Hears each cell of the result once for each of its sources, or once with 0 when it has none.
  class ZEO_KERNEL_API OutputCellObserver {
   public:
    virtual ~OutputCellObserver();
    virtual void OnOutputCell(int id, ZEOPolyCell& cell) = 0;
  };

  // Off, only what touches is joined.
  void DoStitching(bool on, double tolerance) { _tolerance = on ? tolerance : 0; }

  // Nothing that is given is owned.
  HRESULT AddPolyBody(ZEOPolyBody* body, const ZEOMathTransformation* transformation, InputCellObserver* observer);
  HRESULT BuildPolyBody(ZEOPolyBody*& result, OutputCellObserver* observer);

 private:
  struct Operand {
    ZEOPolyBody* body;
    const ZEOMathTransformation* transformation;
    int firstId;  // less the tag of its cell
  };

  double _tolerance = 0;
  std::vector<Operand> _operand;
  int _lastId = 0;
};
