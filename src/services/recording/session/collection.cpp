/*
 * Decides from switches, settings and the state of the live game whether video, telemetry or
 * nothing is collected. The component switch stands above everything, then come environment
 * variables, then the stored setting. The functions keep no state of their own, so an answer holds
 * only for the moment of the call.
 */
#include "services/recording/session/collection.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::recording {

namespace {

// Nothing when the variable says neither.
std::optional<bool> switch_of(const char* name) {
    const std::string value = ascii_lower(trim(env_or(name, "")));
    if (is_switched_on(value)) return true;
    if (one_of(value, {"0", "no", "off", "false"})) return false;
    return {};
}

// The user has chosen a folder and how good the picture is.
bool is_video_set_up() {
    const auto preferences = current_recording_preferences();
    return preferences && preferences->completed && !preferences->directory.empty();
}

}

bool recording_enabled(const settings::Settings& settings) {
    if (find_component_disable_switch(components::recording)) return false;
    // The first variable that clearly says on or off wins over the later ones and the setting.
    // With "off" in the first and "1" in the second, recording is off; with "maybe" in the first,
    // the second decides.
    for (const char* name : {"TARNIVEL_RECORDER_ENABLED", "DOVRANE_RECORDER_ENABLED", "DOVRANE_RECORDING_ENABLED"})
        if (const auto chosen = switch_of(name)) return *chosen;
    return settings::recording_enabled_setting(*settings.read_setting_value("autoTriggerConfig"));
}

bool should_record_video(const settings::Settings& settings) {
    return recording_enabled(settings) && is_video_set_up();
}

bool recordings_feed_telemetry(const settings::Settings& settings) {
    const auto preferences = settings.read_setting_value("recordingPreferences");
    // Only a stored false turns it off; a missing or non-boolean value counts as on.
    return preferences["telemetryEnabled"].as_bool() != false;
}

bool telemetry_collection_allowed(const settings::Settings& settings) {
    return !find_component_disable_switch(components::recording) && recordings_feed_telemetry(settings);
}

std::optional<CollectionMode> collection_mode(const settings::Settings& settings, bool smooth_mode_applies) {
    if (should_record_video(settings) && !smooth_mode_applies && !settings::smooth_mode_enabled(settings))
        return CollectionMode::video_and_telemetry;
    // Does not ask recording_enabled, so telemetry can still be collected when recording is
    // switched off in the settings or smooth mode rules out video.
    if (telemetry_collection_allowed(settings)) return CollectionMode::telemetry_only;
    return {};
}

bool recording_collection_gate(const bridge::LiveGameSessionView& view, GamePhase phase, bool has_session) {
    using State = bridge::LiveGameSessionView::State;
    // The game phase counts only while the session view is idle. A pending session keeps a running
    // recording going but doesn't start a new one.
    switch (view.state) {
        case State::idle:
            return is_playing(phase);
        case State::active:
            return true;
        case State::pending:
            return has_session;
        case State::ended:
            return false;
    }
    return false;
}

bool live_game_session_over(const bridge::LiveGameSessionView& view, std::optional<std::uint64_t> recorded) {
    // With recorded at 3 and ended_count at 4, the recorded match is over even if the view is
    // already active again for the next one. Without a number only the state decides.
    return view.state == bridge::LiveGameSessionView::State::ended || (recorded && view.ended_count > *recorded);
}

}
