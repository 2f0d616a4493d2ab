# Under a display: every default key reaches the running game as its button, and so does a key from the player's file.
set -eu
program=$1
source tests/app/new_player.sh

# The file is cut off, so its backup counts: P is another key for Z.
echo '{"keyboard": {"Z": [{"input_type": 1, "input_id": 20}, {"input_type": 1, "input_id": 19}]}}' > "$folder/controls.json.bak"
head -c 40 "$folder/controls.json.bak" > "$folder/controls.json"
touch "$folder/portable.txt" "$folder/log"
"$program" --boot --show-console --probes --window 320x240 2> log &
started=$!
trap 'kill $started; wait $started; rm -r "$folder"' EXIT

reads() { [ "$(grep -F '[input] p' log | tail -1)" = "[input] p1 buttons $1" ]; }

xdotool windowfocus --sync "$(xdotool search --sync --onlyvisible --name "Dravik: Zarned")"
for pair in q:2000 p:2000 e:0020 r:0010 t:0008 g:0004 f:0002 h:0001 i:0800 k:0400 j:0200 l:0100 Shift_L:4000 space:8000 \
    Return:1000; do
    xdotool keydown "${pair%:*}"
    wait_until reads "${pair#*:}"
    xdotool keyup "${pair%:*}"
    wait_until reads 0000
done
