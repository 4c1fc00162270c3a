/*
 * Lays a part on or just above a plate, imprints the edges of each on the other and checks the
 * divided body that comes out. Plate and part go into one body; the operator first looks for
 * contacts within 0.1 and, where it finds some, builds the imprint. The result must keep the
 * volume and the number of volumes, and the reported sources must link its cells with those of the
 * body.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCellContactOperator.h"

#include <gtest/gtest.h>

#include <set>

#include "Measures.h"
#include "Reports.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using namespace support;

namespace {

std::size_t CountCells(const ZEOPolyBody& body) {
  return body.GetNbVertices() + body.GetNbEdges() + body.GetNbFaces() + body.GetNbVolumes();
}

}  // namespace

// Parts on or above a plate. Where they touch it, both share one face.
TEST(ZEOPolyBodyCellContactOperator, PartsDrawTheirEdgesOnTheirNeighbours) {
  // Plate and box have 12 faces together. A box just above divides the plate's top, which gives
  // 13; where it touches, the divided part is shared, which gives 12 again. Over the rim, the
  // plate's border divides the bottom of the box as well, which gives 14. A single edge closes off
  // no area, so the count stays at 12.
  const struct {
    const char* name;
    Triangles part;
    int nbFaces;  // 0: no contact
  } cases[] = {
      {"block above", MakeBox({2, 2, 0.05}, {4, 4, 3}), 13},
      {"block on it", MakeBox({2, 2, 0}, {4, 4, 3}), 12},
      {"farther", MakeBox({2, 2, 0.2}, {4, 4, 3}), 0},
      {"over the rim", MakeBox({8, 2, 0.05}, {12, 4, 3}), 14},
      {"cylinder", MakeCylinder(1, 3, 24).Move(5, 5, 0.05), 10},
      {"tilted", MakeBox({2, 2, 0.04}, {4, 4, 3}).Turn({1, 0, 0}, 0.01), 13},
      {"leaning with an edge", MakeBox({0, 0, 0}, {2, 2, 2}).Turn({1, 0, 0}, 0.5).Move(4, 4, 0.05), 12},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeBox({0, 0, -1}, {10, 10, 0}).Append(test.part));
    ZEOPolyBodyCellContactOptions options;
    options.SetContactTolerance(0.1);
    ZEOPolyBodyCellContactOperator contact(*body, options);
    ASSERT_EQ(contact.ComputeContacts(), test.nbFaces > 0 ? S_OK : S_FALSE);
    if (test.nbFaces == 0) continue;
    HRESULT code = E_FAIL;
    Reports reports;
    const ZEORef<ZEOPolyBody> imprinted(contact.ComputeImprint(&reports, code));
    ASSERT_EQ(code, S_OK);
    EXPECT_EQ(imprinted->GetNbFaces(), test.nbFaces);
    EXPECT_EQ(imprinted->GetNbVolumes(), body->GetNbVolumes());
    EXPECT_NEAR(GetVolume(imprinted), 100 + test.part.GetVolume(), 1e-6);

    // Each cell of the result has a source in the body, and each cell of the body is a source.
    std::set<const ZEOPolyCell*> sources;
    for (const auto& [cell, told] : reports.sources) {
      EXPECT_FALSE(told.empty());
      for (const Reports::Source& source : told) sources.insert(source.cell);
    }
    EXPECT_EQ(reports.sources.size(), CountCells(*imprinted));
    // A smaller set would mean that some cell of the body left no trace in the result.
    EXPECT_EQ(sources.size(), CountCells(*body));
    CheckSources(*imprinted, reports, {body.Get()});
  }
}
