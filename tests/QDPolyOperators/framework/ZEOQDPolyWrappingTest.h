/*
 * Gives the tests an instance of the wrapping extension and direct access to its inner workings.
 * The using declarations make inherited members public, so a test can prepare operands, send
 * events to _Observer and build results or errors step by step, in the place of an algorithm.
 */
#pragma once

#include "framework/ZEOQDPolyWrappingOperTopExt.h"

// The implementation of an operator whose algorithm is in the tests.
class ZEOQDPolyWrappingTestExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyWrappingTestExt, "PolyWrappingTest")

  explicit ZEOQDPolyWrappingTestExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData = ZEOTopData())
      : ZEOQDPolyWrappingOperTopExt(factory, topData) {}
  // Computes nothing, which S_FALSE tells. The tests call the steps themselves.
  int RunOperator() override { return S_FALSE; }
  void RequireDefinitionOfInputAndOutputObjects() override {}
  void DescribeRecord(ZEOQDPolyRecord&) override {}

  using ZEOQDPolyWrappingOperTopExt::_CreatedCells;
  using ZEOQDPolyWrappingOperTopExt::_MeshOriVsSurfacicShell;
  using ZEOQDPolyWrappingOperTopExt::_Observer;
  using ZEOQDPolyWrappingOperTopExt::BuildErrorFromInvalidOpd;
  using ZEOQDPolyWrappingOperTopExt::BuildErrorFromPolyBody;
  using ZEOQDPolyWrappingOperTopExt::BuildResultBody;
  using ZEOQDPolyWrappingOperTopExt::FillCellTrackerJournal;
  using ZEOQDPolyWrappingOperTopExt::FillOperJournal;
  using ZEOQDPolyWrappingOperTopExt::PrepareInfiniteLinearPolyBodyOperand;
  using ZEOQDPolyWrappingOperTopExt::PrepareInfinitePolyBodyOperand;
  using ZEOQDPolyWrappingOperTopExt::PreparePolyBodyOperand;
  using ZEOQDPolyWrappingOperTopExt::PreparePolyBodyOperandFromCxBody;
  using ZEOQDPolyWrappingOperTopExt::TakeFastPath;
};
