// A player's data folder, and mods to put there.
#pragma once

#include "base/folders.h"
#include "base/save_writer.h"
#include "mods/mod_context.h"
#include "tests/folder.h"
#include "tests/output_of.h"

#include <fstream>

#include <gmock/gmock.h>

using Files = std::map<std::string, std::string>;
using Texts = std::vector<std::string>;

// Further members win over those before them.
inline std::string manifest_of(const std::string& id, const std::string& members = "")
{
    return R"({"game_id": "dravik", "id": ")" + id + R"(", "display_name": "Mod )" + id +
           R"(", "version": "1.2.3", "authors": [], "minimum_zarn_version": "0.1.0")" + (members.empty() ? "" : ", ") +
           members + "}";
}

class ModFolder {
    const TestFolder folder;

public:
    const base::Path data = folder.path / "data", mods = data / "mods", downloads = folder.path / "downloads";

    ModFolder()
    {
        base::data_folder = data;
        create_directories(mods);
        create_directories(downloads);
    }
    ~ModFolder() { base::finish_saving(std::chrono::seconds(10)); }

    static void write(const base::Path& place, const Files& files)
    {
        for (const auto& [name, content] : files) {
            create_directories((place / name).parent_path());
            std::ofstream(place / name) << content;
        }
    }

    // The bytes of a zip file.
    static std::string zipped(const Files& files)
    {
        const TestFolder content;
        write(content.path, files);
        output_of("cd " + content.path.string() + " && find * -type f | sort | zip -q -@ .zip");
        return base::read_file(content.path / ".zip").value();
    }

    void add_mod(const std::string& id, const std::string& members = "", Files files = {}) const
    {
        files["mod.json"] = manifest_of(id, members);
        write(mods / id, files);
    }

    // As the next start of the program finds them.
    static std::unique_ptr<zarn::mods::ModContext> start()
    {
        EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
        auto context = std::make_unique<zarn::mods::ModContext>(std::set<std::string>{"dravik", "other"});
        context->scan_mods();
        return context;
    }
};
