/*
 * Maps source objects to the images that a tessellation made of them, and shares these among
 * several bodies. During a run, WriteImage collects images in a local map, and ReadImage looks in
 * the shared map before the local one. Finalize moves the local entries to the shared map and
 * empties the local one. KeepImagesIn has to be called before that, since it only filters local
 * entries.
 */
#include "conversion/ZEOQDPolyTessBodyDriver.h"

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "conversion/ZEOQDPolyMultiBodyTessExt.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

void TracePair(const char* function, const ZEOIKVXObject& source, const ZEOIKVXObject& image, const char* outcome) {
  QDPOLYTRA(5, "%s %s(T%u) => Image %s(T%u) %s\n", function, source.GetTypeName(), source.GetTag(), image.GetTypeName(),
            image.GetTag(), outcome);
}

}  // namespace

ZEOQDPolyTessBodyDriver::ZEOQDPolyTessBodyDriver(ZEOQDPolyMultiBodyTessExt* bodies, unsigned char owner)
    : _Bodies(bodies), _Owner(owner) {
  QDPOLYTRA(2, "ZEOQDPolyTessBodyDriver NEW\n");
}

ZEOQDPolyTessBodyDriver::~ZEOQDPolyTessBodyDriver() {
  QDPOLYTRA(2, "ZEOQDPolyTessBodyDriver DELETE\n");
  // An owning driver empties the shared images but doesn't delete the object that holds them. That
  // object must therefore outlive the driver.
  if (_Owner && _Bodies) _Bodies->GetImages().RemoveAll();
}

ZEOIKVXObject* ZEOQDPolyTessBodyDriver::ReadImage(const ZEOIKVXObject* source) const {
  if (!source || !_Bodies) return nullptr;
  // The shared image of a refined source is passed over, so only an image written to this driver
  // since its last Finalize is found. Otherwise the caller gets null.
  const bool isRefined = _Bodies->GetRefinedSources().Contains(source);
  auto* image = isRefined ? nullptr : static_cast<ZEOIKVXObject*>(_Bodies->GetImages().Get(source));
  if (!image) image = static_cast<ZEOIKVXObject*>(_LocalMap.Get(source));
  if (image) {
    TracePair("ZEOQDPolyTessBodyDriver::ReadImage", *source, *image, "");
  } else {
    QDPOLYTRA(5, "ZEOQDPolyTessBodyDriver::ReadImage %s(T%u) NOT FOUND, address %x\n", source->GetTypeName(),
              source->GetTag(), source->GetTag());
  }
  return image;
}

void ZEOQDPolyTessBodyDriver::WriteImage(ZEOIKVXObject* source, ZEOIKVXObject* image) {
  if (!source || !image) return;
  _LocalMap.Insert(source, image);
  TracePair("ZEOQDPolyTessBodyDriver::WriteImage", *source, *image, "");
}

void ZEOQDPolyTessBodyDriver::KeepImagesIn(const ZEOBody& result) {
  for (ZEOMapOfPtrToPtr::Iterator it(_LocalMap); !it.End(); ++it) {
    const auto* image = static_cast<ZEOTopology*>(it.GetData());
    // The result itself is tested apart from the cells it holds, so that the entry of the body
    // survives too.
    if (image != &result && !result.IsHolding(*image)) _LocalMap.Remove(it.GetKey());
  }
}

void ZEOQDPolyTessBodyDriver::Finalize(bool areRefined) {
  if (!_Bodies) return;
  QDPOLYTRA(5, "ZEOQDPolyTessBodyDriver::Finalize start\n");
  for (ZEOMapOfPtrToPtr::Iterator it(_LocalMap); !it.End(); ++it) {
    const auto *source = static_cast<ZEOIKVXObject*>(it.GetKey()), *image = static_cast<ZEOIKVXObject*>(it.GetData());
    const HRESULT outcome = _Bodies->GetImages().Insert(source, it.GetData());
    // Only an insertion that answers S_OK marks the source as refined. With any other outcome,
    // ReadImage goes on using the shared entry.
    if (areRefined && outcome == S_OK) _Bodies->GetRefinedSources().Insert(source);
    TracePair("ZEOQDPolyTessBodyDriver::Finalize", *source, *image,
              outcome < 0 ? "FAILURE?" : ZEOQDPolyCodeName(outcome));
  }
  QDPOLYTRA(5, "ZEOQDPolyTessBodyDriver::Finalize end\n");
  // A second call then has nothing to transfer.
  _LocalMap.RemoveAll();
}

void ZEOQDPolyTessBodyDriver::DescribeRecord(ZEOQDPolyRecord& record) {
  // The same function writes and reads the record, so the order of the entries below is part of
  // its format. The flag is set only for a driver that was read.
  if (record.IsReading()) _unstreamed = 1;
  record.Boolean("_AllowInvalidResults", _AllowInvalidResults);
  record.Boolean("_ForceBodyChecker", _ForceBodyChecker);
}

void ZEOQDPolyTessBodyDriver::DumpExt(ZEOKVXOutput& out) const {
  out << "\nZEOQDPolyTessBodyDriver::DumpExt:\n";
  out << " _unstreamed = " << ZEOQDPolyTrueFalse(_unstreamed) << "\n";
  out << " _AllowInvalidResults = " << ZEOQDPolyTrueFalse(_AllowInvalidResults) << "\n";
  out << " _ForceBodyChecker = " << ZEOQDPolyTrueFalse(_ForceBodyChecker) << "\n";
}
