/*
 * Decides who may use the microphone: the overlay's game voice, the companion's windows or a line
 * to friends. Changes of the game's phase and reports from the page meet in
 * apply_game_voice_phase, which takes the microphone for game voice or gives it up. The acquire
 * functions check the caller and hand back the lock on the state, to be held while a microphone
 * opens. A turn goes through begin, end and finish, a session through begin and end, and each
 * later step is refused once its id has been replaced.
 */
#include "services/voice/game_voice.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

constexpr log::Target target{"tarnivel_app_lib::game_voice_input"};
constexpr std::string_view overlay = "overlay-main", main_window = "main";
constexpr std::string_view takes_over = "game_voice_owner", game_left = "game_left", signed_out = "auth_required";

Result<> refuse_if(bool refused, std::string_view why) {
    if (refused) return fail(std::string(why));
    return {};
}

}

bool GameVoice::is_game_running() const { return is_loading_or_playing(parts_.phase()); }

void GameVoice::sync_game_voice_with_phase(GamePhase phase) {
    const auto state = state_.lock();
    apply_game_voice_phase(*state, phase, is_overlay_ready());
}

void GameVoice::resync_game_voice(bool is_mounted) {
    const auto state = state_.lock();
    apply_game_voice_phase(*state, parts_.phase(), is_mounted);
}

// The caller holds the lock on the state. Both old values are swapped out before any return, so
// each change is seen once, and a second call with the same phase and page does nothing.
void GameVoice::apply_game_voice_phase(State& state, GamePhase phase, bool is_ready) {
    const bool runs = is_loading_or_playing(phase);
    const bool was_mounted = is_mounted_.exchange(is_ready);
    const bool was_in_game = std::exchange(state.in_game, runs);
    // Either loss is enough. If the page goes while the match runs, in_game stays true, and the
    // page's return counts as news below.
    if ((was_in_game && !runs) || (was_mounted && !is_ready)) return release(state);
    // With the page ready, news is a new page or a new match; without it, just a new match. A
    // match that starts before its page therefore takes the microphone twice: first with
    // gameVoiceActive false, then with true.
    const bool is_news = is_ready ? !was_mounted || !was_in_game : !was_in_game;
    if (!runs || !is_news) return;
    take_microphone(state);
    emit_voice_input_recheck(is_ready, takes_over);
}

void GameVoice::take_microphone(State& state) const {
    stop_game_voice_workers(state, takes_over);
    parts_.ports.reset_companion_capture(takes_over);
}

// Workers are stopped only if game voice has a turn or a session, so a companion that is recording
// when the match ends isn't cut off by this. The key and the notice don't depend on it.
void GameVoice::release(State& state) const {
    if (!state.turn_id.empty() || !state.session_id.empty()) stop_game_voice_workers(state, game_left);
    parts_.release_key(game_left);
    emit_voice_input_recheck(false, game_left);
}

// Stops whatever records or listens, whoever started it, as neither call names an id. The
// companion's turn is read first, so that the coach can be resumed for it as well.
void GameVoice::stop_game_voice_workers(State& state, std::string_view reason) const {
    const std::string companion_turn = parts_.ports.companion().turn_id;
    parts_.turns.cancel_voice_capture();
    parts_.listening.stop_voice_activity();
    // The ids are cleared while the list is built, before the first resume. Empty ones are
    // skipped.
    for (const std::string& speech :
         {std::exchange(state.turn_id, {}), std::exchange(state.session_id, {}), companion_turn})
        if (!speech.empty()) parts_.ports.resume_coach(speech);
    state.turn_is_recorded = false;
    log::info(target, "voice input workers stopped", {{"reason", reason}});
}

void GameVoice::emit_voice_input_recheck(bool is_active, std::string_view reason) const {
    parts_.tell_companion(Json::object({{"gameVoiceActive", is_active}, {"reason", reason}}));
}

void GameVoice::stop_game_voice_for_sign_out() {
    {
        const auto state = state_.lock();
        // The window is forgotten first, outside the condition below, so it is cleared even when
        // nothing has to be stopped.
        const bool companion_heard = !std::exchange(state->companion_window, {}).empty();
        if (companion_heard || !state->turn_id.empty() || !state->session_id.empty() ||
            !parts_.ports.companion().turn_id.empty()) {
            stop_game_voice_workers(*state, signed_out);
            parts_.ports.reset_companion_capture(signed_out);
        }
    }
    // Comes after the lock is dropped, and also when nothing was recording.
    parts_.release_key(signed_out);
}

void GameVoice::silence_companion() {
    const auto state = state_.lock();
    const CompanionListening companion = parts_.ports.companion();
    // A companion that hears nothing may still have a turn or a listener open, so the code goes on
    // to close those, but leaves out the reset.
    const bool hears = companion.is_listening || companion.is_capturing;
    // What the main window records is for itself, whatever holds back the companion.
    if (hears && (!companion.is_blocked || state->companion_window == main_window)) return;
    close_companion_microphone(*state);
    if (hears) parts_.ports.reset_companion_capture("companion_held_back");
}

void GameVoice::leave_companion_page(std::string_view window) {
    const auto state = state_.lock();
    // The state remembers just the last window that got the microphone. Another one that leaves
    // must not end its recording.
    if (state->companion_window != window) return;
    close_companion_microphone(*state);
    parts_.ports.reset_companion_capture("companion_page_left");
}

// And nobody else's
void GameVoice::close_companion_microphone(const State& state) const {
    const std::string turn = parts_.ports.companion().turn_id;
    // The coach is resumed only if this very turn was still there to cancel.
    if (!turn.empty() && parts_.turns.cancel_voice_capture(turn)) parts_.ports.resume_coach(turn);
    // Game voice listens through the same object. Stopping without an id would end its session
    // too, so a session that is set keeps it running.
    if (state.session_id.empty()) parts_.listening.stop_voice_activity();
}

// The lock comes before the checks, so a release on another thread waits until the caller is done.
// The order of the checks decides which code is given when several apply: busy, then sign-in, then
// the game.
Result<GameVoice::Hold> GameVoice::acquire_game_voice_input() {
    Hold state = state_.lock();
    TRY(refuse_if(parts_.ports.is_voice_room_recording(), "voice_input_busy"));
    TRY(refuse_if(!parts_.is_signed_in(), signed_out));
    TRY(refuse_if(!is_game_running() || !is_overlay_ready(), game_left));
    return state;
}

Result<GameVoice::Hold> GameVoice::acquire_for_room() {
    Hold state = state_.lock();
    // A turn that has been recorded and waits for its text no longer needs the microphone, so it
    // doesn't stand in the way.
    const bool is_recording = !state->turn_id.empty() && !state->turn_is_recorded;
    const CompanionListening companion = parts_.ports.companion();
    TRY(refuse_if(is_recording || !state->session_id.empty() || companion.is_listening || companion.is_capturing,
                  "voice_input_busy"));
    return state;
}

// The overlay needs a running match, the main window a signed-in user and no match. Other windows
// pass here and are judged in acquire_for_companion.
Result<> GameVoice::check_voice_surface(std::string_view window) const {
    if (window == overlay) return refuse_if(!is_game_running(), game_left);
    return window == main_window ? check_outside_game() : Result<>();
}

Result<> GameVoice::check_outside_game() const {
    TRY(refuse_if(!parts_.is_signed_in(), signed_out));
    return refuse_if(is_game_running(), "game_voice_active");
}

// Reads the phase and the atomic flag without the lock on the state, which may be held while a
// microphone opens. Loading isn't enough here, unlike in is_game_running.
bool GameVoice::asr_prewarm_allowed() const {
    return parts_.phase() == GamePhase::in_progress && is_overlay_ready() && parts_.is_signed_in();
}

Result<GameVoice::Hold> GameVoice::acquire_for_companion(std::string_view window, MicrophoneUse use) {
    const bool listens = use == MicrophoneUse::listening;
    Hold state = state_.lock();
    TRY(refuse_if(parts_.ports.is_voice_room_recording(), "voice_input_busy"));
    if (window == main_window) TRY(check_outside_game());
    const GamePhase phase = parts_.phase();
    // The phase may have changed without a sync so far. Catching up under this lock can stop or
    // reset the companion, which is why its state is read only afterwards.
    apply_game_voice_phase(*state, phase, is_overlay_ready());
    const CompanionListening companion = parts_.ports.companion();
    const bool runs = is_loading_or_playing(phase);
    if (window == overlay) {
        TRY(refuse_if(!runs, game_left));
    } else if (window == main_window) {
        TRY(refuse_if(listens, "voice_surface_unavailable"));
        // The phase was read anew after check_outside_game, and a match may have begun in between.
        TRY(refuse_if(runs, "game_voice_active"));
        TRY(refuse_if(companion.is_capturing, "voice_input_busy"));
        TRY(refuse_if(companion.is_muted, voice_text("muted")));
    } else if (one_of(window, {"companion-pet", "companion-input"})) {
        // Listening can't start during a recording, but a single turn may start while the
        // companion listens.
        TRY(refuse_if(listens && companion.is_capturing, "voice_input_busy"));
        // These windows give way only once the overlay can record. While a match loads without its
        // page, they may still be used; the main window may not.
        TRY(refuse_if(runs && is_overlay_ready(), "game_voice_active"));
        TRY(refuse_if(companion.is_muted,
                      listens ? voice_text("quiet_hears_nothing") : voice_text("quiet_records_nothing")));
        // is_blocked refuses both uses, holds_back just listening.
        TRY(refuse_if(companion.is_blocked || (listens && companion.holds_back),
                      listens ? voice_text("hears_nothing_now") : voice_text("records_nothing_now")));
    } else {
        return fail("voice_surface_unavailable");
    }
    // silence_companion and leave_companion_page go by this name. The overlay isn't part of the
    // companion and leaves it as it was.
    if (window != overlay) state->companion_window = window;
    return state;
}

Result<Json> GameVoice::begin_game_voice_turn(std::string_view turn_id, std::string_view device_key) {
    const std::string id = voice_id(turn_id);
    if (id.empty()) return fail(voice_text("turn_without_id"));
    const Hold state = TRY(acquire_game_voice_input());
    // Comes before take_microphone, so that a missing device doesn't cost the companion its
    // recording.
    TRY(read_voice_input_devices(parts_.source).check_available());
    take_microphone(*state);
    TRY(parts_.turns.start_voice_capture(id, device_key));
    // Set only after the start has succeeded. If it fails, take_microphone has already cleared the
    // old id, and no turn is left.
    state->turn_id = id;
    parts_.ports.pause_coach(id);
    return Json::object({{"success", true}, {"turnId", id}});
}

Result<Json> GameVoice::end_game_voice_turn(std::string_view turn_id) {
    const Hold state = state_.lock();
    const std::string id = voice_id(turn_id);
    TRY(refuse_if(id.empty() || state->turn_id != id, "voice_input_replaced"));
    const CaptureResult result = TRY(parts_.turns.complete_voice_capture(id));
    parts_.ports.resume_coach(id);
    // A recording that was too short keeps its id but stays unrecorded, so check_recorded_turn
    // refuses it while finish_game_voice_turn still accepts it.
    state->turn_is_recorded = result.success();
    return result.to_json();
}

Result<Json> GameVoice::finish_game_voice_turn(std::string_view turn_id, Outcome outcome) {
    const Hold state = state_.lock();
    const std::string id = voice_id(turn_id);
    TRY(refuse_if(id.empty() || state->turn_id != id, "voice_input_replaced"));
    // While the text is being submitted the turn stays, so a later call can still finish it. The
    // reply then has success false and phase "submitting".
    const bool is_over = outcome != Outcome::submitting;
    if (is_over) {
        state->turn_id.clear();
        state->turn_is_recorded = false;
    }
    return Json::object({{"success", outcome == Outcome::success}, {"phase", is_over ? "complete" : "submitting"}});
}

Json GameVoice::cancel_game_voice_capture(std::string_view turn_id) {
    const Hold state = state_.lock();
    const std::string id = voice_id(turn_id);
    // An empty id means whichever turn there is. One that names another turn changes nothing, so a
    // late cancel can't hit the turn that followed.
    const bool cancels = !state->turn_id.empty() && (id.empty() || id == state->turn_id);
    if (cancels) {
        const std::string held = std::exchange(state->turn_id, {});
        state->turn_is_recorded = false;
        parts_.turns.cancel_voice_capture(held);
        parts_.ports.resume_coach(held);
    }
    return Json::object({{"success", cancels}});
}

Result<Json> GameVoice::begin_game_auto_listen(std::string_view session_id, std::string_view device_key,
                                               const std::optional<std::string>& language) {
    const Hold state = TRY(acquire_game_voice_input());
    TRY(read_voice_input_devices(parts_.source).check_available());
    // Like the device, the speech models are checked before anybody loses the microphone.
    if (language) TRY(parts_.check_local_speech(*language));
    take_microphone(*state);
    Json status = TRY(parts_.listening.start_voice_activity_session(session_id, device_key));
    state->session_id = voice_id(session_id);
    return Json::object({{"success", true}, {"status", std::move(status)}});
}

Json GameVoice::end_game_auto_listen(std::string_view session_id, std::string_view reason) {
    const Hold state = state_.lock();
    const std::string id = voice_id(session_id);
    // An empty id ends whichever session there is; a foreign one is answered with success false.
    if (state->session_id.empty() || (!id.empty() && id != state->session_id))
        return Json::object({{"success", false}});
    const std::string held = std::exchange(state->session_id, {});
    Json status = parts_.listening.stop_voice_activity(held);
    parts_.ports.resume_coach(held);
    log::info(target, "game automatic voice stopped", {{"reason", reason}});
    return Json::object({{"success", true}, {"status", std::move(status)}});
}

Result<> GameVoice::check_recorded_turn(std::string_view turn_id) {
    const Hold state = state_.lock();
    // Fails before the turn is recorded, and again once it is finished, cancelled or replaced.
    return refuse_if(!state->turn_is_recorded || state->turn_id != voice_id(turn_id), "voice_input_replaced");
}

Result<> GameVoice::check_session(std::string_view session_id) {
    const Hold state = state_.lock();
    // The test for empty comes first, because an empty id would otherwise equal the empty one of
    // no session.
    return refuse_if(state->session_id.empty() || state->session_id != voice_id(session_id), "voice_input_replaced");
}

}
