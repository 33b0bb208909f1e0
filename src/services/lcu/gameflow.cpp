/*
 * Takes each phase word that the client reports through one shared step, which compares it with
 * the stored phase, stores it, drops what a finished draft or match left behind and tells the
 * observers. The event road then announces every word, the poll road only one that changed the
 * phase; both look for end-of-game results only on a change. The functions that take no link
 * decide from their arguments alone and touch no stored state.
 */
#include "services/lcu/gameflow.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select_end.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/runtime_catalog.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};

// The common core of both roads.
bool apply_gameflow_phase(ClientLink& link, const std::string& word, std::string_view source) {
    // All three are read before the new word is stored, as afterwards the old phase would equal
    // the new one. Phases are compared, not words: two words with the same phase are no change.
    const GamePhase phase = game_phase_named(word), old_phase = bridge::current_raw_gameflow_phase(link.bridge);
    const bool has_champ_select = bridge::has_champ_select_session(link.bridge);
    const bool changed = phase != old_phase;
    // Sent while the bridge still holds the old phase, so an observer can read the state that is
    // about to be replaced.
    if (changed) link.observers.phase_changing.notify({old_phase, phase});

    bridge::set_gameflow_phase(link.bridge, word, source);
    clear_stale_champ_select_on_transition(link, has_champ_select, old_phase, phase);
    if (changed && begins_another_match(phase)) clear_end_of_game_stats(link.bridge);
    // A failure here is only logged: the phase is already stored and the observers below are still
    // told.
    if (changed)
        if (auto told = bridge::retarget_tracker(phase); !told)
            log::warn(target, "failed to update tracker selection profile",
                      {{"err", told.error().text()}, {"phase", word}, {"source", source}});

    // Read back after storing, because the effective phase may differ from the raw one. in_game
    // follows the effective phase, while changed follows the raw ones. This notice goes out for an
    // unchanged phase too.
    const GamePhase effective = bridge::current_gameflow_phase(link.bridge);
    link.observers.phase_reported.notify({.old_phase = old_phase,
                                          .phase = phase,
                                          .effective_phase = effective,
                                          .in_game = is_playing(effective),
                                          .changed = changed});
    return changed;
}

void log_transition(const ClientLink& link, std::string_view word, std::string_view source) {
    const GamePhase effective = bridge::current_gameflow_phase(link.bridge);
    log::info(target, "the League client's phase has changed",
              {{"phase", word}, {"effective_phase", game_phase_label(effective)}, {"source", source}});
}

}

bool begins_another_match(GamePhase phase) {
    return one_of(phase, {GamePhase::game_start, GamePhase::in_progress, GamePhase::champ_select});
}

bool wants_champ_select_probe(bool has_champ_select, GamePhase phase) {
    return has_champ_select || is_before_draft(phase) || phase == GamePhase::champ_select;
}

void observe_gameflow_phase_ws(ClientLink& link, const std::string& word) {
    const bool changed = apply_gameflow_phase(link, word, "ws");
    emit_gameflow_phase(link, word);
    publish_lcu_update(link);
    if (!changed) return;
    log_transition(link, word, "ws");
    maybe_capture_end_of_game(link, game_phase_named(word));
}

bool observe_gameflow_phase_http(ClientLink& link, const std::string& word, std::string_view reason) {
    if (!apply_gameflow_phase(link, word, "http")) return false;
    emit_gameflow_phase(link, word);
    log_transition(link, word, reason);
    maybe_capture_end_of_game(link, game_phase_named(word));
    return true;
}

bool store_gameflow_session(ClientLink& link, Json session) {
    // Compared before storing, or the two would be equal every time. The lock lasts only for this
    // statement, so it is released before set_gameflow_session runs. Observers get the session
    // even when it is unchanged.
    const bool changed = session != link.bridge.inner.lock()->gameflow_session;
    bridge::set_gameflow_session(link.bridge, session);
    link.observers.session_reported.notify(session);
    return changed;
}

void emit_gameflow_phase(ClientLink& link, const std::string& word) {
    emit(link, "gameflow-phase", word);
    emit(link, "game-phase", word);
    link.observers.phase_announced.notify(game_phase_named(word));
}

bool clear_stale_champ_select_on_transition(ClientLink& link, bool has_champ_select, GamePhase old_phase,
                                            GamePhase phase) {
    if (!has_champ_select || old_phase == phase) return false;
    const auto is_of_match = [](GamePhase one) { return is_drafting_or_playing(one) || is_match_over(one); };
    // Looks only at the new phase: a stored session goes on any change into a match or its
    // results, whatever came before, but not on a change into champ_select itself.
    const bool leaves_draft = is_of_match(phase) && phase != GamePhase::champ_select;
    // An unknown phase says nothing about where the player is, so it doesn't count as leaving the
    // match.
    const bool leaves_match = is_of_match(old_phase) && phase != GamePhase::unknown && is_before_draft(phase);
    if (!leaves_draft && !leaves_match) return false;
    clear_stale_champ_select(link, "gameflow_phase_transition");
    reset_champ_select_miss_count(link.bridge);
    return true;
}

bool ends_fullscreen_notice(const PhaseChange& change, std::optional<std::int64_t> notice_game_id,
                            std::optional<std::int64_t> current_game_id) {
    if (!is_loading_or_playing(change.phase)) return false;
    // An id of 0 or less means no game. Without this, a notice noted for 0 and a current id of 0
    // would pass for the same game below.
    if (current_game_id.value_or(0) <= 0) current_game_id.reset();
    const bool same_game = notice_game_id && notice_game_id == current_game_id;
    const bool game_begins = change.phase != GamePhase::reconnect;
    if (game_begins && change.old_phase == GamePhase::champ_select) return true;
    // From the lobby the notice stays only if both ids are known and equal: 7 and 7 keep it, 7 and
    // none end it.
    if (game_begins && is_in_lobby(change.old_phase) && !same_game) return true;
    // In the remaining cases, a reconnect among them, only two known and different ids end it: 7
    // and 8 do, 7 and none don't.
    return current_game_id && notice_game_id && !same_game;
}

}
