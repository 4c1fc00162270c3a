#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOLump;

// Knows the lumps, volumes, shells and faces of some bodies, so that a result made of the same faces can take over what
// it reproduces. All are called by their index, which counts from 1; 0 is none.
class ZEO_OPERATORS_API ZEOQDPoly3DPartSmartData {
 public:
  // The list must live as long as this object and its copies.
  explicit ZEOQDPoly3DPartSmartData(const ZEOListPtrZEOBody& bodies) : _Bodies(&bodies) {}

  // Reads the bodies, once.
  void ComputeSmartData();

  // Null unless there is one with that index and that number of volumes; 0 takes any number.
  ZEOLump* GetInputLump(int lump, int nbVolumes, int* body = nullptr) const;
  // The same with the number of its domains: shells, wires and single vertices.
  ZEOVolume* GetInputVolume(int volume, int nbDomains, int* lump = nullptr) const;

  // Which shells are meant: the location that one has in its volume (1 outer, -1 void, 2 inside the matter), or
  static constexpr short FreeShell = 3;
  static constexpr short AnyShell = 10;
  // The volume is 0 for a free shell.
  ZEOShell* GetInputShell(int shell, int nbFaces, short side, int* volume = nullptr) const;
  // The shell of exactly these faces with these orientations.
  ZEOShell* RetrieveInputShellFromSpec(const ZEOListPtrZEOFace& faces, const ZEORawCollint& orientations, short side,
                                       int* volume = nullptr) const;
  // The shell that has all faces of this one with the same orientations, and the one that has them the other way round.
  void RetrieveShellsContainingSetOfFaces(const ZEOShell& shell, int& same, int& opposite) const;

  // The index on which all agree; 0 when they don't, or nobody was asked.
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
  // The shells that use a face with orientation 1 and -1: one that lies inside the matter stands on both sides.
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
