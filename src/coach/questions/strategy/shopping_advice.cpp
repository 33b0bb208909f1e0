/*
 * Answers shopping questions by choosing one text from what the live match shows: roles, damage
 * kinds, owned items, gold and catalogue values. Every public function reads the match and the
 * plan out of its ScoreQuestion and goes down a list of cases in which the first that fits
 * decides, so the order of the checks is part of the result. Small helpers sort an item by the
 * resistance it gives and choose boots against the enemy team, and both the single-item and the
 * two-item answers rely on them. Nothing is kept between calls.
 */
#include "coach/questions/strategy/shopping_advice.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/laning.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/scoreboard/team_traits.hpp"
#include "coach/questions/strategy/goals.hpp"
#include "coach/questions/strategy/purchase_advice.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach::strategy {

namespace {

// An item or stat that the table lacks reads as 0, so callers can't tell it from an item that
// simply doesn't give the stat.
double gives(std::uint64_t item, const char* stat) {
    return combat_values()["items"][std::to_string(item)][stat].as_f64().value_or(0);
}
// Which kind of damage an item is bought against
DamageKind kind_resisted(std::uint64_t item) {
    // The larger of the two values has to reach 20, or the item counts as bought for something
    // else. With 45 armor and 30 magic resist it is physical, with 15 and 0 unknown; equal values
    // go to physical.
    constexpr double much = 20;
    const double armor = gives(item, "armor"), magic_resist = gives(item, "magicResist");
    return std::max(armor, magic_resist) < much ? DamageKind::unknown
           : armor >= magic_resist              ? DamageKind::physical
                                                : DamageKind::magic;
}

// Collects addresses and not copies, so the list must not outlive the match it was made from.
LivePlayers that_hold(const LiveMatch& match) {
    LivePlayers found;
    for (const LivePlayer& enemy : match.enemies())
        if (champion_can(enemy, "cc")) found.push_back(&enemy);
    return found;
}
std::string names(const ScoreQuestion& question, const LivePlayers& players) {
    std::vector<std::string> told;
    for (const LivePlayer* player : players) told.push_back(question.name_of(*player));
    return question.list(told);
}

}

// Looks first for a teammate who already has the item, and otherwise ranks those who may buy it.
LiveAnswer who_buys_anti_heal(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // Whether it is needed at all is settled by anti_heal; any stance but its yes is passed on as
    // the whole answer, and nobody is looked for.
    if (LiveAnswer needed = anti_heal(question); needed.stance != "advice.anti_heal.yes") return needed;
    LivePlayers healers;
    // With an enemy named in the question he alone is listed, even if he doesn't count as a strong
    // healer. The match is by address, not by champion.
    for (const LivePlayer& enemy : match.enemies())
        if (question.enemy() ? &enemy == question.enemy() : heals_much(enemy)) healers.push_back(&enemy);
    // A mage has it cheap and hits several with it, a marksman hits all the time.
    const LivePlayer* best = nullptr;
    // Starts below the lowest worth of 0, so that a team without mages or marksmen still gets a
    // name.
    int most = -1;
    const LivePlayers named = question.named_together();  // "me or Brand?"
    for (const LivePlayer* player : players_of(match, match.own_team)) {
        // This comes before the filter on named players: a teammate who owns such an item ends the
        // search even if the question was about two others.
        if (player->items && std::ranges::any_of(*player->items, [](const LiveItem& item) {
                return category_has_item("anti_heal", item.id);
            }))
            return question.say("buy.anti_heal.has", fmt::arg("name", question.called(*player)),
                                fmt::arg("list", names(question, healers)));
        // Magic damage is tested before the role, so a marksman who deals magic damage gets 2 and
        // not 1. Tanks with magic damage fall through to the role.
        const int worth = damage_kind_of(*player) == DamageKind::magic && !is_tank(*player) ? 2
                          : player->role == MatchRole::adc                                  ? 1
                                                                                            : 0;
        const bool is_asked = named.empty() || std::ranges::find(named, player) != named.end();
        // Equal worth doesn't replace the earlier player. With a marksman (1), a mage (2) and a
        // second mage (2) in that order, the first mage stays.
        if (!is_asked || worth <= most) continue;
        best = player;
        most = worth;
    }
    return best ? question.say("buy.anti_heal.who", fmt::arg("name", question.called(*best)),
                               fmt::arg("list", names(question, healers)))
                : question.say("score.unknown");
}

// Special items are settled first, then resistance against one enemy, and damage where no such
// enemy is found.
LiveAnswer for_friend(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* mate = question.ally();
    const auto item = parse_u64(text_of(question.plan["item"]));
    if (!mate) return question.say("score.unknown");
    if (item && category_has_item("anti_heal", *item)) return anti_heal(question);
    // Without an enemy who can hold, the item gets no special treatment and is judged by its
    // resistances below.
    if (const LivePlayers held_by = that_hold(match); item && category_has_item("qss", *item) && !held_by.empty())
        return question.say("buy.friend.control", fmt::arg("item", scores::item_name(question, *item)),
                            fmt::arg("mate", question.name_of(*mate)), fmt::arg("list", names(question, held_by)));
    // No item, or one with little resistance, leaves this unknown, and fed_enemy then gets no
    // particular kind to look for.
    const DamageKind kind = item ? kind_resisted(*item) : DamageKind::unknown;
    const LivePlayer* enemy = question.enemy() ? question.enemy() : fed_enemy(match, kind);
    if (!enemy || damage_kind_of(*enemy) == DamageKind::unknown)
        return is_tank(*mate) ? answer_resistance(match, question.locale)
                              : question.say("buy.friend.damage", fmt::arg("mate", question.name_of(*mate)));
    // The return above has already dealt with enemies of unknown damage, so two unknown kinds
    // can't pass for a match here. An item against the other kind gets the general resistance text
    // instead.
    const bool is_against_him = item && kind == damage_kind_of(*enemy);
    return question.say(is_against_him ? "buy.friend.item" : "buy.friend.resist",
                        fmt::arg("item", item ? scores::item_name(question, *item) : std::string()),
                        fmt::arg("mate", question.name_of(*mate)), fmt::arg("name", question.name_of(*enemy)),
                        fmt::arg("score", scores::why_strong(question, *enemy)),
                        fmt::arg("resistance", resistance_to(question, damage_kind_of(*enemy))));
}

namespace {
// A pair added here must also join the loop in boots, or it won't be noticed when he already owns
// it.
constexpr std::uint64_t greaves = 3006, sorcerers = 3020, steelcaps = 3047, mercurys = 3111, ionian = 3158;
}

LiveAnswer potions(const ScoreQuestion& question) {
    const bool is_lane_phase = question.context.game_time < laning_ends;
    if (question.plan["wish"] == Json("or_ward")) {
        const LivePlayer* me = question.match().me();
        // After laning the ward comes first for everybody; before that just for support and
        // jungle. If his own player isn't known during laning, the potion wins.
        const bool wards_first = !is_lane_phase || (me && one_of(me->role, {MatchRole::support, MatchRole::jungle}));
        return question.say(wards_first ? "buy.ward.first" : "buy.potion.first");
    }
    return question.say(is_lane_phase ? "buy.potion.yes" : "buy.potion.no");
}

LiveAnswer control_ward(const ScoreQuestion& question) {
    constexpr std::uint64_t ward = 2055;
    // The price goes along with each of the three texts, and is 0 where the catalogue has none.
    return question.say(question.plan["wish"] == Json("rather")  ? "buy.ward.rather"
                        : question.plan["wish"] == Json("early") ? "buy.ward.early"
                                                                 : "buy.ward",
                        fmt::arg("gold", item_catalogue_entry(ward)["totalGold"].as_i64().value_or(0)));
}

namespace {
// Whoever is far ahead counts more than what all of them have bought.
std::uint64_t boots_against_all(const ScoreQuestion& question) {
    const LivePlayer* fed = fed_enemy(question.match());
    // A fed enemy with physical damage means steelcaps even if the other four are mages. Without a
    // fed enemy of known damage the team-wide answer decides, and any stance other than
    // magic_resist ends in steelcaps.
    const bool is_magic = fed && damage_kind_of(*fed) != DamageKind::unknown
                              ? damage_kind_of(*fed) == DamageKind::magic
                              : answer_resistance(question.match(), question.locale).stance == "magic_resist";
    return is_magic ? mercurys : steelcaps;
}
}

LiveAnswer boots(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *me = match.me(), *enemy = question.enemy();
    if (!me) return question.say("score.unknown");
    // A pair he already owns ends the choice, before a named enemy or his role is looked at.
    for (const std::uint64_t pair : {greaves, sorcerers, steelcaps, mercurys, ionian})
        if (has_item(match, pair)) return answer_item_price(match, {pair}, question.locale);
    if (enemy && damage_kind_of(*enemy) != DamageKind::unknown)
        return question.say(
            "buy.boots.against",
            fmt::arg("item",
                     scores::item_name(question, damage_kind_of(*enemy) == DamageKind::magic ? mercurys : steelcaps)),
            fmt::arg("name", question.name_of(*enemy)));
    // Front-line champions with magic damage are left out unless they are tanks, so they are
    // sorted by role and damage below.
    const bool is_fighter = is_tank(*me) || (stands_in_front(*me) && damage_kind_of(*me) != DamageKind::magic);
    // Role goes before damage kind: a support with magic damage gets ionian and not sorcerers.
    const std::uint64_t pair = is_fighter                                 ? boots_against_all(question)
                               : me->role == MatchRole::adc               ? greaves
                               : me->role == MatchRole::support           ? ionian
                               : damage_kind_of(*me) == DamageKind::magic ? sorcerers
                                                                          : ionian;
    return question.say("buy.boots", fmt::arg("item", scores::item_name(question, pair)));
}

LiveAnswer support_upgrade(const ScoreQuestion& question) {
    constexpr std::uint64_t celestial_opposition = 3869, dream_maker = 3870, realmspike = 3871, bloodsong = 3877;
    const LivePlayer* me = question.match().me();
    if (!me) return question.say("score.unknown");
    // The first match wins, so a tank who can also peel still gets celestial_opposition.
    const std::uint64_t item = is_tank(*me)                               ? celestial_opposition
                               : champion_can(*me, "peel")                ? dream_maker
                               : damage_kind_of(*me) == DamageKind::magic ? realmspike
                                                                          : bloodsong;
    return question.say("buy.upgrade", fmt::arg("item", scores::item_name(question, item)));
}

// Compares in steps from the most concrete reason to the weakest: owned, begun, piercing,
// resistance, price.
std::optional<LiveAnswer> rather_of_two(const ScoreQuestion& question) {
    constexpr double much_begun = 0.4, much_resistance = 70, much_pierced = 0.2;
    const LiveMatch& match = question.match();
    std::vector<std::uint64_t> items;
    for (const Json& each : question.plan["items"].items())
        if (const auto item = parse_u64(text_of(each))) items.push_back(*item);
    // Entries that don't parse were dropped above, so the count is of readable items. Anything but
    // two leaves the question to the caller.
    if (items.size() != 2 || !match.me()) return {};
    const auto is_boots = [](std::uint64_t item) { return item_kind(item) == "boots"; };
    if (std::ranges::all_of(items, is_boots)) {
        // Those that he would take anyway, else what helps against most of them
        const LiveAnswer usual = boots(question);
        // The usual pair is recognised by its name inside the finished sentence, so the texts that
        // boots returns have to contain the item name exactly as item_name writes it.
        for (const std::uint64_t item : items)
            if (usual.conclusion.contains(scores::item_name(question, item))) return usual;
        // If the usual pair isn't among the two, the one against the enemy team is taken, and the
        // first he named if that isn't there either.
        const auto found = std::ranges::find(items, boots_against_all(question));
        return question.say(
            "buy.boots", fmt::arg("item", scores::item_name(question, found == items.end() ? items.front() : *found)));
    }
    const auto say = [&](std::uint64_t item, std::string_view key, const auto&... parts) {
        return question.say(key, fmt::arg("item", scores::item_name(question, item)), parts...);
    };
    for (const std::size_t at : {0, 1})
        if (has_item(match, items[at])) {
            // With both owned there is nothing left to choose.
            if (has_item(match, items[1 - at])) return {};
            return say(items[1 - at], "buy.rather.owned");
        }
    const auto price = [](std::uint64_t item) {
        return static_cast<double>(item_catalogue_entry(item)["totalGold"].as_i64().value_or(0));
    };
    const auto begun = [&](std::uint64_t item) {
        // The share already paid: a price of 3000 with 1500 left gives 0.5, which is past
        // much_begun. The check on the price avoids a division by zero.
        return price(item) > 0 ? 1 - static_cast<double>(rest_of_price(match, item)) / price(item) : 0;
    };
    const std::size_t further = begun(items[0]) >= begun(items[1]) ? 0 : 1;
    if (begun(items[further]) >= much_begun) {
        // His gold is taken off the rest: 900 left with 1000 in hand gives -100, so he can finish
        // it now. Unknown gold counts as 0.
        const std::int64_t missing = rest_of_price(match, items[further]) - rounded_i64(match.own.gold.value_or(0));
        return say(items[further], missing > 0 ? "advice.item.begun" : "advice.item.finish", fmt::arg("gold", missing));
    }
    const DamageKind own = damage_kind_of(*match.me());
    const auto pierces = [&](std::uint64_t item) {
        return gives(item, own == DamageKind::magic ? "percentMagicPen" : "percentArmorPen") >= much_pierced;
    };
    // Piercing decides just where one of the two has it; if both or neither do, the comparison
    // moves on. Once inside, one of the two returns is taken.
    if (const auto amount = scores::their_resistance(match, own); amount && pierces(items[0]) != pierces(items[1])) {
        const std::size_t piercing = pierces(items[0]) ? 0 : 1;
        if (*amount >= much_resistance)
            return say(items[piercing], "buy.rather.pierce", fmt::arg("amount", std::round(*amount)),
                       fmt::arg("resistance", resistance_to(question, own)));
        return say(items[1 - piercing], "buy.rather.damage");
    }
    const DamageKind kinds[] = {kind_resisted(items[0]), kind_resisted(items[1])};
    const LivePlayer* fed = fed_enemy(match);
    // Unknown kinds are excluded because the fed enemy's damage may be unknown too. Two items
    // against the same kind don't differ here.
    for (const std::size_t at : {0, 1})
        if (fed && kinds[at] != DamageKind::unknown && kinds[at] == damage_kind_of(*fed) && kinds[1 - at] != kinds[at])
            return say(items[at], "buy.rather.resist", fmt::arg("name", question.name_of(*fed)),
                       fmt::arg("score", scores::why_strong(question, *fed)));
    // If the first item resists something, this points at the second, and the next line checks
    // whether that one really doesn't. When both give little resistance, price decides.
    const std::size_t harmless = kinds[0] == DamageKind::unknown ? 0 : 1;
    if (kinds[harmless] == DamageKind::unknown && kinds[1 - harmless] != DamageKind::unknown)
        return say(items[harmless], "buy.rather.damage");
    // Whichever he names first, he hears the same.
    if (price(items[0]) == price(items[1])) return say(std::ranges::min(items), "buy.rather.equal");
    return say(price(items[0]) < price(items[1]) ? items[0] : items[1], "buy.rather.cheap");
}

}
