#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXOutput;

// What the 3D partition works on. Skins count from 0, in the order in which they were added. Regions count from 1, and
// region 0 is the exterior. Side 1 of a skin is where its oriented normals point, side 0 the other one.

// A shell, a wire or a single vertex. What stands at [side] belongs to that side.
struct ZEOQDPoly3DPartSkinCell {
  ZEODomain* domain;
  bool isFull = false;
  int smartShell[2] = {0, 0};  // The input shell that has all its faces, seen from that side.
  int region[2] = {0, 0};
  int group[2] = {0, 0};  // In that region, as ZEODisconnectCell counts them.

  void Dump(ZEOKVXOutput& out, int number) const;
};

// An edge where skins end or meet.
struct ZEOQDPoly3DPartConnectorCell {
  struct Sheet {
    ZEOFace* face;
    int skin;
    int firstSide;          // The side of the skin that is met first.
    unsigned char isClear;  // The next one comes behind it for sure.
  };
  ZEOEdge* edge;
  std::vector<Sheet> sheets;  // In their order around the edge; none when that is not known.

  // The skin goes through the edge, and another one ends on it there or crosses it.
  bool IsDividing(int skin) const;
  void Dump(ZEOKVXOutput& out, int number) const;
};

// A region of space, with the skins at it, group by group.
struct ZEOQDPoly3DPartDiscoCell {
  struct Use {
    int skin;
    int group;
    int side;
  };
  std::vector<Use> uses;
  int level = -1;  // How many skins lie between it and the exterior, full ones left out.
  bool isSelected = false;
  ZEOVolume* volume = nullptr;
  int smartVolume = 0;  // The input volume that was taken over.

  void Dump(ZEOKVXOutput& out, int number) const;
};
