#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"

// Chooses versioned behaviour by one number, its level: a feature is in force at its own level and above.
class ZEO_KERNEL_API ZEOSoftwareConfiguration : public ZEOKVXUnknown {
 public:
  ZEOSoftwareConfiguration();  // Level ZEOKVXDefaultLevel.

 protected:
  ~ZEOSoftwareConfiguration() override;

 private:
  friend int GetKVXLevel(const ZEOSoftwareConfiguration* configuration, const char* caller);
  friend ZEOSoftwareConfiguration* GetKVXSoftwareConfiguration(short level);
  explicit ZEOSoftwareConfiguration(short level);

  short _level;
};

inline constexpr short ZEOKVXDefaultLevel = 11754;

// 0 for null. The caller's name tells readers who asks.
ZEO_KERNEL_API int GetKVXLevel(const ZEOSoftwareConfiguration* configuration, const char* caller);

// The one shared configuration of that level, with a reference for the caller. Null below 1; the newest above it.
ZEO_KERNEL_API ZEOSoftwareConfiguration* GetKVXSoftwareConfiguration(short level);

// The newest level.
ZEO_KERNEL_API short GetNHVKVXLevel();

// Both allow null.
ZEO_KERNEL_API void ZEOSoftwareConfigurationAddRef(ZEOSoftwareConfiguration* configuration);
ZEO_KERNEL_API void ZEOSoftwareConfigurationRelease(ZEOSoftwareConfiguration* configuration);

// The levels from which on each feature is in force. Operators assume 8711 or more when the caller gives no
// configuration, so all but the last are in force unless an older level is asked for.

// A failing step fails the adapter.
inline constexpr short ZEOKVXVersionLevel_PolyBodyAdapter_DoNotIgnoreFailures = 8010;
// Polyhedral bodies get volume cells.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyAdapter_ActivatePolyVolumeMode = 8020;
// The same in wrapping operators; an undecided orientation of a solid is a failure.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_ActivatePolyVolumeMode = 8020;
// One journal item names all parents of a result cell.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_MultiParentsSmartManagement = 8040;
// Untouched cells of several parents are cloned.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_CloneUntouchedCellsWithMultiParents = 8050;
// Results pass the full check, not only the clash test.
inline constexpr short ZEOKVXVersionLevel_PolyOper_CheckResultZEOBodyReady = 8060;
// The checker-cleaner runs the full check.
inline constexpr short ZEOKVXVersionLevel_PolyTessBody_IsZEOBodyReady = 8070;
// Intersecting faces are meshed again.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Remeshing_001 = 8080;
// Invalid tessellations are healed.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Healing = 8090;
// So are those of bodies of dimension 2.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2 = 8100;
// Meshes of declared inputs are persistent during a run.
inline constexpr short ZEOKVXVersionLevel_PolyBooleanOperators_EnableDeltaMesh = 8110;
// A shell meets an infinite plane in a plane section.
inline constexpr short ZEOKVXVersionLevel_ZEOQDPolyIntersect_PlanarSection = 8120;
// Merged points keep their status; longer runs from a group's ends.
inline constexpr short ZEOKVXVersionLevel_QDPolyWireOptimizer_CrossingSimplif = 8130;
// Joined wires keep their links to what they lie on; nothing asks for this level.
inline constexpr short ZEOKVXVersionLevel_QDPolyJoinWires_WithLyingOnLinks = 8140;
// Creation journals name support cells too.
inline constexpr short ZEOKVXVersionLevel_QDPolyLayDown_AdvancedCreationJournal = 8150;
// Superface level 6 instead of 0.
inline constexpr short ZEOKVXVersionLevel_PolySilhouette_SuperfaceMode = 8160;
// A trace line only.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_001 = 8170;
// The result holds the cells in the extreme plane.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_002 = 8180;
// So it does for wires.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_003 = 8190;
// Enclosures of straight bodies stay tight.
inline constexpr short ZEOKVXVersionLevel_BasicEnclosure_DoNotInflateStraightBodies = 8200;
// Results outside the model size are refused.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyEnclosure_OutOfRange = 8210;
// Advanced fitting.
inline constexpr short ZEOKVXVersionLevel_BasicEnclosure_BySmallestCylinder = 8220;
// Filiation mode 2 becomes 3; nothing asks for this level.
inline constexpr short ZEOKVXVersionLevel_PolyOffsetWire_PureFiliationMode = 8230;
// Variable draft runs in the plane.
inline constexpr short ZEOKVXVersionLevel_QDPolyDraftOffset_PlanarInterpolation = 8240;
// Diagonals by the smaller area.
inline constexpr short ZEOKVXVersionLevel_QDPolyRibbon_MinConvexityMode = 8250;
// Couplings are healed; nothing asks for this level.
inline constexpr short ZEOKVXVersionLevel_QDPolyRibbon_CouplingHealing = 8260;
// Transition level 1.
inline constexpr short ZEOKVXVersionLevel_PolyFillSweepRibbon_ApplyTransfoToGuide = 8270;
// Transition level 2.
inline constexpr short ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel2 = 8280;
// Transition level 3; sweeps with draft: extrapolation mode 2.
inline constexpr short ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel3 = 8290;
// Journal information is on by default.
inline constexpr short ZEOKVXVersionLevel_PolySweepDraft_AddStripJournalInfo = 8300;
// Accuracy level 2.
inline constexpr short ZEOKVXVersionLevel_PolySweepDraft_OptimizeExtrapolationLength = 8310;
// Advanced strips.
inline constexpr short ZEOKVXVersionLevel_PolySweepDraft_MultiOffsetAdvancedMode = 8320;
// Open cavities count without lids.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_EvenOpenWithoutLids = 8330;
// Analysis of thin faces, with steps of 100 resolutions.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_InternalGapSizeReady_V1 = 8340;
// The healing route when neither opening nor gap counts.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_HealingBooleanIfNoGap = 8350;
// Volumes are split in one go; nothing asks for this level.
inline constexpr short ZEOKVXVersionLevel_PolyOverlay_SplitWithCellsToDivide = 8360;
// One split by all tools.
inline constexpr short ZEOKVXVersionLevel_QDPolyPartitioning_DOCOByNarySplitter = 8370;
// Reversed slopes.
inline constexpr short ZEOKVXVersionLevel_QDPolyVolumeByTrim_ReverseSlope = 8380;
// Safe combination of volumes; nothing asks for this level.
inline constexpr short ZEOKVXVersionLevel_PolySculpting_SafeVolumeCombination = 8390;
// Matter journals write type 23 instead of 21.
inline constexpr short ZEOKVXVersionLevel_QDPolySculpting_MatterJournalModifMode = 8400;
// Quadrangles are split by angle.
inline constexpr short ZEOKVXVersionLevel_ORMIsoSurface_ImprovedQuadDiag = 8410;
// Cells are divided from 1000 triangles on, not from 0.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyImporter_TriangleLimit = 8420;
// The importer divides a body of one big face. It then answers no images, which its ordinary callers need:
// so this level stands above all that operators assume.
inline constexpr short ZEOKVXVersionLevel_PolyImportCellDivider = 11790;

// Features that build on others come no earlier than these.
static_assert(ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_001 <
              ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_002);
static_assert(ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_002 <
              ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_003);
static_assert(ZEOKVXVersionLevel_PolyFillSweepRibbon_ApplyTransfoToGuide <
              ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel2);
static_assert(ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel2 <
              ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel3);
static_assert(ZEOKVXVersionLevel_QDPolyOper_MultiParentsSmartManagement <
              ZEOKVXVersionLevel_QDPolyOper_CloneUntouchedCellsWithMultiParents);
static_assert(ZEOKVXVersionLevel_QDPolyTessBody_Healing < ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2);
static_assert(ZEOKVXVersionLevel_QDPolyBodyAdapter_ActivatePolyVolumeMode ==
              ZEOKVXVersionLevel_QDPolyOper_ActivatePolyVolumeMode);
static_assert(ZEOKVXVersionLevel_QDPolyBodyImporter_TriangleLimit < ZEOKVXVersionLevel_PolyImportCellDivider);
