#!/usr/bin/env bash
# Builds and runs all tests. Arguments go to ctest, for example: ./test.sh -R ZEOMathematics
set -euo pipefail
cd "$(dirname "$0")"
source ./setup.sh libgtest-dev libgmock-dev
cmake --preset release >build.log 2>&1 || { cat build.log; exit 1; }
rm build.log
cmake --build --preset release
ctest --preset release --parallel "$(nproc)" "$@"
