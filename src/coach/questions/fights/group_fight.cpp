/*
 * Predicts who would win a fight between chosen players and words the result as an answer. Each
 * entry point first settles who takes part, as pointers into the match's own list of players, and
 * gives them to GroupFight, which splits them by side, asks for the odds and adds what numbers and
 * the player's own health are worth. The score it gets, seen through ExpectedFight, picks the
 * text, and the strongest points on the leading side become the reason. A named ally who is dead
 * has to be dealt with before a fight is judged, since the choice of living players would silently
 * drop him.
 */
#include "coach/questions/fights/group_fight.hpp"
#include <algorithm>
#include <functional>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/company.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/fights/fight_facts.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/match_facts.hpp"

namespace tarnivel::coach {

namespace {

using Players = std::vector<const LivePlayer*>;
using Test = std::function<bool(const LivePlayer&)>;

// Someone whose death isn't known counts as living. The pointers lead into match.players, so they
// hold only as long as that list stays as it is.
Players living(const LiveMatch& match, const Test& takes_part) {
    Players found;
    for (const LivePlayer& player : match.players)
        if (player.dead != true && takes_part(player)) found.push_back(&player);
    return found;
}

bool is_among(const Players& players, const LivePlayer* player) {
    return std::ranges::find(players, player) != players.end();
}

// For a fight that is yet to come; who is back in a moment takes part.
Players everybody_but(const Players& absent, const LiveMatch& match, double begins_in) {
    // Ten seconds are granted even to a fight that begins at once: with begins_in 0 a respawn in 8
    // seconds takes part and one in 12 doesn't, with begins_in 25 one in 20 does. An unknown
    // respawn time is put just past the limit, which leaves that player out.
    const double a_moment = std::max(10.0, begins_in);
    Players found;
    for (const LivePlayer& player : match.players)
        if ((player.dead != true || player.respawns_in.value_or(a_moment + 1) <= a_moment) &&
            !is_among(absent, &player))
            found.push_back(&player);
    return found;
}

// Judges one fight between fixed fighters. The constructor gathers everything that depends on the
// match, and the methods only read it, so one object can give both a score and an answer.
class GroupFight {
public:
    GroupFight(const CoachLiveContext& context, std::string_view locale, const Test& takes_part)
        : GroupFight(context, locale, living(context.match(), takes_part)) {}

    // The fighters are kept as places in the match, parted by side, which is the form the odds are
    // asked in. Nobody is checked for being alive here; that is for whoever chose them.
    GroupFight(const CoachLiveContext& context, std::string_view locale, const Players& fighters, double begins_in = 0)
        : locale_(locale) {
        // A fight that begins later than this says nothing about today's health, so own_health_
        // then stays at a full bar.
        constexpr double time_to_heal = 30;
        const LiveMatch& match = context.match();
        for (const LivePlayer* player : fighters)
            (match.is_ally(*player) ? allies_ : enemies_).push_back(player->place);
        // The odds are asked for the moment when the fight begins, not for now, so that whatever
        // hangs on game time fits a fight that waits for respawns.
        odds_ = assess_fight_odds({.match = match,
                                   .game_time = context.game_time + begins_in,
                                   .power_window = context.lane_meta["teamPowerContext"]},
                                  {allies_, enemies_});
        // Who is ahead, and merely hasn't been shopping yet, has no worse items to speak of.
        constexpr std::size_t nearly_all = 4;
        // A product below zero means that gold and equipment point to different sides, as a lead
        // of 2000 with equipment points of -2 does. The points are then dropped, but only with
        // four or more on both sides, because the lead is the whole team's and says little about a
        // fight of two.
        if (std::min(allies_.size(), enemies_.size()) >= nearly_all &&
            static_cast<double>(team_gold_lead(match)) * odds_.equipment_points < 0)
            odds_.equipment_points = 0;
        // Unknown health counts as full. Where the player isn't among the fighters his health
        // stays out of it too, or a fight of others would be lost for his wounds.
        const bool is_as_now = match.own_dead() != true && begins_in < time_to_heal;
        if (is_as_now && is_among(fighters, match.me())) own_health_ = match.own.health_share().value_or(1);
    }

    LiveAnswer answer(bool is_dive) const {
        // Taken off the score, so a dive needs 4 to be won: 3 becomes 1, which is even, and 0
        // becomes -2, which is lost.
        constexpr int tower = 2;  // as much as one more of them
        // Without this an empty enemy side would be worded as a fight won by numbers.
        if (enemies_.empty()) return say("group.dead");
        return is_dive ? worded("dive.group", tower) : worded("group");
    }
    // "Should I go there?" wants a yes or a no.
    LiveAnswer answer_whether_to_join() const { return worded("join"); }
    // The one place where the score is put together; answers and the plain odds both go through
    // it, so they can't disagree.
    ExpectedFight told() const {
        // The phase is taken out of the sum first, to be weighed against all the rest and put back
        // in a bounded form.
        const int others = odds_.score() - odds_.phase_points + for_numbers() + for_health();
        // Which champions are strong at this stage leans a fight to one side and never decides it alone.
        const int phase = others * odds_.phase_points > 0 ? odds_.phase_points : std::clamp(odds_.phase_points, -1, 1);
        // With others at 1 and a phase of 2 both point the same way, and the score is 3, a win.
        // With others at 0 and a phase of 3 only 1 is added, which stays even; with others at -2
        // it gives -1, even as well.
        const int score = others + phase;
        // A score of exactly 0 gets the enemy's reasons, as there is no third set of texts.
        return {score, reasons(score > 0 ? 1 : -1)};
    }

private:
    // Builds the key from the question and the outcome, such as "dive.group.win".
    LiveAnswer worded(std::string_view question, int against = 0) const {
        ExpectedFight fight = told();
        // The reasons were chosen before this and still fit: a dive is lost only from a score of 0
        // or less, where they speak for the enemy, and won only from 4, where they speak for the
        // player's side.
        fight.score -= against;
        LiveAnswer answer = say(fmt::format("{}.{}", question, fight.outcome()), fmt::arg("why", fight.why));
        // Only the plain question gets a yes or a no here, and an even fight gets neither.
        if (question == "group" && !fight.is_even()) answer.affirms = fight.is_won();
        return answer;
    }

    // One player more weighs as much as clearly better items, and more than that where one side has twice as many.
    int for_numbers() const {
        // Nobody on one side counts as twice as many on the other, since any number is at least
        // twice zero.
        const auto [fewer, more] = std::minmax({allies_.size(), enemies_.size()});
        const int each = more >= 2 * fewer ? 3 : 2;
        // Five against four gives 2, two against one gives 3, and one against three gives -6. The
        // sizes are made signed before the subtraction, as the smaller side first would otherwise
        // wrap around to a huge number.
        return each * (static_cast<int>(allies_.size()) - static_cast<int>(enemies_.size()));
    }

    // Who is nearly dead is missing as good as any other.
    int for_health() const {
        // Both limits are exclusive: a health of 0.3 costs 1 and not 3, and 0.5 costs nothing. The
        // result is never above zero, for full health is no advantage.
        constexpr double nearly_dead = 0.3, wounded = 0.5;
        return own_health_ < nearly_dead ? -3 : own_health_ < wounded ? -1 : 0;
    }

    // Names at most two points that speak for the side given by the sign, the weightiest first.
    // The list is empty where nothing speaks for that side, as when all points are 0.
    std::string reasons(int sign) const {
        constexpr std::size_t most = 2;
        // The phase stands here with its full points, not with the bounded ones that went into the
        // score. The order of the entries matters, since it settles ties below.
        std::vector<std::pair<int, std::string_view>> all{
            {for_numbers(), "numbers"},     {for_health(), "health"},     {odds_.better_equipment(), "items"},
            {odds_.level_points, "levels"}, {odds_.buff_points, "buffs"}, {odds_.phase_points, "phase"}};
        // Drops what speaks for the other side and what is zero. Health can't pass for the
        // player's own side, so its text is only ever asked for as "theirs".
        std::erase_if(all, [&](const auto& reason) { return reason.first * sign <= 0; });
        // Sorted by weight whatever the sign. Being stable, it keeps the order above among equals:
        // numbers 2, items 2 and buffs 3 give buffs and then numbers.
        std::ranges::stable_sort(all, std::greater(), [](const auto& reason) { return std::abs(reason.first); });
        std::vector<std::string> told;
        for (const auto& [points, name] : all)
            if (told.size() < most)
                told.push_back(native_text(locale_, fmt::format("group.{}.{}", name, sign > 0 ? "ours" : "theirs"),
                                           fmt::arg("own", allies_.size()), fmt::arg("enemy", enemies_.size())));
        return join(told, native_text(locale_, "duel.comma"));
    }

    // One key serves both as the name of the answer and as the text to look up.
    template <class... Parts>
    LiveAnswer say(std::string_view key, const Parts&... parts) const {
        return plain_answer("fight_assessment", key, std::string(native_text(locale_, key, parts...)), locale_);
    }

    // Only a view, so the text behind it has to outlive this object.
    const std::string_view locale_;
    // Places in the match and not pointers; their sizes are also the numbers told in the reasons.
    std::vector<std::size_t> allies_, enemies_;
    FightOdds odds_;
    double own_health_ = 1;  // a part of a full bar, where the player is among them
};

// Goes by role alone and ignores sides, so an opponent can match as well as a friend. Callers who
// want one side only have to ask for it themselves.
bool plays_beside(const LivePlayer& one, const LivePlayer& other) {
    const auto roles = roles_beside(one.role);
    return std::ranges::find(roles, other.role) != roles.end();
}

// As many of a side as the player speaks of: himself, whom he names, who plays in his lane, and the jungler
Players most_likely(const LiveMatch& match, const Players& named, const Players& absent, bool are_allies, int count) {
    const LivePlayer* me = match.me();
    // "Can Garen fight two of them?" is about Garen alone.
    const bool is_mate_alone = are_allies && count == 1 && std::ranges::any_of(named, [&](const LivePlayer* player) {
                                   return player != me && match.is_ally(*player);
                               });
    // The absent are left out before the ranking, so that they don't take up one of the places
    // counted.
    Players side = living(match, [&](const LivePlayer& player) {
        return match.is_ally(player) == are_allies && !is_among(absent, &player);
    });
    // The lowest rank comes first, and equals keep the order of the match. Against two with nobody
    // named, the lane opponent at 2 and the jungler at 3 are taken before the others at 4. When a
    // mate fights alone the player falls from 0 to 2, behind the mate at 1, and the cut below then
    // drops him.
    std::ranges::stable_sort(side, {}, [&](const LivePlayer* player) {
        return player == me                        ? (is_mate_alone ? 2 : 0)
               : is_among(named, player)           ? 1
               : me && plays_beside(*me, *player)  ? 2
               : player->role == MatchRole::jungle ? 3
                                                   : 4;
    });
    // The smaller of the two sizes keeps the list from growing, which would fill it with null
    // pointers when fewer live than are asked for.
    side.resize(std::min(side.size(), static_cast<std::size_t>(count)));
    return side;
}

// "They're both low" is about those around him; where the map isn't seen, about who plays in his lane.
void add_company(Players& named, const CoachLiveContext& context) {
    const LiveMatch& match = context.match();
    const LivePlayer* me = match.me();
    // Without an enemy nearby the friends found here are given up as well, and the living allies
    // of his lane take their place.
    const Company company = company_of_player(battlefield_view(context.sightings, match, context.game_time), match);
    Players around = company.allies;
    around.insert(around.end(), company.enemies.begin(), company.enemies.end());
    if (company.enemies.empty())
        around = living(
            match, [&](const LivePlayer& player) { return match.is_ally(player) && me && plays_beside(*me, player); });
    // The test reads the list while it grows, so nobody gets in twice, not even one who stands
    // twice among those around.
    std::ranges::copy_if(around, std::back_inserter(named),
                         [&](const LivePlayer* player) { return !is_among(named, player); });
}

// "Can I 1v2?" with the numbers that he says, which are his to know
LiveAnswer answer_fight_of(const CoachLiveContext& context, Players named, const Players& absent, const Json& sides,
                           bool is_dive, std::string_view locale) {
    constexpr std::size_t most_told = 3;
    const LiveMatch& match = context.match();
    // A number that is missing or isn't whole counts as 0, which here means that he didn't say it.
    const auto said = [&](const char* key) { return static_cast<int>(sides[key].as_i64().value_or(0)); };
    const int against = said("enemy");
    int own = said("own");
    // His side's number is then counted from who is named and who is around: the player himself
    // and one friend beside him make 2. The list is a copy, so the caller's doesn't change.
    if (own == 0) {
        add_company(named, context);
        own = static_cast<int>(std::ranges::count_if(named, [&](auto* player) { return match.is_ally(*player); }));
    }
    // The number given for each side is an upper limit; where fewer are alive and not absent,
    // fewer fight.
    Players fighters = most_likely(match, named, absent, true, own),
            enemies = most_likely(match, named, absent, false, against);
    // Nobody takes the place of an enemy whom he names and who is dead.
    if (std::ranges::count_if(named, [&](auto* player) { return match.is_enemy(*player); }) >= against)
        std::erase_if(enemies, [&](auto* player) { return !is_among(named, player); });
    // Both sides go into one list, because GroupFight parts them again by itself.
    fighters.insert(fighters.end(), enemies.begin(), enemies.end());
    LiveAnswer answer = GroupFight(context, locale, fighters).answer(is_dive);
    std::vector<std::string> names;
    for (const LivePlayer* player : enemies) names.push_back(everyday_champion_name(player->champion_name, locale));
    // The situation tells which enemies were assumed, as he may have given only a number. More
    // than three names would be too long, and none at all leaves nothing to tell.
    if (!names.empty() && names.size() <= most_told)
        answer.situation = native_text(locale, said("own") > 0 ? "group.against" : "group.against.healthy",
                                       fmt::arg("names", join(names, native_text(locale, "known.flash.between"))));
    return answer;
}

// Who is named and can't come; of several the one who is back last
std::optional<LiveAnswer> wait_for(const Players& named, const LiveMatch& match, std::string_view locale) {
    // Only allies are waited for; a dead enemy is no reason to wait. An unknown respawn time
    // counts as 0, so it yields to any known one above that, and of equals the first named stays.
    const LivePlayer* last = nullptr;
    for (const LivePlayer* player : named)
        if (match.is_ally(*player) && player->dead == true &&
            (!last || player->respawns_in.value_or(0) > last->respawns_in.value_or(0)))
            last = player;
    if (!last) return {};
    const std::string time = timing_phrase(last->respawns_in.value_or(0), locale);
    // The player himself is told of his own respawn, anybody else is told by name.
    return plain_answer("fight_assessment", "wait_respawn",
                        last == match.me()
                            ? native_text(locale, "score.respawn", fmt::arg("time", time))
                            : native_text(locale, "group.friend_dead",
                                          fmt::arg("name", everyday_champion_name(last->champion_name, locale)),
                                          fmt::arg("time", time)),
                        locale);
}

// Keeps the order of the ids and passes over those that belong to no player of this match.
Players players_in(const Json& ids, const LiveMatch& match) {
    Players found;
    for (const Json& id : ids.items())
        if (const LivePlayer* player = player_with_id(match, text_of(id))) found.push_back(player);
    return found;
}

// Who is far away doesn't dive with him, nor does he stand beside the enemy.
LiveAnswer answer_dive_of_those_near(const CoachLiveContext& context, const Players& named, std::string_view locale) {
    const LiveMatch& match = context.match();
    // The player and those he names are counted even when they aren't seen nearby; for the others
    // the company around him decides.
    const Company company = company_of_player(battlefield_view(context.sightings, match, context.game_time), match);
    return GroupFight(context, locale,
                      [&](const LivePlayer& player) {
                          return &player == match.me() || is_among(named, &player) ||
                                 is_among(company.allies, &player) || is_among(company.enemies, &player);
                      })
        .answer(true);
}

}

// Tries the cases from the widest to the narrowest: everybody when nobody is named and no numbers
// are given, then a respawn to wait for, then numbers, then a dive, and last the fight of those
// named.
LiveAnswer answer_group_fight(const CoachLiveContext& context, const Json& plan, std::string_view locale) {
    const LiveMatch& match = context.match();
    constexpr int team = 5;
    Players named = players_in(plan["players"], match);
    const Players absent = players_in(plan["absent"], match);
    const Json none, &said = plan["sides"];
    // Five against five says no more than that all take part, so the numbers are dropped and the
    // question goes the way of one without any.
    const bool is_of_all = said["own"] == Json(team) && said["enemy"] == Json(team);
    const Json& sides = is_of_all ? none : said;
    const bool is_dive = plan["isDive"] == Json(true);
    if (named.empty() && sides.is_null()) {
        // "Do we win a 5v5?" is about a fight for which everybody is back.
        const bool waits_for_all = is_of_all && plan["isOncePrepared"] == Json(true);
        // Starts from the player's own return. If he waits for all, the latest known respawn moves
        // it on: one in 40 seconds gives 40, by which time his present health no longer counts
        // either.
        double begins_in = back_in(match);
        for (const LivePlayer& player : match.players)
            if (waits_for_all && player.dead == true) begins_in = std::max(begins_in, player.respawns_in.value_or(0));
        const Players fighters = everybody_but(absent, match, begins_in);
        LiveAnswer answer = GroupFight(context, locale, fighters, begins_in).answer(is_dive);
        // Some of the fighters may still be dead, as those who are back in time were let in, and
        // the text has to say so.
        const bool are_all_alive = std::ranges::all_of(fighters, [](auto* player) { return player->dead != true; });
        // "Everybody" would be wrong with someone absent, and needs no telling where he asked for
        // all to be back.
        if (absent.empty() && !waits_for_all)
            answer.situation = native_text(locale, are_all_alive ? "group.everybody" : "group.everybody.soon");
        return answer;
    }
    // Settled before the player is added to the names below, so that they speak only of whom the
    // plan names.
    const bool names_enemy = std::ranges::any_of(named, [&](auto*player) { return match.is_enemy(*player); }),
               names_ally = std::ranges::any_of(named, [&](auto*player) { return match.is_ally(*player); });
    // "Can we hold it 4v5?" from a dead player is about the four others.
    const bool is_of_the_living = match.own_dead() == true && !names_ally && sides["own"].as_i64().value_or(0) > 1;
    const bool is_with_him = (names_ally || sides.is_object()) && plan["isOfOthers"] != Json(true) && !is_of_the_living;
    // He has to be added before wait_for, or a dead player would get odds for a fight he can't
    // join instead of the time of his return.
    if (is_with_him && match.me() && !is_among(named, match.me())) named.push_back(match.me());
    if (auto waiting = wait_for(named, match, locale)) return *std::move(waiting);
    if (sides.is_object()) return answer_fight_of(context, named, absent, sides, is_dive, locale);

    if (is_dive && !names_ally) return answer_dive_of_those_near(context, named, locale);

    // "Can Teemo and I take these two" is about those who play where they do, "can we take Corki" about all allies.
    return GroupFight(context, locale,
                      [&](const LivePlayer& player) {
                          if (is_among(absent, &player)) return false;
                          if (match.map == GameMap::abyss && !names_enemy) return true;  // all are in one lane
                          const bool is_ally = match.is_ally(player);
                          // A side of which nobody is named is filled up: with all allies, or with
                          // the enemies who play where one of the named does. A side with names
                          // falls through to the names alone.
                          if (is_ally ? !names_ally : !names_enemy)
                              return is_ally || std::ranges::any_of(named, [&](const LivePlayer* one) {
                                         return plays_beside(*one, player);
                                     });
                          return is_among(named, &player);
                      })
        .answer(is_dive);
}

namespace {

// The player, and those who live and are where he would go, or in that lane as far as is known. None where he can't
// come or is there already; whoever asks about a monster asks for more than a fight.
Players fighters_there(const FightQuestion& question, const KnownPlaces& places) {
    constexpr double there = 10;  // seconds
    const std::string_view to = question.destination();
    const LiveMatch& match = question.context.match();
    const LivePlayer* me = match.me();
    // A travel time that isn't known counts as 0, so whoever asks about his own lane is taken to
    // be there already.
    const bool is_lane = one_of(to, {"top", "mid", "bot"}),
               is_there = me && role_lane_word(me->role) == to && places.travel_seconds().value_or(0) < there;
    // His death has to be known to be false, unlike in living, where not knowing is enough to take
    // part.
    if (!me || me->dead != false || is_there || names_a_monster(to)) return {};
    // These point to the very entries of the question's facts that the loop below walks through,
    // which is why comparing addresses finds them.
    std::vector<const Json*> near = places.near_destination("ally"), enemies = places.near_destination("enemy");
    near.insert(near.end(), enemies.begin(), enemies.end());
    Players fighters{me};
    for (const Json& player : question.facts["players"].items()) {
        const bool is_near = std::ranges::find(near, &player) != near.end();
        // Someone not seen near the destination still counts for a lane if he may be there; for a
        // fight or a teammate only known places do.
        if (!is_near && !(is_lane && may_be_in_lane(player, to, question.game_time()))) continue;
        // The player already stands first in the list and would otherwise count twice.
        if (const LivePlayer* found = player_with_id(match, text_of(player["id"])); found && found != me)
            fighters.push_back(found);
    }
    return fighters;
}
bool has_enemies(const LiveMatch& match, const Players& fighters) {
    return std::ranges::any_of(fighters, [&](const LivePlayer* player) { return match.is_enemy(*player); });
}

}

// With the default argument this is a fight of everybody, beginning when the player is back.
ExpectedFight fight_of_all(const CoachLiveContext& context, std::string_view locale, const FightOfAll& fight) {
    // Without the player there is none to speak of.
    const double begins_in = std::max(fight.begins_in, back_in(context.match()));
    // Where nobody is left out the list of absent holds a null pointer, which equals no player's
    // address. The delay is needed twice: to choose who is back, and to judge the fight at that
    // time.
    return GroupFight(context, locale, everybody_but({fight.without}, context.match(), begins_in), begins_in).told();
}

std::optional<FightHere> fight_here(const CoachLiveContext& context, std::string_view locale) {
    const LiveMatch& match = context.match();
    const Company company = company_of_player(battlefield_view(context.sightings, match, context.game_time), match);
    if (!match.me() || match.own_dead() == true || company.enemies.empty()) return {};
    FightHere fight;
    for (const LivePlayer* enemy : company.enemies)
        fight.enemies.push_back(everyday_champion_name(enemy->champion_name, locale));
    // The player is added by hand, and fight_at_hand relies on this result before it looks at
    // anything wider.
    Players fighters = company.allies;
    fighters.push_back(match.me());
    fighters.insert(fighters.end(), company.enemies.begin(), company.enemies.end());
    fight.odds = GroupFight(context, locale, fighters).told();
    return fight;
}

ExpectedFight fight_at_hand(const CoachLiveContext& context, std::string_view locale) {
    if (auto here = fight_here(context, locale)) return std::move(here->odds);
    const LiveMatch& match = context.match();
    const LivePlayer* me = match.me();
    // Once lanes are over, or while he is dead or unknown, the fight of his lane means nothing and
    // that of all is taken.
    if (context.game_time < laning_ends && me && match.own_dead() != true) {
        const Players fighters =
            living(match, [&](const LivePlayer& player) { return &player == me || plays_beside(*me, player); });
        // A lane without a living enemy would be won by numbers alone, so it is passed over.
        if (has_enemies(match, fighters)) return GroupFight(context, locale, fighters).told();
    }
    return fight_of_all(context, locale);
}

// An empty list has no enemies either, so whoever can't come or is there already gets no odds.
std::optional<ExpectedFight> fight_there(const FightQuestion& question, const KnownPlaces& places) {
    const Players fighters = fighters_there(question, places);
    return has_enemies(question.context.match(), fighters)
               ? std::optional(GroupFight(question.context, question.locale, fighters).told())
               : std::nullopt;
}

std::optional<LiveAnswer> answer_whether_to_join(const FightQuestion& question, const KnownPlaces& places) {
    const Players fighters = fighters_there(question, places);
    // The wording for joining has no case for a side without enemies, so they have to be looked
    // for first.
    if (has_enemies(question.context.match(), fighters))
        return GroupFight(question.context, question.locale, fighters).answer_whether_to_join();
    // An empty list means that he can't come, is there or asks for a monster, and so says nothing
    // about enemies. That nobody is there is told of lanes only; for a fight or a teammate it
    // stays unanswered.
    if (fighters.empty() || !one_of(question.destination(), {"top", "mid", "bot"})) return {};
    return plain_answer("fight_assessment", "join.nobody", std::string(native_text(question.locale, "join.nobody")),
                        question.locale);
}

}
