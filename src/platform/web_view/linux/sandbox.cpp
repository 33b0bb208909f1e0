/*
 * Tests whether web processes can start in a sandbox, and adapts what they find inside.
 * try_sandbox looks for the display's socket file before it lets bwrap make a trial sandbox, and
 * the first failure is its answer. The other two functions deal with the sound server's folder and
 * the accessibility bus; what they set counts for processes started afterwards, so they belong
 * before the first page.
 */
#include "platform/web_view/linux/sandbox.hpp"
#include <gdk/gdk.h>
#include <gio/gio.h>
#include <array>
#include <filesystem>
#include "base/core/env_flags.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/linux/spawn.hpp"
#include "platform/system/linux/x_connection.hpp"
#include "platform/web_view/linux/gobject.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {
// Inside, the display is reached through the file of its socket alone: never over a network, and not when a private or
// tidied temporary folder lacks that file.
Result<> check_display() {
    std::string_view name = gdk_display_get_name(gdk_display_get_default());
    // ":0.0" gives an empty host and display 0, hence the file X0. Without a colon, as in
    // "wayland-0", the whole name becomes the host and the check fails.
    auto colon = name.find(':');
    std::string_view host = name.substr(0, colon);
    std::string_view number = name.substr(colon + 1);
    std::error_code ignored;
    auto socket = fmt::format("/tmp/.X11-unix/X{}", number.substr(0, number.find('.')));
    bool reached = (host.empty() || host == "unix") && std::filesystem::exists(socket, ignored);
    return reached ? Result<>() : fail(fmt::format("no socket file of display {}", name));
}

// Some containers don't allow the namespaces that it is made of.
Result<> check_namespaces() {
    const char* command[] = {"bwrap",  "--ro-bind", "/",     "/",    "--unshare-pid", "--unshare-net",
                             "--proc", "/proc",     "--dev", "/dev", "true",          nullptr};
    auto quiet = GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDOUT_TO_DEV_NULL | G_SPAWN_STDERR_TO_DEV_NULL);
    int status = 0;
    // False when bwrap can't be started at all; the status is 0 only when the command inside also
    // ended well.
    bool ran = g_spawn_sync(nullptr, const_cast<char**>(command), nullptr, quiet, nullptr, nullptr, nullptr, nullptr,
                            &status, nullptr);
    return ran && status == 0 ? Result<>() : fail("bwrap can't make one");
}
}

void share_sound_server(WebKitWebContext* context) {
    constexpr std::string_view prefix = "unix:";
    const std::string server = env_or("PULSE_SERVER", "");
    if (!server.starts_with(prefix)) return;
    const fs::path socket = server.substr(prefix.size()), folder = socket.parent_path();
    std::error_code failed;
    const auto access = fs::status(folder, failed).permissions();
    // One permission bit for group or others is enough: 0700 passes, 0755 doesn't. A folder that
    // can't be examined counts as open too.
    const bool is_open = failed || (access & (fs::perms::group_all | fs::perms::others_all)) != fs::perms::none;
    // These two may be private, but sharing them would show pages everything else that the user
    // keeps there.
    if (is_open || folder == home_folder() || folder == env_or("XDG_RUNTIME_DIR", "")) return;
    // FALSE leaves the folder writable inside.
    webkit_web_context_add_path_to_sandbox(context, folder.c_str(), FALSE);
    // Without the prefix it means the same, and the engine doesn't put the old socket in the way.
    g_setenv("PULSE_SERVER", socket.c_str(), TRUE);
}

void do_without_lost_accessibility_bus() {
    const auto display = XConnection::open();
    if (!display) return;
    const auto atoms = display->atoms(std::array{"AT_SPI_BUS"});
    const Property named(*display, ask_property(*display, display->root(), atoms[0]));
    const std::string address(named.text());
    if (address.empty()) return;
    const auto reached =
        Ref<GIOStream>::take(g_dbus_address_get_stream_sync(address.c_str(), nullptr, nullptr, nullptr));
    // The connection itself is the test, since the root window's property can outlast the socket.
    if (!reached) set_own_variable("AT_SPI_BUS_ADDRESS", "disabled:");
}

Result<> try_sandbox() {
    TRY(check_display());
    return check_namespaces();
}

}
