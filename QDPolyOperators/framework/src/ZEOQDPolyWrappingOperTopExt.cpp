/*
 * Turns the input bodies of a wrapping operator into polyhedral operands and keeps track of their
 * cells. A finite body goes through an adapter, an exact one is tessellated before that, and
 * infinite planes and lines are cut off around the other operand. Each way ends in a journal that
 * links the cells of the body to those of the polyhedral one and is handed to _Observer. For large
 * operands, RunFastPathFirst can try the step on the faces near the cut, held in _Parts, and
 * repeat it on everything if that fails.
 */
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyLinearBodyBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDGeometricInterfaces/ZEOGiveUniqueAttributeKey.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOConverterToPolyhedralBody.h"

// ---------------------------------------------------------------------------------------------------------------------
// Options and state

ZEOQDPolyWrappingOperTopExt::ZEOQDPolyWrappingOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData)
    : ZEOQDPolyOperTopExt(factory, topData), _AttributeKey(ZEOGiveUniqueAttributeKey()) {}

ZEOQDPolyWrappingOperTopExt::~ZEOQDPolyWrappingOperTopExt() = default;

void ZEOQDPolyWrappingOperTopExt::SetCellsJournalExpected(unsigned char volumes, unsigned char edges,
                                                          unsigned char vertices) {
  _VolumeJournalMode = volumes;
  _EdgeInJournalExpected = edges;
  _VtxInJournalExpected = vertices;
}

void ZEOQDPolyWrappingOperTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Observer.Clear();
  _Cutter.reset();
  _CreatedCells.RemoveAll();
  _CreatedPolyCells.RemoveAll();
}

// The variable overrules the versioning if it isn't 0: 1 switches the mode on, -1 switches it off.
void ZEOQDPolyWrappingOperTopExt::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  // The base must manage its versioning before CheckVersioningLevel is asked here.
  const int forced = ZEOQDPolyVariables::ZEOQDPolyWrapping_PolyVolumeMode;
  _PolyVolumeMode = forced ? forced > 0 : CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyOper_ActivatePolyVolumeMode);
}

void ZEOQDPolyWrappingOperTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  out << "ZEOQDPolyWrappingOperTopExt - \n";
  if (_VolumeJournalMode) out << "VolumeJournalMode is ENABLED\n";
  if (_EdgeInJournalExpected) out << "EdgeInJournal is EXPECTED\n";
  if (_VtxInJournalExpected) out << "VtxInJournal is EXPECTED\n";
  out << "\n";
}

// Returns the bodies as they were given, not their polyhedral images, and replaces what the list
// held.
void ZEOQDPolyWrappingOperTopExt::GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies) {
  bodies.RemoveAll();
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    ZEOBody& body = it.GetJournal()->GetInitialBody();
    if (body.GetDimension() == 3) bodies.Append(&body);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Operands

std::unique_ptr<ZEOQDPolyOperBodyJournal> ZEOQDPolyWrappingOperTopExt::CreateOperandJournal(
    ZEOBody& body, ZEOPolyBody* polyBody, unsigned char deletionReporting, unsigned char modificationMode) const {
  auto journal = std::make_unique<ZEOQDPolyOperBodyJournal>(body, polyBody, deletionReporting, modificationMode);
  // The key is taken once, in the constructor, so the journals of all operands of this operator
  // share it.
  journal->SetInitCellGlobalAttributeKey(_AttributeKey);
  return journal;
}

// Both pointers are read before the journal is moved. They stay usable while _Observer owns the
// journal, that is until Clear. The result is the number of the operand, counted from 1, which
// leaves 0 to the callers as the sign of failure.
unsigned int ZEOQDPolyWrappingOperTopExt::AppendOperand(std::unique_ptr<ZEOQDPolyOperBodyJournal> operand,
                                                        ZEOPolyBody*& polyBody, ZEOQDPolyOperBodyJournal*& journal) {
  polyBody = operand->GetInputPolyBody();
  journal = operand.get();
  return _Observer.AppendOperandData(std::move(operand));
}

namespace {

// Returns whether more than two faces meet at an edge. Such a body cuts others sheet by sheet, and only the whole body
// shows how.
bool IsBranched(const ZEOQDPolyBodyPart& cutter) {
  // Shared by all shells, so faces of different shells that meet at one edge are added up. Two
  // faces in one shell and one in another make three, and the body is branched. Uses with side 0
  // aren't counted.
  ZEOObjectNumbers nbFaces;
  bool isBranched = false;
  for (const ZEOQDPolyBodyPart::Shell& shell : cutter.GetShells()) {
    ZEOForEachLowerUse(*shell.shell, [&](const ZEOCell& edge, int side, const ZEOCell&) {
      isBranched |= side != 0 && ++nbFaces[edge] > 2;
    });
  }
  return isBranched;
}

}  // namespace

// The step can run twice, first on the parts and then on the whole bodies, so it must bear being
// repeated. The second run happens if the trial returns anything but S_OK, unless the user has
// interrupted it. If the fast path isn't taken, the step runs once.
int ZEOQDPolyWrappingOperTopExt::RunFastPathFirst(const PartOperand& first, const PartOperand& second, double tolerance,
                                                  const std::function<int()>& step) {
  if (TakeFastPath(first, second, tolerance)) {
    for (const auto& part : _Parts) {
      const int nbFaces = part->GetNbFaces(), nbTaken = part->IsWhole() ? nbFaces : part->GetNbNearFaces();
      ZEOKVXOutput::GetOut().Print("The run takes %d of %d faces of an operand\n", nbTaken, nbFaces);
    }
    const int code = RunTrial(step);
    // Must happen before the step is repeated: FindPart would otherwise hand out the same parts
    // again. It also means that AreApart and FindPart tell something only during the trial.
    _Parts.clear();
    if (code == S_OK || HasBeenInterrupted()) return code;
    ZEOKVXOutput::GetOut() << "These faces don't tell the result: the run takes all\n";
  }
  return step();
}

// Decides whether a part of the faces is enough and, if so, fills _Parts. Every refusal leaves
// _Parts empty, so that the run takes the whole bodies. The checks go from cheap to costly: modes,
// kind of bodies, number of faces, solids that touch, and then the faces near the cut.
bool ZEOQDPolyWrappingOperTopExt::TakeFastPath(const PartOperand& first, const PartOperand& second, double tolerance) {
  constexpr int ManyFaces = 100;  // with fewer faces, leaving some out saves no time
  const double margin = ZEOQDPolyBodyPart::GetMargin(tolerance);
  _Parts.clear();
  if (!_PolyVolumeMode || _AuthorizeNotReadyBody) return false;
  ZEOMathPlane plane;
  const bool isByPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&second.body, &plane);
  std::vector<std::shared_ptr<ZEOQDPolyBodyPart>> parts;
  for (const PartOperand* operand : {&first, &second}) {
    // An infinite plane has no faces to leave out. It gets no part, and parts then holds just the
    // first operand.
    if (isByPlane && operand == &second) break;
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(&operand->body)) return false;
    parts.push_back(ZEOQDPolyBodyPart::NewToRead(operand->body));
    if (!parts.back()) return false;
  }
  const auto isLarge = [](const auto& part) { return part->GetNbFaces() > ManyFaces || part->HasLargeFaces(); };
  // One large operand is enough to go on; the other may be small.
  if (std::ranges::none_of(parts, isLarge)) return false;
  // Solids of one body that touch are merged, or end up on the same side, however far away the other body is.
  if (!first.isOnlyRead &&
      std::ranges::any_of(parts, [&](const auto& part) { return part->MaySolidsTouch(tolerance); })) {
    return false;
  }

  if (isByPlane) {
    parts[0]->SetPlace(plane, margin);
  } else {
    // The place is where the two boxes meet, with a margin on both sides. Along one axis, with
    // boxes 0 to 10 and 9 to 20 and a margin of 1, it goes from -1 to 11, is clipped to 9 to 11
    // and ends as 8 to 12.
    ZEOMathBox place = parts[0]->GetBox();
    place.Inflate(margin);
    place.Clip(parts[1]->GetBox());
    place.Inflate(margin);
    for (const auto& part : parts) part->SetPlace(place);
    ZEOQDPolyBodyPart::KeepNeighbours(*parts[0], *parts[1], margin);
  }

  const auto isSolid = [](const auto& part) { return part->GetBody().GetDimension() == 3; };
  // One operand without faces near the place is enough for the two to count as apart.
  const bool areApart = std::ranges::any_of(parts, [](const auto& part) { return part->GetNbNearFaces() == 0; });
  // A sheet to be cut needs a cutter that reaches it and isn't branched. The plane is exempt from
  // the second test, as it has no part to look at.
  if (first.isCutSheet && (areApart || (!isByPlane && IsBranched(*parts[1])))) return false;
  bool isAnySpared = areApart;
  for (std::size_t i = 0; i < parts.size(); ++i) {
    ZEOQDPolyBodyPart& part = *parts[i];
    // The other part is passed on only if it is a solid. The test of the size comes first, because
    // with a plane there is no parts[1].
    const ZEOQDPolyBodyPart* other = parts.size() == 2 && isSolid(parts[1 - i]) ? parts[1 - i].get() : nullptr;
    const PartOperand& operand = i == 0 ? first : second;
    // Must precede the questions about staying solids and excerpts below, which can depend on it.
    part.SetTurn(operand.untouched, other);
    // The result is only checked around the cuts, so the rest must be known to be sound.
    int isSound = 0;
    // Starts at 0, so a body whose label isn't set counts as not known to be sound.
    part.GetBody().GetLabel(ZEOTopology::GeometricLabel, isSound);
    // If the operands are apart, no cut checks anything, so a solid must be known to be sound, and
    // each part must be able to say which solids stay.
    if (areApart && ((isSolid(parts[i]) && !isSound) || !part.FindStayingSolids())) return false;
    // Whether the faces left out can go into the result as they are. For a cut sheet, that is so
    // for the first operand if it has no excerpts; otherwise it is so for solids.
    const bool isTakenOver = first.isCutSheet ? i == 0 && !part.HasExcerpts() : isSolid(parts[i]);
    // A part stands for its body if the operands are apart, if the body is only read, or if its
    // rest is taken over and sound. In other cases the whole body is used: a solid with label 0
    // that the other operand reaches is taken whole unless it is only read.
    part.SetWhole(!areApart && !operand.isOnlyRead && !(isTakenOver && isSound));
    // Fewer than half of the faces must be near. Of 400 faces, 150 near ones qualify (300 < 400),
    // but 200 don't (400 < 400 is false).
    const bool areFewNear = part.GetNbFaces() > ManyFaces && 2 * part.GetNbNearFaces() < part.GetNbFaces();
    isAnySpared |= !part.IsWhole() && (areFewNear || part.HasExcerpts());
  }
  // If nothing is spared, the parts are dropped here, and the caller runs the step on whole bodies
  // at once.
  if (isAnySpared) _Parts = std::move(parts);
  return isAnySpared;
}

// False if there are no parts, which says nothing about where the bodies lie.
bool ZEOQDPolyWrappingOperTopExt::AreApart() const {
  return std::ranges::any_of(_Parts, [](const auto& part) { return part->GetNbNearFaces() == 0; });
}

// Bodies are compared by address, so a copy of an operand isn't found. A whole part counts as
// none, and the caller then takes the body in full. The shared pointer lets journals keep their
// part after RunFastPathFirst has emptied _Parts.
std::shared_ptr<ZEOQDPolyBodyPart> ZEOQDPolyWrappingOperTopExt::FindPart(const ZEOBody& body) const {
  for (const auto& part : _Parts) {
    if (&part->GetBody() == &body && !part->IsWhole()) return part;
  }
  return nullptr;
}

// Prepares a part of a polyhedral sheet that cuts another body, limited to the box of that body
// plus a margin. If a condition fails, it returns silently and leaves _Cutter as it was, so the
// cutter is then adapted without a new part.
void ZEOQDPolyWrappingOperTopExt::SetCutter(ZEOBody& cutter, const ZEOBody& other, double tolerance) {
  const bool arePolyhedral =
      ZEOTopTools::IsAKVXPolyhedralTopology(&cutter) && ZEOTopTools::IsAKVXPolyhedralTopology(&other);
  ZEOMathBox place;
  if (!arePolyhedral || cutter.GetDimension() != 2 || other.GetBoundingBox(place) < 0) return;
  std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(cutter);
  // For a branched sheet, the choice by place isn't enough, as the comment on IsBranched explains.
  if (!part || IsBranched(*part)) return;
  place.Inflate(ZEOQDPolyBodyPart::GetMargin(tolerance));
  part->SetPlace(place);
  // Comes after SetPlace, which chooses the faces that the shells are completed around.
  part->CompleteShells();
  _Cutter = std::move(part);
}

// Lets a body that the algorithm doesn't see take part in the journal. No adapter runs and there
// is no polyhedral body, so no event leads to this operand; its part, if there is one, goes to the
// journal.
void ZEOQDPolyWrappingOperTopExt::FollowUntouchedBody(ZEOBody& body, unsigned char deletionReporting,
                                                      unsigned char modificationMode) {
  auto operand = CreateOperandJournal(body, nullptr, deletionReporting, modificationMode);
  operand->SetPart(FindPart(body));
  _Observer.AppendOperandData(std::move(operand));
}

// The first selection wins: a cell in both sets is expected to be removed.
ZEOQDPolyCellJournalExpectation ZEOQDPolyWrappingOperTopExt::GetExpectation(const ZEOCell& cell) const {
  if (_SetOfFirstSelectedCells.Contains(&cell)) return ZEOQDPolyExpectRemove;
  return _SetOfSecondSelectedCells.Contains(&cell) ? ZEOQDPolyExpectKeep : ZEOQDPolyExpectNothing;
}

// Adapts the body and follows each of its cells to its polyhedral image. Returns the number of the
// operand, or 0 with both pointers null if the adapter fails. The lists `fullCells` and `cells`
// are optional and are filled only if they are given.
unsigned int ZEOQDPolyWrappingOperTopExt::PreparePolyBodyOperand(ZEOBody& body, unsigned char deletionReporting,
                                                                 unsigned char modificationMode, ZEOPolyBody*& polyBody,
                                                                 ZEOQDPolyOperBodyJournal*& journal,
                                                                 ZEOListPtrZEOCell* fullCells,
                                                                 ZEOMapOfPtrToPtr* cells) {
  polyBody = nullptr;
  journal = nullptr;
  ZEORef<ZEOPolyBody> image;
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter = RunAdapter(body, image);
  if (!adapter) return 0;
  if (cells) adapter->GetMapOfPolyCellToQDCell(*cells, -1);

  auto operand = CreateOperandJournal(body, image.Get(), deletionReporting, modificationMode);
  operand->SetPart(FindPart(body));
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(*adapter, -1); !it.End(); ++it) {
    ZEOCell* source = it.GetSource();
    // A source can have more than one image. The further ones are added to the journal by their
    // own call, without orientation or expectation, and don't enter fullCells, so that a source
    // isn't listed again for each of them.
    if (it.IsFurtherImage()) {
      operand->AppendFurtherPolyCell(*source, *it.GetImage());
      continue;
    }
    short orientation;
    it.GetImageOrientationVsSource(orientation);
    operand->AppendCellToFollow(*source, it.GetImage(), orientation,
                                deletionReporting ? GetExpectation(*source) : ZEOQDPolyExpectNothing);
    if (fullCells && it.IsAFullCell()) fullCells->Append(source);
  }
  return AppendOperand(std::move(operand), polyBody, journal);
}

// Runs an adapter with the options of this operator, which the preparation of finite bodies and of
// tessellated ones share. Returns the adapter, which the callers need to go through the cells, or
// null if it failed or gave no image. An image that a failed run has left belongs to the caller's
// reference and is released by it.
std::unique_ptr<ZEOQDPolyBodyAdapter> ZEOQDPolyWrappingOperTopExt::RunAdapter(ZEOBody& body,
                                                                              ZEORef<ZEOPolyBody>& image) const {
  std::unique_ptr<ZEOQDPolyBodyPrivateAdapter> adapter(
      ZEOQDPolyBodyPrivateAdapter::New(&body, GetSoftwareConfiguration()));
  const auto part = FindPart(body);
  // The cutter comes before a part of the fast path. The adapter gets a plain pointer, and the
  // local `part` ends with this method, so _Cutter or _Parts must keep the object while the
  // returned adapter is in use.
  adapter->SetPart(_Cutter && &_Cutter->GetBody() == &body ? _Cutter.get() : part.get());
  adapter->SetMeshOrientationVsSurfacicShell(_MeshOriVsSurfacicShell);
  if (_PolyVolumeMode) adapter->EnablePolyVolumeMode();
  if (_CanonicityTransfer) adapter->EnableCanonicityTransfer();
  if (adapter->Run(image.Out(), 0) >= 0 && image) return adapter;

  constexpr const char* Step = "ZEOQDPolyWrappingOperTopExt::PreparePolyBodyOperand";
  if (image) {
    QDPOLYTRA("%s ZEOQDPolyBodyAdapter FAILURE with PolyBody to release\n", Step);
  } else {
    QDPOLYTRA("%s ZEOQDPolyBodyAdapter FAILURE (No PolyBody)\n", Step);
  }
  return nullptr;
}

// Tessellates an exact body and adapts the result, but follows the cells of the original. The path
// from an original cell to its polyhedral image has two steps: the cell tracker of the
// tessellation leads from a tessellated cell back to its origin, and the adapter leads from the
// same cell to its image.
unsigned int ZEOQDPolyWrappingOperTopExt::PreparePolyBodyOperandFromCxBody(ZEOBody& body,
                                                                           unsigned char deletionReporting,
                                                                           unsigned char modificationMode,
                                                                           ZEOPolyBody*& polyBody,
                                                                           ZEOQDPolyOperBodyJournal*& journal) {
  polyBody = nullptr;
  journal = nullptr;
  ZEOQDPolySubOperator tessellation(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, &body);
  });
  if (!tessellation) return 0;
  // Journal and tracker must be asked for before the run, since CreateCellTracker below reads what
  // the run has recorded.
  tessellation->SetJournalType(ZEOKVXJournal::Modification);
  tessellation->EnableCellTracker();
  if (RunSubOperator(tessellation, 5.0, 40.0) != S_OK) return 0;  // this may take longer than everything else
  ZEOBody* tessellated = tessellation.GetResult();

  const ZEORef origins(tessellation->CreateCellTracker());
  ZEORef<ZEOPolyBody> image;
  const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter = RunAdapter(*tessellated, image);
  if (!origins || !adapter) return 0;
  auto operand = CreateOperandJournal(body, image.Get(), deletionReporting, modificationMode);
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(*adapter, -1); !it.End(); ++it) {
    ZEOListPtrZEOCell sources;
    origins->GetOrigins(it.GetSource(), &body, tessellated, sources);
    // A cell is followed if it has exactly one origin and an image. With no origin or with
    // several, there is no single cell of the body to assign the image to, so it is left out.
    if (sources.Size() != 1 || !it.GetImage()) continue;
    operand->AppendCellToFollow(*sources[1], it.GetImage(), 2,
                                deletionReporting ? GetExpectation(*sources[1]) : ZEOQDPolyExpectNothing);
  }
  return AppendOperand(std::move(operand), polyBody, journal);
}

// ---------------------------------------------------------------------------------------------------------------------
// Infinite operands

// Every domain must be one infinite cell. `cutOff` creates the finite polyhedral cell that stands for it, or null if
// the cell misses the other operand, and updates the orientation between the two. With the last cell it also checks the
// whole polyhedral body.
template <class CutOff>
unsigned int ZEOQDPolyWrappingOperTopExt::PrepareInfiniteOperand(ZEOBody& body, unsigned char deletionReporting,
                                                                 unsigned char modificationMode, ZEOPolyBody*& polyBody,
                                                                 ZEOQDPolyOperBodyJournal*& journal, CutOff cutOff) {
  // Builds one polyhedral body from all domains. The first cell that `cutOff` creates also brings
  // the body and with it the journal; later cells are added to that body. A domain that isn't a
  // single infinite cell, or a failed cut, ends the whole preparation with 0, and what was built
  // so far is released.
  polyBody = nullptr;
  journal = nullptr;
  std::unique_ptr<ZEOQDPolyOperBodyJournal> operand;
  for (int rank = 1; rank <= body.GetNbDomains(); ++rank) {
    const ZEODomain& domain = *body.GetDomain(rank);
    short orientation = 0;
    ZEOCell* cell = domain.GetNbCells() == 1 ? domain.GetCell(1, &orientation) : nullptr;
    if (!cell || !cell->IsInfinite()) return 0;

    // Null until an operand exists, which tells `cutOff` to create the body.
    ZEOPolyBody* target = operand ? operand->GetInputPolyBody() : nullptr;
    ZEOPolyCell* polyCell = nullptr;
    const HRESULT result = cutOff(*cell, rank == body.GetNbDomains(), orientation, target, polyCell);
    // Takes over a body that has just been created, before any return, so that it is released if
    // the cut has failed or gave no cell. Once there is an operand, the body is already held and
    // must not be taken over again.
    ZEORef<ZEOPolyBody> created(operand ? nullptr : target);
    if (result < 0) return 0;
    // The cell misses the other operand. It is skipped without an error, and the other domains can
    // still give an operand.
    if (!polyCell) continue;
    if (!operand) operand = CreateOperandJournal(body, created.Get(), deletionReporting, modificationMode);

    ZEOListPtrZEOCell border;
    cell->GetCells(border, cell->GetDimension() - 1);
    // The bounds of an infinite cell have no counterpart in the finite one, so they are followed
    // with a null image.
    for (ZEOCell* bound : border) operand->AppendCellToFollow(*bound, nullptr);
    operand->AppendCellToFollow(*cell, polyCell, orientation);
  }
  // If every cell misses the other operand, the result is 0 with null pointers, which the caller
  // can't tell from a failure.
  return operand ? AppendOperand(std::move(operand), polyBody, journal) : 0;
}

// Replaces infinite planar faces by finite ones around the box of the other body. Faces on another
// kind of surface fail, and with them the whole operand.
unsigned int ZEOQDPolyWrappingOperTopExt::PrepareInfinitePolyBodyOperand(ZEOBody& body, ZEOBody& other,
                                                                         unsigned char deletionReporting,
                                                                         unsigned char modificationMode,
                                                                         ZEOPolyBody*& polyBody,
                                                                         ZEOQDPolyOperBodyJournal*& journal) {
  ZEOMathBox box;
  other.GetBoundingBox(box);
  const auto cutOff = [&](ZEOCell& face, bool isLast, short& orientation, ZEOPolyBody*& target,
                          ZEOPolyCell*& polyCell) -> HRESULT {
    short ofSurface = 1;
    const auto* plane = ZEOKVXCast<ZEOPlane>(face.GetGeometry(&ofSurface));
    if (!plane) return E_FAIL;
    ZEOQDPolyPlanarBodyBuilder builder(plane->GetPlane(), box, _PolyFactory, GetSoftwareConfiguration());
    // The mesh is oriented against the plane by the product of three signs: mesh against shell,
    // face in its domain, and face against its surface. With -1, 1 and -1 the product is 1, so the
    // mesh follows the plane.
    builder.SetOutputOrientationVsInputOri(_MeshOriVsSurfacicShell * orientation * ofSurface);
    ZEOPolyFace* polyFace = nullptr;
    const HRESULT result = builder.Run(target, polyFace, isLast);
    polyCell = polyFace;
    // What goes back is the orientation of the mesh against the face, so the sign of the surface
    // drops out. In the example above it is -1: the mesh follows the plane, and the face runs
    // against it. The builder needs the old value, so this must come after it was set up.
    orientation *= _MeshOriVsSurfacicShell;
    return result;
  };
  return PrepareInfiniteOperand(body, deletionReporting, modificationMode, polyBody, journal, cutOff);
}

// Does for infinite lines what PrepareInfinitePolyBodyOperand does for planes. There is no mesh
// orientation to respect, so the direction of the line itself is adapted.
unsigned int ZEOQDPolyWrappingOperTopExt::PrepareInfiniteLinearPolyBodyOperand(ZEOBody& body, ZEOBody& other,
                                                                               unsigned char deletionReporting,
                                                                               unsigned char modificationMode,
                                                                               ZEOPolyBody*& polyBody,
                                                                               ZEOQDPolyOperBodyJournal*& journal) {
  ZEOMathBox box;
  other.GetBoundingBox(box);
  const auto cutOff = [&](ZEOCell& edge, bool isLast, short& orientation, ZEOPolyBody*& target,
                          ZEOPolyCell*& polyCell) -> HRESULT {
    short ofCurve = 1;
    const auto* curve = ZEOKVXCast<ZEOLine>(edge.GetGeometry(&ofCurve));
    if (!curve) return E_FAIL;
    ZEOMathLine line = curve->GetLine();
    // The line must run as the edge does in its domain. Equal signs, 1 and 1 or -1 and -1, cancel
    // out and keep its direction; unequal ones reverse it. Only the local copy is turned, not the
    // curve of the edge. The orientation needs no update, as it already relates the new edge to
    // the old one.
    if (orientation != ofCurve) line.SetLineDirection(-line.GetDirection());
    ZEOPolyEdge* polyEdge = nullptr;
    const HRESULT result =
        ZEOQDPolyLinearBodyBuilder(line, box, _PolyFactory, GetSoftwareConfiguration()).Run(target, polyEdge, isLast);
    polyCell = polyEdge;
    return result;
  };
  return PrepareInfiniteOperand(body, deletionReporting, modificationMode, polyBody, journal, cutOff);
}
