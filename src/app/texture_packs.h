// The one door by which mods and the port say which texture packs the game is drawn with.
#pragma once

#include "base/mailbox.h"
#include "renderer/textures/pack_set.h"

namespace dravik {

// Any thread may call it, also before the renderer exists. Packs are opened on the caller's thread, so that drawing never waits
// for their files, and are seen from the next display list on.
class TexturePacks {
public:
    // The folders and packages of mods, in load order: a later one wins. Packs whose file or manifest has changed
    // since they were loaded are read anew.
    void set_mod_packs(std::vector<base::Path> packs);

    // The port's own packs, which those of mods win over. Call it again when their manifests were written anew.
    void trigger_texture_pack_update(std::vector<base::Path> own_packs);

    // For the renderer: all packs, the strongest last, if they have changed since it last asked.
    std::optional<Vantor::PackSet> take_change();

private:
    std::mutex mutex;  // of what follows; the renderer does without it
    std::vector<base::Path> own, of_mods;
    Vantor::PackSet opened;
    base::Mailbox<Vantor::PackSet> changes;

    void open();
    void change(std::vector<base::Path>& packs, std::vector<base::Path> wanted);
};

}
