#!/bin/sh
# Opens the modeller by a double-click on a Mac.
if ! command -v node >/dev/null; then
  echo "The modeller needs Node.js 20 or newer. Install it from https://nodejs.org and start again."
  exit 1
fi
exec node "$(dirname "$0")/scripts/start.mjs" --leave-terminal "$@"
