#!/bin/sh
# Installs what is missing of packages.txt, and of the packages that are named: install.sh [PACKAGE ...]
# Says nothing and is quick when all is there.
set -eu
cd "$(dirname "$0")/.."

missing=
for package in $(sed 's/#.*//' setup/packages.txt) "$@"; do
  case $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null || true) in
    installed) ;;
    *) command -v "$package" >/dev/null || missing="$missing $package" ;; # some programs come from elsewhere
  esac
done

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
