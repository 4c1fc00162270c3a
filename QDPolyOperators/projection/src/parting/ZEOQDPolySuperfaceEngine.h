#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

// Groups signed faces of a body into superfaces: faces of one sign that hang together over edges with exactly two
// faces, wherever the signs change nothing. Finds the super-loops around each of them, which keep it on their left,
// seen from outside the matter.
class ZEOQDPolySuperfaceEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  // Orientations are 1 for faces whose own normal points out of the matter, else -1. No superface goes on across a
  // parting edge. All lists must live as long as the engine.
  ZEOQDPolySuperfaceEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                           const ZEOListPtrZEOFace& faces, const ZEORawCollint& orientations,
                           const ZEORawCollint& signs, const ZEOListPtrZEOEdge& partingEdges);

  HRESULT ComputeSuperfaces();

  // All positions count from 1. What belongs to one superface or super-loop ends where the next one begins.
  void GetSuperfaceSigns(ZEORawCollint& signs) const { signs = _superfaceSigns; }
  void GetSuperfaceFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& orientations, ZEORawCollint& firstFaces) const;
  void GetSuperLoops(ZEOListPtrZEOEdge& edges, ZEORawCollint& orientations, ZEORawCollint& firstEdges,
                     ZEORawCollint& firstLoops) const;

 private:
  // An edge in a border loop of a face. Uses are numbered from 0 in the order of the faces.
  struct Use {
    ZEOEdge* edge;
    int face;             // Position of the face, from 1.
    short orientation;    // Along the super-loops.
    int next;             // In the loop, along the super-loops.
    int around;           // The next use of the same edge; behind the last comes the first.
    int opposite = None;  // On the other side of the edge, when the superface goes on there.
  };
  static constexpr int None = -1;

  void CollectUses();
  void JoinFaces();
  void JoinSlits(const std::vector<int>& superfaceOf);
  void AddSuperLoops(int firstFace, std::vector<bool>& isTaken);

  const ZEOListPtrZEOFace& _faces;
  const ZEORawCollint& _orientations;
  const ZEORawCollint& _signs;
  const ZEOListPtrZEOEdge& _partingEdges;

  std::vector<Use> _uses;
  std::vector<int> _firstUses;  // Of each face, by its position from 1; one more at the end.

  ZEORawCollint _superfaceSigns;
  ZEOListPtrZEOFace _superfaceFaces;
  ZEORawCollint _positions, _firstFaces;  // Of each of these faces among all; of each superface.
  ZEOListPtrZEOEdge _loopEdges;
  ZEORawCollint _loopOrientations, _firstEdges, _firstLoops;
};
