/*
 * Answers runtime_get_bootstrap with one JSON object gathered anew on each call. Small helpers
 * shape the parts about the sign-in, the client's region and its account; bootstrap joins them
 * with stored settings, overlay state and the status of the managed services. Settings and bridge
 * state are taken by reference and must be there, while sidecar, recording and updates are looked
 * up as pointers and may be missing. The client status and the recording state are each read once
 * at the start and used in two places.
 */
#include "commands/program/bootstrap.hpp"
#include "base/core/json_fields.hpp"
#include "commands/program/program_state.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/lcu/inspector.hpp"
#include "services/mayhem/session_generation.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/recording/recording.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "services/updates/self_update.hpp"
#include "services/updates/update_answers.hpp"

namespace tarnivel::commands {

namespace {

// Who is signed in, without what would let others sign in as him
Json sign_in_summary(const Json& session) {
    // Takes the first of the given keys that is present and trims its text, so a session may use
    // either spelling of a field.
    const auto text = [&](Keys names) { return trim(text_of(first_present_key(session, names))); };
    const std::string_view user = text({"user", "username"}), api_base = text({"apiBase"});
    // A missing or non-numeric savedAt becomes 0 here, and 0 goes out as null below.
    const std::uint64_t saved_at = session["savedAt"].as_u64().value_or(0);
    // Either a token or a user name is enough to count as a session. The token is only tested for
    // being empty and doesn't go into the summary.
    Json summary = Json::object({{"hasSession", !text({"token", "access_token"}).empty() || !user.empty()},
                                 {"user", user},
                                 {"savedAt", saved_at ? Json(saved_at) : Json()}});
    append_nonempty(summary, "apiBase", api_base);
    return summary;
}

// Server and revision come from the same snapshot, so they belong together. Without a connection
// the region stays an empty string; a connection whose region is blank gives its rsoPlatformId
// instead.
Json region_of_client(const bridge::BridgeState& bridge) {
    const auto connection = bridge::current_lcu_connection(bridge);
    const auto platform = mayhem::mayhem_platform_snapshot(bridge);
    std::string region;
    if (connection) region = trim(connection->region).empty() ? connection->rsoPlatformId : connection->region;
    return Json::object({{"region", region},
                         {"mayhemServer", platform.server()},
                         {"mayhemSourceGeneration", platform.revision},
                         {"locale", ""}});
}

// Gives null rather than an object of empty strings when there is no client or nothing is known of
// its account.
Json account_of_client(const bridge::BridgeState& bridge) {
    const auto connection = bridge::current_lcu_connection(bridge);
    if (!connection) return {};
    // The lock lasts only for this statement; server holds its own copy of the text.
    const std::string server = bridge.inner.lock()->sgp.server_key.value_or("");
    // The joined text is blank only if all three parts are blank, so a single known part is enough
    // for an answer.
    if (trim(connection->region + connection->rsoPlatformId + server).empty()) return {};
    return Json::object({{"region", connection->region},
                         {"rsoPlatformId", connection->rsoPlatformId},
                         {"locale", ""},
                         {"sgpServerId", server}});
}

Json bootstrap(Application& application) {
    const ManagedObjects& managed = application.managed();
    const auto& settings = managed.get<settings::Settings>();
    const auto& bridge = managed.get<bridge::BridgeState>();
    const auto* sidecar = managed.find<sidecar::SidecarManager>();
    const auto* recording = managed.find<recording::RecordingRuntime>();
    auto* updates = managed.find<updates::SelfUpdate>();
    // Serves as lcuDiagnostic and also supplies currentSummoner when the bridge has none.
    const Json client = lcu::lcu_detector_status(bridge);
    const Json summoner = bridge::current_summoner(bridge);
    // Null without a recording runtime. The same value goes to program_state and to the recording
    // field, so the two can't disagree.
    const Json recording_state = recording ? recording->known_state() : Json();
    return Json::object(
        {{"shortcuts", settings::read_shortcut_settings(settings)},
         {"visuals", settings::read_object_setting(settings, "activeVisualConfig")},
         {"autoConfig", settings::read_object_setting(settings, "autoTriggerConfig")},
         {"betaCoachFeatures", settings::read_beta_coach_features(settings)},
         {"lcuRegionMode", Json::object({{"mode", "auto"}})},
         {"coachMode", settings::read_coach_mode_config()},
         {"overlayToggles", settings::read_overlay_toggles(settings)},
         {"minimapDebugOverlay", Json::object({{"enabled", false}, {"allowed", false}, {"username", ""}})},
         {"playerInspector", lcu::resolve_inspector_query_stage(bridge)},
         {"currentSummoner", summoner.is_null() ? client["currentSummoner"] : summoner},
         {"regionLocale", region_of_client(bridge)},
         {"authContext", account_of_client(bridge)},
         {"mouseIgnored", bridge.area<overlays::OverlayState>().lock()->overlay_main_mouse_ignored},
         {"runtimeDiagnostics", program_state(application, recording_state)},
         {"ostrel", sidecar ? sidecar->visual_evidence() : Json()},
         {"recording", recording_state},
         {"lcuDiagnostic", client},
         {"authStatus", sign_in_summary(settings::read_object_setting(settings, "authSession"))},
         {"appVersion", program_version},
         {"updateStatus", updates ? updates->status() : updates::idle_status({})}});
}

}

void add_bootstrap_command(CommandRegistry& registry) {
    registry.add("runtime_get_bootstrap",
                 [](CommandCall& call) -> Result<Json> { return bootstrap(call.application); });
}

}
