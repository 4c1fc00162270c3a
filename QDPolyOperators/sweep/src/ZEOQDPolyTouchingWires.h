#pragma once

#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOBody;
class ZEOKVXJournalList;
class ZEOQDPolyBasicToolKit;

enum class ZEOQDPolyTouch { Itself, Others };

// Splits closed wires in the points where they touch themselves. The parts get a common vertex there, and with `Others`
// so do all wires that touch: otherwise no face could surround both. With `alsoOpenOnes`, open wires are included, and
// closed parts between their ends become wires of their own. Returns the same body if there is nothing to do. Otherwise
// the new edges are reported to the journal, if any.
ZEOBody* ZEOQDPolyJoinTouchingWires(ZEOBody& body, ZEOQDPolyTouch touch, const ZEOQDPolyBasicToolKit& toolKit,
                                    ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made,
                                    bool alsoOpenOnes = false);
