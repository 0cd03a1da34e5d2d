#!/usr/bin/env bash
# Opens the editor, or runs one command: run.sh <program> [command …]. Without a display it serves
# the same page and prints its address.
set -euo pipefail
program=$1
shift
if [ $# -eq 0 ] && [ -z "${DISPLAY:-}${WAYLAND_DISPLAY:-}" ]; then
  export OVR_HEADLESS=1
fi
exec "$program" "$@"
