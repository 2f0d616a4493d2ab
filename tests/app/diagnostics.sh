# Under a display: what the diagnostics say of the running game is what other tools find.
set -eu
program=$1
source tests/app/new_player.sh
touch log
VANTOR_FRAME_DUMP=frames "$program" --boot --show-console --window 320x240 --dump-ram ram 0 --dump-dl list 0 \
    --dump-output sound.wav --orvane compare --profile 0 4 --gpu-profile 0 4 --watch 2EB67 >> log 2>&1 &
started=$!
trap 'status=$?; [ $status = 0 ] || { cat log; kill -KILL $started || true; }; rm -r "$folder"' EXIT

wait_until grep 'GPU busy' log
wait_until grep '^\[dl\] wrote' log
wait_until grep '^\[orvane cmp\] task 25: hle wrote' log
wait_until grep '^\[profile\] [0-9]* ticks over' log
has_slots() { [ "$(grep -c '^  pak:' log)" = 6 ]; }
wait_until has_slots
grep -q '^\[gpuprofile\] GPU busy' log
grep -q '^ *[0-9]*: \[id 4 pri 12 .* game::scheduler_thread$' log
grep -q ENDDL list
read_frames() { /usr/bin/python3 "$tests/renderer/tools/frame_dump.py" frames "$1"; }
has_colors() { [ "$(read_frames pixels | tail -c 400000 | od -An -tx1 -w3 -v | sort -u | wc -l)" -gt 500 ]; }
has_draws() { grep -q '^D' <<< "$(read_frames draws)"; }
wait_until has_colors
wait_until has_draws

ulimit -c 0
kill -ABRT $started
wait $started 2> /dev/null || [ $? = 134 ]

/usr/bin/python3 - "$program" << 'END'
import os, re, subprocess, sys, wave
program = sys.argv[1]
assert wave.open("sound.wav").getparams()[:2] == (2, 2)

image = open(os.path.dirname(program) + "/demonstration.z64", "rb").read()
memory = open("ram0.bin", "rb").read()
assert len(memory) == 8 << 20 and any(image[0x2D400:0x2D800]) and memory[0x2C800:0x2CC00] == image[0x2D400:0x2D800]

# The program lies anywhere in memory, but its symbols say where each function begins.
offset, line = re.search(r"#\d+ \w+ dravik::run_program\+0x(\w+) \(.*/(program.cpp:\d+)\)", open("log").read()).groups()
start = re.search(r"(\w+) T _ZN6dravik11run_program", subprocess.check_output(["nm", program], text=True))[1]
assert line in subprocess.check_output(["addr2line", "-ie", program, hex(int(start, 16) + int(offset, 16) - 1)], text=True)
END
