#pragma once
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/companion/activity_presence.hpp"
#include "services/companion/audio_ingress.hpp"
#include "services/companion/availability.hpp"
#include "services/companion/desktop_activity.hpp"
#include "services/companion/presence_observation.hpp"
#include "services/companion/recording_archive.hpp"
#include "services/companion/second_window_capture.hpp"
#include "services/companion/session_state.hpp"
#include "services/companion/shell_state.hpp"
#include "services/companion/visible_reply.hpp"
#include "services/companion/window_catalog.hpp"

namespace tarnivel::companion {

// All that the companion knows while the program runs. Nothing of it is ever written to disk.
struct RuntimeRecord {
    explicit RuntimeRecord(std::uint64_t now_ms);

    Availability availability;
    PowerSession power;
    SessionState session;
    ShellState shell;
    PresenceState presence;
    DesktopActivity desktop;
    ActivityPresence activity;
    RailGovernor rails;
    WindowCatalog catalog;
    MainScreenStream main_screen;
    SecondWindowCapture second_window;
    RecordingArchive recordings;
    AudioIngress audio;
    Json last_shortcut;                          // null until there was one
    std::uint64_t created_at_ms, updated_at_ms;  // Unix time, as all others

    // Whether it streams the main screen, and watches the second window: its conversation mirrors both
    std::pair<bool, bool> looks() const { return {main_screen.is_streaming(), second_window.is_running()}; }
    // What its windows show of all this
    struct Appearance {
        SessionPhase phase;
        AudioIngress::Phase capture;
        AudioIngress::Preflight microphone;
        bool is_quiet, listens;
        RailGates gates;
        AnchorPresentationMode figure;
        bool above_games, shows_notice;
        bool operator==(const Appearance&) const = default;
    };
    Appearance appearance() const;
    Json to_json() const;
};

// Owns the record. Its lock is held only while something is changed or copied: look at the machine first, then change.
class RuntimeStore {
public:
    explicit RuntimeStore(Clock& clock) : clock_(clock), record_(clock.unix_ms_u64()) {}

    // apply(record, now_ms) returns what the caller wants to know of it, as a copy.
    template <class F>
    auto change(F apply) {
        return change_locked(*record_.lock(), apply);
    }
    // The same, unless it says so already: then not even its time changes.
    template <class Test, class F>
    void change_unless(Test is_known, F apply) {
        const auto record = record_.lock();
        if (!is_known(std::as_const(*record))) change_locked(*record, apply);
    }
    template <class F>
    auto read(F look) const {
        const auto record = record_.lock();
        return look(*record);
    }
    Json to_json() const { return record_.copy().to_json(); }  // as pages get it
    std::uint64_t now_ms() const { return clock_.unix_ms_u64(); }
    Clock& clock() const { return clock_; }

    // Not part of what pages get of the companion: they ask for it by itself.
    PendingReply& pending_reply() { return pending_reply_; }

    // Waits until the companion may hear less than its open microphone does.
    Result<> wait_for_silence(const Scope& scope) { return silence_.wait(scope); }
    // Waits until its windows have something new to show.
    Result<> wait_for_new_appearance(const Scope& scope) { return new_appearance_.wait(scope); }

private:
    template <class F>
    auto change_locked(RuntimeRecord& record, F& apply) {
        const AtExit checked([&, heard = record.audio.uses_microphone(), looked = record.looks(),
                              shown = record.appearance()] {
            if (record.looks() != looked)
                std::tie(record.session.main_screen_streaming, record.session.second_window_active) = record.looks();
            const bool hears = record.audio.uses_microphone();
            if (hears ? record.rails.is_blocked() : heard) silence_.raise();
            if (record.appearance() != shown) new_appearance_.raise();
        });
        record.updated_at_ms = clock_.unix_ms_u64();
        return apply(record, record.updated_at_ms);
    }

    Clock& clock_;
    Signal silence_, new_appearance_;
    Guarded<RuntimeRecord> record_;
    PendingReply pending_reply_;
};

// The program's own
RuntimeStore& companion_runtime_store(bridge::BridgeState& state);

// The companion's conversation
void store_patch_session_transport(RuntimeStore& store, const Json& patch);
void store_session_apply_gateway_outcome(RuntimeStore& store, const Json& outcome);
void store_session_set_phase(RuntimeStore& store, SessionPhase phase, std::string_view reason);
void store_session_set_persona_slot(RuntimeStore& store, std::string_view persona);

// What keeps it from acting
void store_availability_tick(RuntimeStore& store, const Json& payload);
void store_availability_patch(RuntimeStore& store, const Json& payload);
void store_power_session_event(RuntimeStore& store, PowerSessionEvent event);
void store_desktop_session(RuntimeStore& store, const DesktopSessionStatus& status);
void store_power_listener_status(RuntimeStore& store, const PowerSession::Listener& listener);

// How it listens
void store_audio_control(RuntimeStore& store, const Json& control);
struct Gates {  // those that are given
    std::optional<bool> queue_suspended, muted, first_say_blocked;
};
void store_gates(RuntimeStore& store, const Gates& gates, std::string_view reason);

// Its windows
void update_companion_shell_surface(RuntimeStore& store, std::string_view key, const SurfacePatch& patch,
                                    std::string_view reason);
void store_shell_anchor_visibility(RuntimeStore& store, bool visible);
void store_shell_pointer_policy(RuntimeStore& store, bool click_through);
void store_anchor_presentation(RuntimeStore& store, AnchorPresentationMode mode, LogicalSize expanded,
                               std::string_view reason);
void store_shell_set_fullscreen_layer_policy(RuntimeStore& store, bool above_borderless_games, std::string_view reason);
AnchorPresentation anchor_presentation(const RuntimeStore& store);

// The player's games, as the machine shows them. These look at it, which takes a moment.
PresenceState store_presence_refresh(RuntimeStore& store, const PresenceSight& sight, std::string_view reason);
PresenceState store_presence_process_scan(RuntimeStore& store, const PresenceSight& sight, std::string_view reason);
void store_presence_native_worker_start(RuntimeStore& store, SharedGameCatalog catalog, std::string_view reason);

// And as the League client tells
void store_presence_client_connection(RuntimeStore& store, bool connected);
void store_presence_client_phase(RuntimeStore& store, GamePhase raw_phase, GamePhase effective_phase, bool in_game);
void store_presence_gameflow(RuntimeStore& store, GamePhase phase, bool in_game);

// What is recorded of his matches, as those who record tell it
void store_recording_material_patch(RuntimeStore& store, const Json& patch);

// Whoever was to be signed out has signed in again.
void store_admit_user(RuntimeStore& store);

// Another user finds nothing of the last one. What is about the machine and its games stays.
void store_forget_user(RuntimeStore& store);

}
