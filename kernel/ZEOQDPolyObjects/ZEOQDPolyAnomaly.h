#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOError;
class ZEOSoftwareConfiguration;

// One thing wrong with a body: what it is, and the polyhedral cells and kernel objects concerned.
// Each entry of a list of anomalies holds one reference, which the list's owner gives back with ReleaseList.
class ZEO_KERNEL_API ZEOQDPolyAnomaly : public ZEOKVXUnknown {
 public:
  enum Description {
    Clash = 3,
    General = 9,
    FaceFaceIntersection = 10,
    FaceOrientations = 11,
    FaceSelfIntersection = 12,
    FaceSelfContact = 13,
    NotExtrudable = 15,
    CoplanarWire = 16,
    ParallelToDirection = 17,
    DomainConnection = 19
  };

  // New anomalies; appending one hands its reference to the list. Cells and offenders may be null. The type tells who
  // found it: 0 an extrusion, 1 the body checker, 2 the body-ready check.
  static ZEOQDPolyAnomaly* Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type, int description);
  static ZEOQDPolyAnomaly* Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type, int description,
                                   const char* format, ...) __attribute__((format(printf, 6, 7)));
  static ZEOQDPolyAnomaly* Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type, int description);
  static ZEOQDPolyAnomaly* Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type, int description,
                                   const char* format, ...) __attribute__((format(printf, 6, 7)));

  int GetDescription() const { return _Description; }
  unsigned char HasError(int description) const { return _Description == description; }
  const ZEOUnicodeString& GetText() const { return _Text; }

  // Both append. The first gives the polyhedral cells, the second the kernel objects, a body among them first.
  void GetGeometriesICBR(ZEOListPtrZEOPolyCell& cells) const { cells.Append(_PolyCells); }
  void GetTopologies(ZEOListPtrZEOTopology& topologies) const { topologies.Append(_Topologies); }

  static void AddRefList(const ZEOListPtrZEOQDPolyAnomaly& list);
  static void ReleaseList(ZEOListPtrZEOQDPolyAnomaly& list);

  // Names other objects in place of those that the map knows. One to one: from a polyhedral body or cell, or a kernel
  // object, to the kernel object that takes its place. Otherwise from a polyhedral cell to a ZEOSetOfPtr* of
  // ZEOListPtrZEOTopology*, whose topologies are added. Sets and lists remain the caller's.
  static void UpdateList(const ZEOListPtrZEOQDPolyAnomaly& list, const ZEOMapOfPtrToPtr& map, unsigned char oneToOne);

  // Traces the list under the number of the dump.
  static void DumpList(const ZEOListPtrZEOQDPolyAnomaly& list, int counter);

  // Could the exact input itself be to blame? 0 no: faces meet, which a finer mesh or healing can cure; 1 perhaps.
  static int CheckList(const ZEOListPtrZEOQDPolyAnomaly& list, ZEOSoftwareConfiguration*, int, unsigned char);
  // 0 an empty list, 2 only crossings of faces, 1 anything else.
  static int GetErrorLevel(const ZEOListPtrZEOQDPolyAnomaly& list);
  // The faces that cross, each pair once, a face with itself too; with status 0: worth meshing again.
  static void GetIntersectingPairs(const ZEOListPtrZEOQDPolyAnomaly& list,
                                   std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs, std::vector<int>& statuses);

  // Makes one ZEOTopOpInError of the list, with the operation's message id and one diagnosis an anomaly, in place of
  // what `error` holds. The reason is the message id of the diagnoses; without one each anomaly has its own. An empty
  // list changes nothing.
  static void BuildError(const ZEOListPtrZEOQDPolyAnomaly& list, ZEOSoftwareConfiguration*, const ZEOString& operation,
                         const ZEOString& reason, ZEOError*& error);

 protected:
  ~ZEOQDPolyAnomaly() override;

 private:
  ZEOQDPolyAnomaly(int type, int description, ZEOUnicodeString text)
      : _Type(type), _Description(description), _Text(std::move(text)) {}
  static ZEOQDPolyAnomaly* New(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type, int description,
                               const ZEOUnicodeString& text);
  static ZEOQDPolyAnomaly* New(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type, int description,
                               const ZEOUnicodeString& text);

  void Replace(const ZEOMapOfPtrToPtr& map);
  void AddImages(const ZEOMapOfPtrToPtr& map);
  bool IsCrossing() const;

  int _Type;
  int _Description;
  ZEOUnicodeString _Text;
  ZEORef<ZEOPolyBody> _PolyBody;  // Owns the polyhedral cells.
  ZEOListPtrZEOPolyCell _PolyCells;
  ZEOListPtrZEOTopology _Topologies;
};
