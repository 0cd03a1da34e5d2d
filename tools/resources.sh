#!/usr/bin/env bash
# Puts Node.js, npm, the renderer and the built-in library into an app folder: resources.sh <build folder>.
# They are made once, into build/resources, and linked from there.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)
build=$(mkdir -p "$1" && cd "$1" && pwd)
node_version=22.24.0
npm_version=11.19.1
store=$root/build/resources
want=$(cat "$root/assets/engine/package-lock.json" "$root/library/make.mjs" "$0" | sha256sum | cut -c1-16)

if [ "$(cat "$store/.version" 2>/dev/null)" != "$want" ]; then
  mkdir -p "$root/build"
  exec 9>"$root/build/.resources.lock"
  flock 9
  if [ "$(cat "$store/.version" 2>/dev/null)" != "$want" ]; then
    echo "Getting Node.js, the renderer and the built-in library"
    case $(uname -m) in x86_64) arch=x64 ;; aarch64) arch=arm64 ;; *) echo "No Node.js for $(uname -m)" >&2; exit 1 ;; esac
    work=$(mktemp -d "$root/build/.resources-XXXXXX")
    trap 'rm -rf "$work"' EXIT
    quiet=(--no-audit --no-fund --no-update-notifier --loglevel=error --ignore-scripts)
    mkdir -p "$work/new/bin" "$work/new/lib/node_modules" "$work/fetch"
    (cd "$work/fetch" && echo '{"private":true}' >package.json &&
      npm install "${quiet[@]}" "node-linux-$arch@$node_version" "npm@$npm_version")
    cp "$work/fetch/node_modules/node-linux-$arch/bin/node" "$work/new/bin/node"
    mv "$work/fetch/node_modules/npm" "$work/new/lib/node_modules/npm"
    ln -s ../lib/node_modules/npm/bin/npm-cli.js "$work/new/bin/npm"
    chmod +x "$work/new/lib/node_modules/npm/bin/npm-cli.js"
    mkdir "$work/new/engine"
    cp "$root"/assets/engine/package*.json "$work/new/engine/"
    (cd "$work/new/engine" && npm ci "${quiet[@]}" --omit=dev)
    "$work/new/bin/node" "$root/library/make.mjs" "$work/new/library"
    echo "$want" >"$work/new/.version"
    rm -rf "$store"
    mv "$work/new" "$store"
  fi
fi

target=$build/Ovrel/Resources
if [ "$(cat "$target/.version" 2>/dev/null)" != "$want" ]; then
  mkdir -p "$build/Ovrel"
  rm -rf "$target" "$target.new"
  cp -al "$store" "$target.new"
  mv "$target.new" "$target"
fi
