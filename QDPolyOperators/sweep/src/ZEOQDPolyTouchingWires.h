#pragma once

#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOBody;
class ZEOKVXJournalList;
class ZEOQDPolyBasicToolKit;

enum class ZEOQDPolyTouch { Itself, Others };

// Where a closed wire touches itself in a point, it becomes two. These, and with Others all that touch, have a common
// vertex there: else no face could lie around both. When the caller wants it, open wires take part, too: from these,
// closed ones part between the ends. Answers the same body when there is nothing to do; else the journal, if any, is
// told of the new edges.
ZEOBody* ZEOQDPolyJoinTouchingWires(ZEOBody& body, ZEOQDPolyTouch touch, const ZEOQDPolyBasicToolKit& toolKit,
                                    ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made,
                                    bool alsoOpenOnes = false);
