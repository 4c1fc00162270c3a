#include "Arrange.h"

namespace Arrangement {

void Arrange(Mesh& mesh, double tolerance) {
  SelectBand(mesh.operands, tolerance, mesh.band, mesh.selection);
  mesh.SetTouched();
  Snap(mesh.band, mesh.operands);
  Cut(mesh.band, mesh.operands);
}

}  // namespace Arrangement
