/*
 * Answers questions that the match's facts settle directly: who has Flash, where somebody is, who
 * is dead and when he returns, and which task comes next. The answers on players look them up in
 * the facts, choose a stance and a text, and leave the rest to plain_answer(). The answer on
 * respawns builds on the one on whereabouts, and both answers on Flash rely on flash_down_for(),
 * so a timer is read the same way for one enemy as for all.
 */
#include "coach/questions/known_answers.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/roles.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/match_facts.hpp"

namespace tarnivel::coach {

namespace {

// Returned by reference for a player who isn't found; callers test it with is_null().
const Json nobody;

const Json& player_named(const Json& facts, std::string_view id) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find(players, id, [](const Json& player) { return text_of(player["id"]); });
    return found == players.end() ? nobody : *found;
}

// Takes the first enemy listed who plays jungle, even if there are two.
const Json& enemy_jungler(const Json& facts) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find_if(
        players, [](const Json& player) { return player["side"].as_text() == "enemy" && plays_jungle(player); });
    return found == players.end() ? nobody : *found;
}

// Without a known champion he is named by his role, so that an answer always has something to call
// him.
std::string name_of(const Json& player, std::string_view locale) {
    if (auto champion = champion_in(player, locale)) return *std::move(champion);
    const std::string_view role = match_role_label(match_role_named(text_of(player["role"])));
    return native_text(locale, "known.their", fmt::arg("role", role_words(role, locale)));
}

// As the game lists him: facts name only what he took, not which spell is Flash in every language.
std::optional<bool> took_flash(const CoachLiveContext& context, std::string_view id) {
    const LivePlayer* player = player_with_id(context.match(), id);
    // None where the match doesn't list him, which callers must keep apart from a plain no.
    return player ? player->has_spell(SummonerSpell::flash) : std::nullopt;
}

// Of those whom he names, or of all enemies
LiveAnswer tell_all_flashes(const CoachLiveContext& context, const Json& facts, const Json& named,
                            std::string_view locale, std::uint64_t now_ms) {
    // Allies are left out even when they are named.
    const auto is_asked = [&](const Json& player) {
        return player["side"].as_text() == "enemy" &&
               (named.empty() || std::ranges::find(named.items(), player["id"]) != named.items().end());
    };
    std::vector<std::string> down;
    // Only enemies with a running timer are listed; the others are passed over without a claim
    // that their Flash is ready.
    for (const Json& player : facts["players"].items())
        if (const auto left = is_asked(player) ? flash_down_for(context, player, now_ms) : std::nullopt)
            down.push_back(native_text(locale, "known.flash.entry", fmt::arg("name", name_of(player, locale)),
                                       fmt::arg("time", timing_phrase(*left, locale))));
    // An empty list means that nothing is known, not that everyone has Flash, hence the stance.
    if (down.empty())
        return plain_answer("flash_state", "unknown", std::string(native_text(locale, "known.flash.none")), locale);
    const std::string list = join(down, native_text(locale, "known.flash.between"));
    return plain_answer("flash_state", "down", native_text(locale, "known.flash.list", fmt::arg("list", list)), locale);
}

}

std::optional<double> flash_down_for(const CoachLiveContext& context, const Json& player, std::uint64_t now_ms) {
    const auto champion = champion_id_by_name(text_of(player["token"]));
    for (const Json& timer : context.flash_timers["timers"].items()) {
        const auto of = champion_id_by_name(text_of(timer["champion"]));
        // Champions are compared when both names are recognised; if either isn't, the role
        // decides.
        const bool is_his = of && champion
                                ? of == champion
                                : match_role_named(text_of(timer["role"])) == match_role_named(text_of(player["role"]));
        const std::uint64_t left_ms = ms_since(now_ms, timer["expiresAtMs"].as_u64().value_or(0));
        const auto at = timer["expiresAtGameTime"].as_f64();
        // The expiry in game time is preferred to the one by the clock: a timer ending at 900
        // leaves 60 seconds at game time 840.
        const double left = at ? *at - context.game_time : static_cast<double>(left_ms) / 1000;
        // A timer that has run out doesn't end the search, as a later entry for the same player
        // may still be running.
        if (is_his && left > 0) return left;
    }
    return {};
}

LiveAnswer answer_flash(const CoachLiveContext& context, const Json& facts, const Json& plan, std::string_view locale,
                        std::uint64_t now_ms) {
    const std::string_view target = text_of(plan["targetRef"]);
    const Json &player = player_named(facts, target), &named = plan["players"];
    // A list of players goes before a single target, and a target who isn't in the facts also
    // leads to the list.
    if (player.is_null() || !named.empty()) return tell_all_flashes(context, facts, named, locale, now_ms);
    const std::string name = name_of(player, locale);
    const auto say = [&](std::string_view stance, std::string_view key) {
        return plain_answer("flash_state", stance, native_text(locale, key, fmt::arg("name", name)), locale);
    };
    // Compares with false on purpose: not knowing his spells must not be told as his not having
    // taken Flash.
    if (took_flash(context, target) == false) return say("none", "known.flash.not_taken");
    const auto left = flash_down_for(context, player, now_ms);
    // Tests whether the optional holds a value. False has already been answered above, so a value
    // here means that he did take it.
    if (!left) return say("unknown", took_flash(context, target) ? "known.flash.unseen.taken" : "known.flash.unseen");
    return plain_answer(
        "flash_state", "down",
        native_text(locale, "known.flash.down", fmt::arg("name", name), fmt::arg("time", timing_phrase(*left, locale))),
        locale);
}

LiveAnswer answer_whereabouts(const Json& facts, std::string_view target, std::string_view locale) {
    // Without a target the question is about the enemy jungler.
    const Json& player = target.empty() ? enemy_jungler(facts) : player_named(facts, target);
    if (player.is_null())
        return plain_answer("whereabouts", "unknown", std::string(native_text(locale, "known.place.nobody")), locale);
    const std::string name = name_of(player, locale);
    // Each text gets name, time and region; the defaults fill in for those that have no use for a
    // time or a place.
    const auto say = [&](std::string_view stance, std::string_view key, double seconds = 0,
                         std::string_view region = {}) {
        return plain_answer(
            "whereabouts", stance,
            native_text(locale, key, fmt::arg("name", name), fmt::arg("time", timing_phrase(seconds, locale)),
                        fmt::arg("region", region_in(region, locale))),
            locale);
    };
    // Death is checked before sightings, so that a place from before it isn't told as where he is.
    if (player["dead"].as_bool() == true) {
        const auto respawn = player["respawnSec"].as_f64();
        // Less than a second, or an unknown time, is told without a number.
        return respawn && *respawn >= 1 ? say("dead", "known.place.dead_for", *respawn)
                                        : say("dead", "known.place.dead");
    }
    const Json& seen = latest_sighting(player);
    if (seen.is_null()) {
        // Without a sighting, the time since he revived is the next best thing to tell.
        const auto revived = player["revivedSec"].as_f64();
        return revived ? say("unseen", "known.place.revived", *revived) : say("unseen", "known.place.unseen");
    }
    const std::string_view region = text_of(seen["region"]);
    const double age = seen["ageSec"].as_f64().value_or(0);
    // The age is told only for a past sighting; a current observation is told as where he is now.
    return player["observed"].is_object() ? say("seen", "known.place.now", 0, region)
                                          : say("seen", "known.place.last", age, region);
}

LiveAnswer answer_respawn(const Json& facts, std::string_view target, std::string_view locale) {
    LiveAnswer place = answer_whereabouts(facts, target, locale);
    // Must choose the player by the same rule as answer_whereabouts(), or the two answers would
    // speak of different people.
    const Json& player = target.empty() ? enemy_jungler(facts) : player_named(facts, target);
    // For somebody unknown or dead the answer on whereabouts already says what was asked.
    if (player.is_null() || place.stance == "dead") return place;
    LiveAnswer answer = plain_answer(
        "whereabouts", "alive", native_text(locale, "known.alive", fmt::arg("name", name_of(player, locale))), locale);
    // Where he is becomes the background to the answer that he is alive.
    answer.situation = place.conclusion;
    return answer;
}

LiveAnswer answer_dead(const Json& facts, std::string_view side, bool asks_who_lives, std::string_view locale) {
    constexpr std::size_t all = 5;
    std::vector<std::pair<double, std::string>> dead;
    // An unknown respawn time counts as 0 and is thus sorted to the front.
    for (const Json& player : facts["players"].items())
        if (player["side"].as_text() == side && player["dead"].as_bool() == true)
            dead.emplace_back(player["respawnSec"].as_f64().value_or(0), name_of(player, locale));
    // Sorts by respawn time and then by name, so the first to return is named first.
    std::ranges::sort(dead);
    const std::string_view whose = side == "ally" ? "known.dead.ours" : "known.dead.theirs";
    const auto say = [&](std::string_view key, const auto&... parts) {
        return plain_answer("whereabouts", dead.empty() ? "alive" : "dead",
                            std::string(native_text(locale, key, parts...)), locale);
    };
    if (dead.empty()) return say(fmt::format("{}.none", whose));
    // With all five enemies dead one time is enough: that of the first to return, which relies on
    // the sorting above.
    if (dead.size() == all && side == "enemy")
        return say("known.dead.theirs.all", fmt::arg("time", timing_phrase(dead.front().first, locale)));
    std::vector<std::string> names;
    for (const auto& [seconds, name] : dead)
        names.push_back(native_text(locale, "known.dead.entry", fmt::arg("name", name),
                                    fmt::arg("time", timing_phrase(seconds, locale))));
    // With two dead the text gets 3 alive, a count of 2 and "are"; with one dead, 4 alive and
    // "is". The question's wording only changes which text is used, not the numbers.
    return say(asks_who_lives ? fmt::format("{}.alive", whose) : std::string(whose),
               fmt::arg("alive", all - dead.size()), fmt::arg("count", dead.size()),
               fmt::arg("are", dead.size() == 1 ? "is" : "are"),
               fmt::arg("list", join(names, native_text(locale, "known.flash.between"))));
}

std::optional<LiveAnswer> answer_next_task(const Json& quest_state, std::string_view locale) {
    // A task that can't be found ends up with an empty name, and so gives no answer.
    const Json& task = quest_state["tasksById"][text_of(quest_state["selectedTaskId"])];
    const std::string_view name = trim(text_of(task["name"]));
    if (name.empty()) return {};
    LiveAnswer answer =
        plain_answer("team_plan", "task", native_text(locale, "known.task", fmt::arg("task", name)), locale);
    // Only the first of the reasons is passed on.
    answer.situation = trim(text_of(task["generatedReason"][0]));
    return answer;
}

}
