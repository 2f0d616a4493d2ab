# Under a display: the launcher leads to the controls and into the game, and closing the window then asks first.
set -eu
program=$1
source tests/app/new_player.sh
touch portable.txt
trap 'kill $started 2> /dev/null || true; rm -r "$folder"' EXIT

wait_for() {
    for try in $(seq 600); do
        test -e "$1" && return
        sleep 0.1
    done
    echo "$1 was never made"
    cat log
    exit 1
}

"$program" --show-console --window 640x360 > log 2>&1 &
started=$!
window=$(xdotool search --sync --onlyvisible --name "Dravik: Zarned")
xdotool windowfocus --sync "$window"
# The artwork is the only thing with that many colours.
until [ "$(import -silent -window "$window" -format %k info:)" -gt 100 ]; do sleep 0.1; done

xdotool key Down Down Return Escape
wait_for controls.json
xdotool key Up Up Return
wait_for demonstration_saves

# The question saves the page that is open beneath it, which shows that it has come.
rm -f controls.json
xdotool key Escape
/usr/bin/python3 "$tests/app/close_window.py" "$(printf 0x%x "$window")"
wait_for controls.json
xdotool key Down Left Return
wait $started
