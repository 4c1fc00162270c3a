/*
 * Writes bodies, faces and a whole factory to streams and checks what comes back after Rewind.
 * Fields are read in the order in which they were written, though sections can be closed or picked
 * without reading all they hold. Sound records must keep sharing, tags and container data, while
 * flawed geometry and damaged files must end in null or an empty list.
 */
#include "ZEOGeometricObjects/ZEOKVXStream.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include "RecordedScene.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"
#include "support/DamagedRecord.h"

using testing::ElementsAre;

namespace {

// A count of -1 leaves the number of objects to the record.
ZEOListPtrZEOIKVXObject ReadAll(ZEOKVXStream& stream) {
  ZEOListPtrZEOIKVXObject objects;
  stream.ReadGeometryK2(-1, objects, "");
  return objects;
}

}  // namespace

// An object stays one object in all fields of its section, even if a loader skips the field that defines it.
TEST(ZEOKVXStream, SharingBetweenFields) {
  support::Factory factory;
  ZEOBody* box = support::MakeBody(factory, support::MakeCube(2));
  ZEOListPtrZEOCell faces = box->GetCells(2);
  ZEOIKVXObject* const bodies[] = {box};
  // The null must keep its place in the list, and the repeated face must come back as one pointer.
  ZEOIKVXObject* const cells[] = {faces[3], nullptr, faces[3]};

  ZEOKVXStream stream;
  int position = 0;
  short word = 0;
  stream.OpenWriteStreamHeader(position, word, 1, "");
  stream.WriteLong("", 1);
  stream.WriteGeometryK2(bodies, 1, "body");
  stream.CloseWriteStreamHeader(position, word);
  stream.WriteGeometryK2(cells, 3, "faces");
  stream.WriteGeometryK2(bodies, 1, "body again");
  stream.Rewind();

  ASSERT_EQ(stream.OpenReadStreamHeader(position, word, 1, ""), S_OK);
  EXPECT_EQ(stream.ReadGeometryK2("body"), nullptr);  // a number comes first
  // The body field of this section hasn't been loaded, yet closing must put the stream at the
  // faces that follow.
  ASSERT_EQ(stream.CloseReadStreamHeader(position, word), S_OK);
  const ZEOListPtrZEOIKVXObject read = ReadAll(stream);
  const auto* body = ZEOKVXCast<ZEOBody>(stream.ReadGeometryK2("body"));
  ASSERT_NE(body, nullptr);
  // From here on, faces holds the cells of the loaded body, while cells still points to the
  // original ones, so the last check compares tags across the two.
  body->GetCells(faces, 2);
  EXPECT_THAT(read, ElementsAre(faces[3], nullptr, faces[3]));
  EXPECT_EQ(faces[3]->GetTag(), cells[0]->GetTag());
}

TEST(ZEOKVXStream, SectionsStandForThemselves) {
  support::Factory factory;
  ZEOIKVXObject* const body = support::MakeBody(factory, support::MakeCube(2));
  ZEOKVXStream stream;
  for (ZEOKVXStream::Kind block : {ZEOKVXStream::InputBlock, ZEOKVXStream::OutputBlock}) {
    stream.OpenWriteSection(block);
    stream.WriteGeometryK2(&body, 1, "");
    stream.CloseWriteBlock();
  }
  stream.Rewind();
  // The second section is read first, so its body can't lean on what the input block has defined.
  ASSERT_EQ(stream.OpenReadSection(ZEOKVXStream::OutputBlock), S_OK);
  const ZEOIKVXObject* second = stream.ReadGeometryK2("");
  stream.Rewind();
  ASSERT_EQ(stream.OpenReadSection(ZEOKVXStream::InputBlock), S_OK);
  const ZEOIKVXObject* first = stream.ReadGeometryK2("");
  ASSERT_TRUE(first && second);
  EXPECT_NE(first->GetContainer(), second->GetContainer());
  EXPECT_EQ(first->GetTag(), second->GetTag());
}

// New objects of the container get the tags that they would have got in the original.
TEST(ZEOKVXDebug, WholeContainer) {
  support::Factory factory(0.01);
  MakeRecordedScene(factory);
  ZEOKVXStream stream;
  ASSERT_EQ(ZEOKVXDebug::ZEOSaveKVXContainer(factory.Get(), stream), S_OK);
  stream.Rewind();
  ZEOGeoFactory* loaded = ZEOKVXDebug::KVXLoadRootContainer(stream, nullptr, 0);
  ASSERT_NE(loaded, nullptr);
  EXPECT_EQ(loaded->GetNbObjects(), factory->GetNbObjects());
  EXPECT_EQ(loaded->GetTolerance().GetResolution(), 0.01);
  // One new vertex on either side shows that the state from which new tags are taken was loaded
  // too, not just the objects.
  EXPECT_EQ(loaded->CreateVertex()->GetTag(), factory->CreateVertex()->GetTag());
}

// Such records must be refused: code that uses a face looks up the vertices of its borders in its mesh without a check,
// and an edge gets more points the longer it is.
TEST(ZEOKVXStream, RefusesBordersOffTheMeshAndEndlessEdges) {
  support::Factory factory;
  const auto makeFace = [&](int divisions) {
    const ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(2, divisions, 0), support::Kind::Skin);
    return sheet->GetDomain(1)->GetCell(1);
  };
  ZEOCell* face = makeFace(5);
  // The borders were made for a mesh with 5 divisions, but the mesh with 1 division has fewer
  // vertices, so some borders point past it.
  face->SetGeometry(makeFace(1)->GetGeometry());
  ZEOCircle* circle = factory->CreateCircle(ZEOMathPlane(), 1);
  ZEOLine* line = factory->CreateLine({0, 0, 0}, ZEOMathI);
  const auto makeStretch = [&](ZEOCurve* curve, double end) {
    return factory->CreateEdgeCurve(*curve, ZEOCrvLimits(ZEOCrvParam(curve, 1, 0), ZEOCrvParam(curve, 1, end)), 1);
  };
  ZEOVertex* vertex = factory->CreateVertex();
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  vertex->SetGeometry(polyFactory.CreatePoint(*ZEORef(ZEOPolyPoint::New({0, 1e300, 0}))));
  const ZEORef polyline(ZEOPolyCreatePolyLine({{0, 0, 0}, {0, 1e300, 0}, {1, 0, 0}}));
  const ZEORef mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  mesh->AddTriangle(mesh->AddVertex({0, 0, 0}), mesh->AddVertex({0, 1e300, 0}), mesh->AddVertex({1, 0, 0}));
  const std::initializer_list<ZEOIKVXObject*> flawed = {
      face,   makeStretch(circle, 1e6),           makeStretch(line, 1e300),
      vertex, polyFactory.CreateCurve(*polyline), polyFactory.CreateSurface(*mesh, nullptr, 1)};
  // Writing accepts the flawed objects; the refusal has to come from the reader. A stream of its
  // own keeps one case from affecting the next.
  for (ZEOIKVXObject* const written : flawed) {
    ZEOKVXStream stream;
    ASSERT_EQ(stream.WriteGeometryK2(&written, 1, ""), S_OK);
    stream.Rewind();
    EXPECT_EQ(stream.ReadGeometryK2(""), nullptr);
  }
}

namespace {

void WriteScene(const char* path) {
  support::Factory factory;
  const ZEOListPtrZEOIKVXObject objects = MakeRecordedScene(factory);
  ZEOKVXStream(path, 11).WriteGeometryK2(objects.Data(), objects.Size(), "");
}

// Accepted objects must be sound, so they are used here.
bool LoadScene(const char* path) {
  ZEOKVXStream stream(path, 12);
  const ZEOListPtrZEOIKVXObject objects = ReadAll(stream);
  // An empty list counts as a refusal. Objects from a stream that has failed make the test fail
  // instead.
  if (objects.Size() == 0) return false;
  EXPECT_FALSE(stream.HasFailed());
  Describe(objects);
  ZEOKVXStream().WriteGeometryK2(objects.Data(), objects.Size(), "");
  return true;
}

}  // namespace

// Whatever a damaged record holds, reading it ends in an error or in sound objects, with little memory.
TEST(ZEOKVXStream, DamagedRecords) {
  support::DamagedRecord record(WriteScene, LoadScene);
  EXPECT_TRUE(record.Load());
  EXPECT_GT(record.LoadWithEachByteChanged(), 100);  // many changes only move a point
  // As signed 32-bit numbers, the last two are the largest int and -1. The answers don't matter
  // here, only that loading survives.
  for (const std::uint32_t number : {0x00ffffffu, 0x7fffffffu, 0xffffffffu}) record.LoadWithNumber(number);
  EXPECT_EQ(record.LoadCut(), 0);

  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives the peak of the whole process in kilobytes, so the limit of 1 << 20 is 1 GiB and
  // includes the tests that ran before.
  EXPECT_LT(usage.ru_maxrss, 1 << 20) << "kilobytes";
}
