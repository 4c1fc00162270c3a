#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"

// Bodies have no file yet: both calls say so.

HRESULT ZEOPolyWriteBody(ZEOPolyBody&, std::string& content) {
  content.clear();
  return E_FAIL;
}

HRESULT ZEOPolyReadBody(const char*, std::size_t, ZEOPolyBody*& body) {
  body = nullptr;
  return E_FAIL;
}
