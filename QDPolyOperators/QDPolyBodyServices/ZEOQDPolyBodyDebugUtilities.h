#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOPolyBody;
class ZEOSoftwareConfiguration;

// Writes bodies and meshes to disk, for debugging an operator. Failures are ignored. A missing folder is created. File
// names are appended to the folder without a separator.
class ZEO_OPERATORS_API ZEOQDPolyBodyDebugUtilities {
 public:
  // Creates each folder inside the previous one. `path` ends with a separator. On failure, returns false and an empty
  // path.
  static unsigned char ConcatenateDbgFolders(const ZEOUnicodeString& baseFolder,
                                             const ZEOListValZEOUnicodeString& subFolders, ZEOUnicodeString& path);

  static void SavePolyBodyIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                       ZEOPolyBody* body);
  static void SaveBodyPHIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName, ZEOBody* body,
                                     ZEOSoftwareConfiguration* configuration);
  static void SaveZEODomainIntoPolyFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                        ZEODomain* domain, ZEOSoftwareConfiguration* configuration);
  // Saves all objects of a run in one file, "<name><suffix><three digits>.NKVX". The folder must exist. The texts in
  // `run` are for the trace: who saves, and which variable names the folder.
  struct Run {
    const char *function, *variable, *name;
  };
  static void SaveRun(const Run& run, const ZEOListPtrZEOIKVXObject& objects, const char* folder, const char* suffix,
                      int number);
  static void SavePolyMeshIntoObjFile(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName,
                                      const ZEOIPolyMesh* mesh);
};
