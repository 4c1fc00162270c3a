#pragma once

#include <array>
#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"

namespace support {

// Density-field models of a block of side 10 with its lowest corner at the origin.

enum class Filling { Tetrahedra, Pyramids, Prisms, Hexahedra, Mixed };
using Density = std::function<double(const ZEOMathPoint&)>;

inline ZEORef<ZEOKVXOrmModel> MakeBlockModel(int nbNodesASide, Filling filling, const Density& density) {
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
  const int n = nbNodesASide, nbCubes = n - 1;
  const double size = 10.0 / nbCubes;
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
      for (int i = 0; i < n; ++i) addNode(i * size, j * size, k * size);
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
        const int c[8] = {
            getId(i, j, k),     getId(i + 1, j, k),     getId(i + 1, j + 1, k),     getId(i, j + 1, k),
            getId(i, j, k + 1), getId(i + 1, j, k + 1), getId(i + 1, j + 1, k + 1), getId(i, j + 1, k + 1)};
        const Filling own = filling == Filling::Mixed ? Filling((i + 2 * j + 3 * k) % 4) : filling;
        if (own == Filling::Hexahedra) {
          add(3, {c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7]});
        } else if (own == Filling::Prisms) {
          add(2, {c[0], c[1], c[2], c[4], c[5], c[6]});
          add(2, {c[0], c[2], c[3], c[4], c[6], c[7]});
        } else if (own == Filling::Pyramids) {
          const int centre = addNode((i + 0.5) * size, (j + 0.5) * size, (k + 0.5) * size);
          for (const auto& [a, b, d, e] :
               {std::array{0, 1, 2, 3}, {4, 7, 6, 5}, {0, 4, 5, 1}, {1, 5, 6, 2}, {2, 6, 7, 3}, {3, 7, 4, 0}}) {
            add(1, {c[a], c[b], c[d], c[e], centre});
          }
        } else {
          // All along the diagonal between the lowest and the highest corner.
          for (const auto& [a, b] : {std::array{1, 2}, {2, 3}, {3, 7}, {7, 4}, {4, 5}, {5, 1}}) {
            add(0, {c[0], c[a], c[b], c[6]});
          }
        }
      }
    }
  }
  model->AddNodes(static_cast<int>(densities.size()), 1, xyz.data(), densities.data());
  return model;
}

}  // namespace support
