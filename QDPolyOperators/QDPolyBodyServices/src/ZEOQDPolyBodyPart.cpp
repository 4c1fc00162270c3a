#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

std::unique_ptr<ZEOQDPolyBodyPart> ZEOQDPolyBodyPart::New(ZEOBody& body) {
  std::unique_ptr<ZEOQDPolyBodyPart> part(new ZEOQDPolyBodyPart(body));
  for (ZEODomain* lump : body.GetDomains()) {
    if (lump->GetDimension() != 3 || lump->GetNbCells() > 1) return nullptr;
    for (ZEOVolume* volume : lump->GetOrientedCells<ZEOVolume>()) {
      for (const auto& [domain, location] : volume->GetLocatedDomains()) {
        if (domain->GetDimension() != 2 || location == ZEOLocationInside) return nullptr;
        part->_Shells.push_back({lump, volume, static_cast<ZEOShell*>(domain), location, part->_NbFaces});
        part->_NbFaces += domain->GetNbCells();
      }
    }
  }
  return part;
}

ZEOMathBox ZEOQDPolyBodyPart::GetBox() {
  _Boxes.reserve(_NbFaces);
  ZEOMathBox all;
  for (const Shell& shell : _Shells) {
    for (const ZEOCell* face : shell.shell->GetOrientedCells()) {
      face->GetBoundingBox(_Boxes.emplace_back());
      all.Add(_Boxes.back());
    }
  }
  return all;
}

void ZEOQDPolyBodyPart::SetPlace(const ZEOMathBox& place) {
  for (Shell& shell : _Shells) {
    for (int rank = 1; rank <= shell.shell->GetNbCells(); ++rank) {
      if (!_Boxes[shell.nbFacesBefore + rank - 1].IsIntersecting(place)) continue;
      shell.near.push_back(rank);
      int& known = _Numbers[*shell.shell->GetCell(rank)];
      if (known == 0) known = shell.nbFacesBefore + rank;
    }
    _NbNearFaces += static_cast<int>(shell.near.size());
    _Numbers[*shell.shell] = static_cast<int>(&shell - _Shells.data()) + 1;
    if (!shell.near.empty()) _Numbers[*shell.volume] = 1;
  }
}
