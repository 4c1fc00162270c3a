/*
 * Makes density-field models of a block for tests, with elements of several kinds, and the body
 * the block is taken to come from. MakeBlockModel fills a regular grid, and NumberOtherwise
 * rewrites a model with other ids and, where it can, another order, while places and densities
 * remain. BlockOrigin partitions the block into four volumes. LinkToOrigin then enters the tags of
 * their volumes and faces in a model of hexahedra, so it needs both a model and an origin.
 */
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "support/Bodies.h"

namespace support {

// Density-field models of a block of side 10 with its lowest corner at the origin.

// FlatHexahedra are prisms, given as hexahedra that name two of their nodes twice.
enum class Filling { Tetrahedra, Pyramids, Prisms, Hexahedra, Mixed, FlatHexahedra };
using Density = std::function<double(const ZEOMathPoint&)>;
using Move = std::function<double()>;

// `move` returns how far an inner node is moved along an axis, in element sizes. Without it, the nodes stay.
inline ZEORef<ZEOKVXOrmModel> MakeBlockModel(int nbNodesASide, Filling filling, const Density& density,
                                             const Move& move = nullptr) {
  // Needs at least two nodes a side, since the element size is 10 divided by the number of cubes.
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
  const int n = nbNodesASide, nbCubes = n - 1;
  const double size = 10.0 / nbCubes;
  // Ids start at 1 and run along x first, then y, then z: with n = 3, the node (1, 2, 0) has the
  // id 1 + 1 + 3 * 2 = 8. The loops below must add the nodes in the same order, because addNode
  // numbers them by their count.
  const auto getId = [&](int i, int j, int k) { return 1 + i + n * (j + n * k); };
  std::vector<double> xyz;
  std::vector<float> densities;
  const auto addNode = [&](double x, double y, double z) {
    xyz.insert(xyz.end(), {x, y, z});
    densities.push_back(static_cast<float>(density(ZEOMathPoint(x, y, z))));
    return static_cast<int>(densities.size());
  };
  for (int k = 0; k < n; ++k) {
    for (int j = 0; j < n; ++j) {
      for (int i = 0; i < n; ++i) {
        double place[] = {i * size, j * size, k * size};
        // A coordinate on the border stays, so the block keeps its flat sides and nodes on a side
        // slide within it. The margin is there because the last multiple of size may be rounded to
        // just below 10. The density is taken at the moved place.
        for (double& x : place) x += move && x > 0 && x < 10 - 1e-9 ? move() * size : 0;
        addNode(place[0], place[1], place[2]);
      }
    }
  }
  int lastId = 0;
  const auto add = [&](int kind, std::vector<int> nodes) {
    ++lastId;
    model->AddElements(1, kind, &lastId, nodes.data(), nullptr);
  };
  for (int k = 0; k < nbCubes; ++k) {
    for (int j = 0; j < nbCubes; ++j) {
      for (int i = 0; i < nbCubes; ++i) {
        // Corners 0 to 3 go round the lower side of the cube, 4 to 7 lie above them in the same
        // order.
        const int c[8] = {
            getId(i, j, k),     getId(i + 1, j, k),     getId(i + 1, j + 1, k),     getId(i, j + 1, k),
            getId(i, j, k + 1), getId(i + 1, j, k + 1), getId(i + 1, j + 1, k + 1), getId(i, j + 1, k + 1)};
        // The remainder selects one of the first four enumerators, so their order matters: i = 1,
        // j = 1, k = 0 gives 3, Hexahedra.
        const Filling own = filling == Filling::Mixed ? Filling((i + 2 * j + 3 * k) % 4) : filling;
        if (own == Filling::Hexahedra) {
          add(3, {c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7]});
        } else if (own == Filling::Prisms) {
          // Cuts the cube along the plane through corners 0, 2, 6 and 4. The flat hexahedra below
          // describe the same two prisms, with two corners repeated in each.
          add(2, {c[0], c[1], c[2], c[4], c[5], c[6]});
          add(2, {c[0], c[2], c[3], c[4], c[6], c[7]});
        } else if (own == Filling::FlatHexahedra) {
          add(3, {c[0], c[1], c[2], c[2], c[4], c[5], c[6], c[6]});
          add(3, {c[0], c[0], c[2], c[3], c[4], c[4], c[6], c[7]});
        } else if (own == Filling::Pyramids) {
          // The centre is an extra node whose id follows those of the grid; with two nodes a side
          // it is 9. Each side of the cube becomes the base of a pyramid, and the order of its
          // corners turns it towards the centre.
          const int centre = addNode((i + 0.5) * size, (j + 0.5) * size, (k + 0.5) * size);
          for (const auto& [a, b, d, e] :
               {std::array{0, 1, 2, 3}, {4, 7, 6, 5}, {0, 4, 5, 1}, {1, 5, 6, 2}, {2, 6, 7, 3}, {3, 7, 4, 0}}) {
            add(1, {c[a], c[b], c[d], c[e], centre});
          }
        } else {
          // All have the diagonal between the lowest and the highest corner in common.
          for (const auto& [a, b] : {std::array{1, 2}, {2, 3}, {3, 7}, {7, 4}, {4, 5}, {5, 1}}) {
            // The pairs a and b go round this diagonal. Opposite sides of the cube are cut along
            // parallel diagonals, so the triangles of neighbouring cubes match.
            add(0, {c[0], c[a], c[b], c[6]});
          }
        }
      }
    }
  }
  // The nodes are added last because pyramids create more of them while the elements are made.
  // Their ids run on from 1, as the elements assume.
  model->AddNodes(static_cast<int>(densities.size()), 1, xyz.data(), densities.data());
  return model;
}

// Returns the same model with other ids and in another order. Its elements begin at other nodes, and every second one
// has the opposite orientation. In models with hexahedra, prisms or pyramids, only the ids change, because the division
// of these elements depends on their order and their nodes.
inline ZEORef<ZEOKVXOrmModel> NumberOtherwise(const ZEOKVXOrmModel& model) {
  // By kind: the order of an element's nodes after a rotation, and after a reflection.
  static const std::vector<int> turned[] = {{1, 2, 0, 3}, {}, {}, {}, {}, {1, 2, 3, 0}, {1, 2, 0}};
  // Entries 1 to 3 are empty in both tables, since solid elements with more than four nodes are
  // not reordered. A new kind that is to be reordered needs an entry in each.
  static const std::vector<int> mirrored[] = {{1, 0, 2, 3}, {}, {}, {}, {}, {1, 0, 3, 2}, {1, 0, 2}};
  const auto reorder = [](const std::vector<int>& nodes, const std::vector<int>& order) {
    std::vector<int> reordered;
    for (const int k : order) reordered.push_back(nodes[k]);
    return reordered;
  };
  // Reverses the ids and doubles them, so they are distinct but have gaps: with 8 nodes, 1 becomes
  // 16 and 8 becomes 2. They stay positive as long as the old ids do not exceed the number of
  // nodes.
  const auto getId = [&](int id) { return 2 * (model.GetNbNodes() + 1 - id); };
  ZEORef<ZEOKVXOrmModel> other(ZEOKVXOrmModel::Create(static_cast<short>(model.GetDimension())));
  for (int rank = model.GetNbNodes(); rank > 0; --rank) {
    ZEOMathPoint place;
    float density = 0;
    unsigned char isStored = 0;
    model.GetNodePosition(rank, place);
    model.GetNodeDensity(rank, density, isStored);
    const double xyz[] = {place.GetX(), place.GetY(), place.GetZ()};
    other->AddNodes(1, getId(model.GetNodeId(rank)), xyz, isStored ? &density : nullptr);
  }
  const int nbElements = model.GetNbElements();
  ZEORawCollint nodeIds;
  bool isDivided = false;
  // Looks for solid elements with more than four nodes. One of them is enough to keep the order of
  // the whole model. Models of dimension 2 skip the loop, so their quadrangles are reordered.
  for (int rank = 1; rank <= nbElements && model.GetDimension() == 3; ++rank) {
    model.GetElementNodes(rank, nodeIds);
    isDivided = isDivided || nodeIds.Size() > 4;
  }
  for (int position = 1; position <= nbElements; ++position) {
    const int rank = isDivided ? position : nbElements + 1 - position;
    float density = 0;
    model.GetElementNodes(rank, nodeIds);
    const int id = 3 * model.GetElementId(rank, &density), size = nodeIds.Size();
    // Derives the kind from the number of nodes. In 2D, 4 nodes give 5 and 3 give 6; in 3D, 4, 5
    // and 6 nodes give 0, 1 and 2, and 8 give 3.
    const int kind = model.GetDimension() == 2 ? 9 - size : size == 8 ? 3 : size - 4;
    std::vector<int> nodes;
    for (const int node : nodeIds) nodes.push_back(getId(node));
    // Varies the first node with the rank: rank 7 is turned twice, and rank 8 three times, which
    // brings a triangle or tetrahedron back to its start. Even ranks are mirrored afterwards.
    for (int k = isDivided ? 0 : rank % 5; k > 0; --k) nodes = reorder(nodes, turned[kind]);
    if (!isDivided && rank % 2 == 0) nodes = reorder(nodes, mirrored[kind]);
    other->AddElements(1, kind, &id, nodes.data(), model.HasElementDensities() ? &density : nullptr);
  }
  return other;
}

// The body from which the block was made: four volumes that touch, divided at x = 5 and z = 8.
struct BlockOrigin {
  // Lays out the outer and inner walls as 20 quads on 18 shared points and lets the partition
  // operator find the volumes between them.
  explicit BlockOrigin(ZEOGeoFactory& factory) {
    const double x[] = {0, 5, 10}, z[] = {0, 8, 10};
    Triangles walls;
    int pointAt[3][2][3], group = 0;
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 2; ++j) {
        for (int k = 0; k < 3; ++k) pointAt[i][j][k] = walls.AddPoint({x[i], 10.0 * j, z[k]});
      }
    }
    for (int i = 0; i < 3; ++i) {
      for (int k = 0; k < 3; ++k) {
        // Each quad gets a group of its own, so that walls in the same plane remain separate
        // faces.
        const auto add = [&](int a, int b, int c, int d) { walls.AddQuad(a, b, c, d, group++); };
        const auto& p = pointAt;
        if (k < 2) add(p[i][0][k], p[i][1][k], p[i][1][k + 1], p[i][0][k + 1]);
        if (i < 2) add(p[i][0][k], p[i + 1][0][k], p[i + 1][1][k], p[i][1][k]);
        for (int j = 0; j < 2 && i < 2 && k < 2; ++j) {
          add(p[i][j][k], p[i + 1][j][k], p[i + 1][j][k + 1], p[i][j][k + 1]);
        }
      }
    }
    const std::unique_ptr<ZEOQDPolyTopOperator> partition(
        ZEOCreatePoly3DPartitionTopOper(&factory, nullptr, MakeBody(factory, walls, Kind::Skin)));
    ZEORef<ZEOError> error;
    partition->RunAndGetResult(body, error.Out());
    // The order in which the operator returns the volumes does not matter, since each is sorted by
    // a point inside it. This relies on one volume for each of the four places; low and high are
    // set nowhere else.
    for (ZEOCell* volume : body->GetCells(3)) {
      ZEOMathPoint inner;
      volume->GetInnerPoint(inner);
      (inner.GetZ() < 8 ? low : high)[inner.GetX() > 5] = static_cast<ZEOVolume*>(volume);
    }
  }
  // Compares with bounding boxes, which is exact enough because the faces are rectangles parallel
  // to the axes. On an edge between faces the first match wins; a point inside a volume gives
  // null.
  ZEOFace* FindFace(const ZEOMathPoint& point) const {
    for (ZEOCell* face : body->GetCells(2)) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      if (box.IsContaining(point, 1e-9)) return static_cast<ZEOFace*>(face);
    }
    return nullptr;
  }
  // Returns the front faces of one half, the upper one first.
  ZEOListPtrZEOFace GetFrontFaces(int half) const {
    // The points lie on the side y = 0, above and below the division at z = 8.
    const double x = half == 0 ? 2 : 7;
    return {FindFace({x, 0, 9}), FindFace({x, 0, 4})};
  }

  ZEOBody* body = nullptr;
  ZEOVolume *low[2], *high[2];  // by half: x < 5, x > 5
};

// Links the hexahedra of a block, and those of their facets that lie on faces, to the origin.
inline void LinkToOrigin(ZEOKVXOrmModel& model, const BlockOrigin& origin) {
  // The position of a facet in this table is the number passed to the model, and the corners are
  // numbered as in MakeBlockModel. The elements must have eight nodes.
  static constexpr int facets[6][4] = {{0, 1, 2, 3}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                       {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
  ZEOMapOfIntToInt position;
  std::vector<int> tags;
  std::vector<ZEORawCollint> elementsOfFacets, numbers, elements;
  const auto getPosition = [&](int tag) {
    // Insert returns S_OK for a new tag. The four vectors then grow together, so one position
    // serves them all.
    if (position.Insert(tag, static_cast<int>(tags.size())) == S_OK) {
      tags.push_back(tag);
      elementsOfFacets.emplace_back();
      numbers.emplace_back();
      elements.emplace_back();
    }
    return position.Get(tag);
  };
  ZEORawCollint nodes, frozen;
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) {
    const int id = model.GetElementNodes(rank, nodes);
    std::array<ZEOMathPoint, 8> corner;
    ZEOMathPoint centre;
    for (int k = 0; k < 8; ++k) {
      model.GetNodePositionById(nodes[k + 1], corner[k]);
      centre = centre + 0.125 * corner[k];
    }
    // An element belongs to the volume that holds its centre, even if it crosses a division. With
    // 6 nodes a side, the element from x = 4 to 6 has its centre at 5 and goes to the lower half.
    const ZEOVolume* volume = (centre.GetZ() < 8 ? origin.low : origin.high)[centre.GetX() > 5];
    elements[getPosition(volume->GetTag())].Append(id);
    // With elements of size 1, this freezes the two lowest layers, whose centres are at 0.5 and
    // 1.5.
    if (centre.GetZ() < 2) frozen.Append(id);
    for (int facet = 0; facet < 6; ++facet) {
      ZEOMathPoint middle;
      for (const int k : facets[facet]) middle = middle + 0.25 * corner[k];
      const ZEOFace* face = origin.FindFace(middle);
      // Facets inside a volume lie on no face. A facet on an inner wall is entered for the
      // elements on both sides of it.
      if (!face) continue;
      const int at = getPosition(face->GetTag());
      elementsOfFacets[at].Append(id);
      numbers[at].Append(facet);
    }
  }
  // A tag belongs either to a volume or to a face, so one of its two entries is empty.
  for (std::size_t k = 0; k < tags.size(); ++k) {
    model.SetElementsOfTag(tags[k], elements[k]);
    model.SetFacetsOfTag(tags[k], elementsOfFacets[k], numbers[k]);
  }
  model.SetFrozenElements(frozen);
  model.SetBodyTags({static_cast<int>(origin.body->GetTag())});
}

}  // namespace support
