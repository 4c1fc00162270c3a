/*
 * Writes diagnostic lines and files, and does nothing unless the debug variable is set. A
 * RoughOffsetCapture settles folder and name once; an empty folder means that no files are wanted,
 * and both Save methods check this themselves. RoughOffsetTriangleFile doesn't, so its users have
 * to test the capture first.
 */
#include "RoughOffsetCapture.h"

#include <cstdarg>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "framework/ZEOQDPolyVariables.h"

using Variables = ZEOQDPolyVariables;
using Utilities = ZEOQDPolyBodyDebugUtilities;

void TraceRoughOffset(const char* format, ...) {
  if (!Variables::PolyRoughOffset_DebugBorderSmoother) return;
  std::va_list arguments;
  va_start(arguments, format);
  ZEOKVXOutput::GetOut() << ZEOUnicodeString::FormatList(format, arguments) << "\n";
  va_end(arguments);
}

RoughOffsetCapture::RoughOffsetCapture(const char* fileName, int domain) : name(fileName) {
  const char* const asked = Variables::PolyRoughOffset_FolderToCaptureBorderSmoother;
  if (!Variables::PolyRoughOffset_DebugBorderSmoother || !asked) return;
  ZEOListValZEOUnicodeString subFolders;
  if (domain > 0) {
    subFolders.Append("multi_surfaces");
    // Domain 2 and the file name `a.obj` give `dom_2_a.obj`. With domain 0, the name stays as it
    // is.
    name = ZEOUnicodeString::Format("dom_%d_%s", domain, fileName);
  }
  Utilities::ConcatenateDbgFolders(asked, subFolders, folder);
}

void RoughOffsetCapture::Save(ZEOBody* body, ZEOSoftwareConfiguration* configuration) const {
  if (*this && body) Utilities::SaveBodyPHIntoPolyFile(folder, name, body, configuration);
}

void RoughOffsetCapture::Save(ZEOPolyBody& body) const {
  if (*this) Utilities::SavePolyBodyIntoPolyFile(folder, name, &body);
}

RoughOffsetTriangleFile::RoughOffsetTriangleFile(const RoughOffsetCapture& place) {
  ZEOOpenTextFile(place.folder + place.name, _File);
}

void RoughOffsetTriangleFile::Write(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  for (const ZEOMathPoint& point : {a, b, c}) {
    _File << "v " << point.GetX() << " " << point.GetY() << " " << point.GetZ() << "\n";
  }
  // Vertices count from 1 through the whole file in this format, so the second triangle refers to
  // 4, 5 and 6.
  _File << "f " << _Vertex << " " << _Vertex + 1 << " " << _Vertex + 2 << "\n";
  _Vertex += 3;
}
