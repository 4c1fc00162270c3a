#pragma once

#include <optional>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Projects wires or points onto a target along a direction: flattens them, sweeps them across the whole target, and
// finds where the sweep meets it. The journal of these steps tells what lies over what, hence the distances.
class ZEOQDPolyDirProjectTopElement : public ZEOQDPolyBodyBasicEngine {
 public:
  struct Options {
    std::optional<ZEOMathPlane> plane;  // in which the body lies, across the direction
    bool liesOnTarget = false;
    bool isPlanarModeling = false;
    bool computesDistances = true;
    std::optional<double> maxDistance;      // Domains that reach farther are left out.
    bool keepsNearestOnly = false;          // of the domains of the result; none when two of them lie over each other
    bool keepsOriginalOrientation = false;  // wires run like their sources, else as they do on the target
  };

  ZEOQDPolyDirProjectTopElement(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                ZEOBody& target, const ZEOMathDirection& direction, const Options& options)
      : ZEOQDPolyBodyBasicEngine(factory, body, configuration),
        _Target(target),
        _Direction(direction),
        _Options(options) {}

  // 1 and null without result. The body belongs to the caller. The journal may be null.
  [[nodiscard]] HRESULT Run(ZEOBody*& result, ZEOKVXJournalList* journal);
  ZEOError* TakeError() { return _Error.Detach(); }

  // The smallest distance of a domain; 0 when distances were not computed.
  double GetMinimumDistance() const { return _MinimumDistance; }
  void CopyResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;

 private:
  // Each step answers 1 when there is nothing to go on with.
  HRESULT FlattenBody();
  HRESULT ProjectOntoPlane();
  bool TakeWiresAsPoints();
  HRESULT ExtrudeAlongDirection();
  void ReportInnerEdges();
  HRESULT EnsureShellBody();
  HRESULT SeparateFolds();
  void TakeWallsAsPoints();
  void ForgetInnerVertices();

  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double start, double end, ZEOBody*& made);
  ZEOTopData MakeTopData() const { return {_Configuration.Get(), _Journal.Get()}; }

  // Between two points of an image.
  struct Bar {
    ZEOEdge* edge;
    ZEOMathPoint start, end;
  };
  std::vector<Bar> GetBars(const ZEODomain& wire) const;
  bool IsFold(const Bar& bar, const Bar& next) const;
  void AddPieces(const ZEOWire& wire, const ZEOMapOfPtrToPtr& cuts, ZEOBody& body);
  ZEOMathVector Flatten(const ZEOMathVector& way) const { return way - (way * _Direction) * _Direction; }

  void ComputeDistDomain();
  double GetDistance(ZEOCell& source, ZEOCell& image) const;
  void KeepDomainsWithin(double distance);
  void ReportDeletion(const ZEOListPtrZEOCell& former);
  bool LieOverEachOther();
  void UpdateXWireOrientations();
  double GetAgreement(const ZEOEdge& image) const;
  double GetAgreement(const ZEOEdge& image, const ZEOMathPoint& place, const ZEOMathVector& way) const;
  // Where the edge passes over or under the place, with the heights above the plane.
  ZEOListValZEOCrvParam FindPassages(const ZEOEdge& edge, const ZEOMathPoint& place,
                                     ZEORawColldouble* heights = nullptr) const;

  ZEOBody& _Target;
  const ZEOMathDirection _Direction;
  const Options _Options;

  ZEORef<ZEOKVXJournalList> _Journal;
  ZEORef<ZEOError> _Error;
  ZEOQDPolyWorkingObjects _Working;
  ZEOBody* _Sources = nullptr;  // the input, polyhedral
  ZEOMathPlane _Plane;          // across the direction, through the body
  ZEOBody* _Profile = nullptr;  // what is swept
  bool _IsProfileFlat = false;
  bool _AreWiresPoints = false;  // seen along the direction
  ZEOBody* _Sweep = nullptr;
  ZEOListPtrZEOGeometry _InnerEdges;  // of it
  ZEOBody* _Result = nullptr;

  ZEOListPtrZEODomain _Domains;  // of the result
  ZEORawColldouble _Distances;
  double _MinimumDistance = 0;
};
