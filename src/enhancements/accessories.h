// A controller of the console has one slot. The port's can hold a controller pak and rumble all the same.
#pragma once

namespace dravik {

void rumble_beside_paks();

}
