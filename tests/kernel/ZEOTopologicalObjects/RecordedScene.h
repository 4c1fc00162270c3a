#pragma once

#include <string>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoFactory;

// Makes objects of every kind that records contain, so few that a test can damage each byte of their record:
// a box; a sheet that shares a face with it; null; a wire that lies on the box; an exact body;
// a polyhedral body as geometry.
ZEOListPtrZEOIKVXObject MakeRecordedScene(ZEOGeoFactory& factory);

// Lists everything that a record has to restore: tags, order, sharing, orientations, points, names, labels and "lies
// on" links.
std::string Describe(const ZEOListPtrZEOIKVXObject& objects);
