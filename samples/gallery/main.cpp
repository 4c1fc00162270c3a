// Draws the results of a dozen operators, as shown in README.md.

#include <cmath>
#include <cstdio>
#include <functional>
#include <memory>
#include <numbers>
#include <numeric>

#include "Drawing.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "public/ZEOPolyhedralRoughOffset.h"
#include "public/ZEOPolyhedralSweepDraft.h"
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyDecimateTopOper.h"
#include "public/ZEOQDPolyCavityExtractTopOper.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyPadPocketTopOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"
#include "public/ZEOQDPolySilhouetteTopOper.h"
#include "public/ZEOQDPolySkinExtrapolationTopOper.h"
#include "support/Bodies.h"

using namespace support;

namespace {

constexpr double Pi = std::numbers::pi;
const ZEOMathVector AlongX(1, 0, 0), AlongY(0, 1, 0);
const ZEOMathDirection Up(0, 0, 1), Down(0, 0, -1);
using Points = std::vector<ZEOMathPoint>;

// Runs an operator and deletes it.
ZEOBody* Run(ZEOQDPolyTopOperator* created) {
  // The operator belongs to this function as soon as it is passed in, so it is deleted even if Run
  // throws. The result is fetched while the operator still exists, and callers go on using the
  // body after the operator is gone.
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(created);
  oper->Run();
  return oper->GetResult();
}

ZEOBody* Remove(ZEOBody* body, const Triangles& tool) {
  // The tool is created in the factory that holds the body, so that both operands and the result
  // share one container. No journal is passed: faces that come from here can't be traced by
  // FindNewFaces.
  ZEOGeoFactory* const factory = body->GetContainer();
  return Run(ZEOCreatePolyBooleanTopOper(factory, nullptr, ZEOBoolRemoval, body, MakeBody(*factory, tool)));
}

std::set<int> GetAllFaces(const Triangles& mesh) { return {mesh.groups.begin(), mesh.groups.end()}; }

// Returns the faces of the body that don't come from the operand, numbered as the groups of its triangles.
std::set<int> FindNewFaces(const ZEOBody& body, const ZEOBody& operand, const ZEOKVXJournalList& journal) {
  std::set<int> found;
  // Lists of cells are numbered from 1, and the position of a face in this list is the number that
  // goes into the set. The result therefore only fits triangles taken from the same body.
  const ZEOListPtrZEOCell faces = body.GetCells(2), known = operand.GetCells(2);
  for (int i = 1; i <= faces.Size(); ++i) {
    const ZEOListPtrZEOGeometry origins = journal.GetFirsts(*faces[i], ZEOKVXJournal::OrItself);
    // One origin among the faces of the operand is enough to make a face an old one. A face
    // without any origins counts as new, since none_of is true for an empty list.
    if (std::none_of(origins.begin(), origins.end(),
                     [&](auto* each) { return known.Locate(static_cast<ZEOCell*>(each)); }))
      found.insert(i);
  }
  return found;
}

// A closed outline around the z axis, with a radius for each angle.
Points MakeOutline(int nbPoints, double height, const std::function<double(double)>& getRadius) {
  Points points;
  for (int i = 0; i <= nbPoints; ++i) {
    // The modulo makes the last point an exact copy of the first, which closes the outline. With
    // 10 points, the angles are 0, 36, ..., 324 degrees and 0 again, so 11 points are returned.
    // Computing the sine of a full turn instead would leave a tiny gap by rounding.
    const double angle = 2 * Pi * (i % nbPoints) / nbPoints, radius = getRadius(angle);
    points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), height);
  }
  return points;
}

Triangles MakeWaves(double size) {
  Triangles sheet = MakeSquare(size, 20).Move(-size / 2, -size / 2, 0);
  // Only z changes, and it stays between -7 and 7. The sheet thus never folds over itself, and
  // other shapes can be placed clear of it by their height.
  for (ZEOMathPoint& point : sheet.points)
    point.SetCoord(2, 7 * std::sin(0.075 * point.GetX() + 1) * std::cos(0.06 * point.GetY()));
  return sheet;
}

void DrawBoolean(ZEOGeoFactory& factory, Drawing& drawing) {
  // The options refer to the journal by a plain pointer, so the journal is declared first and
  // outlives them.
  const ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  ZEOBody* const cube = MakeBody(factory, MakeCube(66));
  // All steps write to the same journal through `topData`. This is what lets a face of the final
  // body be followed back through several operations to the cube.
  const auto combine = [&](ZEODynBooleanType type, ZEOBody* body, const Triangles& tool) {
    return Run(ZEOCreatePolyBooleanTopOper(&factory, &topData, type, body, MakeBody(factory, tool)));
  };
  const Triangles drill = MakeCylinder(19, 100, 48).Move(0, 0, -50);
  ZEOBody* body = combine(ZEOBoolIntersection, cube, MakeSphere(44, 24, 48));
  // The drill is moved to reach from -50 to 50 before it is turned, so that its three copies cross
  // in the origin. `drill` itself is constant; each turn works on a copy.
  for (const Triangles& tool : {drill, Triangles(drill).Turn(AlongX, Pi / 2), Triangles(drill).Turn(AlongY, Pi / 2)})
    body = combine(ZEOBoolRemoval, body, tool);
  // What is left of the cube's own faces stays plain. Faces cut by the sphere or a drill have no
  // origin in the cube and are accented.
  drawing.AddSolid(GetTriangles(*body), FindNewFaces(*body, *cube, *journal));
}

void DrawPartitioning(ZEOGeoFactory& factory, Drawing& drawing) {
  const ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  // The sheets reach from -40 to 40, beyond the radius of 32 and the half height of 28. They must
  // stick out of the cylinder on all sides to divide it completely.
  ZEOBody* const cylinder = MakeBody(factory, MakeCylinder(32, 56, 72).Move(0, 0, -28));
  ZEOBody* const level = MakeBody(factory, MakeWaves(80), Kind::Skin);
  ZEOBody* const upright = MakeBody(factory, MakeWaves(80).Turn(AlongY, Pi / 2), Kind::Skin);
  ZEOBody* const body = Run(ZEOCreatePolyPartitioningTopOper(&factory, &topData, cylinder, {level, upright}));
  for (ZEOCell* volume : body->GetCells(3)) {
    // Each volume becomes a body of its own, so that it can be moved separately. This step gets no
    // journal: tracing the faces of a piece relies on what the partitioning has recorded.
    ZEOBody* const piece = Run(ZEOCreatePolyExtractCellsTopOper(&factory, nullptr, body, {volume}, 1));
    ZEOMathBox box;
    piece->GetBoundingBox(box);
    // The pieces are pulled apart by 0.4 times the vector from the origin to the centre of their
    // box. A piece centred at (20, 0, 15) moves by (8, 0, 6). This works because the cylinder is
    // centred at the origin.
    const ZEOMathVector outwards(0.5 * box.GetLow() + 0.5 * box.GetHigh());
    drawing.AddSolid(GetTriangles(*piece).Move(ZEOMathTransformation(0.4 * outwards)),
                     FindNewFaces(*piece, *cylinder, *journal));
  }
}

void DrawPad(ZEOGeoFactory& factory, Drawing& drawing) {
  const ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const double thickness[2] = {0, 14};
  // The ground is made without a journal on purpose: its faces are the operand with which the
  // padded body is compared, so their own history doesn't matter.
  ZEOBody* const ground = Run(ZEOCreatePolyLinearExtrusionTopOper(
      &factory, nullptr, MakeBody(factory, MakeWaves(76), Kind::Skin), Down, thickness));
  // The points are 36 degrees apart, so angle * 5 / Pi is the number of the point. Even points get
  // radius 28 and odd ones 13, which gives five tips. Rounding is needed because the product may
  // come out slightly below a whole number. At height 36, the star is well above the ground, whose
  // waves end at 7.
  ZEOBody* const star = MakeWire(
      factory, MakeOutline(10, 36, [](double angle) { return std::lround(angle * 5 / Pi) % 2 == 0 ? 28 : 13; }));
  ZEOBody* const noTargets[2] = {};
  auto* const oper = ZEOCreatePolyPadPocketTopOper(&factory, &topData, ground, star, noTargets, Down);
  oper->SetBooleanType(ZEOBoolUnion);
  oper->SetLimitToNextAlongAxis(1, 0);
  ZEOBody* const body = Run(oper);
  drawing.AddSolid(GetTriangles(*body), FindNewFaces(*body, *ground, *journal));
}

// The offset is cut open in front of the bracket inside it.
void DrawRoughOffset(ZEOGeoFactory& factory, Drawing& drawing) {
  const Points outline{{0, 0, 0}, {58, 0, 0}, {58, 14, 0}, {14, 14, 0}, {14, 48, 0}, {0, 48, 0}};
  // The turn makes the profile stand upright: its y becomes the height, and the prism extends
  // along y.
  const Triangles bracket = MakePrism(outline, 48).Turn(AlongX, Pi / 2);
  auto* const oper = ZEOCreatePolyhedralRoughOffset(&factory, nullptr, MakeBody(factory, bracket));
  oper->SetOffsetValue(10);
  oper->SetMinimumAccuracyLevel(3);
  // Taking the bracket out of its offset leaves a shell around it. The box then removes the part
  // of the shell with y below -25, which is the side towards the viewer. The bracket is drawn from
  // its own triangles and stays whole.
  const Triangles offset = GetTriangles(*Remove(Remove(Run(oper), bracket), MakeBox({-20, -80, -20}, {90, -25, 80})));
  drawing.AddSolid(bracket);
  drawing.AddSolid(offset, GetAllFaces(offset));
}

void DrawSweepDraft(ZEOGeoFactory& factory, Drawing& drawing) {
  ZEOBody* const outline =
      MakeWire(factory, {{0, 0, 0}, {40, 0, 0}, {40, 16, 0}, {16, 16, 0}, {16, 40, 0}, {0, 40, 0}, {0, 0, 0}});
  auto* const oper = ZEOCreatePolyhedralSweepDraft(&factory, nullptr, outline, Up);
  // The strips follow each other in the order of these calls. Two kinds alternate, with lengths
  // 16, 7, 16 and 7, so the sides rise in steps.
  for (int step = 0; step < 2; ++step) {
    oper->AddStripWithLength(ZEOSideRight, Pi / 8, 16);
    oper->AddStripWithLength(ZEOSideRight, Pi / 2, 7);
  }
  const Triangles slopes = GetTriangles(*Run(oper));
  // The floor is a separate skin filled into the same outline, so that it keeps the plain colour
  // beside the accented slopes.
  drawing.AddSkin(GetTriangles(*Run(ZEOCreatePolyFillWireTopOper(&factory, nullptr, outline))));
  drawing.AddSkin(slopes, GetAllFaces(slopes));
}

void DrawAdaptiveExtrusion(ZEOGeoFactory& factory, Drawing& drawing) {
  Points arch, inner, outer;
  for (int i = 0; i <= 24; ++i) {
    // All three curves must fit together at the start. For i = 0, the arch begins at x = -34 + 16
    // = -18, where the inner curve begins; the outer one begins at -(18 + 32) = -50, the other
    // foot of the arch. Along a turn of 162 degrees, the width grows from 32 to 42 and then
    // shrinks to about 35.
    const double angle = Pi * i / 24, turn = 0.9 * angle, width = 32 + 10 * std::sin(turn);
    arch.emplace_back(-34 + 16 * std::cos(angle), 0, 22 * std::sin(angle));
    inner.emplace_back(-18 * std::cos(turn), 18 * std::sin(turn), 0);
    outer.emplace_back(-(18 + width) * std::cos(turn), (18 + width) * std::sin(turn), 0);
  }
  Triangles vault = GetTriangles(*Run(ZEOCreatePolyAdaptiveExtrusionTopOper(
      &factory, nullptr, MakeWire(factory, arch), Up, MakeWire(factory, inner), MakeWire(factory, outer), 1, 1)));
  // With one group, normals are also averaged across the former face borders, so the shading is
  // smooth. This must happen before the mesh is added, since the drawing evaluates the groups at
  // once.
  std::ranges::fill(vault.groups, 1);  // no lines between its faces
  drawing.AddSkin(vault);
}

void DrawRibbon(ZEOGeoFactory& factory, Drawing& drawing) {
  ZEOBody* const flower =
      MakeWire(factory, MakeOutline(90, 0, [](double angle) { return 32 + 10 * std::cos(5 * angle + 1); }));
  ZEOBody* const circle = MakeWire(factory, MakeOutline(90, 52, [](double) { return 20; }));
  auto* const oper = ZEOCreatePolyRibbonWireWireTopOper(&factory, nullptr, flower, circle, 1);
  // Closed wires have no ends that would tell which points belong together. Pairing the first
  // vertex of each fixes this; both outlines start at angle 0.
  oper->SetCouplingPoints(static_cast<ZEOVertex&>(*flower->GetCells(0)[1]),
                          static_cast<ZEOVertex&>(*circle->GetCells(0)[1]));
  Triangles ribbon = GetTriangles(*Run(oper));
  std::ranges::fill(ribbon.groups, 1);  // no lines between its faces
  drawing.AddSkin(ribbon);
}

void DrawSkinExtrapolation(ZEOGeoFactory& factory, Drawing& drawing) {
  const Triangles sheet = MakeWaves(56);
  ZEOBody* const skin = MakeBody(factory, sheet, Kind::Skin);
  ZEOListPtrZEOEdge border;
  // No edge is filtered out. This takes it that the skin has nothing but border edges, as with a
  // single face.
  for (ZEOCell* edge : skin->GetCells(1)) border.Append(static_cast<ZEOEdge*>(edge));
  const Triangles added =
      GetTriangles(*Run(ZEOCreatePolySkinExtrapolationTopOper(&factory, nullptr, skin, 14, border)));
  drawing.AddSkin(sheet);
  drawing.AddSkin(added, GetAllFaces(added));
}

void DrawSilhouette(ZEOGeoFactory& factory, Drawing& drawing) {
  // Raised by 44, the tilted ring stays above the plane z = 0 that receives the shadow.
  const Triangles ring = MakeTorus(26, 8, 48, 24).Turn(AlongX, 0.8).Move(0, 0, 44);
  auto* const oper = ZEOCreatePolySilhouetteTopOper(&factory, nullptr, MakeBody(factory, ring));
  oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, 0}, Up), 1);
  // The direction is slanted so that the shadow appears beside the ring and not right below it:
  // from height 44, the centre is shifted by (17.6, -4.4).
  oper->SetViewDirection(ZEOMathDirection(0.4, -0.1, -1));
  const Triangles shadow = GetTriangles(*Run(oper));
  drawing.AddSolid(ring);
  drawing.AddSkin(shadow, GetAllFaces(shadow));
}

// The casing is cut open in front of the cavity.
void DrawCavity(ZEOGeoFactory& factory, Drawing& drawing) {
  // The sphere of radius 20 fits inside the casing, so it alone would leave a closed hollow. The
  // short cylinder opens it through the top, the long one through both ends in x.
  ZEOBody* casing = MakeBody(factory, MakeBox({-40, -27, -26}, {40, 27, 26}));
  for (const Triangles& tool :
       {MakeSphere(20, 20, 40), MakeCylinder(8, 40, 32), MakeCylinder(8, 100, 32).Move(0, 0, -50).Turn(AlongY, Pi / 2)})
    casing = Remove(casing, tool);
  auto* const oper = ZEOCreatePolyCavityExtractTopOper(&factory, nullptr, {casing});
  // The holes are 16 wide, less than this size.
  oper->SetOpeningSize(20);
  const Triangles cavity = GetTriangles(*Run(oper));
  // The upper half is removed for the picture only, after the cavity has been taken from the
  // complete casing.
  drawing.AddSolid(GetTriangles(*Remove(casing, MakeBox({-50, -40, 0}, {50, 0, 40}))));
  drawing.AddSolid(cavity, GetAllFaces(cavity));
}

// A tanglecube: the density is highest near the corners of a cube, and high between them.
void DrawIsoSurface(ZEOGeoFactory& factory, Drawing& drawing) {
  constexpr int Count = 18;  // elements in each direction
  // Numbers start at 1, and k runs fastest, exactly as the loops below append the nodes; both must
  // change together. With 19 nodes in each direction, (0, 0, 1) is 2, (0, 1, 0) is 20, (1, 0, 0)
  // is 362 and the last node is 6859.
  const auto getNode = [](int i, int j, int k) { return 1 + (i * (Count + 1) + j) * (Count + 1) + k; };
  std::vector<double> xyz;
  std::vector<float> densities;
  std::vector<int> ids, nodeIds;
  for (int i = 0; i <= Count; ++i) {
    for (int j = 0; j <= Count; ++j) {
      for (int k = 0; k <= Count; ++k) {
        double density = -11.8;
        for (const int n : {i, j, k}) {
          // Maps 0..Count to -2.6..2.6. Each coordinate adds at most 6.25, near |x| = 1.58. Three
          // such values give 6.95, two and a zero still 0.7, and the centre has -11.8. On the
          // border of the grid, the density is at most about -11.2, so the dense region is closed
          // inside it.
          const double x = 2.6 * (2.0 * n / Count - 1);
          xyz.push_back(15 * x);
          density += 5 * x * x - x * x * x * x;
        }
        densities.push_back(static_cast<float>(density));
        // There is one layer of nodes more than of elements in each direction. The last nodes must
        // still be stored above, but no element starts at them.
        if (i == Count || j == Count || k == Count) continue;
        for (const int level : {k, k + 1}) {
          // An element has eight nodes: four around its side at k, then the four opposite ones at
          // k + 1 in the same order.
          nodeIds.insert(nodeIds.end(), {getNode(i, j, level), getNode(i + 1, j, level), getNode(i + 1, j + 1, level),
                                         getNode(i, j + 1, level)});
        }
        ids.push_back(static_cast<int>(ids.size()) + 1);
      }
    }
  }
  ZEOKVXOrmModel* const model = ZEOKVXOrmModel::Create(3);
  model->AddNodes(static_cast<int>(densities.size()), 1, xyz.data(), densities.data());
  model->AddElements(static_cast<int>(ids.size()), 3, ids.data(), nodeIds.data(), nullptr);
  drawing.AddSolid(GetTriangles(*Run(ZEOCreatePolyhedralORMIsoSurface(&factory, nullptr, model))));
  // The model is removed by hand, and not before the operator has run and its result has been
  // turned into triangles.
  ZEOKVXOrmModel::Remove(model);
}

// Before and after, with all triangles.
void DrawDecimation(ZEOGeoFactory& factory, Drawing& drawing) {
  Triangles before = MakeSphere(25, 24, 36).Turn(AlongX, -0.6);
  for (ZEOMathPoint& point : before.points) {
    // The product lies between -1 and 1, so points are moved along their radius by at most a
    // fifth.
    const double bump = std::sin(0.2 * point.GetX()) * std::sin(0.2 * point.GetY() + 1) * std::cos(0.15 * point.GetZ());
    point = (1 + 0.2 * bump) * point;
  }
  auto* const oper = ZEOCreatePolyBodyDecimateTopOper(&factory, nullptr, MakeBody(factory, before));
  oper->SetChordalDeviation(0.8);
  Triangles after = GetTriangles(*Run(oper));
  // Giving each triangle its own group makes the drawing treat it as a face: all its sides get
  // lines, and it is shaded flat. The accented set below must be taken after this, as it is made
  // of the new numbers.
  for (Triangles* mesh : {&before, &after}) std::iota(mesh->groups.begin(), mesh->groups.end(), 1);
  drawing.AddSolid(before.Move(-24, 16, 0));
  drawing.AddSolid(after.Move(24, -16, 0), GetAllFaces(after));
}

// The order here is the order on the sheet, row by row, and the names become the captions.
constexpr struct {
  const char* name;
  void (*draw)(ZEOGeoFactory&, Drawing&);
} Drawings[] = {{"BodyBoolean", DrawBoolean},
                {"Partitioning", DrawPartitioning},
                {"PadPocket", DrawPad},
                {"RoughOffset", DrawRoughOffset},
                {"SweepDraft", DrawSweepDraft},
                {"AdaptiveExtrusion", DrawAdaptiveExtrusion},
                {"RibbonWireWire", DrawRibbon},
                {"SkinExtrapolation", DrawSkinExtrapolation},
                {"Silhouette", DrawSilhouette},
                {"CavityExtract", DrawCavity},
                {"ORMIsoSurface", DrawIsoSurface},
                {"BodyDecimate", DrawDecimation}};

// Size of the cell of one drawing, in units of the sheet. The number of rows is a whole division,
// so the table must fill its last row: 12 drawings give 3 rows and a sheet of 5000 by 3540.
constexpr int NbColumns = 4, Width = 1250, Height = 1180;

void Write(std::FILE* file) {
  // Paths take fill and stroke from `currentColor`, so the single colour attribute written for a
  // layer sets both. The stroke widens each area a little and covers fine gaps to its neighbours.
  // The class for lines overrides this.
  std::fprintf(file, R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 %d %d">
<style>
path { fill: currentColor; stroke: currentColor; stroke-width: 3; stroke-linejoin: round }
.line { fill: none; stroke: #44596f; stroke-width: 4; stroke-linecap: round }
text { font: 72px system-ui, sans-serif; text-anchor: middle; fill: #768390 }
</style>
)",
               NbColumns * Width, static_cast<int>(std::size(Drawings)) / NbColumns * Height);
  int x = Width / 2, y = 0;
  for (const auto& [name, draw] : Drawings) {
    // Nothing is shared between the drawings: each has a new factory, and a drawing stores
    // projected triangles instead of bodies.
    const Factory factory;
    Drawing drawing;
    draw(factory, drawing);
    drawing.Write(file, x, y + 530);
    std::fprintf(file, "<text x=\"%d\" y=\"%d\">%s</text>\n", x, y + 1110, name);
    x += Width;
    // The centres are at 625, 1875, 3125 and 4375; the next one, 5625, is beyond the width of 5000
    // and starts a new row.
    if (x > NbColumns * Width) {
      x = Width / 2;
      y += Height;
    }
  }
  std::fputs("</svg>\n", file);
}

}  // namespace

int main(int count, char** arguments) {
  // A wrong number of arguments and a file that can't be opened both end in a null pointer, and so
  // in the usage message and code 2.
  std::FILE* const file = count == 2 ? std::fopen(arguments[1], "w") : nullptr;
  if (!file) {
    std::fputs("gallery operators.svg\n", stderr);
    return 2;
  }
  try {
    Write(file);
  } catch (ZEOError* error) {
    // The error is thrown as a pointer. The temporary reference holds it until the end of this
    // statement, so the message has to be printed here.
    std::fprintf(stderr, "gallery: %s\n", ZEORef(error)->GetNLSMessage().CStr());
    return 1;
  }
  // Buffered output may not reach the disk before the file is closed, so a failure here also
  // counts as an error.
  return std::fclose(file) == 0 ? 0 : 1;
}
