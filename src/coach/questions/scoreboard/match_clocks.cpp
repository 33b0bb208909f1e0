/*
 * Works out how long things in the running match take, last or are still away, and words the
 * result. Each answer gets a ScoreQuestion, derives seconds from the live match and its game time,
 * and hands them with a text key to question.say; a second sentence or the answer's `situation`
 * carries what else belongs to it. The two answers about death lean on one helper and on each
 * other: own_respawn adds the length of a death for a living player, death_length adds the running
 * respawn for a dead one. Nothing is stored here between questions.
 */
#include "coach/questions/scoreboard/match_clocks.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/respawn.hpp"
#include "coach/facts/objective_buffs.hpp"
#include "coach/facts/skills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/pushes/fallen_inhibitors.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"

namespace tarnivel::coach::scores {

namespace {

std::string time_in(const ScoreQuestion& question, double seconds) { return timing_phrase(seconds, question.locale); }

// The ability that he names, by its key or by what it does; empty for none. Of passives no times are known.
std::string_view slot_asked_about(const ScoreQuestion& question, const LivePlayer& player) {
    // An effect goes before a slot. The key that an effect belongs to depends on the champion, so
    // the same question can give another slot for each player, and an empty one for a player
    // without such an ability.
    const std::string_view effect = text_of(question.plan["effect"]),
                           slot = effect.empty() ? text_of(question.plan["slot"]) : ability_that(player, effect);
    return slot == "P" ? std::string_view() : slot;
}

// "How long is the hook down?" is about whoever has one.
const LivePlayer* whose_ability(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    if (question.named()) return question.named();
    // Without an effect the question is about the player himself, who may be null. With one it is
    // still his if his champion has such an ability; only then are the others searched.
    if (!question.plan["effect"].is_text() || (me && !slot_asked_about(question, *me).empty())) return me;
    const LivePlayer* found = nullptr;
    for (const LivePlayer& player : question.match().players) {
        if (slot_asked_about(question, player).empty()) continue;
        // Two champions with such an ability leave open who is meant, so nobody is returned and
        // cooldown answers that it doesn't know.
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

}

LiveAnswer clock(const ScoreQuestion& question) {
    return question.say("score.clock", fmt::arg("clock", format_game_clock(question.context.game_time)));
}

LiveAnswer surrender(const ScoreQuestion& question) {
    constexpr double from = 900;
    // At 840 seconds 60 are left; at exactly 900 nothing is left and the answer is already yes.
    const double left = from - question.context.game_time;
    if (left > 0) return question.say("score.surrender.not_yet", fmt::arg("time", time_in(question, left)));
    constexpr std::int64_t clearly_ahead = 1000;  // then nobody should hear a mere yes
    LiveAnswer answer =
        question.say(team_gold_lead(question.match()) > clearly_ahead ? "score.surrender.ahead" : "score.surrender");
    answer.situation = lead(question).conclusion;
    return answer;
}

LiveAnswer plates(const ScoreQuestion& question) {
    const double left = laning_ends - question.context.game_time;
    // That the plates are gone is settled before the wish is looked at, so a count is told only
    // while laning lasts.
    LiveAnswer answer = question.say(left <= 0                                ? "score.plates.gone"
                                     : question.plan["wish"] == Json("count") ? "score.plates.count"
                                                                              : "score.plates",
                                     fmt::arg("time", time_in(question, left)));
    answer.affirms = left > 0;
    return answer;
}

LiveAnswer cannon(const ScoreQuestion& question) {
    constexpr double soon = 240;  // two of them come within it
    const double now = question.context.game_time;
    const auto shift = minion_wave_anchor_shift(question.match());
    std::vector<MinionWave> coming;
    // Only waves that are still to spawn count. A missing shift is taken as 0 for the schedule,
    // which is enough to tell the distance between two waves, but not when they come.
    for (const MinionWave& wave : minion_wave_schedule(shift.value_or(0), now + soon))
        if (wave.has_cannon && wave.spawns_at > now) coming.push_back(wave);
    // Both waves are needed: the first gives the wait, and the difference of their indexes picks
    // the text. Waves 4 and 7 would give "score.cannon.each.3".
    if (coming.size() < 2) return question.say("score.unknown");
    const auto often = question.text(fmt::format("score.cannon.each.{}", coming[1].index - coming[0].index));
    // Where the first wave came at another time than usual, only how often they come holds.
    if (!shift) return question.say("score.cannon.often", fmt::arg("waves", often));
    return answer_with_second(
        question.say("score.cannon", fmt::arg("time", time_in(question, coming[0].spawns_at - now))),
        question.text("score.cannon.often", fmt::arg("waves", often)));
}

namespace {

std::optional<double> own_death_seconds(const ScoreQuestion& question) {
    constexpr std::uint64_t ranked = 420;  // others have the same times
    const LiveMatch& match = question.match();
    // The formula needs the player and the patch, as the result is empty without either. The level
    // and the game time go into it, so the length holds for a death at this moment and not for a
    // later one.
    const auto patch = played_patch(match);
    return match.me() && patch
               ? respawn_formula_seconds({match.me()->level.value_or(0), question.context.game_time}, *patch, ranked)
               : std::nullopt;
}

LiveAnswer tell_death_length(const ScoreQuestion& question, double seconds) {
    return question.say("score.death_length", fmt::arg("level", *question.match().me()->level),
                        fmt::arg("time", time_in(question, seconds)));
}

}

LiveAnswer own_respawn(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    if (const LivePlayer* other = question.named(); other && other != me)
        return answer_respawn(question.facts, player_id(*other), question.locale);
    // A living player hears of his lane opponent's respawn only with the wish "anybody" and while
    // that opponent is dead. Otherwise he hears that he is alive, with the length of a death now
    // if it can be computed. This block returns in each case, so `me` isn't null after it.
    if (!me || me->dead != true) {
        const LivePlayer* opponent = question.match().lane_opponent();
        const bool means_opponent = question.plan["wish"] == Json("anybody") && opponent && opponent->dead == true;
        if (!means_opponent) {
            const auto seconds = own_death_seconds(question);
            LiveAnswer alive = question.say("score.respawn.alive");
            return seconds ? answer_with_second(alive, tell_death_length(question, *seconds).conclusion) : alive;
        }
        return answer_respawn(question.facts, player_id(*opponent), question.locale);
    }
    return question.say("score.respawn", fmt::arg("time", time_in(question, me->respawns_in.value_or(0))));
}

LiveAnswer inhibitors(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto down = [&](bool is_own) {
        return fallen_inhibitors(match, is_own ? match.own_team : other_team(match.own_team),
                                 question.context.game_time);
    };
    // "Their super minions" come for the player's own inhibitor.
    const bool says_whose = question.plan["side"].is_text(), asks_for_waves = question.plan["wish"] == Json("supers");
    // A side is turned round when he asks for waves. "Their super minions" has is_about_own_team
    // false and asks_for_waves true; these differ, so his own inhibitors are read. "Their
    // inhibitor" has both false, so the enemies' are read. Without a side the search begins with
    // the enemies'.
    bool is_own = says_whose && question.is_about_own_team() != asks_for_waves;
    auto fallen = down(is_own);
    // Who doesn't say whose it is means the one that is down.
    if (fallen.empty() && !says_whose) fallen = down(is_own = true);
    if (fallen.empty()) {
        const std::string none = asks_for_waves ? "score.supers.none" : "score.inhibitors.none";
        // If the other side has an inhibitor down, a plain "none" would be wrong for the match as
        // a whole, so the text is then limited to the side that was asked about.
        return question.say(down(!is_own).empty() ? none : question.of_side(none));
    }
    std::vector<std::string> told;
    for (const auto& [lane, back_in] : fallen)
        told.push_back(question.text("known.dead.entry",
                                     fmt::arg("name", ascii_lower(lane_phrase(lane, question.locale))),
                                     fmt::arg("time", time_in(question, back_in))));
    // The texts for waves are the other way round than those for inhibitors: his own fallen
    // inhibitor brings the enemies' waves.
    return question.say(asks_for_waves ? (is_own ? "score.supers.theirs" : "score.supers.ours")
                        : is_own       ? "score.inhibitors.ours"
                                       : "score.inhibitors.theirs",
                        fmt::arg("list", question.list(told)));
}

LiveAnswer death_length(const ScoreQuestion& question) {
    const auto seconds = own_death_seconds(question);
    // own_respawn can't come back here, so falling back on it ends. For a living player it
    // computes the same empty length again and tells only that he is alive.
    if (!seconds) return own_respawn(question);
    LiveAnswer answer = tell_death_length(question, *seconds);
    if (question.match().own_dead() == true) answer.situation = own_respawn(question).conclusion;
    return answer;
}

namespace {

// Of a team and a monster, where he says which; and only while somebody lives who carries it
std::optional<LiveAnswer> running_buff(const ScoreQuestion& question, const OfficialBuffState& state, FightSide side) {
    const LiveMatch& match = question.match();
    const double now = question.context.game_time;
    const Json& monster = question.plan["objective"];
    const LivePlayers players =
        players_of(match, side == FightSide::ally ? match.own_team : other_team(match.own_team));
    // The first buff that fits wins. Any other word than baron or elder leaves the monster open,
    // so both can match. A buff whose time still runs is passed over once its holders are counted
    // as 0.
    for (const auto& buff : state.of(side).buffs)
        if (buff.end > now && (!one_of(monster, {"baron", "elder"}) || monster == Json(buff.name)) &&
            count_buff_holders(state, side, players, now).of(buff.name) != 0)
            return question.say(side == FightSide::ally ? "score.buff.ours" : "score.buff.theirs",
                                fmt::arg("monster", monster_phrase(buff.name, question.locale)),
                                fmt::arg("time", time_in(question, buff.end - now)));
    return {};
}

}

LiveAnswer buffs(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto state = collect_official_buff_state(match, match.own_team, question.context.game_time);
    const std::string_view monster = text_of(question.plan["objective"]), side = text_of(question.plan["side"]);
    const bool is_known = one_of(monster, {"baron", "elder"});
    if (monster == "camp") return question.say("score.buff.length.camp");
    std::optional<LiveAnswer> running;
    // The own team is looked at first, so without a side its buff is told even if the enemies have
    // one running, too. A given side leaves out the other.
    for (const FightSide one : {FightSide::ally, FightSide::enemy})
        if (state && !running && (side.empty() || side == side_word(one)))
            running = running_buff(question, *state, one);
    // Asked how long such a buff lasts in general, he gets that length; one that runs now is only
    // added as the situation.
    if (is_known && question.plan["wish"] == Json("length")) {
        LiveAnswer answer = question.say(fmt::format("score.buff.length.{}", monster));
        if (running) answer.situation = running->conclusion;
        return answer;
    }
    if (running) return *std::move(running);
    if (!is_known) return question.say("score.buff.none");
    const std::string whose = side.empty() ? "nobody" : question.is_about_own_team() ? "ours" : "theirs";
    return answer_with_second(question.say(fmt::format("score.buff.none.{}", whose),
                                           fmt::arg("monster", monster_phrase(monster, question.locale))),
                              question.text(fmt::format("score.buff.length.{}", monster)));
}

LiveAnswer cooldown(const ScoreQuestion& question) {
    constexpr std::uint64_t ultimate = 6;
    const std::string_view asked = text_of(question.plan["spell"]);
    if (const auto seconds = summoner_spell_cooldown(asked)) {
        // Haste shortens a cooldown to 100 / (100 + haste) of it: a haste of 100 would turn 300
        // seconds into 150. On maps other than the abyss it is 0 here and the seconds stay as they
        // are.
        const double haste = question.match().map == GameMap::abyss ? abyss_spell_haste : 0;
        const LivePlayer* me = question.match().me();
        const bool has_none = !question.named() && me && me->has_spell(summoner_spell_named(asked)) == false;
        return question.say(has_none ? "score.cooldown.not_taken" : "score.cooldown.spell",
                            fmt::arg("spell", summoner_spell_label(asked, question.locale == "en-US").value_or(asked)),
                            fmt::arg("time", time_in(question, *seconds * 100 / (100 + haste))));
    }
    const LivePlayer* player = whose_ability(question);
    if (!player) return question.say("score.cooldown.unknown");
    const std::string champion = question.name_of(*player);
    // fmt::arg keeps a reference, so the name must be a variable that lives as long as the
    // argument is used; a temporary from name_of would be gone after this line.
    const auto name = fmt::arg("name", champion);
    const std::string_view slot = slot_asked_about(question, *player);
    const bool has_three_ranks = skills_of_champion(player->champion)["spells"][3]["baseCooldown"].size() == 3;
    // Only an ultimate with three ranks is taken to need level 6. A missing level counts as 6 and
    // passes, so the level is there whenever it is told.
    if (slot == "R" && has_three_ranks && player->level.value_or(ultimate) < ultimate)
        return question.say("score.cooldown.none", name, fmt::arg("level", *player->level));

    const Json estimate = estimate_skill_cooldowns(*player, question.match(), true);
    // For somebody else a single figure for R, where there is one, replaces both ends of the
    // estimated range. The ends are then equal and the time is told as one number.
    const auto by_level = player == question.match().me() ? std::nullopt : ultimate_cooldown(*player, estimate);
    std::string all;
    for (const Json& entry : estimate["entries"].items()) {
        const Json& range = entry["estimatedAfterUseSecondsRange"];
        const bool is_told = text_of(entry["slot"]) == "R" && by_level;
        const auto least = is_told ? by_level : range[0].as_f64(), most = is_told ? by_level : range[1].as_f64();
        // An entry without both ends is neither told nor listed. If it was the slot asked for, the
        // loop runs out and the answer is that it isn't known.
        if (!least || !most) continue;
        const std::string time = *least == *most ? fmt::format("{:.0f}", *most)
                                                 : question.text("score.range", fmt::arg("least", rounded_i64(*least)),
                                                                 fmt::arg("most", rounded_i64(*most)));
        // Nobody sees when it was used, so the time alone would sound like what is left of it.
        if (text_of(entry["slot"]) == slot)
            return question.say(player == question.match().me() ? "score.cooldown.own" : "score.cooldown", name,
                                fmt::arg("slot", slot), fmt::arg("time", time));
        all += fmt::format("{}{} {}", all.empty() ? "" : ", ", text_of(entry["slot"]), time);
    }
    // "The black shield" is somebody else's.
    const bool is_his = question.named() || !question.plan["effect"].is_text();
    const bool is_another = question.plan["effect"].is_text() || question.plan["slot"] == Json("P");
    // The whole list is for questions without a usable slot. If an effect was named without a
    // player, the list would belong to somebody who may not be meant, so that stays unknown.
    return slot.empty() && !all.empty() && is_his
               ? question.say(is_another                               ? "score.cooldown.others"
                              : question.plan["wish"] == Json("ready") ? "score.cooldown.all.ready"
                                                                       : "score.cooldown.all",
                              name, fmt::arg("list", all))
               : question.say("score.cooldown.unknown");
}

}
