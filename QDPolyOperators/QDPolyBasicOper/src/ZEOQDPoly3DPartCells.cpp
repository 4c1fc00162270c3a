/*
 * Decides whether other skins divide a skin at an edge, and prints the cells of the 3D partition
 * as traces. The decision works only on the cyclic order of the sheets around the edge, so an edge
 * with unknown order divides nothing.
 */
#include "ZEOQDPoly3DPartCells.h"

#include <algorithm>
#include <set>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"

// A skin that only touches others enters and leaves the sequence between the same two sheets.
bool ZEOQDPoly3DPartConnectorCell::IsDividing(int skin) const {
  const auto isOwn = [skin](const Sheet& sheet) { return sheet.skin == skin; };
  if (std::count_if(sheets.begin(), sheets.end(), isOwn) < 2) return false;
  const std::size_t first = std::find_if(sheets.begin(), sheets.end(), isOwn) - sheets.begin();
  // Holds the other skins met an odd number of times since the first own sheet. With skins A and
  // B, the order A B A B reaches the second A while B is unpaired, so B crosses and the result is
  // true. In A B B A, B has cancelled itself out, so it only touches.
  std::set<int> unpaired;
  // The last step comes back to the first own sheet, which closes the circle.
  for (std::size_t k = 1; k <= sheets.size(); ++k) {
    const Sheet& sheet = sheets[(first + k) % sheets.size()];
    if (isOwn(sheet) && !unpaired.empty()) return true;
    if (!isOwn(sheet) && unpaired.erase(sheet.skin) == 0) unpaired.insert(sheet.skin);
  }
  return false;
}

// Traces number skins and connectors from 1.

void ZEOQDPoly3DPartSkinCell::Dump(ZEOKVXOutput& out, int number) const {
  out << " ZEOQDPoly3DPartSkinCell #ID=" << number << " " << ZEOQDPolyNameAndTag{domain};
  out << " - VolShellID = {" << smartShell[1] << "," << smartShell[0] << "},";
  out << " - DiscoCellID = {" << region[1] << "," << region[0] << "},";
  out << " - GroupIndex{" << group[1] << "," << group[0] << "}\n";
}

void ZEOQDPoly3DPartConnectorCell::Dump(ZEOKVXOutput& out, int number) const {
  out << " ZEOQDPoly3DPartConnectorCell #ID=" << number << ZEOQDPolyNameAndTag{edge} << "\n";
}

void ZEOQDPoly3DPartDiscoCell::Dump(ZEOKVXOutput& out, int number) const {
  out << " ZEOQDPoly3DPartDiscoCell #ID=" << number << " - Depth = " << level
      << " - Selected volume = " << (isSelected ? "TRUE " : "FALSE ") << " _SmartVolumeID = " << smartVolume
      << (volume ? "" : "without result volume") << ZEOQDPolyNameAndTag{volume} << "\n";
  const int count = static_cast<int>(uses.size());
  out << count << " SkinCells :";
  for (int k = 1; k <= count; ++k) {
    const auto& [skin, group, side] = uses[k - 1];
    out << " ID[" << k << "]=" << skin + 1 << (side == 1 ? " (+)" : " (-)");
    if (group == 0) out << " is Outer";
    if (group < 0) out << " is Full";
    if (group > 0) out << " in Inner group idx=" << group;
    // Breaks the line after every fifth use and after the last.
    out << (k == count || k % 5 == 0 ? "\n" : ",");
  }
}
