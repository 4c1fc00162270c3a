#pragma once

#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "sweep/ZEOQDPolyBisectorPlanesEngine.h"

class ZEOError;

// The strip that leads from one point of a profile to another.
struct ZEO_OPERATORS_API ZEOQDPolySweepDraft {
  // The way across the reference direction and along it.
  ZEOQDPolySweepDraft(const ZEOMathVector2D& way, const ZEOTolerance& tolerance);
  // Negative angles lead to the other side.
  ZEOQDPolySweepDraft(double signedAngle, double length, const ZEOTolerance& tolerance);

  double angle, length;  // See ZEOPolyhedralSweepDraft.
  short side;            // 1 where the way across is positive, else -1; 2 when the strip leads straight on.
};

// Turns profiles, which are drawn across a wire, into the steps that build them around it.
//
// Every point of a profile is a node, counted from 1; node 0 is the wire itself. A step leads from a node that has been
// reached to the next one: along the reference direction, or as a draft offset. So the nodes form a tree, and each
// segment of a profile follows the steps between its ends.
class ZEO_OPERATORS_API ZEOQDPolySweepProfileMaster {
 public:
  // Across the reference direction and along it.
  using Points = std::vector<ZEOMathPoint2D>;

  enum StepType { Translation = 0, ConstantOffset = 1, VariableOffset = 2, VariableOffsetWithNullValues = 3 };
  struct Step {
    int from, to;  // Nodes.
    StepType type;
  };

  ZEOQDPolySweepProfileMaster(ZEOBody& wireBody, ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  virtual ~ZEOQDPolySweepProfileMaster();
  ZEOQDPolySweepProfileMaster(const ZEOQDPolySweepProfileMaster&) = delete;
  ZEOQDPolySweepProfileMaster& operator=(const ZEOQDPolySweepProfileMaster&) = delete;

  // The plane's normal is the reference direction. Bisectors tell how profiles stand on the vertices of the wire.
  void SetPlane(const ZEOMathPlane& plane) { _Plane = plane; }
  void SetBisectors(const std::vector<ZEOQDPolyBisectorPlanesEngine::Bisector>& bisectors) { _Bisectors = bisectors; }

  // Checks the profiles and finds the steps. The error belongs to the caller.
  virtual HRESULT AnalyzeProfiles(ZEOError*& error) = 0;

  // In the order in which they can be built, counted from 1 wherever they are named.
  const std::vector<Step>& GetSteps() const { return _Steps; }
  const std::vector<ZEOQDPolyBisectorPlanesEngine::Bisector>& GetBisectors() const { return _Bisectors; }
  ZEOBody& GetWireBody() const { return _WireBody; }

 protected:
  // What is wrong with a profile, drawn at its vertices.
  struct Defects {
    ZEOListPtrZEOCell profiles, places;
  };

  // Points and the segments between them, by positions from 0.
  struct Drawing {
    Points points;
    std::vector<std::pair<int, int>> segments;
  };
  // E_FAIL when segments cross, touch or overlap. The drawing then goes to the defects, at each of the vertices, or
  // without any at all vertices of the wire.
  HRESULT CheckDrawing(const Drawing& drawing, const ZEOListPtrZEOVertex& vertices, Defects& defects) const;
  // Null without defects.
  ZEOError* CreateBadProfileError(const Defects& defects) const;

  // From which nodes each node can be reached, and how, as all profiles together allow it. To be called for each
  // profile with the places of its nodes across the reference direction.
  void AddOffsetCandidates(const std::vector<double>& across);
  // E_FAIL when a node cannot be reached. The caller's last node, if any, is reached from the last one before it.
  HRESULT OrderSteps(bool hasSpecifiedLast);
  // The steps that lead from one node to another, each one negative that is to be undone.
  std::vector<int> FindPath(int from, int to) const;
  // By which callers know a node.
  virtual int GetNodeID(int node) const { return node; }

  ZEOBody& _WireBody;
  ZEOGeoPolyFactory& _Factory;
  ZEOSoftwareConfiguration* const _Configuration;
  const ZEOQDPolyBasicToolKit _ToolKit;
  const double _Resolution;
  ZEOMathPlane _Plane;
  std::vector<ZEOQDPolyBisectorPlanesEngine::Bisector> _Bisectors;

 private:
  struct Candidate {
    int from;
    StepType type;
    double value;  // The offset across the reference direction.
  };
  // The first profile gives all nodes, from low to high.
  void RefineCandidates(int node, const std::vector<double>& across, const std::vector<int>& groupOf,
                        const std::vector<int>* nodes);
  const Candidate* ChooseCandidate(int node) const;
  void TraceSteps(bool hasSpecifiedLast) const;
  bool FindAcross(ZEOVertex& vertex, ZEOMathDirection& direction) const;
  void Draw(const Drawing& drawing, const Points& flaws, ZEOVertex& vertex, Defects& defects) const;

  std::vector<std::vector<Candidate>> _Candidates;  // of node k at k; none for the wire
  std::vector<int> _StepOf, _Previous;              // of each node: the step that reaches it, and from where
  std::vector<Step> _Steps;
};
