# Under a display: the program's window has the size that was asked for, and closing it ends the program with 0.
set -eu
program=$1
source tests/app/new_player.sh
# It closes SDL's messages, where they would wait for a player.
mkdir bin
printf '#!/bin/sh\necho 4.0\n' > bin/zenity
chmod +x bin/zenity
PATH=$PWD/bin:$PATH
expect_failure() {
    status=0
    output=$(env "$1" timeout 60 "$program" 2>&1) || status=$?
    [ $status = 1 ] && grep "$2" <<< "$output"
}

"$program" --show-console --window 640x480 &
started=$!
trap 'kill $started 2> /dev/null || true; rm -r "$XDG_DATA_HOME"' EXIT
wait_until xwininfo -name "Dravik: Zarned"
window=$(xwininfo -name "Dravik: Zarned")
grep "Width: 640" <<< "$window"
grep "Height: 480" <<< "$window"
has_icon() { xprop -name "Dravik: Zarned" _NET_WM_ICON | grep "Icon (128 x 128)"; }
wait_until has_icon
expect_failure PLAYER=impatient "The game is already running"
/usr/bin/python3 "$tests/app/close_window.py" "$(grep -o '0x[0-9a-f]*' <<< "$window" | head -1)"
wait $started

# What a PC may lack is told, and never an abort.
DISPLAY= WAYLAND_DISPLAY= expect_failure -uSDL_VIDEODRIVER "Failed to initialize SDL2"

# The message is shown by a copy of the process, where a sanitizer may wait for ever for a lock of another thread.
ldd "$program" | grep -q 'lib[at]san' || expect_failure SDL_AUDIODRIVER=none "No audio device could be found"
