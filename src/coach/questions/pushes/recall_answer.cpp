/*
 * Answers questions about going home by running checks in a fixed order: the first that applies
 * gives the stance and its text, and the rest are not reached. Two guards return nothing unless
 * the living player stands in his own base. The full recall answer weighs death, a fight, health,
 * mana, a coming monster and then money, while the safety answer reads the match facts as JSON and
 * weighs who could arrive in time. No state is kept between calls.
 */
#include "coach/questions/pushes/recall_answer.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/company.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/purchases.hpp"

namespace tarnivel::coach {

namespace {

// How long until a great monster appears that he would miss; none where there is time to shop
std::optional<ObjectiveTimer> monster_before_return(const CoachLiveContext& context) {
    constexpr double time_to_shop = 60;
    const ObjectiveTimerSet timers = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* next = timers.find("next", context.game_time);
    // 0 stands for no timer or a gone monster, and fails the test below like a spawn that is
    // already due. At game time 1150 a spawn at 1200 gives 50 and is returned; one at 1215 gives
    // 65, which leaves time to shop.
    const double eta = next && !next->is_gone ? next->spawns_at - context.game_time : 0;
    return eta > 0 && eta <= time_to_shop ? std::optional(*next) : std::nullopt;
}

}

std::optional<LiveAnswer> answer_at_home(const CoachLiveContext& context, std::string_view locale) {
    const LiveMatch& match = context.match();
    if (match.own_dead() == true ||
        !is_in_own_base(battlefield_view(context.sightings, match, context.game_time), match))
        return {};
    return plain_answer("push_wave", "home", std::string(native_text(locale, "push.recall.home")), locale);
}

std::optional<LiveAnswer> answer_safe_at_home(const CoachLiveContext& context, std::string_view locale) {
    const LiveMatch& match = context.match();
    // Built once, because both the base test and the company test read it.
    const Json battlefield = battlefield_view(context.sightings, match, context.game_time);
    if (match.own_dead() == true || !is_in_own_base(battlefield, match) ||
        !company_of_player(battlefield, match).enemies.empty())
        return {};
    return plain_answer("gank_risk", "home", std::string(native_text(locale, "gank.home")), locale);
}

LiveAnswer answer_recall(const CoachLiveContext& context, const Json& purchase, std::string_view locale,
                         std::uint64_t now_ms) {
    // Health and mana limits are shares of the full bar, worth_shopping is gold. Each bar has two
    // limits: under the lower one he goes home at once, between the two only after the monster and
    // the purchase have been weighed.
    constexpr double low = 0.3, weak = 0.5, no_mana = 0.1, little_mana = 0.25, worth_shopping = 1300;
    constexpr std::int64_t next_wave = 200;  // about what a wave and its time bring
    const auto say = [&](std::string_view stance, std::string_view key, const auto&... parts) {
        return plain_answer("push_wave", stance, std::string(native_text(locale, key, parts...)), locale);
    };
    // Answers that send him home pass through here, so that a role with a lane gets the detail
    // about the wave added. A role without one gets the bare answer.
    const auto go_home = [&](std::string_view key, const auto&... parts) {
        LiveAnswer answer = say("recall", key, parts...);
        return role_lane_word(context.lcu_cycle.role)
                   ? answer_with_detail(std::move(answer), native_text(locale, "push.recall.wave_first"))
                   : answer;
    };
    const LiveMatch& match = context.match();
    if (match.own_dead() == true) return say("wait_respawn", "push.recall.dead");
    // A fight at hand outranks even low health: at a share of 0.1 he is still told to stay, and
    // the odds only choose the text. That text names the first enemy, so the list must hold one.
    if (const auto here = fight_here(context, locale))
        return say("stay", here->odds.is_won() ? "push.recall.fight" : "push.recall.interrupted",
                   fmt::arg("name", here->enemies.front()));
    // Unknown health counts as full, so a missing reading never sends him home. Mana is treated
    // the same way below.
    const double health = match.own.health_share().value_or(1);
    if (health < low) return go_home("push.recall.low_health");
    // With any other resource both mana checks are off.
    const bool needs_mana = match.own.resource_type == "MANA";
    if (needs_mana && match.own.resource_share().value_or(1) < no_mana) return go_home("push.recall.no_mana");
    // The time window is tested first, so the call is worked out only for a monster due within 60
    // seconds. One that the call says to leave doesn't keep him on the map.
    if (const auto monster = monster_before_return(context);
        monster && call_for_monster(context, monster->objective, locale, now_ms) != MonsterCall::leave)
        return say("stay", "push.recall.monster", fmt::arg("monster", monster_phrase(monster->objective, locale)),
                   fmt::arg("time", timing_phrase(monster->spawns_at - context.game_time, locale)));

    // The plan's item goes first. Only when its name is blank does the item he has begun step in,
    // and then it supplies the missing gold too, so that name and sum belong together.
    const auto planned = trim(text_of(purchase["target"]["name"]));
    const auto begun = planned.empty() ? item_to_finish(match, locale) : std::nullopt;
    const std::string_view item = begun ? begun->name : planned;
    const std::int64_t missing = begun ? begun->missing : gold_missing(purchase);
    // A begun item is ready when nothing is missing; for a planned one canComplete decides,
    // whatever sum is missing.
    if (!item.empty() && (begun ? missing == 0 : purchase["canComplete"].as_bool() == true))
        return go_home("push.recall.item", fmt::arg("item", item));
    // He would come back just to finish it.
    const bool is_nearly_paid = !item.empty() && missing > 0 && missing <= next_wave;
    // This has to stand before the gold check: with health 0.6, 1400 gold and 150 missing he stays
    // for one more wave, though 1400 alone would send him home. With 250 missing he isn't nearly
    // paid and goes.
    if (is_nearly_paid && health >= weak)
        return say("stay", "push.recall.one_more", fmt::arg("item", item), fmt::arg("gold", missing));
    if (const double gold = match.own.gold.value_or(0); gold >= worth_shopping)
        return go_home("push.recall.gold", fmt::arg("gold", rounded_i64(gold)));
    const bool is_weak = health < weak,
               has_little_mana = needs_mana && match.own.resource_share().value_or(1) < little_mana;
    // Health 0.4 with 150 gold missing doesn't send him home by itself, but mana under 0.25 on top
    // of it does.
    if (is_weak && (has_little_mana || !is_nearly_paid)) return go_home("push.recall.weak");
    if (has_little_mana) return go_home("push.recall.little_mana");
    if (missing > 0 && !item.empty())
        return say("stay", "push.recall.saving", fmt::arg("item", item), fmt::arg("gold", missing));
    return say("stay", "push.recall.little_gold");
}

LiveAnswer answer_safe_recall(const Json& facts, std::string_view locale) {
    // An enemy matters if he can arrive before the 8 seconds are over. A sighting 30 seconds old
    // or older, or without an age, counts as unseen.
    constexpr double takes = 8, fresh = 30;  // seconds
    const auto say = [&](std::string_view stance, std::string_view key, const auto&... parts) {
        return plain_answer("push_wave", stance, std::string(native_text(locale, key, parts...)), locale);
    };
    const Json* first = nullptr;  // who would be there first
    bool is_anybody_unseen = false;
    for (const Json& player : facts["players"].items()) {
        if (player["self"] == Json(true) && player["dead"] == Json(true))
            return say("wait_respawn", "push.recall.dead");
        // An enemy whose death isn't known counts as alive.
        if (player["side"].as_text() != "enemy" || player["dead"].as_bool() == true) continue;
        const auto arrival = earliest_arrival(player);
        const bool is_seen = latest_sighting(player)["ageSec"].as_f64().value_or(fresh) < fresh;
        // Someone seen lately but without an arrival time is as uncertain as someone unseen.
        is_anybody_unseen |= !is_seen || !arrival;
        // Keeps the earliest: arrivals of 7, 5 and 6 seconds leave the one with 5. `first` is only
        // ever set to a player with an arrival, so reading his again is sound.
        if (is_seen && arrival && *arrival < takes && (!first || *arrival < *earliest_arrival(*first))) first = &player;
    }
    // His own tower outweighs the enemies: he may recall under it even if one could arrive in 5
    // seconds.
    if (facts["selfPosition"]["underOwnTower"] == Json(true)) return say("recall", "push.recall.under_tower");
    if (first)
        return say("stay", "push.recall.interrupted", fmt::arg("name", champion_in(*first, locale).value_or("")));
    // Without a known threat, one living enemy out of sight is still enough to advise against it.
    return is_anybody_unseen ? say("stay", "push.recall.unseen") : say("recall", "push.recall.safe");
}

}
