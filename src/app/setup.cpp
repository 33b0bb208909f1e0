/*
 * Puts the whole program together and starts it. The constructor makes the objects that need no
 * backend, lends or hands them to the managed objects and registers the commands. set_up then
 * prepares the page's script, makes the main window early, restores the match database and starts
 * the components in the order in which they need each other. The launcher's startup runs as a task
 * of its own: it updates the program if need be and hands over to the main window, after whose
 * showing the overlays and the companion are opened.
 */
#include "app/setup.hpp"
#include "app/client_followers.hpp"
#include "app/companion_parts.hpp"
#include "app/diagnostic_sources.hpp"
#include "app/draft_followers.hpp"
#include "app/file_notices.hpp"
#include "app/input_followers.hpp"
#include "app/review_services.hpp"
#include "app/sidecar_ports.hpp"
#include "app/voice_ports.hpp"
#include "base/core/log.hpp"
#include "coach/reminders/library/library_language.hpp"
#include "coach/reminders/packs/highlight_pack.hpp"
#include "coach/runtime/realtime_coach.hpp"
#include "coach/runtime/sample_annotator.hpp"
#include "coach/runtime/voice_control_runtime.hpp"
#include "coach/voice/flash/scoreboard_flash.hpp"
#include "commands/account/referral.hpp"
#include "commands/companion/companion_voice.hpp"
#include "commands/companion/evidence_commands.hpp"
#include "commands/companion/gate_commands.hpp"
#include "commands/companion/memory_commands.hpp"
#include "commands/companion/panel_commands.hpp"
#include "commands/companion/pets/package_commands.hpp"
#include "commands/companion/presence_commands.hpp"
#include "commands/companion/reply_commands.hpp"
#include "commands/companion/screen_commands.hpp"
#include "commands/companion/screen_control_commands.hpp"
#include "commands/companion/session_commands.hpp"
#include "commands/companion/window_commands.hpp"
#include "commands/matches/build_plan_commands.hpp"
#include "commands/matches/client_snapshot.hpp"
#include "commands/matches/growth_commands.hpp"
#include "commands/matches/lcu_runtime.hpp"
#include "commands/matches/live_history_commands.hpp"
#include "commands/matches/local_matches_commands.hpp"
#include "commands/matches/match_data_commands.hpp"
#include "commands/matches/player_inspector.hpp"
#include "commands/matches/ranked_build.hpp"
#include "commands/matches/ranked_stats.hpp"
#include "commands/overlay/build_overlay_commands.hpp"
#include "commands/overlay/main_bootstrap.hpp"
#include "commands/overlay/main_overlay_bounds.hpp"
#include "commands/overlay/mayhem_reports.hpp"
#include "commands/overlay/overlay_state.hpp"
#include "commands/overlay/picture_commands.hpp"
#include "commands/overlay/pool_commands.hpp"
#include "commands/overlay/pregame.hpp"
#include "commands/overlay/relay_commands.hpp"
#include "commands/overlay/support_decision.hpp"
#include "commands/overlay/surface_reports.hpp"
#include "commands/postgame/clips/clip_commands.hpp"
#include "commands/postgame/clips/replay_commands.hpp"
#include "commands/postgame/montage_commands.hpp"
#include "commands/postgame/popup/card_commands.hpp"
#include "commands/postgame/review_commands.hpp"
#include "commands/postgame/review_evidence_commands.hpp"
#include "commands/postgame/share_card_commands.hpp"
#include "commands/postgame/teaching_commands.hpp"
#include "commands/program/bootstrap.hpp"
#include "commands/program/developer_commands.hpp"
#include "commands/program/renderer_reports.hpp"
#include "commands/program/room_commands.hpp"
#include "commands/program/sidecar_commands.hpp"
#include "commands/program/support_commands.hpp"
#include "commands/program/update_commands.hpp"
#include "commands/program/window_commands.hpp"
#include "commands/settings/client_locale_commands.hpp"
#include "commands/settings/onboarding_commands.hpp"
#include "commands/settings/training_commands.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/init_script.hpp"
#include "services/bridge/service_context.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/bridge/ws_server.hpp"
#include "services/companion/window_shell.hpp"
#include "services/diagnostics/health_events.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/draft/champion_pool.hpp"
#include "services/draft/draft_runtimes.hpp"
#include "services/input/input_hook.hpp"
#include "services/lcu/client_link.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/match_history/local_matches.hpp"
#include "services/match_history/recorded_evidence.hpp"
#include "services/match_store/match_data_copy.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/match_data_start.hpp"
#include "services/match_store/replay_retention.hpp"
#include "services/match_store/source_snapshots.hpp"
#include "services/mayhem/lcu_mayhem_reconcile_runtime.hpp"
#include "services/mayhem/mayhem.hpp"
#include "services/overlays/content/build_overlay.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/draft/draft_panels.hpp"
#include "services/overlays/orchestrator/orchestrator.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/pointer/passive_pointer.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/rooms/coach_room/coach_room.hpp"
#include "services/rooms/share_room/share_room.hpp"
#include "services/rooms/voice_room/voice_room.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/release_channel.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/telemetry/consent/invites.hpp"
#include "services/telemetry/game_telemetry.hpp"
#include "services/telemetry/training/training_coverage.hpp"
#include "services/updates/pending_update.hpp"
#include "services/updates/self_update.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::app {

namespace {

constexpr log::Target target{"tarnivel_app_lib"};

// What readers of the overlays' state see when there are no overlays.
Json disabled_overlay_snapshot(const bridge::BridgeState& state, std::string_view switched_off_by) {
    // Read once and used for both "phase" and "effectivePhase", so the two can't differ within one
    // snapshot. "rawPhase" is read separately and may differ.
    const GamePhase phase = bridge::current_gameflow_phase(state);
    // Has the values of a hidden overlay, with empty lists and objects, so that readers find the
    // keys they look for. The reason tells what switched the overlays off: a `switched_off_by` of
    // X gives "overlay_runtime_disabled:X".
    return Json::object({
        {"schemaVersion", "overlay_runtime_snapshot_v1"},
        {"scene", "hidden"},
        {"presentation", "hidden"},
        {"coachMode", "smart"},
        {"authRequired", false},
        {"phase", game_phase_label(phase)},
        {"rawPhase", game_phase_label(bridge::current_raw_gameflow_phase(state))},
        {"effectivePhase", game_phase_label(phase)},
        {"isMayhem", bridge::is_current_session_mayhem(state)},
        {"mayhemAugmentReady", false},
        {"desiredOverlays", Json::array()},
        {"visibleOverlays", Json::array()},
        {"manualHidden", false},
        {"manualHiddenOverlays", Json::array()},
        {"mouseIgnored", true},
        {"boundsKey", "overlay-main"},
        {"boundsKeys", Json::object()},
        {"lcuSummary", Json::object()},
        {"mayhemSummary", Json::object()},
        {"reason", fmt::format("overlay_runtime_disabled:{}", switched_off_by)},
        {"generatedAt", system_clock().unix_ms()},
    });
}

}

// The callbacks given to the members capture `this` and look at tray_, windows_, scale_ and exit_
// when they run, not while the members are being made. Many parts keep references to members of
// this object, so it must stay in place while they are in use.
Program::Program(Application& application, settings::Settings& settings, bridge::BridgeState& bridge, TaskPool& tasks,
                 commands::CommandRegistry& commands)
    : application_(application),
      settings_(settings),
      bridge_(bridge),
      tasks_(tasks),
      commands_(commands),
      context_{application, bridge, settings, tasks},
      inbound_(context_),
      webview_events_(context_),
      voice_control_(context_, coach::VoiceWindows::of(application)),
      ws_client_key_(bridge::new_ws_key()),
      exit_(application, tasks),
      windows_(application, settings, tasks, exit_),
      tray_(application, settings, tasks, windows_, exit_),
      scale_(application, settings, tasks, [this] { tray_.sync(); }),
      setting_services_(context_, [this] { tray_.sync(); }),
      launcher_(
          {.application = application,
           .settings = settings,
           .tasks = tasks,
           .exit = exit_,
           .startup = startup_,
           .create_main_webview =
               [this] {
                   // The window's event handler keeps these references and the tray callback for
                   // as long as the window lives, so they name members and not locals.
                   return create_main_webview({application_, settings_, windows_, scale_, [this] { tray_.sync(); }});
               },
           .main_window_shown =
               [this] {
                   // The overlays wait until the main window is shown, and lost settings are told
                   // of after that.
                   start_overlay_windows_runtime();
                   tell_of_lost_settings(context_);
               }}),
      update_host_(context_, exit_, startup_, launcher_) {
    // What is lent stays owned by this object or by its caller; what is managed is shared with the
    // managed objects. Both are found by type afterwards, which is how commands and listeners
    // reach them.
    ManagedObjects& managed = application.managed();
    managed.lend(settings);
    managed.lend(startup_);
    managed.lend(bridge);
    managed.lend(exit_);
    managed.lend(windows_);
    managed.lend(scale_);
    managed.lend(tray_);
    managed.lend(launcher_);
    managed.manage(std::make_shared<overlays::WindowMemoryStore>(settings, tasks));
    managed.manage(std::make_shared<voice::VoiceInput>(context_, voice_ports(context_)));
    managed.manage(std::make_shared<draft::ChampionPool>());
    managed.manage(std::make_shared<overlays::DraftPanelProjectionStore>());
    // The preferences tell a window of changes through this callback and so need not know the
    // application. It keeps a reference to `application`.
    managed.manage(std::make_shared<overlays::BuildPreferences>(
        settings, bridge.clock(), bridge.scoreboard_key_notify,
        [&application](std::string_view window, std::string_view channel, Json argument) {
            bridge::emit_to_window(application, window, channel, std::move(argument));
        }));
    managed.manage(std::make_shared<overlays::WindowDrags>(context_));
    // A web view can fail before start_components has made the HealthEvents, which need the
    // backend service. Hence find and not get: such an early failure isn't reported through them.
    managed.manage(std::make_shared<diagnostics::WebviewFailures>(
        bridge.clock(), [&managed](std::string_view window, const diagnostics::WebviewFailure& failure) {
            if (auto* events = managed.find<diagnostics::HealthEvents>())
                events->report_webview_failure(window, failure);
        }));
    // The factory gets two callbacks in place of the window control and the exit: one asks whether
    // the launcher is active, the other requests a full restart for a reason.
    managed.manage(std::make_shared<overlays::WindowFactory>(
        context_,
        overlays::WindowFactory::Program{
            .is_launcher_active = [this] { return windows_.is_launcher_active(); },
            .request_full_restart = [this](std::string_view reason) { exit_.request_full_restart(reason); }}));

    make_companion(context_, {.is_launcher_active = [this] { return windows_.is_launcher_active(); },
                              .sync_tray_menu = [this] { tray_.sync(); }});
    // Made here but started in start_components, and there just when its component is on. Shortcut
    // changes and main window events ask for the hook either way, so it must exist even if it is
    // never started.
    managed.manage(std::make_shared<input::InputHook>(context_, input_followers(context_)));

    connect_diagnostic_sources(context_);
    // Last, because some commands take managed objects while they are being registered, such as
    // the BuildPreferences made above.
    register_commands();
}

// The order matters: the script must be managed before the window is made, the database restored
// before any component may open it, and the user's scope restored before the components start.
// Failures of the preload, the database and the tray are logged and the start goes on, since the
// program can do without each of them for now.
void Program::set_up() {
    diagnostics::mark_startup_milestone("setup_entered");
    settings::adopt_system_locale(settings_);
    launcher_.expect_long_start();
    start_checkpoints(context_);

    // The pages are told when the features have been migrated in this run and the setting has a
    // value; without either, nothing is sent.
    if (settings_.take_coach_features_migrated())
        if (const auto features = settings_.read_setting_value("betaCoachFeatures"))
            bridge::emit_to_all(application_, "beta-coach-features-updated", *features);

    // Resolved once, so that the log and the page's script tell the same address.
    const std::string api_base = settings::resolve_api_base_url(settings_);
    log::info(target, "building main window with initialization_script",
              {{"is_packaged", true},
               {"uses_dev_server", false},
               {"packaged_version", program_version},
               {"environment", "production"},
               {"app_dir_name", app_identifier},
               {"api_base_override", api_base},
               {"local_dev_runtime_auth_bypass", false}});
    // create_main_webview reads this object, so it must be managed before the preload below. The
    // key in the second text is the one that run_ws_server is given later; with another key the
    // page couldn't prove itself.
    application_.managed().manage(std::make_shared<bridge::InitScript>(bridge::InitScript{
        .text = main_window_init_payload(api_base), .signed_in_text = ws_client_key_payload(ws_client_key_)}));
    preload_main_window();
    // Whatever starts from here on may open the match database. No page is answered before this function ends.
    if (auto restored = match_store::restore_match_data(); !restored)
        log::warn(target, "the match database could not be restored", {{"err", restored.error().text()}});

    if (auto tray = tray_.set_up(scale_); !tray)
        log::warn(target, "window: system tray setup failed", {{"err", tray.error().text()}});
    // Before the components, so that they find the restored user scope when they start.
    settings::restore_user_scope_from_settings(settings_);
    start_components();

    diagnostics::mark_startup_milestone("setup_finished");
    const ManagedObjects& managed = application_.managed();
    // Waits until here because start_components makes the HealthEvents. Without a report of the
    // last run there is nothing to send.
    if (const auto& last_run = managed.get<diagnostics::HealthSession>().startup_report())
        managed.get<diagnostics::HealthEvents>().report_startup(*last_run);
    // In a task, because it may wait for an update, and no page is answered until this function
    // has returned.
    tasks_.start("launcher startup", [this](Scope& scope) { run_launcher_startup(scope); });
}

// Its page loads while everything else starts. An installation that waits would only be held up.
void Program::preload_main_window() {
    const auto data = app_data_dir();
    // Without a data folder no waiting update can be found, and the window is made as usual.
    if (data && updates::PendingUpdate(*data).find()) return;
    // A failure isn't final: run_launcher_startup asks for the window again.
    if (auto made = launcher_.ensure_main_window(Scope()); !made)
        log::warn(target, "launcher: main preload failed", {{"error", made.error().text()}});
}

// Runs as a task beside the other components. It opens the hub, initializes it and then tidies up
// in three steps. Each of these logs its own failure and lets the next one run.
void Program::start_match_data(const Scope& scope) {
    // match_data_ keeps what was opened beyond this task. A failure is logged, and the
    // initialization below is tried all the same.
    if (auto opened = match_store::open_match_data_hub())
        match_data_ = *std::move(opened);
    else
        log::warn(target, "match data hub could not be opened", {{"err", opened.error().text()}});

    auto status = match_store::initialize_match_data_hub(scope);
    // Checked before the status, so that a start broken off by the end of the program isn't logged
    // as a failure.
    if (scope.stopping()) return;
    if (!status) {
        log::warn(target, "match data hub initialization failed; legacy cache compatibility remains available",
                  {{"err", status.error().text()}});
        // Leaves out the pruning, the sweep and the copy, which are meant for an initialized hub.
        return;
    }
    log::info(target, "match data hub initialized", {{"status", *status}});
    // Each match adds some 100 KB for every source that has told it, and nothing else ever removes that.
    if (auto pruned = match_store::prune_source_snapshots(); !pruned)
        log::warn(target, "startup pruning of old match sources failed", {{"err", pruned.error().text()}});
    if (auto swept = match_store::run_replay_artifact_retention(); !swept)
        log::warn(target, "startup replay retention sweep failed", {{"err", swept.error().text()}});
    // Last, so that the copy is taken after the old sources have been pruned and the replays
    // swept.
    if (auto copied = match_store::copy_match_data(); !copied)
        log::warn(target, "the match database's copy is out of date", {{"err", copied.error().text()}});
}

// Later parts take earlier ones by reference from the managed objects, so a line can't be moved
// above what it asks for: the HTTP client comes before the backend service, the service before the
// rooms and reviews, the live client before the recording. Components that can be switched off are
// wrapped in runs(); the rest start in every run.
void Program::start_components() {
    // component_disabled_by_env gives what switched the component off, or nothing. A component
    // runs when there is nothing.
    auto runs = [](const RuntimeComponent& component) { return !component_disabled_by_env(component); };
    auto& managed = application_.managed();
    managed.manage(std::shared_ptr<HttpClient>(make_http_client()));
    managed.manage(std::make_shared<backend::Service>(managed.get<HttpClient>(), settings_));
    managed.manage(std::make_shared<diagnostics::HealthEvents>(tasks_, managed.get<backend::Service>()));
    // Kept in a local as well, because the event tap below shares it.
    auto phone_room = std::make_shared<rooms::CoachRoomManager>(context_, managed.get<backend::Service>());
    managed.manage(phone_room);
    managed.manage(std::make_shared<rooms::ShareRoom>(context_, managed.get<backend::Service>()));
    managed.manage(std::make_shared<rooms::VoiceRoom>(context_, managed.get<backend::Service>(),
                                                      managed.get<voice::VoiceInput>()));
    // The tap owns a share of the room, so the room can't end while events are still being
    // forwarded to it.
    managed.manage(std::make_shared<bridge::AllWindowEventTap>(bridge::AllWindowEventTap{
        [phone_room](std::string_view channel, const Json& value) { phone_room->forward_event(channel, value); }}));

    // Needs the backend service from above, and must come before TrainingCoverage is started
    // further down.
    connect_reviews(context_, windows_);

    // Opening and tidying the database can take long, so set_up doesn't wait for it. Parts started
    // below can't count on an initialized hub.
    tasks_.start("match data hub", [this](Scope& scope) { start_match_data(scope); });
    lcu::refresh_sgp_config(context_);
    tasks_.start("local WebSocket server",
                 [this](Scope& scope) { bridge::run_ws_server(scope, bridge_, inbound_, ws_client_key_); });
    // The followers are connected before the detector starts, so that they don't miss the first
    // client it finds.
    connect_client_followers(context_);
    lcu::start_lcu_detector(context_);
    auto& client = application_.managed().get<lcu::ClientLink>();
    auto matches = std::make_shared<match_history::LocalMatches>(client);
    // Added before the object is managed, so that nobody can reach it while the listener is still
    // missing.
    matches->matches_seen().add(
        [&client](const match_history::SeenMatches& seen) { mayhem::schedule_mayhem_reconcile(client, seen); });
    application_.managed().manage(std::move(matches));
    // A failed tracker is logged and the other components still start.
    if (runs(components::overlay_tracker))
        if (auto started = bridge::init_tracker_bridge(context_); !started)
            log::warn(target, "overlay-tracker init failed", {{"err", started.error().text()}});
    // The passive pointer is started together with the hook, so switching the hook off leaves out
    // both.
    if (runs(components::input_hook)) {
        application_.managed().get<input::InputHook>().start();
        overlays::start_passive_overlay_pointer(context_);
    }
    auto sidecar =
        std::make_shared<sidecar::SidecarManager>(context_, managed.get<HttpClient>(), sidecar_ports(context_));
    sidecar->start();
    // The calibration takes the manager by reference. Moving `sidecar` below hands over the
    // pointer and leaves the object where it is, so the reference still holds.
    auto calibration = std::make_shared<telemetry::StatusCalibration>(context_, *sidecar);
    managed.manage(std::move(sidecar));
    managed.manage(std::move(calibration));
    // One switch governs both the champion pool and the draft algorithm. The build plan below
    // isn't part of it.
    if (runs(components::bp_algo)) {
        draft::start_bp_pool(context_, pool_panel(context_));
        draft::start_draft_algorithm(context_, draft_followers(context_));
    }
    auto& build_preferences = managed.get<overlays::BuildPreferences>();
    // Makes the BuildPlanRuntime that the overlay asks for in the next statement. The style is
    // fetched through a callback, so each plan can use the preferences of its own moment.
    draft::start_build_plan(context_, [&build_preferences] { return build_preferences.build_overlay_style_payload(); });
    managed.manage(
        std::make_shared<overlays::BuildOverlay>(context_, managed.get<draft::BuildPlanRuntime>(), build_preferences));
    managed.manage(std::make_shared<live_client::LiveClientPoll>(managed.get<HttpClient>(), bridge_, settings_));
    // Before the coach, whose decisions it keeps
    auto recording = std::make_shared<recording::RecordingRuntime>(context_, managed.get<live_client::LiveClientPoll>(),
                                                                   &managed.get<sidecar::SidecarManager>());
    *recording->recorder().rule_packer.lock() = coach::rule_highlight_pack;
    // Managed before the coach starts, with its rule packer already in place. The annotator is set
    // after the coach's start, and recording begins when both are there; started sooner, it could
    // take samples without them.
    managed.manage(recording);
    // The switch covers the coach alone: reminders are translated and games recorded without it
    // too.
    if (runs(components::realtime_coach)) coach::start_realtime_coach(context_);
    coach::translate_stored_reminders(context_);
    *recording->recorder().annotator.lock() = coach::sample_annotator(context_);
    recording->start();
    // Lets the match history read recorded evidence through a function that it is given, so it
    // needn't know the recording itself.
    match_history::set_recorded_evidence_reader(recording::read_official_evidence_for_game);
    start_game_telemetry(*recording);
    // Made by connect_reviews, but started here, after the recording.
    managed.get<telemetry::TrainingCoverage>().start();
    // Recommendations and recognition have a switch each, so one can run without the other.
    if (runs(components::mayhem_runtime)) mayhem::start_mayhem_recommendations(context_);
    if (runs(components::mayhem_ocr)) mayhem::start_mayhem_recognition(context_);
    // Without a data folder there is no SelfUpdate at all; run_launcher_startup looks for it with
    // find and then goes on without updates.
    if (const auto data = app_data_dir())
        managed.manage(
            std::make_shared<updates::SelfUpdate>(updates::SelfUpdate::Parts{.settings = settings_,
                                                                             .http = managed.get<HttpClient>(),
                                                                             .service = managed.get<backend::Service>(),
                                                                             .tasks = tasks_,
                                                                             .host = update_host_},
                                                  *data));
}

// The listener holds its own copy of the context, so it doesn't depend on this object. It is added
// when recording has already begun, but still within set_up.
void Program::start_game_telemetry(recording::RecordingRuntime& recording) {
    recording.recorder().official.detail_arrived.add(
        [context = context_](const std::filesystem::path& folder, const Json& receipt) {
            telemetry::observe_finished_game_for_invites(context, folder, receipt);
        });
    ManagedObjects& managed = application_.managed();
    auto telemetry = std::make_shared<telemetry::GameTelemetry>(context_, managed.get<backend::Service>());
    telemetry->start();
    managed.manage(std::move(telemetry));
}

// Decides what to do about updates, makes the main window in good time and hands over to it. A
// failed update isn't a reason to stop, so the present program is started then; a main window that
// can't be made is one, and ends the program with exit code 1. Failures while the scope is
// stopping aren't logged, since they come with the end of the program.
void Program::run_launcher_startup(Scope& scope) {
    constexpr log::Target startup{"commands/app/startup"};
    using AtStart = updates::SelfUpdate::AtStart;
    auto* updates = application_.managed().find<updates::SelfUpdate>();
    // Without SelfUpdate the plan is `nothing`, so the window is preloaded and the update steps
    // are left out.
    const AtStart plan = updates ? updates->plan_start() : AtStart::nothing;
    // An installation would throw the window away again. For the other plans it is made in a task
    // of its own, so that it loads while update_at_start runs. With `look`, for example, both go
    // on side by side; with `install`, the window is left to the handover below, should the
    // program still be running.
    if (plan != AtStart::install && plan != AtStart::install_again)
        tasks_.start("main window preload", [this](Scope& own) {
            if (auto made = launcher_.ensure_main_window(own); !made && !own.stopping())
                log::warn(startup, "launcher: main preload failed", {{"error", made.error().text()}});
        });
    if (updates)
        if (auto updated = updates->update_at_start(scope, plan); !updated && !scope.stopping())
            log::warn(startup, "launcher: continuing with current client", {{"error", updated.error().text()}});

    // Comes after the update step whether that succeeded or not.
    if (auto handed_over = launcher_.hand_over_to_main_window(scope); !handed_over && !scope.stopping()) {
        log::error(startup, "launcher: could not create the main window", {{"error", handed_over.error().text()}});
        application_.exit(1);
        return;
    }
    // Just for the plan `look`, and after the handover, so that the user doesn't wait for it. Once
    // an exit has been requested, it is no longer begun.
    if (updates && plan == AtStart::look && !exit_.is_exit_requested()) updates->update_component(scope);
}

// Called when the main window has been shown. With the overlays switched off it stores one fixed
// snapshot, so that readers of the state still get an answer; the companion is opened in both
// cases.
void Program::start_overlay_windows_runtime() {
    if (auto source = component_disabled_by_env(components::overlay_windows)) {
        // Made before the lock is taken, so that the bridge isn't read while the overlays' state
        // is held.
        Json snapshot = disabled_overlay_snapshot(bridge_, *source);
        const auto overlays = bridge_.area<overlays::OverlayState>().lock();
        // Agrees with "mouseIgnored" in the snapshot, which must tell the same as this field.
        overlays->overlay_main_mouse_ignored = true;
        overlays->overlay_runtime_snapshot = std::move(snapshot);
    } else {
        overlays::start_overlay_windows(context_);
    }
    // The lock above has ended with its block, so it isn't held while the companion opens.
    companion::open_companion_at_startup(context_);
}

// Fills the command registry, the inbound messages and the web view events. Runs in the
// constructor, before the backend service, the rooms and the recording exist, so handlers must
// look those up when they are called. What is passed here by reference has to exist already and to
// outlast the registry.
void Program::register_commands() {
    using commands::CommandCall;
    commands::add_lcu_runtime_commands(commands_);
    commands::add_player_inspector_commands(commands_);
    commands::add_local_matches_commands(commands_);
    commands::add_match_data_commands(commands_);
    commands::add_growth_commands(commands_, context_);
    commands::add_training_commands(commands_, context_);
    commands::add_build_plan_commands(commands_, context_);
    commands::add_client_snapshot_commands(commands_, context_);
    commands::add_live_history_commands(commands_, settings_);
    commands::add_ranked_build_commands(commands_);
    commands::add_ranked_stats_commands(commands_);
    // Shared by the commands that have to bring the main window forward, such as those of the
    // review card and the champion pool.
    const auto show_main_window = [this] { return windows_.restore_main_window_from_tray(); };
    commands::add_review_card_commands(commands_, context_, webview_events_, show_main_window);
    commands::add_replay_commands(commands_, context_);
    commands::add_clip_commands(commands_, context_);
    commands::add_review_commands(commands_, context_);
    commands::add_review_evidence_commands(commands_, context_);
    commands::add_montage_commands(commands_, context_);
    commands::add_share_card_commands(commands_, settings_);
    commands::add_teaching_commands(commands_, context_);
    commands::add_window_commands(commands_, windows_, scale_);
    // Texts that were made in the old language don't change by themselves, so the tray menu is
    // synced and the stored reminders are translated again, as at the start.
    commands::add_client_locale_commands(commands_, settings_, [this] {
        tray_.sync();
        coach::translate_stored_reminders(context_);
    });
    // Setting changes come in both as commands from pages and as WebSocket messages, so both ways
    // are registered with the same object.
    setting_services_.register_commands(commands_);
    setting_services_.register_messages(inbound_);
    // The relay commands get the same webview_events_ as the overlay events and the review card,
    // so these share one set of events.
    commands::add_overlay_events(webview_events_, context_);
    commands::add_relay_commands(commands_, context_, webview_events_);
    commands::add_overlay_state_commands(commands_, context_);
    commands::add_surface_report_commands(commands_, context_);
    commands::add_main_overlay_bounds_commands(commands_, context_);
    commands::add_mayhem_report_commands(commands_, context_);
    commands::add_support_decision_command(commands_, context_);
    // Taken from the managed objects at once and not at the first call, which is why the
    // constructor makes the preferences before it registers commands.
    commands::add_build_overlay_commands(commands_, settings_,
                                         application_.managed().get<overlays::BuildPreferences>());
    commands::add_picture_commands(commands_, bridge_);
    commands::add_pool_commands(commands_, context_, show_main_window);
    commands::add_pregame_commands(commands_, context_, show_main_window);
    commands::add_session_commands(commands_, context_);
    commands::add_reply_commands(commands_, context_);
    commands::add_gate_commands(commands_, context_);
    commands::add_voice_capture_commands(commands_, context_);
    commands::add_automatic_listening_commands(commands_, context_);
    commands::add_microphone_commands(commands_, context_);
    commands::add_presence_commands(commands_, context_);
    commands::add_screen_commands(commands_, context_);
    commands::add_screen_control_commands(commands_, context_, show_main_window);
    commands::add_local_speech_commands(commands_, context_);
    commands::add_companion_window_commands(commands_, context_,
                                            [this] { return windows_.restore_main_window_from_tray(); });
    commands::add_pet_package_commands(commands_, context_);
    commands::add_panel_commands(commands_, context_);
    commands::add_memory_commands(commands_);
    commands::add_evidence_commands(commands_, context_);
    commands::add_developer_commands(commands_);
    commands::add_sidecar_commands(commands_);
    commands::add_renderer_report_commands(commands_);
    commands::add_support_commands(commands_);
    commands::add_room_commands(commands_);
    commands::add_update_commands(commands_);
    commands::add_bootstrap_command(commands_);
    commands::add_onboarding_commands(commands_);
    commands::add_referral_commands(commands_, bridge_);
    // Managed under the type of the overlays' interface, so they find the timers without knowing
    // the coach's class behind it.
    application_.managed().manage<overlays::EnemyFlashTimers>(
        std::make_shared<coach::ScoreboardFlash>(context_, coach::VoiceWindows::of(application_)));
    // Before the command below, so that voice_control_ has its operations when the first call
    // comes.
    coach::add_live_coach_operations(voice_control_);
    commands_.add("coach_voice_control", [this](CommandCall& call) {
        // The label tells the control which window is asking; the payload is passed on as it came,
        // and the scope is that of the call.
        return voice_control_.coach_voice_control(call.window.label(), call["payload"], call.scope);
    });
    commands_.add("launcher_retry", [this](CommandCall& call) { return launcher_.launcher_retry(call.window); });
    // The window is made hidden, and its page calls this when it is ready. The launcher gets the
    // calling window, so it can tell who reported.
    commands_.add("runtime_mark_main_ready",
                  [this](CommandCall& call) { return launcher_.runtime_mark_main_ready(call.window); });
}

}
