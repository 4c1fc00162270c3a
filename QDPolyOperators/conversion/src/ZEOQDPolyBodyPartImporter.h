#pragma once

#include <cstdint>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

// Makes the volumes of a result whose operands went into the run in part: from the faces of the polyhedral body, which
// are open where the parts ended, and from the missing faces, which the result shares with the operands.
//
// The result is right when all skins close again over common edges. It fails, and makes nothing, where they don't, or
// where that doesn't tell which skin lies in which.
class ZEOQDPolyBodyPartImporter {
 public:
  // The records of the operands, ZEOQDPolyOperBodyJournal.
  ZEOQDPolyBodyPartImporter(ZEOQDPolyBodyPrivateImporter& importer, const ZEORawCollPV& journals);

  HRESULT Run(ZEOBody& body);

 private:
  static constexpr int New = -1;

  // A shell of an operand whose missing faces stand in the result.
  struct KnownShell {
    const ZEOQDPolyBodyPart::Shell* shell;
    std::int64_t place;  // before that of its first face
    int volume;
  };
  // A face as one volume uses it.
  struct Bound {
    std::int64_t place;  // of the face among those of the operands: new ones stand where their first sources did
    ZEOFace* face;
    short orientation, location;
    int volume;      // polyhedral ones first, then those of the operands
    int shell;       // the known one to which it belongs, or New
    bool isMissing;  // from the run
  };
  // Bounds that hang together.
  struct Skin {
    std::vector<int> bounds;
    short location;
    int volume;
    int shell, nbMissing;  // a known one to which bounds belong, or New
  };

  bool ReadNewFaces();
  void AddMissingFaces();
  void KeepVoidsInTheirVolumes();
  // How far from the cuts a face lies: beside faces that were in the run, or that are beside such, or farther away.
  enum Distance : unsigned char { Near, Middle, Far };
  std::vector<Distance> GetDistances() const;
  bool JoinAlongEdges(const std::vector<Distance>& distances);
  bool JoinFarFaces(const std::vector<Distance>& distances);
  bool FindSkins();
  void MakeVolumes(ZEOBody& body);
  ZEOShell* MakeShell(const Skin& skin) const;
  std::int64_t GetPlace(const ZEOPolyFace& polyFace, int number) const;

  ZEOQDPolyBodyPrivateImporter& _Importer;
  const ZEOPolyBody& _PolyBody;
  const ZEORawCollPV& _Journals;

  std::vector<KnownShell> _Shells;  // by place
  int _NbVolumes = 0;
  std::vector<Bound> _Bounds;  // by place
  ZEODisjointSets _BoundsOfSkin{0}, _SameVolume{0};
  std::vector<Skin> _Skins;  // in the order of their first bounds
};
