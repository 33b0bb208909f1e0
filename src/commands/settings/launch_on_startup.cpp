/*
 * Reads and changes the desktop's autostart entry for this program. Both commands first resolve
 * the path of the running executable and then work with the entry through the platform's autostart
 * functions. The setter writes or removes the entry and reads it back with the same check that the
 * getter uses, so its answer was seen in the system and not merely asked for.
 */
#include "commands/settings/launch_on_startup.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/autostart.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;

template <class T>
Result<T> or_code(std::string_view code, Result<T> result) {
    // The code comes first and the platform's text after a colon, as in
    // "login_startup_read_failed:" and then the reason, so callers can match the beginning.
    if (!result) return fail(fmt::format("{}:{}", code, result.error().text()));
    return result;
}

Result<fs::path> own_executable() {
    auto path = executable_path();
    if (!path) return fail("login_startup_executable_unavailable");
    return *std::move(path);
}

// Without the script that started it, it would have no service beside it (scripts/with-service).
std::vector<fs::path> started_as_now(const fs::path& executable) {
    // An unset variable gives an empty path, which is not absolute, so the executable is then
    // registered alone.
    const fs::path starter = env_or("TARNIVEL_STARTED_BY", "");
    return starter.is_absolute() ? std::vector{starter, executable} : std::vector{executable};
}

}

Result<bool> launches_on_startup(const fs::path& executable) {
    const auto program = TRY(or_code("login_startup_read_failed", autostart_program(app_identifier)));
    std::error_code missing;
    // No entry means false. The comparison is of the files behind the paths, so a symbolic link to
    // the executable matches too, and an entry whose program is gone gives false and does not
    // throw.
    return program && fs::equivalent(*program, executable, missing);
}

Result<bool> set_launch_on_startup(const std::string& title, const fs::path& executable, bool enabled) {
    // Only switching on needs a valid path; switching off goes ahead without this check.
    if (enabled && (!executable.is_absolute() || !is_utf8(executable.string())))
        return fail("login_startup_invalid_executable");
    TRY(or_code("login_startup_write_failed", enabled ? add_autostart(app_identifier, title, started_as_now(executable))
                                                      : remove_autostart(app_identifier)));
    if (TRY(launches_on_startup(executable)) != enabled) return fail("login_startup_save_unconfirmed");
    return enabled;
}

void add_launch_on_startup_commands(CommandRegistry& registry) {
    registry.add("settings_get_launch_on_startup",
                 [](CommandCall&) -> Result<Json> { return TRY(launches_on_startup(TRY(own_executable()))); });
    registry.add("settings_set_launch_on_startup", [](CommandCall& call) -> Result<Json> {
        return TRY(
            set_launch_on_startup(call.application.options().name, TRY(own_executable()), *call["enabled"].as_bool()));
    });
}

}
