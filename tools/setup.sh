#!/usr/bin/env bash
# Installs the Debian packages that Ovrel needs and that are missing. Quick when nothing is.
set -euo pipefail
here=$(dirname "$0")
mapfile -t wanted < <(grep -v '^#' "$here/packages.txt")
installed=$(dpkg-query -W -f '${db:Status-Status} ${Package}\n' "${wanted[@]}" 2>/dev/null |
  sed -n 's/^installed //p' || true)
missing=()
for package in "${wanted[@]}"; do
  # Node.js and npm may come from elsewhere than Debian.
  case $package in nodejs) command -v node >/dev/null && continue ;; npm) command -v npm >/dev/null && continue ;; esac
  grep -qxF "$package" <<<"$installed" || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0
root=()
if [ "$(id -u)" != 0 ]; then
  root=(sudo)
  if ! command -v sudo >/dev/null; then
    echo "Ovrel needs packages that only root can install, and there is no sudo here." >&2
    echo "Run this as root (su -), then try again:" >&2
    echo "  apt-get update && apt-get install --no-install-recommends ${missing[*]}" >&2
    exit 1
  fi
  echo "Debian packages are missing. sudo may ask for your password to install them."
fi
echo "Installing ${missing[*]}"
echo "This takes a few minutes the first time."
export DEBIAN_FRONTEND=noninteractive
"${root[@]}" apt-get update -qq
"${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
