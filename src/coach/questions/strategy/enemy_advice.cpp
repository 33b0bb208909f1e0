/*
 * Turns a question about one enemy into advice, chosen by what the asker wants, which ability he
 * means, how the duel looks and whether lanes still last. In approach the enemy is settled first,
 * then special cases are tried in a fixed order, then a table maps the plan's wish to a helper,
 * and by_strength takes whatever is left. The helpers share two sources: duel_with for who is
 * stronger, and ability_to_await for what the enemy should have used first. Nothing is kept
 * between questions; what a helper needs comes from the question and the enemy handed to it. The
 * remaining entry points answer narrower questions without going through that table.
 */
#include "coach/questions/strategy/enemy_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/duel_tables.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/skills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"
#include "coach/questions/strategy/strategy_answers.hpp"

namespace tarnivel::coach::strategy {

namespace {

// Read at both ends of the duel score: 2 and more is a clear lead, -2 and less a clear deficit,
// and -1 to 1 counts as even. The tests include the bound itself, so check both sides when
// changing it.
constexpr std::int64_t clear = 2;  // points by which one is stronger beyond doubt

bool is_lane_phase(const ScoreQuestion& question) { return question.context.game_time < laning_ends; }

// Whether both play in the same lane while lanes last
bool shares_lane(const ScoreQuestion& question, const LivePlayer& one, const LivePlayer& other) {
    // A role may have no lane word. Without the test on lane itself, two players who both lack one
    // would compare equal and seem to share a lane.
    const auto lane = role_lane_word(one.role);
    return is_lane_phase(question) && lane && lane == role_lane_word(other.role);
}

// How the player does against an enemy alone. It's about the next fights, so whoever is dead is back by then.
struct Duel {
    // Seen from the player: positive when he is the stronger one, negative when the enemy is.
    std::int64_t score = 0;
    // The sentence that goes with the score; callers put it into an answer as its situation, or in
    // lane as its conclusion.
    std::string line;
};
// Works on a copy of the facts, so that the changes below never reach the question, whose real
// state is_hurt and others still need.
Duel duel_with(const ScoreQuestion& question, const LivePlayer& enemy) {
    const std::string id = player_id(enemy);
    Json facts = question.facts;
    Json& players = facts.member("players");
    // Both duellists are set alive, the player by his "self" mark and the enemy by his id;
    // everybody else keeps his state.
    for (std::size_t i = 0; i < players.size(); ++i)
        if (const Json& player = std::as_const(players)[i]; player["id"] == Json(id) || player["self"] == Json(true))
            players.item(i).set("dead", false);
    // Current health goes too, as it says nothing about a later fight. Whoever needs an answer for
    // this very moment asks strength_now instead.
    facts.member("selfStats").erase("health");
    // A fresh plan with the target alone, so the wish or the ability in the question's own plan
    // can't sway the assessment. The duel context is built from the changed facts, hence after the
    // edits above.
    const Json plan = Json::object({{"targetRef", id}}),
               duel = build_duel_context(question.context, facts, id, now_ms(question));
    const StrengthAnswer strength = assess_strength(facts, plan, duel, question.locale);
    // Without a score in the evidence the duel counts as even, at 0.
    return {strength.evidence["vsYou"]["score"].as_i64().value_or(0), strength.voice_line};
}

// What an enemy had better have used before one goes in on him: in lane the ability that is baited out of him, else
// what holds others, or carries him away. Empty for none
std::string_view ability_to_await(const LivePlayer& enemy) {
    // The lane table wins over the search below, and it may name a slot that the search doesn't
    // try.
    if (const auto known = lane_duel_entry(enemy.champion, match_role_label(enemy.role))["waitFor"].as_text())
        return *known;
    constexpr std::string_view usual[] = {"Q", "W", "E"};
    // The first slot in the order Q, W, E that holds somebody is taken. Holding comes before
    // dashing: with a dash on Q and a hold on E the answer is E.
    const auto* holding =
        std::ranges::find_if(usual, [&](std::string_view slot) { return !champion_hold(enemy, slot).empty(); });
    if (holding != std::end(usual)) return *holding;
    // The slots that dash come as one text, searched for each letter. Unknown dashes become an
    // empty text here, so nothing is found in it.
    const std::string dashes = champion_dashes(enemy).value_or("");
    const auto* carrying = std::ranges::find_if(usual, [&](std::string_view slot) { return dashes.contains(slot); });
    return carrying == std::end(usual) ? std::string_view() : *carrying;
}

// The shortest time until he can have it again; 0 where that isn't known
double shortest_cooldown(const ScoreQuestion& question, const LivePlayer& enemy, std::string_view slot) {
    const Json estimate = estimate_skill_cooldowns(enemy, question.match(), true);
    // For an ultimate the cooldown by level is preferred; only where that isn't known do the
    // estimated entries decide, as they do for other slots.
    if (const auto by_level = slot == "R" ? ultimate_cooldown(enemy, estimate) : std::nullopt) return *by_level;
    // The first entry for the slot settles it, by the lower end of its range. A missing number
    // gives 0, which callers read as unknown and not as ready at once.
    for (const Json& entry : estimate["entries"].items())
        if (text_of(entry["slot"]) == slot) return entry["estimatedAfterUseSecondsRange"][0].as_f64().value_or(0);
    return 0;
}

LiveAnswer about(const ScoreQuestion& question, std::string_view key, const LivePlayer& enemy) {
    return question.say(key, fmt::arg("name", question.name_of(enemy)));
}

// With an ability: "once Kayle's Q is used"
LiveAnswer about_ability(const ScoreQuestion& question, std::string_view key, const LivePlayer& enemy,
                         std::string_view slot, double seconds = 0) {
    // The passive has no key to press, so "P" is replaced by a word. Callers whose sentence has no
    // time leave the seconds at 0.
    return question.say(key, fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("ability", slot == "P" ? question.text("ability.passive") : std::string(slot)),
                        fmt::arg("time", rounded_i64(seconds)));
}

// Three outcomes hang on an optional yes or no: no value leads to the cooldown, "no" to advice for
// one that can't be dodged, and "yes" to the player's own dash or else flash. An unknown player
// also gets the cooldown, since his dashes can't be looked up.
LiveAnswer dodge_ultimate(const ScoreQuestion& question, const LivePlayer& enemy) {
    const LivePlayer* me = question.match().me();
    const auto can_dodge = can_dodge_ultimate(enemy);
    if (!can_dodge || !me)  // it harms nobody by itself
        return about_ability(question, "enemy.ultimate.lasts", enemy, "R", shortest_cooldown(question, enemy, "R"));
    const std::string dashes = champion_dashes(*me).value_or("");
    // The order is a preference: with dashes on both Q and E the player is told E.
    constexpr std::string_view away[] = {"E", "W", "Q"};  // with a Q most dash at somebody
    const auto* dash = std::ranges::find_if(away, [&](std::string_view slot) { return dashes.contains(slot); });
    return question.say(!*can_dodge              ? "advice.dodge.no"
                        : dash == std::end(away) ? "advice.dodge.flash"
                                                 : "advice.dodge.dash",
                        fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("ability", dash == std::end(away) ? std::string_view() : *dash));
}

// The ability that he speaks of, by its key or by what it does; empty for none
std::string ability_meant(const ScoreQuestion& question, const LivePlayer& enemy) {
    // An effect outranks a slot. If he describes an effect that no ability of this enemy matches,
    // the result is empty even though the plan may also hold a slot.
    const std::string_view effect = text_of(question.plan["effect"]);
    return std::string(effect.empty() ? text_of(question.plan["slot"]) : ability_that(enemy, effect));
}

// Before the enemy has his ultimate the same advice is wrapped in a sentence that says it comes
// later, so the advice is worked out first for both cases.
LiveAnswer against_ultimate(const ScoreQuestion& question, const LivePlayer& enemy) {
    constexpr std::uint64_t first_rank = 6;
    const LiveAnswer advice = dodge_ultimate(question, enemy);
    // An unknown level counts as 6, so the enemy is taken to have his ultimate. At level 5 the
    // "later" sentence is used, at 6 the plain advice.
    if (enemy.level.value_or(first_rank) >= first_rank) return advice;
    return question.say("enemy.ultimate.later", fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("advice", advice.conclusion));
}

// "How do I trade with Veigar when he has his cage?"
LiveAnswer against_ability(const ScoreQuestion& question, const LivePlayer& enemy, std::string_view slot) {
    constexpr double always_ready = 6;  // seconds: nobody can wait for it
    // Comes before the tests for R and P, so an ultimate or a passive that lies on the ground is
    // also answered as a thing to watch for. The asker's own word for it is used if he gave one,
    // else the slot.
    if (lies_on_the_ground(enemy, slot)) {
        const std::string_view called = text_of(question.plan["called"]);
        return question.say(lies_unseen(enemy, slot) ? "enemy.ability.unseen" : "enemy.ability.lies",
                            fmt::arg("name", question.name_of(enemy)),
                            fmt::arg("thing", called.empty() ? std::string(slot) : std::string(called)));
    }
    if (slot == "R") return against_ultimate(question, enemy);
    if (slot == "P") return about(question, "enemy.ability.passive", enemy);
    const double seconds = shortest_cooldown(question, enemy, slot);
    // The test above 0 keeps unknown cooldowns out. With 4 seconds the ability is called frequent;
    // with exactly 6, or 0 for unknown, the code goes on to the advice to wait.
    if (seconds > 0 && seconds < always_ready)
        return about_ability(
            question,
            champion_dashes(enemy).value_or("").contains(slot) ? "enemy.ability.often.dash" : "enemy.ability.often",
            enemy, slot, seconds);
    // Being clearly weaker outranks the cooldown: at a score of -2 the weaker wording is chosen
    // whether or not the seconds are known.
    const bool is_weaker = duel_with(question, enemy).score <= -clear;
    return about_ability(question,
                         is_weaker     ? "enemy.ability.await.weaker"
                         : seconds > 0 ? "enemy.ability.await"
                                       : "enemy.ability.await.some",
                         enemy, slot, seconds);
}

// Picks the first that fits: sharing a lane, being poked with a friend in front, having nobody
// else in front, and last staying behind the one who is.
LiveAnswer survive(const ScoreQuestion& question, const LivePlayer& enemy) {
    const LiveMatch& match = question.match();
    // The question's plan may be about the enemy side, so the toughest is sought with a plan of
    // its own that looks at allies.
    const Json plan = Json::object({{"side", "ally"}});
    const LivePlayer* tough = scores::toughest({question.context, question.facts, plan, question.locale});
    // The toughest ally counts as a front only if he really stands in front; a team may have none,
    // and then the pointer stays null.
    const LivePlayer* front = tough && stands_in_front(*tough) ? tough : nullptr;
    // The player can't hide behind himself, so the poke advice needs somebody else as the front.
    const bool pokes = question.plan["trait"] == Json("poke") && front && front != match.me();
    return question.say(match.me() && shares_lane(question, *match.me(), enemy) ? "advice.survive.lane"
                        : pokes                                                 ? "advice.poke"
                        : !front || front == match.me()                         ? "advice.survive.front"
                                                                                : "advice.survive.behind",
                        fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("front", front ? question.name_of(*front) : std::string()),
                        fmt::arg("resistance", resistance_to(question, damage_kind_of(enemy))));
}

// "How do I dodge Veigar's meteor?"
LiveAnswer dodge(const ScoreQuestion& question, const LivePlayer& enemy) {
    // What he means comes first, then the ability worth waiting for, and with neither the general
    // advice on surviving.
    const std::string meant = ability_meant(question, enemy);
    // What a passive does otherwise isn't known.
    if (meant.empty() && question.plan["effect"] == Json("passive")) return question.say("score.unknown");
    // The view points into the string above, which therefore has to live as long as the slot is
    // used.
    const std::string_view slot = meant.empty() ? ability_to_await(enemy) : std::string_view(meant);
    if (slot.empty()) return survive(question, enemy);
    // Only a Q, W or E that doesn't stay on the ground gets the sentence about dodging. The others
    // go to against_ability, which has its own cases for ground, ultimate and passive.
    const bool is_thrown = slot != "R" && slot != "P" && !lies_on_the_ground(enemy, slot);
    return is_thrown ? about_ability(question, "enemy.ability.dodge", enemy, slot)
                     : against_ability(question, enemy, slot);
}

// "What is Veigar weak against?"
LiveAnswer weakness(const ScoreQuestion& question, const LivePlayer& enemy) {
    const auto dashes = champion_dashes(enemy);
    const std::string_view slot = ability_to_await(enemy);
    // True only when his dashes are known and there are none. Unknown dashes don't make him slow,
    // as an empty optional isn't equal to an empty text.
    const bool is_slow = dashes == "";
    LiveAnswer answer =
        slot.empty() ? about(question, is_slow ? "enemy.weak.slow" : "enemy.weak.alone", enemy)
                     : about_ability(question, is_slow ? "enemy.weak.slow.ability" : "enemy.weak.ability", enemy, slot);
    // Looks at the early stage, then the late one, and returns at the first weak one, so a
    // champion weak in both hears only of the early game.
    for (const auto& [phase, stage] : {std::pair(0, "early"), {2, "late"}})
        if (champion_usual_strength(enemy, phase) == -1) {
            return answer_with_second(
                std::move(answer),
                question.text("score.stage.weak", fmt::arg("name", question.name_of(enemy)), fmt::arg("is", "is"),
                              fmt::arg("when", question.text(fmt::format("stage.{}", stage)))));
        }
    return answer;
}

// A friend against an enemy: "how should Sylas play against Xerath?"
LiveAnswer friend_against(const ScoreQuestion& question, const LivePlayer& mate, const LivePlayer& enemy) {
    constexpr double clearly_stronger = 1.15;
    // Results are read by position: index 0 is the friend and 1 the enemy, so the order of this
    // list matters.
    const std::vector<double> strengths = gathered_strengths({&mate, &enemy}, question.match());
    const std::string_view slot = ability_to_await(enemy);
    // The lead has to exceed 15 percent. With 1200 against 1000 the friend is stronger, with 1100
    // against 1000 they are even, and with 1000 against 1200 he is weaker.
    const bool is_stronger = strengths[0] > clearly_stronger * strengths[1],
               is_weaker = strengths[1] > clearly_stronger * strengths[0];
    const std::string_view key = is_stronger                          ? "enemy.friend.stronger"
                                 : !is_weaker                         ? "enemy.friend.even"
                                 : shares_lane(question, mate, enemy) ? "enemy.friend.weaker.lane"
                                                                      : "enemy.friend.weaker";
    // The comparison that backs the advice is asked with a plan naming exactly these two, as the
    // question's own plan may hold other references.
    const Json plan = Json::object({{"allyRef", player_id(mate)}, {"targetRef", player_id(enemy)}});
    LiveAnswer answer =
        question.say(key, fmt::arg("friend", question.name_of(mate)), fmt::arg("name", question.name_of(enemy)),
                     fmt::arg("ability", slot.empty() ? question.text("enemy.ability.any") : std::string(slot)));
    answer.situation = scores::comparison({question.context, question.facts, plan, question.locale}).conclusion;
    return answer;
}

// The same advice as survive, with the duel's sentence as the reason. Callers such as dodge and
// guard use survive directly and go without it.
LiveAnswer survive_as_told(const ScoreQuestion& question, const LivePlayer& enemy) {
    LiveAnswer answer = survive(question, enemy);
    answer.situation = duel_with(question, enemy).line;
    return answer;
}

LiveAnswer reach(const ScoreQuestion& question, const LivePlayer& enemy) {
    // Two facts cross here, whether a friend can go in first and whether the enemy is known to
    // have no dash, which gives four sentences. The friend's name stays empty without one.
    const LivePlayer* first = friend_who_begins(question.match());
    const bool is_slow = champion_dashes(enemy) == "";
    return question.say(first     ? (is_slow ? "enemy.reach.slow.behind" : "advice.reach.behind")
                        : is_slow ? "enemy.reach.slow"
                                  : "advice.reach",
                        fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("first", first ? question.name_of(*first) : std::string()));
}

LiveAnswer kill_tough(const ScoreQuestion& question, const LivePlayer& enemy) {
    LivePlayers others;
    // Told apart by address, so the enemy must be one of the match's own players and not a copy,
    // or he would be listed among the others.
    for (const LivePlayer& other : question.match().enemies())
        if (&other != &enemy && !is_away(other, question.match())) others.push_back(&other);
    // Only a tank is put off in favour of a better target. Against anyone else the choice is
    // between having a dash and not, and unknown dashes count as none.
    const LivePlayer* first = is_tank(enemy) ? strongest_of(others, question.match()) : nullptr;
    return question.say(first                                       ? "advice.tough.later"
                        : champion_dashes(enemy).value_or("") != "" ? "advice.tough.dash"
                                                                    : "advice.tough",
                        fmt::arg("name", question.name_of(enemy)),
                        fmt::arg("first", first ? question.name_of(*first) : std::string()));
}

LiveAnswer guard(const ScoreQuestion& question, const LivePlayer& enemy, const LivePlayer& mate) {
    const LivePlayer* me = question.match().me();
    // Guarding himself is just surviving. The friend is compared by address with the player's own
    // entry in the match.
    if (&mate == me) return survive(question, enemy);
    return question.say(me && champion_can(*me, "cc") ? "advice.guard.cc" : "advice.guard",
                        fmt::arg("friend", question.name_of(mate)), fmt::arg("name", question.name_of(enemy)));
}

// Who is hurt, and has to decide at once, can't count on what he'd do with full health.
bool is_hurt(const ScoreQuestion& question) {
    constexpr double low = 0.4;
    const LiveMatch& match = question.match();
    // A dead player isn't hurt, since he comes back for the next fight, and unknown health counts
    // as full. At 35 percent he is hurt, at exactly 40 he isn't.
    return match.own_dead() != true && match.own.health_share().value_or(1) < low;
}
// A hurt player is put at -2, whatever the duel says. That fails both tests used on this value,
// the one for a clear lead and the one for not being clearly behind.
std::int64_t strength_now(const ScoreQuestion& question, const LivePlayer& enemy) {
    return is_hurt(question) ? -clear : duel_with(question, enemy).score;
}

LiveAnswer under_tower(const ScoreQuestion& question, const LivePlayer& enemy) {
    // The tower is worth as much as a clear lead, and so is a friend.
    const std::int64_t strength = duel_with(question, enemy).score + clear + (question.ally() ? clear : 0);
    return about(question,
                 is_hurt(question) ? "advice.dive.low"
                 : strength > 0    ? "advice.dive.turn"
                                   : "advice.dive.leave",
                 enemy);
}

LiveAnswer hides(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, "advice.hides", enemy);
}
// Takes a clear lead of 2, so an even or a hurt player gets the careful sentence.
LiveAnswer under_theirs(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, strength_now(question, enemy) >= clear ? "advice.under_theirs.wave" : "advice.under_theirs",
                 enemy);
}
// Being pressed is a matter of lanes; once they are over the general advice on surviving takes its
// place.
LiveAnswer pressed(const ScoreQuestion& question, const LivePlayer& enemy) {
    if (!is_lane_phase(question)) return survive_as_told(question, enemy);
    return about(question, strength_now(question, enemy) >= clear ? "advice.pressed.push" : "advice.pressed.gank",
                 enemy);
}
// An even duel is enough to turn on him: at -1 he fights back, at -2 he leaves. That is laxer than
// under the enemy's tower, where a clear lead is needed.
LiveAnswer jumped(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, strength_now(question, enemy) > -clear ? "advice.jumped.turn" : "advice.jumped.leave",
                 enemy);
}
// The enemy isn't needed, but the parameter has to stay for the function to fit the table of aims.
LiveAnswer lets_push(const ScoreQuestion& question, const LivePlayer&) { return question.say("enemy.lets_push"); }
// "What do I do when Gangplank ults bot?"
LiveAnswer elsewhere(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, "worry.elsewhere", enemy);
}
LiveAnswer freezes(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, "enemy.freezes", enemy);
}
// "How do I keep Kayle from scaling?"
LiveAnswer deny(const ScoreQuestion& question, const LivePlayer& enemy) {
    // Without a known player the lane can't be compared, and the general sentence is used.
    const LivePlayer* me = question.match().me();
    return about(question, me && shares_lane(question, *me, enemy) ? "enemy.deny.lane" : "enemy.deny", enemy);
}

// "When can I fight Lucian?"
LiveAnswer when(const ScoreQuestion& question, const LivePlayer& enemy) {
    const std::string_view slot = ability_to_await(enemy);
    LiveAnswer answer =
        slot.empty() ? about(question, "enemy.weak.alone", enemy) : against_ability(question, enemy, slot);
    // Set last, so that the duel's sentence replaces whatever situation the advice came with.
    answer.situation = duel_with(question, enemy).line;
    return answer;
}
LiveAnswer without_flash(const ScoreQuestion& question, const LivePlayer& enemy) {
    return about(question, strength_now(question, enemy) > -clear ? "enemy.no_flash" : "enemy.no_flash.stronger",
                 enemy);
}

// What he wants of an enemy, where he says so
struct Aim {
    // Matched against the plan's "wish" letter for letter.
    std::string_view wish;
    LiveAnswer (*answer)(const ScoreQuestion&, const LivePlayer&);
};
// The first match wins, and a wish missing here ends in by_strength. Some entries are only reached
// when approach hasn't answered before: "guard" when no friend was found, "ganks" when the enemy
// is the lane opponent.
constexpr Aim aims[] = {{"hides", hides},
                        {"freezes", freezes},
                        {"elsewhere", elsewhere},
                        {"ultimate", against_ultimate},
                        {"tough", kill_tough},
                        {"reach", reach},
                        {"dive", under_tower},
                        {"under_tower", under_theirs},
                        {"pressed", pressed},
                        {"lets_push", lets_push},
                        {"jumped", jumped},
                        {"deny", deny},
                        {"dodge", dodge},
                        {"weakness", weakness},
                        {"when", when},
                        {"no_flash", without_flash},
                        {"ganks", survive_as_told},
                        {"survive", survive_as_told},
                        {"guard", survive_as_told}};

// Trades, in lane, and else whether to fight him alone; and when to go in
LiveAnswer by_strength(const ScoreQuestion& question, const LivePlayer& enemy) {
    const Duel duel = duel_with(question, enemy);
    const std::string resist = resistance_to(question, damage_kind_of(enemy)), champion = question.name_of(enemy);
    const std::string_view slot = ability_to_await(enemy);
    const bool is_lane = question.match().me() && shares_lane(question, *question.match().me(), enemy);
    // The keys describe the enemy: a score of 2 or more for the player picks "weaker".
    LiveAnswer answer = question.say(duel.score >= clear    ? "strategy.against.weaker"
                                     : duel.score <= -clear ? "strategy.against.stronger"
                                                            : "strategy.against.even",
                                     fmt::arg("name", champion), fmt::arg("resistance", resist));
    answer.situation = duel.line;
    // In lane the parts change places: the duel's sentence becomes the conclusion and is spoken
    // whole, while the resistance to buy moves into the situation. It has to follow the assignment
    // above, which it overrides.
    if (is_lane) {
        answer.conclusion = trim_sentence_piece(duel.line, question.locale).value_or("");
        answer.spoken = duel.line;
        answer.situation = question.say("strategy.against.in_lane", fmt::arg("resistance", resist)).conclusion;
    }
    return slot.empty() ? answer
                        : answer_with_second(std::move(answer),
                                             about_ability(question, "enemy.ability.best", enemy, slot).conclusion);
}

// True for the wish itself, or for surviving a jungler whom he names while lanes last. Without a
// named enemy only the wish counts.
bool asks_about_ganks(const ScoreQuestion& question) {
    const LivePlayer* enemy = question.enemy();
    const bool may_come = is_lane_phase(question) && enemy && enemy->role == MatchRole::jungle;
    return question.plan["wish"] == Json("ganks") || (question.plan["wish"] == Json("survive") && may_come);
}

// Whom he names, else who can be meant: the jungler, whoever pokes, or who is dangerous to this friend
const LivePlayer* enemy_meant(const ScoreQuestion& question, const LivePlayer* mate) {
    const LiveMatch& match = question.match();
    if (question.enemy()) return question.enemy();
    // May be null if no enemy jungler is known, and approach then falls back to its answer for no
    // enemy.
    if (asks_about_ganks(question)) return match.jungler(other_team(match.own_team));
    LivePlayers enemies = at_hand(players_of(match, other_team(match.own_team)), match);
    // Filters a copy, so the full list is still there for the next try, and gives null when nobody
    // fits.
    const auto strongest_where = [&](auto is_meant) {
        LivePlayers meant = enemies;
        std::erase_if(meant, [&](const LivePlayer* enemy) { return !is_meant(*enemy); });
        return meant.empty() ? nullptr : strongest_of(meant, match);
    };
    // If nobody at hand can poke, the search goes on below. The wish "tough" differs: it returns
    // null rather than name somebody who is no tank.
    if (question.plan["trait"] == Json("poke"))
        if (const auto* enemy = strongest_where([](const LivePlayer& one) { return champion_can(one, "poke"); }))
            return enemy;
    if (question.plan["wish"] == Json("tough")) return strongest_where(is_tank);
    if (question.plan["wish"] != Json("guard")) return match.lane_opponent();
    // Only guarding gets this far. Whoever shares the friend's lane is the nearer danger;
    // otherwise it is the strongest enemy at hand.
    const auto* in_lane =
        mate ? strongest_where([&](const LivePlayer& enemy) { return shares_lane(question, *mate, enemy); }) : nullptr;
    return in_lane ? in_lane : strongest_of(enemies, match);
}

}

// The order of the tests decides between answers that could both fit, so a new case has to be
// placed with care: ganks, guarding, a friend's duel, a named ability, tanks, team fights, and
// then the table.
LiveAnswer approach(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const std::string_view wish = text_of(question.plan["wish"]);
    // A friend whom he names is always used. One is picked for him only when he wants to guard
    // somebody; otherwise there is none.
    const LivePlayer* mate = question.ally()   ? question.ally()
                             : wish == "guard" ? best_company(friends_of_player(match), match)
                                               : nullptr;
    const LivePlayer* enemy = enemy_meant(question, mate);
    if (!enemy) return come_back(question);
    // An enemy who is also the lane opponent is there anyway, so his whereabouts are no answer,
    // and the question goes on to the cases below.
    if (asks_about_ganks(question) && enemy != match.lane_opponent())
        return question.say(
            "strategy.ganks", fmt::arg("name", question.name_of(*enemy)),
            fmt::arg("place", answer_whereabouts(question.facts, player_id(*enemy), question.locale).conclusion));
    if (mate && wish == "guard") return guard(question, *enemy, *mate);
    if (mate && mate != match.me() && wish == "friend") return friend_against(question, *mate, *enemy);
    const std::string slot = ability_meant(question, *enemy);
    // Only for these wishes does a named ability take over. "dodge", for one, passes on to the
    // table because its helper looks up the ability itself. It stands before the tank test, so
    // killing a tank with a named ability is answered by the ability.
    if (!slot.empty() && one_of(wish, {"", "team", "kill", "survive"})) return against_ability(question, *enemy, slot);
    if (wish == "kill" && is_tank(*enemy)) return kill_tough(question, *enemy);
    // While lanes last these two wishes fall through to by_strength, as neither is in the table.
    // Afterwards the expected fight of both teams decides, and its outcome is part of the text
    // key, so each outcome needs its own sentence.
    if (one_of(wish, {"team", "kill"}) && !is_lane_phase(question)) {
        const ExpectedFight fight = fight_of_all(question.context, question.locale);
        return question.say(fmt::format("strategy.together.{}", fight.outcome()),
                            fmt::arg("name", question.name_of(*enemy)), fmt::arg("why", fight.why));
    }
    const auto* aim = std::ranges::find(aims, wish, &Aim::wish);
    return aim == std::end(aims) ? by_strength(question, *enemy) : aim->answer(question, *enemy);
}

// The enemy's dashes are weighed first: unknown, or no enemy named, gives general advice, and none
// means the player can get away. Only if the enemy has one does the player's own dash matter, and
// there unknown counts as none.
LiveAnswer escape(const ScoreQuestion& question) {
    const LivePlayer *enemy = question.enemy(), *me = question.match().me();
    if (!me) return question.say("score.unknown");
    const auto theirs = enemy ? champion_dashes(*enemy) : std::nullopt, own = champion_dashes(*me);
    return question.say(!theirs                    ? "enemy.escape.any"
                        : theirs->empty()          ? "advice.escape.yes"
                        : own.value_or("").empty() ? "advice.escape.no"
                                                   : "advice.escape.dash",
                        fmt::arg("name", enemy ? question.name_of(*enemy) : std::string()));
}

LiveAnswer lane_place(const ScoreQuestion& question) {
    const LivePlayer* enemy = question.named_or_opponent();
    // Without an opponent or after the laning phase there is no lane to stand in, so the question
    // becomes who of the allies should be in front.
    if (!enemy || !is_lane_phase(question)) {
        const Json plan = Json::object({{"wish", "front"}, {"side", "ally"}});
        return scores::strongest({question.context, question.facts, plan, question.locale});
    }
    LiveAnswer answer = about(question, "enemy.lane_place", *enemy);
    answer.situation = answer_whereabouts(question.facts, "", question.locale).conclusion;
    return answer;
}

LiveAnswer friend_place(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* mate = question.ally();
    LivePlayers others = players_of(match, match.own_team);
    // The friend is taken out, so the front found below is somebody else, possibly the player
    // himself.
    std::erase(others, mate);
    const LivePlayer* front = scores::toughest_of_team(at_hand(std::move(others), match));
    if (!mate || !front) return question.say("score.unknown");
    // He is sent to the front only if he stands there by nature and the other doesn't begin at
    // least as well. begins_better is also true for equals, so on a tie the other one stays in
    // front and the friend goes behind.
    return question.say(stands_in_front(*mate) && !begins_better(*front, *mate) ? "enemy.place.front"
                        : front == match.me()                                   ? "enemy.place.behind.you"
                                                                                : "enemy.place.behind",
                        fmt::arg("name", question.name_of(*mate)), fmt::arg("front", question.name_of(*front)));
}

LiveAnswer trade_lives(const ScoreQuestion& question) {
    const LivePlayer *enemy = question.enemy(), *me = question.match().me();
    if (!enemy || !me) return question.say("score.unknown");
    // Dying for him pays if he is the stronger of the two, which is seen by which pointer comes
    // back.
    return question.say(strongest_of({enemy, me}, question.match()) == enemy ? "enemy.lives.yes" : "enemy.lives.no",
                        fmt::arg("name", question.name_of(*enemy)),
                        fmt::arg("score", scores::why_strong(question, *enemy)));
}

LiveAnswer team_weakness(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // The same test serves the player's own team when the question is about that one.
    const Team theirs = question.is_about_own_team() ? match.own_team : other_team(match.own_team);
    std::vector<std::string> slow;
    bool has_front = false, has_engage = false;
    for (const LivePlayer& player : match.of(theirs)) {
        has_front |= is_tank(player);
        has_engage |= champion_can(player, "engage");
        // Leaves out those who stand in front, who aren't meant to run, and those whose dashes
        // aren't known.
        if (champion_dashes(player) == "" && !stands_in_front(player)) slow.push_back(question.name_of(player));
    }
    // Only one weakness is told: no tank first, then slow players behind the front, then nobody to
    // start a fight. A team with none of these gets the answer for unknown.
    return question.say(!has_front      ? "enemy.team.soft"
                        : !slow.empty() ? "enemy.team.slow"
                        : !has_engage   ? "enemy.team.waits"
                                        : "score.unknown",
                        fmt::arg("list", question.list(slow)));
}

}
