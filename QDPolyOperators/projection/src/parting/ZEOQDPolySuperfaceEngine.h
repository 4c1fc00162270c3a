#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDPolyPartedFaces.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

// Groups parted faces into superfaces: those of one sign that hang together over edges with exactly two of them,
// wherever the signs change nothing. Finds the super-loops around each of them, which keep it on their left, seen from
// outside the matter.
//
// Faces count from 1 here: the parts of each face in the place of the face.
class ZEOQDPolySuperfaceEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  // The faces must live as long as the engine. The edges of their result have been created.
  ZEOQDPolySuperfaceEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                           const ZEOQDPolyPartedFaces& parted)
      : ZEOQDPolyBodyBasicEngine(factory, body, configuration), _parted(parted) {}

  HRESULT ComputeSuperfaces();

  // All positions count from 1. What belongs to one superface or super-loop ends where the next one begins.
  void GetSuperfaceSigns(ZEORawCollint& signs) const { signs = _superfaceSigns; }
  void GetSuperfaceFaces(ZEORawCollint& faces, ZEORawCollint& firstFaces) const {
    faces = _faces;
    firstFaces = _firstFaces;
  }
  void GetSuperLoops(ZEOListPtrZEOEdge& edges, ZEORawCollint& orientations, ZEORawCollint& firstEdges,
                     ZEORawCollint& firstLoops) const;

 private:
  // An edge in a border loop of a face. Uses are numbered from 0 in the order of the faces.
  struct Use {
    ZEOEdge* edge;
    int face;
    short orientation;    // Along the super-loops.
    int next;             // In the loop, along the super-loops.
    int around;           // The next use of the same edge; behind the last comes the first.
    int opposite = None;  // On the other side of the edge, when the superface goes on there.
  };
  static constexpr int None = -1;

  void CollectUses();
  void AddWholeFace(const ZEOQDPolyPartedFaces::Face& face);
  void AddPart(const ZEOQDPolyPartedFaces::Face& face, const ZEOQDPolyPartedFaces::Part& part);
  void AddFace(short sign);
  // Edges are known by their pieces, and new ones by numbers behind these.
  void AddUse(int number, ZEOEdge& edge, int orientation);
  void CloseLoop(int firstUse, short orientation);
  void JoinFaces();
  void JoinSlits(const std::vector<int>& superfaceOf);
  void AddSuperLoops(int firstFace, std::vector<bool>& isTaken);

  const ZEOQDPolyPartedFaces& _parted;

  std::vector<short> _signs{0};  // Of each face.
  std::vector<Use> _uses;
  std::vector<int> _firstUses{0};  // Of each face; one more at the end.
  std::vector<int> _lastUses;      // Of each edge; None before the first.

  ZEORawCollint _superfaceSigns;
  ZEORawCollint _faces, _firstFaces;
  ZEOListPtrZEOEdge _loopEdges;
  ZEORawCollint _loopOrientations, _firstEdges, _firstLoops;
};
