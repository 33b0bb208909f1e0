/*
 * Builds a JSON description of one player as the local player sees him: identity, state,
 * whereabouts, travel times and, for an enemy, a scored comparison. PlayerFacts takes what it
 * needs into const members, gathers the fixed fields, then adds places and the comparison, and
 * drops nulls last, so helpers can report an unknown value as null. A sighting of the last two
 * seconds outranks remembered ones in the summary, and an unseen ally's place may be estimated
 * from his track. The comparing functions add points and Chinese phrases to one shared Comparison,
 * whose sum decides who is called stronger.
 */
#include "coach/questions/player_facts.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/without_nulls.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/map_regions.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/questions/match_facts.hpp"

namespace tarnivel::coach {

namespace {

// What may be compared of two players: "你高1级、你先到6级"
struct Comparison {
    // Above zero speaks for the local player, below zero for the enemy.
    std::int64_t score = 0;
    std::vector<std::string> parts;

    // Points and words enter together. A phrase may carry zero points, as "同级" does: it is told
    // but doesn't move the verdict.
    void add(std::int64_t points, std::string part) {
        score += points;
        parts.push_back(std::move(part));
    }
};

// The lead counts for two points at most, while the phrase gives it in full. Level 7 against 5
// gives +2 "你高2级" and +1 "你先到6级", so 3; 12 against 6 also gives 3, with "你高6级" and "你先到11级".
void compare_levels(Comparison& result, std::int64_t own, std::int64_t enemy) {
    constexpr std::int64_t ultimates[] = {6, 11, 16};
    const std::int64_t lead = own - enemy;
    result.add(std::clamp<std::int64_t>(lead, -2, 2), lead == 0  ? "同级"
                                                      : lead < 0 ? fmt::format("你低{}级", -lead)
                                                                 : fmt::format("你高{}级", lead));
    // Counts the thresholds reached: 0 below level 6, 3 from level 16 on.
    const auto tier = [&](std::int64_t level) {
        return std::ranges::count_if(ultimates, [&](std::int64_t ultimate) { return level >= ultimate; });
    };
    const auto own_tier = tier(own), enemy_tier = tier(enemy);
    if (own_tier == enemy_tier) return;
    const bool is_first = own_tier > enemy_tier;
    // The tiers differ here, so the higher one is at least 1 and the index stays within the array.
    // The highest threshold reached is the one named: 12 against 5 tells of 11, not 6, and is
    // still worth one point.
    result.add(is_first ? 1 : -1,
               fmt::format("{}先到{}级", is_first ? "你" : "他", ultimates[std::max(own_tier, enemy_tier) - 1]));
}

void compare_equipment(Comparison& result, std::optional<std::int64_t> own, std::optional<std::int64_t> enemy) {
    constexpr std::int64_t a_little = 200, much = 500, very_much = 1000;
    constexpr double unit = 50;
    // An unknown worth on either side adds neither phrase nor points, so that it doesn't pass for
    // zero gold.
    if (!own || !enemy) return;
    const std::int64_t lead = *own - *enemy, size = std::abs(lead);
    // A lead of 500 to 999 gold gives one point, 1000 or more gives two. From 200 to 499 it is
    // told but scores nothing.
    const int points = (size >= much) + (size >= very_much);
    result.add(lead < 0 ? -points : points, size < a_little
                                                ? "装备相当"
                                                : fmt::format("你装备{}{}", lead > 0 ? "多" : "少",
                                                              rounded_i64(static_cast<double>(size) / unit) * 50));
}

void compare_health(Comparison& result, std::optional<double> health) {
    constexpr double hurt = 0.6, badly_hurt = 0.4;
    // This looks at the local player's health alone, so it can lower the score but not raise it.
    if (!health || *health >= hurt) return;
    // A share of 0.32 is told as 3 tenths and costs two points, 0.5 as 5 tenths and costs one. The
    // floor of 1 keeps 0.03 from being told as zero.
    result.add(*health < badly_hurt ? -2 : -1,
               fmt::format("你血量约{}成", std::max<std::int64_t>(rounded_i64(*health * 10), 1)));
}

// Scores from -1 to 1 count as even, so a single point doesn't make either side the stronger.
std::string_view lean_of(std::int64_t score) { return score < -1 ? "他强" : score >= 2 ? "你强" : "差不多"; }

// Keeps references to the inputs and the player, so both must outlive it; player_facts uses it as
// a temporary within one expression.
class PlayerFacts {
public:
    PlayerFacts(const PlayerFactInputs& inputs, const LivePlayer& player)
        : in_(inputs),
          own_(inputs.match.own),
          me_(inputs.match.me()),
          player_(player),
          team_(team_label(inputs.match.own_team)),
          is_ally_(inputs.match.is_ally(player)),
          is_dead_(player.dead == true),
          seen_(inputs.just_seen(player)) {}

    Json build() const {
        // "self" compares addresses, so the player passed in must be the very object that
        // match.me() points to; an equal copy would not count as himself.
        Json facts = Json::object({{"id", player_id(player_)},
                                   {"champion", text_or_null(player_.champion_name)},
                                   {"token", player_.champion},
                                   {"side", is_ally_ ? "ally" : "enemy"},
                                   {"self", &player_ == me_},
                                   {"role", role_of(player_)},
                                   {"level", player_.level},
                                   {"dead", player_.dead},
                                   {"respawnSec", respawn()},
                                   {"scores", scores()},
                                   {"summonerSpells", spells()},
                                   {"itemGold", items_worth(in_.prices, player_)},
                                   {"items", great_items()},
                                   {"phaseStrength", phase_strength(player_)},
                                   {"dragonArrival", arrival(in_.dragon)},
                                   {"baronArrival", arrival(in_.baron)}});
        add_whereabouts(facts);
        // Starts from the probable position at the player's own speed, while add_enemy needs the
        // surer anchor and reckons with a common enemy speed.
        if (seen_) facts.set("travelFromSelfSec", Json(travel_seconds(in_.position.at, seen_->at, own_.move_speed)));
        if (!is_ally_) add_enemy(facts);
        return without_nulls(std::move(facts));
    }

private:
    Json respawn() const { return is_dead_ && player_.respawns_in ? Json(rounded_i64(*player_.respawns_in)) : Json(); }

    Json scores() const {
        const auto& scores = player_.scores;
        return Json::object({{"kills", scores.kills},
                             {"deaths", scores.deaths},
                             {"assists", scores.assists},
                             {"creepScore", scores.creeps}});
    }

    Json spells() const {
        Json names = Json::array();
        for (const char* slot : {"summonerSpellOne", "summonerSpellTwo"})
            if (const Json& name = (*player_.record)["summonerSpells"][slot]["displayName"]; name.is_text())
                names.push(name);
        return names;
    }

    Json great_items() const {
        constexpr std::size_t most = 6;
        constexpr std::int64_t great = 1300;
        Json names = Json::array();
        if (!in_.prices || !player_.items) return names;
        // An item not known to be a consumable passes, as just a definite true excludes it. Cheap
        // or nameless items don't use up any of the six places.
        for (const LiveItem& item : *player_.items)
            if (names.size() < most && item.is_consumable != true && !item.name.empty() &&
                in_.prices->price_of(item.id) >= great)
                names.push(item.name);
        return names;
    }

    // Takes the player as an argument because compared() asks for the local player's strength too.
    std::optional<int> phase_strength(const LivePlayer& player) const {
        const auto phase = game_phase_index(in_.places.game_time);
        return phase ? champion_phase_strength(player, *phase) : std::nullopt;
    }

    Json arrival(const ArrivalModel& model) const {
        const ArrivalRow* row = model.row_of(player_.place);
        if (!row || !row->arrival) return {};
        Json told = Json::object({{"seconds", rounded_i64(*row->arrival)}, {"positionSource", row->source}});
        // For somebody missing who isn't dead, the time says when he could arrive, not that he is
        // on his way.
        if (row->is_missing && !row->is_dead) told.set("possibleOnly", true);
        return told;
    }

    Json place(MapPoint at, double age) const {
        return Json::object({{"region", map_region_name(at, team_)}, {"ageSec", rounded_i64(age)}});
    }

    // With whether the river's other half lies between him and the player
    Json place_with_half(MapPoint at, double age) const {
        constexpr double undecided = 1000;
        Json told = place(at, age);
        // The sign of y - x tells the map's halves apart. With 5000 for the player and -4000 for
        // the other, the flag is true; if either lies within 1000 of the dividing line, no flag is
        // set rather than a shaky one.
        const double his = at.y - at.x, own = in_.seen_self ? in_.seen_self->y - in_.seen_self->x : 0;
        if (in_.seen_self && std::min(std::abs(his), std::abs(own)) >= undecided)
            told.set("oppositeMapSide", (his > 0) != (own > 0));
        return told;
    }

    // Where the enemy was seen last, however long ago
    std::optional<SeenPlace> last_seen() const {
        const auto found = in_.places.memory.enemies.find(player_.champion);
        // Allies are left to add_ally_memory, and for the dead an old place is no clue to where
        // they are now.
        if (is_ally_ || is_dead_ || found == in_.places.memory.enemies.end()) return {};
        const double age = in_.places.game_time - found->second.game_time;
        // A sighting later than the current game time can't belong to this moment and is dropped.
        return age >= 0 ? std::optional(SeenPlace{found->second.at, age}) : std::nullopt;
    }

    // The summary starts as "not seen yet" and is replaced by better knowledge. An enemy in sight
    // may get both "observed" and "lastSeen", but the sentence then keeps to the current sighting.
    void add_whereabouts(Json& facts) const {
        const std::string who(player_.champion_name.empty() ? "未知英雄" : player_.champion_name);
        std::string summary = who + "：现在没看到；本次记录里还没有露头";
        if (seen_) {
            const Json& told = facts.set("observed", place_with_half(seen_->at, seen_->age));
            summary = fmt::format("{}：现在看到在{}", who, text_of(told["region"]));
        }
        if (const auto last = last_seen()) {
            const Json& told = facts.set("lastSeen", place_with_half(last->at, last->age));
            if (!seen_) summary = last_seen_summary(who, told);
        }
        if (is_ally_ && !is_dead_ && !seen_) add_ally_memory(facts, who, summary);
        // Death overrides the sentence, though an "observed" place set above stays in the facts.
        facts.set("positionSummary", is_dead_ ? who + "：已阵亡，现在没看到" : summary);
    }

    static std::string last_seen_summary(const std::string& who, const Json& told) {
        return fmt::format("{}：现在没看到；最后 {} 秒前在{}", who, told["ageSec"].as_u64().value_or(0),
                           text_of(told["region"]));
    }

    void add_ally_memory(Json& facts, const std::string& who, std::string& summary) const {
        constexpr double longest_age = 30;
        const auto track = in_.places.memory.allies.find(player_.champion);
        if (track == in_.places.memory.allies.end()) return;
        // An estimate from the track comes first and ends the search; the plain last point below
        // serves just where there is none.
        if (const auto at = tracked_position_estimate(track->second, in_.places.game_time)) {
            Json& told = facts.set("allyEstimate", place(at->at, at->age));
            told.set("source", at->is_estimated ? "ally_motion_estimate" : "ally_last_seen");
            summary = fmt::format("{}：现在没看到；按 {} 秒前的位置估计在{}", who, rounded_u64(at->age),
                                  text_of(std::as_const(told)["region"]));
            return;
        }
        const double age = in_.places.game_time - track->second.last.time;
        // Written as a negated range so that a negative age is refused as well as one over 30
        // seconds. The summary then stays as the caller had it.
        if (!(age >= 0 && age <= longest_age)) return;
        Json& told = facts.set("allyLastSeen", place(track->second.last.at, age));
        told.set("source", "ally_last_seen");
        summary = last_seen_summary(who, told);
    }

    void add_enemy(Json& facts) const {
        const auto from = seen_ ? seen_ : last_seen();
        if (from && in_.anchor && !is_dead_) {
            const double way = distance(from->at, *in_.anchor) / enemy_move_speed;
            facts.set("lastSeenToSelfTravelSec", rounded_i64(way));
            // Assumes that he has been coming straight at the player since he was seen: a way of
            // 12 seconds seen 5 seconds ago leaves 7, and seen 20 seconds ago leaves 0, not -8.
            facts.set("earliestPossibleToSelfSec", rounded_i64(std::max(way - from->age, 0.0)));
        }
        facts.set("vsYou", compared());
    }

    Json compared() const {
        // Without a team, the local player or both levels there is no comparison, and the null
        // makes "vsYou" drop out of the facts.
        if (team_.empty() || !me_ || !me_->level || !player_.level) return {};
        const auto own_level = static_cast<std::int64_t>(*me_->level),
                   level = static_cast<std::int64_t>(*player_.level);
        Comparison result;
        compare_levels(result, own_level, level);
        compare_equipment(result, items_worth(in_.prices, *me_), items_worth(in_.prices, player_));
        compare_health(result, own_.health_share());
        // An unknown strength counts as neutral, and a point falls just where the signs oppose
        // each other: strong against neutral gives none.
        const int own_strength = phase_strength(*me_).value_or(0), strength = phase_strength(player_).value_or(0);
        if (own_strength > 0 && strength < 0) result.add(1, "你这阶段强");
        if (own_strength < 0 && strength > 0) result.add(-1, "他这阶段强");
        // Level 7 against 5, 600 gold ahead and at half health makes 3 + 1 - 1 = 3, hence "你强" if
        // the phase adds nothing.
        return Json::object({{"lean", lean_of(result.score)},
                             {"diff", fmt::format("{}", fmt::join(result.parts, "、"))},
                             {"levels", fmt::format("你{}级，他{}级", own_level, level)},
                             {"score", result.score}});
    }

    const PlayerFactInputs& in_;
    const OwnState& own_;
    const LivePlayer* const me_;
    const LivePlayer& player_;
    const std::string_view team_;
    const bool is_ally_, is_dead_;
    const std::optional<SeenPlace> seen_;
};

}

std::optional<SeenPlace> PlayerFactInputs::just_seen(const LivePlayer& player) const {
    constexpr double longest_age = 2;
    // The place is the index into the sightings; one beyond their end means not seen, not an
    // error.
    const auto seen = player.place < places.seen.size() ? places.seen[player.place] : std::nullopt;
    return seen && seen->age <= longest_age ? seen : std::nullopt;
}

Json player_facts(const PlayerFactInputs& inputs, const LivePlayer& player) {
    return PlayerFacts(inputs, player).build();
}

// Null rather than a label for an unknown role lets build() leave the field out.
Json role_of(const LivePlayer& player) {
    return player.role == MatchRole::unknown ? Json() : Json(match_role_label(player.role));
}

}
