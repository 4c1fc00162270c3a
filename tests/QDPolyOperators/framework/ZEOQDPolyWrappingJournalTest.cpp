/*
 * Checks which journal items the wrapping extension derives from the events an algorithm sends to
 * its observer, without running an algorithm. Operation prepares two operands and a finished
 * result. Tell plays the events and enters each image in the operand journals, and Report or Track
 * then turns the journal into a short text for comparison. Events have to be told before a report
 * is read. The letters in _cells tie the event strings to the expected items.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyWrappingTest.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// Two cubes as the operands of an algorithm, and a body of four tiles as its result. The cells have letters: faces of
// the first cube a to f, of the second one g to l, the edge between a and c is u; tiles A to D, an edge I between tiles
// and an edge R on the border.
class Operation {
 public:
  // Both operands get the same deletionReporting and modificationMode. With isSecondTheFirst, one
  // body is prepared twice, so two operand journals follow the same cells.
  Operation(unsigned char deletionReporting, unsigned char modificationMode, bool isSecondTheFirst = false)
      : ext(*ZEOGeoPolyFactory::GetPolyFactory(_factory.Get())) {
    ZEOBody* cubes[2] = {MakeBody(_factory, MakeCube(2)), MakeBody(_factory, MakeCube(1))};
    if (isSecondTheFirst) cubes[1] = cubes[0];
    for (ZEOBody* cube : cubes) {
      ZEOPolyBody* polyBody;
      ZEOQDPolyOperBodyJournal* journal;
      ext.PreparePolyBodyOperand(*cube, deletionReporting, modificationMode, polyBody, journal);
    }
    // When both entries are the same body, each face gets two letters, such as a and g. The keys
    // differ, so neither naming overwrites the other.
    NameFaces(*cubes[1], 'g');
    NameFaces(*cubes[0], 'a');
    ForEachEdge(*cubes[0], [&](ZEOCell* edge, const ZEOListPtrZEOCell& faces) {
      if (faces.Locate(_cells['a']) && faces.Locate(_cells['c'])) _cells['u'] = edge;
    });

    _result = MakeBody(_factory, MakeSquare(2, 2, 1), Kind::Skin);
    NameFaces(*_result, 'A');
    ForEachEdge(*_result,
                [&](ZEOCell* edge, const ZEOListPtrZEOCell& faces) { _cells[faces.Size() == 2 ? 'I' : 'R'] = edge; });
    // The observer takes polyhedral cells while the journal takes cells of the body, so the result
    // is needed in both forms. _images leads from one to the other.
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(_result, nullptr));
    adapter->Run(_polyResult.Out(), 0);
    adapter->GetMapOfQDCellToPolyCell(_images, -1);
  }

  // Reports events. "ag>A": the algorithm made A from a and g. "b=B": it copied b, and the import reuses b instead of
  // B.
  Operation& Tell(const std::string& events, int onlyOperand = 0) {
    std::istringstream words(events);
    for (std::string word; words >> word;) {
      // For "ag>A", middle is 2: the characters before it are the sources, the one after it is the
      // result cell.
      const std::size_t middle = word.find_first_of(">=");
      const bool isCopy = word[middle] == '=';
      ZEOCell* cell = _cells.at(word[middle + 1]);
      auto* image = static_cast<ZEOPolyCell*>(_images.Get(cell));
      // The image was looked up before this and stays that of the result tile. For "b=B" the cell
      // entered with it is b itself, which is why an untouched face reads "a>a".
      if (isCopy) cell = _cells.at(word[0]);

      ZEOPolyBodyOperandCellIterator sources;
      for (const char source : word.substr(0, middle)) {
        // A source is looked up in each operand journal. A cell that both operands contain is thus
        // appended twice, unless onlyOperand, counted from 1, picks one of them.
        for (ZEOQDPolyWrappingOperandJournalIterator it(ext); !it.IsEnd(); it.Next()) {
          const ZEOQDPolyOperCellJournal* journal = it.GetJournal()->GetPolyOperCellJournal(*_cells.at(source));
          if (!journal || (onlyOperand && it.GetJournal() != GetJournal(onlyOperand))) continue;
          ZEOPolyBody& operand = *it.GetJournal()->GetInputPolyBody();
          ZEOPolyCell& polyCell = *journal->GetInitialPolyCell();
          sources.Append(0, &operand, &polyCell, 0);
          if (isCopy)
            ext._Observer.UneditedSurface(*image->CastToFace(), *polyCell.CastToFace(), operand, 0, 1, nullptr);
        }
      }
      if (image->CastToFace()) ext._Observer.EndFace(image->CastToFace(), &sources);
      if (image->CastToEdge()) ext._Observer.EndEdge(image->CastToEdge(), &sources);
      // Each operand journal learns the result body and the pair of cell and image, even if that
      // operand gave no source.
      for (ZEOQDPolyWrappingOperandJournalIterator it(ext); !it.IsEnd(); it.Next()) {
        it.GetJournal()->SetImageBody(_result);
        it.GetJournal()->SetImageCell(*cell, *image);
      }
    }
    return *this;
  }

  // Returns the items of the journal, such as "23 a>A".
  std::string Report() {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ext.FillOperJournal(*_result, *journal);
    return Read(*journal);
  }
  std::string Track() {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ext.FillCellTrackerJournal(*_result, *journal);
    return Read(*journal);
  }

  ZEOQDPolyOperBodyJournal* GetJournal(int operand) {
    return static_cast<ZEOQDPolyOperBodyJournal*>(ext.GetObserver().GetListOfOperandJournal()[operand]);
  }
  std::string Name(const ZEOListPtrZEOCell& cells) { return Name(ZEOListPtrZEOGeometry(cells)); }

 private:
  void NameFaces(const ZEOBody& body, char first) {
    const ZEOListPtrZEOCell faces = body.GetCells(2);
    for (ZEOCell* face : faces) _cells[first++] = face;
  }
  template <class Visit>
  static void ForEachEdge(const ZEOBody& body, Visit visit) {
    ZEOListPtrZEOCell edges, faces;
    body.GetCells(edges, 1);
    for (ZEOCell* edge : edges) {
      edge->GetBoundedCells(body, faces, 2);
      visit(edge, faces);
    }
  }

  // Searches by pointer in the order of the letters, so a cell with two letters gets the smaller
  // one, a rather than g. A cell without a letter becomes a question mark.
  std::string Name(const ZEOListPtrZEOGeometry& objects) const {
    std::string names;
    for (const ZEOGeometry* object : objects) {
      const auto named = std::ranges::find(_cells, object, [](const auto& cell) { return cell.second; });
      names += named != _cells.end() ? named->first : '?';
    }
    return names;
  }
  // An empty journal gives an empty string, which is what the case of the edge that cannot stand
  // alone expects.
  std::string Read(const ZEOKVXJournalList& journal) const {
    std::string text;
    for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
      ZEOListPtrZEOGeometry firsts, lasts;
      item->GetFirstObjs(firsts);
      item->GetLastObjs(lasts);
      text += (text.empty() ? "" : "; ") + std::to_string(item->GetType()) + " " + Name(firsts) + ">" + Name(lasts);
    }
    return text;
  }

  Factory _factory;
  std::map<char, ZEOCell*> _cells;
  ZEOBody* _result;
  ZEORef<ZEOPolyBody> _polyResult;
  ZEOMapOfPtrToPtr _images;  // result cell → polyhedral cell

 public:
  // Declared after _factory because members are constructed in the order of their declaration and
  // the constructor needs the factory. It is also destroyed before the factory.
  ZEOQDPolyWrappingTestExt ext;
};

// The modification mode decides how sources and images are grouped: "a>A a>B" gives one item 24
// with mode 1 but two items 21 with mode 0, and "ab>A" gives two items 23 or a single 21. With
// deletion reporting, the cells without an image share one item 26 for each operand, and the kept
// face a is not listed at all.
TEST(ZEOQDPolyWrappingJournal, ItemsTellWhatBecameOfCells) {
  const struct {
    const char* name;
    unsigned char deletionReporting, modificationMode;
    const char* events;
    const char* items;
  } cases[] = {
      {"one piece", 0, 1, "a>A", "23 a>A"},
      {"two pieces", 0, 1, "a>A a>B", "24 a>AB"},
      {"pieces as creations", 0, 0, "a>A a>B", "21 a>A; 21 a>B"},
      {"merged faces", 0, 1, "ab>A", "23 a>A; 23 b>A"},
      {"merged faces as creation", 0, 0, "ab>A", "21 ab>A"},
      {"untouched", 0, 1, "a=A", "22 a>a"},
      {"others vanished", 1, 1, "a=A bcd>B g>C h>D", "23 b>B; 23 c>B; 23 d>B; 26 ef>; 23 g>C; 23 h>D; 26 ijkl>"},
      {"edge of the border between faces of both", 0, 1, "ag>R", "21 ag>R"},
      {"edge that cannot stand alone", 0, 1, "ag>I", ""},
      {"edge of a closed operand speaks through its faces", 0, 1, "u>R", "21 ac>R"},
  };
  for (const auto& [name, deletionReporting, modificationMode, events, items] : cases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(Operation(deletionReporting, modificationMode).Tell(events).Report(), items);
  }
}

// The tracker names the edge u itself and the inner edge I, whereas the plain report gives the
// faces a and c for u and nothing for I. Once the cells are asked for, the report has the same
// items. The item with a single source comes first, although it was told last.
TEST(ZEOQDPolyWrappingJournal, AskedForCellsAreReportedWhereverTheyLie) {
  Operation operation(0, 1);
  operation.Tell("ag>I u>R");
  EXPECT_EQ(operation.Track(), "23 u>R; 21 ag>I");
  operation.ext.SetCellsJournalExpected(0, 1, 0);
  EXPECT_EQ(operation.Report(), "23 u>R; 21 ag>I");
}

// The face a is told as a source from operand 1 alone, yet operand 2 does not report it as
// vanished. The other five faces appear once for each operand, with the letters a to f both times
// because Name finds those first.
TEST(ZEOQDPolyWrappingJournal, CellOfBothOperandsLivesOnInOne) {
  Operation operation(1, 1, true);
  operation.Tell("a>A", 1);
  EXPECT_EQ(operation.Report(), "23 a>A; 26 bcdef>; 26 bcdef>");
}

}  // namespace
