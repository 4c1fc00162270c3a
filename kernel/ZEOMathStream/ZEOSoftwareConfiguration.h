#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"

// Selects versioned behaviour by one number, its level. A feature is active at its own level and above.
class ZEO_KERNEL_API ZEOSoftwareConfiguration : public ZEOKVXUnknown {
 public:
  ZEOSoftwareConfiguration();  // has the level ZEOKVXDefaultLevel

 protected:
  ~ZEOSoftwareConfiguration() override;

 private:
  friend int GetKVXLevel(const ZEOSoftwareConfiguration* configuration, const char* caller);
  friend ZEOSoftwareConfiguration* GetKVXSoftwareConfiguration(short level);
  explicit ZEOSoftwareConfiguration(short level);

  short _level;
};

inline constexpr short ZEOKVXDefaultLevel = 11754;

// Returns 0 for null. `caller` is only information for readers of the code.
ZEO_KERNEL_API int GetKVXLevel(const ZEOSoftwareConfiguration* configuration, const char* caller);

// Returns the shared configuration of that level, with a reference for the caller. Levels below 1 give null, levels
// above the newest one the newest.
ZEO_KERNEL_API ZEOSoftwareConfiguration* GetKVXSoftwareConfiguration(short level);

// Returns the newest level.
ZEO_KERNEL_API short GetNHVKVXLevel();

// Both accept null.
ZEO_KERNEL_API void ZEOSoftwareConfigurationAddRef(ZEOSoftwareConfiguration* configuration);
ZEO_KERNEL_API void ZEOSoftwareConfigurationRelease(ZEOSoftwareConfiguration* configuration);

// The levels from which on each feature is active. Operators assume 8711 or more if the caller gives no configuration,
// so all features except the last one are active unless an older level is requested.

// A failing step fails the adapter.
inline constexpr short ZEOKVXVersionLevel_PolyBodyAdapter_DoNotIgnoreFailures = 8010;
// Polyhedral bodies get volume cells.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyAdapter_ActivatePolyVolumeMode = 8020;
// Polyhedral bodies get volume cells in wrapping operators, too. An undecided orientation of a solid is a failure.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_ActivatePolyVolumeMode = 8020;
// One journal item contains all parents of a result cell.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_MultiParentsSmartManagement = 8040;
// Untouched cells of several parents are cloned.
inline constexpr short ZEOKVXVersionLevel_QDPolyOper_CloneUntouchedCellsWithMultiParents = 8050;
// Results pass the full check, not only the clash test.
inline constexpr short ZEOKVXVersionLevel_PolyOper_CheckResultZEOBodyReady = 8060;
// The checker-cleaner runs the full check.
inline constexpr short ZEOKVXVersionLevel_PolyTessBody_IsZEOBodyReady = 8070;
// Intersecting faces are remeshed.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Remeshing_001 = 8080;
// Invalid tessellations are healed.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Healing = 8090;
// Invalid tessellations of bodies of dimension 2 are healed, too.
inline constexpr short ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2 = 8100;
// Meshes of declared inputs are persistent during a run.
inline constexpr short ZEOKVXVersionLevel_PolyBooleanOperators_EnableDeltaMesh = 8110;
// A shell and an infinite plane are intersected as a planar section.
inline constexpr short ZEOKVXVersionLevel_ZEOQDPolyIntersect_PlanarSection = 8120;
// Merged points keep their status, and runs from the ends of a group may be longer.
inline constexpr short ZEOKVXVersionLevel_QDPolyWireOptimizer_CrossingSimplif = 8130;
// Joined wires keep their links to what they lie on. Nothing uses this level.
inline constexpr short ZEOKVXVersionLevel_QDPolyJoinWires_WithLyingOnLinks = 8140;
// Creation journals contain support cells, too.
inline constexpr short ZEOKVXVersionLevel_QDPolyLayDown_AdvancedCreationJournal = 8150;
// Superface level 6 instead of 0.
inline constexpr short ZEOKVXVersionLevel_PolySilhouette_SuperfaceMode = 8160;
// Only adds a trace line.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_001 = 8170;
// The result contains the cells in the extreme plane.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_002 = 8180;
// For wires, too, the result contains the cells in the extreme plane.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyExtremum_HighestDim_003 = 8190;
// Enclosures of straight bodies stay tight.
inline constexpr short ZEOKVXVersionLevel_BasicEnclosure_DoNotInflateStraightBodies = 8200;
// Results outside the model size are refused.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyEnclosure_OutOfRange = 8210;
// Advanced fitting is the default.
inline constexpr short ZEOKVXVersionLevel_BasicEnclosure_BySmallestCylinder = 8220;
// Filiation mode 2 becomes 3. Nothing uses this level.
inline constexpr short ZEOKVXVersionLevel_PolyOffsetWire_PureFiliationMode = 8230;
// Variable drafts are interpolated in the plane.
inline constexpr short ZEOKVXVersionLevel_QDPolyDraftOffset_PlanarInterpolation = 8240;
// Diagonals are chosen by the smaller area.
inline constexpr short ZEOKVXVersionLevel_QDPolyRibbon_MinConvexityMode = 8250;
// Couplings are healed. Nothing uses this level.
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
// Open cavities are found without lids, too.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_EvenOpenWithoutLids = 8330;
// Analysis of thin faces, with steps of 100 resolutions.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_InternalGapSizeReady_V1 = 8340;
// If neither the opening size nor the gap size matters, only the healing method is used.
inline constexpr short ZEOKVXVersionLevel_PolyCavityExtract_HealingBooleanIfNoGap = 8350;
// Volumes are split in one run. Nothing uses this level.
inline constexpr short ZEOKVXVersionLevel_PolyOverlay_SplitWithCellsToDivide = 8360;
// All tools split in one run.
inline constexpr short ZEOKVXVersionLevel_QDPolyPartitioning_DOCOByNarySplitter = 8370;
// Reversed slopes.
inline constexpr short ZEOKVXVersionLevel_QDPolyVolumeByTrim_ReverseSlope = 8380;
// Volumes are combined safely. Nothing uses this level.
inline constexpr short ZEOKVXVersionLevel_PolySculpting_SafeVolumeCombination = 8390;
// Matter journals write type 23 instead of 21.
inline constexpr short ZEOKVXVersionLevel_QDPolySculpting_MatterJournalModifMode = 8400;
// Quadrangles are split by angle.
inline constexpr short ZEOKVXVersionLevel_ORMIsoSurface_ImprovedQuadDiag = 8410;
// Cells are divided from 1000 triangles on, not from 0.
inline constexpr short ZEOKVXVersionLevel_QDPolyBodyImporter_TriangleLimit = 8420;
// The importer divides a body that consists of one large face. Then it returns no images, which its usual callers need.
// So this level is above all those that operators assume.
inline constexpr short ZEOKVXVersionLevel_PolyImportCellDivider = 11790;

// A feature can't come earlier than those on which it is based.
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
