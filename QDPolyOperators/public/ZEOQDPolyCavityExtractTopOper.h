#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyCavityExtractTopExt;

// Finds the free room inside an assembly: the result has a volume for each cavity that containers and lids enclose.
// Openings and gaps up to the sizes given are closed; without sizes, what touches is closed.
//
// Slots outside that are narrower than the opening size are cavities of their own, and so is a hole through a plate
// that is at least half as thick as that. A shallow open box that is hardly wider may count as one.
class ZEO_OPERATORS_API ZEOQDPolyCavityExtractTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyCavityExtractTopOper, ZEOQDPolyTopOperator, ZEOQDPolyCavityExtractTopExt)

  // The widest opening to the outside that is closed; doors between cavities stay open. Up to a hundred resolutions it
  // only closes what nearly touches. Both names set the same.
  void SetOpeningSize(double size);
  void SetMaxDistanceForLeak(double size);
  // The widest gap between bodies that is closed. It is filled: no part of a cavity, but of a volume to keep beside it.
  // Both names set the same.
  void SetInternalGapSize(double size);
  void SetGapSize(double size);

  // The result is everything that the containers enclose, matter and cavities in one.
  void SetExteriorWrap(unsigned char on);
  // Cavities go that only new faces bound. Every face of a container or lid counts as a lid here.
  void SetKeepOnlyCavitiesTouchingLids(unsigned char on);

  // These ask for the room in which something flows: a box around it, bodies or infinite planes that divide it, and
  // infinite planes on whose side it lies, one orientation for each. With any other surface as a side no cavity is
  // found.
  void SetFlowBox(ZEOBody* box);
  void SetFlowPartition(const ZEOListPtrZEOBody& bodies);
  void SetFlowSide(const ZEOListPtrZEOBody& bodies, const ZEORawCollint& orientations);

  // Volumes of the containers that stand in the result too, or alone. Where they overlap, the lowest priority that is
  // not negative has it. The second form takes volumes only, and nothing unless there is a priority for each.
  void SetContainerVolumesToKeep(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities,
                                 unsigned char keepOnlyContainers);
  void SetContainerVolumesToKeep(const ZEOListPtrZEOCell& volumes, const ZEORawCollint& priorities,
                                 unsigned char keepOnlyContainers);

  // The journal also tells what became of volumes. It can't be switched off again.
  void SetVolumeJournalMode(unsigned char on);

  // What follows tells about the last run.

  // Faces of the result that come from no input. Types: 0 suspiciously large, 1 closes an opening, 2 closes a gap.
  int GetOutputListOfAdditionalFaces(ZEOListPtrZEOFace& faces, ZEORawCollint* types) const;
  // Faces of the inputs that bound no cavity, with their bodies and shells.
  int GetOutputListOfUnusedLids(ZEOListPtrZEOFace& faces, ZEOListPtrZEOBody* bodies, ZEOListPtrZEOShell* shells) const;
  // What a volume to keep became; which images took over a gap; and whether another volume took a part of it. E_FAIL
  // for a volume that was not to be kept.
  HRESULT GetImagesOfContainerVolumeToKeep(ZEOVolume* volume, ZEOListPtrZEOVolume& images,
                                           ZEOListValZEOBoolean& gapFilled, unsigned char& trimmed) const;
  // The cells of the inputs from which a cell of the result comes; 1 without any. E_FAIL unless cells were tracked.
  HRESULT RetrieveSourceCellsFromImageCell(ZEOCell* cell, ZEOListPtrZEOCell& sources) const;
};

// Null without bodies. They may be exact or polyhedral, solids or skins.
ZEO_OPERATORS_API ZEOQDPolyCavityExtractTopOper* ZEOCreatePolyCavityExtractTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& containersAndLids);
