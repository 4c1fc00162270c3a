#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

// Creates the volumes of a result if only parts of the operands were in the run. It combines the new faces of the
// polyhedral body, which is open where the parts ended, with the missing faces, which the result shares with the
// operands. The new faces at the edges where a part ended decide whether the missing faces beyond are kept, reversed or
// removed: connected missing faces are all treated alike.
//
// Fails without creating anything if this doesn't determine the whole result.
class ZEOQDPolyBodyPartImporter {
 public:
  // `journals` are the operands' ZEOQDPolyOperBodyJournal.
  ZEOQDPolyBodyPartImporter(ZEOQDPolyBodyPrivateImporter& importer, const ZEORawCollPV& journals);

  HRESULT Run(ZEOBody& body);

 private:
  using Part = ZEOQDPolyBodyPart;

  static constexpr int None = -1;

  // A face as one volume uses it. The new faces come first, then the missing ones.
  struct Bound {
    std::int64_t place;  // position of the face among those of the operands; a new face has that of its first source
    ZEOFace* face;
    short orientation;  // 0: the missing face is removed
    int volume = None;  // the polyhedral volume of a new face
  };
  struct Edge {
    // The faces of an operand at this edge that were in the run, and the sum of their directions along it.
    int nbFaces = 0, sum = 0;
    // What happens to the missing face at an edge where a part ended. 1: it is kept, -1: it is reversed, 0: it is
    // removed.
    short turn = 0;
    int neighbour = None;  // the new face at such an edge
    int nbUses = 0;        // number of uses by new faces, one for each volume

    bool IsEnd() const { return sum != 0; }
  };
  // How a new face uses an edge.
  struct Use {
    int edge, volume, bound, sense;
  };
  // Connected bounds, or a whole shell of an operand.
  struct Skin {
    std::int64_t place;                  // position of its first face
    const Part::Shell* shell = nullptr;  // if set, there are no bounds
    std::vector<int> bounds{};           // sorted by place
    int volume = None;                   // the number of its outer skin; None for a removed void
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
  bool JoinTouchingFaces();
  void CollectSkins();
  ZEOMathBox GetBox(const Skin& skin) const;
  bool FindVolumes();
  bool FindLumps();
  void AddLostShell(std::int64_t place, const Part::Shell& shell);
  void ReportLostFaces();
  void MakeVolumes(ZEOBody& body);
  ZEOShell* MakeShell(const Skin& skin) const;

  ZEOQDPolyBodyPrivateImporter& _Importer;
  const ZEOPolyBody& _PolyBody;
  const ZEORawCollPV& _Journals;
  bool _HasVoids = false;     // whether any part has voids
  bool _IsBySurface = false;  // whether the other operand isn't a solid

  std::vector<Bound> _Bounds;
  int _NbNew = 0;
  ZEOObjectNumbers _NumberOf;                       // numbers of edges, from 1
  std::vector<Edge> _Edges = std::vector<Edge>(1);  // by number
  std::vector<std::vector<int>> _Ends;              // numbers of edges where the part ended, by shell of the parts
  std::vector<Use> _Touches;                        // uses of edges that new faces use more than twice
  ZEODisjointSets _SkinOf{0};                       // by bound
  std::vector<ZEOSetOfPtr> _LostFaces;              // by operand: its missing faces
  std::vector<Skin> _Skins;                         // by place
  ZEODisjointSets _LumpOf{0};                       // by volume
};
