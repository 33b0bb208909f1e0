#include "platform/system/desktop_session.hpp"
#include <gio/gio.h>
#include <gtest/gtest.h>
#include <future>
#include <thread>
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

// The system's bus with one session on it, whose properties a test sets.
class ScriptedLogin {
public:
    ScriptedLogin() {
        // It tells once it listens.
        const std::string line = daemon_.read_output(Scope().within(10s)).value();
        address_.emplace("DBUS_SYSTEM_BUS_ADDRESS", std::string(trim(line)));
        thread_ = std::thread([this] { serve(); });
        ready_.get_future().wait();
    }
    ~ScriptedLogin() {
        ::g_main_loop_quit(loop_);
        thread_.join();
    }

    std::atomic<bool> active = true, locked = false;

private:
    void serve() {
        GMainContext* const context = ::g_main_context_new();
        ::g_main_context_push_thread_default(context);
        loop_ = ::g_main_loop_new(context, FALSE);
        GDBusConnection* const bus = ::g_dbus_connection_new_for_address_sync(
            ::getenv("DBUS_SYSTEM_BUS_ADDRESS"),
            static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                              G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
            nullptr, nullptr, nullptr);
        GDBusNodeInfo* const node = ::g_dbus_node_info_new_for_xml(
            "<node><interface name='org.freedesktop.login1.Session'><property name='Active' type='b' access='read'/>"
            "<property name='LockedHint' type='b' access='read'/></interface></node>",
            nullptr);
        const GDBusInterfaceVTable functions{
            .method_call = nullptr,
            .get_property = [](GDBusConnection*, const char*, const char*, const char*, const char* name, GError**,
                               void* self) -> GVariant* {
                const auto& login = *static_cast<ScriptedLogin*>(self);
                return ::g_variant_new_boolean(std::string_view(name) == "Active" ? login.active : login.locked);
            }};
        ::g_dbus_connection_register_object(bus, "/org/freedesktop/login1/session/auto", node->interfaces[0],
                                            &functions, this, nullptr, nullptr);
        const unsigned owner = ::g_bus_own_name_on_connection(
            bus, "org.freedesktop.login1", G_BUS_NAME_OWNER_FLAGS_NONE,
            [](GDBusConnection*, const char*, void* self) { static_cast<ScriptedLogin*>(self)->ready_.set_value(); },
            nullptr, this, nullptr);
        ::g_main_loop_run(loop_);
        ::g_bus_unown_name(owner);
        ::g_dbus_node_info_unref(node);
        ::g_object_unref(bus);
        ::g_main_loop_unref(loop_);
        ::g_main_context_pop_thread_default(context);
        ::g_main_context_unref(context);
    }

    ChildProcess daemon_ =
        ChildProcess::start({.path = "dbus-daemon", .arguments = {"--session", "--nofork", "--print-address"}}).value();
    std::optional<test::Variable> address_;
    GMainLoop* loop_ = nullptr;
    std::promise<void> ready_;
    std::thread thread_;
};

TEST(DesktopSession, TellsWhetherTheUserCanSeeIt) {
    const test::Variable nowhere("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    EXPECT_FALSE(desktop_session_status());

    ScriptedLogin login;
    auto status = desktop_session_status();
    ASSERT_TRUE(status);
    EXPECT_TRUE(status->active && !status->locked);
    login.locked = true;
    login.active = false;
    status = desktop_session_status();
    ASSERT_TRUE(status);
    EXPECT_TRUE(!status->active && status->locked);
}

}
}
