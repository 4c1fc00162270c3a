#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyOperCellJournal.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"

class ZEOKVXJournalList;

// What a polyhedral algorithm made of one operand. For every cell of the operand it tells which polyhedral cell stood
// for it, which cells of the polyhedral result come from that one, and which cells of the result body these became.
//
// It is filled in three steps: by the preparation of the operand, by the observer of the algorithm, by the import of
// the result. Then it answers questions, and becomes items of a journal. The operand's cells carry attributes as long
// as it lives.
class ZEO_OPERATORS_API ZEOQDPolyOperBodyJournal {
 public:
  // With deletion reporting, cells without image are reported deleted, and kept ones are not reported. In modification
  // mode, images of the dimension of their source are modifications of it, not creations from it.
  ZEOQDPolyOperBodyJournal(ZEOBody& body, ZEOPolyBody* polyBody, unsigned char deletionReporting,
                           unsigned char modificationMode);
  ~ZEOQDPolyOperBodyJournal();
  ZEOQDPolyOperBodyJournal(const ZEOQDPolyOperBodyJournal&) = delete;
  ZEOQDPolyOperBodyJournal& operator=(const ZEOQDPolyOperBodyJournal&) = delete;

  ZEOBody& GetInitialBody() const { return *_Body; }
  ZEOPolyBody* GetInputPolyBody() const { return _PolyBody.Get(); }
  unsigned char IsInModificationMode() const { return _ModificationMode; }

  // The key of the marks, see ZEOQDPolyOperCellJournal; 0 = none.
  void SetInitCellGlobalAttributeKey(unsigned int key) { _GlobalKey = key; }
  // Cells of these dimensions may be reported whatever the bodies are.
  void EnableVolumeJournalMode() { _VolumeJournalMode = true; }
  void EnableEdgeJournalMode() { _EdgeJournalMode = true; }
  void EnableVtxJournalMode() { _VtxJournalMode = true; }
  // Call this before the import if the sources of result cells will be asked for.
  void EnableReverseFiliation() { _HasReverseFiliation = true; }

  // ---- Preparation of the operand ----

  // The algorithm gets only this part of the operand, and only its cells are followed.
  void SetPart(std::shared_ptr<ZEOQDPolyBodyPart> part) { _Part = std::move(part); }
  const ZEOQDPolyBodyPart* GetPart() const { return _Part.get(); }
  // Whether an edge or vertex of the polyhedral result only stands where the excerpt of a face ends.
  bool IsEndOfExcerpt(const ZEOPolyCell& image) const { return _EndsOfExcerpts.Contains(&image); }

  // Following a cell again gives it another polyhedral cell; its orientation stays.
  void AppendCellToFollow(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation = 2,
                          ZEOQDPolyCellJournalExpectation expectation = ZEOQDPolyExpectNothing);
  // Another polyhedral cell also stands for a followed cell.
  void AppendFurtherPolyCell(const ZEOCell& cell, const ZEOPolyCell& polyCell);

  // ---- The algorithm ----

  // See ZEOQDPolyOperCellJournal. An image may be told several times, also by several sources.
  void AppendImagePolyCell(ZEOPolyCell& image, ZEOPolyCell& source, int orientation, unsigned char severalSources,
                           unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  // The algorithm left the face out, see ZEOPolyBody::SetPart.
  void LeaveOut(const ZEOPolyFace& source);
  // The cells of these domains of the operand stand in the result as they are.
  void AppendImageCellForIntactDomains(const ZEOListPtrZEODomain& domains);
  // Forgets all images but keeps the followed cells, so that the algorithm can run again.
  void DetachAllImages();

  // The polyhedral cells that the algorithm copied although nobody follows them.
  const ZEOSetOfPtr& GetListOfClonedPolyCellsWithNoCell() const { return _ClonedPolyCellsWithNoCell; }
  // Leads from the copies of those cells to the result cells that the import made of them.
  ZEOMapOfPtrToPtr& GetMapOfTransientOutputPolyCellsToCells() { return _TransientCells; }
  // Replaces the data of a key that is there.
  static void UpdateTransientMapWithZEOCell(ZEOMapOfPtrToPtr& map, const ZEOPolyCell& polyCell, ZEOCell* cell);

  // ---- The import ----

  void SetImagePolyBody(ZEOPolyBody* body) { _ImagePolyBody = ZEORef<ZEOPolyBody>::Share(body); }
  void SetImageBody(ZEOBody* body) { _ImageBody = ZEORef<ZEOBody>::Share(body); }
  // Of a part: all that was missing in the run stands in the result.
  void SetRestKept(bool isKept) { _IsRestKept = isKept; }
  // Another body takes the place of the result. Answers how many result cells are not among its cells.
  int UpdateImageBody(ZEOBody* body, const ZEOCellHashTable* cells);
  // The result cell of a polyhedral one, for all its sources or for one. E_FAIL when it is no image.
  HRESULT SetImageCell(ZEOCell& cell, ZEOPolyCell& image);
  HRESULT UpdateCellJournalImage(ZEOQDPolyOperCellJournal& journal, ZEOCell& cell, ZEOPolyCell& image,
                                 unsigned int key);

  // Forgets the followed cells and takes the attributes off them.
  void CleanAllCellJournalAttributes();

  // ---- Items of a journal ----

  // By the domains of a body: which cells besides its faces stand alone in it, and may be named. In a volume, shells
  // inside its matter count.
  struct FreeBorders {
    bool edges = false, vertices = false;

    void Add(const ZEODomain& domain);
  };
  // Goes through the whole result: ask the journal of one operand for all.
  FreeBorders FindFreeBordersOfResult() const;

  // Both collect the result cells with several sources in a map from the cell to the list of its parents, a
  // ZEOListPtrZEOGeometry that the caller deletes. One map serves all operands: first each updates it, then each writes
  // its journal, then the caller reports what the map holds. Parents may repeat in a list.
  HRESULT UpdateCreatedMap(ZEOMapOfPtrToPtr& createdObjects, unsigned char cellTracker) const;
  HRESULT UpdateJournal(ZEOKVXJournalList& journal, ZEOMapOfPtrToPtr& createdObjects, unsigned char multiParents,
                        unsigned char cellTracker, const FreeBorders& bordersOfResult) const;
  static void UpdateMapOfCreatedObjectsToMultiParents(const ZEOListPtrZEOGeometry& children,
                                                      const ZEOListPtrZEOGeometry& parents,
                                                      ZEOMapOfPtrToPtr& createdObjects);

  // The cells of the body that a journal names in place of a cell that it may not name: the edges at a vertex, if they
  // are allowed and may be named, else the faces at the vertex or edge. Dimension -1 when there are none.
  static void RetrieveIncidentCellsForReporting(const ZEOCell& cell, const ZEOBody& body, unsigned char edgesAllowed,
                                                ZEOListPtrZEOGeometry& cells, short& dimension);
  // The same for any cell: itself when it may be named.
  static void RetrieveBodyCellsForReporting(ZEOCell& cell, const ZEOBody& body, ZEOListPtrZEOGeometry& cells,
                                            short& dimension);

  // The domains of the result whose cells all come from the operand, those of which some do, and the others.
  void IdentifyResultDomainsByContributionLevel(ZEOListPtrZEODomain& full, ZEOListPtrZEODomain& partial,
                                                ZEOListPtrZEODomain& none) const;

  // ---- Questions ----

  // Null when nobody follows the cell.
  ZEOQDPolyOperCellJournal* GetPolyOperCellJournal(const ZEOCell& cell) const;
  ZEOCell* GetInitCellFromPolyCell(const ZEOPolyCell& source) const;
  // Numbers of the cell journals that have this image, see GetCellJournal.
  void RetrieveAllCellsJournalIDFromImagePolyCell(const ZEOPolyCell& image, ZEORawCollint& ids) const;
  int GetNbCellJournals() const { return static_cast<int>(_CellJournals.size()); }
  ZEOQDPolyOperCellJournal& GetCellJournal(int id) const { return _CellJournals[id - 1]; }

  // For cells of the polyhedral result, one after the other: their sources, and the result cells made of them.
  void RetrieveSourceAndImageCellsFromOutputPolyCells(const ZEORawCollPV& images, ZEOListPtrZEOCell& sources,
                                                      ZEOListPtrZEOCell& cells) const;
  // Needs reverse filiation. 1 for a cell that the import did not tell.
  HRESULT RetrieveSourceCellsFromImageCell(const ZEOCell& cell, ZEOListPtrZEOCell& sources) const;

  // What the import needs to reuse cells of the operand. All append, lists run parallel.
  // Copies with the cells they are copies of; the orientation, that of the copy against the cell, is 2 when unknown.
  void RetrieveUntouchedCellsToReuse(ZEORawCollPV& polyCells, ZEOListPtrZEOCell& cells, ZEORawCollint& orientations,
                                     unsigned char excludeSeveralDistinctSources) const;
  // Images of cells that were not copied.
  void RetrieveTouchedCells(ZEORawCollPV& polyCells, unsigned char excludeSeveralDistinctSources) const;
  void RetrieveOriginalCellsFromPolyEdges(ZEORawCollPV& polyEdges, ZEOListPtrZEOCell& sources) const;
  void RetrieveExactGeometryToReference(ZEORawCollPV& polyCells, ZEOListPtrZEOGeometry& geometries) const;

  // The domains of the operand that left nothing in the result; those that stand in it cell by cell, and the domains of
  // the result that hold them.
  void RetrieveUntouchedDomains(ZEOListPtrZEODomain& vanished, ZEOListPtrZEODomain* intact,
                                ZEOListPtrZEODomain* clones) const;
  // The domain of the result that holds such a domain; untouched when there is none.
  void RetrieveCloneDomain(const ZEODomain& domain, ZEODomain*& clone) const;

  // Yes when there are cells that the caller wants to keep or to remove.
  unsigned char HasKeepRemoveCellsSpecification(ZEOListPtrZEOCell* keep, ZEOListPtrZEOCell* remove) const;
  // Yes when the polyhedral result does as the caller wants.
  unsigned char CheckCellsExpectations() const;

 private:
  struct NameableCells;
  struct Children;

  // Each shell inside a volume is traced behind the message.
  static FreeBorders FindFreeBorders(const ZEOBody* body, const char* message);
  void AddMissingCells(const NameableCells& ofOperand, ZEOKVXJournalList& journal,
                       ZEOListPtrZEOGeometry& deleted) const;

  void AddSourceOfImage(const ZEOPolyCell& image, int id, bool isKnown);

  NameableCells GetNameableCells(const ZEOBody* body, const ZEOPolyBody* polyBody, unsigned char cellTracker) const;
  bool FindChildren(const ZEOQDPolyOperCellJournal& cellJournal, const NameableCells& ofResult,
                    Children& children) const;
  bool ReportCell(ZEOCell& source, Children& children, bool multiParents, ZEOKVXJournalList& journal,
                  ZEOMapOfPtrToPtr& createdObjects) const;
  static void AddToCreatedObjects(const ZEOListPtrZEOGeometry& children, ZEOCell& source, bool isItsOwnParent,
                                  const NameableCells& ofOperand, ZEOMapOfPtrToPtr& createdObjects);

  bool IsModified(const ZEOCell& cell, unsigned char excludeSeveralDistinctSources) const;
  bool ContradictsCopy(const ZEOCell& border) const;
  bool HasReusableVertices(const ZEOEdge& edge, unsigned char excludeSeveralDistinctSources) const;
  bool HasReusedBorder(const ZEOCell& face, const ZEOSetOfPtr& reusedEdges) const;

  ZEORef<ZEOBody> _Body;
  ZEORef<ZEOPolyBody> _PolyBody;
  ZEORef<ZEOPolyBody> _ImagePolyBody;
  ZEORef<ZEOBody> _ImageBody;

  std::shared_ptr<ZEOQDPolyBodyPart> _Part;
  bool _IsRestKept = false;
  ZEOSetOfPtr _EndsOfExcerpts;

  bool _DeletionReporting;
  bool _ModificationMode;
  bool _VolumeJournalMode = false;
  bool _EdgeJournalMode = false;
  bool _VtxJournalMode = false;
  bool _HasReverseFiliation = false;

  unsigned int _OwnKey;         // Under it a followed cell carries the number of its journal.
  unsigned int _GlobalKey = 0;  // Under it it carries its mark.

  // Whoever asks for the journal of a cell may write into it.
  mutable std::deque<ZEOQDPolyOperCellJournal> _CellJournals;
  // Numbers of cell journals, from 1, by source; by image, where -k stands for list k of several numbers.
  ZEOMapOfPtrToInt _IdOfSource;
  ZEOMapOfPtrToInt _IdsOfImage;
  std::vector<ZEORawCollint> _IdLists;
  std::vector<ZEOQDPolyOperCellJournal*> _ToKeep;
  std::vector<ZEOQDPolyOperCellJournal*> _ToRemove;

  ZEOSetOfPtr _ClonedPolyCellsWithNoCell;
  ZEOMapOfPtrToPtr _TransientCells;
  ZEOMapOfPtrToPtr _PolyCellOfImage;  // Reverse filiation: result cell → its polyhedral cell.
};

// The followed cells of an operand: first those with a polyhedral cell.
//   for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) it.GetCellJournal()…
class ZEO_OPERATORS_API ZEOQDPolyOperCellJournalIterator {
 public:
  explicit ZEOQDPolyOperCellJournalIterator(const ZEOQDPolyOperBodyJournal& journal) : _Journal(journal) { Begin(); }
  void Begin();
  void Next();
  unsigned char IsEnd() const { return _Id > _Journal.GetNbCellJournals(); }
  ZEOQDPolyOperCellJournal& GetCellJournal() const { return _Journal.GetCellJournal(_Id); }

 private:
  const ZEOQDPolyOperBodyJournal& _Journal;
  int _Id = 0;
  bool _WithPolyCell = true;
};
