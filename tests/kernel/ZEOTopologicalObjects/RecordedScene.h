#pragma once

#include <string>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoFactory;

// Objects of every kind that records hold, few enough to damage each of their bytes.
//
// A box; a sheet that shares a face with it; null; a wire that lies on the box; an exact body;
// a polyhedral body as geometry.
ZEOListPtrZEOIKVXObject MakeRecordedScene(ZEOGeoFactory& factory);

// All that must come back: tags, order, sharing, orientations, points, names, labels and "lies on" links.
std::string Describe(const ZEOListPtrZEOIKVXObject& objects);
