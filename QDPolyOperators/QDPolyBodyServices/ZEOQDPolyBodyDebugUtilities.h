#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOPolyBody;
class ZEOSoftwareConfiguration;

// Writes bodies and meshes to disk while an operator is being debugged. A capture that fails is lost without a word.
// The folder is made when it is missing; file names follow it directly, without a separator.
class ZEO_OPERATORS_API ZEOQDPolyBodyDebugUtilities {
 public:
  // Makes each folder inside the one before. The path ends with a separator; no and an empty one on failure.
  static unsigned char ConcatenateDbgFolders(const ZEOUnicodeString& baseFolder,
                                             const ZEOListValZEOUnicodeString& subFolders, ZEOUnicodeString& path);

  static void SavePolyBodyIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                       ZEOPolyBody* body);
  static void SaveBodyPHIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName, ZEOBody* body,
                                     ZEOSoftwareConfiguration* configuration);
  static void SaveZEODomainIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                        ZEODomain* domain, ZEOSoftwareConfiguration* configuration);
  // All objects of a run in one file, "<name><suffix><three digits>.NKVX". The folder must exist; the texts tell the
  // trace who saves, and which variable names the folder.
  struct Run {
    const char *function, *variable, *name;
  };
  static void SaveRun(const Run& run, const ZEOListPtrZEOIKVXObject& objects, const char* folder, const char* suffix,
                      int number);
  static void SavePolyMeshIntoObjFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                      const ZEOIPolyMesh* mesh);
};
