#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::live_client {
class LiveClientPoll;
}
namespace tarnivel::sidecar {
class SidecarManager;
}

namespace tarnivel::recording {

struct Recorder;

// Records matches while the user wants it. One managed object; it decides by itself when.
class RecordingRuntime {
public:
    // Without a sidecar nothing that only the screen tells is recorded.
    RecordingRuntime(const bridge::ServiceContext& context, live_client::LiveClientPoll& game,
                     sidecar::SidecarManager* sidecar = nullptr);
    ~RecordingRuntime();

    void start();  // to the end of the program

    void apply_smooth_mode();  // to a recording that is under way; never waits

    // Begins to collect how a reminder looks and sounds. False when that isn't wanted, or was begun before.
    bool record_live_reminder_delivery(std::string_view game_key, const Json& reminder);
    void record_live_reminder_moment(std::int64_t game_id, const Json& notice, const Json& rule);  // which rule it was

    // These go to the recording of the running match, once, and never wait.
    void append_runtime_decision_event(Json event);
    void record_coach_note(Json note);
    void record_review_reminder_start(std::int64_t game_id, Json record);  // of one that a review has given

    // What it does at this moment, as pages show it. May wait for the display and the sound server, which say what the
    // game could be recorded with; the known state leaves that out.
    Json state_payload() const;
    Json known_state() const;

    // Ends a recording that is under way so that its files are whole.
    Result<> shut_down(const Scope& scope, std::string_view reason);

    Recorder& recorder() { return *recorder_; }  // services/recording/session/recorder.hpp

private:
    std::unique_ptr<Recorder> recorder_;
};

// Deletes old recordings, and the oldest beyond a size. Returns its report.
Json run_recording_retention(const Json& options);

}
