#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOCommand;
class ZEOGeoFactory;
class ZEOKVXStream;

// Display and saving for developers. Nothing is shown, but what is set is remembered with the object. Nothing here
// fails a run; null objects are ignored.
class ZEO_KERNEL_API ZEOKVXDebug {
 public:
  // Each part from 0 to 15.
  static void PutColor(ZEOIKVXObject* object, int red, int green, int blue);
  static unsigned char GetColor(ZEOIKVXObject* object, int& red, int& green, int& blue);
  static void Show(ZEOIKVXObject* object);
  static void NoShow(ZEOIKVXObject* object);
  static unsigned char IsNoShow(ZEOIKVXObject* object);

  // The whole factory with all its living objects, as part of a record. Reading gives the new container, which belongs
  // to the stream, or null.
  static HRESULT ZEOSaveKVXContainer(ZEOGeoFactory* factory, ZEOKVXStream& stream);
  static ZEOGeoFactory* KVXLoadRootContainer(ZEOKVXStream& stream, void* root, int mode);
  // The same into a file.
  static void Save(ZEOGeoFactory* factory, const ZEOUnicodeString& path, int mode, int level);
};

// Saves objects into the folder that the variable "ZEOCX_NKVX" names.
class ZEO_KERNEL_API ZEOCX_NKVX {
 public:
  // Null unless the variable is set. The object serves until the next call on the thread.
  static ZEOCX_NKVX* GetDebug(const ZEOUnicodeString& name, const ZEOUnicodeString& second, int mode);

  void SaveObjects(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& text, void* lineDumper, int mode);

 private:
  ZEOUnicodeString _Path;
};

class ZEO_KERNEL_API TopoDebugTools {
 public:
  static HRESULT SaveObjToNKVX(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& fileName);
};
