// Tells the program which cartridge to expect: writes the name and the hash of an image into a header.
// The image itself, big-endian, can be kept beside the program, which finds it there.

#include "base/errors.h"
#include "runtime/archives.h"
#include "runtime/games.h"
#include "runtime/image.h"

#include <fstream>

static std::string read_image(const base::Path& path)
{
    std::string image;
    zarn::find_images(base::read_file(path).value_or(""), [&](std::string found) {
        image = std::move(found);
        return true;
    });
    if (!zarn::is_image(image)) base::fail("%s holds no cartridge image\n", path.c_str());
    zarn::make_big_endian(image);
    return image;
}

int main(int count, char** arguments)
{
    const std::string image = read_image(arguments[1]);
    std::ofstream header(arguments[2]);
    header << "namespace expected_cartridge {\nconstexpr char name[] = {";
    for (const char letter : zarn::internal_name(image)) header << int(letter) << ", ";
    header << "0};\nconstexpr unsigned long hash = " << zarn::hash(image) << "u;\n}\n";
    if (!header.flush()) base::fail("Can't write %s\n", arguments[2]);
    if (count > 3 && !base::write_file_safely(arguments[3], image)) base::fail("Can't write %s\n", arguments[3]);
}
