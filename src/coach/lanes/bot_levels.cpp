/*
 * Warns when both enemies at the bottom have reached level 2 or 6 before the player. On each tick
 * observe_bot_levels checks a new sample against the memory and returns the one that holds, if
 * there is one. The candidate function then joins it with observed contact in the lane, and both
 * sources must still be fresh. The JSON written for a candidate carries an observation with its
 * own lifetime, which bot_levels_record reads from a status.
 */
#include "coach/lanes/bot_levels.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/lanes/lane_players.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t sample_fresh_ms = 1500;  // the game is asked once a second

// Nothing is written to the slot unless level, life, champion and identity are all known. One
// failure makes the caller give up the whole sample.
bool take_player(BotLevelsSample& sample, std::size_t slot, const LivePlayer& player) {
    const auto level = known_level(player);
    if (!level || !player.dead || player.champion.empty() || player.id.empty()) return false;
    sample.champions[slot] = player.champion;
    sample.identities[slot] = player.id;
    sample.levels[slot] = *level;
    sample.alive[slot] = !*player.dead;
    return true;
}

// An unknown game time is treated as the end of laning, so it gives no sample, and the time can be
// dereferenced below.
std::optional<BotLevelsSample> sample_bot_levels(const TickView& tick) {
    const LiveMatch& match = tick.match;
    if (!one_of(tick.role, {MatchRole::adc, MatchRole::support}) || match.mode != GameMode::classic ||
        match.game_time.value_or(laning_ends) >= laning_ends)
        return {};

    BotLevelsSample sample{.game_time = *match.game_time,
                           .own_index = tick.role == MatchRole::adc ? 0u : 1u,
                           .observed_at_ms = tick.now_ms};
    // The order must fit own_index, and missed_key_level and the candidate, which take slots 2 and
    // 3 for the enemies.
    const LivePlayer* players[] = {match.ally_in(MatchRole::adc), match.ally_in(MatchRole::support),
                                   match.enemy_in(MatchRole::adc), match.enemy_in(MatchRole::support)};
    for (std::size_t slot = 0; slot < std::size(players); ++slot)
        if (!players[slot] || !take_player(sample, slot, *players[slot])) return {};
    // The player himself must stand in the slot of his role and be alive. The other three may be
    // dead; the sample records it.
    const bool is_judged = players[sample.own_index] == match.me() && sample.alive[sample.own_index];
    return is_judged ? std::optional(std::move(sample)) : std::nullopt;
}

bool says_the_same(const BotLevelsSample& a, const BotLevelsSample& b) {
    return a.identities == b.identities && a.levels == b.levels && a.alive == b.alive && a.own_index == b.own_index;
}

// Levels never fall: then one of the two answers is wrong.
bool has_fallen(const BotLevelsSample& before, const BotLevelsSample& after) {
    // Holds if some level is lower than before: {3, 3, 3, 3} followed by {4, 3, 2, 3} has fallen
    // in the third slot. With other identities the levels aren't comparable, and nothing counts as
    // fallen.
    return before.identities == after.identities &&
           !std::ranges::equal(after.levels, before.levels, std::greater_equal());
}

// A time in the future isn't current. Testing that first also keeps the unsigned subtraction from
// wrapping. The limit itself still counts as fresh.
bool is_current(std::uint64_t observed_at_ms, std::uint64_t fresh_for_ms, std::uint64_t now_ms) {
    return observed_at_ms <= now_ms && now_ms - observed_at_ms <= fresh_for_ms;
}

// The level that both enemies have reached and the player hasn't
std::optional<std::uint64_t> missed_key_level(const BotLevelsSample& sample) {
    // The lower enemy level counts, because both must have got there. Level 6 is tried first:
    // enemies at 6 and 7 against 5 give 6, enemies at 2 and 3 against 1 give 2, and enemies at 5
    // and 6 against 4 give nothing.
    const std::uint64_t enemies = std::min(sample.levels[2], sample.levels[3]), own = sample.levels[sample.own_index];
    for (const std::uint64_t level : {6u, 2u})
        if (enemies >= level && own < level) return level;
    return {};
}

}

// The pointer leads into the memory, so it holds until the next call with the same memory at the
// latest.
const BotLevelsSample* observe_bot_levels(BotLevelsMemory& memory, const TickView& tick) {
    auto sample = sample_bot_levels(tick);
    if (!sample) {
        memory.stored.reset();
        // The time is remembered even without a sample, so a later step back or a repeated answer
        // is still noticed.
        if (const auto time = tick.match.game_time) memory.last_game_time = time;
        return nullptr;
    }
    const auto published = [&] { return memory.stored ? &*memory.stored : nullptr; };
    // The stored sample keeps its first observation time, so a repeated answer can't renew it:
    // seen at 10000 ms, it holds until 11500 ms. Once dropped, it doesn't return until the game
    // time changes.
    if (memory.last_game_time == sample->game_time) {
        // The game hasn't gone on: its answer is as old as when it first came.
        const bool holds = memory.stored && says_the_same(*memory.stored, *sample) &&
                           is_current(memory.stored->observed_at_ms, sample_fresh_ms, tick.now_ms);
        if (!holds) memory.stored.reset();
        return published();
    }
    const bool went_back = memory.last_game_time.value_or(0) > sample->game_time ||
                           (memory.stored && tick.now_ms < memory.stored->observed_at_ms);
    memory.last_game_time = sample->game_time;
    // After a step back or a fallen level the new sample is dropped as well, because it isn't
    // clear which answer is right. The next one with a later game time starts afresh.
    if (went_back || (memory.stored && has_fallen(*memory.stored, *sample)))
        memory.stored.reset();
    else
        memory.stored = std::move(sample);
    return published();
}

std::optional<RoleStatusCandidate> enemy_pair_key_level_candidate(const BotLevelsSample& sample,
                                                                  const TopStatusEvidence& evidence,
                                                                  std::uint64_t now_ms) {
    constexpr std::uint64_t longest_fresh_ms = 3000;
    const auto& contact = evidence.bottom_lane_contact;
    const std::uint64_t fresh_ms = std::min(evidence.fresh_for_ms, longest_fresh_ms);
    const auto level = missed_key_level(sample);
    // The contact must have been seen with the same four champions in the same order, or levels
    // and distances could belong to different players.
    if (!contact || contact->champion_keys != sample.champions || !sample.alive[2] || !sample.alive[3] || !level ||
        !is_current(evidence.observed_at_ms, fresh_ms, now_ms) ||
        !is_current(sample.observed_at_ms, sample_fresh_ms, now_ms))
        return {};

    // The joint observation is as old as its older source and ends when the first of them expires.
    // Evidence from 10000 ms that is fresh for 3000 and a sample from 11000 ms give a start of
    // 10000 and an end of 12500, so it lasts 2500 ms.
    const std::uint64_t start = std::min(evidence.observed_at_ms, sample.observed_at_ms);
    const std::uint64_t end = std::min(evidence.observed_at_ms + fresh_ms, sample.observed_at_ms + sample_fresh_ms);
    // The key is passed with its placeholders unfilled; the level found is kept in the evidence as
    // keyLevel.
    RoleStatusCandidate candidate =
        propose_action("short_trade", "danger", "bot_levels.enemy_pair_key_level_risk.{role}.level{level}", 90);
    candidate.gates = {.passed = {"official_bot_enemy_pair_alive", "observed_bot_enemy_pair_contact"},
                       .blocked = {"enemy_bot_key_level_first"}};
    // The record is a reference to the candidate's evidence, so what is set below goes straight
    // into the candidate.
    Json& record = candidate.evidence = bot_levels_json(sample);
    record.set("selectedKind", "enemy_pair_key_level_risk");
    record.set("keyLevel", *level);
    record.set("publicationObservation",
               Json::object({{"key", fmt::format("bot-contact:{}:{}", sample.game_time, evidence.source_frame_id)},
                             {"observedAtMs", start},
                             {"freshForMs", ms_since(start, end)}}));
    record.set(
        "contact",
        Json::object({{"partnerDistance", contact->partner_distance},
                      {"enemyDistances", Json::array({contact->enemy_adc_distance, contact->enemy_support_distance})},
                      {"closeEnemyDistanceLimit", contact->reach},
                      {"localDistanceLimit", side_by_side}}));
    return candidate;
}

Json bot_levels_json(const BotLevelsSample& sample) {
    const auto list = [](const auto& values) { return Json(Json::Items(values.begin(), values.end())); };
    return Json::object({{"schemaVersion", "bot_levels_a_v1"},
                         {"gameTime", sample.game_time},
                         {"observedAtMs", sample.observed_at_ms},
                         {"sampleFreshForMs", sample_fresh_ms},
                         {"ownIndex", sample.own_index},
                         {"champions", list(sample.champions)},
                         {"levels", list(sample.levels)},
                         {"alive", list(sample.alive)},
                         {"localDistanceLimit", side_by_side},
                         {"closeEnemyDistancePolicy", "own_attack_range_plus_200_clamped_300_900_risk_only"},
                         {"provesUltimateReady", false},
                         {"grantsTradePermission", false}});
}

// A record of bare levels has no selectedKind or observation and gives null. The null value is
// static because the function returns a reference.
const Json& bot_levels_record(const Json& status) {
    const Json& levels = status["statusBubble"]["evidence"]["roleDecision"]["botLevels"];
    const Json& observation = levels["publicationObservation"];
    static const Json none;
    return levels["schemaVersion"].as_text() == "bot_levels_a_v1" && levels["selectedKind"].is_text() &&
                   observation["key"].is_text() && observation["observedAtMs"].as_u64() &&
                   observation["freshForMs"].as_u64()
               ? observation
               : none;
}

}
