#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

// Makes the volumes of a result whose operands went into the run in part: from the faces of the polyhedral body, which
// are open where the parts ended, and from the missing faces, which the result shares with the operands. Whether one of
// these stays, is turned round or goes, the new faces tell at the edges where the parts ended: all that hangs together
// alike.
//
// It fails, and makes nothing, where that doesn't tell the whole result.
class ZEOQDPolyBodyPartImporter {
 public:
  // The records of the operands, ZEOQDPolyOperBodyJournal.
  ZEOQDPolyBodyPartImporter(ZEOQDPolyBodyPrivateImporter& importer, const ZEORawCollPV& journals);

  HRESULT Run(ZEOBody& body);

 private:
  using Part = ZEOQDPolyBodyPart;

  static constexpr int None = -1;

  // A face as one volume uses it. First come the new ones, then the missing ones.
  struct Bound {
    std::int64_t place;  // of the face among those of the operands: new ones stand where their first sources did
    ZEOFace* face;
    short orientation;  // 0: the missing face has gone
    int volume = None;  // polyhedral, of a new one
  };
  struct Edge {
    int nbFaces = 0, sum = 0;  // of an operand, those that were in the run, and how they run along the edge
    // Where only one was: what becomes of the missing face on the other side. 1: it stays, -1: it is turned round, 0:
    // it goes.
    short turn = 0;
    int neighbour = None;  // the new face there

    bool IsEnd() const { return sum != 0; }
  };
  // How a new face uses an edge.
  struct Use {
    int edge, volume, bound, sense;
  };
  // Bounds that hang together, or a whole shell of an operand.
  struct Skin {
    std::int64_t place;                  // of the first face
    const Part::Shell* shell = nullptr;  // then there are no bounds
    std::vector<int> bounds{};           // by place
    int volume = None;                   // its outer skin; none for a void that has gone
  };
  class Nesting;

  bool ReadNewFaces();
  std::int64_t GetPlace(const ZEOPolyFace& polyFace, int number) const;
  int GetNumber(const ZEOCell& edge);
  bool FindEnds();
  bool JoinNewFaces();
  bool AddMissingFaces();
  bool AddUntouchedShell(std::int64_t place, const Part& part, const Part::Shell& shell);
  void AddBounds(std::int64_t place, const Part& part, const Part::Shell& shell);
  bool JoinMissingFaces(int first, const std::vector<int>& ends);
  bool AreSkinsClosed();
  void CollectSkins();
  ZEOMathBox GetBox(const Skin& skin) const;
  bool FindVolumes();
  bool FindLumps();
  void TellMissingFaces() const;
  void MakeVolumes(ZEOBody& body);
  ZEOShell* MakeShell(const Skin& skin) const;

  ZEOQDPolyBodyPrivateImporter& _Importer;
  const ZEOPolyBody& _PolyBody;
  const ZEORawCollPV& _Journals;
  bool _HasVoids = false;     // Some part has.
  bool _IsBySurface = false;  // It meets no solid.

  std::vector<Bound> _Bounds;
  int _NbNew = 0;
  ZEOObjectNumbers _NumberOf;                       // of edges, from 1
  std::vector<Edge> _Edges = std::vector<Edge>(1);  // by number
  std::vector<std::vector<int>> _Ends;              // edges, by shell of the parts
  std::vector<Use> _Touches;                        // where more than two new faces of one volume meet
  ZEODisjointSets _SkinOf{0};                       // of the bounds
  std::vector<unsigned char> _IsAnyGone;            // by operand, of the missing faces
  std::vector<Skin> _Skins;                         // by place
  ZEODisjointSets _LumpOf{0};                       // by volume
};
