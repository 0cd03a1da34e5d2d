#!/usr/bin/env bash
# Runs every test on the app folder of a build: test.sh <build folder>.
set -uo pipefail
cd "$(dirname "$0")/.."
build=$1
export OVR_APP="$PWD/$build/Ovrel/bin/ovrel"
export PATH="$PWD/$build/Ovrel/Resources/bin:$PATH"
failed=0
"$build/ovr-tests" --gtest_brief=1 >"$build/unit-tests.txt" 2>&1 &
units=$!  # they mostly wait for programs that end, so they run beside the others
mapfile -t files < <(find tests -name '*.test.mjs' | sort)
node --test --test-concurrency=4 --test-reporter=dot --test-reporter-destination=stderr \
  --test-reporter=tap --test-reporter-destination="$build/node-tests.tap" "${files[@]}" || failed=1
echo
wait $units || failed=1
cat "$build/unit-tests.txt"
if [ $failed != 0 ]; then grep -B1 -A30 '^ *not ok' "$build/node-tests.tap" | head -n 300; fi
grep -E '^# (tests|pass|fail|cancelled|skipped|duration_ms)' "$build/node-tests.tap"
exit $failed
