#!/usr/bin/env bash
# ./run.sh [document]: installs what is missing, builds, and starts the program.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
document=()
[ $# -gt 0 ] && document=("$(realpath -m -- "$1")")
cd "$here"
. tools/prepare.sh
build kova
# The examples belong to the checkout: the program opens the copy that it puts into the user's folder.
[[ ${document-} != "$here"/examples/* ]] || document=("$here/build/release/program/files/examples/${document##*/}")

if [ -z "${DISPLAY-}${WAYLAND_DISPLAY-}${QT_QPA_PLATFORM-}" ]; then
    # A screen of its own that can be looked at from this machine only, with a password made for this run.
    need tigervnc-standalone-server tigervnc-tools openbox
    screen=$(mktemp -d) servers=()
    trap 'kill "${servers[@]}" 2>/dev/null || true; rm -rf "$screen"' EXIT
    password=$(head -c 100 /dev/urandom | base64 -w0 | tr -dc 'a-km-z2-9' | head -c 8)
    vncpasswd -f <<<"$password" >"$screen/password"
    mkfifo "$screen/number"
    Xtigervnc -displayfd 9 -localhost -PasswordFile "$screen/password" -geometry 1600x1000 -desktop KOVA++ \
        9>"$screen/number" 2>"$screen/log" &
    servers+=($!)
    read -r number <"$screen/number" || { cat "$screen/log" >&2; exit 1; }
    export DISPLAY=:$number XDG_RUNTIME_DIR=${XDG_RUNTIME_DIR-$screen}
    openbox >>"$screen/log" 2>&1 &    # frames with buttons, to move and close windows
    servers+=($!)
    say "There is no display here, so KOVA++ runs on a virtual one. Look at it with a VNC viewer on this machine:"
    say "    vncviewer localhost:$number        (port $((5900 + number)), password $password)"
    say "From elsewhere, first: ssh -L $((5900 + number)):localhost:$((5900 + number)) $(hostname)"
fi
build/release/program/kova "${document[@]}"
