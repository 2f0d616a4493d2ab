#include "ui/dialogs/file_dialog.h"

#include <libportal/portal.h>

namespace zarnui {

namespace {

// Whoever asks takes the answer in a loop of its own, beside whatever else waits for the desktop.
struct Loop {
    GMainContext* const context = g_main_context_new();

    Loop() { g_main_context_push_thread_default(context); }
    ~Loop()
    {
        g_main_context_pop_thread_default(context);
        g_main_context_unref(context);
    }
    Loop(const Loop&) = delete;
};

}

static std::vector<base::Path> read_answer(GVariant* answer)
{
    std::vector<base::Path> paths;
    g_autofree const char** files = nullptr;
    g_variant_lookup(answer, "uris", "^a&s", &files);
    for (const char** file = files; file && *file; ++file)
        if (g_autofree char* path = g_filename_from_uri(*file, nullptr, nullptr)) paths.emplace_back(path);
    return paths;
}

bool desktop_has_file_dialog()
{
    g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return false;
    g_dbus_connection_set_exit_on_close(bus, false);
    g_autoptr(GVariant) version = g_dbus_connection_call_sync(
        bus, "org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", "org.freedesktop.DBus.Properties", "Get",
        g_variant_new("(ss)", "org.freedesktop.portal.FileChooser", "version"), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr,
        nullptr);
    return version != nullptr;
}

std::vector<base::Path> ask_desktop_for_files(FileChoice choice)
{
    const Loop loop;
    g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return {};
    g_dbus_connection_set_exit_on_close(bus, false);  // the program outlives the desktop's session

    g_autoptr(XdpPortal) portal = xdp_portal_new();
    GAsyncResult* result = nullptr;
    const auto keep_result = [](GObject*, GAsyncResult* given, gpointer place) {
        *static_cast<GAsyncResult**>(place) = G_ASYNC_RESULT(g_object_ref(given));
    };
    const auto flags = choice == FileChoice::Several ? XDP_OPEN_FILE_FLAG_MULTIPLE : XDP_OPEN_FILE_FLAG_NONE;
    xdp_portal_open_file(portal, nullptr, "Open File", nullptr, nullptr, nullptr, flags, nullptr, keep_result, &result);
    while (!result) g_main_context_iteration(loop.context, true);

    g_autoptr(GVariant) answer = xdp_portal_open_file_finish(portal, result, nullptr);
    g_object_unref(result);
    return answer ? read_answer(answer) : std::vector<base::Path>();
}

bool show_folder(const base::Path& folder)
{
    std::error_code ignored;
    std::string program = "xdg-open", path = std::filesystem::absolute(folder, ignored);  // which can't be taken for an option
    char* arguments[] = {program.data(), path.data(), nullptr};
    const auto flags = GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDOUT_TO_DEV_NULL | G_SPAWN_STDERR_TO_DEV_NULL);
    int status = 0;
    return g_spawn_sync(nullptr, arguments, nullptr, flags, nullptr, nullptr, nullptr, nullptr, &status, nullptr) &&
           status == 0;
}

}
