// Meshes the crossing faces of a tessellation again, in a copy of its body.

#include <algorithm>
#include <array>
#include <cmath>

#include "PolyTessBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyTessBodyWork.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyTransaction.h"

// The pairs are taken by value because they get sorted here, while the caller still counts its own
// list afterwards. Null means that there is no new body and the former one remains in use.
ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate(std::vector<FacePair> pairs, Work& work) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate";
  const ZEOQDPolyTraceBlock trace("%s", Label);
  _chk_array[Synchronised] = 1;
  if (!_Builder) return nullptr;  // the body comes from another run
  // The order in which pairs are separated can affect the meshes, so it is fixed before the
  // builder sees them.
  SortFacePairs(pairs);
  const ZEOQDPolyTransaction transaction("tesseditsync");
  std::vector<ZEOCell*> changedCells;
  const HRESULT code = _Builder->SeparateFaces(_InputBody, pairs, changedCells);
  QDPOLYTRA("%s %s = %s\n", Label, "hres_remesh", ZEOQDPolyCodeName(code));
  // A negative code ends the attempt before anything was copied.
  if (code < 0) {
    QDPOLYTRA("%s Update failed, ncells2ed %zu\n", Label, changedCells.size());
    return nullptr;
  }

  const bool isCopied = !changedCells.empty() && ZEOQDPolyVars::qdpolytesssmartdup;
  // The copy has to be made before EditResultBody, since the former body must survive for a
  // fallback. Without changed cells there is nothing to edit, and so no copy.
  ZEOBody* duplicate = isCopied ? DuplicateList(*work._WorkingBody, changedCells, work._DuplicateJournal) : nullptr;
  if (duplicate) {
    _Builder->EditResultBody(changedCells);
    QDPOLYTRA("%s %s = %s\n", Label, "hres_editbody", ZEOQDPolyCodeName(S_OK));
  } else {
    QDPOLYTRA("%s no duplicate body, ncells2ed %zu\n", Label, changedCells.size());
  }
  std::vector<int> statuses;
  // The statuses are only traced. They don't affect which body is returned.
  const HRESULT answer = _Builder->GetTessellation().GetPairStatuses(statuses);
  QDPOLYTRA("%s %s = %s\n", Label, "hres_getstatus", ZEOQDPolyCodeName(answer));
  for (std::size_t i = 0; i < statuses.size(); ++i) QDPOLYTRA("pair %zu status %d\n", i + 1, statuses[i]);
  return duplicate;
}

// ---------------------------------------------------------------------------------------------------------------------
// The order of the pairs follows from where the faces lie, so that it is the same in a replay.

namespace {

constexpr const char* SortLabel = "ZEOQDPolyTessBodyTopExt::SortFacePairs";

struct FaceRecord {
  ZEOFace* face;
  std::array<double, 6> keys;  // of the box of its mesh: the low corner, then the size
  int ipos;                    // its position when it was first found
};
// Positions among the sorted faces, the lower one first.
using RecordPair = std::pair<int, int>;

FaceRecord MakeRecord(ZEOFace& face, const ZEOCell* image, int position) {
  FaceRecord record = {&face, {}, position};
  ZEOMathBox box;
  // Without a mesh or a box, all keys stay 0. Such faces are told apart by the position where they
  // were first found.
  if (!image || image->GetBoundingBox(box) < 0) return record;
  for (int axis = 0; axis < 3; ++axis) {
    record.keys[axis] = box.GetLow().GetCoord(axis);
    // A box from x = 2 to x = 5 gives keys[0] = 2 and keys[3] = 3.
    record.keys[3 + axis] = box.GetHigh().GetCoord(axis) - record.keys[axis];
  }
  return record;
}

bool compare_faces(const FaceRecord& a, const FaceRecord& b, double tolerance) {
  for (std::size_t k = 0; k < a.keys.size(); ++k) {
    // The first key that differs by more than the tolerance decides. With a tolerance of 1, the
    // values 0 and 0.8 count as equal, and so do 0.8 and 1.6, but 0 and 1.6 don't. This is why the
    // order isn't a strict one.
    if (std::abs(a.keys[k] - b.keys[k]) > tolerance) return a.keys[k] < b.keys[k];
  }
  // The positions are distinct, so two different faces never compare as equal.
  return a.ipos < b.ipos;
}

bool compare_pairs(const RecordPair& p, const RecordPair& q) {
  if (p == q) QDPOLYTRA("compare_pairs warning -- found duplicate pairs -- should not happen\n");
  // Compares the lower positions first, then the higher ones: (0,3) comes before (1,2).
  return p < q;
}

void Dump(const std::vector<FaceRecord>& records) {
  for (std::size_t opos = 0; opos < records.size(); ++opos) {
    const ZEOFace& face = *records[opos].face;
    QDPOLYTRA("%s : %03zu : addr %x : ipos %03d : opos %03zu : %s(T%u)\n", "DumpFacVector", opos, face.GetTag(),
              records[opos].ipos, opos, face.GetTypeName(), face.GetTag());
  }
}

void Dump(const std::vector<RecordPair>& pairs) {
  for (const auto& [first, second] : pairs) QDPOLYTRA("%s : fd1 %x : fd2 %x\n", "DumpPairVector", first, second);
}

// Uses a merge sort, which is safe with an order that holds only up to a tolerance.
template <class Record, class Compare>
void Sort(std::vector<Record>& records, Compare compare) {
  QDPOLYTRA("%s before std::sort :\n", SortLabel);
  Dump(records);
  std::stable_sort(records.begin(), records.end(), compare);
  QDPOLYTRA("%s after std::sort :\n", SortLabel);
  Dump(records);
}

}  // namespace

// Sorts the faces first, then writes each pair as two positions among them and sorts these.
// Comparing pairs thus needs no geometry and no tolerance.
void ZEOQDPolyTessBodyTopExt::SortFacePairs(std::vector<FacePair>& pairs) const {
  const ZEOQDPolyTransaction transaction("tesseditsort");
  QDPOLYTRA("%s initial pairs\n", SortLabel);
  DumpFAPairs(pairs);
  std::vector<FaceRecord> records;
  ZEOMapOfPtrToInt positions;
  for (const auto& [first, second] : pairs) {
    for (ZEOFace* face : {first, second}) {
      // A face that occurs in several pairs gets a single record. The 0 is a placeholder until the
      // faces are sorted.
      if (positions.Insert(face, 0) != S_OK) continue;
      records.push_back(MakeRecord(*face, _Images.FindImage(*face), static_cast<int>(records.size())));
    }
  }
  Sort(records,
       [this](const FaceRecord& a, const FaceRecord& b) { return compare_faces(a, b, _Tolerance.GetResolution()); });
  // From here on, the map gives the position after sorting.
  for (std::size_t opos = 0; opos < records.size(); ++opos) positions.Set(records[opos].face, static_cast<int>(opos));

  std::vector<RecordPair> recordPairs;
  for (const auto& [first, second] : pairs) {
    // Puts the lower position first, so (5,2) becomes (2,5). The braces matter: with a list,
    // std::minmax returns values, not references to temporaries.
    recordPairs.emplace_back(std::minmax({positions.Get(first), positions.Get(second)}));
  }
  // A single pair needs no sorting, but its two faces have been put in order already.
  if (recordPairs.size() < 2) {
    QDPOLYTRA("%s : only one pair, no sort\n", SortLabel);
  } else {
    Sort(recordPairs, compare_pairs);
  }
  pairs.clear();
  for (const auto& [first, second] : recordPairs) pairs.emplace_back(records[first].face, records[second].face);
  QDPOLYTRA("%s final pairs\n", SortLabel);
  DumpFAPairs(pairs);
}

void ZEOQDPolyTessBodyTopExt::DumpFAPairs(const std::vector<FacePair>& pairs, const std::vector<int>& validities) {
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const auto& [first, second] = pairs[i];
    QDPOLYTRA("%s : %s(T%u) / %s(T%u)", "DumpFAPairs", first->GetTypeName(), first->GetTag(), second->GetTypeName(),
              second->GetTag());
    // The list of validities may be shorter than that of the pairs or empty. Pairs beyond its end
    // are printed without one.
    if (i < validities.size()) QDPOLYTRANI(" cxvalidity %d", validities[i]);
    QDPOLYTRANI("\n");
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The copy. The former body stays as it is: if the new one is no better, the run returns to it.

ZEOBody* ZEOQDPolyTessBodyTopExt::DuplicateList(ZEOBody& body, const std::vector<ZEOCell*>& sources,
                                                ZEORef<ZEOKVXJournalList>& journal) {
  ZEOListPtrZEOCell touched;
  for (const ZEOCell* source : sources) {
    // The builder names cells of the source, but the copy works on their images in the body. Cells
    // without an image are left out.
    if (ZEOCell* image = _Images.FindImage(*source)) touched.Append(image);
  }
  // Modifications are recorded only if the run keeps a journal itself.
  if (GetWorkingJournal()) journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* duplicate = DuplicateListInBody(body, touched, journal.Get());
  // Done only after the copy succeeded, so that a failure leaves the images with the former body.
  if (duplicate) _Images.SetSource(*duplicate, _InputBody);
  return duplicate;
}

ZEOBody* ZEOQDPolyTessBodyTopExt::DuplicateListInBody(ZEOBody& body, const ZEOListPtrZEOCell& touched,
                                                      ZEOKVXJournalList* journal) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::DuplicateListInBody";
  const ZEOQDPolyTraceBlock trace("%s", Label);
  for (ZEOCell* cell : touched) {
    // The cells must be marked before the duplicator is created and run on the body.
    cell->Touch(body);
    QDPOLYTRA("%s(T%u) touched\n", cell->GetTypeName(), cell->GetTag());
  }
  ZEOQDPolyWorkingObjects working;
  // Held by the working objects until it is released at the end, so that an early return doesn't
  // leave a half-made body to the caller.
  ZEOBody* duplicate = working.Add(ZEOTopTools::CreateBodyWithTheSameTypeOf(body));
  const ZEORef duplicator(ZEOQDPolyTopoTools::CreateSmartBodyDuplicator(
      body, *duplicate, ZEOTopData(GetSoftwareConfiguration(), journal), 1));
  // The loop below dereferences the image of every cell, so cells that weren't touched have to be
  // copied as well.
  duplicator->SetFullDuplication(1);
  // Here 0 means failure, unlike the operators whose Run answers 0 for success.
  if (duplicator->Run() == 0) return nullptr;  // it failed

  const ZEOListPtrZEOCell cells = body.GetCells();
  QDPOLYTRA("%s journal modifications : %d\n", Label, cells.Size());
  for (ZEOCell* cell : cells) {
    if (ZEOQDPolyVars::qdpolytracesactive > 0 && !touched.Locate(cell)) QDPOLYTRA("Cell was not touched\n");
    // Entered for each cell, touched or not. ClearDuplicates is the counterpart when the run
    // returns to the former body.
    _Images.SetDuplicate(*cell, static_cast<ZEOCell&>(*duplicator->GetImage(*cell)));
  }
  QDPOLYTRA("%s =====================> %s(T%u) duped to %s(T%u)\n", Label, body.GetTypeName(), body.GetTag(),
            duplicate->GetTypeName(), duplicate->GetTag());
  return working.Release(duplicate);
}
