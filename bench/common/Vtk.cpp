/*
 * Copies the model into a VTK grid of tetrahedra with a density at each node, then times clipping
 * at the density and extracting the skin. Without HAS_VTK, the time is NaN.
 */
#include <cmath>

#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "common/Timing.h"
#include "common/Yardstick.h"

#ifdef HAS_VTK

#include <vtkCellType.h>
#include <vtkDataSetSurfaceFilter.h>
#include <vtkFloatArray.h>
#include <vtkNew.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkTableBasedClipDataSet.h>
#include <vtkUnstructuredGrid.h>

#include <stdexcept>

double bench::GetVtkTime(const ZEOKVXOrmModel& model, double density) {
  vtkNew<vtkPoints> points;
  vtkNew<vtkFloatArray> densities;
  // Nodes are inserted in rank order, so the node of rank 1 gets the VTK id 0. The cells below
  // rely on this when they subtract 1.
  for (int rank = 1; rank <= model.GetNbNodes(); ++rank) {
    ZEOMathPoint place;
    float value = 0;
    unsigned char isStored = 0;
    model.GetNodePosition(rank, place);
    model.GetNodeDensity(rank, value, isStored);
    points->InsertNextPoint(place.GetX(), place.GetY(), place.GetZ());
    densities->InsertNextValue(value);
  }
  vtkNew<vtkUnstructuredGrid> grid;
  grid->SetPoints(points);
  grid->GetPointData()->SetScalars(densities);
  grid->Allocate(model.GetNbElements());
  ZEORawCollint nodes;  // their ids are their ranks
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) {
    model.GetElementNodes(rank, nodes);
    const vtkIdType corners[4] = {nodes[1] - 1, nodes[2] - 1, nodes[3] - 1, nodes[4] - 1};
    grid->InsertNextCell(VTK_TETRA, 4, corners);
  }
  return GetMedian([&] {
    return Measure([&] {
      // The filters are new in every run, because VTK doesn't execute a pipeline again whose
      // output is up to date.
      vtkNew<vtkTableBasedClipDataSet> clip;
      clip->SetInputData(grid);
      clip->SetValue(density);
      vtkNew<vtkDataSetSurfaceFilter> skin;
      skin->SetInputConnection(clip->GetOutputPort());
      // Updating the last filter also runs the clip before it, so both are measured.
      skin->Update();
      if (skin->GetOutput()->GetNumberOfCells() == 0) throw std::runtime_error("VTK has no skin");
    });
  });
}

#else

double bench::GetVtkTime(const ZEOKVXOrmModel&, double) { return NAN; }

#endif
