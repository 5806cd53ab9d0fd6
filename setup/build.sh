#!/bin/sh
# Configures where needed and builds: build.sh PRESET [TARGET ...]
set -eu
cd "$(dirname "$0")/.."
preset=$1
shift
if [ ! -e "build/$preset/build.ninja" ]; then
  mkdir -p build
  if ! cmake --preset "$preset" >"build/$preset-configure.log" 2>&1; then
    cat "build/$preset-configure.log" >&2
    exit 1
  fi
fi
exec cmake --build "build/$preset" ${1:+--target "$@"}
