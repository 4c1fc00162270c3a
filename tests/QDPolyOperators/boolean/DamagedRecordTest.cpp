/*
 * Stores the union of two overlapping cubes as a record and lets DamagedRecord load it whole, with
 * changed bytes and cut short. WriteUnion makes the record, and LoadOperator turns a load into yes
 * or no.
 */
#include "support/DamagedRecord.h"

#include <gtest/gtest.h>

#include <memory>

#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/Bodies.h"

using namespace support;

namespace {

void WriteUnion(const char* path) {
  Factory factory;
  ZEOTopData topData;
  const std::unique_ptr<ZEOQDPolyBodyBooleanTopOper> oper(
      ZEOCreatePolyBooleanTopOper(factory.Get(), &topData, ZEOBoolUnion, MakeBody(factory, MakeCube(2)),
                                  MakeBody(factory, MakeCube(2).Move(1, 1, 1))));
  ASSERT_EQ(ZEOKVXWriteRecord(*oper, path), S_OK);
}

bool LoadOperator(const char* path) {
  ZEOKVXStream stream(path, 12);
  // The temporary unique_ptr owns the operator that was read and deletes it at the end of the
  // statement, so repeated loads don't pile up.
  return std::unique_ptr<ZEOKVXOperator>(ZEORef(new ZEOExtKVXReplay)->ReadOperator(stream)) != nullptr;
}

}  // namespace

// The loader returns null or an operator, whatever the record contains.
TEST(DamagedRecord, OfABoolean) {
  DamagedRecord record(WriteUnion, LoadOperator);
  EXPECT_TRUE(record.Load());
  EXPECT_GT(record.LoadWithEachByteChanged(), 100);  // many changes only move a point
  EXPECT_EQ(record.LoadCut(), 0);
}
