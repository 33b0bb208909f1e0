#include "platform/system/shell.hpp"
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>
#include "base/core/env_flags.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/urls.hpp"
#include "platform/system/journal.hpp"
#include "platform/system/linux/descriptor_watch.hpp"
#include "platform/system/linux/spawn.hpp"
#include "platform/system/runtime_privilege.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

// Where the desktop can't open something it says so at once. Some browsers keep the helper running as long as they are
// open, so after this time nothing can be wrong any more.
constexpr Duration failure_known_after = 1s;

Result<> open_on_desktop(const std::string& target) {
    const ProcessHandle helper = TRY(spawn({.path = "xdg-open", .arguments = {target}}, {}, Session::own));
    if (!helper.wait(Scope().within(failure_known_after))) {
        reap_when_ended(helper);
        return {};
    }
    if (const int code = reap(helper)) return fail("xdg-open ended with code " + std::to_string(code));
    return {};
}

// What a program needs to show windows on this user's display, which the change of rights would take from it.
std::vector<std::string> display_variables() {
    std::vector<std::string> variables;
    for (const char* name : {"DISPLAY", "XAUTHORITY", "WAYLAND_DISPLAY", "LANG", "LC_ALL"})
        if (auto value = env(name)) variables.push_back(std::string(name) + "=" + *value);
    return variables;
}

}

Result<> open_url(std::string_view url) {
    const auto parsed = Url::parse(url);
    if (!parsed || (parsed->scheme != "http" && parsed->scheme != "https" && parsed->scheme != "mailto"))
        return fail("unsupported_url");
    journal::write("open_url", Json::object({{"target", url}}));
    return journal::active() ? Result<>() : open_on_desktop(std::string(url));
}

Result<> open_folder(const fs::path& folder) {
    std::error_code error;
    const fs::path path = fs::canonical(folder, error);
    if (error || !fs::is_directory(path, error)) return fail("not_found");
    journal::write("open_folder", Json::object({{"target", path.string()}}));
    return journal::active() ? Result<>() : open_on_desktop(path.string());
}

std::string file_url(const fs::path& path) {
    std::string text = "file://";
    for (const auto& part : path.relative_path()) text += "/" + encode_segment(part.native());
    return text;
}

Result<> show_file(const fs::path& file) {
    std::error_code error;
    const fs::path path = fs::canonical(file, error);
    if (error || !fs::is_regular_file(path, error)) return fail("not_found");
    journal::write("show_file", Json::object({{"target", path.string()}}));
    if (journal::active()) return {};
    constexpr const char* manager = "org.freedesktop.FileManager1";
    const auto shown = run_program(
        Scope().within(failure_known_after),
        {.path = "gdbus",
         .arguments = {"call", "--session", "--dest", manager, "--object-path", "/org/freedesktop/FileManager1",
                       "--method", std::string(manager) + ".ShowItems", "['" + file_url(path) + "']", "''"}});
    return shown && shown->exit_code == 0 ? Result<>() : open_folder(path.parent_path());
}

Result<> start_elevated(const Scope& scope, const Program& program) {
    journal::write("start_elevated",
                   Json::object({{"program", program.path.string()}, {"arguments", program.arguments}}));
    if (journal::active()) return {};
    if (read_process_elevation().value_or(false)) {
        TRY(start_detached(program));
        return {};
    }

    const fs::path path = program_to_start(program);  // the change of rights changes the folder too

    // The shell in between says when the user has agreed, and gives way to the program.
    Program helper{.path = "pkexec", .arguments = {"env"}, .folder = program.folder};
    auto& arguments = helper.arguments;
    std::ranges::move(display_variables(), std::back_inserter(arguments));
    for (const auto& [name, value] : program.environment) arguments.push_back(name + "=" + value);
    arguments.insert(arguments.end(), {"sh", "-c", "echo started; exec \"$0\" \"$@\" >/dev/null", path.string()});
    arguments.insert(arguments.end(), program.arguments.begin(), program.arguments.end());

    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) return file_failure();
    const OpenFile answer(ends[0]);
    std::optional<OpenFile> childs_end(ends[1]);
    const ProcessHandle started = TRY(spawn(helper, {.output = ends[1]}, Session::own));
    reap_when_ended(started);
    childs_end.reset();

    pollfd waited{answer.descriptor(), POLLIN, 0};
    if (auto decided = wait_ready(scope, {&waited, 1}); !decided) {
        static_cast<void>(started.end());  // the question goes with it
        return decided;
    }
    char first = 0;
    return ::read(answer.descriptor(), &first, 1) == 1 ? Result<>() : fail("refused");
}

}
