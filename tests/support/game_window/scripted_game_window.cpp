/*
 * Runs the window as a child process, sends it commands as lines on its input and gathers the
 * lines it answers with. A background task, listen(), fills seen_, and wait_for() watches that
 * list, which is how the constructor and show() know that something has really happened.
 */
#include "support/game_window/scripted_game_window.hpp"
#include <algorithm>
#include <fstream>
#include <stdexcept>
#include "support/patience.hpp"

namespace tarnivel::test {

namespace fs = std::filesystem;

ScriptedGameWindow::ScriptedGameWindow(const Bounds& place, std::string display, std::string_view name) {
    const fs::path program = folder_.path() / name;
    std::error_code failed;
    // The program runs under the given name, by which others can find it. A hard link can't cross
    // file systems, so there it is copied.
    fs::create_hard_link(TN_SCRIPTED_GAME_WINDOW, program, failed);
    if (failed) fs::copy_file(TN_SCRIPTED_GAME_WINDOW, program);

    Program start{.path = program};
    for (const int value : {place.x, place.y, place.width, place.height})
        start.arguments.push_back(std::to_string(value));
    if (!display.empty()) start.environment.emplace_back("DISPLAY", std::move(display));
    auto started = ChildProcess::start(start);
    if (!started) throw std::runtime_error(started.error().text());
    process_ = *std::move(started);
    // Has to listen before the wait below, which sees only what listen() has stored.
    tasks_.start("scripted game window", [this](Scope& scope) { listen(scope); });
    if (!wait_for("shown")) throw std::runtime_error("the scripted game's window doesn't appear");
}

ScriptedGameWindow::~ScriptedGameWindow() {
    // The process ends first, which closes its output and lets listen() run out; the task is
    // stopped before the members it uses go.
    static_cast<void>(process_->process().end());
    tasks_.stop_all();
}

void ScriptedGameWindow::move(const Bounds& place) {
    static_cast<void>(process_->write(Scope().within(patience),
                                      fmt::format("{} {} {} {}\n", place.x, place.y, place.width, place.height)));
}

void ScriptedGameWindow::show(int width, int height, std::span<const std::uint8_t> pixels) {
    const fs::path file = folder_.path() / "picture";
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(pixels.data()), static_cast<std::streamsize>(pixels.size()));
    // Counted before the picture is sent: after two earlier pictures it waits for the third
    // "drawn", and an old one can't pass for the new.
    const auto drawn = static_cast<int>(std::ranges::count(*seen_.lock(), "drawn"));
    static_cast<void>(
        process_->write(Scope().within(patience), fmt::format("picture {} {} {}\n", width, height, file.string())));
    if (!wait_for("drawn", drawn + 1)) throw std::runtime_error("the scripted game doesn't show its picture");
}

bool ScriptedGameWindow::wait_for(std::string_view what, int times) const {
    // Counts from the window's start, not from this call: a second "focused" needs times = 2.
    return eventually([&] { return std::ranges::count(*seen_.lock(), what) >= times; });
}

void ScriptedGameWindow::listen(const Scope& scope) {
    std::string text;
    for (;;) {
        const auto more = process_->read_output(scope);
        if (!more || more->empty()) return;
        text += *more;
        // A read may end within a line: "click 10" stays in text until " 20" and its line end
        // arrive.
        for (std::size_t end; (end = text.find('\n')) != std::string::npos; text.erase(0, end + 1))
            seen_.lock()->push_back(text.substr(0, end));
    }
}

}
