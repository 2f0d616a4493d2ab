// Finer copies of the game's lettering and title. They are made when it first draws them, and kept as texture packs.
#pragma once

#include "base/files.h"
#include "base/mailbox.h"
#include "enhancements/hires/images.h"
#include "enhancements/hires/upscaler.h"

#include <thread>

namespace dravik {

inline constexpr char demonstration_pictures[] = "demonstration_pictures";  // beside the program

class HiresPacks {
public:
    using Register = std::function<void(std::vector<base::Path> packs)>;

    // The demonstration brings its own copies, so that they are there with its first picture.
    explicit HiresPacks(Register register_packs, base::Path demonstration = {});
    ~HiresPacks() { batches.close_and_clear(); }

    // Tells which packs there are and the player wants. Again whenever that may have changed.
    void register_hires_packs() const;

    // Makes copies of what the renderer has seen, in the background.
    void add(const Vantor::WantedImages& images, std::vector<Vantor::SeenTexture> textures);

private:
    struct Batch {
        Vantor::WantedImages images;
        std::vector<Vantor::SeenTexture> textures;
    };

    const Register register_packs;
    const base::Path demonstration;
    base::Mailbox<Batch> batches;
    std::jthread worker;

    void work();
    void make(const Batch& batch) const;
};

}
