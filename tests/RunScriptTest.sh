#!/usr/bin/env bash
# run.sh builds the sample host and hands its arguments over to it: they are no packages to install.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
mkdir -p "$folder"/{commands,build/bin}
cp "$1"/{run,setup}.sh "$folder"
cd "$folder"
echo 'case "$*" in *boolean*) exit 1 ;; *) printf installed ;; esac' >commands/dpkg-query
echo 'exit 1' | tee commands/apt-get >commands/sudo
echo 'true' >commands/cmake
echo 'printf "<%s>" "$@"' >build/bin/polyhost
sed -i '1i #!/bin/sh' commands/* build/bin/polyhost
chmod +x commands/* build/bin/polyhost
answer=$(PATH=$folder/commands:$PATH ./run.sh boolean union 'my body.obj' other.obj)
[ "$answer" = '<boolean><union><my body.obj><other.obj>' ] || { echo "polyhost gets $answer"; exit 1; }
