/*
 * Runs a private dbus-daemon and answers on it under the name org.freedesktop.login1, so that code
 * which looks for the system bus meets a log-in service the test controls. ScriptedLogin passes
 * its calls on to Bus, which emits the signals from the test's thread. A second thread owns the
 * connection and a main loop, and answers property reads there from two atomic flags that both
 * threads share.
 */
#include "support/login/scripted_login.hpp"
#include <gio/gio.h>
#include <atomic>
#include <future>
#include <thread>
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

class ScriptedLogin::Bus {
public:
    // The order is fixed: serve() reads the address from the environment, so the variable must be
    // set before the thread starts. The wait ends in a callback of the running loop, so bus_ and
    // loop_ are set by then, and a quit from the destructor can't come before the loop runs.
    Bus() {
        // It tells once it listens.
        const std::string line = daemon_.read_output(Scope().within(patience)).value();
        address_.emplace("DBUS_SYSTEM_BUS_ADDRESS", std::string(trim(line)));
        thread_ = std::thread([this] { serve(); });
        ready_.get_future().wait();
    }
    // The join has to end before the members go, as serve() still uses them to give back the name
    // and the connection.
    ~Bus() {
        ::g_main_loop_quit(loop_);
        thread_.join();
    }

    void sleep(bool asleep) {
        tell("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep",
             ::g_variant_new("(b)", asleep));
    }
    // The flags change before the signal goes out, so a listener that reads them on hearing it
    // gets the new values.
    void set(bool is_active, bool is_locked) {
        active_ = is_active;
        locked_ = is_locked;
        // As the real one does, by the session's own path and without the values
        tell("/org/freedesktop/login1/session/_37", "org.freedesktop.DBus.Properties", "PropertiesChanged",
             ::g_variant_new_parsed("('org.freedesktop.login1.Session', @a{sv} {}, ['Active', 'LockedHint'])"));
    }

private:
    // Without a destination the signal reaches every subscriber. The emit call takes over the
    // floating arguments, so callers don't release them.
    void tell(const char* path, const char* interface, const char* signal, GVariant* arguments) {
        ::g_dbus_connection_emit_signal(bus_, nullptr, path, interface, signal, arguments, nullptr);
    }

    void serve() {
        // The context becomes the thread's default before anything is registered, which makes
        // GDBus deliver the callbacks below on this thread's loop.
        GMainContext* const context = ::g_main_context_new();
        ::g_main_context_push_thread_default(context);
        loop_ = ::g_main_loop_new(context, FALSE);
        bus_ = ::g_dbus_connection_new_for_address_sync(
            ::getenv("DBUS_SYSTEM_BUS_ADDRESS"),
            static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                              G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
            nullptr, nullptr, nullptr);
        GDBusNodeInfo* const node = ::g_dbus_node_info_new_for_xml(
            "<node><interface name='org.freedesktop.login1.Session'><property name='Active' type='b' access='read'/>"
            "<property name='LockedHint' type='b' access='read'/>"
            "<property name='Id' type='s' access='read'/></interface></node>",
            nullptr);
        const GDBusInterfaceVTable functions{
            .method_call = nullptr,
            .get_property = [](GDBusConnection*, const char*, const char*, const char*, const char* name, GError**,
                               void* self) -> GVariant* {
                const auto& login = *static_cast<Bus*>(self);
                // Fits the path in set(): _37 is the digit 7, escaped for a D-Bus path by its
                // hexadecimal code.
                if (std::string_view(name) == "Id") return ::g_variant_new_string("7");
                return ::g_variant_new_boolean(std::string_view(name) == "Active" ? login.active_ : login.locked_);
            }};
        ::g_dbus_connection_register_object(bus_, "/org/freedesktop/login1/session/auto", node->interfaces[0],
                                            &functions, this, nullptr, nullptr);
        // The name is asked for after the object is registered, so whoever sees the name finds the
        // session too.
        const unsigned owner = ::g_bus_own_name_on_connection(
            bus_, "org.freedesktop.login1", G_BUS_NAME_OWNER_FLAGS_NONE,
            [](GDBusConnection*, const char*, void* self) { static_cast<Bus*>(self)->ready_.set_value(); }, nullptr,
            this, nullptr);
        ::g_main_loop_run(loop_);
        ::g_bus_unown_name(owner);
        ::g_dbus_node_info_unref(node);
        ::g_object_unref(bus_);
        ::g_main_loop_unref(loop_);
        ::g_main_context_pop_thread_default(context);
        ::g_main_context_unref(context);
    }

    // Declared first and so destroyed last, after the thread and the address. With --nofork the
    // daemon stays this very child process.
    ChildProcess daemon_ =
        ChildProcess::start({.path = "dbus-daemon", .arguments = {"--session", "--nofork", "--print-address"}}).value();
    std::optional<Variable> address_;
    std::atomic<bool> active_ = true, locked_ = false;
    GDBusConnection* bus_ = nullptr;
    GMainLoop* loop_ = nullptr;
    std::promise<void> ready_;
    std::thread thread_;
};

ScriptedLogin::ScriptedLogin() : bus_(std::make_unique<Bus>()) {}
ScriptedLogin::~ScriptedLogin() = default;
void ScriptedLogin::sleep(bool asleep) { bus_->sleep(asleep); }
void ScriptedLogin::set(bool is_active, bool is_locked) { bus_->set(is_active, is_locked); }

}
