#!/usr/bin/env bash
# Code that must not compile. Each line holds a mistake and, behind the bar, the same code without it, which shows that the
# mistake is what the compiler refuses. Called with the compiler and its flags.
set -u
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT

# The compiler reads the headers once for all lines.
printf '#include "%s"\n' game/core/race_rules.h game/text/elements.h game/vehicle/physics/car_body.h > "$folder/headers.h"
"$@" -O1 "$folder/headers.h" || exit 1

compiles() {
    "${@:2}" -O1 -include "$folder/headers.h" -S -o /dev/null -x c++ - 2> "$folder/errors" <<< "namespace game { $1 }"
}

failed=0
while IFS='|' read -r wrong right; do
    if compiles "$wrong" "$@"; then echo "This compiles: $wrong"; failed=1; fi
    if ! compiles "$right" "$@"; then cat "$folder/errors"; failed=1; fi
done << 'END'
struct R { u32 a; u8 b; }; u32 f(Ptr<R> r) { return r->a; }|struct R { u32 a; Small<u8> b; }; u32 f(Ptr<R> r) { return r->a; }
struct R { u32 a; GAP(0x08, 0x0C) };|struct R { u32 a; GAP(0x04, 0x0C) };
s32 f(CarRecord& car) { auto laps = car.laps_done; return laps; }|s32 f(CarRecord& car) { s32 laps = car.laps_done; return laps; }
s32 f() { auto flag = track_mirror_flag; return flag; }|s32 f() { s32 flag = track_mirror_flag; return flag; }
s32 f() { HudElement e{}; return e.x; }|s32 f() { Local<HudElement> e; return e->x; }
void f(CarRecord& car) { car.index = car.speed; }|void f(CarRecord& car) { car.index = truncate(car.speed); }
void f(HudElement& e) { e.update = car_wheel_step; }|extern Routine<UpdateElement> x; void f(HudElement& e) { e.update = x; }
GAME_ROUTINE(0x80000000, void, car_wheel_step)(s32) {}|GAME_ROUTINE(0x80000000, void, car_wheel_step)(CarRecord&) {}
END
exit $failed
