#!/usr/bin/env bash
# Builds and runs all tests. Arguments go to ctest, for example: ./test.sh -R ZEOMathematics
set -euo pipefail
cd "$(dirname "$0")"
./setup.sh libgtest-dev libgmock-dev libboost-dev
cmake --preset release -DZEO_TESTS=ON -DZEO_PRECOMPILE=ON >/dev/null
cmake --build --preset release
ctest --preset release --parallel "$(nproc)" --no-tests=error "$@"
