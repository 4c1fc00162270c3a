#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyCavityExtractTopExt;

// Finds the cavities inside an assembly: the result has a volume for each cavity that containers and lids enclose.
// Openings and gaps are closed up to the given sizes; without sizes, only what touches is closed.
//
// Slots outside that are narrower than the opening size count as cavities, and so does a hole through a plate that is
// at least half as thick as that size. A shallow open box that is hardly wider than the opening size may count as one,
// too.
class ZEO_OPERATORS_API ZEOQDPolyCavityExtractTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyCavityExtractTopOper, ZEOQDPolyTopOperator, ZEOQDPolyCavityExtractTopExt)

  // Both names set the largest opening to the outside that is closed. Doors between cavities stay open. A size of up to
  // a hundred resolutions only closes what nearly touches.
  void SetOpeningSize(double size);
  void SetMaxDistanceForLeak(double size);
  // Both names set the largest gap between bodies that is closed. The gap is filled: it belongs to no cavity, but to a
  // container volume to keep beside it.
  void SetInternalGapSize(double size);
  void SetGapSize(double size);

  // The result is everything that the containers enclose, with matter and cavities in one.
  void SetExteriorWrap(unsigned char on);
  // Removes cavities that only new faces bound. Here, every face of a container or lid counts as a lid.
  void SetKeepOnlyCavitiesTouchingLids(unsigned char on);

  // These limit the search to the space in which something flows: a box around it, bodies or infinite planes that
  // divide it, and infinite planes on one side of which it lies, with one orientation for each. If any other surface is
  // given as a side, no cavity is found.
  void SetFlowBox(ZEOBody* box);
  void SetFlowPartition(const ZEOListPtrZEOBody& bodies);
  void SetFlowSide(const ZEOListPtrZEOBody& bodies, const ZEORawCollint& orientations);

  // Sets volumes of the containers that are part of the result, too, or with `keepOnlyContainers` its only part. Where
  // they overlap, the common part belongs to the volume with the lowest priority that isn't negative. The second
  // function does nothing unless all cells are volumes and there is a priority for each.
  void SetContainerVolumesToKeep(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities,
                                 unsigned char keepOnlyContainers);
  void SetContainerVolumesToKeep(const ZEOListPtrZEOCell& volumes, const ZEORawCollint& priorities,
                                 unsigned char keepOnlyContainers);

  // The journal also reports volumes. This can't be switched off again.
  void SetVolumeJournalMode(unsigned char on);

  // The functions below return details of the last run.

  // Returns the faces of the result that come from no input. Types: 0 suspiciously large, 1 closes an opening, 2 closes
  // a gap.
  int GetOutputListOfAdditionalFaces(ZEOListPtrZEOFace& faces, ZEORawCollint* types) const;
  // Returns the faces of the inputs that bound no cavity, with their bodies and shells.
  int GetOutputListOfUnusedLids(ZEOListPtrZEOFace& faces, ZEOListPtrZEOBody* bodies, ZEOListPtrZEOShell* shells) const;
  // Returns what became of a container volume to keep, which of the images include a filled gap, and whether another
  // volume took a part of it. Returns E_FAIL for a volume that wasn't to be kept.
  HRESULT GetImagesOfContainerVolumeToKeep(ZEOVolume* volume, ZEOListPtrZEOVolume& images,
                                           ZEOListValZEOBoolean& gapFilled, unsigned char& trimmed) const;
  // Returns the cells of the inputs from which a cell of the result comes. Returns 1 if there are none, and E_FAIL if
  // cells weren't tracked.
  HRESULT RetrieveSourceCellsFromImageCell(ZEOCell* cell, ZEOListPtrZEOCell& sources) const;
};

// Returns null without bodies. They may be exact or polyhedral, solids or skins.
ZEO_OPERATORS_API ZEOQDPolyCavityExtractTopOper* ZEOCreatePolyCavityExtractTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& containersAndLids);
