#!/usr/bin/env bash
# Runs a program on a screen of its own. The server chooses its number itself, so that many can start at once, and stays ready
# between two of the program's windows. Tests may change its keyboard, and are told by OWN_DISPLAY that it is nobody else's.
# What they start speaks the same language everywhere.
set -eu
exec {server}< <(exec Xvfb -displayfd 1 -screen 0 1280x1024x24 -nolisten tcp -noreset -fp built-ins 2> /dev/null)
pid=$!
trap 'kill $pid; wait $pid || true' EXIT
read -r number <&"$server"
DISPLAY=:$number SDL_VIDEODRIVER=x11 OWN_DISPLAY=yes LC_ALL=C.UTF-8 "$@"
