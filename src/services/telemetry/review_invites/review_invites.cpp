/*
 * Reports a player's finished matches to the service, one match per player at a time.
 * follow_phase() writes a match down before it is reported, and check_next() takes up one that is
 * still on file. Both start a task that leads to check(), which claims the player in the shared
 * state, asks, and deletes the report if the match is settled.
 */
#include "services/telemetry/review_invites/review_invites.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/review_invites/match_reports.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr log::Target target{"tarnivel_app_lib::telemetry::review_invites"};
constexpr std::uint64_t rest_after_failures_ms = 300'000, rest_while_closed_ms = 1'800'000;

// None for an account that no service could know
std::optional<TelemetryScope> player_of(const settings::Settings& settings) {
    constexpr std::size_t shortest_puuid = 20;
    auto player = telemetry_identity_scope(settings);
    return player && settings::puuid_of_account(player->account).size() >= shortest_puuid ? player : std::nullopt;
}

// Falls back on the end-of-game statistics when there is no current game id. 0 means that neither
// has one, and follow_phase() turns it away.
std::int64_t finished_game(const bridge::BridgeState& bridge) {
    if (const auto id = bridge::current_game_id(bridge)) return *id;
    return end_of_game_stats_game_id(bridge.inner.lock()->end_of_game_stats).value_or(0);
}

}

void ReviewInvites::follow_phase(GamePhase phase) {
    if (!has_match_results(phase)) return;
    const auto player = player_of(context_.settings);
    const std::int64_t game_id = finished_game(context_.bridge);
    // The summoner in the client must have the puuid of the account in the settings, or the match
    // would be written down for the wrong player.
    const Json summoner = bridge::current_summoner(context_.bridge);
    if (!player || game_id < 1 || settings::puuid_of_account(player->account) != json_trimmed_string(summoner["puuid"]))
        return;
    context_.tasks.start("finished match for invitations", [this, player = *player, game_id](const Scope& scope) {
        const auto reports = MatchReports::of(player);
        const Result<> kept = reports ? reports->keep(game_id) : std::unexpected(reports.error());
        if (kept)
            check(scope, player, *reports, game_id);
        else
            log::warn(target, "could not persist invite match report", {{"error", kept.error().text()}});
    });
}

void ReviewInvites::check_next() {
    const auto player = player_of(context_.settings);
    if (!player) return;
    context_.tasks.start("matches for invitations", [this, player = *player](const Scope& scope) {
        const auto reports = MatchReports::of(player);
        if (!reports || !may_check(*state_.lock(), reports->key())) return;
        const std::vector<std::int64_t> games = reports->list();
        if (games.empty()) return;
        // They take turns, so that one that fails doesn't hold up the others.
        const std::int64_t last = state_.lock()->last_game[reports->key()];
        // With games 5, 8 and 12 and a last one of 8, this finds 12; after 12 it reaches the end
        // and 5 has its turn again. A player without an entry starts from 0, and so with his
        // smallest id.
        const auto next = std::ranges::upper_bound(games, last);
        check(scope, player, *reports, next == games.end() ? games.front() : *next);
    });
}

// The caller must hold the lock on the state, as both containers are read here.
bool ReviewInvites::may_check(const State& state, const std::string& reports) const {
    const auto rest = state.resting_until_ms.find(reports);
    const bool rests = rest != state.resting_until_ms.end() &&
                       pause_lasts(rest->second, context_.tasks.clock().unix_ms_u64(), rest_while_closed_ms);
    return !rests && !state.checked.contains(reports);
}

void ReviewInvites::check(const Scope& scope, const TelemetryScope& player, const MatchReports& reports,
                          std::int64_t game_id) {
    using Outcome = InviteCheck::Outcome;
    const std::string key = reports.key();
    if (!is_still_invited_player(context_.settings, player)) return;
    {
        // Asked again under the lock that also inserts the key: another task may have claimed the
        // player since check_next() looked, and follow_phase() hasn't looked at all. If it says
        // no, the report stays on file for later.
        const auto state = state_.lock();
        if (!may_check(*state, key)) return;
        state->checked.insert(key);
        state->last_game[key] = game_id;
    }
    const Outcome outcome = ask(scope, player, game_id);
    // Removed before the key is released, so that a task which finds the player free afterwards
    // doesn't list this match again.
    if (outcome == Outcome::settled) reports.forget(game_id);
    const auto state = state_.lock();
    state->checked.erase(key);
    const std::uint64_t now = context_.tasks.clock().unix_ms_u64();
    if (outcome == Outcome::failed) state->resting_until_ms[key] = now + rest_after_failures_ms;
    if (outcome == Outcome::closed) state->resting_until_ms[key] = now + rest_while_closed_ms;
}

InviteCheck::Outcome ReviewInvites::ask(const Scope& scope, const TelemetryScope& player, std::int64_t game_id) const {
    constexpr int most_attempts = 12;
    const InviteCheck check(context_.settings, service_, fetch_match_, player, game_id);
    InviteCheck::Outcome outcome = check.run(scope);
    // At most 12 runs with 11 pauses of 5 seconds, so up to 55 seconds of waiting besides the
    // requests. If a pause is cut short, the outcome is still failed and check() sets the rest of
    // 5 minutes.
    for (int attempt = 1; outcome == InviteCheck::Outcome::failed && attempt < most_attempts; ++attempt) {
        if (!scope.sleep(5s)) break;
        outcome = check.run(scope);
    }
    return outcome;
}

}
