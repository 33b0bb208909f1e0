#include "services/companion/runtime_gates.hpp"
#include "base/core/json_fields.hpp"
#include "services/companion/patch_fields.hpp"
#include "services/companion/presence_gate.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/screen_rails.hpp"

namespace tarnivel::companion {

namespace {

using Desktop = PowerSession::Desktop;

void write_presence_gate(RuntimeRecord& record, Change change) {
    const GatewayOutcome& gateway = record.session.gateway;
    const Availability& availability = record.availability;
    PresenceGate gate = presence_gate(record);
    record.presence.gate = {
        .allowed = gate.tick,
        .reason = std::move(gate.reason),
        .queue_suspended = gateway.queue_waiting || availability.queue_waiting || record.session.queue_waiting,
        .maintenance_active = gateway.maintenance_active || availability.maintenance_active,
        .rebind_required = gateway.rebind_required || availability.rebind_required,
        .force_logout_required = gateway.force_logout_required || availability.force_logout_required,
        .runtime_allowed = availability.runtime_allowed && gateway.runtime_allowed && !availability.is_recovering(),
        .updated_at_ms = change.now_ms};
    record.presence.last_scan_reason = trim(change.reason);
}

RailGates rail_gates(const RuntimeRecord& record) {
    const GatewayOutcome& gateway = record.session.gateway;
    const Availability& availability = record.availability;
    const AudioIngress& audio = record.audio;
    return {.terminal = gateway.force_logout_required || availability.force_logout_required || gateway.terminal ||
                        record.session.phase == SessionPhase::ended,
            .queue = gateway.queue_waiting || record.session.queue_waiting || availability.queue_waiting ||
                     audio.queue_suspended,
            .runtime = !availability.runtime_allowed || availability.is_recovering() || gateway.runtime_suspended ||
                       availability.maintenance_active || gateway.maintenance_active || availability.rebind_required ||
                       gateway.rebind_required || record.session.phase == SessionPhase::suspended,
            .activity = record.activity.is_paused(),
            .mute = audio.is_quiet(),
            .first_say = audio.first_say_blocked};
}

// Hidden, or muted by the user or by itself, it has nothing to notice of him.
bool notices_user(const RuntimeRecord& record) { return record.shell.anchor().visible && !record.audio.muted; }

void refresh_activity(RuntimeRecord& record, Change change) {
    const RailGates gates = rail_gates(record);
    const bool may_run = !gates.terminal && !gates.queue && !gates.runtime && !gates.first_say;
    record.activity.set_companion_active(may_run && record.session.gateway.runtime_allowed && notices_user(record),
                                         change);
}

void fall_silent(RuntimeRecord& record, ActivityPresence::Action action, std::uint64_t now_ms) {
    const Change change{ActivityPresence::to_text(action), now_ms};
    record.audio.set_mute_state(true, change);
    follow_hearing(record, change);
}

std::string_view why_away(const PowerSession& power) {
    if (power.is_asleep()) return "power_suspended";
    if (power.desktop() == Desktop::locked) return "desktop_session_locked";
    return power.desktop() == Desktop::disconnected ? "desktop_session_disconnected"
                                                    : "desktop_session_not_interactive";
}

// What must be done again, and hadn't been yet when the user left once more
Recovery unfinished_recovery(const Availability::Lifecycle& lifecycle) {
    if (lifecycle.reconnect_pending) return Recovery::reconnect_and_deferred_init;
    return lifecycle.deferred_init_pending ? Recovery::deferred_init : Recovery::none;
}

bool takes_user_away(PowerSessionEvent event) {
    using enum PowerSessionEvent;
    return event == power_suspend || event == session_lock || event == session_disconnect || event == session_logoff ||
           event == session_poll_non_interactive;
}

std::optional<PowerSessionEvent> event_of(const DesktopSession& seen, const PowerSession& known) {
    using enum PowerSessionEvent;
    const auto unless = [&](Desktop desktop, PowerSessionEvent event) {
        return known.desktop() == desktop ? std::nullopt : std::optional(event);
    };
    if (seen.lock_state == "locked") return unless(Desktop::locked, session_lock);
    if (seen.connection_state == "disconnected") return unless(Desktop::disconnected, session_disconnect);
    if (!seen.is_interactive) return unless(Desktop::non_interactive, session_poll_non_interactive);
    // A system that doesn't answer hasn't said that the user is back.
    if (seen.connection_state == "unknown" || (known.desktop() == Desktop::unknown && known.awaits_user())) return {};
    return unless(Desktop::interactive, known.desktop() == Desktop::locked ? session_unlock : session_desktop_ready);
}

// They speak of being muted in its own words, too.
std::optional<bool> read_audio_flag(const Json& control, Keys keys) {
    const Json& value = first_present_key(control, keys);
    const std::string word = ascii_lower(json_trimmed_text(value).value_or(""));
    if (word == "muted") return true;
    return word == "unmuted" ? std::optional(false) : read_patch_bool_lenient(value);
}

}

void recompute_rails(RuntimeRecord& record, Change change) {
    refresh_activity(record, change);  // which may end a pause
    const VisualRails running = looking(record);
    const RailGovernor::Outcome outcome = record.rails.apply(rail_gates(record), running, change);
    if (outcome == RailGovernor::Outcome::resumed) {
        look_on(record, change.now_ms);
    } else if (outcome != RailGovernor::Outcome::none) {
        record.session.suppress_reply({record.rails.reason(), change.now_ms});
        stop_looking(record, running, change.now_ms);
    }
    record.session.last_change.at_ms = change.now_ms;
}

void refresh_gates(RuntimeRecord& record, Change change) {
    write_presence_gate(record, change);
    recompute_rails(record, change);
}

void follow_conversation(RuntimeRecord& record, Change change) {
    record.availability.follow_session(record.session, change);
    refresh_gates(record, change);
}

void follow_hearing(RuntimeRecord& record, Change change) {
    recompute_rails(record, change);
    const AudioIngress& audio = record.audio;
    TurnTrace& turn = record.session.turn;
    turn.voice_mode = audio.mode_name();
    turn.mute_state = audio.mute_state();
    turn.first_say_pending = audio.first_say_pending;
    turn.first_say_blocked = audio.first_say_blocked;
    turn.reply_active = record.session.reply_active;
    turn.main_screen_status = record.main_screen.status_name();
    turn.main_screen_source_type = to_text(record.main_screen.source().type);
    turn.main_screen_source_active = record.main_screen.has_source();
    turn.main_screen_source_ended = record.main_screen.has_lost_source();
    turn.second_window_status = record.second_window.status_name();
    turn.second_window_running = record.second_window.is_running();
    turn.second_window_source_selected = record.second_window.has_target();
    record.session.follow_turn();
    std::tie(record.session.main_screen_streaming, record.session.second_window_active) = record.looks();
    turn.last_change = record.session.last_change = {"turn_trace_applied", change.now_ms};
}

void follow_power_session(RuntimeRecord& record, PowerSessionEvent event, const Teller& teller, std::uint64_t now_ms) {
    if (takes_user_away(event)) record.power.require(unfinished_recovery(record.availability.lifecycle));
    const PowerSessionTransition transition = record.power.apply(event, teller.source, teller.session_id, now_ms);
    record.availability.follow_power_session(transition, record.session);
    // How long he was away is judged before anything may listen again.
    if (record.power.is_suspended()) {
        record.activity.leave(why_away(record.power), now_ms);
    } else if (record.activity.come_back(now_ms) && notices_user(record)) {
        record.activity.pause_after_absence(now_ms);
        fall_silent(record, ActivityPresence::Action::auto_pause_away_return, now_ms);
    }
    refresh_gates(record, {transition.reason, now_ms});
}

void follow_desktop(RuntimeRecord& record, const Teller& teller, std::uint64_t now_ms) {
    if (const auto event = event_of(record.presence.desktop_session, record.power))
        follow_power_session(record, *event, teller, now_ms);
}

void follow_idleness(RuntimeRecord& record, Change change) {
    const auto action = record.activity.observe_idle(record.presence.desktop_session.input_idle_ms, change);
    if (action == ActivityPresence::Action::auto_pause_idle) fall_silent(record, action, change.now_ms);
}

void apply_audio_control(RuntimeRecord& record, const Json& control, std::uint64_t now_ms) {
    AudioIngress& audio = record.audio;
    const Change change{read_patch_text_clipped(control["reason"]).value_or("audio_control"), now_ms};
    if (const auto mode = first_present_key(control, {"voiceMode", "voice_mode"}).as_text())
        audio.set_voice_mode(parse_voice_mode(*mode), change);
    const auto muted = read_audio_flag(control, {"muted", "isMuted", "is_muted"});
    if (muted) audio.set_mute_state(*muted, change);
    if (const auto pending = read_audio_flag(control, {"firstSayPending", "first_say_pending"}))
        audio.set_first_say_pending(*pending, change);
    if (const auto blocked = read_audio_flag(control, {"firstSayBlocked", "first_say_blocked"}))
        audio.set_first_say_blocked(*blocked, change);
    audio.set_queue_gate(
        read_audio_flag(control, {"queueSuspended", "queue_suspended"}).value_or(record.session.queue_waiting), change);
    if (const auto listening = read_audio_flag(control, {"listening"})) audio.set_listening(*listening, change);
    if (const auto interrupted = read_audio_flag(control, {"interruptedReply", "interrupted_reply"}))
        audio.set_reply_interrupted(*interrupted, change);
    if (muted == false) record.activity.clear_pause(change);
    follow_hearing(record, change);
}

}
