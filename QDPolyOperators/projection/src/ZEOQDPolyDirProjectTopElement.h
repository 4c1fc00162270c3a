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

// Projects wires or points onto a target along a direction: flattens them, sweeps them through the whole target, and
// intersects the sweep with it. The journal of these steps shows what lies over what, which gives the distances.
class ZEOQDPolyDirProjectTopElement : public ZEOQDPolyBodyBasicEngine {
 public:
  struct Options {
    std::optional<ZEOMathPlane> plane;  // the plane in which the body lies, perpendicular to the direction
    bool liesOnTarget = false;
    bool isPlanarModeling = false;
    bool computesDistances = true;
    std::optional<double> maxDistance;  // domains that reach farther are left out
    // Keeps only the nearest domain of the result, or none if there are several that lie over each other.
    bool keepsNearestOnly = false;
    bool keepsOriginalOrientation = false;  // only for wires; otherwise their orientation results from the target
  };

  ZEOQDPolyDirProjectTopElement(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                ZEOBody& target, const ZEOMathDirection& direction, const Options& options)
      : ZEOQDPolyBodyBasicEngine(factory, body, configuration),
        _Target(target),
        _Direction(direction),
        _Options(options) {}

  // Returns 1, and a null body, if there is no result. The body belongs to the caller. `journal` may be null.
  [[nodiscard]] HRESULT Run(ZEOBody*& result, ZEOKVXJournalList* journal);
  ZEOError* TakeError() { return _Error.Detach(); }

  // Returns the smallest distance of a domain, or 0 if distances weren't computed.
  double GetMinimumDistance() const { return _MinimumDistance; }
  void CopyResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;

 private:
  // Each step returns 1 if there is nothing to continue with.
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

  // A straight part of an image.
  struct Bar {
    ZEOEdge* edge;
    ZEOMathPoint start, end;
  };
  std::vector<Bar> GetBars(const ZEODomain& wire) const;
  bool IsFold(const Bar& bar, const Bar& next) const;
  void AddPieces(const ZEOWire& wire, const ZEOMapOfPtrToPtr& cuts, ZEOBody& body);
  ZEOMathVector Flatten(const ZEOMathVector& vector) const { return vector - (vector * _Direction) * _Direction; }

  void ComputeDistDomain();
  double GetDistance(ZEOCell& source, ZEOCell& image) const;
  void KeepDomainsWithin(double distance);
  void ReportDeletion(const ZEOListPtrZEOCell& former);
  bool LieOverEachOther();
  void UpdateXWireOrientations();
  double GetAgreement(const ZEOEdge& image) const;
  double GetAgreement(const ZEOEdge& image, const ZEOMathPoint& place, const ZEOMathVector& direction) const;
  // Returns the positions where the edge passes over or under `place`, and their heights above the plane.
  ZEOListValZEOCrvParam FindPassages(const ZEOEdge& edge, const ZEOMathPoint& place,
                                     ZEORawColldouble* heights = nullptr) const;

  ZEOBody& _Target;
  const ZEOMathDirection _Direction;
  const Options _Options;

  ZEORef<ZEOKVXJournalList> _Journal;
  ZEORef<ZEOError> _Error;
  ZEOQDPolyWorkingObjects _Working;
  ZEOBody* _Sources = nullptr;  // the input as a polyhedral body
  ZEOMathPlane _Plane;          // perpendicular to the direction, through the body
  ZEOBody* _Profile = nullptr;  // the body that is swept
  bool _IsProfileFlat = false;
  bool _AreWiresPoints = false;  // whether the wires are seen as points along the direction
  ZEOBody* _Sweep = nullptr;
  ZEOListPtrZEOGeometry _InnerEdges;  // inner edges of the sweep
  ZEOBody* _Result = nullptr;

  ZEOListPtrZEODomain _Domains;  // of the result
  ZEORawColldouble _Distances;
  double _MinimumDistance = 0;
};
