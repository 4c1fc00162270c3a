#pragma once

#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "sweep/ZEOQDPolyBisectorPlanesEngine.h"

class ZEOError;

// A strip that leads from one point of a profile to another.
struct ZEO_OPERATORS_API ZEOQDPolySweepDraft {
  // The coordinates of `vector` lead across the reference direction and along it.
  ZEOQDPolySweepDraft(const ZEOMathVector2D& vector, const ZEOTolerance& tolerance);
  // A negative angle leads to side -1.
  ZEOQDPolySweepDraft(double signedAngle, double length, const ZEOTolerance& tolerance);

  double angle, length;  // see ZEOPolyhedralSweepDraft
  short side;            // 1 or -1: sign of the movement across the reference direction, 2: straight along it
};

// Turns profiles, which are drawn in the plane across a wire, into the steps by which the wires of a sweep are made
// from each other.
//
// Every point of a profile is a node, counted from 1; node 0 is the wire itself. A step leads from a node that has been
// reached to the next one: by a translation along the reference direction, or by a draft offset. So the nodes form a
// tree, and each segment of a profile follows the steps between its ends.
class ZEO_OPERATORS_API ZEOQDPolySweepProfileMaster {
 public:
  // Coordinates across the reference direction and along it.
  using Points = std::vector<ZEOMathPoint2D>;

  enum StepType { Translation = 0, ConstantOffset = 1, VariableOffset = 2, VariableOffsetWithNullValues = 3 };
  struct Step {
    int from, to;  // nodes
    StepType type;
  };

  ZEOQDPolySweepProfileMaster(ZEOBody& wireBody, ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  virtual ~ZEOQDPolySweepProfileMaster();
  ZEOQDPolySweepProfileMaster(const ZEOQDPolySweepProfileMaster&) = delete;
  ZEOQDPolySweepProfileMaster& operator=(const ZEOQDPolySweepProfileMaster&) = delete;

  // The normal of the plane is the reference direction. The bisectors give the direction of the profiles at the
  // vertices of the wire.
  void SetPlane(const ZEOMathPlane& plane) { _Plane = plane; }
  void SetBisectors(const std::vector<ZEOQDPolyBisectorPlanesEngine::Bisector>& bisectors) { _Bisectors = bisectors; }

  // Checks the profiles and finds the steps. The error belongs to the caller.
  virtual HRESULT AnalyzeProfiles(ZEOError*& error) = 0;

  // Returns the steps in an order in which they can be built. All functions number them from 1 in this order.
  const std::vector<Step>& GetSteps() const { return _Steps; }
  const std::vector<ZEOQDPolyBisectorPlanesEngine::Bisector>& GetBisectors() const { return _Bisectors; }
  ZEOBody& GetWireBody() const { return _WireBody; }

 protected:
  // What is wrong with profiles, drawn as cells at the vertices of the wire.
  struct Defects {
    ZEOListPtrZEOCell profiles, places;
  };

  // Points and the segments between them, which name their ends by position from 0.
  struct Drawing {
    Points points;
    std::vector<std::pair<int, int>> segments;
  };
  // Returns E_FAIL if segments cross, touch or overlap. The drawing is then added to the defects: at each of the
  // vertices, or at all vertices of the wire if none are given.
  HRESULT CheckDrawing(const Drawing& drawing, const ZEOListPtrZEOVertex& vertices, Defects& defects) const;
  // Returns null if there are no defects.
  ZEOError* CreateBadProfileError(const Defects& defects) const;

  // Finds from which nodes each node can be reached, and how, so that it suits all profiles. Must be called for each
  // profile, with the positions of its nodes across the reference direction.
  void AddOffsetCandidates(const std::vector<double>& across);
  // Returns E_FAIL if a node can't be reached. With `hasSpecifiedLast`, the caller adds one more node at the end, which
  // is reached from the last one before it.
  HRESULT OrderSteps(bool hasSpecifiedLast);
  // Returns the steps that lead from one node to another. Steps that have to be undone are negative.
  std::vector<int> FindPath(int from, int to) const;
  // Returns the number by which callers know a node.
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
    double value;  // offset across the reference direction
  };
  // Finds from where a node can be reached. `nodes`, which is given for the first profile only, lists all nodes from
  // low to high. Further profiles only restrict what was found.
  void RefineCandidates(int node, const std::vector<double>& across, const std::vector<int>& groupOf,
                        const std::vector<int>* nodes);
  const Candidate* ChooseCandidate(int node) const;
  void TraceSteps(bool hasSpecifiedLast) const;
  bool FindAcross(ZEOVertex& vertex, ZEOMathDirection& direction) const;
  void Draw(const Drawing& drawing, const Points& flaws, ZEOVertex& vertex, Defects& defects) const;

  std::vector<std::vector<Candidate>> _Candidates;  // by node; none for the wire
  std::vector<int> _StepOf, _Previous;              // by node: the step that reaches it, and from which node
  std::vector<Step> _Steps;
};
