/*
 * Defines the switches of the polyhedral code, which take their values during static
 * initialisation. Initialisers in other source files may run earlier and would then still see 0.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

#include "ZEOMathematics/ZEOMathDebug.h"

namespace {

// Whether the variable exists is asked separately, so that an explicit 0 can override a start
// value: qdpolychkheal starts with 1, but becomes 0 if its variable says 0.
int ReadSwitch(const char* name, int start) {
  const bool isSet = ZEOKVXDebugAvailable() && ZEOMathDebug::_stringGetEnv(name);
  return isSet ? ZEOMathDebug::_integerGetEnv(name) : start;
}

}  // namespace

// The member's name is also the variable's name, so renaming one renames both.
#define ZEO_SWITCH(type, name, start) type ZEOQDPolyVars::name = ReadSwitch(#name, start)

ZEO_SWITCH(int, qdpolytracesactive, 0);
ZEO_SWITCH(int, qdpolyperf, 0);
ZEO_SWITCH(int, qdpolychkinput, 0);
ZEO_SWITCH(int, qdpolyxscale, 0);
ZEO_SWITCH(std::atomic<int>, qdpolyxscale_clone_noerr, 0);
ZEO_SWITCH(int, qdpolychkheal, 1);
ZEO_SWITCH(int, qdpolychkcmp, 0);
ZEO_SWITCH(int, qdpolychkncgm, 0);
ZEO_SWITCH(int, qdpolyforcek2, 0);
ZEO_SWITCH(int, qdpolytessedit, 0);
ZEO_SWITCH(int, qdpolytesssmartdup, 1);
ZEO_SWITCH(int, qdpolytesschkfreeze, 0);
ZEO_SWITCH(int, qdpolytessxfactory, 0);
ZEO_SWITCH(int, qdpolytestbodychecker, 0);
ZEO_SWITCH(int, qdpolyfacetpernode_cellbvh, 4);
ZEO_SWITCH(int, qdpolyfacetpernode_distance, 4);
ZEO_SWITCH(int, qdpolyfacetpernode_intersect, 4);
ZEO_SWITCH(int, qdpolyextremumboolean, 1);
ZEO_SWITCH(int, qdpolywireoptimmapping, 0);
ZEO_SWITCH(int, qdpolywireoptimedgetag, 0);
ZEO_SWITCH(int, qdpolywireoptimAAPUT, 0);
ZEO_SWITCH(int, qdpolycelldivpreview, 0);
ZEO_SWITCH(int, qdpolycelldivnpq, 0);
ZEO_SWITCH(int, qdpoly_extrusion_contactchk, 0);
