#include "Arrange.h"

namespace Arrangement {

bool Arrange(Mesh& mesh, double tolerance, const std::function<bool()>& mayGoOn) {
  SelectBand(mesh.operands, tolerance, mesh.band, mesh.selection);
  mesh.SetTouched();
  Snap(mesh.band, mesh.operands);
  if (!mayGoOn()) return false;
  Cut(mesh.band, mesh.operands);
  return true;
}

}  // namespace Arrangement
