// What the player has plugged into the controllers. One of the console has a single slot; the port's can hold a controller pak
// and rumble all the same.
#pragma once

namespace dravik {

void plug_in_accessories();

}
