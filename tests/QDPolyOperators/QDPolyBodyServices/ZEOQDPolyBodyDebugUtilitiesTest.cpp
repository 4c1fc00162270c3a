/*
 * Checks that captures for debugging reach the disk and can be read back from there. The fixture
 * sets the shared path separator before a test, then clears it and deletes the test's folder
 * afterwards. Bodies and meshes are written by the utilities, parsed again from the files, and
 * compared by volume, area and number of points, so the exact text of the files is free to change.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "ToolKitTest.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/ObjFile.h"

namespace {

using Utilities = ZEOQDPolyBodyDebugUtilities;

class DebugUtilities : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  void SetUp() override { ZEOQDPolyVariables::HBX_TQB_SLASH = "/"; }
  void TearDown() override {
    ZEOQDPolyVariables::HBX_TQB_SLASH = nullptr;
    std::filesystem::remove_all(base);
  }
  static std::string Read(const std::string& path) {
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
  }

  // The process id keeps test processes that run at the same time out of each other's folder. The
  // slash at the end lets file names be appended directly.
  const std::string base = std::filesystem::temp_directory_path() / ("Captures." + std::to_string(::getpid()) + "/");
};

TEST_F(DebugUtilities, MakesFoldersInsideEachOther) {
  ZEOUnicodeString path;
  EXPECT_TRUE(Utilities::ConcatenateDbgFolders(base.c_str(), {}, path));
  EXPECT_EQ(path.CStr(), base);
  EXPECT_TRUE(Utilities::ConcatenateDbgFolders(base.c_str(), {"run", "offset"}, path));
  EXPECT_EQ(path.CStr(), base + "run/offset/");
  EXPECT_TRUE(std::filesystem::is_directory(path.CStr()));
  // A plain file now has the name of the first folder, so no folder can be made there, and the
  // path must come back empty rather than half built.
  std::ofstream(base + "file") << "taken";
  EXPECT_FALSE(Utilities::ConcatenateDbgFolders(base.c_str(), {"file", "offset"}, path));
  EXPECT_TRUE(path.IsEmpty());
}

TEST_F(DebugUtilities, Captures) {
  const support::Triangles cube = support::MakeCube(2);
  ZEOBody* body = support::MakeBody(factory, cube, support::Kind::Skin);
  // Nothing in the test makes this folder, so the first save has to create it.
  const ZEOUnicodeString folder((base + "new/").c_str());
  Utilities::SaveBodyPHIntoPolyFile(folder, "body.poly", body, nullptr);
  Utilities::SaveZEODomainIntoPolyFile(folder, "domain.poly", body->GetDomain(1), nullptr);
  for (const char* name : {"body.poly", "domain.poly"}) {
    const std::string content = Read(folder.CStr() + std::string(name));
    ZEORef<ZEOPolyBody> read;
    ASSERT_EQ(ZEOPolyReadBody(content.data(), content.size(), read.Out()), S_OK) << name;
    // A cube with edge 2 has the volume 8. The sign depends on which way the triangles face, so
    // only the size is compared.
    EXPECT_NEAR(std::fabs(support::GetTriangles(*read).GetVolume()), 8, 1e-9);
  }
  const ZEOFace& face = static_cast<const ZEOFace&>(*body->GetCells(2)[1]);
  Utilities::SavePolyMeshIntoObjFile(folder, "face.obj", face.GetPolySurface()->GetMesh());
  const support::Triangles mesh = support::ReadObjFile(folder.CStr() + std::string("face.obj"));
  // Only the one face is written, not the whole cube: 4 corners and an area of 2 * 2 = 4.
  EXPECT_EQ(mesh.points.size(), 4);
  EXPECT_DOUBLE_EQ(mesh.GetArea(), 4);

  // Nothing happens if there is nothing to write, or if the file can't be created.
  Utilities::SaveBodyPHIntoPolyFile(folder, "none", nullptr, nullptr);
  Utilities::SavePolyMeshIntoObjFile(folder, "none", nullptr);
  // face.obj was written above as a file, so it can't serve as a folder.
  Utilities::SaveBodyPHIntoPolyFile(folder + "face.obj/", "none", body, nullptr);
  EXPECT_FALSE(std::filesystem::exists(folder.CStr() + std::string("none")));
}

}  // namespace
