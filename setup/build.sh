#!/bin/sh
# Configures where needed and builds: build.sh PRESET [TARGET ...]
set -eu
cd "$(dirname "$0")/.."
preset=$1
shift
locked=$(find build ! -user "$(id -u)" ! -writable -print -quit 2>/dev/null || true) # by whoever has built before
if [ -n "$locked" ]; then
  echo "$PWD/$locked belongs to $(stat -c %U "$locked"), and you may not change it. Have root run this, then start again:" >&2
  echo "  chown -R $(id -un) '$PWD/build'" >&2
  exit 1
fi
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
