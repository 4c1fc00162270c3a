#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathTransformation;

// Joins bodies as ZEOPolyBodyNaryJoin does, for callers that identify cells by numbers. It doesn't decimate anything.
class ZEO_KERNEL_API ZEOPolyBodyJoinDecimateBuilder {
 public:
  // Gets all cells of a body when it is added. Their numbers are unique over all bodies.
  class ZEO_KERNEL_API InputCellObserver {
   public:
    virtual ~InputCellObserver();
    virtual void OnInputCell(ZEOPolyCell& cell, int id) = 0;
  };
  // Gets each cell of the result once for each of its sources, or once with 0 if it has none.
  class ZEO_KERNEL_API OutputCellObserver {
   public:
    virtual ~OutputCellObserver();
    virtual void OnOutputCell(int id, ZEOPolyCell& cell) = 0;
  };

  // Without stitching, only borders that touch are joined.
  void DoStitching(bool on, double tolerance) { _tolerance = on ? tolerance : 0; }

  // The builder owns nothing that it is given.
  HRESULT AddPolyBody(ZEOPolyBody* body, const ZEOMathTransformation* transformation, InputCellObserver* observer);
  HRESULT BuildPolyBody(ZEOPolyBody*& result, OutputCellObserver* observer);

 private:
  struct Operand {
    ZEOPolyBody* body;
    const ZEOMathTransformation* transformation;
    int firstId;  // add a cell's tag to get its number
  };

  double _tolerance = 0;
  std::vector<Operand> _operand;
  int _lastId = 0;
};
