#!/usr/bin/env bash
# Builds the sample host and drills a hole into a bracket. With arguments: runs polyhost with them.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
(
  cd "$here"
  ./setup.sh
  [ -f build/build.ninja ] || cmake --preset release -DZEO_TESTS=OFF >/dev/null
  cmake --build --preset release --target polyhost
) >&2
polyhost=$here/build/bin/polyhost
if [ $# -gt 0 ]; then exec "$polyhost" "$@"; fi
"$polyhost" boolean removal "$here/samples/polyhost/bracket.obj" "$here/samples/polyhost/drill.obj" -o "$here/build/result.obj"
echo "written: build/result.obj"
