/*
 * Plays the part of the game's replay API on a ScriptedServer, beside a real process that carries
 * the game's file name. The constructor starts the process and makes a short video; the paths
 * under /replay answer only after open(). Three JSON documents hold the state, which requests
 * change and the test reads under the same mutex. Time moves only when somebody asks for the
 * recording.
 */
#include "support/net/scripted_replay.hpp"
#include <algorithm>
#include <stdexcept>
#include "base/core/atomic_file.hpp"
#include "platform/system/drive_paths.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

namespace {

// Waits for its input, which never comes.
Program game_of(const fs::path& folder, std::int64_t game_id) {
    // A copy of the shell under this name makes the process look like the game to whoever goes by
    // the program's file.
    const fs::path program = folder / "League of Legends.exe";
    fs::copy_file("/bin/sh", program);
    // After the command, sh takes the next argument as $0. The game's id thus stands on the
    // command line without changing what runs.
    return {.path = program, .arguments = {"-c", "read line", fmt::format("-GameID={}", game_id)}};
}

// Two seconds of a test picture, however long a recording is ordered. Throws both when ffmpeg
// can't be run and when it fails.
void make_video(const fs::path& file) {
    const auto made = run_program(Scope().within(patience),
                                  {.path = "ffmpeg",
                                   .arguments = {"-loglevel", "error", "-f", "lavfi", "-i", "testsrc=s=320x180:r=30",
                                                 "-t", "2", "-c:v", "libvpx", "-deadline", "realtime", file.string()}});
    if (!made || made->exit_code != 0) throw std::runtime_error("no video: " + (made ? made->output : ""));
}

}

ScriptedReplay::ScriptedReplay(ScriptedServer& game, std::int64_t game_id)
    : game_(game), process_(ChildProcess::start(game_of(folder_.path(), game_id)).value()) {
    make_video(folder_.path() / "video.webm");
    documents_ = Json::object(
        {{"playback",
          Json::object({{"length", 1800.5}, {"paused", true}, {"seeking", false}, {"speed", 2.0}, {"time", 800.0}})},
         {"render", Json::object({{"cameraAttached", true}, {"fogOfWar", false}, {"interfaceAll", true}})},
         {"recording", Json::object({{"currentTime", 0.0}, {"recording", false}, {"width", 1920}, {"height", 1080}})}});
}

// The handlers keep `this`, so no request for these paths may come once this object is gone. The
// server calls them with its own mutex held, so they must not call back into game_.
void ScriptedReplay::open(std::optional<std::uint32_t> told_process) {
    game_.answer("GET /replay/game", Json::object({{"processID", told_process.value_or(process_.process().pid())}}));
    for (const std::string name : {"playback", "render"}) {
        game_.answer_with("GET /replay/" + name, [this, name](const Json&) { return told(name); });
        game_.answer_with("POST /replay/" + name, [this, name](const Json& change) {
            const std::lock_guard lock(mutex_);
            // Only the members that were sent change: {"paused": false} leaves the time at 800.
            // The answer is the whole document.
            for (const auto& [key, value] : change.members()) documents_.member(name).set(key, value);
            return documents_[name];
        });
    }
    game_.answer_with("POST /replay/recording", [this](const Json& order) { return begin(order); });
    game_.answer_with("GET /replay/recording", [this](const Json&) {
        const std::lock_guard lock(mutex_);
        Json& now = documents_.member("recording");
        if (std::as_const(now)["recording"] == Json(true)) {
            const double end = *std::as_const(now)["endTime"].as_f64();
            // Each look moves the recorder by step_, but not past the end. From 800 to 815 the
            // first look tells 810, still recording, and the second 815, finished. The order has
            // to give endTime as a number.
            const double time = std::min(*std::as_const(now)["currentTime"].as_f64() + step_, end);
            now.set("currentTime", time);
            now.set("recording", time < end);
            documents_.member("playback").set("time", time);
        }
        return now;
    });
}

void ScriptedReplay::film_for_ever() {
    const std::lock_guard lock(mutex_);
    // Without steps, currentTime stays before endTime and the recording goes on.
    step_ = 0;
}

Json ScriptedReplay::told(std::string_view document) const {
    const std::lock_guard lock(mutex_);
    return documents_[document];
}

std::vector<Json> ScriptedReplay::ordered() const {
    const std::lock_guard lock(mutex_);
    return ordered_;
}

// Takes over the order's members first. A start then sets the clock to startTime; any other order
// sets it back to 0.
Json ScriptedReplay::begin(const Json& order) {
    const std::lock_guard lock(mutex_);
    Json& now = documents_.member("recording");
    for (const auto& [key, value] : order.members()) now.set(key, value);
    if (order["recording"] == Json(true)) {
        ordered_.push_back(order);
        now.set("currentTime", order["startTime"]);
        const std::string told_folder(order["path"].as_text().value());
        // The whole video is there as soon as the recording begins. copy_file throws when the file
        // exists, so each recording needs a folder without one.
        fs::copy_file(folder_.path() / "video.webm", native_path(told_folder).value() / "7001.webm");
    } else {
        now.set("currentTime", 0.0);
    }
    return now;
}

}
