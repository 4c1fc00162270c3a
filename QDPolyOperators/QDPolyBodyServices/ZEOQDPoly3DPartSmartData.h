#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOLump;

// Indexes the lumps, volumes, shells and faces of some bodies. A result that is made of the same faces can then reuse
// the objects that it would only reproduce. Indices count from 1; 0 means none.
class ZEO_OPERATORS_API ZEOQDPoly3DPartSmartData {
 public:
  // `bodies` must outlive this object and its copies.
  explicit ZEOQDPoly3DPartSmartData(const ZEOListPtrZEOBody& bodies) : _Bodies(&bodies) {}

  // Reads the bodies. Further calls do nothing.
  void ComputeSmartData();

  // Returns null if there is no lump with this index, or if it has another number of volumes. `nbVolumes` 0 accepts any
  // number. `body` receives the index of the lump's body.
  ZEOLump* GetInputLump(int lump, int nbVolumes, int* body = nullptr) const;
  // Returns null if there is no volume with this index, or if it has another number of domains (shells, wires and
  // single vertices). `nbDomains` 0 accepts any number.
  ZEOVolume* GetInputVolume(int volume, int nbDomains, int* lump = nullptr) const;

  // Values for `side` besides the location of a shell in its volume (1 outer, -1 void, 2 inside the matter): free
  // shells, and any shell.
  static constexpr short FreeShell = 3;
  static constexpr short AnyShell = 10;
  // `volume` receives 0 for a free shell.
  ZEOShell* GetInputShell(int shell, int nbFaces, short side, int* volume = nullptr) const;
  // Returns the shell that consists of exactly these faces with these orientations, or null.
  ZEOShell* RetrieveInputShellFromSpec(const ZEOListPtrZEOFace& faces, const ZEORawCollint& orientations, short side,
                                       int* volume = nullptr) const;
  // Finds the shell that has all faces of `shell` with the same orientations, and the one that has them all with
  // opposite orientations. 0 if there is none.
  void RetrieveShellsContainingSetOfFaces(const ZEOShell& shell, int& same, int& opposite) const;

  // The index on which all added ones agree: 0 if they differ, or if none was added.
  class CommonIndex {
   public:
    void Add(int index) { _Index = _Index < 0 || _Index == index ? index : 0; }
    int Get() const { return _Index > 0 ? _Index : 0; }

   private:
    int _Index = -1;
  };

 private:
  struct Lump {
    ZEOLump* lump;
    int body;
  };
  struct Volume {
    ZEOVolume* volume;
    int lump;
  };
  struct Shell {
    ZEOShell* shell;
    int volume;
    short side;
  };
  // The shells that use a face with orientation 1 and -1. A shell inside the matter uses its faces on both sides.
  struct Face {
    int shells[2];
    int GetShell(int orientation) const { return shells[orientation == 1 ? 0 : 1]; }
  };

  void AddLump(ZEOLump& lump, int body);
  void AddShell(ZEOShell& shell, int volume, short side);
  const Face* FindFace(const ZEOCell& face) const;

  const ZEOListPtrZEOBody* _Bodies;
  bool _IsComputed = false;
  std::vector<Lump> _Lumps;
  std::vector<Volume> _Volumes;
  std::vector<Shell> _Shells;
  std::vector<Face> _Faces;
  ZEOMapOfPtrToInt _IndexOfFace;
};
