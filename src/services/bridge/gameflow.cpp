/*
 * Turns the League client's connection, phase words and gameflow sessions into facts about the
 * current game: its id, queue, map and mode, the platform, and whether a match is running. Phase
 * and session arrive separately, so both setters store their part and then run observe and
 * refresh_authoritative_game, which read the two together. Changes happen under the inner lock;
 * phase news, broadcasts and the settings write wait until it is released. Helpers that take a
 * BridgeInner expect the caller to hold that lock.
 */
#include "services/bridge/gameflow.hpp"
#include <algorithm>
#include <array>
#include "base/core/log.hpp"
#include "base/core/monotonic.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::bridge {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ws_server"};
constexpr std::string_view last_server_key = "mayhemLastConnectedServer";

// Feeds the tracker the raw phase and the session's game id. Queries call it as well as setters,
// because the tracker also goes by the time, which has to be monotonic.
LiveGameSessionView observe(BridgeInner& inner, std::uint64_t now) {
    const GamePhase phase = game_phase_named(inner.raw_gameflow_phase);
    auto view = observe_live_game_session(inner.live_game_session, phase, extract_game_id(inner.gameflow_session), now);
    // A client that was started anew may have shown its lobby first.
    const bool goes_on = inner.live_game_session.active && is_playing(phase);
    // If game 77 was marked finished on a lobby phase but the tracker still runs 77 in a playing
    // phase, the mark is lifted. Otherwise set_gameflow_session would go on ignoring that game's
    // facts.
    if (goes_on && inner.finished_game_id == inner.live_game_session.game_id) inner.finished_game_id.reset();
    return view;
}

// The record lives only while a game with an id is loading or being played. With a connection it
// is written anew each time; without one it is kept as long as the game id stays the same, so it
// survives a client that closes during the match.
void refresh_authoritative_game(BridgeInner& inner) {
    const auto id = extract_game_id(inner.gameflow_session);
    if (!id || !is_loading_or_playing(effective_phase(inner))) {
        inner.authoritative_game.reset();
    } else if (inner.lcu_connection) {
        inner.authoritative_game = AuthoritativeGameRecord{inner.lcu_connection->lockfilePath, *id,
                                                           classify_client_region(*inner.lcu_connection)};
    } else if (inner.authoritative_game && inner.authoritative_game->game_id != *id) {
        inner.authoritative_game.reset();
    }
}

// Everything that was learnt from one client is gone with it.
void forget_client(BridgeInner& inner) {
    inner.gameflow_transport_available = false;
    inner.gameflow_local_puuid.clear();
    // Raised, not reset, so that a number taken under the earlier client no longer matches.
    ++inner.connection_generation;
    inner.rank_bracket.reset();
    inner.lcu_transport_available = false;
    inner.lcu_runtime_catalog = {};
    inner.end_of_game_stats = {};
}

void set_platform(BridgeInner& inner, bool is_riot) {
    // The same platform again changes nothing, so a reconnect keeps the overlay. A real change
    // drops overlay and panel, which were made for the other server family.
    if (inner.platform_is_riot == is_riot) return;
    inner.platform_is_riot = is_riot;
    ++inner.platform_revision;
    ++inner.mayhem_data_revision;
    inner.mayhem_overlay_data = {};
    inner.mayhem_ocr_panel = {};
}

// So that the next start knows which server family's catalogues to prepare.
void remember_platform(settings::Settings& settings, bool is_riot) {
    const std::string_view server = is_riot ? "riot" : "tencent";
    const auto remembered = settings.read_setting_value(last_server_key);
    // Spares the disk a write when the value is already there. A failed write below is only logged
    // and leaves the current platform as it is.
    if (remembered->as_text() == server) return;
    if (auto stored = settings.commit_setting_value(last_server_key, server); !stored)
        log::warn(target, "mayhem: last connected server could not be persisted",
                  {{"error", stored.error().text()}, {"reason", "persist_failed"}});
}

// A client that was started in the middle of a match doesn't name the game at once.
std::optional<std::int64_t> named_game_id(const BridgeInner& inner, const Json& session) {
    const LiveGameSessionTracker& running = inner.live_game_session;
    const auto id = extract_game_id(session);
    // The session's own id comes first. If it has none while the tracker runs game 77, the answer
    // is 77; without a running match it is empty.
    return id || !running.active ? id : running.game_id;
}

void finish_game(BridgeInner& inner) {
    // An unknown id leaves the earlier mark in place.
    if (inner.gameflow_game_id) inner.finished_game_id = inner.gameflow_game_id;
}

bool starts_another_draft(GamePhase phase, bool was_champ_select) {
    return phase == GamePhase::none || is_in_lobby(phase) || is_match_over(phase) ||
           (phase == GamePhase::champ_select && !was_champ_select);
}

// Has to run before the new word is stored and before gameflow_game_id is reset: it compares with
// the phase before, and finish_game needs the id.
void apply_phase_change(BridgeInner& inner, GamePhase old_phase, GamePhase phase) {
    if (starts_another_draft(phase, effective_phase(inner) == GamePhase::champ_select)) inner.team_strategy.reset();

    const bool entering_lag = is_before_draft(phase) && !is_before_draft(old_phase);
    const bool back_to_draft =
        phase == GamePhase::champ_select && (is_loading_or_playing(old_phase) || is_match_over(old_phase));
    // When a match ends, the Mayhem draft goes but queue, map and mode stay for the screens after
    // it. They are cleared on the way back to a lobby or draft.
    if (is_match_over(phase) && !is_match_over(old_phase)) {
        finish_game(inner);
        clear_mayhem_draft_state(inner);
    } else if (entering_lag || back_to_draft) {
        // Other phases before a draft clear the facts without marking the game as finished, so a
        // later session of the same game can bring them back.
        if (back_to_draft || phase == GamePhase::lobby) finish_game(inner);
        clear_mayhem_draft_state(inner);
        clear_game_facts(inner);
    }
}

// A new game's queue, map and mode replace those of the game before; what its own draft said stays.
void adopt_game_facts(BridgeInner& inner, const Json& session, std::optional<std::int64_t> id) {
    // Compares with the stored session, so this has to run before the new one replaces it.
    const auto old_id = extract_game_id(inner.gameflow_session);
    if (old_id && id && *old_id != *id) {
        const Json& draft = current_champ_select(inner);
        // Going from game 77 to 78, a draft that names 78 with queue 420 keeps 420 through the
        // clearing; a draft of any other game gives 0.
        const std::int64_t draft_queue = session_game_id(draft) == id ? draft["queueId"].as_i64().value_or(0) : 0;
        clear_game_facts(inner);
        inner.queue_id = draft_queue;
        // A context without a game id is kept, as nothing shows that it belongs to another game.
        if (inner.mayhem_context_game_id && inner.mayhem_context_game_id != id) clear_mayhem_draft_state(inner);
    }

    GameFacts facts = game_facts_of(session);
    // Zero and empty mean that the session doesn't say, so they don't overwrite a known value.
    if (facts.queue > 0) inner.queue_id = facts.queue;
    if (facts.map > 0) inner.map_id = facts.map;
    if (!facts.mode.empty()) inner.game_mode = std::move(facts.mode);
}

}

// An empty or unknown region counts as Riot.
bool is_riot_platform(std::string_view region) { return !ascii_equal(trim(region), "TENCENT"); }

void begin_with_settings(BridgeState& state, settings::Settings& settings) {
    const bool is_riot = settings::default_server_is_riot(settings);
    const auto inner = state.inner.lock();
    // Only the pointer is kept, and it is used later outside the inner lock, so the settings have
    // to outlive that use.
    inner->settings = &settings;
    inner->platform_is_riot = is_riot;
}

void set_current_lcu_connection(BridgeState& state, std::optional<LcuConnection> connection) {
    // Held to the end, past the inner lock, so that platforms are remembered in the order in which
    // the connections came.
    std::lock_guard ordered(state.connection_update_lock);
    const bool is_riot = connection && is_riot_platform(connection->region);
    settings::Settings* settings = nullptr;
    {
        auto inner = state.inner.lock();
        if (!connection) {
            // A loss reported twice is no news and doesn't raise the generation again.
            if (!inner->lcu_connection) return;
            // Runs while the connection is still there to fill the record; after the reset below
            // it could only be kept or dropped.
            refresh_authoritative_game(*inner);
            forget_client(*inner);
            inner->lcu_connection.reset();
            return;
        }
        set_platform(*inner, is_riot);
        if (inner->lcu_connection != connection) {
            // The old record names the former client's lockfile. The refresh below makes a new one
            // if a game is on.
            inner->authoritative_game.reset();
            forget_client(*inner);
        }
        inner->lcu_connection = std::move(connection);
        refresh_authoritative_game(*inner);
        settings = inner->settings;
    }
    // Everybody reads the state, and a disk may take its time.
    if (settings) remember_platform(*settings, is_riot);
}

std::optional<LcuConnection> current_lcu_connection(const BridgeState& state) {
    return state.inner.lock()->lcu_connection;
}

Json current_summoner(const BridgeState& state) { return state.inner.lock()->current_summoner; }

bool set_lcu_transport_available(BridgeState& state, const LcuConnection& connection, bool available) {
    auto inner = state.inner.lock();
    // A late report about a replaced connection is ignored, and so is one that changes nothing;
    // false tells the caller so.
    if (inner->lcu_connection != connection || inner->lcu_transport_available == available) return false;
    inner->lcu_transport_available = available;
    ++inner->connection_generation;
    inner->rank_bracket.reset();
    if (available) {
        inner->lcu_transport_ever_ready = true;
        // Counts how often the transport became ready, and stops at the maximum instead of
        // wrapping to 0.
        if (inner->lcu_transport_generation < UINT64_MAX) ++inner->lcu_transport_generation;
    } else {
        inner->gameflow_transport_available = false;
        inner->gameflow_local_puuid.clear();
    }
    return true;
}

LcuTransportStatus lcu_transport_status(const BridgeState& state) {
    auto inner = state.inner.lock();
    return {inner->lcu_transport_generation, inner->lcu_transport_available, inner->lcu_transport_ever_ready};
}

void set_gameflow_phase(BridgeState& state, std::string word, std::string_view source) {
    const GamePhase phase = game_phase_named(word);
    bool is_news = false;
    {
        auto inner = state.inner.lock();
        // Words are compared, not phases, so two different words for one phase also count as news.
        is_news = word != inner->raw_gameflow_phase;
        if (is_news) {
            inner->phase_source = source;
            inner->phase_changed_at_ms = state.clock().unix_ms_u64();
            apply_phase_change(*inner, game_phase_named(inner->raw_gameflow_phase), phase);
        }
        inner->raw_gameflow_phase = word;
        // No game is running yet in these phases. This comes after apply_phase_change, which may
        // still need the id to mark the game as finished.
        if (is_in_lobby(phase) || phase == GamePhase::champ_select) inner->gameflow_game_id.reset();
        observe(*inner, monotonic_ms(state.clock()));
        refresh_authoritative_game(*inner);
    }
    // Sent without the lock, so that a listener can read the state at once. The broadcast below
    // goes out on every call, also when the word is unchanged.
    if (is_news) {
        state.phase_news.send(phase);
        state.scoreboard_key_notify.raise();
    }
    broadcast(state, {"GAMEFLOW_PHASE", std::move(word)});
}

GamePhase current_gameflow_phase(const BridgeState& state) { return effective_phase(*state.inner.lock()); }

GamePhase current_raw_gameflow_phase(const BridgeState& state) {
    return game_phase_named(state.inner.lock()->raw_gameflow_phase);
}

void set_gameflow_session(BridgeState& state, Json session) {
    const auto id = extract_game_id(session);
    // No recording may mix two games.
    settings::IdentityChange change;
    // The lock is released again before the announcement. A session without an id takes that of
    // the running match, so a gap in the client's answers doesn't count as another game. The
    // change object lives until after the new session is stored.
    const bool is_another = [&] {
        const auto inner = state.inner.lock();
        return named_game_id(*inner, session) != named_game_id(*inner, inner->gameflow_session);
    }();
    if (is_another) change.announce();

    auto inner = state.inner.lock();
    const bool left_already = id && inner->finished_game_id == id;
    // A session of a game that was left, or one that reports its end, must not bring back a queue
    // and mode that were already cleared.
    if (!left_already && !is_match_over(game_phase_named(session["phase"].as_text().value_or(""))))
        adopt_game_facts(*inner, session, id);

    // Notes over which transport, and for which player, the session came, so that it can be told
    // from one of an earlier connection.
    inner->gameflow_transport_available = inner->lcu_transport_available;
    inner->gameflow_transport_generation = inner->lcu_transport_generation;
    inner->gameflow_local_puuid =
        inner->lcu_transport_available ? inner->current_summoner["puuid"].as_text().value_or("") : "";

    inner->gameflow_session = std::move(session);
    if (id) {
        auto& strategy = inner->team_strategy;
        // A strategy bound to game 77 is dropped when 78 arrives. One not yet bound stays, and is
        // tied to the game below once that is loading or being played.
        if (strategy && strategy->bound_game_id && *strategy->bound_game_id != *id) strategy.reset();
        inner->gameflow_game_id = id;
        if (strategy && is_loading_or_playing(game_phase_named(inner->raw_gameflow_phase)))
            strategy->bound_game_id = id;
    }
    observe(*inner, monotonic_ms(state.clock()));
    refresh_authoritative_game(*inner);
}

Json current_gameflow_session(const BridgeState& state) { return state.inner.lock()->gameflow_session; }

std::int64_t current_map_id(const BridgeState& state) { return state.inner.lock()->map_id; }

std::string current_game_id_text(const BridgeState& state) {
    const auto id = current_game_id(state);
    return id ? std::to_string(*id) : "";
}

std::optional<std::int64_t> current_game_id(const BridgeState& state) {
    const auto inner = state.inner.lock();
    return named_game_id(*inner, inner->gameflow_session);
}

std::optional<AuthoritativeGameRecord> authoritative_game_record(BridgeState& state) {
    auto inner = state.inner.lock();
    const auto id = extract_game_id(inner->gameflow_session);
    // Stricter than the record's own upkeep, which begins at loading: here the game has to be in
    // play, the tracker must not call it idle or ended, and the ids have to agree.
    if (!id || !is_playing(effective_phase(*inner))) return {};
    using State = LiveGameSessionView::State;
    const State seen = observe(*inner, monotonic_ms(state.clock())).state;
    if (seen != State::active && seen != State::pending) return {};
    if (!inner->authoritative_game || inner->authoritative_game->game_id != *id) return {};
    return inner->authoritative_game;
}

LiveGameSessionView current_live_game_session(BridgeState& state) {
    return observe(*state.inner.lock(), monotonic_ms(state.clock()));
}

bool is_match_in_progress(BridgeState& state) {
    using State = LiveGameSessionView::State;
    auto inner = state.inner.lock();
    const State seen = observe(*inner, monotonic_ms(state.clock())).state;
    // An idle tracker has no match to judge, so the phase decides. In every other state but ended,
    // the match counts as running, also while it is pending.
    if (seen == State::idle) return is_playing(effective_phase(*inner));
    return seen != State::ended;
}

LiveGameSessionView report_live_client_failure(BridgeState& state) {
    auto inner = state.inner.lock();
    const std::uint64_t now = monotonic_ms(state.clock());
    // Brings the tracker up to the current phase and game first, so that the failure is counted
    // against the right match. Both steps share one time.
    observe(*inner, now);
    return observe_live_client_failure(inner->live_game_session, now);
}

LiveGameSessionView report_live_client_snapshot(BridgeState& state, bool time_valid, double game_time,
                                                std::optional<std::string> roster) {
    auto inner = state.inner.lock();
    const std::uint64_t now = monotonic_ms(state.clock());
    // Comes first for the same reason: the snapshot has to meet a tracker that already knows the
    // current game.
    observe(*inner, now);
    return observe_live_client_snapshot(inner->live_game_session, time_valid, game_time, std::move(roster), now);
}

}
