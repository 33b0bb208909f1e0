/*
 * Answers a question about the match's numbers by looking up plan["about"] in a table of topics
 * and calling the function beside it. Deaths, killers, taken monsters, streaks and the like are
 * worked out here from the match's events, while the other topics lead to functions in the scores
 * namespace. What they have in common is the ScoreQuestion, which holds references to context,
 * facts and plan, so these must outlive the call. Its members, defined below the table, turn ids
 * of the plan into players of the match, and players into the names that are said.
 */
#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/mayhem_answers.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/scoreboard/match_clocks.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/rankings.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/scoreboard/team_traits.hpp"
#include "coach/questions/strategy/strategy_answers.hpp"
#include "coach/reminders/conditions/life_history.hpp"

namespace tarnivel::coach {

namespace {

LiveAnswer who_is_dead(const ScoreQuestion& question) {
    const auto of = [&](std::string_view side) {
        return answer_dead(question.facts, side, question.plan["wish"] == Json("alive"), question.locale);
    };
    if (question.plan["side"].is_text()) return of(question.is_about_own_team() ? "ally" : "enemy");
    const LivingPlayers living = count_living_players(question.match());
    const LiveAnswer numbers =
        question.say("abyss.numbers", fmt::arg("own", living.own), fmt::arg("enemy", living.enemy));
    const LiveAnswer ours = of("ally"), theirs = of("enemy");
    // Without the stance "dead" on either side there is nobody to tell of, and the numbers stand
    // alone.
    if (ours.stance != "dead" && theirs.stance != "dead") return numbers;
    // "Is it 3v5?" wants the numbers first, "when are they back?" who they are.
    const LiveAnswer& dead = ours.stance == "dead" ? ours : theirs;
    // Comparing addresses tells which side was picked above. With dead on both sides ours come
    // first and theirs second; with dead on one side alone the numbers fill the second place.
    const LiveAnswer& other = &dead == &ours && theirs.stance == "dead" ? theirs : numbers;
    return question.plan["wish"] == Json("alive") ? answer_with_second(numbers, dead.conclusion)
                                                  : answer_with_second(dead, other.conclusion);
}

// "Who keeps killing me?"
LiveAnswer usual_killer(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    std::map<const LivePlayer*, int> kills;
    for (const LiveEvent& event : match.events)
        if (const LivePlayer* by = match.at(event.killer);
            by && event.kind == LiveEvent::Kind::champion_kill && match.me() && event.victim == match.me()->place)
            ++kills[by];
    // Besides giving the answer, this guards the next line, since the maximum of an empty range is
    // undefined. It is also reached where the own player isn't known, because then no event
    // counts.
    if (kills.empty()) return question.say("score.killer.none");
    const int most = std::ranges::max(kills | std::views::values);
    std::vector<std::string> names;
    // Several can share the first place: with kills of 3, 3 and 1 the first two are named, and the
    // count said is 3.
    for (const auto& [player, count] : kills)
        if (count == most) names.push_back(question.name_of(*player));
    return question.say("score.killer.most", fmt::arg("list", question.list(names)), fmt::arg("count", most),
                        fmt::arg("s", most == 1 ? "" : "s"));
}

LiveAnswer tell_killer(const ScoreQuestion& question, const LivePlayer& victim, const LiveEvent& death) {
    const std::string champion = question.name_of(victim),
                      ago = timing_phrase(question.context.game_time - death.time, question.locale);
    const auto name = fmt::arg("name", champion), time = fmt::arg("time", ago);
    // The killer needn't be one of the players. Then only the victim and the time are told.
    const LivePlayer* by = question.match().at(death.killer);
    return by ? question.say("score.killer", name, fmt::arg("killer", question.name_of(*by)), time)
              : question.say("score.killer.nobody", name, time);
}

// "Who died last?"
LiveAnswer last_death(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // Read from the end, so that the first fitting event is the latest death. This needs the
    // events in the order of time.
    for (const LiveEvent& event : match.events | std::views::reverse)
        if (const LivePlayer* victim = match.at(event.victim);
            victim && event.kind == LiveEvent::Kind::champion_kill &&
            (!question.plan["side"].is_text() || victim->team == question.team()))
            return tell_killer(question, *victim, event);
    return question.say("score.killer.nobody_yet");
}

// "Who killed Lucian?"; who names nobody asks about himself.
LiveAnswer killer(const ScoreQuestion& question) {
    // These two wishes ask for no particular victim, so they go before the look at whom he named.
    if (question.plan["wish"] == Json("most")) return usual_killer(question);
    if (question.plan["wish"] == Json("last")) return last_death(question);
    const LiveMatch& match = question.match();
    const LivePlayer* victim = question.named();
    if (!victim || victim == match.me()) {
        constexpr double recent = 60;  // of that more is known than who it was
        const LiveEvent* death = match.me() ? latest_death(match, *match.me()) : nullptr;
        // Zero where he hasn't died. As that isn't above 60, the next line doesn't read through
        // the null pointer.
        const double since = death ? question.context.game_time - death->time : 0;
        if (const LivePlayer* by = since > recent ? match.at(death->killer) : nullptr)
            return question.say("score.killer.own", fmt::arg("killer", question.name_of(*by)),
                                fmt::arg("time", timing_phrase(since, question.locale)));
        std::string line = mayhem_killer_text(match, question.locale);
        // The stop is cut by its length in bytes, so a Chinese one, which takes several, goes as a
        // whole.
        for (const std::string_view stop : {"。", "."})
            if (line.ends_with(stop)) line.resize(line.size() - stop.size());
        return plain_answer("scoreboard", "killer", std::move(line), question.locale);
    }
    const LiveEvent* death = latest_death(match, *victim);
    return death ? tell_killer(question, *victim, *death)
                 : question.say("score.killer.alive", fmt::arg("name", question.name_of(*victim)));
}

LiveAnswer first_blood(const ScoreQuestion& question) {
    // The first champion kill by a player of the match counts. Kills whose killer isn't found
    // among the players are passed over.
    for (const LiveEvent& event : question.match().events)
        if (const LivePlayer* by = question.match().at(event.killer);
            by && event.kind == LiveEvent::Kind::champion_kill)
            return question.say(question.match().is_ally(*by) ? "score.first_blood.ours" : "score.first_blood.theirs",
                                fmt::arg("name", question.name_of(*by)),
                                fmt::arg("clock", format_game_clock(event.time)));
    return question.say("score.first_blood.none");
}

// "Who took the last dragon?", "did we take the first one?"
LiveAnswer taken(const ScoreQuestion& question) {
    using enum LiveEvent::Kind;
    const LiveMatch& match = question.match();
    const std::string_view monster = text_of(question.plan["objective"]);
    if (monster == "grubs") return scores::grubs(question);
    // Turns who took it into yes or no: without a side in the plan it is a yes whoever it was,
    // with "ally" only if it was the own team.
    const auto by_team = [&](bool is_own, LiveAnswer answer) {
        const Json& side = question.plan["side"];  // none for "has Baron been taken?"
        answer.affirms = !side.is_text() || is_own == (side == Json("ally"));
        return answer;
    };
    LiveAnswer nobody = question.say("score.taken.none");
    nobody.affirms = false;
    // "Have they taken Herald?"
    if (question.plan["wish"] == Json("now")) {
        // A monster that is there right now hasn't been taken since it came, so the answer is no,
        // with its timer. Otherwise the search for the last one taken goes on below.
        const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
        const ObjectiveTimer* timer = timers.find(monster, question.context.game_time);
        if (timer && timer->is_there(question.context.game_time)) {
            LiveAnswer there = answer_objective_timer(question.context, monster, question.locale);
            there.affirms = false;
            return there;
        }
    }
    if (monster == "tower") {
        // The owner of a tower is the team that lost it, so an own tower in this event means that
        // the others took it.
        const auto fell = std::ranges::find(match.events, turret_killed, &LiveEvent::kind);
        if (fell == match.events.end()) return nobody;
        return by_team(
            fell->owner != match.own_team,
            question.say(fell->owner == match.own_team ? "score.tower.taken.theirs" : "score.tower.taken.ours",
                         fmt::arg("time", timing_phrase(question.context.game_time - fell->time, question.locale))));
    }
    // Both "dragon" and "elder" end up as dragon_killed; the loop below tells them apart by
    // is_elder, where a missing value counts as an ordinary dragon.
    const LiveEvent::Kind kind = monster == "baron"    ? baron_killed
                                 : monster == "herald" ? herald_killed
                                                       : dragon_killed;
    const LiveEvent* found = nullptr;
    // Each fitting event replaces the one before, which leaves the last. With the wish "first" the
    // one found first stays.
    for (const LiveEvent& event : match.events)
        if (event.kind == kind && (kind != dragon_killed || event.is_elder.value_or(false) == (monster == "elder")) &&
            (!found || question.plan["wish"] != Json("first")))
            found = &event;
    // An event without a known killer means that it was taken, but not by whom. That must not
    // become the "no" of nobody.
    const LivePlayer* by = found ? match.at(found->killer) : nullptr;
    if (!by) return found ? question.say("score.unknown") : nobody;
    return by_team(
        match.is_ally(*by),
        question.say(match.is_ally(*by) ? "score.taken.ours" : "score.taken.theirs",
                     fmt::arg("name", question.name_of(*by)),
                     fmt::arg("time", timing_phrase(question.context.game_time - found->time, question.locale))));
}

// What the game shows on the screen alone
LiveAnswer camps(const ScoreQuestion& question) { return question.say("score.camps"); }
LiveAnswer wards(const ScoreQuestion& question) { return question.say("score.wards"); }
// How many he has killed without dying, or below zero how often he has died without a kill
int streak_of(const LivePlayer& player, const LiveMatch& match) {
    // The sign tells kills from deaths, and a change of kind starts anew from zero: two kills and
    // then two deaths give 1, 2, -1, -2, and a kill after that gives 1.
    int streak = 0;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::champion_kill) continue;
        if (event.killer == player.place) streak = std::max(streak, 0) + 1;
        if (event.victim == player.place) streak = std::min(streak, 0) - 1;
    }
    return streak;
}
LiveAnswer bounty(const ScoreQuestion& question) {
    constexpr int long_streak = 3, several_deaths = 2;
    const bool is_of_all = question.plan["wish"] == Json("most");
    // It grows with what somebody has done.
    const LiveAnswer score = is_of_all ? scores::strongest(question) : scores::kill_score(question);
    const LivePlayer* player = question.named() ? question.named() : question.match().me();
    // A question about everybody has no single streak. Zero lies between both limits and so leads
    // to the general sentence.
    const int streak = is_of_all || !player ? 0 : streak_of(*player, question.match());
    return question.say(streak >= long_streak       ? "worry.bounty.high"
                        : streak <= -several_deaths ? "worry.bounty.low"
                                                    : "score.bounty",
                        fmt::arg("score", score.conclusion), fmt::arg("count", std::abs(streak)));
}
LiveAnswer respawn(const ScoreQuestion& question) {
    // "Now that I'm dead, how long?" is said like "if I die now".
    const bool asks_for_length = question.plan["wish"] == Json("length") ||
                                 (question.plan["wish"] == Json("own_next") && question.match().own_dead() != true);
    // Where it isn't known whether he is dead, "own_next" is taken as asked by somebody alive.
    return asks_for_length ? scores::death_length(question) : scores::own_respawn(question);
}

// The name has to equal plan["about"] exactly. The answer is a plain function pointer, so a lambda
// that captures something doesn't fit.
struct Topic {
    std::string_view name;
    LiveAnswer (*answer)(const ScoreQuestion&);
    bool is_of_rift = false;  // there is none of it on other maps
};
// A topic without an entry here is answered with "score.unknown". Of two entries with the same
// name only the first would be found.
constexpr Topic topics[] = {
    {"lead", scores::lead},
    {"kills", scores::kills},
    {"dragons", scores::dragons, true},
    {"next_dragon", scores::next_dragon, true},
    {"towers", scores::towers},
    {"grubs", scores::grubs, true},
    {"strongest", scores::strongest},
    {"weakest", scores::weakest},
    {"lanes", scores::lanes, true},
    {"missing", scores::missing, true},
    {"dead", who_is_dead},
    {"killer", killer},
    {"level", scores::level},
    {"kill_score", scores::kill_score},
    {"farm", scores::farm},
    {"gold", scores::gold},
    {"figure", scores::figure},
    {"comparison", scores::comparison},
    {"items", scores::items},
    {"spells", scores::spells},
    {"clock", scores::clock},
    {"respawn", respawn},
    {"inhibitors", scores::inhibitors},
    {"buffs", scores::buffs, true},
    {"cooldown", scores::cooldown},
    {"camps", camps, true},
    {"wards", wards},
    {"health", scores::health},
    {"bounty", bounty},
    {"first_blood", first_blood},
    {"damage_kind", scores::damage_kinds},
    {"damage", scores::own_damage},
    {"trait", scores::traits},
    {"scaling", scores::scaling},
    {"spike", scores::next_spike},
    {"plates", scores::plates, true},
    {"cannon", scores::cannon, true},
    {"next_tower", scores::next_tower, true},
    {"ranking", scores::ranking},
    {"participation", scores::participation},
    {"reason", scores::reason},
    {"ultimates", scores::ultimates},
    {"rival", scores::rival},
    {"hurts", scores::hurts},
    {"taken", taken, true},
    {"surrender", scores::surrender, true},
};

}

// Null is how enemy(), ally() and named() learn that nobody was named.
const LivePlayer* ScoreQuestion::player(const Json& id) const { return player_with_id(match(), text_of(id)); }

std::vector<const LivePlayer*> ScoreQuestion::named_together() const {
    std::vector<const LivePlayer*> found;
    // Ids that fit no player of the match are dropped, so the result can be shorter than the list
    // in the plan.
    for (const Json& id : plan["players"].items())
        if (const LivePlayer* one = player(id)) found.push_back(one);
    return found;
}

std::string ScoreQuestion::name_of(const LivePlayer& player) const {
    return everyday_champion_name(
        player.champion_name.empty() ? std::string_view(player.champion) : player.champion_name, locale);
}

std::string ScoreQuestion::called(const LivePlayer& player) const {
    // He is known by his address and not by his name, so the player passed in must be the match's
    // own object; a copy would be called by its champion.
    return &player == match().me() ? text("score.you") : name_of(player);
}
std::string ScoreQuestion::called_within(const LivePlayer& player) const {
    return &player == match().me() ? text("score.ranking.you") : name_of(player);
}

LiveAnswer ScoreQuestion::with_return_of(const LivePlayer& player, LiveAnswer answer) const {
    // For somebody who isn't away the answer goes back as it came, so callers needn't check first.
    if (!is_away(player, match())) return answer;
    return answer_with_second(std::move(answer),
                              text("known.place.dead_for", fmt::arg("name", name_of(player)),
                                   fmt::arg("time", timing_phrase(player.respawns_in.value_or(0), locale))));
}
std::string ScoreQuestion::list(const std::vector<std::string>& entries) const {
    return join(entries, native_text(locale, "known.flash.between"));
}

LiveAnswer answer_scoreboard(const ScoreQuestion& question) {
    const auto* topic = std::ranges::find(topics, text_of(question.plan["about"]), &Topic::name);
    if (topic == std::end(topics)) return question.say("score.unknown");
    // An unknown map counts as the Rift, so that its topics aren't refused before the map is
    // known.
    const bool is_rift = question.match().map.value_or(GameMap::rift) == GameMap::rift;
    return topic->is_of_rift && !is_rift ? question.say("answer.other_map") : topic->answer(question);
}

}
