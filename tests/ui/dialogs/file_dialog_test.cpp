#include "ui/dialogs/file_dialog.h"

#include "tests/output_of.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>
#include <thread>

#include <SDL.h>
#include <gio/gio.h>

using namespace zarnui;

// GLib's bus for tests takes it away.
static const std::string display = std::getenv("DISPLAY") ? std::getenv("DISPLAY") : "";

// A desktop on a message bus of its own, which answers at once.
class Desktop : public testing::Test {
    GTestDBus* const bus = g_test_dbus_new(G_TEST_DBUS_NONE);
    GMainLoop* loop = nullptr;
    std::thread thread;

protected:
    inline static std::string asked, owner;
    inline static const char* answer;  // the code of the answer, and what was chosen

    void SetUp() override
    {
        setenv("GIO_USE_VFS", "local", 1);
        g_test_dbus_up(bus);
    }
    void TearDown() override
    {
        if (loop) {
            g_main_loop_quit(loop);
            thread.join();
            g_main_loop_unref(loop);
        }
        g_test_dbus_stop(bus);
        g_object_unref(bus);
    }

    void start()
    {
        std::promise<void> ready;
        thread = std::thread([&] {
            GMainContext* const context = g_main_context_new();
            g_main_context_push_thread_default(context);
            loop = g_main_loop_new(context, false);
            GDBusConnection* const connection = connect();
            ready.set_value();
            g_main_loop_run(loop);
            g_object_unref(connection);
            g_main_context_pop_thread_default(context);
            g_main_context_unref(context);
        });
        ready.get_future().wait();
    }

private:
    GDBusConnection* connect()
    {
        const auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
        GDBusConnection* const connection =
            g_dbus_connection_new_for_address_sync(g_test_dbus_get_bus_address(bus), flags, nullptr, nullptr, nullptr);
        GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(
            "<node><interface name='org.freedesktop.portal.FileChooser'><method name='OpenFile'>"
            "<arg type='s' direction='in'/><arg type='s' direction='in'/><arg type='a{sv}' direction='in'/>"
            "<arg type='o' direction='out'/></method></interface></node>",
            nullptr);
        static constexpr GDBusInterfaceVTable table{open_file, nullptr, nullptr, {}};
        g_dbus_connection_register_object(connection, "/org/freedesktop/portal/desktop", node->interfaces[0], &table, nullptr,
                                          nullptr, nullptr);
        g_dbus_node_info_unref(node);
        g_variant_unref(g_dbus_connection_call_sync(
            connection, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName",
            g_variant_new("(su)", "org.freedesktop.portal.Desktop", 0), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
        return connection;
    }

    static void open_file(GDBusConnection* connection, const char* sender, const char*, const char*, const char*,
                          GVariant* arguments, GDBusMethodInvocation* call, gpointer)
    {
        const char *window = "", *token = "";
        gboolean several = false;
        g_variant_get_child(arguments, 0, "&s", &window);
        owner = window;
        g_autoptr(GVariant) options = g_variant_get_child_value(arguments, 2);
        g_variant_lookup(options, "handle_token", "&s", &token);
        g_variant_lookup(options, "multiple", "b", &several);
        asked = several ? "several" : "one";

        std::string name = sender + 1;
        std::ranges::replace(name, '.', '_');
        const std::string request = "/org/freedesktop/portal/desktop/request/" + name + '/' + token;
        g_dbus_method_invocation_return_value(call, g_variant_new("(o)", request.c_str()));
        g_dbus_connection_emit_signal(connection, sender, request.c_str(), "org.freedesktop.portal.Request", "Response",
                                      g_variant_new_parsed(answer), nullptr);
    }
};

TEST_F(Desktop, LetsThePlayerChooseFiles)
{
    using Paths = std::vector<base::Path>;
    EXPECT_EQ(ask_desktop_for_files(FileChoice::One), Paths()) << "nobody there to ask";
    start();
    const struct {
        FileChoice choice;
        const char* answer;
        Paths paths;
    } choices[] = {
        {FileChoice::One, "(@u 0, {'uris': <['file:///a/b%20%C3%BC.z64']>})", {"/a/b ü.z64"}},
        {FileChoice::Several, "(@u 0, {'uris': <['file:///a', 'http://host/b', 'file:///c']>})", {"/a", "/c"}},
        {FileChoice::One, "(@u 1, @a{sv} {})", {}},
    };
    for (const auto& choice : choices) {
        answer = choice.answer;
        EXPECT_EQ(ask_desktop_for_files(choice.choice), choice.paths);
        EXPECT_EQ(asked, choice.choice == FileChoice::One ? "one" : "several");
    }
}

TEST_F(Desktop, KeepsTheDialogAboveTheWindow)
{
    if (display.empty()) GTEST_SKIP() << "there is no display";
    setenv("DISPLAY", display.c_str(), 1);
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    own_file_dialogs(SDL_CreateWindow("The owner", 0, 0, 320, 200, 0));
    unsigned long id = 0;
    output_of("xdotool search --sync --name 'The owner'") >> id;
    start();
    answer = "(@u 1, @a{sv} {})";
    ask_desktop_for_files(FileChoice::One);
    EXPECT_EQ(owner, "x11:" + (std::ostringstream() << std::hex << id).str());
    SDL_Quit();
}
