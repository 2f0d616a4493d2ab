/*
 * Starts the console's memory, builds the cartridge image and writes it to the path in the first
 * argument, then the finer texture packs into the folder in the second.
 */
#include "base/errors.h"
#include "cartridge/image.h"
#include "cartridge/programs/pictures.h"

#include <fstream>

int main(int, char** arguments)
{
    if (!guest::start_memory()) base::fail("No memory for the console");
    const auto image = cartridge::build_image();
    std::ofstream file(arguments[1], std::ios::binary);
    file.write(reinterpret_cast<const char*>(image.data()), std::streamsize(image.size()));
    // Flushing first brings out the errors of writes still in the buffer.
    if (!file.flush()) base::fail("Can't write %s", arguments[1]);
    write_finer_packs(arguments[2]);
}
