/*
 * Gathers the state the main overlay page draws into one JSON document and sends it, first whole
 * and then split over the channels that page listens to. The builder takes the client payload and
 * the runtime snapshot once and derives the draft session and the presentation from them, so these
 * parts rest on the same reading. The sender works from the document alone and does not look at
 * the shared state again. Two page events run build and send in that order; a third takes a lane
 * correction, keeps it in the shared draft choices and broadcasts it to all windows.
 */
#include "commands/overlay/main_bootstrap.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "coach/reminders/library/lesson_overlay.hpp"
#include "coach/runtime/advice/told_plan.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/draft/lane_corrections.hpp"
#include "services/mayhem/draft_heroes.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::commands {

namespace {

using bridge::ServiceContext;

// Goes both to the snapshot builder and into the presentation, so the two name the same cause.
constexpr std::string_view reason = "overlay_main_bootstrap";
constexpr std::size_t full_team = 5;

// Falls back only when the value is not text: a text that is present but empty comes back empty,
// which is why callers test for that themselves. The view points into the value or the fallback
// and must not outlive them.
std::string_view text_or(const Json& value, std::string_view fallback) { return value.as_text().value_or(fallback); }

// A snapshot without a scene counts as "hidden" and gives show = false; any other scene name gives
// show = true.
Json overlay_presentation(const Json& snapshot) {
    const std::string_view scene = text_or(snapshot["scene"], "hidden");
    std::string_view presentation = text_or(snapshot["presentation"], "");
    // A presentation named by the snapshot wins; a missing or empty one is derived from the scene.
    if (presentation.empty()) presentation = overlays::scene_presentation_name(scene);
    return Json::object(
        {{"presentation", presentation}, {"reason", reason}, {"show", scene != "hidden"}, {"scene", scene}});
}

// Takes the first of the two members that holds text, so effectivePhase overrides phase. The
// bridge's gameflow phase is asked only when the snapshot has neither.
std::string game_phase(const ServiceContext& context, const Json& snapshot) {
    for (const char* key : {"effectivePhase", "phase"})
        if (const auto phase = snapshot[key].as_text()) return std::string(*phase);
    return std::string(game_phase_label(bridge::current_gameflow_phase(context.bridge)));
}

Json classic_draft_session(const ServiceContext& context, const Json& client) {
    const std::size_t allies = client["myTeam"].items().size();
    // An enemyTeam array is used even when it is empty; theirTeam counts only if enemyTeam is no
    // array at all.
    const Json& enemy_team = client["enemyTeam"].is_array() ? client["enemyTeam"] : client["theirTeam"];
    const std::size_t enemies = enemy_team.items().size();
    // The locked flags below come from the number of entries in each team. With 5 allies and 3
    // enemies, myHeroLocked and allyLocked are true while allLocked is false, since that needs
    // five on both sides.
    const bool allies_there = allies >= full_team;

    const std::string session_key = bridge::ensure_draft_session_id(context.bridge);
    const auto assigned = draft::local_player_assigned_position(client);
    // The role the player has focused goes before the position the client assigned, and "UNKNOWN"
    // stands in when both are missing. The lock on the choices ends with this statement, so the
    // prompt below is built without it.
    const std::string role = context.bridge.area<bridge::DraftChoices>().lock()->draft_focus_role.value_or(
        std::string(assigned.value_or("UNKNOWN")));
    // Here the order is reversed: the assigned position goes first and the role is only the
    // substitute. With TOP assigned and MIDDLE focused, the prompt is built for TOP while
    // bpFocusedRole says MIDDLE.
    const Json prompt = coach::build_training_challenge_bp_prompt(context, session_key, assigned.value_or(role));
    return Json::object({{"gamePhase", "ChampSelect"},
                         {"modeKind", "ranked_bp"},
                         {"sessionKey", session_key},
                         {"allLocked", allies_there && enemies >= full_team},
                         {"myHeroLocked", allies_there},
                         {"allyLocked", allies_there},
                         {"laneConfirmed", false},
                         {"laneConfirmedAt", nullptr},
                         {"pendingClassicAutoAnalyze", false},
                         {"classicAutoAnalyzeDeadlineAt", nullptr},
                         {"bpFocusedRole", role},
                         {"detectedUserRole", role},
                         {"allyVisibleCount", allies},
                         {"enemyVisibleCount", enemies},
                         {"trainingChallengePrompt", prompt},
                         {"training_challenge_prompt", prompt}});
}

Json mayhem_draft_session(const ServiceContext& context, const Json& client, const Json& mayhem) {
    // The Mayhem service makes the session; the two members set afterwards replace whatever it may
    // have put under the same names.
    Json session = mayhem::mayhem_draft_session(context.bridge, client, mayhem);
    session.set("autoOpenBp", true);
    session.set("allyVisibleCount", client["myTeam"].items().size());
    return session;
}

Json draft_session(const ServiceContext& context, const Json& client) {
    // Outside champion select no session is built, and the bootstrap's member is a default Json.
    if (client["gamePhase"].as_text() != "ChampSelect") return {};
    // The payload's own Mayhem context is preferred, and the bridge is asked only if the payload
    // has no such member.
    const Json* own = client.find("mayhem");
    const Json mayhem = own ? *own : bridge::current_mayhem_draft_context(context.bridge);
    // Either source alone is enough to choose the Mayhem session; a flag that is missing or no
    // boolean counts as false.
    const bool is_mayhem = client["isMayhem"].as_bool().value_or(false) || mayhem["isMayhem"].as_bool().value_or(false);
    return is_mayhem ? mayhem_draft_session(context, client, mayhem) : classic_draft_session(context, client);
}

// Ties a member of the bootstrap to the channel on which it is sent again. With even_if_empty
// false, an empty object or list is held back; a null one is held back in either case.
struct Replay {
    std::string_view member, channel;
    bool even_if_empty = true;
};
// Table order is sending order. An empty activeVisualConfig or activeShortcuts is not sent as an
// update, whereas the entries without a flag go out even when empty.
constexpr Replay replays[] = {{"coachMode", "coach-mode-update"},
                              {"visuals", "update-visuals", false},
                              {"shortcuts", "shortcuts-updated", false},
                              {"lcuUpdate", "lcu-update"},
                              {"draftSession", "draft-session-update"},
                              {"overlayPresentation", "overlay-presentation-update"},
                              {"algoResult", "algo-result"},
                              {"mayhemRuntimeOverlay", "mayhem-runtime-overlay"},
                              {"mayhemOverlayData", "mayhem-overlay-data"}};

}

Json build_overlay_main_bootstrap(const ServiceContext& context) {
    const Json client = bridge::build_lcu_update_payload(context.bridge);
    const Json snapshot = overlays::build_overlay_runtime_snapshot(context, reason);
    const Json mayhem_data = bridge::mayhem_overlay_data(context.bridge);
    // This value and the mouse flag below are copied out under their own short locks, one after
    // the other, so neither lock is held while the document is put together.
    const Json algo_result = context.bridge.area<bridge::DraftChoices>().lock()->algo_result;
    const bool mouse_ignored = context.bridge.area<overlays::OverlayState>().lock()->overlay_main_mouse_ignored;
    // The runtime overlay gets the choice payload only while augments are presented;
    // mayhemOverlayData carries the whole data in either case.
    const bool shows_augments = mayhem_data["presentation"].as_text() == "overlay_mayhem_augments";

    // The snapshot goes in under two names; the sender reads it back as renderState.
    return Json::object({{"lcuUpdate", client},
                         {"gamePhase", game_phase(context, snapshot)},
                         {"mouseIgnored", mouse_ignored},
                         {"algoResult", algo_result},
                         {"draftSession", draft_session(context, client)},
                         {"overlayPresentation", overlay_presentation(snapshot)},
                         {"mayhemRuntimeOverlay", shows_augments ? mayhem_data["choicePayload"] : Json()},
                         {"mayhemOverlayData", mayhem_data},
                         {"coachMode", settings::read_coach_mode_config()},
                         {"visuals", settings::read_object_setting(context.settings, "activeVisualConfig")},
                         {"shortcuts", settings::without_auto_config_keys(
                                           settings::read_object_setting(context.settings, "activeShortcuts"))},
                         {"overlayRuntimeSnapshot", snapshot},
                         {"renderState", snapshot},
                         {"generatedAt", context.bridge.clock().unix_ms_u64()}});
}

void send_overlay_main_bootstrap(Application& application, const Json& bootstrap) {
    bridge::emit_to_overlay_main(application, "overlay-main-bootstrap", bootstrap);
    // One snapshot serves two channels, and both are skipped when it is null.
    if (const Json& state = bootstrap["renderState"]; !state.is_null())
        for (const char* channel : {"overlay-runtime-snapshot", "overlay-main-render-state"})
            bridge::emit_to_overlay_main(application, channel, state);
    if (const Json& phase = bootstrap["gamePhase"]; !text_or(phase, "").empty())
        bridge::emit_to_overlay_main(application, "game-phase", phase);

    for (const Replay& replay : replays) {
        const Json& part = bootstrap[replay.member];
        // An empty visuals object stops here, while an empty algoResult object still goes out.
        if (part.is_null() || (part.empty() && !replay.even_if_empty)) continue;
        bridge::emit_to_overlay_main(application, replay.channel, part);
    }
}

void add_overlay_events(bridge::WebviewEvents& events, const ServiceContext& context) {
    // Holds its own copy of the context because the handlers run after this function has returned.
    // Each call builds a fresh document, so a page that asks twice gets the state of the second
    // moment.
    const auto send = [context] {
        send_overlay_main_bootstrap(context.application, build_overlay_main_bootstrap(context));
        coach::repeat_briefs(context);
    };
    events.add("fetch-overlay-main-bootstrap", [send](const Json&, const Json::Items&) { send(); });
    // Does what the fetch does and then shows the lessons, which therefore come after the
    // bootstrap and the repeated briefs.
    events.add("overlay-main-ready", [send, context](const Json&, const Json::Items&) {
        send();
        coach::show_lessons_on_main_overlay(context);
    });
    events.add("lane-correction", [context](const Json& event, const Json::Items&) {
        const auto correction = draft::apply_lane_corrections(event);
        // An event that yields no correction is dropped: the stored one stays and nothing is
        // broadcast.
        if (!correction) return;
        // Stored before it is broadcast, and the lock is released at the end of this statement, so
        // the sending below runs without it.
        context.bridge.area<bridge::DraftChoices>().lock()->lane_correction = *correction;
        bridge::emit_to_all(context.application, "lane-correction-update", *correction);
    });
}

}
