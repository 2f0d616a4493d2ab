// The menus of controls are shown in the front end and over races, so the files of both have their pictures.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

void add_control_pictures(ModelFile& file);

}
