# Under a display: the program boots the demonstration cartridge and shows what a player expects.
set -eu
program=$1
source tests/app/new_player.sh
expected=$tests/app/picture.png

# Its finer copies come some time later.
mkdir DravikZarned
echo '{"hires_font": "Off", "hires_title": "Original", "msaa_option": "MSAA4X"}' > DravikZarned/graphics.json

"$program" --boot --show-console --window 640x480 &
started=$!
trap 'kill $started; wait $started; rm -r "$folder"' EXIT

# The text on it changes its colour all the time.
most_different_pixels=$((640 * 480 / 50))
shows_title() {
    import -silent -window "Dravik: Zarned" shown.png
    different=$(compare -metric AE -fuzz 3% "$expected" shown.png null: 2>&1) || true
    different=${different%%[. ]*}  # newer versions tell a share behind it, too
    [[ $different =~ ^[0-9]+$ && $different -lt $most_different_pixels ]]
}
wait_until xwininfo -name "Dravik: Zarned"  # else import would wait for a click
wait_until shows_title
