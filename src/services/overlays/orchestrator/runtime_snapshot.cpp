/*
 * Builds the record of what the overlays show as one Json object and sends it to the main overlay.
 * The starting point is the snapshot kept in OverlayState; when that is empty, a decision is made
 * on the spot and composed into a new one. Both ways pass through add_current_state, which works
 * out anew whatever can change between two decisions, and the fields of the Mayhem panel come
 * last. The steps read members that earlier steps have set, so their order matters. Nothing here
 * writes the result back into OverlayState.
 */
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/content/surface_visuals.hpp"
#include "services/overlays/orchestrator/context_objects.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/places/workspace.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

// Doubles as a flag: compose_overlay_runtime_snapshot takes a reason equal to this text as signed
// out, hides the scene and sets authRequired.
constexpr std::string_view signed_out = "auth_required";
constexpr std::string_view mayhem_main_key = "overlay-main:mayhem:ingame";
// Erased before they are filled again. A member that add_mayhem_snapshot_fields sets has to stand
// here too, or it could outlive its match in a reused snapshot.
constexpr std::string_view mayhem_members[] = {"captionIdentityGeneration", "mayhemBuildVisible",
                                               "mayhemBuildInitialPosition"};

// The settings hold the panels as indexes into draft_panel_ids. Their order is kept, because
// add_current_state looks at the last one.
Json standalone_panels(const settings::Settings& settings) {
    Json panels = Json::array();
    for (const int panel : read_orchestrator_toggles(settings).standalone_draft_panels)
        panels.push(draft_panel_ids[static_cast<std::size_t>(panel)]);
    return panels;
}

// What changes without a new decision of the overlays' pass, for the scene and the wanted overlays that stand in the
// snapshot.
void add_current_state(const SnapshotSources& sources, Json& snapshot) {
    // The snapshot must already hold scene, effectivePhase, isMayhem and desiredOverlays; a
    // missing text or flag is read as empty or false.
    const bridge::BridgeState& state = sources.bridge;
    // Both values are copied inside the lambda, so the lock on OverlayState ends with it and isn't
    // held during the calls below.
    const auto [hidden, mouse_ignored] = [&] {
        const auto overlays = state.area<OverlayState>().lock();
        return std::pair(overlays->manually_hidden_overlays, overlays->overlay_main_mouse_ignored);
    }();
    // What the user hid by hand is left out here but stays in desiredOverlays. With A and B
    // desired and B hidden, only A is visible.
    Json visible = Json::array();
    for (const Json& label : std::as_const(snapshot)["desiredOverlays"].items())
        if (const auto text = label.as_text(); text && !hidden.contains(*text)) visible.push(label);

    // Read back from the snapshot and not from the live state, so that boundsKey belongs to the
    // same decision as the scene and the desired overlays.
    const GamePhase phase = game_phase_named(std::as_const(snapshot)["effectivePhase"].as_text().value_or(""));
    const bool is_mayhem = std::as_const(snapshot)["isMayhem"].as_bool().value_or(false);
    const Json panels = standalone_panels(sources.settings);
    const auto team = panels.items();
    snapshot.set("presentation", scene_presentation_name(std::as_const(snapshot)["scene"].as_text().value_or("")));
    snapshot.set("coachMode", "smart");
    // Only the last panel is compared, so this counts on draft_team ending the list. The test for
    // an empty list has to come before back().
    snapshot.set("draftTeamStandalone", !team.empty() && team.back() == Json("draft_team"));
    snapshot.set("detachedDraftPanels", panels);
    snapshot.set("visibleOverlays", std::move(visible));
    snapshot.set("manualHidden", hidden.contains("overlay-main"));
    snapshot.set("manualHiddenOverlays", std::vector<std::string>(hidden.begin(), hidden.end()));
    snapshot.set("mouseIgnored", mouse_ignored);
    snapshot.set("boundsKey", overlay_memory_key("overlay-main", phase, is_mayhem));
    snapshot.set("layoutMode", is_overlay_game_in_progress(state) ? "independent" : "window");
    snapshot.set("lcuSummary", build_client_context_object(state));
    snapshot.set("mayhemSummary", build_mayhem_context_object(state));
    snapshot.set("generatedAt", state.clock().unix_ms());
}

// The place is told relative to the game's window: with the game at x 100 and the panel at x 400,
// x becomes 300. Without a usable game window or a store of window memories the result is null,
// which the caller leaves out of the snapshot.
Json mayhem_build_position(const SnapshotSources& sources, const Monitors& monitors) {
    const auto game = game_client_bounds(sources.bridge, monitors);
    if (!game || !sources.memories) return {};
    const LogicalRect rect =
        mayhem_main_ingame_rect(*game, sources.memories->load_window_memories(mayhem_main_key),
                                sources.memories->reference_viewport(mayhem_main_key),
                                surface_visual_scale(sources.settings, "mayhem-build").value_or(1));
    return Json::object({{"x", rect.x - game->x}, {"y", rect.y - game->y}});
}

// As the overlays' own pass would decide it now.
std::pair<OverlayMoment, LabelSet> decide_now(const bridge::ServiceContext& context, const Monitors& monitors) {
    // The moment is filled in before the desired overlays are asked for, since
    // desired_overlays_for_phase works from it.
    const bridge::BridgeState& state = context.bridge;
    OverlayMoment moment{.phase = bridge::current_gameflow_phase(state),
                         .is_mayhem = bridge::is_current_session_mayhem(state)};
    moment.rift_draft = is_rift_draft_queue(state, moment.is_mayhem);
    // The conditions run from sign-in and phase to the window and the recognition's data, and stop
    // at the first that fails. The rectangle counts only by being there; its value isn't used.
    moment.mayhem_augment_ready = settings::is_runtime_authenticated(context.settings) && moment.is_mayhem &&
                                  is_playing(moment.phase) && game_window_state(state) == GameWindowState::usable &&
                                  mayhem_overlay_ingame_rect(state, monitors) &&
                                  mayhem_overlay_should_show(bridge::mayhem_overlay_data(state));
    LabelSet desired = desired_overlays_for_phase(context.settings, state, moment);
    // A window that doesn't exist, or whose focus can't be read, counts as not focused.
    const auto is_focused = [&](std::string_view label) {
        const auto window = context.application.window(label);
        return window && window->is_focused().value_or(false);
    };
    // Works on the finished set, so it has to follow desired_overlays_for_phase.
    hide_pregame_overlays_when_client_inactive(state, moment, is_focused, desired);
    return {std::move(moment), std::move(desired)};
}

// Takes its own copy and keeps the phase, the scene and the desired overlays of the last decision,
// as long as the user is signed in.
Json refreshed(const SnapshotSources& sources, Json snapshot, std::string_view reason) {
    const bool authenticated = settings::is_runtime_authenticated(sources.settings);
    snapshot.set("reason", authenticated ? reason : signed_out);
    snapshot.set("authRequired", !authenticated);
    // Emptied before add_current_state runs, so that visibleOverlays, which is derived from
    // desiredOverlays, comes out empty as well.
    if (!authenticated) {
        snapshot.set("desiredOverlays", Json::array());
        snapshot.set("boundsKeys", Json::object());
        snapshot.set("mayhemAugmentReady", false);
    }
    // Also has to precede add_current_state, which derives the presentation from the scene. A
    // snapshot without a scene text is treated as hidden.
    if (!authenticated || !std::as_const(snapshot)["scene"].is_text()) snapshot.set("scene", "hidden");
    add_current_state(sources, snapshot);
    return snapshot;
}

}

Json compose_overlay_runtime_snapshot(const SnapshotSources& sources, const OverlayMoment& moment,
                                      const LabelSet& desired, std::string_view reason) {
    // Read in a statement of its own, so the lock is gone before add_current_state takes it again.
    const bool main_hidden =
        sources.bridge.area<OverlayState>().lock()->manually_hidden_overlays.contains("overlay-main");
    // phase and effectivePhase both carry the phase of the given moment; rawPhase is asked from
    // the bridge and may differ from them.
    Json snapshot = Json::object(
        {{"schemaVersion", "overlay_runtime_snapshot_v1"},
         {"scene",
          reason == signed_out ? "hidden" : overlay_scene_for_phase(moment.phase, moment.is_mayhem, main_hidden)},
         {"authRequired", reason == signed_out},
         {"phase", game_phase_label(moment.phase)},
         {"rawPhase", game_phase_label(bridge::current_raw_gameflow_phase(sources.bridge))},
         {"effectivePhase", game_phase_label(moment.phase)},
         {"isMayhem", moment.is_mayhem},
         {"mayhemAugmentReady", moment.mayhem_augment_ready},
         {"desiredOverlays", std::vector<std::string>(desired.begin(), desired.end())},
         {"reason", reason}});
    // Reads the members just set and adds visibleOverlays, which the loop below goes through.
    add_current_state(sources, snapshot);

    Json keys = Json::object();
    // The texts are dereferenced without a test because add_current_state lets only labels with a
    // text into visibleOverlays.
    for (const Json& label : std::as_const(snapshot)["visibleOverlays"].items())
        keys.set(*label.as_text(), overlay_memory_key(*label.as_text(), moment.phase, moment.is_mayhem));
    snapshot.set("boundsKeys", std::move(keys));
    return snapshot;
}

void add_mayhem_snapshot_fields(const SnapshotSources& sources, const Monitors& monitors, Json& snapshot) {
    // Done during a match too: the initial position is set only when there is one, and an older
    // one would otherwise remain.
    for (const std::string_view member : mayhem_members) snapshot.erase(member);
    if (!is_mayhem_game_in_progress(sources.bridge)) return;
    const bool hidden = sources.bridge.area<OverlayState>().lock()->manually_hidden_overlays.contains("mayhem-build");
    snapshot.set("captionIdentityGeneration", settings::account_binding_generation());
    snapshot.set("mayhemBuildVisible", read_orchestrator_toggles(sources.settings).bp &&
                                           surface_visual_visible(sources.settings, "mayhem-build") && !hidden);
    if (Json position = mayhem_build_position(sources, monitors); !position.is_null())
        snapshot.set("mayhemBuildInitialPosition", std::move(position));
}

Json build_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason) {
    const SnapshotSources sources{context.settings, context.bridge,
                                  context.application.managed().find<WindowMemoryStore>()};
    const Monitors monitors = current_monitors();
    // The lock lasts for this statement only; refreshed and the functions after it lock
    // OverlayState again.
    Json snapshot = context.bridge.area<OverlayState>().lock()->overlay_runtime_snapshot;
    if (!snapshot.empty()) {
        snapshot = refreshed(sources, std::move(snapshot), reason);
    } else {
        // When signed out the decision is still made, but the reason passed on makes the composed
        // scene hidden.
        const auto [moment, desired] = decide_now(context, monitors);
        const bool authenticated = settings::is_runtime_authenticated(context.settings);
        snapshot = compose_overlay_runtime_snapshot(sources, moment, desired, authenticated ? reason : signed_out);
    }
    add_mayhem_snapshot_fields(sources, monitors, snapshot);
    return snapshot;
}

void emit_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason) {
    Json snapshot = build_overlay_runtime_snapshot(context, reason);
    // The build may have put auth_required in place of the caller's reason. The pages get the
    // caller's own here, and still learn of the missing sign-in from authRequired.
    snapshot.set("reason", reason);
    bridge::emit_to_overlay_main(context.application, "overlay-runtime-snapshot", snapshot);
    bridge::emit_to_overlay_main(context.application, "overlay-main-render-state", std::move(snapshot));
}

}
