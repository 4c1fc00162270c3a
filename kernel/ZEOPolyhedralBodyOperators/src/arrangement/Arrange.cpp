/*
 * Snapping comes before the exact cut; if stopped in between, the band stays uncut.
 */
#include "Arrange.h"

namespace Arrangement {

bool Arrange(Mesh& mesh, const std::function<bool()>& mayGoOn) {
  Snap(mesh.band, mesh.operands);
  if (!mayGoOn()) return false;
  Cut(mesh.band, mesh.operands);
  mesh.LeaveOutDegenerate();
  return true;
}

}  // namespace Arrangement
