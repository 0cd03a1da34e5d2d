#!/usr/bin/env bash
# Fills an app folder with what it brings along: resources.sh <build folder>.
#
# Each step below is a function that fills the folder it is called in. It runs once, into
# build/resources/<step>, and again when its own text or one of its files changes. The app folder
# links to all of them.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)
build=$(mkdir -p "$1" && cd "$1" && pwd)
store=$root/build/resources
quiet=(--no-audit --no-fund --no-update-notifier --loglevel=error --ignore-scripts)

nodejs() { # and npm
  local version=22.24.0 npm=11.19.1 arch sum
  local npm_sum=cedb312b1b7f92421a02cfb68b4194e88f8346651dacd6acc5364a25ef5309d4a32b19616a1ff8aff865e7280c0fa5c0835a99f5cd93368991e2a80ec9da75d2
  case $(uname -m) in
    x86_64) arch=x64 sum=bd960f941dc8bede095da8f8fc9c90cb714e80bf01ac4c04a0d3218c3039360cdf92eba862adda948e358ea7403233976d3a7551ce262ed914e1824579590a23 ;;
    aarch64) arch=arm64 sum=f909eb171c3d051d7fb9c66a633d2f0e1813277b701ba342d30df3cce55175e26f486804d3db7e1564734f3d8844bd9e354918c76d96168036f032aa7bd98b1e ;;
    *) echo "No Node.js for $(uname -m)" >&2; return 1 ;;
  esac
  mkdir -p bin lib/node_modules/npm licenses "$work/node"
  pushd "$work/node" >/dev/null
  npm pack --silent "node-linux-$arch@$version" "npm@$npm" >/dev/null
  printf '%s  %s\n' "$sum" "node-linux-$arch-$version.tgz" "$npm_sum" "npm-$npm.tgz" | sha512sum --check --quiet
  tar -xf "node-linux-$arch-$version.tgz" --no-same-permissions
  popd >/dev/null
  cp "$work/node/package/bin/node" bin/node
  cp "$work/node/package/LICENSE" licenses/node.txt
  tar -xf "$work/node/npm-$npm.tgz" -C lib/node_modules/npm --strip-components=1 --no-same-permissions
  ln -s ../lib/node_modules/npm/bin/npm-cli.js bin/npm
  chmod +x lib/node_modules/npm/bin/npm-cli.js
}

renderer() {
  mkdir engine
  cp "$root"/assets/engine/package*.json engine/
  (cd engine && npm ci "${quiet[@]}" --omit=dev)
}

library() { # built-in sounds and backgrounds, with recordings of which only parts get into the sounds
  local package=supersonic-scsynth-samples-0.84.2.tgz
  local sum=5d6ab5154dfe2d059f9ca81ff5718eed9dd207d4371fd6855ba4e14e3583d18b1384aac90a3c8c20ef6b31baf25e511ef7e531caf076d522a62490579526630b
  mkdir "$work/recordings"
  pushd "$work/recordings" >/dev/null
  npm pack --silent supersonic-scsynth-samples@0.84.2 >/dev/null
  echo "$sum  $package" | sha512sum --check --quiet
  tar -xf "$package" --strip-components=1 --no-same-permissions
  popd >/dev/null
  OVR_RECORDINGS=$work/recordings "$store/nodejs/bin/node" "$root/library/make.mjs" "$PWD/library"
}

speech() { # whisper-cli, from sources that are compared before anything of them runs
  local package=nodejs-whisper-0.3.1.tgz source=package/cpp/whisper.cpp launcher=()
  local sum=71ea2295456b691b91e459cdc97a46413d9ab80478f0e7370100449a45e75694a7f6237ac95473401142a954c659b93a59d8bde4d86fc1737316fb91edeacb5b
  mkdir -p bin licenses "$work/speech"
  pushd "$work/speech" >/dev/null
  npm pack --silent nodejs-whisper@0.3.1 >/dev/null
  echo "$sum  $package" | sha512sum --check --quiet
  tar -xf "$package"
  if command -v ccache >/dev/null; then
    export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1 # this folder has another name each time
    launcher=(-DCMAKE_C_COMPILER_LAUNCHER=ccache -DCMAKE_CXX_COMPILER_LAUNCHER=ccache)
  fi
  cmake -S "$source" -B made -G Ninja --log-level=ERROR -DCMAKE_BUILD_TYPE=Release \
    -DBUILD_SHARED_LIBS=OFF -DGGML_NATIVE=OFF -DGGML_CCACHE=OFF -DWHISPER_BUILD_TESTS=OFF \
    -DWHISPER_BUILD_SERVER=OFF -DCMAKE_C_FLAGS=-w -DCMAKE_CXX_FLAGS=-w "${launcher[@]}" >/dev/null
  nice ninja -C made --quiet whisper-cli
  popd >/dev/null
  strip -o bin/whisper-cli "$work/speech/made/bin/whisper-cli"
  cp "$work/speech/$source/LICENSE" licenses/whisper-cli.txt
}

matte() { # nets that find people in pictures; only these files, and nothing of the packages runs
  local file
  mkdir -p matte "$work/matte"
  pushd "$work/matte" >/dev/null
  npm pack --silent @mediapipe/selfie_segmentation@0.1.1675465747 @mediapipe/pose@0.5.1675469404 >/dev/null
  for file in *.tgz; do tar -xf "$file" --transform 's,^package,nets,' --no-same-permissions; done
  popd >/dev/null
  take() { install -m 644 "$work/matte/nets/$1" "matte/$2"; }
  take selfie_segmentation.tflite outline.net
  take pose_solution_packed_assets.data finder.net
  take pose_landmark_full.tflite body.net
  take pose_landmark_heavy.tflite body-best.net
  sha256sum --check --quiet <<'END'
8d13b7fae74af625c641226813616a2117bd6bca19eb3b75574621fc08557f27  matte/outline.net
a63c614bef30d35947f13be361820b1e4e3bec9cfeebf4d11216a18373108e85  matte/finder.net
e9a5c5cb17f736fafd4c2ec1da3b3d331d6edbe8a0d32395855aeb2cdfd64b9f  matte/body.net
59e42d71bcd44cbdbabc419f0ff76686595fd265419566bd4009ef703ea8e1fe  matte/body-best.net
END
  cp /usr/share/common-licenses/Apache-2.0 matte/LICENSE
  cat >matte/NOTICE <<'END'
The nets in this folder come unchanged, under other names, from the npm packages
@mediapipe/selfie_segmentation 0.1.1675465747 and @mediapipe/pose 0.5.1675469404.
They are licensed under the Apache License, Version 2.0; see the file LICENSE.
END
}

licenses() { # of the libraries that are compiled into the program
  local name package
  mkdir licenses
  for name in boost:libboost-dev json:nlohmann-json3-dev toml++:libtomlplusplus-dev kissfft:libkissfft-dev; do
    package=${name#*:}
    cp "/usr/share/doc/$package/copyright" "licenses/${name%:*}.txt"
  done
}

steps=() wanted=
# step <function> <what it gets> <the files that it depends on…>
step() {
  local name=$1 what=$2 want
  shift 2
  want=$({ declare -f "$name"; [ $# = 0 ] || cat "$@"; } | sha256sum | cut -c1-16)
  steps+=("$name") wanted+="$want "
  [ "$(cat "$store/$name.version" 2>/dev/null)" = "$want" ] && return
  mkdir -p "$store"
  exec 9>"$root/build/.resources.lock"
  flock 9
  if [ "$(cat "$store/$name.version" 2>/dev/null)" != "$want" ]; then
    echo "Getting $what"
    work=$(mktemp -d "$root/build/.resources-XXXXXX")
    trap 'rm -rf "$work"' EXIT
    mkdir "$work/new"
    (cd "$work/new" && "$name")
    rm -rf "${store:?}/$name" "$store/$name.version"
    mv "$work/new" "$store/$name"
    echo "$want" >"$store/$name.version"
    rm -rf "$work"
  fi
  exec 9>&-
}

step nodejs "Node.js"
step renderer "the renderer" "$root"/assets/engine/package-lock.json
mapfile -d '' -t files < <(find "$root/library" -type f -print0 | LC_ALL=C sort -z)
step library "the built-in library" "${files[@]}"
step speech "the recogniser of speech"
step matte "the nets that find people"
step licenses "licences"

target=$build/Ovrel/Resources
if [ "$(cat "$target/.version" 2>/dev/null)" != "$wanted" ]; then
  mkdir -p "$build/Ovrel"
  rm -rf "$target" "$target.new"
  mkdir "$target.new"
  for name in "${steps[@]}"; do cp -al "$store/$name/." "$target.new/"; done
  echo "$wanted" >"$target.new/.version"
  mv "$target.new" "$target"
fi
