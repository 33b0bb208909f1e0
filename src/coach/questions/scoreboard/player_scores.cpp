/*
 * Answers questions about players' numbers: levels, kills, creeps, gold, items, summoner spells
 * and figures such as armor. An answer first settles whom it is about, often the named player and
 * else the asking one or his lane opponent, then reads the live match and picks a text key by what
 * it finds. The worth of items links the comparison of two players with the average of the
 * enemies, and `judged` turns a share of a goal into good, fair or low. Some answers hand over to
 * others: next_spike and spells to cooldown, figure to own_respawn, and figure and health to each
 * other.
 */
#include "coach/questions/scoreboard/player_scores.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/scoreboard/match_clocks.hpp"
#include "coach/questions/scoreboard/pace.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach::scores {

// An item without a display name gives an empty string, which item_list leaves out.
std::string item_name(const ScoreQuestion& question, std::uint64_t id) {
    return std::string(item_display_name(id, question.locale == "en-US").value_or(""));
}

// The worth of the whole enemy team divided by its players: 20000 gold among five gives 4000. It
// is empty if the team's worth isn't known or there are no enemies, which also keeps the division
// from having a zero below it.
std::optional<std::int64_t> average_worth_of_enemies(const LiveMatch& match) {
    const auto all = team_items_worth(item_prices_of(match), match, other_team(match.own_team));
    const auto count = std::ranges::distance(match.enemies());
    return all && count > 0 ? std::optional(*all / count) : std::nullopt;
}

namespace {

// Both are made signed before the subtraction, or 9 against 11 would wrap round to a huge number
// instead of -2. A value that is missing on either side gives 0, which callers treat like an even
// score.
std::int64_t lead(const std::optional<std::uint64_t>& own, const std::optional<std::uint64_t>& other) {
    return own && other ? static_cast<std::int64_t>(*own) - static_cast<std::int64_t>(*other) : 0;
}

// "650 more gold in items, 1 level less", and nothing of what is even
std::string differences(const ScoreQuestion& question, const LivePlayer& one, const LivePlayer& other,
                        std::int64_t gold) {
    std::vector<std::string> parts;
    const auto add = [&](std::string_view kind, std::int64_t size) {
        // The sign goes into the text key and only the size into the text. A level lead of -1
        // becomes "score.part.level.less" with a count of 1 and no plural "s"; 0 adds no part, so
        // even players give an empty list.
        if (size == 0) return;
        parts.push_back(question.text(fmt::format("score.part.{}.{}", kind, size > 0 ? "more" : "less"),
                                      fmt::arg("count", std::abs(size)),
                                      fmt::arg("s", std::abs(size) == 1 ? "" : "s")));
    };
    add("gold", gold);
    add("level", lead(one.level, other.level));
    add("creeps", lead(one.scores.creeps, other.scores.creeps));
    return question.list(parts);
}

// What a player carries, the dearest first; without potions and what costs nothing
std::vector<std::uint64_t> equipment_of(const LivePlayer& player) {
    std::vector<std::pair<std::int64_t, std::uint64_t>> found;
    if (player.items)
        for (const LiveItem& item : *player.items) {
            // Prices are stored negative so that plain ascending order puts the dearest first:
            // -3000 comes before -1300. Equal prices are ordered by id. An item that the catalogue
            // doesn't know has a price of 0 and drops out.
            const std::int64_t price = item_catalogue_entry(item.id)["totalGold"].as_i64().value_or(0);
            if (item.is_consumable != true && price > 0) found.emplace_back(-price, item.id);
        }
    std::ranges::sort(found);
    std::vector<std::uint64_t> ids;
    for (const auto& [price, id] : found) ids.push_back(id);
    return ids;
}

std::string item_list(const ScoreQuestion& question, const LivePlayer& player) {
    constexpr std::size_t most = 6;
    std::vector<std::string> names;
    // Only items with a name count towards the six, and as the order is by price, it is the
    // cheapest that are left out.
    for (const std::uint64_t id : equipment_of(player))
        if (std::string name = item_name(question, id); !name.empty() && names.size() < most)
            names.push_back(std::move(name));
    return question.list(names);
}

bool pierces(std::uint64_t item) {
    // Lookups that find nothing count as 0, so an item without combat values doesn't pierce. One
    // of the three stats above 0 is enough.
    const Json& gives = combat_values()["items"][std::to_string(item)];
    return std::ranges::any_of(Words{"percentArmorPen", "percentMagicPen", "flatArmorPen"},
                               [&](std::string_view stat) { return gives[stat].as_f64().value_or(0) > 0; });
}

// The item that the player asks about, or one of its kind
std::optional<std::uint64_t> asked_item_of(const ScoreQuestion& question, const LivePlayer& player) {
    const auto category = item_category_called(text_of(question.plan["category"]));
    const auto item = parse_u64(text_of(question.plan["item"]));
    // This first search runs over everything he carries, as equipment_of would drop what is free
    // or used up. If no item was named, `item` is empty and equals no id, so the search finds
    // nothing.
    if (player.items && std::ranges::find(*player.items, item, &LiveItem::id) != player.items->end())
        return item;  // a ward or a trinket, too
    const bool asks_what_pierces = question.plan["wish"] == Json("pierces");
    // Each of the three ways to ask can match here: what pierces, a category, or an item that the
    // named one can stand for. The dearest match is returned, not every match.
    for (const std::uint64_t id : equipment_of(player))
        if ((asks_what_pierces && pierces(id)) || (category && serves_as_category(*category, id)) ||
            (item && means_item(*item, id)))
            return id;
    return {};
}

LiveAnswer who_has_item(const ScoreQuestion& question) {
    std::vector<std::string> ours, theirs;
    for (const LivePlayer& player : question.match().players)
        if (const auto id = asked_item_of(question, player))
            (question.match().is_ally(player) ? ours : theirs)
                .push_back(question.text("score.owners.item", fmt::arg("name", question.name_of(player)),
                                         fmt::arg("item", item_name(question, *id))));
    // Who doesn't say whose means the enemies, unless none of them has it.
    const bool is_about_all = !question.plan["side"].is_text();
    // With a side the list stays with that side, even if it is empty. Without one, an ally who has
    // the item is told only when no enemy has it; if two enemies and an ally have it, the two
    // enemies are listed.
    const auto& owners = question.is_about_own_team() || (is_about_all && theirs.empty()) ? ours : theirs;
    return question.say(!owners.empty() ? "score.owners"
                        : is_about_all  ? "score.nobody"
                                        : question.of_side("score.nobody"),
                        fmt::arg("list", question.list(owners)));
}

std::vector<std::string> spells_of(const ScoreQuestion& question, const LivePlayer& player) {
    std::vector<std::string> names;
    // A slot whose spell has no key or no label is skipped, so fewer than two names can come back.
    // `spells` checks for exactly two before it reads them.
    for (const char* slot : {"summonerSpellOne", "summonerSpellTwo"})
        if (const auto key = summoner_spell_key((*player.record)["summonerSpells"][slot]))
            if (const auto name = summoner_spell_label(*key, question.locale == "en-US")) names.emplace_back(*name);
    return names;
}

}

namespace {

// Nobody has a lane of his own there, or his opponent isn't known.
LiveAnswer against_all_levels(const ScoreQuestion& question, std::uint64_t own) {
    // `most` at 0 also means that no enemy was read yet, so the first one replaces the start value
    // of `least`. Enemies at 9, 11 and 10 end as 9 and 11 and are told as a range; without enemies
    // only the own level is told.
    std::uint64_t least = own, most = 0;
    for (const LivePlayer& player : question.match().enemies()) {
        // A single enemy without a level would make the range wrong, so then only the player's own
        // level is told.
        if (!player.level) return question.say("score.level.own", fmt::arg("own", own));
        least = most == 0 ? *player.level : std::min(least, *player.level);
        most = std::max(most, *player.level);
    }
    if (most == 0) return question.say("score.level.own", fmt::arg("own", own));
    const std::string theirs = least == most
                                   ? std::to_string(most)
                                   : question.text("score.range", fmt::arg("least", least), fmt::arg("most", most));
    return question.say("score.level.theirs", fmt::arg("own", own), fmt::arg("theirs", theirs));
}

// "Are we behind in levels?"
LiveAnswer levels_of_teams(const ScoreQuestion& question) {
    constexpr double even = 0.5;
    // The average is empty if a level is missing or the team has no players. Leaving out just the
    // missing one would shift the average and compare unlike teams.
    const auto average = [&](Team team) -> std::optional<double> {
        double sum = 0, count = 0;
        for (const LivePlayer& player : question.match().of(team)) {
            if (!player.level) return {};
            sum += static_cast<double>(*player.level);
            ++count;
        }
        return count > 0 ? std::optional(sum / count) : std::nullopt;
    };
    const Team own_team = question.match().own_team;
    const auto own = average(own_team), theirs = average(other_team(own_team));
    if (!own || !theirs) return question.say("score.unknown");
    LiveAnswer answer = question.say("score.level.teams", fmt::arg("own", fmt::format("{:.1f}", *own)),
                                     fmt::arg("theirs", fmt::format("{:.1f}", *theirs)));
    // Averages of 10.0 and 9.4 differ by 0.6, which counts as a lead. Below half a level the
    // answer gives both numbers but neither yes nor no.
    if (std::abs(*own - *theirs) >= even) answer.affirms = question.holds_for_subject(*own > *theirs ? 1 : -1);
    return answer;
}

// "How long until I'm 11?"
LiveAnswer until_level(const ScoreQuestion& question, std::uint64_t asked) {
    const LivePlayer* player = question.named() ? question.named() : question.match().me();
    if (!player || !player->level) return question.say("score.unknown");
    // The smaller of the two is taken off, as these numbers are unsigned: asked for 11 at level
    // 14, it is 11 - 11 = 0 and the text says that the level is passed, where 11 - 14 would wrap
    // round.
    const std::uint64_t missing = asked - std::min(asked, *player->level);
    const std::string_view key = player == question.match().me() ? "own" : "his";
    LiveAnswer answer = question.say(fmt::format("score.level.{}.{}", missing > 0 ? "until" : "passed", key),
                                     fmt::arg("name", question.name_of(*player)), fmt::arg("missing", missing),
                                     fmt::arg("s", missing == 1 ? "" : "s"), fmt::arg("level", *player->level));
    // with_time_to_level gives the answer back unchanged if the level is reached already, so that
    // case needs no check here.
    return question.plan["asksWhen"] == Json(true) ? with_time_to_level(question, *player, asked, std::move(answer))
                                                   : answer;
}

}

LiveAnswer level(const ScoreQuestion& question) {
    const LivePlayer *me = question.match().me(), *other = question.named_or_opponent();
    if (!me || !me->level) return question.say("score.unknown");
    // The wishes are tried in order, and each one that fits returns. This one holds only for the
    // player himself; asked about somebody else, it goes on to the answers below.
    if (question.plan["wish"] == Json("time") && (!question.named() || other == me))
        return question.say("score.level.time", fmt::arg("own", *me->level));
    if (question.plan["wish"] == Json("teams")) return levels_of_teams(question);
    if (question.plan["wish"] == Json("until"))
        return until_level(question, question.plan["level"].as_u64().value_or(0));
    auto several = question.named_together();
    // For the own team the allies are added to whoever was named together, and all of them are
    // told one by one below. For the enemies a range is enough.
    if (question.plan["wish"] == Json("all")) {
        if (!question.is_about_own_team()) return against_all_levels(question, *me->level);
        for (const LivePlayer& player : question.match().allies()) several.push_back(&player);
    }
    if (!several.empty()) {
        std::vector<std::string> told;
        for (const LivePlayer* player : several)
            told.push_back(question.text("score.level.one", fmt::arg("name", question.name_of(*player)),
                                         fmt::arg("level", player->level.value_or(1))));
        return plain_answer("scoreboard", "level", question.list(told), question.locale);
    }
    // An enemy and a mate were both named, so the two are set against each other and the player's
    // own level stays out.
    if (const LivePlayer* enemy = question.enemy(), *mate = question.ally(); enemy && mate && mate != me)
        return question.say("score.level.both", fmt::arg("name", question.name_of(*enemy)),
                            fmt::arg("level", enemy->level.value_or(1)), fmt::arg("other", question.name_of(*mate)),
                            fmt::arg("own", mate->level.value_or(1)));
    if (!other || !other->level) return against_all_levels(question, *me->level);
    if (question.plan["wish"] == Json("good") && !question.named()) {
        // Each level behind counts.
        constexpr double level_behind = 0.2;
        // One level behind gives 1 - 0.2 = 0.8, which `judged` calls fair; two give 0.6, which is
        // low. Even or ahead gives 1 or more, which is good.
        const double behind = static_cast<double>(*other->level) - static_cast<double>(*me->level);
        return judged(question, 1 - level_behind * behind,
                      question.text("score.level.judged", fmt::arg("own", *me->level),
                                    fmt::arg("name", question.name_of(*other)), fmt::arg("level", *other->level)));
    }
    // "Is he 6 yet?" needs a level and a named player; without a name the level in the plan is
    // passed over and the two levels are compared.
    if (const auto asked = question.plan["level"].as_u64(); asked && question.named())
        return question.say(*other->level >= *asked ? "score.level.reached" : "score.level.not_yet",
                            fmt::arg("name", question.name_of(*other)), fmt::arg("level", *other->level));
    LiveAnswer answer = question.say(question.named() ? "score.level.his" : "score.level", fmt::arg("own", *me->level),
                                     fmt::arg("name", question.name_of(*other)), fmt::arg("level", *other->level));
    // With equal levels there is no lead to say yes or no to, so `affirms` is left as it is.
    if (const std::int64_t ahead = lead(me->level, other->level); ahead != 0)
        answer.affirms = question.holds_for_subject(ahead);
    return answer;
}

LiveAnswer next_spike(const ScoreQuestion& question) {
    const LivePlayer* player = question.named() ? question.named() : question.match().me();
    if (!player || !player->level) return question.say("score.unknown");
    const bool is_me = player == question.match().me();
    // "When do I get my ult?" is about its cooldown once he has learned it.
    constexpr std::uint64_t first_rank = 6;
    // The new plan carries just the slot and the player, so the wish of this question doesn't
    // reach cooldown. Below level 6 the question goes on and is answered by the levels still
    // missing.
    if (question.plan["wish"] == Json("first_rank") && *player->level >= first_rank) {
        const Json plan = Json::object({{"slot", "R"}, {"allyRef", player_id(*player)}});
        return cooldown({question.context, question.facts, plan, question.locale});
    }
    // Takes the first of 6, 11 and 16 that is still ahead: at level 8 that is 11 with 3 missing.
    // From 16 on no rank is left and the text turns to items.
    const auto next_level = [&] {
        for (const std::uint64_t ultimate : {6U, 11U, 16U})
            if (*player->level < ultimate)
                return question.say(is_me ? "score.spike" : "score.spike.his",
                                    fmt::arg("name", question.name_of(*player)), fmt::arg("level", ultimate),
                                    fmt::arg("missing", ultimate - *player->level),
                                    fmt::arg("s", ultimate - *player->level == 1 ? "" : "s"));
        return question.say("score.spike.items");
    };
    if (question.plan["wish"] == Json("rank")) return next_level();  // of his ultimate
    constexpr std::string_view phases[] = {"early", "mid", "late"};
    // The latest phase is tried first, so a champion who is strong both early and late is told as
    // a late one. Without a named player no phase is looked at and the next level is the answer.
    for (const int phase : {2, 1, 0})
        if (question.named() && champion_usual_strength(*player, phase) == 1) {
            const LiveAnswer answer =
                question.say(fmt::format("score.strong.{}", phases[phase]), fmt::arg("name", question.called(*player)),
                             fmt::arg("is", is_me ? "are" : "is"), fmt::arg("s", is_me ? "" : "s"));
            if (is_me) return answer_with_second(next_level(), answer.conclusion);
            // "At what level does Kayle get good?"
            const bool tells_level = (phase == 2 || question.plan["wish"] == Json("level")) && *player->level < 16;
            // The level is added only below 16, where next_level still has one to tell; after that
            // it would add the text about items instead.
            return tells_level ? answer_with_second(answer, next_level().conclusion) : answer;
        }
    return next_level();
}

LiveAnswer judged(const ScoreQuestion& question, double share, const std::string& line) {
    // `share` is what he has divided by what would be good, so 1 is just good. From 0.7 up to that
    // it is fair, and below it is low.
    constexpr double good = 1, fair = 0.7;
    return question.say(share >= good   ? "score.judged.good"
                        : share >= fair ? "score.judged.fair"
                                        : "score.judged.low",
                        fmt::arg("line", line));
}

LiveAnswer kill_score(const ScoreQuestion& question) {
    const LivePlayer* player = question.named() ? question.named() : question.match().me();
    if (!player) return question.say("score.unknown");
    const bool is_me = player == question.match().me();
    const auto& [kills, deaths, assists, creeps, wards] = player->scores;
    const std::uint64_t takedowns = kills.value_or(0) + assists.value_or(0);
    // A score of 0/0/0 can't be judged, so it falls through to the plain numbers.
    if (question.plan["wish"] == Json("good") && takedowns + deaths.value_or(0) > 0) {
        constexpr double good = 2.5;  // takedowns for each death
        // Deaths count as at least 1, which avoids dividing by 0. With 2 kills, 6 assists and 4
        // deaths it is 8 / 4 = 2 for each death, and 2 / 2.5 = 0.8 is fair.
        const double each = static_cast<double>(takedowns) / std::max(1.0, static_cast<double>(deaths.value_or(0)));
        return judged(question, each / good, why_strong(question, *player, "score.extreme.kills"));
    }
    return question.say(
        is_me ? "score.kill_score.own" : "score.kill_score", fmt::arg("name", question.name_of(*player)),
        fmt::arg("kills", player->scores.kills.value_or(0)), fmt::arg("deaths", player->scores.deaths.value_or(0)),
        fmt::arg("assists", player->scores.assists.value_or(0)));
}

LiveAnswer farm(const ScoreQuestion& question) {
    constexpr double minute = 60;
    const LivePlayer *me = question.match().me(), *other = question.named_or_opponent();
    if (!me || !me->scores.creeps) return question.say("score.unknown");
    const auto creeps = static_cast<double>(*me->scores.creeps);
    // Before the first minute is over, time counts as a whole minute; otherwise a few early creeps
    // would give a wildly high rate.
    const std::string rate = fmt::format("{:.1f}", creeps * minute / std::max(question.context.game_time, minute));
    // What good players have a minute
    constexpr double good_in_lane = 7, good_in_jungle = 6, unit = 5, nearly = 0.9;
    // The goal is rounded to steps of 5. After 12 minutes a jungler should have 6 * 12 = 72, told
    // as 70, and a laner 7 * 12 = 84, told as 85. Supports have no goal, which is why the two
    // wishes below leave them out.
    const double good = me->role == MatchRole::jungle ? good_in_jungle : good_in_lane,
                 goal = std::round(good * question.context.game_time / minute / unit) * unit;
    const auto own = fmt::arg("own", *me->scores.creeps);
    if (question.plan["wish"] == Json("goal") && me->role != MatchRole::support)
        return question.say("score.farm.goal", own, fmt::arg("goal", goal));
    const auto each_minute = fmt::arg("rate", rate);
    if (question.plan["wish"] == Json("good") && me->role != MatchRole::support) {
        // "Is 60 cs bad by now?"
        if (const auto said = question.plan["creeps"].as_f64())
            return question.say(*said >= nearly * goal ? "score.farm.said.good" : "score.farm.said.low", own,
                                fmt::arg("goal", goal), fmt::arg("said", *said));
        // Nine tenths of the goal are enough: with a goal of 70, 65 creeps are good and 60 are
        // low. The number he names himself is measured by the same mark.
        LiveAnswer answer = question.say(creeps >= nearly * goal ? "score.farm.good" : "score.farm.low", own,
                                         each_minute, fmt::arg("goal", goal));
        if (!other || !other->scores.creeps) return answer;
        return answer_with_second(std::move(answer),
                                  question.text("score.farm.other", fmt::arg("name", question.name_of(*other)),
                                                fmt::arg("other", *other->scores.creeps)));
    }
    if (!other || !other->scores.creeps) return question.say("score.farm.own", own, each_minute);
    return question.say(question.named() ? "score.farm.his" : "score.farm", own, each_minute,
                        fmt::arg("name", question.name_of(*other)), fmt::arg("other", *other->scores.creeps));
}

LiveAnswer gold(const ScoreQuestion& question) {
    const auto gold = question.match().own.gold;
    return gold ? question.say("score.gold", fmt::arg("gold", rounded_i64(*gold))) : question.say("score.unknown");
}

std::optional<double> figure_of(const LiveMatch& match, const LivePlayer& player, std::string_view figure) {
    // Players are told apart by address, so `player` must be the entry in the match itself; a copy
    // of the asking player would be treated as somebody else. Of others only armor, magic resist,
    // range and health can be had, and none of these if target_defenses gives nothing.
    if (&player != match.me()) {
        const auto defenses = target_defenses(player);
        if (!defenses) return {};
        if (figure == "armor") return defenses->armor + defenses->bonus_armor;
        // Another champion's range is the one in the table for his champion, not a value read from
        // the match as the player's own is.
        if (figure == "range") return combat_values()["champions"][player.champion]["attackRange"].as_f64();
        if (figure == "magic_resist") return defenses->magic_resist + defenses->bonus_magic_resist;
        return figure == "health" ? std::optional(defenses->health) : std::nullopt;
    }
    const std::pair<std::string_view, std::optional<double>> own[] = {{"ability_power", match.own.ability_power},
                                                                      {"attack_damage", match.own.attack_damage},
                                                                      {"armor", match.own.armor},
                                                                      {"magic_resist", match.own.magic_resist},
                                                                      {"attack_speed", match.own.attack_speed},
                                                                      {"crit", match.own.crit_chance},
                                                                      {"haste", match.own.ability_haste},
                                                                      {"move_speed", match.own.move_speed},
                                                                      {"lethality", match.own.lethality},
                                                                      {"range", match.own.attack_range},
                                                                      {"health", match.own.health},
                                                                      {"mana", match.own.resource}};
    // A figure that isn't in the table and one whose value is missing both come back empty, so
    // callers need only one check.
    const auto* found = std::ranges::find(own, figure, &std::pair<std::string_view, std::optional<double>>::first);
    return found == std::end(own) ? std::nullopt : found->second;
}

std::optional<double> resistance_of(const LiveMatch& match, const LivePlayer& player, DamageKind kind) {
    // Magic is measured by magic resist; a kind other than magic reads armor.
    return figure_of(match, player, kind == DamageKind::magic ? "magic_resist" : "armor");
}

LiveAnswer health(const ScoreQuestion& question) {
    constexpr double unit = 50;
    const LivePlayer* player = question.named();
    // His own health is read from the live match by `figure`. The new plan names nobody, so
    // `figure` settles on the player himself and doesn't come back here; it sends only other
    // players to this function.
    if (player && player == question.match().me()) {
        const Json plan = Json::object({{"figure", "health"}});
        return figure({question.context, question.facts, plan, question.locale});
    }
    const auto defenses = player ? target_defenses(*player) : std::nullopt;
    if (!defenses) return question.say("score.health");
    // Rounded to steps of 50, so 1234 is told as 1250.
    return question.say("score.health.full", fmt::arg("name", question.name_of(*player)),
                        fmt::arg("health", std::round(defenses->health / unit) * unit));
}

namespace {

constexpr std::int64_t even_gold = 300, gold_unit = 50;
// Less than 300 gold either way is even; exactly 300 is already a lead.
std::string_view verdict_of(std::int64_t gold) {
    return std::abs(gold) < even_gold ? "even" : gold > 0 ? "ahead" : "behind";
}

// With what a level is worth. Better items on one side and all else on the other are even.
std::int64_t overall_lead(const ItemPrices& prices, const LivePlayer& one, const LivePlayer& other,
                          std::int64_t items) {
    constexpr std::int64_t each_level = 250, some = 100;
    const auto earned = static_cast<std::int64_t>(earned_gold(prices, one) - earned_gold(prices, other));
    // With 200 gold more earned and one level more it is 200 + 250 = 450, which is ahead. If his
    // items are worth 150 less all the same, the signs differ and the result is 0. A difference in
    // items below 100 is too small to overrule the rest.
    const std::int64_t all = earned + each_level * lead(one.level, other.level);
    return std::abs(items) >= some && (items > 0) != (all > 0) ? 0 : all;
}

LiveAnswer against_average(const ScoreQuestion& question, std::int64_t own) {
    const auto theirs = average_worth_of_enemies(question.match());
    if (!theirs) return question.say("score.unknown");
    // Rounded before the verdict is taken, so that word and number agree: 280 becomes 300 and is
    // told as ahead.
    const std::int64_t lead = to_nearest(gold_unit, own - *theirs);
    return question.say(fmt::format("score.average.{}", verdict_of(lead)), fmt::arg("gold", std::abs(lead)));
}

}

LiveAnswer figure(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* player = question.named() ? question.named() : match.me();
    const std::string_view figure = text_of(question.plan["figure"]);
    // Health has its own paths: another player's goes to `health`, and while the player is dead
    // his respawn is told instead of a value.
    if (figure == "health" && player != match.me()) return health(question);
    if (figure == "health" && match.own_dead() == true) return own_respawn(question);
    const auto value = player ? figure_of(match, *player, figure) : std::nullopt;
    const bool is_me = player == match.me();
    // A missing value of his own is merely unknown, while another player's figure gets the text
    // for what can't be seen.
    if (!value) return question.say(is_me ? "score.unknown" : "score.figure.unseen");
    // Each figure needs its own form: two decimals for attack speed, where whole numbers would say
    // little, and percent for crit, which is held as a share, so 0.25 becomes 25.
    const std::string amount = figure == "attack_speed" ? fmt::format("{:.2f}", *value)
                               : figure == "crit"       ? fmt::format("{}", std::round(100 * *value))
                                                        : fmt::format("{}", std::round(*value));
    if (!is_me) {
        constexpr int range_of_towers = 750;
        LiveAnswer his =
            question.say("score.figure.his", fmt::arg("name", question.name_of(*player)), fmt::arg("amount", amount),
                         fmt::arg("figure", question.text(fmt::format("figure.{}", figure))));
        return question.plan["wish"] == Json("tower")
                   ? answer_with_second(std::move(his),
                                        question.text("score.range.tower", fmt::arg("amount", range_of_towers)))
                   : his;
    }
    // Where no maximum is known, the value itself stands in for it, so the text still gets a
    // number.
    const auto most = figure == "health" ? match.own.max_health : match.own.max_resource;
    LiveAnswer answer = question.say(fmt::format("score.figure.{}", figure), fmt::arg("amount", amount),
                                     fmt::arg("most", std::round(most.value_or(*value))));
    // "Is my ability power any good?" is told by what others have spent.
    const auto own = question.plan["wish"] == Json("good") ? items_worth(item_prices_of(match), *player) : std::nullopt;
    return own ? answer_with_second(std::move(answer), against_average(question, *own).conclusion) : answer;
}

LiveAnswer comparison(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* one = question.ally() ? question.ally() : match.me();
    // The player himself stands in where no ally is named, and the enemy with the same role where
    // no enemy is. If that role finds nobody, `other` is null and its worth stays empty.
    const LivePlayer* other = question.enemy() ? question.enemy() : one ? match.enemy_in(one->role) : nullptr;
    const ItemPrices prices = item_prices_of(match);
    const auto own = one ? items_worth(prices, *one) : std::nullopt,
               theirs = other ? items_worth(prices, *other) : std::nullopt;
    if (own && !other && one == match.me())
        return against_average(question, *own);  // nobody has a lane of his own there
    if (!own || !theirs) return question.say("score.unknown");
    // This is the difference in items alone. The verdict comes from overall_lead, which also
    // weighs earned gold and levels, so the two can differ: more items and still even.
    const std::int64_t gold = to_nearest(gold_unit, *own - *theirs);
    LiveAnswer answer =
        question.say(fmt::format("score.{}.{}", one == match.me() ? "you" : "he",
                                 verdict_of(overall_lead(prices, *one, *other, gold))),
                     fmt::arg("one", question.name_of(*one)), fmt::arg("name", question.name_of(*other)));
    // Yes or no is given only about the player himself, and only from the same 300 gold at which
    // verdict_of stops saying even.
    if (const std::int64_t all = overall_lead(prices, *one, *other, gold);
        one == match.me() && std::abs(all) >= even_gold)
        answer.affirms = question.holds_for_subject(all);
    // Of others' abilities too little is known to tell what they'd kill.
    if (question.plan["wish"] == Json("combo"))
        return answer_with_second(std::move(answer), question.text("score.combo_of_others"));
    // If gold, levels and creeps are all even or missing, there is nothing to add and the verdict
    // stands alone.
    const std::string parts = differences(question, *one, *other, gold);
    return parts.empty() ? answer : answer_with_detail(std::move(answer), parts);
}

namespace {

LiveAnswer trinket(const ScoreQuestion& question) {
    constexpr std::uint64_t trinkets[] = {3340, 3363, 3364};
    const LivePlayer* player = question.named_or_opponent();
    if (player && player->items)
        for (const LiveItem& item : *player->items)
            if (std::ranges::find(trinkets, item.id) != std::end(trinkets))
                return question.say("score.items.yes", fmt::arg("name", question.name_of(*player)),
                                    fmt::arg("item", item_name(question, item.id)));
    // Reached both when his items aren't known and when none of them is in the table, so the
    // answer doesn't claim that he has no trinket.
    return question.say("score.unknown");
}

}

// "How many items does he have?"
LiveAnswer count_items(const ScoreQuestion& question) {
    const auto count = [](const LivePlayer& player) {
        return std::ranges::count_if(equipment_of(player), is_finished_item);
    };
    const LivePlayer *me = question.match().me(), *player = question.named() ? question.named() : me;
    // Without an item list the count would come out as 0 and be told as if he had nothing
    // finished, so that is answered as unknown.
    if (!me || !player || !player->items) return question.say("score.unknown");
    const auto finished = count(*player);
    const std::string champion = question.name_of(*player), all = item_list(question, *player);
    // As in cooldown, the argument refers to `champion`, which therefore has to be a variable of
    // its own.
    const auto name = fmt::arg("name", champion);
    LiveAnswer answer =
        question.say(player == me ? "score.items.count" : "score.items.count.his", name, fmt::arg("count", finished),
                     fmt::arg("s", finished == 1 ? "" : "s"), fmt::arg("own", count(*me)));
    // The count covers finished items only, while this list has parts, too, so it can be longer
    // than the number told.
    if (!all.empty()) answer.situation = question.text("score.items", name, fmt::arg("list", all));
    return answer;
}

LiveAnswer items(const ScoreQuestion& question) {
    if (question.plan["wish"] == Json("trinket")) return trinket(question);
    if (question.plan["wish"] == Json("count")) return count_items(question);
    const bool is_about_one = question.plan["item"].is_text() || question.plan["category"].is_text() ||
                              question.plan["wish"] == Json("pierces");
    // A question about one item without a player asks who has it. From here on an item question
    // has a named player.
    if (is_about_one && !question.named()) return who_has_item(question);
    const LivePlayer* player = question.named_or_opponent();
    if (!player) return question.say("score.unknown");
    const std::string all = item_list(question, *player), champion = question.name_of(*player);
    const auto name = fmt::arg("name", champion);
    const auto found = is_about_one ? asked_item_of(question, *player) : std::nullopt;
    const bool is_himself = player == question.match().me();  // "do I have a pink?"
    if (found)
        return question.say(is_himself ? "score.items.own" : "score.items.yes", name,
                            fmt::arg("item", item_name(question, *found)));
    // Asked about himself, "no" is enough; he knows what else he carries. For others the last line
    // lists what they have instead.
    if (is_about_one && is_himself) return question.say("score.items.own.none");
    if (all.empty()) return question.say("score.items.none", name);
    if (question.plan["wish"] == Json("next")) return question.say("score.items.next", name, fmt::arg("list", all));
    return question.say(is_about_one ? "score.items.no" : "score.items", name, fmt::arg("list", all));
}

LiveAnswer spells(const ScoreQuestion& question) {
    const std::string_view asked = text_of(question.plan["spell"]);
    if (question.named() || asked.empty()) {
        const LivePlayer* player = question.named_or_opponent();
        const auto names = player ? spells_of(question, *player) : std::vector<std::string>();
        // A spell that couldn't be read leaves fewer than two names, and the texts below need
        // both.
        if (names.size() != 2) return question.say("score.unknown");
        const auto spell = summoner_spell_label(asked, question.locale == "en-US");
        // Labels are compared, not keys, which works because both sides were made with the same
        // locale.
        const bool has_it = spell && std::ranges::find(names, *spell) != names.end();
        const std::string_view key = asked.empty() ? "score.spells"
                                     : has_it      ? "score.spells.has"
                                                   : "score.spells.hasnt";
        const bool begins = key != "score.spells.hasnt";
        // The text for a missing spell has the name inside the sentence, the other two begin with
        // it, so the form of the name follows the key.
        const std::string name = begins ? question.called(*player) : question.called_within(*player);
        LiveAnswer answer = question.say(key, fmt::arg("name", name), fmt::arg("one", names[0]),
                                         fmt::arg("other", names[1]), fmt::arg("spell", spell.value_or(asked)));
        // Whether a spell is ready can't be told from having it, so a note on that is added,
        // except where he hasn't got the spell at all.
        return key == "score.spells.hasnt"
                   ? answer
                   : answer_with_detail(std::move(answer), question.text(asked.empty() ? "score.spells.unseen"
                                                                                       : "score.spells.unseen.one"));
    }
    // "Is Ghost up?" is about his own, if he took it.
    const LivePlayer* me = question.match().me();
    const bool asks_for_own = question.plan["wish"] == Json("ready") && !question.plan["side"].is_text();
    // He took the spell, so the question is about its time. cooldown looks up the same spell in
    // the plan and finds no named player.
    if (asks_for_own && me && me->has_spell(summoner_spell_named(asked)) == true) return cooldown(question);
    std::vector<std::string> owners;
    for (const LivePlayer& player : question.match().of(question.team()))
        if (player.has_spell(summoner_spell_named(asked)) == true) owners.push_back(question.name_of(player));
    const std::string_view spell = summoner_spell_label(asked, question.locale == "en-US").value_or(asked);
    const std::string list = question.list(owners);
    const auto of_them = fmt::arg("list", list);
    const auto named = fmt::arg("spell", spell);
    if (asks_for_own) {
        // The owners are added because somebody who asks whether a spell is up without having it
        // may mean another player's.
        LiveAnswer none = cooldown(question);  // which tells that he hasn't got it
        return owners.empty()
                   ? none
                   : answer_with_second(std::move(none), question.text("score.owners.spell", of_them, named));
    }
    // With a side given or another wish, it is only about who has the spell, and an empty list
    // names the side that was searched.
    return owners.empty() ? question.say(question.of_side("score.nobody"))
                          : question.say("score.owners.spell", of_them, named);
}

}
