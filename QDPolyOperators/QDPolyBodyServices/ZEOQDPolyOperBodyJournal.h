#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyOperCellJournal.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"

class ZEOKVXJournalList;

// Records what a polyhedral algorithm made of one operand: for every cell of the operand the polyhedral cell that
// represents it, the images of that one in the polyhedral result, and the cells of the result body that were made of
// these.
//
// It is filled in three steps: by the preparation of the operand, by the observer of the algorithm, and by the import
// of the result. Then it can be queried, and written into a journal. While it exists, the operand's cells carry
// attributes.
class ZEO_OPERATORS_API ZEOQDPolyOperBodyJournal {
 public:
  // With `deletionReporting`, cells without an image are reported as deleted, and kept cells aren't reported. With
  // `modificationMode`, images with the dimension of their source are reported as modifications of it, otherwise as
  // creations.
  ZEOQDPolyOperBodyJournal(ZEOBody& body, ZEOPolyBody* polyBody, unsigned char deletionReporting,
                           unsigned char modificationMode);
  ~ZEOQDPolyOperBodyJournal();
  ZEOQDPolyOperBodyJournal(const ZEOQDPolyOperBodyJournal&) = delete;
  ZEOQDPolyOperBodyJournal& operator=(const ZEOQDPolyOperBodyJournal&) = delete;

  ZEOBody& GetInitialBody() const { return *_Body; }
  ZEOPolyBody* GetInputPolyBody() const { return _PolyBody.Get(); }
  unsigned char IsInModificationMode() const { return _ModificationMode; }

  // Sets the attribute key for marks (see ZEOQDPolyOperCellJournal); 0 for none.
  void SetInitCellGlobalAttributeKey(unsigned int key) { _GlobalKey = key; }
  // Allow journals to name all cells of these dimensions, whatever the bodies are.
  void EnableVolumeJournalMode() { _VolumeJournalMode = true; }
  void EnableEdgeJournalMode() { _EdgeJournalMode = true; }
  void EnableVtxJournalMode() { _VtxJournalMode = true; }
  // Call this before the import if the sources of result cells will be needed.
  void EnableReverseFiliation() { _HasReverseFiliation = true; }

  // ---- Preparation of the operand ----

  // The algorithm gets only this part of the operand, and only the cells in it are followed.
  void SetPart(std::shared_ptr<ZEOQDPolyBodyPart> part) { _Part = std::move(part); }
  const ZEOQDPolyBodyPart* GetPart() const { return _Part.get(); }
  // Returns whether an edge or vertex of the polyhedral result exists only because the excerpt of a face ends there.
  bool IsEndOfExcerpt(const ZEOPolyCell& image) const { return _EndsOfExcerpts.Contains(&image); }

  // Follows a cell. If it is followed already, only its polyhedral cell is replaced; its orientation stays.
  void AppendCellToFollow(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation = 2,
                          ZEOQDPolyCellJournalExpectation expectation = ZEOQDPolyExpectNothing);
  // Adds another polyhedral cell that represents a followed cell.
  void AppendFurtherPolyCell(const ZEOCell& cell, const ZEOPolyCell& polyCell);

  // ---- The algorithm ----

  // Adds an image of a polyhedral cell. For the parameters see ZEOQDPolyOperCellJournal. An image may be added several
  // times, also for several sources.
  void AppendImagePolyCell(ZEOPolyCell& image, ZEOPolyCell& source, int orientation, unsigned char severalSources,
                           unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  // Records that the algorithm left the face out, see ZEOPolyBody::SetPart.
  void LeaveOut(const ZEOPolyFace& source);
  // Records that the cells of these domains of the operand are in the result unchanged.
  void AppendImageCellForIntactDomains(const ZEOListPtrZEODomain& domains);
  // Adds a cell of the result that the algorithm didn't make. Cells that aren't followed are ignored.
  void AppendImageCell(const ZEOCell& source, ZEOCell& image);
  // Removes all images but keeps the followed cells, so that the algorithm can run again.
  void DetachAllImages();

  // Returns the polyhedral cells that the algorithm copied although they represent no followed cell.
  const ZEOSetOfPtr& GetListOfClonedPolyCellsWithNoCell() const { return _ClonedPolyCellsWithNoCell; }
  // Leads from the copies of those cells to the result cells that the import made of them.
  ZEOMapOfPtrToPtr& GetMapOfTransientOutputPolyCellsToCells() { return _TransientCells; }
  // Replaces the value of a key that is in the map. Other keys are ignored.
  static void UpdateTransientMapWithZEOCell(ZEOMapOfPtrToPtr& map, const ZEOPolyCell& polyCell, ZEOCell* cell);

  // ---- The import ----

  void SetImagePolyBody(ZEOPolyBody* body) { _ImagePolyBody = ZEORef<ZEOPolyBody>::Share(body); }
  void SetImageBody(ZEOBody* body) { _ImageBody = ZEORef<ZEOBody>::Share(body); }
  // For a part of the operand: sets which of the faces that were missing in the run may be missing in the result, too.
  // All others are in it.
  void SetLostFaces(ZEOSetOfPtr faces) { _LostFaces = std::move(faces); }
  // Replaces the result body. Result cells that aren't in `cells` are removed from the record; returns their number.
  int UpdateImageBody(ZEOBody* body, const ZEOCellHashTable* cells);
  // Set the result cell that was made of a polyhedral one, for all its sources or for one. Return E_FAIL if that isn't
  // an image.
  HRESULT SetImageCell(ZEOCell& cell, ZEOPolyCell& image);
  HRESULT UpdateCellJournalImage(ZEOQDPolyOperCellJournal& journal, ZEOCell& cell, ZEOPolyCell& image,
                                 unsigned int key);

  // Stops following all cells, and removes their attributes.
  void CleanAllCellJournalAttributes();

  // ---- Items of a journal ----

  // Whether a body has free edges or free vertices, by the kinds of its domains. Journals may name these besides faces.
  // In a volume, only shells inside its matter count.
  struct FreeBorders {
    bool edges = false, vertices = false;

    void Add(const ZEODomain& domain);
  };
  // Examines the whole result: call it for one operand, and use what it returns for all.
  FreeBorders FindFreeBordersOfResult() const;

  // Both add the result cells with several sources to a map, from the cell to the list of its parents, a
  // ZEOListPtrZEOGeometry that the caller deletes. All operands share one map: first each of them updates it, then each
  // writes its journal, then the caller reports the contents of the map. A list may contain a parent several times.
  HRESULT UpdateCreatedMap(ZEOMapOfPtrToPtr& createdObjects, unsigned char cellTracker) const;
  HRESULT UpdateJournal(ZEOKVXJournalList& journal, ZEOMapOfPtrToPtr& createdObjects, unsigned char multiParents,
                        unsigned char cellTracker, const FreeBorders& bordersOfResult) const;
  static void UpdateMapOfCreatedObjectsToMultiParents(const ZEOListPtrZEOGeometry& children,
                                                      const ZEOListPtrZEOGeometry& parents,
                                                      ZEOMapOfPtrToPtr& createdObjects);

  // Gets the cells that a journal names instead of a cell that it can't name: for a vertex its free edges, if
  // `edgesAllowed` is set, otherwise the faces at the vertex or edge. `dimension` is -1 if there are none.
  static void RetrieveIncidentCellsForReporting(const ZEOCell& cell, const ZEOBody& body, unsigned char edgesAllowed,
                                                ZEOListPtrZEOGeometry& cells, short& dimension);
  // Gets the cells that a journal names for any cell: the cell itself if that is possible.
  static void RetrieveBodyCellsForReporting(ZEOCell& cell, const ZEOBody& body, ZEOListPtrZEOGeometry& cells,
                                            short& dimension);

  // Sorts the domains of the result into those whose cells all come from the operand, those with some such cells, and
  // all others.
  void IdentifyResultDomainsByContributionLevel(ZEOListPtrZEODomain& full, ZEOListPtrZEODomain& partial,
                                                ZEOListPtrZEODomain& none) const;

  // ---- Queries ----

  // Returns null if the cell isn't followed.
  ZEOQDPolyOperCellJournal* GetPolyOperCellJournal(const ZEOCell& cell) const;
  ZEOCell* GetInitCellFromPolyCell(const ZEOPolyCell& source) const;
  // Gets the numbers of the cell journals that have this image, for `GetCellJournal`.
  void RetrieveAllCellsJournalIDFromImagePolyCell(const ZEOPolyCell& image, ZEORawCollint& ids) const;
  int GetNbCellJournals() const { return static_cast<int>(_CellJournals.size()); }
  ZEOQDPolyOperCellJournal& GetCellJournal(int id) const { return _CellJournals[id - 1]; }

  // Gets the sources of cells of the polyhedral result, and the result cells made of them, one image after the other.
  void RetrieveSourceAndImageCellsFromOutputPolyCells(const ZEORawCollPV& images, ZEOListPtrZEOCell& sources,
                                                      ZEOListPtrZEOCell& cells) const;
  // Needs `EnableReverseFiliation`. Returns 1 if the import didn't record the cell.
  HRESULT RetrieveSourceCellsFromImageCell(const ZEOCell& cell, ZEOListPtrZEOCell& sources) const;

  // For the import, which reuses cells of the operand. All functions append to parallel lists.
  // Gets the copies and the cells that were copied. The orientation is that of the copy relative to the cell, or 2 if
  // unknown.
  void RetrieveUntouchedCellsToReuse(ZEORawCollPV& polyCells, ZEOListPtrZEOCell& cells, ZEORawCollint& orientations,
                                     unsigned char excludeSeveralDistinctSources) const;
  // Gets the images of cells that weren't copied.
  void RetrieveTouchedCells(ZEORawCollPV& polyCells, unsigned char excludeSeveralDistinctSources) const;
  void RetrieveOriginalCellsFromPolyEdges(ZEORawCollPV& polyEdges, ZEOListPtrZEOCell& sources) const;
  void RetrieveExactGeometryToReference(ZEORawCollPV& polyCells, ZEOListPtrZEOGeometry& geometries) const;

  // Gets the domains of the operand that left nothing in the result, those whose cells are all in the result unchanged,
  // and the domains of the result that contain these.
  void RetrieveUntouchedDomains(ZEOListPtrZEODomain& vanished, ZEOListPtrZEODomain* intact,
                                ZEOListPtrZEODomain* clones) const;
  // Gets the domain of the result that contains an unchanged domain. `clone` isn't written if there is none.
  void RetrieveCloneDomain(const ZEODomain& domain, ZEODomain*& clone) const;

  // Returns whether the caller wants to keep or to remove certain cells, and gets them.
  unsigned char HasKeepRemoveCellsSpecification(ZEOListPtrZEOCell* keep, ZEOListPtrZEOCell* remove) const;
  // Returns whether the polyhedral result meets these wishes of the caller.
  unsigned char CheckCellsExpectations() const;

 private:
  struct NameableCells;
  struct Children;

  // Traces `message` for each shell inside a volume, with the names of both.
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
  std::optional<ZEOSetOfPtr> _LostFaces;  // unset: any missing face may be lost
  ZEOSetOfPtr _EndsOfExcerpts;

  bool _DeletionReporting;
  bool _ModificationMode;
  bool _VolumeJournalMode = false;
  bool _EdgeJournalMode = false;
  bool _VtxJournalMode = false;
  bool _HasReverseFiliation = false;

  unsigned int _OwnKey;         // attribute key for the number of a cell's journal
  unsigned int _GlobalKey = 0;  // attribute key for the mark of a cell, or 0

  // Mutable, since callers may change the journal of a cell that they get.
  mutable std::deque<ZEOQDPolyOperCellJournal> _CellJournals;
  // Numbers of cell journals, from 1, by source and by image. For an image with several sources, -k means entry k
  // (from 1) of `_IdLists`.
  ZEOMapOfPtrToInt _IdOfSource;
  ZEOMapOfPtrToInt _IdsOfImage;
  std::vector<ZEORawCollint> _IdLists;
  std::vector<ZEOQDPolyOperCellJournal*> _ToKeep;
  std::vector<ZEOQDPolyOperCellJournal*> _ToRemove;

  ZEOSetOfPtr _ClonedPolyCellsWithNoCell;
  ZEOMapOfPtrToPtr _TransientCells;
  ZEOMapOfPtrToPtr _PolyCellOfImage;  // reverse filiation: from a result cell to its polyhedral cell
};

// Iterates over the followed cells of an operand, first those with a polyhedral cell.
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
