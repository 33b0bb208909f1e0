/*
 * Answers in three values how the sides compare in living players and which players are dead or
 * soon back; a missing reading gives unknown, not no. Questions about the lead go through
 * alive_lead, which starts from the counts in the context and takes in returning enemies.
 * Questions about single players first pick whom they mean, then count for how many the answer is
 * yes. The life history has to be updated before a lead is worked out for a later moment, because
 * estimated respawns rest on it.
 */
#include "coach/reminders/conditions/alive.hpp"
#include <limits>
#include <set>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/conditions/life_history.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

struct Lives {
    const ConditionContext& context;
    const LifeHistory& history;
};

// How far the player's side is ahead, once the enemies count who are back within this time
std::optional<int> alive_lead(const Lives& lives, double within_seconds) {
    // Only enemies are brought back, not the player's own dead, so this is the cautious lead. With
    // 5 against 3 and the two dead enemies back in 8 and 20 seconds, it is 2 now and 1 within 10
    // seconds.
    const ReminderPass& pass = lives.context.pass;
    const auto& alive = lives.context.player.alive;
    if (!alive) return {};
    int lead = alive->mine - alive->theirs;
    if (within_seconds <= 0) return lead;
    for (const LivePlayer& player : pass.match.enemies()) {
        if (player.dead != true) continue;
        auto seconds = player.respawns_in;
        if (!seconds) seconds = estimated_respawn_seconds(pass.match, pass.evidence, player, lives.history);
        // A single dead enemy without a known or estimated time leaves the whole lead open, as he
        // may or may not be back by then.
        if (!seconds) return {};
        if (*seconds <= within_seconds) --lead;
    }
    return lead;
}

Truth alive_diff(const Json& condition, const Lives& lives) {
    const auto within = condition["withinSeconds"].as_f64();
    const auto value = condition["value"].as_i64();
    const auto compare = condition["compare"].as_text();
    const auto lead = within ? alive_lead(lives, *within) : std::nullopt;
    if (!lead || !value || (compare != "gte" && compare != "lte")) return Truth::unknown;
    return truth_of(compare == "gte" ? *lead >= *value : *lead <= *value);
}

// Ahead now, and no longer once the enemies are back
Truth alive_lead_ending(const Json& condition, const Lives& lives) {
    const auto seconds = condition["seconds"].as_f64();
    const auto now = alive_lead(lives, 0);
    if (!now || !seconds) return Truth::unknown;
    // Without a lead now there is none to lose, so no respawn time is needed for this no.
    if (*now < 1) return Truth::no;
    const auto later = alive_lead(lives, *seconds);
    return later ? truth_of(*later <= 0) : Truth::unknown;
}

// Whom a condition on lives speaks of
std::vector<const LivePlayer*> subjects_of(const Json& condition, const ConditionContext& context) {
    // The pointers lead into the match's player list and are good only as long as it is. "self" is
    // found by address, so context.player.me has to be an element of that list and not a copy.
    const LiveMatch& match = context.pass.match;
    const bool is_ally = text_of(condition["team"]) == "my";
    const std::string_view position = text_of(condition["position"]);
    const auto champion = condition["championKey"].as_text();
    const std::string champion_key = champion ? champion_key_from_alias(*champion) : "";
    std::vector<const LivePlayer*> subjects;
    for (const LivePlayer& player : match.players) {
        if (match.is_ally(player) != is_ally) continue;
        const bool is_meant =
            position == "self" ? &player == &context.player.me : position == "any" || lane_label_of(player) == position;
        if (is_meant && (!champion || player.is_champion(champion_key))) subjects.push_back(&player);
    }
    return subjects;
}

Truth state_is(const LivePlayer& player, const Json& wanted) {
    return player.dead ? truth_of(player.dead == wanted.as_bool()) : Truth::unknown;
}

// Somebody alive doesn't return, hence no. A dead player without a reported time stays unknown;
// nothing is estimated here, unlike in alive_lead.
Truth returns_within(const LivePlayer& player, const Json& wanted) {
    if (player.dead == false) return Truth::no;
    const auto seconds = player.dead ? player.respawns_in : std::nullopt;
    return seconds ? truth_of(*seconds <= wanted.as_f64().value_or(0)) : Truth::unknown;
}

}

// Counts only a complete match, since one missing or doubled player would shift the lead. The same
// champion may stand once on each side, but not twice on one.
std::optional<AliveCounts> alive_counts(const LiveMatch& match) {
    if (match.players.size() != 2 * team_size) return {};
    std::set<std::string_view> names;
    std::set<std::pair<Team, std::string_view>> champions;
    std::size_t allies = 0;
    AliveCounts alive;
    for (const LivePlayer& player : match.players) {
        if (player.team == Team::unknown || !player.dead || player.id.empty() || player.champion.empty()) return {};
        if (!names.insert(player.id).second || !champions.insert({player.team, player.champion}).second) return {};
        const bool is_ally = match.is_ally(player);
        allies += is_ally;
        (is_ally ? alive.mine : alive.theirs) += !*player.dead;
    }
    // The list has exactly twice team_size players, so the right number of allies proves the
    // number of enemies too.
    return allies == team_size ? std::optional(alive) : std::nullopt;
}

ConditionAnswer evaluate_lives(const Json& condition, const ConditionContext& context) {
    const bool asks_state = condition_kind(condition) == ConditionKind::life_state;
    const auto needed = asks_state ? std::optional<std::uint64_t>(1) : condition["count"].as_u64();
    const auto subjects = subjects_of(condition, context);
    if (!needed || subjects.empty()) return {};

    // Unknown players keep a no from being given too early: with a count of 2, one yes and one
    // unknown give unknown, while one yes and otherwise no give no.
    std::uint64_t matched = 0, unknown = 0;
    ConditionAnswer answer{Truth::no};
    for (const LivePlayer* player : subjects) {
        const Truth truth =
            asks_state ? state_is(*player, condition["dead"]) : returns_within(*player, condition["value"]);
        unknown += truth == Truth::unknown;
        if (truth != Truth::yes) continue;
        ++matched;
        constexpr double never = std::numeric_limits<double>::infinity();
        // A missing time counts as infinitely late, and of equal times the first in the list
        // stays. The player is also set when the count isn't reached, so truth has to be read
        // first.
        if (!answer.player || player->respawns_in.value_or(never) < answer.player->respawns_in.value_or(never))
            answer.player = player;
    }
    if (matched >= *needed)
        answer.truth = Truth::yes;
    else if (matched + unknown >= *needed)
        answer.truth = Truth::unknown;
    return answer;
}

ConditionAnswer evaluate_alive_lead(const Json& condition, const ConditionContext& context, LifeHistory& history) {
    const ConditionKind kind = condition_kind(condition);
    const Lives lives{context, history};
    if (kind == ConditionKind::alive_advantage) {
        const auto lead = alive_lead(lives, 0);
        const auto value = condition["value"].as_i64();
        return {lead && value ? truth_of(*lead >= *value) : Truth::unknown};
    }
    // lives refers to this same history, so the update reaches the estimates although lives was
    // made before it. The branch above can do without, as a lead for now estimates nothing.
    update_life_history(history, context);
    return {kind == ConditionKind::alive_diff ? alive_diff(condition, lives) : alive_lead_ending(condition, lives)};
}

}
