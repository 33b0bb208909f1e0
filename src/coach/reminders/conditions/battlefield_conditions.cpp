/*
 * Answers conditions about who is near the player, how a fight would end, and which enemies were
 * seen where or how low they are. The battlefield reading passes through
 * battlefield_for_conditions, which yields null when it belongs to another team or moment; the
 * questions that need it then get an empty answer. For local questions a LocalPicture separates
 * people surely in reach from those who may be, and yes or no is given only if the uncertain ones
 * couldn't change it. A yes often carries facts for the wording along with it.
 */
#include "coach/reminders/conditions/battlefield_conditions.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/local_reach.hpp"
#include "coach/reminders/conditions/opponent_vitals.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr double match_begins = 90;  // earlier nobody is looked for

// The condition's own number goes first, even if it is 0; then the default from the catalog's
// limits for this kind and field, and 0 if there is none.
double with_default(const Json& condition, std::string_view kind, std::string_view field) {
    const auto asked = condition[field].as_f64();
    return asked ? *asked : number_limits_of(kind, field)["default"].as_f64().value_or(0);
}

// Any comparison but "lte" is taken as at least, also a missing one. Without a value there is
// nothing to compare with, so the result is unknown.
Truth compare_count(std::int64_t count, const Json& condition) {
    const auto value = condition["value"].as_i64();
    if (!value) return Truth::unknown;
    return truth_of(text_of(condition["compare"]) == "lte" ? count <= *value : count >= *value);
}

// Both sides are measured from the same point and over the same horizon, so their counts can be
// set against each other. The uncertain people are kept apart in unknown and never added to the
// sure count.
class LocalPicture {
public:
    LocalPicture(const Json& battlefield, MapPoint at, double horizon)
        : enemies(enemies_in_reach(battlefield, at, horizon)), allies(allies_in_reach(battlefield, at, horizon)) {}

    // The player isn't among the allies in reach, so he is added here; holds::local_fight_odds
    // adds his index for the same reason.
    std::int64_t ally_count() const { return allies.surely() + 1; }  // with the player

    Json facts(const ConditionContext& context) const {
        Json facts = Json::object({{"near_enemies", enemies.surely()}, {"unknown_enemies", enemies.unknown}});
        // The number of allies is left out as soon as one of them is uncertain, so that no text
        // can name a wrong one. For enemies the uncertain number goes along instead.
        if (allies.unknown == 0) facts.set("near_allies", ally_count());
        if (const Json* last = latest_trace())
            facts.set("enemy_last_place", Json::object({{"source", (*last)["source"]},
                                                        {"lane", (*last)["lane"]},
                                                        {"victimRole", role_of_victim(*last, context)}}));
        return facts;
    }

    const Reach enemies, allies;

private:
    // What the latest of them did when he gave himself away: a kill, a turret
    const Json* latest_trace() const {
        // The smallest age is the latest trace. Spots without a source or an age are passed over
        // first, which is why the age of latest can be read without a check.
        const Json* latest = nullptr;
        for (const Json* enemy : enemies.near) {
            const Json& spot = (*enemy)["spot"];
            if (!spot["anchor"]["source"].is_text() || !spot["ageS"].as_f64()) continue;
            if (!latest || *spot["ageS"].as_f64() < *(*latest)["ageS"].as_f64()) latest = &spot;
        }
        return latest ? &(*latest)["anchor"] : nullptr;
    }

    static Json role_of_victim(const Json& anchor, const ConditionContext& context) {
        // The role comes from the live match, not from the trace. A missing victim, or one whom
        // the match doesn't know, gives null.
        const auto victim = anchor["victim"].as_text();
        const LivePlayer* found = victim ? context.pass.match.player(*victim) : nullptr;
        return found ? Json(lane_label_of(*found)) : Json();
    }
};

std::optional<LocalPicture> picture_around_player(const Json& condition, const ConditionContext& context) {
    const Json& battlefield = battlefield_for_conditions(context);
    const auto at = self_map_position(context);
    if (battlefield.is_null() || !at) return {};
    return LocalPicture(battlefield, *at, number_of(condition, "horizonSeconds"));
}

FightVerdict wanted_verdict(const Json& condition) {
    return text_of(condition["result"]) == "favorable" ? FightVerdict::favorable : FightVerdict::unfavorable;
}

FightOdds odds_of(const ConditionContext& context, const FightGroups& groups) {
    return assess_fight_odds({context.pass.match, context.player.game_time}, groups);
}

// The half of the map in which a lane isn't
bool is_opposite_side(std::string_view lane, std::string_view side) {
    // A lane that belongs to neither half has no opposite side, so nobody counts as sighted there.
    const auto own = lane_half(lane);
    return own && (side == "upper" || side == "lower") && side != *own;
}

bool is_sighted_in(const Json& sighted, std::string_view area, std::string_view lane) {
    constexpr double near_pit = 3500;
    const std::string_view side = text_of(sighted["side"]);
    if (area == "baron" || area == "dragon") {
        // For the two pits the sighting holds a distance, and exactly 3500 still counts. A missing
        // distance means not there, rather than a distance of 0.
        const auto away = sighted[area].as_f64();
        return away && *away <= near_pit;
    }
    if (area == "opposite_side") return is_opposite_side(lane, side);
    return (area == "lower_half" && side == "lower") || (area == "upper_half" && side == "upper");
}

bool is_dead_there(const Json& person) { return text_of(person["spot"]["state"]) == "dead"; }

std::string_view position_of(const Json& condition, const ConditionContext& context) {
    const std::string_view position = text_of(condition["position"]);
    return position == "self" ? match_role_label(context.pass.role) : position;
}

}

ConditionAnswer holds::local_count(const Json& condition, const ConditionContext& context) {
    const auto picture = picture_around_player(condition, context);
    const auto value = condition["value"].as_i64();
    if (!picture || !value) return {};
    const std::int64_t allies = picture->ally_count(), enemies = picture->enemies.surely();
    // Allies who may be near count as present here, which is the worst case for "few allies" and
    // for "more enemies". With a value of 2, the player and one sure ally give yes; a further
    // uncertain ally makes it 3 at most, and so unknown; two sure allies give no.
    const std::int64_t most_allies = allies + picture->allies.unknown;
    if (text_of(condition["compare"]) == "ally_total_lte") {
        if (most_allies <= *value) return {Truth::yes, picture->facts(context)};
        return {allies <= *value ? Truth::unknown : Truth::no};
    }
    // Yes needs the surplus even if all uncertain allies come and no uncertain enemy does. For a
    // value of 1, three sure enemies against the player and one uncertain ally suffice, 3 - 2 = 1.
    // With two enemies that is 0, but without the ally it would be 1, so the answer is unknown.
    if (enemies - most_allies >= *value) {
        ConditionAnswer answer{Truth::yes, picture->facts(context)};
        answer.facts.set("local_reason_few", true);
        return answer;
    }
    return {enemies + picture->enemies.unknown - allies >= *value ? Truth::unknown : Truth::no};
}

// Whoever may still come can only make a good fight bad on one side, and a bad one good on the other.
ConditionAnswer holds::local_fight_odds(const Json& condition, const ConditionContext& context) {
    const auto picture = picture_around_player(condition, context);
    const auto own = battlefield_for_conditions(context)["meIndex"].as_u64();
    // Without a sure enemy in reach there is no fight to judge, however many uncertain ones there
    // are.
    if (!picture || !own || picture->enemies.near.empty()) return {};
    std::vector<std::size_t> allies = picture->allies.places(), enemies = picture->enemies.places();
    allies.push_back(*own);
    const FightOdds odds = odds_of(context, {allies, enemies});
    const FightVerdict wanted = wanted_verdict(condition);
    const bool is_good = wanted == FightVerdict::favorable;
    // For a favorable fight uncertain enemies speak against it and uncertain allies for it; for an
    // unfavorable one it is the other way round.
    const std::int64_t against = is_good ? picture->enemies.unknown : picture->allies.unknown,
                       in_favor = is_good ? picture->allies.unknown : picture->enemies.unknown;
    // A verdict other than the wanted one is a firm no only if nobody uncertain could still turn
    // it and the odds could be judged at all. If favorable is wanted, an uncertain enemy doesn't
    // soften the no, but an uncertain ally does.
    if (odds.verdict() != wanted) return {in_favor == 0 && odds.is_judged() ? Truth::no : Truth::unknown};
    if (against > 0) return {};
    ConditionAnswer answer{Truth::yes, picture->facts(context)};
    answer.facts.set("local_reason_odds", true);
    return answer;
}

ConditionAnswer holds::duel_odds(const Json& condition, const ConditionContext& context) {
    const LivePlayer& me = context.player.me;
    const bool is_jungler = text_of(condition["target"]) == "enemy_jungler";
    // Any target but "enemy_jungler" means the enemy in the player's own role.
    const LivePlayer* opponent = context.pass.match.enemy_in(is_jungler ? MatchRole::jungle : context.pass.role);
    if (!opponent || me.dead == true || opponent->dead == true || !opponent->items) return {};
    // Each group is a view of one place that lies in the player himself, so nothing is copied and
    // both players have to outlive the call.
    const FightOdds odds = odds_of(context, {{&me.place, 1}, {&opponent->place, 1}});
    // Odds that rest on a guess give neither yes nor no, even if their verdict is the wanted one.
    if (odds.rests_on_guess()) return {};
    return {truth_of(odds.verdict() == wanted_verdict(condition)),
            Json::object({{"duel_target", condition["target"]}, {"duel_result", condition["result"]}}), opponent};
}

ConditionAnswer holds::enemy_sighted_area(const Json& condition, const ConditionContext& context) {
    const Json& battlefield = battlefield_for_conditions(context);
    const std::string_view area = text_of(condition["area"]), lane = role_lane_word(context.pass.role).value_or("");
    // The opposite side is measured from the player's own lane, so a role without a lane can't be
    // answered for that area.
    if (battlefield.is_null() || (area == "opposite_side" && lane.empty())) return {};
    const auto count = std::ranges::count_if(battlefield["enemies"].items(), [&](const Json& enemy) {
        const auto age = enemy["sighted"]["ageS"].as_f64();
        return !is_dead_there(enemy) && age && *age <= number_of(condition, "withinSeconds") &&
               is_sighted_in(enemy["sighted"], area, lane);
    });
    const Truth truth = compare_count(count, condition);
    // Somebody whom the coach doesn't see at the moment could change that.
    const bool could_change = (text_of(condition["compare"]) == "lte") == (truth == Truth::yes);
    // More sightings can only raise the count. So "at least 2" with three seen stays yes without a
    // current observation, while "at most 1" with one seen gets no answer; a no to "at most"
    // stands as well.
    if (battlefield["observationCurrent"].as_bool() != true && could_change) return {};
    return {truth, Json::object({{"sighted_count", count}, {"sighted_area", area}})};
}

ConditionAnswer holds::enemy_unseen_count(const Json& condition, const ConditionContext& context) {
    const Json& battlefield = battlefield_for_conditions(context);
    // Unseen time means something only while the coach is observing; otherwise everybody would
    // seem to be missing.
    if (battlefield["observationCurrent"].as_bool() != true) return {};
    if (context.player.game_time < match_begins) return {Truth::no};
    // The reading's clock may differ from the player's by up to a second, so the start of the
    // match is checked again on it below: with the player at 90.4 and the reading at 89.6 nobody
    // counts as unseen yet.
    const double now = number_of(battlefield, "gameTime");
    const auto count = std::ranges::count_if(battlefield["enemies"].items(), [&](const Json& enemy) {
        return !is_dead_there(enemy) && now >= match_begins &&
               unseen_seconds(enemy, now) >= number_of(condition, "seconds");
    });
    return {compare_count(count, condition), Json::object({{"unseen_count", count}})};
}

ConditionAnswer holds::enemy_role_unseen(const Json& condition, const ConditionContext& context) {
    const std::string_view position = position_of(condition, context);
    // The default is settled before the paths part, so a jungler is judged by the same number of
    // seconds as the other roles.
    const double seconds = with_default(condition, "enemy_role_unseen", "seconds");
    // A jungler's opponent is seen as the enemy jungler is.
    if (position == "JUNGLE") return enemy_jungler_unseen(Json::object({{"seconds", seconds}}), context, RuleAim::any);
    const LivePlayer* player = find_enemy_at(position, context);
    if (!player || !player->dead) return {};
    // A dead enemy isn't missing, so this is a firm no and needs no battlefield. If it isn't known
    // whether he lives, the answer above stays empty.
    if (*player->dead) return {Truth::no};
    const Json& battlefield = battlefield_for_conditions(context);
    const Json& enemy = enemy_on_battlefield(battlefield, player);
    if (battlefield["observationCurrent"].as_bool() != true || enemy.is_null()) return {};
    const double unseen = unseen_seconds(enemy, number_of(battlefield, "gameTime"));
    return {truth_of(unseen >= seconds), Json::object({{"position", position}, {"unseen_sec", unseen}}), player};
}

ConditionAnswer holds::enemy_vitals(const Json& condition, const ConditionContext& context) {
    const std::string_view position = position_of(condition, context);
    const LivePlayer* player = find_enemy_at(position, context);
    if (!player || player->dead == true) return {};
    Json vitals = Json::object();
    fill_vitals_metrics(vitals, context.pass);
    // The key is built from the role in lower case, so "JUNGLE" reads enemy_jungle_hp.
    auto percent = std::as_const(vitals)[fmt::format("enemy_{}_hp", ascii_lower(position))].as_f64();
    // The second source takes no position and speaks of the player's own opponent, so it may step
    // in only if the condition itself says "self", not if it names a role.
    if (!percent && text_of(condition["position"]) == "self")
        percent = opponent_vitals_evidence(context).health_percent;
    if (!percent) return {};
    // The limit itself doesn't count as low: 30 percent against a value of 30 gives no.
    return {.truth = truth_of(*percent < with_default(condition, "enemy_vitals", "value")), .player = player};
}

// Hands out the reading only if it is of the player's team and at most one second away from his
// clock, in either direction. A reading from 600 is refused at 601.5. Callers get a reference, to
// the shared null value if it is refused, and have to allow for that.
const Json& battlefield_for_conditions(const ConditionContext& context) {
    constexpr double current = 1;
    const Json& battlefield = context.reading("battlefield");
    const auto time = battlefield["gameTime"].as_f64();
    const bool is_usable = text_of(battlefield["team"]) == context.player.team && time &&
                           std::abs(*time - context.player.game_time) <= current;
    return is_usable ? battlefield : ReminderPass::none;
}

// People are matched by their place in the match, not by name. A missing player or entry gives the
// shared null value, so callers can test is_null instead of a pointer.
const Json& enemy_on_battlefield(const Json& battlefield, const LivePlayer* player) {
    if (!player) return ReminderPass::none;
    const auto enemies = battlefield["enemies"].items();
    const auto found =
        std::ranges::find_if(enemies, [&](const Json& enemy) { return enemy["index"].as_u64() == player->place; });
    return found != enemies.end() ? *found : ReminderPass::none;
}

// The time runs from the latest of three moments: the 90 seconds at which looking begins, the last
// sighting and the last revival, so time spent dead doesn't count. At 300, last seen 40 seconds
// ago and revived at 280, he is unseen for 20 seconds. Never seen or revived, it would be 210.
// Before 90 the result is negative.
double unseen_seconds(const Json& enemy, double game_time) {
    const auto age = enemy["sighted"]["ageS"].as_f64();
    const double seen = age ? game_time - *age : 0;
    return game_time - std::max({match_begins, seen, number_of(enemy, "revivedAt")});
}

}
