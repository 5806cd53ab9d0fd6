#!/bin/sh
# Installs what is missing from packages.txt, and the npm packages of every library with a lock file.
# Says nothing and is quick when all is there.
set -eu
cd "$(dirname "$0")/.."

missing=
for package in $(sed 's/#.*//' setup/packages.txt); do
  case $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null || true) in
    installed) ;;
    *) missing="$missing $package" ;;
  esac
done
locks=$(ls libs/*/package-lock.json 2>/dev/null || true)
if [ -n "$locks" ] && ! command -v npm >/dev/null 2>&1; then missing="$missing npm"; fi

if [ -n "$missing" ]; then
  install="apt-get update && apt-get install -y --no-install-recommends$missing"
  as_root=
  [ "$(id -u)" = 0 ] || as_root=sudo
  if [ -z "$as_root" ] || command -v sudo >/dev/null 2>&1; then
    echo "Installing$missing" >&2
    log=$(mktemp)
    if ! $as_root env DEBIAN_FRONTEND=noninteractive sh -c "$install" >"$log" 2>&1; then
      tail -n 20 "$log" >&2
      echo "The packages could not be installed. Run this as root, then start again:" >&2
      echo "  $install" >&2
      exit 1
    fi
    rm -f "$log"
  else
    echo "Some packages are missing. Have root run this, then start again:" >&2
    echo "  $install" >&2
    exit 1
  fi
fi

for lock in $locks; do
  folder=$(dirname "$lock")
  if [ ! -e "$folder/node_modules/.package-lock.json" ] || [ "$lock" -nt "$folder/node_modules/.package-lock.json" ]; then
    (cd "$folder" && npm ci --silent --no-audit --no-fund && touch node_modules/.package-lock.json)
  fi
done
