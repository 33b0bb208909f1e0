/*
 * Answers what to buy and why: resistance, penetration, tenacity, healing reduction, or a
 * particular item. The enemy questions look for whoever is named or fed, take his kind of damage
 * and choose a text by how pressing he is. The item questions read figures from the combat values,
 * the haste table and the price catalogue, all by item number. weigh_item ties the two together:
 * it sorts an item by what it does and passes the question to the matching answer, or returns
 * nothing so that its caller can go on.
 */
#include "coach/questions/strategy/purchase_advice.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/item_haste.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/scoreboard/team_traits.hpp"
#include "coach/questions/strategy/goals.hpp"
#include "coach/questions/strategy/shopping_advice.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach::strategy {

// An unknown kind means any kind, not enemies whose kind is unknown. Nobody may be fed, so callers
// check for null before they use the result.
const LivePlayer* fed_enemy(const LiveMatch& match, DamageKind kind) {
    LivePlayers enemies;
    for (const LivePlayer& player : match.enemies())
        if (is_fed(player, match) && (kind == DamageKind::unknown || damage_kind_of(player) == kind))
            enemies.push_back(&player);
    return strongest_of(enemies, match);
}

namespace {

LiveAnswer against(const ScoreQuestion& question, std::string_view key, const LivePlayer& enemy) {
    return question.say(key, fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("score", scores::why_strong(question, enemy)),
                        fmt::arg("resistance", resistance_to(question, damage_kind_of(enemy))));
}

LiveAnswer against_all(const ScoreQuestion& question) { return answer_resistance(question.match(), question.locale); }

// Against which kind of damage he thinks of buying something, by what he calls it or by the item
DamageKind kind_to_resist(const ScoreQuestion& question) {
    // What he says outranks the item's own figures, which are read only if he said nothing. An
    // item that gives both armor and magic resistance points to neither kind and leaves it
    // unknown, as does one that gives none.
    const std::string_view said = text_of(question.plan["resists"]);
    const Json& stats = combat_values()["items"][text_of(question.plan["item"])];
    const auto gives = [&](const char* stat) { return stats[stat].as_f64().value_or(0) > 0; };
    if (said == "magic" || (said.empty() && gives("magicResist") && !gives("armor"))) return DamageKind::magic;
    if (said == "physical" || (said.empty() && gives("armor") && !gives("magicResist"))) return DamageKind::physical;
    return DamageKind::unknown;
}

}

LiveAnswer resistance(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* named = question.enemy();
    // An enemy whose damage can't be told gives no hint which resistance to buy, so he is dropped
    // and a fed one is looked for instead.
    if (named && damage_kind_of(*named) == DamageKind::unknown) named = nullptr;
    // A usable name wins even if that enemy isn't fed. Otherwise the fed enemy of the kind the
    // item protects from comes first; if nobody of any kind is fed, the answer rests on the whole
    // enemy team.
    const LivePlayer* enemy = named ? named : fed_enemy(match, kind_to_resist(question));
    if (!enemy) enemy = fed_enemy(match);  // against whom the other kind helps
    if (!enemy || damage_kind_of(*enemy) == DamageKind::unknown) return against_all(question);
    // A named enemy may be ahead without being fed: 3 kills and 2 deaths are enough, while 2 and 2
    // are not. Missing scores count as zero.
    const bool is_ahead = is_fed(*enemy, match) || enemy->scores.kills.value_or(0) > enemy->scores.deaths.value_or(0);
    LiveAnswer answer = against(question, is_ahead ? "advice.resist.fed" : "advice.resist.later", *enemy);
    // What the others have bought is a reason for the same, or for what comes after it.
    const bool is_magic = damage_kind_of(*enemy) == DamageKind::magic;
    // The answer for the whole team can agree with the one against this enemy or name the other
    // resistance. In the first case its conclusion backs the advice, in the second it becomes what
    // to buy next; with any other stance the situation is left as it was.
    const LiveAnswer all = against_all(question);
    if (all.stance == (is_magic ? "magic_resist" : "armor"))
        answer.situation = all.conclusion;
    else if (one_of(all.stance, {"armor", "magic_resist"}))
        answer.situation = question.text(is_magic ? "advice.resist.then.armor" : "advice.resist.then.magic");
    return answer;
}

LiveAnswer resist_or_damage(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const DamageKind kind = kind_to_resist(question);
    // A named enemy isn't replaced by a fed one. If he isn't fed himself, the player's own kind
    // decides: a tank gets one text, and everybody else, or a player who isn't known, the one for
    // damage.
    const LivePlayer* enemy = question.enemy() ? question.enemy() : fed_enemy(match, kind);
    if (enemy && is_fed(*enemy, match)) return against(question, "advice.resist.fed", *enemy);
    const bool lasts = match.me() && is_tank(*match.me());
    return question.say(lasts ? "advice.resist.tank" : "advice.resist.damage",
                        fmt::arg("resistance", kind == DamageKind::unknown ? question.text("advice.resist.any")
                                                                           : resistance_to(question, kind)));
}

// The player's own damage decides which resistance of the enemies matters, so without a known kind
// there is no answer.
LiveAnswer penetration(const ScoreQuestion& question) {
    constexpr double much = 70;
    const LivePlayer* me = question.match().me();
    const DamageKind kind = me ? damage_kind_of(*me) : DamageKind::unknown;
    const auto amount = scores::their_resistance(question.match(), kind);
    if (kind == DamageKind::unknown || !amount) return question.say("score.unknown");
    // The percentage is the share of damage that the resistance takes away, amount / (100 +
    // amount): 70 gives 70 / 170, about 41 percent, and 100 gives 50. It is computed from the
    // amount before rounding.
    return question.say(*amount >= much ? "advice.penetration.yes" : "advice.penetration.no",
                        fmt::arg("amount", std::round(*amount)), fmt::arg("resistance", resistance_to(question, kind)),
                        fmt::arg("percent", std::round(100 * *amount / (100 + *amount))));
}

LiveAnswer tenacity(const ScoreQuestion& question) {
    constexpr std::size_t several = 2;
    std::vector<std::string> names;
    // With a name only that enemy is examined, by his address among the match's players; without
    // one, all are.
    for (const LivePlayer& enemy : question.match().enemies())
        if ((!question.enemy() || &enemy == question.enemy()) && champion_can(enemy, "cc"))
            names.push_back(question.name_of(enemy));
    // A named enemy without crowd control makes tenacity pointless against him, but the question
    // may still be about boots, so his damage is answered instead.
    if (names.empty() && question.enemy()) return resistance(question);  // which such boots give, too
    // One enemy with crowd control is reason enough if he was named; otherwise it takes two, and a
    // single one is put off until later.
    return question.say(names.empty()                                 ? "advice.tenacity.no"
                        : question.enemy() || names.size() >= several ? "advice.tenacity"
                                                                      : "advice.tenacity.later",
                        fmt::arg("list", question.list(names)), fmt::arg("has", names.size() == 1 ? "has" : "have"));
}

LiveAnswer anti_heal(const ScoreQuestion& question) {
    constexpr std::size_t several = 2;
    const LiveMatch& match = question.match();
    std::vector<std::string> names;
    bool is_urgent = question.enemy();  // who names one has seen him heal
    for (const LivePlayer& enemy : match.enemies()) {
        // A named enemy is accepted without asking whether he heals much; the test for that
        // applies only when nobody is named.
        if (question.enemy() ? &enemy != question.enemy() : !heals_much(enemy)) continue;
        names.push_back(question.name_of(enemy));
        // One healer is enough once he is fed; a single one who isn't, and whom nobody named,
        // leads to "later". Two or more lead to "yes" in any case.
        is_urgent |= is_fed(enemy, match);
    }
    return question.say(names.empty()                          ? "advice.anti_heal.no"
                        : is_urgent || names.size() >= several ? "advice.anti_heal.yes"
                                                               : "advice.anti_heal.later",
                        fmt::arg("list", question.list(names)));
}

namespace {

// The plan keeps the item as text, so this is empty when there is none or when the text isn't a
// number.
std::optional<std::uint64_t> item_of(const ScoreQuestion& question) {
    return parse_u64(text_of(question.plan["item"]));
}

// The table's keys are item numbers written as text. Callers read each figure with a default of 0,
// so an item without an entry simply seems to give nothing.
const Json& stats_of(std::uint64_t item) { return combat_values()["items"][std::to_string(item)]; }

// "45 ability power, 350 health"
std::string told_stats(const ScoreQuestion& question, std::uint64_t item) {
    std::vector<std::string> told;
    // Figures that are zero or missing are left out, so an item without any yields an empty text,
    // which describe_item relies on.
    const auto tell = [&](std::string_view stat, double amount) {
        if (amount > 0)
            told.push_back(question.text(fmt::format("advice.stat.{}", stat), fmt::arg("amount", std::round(amount))));
    };
    // The order here is the order in which they are told. Attack speed and critical chance are
    // stored as fractions and told as percentages: 0.25 becomes 25. Haste comes from a table of
    // its own and is therefore added afterwards.
    for (const std::string_view stat :
         {"ap", "ad", "attackSpeed", "critChance", "armor", "magicResist", "health", "mana"})
        tell(stat, stats_of(item)[stat].as_f64().value_or(0) * (one_of(stat, {"attackSpeed", "critChance"}) ? 100 : 1));
    tell("haste", item_ability_haste(item)["all"].as_f64().value_or(0));
    return question.list(told);
}

// Ability power for who deals physical damage, or the other way round
bool is_for_others(const LivePlayer& player, std::uint64_t item) {
    const auto gives = [&](const char* stat) { return stats_of(item)[stat].as_f64().value_or(0) > 0; };
    // An item with both ability power and attack damage counts as unsuitable for either kind, and
    // a player of unknown kind is never refused anything.
    const DamageKind kind = damage_kind_of(player);
    return (kind == DamageKind::physical && gives("ap")) || (kind == DamageKind::magic && gives("ad"));
}

}

LiveAnswer describe_item(const ScoreQuestion& question) {
    const auto item = item_of(question);
    const std::string stats = item ? told_stats(question, *item) : "";
    // Also catches a missing item, since its stats are empty too; only after this line may the
    // item be dereferenced.
    if (stats.empty()) return answer_item_price(question.match(), {item.value_or(0), 1, true}, question.locale);
    return question.say("advice.item", fmt::arg("item", scores::item_name(question, *item)), fmt::arg("stats", stats),
                        fmt::arg("price", item_catalogue_entry(*item)["totalGold"].as_i64().value_or(0)));
}

namespace {

// How much of what he asks for the item has; what isn't an amount, as a second life, counts as one.
double amount_given(const ScoreQuestion& question, std::uint64_t item) {
    constexpr std::uint64_t guardian_angel = 3026;
    constexpr std::pair<std::string_view, const char*> stats[] = {
        {"ability_power", "ap"},         {"attack_damage", "ad"}, {"armor", "armor"},   {"magic_resist", "magicResist"},
        {"attack_speed", "attackSpeed"}, {"crit", "critChance"},  {"health", "health"}, {"mana", "mana"},
        {"lethality", "flatArmorPen"}};
    // An effect outranks a figure. The yes or no becomes 1 or 0 here, so items_giving can treat it
    // like an amount.
    if (const std::string_view effect = text_of(question.plan["item_effect"]); !effect.empty())
        return effect == "revives" ? item == guardian_angel : category_has_item(effect, item);
    const std::string_view figure = text_of(question.plan["figure"]);
    if (figure == "haste") return item_ability_haste(item)["all"].as_f64().value_or(0);
    // A figure that isn't in the list, or none at all, gives 0, and items_giving then leaves the
    // item out.
    const auto* stat = std::ranges::find(stats, figure, &std::pair<std::string_view, const char*>::first);
    return stat == std::end(stats) ? 0 : stats_of(item)[stat->second].as_f64().value_or(0);
}

}

LiveAnswer items_giving(const ScoreQuestion& question) {
    constexpr std::size_t most = 3;
    const LivePlayer* me = question.match().me();
    // Unsuitable items are kept apart rather than thrown away, because they are offered when
    // nothing suitable gives what he asks for.
    std::vector<std::pair<double, std::string>> suiting, others;
    if (const ItemPrices& catalog = embedded_item_price_catalog())
        for (const auto& [item, price] : catalog->prices)
            if (const double amount = amount_given(question, item); amount > 0) {
                // When the player isn't known, his kind of damage can't rule anything out, and
                // only the announcement test is left.
                const bool suits = is_announced_item(item) && !(me && is_for_others(*me, item));
                (suits ? suiting : others).emplace_back(amount, scores::item_name(question, item));
            }
    auto& found = suiting.empty() ? others : suiting;
    // Only amounts are compared, and the sort must be stable: for an effect every item counts 1,
    // and the catalogue's order then decides which three are named. Amounts of 60, 80 and 60 come
    // out as 80, the first 60, the second 60.
    std::ranges::stable_sort(found, std::greater{}, &std::pair<double, std::string>::first);
    std::vector<std::string> names;
    for (auto& [amount, name] : found | std::views::take(most)) names.push_back(std::move(name));
    return names.empty() ? question.say("score.unknown")
                         : question.say("advice.item.giving", fmt::arg("list", question.list(names)));
}

// Returns nothing if no item is begun, or if he asks about a different item without asking what
// comes first. Otherwise the text depends on two things: whether he means the begun item, and
// whether gold is still missing for it.
std::optional<LiveAnswer> finish_begun_item(const ScoreQuestion& question) {
    const auto item = item_of(question);
    const auto begun = item_to_finish(question.match(), question.locale);
    if (!begun) return {};
    // The begun item is compared by its name, so both names have to be in the same language.
    const bool is_asked = item && begun->name == scores::item_name(question, *item), is_paid = begun->missing == 0;
    // Whether something is any good isn't a question of what comes first.
    if (item && !is_asked && question.plan["wish"] != Json("first")) return {};
    return question.say(is_asked ? (is_paid ? "advice.item.finish" : "advice.item.begun")
                                 : (is_paid ? "advice.item.later.now" : "advice.item.later"),
                        fmt::arg("item", begun->name), fmt::arg("begun", begun->name),
                        fmt::arg("gold", begun->missing));
}

std::optional<LiveAnswer> weigh_item(const ScoreQuestion& question) {
    constexpr double much = 40, much_pierced = 0.2;
    // Two items are a comparison, which has to be settled before item_of looks at a single one.
    if (question.plan["items"].size() > 1) return rather_of_two(question);
    const LiveMatch& match = question.match();
    const auto item = item_of(question);
    // Stands before the test for items he owns, so a question about such an item is answered even
    // if he has it or it suits other champions.
    if (item && category_has_item("anti_heal", *item)) return anti_heal(question);
    // Nothing can be weighed without an item and a player, and nothing is said here for one he
    // already has or that is made for the other kind of damage.
    if (!item || !match.me() || has_item(match, *item) || is_for_others(*match.me(), *item)) return {};
    // Finished boots are judged before their figures are, so a pair with enough armor or magic
    // resistance doesn't reach the general test below. Plain boots go on like any other item.
    if (item_kind(*item) == "boots" && *item != plain_boots) {
        const LiveAnswer pair = boots(question);
        const bool is_for_resistance = kind_to_resist(question) != DamageKind::unknown;
        // He thinks of another than he has.
        return pair.stance == "complete" && is_for_resistance ? resistance(question) : pair;
    }
    if (category_has_item("qss", *item)) return tenacity(question);
    // These are fractions, so 0.2 is a fifth of the enemy's resistance; the larger of the two
    // decides, whichever kind it is for.
    if (std::max(stats_of(*item)["percentMagicPen"].as_f64().value_or(0),
                 stats_of(*item)["percentArmorPen"].as_f64().value_or(0)) >= much_pierced)
        return penetration(question);
    for (const auto& [stat, kind] : {std::pair("armor", DamageKind::physical), {"magicResist", DamageKind::magic}}) {
        const LivePlayer* named = question.enemy();
        // A named enemy counts if his damage is of the kind this figure helps against, fed or not;
        // otherwise a fed enemy of that kind is needed. An item with at least 40 of both is
        // explained by armor first, and by magic resistance only if there is nobody for armor.
        const LivePlayer* enemy = named && damage_kind_of(*named) == kind ? named : fed_enemy(match, kind);
        if (stats_of(*item)[stat].as_f64().value_or(0) < much || !enemy) continue;
        return question.say("advice.item.against", fmt::arg("item", scores::item_name(question, *item)),
                            fmt::arg("name", question.name_of(*enemy)),
                            fmt::arg("score", scores::why_strong(question, *enemy)));
    }
    // "Bloodthirster first?"
    return question.plan["wish"] == Json("first") ? finish_begun_item(question) : std::nullopt;
}

}
