# Under a display: the launcher leads to the controls and into the game, and closing the window then asks first, in sight.
set -eu
program=$1
source tests/app/new_player.sh
touch portable.txt
trap 'kill $(jobs -p) 2> /dev/null || true; rm -r "$folder"' EXIT

"$program" --show-console --window 640x360 > log 2>&1 &
started=$!
window=$(xdotool search --sync --onlyvisible --name "Dravik: Zarned")
xdotool windowfocus --sync "$window"
has_artwork() { [ "$(import -silent -window "$window" -format %k info:)" -gt 100 ]; }  # nothing else has so many colours
wait_until has_artwork

xdotool key Down Down Return Escape
wait_until test -e controls.json
xdotool key Up Up Return
wait_until test -e demonstration_saves

# The question saves the page that is open beneath it, which shows that it has come.
rm -f controls.json
xdotool key Escape
is_in_front() { xwininfo -root -children | grep -m 1 '^ *0x' | grep "$1"; }
xev > /dev/null &
wait_until is_in_front "Event Tester"
/usr/bin/python3 "$tests/app/close_window.py" "$(printf 0x%x "$window")"
wait_until test -e controls.json
wait_until is_in_front "Dravik: Zarned"
sleep 1  # until then it takes no answer: players who race may be pressing something
xdotool key Down Left Return
wait $started
