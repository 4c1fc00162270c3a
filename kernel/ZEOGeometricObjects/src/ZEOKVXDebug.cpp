/*
 * Keeps a debug colour and a hidden mark on geometries as attributes, and writes objects to
 * streams or reads them back. Objects that aren't geometries are passed over by the attribute
 * methods. Saving and loading a container depend on each other through the place of the factory in
 * the list.
 */
#include "ZEOGeometricObjects/ZEOKVXDebug.h"

#include "WQ2CLAMP/ZEOFiles.h"
#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOQDGeometricInterfaces/ZEOGiveUniqueAttributeKey.h"

namespace {

unsigned int ColorKey() {
  // The key is drawn once, at the first call, and then stays the same for the run of the program.
  // Colour and hidden mark need separate keys so that neither overwrites the other.
  static const unsigned int key = ZEOGiveUniqueAttributeKey();
  return key;
}
unsigned int HiddenKey() {
  static const unsigned int key = ZEOGiveUniqueAttributeKey();
  return key;
}

}  // namespace

void ZEOKVXDebug::PutColor(ZEOIKVXObject* object, int red, int green, int blue) {
  // Four bits for each part, so values must lie in 0 to 15; a larger one would run into its
  // neighbour. Red 15, green 8 and blue 1 give 15 + 128 + 256 = 399, which GetColor splits again
  // by shifting and masking.
  const int color = red | green << 4 | blue << 8;
  if (auto* geometry = ZEOKVXCast<ZEOGeometry>(object)) geometry->SetAttribute(ColorKey(), &color, sizeof color);
}

unsigned char ZEOKVXDebug::GetColor(ZEOIKVXObject* object, int& red, int& green, int& blue) {
  const auto* geometry = ZEOKVXCast<ZEOGeometry>(object);
  int color = 0;
  // Without a colour the three results stay as the caller set them.
  if (!geometry || geometry->GetAttribute(ColorKey(), &color, sizeof color) != S_OK) return 0;
  red = color & 15;
  green = color >> 4 & 15;
  blue = color >> 8 & 15;
  return 1;
}

void ZEOKVXDebug::Show(ZEOIKVXObject* object) {
  // Visible means that the attribute is absent. IsNoShow tests its presence and doesn't look at
  // the value.
  if (auto* geometry = ZEOKVXCast<ZEOGeometry>(object)) geometry->RemoveAttribute(HiddenKey());
}

void ZEOKVXDebug::NoShow(ZEOIKVXObject* object) {
  const int hidden = 1;
  if (auto* geometry = ZEOKVXCast<ZEOGeometry>(object)) geometry->SetAttribute(HiddenKey(), &hidden, sizeof hidden);
}

unsigned char ZEOKVXDebug::IsNoShow(ZEOIKVXObject* object) {
  const auto* geometry = ZEOKVXCast<ZEOGeometry>(object);
  int hidden = 0;
  return geometry && geometry->GetAttribute(HiddenKey(), &hidden, sizeof hidden) == S_OK;
}

HRESULT ZEOKVXDebug::ZEOSaveKVXContainer(ZEOGeoFactory* factory, ZEOKVXStream& stream) {
  if (!factory) return S_FALSE;
  ZEOListPtrZEOIKVXObject objects;
  factory->GetObjects(objects);
  // The factory must come first, as KVXLoadRootContainer takes the object at rank 1 as the root.
  objects.Insert(1, factory);
  return stream.WriteGeometryK2(objects.Data(), objects.Size(), "Container");
}

ZEOGeoFactory* ZEOKVXDebug::KVXLoadRootContainer(ZEOKVXStream& stream, void*, int) {
  ZEOListPtrZEOIKVXObject objects;
  stream.ReadGeometryK2(-1, objects, "Container");
  return ZEOKVXCast<ZEOGeoFactory>(objects.Get(1));
}

void ZEOKVXDebug::Save(ZEOGeoFactory* factory, const ZEOUnicodeString& path, int, int) {
  ZEOKVXStream stream(path, 11);
  ZEOSaveKVXContainer(factory, stream);
}

ZEOCX_NKVX* ZEOCX_NKVX::GetDebug(const ZEOUnicodeString& name, const ZEOUnicodeString&, int) {
  // One object per thread serves all calls, so the caller must not delete it, and a later call on
  // the same thread replaces its path.
  thread_local ZEOCX_NKVX debug;
  const char* folder = ZEOKVXDebugAvailable() ? ZEOGetEnv("ZEOCX_NKVX") : nullptr;
  // Null tells the caller that debug output is off: either it isn't available or the environment
  // variable isn't set.
  if (!folder) return nullptr;
  debug._Path = ZEOMakePath(folder, {}, ZEOCleanFileName(name) + ".NKVX");
  return &debug;
}

void ZEOCX_NKVX::SaveObjects(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString&, void*, int) {
  TopoDebugTools::SaveObjToNKVX(objects, _Path);
}

HRESULT TopoDebugTools::SaveObjToNKVX(const ZEOListPtrZEOIKVXObject& objects, const ZEOUnicodeString& fileName) {
  ZEOKVXStream stream(fileName, 11);
  stream.WriteGeometryK2(objects.Data(), objects.Size(), "Objects");
  return stream.Save();
}
