/*
 * Repeats a pass that brings the lobby's queue and roles into the shared pool state, asks the
 * backend for a preview when one is due, and then publishes a snapshot and places the panel. The
 * state has a lock that is not held during requests, so pages can use the pool meanwhile. That is
 * why the account is checked again after each request, and a pass whose account has changed ends
 * without storing the answer. The remaining members belong to the passes and have no lock, so
 * passes must not overlap.
 */
#include "services/draft/pool_refresh.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/match_queues.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"

namespace tarnivel::draft {

namespace {

constexpr Duration between_passes = 450ms, between_lobby_reads = 2s, between_previews = 15s, answer_limit = 3s;
constexpr std::uint32_t usual_panel_height = 400;
constexpr std::string_view lobby_resource = "/lol-lobby/v2/lobby";

}

// A lobby that names no queue leaves the known one in force. One preferred role alone counts as
// none, and two that mean the same role make one entry.
LobbyPoolState lobby_pool_state(const Json& lobby, std::int64_t known_queue) {
    LobbyPoolState state{.queue = lobby["gameConfig"]["queueId"].as_i64().value_or(known_queue),
                         .searching = lobby["isMatchmaking"].as_bool() == true || lobby["searchState"] == "Searching"};
    const Json& player = lobby["localMember"];
    const auto first = pool_role_from_position(text_of(player["firstPositionPreference"])),
               second = pool_role_from_position(text_of(player["secondPositionPreference"]));
    if (first && second) {
        state.preferred_roles.emplace_back(*first);
        if (first != second) state.preferred_roles.emplace_back(*second);
    }
    return state;
}

// In the plain lobby phase the lobby itself must say that it is searching; in the queueing phases
// the phase is enough.
bool pool_queue_active(GamePhase phase, const LobbyPoolState& lobby) {
    if (!has_queue(advised_draft_queues, lobby.queue)) return false;
    return is_queueing(phase) || (phase == GamePhase::lobby && lobby.searching);
}

PoolRefresh::PoolRefresh(const bridge::ServiceContext& context, lcu::ClientLink& link, backend::Service& service,
                         PoolPanel panel)
    : context_(context),
      link_(link),
      service_(service),
      panel_(std::move(panel)),
      pool_(context.application.managed().get<ChampionPool>()),
      rounds_(link, between_passes) {}

void PoolRefresh::run(const Scope& scope) {
    using Lobby = ClientRounds::Lobby;
    Lobby lobby;
    do {
        pass(scope);
        // The lock ends with this statement, before the wait begins.
        lobby = pool_.state.lock()->queue_active ? Lobby::goes_on : Lobby::rests;
    } while (rounds_.wait(scope, lobby));  // with nothing locked: pages ask for the pool meanwhile
}

void PoolRefresh::pass(const Scope& scope) {
    const auto account = pool_account_identity(context_);
    if (!account) return leave_account();
    if (account->key != account_key_) follow_account(*account);

    // The phase is read again after the lobby request, which takes time. `queue_now` trusts the
    // lobby's queue only if both readings agree.
    const GamePhase phase_before = bridge::current_gameflow_phase(context_.bridge);
    const bool in_lobby = is_in_lobby(phase_before);
    // Cleared in each pass, so outside champion select a repeated preview is asked for only in a
    // pass that has just read the lobby.
    lobby_queue_.reset();
    if (!in_lobby)
        panel_.hide();
    else if (now() >= next_lobby_read_ && !read_lobby(scope, *account))
        return;

    const GamePhase phase = bridge::current_gameflow_phase(context_.bridge);
    Json body = take_over_lobby(*account, in_lobby);
    if (preview_due(body, phase, queue_now(phase, phase_before)) && !request_preview(scope, *account, std::move(body)))
        return;

    Json snapshot;
    std::uint32_t height = usual_panel_height;
    {
        // Snapshot and height are taken under one lock so that they fit together, and it is
        // released before other code is called with them.
        const auto state = pool_.state.lock();
        snapshot = pool_snapshot(*state, context_.settings, account->digest);
        height = state->queue_panel_height.value_or(usual_panel_height);
    }
    publish(snapshot);
    panel_.place(snapshot, height);
}

void PoolRefresh::leave_account() {
    *pool_.state.lock() = {};
    // With the key cleared, the same account is followed afresh when it comes back.
    account_key_.clear();
    panel_.hide();
    publish(no_pool_snapshot());
}

void PoolRefresh::follow_account(const PoolAccount& account) {
    panel_.hide();
    lobby_ = {};
    // Both times are already due, so the lobby is read in this same pass.
    next_preview_ = next_lobby_read_ = now();
    account_key_ = account.key;
}

bool PoolRefresh::read_lobby(const Scope& scope, const PoolAccount& account) {
    Json lobby;
    if (const auto client = bridge::current_lcu_connection(context_.bridge))
        lobby = lcu::lcu_get_json(scope, *link_.http, *client, lobby_resource).value_or(Json());
    // Comes before any member is written, so a lobby read for the former account is dropped. The
    // read time stays as it was, and the next pass can read at once.
    if (!is_current(account)) return false;
    lobby_ = lobby_pool_state(lobby, bridge::current_game_facts(context_.bridge).queue);
    lobby_queue_ = lobby["gameConfig"]["queueId"].as_i64();
    next_lobby_read_ = now() + between_lobby_reads;
    return true;
}

std::optional<std::int64_t> PoolRefresh::queue_now(GamePhase phase, GamePhase phase_before) const {
    if (phase != GamePhase::champ_select) return phase == phase_before ? lobby_queue_ : std::nullopt;
    const auto queue = bridge::supported_draft_queue(context_.bridge);
    return queue.supported ? std::optional(queue.queue) : std::nullopt;
}

// The caller holds the state's lock. It is called again after a preview, because the phase may
// have changed during the request.
void PoolRefresh::update_queue(PoolState& state) const {
    const GamePhase phase = bridge::current_gameflow_phase(context_.bridge);
    state.queue_active = pool_queue_active(phase, lobby_);
    state.ready_check = phase == GamePhase::ready_check;
}

Json PoolRefresh::take_over_lobby(const PoolAccount& account, bool in_lobby) const {
    const auto state = pool_.state.lock();
    state->set_account(account.key);
    update_queue(*state);
    // New preferences in the lobby undo the role that was selected; while they stay the same, the
    // selection stays too. The body is built afterwards under the same lock and so contains the
    // change.
    if (in_lobby && state->preferred_roles != lobby_.preferred_roles) {
        state->selected_role.reset();
        state->preferred_roles = lobby_.preferred_roles;
    }
    return pool_preview_body(*state, context_.settings, account.digest);
}

bool PoolRefresh::preview_due(const Json& body, GamePhase phase, std::optional<std::int64_t> queue) const {
    // A changed request is due at once, whatever the time and queue. An unchanged one is repeated
    // after 15 seconds, and then only in an advised queue.
    if (body != pool_.state.lock()->last_request) return true;
    return now() >= next_preview_ && (is_in_lobby(phase) || phase == GamePhase::champ_select) && queue &&
           has_queue(advised_draft_queues, *queue);
}

bool PoolRefresh::request_preview(const Scope& scope, const PoolAccount& account, Json body) {
    // A failed request gives null and is stored like an answer. With `last_request` set below, the
    // same question then waits 15 seconds instead of going out in every pass.
    Json answer =
        service_.ask_once(scope, {.endpoint = backend::endpoint::pool_preview, .body = body, .limit = answer_limit})
            .json()
            .value_or(Json());
    if (!is_current(account)) return false;

    const auto state = pool_.state.lock();
    if (state->account_key != account.key) return false;
    // The wanted body is built twice: before the answer is stored, to see whether the pool changed
    // during the request, and after it, as the new eligible champions may change the body
    // themselves.
    const auto wanted_now = [&] { return pool_preview_body(*state, context_.settings, account.digest); };
    const Json wanted_before = wanted_now();
    // Must be read before the answer is moved into the preview.
    state->eligible_by_role = answer["eligible_by_role"];
    state->preview = std::move(answer);
    // The answer's picks and bans belong to the champions that were sent.
    if (wanted_before != body || wanted_now() != wanted_before) state->hide_preview();
    // This is the body that was sent, not the one wanted now. If they still differ, the next pass
    // finds a preview due and asks again.
    state->last_request = std::move(body);
    update_queue(*state);
    next_preview_ = now() + between_previews;
    return true;
}

void PoolRefresh::publish(const Json& snapshot) {
    // Passes come about twice a second, so windows are told only of a snapshot that differs from
    // the last.
    if (snapshot == published_) return;
    announce_pool(context_.application, snapshot);
    published_ = snapshot;
}

}
