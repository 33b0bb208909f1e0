/*
 * Decides when the next sample of the live game is due and how long to wait between samples, and
 * turns a snapshot into a list of who is dead. A snapshot first becomes a life observation, which
 * is compared with the one the session remembers. The interval that follows from this goes into
 * the cadence, which tells whether a sample is due and how many were missed. The session is read
 * here but not changed; the cadence is what these functions write to.
 */
#include "services/recording/session/sample_cadence.hpp"
#include <algorithm>
#include <map>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::uint64_t dense_ms = 2000, sparse_ms = 4000;
constexpr std::uint64_t longest_answer_ms = 1500;
constexpr std::size_t most_players = 10, longest_key = 32;
constexpr double longest_match_sec = 86'400;

// Another account binding counts as a step back, and so does a game time more than one second
// below the last one: 100.0 to 98.5 does, 100.0 to 99.2 doesn't. An unknown time on either side
// proves nothing.
bool clock_regressed(const RecordingSession& session, const live_client::LiveClientSnapshot& snapshot) {
    const auto game_time = snapshot_game_time(snapshot.document);
    return snapshot.identity.binding_generation != session.binding_generation ||
           (session.last_game_time && game_time && *session.last_game_time - *game_time > 1);
}

}

// The first call is due at once with nothing missed. A clock that went back counts as no time
// elapsed, because the unsigned difference would wrap. The interval is kept even when no sample is
// due, and a later call divides by it, so it must not be 0.
std::optional<std::uint64_t> sample_cadence_due(SampleCadence& cadence, std::uint64_t now, std::uint64_t interval) {
    const std::uint64_t before = cadence.interval_ms.value_or(dense_ms);
    cadence.interval_ms = interval;
    if (!cadence.last_due_at_ms) {
        cadence.last_due_at_ms = now;
        return 0;
    }
    const std::uint64_t elapsed = now > *cadence.last_due_at_ms ? now - *cadence.last_due_at_ms : 0;
    if (elapsed < interval) return {};
    cadence.last_due_at_ms = now;
    // Missed samples are counted by the interval of the call before, as that was the pace until
    // now. After 6500 ms at 2000 it is 6500 / 2000 = 3, less this one: 2 missed. After 2500 ms at
    // 4000 the quotient is 0, which is raised to 1 so that the subtraction can't wrap.
    return std::max<std::uint64_t>(elapsed / before, 1) - 1;
}

// Sparse sampling has to be earned: an unknown time, another map, a clock gone back, a change of
// life or a recent significant event each keep it dense.
std::uint64_t live_client_sample_interval_ms(const RecordingSession& session,
                                             const live_client::LiveClientSnapshot& snapshot,
                                             const std::optional<LifeObservation>& life) {
    const Json& document = snapshot.document;
    const auto game_time = document.at_pointer("/gameData/gameTime").as_f64();
    if (!is_classic_match(document) || !game_time || clock_regressed(session, snapshot)) return dense_ms;
    if (life && life_state_changed(session, *life)) return dense_ms;
    return live_client::has_recent_significant_event(document.at_pointer("/events/Events"), *game_time) ? dense_ms
                                                                                                        : sparse_ms;
}

// Players are matched by name and team. One who is in just one of the two observations doesn't
// count as a change.
bool has_life_changed(const LifeObservation& before, const LifeObservation& now) {
    return std::ranges::any_of(now.players, [&](const auto& player) {
        return std::ranges::any_of(before.players, [&](const auto& other) {
            return other.name == player.name && other.team == player.team && other.dead != player.dead;
        });
    });
}

// Compares with the last observation of the same segment; without one there is nothing to tell a
// change by.
bool life_state_changed(const RecordingSession& session, const LifeObservation& life) {
    const LifeState& known = session.life;
    if (!known.last || known.segment != session.segment) return false;
    const LifeObservation& before = *known.last;
    if (life.observed_at_ms < before.observed_at_ms || life.time_ms < before.time_ms) return false;
    // While the hold lasts, a change counts as fresh even if the two observations agree. This
    // comes before the gap check, so a long gap doesn't end the hold.
    if (known.hold_until_ms && life.time_ms < *known.hold_until_ms) return true;
    // Two readings of the same moment can't show a change, and neither can distant ones: from
    // 60000 to 62600 is 2600 ms, above the limit of 2500. The subtraction can't wrap, since
    // earlier times have returned above.
    if (life.observed_at_ms == before.observed_at_ms || life.time_ms == before.time_ms ||
        life.time_ms - before.time_ms > life_gap_ms)
        return false;
    return has_life_changed(before, life);
}

std::optional<LifeObservation> life_observation_from_snapshot(const live_client::LiveClientSnapshot& snapshot) {
    const Json& document = snapshot.document;
    const auto game_time = document.at_pointer("/gameData/gameTime").as_f64();
    const auto players = document["allPlayers"].items();
    if (!is_classic_match(document) || !game_time || *game_time < 0 || *game_time > longest_match_sec) return {};
    if (!document["allPlayers"].is_array() || players.size() > most_players) return {};
    // The times must run from start to receipt to finish, with at most 1500 ms up to the receipt.
    // The order is checked first because the difference is unsigned.
    if (snapshot.received_at_ms < snapshot.request_started_at_ms ||
        snapshot.received_at_ms - snapshot.request_started_at_ms > longest_answer_ms ||
        snapshot.request_finished_at_ms < snapshot.received_at_ms)
        return {};

    // Keyed by champion and side, so a player's place in the list doesn't matter. An empty value
    // means that the player is there but the state is unknown.
    std::map<std::pair<std::string, std::uint16_t>, std::optional<bool>> states;
    for (const Json& player : players) {
        const std::string_view side = text_of(player["team"]);
        const std::string key = ascii_lower(champion_name_of_player(player));
        const bool plain = key.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789") == std::string::npos;
        if (!is_side(side) || key.empty() || key.size() > longest_key || !plain) continue;
        // Only an explicit false marks the state as unseen, and then isDead is ignored whatever it
        // says.
        const bool unseen = player.at_pointer("/observed/isDead").as_bool() == false;
        const std::optional<bool> dead = unseen ? std::nullopt : player["isDead"].as_bool();
        // The same champion twice in a team: nobody can say which of them it is.
        if (const auto [place, is_new] = states.try_emplace({key, side == "ORDER" ? 100 : 200}, dead); !is_new)
            place->second.reset();
    }

    // A game time of 12.3456 s becomes 12346 ms. A request begun at 1000 and answered at 1300 is
    // uncertain by 300 ms.
    LifeObservation life{.time_ms = static_cast<std::uint64_t>(rounded_i64(*game_time * 1000)),
                         .observed_at_ms = snapshot.received_at_ms,
                         .uncertainty_ms = snapshot.received_at_ms - snapshot.request_started_at_ms};
    // Unknown states are left out, so the observation may hold fewer players than the match, or
    // none.
    for (const auto& [player, dead] : states)
        if (dead) life.players.push_back({player.first, player.second, *dead});
    return life;
}

}
