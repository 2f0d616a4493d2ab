# Under a display: the program boots the demonstration cartridge and shows what a player expects.
set -eu
program=$1
source tests/app/new_player.sh
expected=$tests/app/picture.png

# Its finer copies come some time later.
mkdir DravikZarned
echo '{"hires_font": "Off", "hires_title": "Original"}' > DravikZarned/graphics.json

"$program" --boot --show-console --window 640x480 &
started=$!
trap 'kill $started; wait $started; rm -r "$folder"' EXIT

# The text on it changes its colour all the time.
most_different_pixels=$((640 * 480 / 50))
for try in $(seq 100); do
    sleep 0.2
    xwininfo -name "Dravik: Zarned" > /dev/null 2>&1 || continue  # else import would wait for a click
    import -silent -window "Dravik: Zarned" "$folder/shown.png"
    different=$(compare -metric AE -fuzz 3% "$expected" "$folder/shown.png" null: 2>&1) || true
    echo "$different pixels are different"
    [[ $different =~ ^[0-9]+$ && $different -lt $most_different_pixels ]] && exit
done
exit 1
