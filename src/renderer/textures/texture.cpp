#include "renderer/textures/texture.h"

#include <atomic>

namespace Vantor {

u64 nextTextureId()
{
    static std::atomic<u64> last = 0;
    return ++last;
}

}
