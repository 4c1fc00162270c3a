/*
 * Finds lines where shells of a body meet, and makes a copy of the body whose faces are divided
 * along them. ComputeContacts must run first, as it creates the wire body that ComputeImprint uses
 * as second operand. The arrangement yields only divided faces, with a record of their sources.
 * Imprint copies these, rebuilds the volumes from that record, and can report the origin of each
 * cell to an observer.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCellContactOperator.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "EdgeContacts.h"
#include "Stages.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"

namespace {

constexpr int Body = 0, Lines = 1;  // the operands

// Keeps the faces of the body, divided by the lines.
class ImprintRule : public ZEOPolyArrangementRule {
 public:
  // The lines only divide faces. A patch that isn't on the body has orientation 0 and is dropped.
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    return static_cast<short>(arrangement.GetOrientationOn(patch, Body));
  }
  // An edge of the body takes precedence and passes on its orientation, even if a line runs along
  // it. A bar that comes from a line alone is kept with orientation 1, and one that comes from
  // neither is dropped.
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    const auto sources = arrangement.GetBarSources(bar);
    const auto isOwn = [](const auto& source) { return source.operand == Body && source.cell->GetDimension() == 1; };
    const auto own = std::ranges::find_if(sources, isOwn);
    if (own != sources.end()) return static_cast<short>(own->orientation);
    return std::ranges::any_of(sources, [](const auto& source) { return source.operand == Lines; });
  }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return arrangement.IsLoneVertex(vertex);
  }
  // Volumes are left out here, because Imprint makes them from those of the source body.
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }
};

// The body with divided faces, and the source of each of its cells. Volumes are created again around their faces.
class Imprint {
 public:
  explicit Imprint(ZEOPolyBody& source) : _source(source) {}

  // `faces` are the divided faces, `sources` says where they come from.
  HRESULT Make(ZEOPolyBody& faces, const Arrangement::FirstStage& sources) {
    ZEOMapOfPtrToPtr copies;
    const HRESULT code = ZEOPolyBodyCopier(4).DoCopy(&faces, _body.Out(), nullptr, nullptr, nullptr, &copies, nullptr,
                                                     _source.IsInVolumeMode());
    if (code < 0) return code;
    // The sources are recorded for the cells of `faces`, but the result contains their copies, so
    // each copy is stored with the sources of its original. `_images` is the inverse: it leads
    // from a source cell to all its pieces.
    const auto follow = [&](int count, auto getCell) {
      for (int i = 1; i <= count; ++i) {
        ZEOPolyCell* copy = nullptr;
        copies.Locate(getCell(i), copy);
        const auto* unedited = sources.GetUnedited(getCell(i));
        _cells.push_back({copy, sources.GetSources(getCell(i)), unedited ? unedited->cell : nullptr});
        for (const auto& from : _cells.back().sources) _images[from.cell].emplace_back(copy, from.orientation);
      }
    };
    follow(faces.GetNbVertices(), [&](int i) -> ZEOPolyCell* { return faces.GetVertex(i); });
    follow(faces.GetNbEdges(), [&](int i) -> ZEOPolyCell* { return faces.GetEdge(i); });
    follow(faces.GetNbFaces(), [&](int i) -> ZEOPolyCell* { return faces.GetFace(i); });
    // This has to follow the loops above, since MakeVolume looks up the pieces in `_images`.
    for (int i = 1; i <= _source.GetNbVolumes(); ++i) MakeVolume(*_source.GetVolume(i));
    ZEORef<ZEOPolyBodyAttributes> old, own;
    _source.GetAttributes(old.Out());
    _body->GetAttributes(own.Out());
    for (int dimension = 0; dimension <= 3; ++dimension) {
      own->SetDomainAttribute(dimension, old->GetDomainAttribute(dimension));
    }
    return S_OK;
  }

  // Tells the observer about vertices, edges, faces and volumes in this order, in which `_cells`
  // was filled. For an unedited cell, that message precedes the one that ends the cell.
  void Report(ZEOPolyBodyNaryObserver& observer) const {
    observer.Begins();
    for (const Cell& cell : _cells) {
      ZEOPolyBodyOperandCellIterator told;
      for (const auto& from : cell.sources) told.Append(1, from.operand, from.cell, from.orientation);
      if (cell.unedited) ReportUnedited(observer, cell);
      switch (cell.cell->GetDimension()) {
        case 0:
          observer.EndVertex(cell.cell->CastToVertex(), &told);
          break;
        case 1:
          observer.EndEdge(cell.cell->CastToEdge(), &told);
          break;
        case 2:
          observer.EndFace(cell.cell->CastToFace(), &told);
          break;
        default:
          observer.EndVolume(cell.cell->CastToVolume(), &told);
      }
    }
    observer.Result();
    observer.Ends();
  }

  // Hands the reference over to the caller. Make and MakeVolume can't be used afterwards, as
  // `_body` is then empty.
  ZEOPolyBody* TakeBody() { return _body.Detach(); }

 private:
  struct Cell {
    ZEOPolyCell* cell;
    std::vector<Arrangement::FirstStage::Source> sources;
    ZEOPolyCell* unedited = nullptr;  // the cell that it is a copy of
  };

  void ReportUnedited(ZEOPolyBodyNaryObserver& observer, const Cell& cell) const {
    // Relies on an unedited cell having at least one source.
    const int orientation = cell.sources[0].orientation;
    if (ZEOPolyFace* face = cell.unedited->CastToFace()) {
      ZEOMapOfIntToInt numbers;
      // The observer gets a map of numbers only if there is one; otherwise it gets null.
      const bool isNumberedAnew = ZEOPolyMeshCopier::GetNumbersInCopy(*face->GetSurface()->GetMesh(), numbers) == S_OK;
      observer.UneditedSurface(*cell.cell->CastToFace(), *face, _source, 1, orientation,
                               isNumberedAnew ? &numbers : nullptr);
    } else if (ZEOPolyEdge* edge = cell.unedited->CastToEdge()) {
      observer.UneditedCurves(*cell.cell->CastToEdge(), *edge, _source, 1, orientation);
    } else {
      observer.UneditedPoints(*cell.cell->CastToVertex(), *cell.unedited->CastToVertex(), _source, 1);
    }
  }

  // Rebuilds a volume orbit by orbit, replacing each cell with its pieces. If a face was cut into
  // three, all three are added at the location of the orbit. A cell without pieces adds nothing.
  void MakeVolume(ZEOPolyVolume& source) {
    ZEOPolyVolume* volume = _body->MakeVolume();
    for (ZEOPolyCellOrbit* orbit = source.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        for (const auto& [cell, orientation] : _images[it.GetCell()]) {
          // A cell may also be the source of lower cells, as a face is of an edge inside it. Only
          // pieces of its own dimension take its place in the volume.
          if (cell->GetDimension() != it.GetCell()->GetDimension()) continue;
          if (cell->CastToFace()) {
            // The orientation of the piece on its source face is combined with that of the face in
            // the volume: if both are -1, the piece is added with 1.
            _body->VolumeAddFace(volume, cell->CastToFace(), orientation * it.GetFaceOrientation(),
                                 orbit->GetLocation());
          } else if (cell->CastToEdge()) {
            _body->VolumeAddEdge(volume, cell->CastToEdge(), nullptr);
          } else {
            _body->VolumeAddVertex(volume, cell->CastToVertex(), nullptr);
          }
        }
      }
    }
    // `unedited` stays null, so for a volume Report sends just the final message.
    _cells.push_back({volume, {{1, &_source, &source, 1}}});
  }

  ZEOPolyBody& _source;
  ZEORef<ZEOPolyBody> _body;
  std::vector<Cell> _cells;
  // Pieces of each source cell, with their orientation relative to it.
  std::unordered_map<const ZEOPolyCell*, std::vector<std::pair<ZEOPolyCell*, int>>> _images;
};

}  // namespace

ZEOPolyBodyCellContactOperator::ZEOPolyBodyCellContactOperator(ZEOPolyBody& body,
                                                               const ZEOPolyBodyCellContactOptions& options)
    : _body(ZEORef<ZEOPolyBody>::Share(&body)), _options(options) {}
ZEOPolyBodyCellContactOperator::~ZEOPolyBodyCellContactOperator() = default;

HRESULT ZEOPolyBodyCellContactOperator::ComputeContacts() {
  // Starting with a new body discards the lines of an earlier call.
  _lines.Reset(ZEOPolyBody::NewNative(0));
  std::vector<Contacts::Line> lines;
  if (Contacts::FindLinesOnOtherShells(*_body, _options, _options.GetContactTolerance(), lines) < 0) return E_FAIL;
  for (const Contacts::Line& line : lines) Contacts::AddLine(*_lines, line);
  Poly::SetWireType(_lines.Get());
  // S_FALSE means that the search succeeded but gave no edges.
  return _lines->GetNbEdges() > 0 ? S_OK : S_FALSE;
}

ZEOPolyBody* ZEOPolyBodyCellContactOperator::ComputeImprint(ZEOPolyBodyNaryObserver* observer, HRESULT& code) const {
  // Set in advance, so that each early return reports failure. Only a complete imprint changes it
  // to S_OK.
  code = E_FAIL;
  if (!_lines) return nullptr;
  ZEOPolyArrangement arrangement(_options);
  // A line may lie on several shells of the body, which get common cells there.
  arrangement.SetInside(arrangement.AddOperand(*_body, nullptr, ZEOPolyArrangement::Skin), 1);
  // The lines are added after the body, to match the numbers Body and Lines by which ImprintRule
  // tells the operands apart.
  arrangement.AddOperand(*_lines);
  ZEORef<ZEOPolyBody> faces;
  Arrangement::FirstStage sources(1);
  if (arrangement.MakeRegions() < 0 || arrangement.BuildBody(ImprintRule(), faces.Out(), &sources) < 0 || !faces) {
    return nullptr;
  }
  Imprint imprint(*_body);
  if (imprint.Make(*faces, sources) < 0) return nullptr;
  // Reporting comes before TakeBody, while the imprint still holds the body whose cells it names.
  // The observer may be null.
  if (observer) imprint.Report(*observer);
  code = S_OK;
  return imprint.TakeBody();
}
