#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXOutput;

// The data of the 3D partition. Skins are numbered from 0, in the order in which they were added. Regions are numbered
// from 1, and region 0 is the exterior. Side 1 of a skin is where its oriented normals point, side 0 the other one.

// A shell, a wire or a single vertex. Arrays are indexed by side.
struct ZEOQDPoly3DPartSkinCell {
  ZEODomain* domain;
  bool isFull = false;
  int smartShell[2] = {0, 0};  // the input shell that has all its faces, seen from that side
  int region[2] = {0, 0};
  int group[2] = {0, 0};  // in that region, numbered as in ZEODisconnectCell

  void Dump(ZEOKVXOutput& out, int number) const;
};

// An edge where skins end or meet.
struct ZEOQDPoly3DPartConnectorCell {
  struct Sheet {
    ZEOFace* face;
    int skin;
    int firstSide;          // side of the skin that is met first
    unsigned char isClear;  // whether the next sheet surely comes behind this one
  };
  ZEOEdge* edge;
  std::vector<Sheet> sheets;  // in their order around the edge; empty if that is unknown

  // Returns whether the skin continues through the edge, and another one ends on it there or crosses it.
  bool IsDividing(int skin) const;
  void Dump(ZEOKVXOutput& out, int number) const;
};

// A region of space, with the skins that bound it or lie in it, group by group.
struct ZEOQDPoly3DPartDiscoCell {
  struct Use {
    int skin;
    int group;
    int side;
  };
  std::vector<Use> uses;
  int level = -1;  // number of skins between the region and the exterior, without full ones
  bool isSelected = false;
  ZEOVolume* volume = nullptr;
  int smartVolume = 0;  // the input volume that was reused

  void Dump(ZEOKVXOutput& out, int number) const;
};
