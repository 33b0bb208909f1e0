/*
 * Serves a scripted API on the loopback port it is given. Each request is first written to
 * seen.txt; then script.json is read afresh, and the answer comes from there or, failing that,
 * from the built-in ones. Frame numbers and tokens are worked out from the clock instead of being
 * counted, while the match context last posted is kept in memory and stamped on each frame. The
 * main thread only watches for the request to end and for the script to vanish.
 */
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "platform/net/loopback_server.hpp"

// Stands in for the sidecar: started with its arguments, it serves the same API and sees what script.json beside it
// says. What it has seen of the program it writes to seen.txt there. It ends when it is asked to, or with its folder.
namespace tarnivel {
namespace {

namespace fs = std::filesystem;

class Sidecar {
public:
    Sidecar(fs::path folder, std::vector<std::string> arguments)
        : folder_(std::move(folder)), arguments_(std::move(arguments)) {
        say("started " + join(arguments_, " "));
    }

    int run() {
        auto server = LoopbackServer::start(
            {.port = static_cast<std::uint16_t>(parse_u64(argument("--port")).value_or(0)),
             .http_later = [this](const ServerRequest& request, HttpReply reply) { receive(request, reply); }});
        // The comma notes the reason in seen.txt before the exit code 1 is returned.
        if (!server) return say("failed " + server.error().text()), 1;
        const Scope scope;
        while (!asked_to_end_ && fs::exists(folder_ / "script.json")) static_cast<void>(scope.sleep(50ms));
        // Held answers use this object and their reply, so they are stopped while the server still
        // exists, and before "ended" is written.
        tasks_.stop_all();
        return say("ended"), 0;
    }

private:
    // Takes the word that follows the name, so a name that is looked for must not be the last
    // argument.
    std::string_view argument(std::string_view name) const {
        const auto found = std::ranges::find(arguments_, name);
        return found == arguments_.end() ? "" : std::string_view(*std::next(found));
    }

    void say(const std::string& what) {
        // Requests and the main thread both write here; the lock keeps their lines apart.
        std::lock_guard lock(saying_);
        static_cast<void>(append_line(folder_ / "seen.txt", what));
    }

    // Read for each request, so the test can change the answers while the process runs. A script
    // that can't be read counts as an empty one.
    Json script() const { return read_json(folder_ / "script.json").value_or(Json()); }

    // The length of a frame: 250 ms at 4 frames a second, which is also the rate if none can be
    // read.
    std::uint64_t frame_ms() const {
        return static_cast<std::uint64_t>(1000 / parse_f64(argument("--fps")).value_or(4));
    }
    // At 1000130 ms and 250 ms a frame this is 4000. As it follows the clock, the number goes on
    // rising when the sidecar is started again.
    std::uint64_t frame_number() const { return system_clock().unix_ms_u64() / frame_ms(); }
    std::string publication() const { return fmt::format("{}:{}", std::string(32, 'a'), frame_number()); }

    void receive(const ServerRequest& request, const HttpReply& reply) {
        say(fmt::format("{} {}{}{}", request.method, request.target, request.body.empty() ? "" : " ", request.body));
        const Json said = script();
        // The script's answers go by method and path, so one for "GET /state" also serves requests
        // with a query.
        const std::string name = fmt::format("{} {}", request.method, request.path());
        // Comes before all else, so a scripted answer is never held back. One for "GET /shutdown"
        // also keeps the process running, as the flag below isn't reached.
        if (const Json* answer = said["answers"].find(name))
            return reply({.status = static_cast<int>((*answer)["status"].as_i64().value_or(200)),
                          .body = (*answer)["body"].to_text()});
        // Who has the newest frame waits for the next one.
        if (request.query("afterPublication") == publication()) {
            // Waits one whole frame, whatever is left of the present one, so the token has moved
            // on by then: asked 100 ms into a frame, it answers 100 ms into the next. The reply
            // and the script are copied because they outlast this call. The answer is the health,
            // whichever path was asked.
            tasks_.start("held answer", [this, reply, said](const Scope& scope) {
                static_cast<void>(scope.sleep(std::chrono::milliseconds(frame_ms())));
                reply({.status = 200, .body = health(said).to_text()});
            });
            return;
        }
        const Json body = answer_to(name, request, said);
        // A null body stands for a path that nobody here knows.
        reply({.status = body.is_null() ? 404 : 200, .body = body.to_text()});
        // Set after the reply, as the main thread may take the server down as soon as it sees the
        // flag.
        if (name == "GET /shutdown") asked_to_end_ = true;
    }

    Json answer_to(std::string_view name, const ServerRequest& request, const Json& said) {
        const Json sent = parse_json(request.body).value_or(Json());
        if (name == "GET /protocol") return protocol();
        if (name == "GET /health") return health(said);
        if (name == "GET /state") return frame(said["frame"]);
        if (name == "GET /shutdown") return Json::object({{"ok", true}});
        // Kept as it was sent; frame() decides later whether it counts as active.
        if (name == "POST /match-context") {
            *context_.lock() = sent;
            return Json::object({{"ok", true}});
        }
        if (name == "POST /capture-target")
            return Json::object({{"ok", true},
                                 {"capture", Json::object({{"authority", argument("--capture-authority")},
                                                           {"target", sent["target"]}})}});
        return {};
    }

    static Json protocol() {
        return Json::object(
            {{"service", "der-izurud"},
             {"endpoints", Json::object({{"shutdown", "/shutdown"}, {"capture_target", "/capture-target"}})},
             {"matchContextVersion", 1},
             {"partialMatchRosterVersion", 1},
             {"minimapAllyDeathsVersion", 1}});
    }

    // The token is the one that receive() compares with "afterPublication", so a caller that sends
    // it back waits for the next frame.
    Json health(const Json& said) const {
        return Json::object({{"ok", true},
                             {"running", true},
                             {"has_state", said.contains("frame")},
                             {"fps", parse_f64(argument("--fps"))},
                             {"sourceTargetFps", parse_f64(argument("--fps"))},
                             {"frameWaitToken", publication()}});
    }

    // What the script doesn't name itself
    Json frame(Json frame) const {
        // The time is rounded down to the start of the frame: 1000130 ms becomes 1000000 at 250 ms
        // a frame. Two requests within one frame thus get the same number and times.
        const std::uint64_t number = frame_number(), taken_ms = number * frame_ms();
        Json context = context_.copy();
        // A context without "active", or with something else than true in it, isn't active. Its id
        // and game are then null, even if they were sent.
        const bool is_active = context["active"].as_bool() == true;
        const Json id = is_active ? context["contextId"] : Json();
        context.set("status", is_active ? "active" : "unavailable");
        context.set("contextId", id);
        if (!is_active) context.set("gameId", {});
        // Unlike the stamps below, this id replaces one that the test gave an icon.
        if (frame.contains("minimap_champions"))
            for (Json& icon : frame.member("minimap_champions").items()) icon.set("matchContextId", id);
        const Json::Field stamps[] = {{"frame_id", number},
                                      {"captureStartedAtMs", taken_ms},
                                      {"capturedAtMs", taken_ms},
                                      {"sourcePublishedAtMs", taken_ms},
                                      {"sourceInstanceId", instance_},
                                      {"sourceGeneration", 1},
                                      {"observationSeq", number},
                                      {"sourceTargetFps", parse_f64(argument("--fps"))},
                                      {"degraded", false},
                                      {"matchContextId", id},
                                      {"matchContext", std::move(context)}};
        // What the test named itself stays, so it can show an old frame or another match.
        for (const auto& [key, value] : stamps)
            if (!frame.contains(key)) frame.set(key, std::move(value));
        return frame;
    }

    const fs::path folder_;
    const std::vector<std::string> arguments_;
    // Differs between starts, so that a restarted sidecar can be told from the one before.
    const std::string instance_ = fmt::format("scripted-{}", system_clock().unix_ms());
    std::mutex saying_;
    Guarded<Json> context_;
    std::atomic<bool> asked_to_end_ = false;
    // Declared last so that it goes first: its tasks use the members above.
    TaskPool tasks_;
};

}
}

// The folder is that of the path it was started by. Through a link, this is the link's folder,
// where the script lies, and not that of the real program.
int main(int count, char** arguments) {
    return tarnivel::Sidecar(std::filesystem::path(arguments[0]).parent_path(), {arguments + 1, arguments + count})
        .run();
}
