// Record and dumps of the planar projection.

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarProjectionTopExt.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

void ZEOQDPolyPlanarProjectionTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* body : bodies) AddInputBody(body, ZEOReadInput);
  // The screen takes precedence: if both are set, the surface isn't declared as an input.
  if (_Screen) {
    AddInputBody(_Screen, ZEOReadInput);
  } else if (_ReferencePlanarSurface) {
    AddInputObject(_ReferencePlanarSurface, ZEOReadInput);
  }
  // DescribeFaceLoops records only numbers for the face loops, so their edges have to be declared
  // here to be available when a record is read.
  for (const FaceLoops& face : faceLoops) AddInputObjects(ZEOListPtrZEOIKVXObject(face.edges), ZEOFurtherInput);
}

// The same calls serve writing and reading, so a change to one of them affects both. When reading,
// the values go straight into the options.
void ZEOQDPolyPlanarProjectionTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 13);
  DescribePolyInputs(record);
  record.Plane("ScreenPlane", _Plane);
  record.Boolean("OptimizeMode", options.optimizes, 2);
  record.Boolean("EventsCounterMode", options.countsEvents, 2);
  record.Boolean("_LyingOnMode", options.liesOnReferenceFace, 3);
  record.Boolean("_DistComputation", options.computesDistances, 4);
  record.Boolean("_PartitionMode", makesPartition, 6);
  // The value is accessed through the optional, so this call has to come first and return true
  // before `*options.direction` may be used. The other optional settings below follow the same
  // pattern.
  if (record.Optional("_SpecDirMode", options.direction, 5)) {
    record.Direction("_SpecProjectionDir", *options.direction, 5);
  }
  if (record.Optional("_SpecConicalMode", options.viewPoint, 6)) record.Point("_SpecViewPoint", *options.viewPoint, 6);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 7);
  // The record holds the journal type as a flag, which passes through this local in both
  // directions: when writing, the type gets its own value back, and when reading, it gets the one
  // from the record.
  bool isModification = options.journalType == ZEOKVXJournal::Modification;
  record.Boolean("_ModifJournalType", isModification, 8);
  options.journalType = isModification ? ZEOKVXJournal::Modification : ZEOKVXJournal::Creation;
  record.Boolean("_MaxDistanceMode", options.hasMaxDistance, 9);
  record.Length("_MaxDistanceValue", options.maxDistance, 9);
  DescribeFaceLoops(record);
  if (record.Optional("BentleyOttmannMode", options.sweepFactor, 11)) {
    record.Double("BO_ResoFactor", *options.sweepFactor, 11);
  }
  record.Boolean("NonTolerantMode", options.isNonTolerant, 12);
  if (record.Optional("_ClientMergeMode", options.mergeTolerance, 13)) {
    record.Double("_MergeTolValue", *options.mergeTolerance, 13);
  }
}

// The edges aren't recorded as fields but as inputs. If some of them are missing, no face loops are loaded.
void ZEOQDPolyPlanarProjectionTopExt::DescribeFaceLoops(ZEOQDPolyRecord& record) {
  int nbFaces = static_cast<int>(faceLoops.size());
  record.Count("NbPseudoFaces", nbFaces, recordedEdges.Size(), 10);
  if (nbFaces == 0) return;
  // The faces are flattened into three lists. Two faces with 4 and 3 edges and one loop each give
  // 8 numbers in `heads`, 7 in `orientations` and 2 in `starts`. The sizes in `heads` tell how to
  // cut the other lists apart again.
  ZEORawCollint heads, orientations, starts;  // `heads` has four numbers for each face
  for (const FaceLoops& face : faceLoops) {
    heads.Append(ZEORawCollint{face.body, face.isCounterClockwise, face.orientations.Size(), face.loopStarts.Size()});
    orientations.Append(face.orientations);
    starts.Append(face.loopStarts);
  }
  record.Longs("", 4 * nbFaces, heads, 10);
  record.CountedLongs("NbElementsInList", "", orientations, 10);
  record.CountedLongs("NbElementsInList", "", starts, 10);
  // Writing ends here. When reading, orientations and recorded edges are paired by position, which
  // makes sense only if there are equally many.
  if (!record.IsReading() || !record.IsSound() || orientations.Size() != recordedEdges.Size()) return;

  // Numbers of entries that earlier faces have used up. They run on from face to face, and are
  // incremented before each access because the lists count from 1.
  int edge = 0, start = 0;
  for (int rank = 0; rank < nbFaces; ++rank) {
    const int* head = heads.Data() + 4 * rank;
    // Checked before anything is taken from the lists: the body must exist, and a face can't claim
    // more entries than are left. If the first face took 4 of 7 orientations, the second may have
    // at most 3. Comparing with the remainder also avoids a sum that could overflow for a huge
    // count.
    record.Require(head[0] >= 1 && head[0] <= bodies.Size() && head[2] >= 0 && head[2] <= orientations.Size() - edge &&
                   head[3] >= 0 && head[3] <= starts.Size() - start);
    if (!record.IsSound()) return;
    FaceLoops& face = faceLoops.emplace_back(FaceLoops{head[0], head[1] != 0, {}, {}, {}});
    for (const int end = edge + head[2]; edge < end;) {
      face.edges.Append(recordedEdges[++edge]);
      face.orientations.Append(orientations[edge]);
    }
    for (const int end = start + head[3]; start < end;) {
      face.loopStarts.Append(starts[++start]);
      // A start is a position among the edges of its own face, from 1 to `head[2]`, and
      // DumpFaceLoops uses it as an index into them.
      record.Require(starts[start] >= 1 && starts[start] <= head[2]);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyPlanarProjectionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyPlanarProjection      ");
  ZEOQDPolyDumpLevel(out, GetSoftwareConfiguration());
  out << bodies.Size() << " bodies to project = \n";
  for (int rank = 1; rank <= bodies.Size(); ++rank) {
    out << "  * Body[" << rank << "]  = " << ZEOQDPolyNameAndTag{bodies[rank]} << "\n";
  }
  if (_Screen) {
    out << " Infinite planar body = " << ZEOQDPolyNameAndTag{_Screen} << "\n";
  } else {
    out << " No infinite planar body \n";
  }
  DumpScreenModeling(out);
  out << "  Planar Screen  = " << _Plane << "\n  Directional ProjectionDir Mode = ";
  if (options.direction) {
    const ZEOMathDirection& direction = *options.direction;
    out << "TRUE - Spec Projection Direction = [" << direction.GetX() << ", " << direction.GetY() << ", "
        << direction.GetZ() << "]\n";
  } else {
    out << "FALSE\n";
  }
  if (options.viewPoint) {
    out << "  Conical Projection Mode from a specific View Point : " << *options.viewPoint << "\n";
  }
  // These are the options as requested. The engine may work with others, because GetEngineOptions
  // also computes distances when there is a maximum distance, and can drop the reference face
  // mode.
  out << "  LyingOn Mode = " << ZEOQDPolyTrueFalse(options.liesOnReferenceFace)
      << "\n  DistanceComputation Mode = " << ZEOQDPolyTrueFalse(options.computesDistances)
      << "\n  Optimizer Mode = " << ZEOQDPolyTrueFalse(options.optimizes)
      << "\n  Events counter requested = " << ZEOQDPolyTrueFalse(options.countsEvents)
      << "\n  Partition Mode = " << ZEOQDPolyTrueFalse(makesPartition) << "\n"
      << (options.isNonTolerant ? " Non Tolerant Mode has been forced" : " Tolerant Mode as default") << "\n";
  if (options.mergeTolerance) {
    out << " Merge Tolerance set by the Client, value = " << *options.mergeTolerance << "\n";
  }
  if (options.journalType == ZEOKVXJournal::Modification) {
    out << " >> ZEOKVXJournal::Modification << has been requested (instead of ZEOKVXJournal::Creation)\n";
  }
  out << " _MaxDistanceMode " << ZEOQDPolyTrueFalse(options.hasMaxDistance) << " _MaxDistanceValue "
      << options.maxDistance << "\n";
  // The printed tolerance is the same product that MakeOverlayOptions sets as the resolution of
  // the sweep.
  if (options.sweepFactor) {
    out << " BentleyOttmann mode ENABLED with _BO_ResoFactor = " << *options.sweepFactor
        << " , BO_Tol_Value = " << *options.sweepFactor * _Tolerance.ResolutionForLengthTest() << "\n";
  } else {
    out << " BentleyOttmann mode not enabled\n";
  }
  DumpFaceLoops(out);
}

void ZEOQDPolyPlanarProjectionTopExt::DumpFaceLoops(ZEOKVXOutput& out) const {
  if (faceLoops.empty()) return;
  out << " Nb Specified PseudoFaces = " << static_cast<int>(faceLoops.size()) << "\n";
  int rank = 0;
  for (const FaceLoops& face : faceLoops) {
    out << " PseudoFace[ " << ++rank << " ] from input Body number " << face.body
        << " with CCW Status = " << ZEOQDPolyTrueFalse(face.isCounterClockwise) << ", has " << face.edges.Size()
        << " edges and " << face.loopStarts.Size() << " loops\n";
    for (int loop = 1; loop <= face.loopStarts.Size(); ++loop) {
      const int first = face.loopStarts[loop];
      // A loop ends where the next one starts, and the last one after the last edge. With 7 edges
      // and the starts 1 and 5, the loops have 5 - 1 = 4 and 8 - 5 = 3 edges.
      const int end = loop < face.loopStarts.Size() ? face.loopStarts[loop + 1] : face.edges.Size() + 1;
      out << "   loop[ " << loop << " ] has " << end - first << " edges : ";
      for (int i = first; i < end; ++i) {
        // Breaks the line after every 12 edges, so before the 13th and the 25th, but not before
        // the first.
        out << ((i - first) % 12 == 0 && i > first ? "\n" : "") << (face.orientations[i] >= 1 ? " +" : " -")
            << ZEOQDPolyNameAndTag{face.edges[i]};
      }
      out << "\n";
    }
  }
}

void ZEOQDPolyPlanarProjectionTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  if (!GetResult()) return;
  constexpr const char* Line = " ------------------------------------------------------------------------\n";
  out << Line;
  if (options.countsEvents) {
    out << " Planar Projection Edition Events : " << events.nbSplitBars << " split edges, " << events.nbMergedVertices
        << " merged vertices, " << events.nbMergedBars << " merged edges.\n"
        << Line;
  }
  // ProjectWires asks for the domains only if distances or a partition were requested; otherwise
  // the list stays empty and this section is left out.
  if (domains.Size() > 0) {
    DumpRegions(out);
    out << Line;
  }
  out << " Smart Filiation :\n";
  DumpSources(out);
  out << Line;
}

void ZEOQDPolyPlanarProjectionTopExt::DumpRegions(ZEOKVXOutput& out) const {
  if (makesPartition) {
    out << " Full planar partition : ";
    if (regions.nbFaces > 0) {
      out << regions.nbFaces << " Faces in the final partition, in addition of the Infinite Face\n";
    } else {
      out << "No face in the final partition excepted the Infinite Face\n";
    }
    out << regions.nbOutsideLoops << " loops bounding the Infinite Face\n";
  }
  // Face 0 is printed without a number. As the outer loop of the outside is empty, the loops that
  // border it are numbered from 1 and appear as inner loops.
  const auto dumpSide = [&](const char* infinite, const char* finite, int face, int loop) {
    out << (face == 0 ? infinite : finite);
    if (face > 0) out << face;
    if (loop == 0) {
      out << " on Outer Loop, \n";
    } else {
      out << " on Inner Loop number " << loop << "\n";
    }
  };
  for (int rank = 1; rank <= domains.Size(); ++rank) {
    // Without a partition the lists of regions are empty, and these two values aren't used.
    const int left = regions.leftFaces.Get(rank), right = regions.rightFaces.Get(rank);
    out << "  * Output Wire[" << rank << "] = " << ZEOQDPolyNameAndTag{domains[rank]};
    if (makesPartition) {
      // The same face on both sides means that the wire separates nothing, as with 2 and 2, or 0
      // and 0. The sides 2 and 3 make it a border of two faces, and 0 and 1 a border of one,
      // because the outside doesn't count.
      out << (left == right           ? " - FULL WIRE IN FACE"
              : left > 0 && right > 0 ? " - WIRE BOUNDING 2 FACES"
                                      : " - WIRE BOUNDING 1 FACE");
    }
    // With a partition but no distances, there are domains without any distance to print, hence
    // the comparison of sizes.
    if (distances.Size() == domains.Size()) out << " - computed distance from input = " << distances[rank];
    out << "\n";
    if (!makesPartition) continue;
    dumpSide("          Left INFINITE Face ", " Left Face number ", left, regions.leftLoops[rank]);
    dumpSide("         Right INFINITE Face ", " Right Face number ", right, regions.rightLoops[rank]);
  }
}

void ZEOQDPolyPlanarProjectionTopExt::DumpSources(ZEOKVXOutput& out) {
  int rank = 0;
  for (ZEOCell* edge : GetResult()->GetCells(1)) {
    out << " * Image Edge[" << ++rank << " ] - Tag = " << edge->GetTag() << "\n";
    const ZEOQDPolyPlanarImages::Image* image = images.Find(static_cast<ZEOEdge*>(edge));
    // An edge that has no entry in `images` gets its title line but no sources.
    for (int i = 1; image && i <= image->sources.Size(); ++i) {
      // Relies on the order of the sources, visible ones first. With `nbInFront` 2 and three
      // sources, the first two are in contact and the third is occluded; with 1, only the first is
      // in front. The test for 0 has to come first, or else all sources would appear as occluded
      // when distances weren't requested.
      const char* visibility = image->nbInFront == 0   ? " - Unknown Visibility"
                               : i > image->nbInFront  ? " - OCCLUDED"
                               : image->nbInFront == 1 ? " - IN FRONT"
                                                       : " - IN CONTACT";
      const int orientation = image->orientations[i];
      // An orientation of 2, for a source that runs along the image both ways, is printed as
      // unknown.
      out << " Source Edge [" << i << "] - Tag = " << image->sources[i]->GetTag() << visibility
          << " - Relative Orientation "
          << (orientation == 1    ? "Positive."
              : orientation == -1 ? "Negative."
                                  : "Unknown.")
          << "\n";
    }
  }
}
