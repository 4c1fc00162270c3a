/*
 * Cuts the points of an edge into stretches after some of them were removed or merged, and tells
 * for each stretch what happened to it. The ranks are first turned into a table of images, the cut
 * follows from that table, and FindKind then classifies each stretch. Neighbouring stretches share
 * a point, so together they cover the edge without gaps.
 */
#include "ZEOQDPolyWireStretches.h"

#include <algorithm>
#include <string>

#include "ZEOMathStream/ZEOKVXOutput.h"

// Returns what became of a stretch: preserved, decimated, merged into one point, or unknown. `images` has the image of
// each point of the edge, from 1, or 0 if the point was removed.
static char FindKind(const std::vector<int>& images, int first, int last) {
  // Here `end` refers to the last point itself, not past it, hence the `end + 1` below.
  const auto begin = images.begin() + first, end = images.begin() + last;
  // Removed points all have the image 0, which must not be taken for a common point.
  const bool isOnePoint = *begin != 0 && std::all_of(begin, end + 1, [&](int image) { return image == *begin; });
  if (isOnePoint) return 'M';
  // Both ends must have been kept and all points between them removed. The images 1, 0, 0, 2 give
  // 'D', and two neighbours with the images 1, 2 give 'P'.
  if (*begin == 0 || *end == 0 || !std::all_of(begin + 1, end, [](int image) { return image == 0; })) return '?';
  return last == first + 1 ? 'P' : 'D';
}

std::vector<ZEOQDPolyWireStretch> ZEOQDPolyCutIntoStretches(int nbPoints, const ZEORawCollint& inputRanks,
                                                            const ZEORawCollint& outputRanks) {
  std::vector<ZEOQDPolyWireStretch> stretches;
  // Without usable ranks, each pair of neighbours is a preserved stretch: 4 points give 1-2, 2-3
  // and 3-4.
  if (inputRanks.Size() == 0 || inputRanks.Size() != outputRanks.Size()) {
    for (int rank = 1; rank < nbPoints; ++rank) stretches.push_back({rank, rank + 1, 'P'});
    return stretches;
  }
  // Ranks start at 1, so element 0 is unused. Points that are not among the input ranks keep 0,
  // and ranks out of range are ignored.
  std::vector<int> images(nbPoints + 1, 0);
  for (int k = 1; k <= inputRanks.Size(); ++k) {
    if (inputRanks[k] >= 1 && inputRanks[k] <= nbPoints) images[inputRanks[k]] = outputRanks[k];
  }

  // Of points that were merged, only the first and the last one end a stretch.
  const auto isInside = [&](int rank) {
    return images[rank] == 0 || (images[rank - 1] == images[rank] && images[rank] == images[rank + 1]);
  };
  int first = 1;
  for (int rank = 2; rank <= nbPoints; ++rank) {
    // The last point ends a stretch even if it was removed, and testing for it first keeps
    // isInside from reading past the table. The images 1, 2, 3, 3, 3 give 1-2, 2-3 and 3-5, as
    // point 4 lies inside the merged ones.
    if (rank < nbPoints && isInside(rank)) continue;
    stretches.push_back({first, rank, FindKind(images, first, rank)});
    first = rank;
  }
  return stretches;
}

// Runs the cut on fixed cases, traces each result and returns whether all are right.
bool ZEOQDPolyTestStretches() {
  const struct {
    ZEORawCollint inputRanks, outputRanks, ends;
    const char* kinds;
  } cases[] = {
      {{1, 2, 3}, {1, 2, 3}, {2, 3}, "PP"},
      {{1, 2, 3, 4}, {1, 2, 3, 3}, {2, 3, 4}, "PPM"},
      {{1, 2, 3, 4, 5}, {1, 2, 3, 3, 3}, {2, 3, 5}, "PPM"},
      {{1, 2, 3, 4, 5, 6}, {1, 2, 3, 3, 3, 4}, {2, 3, 5, 6}, "PPMP"},
      {{1, 2, 3, 4, 5, 6, 7}, {1, 2, 3, 3, 3, 4, 4}, {2, 3, 5, 6, 7}, "PPMPM"},
      {{1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 3, 3, 3, 4, 4, 5}, {2, 3, 5, 6, 7, 8}, "PPMPMP"},
      {{1, 2, 3, 4, 5, 6, 7, 8, 9}, {1, 2, 3, 3, 3, 4, 4, 5, 6}, {2, 3, 5, 6, 7, 8, 9}, "PPMPMPP"},
      {{1, 4, 6}, {1, 2, 3}, {4, 6}, "DD"},
      {{1, 2, 3, 4, 5}, {1, 1, 1, 2, 3}, {3, 4, 5}, "MPP"},
      {{1, 4, 6, 9}, {1, 2, 3, 4}, {4, 6, 9}, "DDD"},
      {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, {1, 2, 3, 3, 3, 4, 4, 5, 6, 7}, {2, 3, 5, 6, 7, 8, 9, 10}, "PPMPMPPP"},
      {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 20},
       {1, 2, 3, 3, 3, 4, 4, 5, 6, 7, 8},
       {2, 3, 5, 6, 7, 8, 9, 10, 20},
       "PPMPMPPPD"},
  };
  constexpr const char* Prefix = "Test_MakeCouplesFromImage : ";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const int nbCases = static_cast<int>(std::size(cases));
  int rank = 0, nbWrong = 0;
  for (const auto& [inputRanks, outputRanks, ends, kinds] : cases) {
    ZEORawCollint foundEnds;
    std::string foundKinds;
    out << Prefix << "Couples_resultat : test " << ++rank << "/" << nbCases << " :";
    // The last input rank serves as the number of points, so the ranks 1, 4, 6 describe an edge
    // with 6 points.
    for (const auto& [first, last, kind] :
         ZEOQDPolyCutIntoStretches(inputRanks[inputRanks.Size()], inputRanks, outputRanks)) {
      foundEnds.Append(last);
      foundKinds += kind;
      out << " " << first << "-" << last;
    }
    // Comparing the ends is enough, since each stretch starts where the one before it ended.
    const bool isRight = std::ranges::equal(foundEnds, ends) && foundKinds == kinds;
    if (!isRight) ++nbWrong;
    out << " " << foundKinds.c_str() << (isRight ? "\n" : " : KO\n");
  }
  if (nbWrong == 0) {
    out << Prefix << "BOX_Couples_OK : all tests OK : " << nbCases << "/" << nbCases << "\n";
  } else {
    out << Prefix << "BOX_Couples_KO : tests KO : " << nbWrong
        << " :\n_ABW_BOXERROR_ : Test_MakeCouplesFromImage_n_Couples_OK\n";
  }
  return nbWrong == 0;
}
