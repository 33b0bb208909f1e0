/*
 * Brings the overlay windows in line with the game once per call to run(). It reads the inputs,
 * builds the set of wanted labels, narrows it, places the windows and compares the outcome with
 * the previous pass. The difference picks one of three ways: reapply the mouse policy, reconcile
 * everything, or just enforce what is wanted already. OverlayState is shared through the bridge
 * and locked for short stretches, so the pass copies what it needs from it. The order matters, as
 * later steps read members that earlier ones have set.
 */
#include "services/overlays/orchestrator/orchestrator_pass.hpp"
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/overlays/content/build_overlay.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_pages.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/postgame_popup.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/content/surface_visuals.hpp"
#include "services/overlays/orchestrator/lifecycle_guard.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/overlays/places/build_layout.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

using Visibility = OverlayDesktop::Visibility;

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
constexpr std::string_view economy = "overlay-economy", build = "overlay-build", augments = "overlay-mayhem",
                           mayhem_draft = "overlay-mayhem-draft";
constexpr std::string_view mayhem_build = "mayhem-build";  // the main overlay's panel in a Mayhem match

// The web view may show an old picture after its window has taken the mouse.
constexpr std::string_view repaint =
    "(()=>{var e=document.documentElement;e.style.opacity='0.9999';requestAnimationFrame(function(){e.style.opacity="
    "''})})()";

Json listed(const auto& labels) { return std::vector<std::string>(labels.begin(), labels.end()); }

// In front, minimised or not.
bool is_game_in_front(const bridge::BridgeState& state, bool even_minimised) {
    // No tracked window counts as not in front.
    const auto window = bridge::tracked_window(state);
    return window && window->is_foreground && (even_minimised || !window->is_minimized);
}

}

OrchestratorPass::OrchestratorPass(const Parts& parts)
    : parts_(parts),
      reveal_(parts.desktop, parts.bridge),
      enforcement_(parts.desktop, reveal_, parts.bridge),
      pregame_(parts.desktop, reveal_, parts.bridge, parts.settings),
      mayhem_({parts.desktop, reveal_, parts.bridge, parts.settings, parts.memories, parts.workspace}) {
    // Starts from the shared flag, so the first pass doesn't mistake a flag that was set before
    // for a change of the mouse policy.
    previous_.mouse_ignored = parts.bridge.area<OverlayState>().lock()->overlay_main_mouse_ignored;
}

bool OrchestratorPass::Inputs::is_live_mayhem() const { return moment.is_mayhem && is_playing(moment.phase); }

void OrchestratorPass::run() {
    // Names the part of the pass that is under way. reconcile and enforce advance it further, so
    // they take it by reference.
    LifecycleSection section(parts_.bridge.clock(), "phase_and_surface_inputs");
    const Inputs inputs = read_inputs();
    parts_.desktop.offer_overlay_restart(inputs.moment.phase);
    // Called in each pass outside a Rift draft, not just on leaving one, so it must bear being
    // repeated.
    if (!inputs.is_draft_on_rift()) pregame_.leave();
    if (!inputs.moment.rift_draft || inputs.moment.phase != GamePhase::champ_select)
        parts_.draft_views.clear_draft_panel_state();
    tell_scoreboard_hold(inputs);
    hand_over_manual_hide(inputs);
    LabelSet desired = desired_overlays_for_phase(parts_.settings, parts_.bridge, inputs.moment);

    section.advance_lifecycle_section("build_presentation_and_layout");
    // Has to come before settle_desired, which may take the label out again, and before log_gates,
    // which reads the members set here.
    add_build_overlay(inputs, desired);

    section.advance_lifecycle_section("pregame_and_mayhem_layout");
    settle_desired(inputs, desired);
    log_gates(inputs, desired);
    lay_out_windows(inputs, desired);

    section.advance_lifecycle_section("native_visibility");
    // Comes before now_followed: it resets the hidden labels and the mouse flag, and the
    // comparison below must see the new values. Otherwise the next pass would find a change that
    // this one had made.
    if (inputs.scene != previous_.scene) begin_scene(inputs, desired);
    if (inputs.is_other_mayhem_match() && is_visible(main_overlay)) mayhem_.follow_mayhem_main_layout();

    // From here on the pass works with this copy, whatever others do to the shared state
    // meanwhile.
    Followed now = now_followed(inputs, std::move(desired));
    const bool changed =
        inputs_changed(inputs) || now.desired != previous_.desired || now.manually_hidden != previous_.manually_hidden;
    // With nothing but the mouse flag changed, the policy is reapplied without a full reconcile.
    // If the wanted set changed too, say from {build} to {build, economy}, this is skipped and the
    // next branch takes both.
    if (!changed && now.mouse_ignored != previous_.mouse_ignored) {
        apply_mouse_policy(inputs, now);
    } else if (changed || now.mayhem_build_visible != previous_.mayhem_build_visible) {
        reconcile(inputs, now, section);
        // Reconciling may have changed the flag. Read again, it isn't taken for a new change in
        // the next pass.
        now.mouse_ignored = parts_.bridge.area<OverlayState>().lock()->overlay_main_mouse_ignored;
    } else {
        enforce(inputs, now, section);
    }
    // Last, since the steps above compare with the pass before.
    previous_ = std::move(now);
}

// --- What there is to go by ---

OrchestratorPass::Inputs OrchestratorPass::read_inputs() {
    const bridge::BridgeState& state = parts_.bridge;
    // The lock lasts for this one statement, so it isn't held during the calls below.
    const bool scoreboard_held = state.area<OverlayState>().lock()->scoreboard_key_held;
    Inputs inputs{.authenticated = settings::is_runtime_authenticated(parts_.settings),
                  .in_game = is_overlay_game_in_progress(state),
                  .mayhem_game = is_mayhem_game_in_progress(state),
                  .game_gone = bridge::game_process_exit_observed(),
                  .scoreboard_held = scoreboard_held,
                  .toggles = read_orchestrator_toggles(parts_.settings),
                  .moment = {.phase = bridge::current_gameflow_phase(state),
                             .is_mayhem = bridge::is_current_session_mayhem(state)}};
    OverlayMoment& moment = inputs.moment;
    // The last argument says that the main overlay is not hidden by hand, even if it is. With the
    // true value, hiding it could count as a new scene, and begin_scene would clear the very hide
    // that caused it.
    if (inputs.authenticated) inputs.scene = overlay_scene_for_phase(moment.phase, moment.is_mayhem, false);
    moment.rift_draft = inputs.authenticated && is_rift_draft_queue(state, moment.is_mayhem);
    // Must follow the phase, the Mayhem flag and the sign-in, which it reads from the same inputs.
    moment.mayhem_augment_ready = read_augment_readiness(inputs);
    return inputs;
}

bool OrchestratorPass::read_augment_readiness(const Inputs& inputs) {
    // The conditions build on each other: signed in and in a live Mayhem match, then a known place
    // on the screen, then data that asks to be shown. Each is evaluated only if the one before
    // holds.
    const bool possible = inputs.authenticated && inputs.is_live_mayhem();
    const bool known = possible && mayhem_overlay_ingame_rect(parts_.bridge, parts_.desktop.monitors());
    const GameWindowState window = game_window_state(parts_.bridge);
    const bool wants_to_show = known && mayhem_overlay_should_show(bridge::mayhem_overlay_data(parts_.bridge));
    // The latch lives from pass to pass and is fed even when nothing is possible, so that it can
    // let go.
    augment_latch_ = mayhem_augment_latch(augment_latch_, possible, window, wants_to_show);
    // The latch alone isn't enough. If it is still set while the game window isn't usable, the
    // answer is false for this pass, and can be true again as soon as the window is.
    return augment_latch_ && known && window == GameWindowState::usable;
}

void OrchestratorPass::tell_scoreboard_hold(const Inputs& inputs) {
    const bool held = inputs.authenticated &&
                      bridge::in_game_gate(inputs.scoreboard_held, bridge::is_league_game_process(parts_.bridge),
                                           inputs.moment.phase, inputs.moment.is_mayhem);
    // The page hears of changes only: holding the key for 3 seconds sends one message at the press
    // and one at the release, not one per pass.
    if (held == told_scoreboard_hold_) return;
    if (parts_.desktop.emit_to_window(main_overlay, "overlay-tab-hold-update", Json::object({{"held", held}})))
        told_scoreboard_hold_ = held;
}

bool OrchestratorPass::match_changed(const Inputs& inputs) const {
    // Narrower than inputs_changed, which also counts the augment readiness. reconcile needs both:
    // readiness can flip several times within one match.
    return inputs.in_game != previous_.in_game || inputs.moment.phase != previous_.moment.phase ||
           inputs.moment.is_mayhem != previous_.moment.is_mayhem;
}

bool OrchestratorPass::inputs_changed(const Inputs& inputs) const {
    return match_changed(inputs) || inputs.moment.mayhem_augment_ready != previous_.moment.mayhem_augment_ready;
}

// The main overlay that was to start hidden becomes the panel that is to, once the match has its workspace.
void OrchestratorPass::hand_over_manual_hide(const Inputs& inputs) {
    // Runs in the pass in which the Mayhem game begins. Example: the scene began before the game
    // ran, so begin_scene hid the main overlay; now in_game turns true with the same scene, and
    // the hidden set {main overlay} becomes {mayhem-build}. On a new scene begin_scene picks the
    // right label itself.
    const bool begins = !previous_.in_game || !previous_.moment.is_mayhem;
    if (!inputs.mayhem_game || inputs.scene != previous_.scene || !begins) return;
    const auto overlays = parts_.bridge.area<OverlayState>().lock();
    // Nothing is added unless the old label was there, so a player who has shown the overlay
    // meanwhile keeps it. One lock covers both steps, and no reader finds the set between them.
    if (overlays->manually_hidden_overlays.erase(std::string(main_overlay)) > 0)
        overlays->manually_hidden_overlays.emplace(mayhem_build);
}

// --- What is wanted ---

void OrchestratorPass::add_build_overlay(const Inputs& inputs, LabelSet& desired) {
    const bridge::BridgeState& state = parts_.bridge;
    parts_.build_preferences.expire_build_overlay_preview();
    // Both answers are false without a build overlay. They are kept in members because log_gates
    // reports them later in the pass.
    build_requested_ = parts_.build_overlay && parts_.build_overlay->build_overlay_requested(inputs.scoreboard_held);
    build_available_ = parts_.build_overlay && parts_.build_overlay->build_surface_available();
    const bool wanted =
        inputs.authenticated && is_build_recommendations_enabled(parts_.settings) &&
        build_overlay_phase_allowed(inputs.moment.phase, bridge::current_map_id(state), inputs.moment.is_mayhem) &&
        build_requested_;
    // The preview needs the game in front and not minimised, whereas the window itself, below,
    // accepts a minimised game.
    if (!wanted || !is_game_in_front(state, false)) parts_.build_preferences.clear_build_overlay_preview();

    std::optional<Bounds> place;
    // The placement is computed only when it can be used; any condition that fails leaves the
    // place empty and the label out of the wanted set.
    if (wanted && is_game_in_front(state, true) && build_available_)
        if (const auto found =
                compute_build_overlay_placement(parts_.bridge, parts_.build_preferences, parts_.desktop.monitors()))
            place = found->physical;
    if (place) desired.emplace(build);
    // What creeps by single pixels is followed as well, once it has come far enough.
    if (place && build_place_ && rects_nearly_equal(*place, *build_place_)) return;
    if (place && is_visible(build)) parts_.desktop.move_to(build, *place);
    // An empty place is stored too. The next one found then has nothing to be nearly equal to and
    // is taken up at once, even if it is the same as before.
    build_place_ = place;
}

void OrchestratorPass::settle_desired(const Inputs& inputs, LabelSet& desired) {
    if (!surface_visual_visible(parts_.settings, economy_surface)) desired.erase(std::string(economy));
    // In such a match the main overlay's window carries the Mayhem build panel, so switching off
    // that surface takes away the window's label.
    if (inputs.is_other_mayhem_match() && !surface_visual_visible(parts_.settings, mayhem_build))
        desired.erase(std::string(main_overlay));
    hide_pregame_overlays_when_client_inactive(
        parts_.bridge, inputs.moment, [this](std::string_view label) { return parts_.desktop.is_focused(label); },
        desired);
    // The guard has the last word: nothing later in the pass adds a label to the set.
    drop_guarded_overlays(desired, inputs.moment.phase, inputs.game_gone);
}

void OrchestratorPass::log_gates(const Inputs& inputs, const LabelSet& desired) {
    const bridge::BridgeState& state = parts_.bridge;
    // A picture of each condition that decides about the build and economy overlays. When one of
    // them doesn't appear, the first false entry in the log tells which condition held it back.
    const PresentationGates now{.auth = inputs.authenticated,
                                .phase_map_allowed = build_overlay_phase_allowed(
                                    inputs.moment.phase, bridge::current_map_id(state), inputs.moment.is_mayhem),
                                .feature = is_build_recommendations_enabled(parts_.settings),
                                .build_requested = build_requested_,
                                .foreground = is_game_in_front(state, false),
                                .surface_available = build_available_,
                                .geometry_ready = build_place_.has_value(),
                                .tab_held = inputs.scoreboard_held,
                                .build_desired = desired.contains(build),
                                .economy_desired = desired.contains(economy)};
    // Without this the same line would be written in every pass, up to ten times a second or more
    // during a match.
    if (now == gates_ && !inputs_changed(inputs)) return;
    gates_ = now;
    log::info(target, "overlay presentation gates changed",
              {{"auth", now.auth},
               {"phase_map_allowed", now.phase_map_allowed},
               {"feature", now.feature},
               {"build_requested", now.build_requested},
               {"foreground", now.foreground},
               {"surface_available", now.surface_available},
               {"geometry_ready", now.geometry_ready},
               {"tab_held", now.tab_held},
               {"build_desired", now.build_desired},
               {"economy_desired", now.economy_desired}});
}

// --- Where it is ---

void OrchestratorPass::lay_out_windows(const Inputs& inputs, const LabelSet& desired) {
    // Moves windows that are visible already; showing and hiding come later, in the enforcement.
    // Hidden ones are skipped here.
    if (is_visible(economy)) replace_workspace_panel_window(economy);
    if (inputs.is_other_mayhem_match() && is_visible(main_overlay)) replace_workspace_panel_window(main_overlay);
    const bool main_shown = desired.contains(main_overlay) && is_visible(main_overlay);
    // Wanted and visible are both asked for, so a window that is about to be hidden isn't moved
    // first.
    if (main_shown && inputs.in_game) snap_main_overlay_to_game_bounds();
    if (main_shown && inputs.is_draft_on_rift()) pregame_.layout_overlay_main_surfaces();

    // After a change the windows are placed anew anyway.
    if (inputs_changed(inputs) || !inputs.moment.is_mayhem) return;
    if (inputs.moment.phase == GamePhase::champ_select && is_visible(mayhem_draft))
        mayhem_.reposition_mayhem_draft_rail();
    if (inputs.is_live_mayhem() && is_visible(augments)) mayhem_.reposition_mayhem_augment_overlay();
}

void OrchestratorPass::replace_workspace_panel_window(std::string_view label) {
    const auto window = parts_.desktop.placement(label);
    // A hidden window can have a placement as well, so its state is asked separately.
    if (!window || parts_.desktop.overlay_visibility_state(label) != Visibility::visible) return;
    const LogicalRect place = workspace_rect_for_label(parts_.workspace, parts_.settings, label, window->rect);
    // A difference within the tolerance of 1 is left alone, or rounding could move the window back
    // and forth in each pass.
    if (!rects_nearly_equal(place, window->rect, 1)) parts_.desktop.move_to(label, place);
}

void OrchestratorPass::snap_main_overlay_to_game_bounds() {
    const auto game = game_client_bounds(parts_.bridge, parts_.desktop.monitors());
    const auto window = parts_.desktop.placement(main_overlay);
    // Without the game's bounds or the window's own, the overlay stays where it is until a later
    // pass knows both.
    if (game && window && !rects_nearly_equal(*game, window->rect)) parts_.desktop.move_to(main_overlay, *game);
}

void OrchestratorPass::begin_scene(const Inputs& inputs, const LabelSet& desired) {
    // The names are bound by position, so their order has to be that of the members of
    // OverlayMoment.
    const auto& [phase, is_mayhem, augment_ready, rift_draft] = inputs.moment;
    mayhem_.forget_main_layout();
    const auto visuals = parts_.settings.read_setting_value("activeVisualConfig");
    // Only a stored true starts the panel hidden, and only in the Mayhem match scene.
    const bool starts_hidden = inputs.scene == "ingame_mayhem" &&
                               visuals->at_pointer("/overlaySurfaceVisuals/mayhem-build/startHidden").as_bool() == true;
    const bool ignored = default_mouse_ignored_for_phase(phase, is_mayhem);
    {
        // The settings were read beforehand, and the lock ends with this block, before any window
        // is made. All four values change under it, so others never see the new scene with the old
        // hides.
        const auto overlays = parts_.bridge.area<OverlayState>().lock();
        overlays->manually_hidden_overlays.clear();
        // Once the Mayhem game runs, the panel is hidden; before that the whole main overlay is,
        // and hand_over_manual_hide swaps the label later.
        if (starts_hidden) overlays->manually_hidden_overlays.emplace(inputs.mayhem_game ? mayhem_build : main_overlay);
        overlays->overlay_collapsed = false;
        overlays->overlay_main_mouse_ignored = ignored;
    }
    // The window is wanted but hidden, so it is made here ahead of its showing.
    if (starts_hidden && !inputs.mayhem_game && desired.contains(main_overlay))
        mayhem_.precreate_mayhem_main_overlay(phase);
    log::info(target, "orchestrator: lifecycle scene transition set default mouse-ignored",
              {{"phase", game_phase_label(phase)},
               {"from_scene", previous_.scene},
               {"to_scene", inputs.scene},
               {"ignored", ignored}});
}

// --- What becomes of it ---

OrchestratorPass::Followed OrchestratorPass::now_followed(const Inputs& inputs, LabelSet desired) const {
    Followed now{.moment = inputs.moment,
                 .scene = inputs.scene,
                 .in_game = inputs.in_game,
                 .mayhem_game = inputs.mayhem_game,
                 .desired = std::move(desired)};
    {
        // Both values come from one lock, so they belong to the same moment.
        const auto overlays = parts_.bridge.area<OverlayState>().lock();
        now.manually_hidden = overlays->manually_hidden_overlays;
        now.mouse_ignored = overlays->overlay_main_mouse_ignored;
    }
    if (inputs.mayhem_game) {
        // All three must hold: the toggle, the surface's own setting and no hide by hand. Outside
        // a Mayhem game the field keeps its default, and so does the generation below.
        now.mayhem_build_visible = inputs.toggles.bp && surface_visual_visible(parts_.settings, mayhem_build) &&
                                   !now.manually_hidden.contains(mayhem_build);
        now.binding_generation = settings::account_binding_generation();
    }
    return now;
}

void OrchestratorPass::apply_mouse_policy(const Inputs& inputs, const Followed& now) {
    const auto is_shown = [&] { return parts_.desktop.overlay_visibility_state(main_overlay) == Visibility::visible; };
    // Taken before the policies are applied, so the log shows whether applying them changed the
    // window's visibility.
    const bool before = is_shown();
    const auto policies = parts_.desktop.reapply_overlay_mouse_policies(now.mouse_ignored);
    // Comes after the policies, and only if the window takes the mouse now and can be seen.
    if (!now.mouse_ignored && is_shown()) parts_.desktop.evaluate(main_overlay, std::string(repaint));
    // This way through the pass skips both reconcile and enforce, so the enforcement is completed
    // here.
    enforcement_.finish_overlay_enforcement(now.desired);

    // Unlike the scene in the inputs, this one takes the hide by hand into account; it is used for
    // the log.
    const std::string_view scene =
        overlay_scene_for_phase(now.moment.phase, now.moment.is_mayhem, now.manually_hidden.contains(main_overlay));
    log::info(target, "orchestrator: mouse policy applied after maintaining desired overlays",
              {{"raw", game_phase_label(bridge::current_raw_gameflow_phase(parts_.bridge))},
               {"phase", game_phase_label(now.moment.phase)},
               {"is_mayhem", now.moment.is_mayhem},
               {"scene", scene},
               {"presentation", scene_presentation_name(scene)},
               {"desired", listed(now.desired)},
               {"visible", listed(enforcement_.visible())},
               {"manual_hidden", listed(now.manually_hidden)},
               {"ignored", now.mouse_ignored},
               {"overlay_main_window_visible_before", before},
               {"overlay_main_window_visible_after", is_shown()},
               {"applied", listed(policies.applied)},
               {"failed", listed(policies.failed)}});
    publish_overlay_runtime_snapshot(inputs, now.desired, "mouse_policy");
}

// Makes the window before it is wanted: it should come up in the moment in which there is gold to spend.
void OrchestratorPass::prewarm_build_overlay() {
    // An existing window is left alone. After a failure below it is still missing, so the next
    // change of the inputs tries again if builds apply.
    if (!parts_.build_overlay || parts_.desktop.overlay_visibility_state(build) != OverlayDesktop::Visibility::missing)
        return;
    const LogicalRect place =
        default_overlay_panel_rect(game_monitor_work_area(parts_.bridge, parts_.desktop.monitors()), build);
    if (auto made = parts_.desktop.create_overlay_window(build, *overlay_window_url(build), place); !made)
        log::warn(target, "item overlay prewarm failed", {{"error", made.error().text()}});
}

void OrchestratorPass::reconcile(const Inputs& inputs, const Followed& now, LifecycleSection& section) {
    const bool changed = inputs_changed(inputs);
    const OverlayMoment& moment = inputs.moment;
    const bool has_builds = inputs.authenticated && inputs.scene != "hidden" && !moment.is_mayhem &&
                            bridge::current_map_id(parts_.bridge) == summoners_rift &&
                            is_build_recommendations_enabled(parts_.settings);
    // Attempts start afresh with a new phase or match, not when just the augment readiness flips,
    // which could otherwise renew them again and again during one game.
    if (match_changed(inputs)) enforcement_.forget_attempts();
    if (changed) {
        // lay_out_windows has skipped the Mayhem windows in this pass because the inputs changed;
        // with the places forgotten they are worked out anew.
        mayhem_.forget_places();
        // Windows are made before the visibility is reapplied below, so that they exist when they
        // are to be shown.
        if (has_builds) prewarm_build_overlay();
        if (inputs.authenticated && inputs.is_live_mayhem()) mayhem_.precreate_mayhem_augment_overlay(moment.phase);
    }

    const std::string_view scene =
        overlay_scene_for_phase(moment.phase, moment.is_mayhem, now.manually_hidden.contains(main_overlay));
    // With nothing to show and nothing wanted, the same entry goes out at debug level.
    const bool nothing = scene == "hidden" && now.desired.empty();
    log::write(
        nothing ? log::Level::debug : log::Level::info, target,
        nothing ? "orchestrator: reconciling hidden overlay runtime" : "orchestrator: reconciling overlay runtime",
        {{"from", game_phase_label(previous_.moment.phase)},
         {"to", game_phase_label(moment.phase)},
         {"raw", game_phase_label(bridge::current_raw_gameflow_phase(parts_.bridge))},
         {"is_mayhem", moment.is_mayhem},
         {"scene", scene},
         {"presentation", scene_presentation_name(scene)},
         {"mayhem_augment_ready", moment.mayhem_augment_ready},
         {"champ_select_active", bridge::has_champ_select_session(parts_.bridge)},
         {"mouse_ignored", now.mouse_ignored},
         {"manual_hidden", listed(now.manually_hidden)},
         {"desired", listed(now.desired)},
         {"visible", listed(enforcement_.visible())},
         {"overlay_main_window_visible",
          parts_.desktop.overlay_visibility_state(main_overlay) == Visibility::visible}});

    // Comes before the popup and the snapshot, which follow from what is on the screen afterwards.
    enforcement_.reapply_overlay_visibility(moment.phase, now.desired);
    section.advance_lifecycle_section("postgame_recovery_and_snapshot");
    follow_postgame_popup(moment.phase, inputs.toggles.postgame_recall, now.desired.contains("overlay-postgame"));
    // The cards may have moved while their window was brought up.
    if (moment.mayhem_augment_ready && is_visible(augments)) mayhem_.forget_places();
    // The first reason that fits is given: a new phase together with a hide by hand counts as
    // phase_transition. A change in the Mayhem panel's visibility through its settings alone falls
    // to the last one.
    publish_overlay_runtime_snapshot(inputs, now.desired,
                                     changed                                            ? "phase_transition"
                                     : now.manually_hidden != previous_.manually_hidden ? "manual_visibility"
                                                                                        : "desired_overlay_change");
}

void OrchestratorPass::enforce(const Inputs& inputs, const Followed& now, LifecycleSection& section) {
    // The usual way when nothing has changed: windows that have strayed from the wanted set are
    // brought back, and as a rule no snapshot is sent.
    enforcement_.enforce_desired_overlay_visibility(now.moment.phase, now.desired);
    section.advance_lifecycle_section("postgame_recovery");
    follow_postgame_popup(now.moment.phase, inputs.toggles.postgame_recall, now.desired.contains("overlay-postgame"));
    // Captions belong to one player; another one has signed in.
    const bool identity_changed = now.mayhem_game && previous_.mayhem_game
                                      ? now.binding_generation != previous_.binding_generation
                                      : now.mayhem_game != previous_.mayhem_game;
    if (identity_changed) publish_overlay_runtime_snapshot(inputs, now.desired, "caption_identity_changed");
}

void OrchestratorPass::publish_overlay_runtime_snapshot(const Inputs& inputs, const LabelSet& desired,
                                                        std::string_view reason) {
    const SnapshotSources sources{parts_.settings, parts_.bridge, &parts_.memories};
    // Without a sign-in the caller's reason gives way to auth_required, whatever led here.
    Json snapshot = compose_overlay_runtime_snapshot(sources, inputs.moment, desired,
                                                     inputs.authenticated ? reason : "auth_required");
    add_mayhem_snapshot_fields(sources, parts_.desktop.monitors(), snapshot);
    // Stored before it is sent, and after the Mayhem fields were added, so the shared copy is at
    // least as new and as full as what a page receives.
    parts_.bridge.area<OverlayState>().lock()->overlay_runtime_snapshot = snapshot;

    constexpr std::string_view channel = "overlay-runtime-snapshot";
    parts_.desktop.emit_to_window(main_overlay, channel, snapshot);
    for (const std::string_view label : draft_panel_labels) parts_.desktop.emit_to_window(label, channel, snapshot);
    // The main overlay gets the same snapshot under a second event name; the draft panels get only
    // the first.
    parts_.desktop.emit_to_window(main_overlay, "overlay-main-render-state", snapshot);
}

}
