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
build() { cmake --build "build/$preset" ${targets:+--target $targets} "$@"; }
targets=$*
if ! grep -q '^ZQ_COMPILE_TOGETHER:BOOL=ON' "build/$preset/CMakeCache.txt"; then
  build
  exit
fi

# Sources that are compiled together may get in each other's way. Those few are compiled once more, one by one.
if ! build -- -k 0; then
  echo "Some sources did not compile together: trying them one by one." >&2
  # What is still to do. Of build.ninja itself, Ninja would only say that it must be made anew.
  cp "build/$preset/build.ninja" "build/$preset/rest.ninja"
  build -- -n -f rest.ninja | sed -n 's/.* \([^ ]*\/Unity\/[^ ]*\.cxx\)\.o$/\1/p' | while read -r group; do
    sed -n 's/^#include "\(.*\)"/\1/p' "build/$preset/$group"
  done >>"build/$preset/apart.txt"
  cmake "build/$preset" >>"build/$preset-configure.log" 2>&1 || { tail -n 20 "build/$preset-configure.log" >&2; exit 1; }
  build
fi
