#include "services/lcu/gameflow.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/gameflow_phases.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select_end.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/runtime_catalog.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};

// The common core of both roads.
bool apply_gameflow_phase(ClientLink& link, const std::string& phase, std::string_view source) {
    const std::string old_phase = bridge::current_raw_gameflow_phase(link.bridge);
    const bool has_champ_select = bridge::has_champ_select_session(link.bridge);
    const bool changed = phase != old_phase;
    if (changed) link.observers.phase_changing.notify({old_phase, phase});

    bridge::set_gameflow_phase(link.bridge, phase, source);
    clear_stale_champ_select_on_transition(link, has_champ_select, old_phase, phase);
    if (changed && begins_another_match(phase)) clear_end_of_game_stats(link.bridge);

    const std::string effective = bridge::current_gameflow_phase(link.bridge);
    link.observers.phase_reported.notify({.old_phase = old_phase,
                                          .phase = phase,
                                          .effective_phase = effective,
                                          .in_game = bridge::is_in_game_phase(effective),
                                          .changed = changed});
    return changed;
}

}

bool is_pre_match_phase(std::string_view phase) { return bridge::is_lagging_gameflow_phase(phase); }

bool is_match_phase(std::string_view phase) {
    return one_of(
        phase, {"ChampSelect", "GameStart", "InProgress", "Reconnect", "PreEndOfGame", "WaitingForStats", "EndOfGame"});
}

bool begins_another_match(std::string_view phase) { return one_of(phase, {"GameStart", "InProgress", "ChampSelect"}); }

bool wants_champ_select_probe(bool has_champ_select, std::string_view raw_phase) {
    return has_champ_select || is_pre_match_phase(raw_phase) || raw_phase == "ChampSelect";
}

void observe_gameflow_phase_ws(ClientLink& link, const std::string& phase) {
    const bool changed = apply_gameflow_phase(link, phase, "ws");
    if (changed)
        if (auto told = bridge::retarget_tracker(phase); !told)
            log::warn(target, "failed to update tracker selection profile",
                      {{"err", told.error().text()}, {"phase", phase}});
    emit_gameflow_phase(link, phase);
    publish_lcu_update(link);
    if (!changed) return;
    log::info(target, "LCU WS observed phase transition",
              {{"phase", phase}, {"effective_phase", bridge::current_gameflow_phase(link.bridge)}});
    maybe_capture_end_of_game(link, phase);
}

bool observe_gameflow_phase_http(ClientLink& link, const std::string& phase, std::string_view reason) {
    if (!apply_gameflow_phase(link, phase, "http")) return false;
    if (auto told = bridge::retarget_tracker(phase); !told)
        log::warn(target, "LCU HTTP poll failed to update tracker selection profile",
                  {{"err", told.error().text()}, {"phase", phase}, {"reason", reason}});
    emit_gameflow_phase(link, phase);
    log::info(
        target, "LCU HTTP poll observed phase transition",
        {{"raw_phase", phase}, {"effective_phase", bridge::current_gameflow_phase(link.bridge)}, {"reason", reason}});
    maybe_capture_end_of_game(link, phase);
    return true;
}

bool store_gameflow_session(ClientLink& link, Json session) {
    const bool changed = session != link.bridge.inner.lock()->gameflow_session;
    bridge::set_gameflow_session(link.bridge, session);
    link.observers.session_reported.notify(session);
    return changed;
}

void emit_gameflow_phase(ClientLink& link, const std::string& phase) {
    emit(link, "gameflow-phase", phase);
    emit(link, "game-phase", phase);
    link.observers.phase_announced.notify(phase);
}

bool clear_stale_champ_select_on_transition(ClientLink& link, bool has_champ_select, std::string_view old_phase,
                                            std::string_view phase) {
    old_phase = trim(old_phase);
    phase = trim(phase);
    if (!has_champ_select || old_phase == phase) return false;
    const bool leaves_draft = is_match_phase(phase) && phase != "ChampSelect";
    if (!leaves_draft && !(is_match_phase(old_phase) && is_pre_match_phase(phase))) return false;
    clear_stale_champ_select(link, "gameflow_phase_transition");
    reset_champ_select_miss_count(link.bridge);
    return true;
}

bool ends_fullscreen_notice(const PhaseChange& change, std::optional<std::int64_t> notice_game_id,
                            std::optional<std::int64_t> current_game_id) {
    if (!one_of(change.phase, {"GameStart", "Reconnect", "InProgress"})) return false;
    if (current_game_id.value_or(0) <= 0) current_game_id.reset();
    const bool same_game = notice_game_id && notice_game_id == current_game_id;
    const bool game_begins = change.phase != "Reconnect";
    if (game_begins && change.old_phase == "ChampSelect") return true;
    if (game_begins && one_of(change.old_phase, {"Lobby", "Matchmaking", "ReadyCheck"}) && !same_game) return true;
    return current_game_id && notice_game_id && !same_game;
}

}
