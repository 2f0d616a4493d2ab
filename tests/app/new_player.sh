# For tests that start the program: whatever the one who runs them has stored or keeps in their folders, it finds none of it.
folder=$(mktemp -d)
export SDL_AUDIODRIVER=dummy XDG_DATA_HOME=$folder XDG_CONFIG_HOME=$folder
tests=$PWD/tests
cd "$folder"
