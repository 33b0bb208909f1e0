/*
 * Works out the set of overlay labels that the moment calls for, from the user's toggles, the game
 * phase and the bridge's state. desired_overlays_for_phase starts from the draft's labels or an
 * empty set, adds what a match or its aftermath wants, and passes the result through
 * drop_guarded_overlays. hide_pregame_overlays_when_client_inactive can then take more out of such
 * a set while the player is away from the client in a draft. The small rules for scene, mouse and
 * build overlay go by their arguments alone.
 */
#include "services/overlays/content/desired_overlays.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/postgame_popup.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view rift_draft_modes[] = {"DRAFT_PICK", "BLIND_PICK", "QUICKPLAY", "CLASSIC"};
constexpr std::string_view not_in_drafts[] = {"overlay-economy", "overlay-minimap", "overlay-mayhem", "overlay-build"};

bool contains(const auto& values, const auto& value) { return std::ranges::find(values, value) != std::end(values); }

void want(LabelSet& labels, std::string_view label, bool wanted) {
    if (wanted) labels.emplace(label);
}

// Mayhem is asked first, so a moment with both flags set gets the Mayhem panel and no lane or
// standalone panels. With neither flag, the main overlay is all that a draft can get.
LabelSet wanted_in_draft(const OrchestratorToggles& toggles, const OverlayMoment& moment) {
    LabelSet labels;
    want(labels, "overlay-main", toggles.bp);
    if (moment.is_mayhem) {
        want(labels, "overlay-mayhem-draft", toggles.mayhem_draft);
    } else if (moment.rift_draft) {
        want(labels, "overlay-lane", toggles.lane);
        for (const int panel : toggles.standalone_draft_panels)
            labels.emplace(draft_panel_labels[static_cast<std::size_t>(panel)]);
    }
    return labels;
}

}

OrchestratorToggles read_orchestrator_toggles(const settings::Settings& settings) {
    const Json stored = settings::read_overlay_toggles(settings);
    // An entry that is no boolean counts as off here, whatever the defaults of the struct say.
    const auto is_on = [&](std::string_view id) { return stored[id].as_bool().value_or(false); };
    OrchestratorToggles toggles{
        is_on("bp"), is_on("lane"), is_on("mayhem"), is_on("mayhemDraft"), is_on("economy"), is_on("postgameRecall"),
        {}};
    for (const auto& [id, value] : stored.members())
        if (const auto panel = settings::standalone_draft_panel(id); panel && value.as_bool() == true)
            toggles.standalone_draft_panels.push_back(*panel);
    // Sorted so that the list does not depend on the order in which the settings keep their
    // members.
    std::ranges::sort(toggles.standalone_draft_panels);
    return toggles;
}

// Unlike the toggles above, this one counts as on unless a boolean says otherwise.
bool is_build_recommendations_enabled(const settings::Settings& settings) {
    return settings::read_overlay_toggles(settings)["buildRecommendations"].as_bool().value_or(true);
}

std::string_view overlay_scene_for_phase(GamePhase phase, bool is_mayhem, bool main_hidden) {
    if (main_hidden) return "hidden";
    if (is_loading_or_playing(phase)) return is_mayhem ? "ingame_mayhem" : "ingame_classic";
    if (phase == GamePhase::champ_select) return is_mayhem ? "champ_select_mayhem" : "champ_select_classic";
    return "hidden";
}

bool default_mouse_ignored_for_phase(GamePhase phase, bool is_mayhem) {
    return !is_mayhem && is_loading_or_playing(phase);
}

bool build_overlay_phase_allowed(GamePhase phase, std::int64_t map_id, bool is_mayhem) {
    return !is_mayhem && map_id == summoners_rift && is_playing(phase);
}

// Goes by the most telling fact that is known: the map, then the queue, then the mode's name. A
// map or queue below 1 counts as unknown. With map 0 and queue 0, a mode of " quickplay " is
// trimmed and raised to "QUICKPLAY" and matches; a known other map answers no, whatever the queue
// is.
bool is_rift_draft_queue(const bridge::BridgeState& state, bool is_mayhem) {
    if (is_mayhem) return false;
    const bridge::GameFacts facts = bridge::current_game_facts(state);
    if (facts.map >= 1) return facts.map == summoners_rift;
    if (facts.queue >= 1) return is_usual_queue(facts.queue);
    return contains(rift_draft_modes, ascii_upper(trim(facts.mode)));
}

bool draft_overlays_eligible(const settings::Settings& settings, const bridge::BridgeState& state) {
    return settings::is_runtime_authenticated(settings) &&
           bridge::current_gameflow_phase(state) == GamePhase::champ_select &&
           is_rift_draft_queue(state, bridge::is_current_session_mayhem(state));
}

LabelSet desired_overlays_for_phase(const settings::Settings& settings, const bridge::BridgeState& state,
                                    const OverlayMoment& moment) {
    // An empty set for a user who is not signed in, which leaves out even the overlays that no
    // toggle governs.
    if (!settings::is_runtime_authenticated(settings)) return {};
    const OrchestratorToggles toggles = read_orchestrator_toggles(settings);
    const bool live = is_playing(moment.phase);

    LabelSet labels;
    if (moment.phase == GamePhase::champ_select) labels = wanted_in_draft(toggles, moment);
    if (is_loading_or_playing(moment.phase)) want(labels, "overlay-main", toggles.bp);
    want(labels, "overlay-mayhem", live && moment.is_mayhem && toggles.mayhem && moment.mayhem_augment_ready);
    // The build panel of this mode stands in the main overlay.
    want(labels, "overlay-main", is_mayhem_game_in_progress(state));
    // Copied out in one statement, so the state's lock is free again before the bridge is asked
    // about the game's process.
    const bool scoreboard_held = state.area<OverlayState>().lock()->scoreboard_key_held;
    want(labels, "overlay-economy",
         toggles.economy && live && scoreboard_held && bridge::is_league_game_process(state));
    want(labels, "overlay-postgame",
         !moment.is_mayhem && toggles.postgame_recall && postgame_popup_recall_ready(moment.phase));

    // Must come last, as it judges what the steps above have added. If the phase still says a
    // match is on but the game's process has ended, "overlay-main" goes here, while
    // "overlay-postgame" stays.
    drop_guarded_overlays(labels, moment.phase, bridge::game_process_exit_observed());
    return labels;
}

void hide_pregame_overlays_when_client_inactive(const bridge::BridgeState& state, const OverlayMoment& moment,
                                                const std::function<bool(std::string_view label)>& is_focused,
                                                LabelSet& labels) {
    if (moment.phase != GamePhase::champ_select || moment.is_mayhem) return;
    const PregameLayout layout = state.area<OverlayState>().lock()->pregame_layout;
    const bool docked = layout.mode == PregameLayout::Mode::docked;
    const auto is_panel = [](const std::string& label) { return draft_panel_from_label(label).has_value(); };
    // A floating layout without standalone panels has nothing that belongs to the client's window,
    // so the client need not be looked up.
    if (!docked && std::ranges::none_of(labels, is_panel)) return;
    const auto client = bridge::followed_league_client(state);
    if (!client) return;

    const auto overlay_in_front = [&] {
        return is_focused("overlay-main") || is_focused("overlay-lane") ||
               std::ranges::any_of(draft_panel_labels, is_focused);
    };
    // A click on one of our own overlays takes the focus from the client, and without the second
    // test the overlays would vanish under the player's hand. A minimized client hides them even
    // then.
    if (!client->is_minimized && (client->is_foreground || overlay_in_front())) return;
    // A floating main overlay stays, and so does "overlay-lane" in either layout.
    if (docked) labels.erase("overlay-main");
    std::erase_if(labels, is_panel);
}

// The order of the tests matters: the review and the draft's panels have rules of their own and
// must be settled before the general ones. In a match the others are hidden just when the game is
// gone; outside it they need a draft, and not_in_drafts lists those that a draft has no place for.
bool overlay_hidden_for_phase(std::string_view label, GamePhase phase, bool game_gone) {
    if (label == "overlay-postgame") return false;
    if (draft_panel_from_label(label)) return phase != GamePhase::champ_select;
    if (is_loading_or_playing(phase)) return game_gone;
    return phase != GamePhase::champ_select || contains(not_in_drafts, label);
}

void drop_guarded_overlays(LabelSet& labels, GamePhase phase, bool game_gone) {
    std::erase_if(labels, [&](const std::string& label) { return overlay_hidden_for_phase(label, phase, game_gone); });
}

}
