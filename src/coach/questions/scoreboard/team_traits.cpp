/*
 * Answers what champions are good for: the damage they deal, whether they dash, hold enemies or
 * take hits, and when in the match they are strong. The plan's wish, trait, stage and side,
 * together with the players named, pick the branch, and the branches are tried in order, from the
 * particular to the general. The code chooses text keys and fills in names and numbers; where a
 * needed fact isn't known, it mostly says so through score.unknown. Some branches hand on to
 * strongest or comparison by building a new question with the same context and facts but another
 * plan.
 */
#include "coach/questions/scoreboard/team_traits.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"

namespace tarnivel::coach::scores {

namespace {

// Goes through the team that the question is about, in the match's order. Callers also use the
// size of the result as a count, and an empty result as "nobody".
std::vector<std::string> names_of(const ScoreQuestion& question, auto belongs) {
    std::vector<std::string> names;
    for (const LivePlayer& player : question.match().of(question.team()))
        if (belongs(player)) names.push_back(question.name_of(player));
    return names;
}

// Unknown dashes count as none here. The "without" branch in traits does otherwise: it takes only
// those who are known to have none.
bool can_dash(const LivePlayer& player) { return !champion_dashes(player).value_or("").empty(); }

}

// Enemies whose resistance isn't known enter neither the sum nor the count: if only three are
// known, with 40, 60 and 80, the result is 60, whatever the other two have.
std::optional<double> their_resistance(const LiveMatch& match, DamageKind kind) {
    double sum = 0, count = 0;
    for (const LivePlayer& enemy : match.enemies())
        if (const auto resistance = resistance_of(match, enemy, kind)) {
            sum += *resistance;
            ++count;
        }
    // With nobody known this would be 0 / 0, so the caller gets no value and has to choose its own
    // default.
    return count > 0 ? std::optional(sum / count) : std::nullopt;
}

// A named player is answered alone. For a team, the wish "enough" judges the balance, and
// otherwise the two lists are told as they are.
LiveAnswer damage_kinds(const ScoreQuestion& question) {
    if (const LivePlayer* player = question.named()) {
        const DamageKind kind = damage_kind_of(*player);
        return question.say(kind == DamageKind::magic      ? "score.damage.magic"
                            : kind == DamageKind::physical ? "score.damage.physical"
                                                           : "score.unknown",
                            fmt::arg("name", question.name_of(*player)));
    }
    // A player whose kind is neither magic nor physical lands in neither list, so the two sizes
    // can add up to less than the team.
    const auto of_kind = [&](DamageKind kind) {
        return names_of(question, [&](const LivePlayer& player) { return damage_kind_of(player) == kind; });
    };
    const auto magic = of_kind(DamageKind::magic), physical = of_kind(DamageKind::physical);
    constexpr std::size_t too_many = 4;
    // Four of one kind are too many: 4 magic and 1 physical is mostly magic, 3 and 2 is mixed.
    // This wish is handled first, so even a team of one single kind gets the "mostly" text here.
    if (question.plan["wish"] == Json("enough"))
        return question.say(magic.size() >= too_many      ? "score.damage.mostly_magic"
                            : physical.size() >= too_many ? "score.damage.mostly_physical"
                                                          : "score.damage.mixed",
                            fmt::arg("magic", magic.size()), fmt::arg("magic_list", question.list(magic)),
                            fmt::arg("physical", physical.size()), fmt::arg("physical_list", question.list(physical)));
    // "All" is said only if the whole team is known to be of that kind. One player short of
    // team_size, with the other list empty, goes on to score.unknown, since the last one's kind is
    // open.
    if (std::max(magic.size(), physical.size()) == team_size)
        return question.say(magic.empty() ? "score.damage.all_physical" : "score.damage.all_magic");
    if (magic.empty() || physical.empty()) return question.say("score.unknown");
    return question.say("score.damage.both", fmt::arg("magic", magic.size()),
                        fmt::arg("magic_list", question.list(magic)), fmt::arg("physical", physical.size()),
                        fmt::arg("physical_list", question.list(physical)));
}

// Looks for one reason and stops at the first that holds: the resistance of the enemy he asks
// about, then his own lag in items, then the average resistance of the enemies.
LiveAnswer own_damage(const ScoreQuestion& question) {
    constexpr double much = 80;
    constexpr std::int64_t clearly_behind = 500;
    const LiveMatch& match = question.match();
    const LivePlayer* me = match.me();
    if (!me) return question.say("score.unknown");
    const auto own = items_worth(item_prices_of(match), *me), theirs = average_worth_of_enemies(match);
    // Positive if the enemies' items are worth more on average than his. If either worth is
    // unknown it stays 0, so that a gap in the facts is never told as being behind.
    const std::int64_t behind = own && theirs ? *theirs - *own : 0;
    const DamageKind kind = damage_kind_of(*me);
    // The resistance that works against his damage; every kind but magic is set against armor.
    const std::string name = question.text(kind == DamageKind::magic ? "score.magic_resist" : "score.armor");
    // "Why do I do so little to Rumble?"
    const LivePlayer* enemy = question.enemy();
    // The percent is the share of damage that the resistance takes away, r / (100 + r): 50 takes
    // 33 percent, 100 takes 50. If no enemy is named, or his resistance isn't known, the general
    // reasons below are tried instead.
    if (const auto his = enemy ? resistance_of(match, *enemy, kind) : std::nullopt)
        return question.say("score.own_damage.his", fmt::arg("name", question.name_of(*enemy)),
                            fmt::arg("amount", std::round(*his)), fmt::arg("resistance", name),
                            fmt::arg("percent", std::round(100 * *his / (100 + *his))));
    // Checked before the average resistance, so a player 500 or more behind hears about gold even
    // if the enemies also have much resistance.
    if (behind >= clearly_behind)
        return question.say("score.own_damage.behind", fmt::arg("gold", to_nearest(50, behind)));
    // If no enemy's resistance is known, 0 stands in, which leads to the "fine" text with 0
    // percent. At the limit of 80 the share taken away is 80 / 180, told as 44 percent.
    const double resistance = their_resistance(match, kind).value_or(0);
    return question.say(resistance >= much ? "score.own_damage.resisted" : "score.own_damage.fine",
                        fmt::arg("resistance", name), fmt::arg("amount", std::round(resistance)),
                        fmt::arg("percent", std::round(100 * resistance / (100 + resistance))));
}

namespace {

// The passive has no key letter that a player would know, so it gets a word; the other slots are
// told by their letter.
std::string ability_name(const ScoreQuestion& question, std::string_view slot) {
    return slot == "P" ? question.text("ability.passive") : std::string(slot);
}

// "W (root)", of the abilities that keep an enemy from acting
std::vector<std::string> holding_abilities(const ScoreQuestion& question, const LivePlayer& player) {
    std::vector<std::string> told;
    // Slots without a holding effect are skipped, so an empty result means that none is known. The
    // pattern depends on the locale (Chinese text takes full-width brackets), and fmt accepts a
    // pattern chosen at run time only through fmt::runtime.
    for (const char* slot : ability_slots)
        if (const std::string_view effect = champion_hold(player, slot); !effect.empty())
            told.push_back(fmt::format(fmt::runtime(question.locale == "en-US" ? "{} ({})" : "{}（{}）"),
                                       ability_name(question, slot), question.text(fmt::format("effect.{}", effect))));
    return told;
}

// How much he takes beside most players of this match
LiveAnswer toughness(const ScoreQuestion& question, const LivePlayer& player) {
    // The share is relative to this match, not a fixed amount of health: from 1.25 on he can tank,
    // from 0.9 up to there somewhat, below that not. Health is told in steps of 50, so 2340
    // becomes 2350.
    constexpr double unit = 50, clearly_softer = 0.9;
    const auto defenses = target_defenses(player);
    // The defenses are needed for the health in the text, so without them there is no answer, and
    // the dereference below relies on this check.
    if (!defenses) return question.say("score.unknown");
    const double share = relative_toughness(question.match(), player);
    return question.say(share >= clearly_tougher  ? "score.can.tank"
                        : share >= clearly_softer ? "score.can.tank.some"
                                                  : "score.cant.tank",
                        fmt::arg("name", question.called(player)),
                        fmt::arg("health", std::round(defenses->health / unit) * unit));
}

// "Does Xerath have a dash?"
LiveAnswer trait_of(const ScoreQuestion& question, const LivePlayer& player, std::string_view trait) {
    // Fills the arguments that the trait texts share. "have" is for the player himself, who is
    // recognized by address, so the player passed in must be the match's own object and not a
    // copy.
    const auto tell = [&](std::string_view key, const std::vector<std::string>& abilities = {}) {
        return question.say(key, fmt::arg("name", question.called(player)),
                            fmt::arg("has", &player == question.match().me() ? "have" : "has"),
                            fmt::arg("list", question.list(abilities)));
    };
    if (trait == "tank") return toughness(question, player);
    if (trait == "mobile") {
        const auto slots = champion_dashes(player);
        // No value means that the dashes aren't known; an empty one means that he is known to have
        // none. Only the latter may be told as "can't".
        if (!slots) return question.say("score.unknown");
        std::vector<std::string> abilities;
        // Each character is one slot: "QE" gives the two names Q and E.
        for (const char& slot : *slots) abilities.push_back(ability_name(question, {&slot, 1}));
        return tell(abilities.empty() ? "score.cant.mobile" : "score.can.mobile", abilities);
    }
    // Looked up only for the two traits that holding an enemy serves. For all others the list
    // stays empty, so the "somewhat" answer further down can be reached for peel alone.
    const auto abilities =
        one_of(trait, {"cc", "peel"}) ? holding_abilities(question, player) : std::vector<std::string>();
    // From the most exact to the least: abilities that can be named, then a champion known to have
    // crowd control without a known slot, then one known to have none. If neither is known,
    // nothing is claimed.
    if (trait == "cc")
        return tell(!abilities.empty()               ? "score.can.cc"
                    : champion_can(player, trait)    ? "score.can.cc.somehow"
                    : champion_cannot(player, trait) ? "score.cant.cc"
                                                     : "score.unknown",
                    abilities);
    // For peel the order matters: a champion listed for it gets the plain yes, one who only holds
    // enemies gets "somewhat" with those abilities.
    if (champion_can(player, trait)) return tell(fmt::format("score.can.{}", trait));
    if (!abilities.empty()) return tell("score.can.peel.somewhat", abilities);
    const auto helps = [&](const char* slot) { return is_for_friends(player, slot); };
    // Last chance for peel: somebody without any known holding ability still protects others if
    // one of his abilities is meant for friends.
    if (trait == "peel" && std::ranges::any_of(ability_slots, helps)) return tell("score.can.peel");
    return tell(fmt::format("score.cant.{}", trait));
}

}

namespace {

// "Whom does Rumble's ult go well with?": friends who hold enemies in place for it
LiveAnswer partners(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // The player whose ability it is: the ally he names, else himself. He is left out of the list
    // by address, as he can't be his own partner.
    const LivePlayer* whose = question.ally() ? question.ally() : match.me();
    std::vector<std::string> names;
    for (const LivePlayer& player : match.allies())
        if (&player != whose && !holding_abilities(question, player).empty())
            names.push_back(question.called_within(player));
    return question.say(names.empty() ? "score.partners.none" : "score.partners",
                        fmt::arg("list", question.list(names)));
}

}

// The order of the branches decides. Partners and a named player come before any look at the team,
// and the special wishes come before the plain list of who has the trait.
LiveAnswer traits(const ScoreQuestion& question) {
    const std::string_view trait = text_of(question.plan["trait"]);
    if (question.plan["wish"] == Json("partner")) return partners(question);
    if (const LivePlayer* player = question.named()) return trait_of(question, *player, trait);
    // Being a tank is judged by the match and not by the lineup tags, so this has to leave before
    // the tag is looked up.
    if (trait == "tank") {
        // The question's plan can't be changed, so a copy gets the new wish and goes into a new
        // question with the same context and facts.
        Json plan = question.plan;
        plan.set("wish", "tanks");
        return strongest({question.context, question.facts, plan, question.locale});
    }
    // A trait without a tag has no word to be told by, so the team's answer ends here.
    const Json& tag = champion_lineup_tags()[trait];
    if (tag.is_null()) return question.say("score.unknown");
    const std::string_view word = text_of(tag[question.locale == "en-US" ? "en" : "zh"]);
    auto names = names_of(question, [&](const LivePlayer& player) { return champion_can(player, trait); });
    // Who of those named should go in first: the toughest of those who can engage, or of all named
    // if none of them can. If that yields nobody, the wish is dropped and the usual answer
    // follows.
    if (const LivePlayers named = question.named_together(); question.plan["wish"] == Json("first")) {
        LivePlayers able = named;
        // This asks for "engage" whatever the trait of the question is, because going first is
        // what matters here.
        std::erase_if(able, [](const LivePlayer* player) { return !champion_can(*player, "engage"); });
        if (const LivePlayer* first = toughest_of_team(able.empty() ? named : able))
            return question.say("score.trait.first", fmt::arg("name", question.called(*first)));
    }
    if (trait == "mobile" && question.plan["wish"] == Json("without")) {
        // An optional equals "" only if it holds a value and that value is empty, so champions
        // with unknown dashes aren't listed as having none.
        names = names_of(question, [](const LivePlayer& player) { return champion_dashes(player) == ""; });
        return question.say(names.empty() ? question.of_side("score.dashes.all") : "score.dashes.without",
                            fmt::arg("list", question.list(names)));
    }
    // Counts abilities that hold enemies and tells about the one with the highest count. On a tie
    // max_element keeps the first in the list; a team without players goes on to the usual answer.
    if (trait == "cc" && question.plan["wish"] == Json("most")) {
        const LivePlayers players = players_of(question.match(), question.team());
        const auto most = std::ranges::max_element(
            players, {}, [&](const LivePlayer* player) { return holding_abilities(question, *player).size(); });
        if (most != players.end()) return trait_of(question, **most, trait);
    }
    // If nobody on the team is tagged as mobile, those with any known dash are named instead.
    if (trait == "mobile" && names.empty()) names = names_of(question, can_dash);
    // "Do we have enough?" is told by what they have.
    const auto others = std::ranges::count_if(question.match().of(other_team(question.team())),
                                              [&](const LivePlayer& player) { return champion_can(player, trait); });
    // The own side's names and the other side's count are both handed to the text, so "enough" can
    // be judged by comparison.
    if (!names.empty())
        return question.say(trait == "cc"       ? question.of_side("score.trait.cc")
                            : trait == "engage" ? "score.trait.starts"
                                                : "score.trait",
                            fmt::arg("trait", word), fmt::arg("list", question.list(names)),
                            fmt::arg("count", names.size()), fmt::arg("others", others));
    // Somebody has to begin.
    if (const LivePlayer* first = toughest(question); first && trait == "engage" && question.is_about_own_team())
        return question.say("score.trait.engage", fmt::arg("name", question.name_of(*first)));
    // "Nobody has it" is claimed only if the tag is marked as complete. Otherwise a champion may
    // just not be listed, and the answer is that it isn't known.
    return question.say(tag["complete"] == Json(true) ? question.of_side("score.trait.none") : "score.unknown",
                        fmt::arg("trait", word));
}

namespace {

// How they stand now, one of the player's team and one of the others
LiveAnswer present_comparison(const ScoreQuestion& question, const LivePlayer& one, const LivePlayer& other) {
    // The plan needs the own player under allyRef and the enemy under targetRef. If "one" is the
    // enemy, the two are swapped, so callers may pass them in either order, but they must be of
    // different teams.
    Json plan = Json::object({{"allyRef", player_id(one)}, {"targetRef", player_id(other)}});
    if (question.match().is_enemy(one)) std::swap(plan.member("allyRef"), plan.member("targetRef"));
    return comparison({question.context, question.facts, plan, question.locale});
}

// Puts the comparison's conclusion into a line about the present, to set it apart from the usual
// strength of the champions.
std::string present(const ScoreQuestion& question, const LivePlayer& one, const LivePlayer& other) {
    return native_text(question.locale, "answer.right_now",
                       fmt::arg("line", present_comparison(question, one, other).conclusion));
}

// The part of the match that he asks about
struct Stage {
    // Index for champion_usual_strength: 0 early, 1 mid, 2 late.
    int phase;
    std::string name;
};
// Without a stage in the plan, late is meant. Any text other than "early" and "mid" also gives
// phase 2, but its own word still goes into the text key.
Stage stage_of(const ScoreQuestion& question) {
    const std::string_view stage = question.plan["stage"].as_text().value_or("late");
    return {stage == "early" ? 0 : stage == "mid" ? 1 : 2, question.text(fmt::format("stage.{}", stage))};
}

// "Who scales better, me or Nilah?"
LiveAnswer strength_of_two(const ScoreQuestion& question, const LivePlayer& first, const LivePlayer& second) {
    // If the player himself comes second, the two change places, as the "you" texts speak from the
    // side of "one". "Nilah or me?" is thus answered like "me or Nilah?", with the lead counted
    // from him.
    const bool is_turned = &second == question.match().me();
    const LivePlayer &one = is_turned ? second : first, &other = is_turned ? first : second;
    const Stage stage = stage_of(question);
    const auto strength = champion_usual_strength(one, stage.phase),
               his_strength = champion_usual_strength(other, stage.phase);
    if (!strength || !his_strength) return question.say("score.unknown");
    // Only the sign is told, not the size: 1 against -1 gives 2 and 1 against 0 gives 1, and both
    // are "ahead".
    const int lead = *strength - *his_strength;
    LiveAnswer answer = question.say(fmt::format("score.stage.{}.{}", &one == question.match().me() ? "you" : "he",
                                                 lead > 0   ? "ahead"
                                                 : lead < 0 ? "behind"
                                                            : "even"),
                                     fmt::arg("one", question.name_of(one)), fmt::arg("name", question.name_of(other)),
                                     fmt::arg("when", stage.name));
    // The comparison takes one player of each team, so two teammates get only their usual
    // strength.
    if (one.team != other.team) answer.situation = present(question, one, other);
    return answer;
}

// Tells his strength by its sign alone, and adds how he stands now against the enemy in the same
// role.
LiveAnswer strength_of(const ScoreQuestion& question, const LivePlayer& player) {
    const Stage stage = stage_of(question);
    const auto strength = champion_usual_strength(player, stage.phase);
    if (!strength) return question.say("score.unknown");
    LiveAnswer answer =
        question.say(*strength > 0   ? "score.stage.strong"
                     : *strength < 0 ? "score.stage.weak"
                                     : "score.stage.usual",
                     fmt::arg("name", question.called(player)),
                     fmt::arg("is", &player == question.match().me() ? "are" : "is"), fmt::arg("when", stage.name));
    // Null if nobody is found in that role; the answer then goes without a line on the present.
    const LivePlayer* opponent = question.match().in_role(other_team(player.team), player.role);
    if (opponent) answer.situation = present(question, player, *opponent);
    return answer;
}

}

// The team is a parameter of its own, because scaling asks for both teams whatever side the
// question is about.
std::vector<std::string> strong_late(const ScoreQuestion& question, Team team) {
    std::vector<std::string> names;
    for (const LivePlayer& player : question.match().of(team))
        if (champion_late_strength(player) == 1) names.push_back(question.name_of(player));
    return names;
}

namespace {

// "Who of them is a problem late?"
LiveAnswer who_is_strong_late(const ScoreQuestion& question) {
    // The opposite question, who gets weaker late, is answered by a strength of -1 and never by
    // the list of strong ones.
    if (question.plan["wish"] == Json("who_fades")) {
        const auto weak = names_of(question, [](const LivePlayer& one) { return champion_late_strength(one) == -1; });
        // "s" is the ending of the English verb: one name takes it, several names and none don't.
        return question.say(weak.empty() ? question.of_side("score.late.steady") : "score.late.fades",
                            fmt::arg("list", question.list(weak)), fmt::arg("s", weak.size() == 1 ? "s" : ""));
    }
    const auto names = strong_late(question, question.team());
    if (!names.empty())
        return question.say(question.of_side("score.late.who"), fmt::arg("list", question.list(names)),
                            fmt::arg("s", names.size() == 1 ? "s" : ""));
    // The new plan carries nothing but the side, so that the wish of this question doesn't steer
    // strongest. Its conclusion becomes the second part of the answer when nobody stands out late.
    const Json plan = Json::object({{"side", question.plan["side"]}});
    return answer_with_second(question.say(question.of_side("score.late.nobody")),
                              strongest({question.context, question.facts, plan, question.locale}).conclusion);
}

}

// From the particular to the general: two players, one player, who of a team, and at last team
// against team.
LiveAnswer scaling(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // Of more than two named together, only the first two are compared.
    if (const auto named = question.named_together(); named.size() > 1)
        return strength_of_two(question, *named[0], *named[1]);
    if (question.enemy() && question.ally()) return strength_of_two(question, *question.ally(), *question.enemy());
    if (const LivePlayer* player = question.named()) return strength_of(question, *player);
    // Asking "who" makes sense only for one team, so a plan without a side goes on to the
    // comparison of both.
    if (one_of(question.plan["wish"], {"who", "who_fades"}) && question.plan["side"].is_text())
        return who_is_strong_late(question);
    const LiveAnswer now = lead(question);
    const auto ours = strong_late(question, match.own_team), theirs = strong_late(question, other_team(match.own_team));
    // With the same number on both sides neither team is favored. If that number is zero, the
    // answer leans on how the teams stand now.
    if (ours.size() == theirs.size())
        return ours.empty() ? question.say("score.late.unknown", fmt::arg("now", now.conclusion))
                            : question.say("score.late.both", fmt::arg("ours", question.list(ours)),
                                           fmt::arg("theirs", question.list(theirs)));
    // Only the number of strong champions counts: 2 against 1 is ours. The longer list is the one
    // told, so the verb ending goes by its size.
    const bool is_ours = ours.size() > theirs.size();
    LiveAnswer answer = question.say(is_ours ? "score.late.ours" : "score.late.theirs",
                                     fmt::arg("list", question.list(is_ours ? ours : theirs)),
                                     fmt::arg("s", std::max(ours.size(), theirs.size()) == 1 ? "s" : ""));
    // 1 speaks for the player's own team and -1 for the others; holds_for_subject sets that
    // against whom the question is about.
    answer.affirms = question.holds_for_subject(is_ours ? 1 : -1);
    answer.situation = now.conclusion;
    return answer;
}

}
