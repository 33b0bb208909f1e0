#include "services/companion/runtime_store.hpp"
#include "base/core/text.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/companion/screen_rails.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view told = "win32_window_message";  // by the system, without a look at it

// The companion's windows lie below a game that fills the screen, unless the player wants them above it.
void follow_game(RuntimeRecord& record, std::uint64_t now_ms) {
    const FullscreenMode mode = record.presence.fullscreen_mode;
    if (mode != FullscreenMode::windowed && effective_capture_target(record.presence)) {
        const bool above = mode == FullscreenMode::borderless_fullscreen && record.shell.above_borderless_games();
        record.shell.follow_game("foreground_fullscreen",
                                 above ? ShellState::Place::above_all : ShellState::Place::below_game, now_ms);
    } else {
        record.shell.follow_game(record.presence.detected() ? "game_detected" : "game_not_detected",
                                 ShellState::Place::above_all, now_ms);
    }
}

// What this build of the program can do for it
Json bootstrap(std::uint64_t created_at_ms) {
    return Json::object({{"schemaVersion", "tarnivel_companion_bootstrap_runtime_v1"},
                         {"sessionGatewayEnabled", true},
                         {"mainScreenStreamEnabled", true},
                         {"secondWindowCaptureEnabled", true},
                         {"voiceIngressEnabled", true},
                         {"recordingArchiveEnabled", true},
                         {"runtimeStoreScope", "local_runtime_state_only"},
                         {"updatedAtMs", created_at_ms}});
}

// The service answers in writing; nothing streams its voice to this machine.
Json realtime_output(std::uint64_t created_at_ms) {
    return Json::object({{"schemaVersion", "tarnivel_realtime_output_health_v1"},
                         {"active", false},
                         {"status", "idle"},
                         {"source", "runtime"},
                         {"reason", "not_in_game"},
                         {"epoch", 0},
                         {"recoverable", true},
                         {"updatedAtMs", created_at_ms}});
}

SharedGameCatalog catalog_of(const RuntimeStore& store) {
    return store.read([](const RuntimeRecord& record) { return record.presence.catalog; });
}

}

RuntimeRecord::RuntimeRecord(std::uint64_t now_ms)
    : availability(now_ms),
      power(now_ms),
      session(now_ms),
      shell(now_ms),
      presence(now_ms),
      desktop(now_ms),
      activity(now_ms),
      rails(now_ms),
      catalog(now_ms),
      main_screen(now_ms),
      second_window(now_ms),
      recordings(now_ms),
      audio{.updated_at_ms = now_ms},
      created_at_ms(now_ms),
      updated_at_ms(now_ms) {}

RuntimeRecord::Appearance RuntimeRecord::appearance() const {
    return {.phase = session.phase,
            .capture = audio.capture_phase,
            .microphone = audio.preflight,
            .is_quiet = audio.is_quiet(),
            .listens = audio.listening,
            .gates = rails.gates(),
            .figure = shell.presentation().mode,
            .above_games = shell.above_borderless_games(),
            .shows_notice = shell.shows("blocking_panel")};
}

Json RuntimeRecord::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_runtime_store_v1"},
                         {"bootstrap", bootstrap(created_at_ms)},
                         {"availability", availability.to_json()},
                         {"powerSessionLifecycle", power.to_json()},
                         {"session", session.to_json()},
                         {"windowShell", shell.to_json(to_text(session.phase))},
                         {"presence", presence.to_json()},
                         {"desktopWindowActivity", desktop.to_json()},
                         {"activityPresence", activity.to_json()},
                         {"railGovernor", rails.to_json()},
                         {"windowCatalog", catalog.to_json()},
                         {"mainScreenStream", main_screen.to_json()},
                         {"secondWindowCapture", second_window.to_json()},
                         {"audioIngress", audio.to_json()},
                         {"recordingArchive", recordings.to_json()},
                         {"realtimeOutputHealth", realtime_output(created_at_ms)},
                         {"lastShortcut", last_shortcut},
                         {"updatedAtMs", updated_at_ms}});
}

RuntimeStore& companion_runtime_store(bridge::BridgeState& state) {
    const auto store = state.area<std::unique_ptr<RuntimeStore>>().lock();
    if (!*store) *store = std::make_unique<RuntimeStore>(state.clock());
    return **store;
}

void store_patch_session_transport(RuntimeStore& store, const Json& patch) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.session.patch_transport(patch, now_ms);
        follow_conversation(record, {"transport_context_patch", now_ms});
    });
}

void store_session_apply_gateway_outcome(RuntimeStore& store, const Json& outcome) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        if (record.session.apply_gateway_outcome(outcome, now_ms))
            follow_conversation(record, {"gateway_outcome_applied", now_ms});
    });
}

void store_session_set_phase(RuntimeStore& store, SessionPhase phase, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.session.set_phase(phase, {reason, now_ms});
        follow_conversation(record, {reason, now_ms});
    });
}

void store_session_set_persona_slot(RuntimeStore& store, std::string_view persona) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) { record.session.set_persona(persona, now_ms); });
}

void store_availability_tick(RuntimeStore& store, const Json& payload) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.availability.tick(payload, now_ms);
        refresh_gates(record, {"availability_tick", now_ms});
    });
}

void store_availability_patch(RuntimeStore& store, const Json& payload) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.availability.patch(payload, now_ms);
        refresh_gates(record, {"availability_patch", now_ms});
    });
}

void store_power_session_event(RuntimeStore& store, PowerSessionEvent event) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        follow_power_session(record, event, {.source = told}, now_ms);
    });
}

void store_desktop_session(RuntimeStore& store, const DesktopSessionStatus& status) {
    store.change([seen = desktop_session(status), id = status.id](RuntimeRecord& record, std::uint64_t now_ms) {
        record.presence.desktop_session = seen;
        record.presence.desktop_session.observed_at_ms = now_ms;
        follow_desktop(record, {.source = told, .session_id = id}, now_ms);
    });
}

void store_power_listener_status(RuntimeStore& store, const PowerSession::Listener& listener) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) { record.power.set_listener(listener, now_ms); });
}

void store_recording_material_patch(RuntimeStore& store, const Json& patch) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) { record.recordings.apply(patch, now_ms); });
}

void store_audio_control(RuntimeStore& store, const Json& control) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) { apply_audio_control(record, control, now_ms); });
}

void store_gates(RuntimeStore& store, const Gates& gates, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        const Change change{reason, now_ms};
        if (gates.queue_suspended) {
            record.session.queue_waiting = *gates.queue_suspended;
            record.audio.set_queue_gate(*gates.queue_suspended, change);
        }
        if (gates.muted) record.audio.set_mute_state(*gates.muted, change);
        if (gates.muted == false) record.activity.clear_pause(change);
        if (gates.first_say_blocked) record.audio.set_first_say_blocked(*gates.first_say_blocked, change);
        follow_conversation(record, change);
        follow_hearing(record, change);
        record.main_screen.note(change);
    });
}

void update_companion_shell_surface(RuntimeStore& store, std::string_view key, const SurfacePatch& patch,
                                    std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.patch_surface(key, patch, {reason, now_ms});
    });
}

void store_shell_anchor_visibility(RuntimeStore& store, bool visible) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.set_anchor_visible(visible, now_ms);
        record.catalog.set_active("desktop_pet", visible, now_ms);
    });
}

void store_shell_pointer_policy(RuntimeStore& store, bool click_through) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.set_anchor_click_through(click_through, now_ms);
    });
}

void store_anchor_presentation(RuntimeStore& store, AnchorPresentationMode mode, LogicalSize expanded,
                               std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.set_presentation(mode, expanded, {reason, now_ms});
    });
}

void store_shell_set_fullscreen_layer_policy(RuntimeStore& store, bool above_borderless_games,
                                             std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.set_above_borderless_games(above_borderless_games, {reason, now_ms});
        follow_game(record, now_ms);
    });
}

AnchorPresentation anchor_presentation(const RuntimeStore& store) {
    return store.read([](const RuntimeRecord& record) { return record.shell.presentation(); });
}

PresenceState store_presence_refresh(RuntimeStore& store, const PresenceSight& sight, std::string_view reason) {
    auto seen = sight.observe(*catalog_of(store));
    return store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        apply_presence_observation(record.presence, std::move(seen), reason, now_ms);
        if (record.desktop.observe(record.presence, {reason, now_ms})) record.main_screen.look_again({"", now_ms});
        follow_desktop(record, {.source = fmt::format("desktop_session_poll:{}", trim(reason))}, now_ms);
        refresh_gates(record, {reason, now_ms});
        follow_idleness(record, {reason, now_ms});
        follow_foreground(record, {"", now_ms});
        follow_game(record, now_ms);
        return record.presence;
    });
}

PresenceState store_presence_process_scan(RuntimeStore& store, const PresenceSight& sight, std::string_view reason) {
    auto seen = sight.processes(*catalog_of(store));
    return store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        refresh_gates(record, {reason, now_ms});
        apply_process_watchdog_scan(record.presence, std::move(seen), reason, now_ms);
        follow_game(record, now_ms);
        return record.presence;
    });
}

void store_presence_native_worker_start(RuntimeStore& store, SharedGameCatalog catalog, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        apply_game_catalog(record.presence, std::move(catalog), reason, now_ms);
        record.catalog.mark_games(*record.presence.catalog, now_ms);
        follow_game(record, now_ms);
    });
}

// Every new connection begins a new generation, unless the last one hasn't told anything.
void store_presence_client_connection(RuntimeStore& store, bool connected) {
    store.change_unless(
        [&](const RuntimeRecord& record) {
            const lcu::GameActivity& known = record.presence.gameActivity;
            return known == lcu::league_client_activity && known.connected == connected && !known.phaseObserved;
        },
        [&](RuntimeRecord& record, std::uint64_t now_ms) {
            lcu::set_presence_game_connection(record.presence, lcu::league_client_activity, connected,
                                              lcu::ConnectionGeneration::renewed, now_ms);
        });
}

void store_presence_client_phase(RuntimeStore& store, GamePhase raw_phase, GamePhase effective_phase, bool in_game) {
    const lcu::GamePhaseObservation seen{raw_phase, lcu::game_activity_stage(effective_phase), in_game};
    store.change_unless(
        [&](const RuntimeRecord& record) {
            const lcu::GameActivity& known = record.presence.gameActivity;
            return known == lcu::league_client_activity && known.phaseObserved && known.stage == seen.stage &&
                   known.rawPhase == game_phase_label(raw_phase) && known.activePlay == in_game;
        },
        [&](RuntimeRecord& record, std::uint64_t now_ms) {
            lcu::set_presence_game_phase(record.presence, lcu::league_client_activity, seen, now_ms);
        });
}

void store_presence_gameflow(RuntimeStore& store, GamePhase phase, bool in_game) {
    store.change_unless(
        [&](const RuntimeRecord& record) {
            return record.presence.gameflowPhase == game_phase_label(phase) && record.presence.inGame == in_game;
        },
        [&](RuntimeRecord& record, std::uint64_t now_ms) {
            lcu::set_presence_gameflow_phase(record.presence, phase, in_game, now_ms);
        });
}

void store_admit_user(RuntimeStore& store) {
    store.change_unless([](const RuntimeRecord& record) { return !record.session.gateway.force_logout_required; },
                        [](RuntimeRecord& record, std::uint64_t now_ms) {
                            record.session.gateway = GatewayOutcome{.last_change = {"signed_in", now_ms}};
                            record.session.set_phase(SessionPhase::idle, {"signed_in", now_ms});
                            follow_conversation(record, {"signed_in", now_ms});
                        });
}

void store_forget_user(RuntimeStore& store) {
    store.pending_reply().clear();
    store.change([](RuntimeRecord& record, std::uint64_t now_ms) {
        record.session = SessionState(now_ms);
        record.rails.forget_resuming({.main_screen = true, .second_window = true}, {"user_changed", now_ms});
        record.main_screen = MainScreenStream(now_ms);
        record.second_window = SecondWindowCapture(now_ms, record.second_window.generation() + 1);
        record.recordings = RecordingArchive(now_ms);
        record.shell.forget_user(now_ms);
        record.audio.forget_user(now_ms);
        record.availability.forget_user(now_ms);
        record.activity.clear_pause({"user_changed", now_ms});
        record.last_shortcut = {};
        follow_conversation(record, {"user_changed", now_ms});
        follow_game(record, now_ms);
    });
}

}
