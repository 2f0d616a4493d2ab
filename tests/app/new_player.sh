# For tests that start the program: whatever the one who runs them has stored or keeps in their folders, it finds none of it.
folder=$(mktemp -d)
export SDL_AUDIODRIVER=dummy XDG_DATA_HOME=$folder XDG_CONFIG_HOME=$folder
tests=$PWD/tests
cd "$folder"

# However busy the PC is. What the program has said until then tells why it never came.
wait_until() {
    for try in $(seq 1200); do
        "$@" > /dev/null 2>&1 && return
        sleep 0.1
    done
    echo "never: $*"
    test ! -e log || cat log
    exit 1
}
