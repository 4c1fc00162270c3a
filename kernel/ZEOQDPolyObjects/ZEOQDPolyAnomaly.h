#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOError;
class ZEOSoftwareConfiguration;

// One problem of a body: its kind, and the polyhedral cells and kernel objects concerned. Each entry of a list of
// anomalies has one reference, which the list's owner releases with `ReleaseList`.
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

  // Create anomalies. If one is appended to a list, the list owns its reference. Cells and offenders may be null.
  // `type` is the check that found it: 0 an extrusion, 1 the body checker, 2 the body-ready check.
  static ZEOQDPolyAnomaly* Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type, int description);
  static ZEOQDPolyAnomaly* Offense(ZEOPolyBody* body, ZEOPolyCell* cell, ZEOPolyCell* other, int type, int description,
                                   const char* format, ...) __attribute__((format(printf, 6, 7)));
  static ZEOQDPolyAnomaly* Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type, int description);
  static ZEOQDPolyAnomaly* Offense(ZEOBody* body, ZEOTopology* offender, ZEOTopology* other, int type, int description,
                                   const char* format, ...) __attribute__((format(printf, 6, 7)));

  int GetDescription() const { return _Description; }
  unsigned char HasError(int description) const { return _Description == description; }
  const ZEOUnicodeString& GetText() const { return _Text; }

  // Both append: the first one the polyhedral cells, the second one the kernel objects, with a body first if there is
  // one.
  void GetGeometriesICBR(ZEOListPtrZEOPolyCell& cells) const { cells.Append(_PolyCells); }
  void GetTopologies(ZEOListPtrZEOTopology& topologies) const { topologies.Append(_Topologies); }

  static void AddRefList(const ZEOListPtrZEOQDPolyAnomaly& list);
  static void ReleaseList(ZEOListPtrZEOQDPolyAnomaly& list);

  // Replaces objects by those to which `map` leads. With `oneToOne`, it leads from a polyhedral body or cell, or a
  // kernel object, to the kernel object that replaces it. Otherwise, it leads from a polyhedral cell to a ZEOSetOfPtr*
  // of ZEOListPtrZEOTopology*, whose topologies are added. The caller still owns the sets and lists.
  static void UpdateList(const ZEOListPtrZEOQDPolyAnomaly& list, const ZEOMapOfPtrToPtr& map, unsigned char oneToOne);

  // Traces the list. `counter` is the number of the dump.
  static void DumpList(const ZEOListPtrZEOQDPolyAnomaly& list, int counter);

  // Returns whether the exact input itself may be the reason. 0 means no: faces meet, which a finer mesh or healing can
  // repair. 1 means perhaps.
  static int CheckList(const ZEOListPtrZEOQDPolyAnomaly& list, ZEOSoftwareConfiguration*, int, unsigned char);
  // Returns 0 for an empty list, 2 if there are only crossings of faces, and 1 for anything else.
  static int GetErrorLevel(const ZEOListPtrZEOQDPolyAnomaly& list);
  // Returns the faces that cross, each pair once, also faces that cross themselves. Status 0 means that remeshing is
  // worth while.
  static void GetIntersectingPairs(const ZEOListPtrZEOQDPolyAnomaly& list,
                                   std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs, std::vector<int>& statuses);

  // Creates one ZEOTopOpInError for the list, with the operation's message id and one diagnosis per anomaly. It
  // replaces the former error in `error`. `reason` is the message id of the diagnoses; if it is empty, each anomaly has
  // its own. An empty list changes nothing.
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
  ZEORef<ZEOPolyBody> _PolyBody;  // owns the polyhedral cells
  ZEOListPtrZEOPolyCell _PolyCells;
  ZEOListPtrZEOTopology _Topologies;
};
