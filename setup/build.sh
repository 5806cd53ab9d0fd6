#!/bin/sh
# Configures where needed and builds: build.sh PRESET [TARGET ...]
set -eu
cd "$(dirname "$0")/.."
preset=$1
shift
if [ ! -e "build/$preset/build.ninja" ]; then
  echo "This is the first build. It takes some minutes; later ones take seconds." >&2
  mkdir -p build
  if ! cmake --preset "$preset" >"build/$preset-configure.log" 2>&1; then
    cat "build/$preset-configure.log" >&2
    exit 1
  fi
fi
export NINJA_STATUS="[%p, %f of %t] "
exec cmake --build "build/$preset" ${1:+--target "$@"}
