#pragma once

#include <memory>

#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyRecord.h"

class ZEOKVXOperator;
class ZEOQDPolyGeoOperator;
class ZEOQDPolyTopOperator;

// Rebuilds a topological operator from its record. A whole loader:
//
//   extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCut(ZEOKVXStream& stream, short level, short version) {
//     ZEOQDPolyTopLoader loader(stream, level, version);
//     auto* body = loader.GetChangedInput<ZEOBody>(1);
//     return loader.Finish(ZEOCreatePolyCutTopOper(loader.GetFactory(), &loader.GetTopData(), body));
//   }
//
// Finish reads the fields into the new operator, as its DescribeRecord tells. A factory that needs the first of them
// itself is called after PeekFields. ReadFields is for the few records whose fields an operator cannot take as they
// are.
class ZEO_OPERATORS_API ZEOQDPolyTopLoader {
 public:
  ZEOQDPolyTopLoader(ZEOKVXStream& stream, short level, short version);

  ZEOGeoFactory* GetFactory() const { return _Factory; }  // null for an unreadable record
  ZEOTopData& GetTopData() { return _TopData; }

  // The declared inputs, in the order of declaration, nulls included, one list for each kind.
  const ZEOListPtrZEOIKVXObject& GetChangedInputs() const { return _Changed; }
  const ZEOListPtrZEOIKVXObject& GetReadInputs() const { return _Read; }
  const ZEOListPtrZEOIKVXObject& GetFurtherInputs() const { return _Further; }
  // By position; null outside and for an object of another class.
  template <class T>
  T* GetChangedInput(int position) const {
    return ZEOKVXCast<T>(_Changed.Get(position));
  }
  template <class T>
  T* GetReadInput(int position) const {
    return ZEOKVXCast<T>(_Read.Get(position));
  }

  // Those of one class, in order: Select<ZEOCell>(loader.GetReadInputs()).
  template <class T>
  static ZEOColl<T*> Select(const ZEOListPtrZEOIKVXObject& inputs) {
    ZEOColl<T*> selected;
    for (ZEOIKVXObject* input : inputs) {
      if (T* object = ZEOKVXCast<T>(input)) selected.Append(object);
    }
    return selected;
  }

  // Reads fields, from the first one on, into something that has a DescribeRecord too. The operator reads them again.
  // No for a record that is refused.
  template <class Fields>
  bool PeekFields(Fields& fields) {
    fields.DescribeRecord(_Record);
    _Record.Reread();
    return _Record.IsSound();
  }
  // Reads all fields in place of the operator.
  template <class Options>
  bool ReadFields(Options& options) {
    options.DescribeRecord(_Record);
    return CloseFields();
  }

  // The operator, ready to run; null when there is none or the record is refused.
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

// Rebuilds a geometric operator. Its record holds the objects themselves, so all fields are read first:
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

  // The object in the size of the replay. The first one that is not null gives the factory.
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

// Called by loaders before they read: while records are replayed at another size, the next run starts without clone
// errors.
ZEO_OPERATORS_API void ZEOQDPolyEnableReplayCloneNoError();
