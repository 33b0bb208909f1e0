/*
 * Holds what the recorder's parts share and shows it to the rest of the program. Whoever holds the
 * tick changes `active`; `publish` puts a copy of it in the locked state, and `session`,
 * `active_mode` and `match_is_over` read that copy. `emit_recording_state` publishes, builds the
 * payload and sends it to the windows only if it differs from the last one. A failed tick leaves
 * its error in the state and goes out the same way.
 */
#include "services/recording/session/recorder.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/state_payload.hpp"
#include "services/recording/video/capture_capabilities.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::recording {

namespace {
constexpr log::Target target{"tarnivel_app_lib::recording"};
}

Recorder::Recorder(const bridge::ServiceContext& services, live_client::LiveClientPoll& live_client,
                   sidecar::SidecarManager* watcher)
    : context(services),
      game(live_client),
      sidecar(watcher),
      side_files(services.bridge.clock()),
      official(official_match_sources(services.application), tasks),
      tasks(services.bridge.clock()) {
    state.lock()->updated_at_ms = now_ms();
}

Clock& Recorder::clock() const { return context.bridge.clock(); }

bool Recorder::smooth_mode_applies() const {
    // Without a registered policy, smooth mode doesn't apply.
    auto* policy = context.application.managed().find<settings::RuntimeLoadPolicy>();
    return policy && policy->evaluate_smooth_mode();
}

bool Recorder::signed_in() const { return settings::is_runtime_authenticated(context.settings); }
GamePhase Recorder::phase() const { return bridge::current_gameflow_phase(context.bridge); }
bridge::LiveGameSessionView Recorder::live_game() const { return bridge::current_live_game_session(context.bridge); }

IdentityMatch Recorder::identity_of(const RecordingSession& session) const {
    return recording_identity_check(session.identity, current_recording_identity(context.bridge));
}

std::optional<RecordingSession> Recorder::session() const {
    // The lock lasts only for taking the pointer; the session itself is copied after it.
    const auto known = state.lock()->session;
    return known ? std::optional(*known) : std::nullopt;
}

void Recorder::publish() {
    // Copied before the lock is taken. Readers that still have the old pointer keep a whole,
    // unchanging session.
    auto known = active ? std::make_shared<const RecordingSession>(*active) : nullptr;
    state.lock()->session = std::move(known);
}

std::optional<CollectionMode> Recorder::active_mode() const {
    const auto now = state.lock();
    if (!now->session) return {};
    return now->session->mode;
}

bool Recorder::match_is_over() const {
    std::optional<std::uint64_t> recorded;
    {
        // Let go before `live_game` asks the bridge, so the state's lock isn't held meanwhile.
        const auto now = state.lock();
        if (now->session) recorded = now->session->live_game_generation;
    }
    return live_game_session_over(live_game(), recorded);
}

// Sends nothing by itself: windows learn of it with the next `emit_recording_state`.
void Recorder::set_status(std::string_view status) {
    const auto now = state.lock();
    now->status = status;
    now->updated_at_ms = now_ms();
}

// The mutex stays locked until the last copy of the pointer is gone, which must happen on the
// thread that took it. `order` is declared before `lock` so that a second take is noticed before
// it waits for the mutex.
std::shared_ptr<void> Recorder::hold() {
    struct Held {
        explicit Held(std::mutex& mutex) : order(&mutex, 0), lock(mutex) {}
        [[no_unique_address]] HeldLock order;  // who takes it twice hears of it
        std::lock_guard<std::mutex> lock;
    };
    return std::make_shared<Held>(identity_);
}

void Recorder::identity_changes() {
    // A failed pause is only logged; nothing is returned that could stop the change of identity.
    if (auto paused = video.pause_for_identity(); !paused)
        log::error(target, "recording: video suspended by terminating an uncontrollable encoder",
                   {{"error", paused.error().text()}});
}

Json recording_state_payload(const Recorder& recorder) {
    const auto game = bridge::followed_game(recorder.context.bridge);
    Json capture = capture_capability_report(game ? std::optional<std::string_view>(game->handle) : std::nullopt);
    return recording_state_payload(recorder.state.copy(), std::move(capture));
}

void emit_recording_state(Recorder& recorder) {
    recorder.publish();
    Json payload = recording_state_payload(recorder);
    {
        // That time goes on is no change, nor what the log holds back.
        Json known = payload;
        // Left out of the comparison only: the payload that is sent still has both.
        for (const char* key : {"lastEventAt", "diagnosticLogLimiter"}) known.erase(key);
        const auto told = recorder.told.lock();
        if (*told == known) return;
        *told = std::move(known);
    }
    bridge::emit_to_all(recorder.context.application, "recording-state", std::move(payload));
}

void note_tick_failure(Recorder& recorder, const Error& error) {
    const std::uint64_t now = recorder.now_ms();
    bool changed = false;
    if (recorder.active) recorder.active->last_error = error.message();
    {
        const auto state = recorder.state.lock();
        // Compared before the old message is overwritten, so an error that repeats with each tick
        // isn't emitted anew from here.
        changed = state->last_error != error.message();
        state->last_error = error.message();
        // A running recording stays "recording" despite the error; without one, `video_allowed`
        // picks between "idle" and "disabled".
        state->status = recorder.active ? "recording" : state->video_allowed ? "idle" : "disabled";
        state->updated_at_ms = now;
    }
    if (changed) emit_recording_state(recorder);
    const std::string code = error_code_from_message(error.message());
    // The key carries the error code, so one kind of failure isn't counted with another. Without a
    // value nothing is logged.
    if (const auto held_back = admit_recording_diagnostic_log(fmt::format("runtime_tick:{}", code), now))
        log::warn(target, "recording: runtime tick failed",
                  {{"error_code", code}, {"suppressed_since_last", *held_back}});
}

}
