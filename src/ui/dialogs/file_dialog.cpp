/*
 * Asks the desktop over D-Bus to let the player choose files, and starts a program that shows a
 * folder. A request is answered twice: the call returns at once with a handle, and the choice
 * follows as a signal, for which ask_desktop_for_files runs a main context of its own until it
 * arrives. The window's name is kept in a static string that own_file_dialogs fills beforehand.
 * Errors of GLib are not passed on, they end as an empty list or false.
 */
#include "ui/dialogs/file_dialog.h"

#include <algorithm>

#include <SDL_syswm.h>
#include <gio/gio.h>

namespace zarnui {

namespace {

constexpr char desktop_name[] = "org.freedesktop.portal.Desktop", desktop_path[] = "/org/freedesktop/portal/desktop";

// Whoever asks takes the answer in a loop of its own, beside whatever else waits for the desktop.
struct Loop {
    GMainContext* const context = g_main_context_new();

    // GLib delivers a signal to the context that was the thread's default when it was subscribed
    // to, so this must stand before the subscription.
    Loop() { g_main_context_push_thread_default(context); }
    ~Loop()
    {
        g_main_context_pop_thread_default(context);
        g_main_context_unref(context);
    }
    Loop(const Loop&) = delete;
};

}

static std::string owner;  // as the desktop names the program's window; empty for one that it can't name

void own_file_dialogs(SDL_Window* window)
{
    SDL_SysWMinfo info;
    // SDL reads the version to learn which layout of the struct the caller was built with, so it
    // must be set before the call.
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    // The window's number in hexadecimal: 255 would give "x11:ff".
    g_autofree char* name = g_strdup_printf("x11:%lx", info.info.x11.window);
    owner = name;
}

static GDBusConnection* connect_to_desktop()
{
    GDBusConnection* const bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (bus) g_dbus_connection_set_exit_on_close(bus, false);  // the program outlives the desktop's session
    return bus;
}

static GVariant* call_desktop(GDBusConnection* bus, const char* interface, const char* method, GVariant* arguments)
{
    // Takes over a floating argument, and gives back a reply that the caller must release, or null
    // after an error. -1 stands for the default time limit.
    return g_dbus_connection_call_sync(bus, desktop_name, desktop_path, interface, method, arguments, nullptr,
                                       G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
}

bool desktop_has_file_dialog()
{
    g_autoptr(GDBusConnection) bus = connect_to_desktop();
    if (!bus) return false;
    g_autoptr(GVariant) version = call_desktop(bus, "org.freedesktop.DBus.Properties", "Get",
                                               g_variant_new("(ss)", "org.freedesktop.portal.FileChooser", "version"));
    // Any reply will do, its value is not looked at: only a desktop with this interface can tell
    // its version.
    return version != nullptr;
}

static std::vector<base::Path> read_answer(GVariant* answer)
{
    std::vector<base::Path> paths;
    g_autoptr(GVariant) results = g_variant_get_child_value(answer, 1);
    g_autofree const char** files = nullptr;
    // Without "uris" the pointer stays null and the loop below is skipped. The array is ours to
    // free, but its strings belong to results, which therefore has to outlive it.
    g_variant_lookup(results, "uris", "^a&s", &files);
    for (const char** file = files; file && *file; ++file)
        if (g_autofree char* path = g_filename_from_uri(*file, nullptr, nullptr)) paths.emplace_back(path);
    return paths;
}

std::vector<base::Path> ask_desktop_for_files(FileChoice choice)
{
    const Loop loop;
    g_autoptr(GDBusConnection) bus = connect_to_desktop();
    if (!bus) return {};

    // The answer is a signal of an object that the desktop names after who asks and a word of theirs.
    const std::string word = "files" + std::to_string(g_random_int());
    // The name begins with a colon, which is left out, and dots can't stand in an object's path:
    // ":1.42" becomes "1_42".
    std::string sender = g_dbus_connection_get_unique_name(bus) + 1;
    std::ranges::replace(sender, '.', '_');
    const std::string request = std::string(desktop_path) + "/request/" + sender + "/" + word;
    // The signal's arguments are only lent for the call, so a reference is taken, which
    // ask_desktop_for_files releases at its end.
    const auto keep_answer = [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* answer,
                                gpointer place) { *static_cast<GVariant**>(place) = g_variant_ref(answer); };
    GVariant* answer = nullptr;
    // Subscribed before the dialog is asked for, as a quick answer could otherwise be missed.
    const guint listener =
        g_dbus_connection_signal_subscribe(bus, desktop_name, "org.freedesktop.portal.Request", "Response", request.c_str(),
                                           nullptr, G_DBUS_SIGNAL_FLAGS_NONE, keep_answer, &answer, nullptr);
    g_autoptr(GVariant) dialog =
        call_desktop(bus, "org.freedesktop.portal.FileChooser", "OpenFile",
                     g_variant_new_parsed("(%s, 'Open File', {'handle_token': <%s>, 'multiple': <%b>})", owner.c_str(),
                                          word.c_str(), gboolean(choice == FileChoice::Several)));
    while (dialog && !answer) g_main_context_iteration(loop.context, true);
    // The listener holds the address of a local variable, so it has to go before the function
    // returns.
    g_dbus_connection_signal_unsubscribe(bus, listener);
    if (!answer) return {};
    g_autoptr(GVariant) taken = answer;
    return read_answer(taken);
}

bool show_folder(const base::Path& folder)
{
    std::error_code ignored;
    std::string program = "xdg-open", path = std::filesystem::absolute(folder, ignored);  // which can't be taken for an option
    char* arguments[] = {program.data(), path.data(), nullptr};
    const auto flags = GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDOUT_TO_DEV_NULL | G_SPAWN_STDERR_TO_DEV_NULL);
    // The path is passed as one argument without a shell, so blanks in it need no quotes. Success
    // takes both: the program could be started, and it ended with 0.
    int status = 0;
    return g_spawn_sync(nullptr, arguments, nullptr, flags, nullptr, nullptr, nullptr, nullptr, &status, nullptr) &&
           status == 0;
}

}
