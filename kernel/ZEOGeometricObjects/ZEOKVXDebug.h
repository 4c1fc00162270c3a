#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOCommand;
class ZEOGeoFactory;
class ZEOKVXStream;

// Display and saving, for developers. Nothing is displayed, but settings are stored with the object. None of these
// functions makes a run fail; null objects are ignored.
class ZEO_KERNEL_API ZEOKVXDebug {
 public:
  // Each component is between 0 and 15.
  static void PutColor(ZEOIKVXObject* object, int red, int green, int blue);
  static unsigned char GetColor(ZEOIKVXObject* object, int& red, int& green, int& blue);
  static void Show(ZEOIKVXObject* object);
  static void NoShow(ZEOIKVXObject* object);
  static unsigned char IsNoShow(ZEOIKVXObject* object);

  // Writes the whole factory, with all objects that aren't removed, as part of a record. Reading returns the new
  // factory, which belongs to the stream, or null.
  static HRESULT ZEOSaveKVXContainer(ZEOGeoFactory* factory, ZEOKVXStream& stream);
  static ZEOGeoFactory* KVXLoadRootContainer(ZEOKVXStream& stream, void* root, int mode);
  // Writes the whole factory to a file.
  static void Save(ZEOGeoFactory* factory, const ZEOUnicodeString& path, int mode, int level);
};

// Saves objects to the folder given by the environment variable "ZEOCX_NKVX".
class ZEO_KERNEL_API ZEOCX_NKVX {
 public:
  // Returns null unless the variable is set. The returned object is valid until the next call on this thread.
  static ZEOCX_NKVX* GetDebug(const ZEOUnicodeString& name, const ZEOUnicodeString& second, int mode);

  void SaveObjects(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& text, void* lineDumper, int mode);

 private:
  ZEOUnicodeString _Path;
};

class ZEO_KERNEL_API TopoDebugTools {
 public:
  static HRESULT SaveObjToNKVX(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& fileName);
};
