#pragma once

#include <memory>

#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyRecord.h"

class ZEOKVXOperator;
class ZEOQDPolyGeoOperator;
class ZEOQDPolyTopOperator;

// Recreates a topological operator from its record. A complete loader:
//
//   extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCut(ZEOKVXStream& stream, short level, short version) {
//     ZEOQDPolyTopLoader loader(stream, level, version);
//     auto* body = loader.GetChangedInput<ZEOBody>(1);
//     return loader.Finish(ZEOCreatePolyCutTopOper(loader.GetFactory(), &loader.GetTopData(), body));
//   }
//
// `Finish` reads the fields into the new operator with its `DescribeRecord`. If the factory function needs some of the
// first fields itself, read them with `PeekFields` before. `ReadFields` is for the few records whose fields an operator
// can't take as they are.
class ZEO_OPERATORS_API ZEOQDPolyTopLoader {
 public:
  ZEOQDPolyTopLoader(ZEOKVXStream& stream, short level, short version);

  ZEOGeoFactory* GetFactory() const { return _Factory; }  // null for an unreadable record
  ZEOTopData& GetTopData() { return _TopData; }

  // The declared inputs, in the order of their declaration, including nulls, in one list for each kind.
  const ZEOListPtrZEOIKVXObject& GetChangedInputs() const { return _Changed; }
  const ZEOListPtrZEOIKVXObject& GetReadInputs() const { return _Read; }
  const ZEOListPtrZEOIKVXObject& GetFurtherInputs() const { return _Further; }
  // Return the input at this position, or null if there is none, or if it is of another class.
  template <class T>
  T* GetChangedInput(int position) const {
    return ZEOKVXCast<T>(_Changed.Get(position));
  }
  template <class T>
  T* GetReadInput(int position) const {
    return ZEOKVXCast<T>(_Read.Get(position));
  }

  // Selects the inputs of one class, in their order: Select<ZEOCell>(loader.GetReadInputs()).
  template <class T>
  static ZEOColl<T*> Select(const ZEOListPtrZEOIKVXObject& inputs) {
    ZEOColl<T*> selected;
    for (ZEOIKVXObject* input : inputs) {
      if (T* object = ZEOKVXCast<T>(input)) selected.Append(object);
    }
    return selected;
  }

  // Reads fields, from the first one on, into an object that has a `DescribeRecord`, too. The operator reads them
  // again. Returns false if the record is refused.
  template <class Fields>
  bool PeekFields(Fields& fields) {
    fields.DescribeRecord(_Record);
    _Record.Reread();
    return _Record.IsSound();
  }
  // Reads all fields, so that the operator doesn't.
  template <class Options>
  bool ReadFields(Options& options) {
    options.DescribeRecord(_Record);
    return CloseFields();
  }

  // Returns the operator, ready to run. Returns null if `loaded` is null, or if the record is refused.
  ZEOKVXOperator* Finish(ZEOQDPolyTopOperator* loaded);

 private:
  bool CloseFields();

  std::unique_ptr<ZEOKVXTQBScaleManager> _ScaleManager;
  ZEOGeoFactory* _Factory = nullptr;
  ZEOTopData _TopData;
  ZEOListPtrZEOIKVXObject _Changed;
  ZEOListPtrZEOIKVXObject _Read;
  ZEOListPtrZEOIKVXObject _Further;
  ZEOQDPolyRecord _Record;
  short _Version;
  bool _FieldsRead = false;
};

// Recreates a geometric operator. Its record contains the objects themselves, so all fields are read first:
//
//   ZEOQDPolyGeoLoader loader(stream, level, version, 3);
//   Inputs inputs;
//   if (!loader.ReadFields(inputs)) return nullptr;
//   ZEOBody* body = loader.GetScaled(inputs.body);
//   ZEOSoftwareConfiguration* configuration = inputs.topData.GetSoftwareConfiguration();
//   return loader.Finish(ZEOCreatePolySizeGeoOper(loader.GetFactory(), configuration, body));
class ZEO_OPERATORS_API ZEOQDPolyGeoLoader {
 public:
  ZEOQDPolyGeoLoader(ZEOKVXStream& stream, short level, short version, short newest);

  template <class Inputs>
  bool ReadFields(Inputs& inputs) {
    inputs.DescribeRecord(_Record);
    return _Record.Close();
  }

  // Returns the object in the size of the replay. The first object that isn't null determines the factory.
  template <class T>
  T* GetScaled(T* object) {
    return ZEOKVXCast<T>(Scale(object));
  }
  ZEOGeoFactory* GetFactory() const { return _Factory; }

  ZEOKVXOperator* Finish(ZEOQDPolyGeoOperator* loaded);

 private:
  ZEOIKVXObject* Scale(ZEOIKVXObject* object);

  std::unique_ptr<ZEOKVXTQBScaleManager> _ScaleManager;
  ZEOGeoFactory* _Factory = nullptr;
  ZEOQDPolyRecord _Record;
};

// Called by loaders before they read. Sets `qdpolyxscale_clone_noerr` while records are replayed at another size. The
// next run resets it.
ZEO_OPERATORS_API void ZEOQDPolyEnableReplayCloneNoError();
