/*
 * Saves bodies, images, meshes and other objects to files for debugging. Bodies and domains share
 * one path: an adapter makes a polyhedral image, which is then streamed to a file. Separate
 * methods create nested folders, save the objects of a run under a numbered name, and write a mesh
 * as OBJ text. The poly and OBJ saves append the file name straight to the folder, so the folder
 * must end with a separator. Saves return nothing, so callers aren't told whether a file was
 * written.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

template <class Topology>
void SaveImage(const ZEOUnicodeString& folder, const ZEOUnicodeString& fileName, Topology* topology,
               ZEOSoftwareConfiguration* configuration) {
  ZEORef<ZEOPolyBody> image;
  // An error of the conversion is caught and flushed here, so it doesn't reach the caller of a
  // debug save. If no image came out, the null pointer makes SavePolyBodyIntoPolyFile return at
  // once.
  try {
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(topology, configuration));
    if (adapter) adapter->Run(image.Out(), 0);
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
  }
  ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, fileName, image.Get());
}

}  // namespace

unsigned char ZEOQDPolyBodyDebugUtilities::ConcatenateDbgFolders(const ZEOUnicodeString& baseFolder,
                                                                 const ZEOListValZEOUnicodeString& subFolders,
                                                                 ZEOUnicodeString& path) {
  ZEOUnicodeString nested = baseFolder;
  bool isMade = ZEOCreateDirectory(nested) == 0;
  for (const ZEOUnicodeString& subFolder : subFolders) {
    // Each subfolder gets a separator behind it, but the base must bring its own. With a slash as
    // separator, "/tmp/" with "a" and "b" gives "/tmp/a/b/". After a failure no further folder is
    // tried.
    nested += subFolder + ZEOQDPolyVariables::HBX_TQB_SLASH;
    isMade = isMade && ZEOCreateDirectory(nested) == 0;
  }
  path = isMade ? nested : ZEOUnicodeString();
  return isMade;
}

void ZEOQDPolyBodyDebugUtilities::SaveRun(const Run& run, const ZEOListPtrZEOIKVXObject& objects, const char* folder,
                                          const char* suffix, int number) {
  ZEOUnicodeString path;
  // With an error code, exists returns false instead of throwing, so a folder that can't be
  // examined leads to the fallback below.
  std::error_code failure;
  if (std::filesystem::exists(folder, failure)) {
    path = ZEOUnicodeString(folder) + ZEOKVXIsUnderTQB::DirectorySeparator() +
           (ZEOKVXIsUnderTQB::IsUnderTQB() ? ZEOKVXIsUnderTQB::GetTQBName() : run.name);
  } else if (ZEOQDPolyDebugTools::RetrieveOutputTQBPath(path) < 0) {
    ZEOKVXOutput::GetOut() << run.function << " Not running an TQB and " << run.variable
                           << " is not an existing directory [ " << folder << " ]\n";
    return;
  }
  // Numbers are padded to three digits and never cut: 7 gives 007, 1234 stays 1234. The buffer
  // holds any 32-bit int with its sign.
  char digits[16];
  std::snprintf(digits, sizeof digits, "%03d", number);
  path = path + suffix + digits + ".NKVX";
  ZEOKVXOutput::GetOut() << run.function << " Trying TopoDebugTools::SaveObjToNKVX => " << path << "\n";
  TopoDebugTools::SaveObjToNKVX(objects, path);
}

void ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(const ZEOUnicodeString& folder,
                                                           const ZEOUnicodeString& fileName, ZEOPolyBody* body) {
  // The body is tested first, so a null one, as SaveImage may pass, doesn't leave a new folder
  // behind.
  if (!body || ZEOCreateDirectory(folder) < 0) return;
  try {
    ZEOPolyStreamPolyBody(folder + fileName, *body, 0, 0x2FFFFFFF, nullptr);
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
  }
}

void ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(const ZEOUnicodeString& folder,
                                                         const ZEOUnicodeString& fileName, ZEOBody* body,
                                                         ZEOSoftwareConfiguration* configuration) {
  SaveImage(folder, fileName, body, configuration);
}

void ZEOQDPolyBodyDebugUtilities::SaveZEODomainIntoPolyFile(const ZEOUnicodeString& folder,
                                                            const ZEOUnicodeString& fileName, ZEODomain* domain,
                                                            ZEOSoftwareConfiguration* configuration) {
  SaveImage(folder, fileName, domain, configuration);
}

void ZEOQDPolyBodyDebugUtilities::SavePolyMeshIntoObjFile(const ZEOUnicodeString& folder,
                                                          const ZEOUnicodeString& fileName, const ZEOIPolyMesh* mesh) {
  std::ofstream file;
  if (!mesh || ZEOCreateDirectory(folder) < 0 || !ZEOOpenTextFile(folder + fileName, file)) return;
  // Vertices are written and numbered when a triangle first uses them.
  ZEOPolyVertexValues<int> numberOf(*mesh);
  // OBJ counts vertices from 1, which leaves 0 in numberOf free to mean that a vertex isn't
  // written yet.
  int nbWritten = 0;
  const ZEOPolyMeshView view = mesh->GetView();
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
    for (const int vertex : vertices) {
      if (numberOf[vertex]) continue;
      numberOf[vertex] = ++nbWritten;
      const ZEOMathPoint& position = view.position[vertex];
      file << "v " << position.GetX() << " " << position.GetY() << " " << position.GetZ() << "\n";
    }
    // All three vertices have numbers by now. Triangles (4, 7, 9) and (7, 9, 2) give "f 1 2 3" and
    // "f 2 3 4", since the second adds only vertex 2, as number 4. Vertices that no triangle uses
    // are left out.
    file << "f " << numberOf[vertices[0]] << " " << numberOf[vertices[1]] << " " << numberOf[vertices[2]] << "\n";
  }
}
