/*
 * Gathers the state of the augment recognition into one JSON status. It combines the settings, the
 * running session, the recent timeline of text reading and the mode of the game's window. A
 * failure is reported only while the recognition is wanted but not active, so "failed" and
 * "running" can't both be true. The fullscreen notice supplies the base object, and the
 * recognition's own keys are set on top of it.
 */
#include "services/mayhem/recognition_status.hpp"
#include "platform/capture/capture.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/diagnostics/text_reading.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/mayhem/fullscreen_notice.hpp"
#include "services/mayhem/game_window_mode.hpp"
#include "services/mayhem/mayhem.hpp"
#include "services/mayhem/recognition/card_layout.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::int64_t failure_lasts_ms = 10'000;

bool watches_a_game(const bridge::BridgeState& bridge) {
    // The session code raises this number at each change and doesn't lower it when a session ends,
    // so a game that has just finished still counts.
    return bridge.area<live_client::GameInstanceMarker>().lock()->instance > 0;
}

}

// With a failure at 50'000 and an observation at 48'000 the answer is true at 59'000 and false at
// 61'000, when the age is over ten seconds. A missing time counts as 0, so a timeline without a
// failure gives false. A model that couldn't be loaded counts outside a match too. An age below
// zero, as after the clock was set back, is no failure.
bool recognition_has_failed(const Json& timeline, bool in_match, std::int64_t now_ms) {
    const Json& failure = timeline["lastFailure"];
    const auto happened = [](const Json& event) { return event["lastOccurredAtUnixMs"].as_i64().value_or(0); };
    const bool no_model = failure["stage"] == "recognizer" && failure["code"] == "model_load_failed";
    const std::int64_t age = now_ms - happened(failure);
    return (no_model || in_match) && failure["transient"].as_bool() == false &&
           happened(failure) > happened(timeline["lastObservation"]) && age >= 0 && age <= failure_lasts_ms;
}

Json mayhem_ocr_status(const bridge::ServiceContext& context) {
    const bool wanted =
        settings::mayhem_ocr_enabled(context.settings) && settings::is_runtime_authenticated(context.settings);
    const bool active = mayhem_recognition_active(context.bridge);
    const bool running = wanted && active;
    const bool failed =
        wanted && !active &&
        recognition_has_failed(context.bridge.area<diagnostics::TextReading>().lock()->timeline.snapshot(),
                               watches_a_game(context.bridge), context.bridge.clock().unix_ms());
    const bool legacy = settings::resolve_mayhem_ocr_engine(context.settings) == settings::MayhemCaptureEngine::legacy;
    const char* engine = legacy ? "legacy_d3d" : "roi_gdi";

    const bool in_game =
        is_playing(bridge::current_gameflow_phase(context.bridge)) || bridge::followed_game(context.bridge).has_value();
    const auto window_mode = read_game_window_mode(context.bridge);

    Json status = fullscreen_notice_status(context.settings,
                                           {bridge::current_raw_gameflow_phase(context.bridge), in_game, window_mode});
    // Set after the notice has filled `status`, so these values win if a key is in both. An
    // unknown window mode is written as null.
    for (const auto& [key, value] : std::initializer_list<std::pair<const char*, Json>>{
             {"state", failed    ? "failed"
                       : running ? "running"
                                 : "stopped"},
             {"failed", failed},
             {"running", running},
             {"available", running},
             {"engine", "mnn_cpu"},
             {"selectedEngine", engine},
             {"mayhemOcrEngine", engine},
             {"capturePreference", capture_preference(legacy)},
             {"captureBackends", Json::Items{"wgc", "bitblt", "print_window"}},
             {"inGame", in_game},
             {"windowMode", window_mode ? Json(name_of(*window_mode)) : Json()},
             {"borderCannotBeDisabled", !capture_diagnostics_snapshot().has_own_pictures}})
        status.set(key, value);
    return status;
}

}
