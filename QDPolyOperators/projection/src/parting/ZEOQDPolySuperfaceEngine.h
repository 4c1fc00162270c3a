#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDPolyPartedFaces.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

// Groups parted faces into superfaces. Each consists of faces with the same sign that are connected by edges with
// exactly two faces. Also computes the super-loops around each superface, which have it on their left, seen from
// outside the matter.
//
// Here, faces are numbered from 1, and a face that was divided is replaced by its parts.
class ZEOQDPolySuperfaceEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  // The faces have to exist as long as the engine, and the edges of their result must have been created.
  ZEOQDPolySuperfaceEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                           const ZEOQDPolyPartedFaces& parted)
      : ZEOQDPolyBodyBasicEngine(factory, body, configuration), _parted(parted) {}

  HRESULT ComputeSuperfaces();

  // All positions count from 1. The data of one superface or super-loop end where those of the next one begin.
  void GetSuperfaceSigns(ZEORawCollint& signs) const { signs = _superfaceSigns; }
  void GetSuperfaceFaces(ZEORawCollint& faces, ZEORawCollint& firstFaces) const {
    faces = _faces;
    firstFaces = _firstFaces;
  }
  void GetSuperLoops(ZEOListPtrZEOEdge& edges, ZEORawCollint& orientations, ZEORawCollint& firstEdges,
                     ZEORawCollint& firstLoops) const;

 private:
  // The use of an edge in a border loop of a face. Uses are numbered from 0 in the order of the faces.
  struct Use {
    ZEOEdge* edge;
    int face;
    short orientation;    // along the super-loops
    int next;             // next use in the loop, along the super-loops
    int around;           // next use of the same edge, cyclically
    int opposite = None;  // use on the other side of the edge, if the superface continues there
  };
  static constexpr int None = -1;

  void CollectUses();
  void AddWholeFace(const ZEOQDPolyPartedFaces::Face& face);
  void AddPart(const ZEOQDPolyPartedFaces::Face& face, const ZEOQDPolyPartedFaces::Part& part);
  void AddFace(short sign);
  // Edges are identified by their pieces, and new edges by the numbers after these.
  void AddUse(int number, ZEOEdge& edge, int orientation);
  void CloseLoop(int firstUse, short orientation);
  void JoinFaces();
  void JoinSlits(const std::vector<int>& superfaceOf);
  void AddSuperLoops(int firstFace, std::vector<bool>& isTaken);

  const ZEOQDPolyPartedFaces& _parted;

  std::vector<short> _signs{0};  // by face
  std::vector<Use> _uses;
  std::vector<int> _firstUses{0};  // by face, with one more entry at the end
  std::vector<int> _lastUses;      // by edge; None before its first use

  ZEORawCollint _superfaceSigns;
  ZEORawCollint _faces, _firstFaces;
  ZEOListPtrZEOEdge _loopEdges;
  ZEORawCollint _loopOrientations, _firstEdges, _firstLoops;
};
