#include "renderer/textures/texture.h"

#include <atomic>

namespace Vantor {

uint64_t nextTextureId()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

}
