/*
 * Works out what a moment was about and how much it matters, and writes that onto the scenes. A
 * moment is tied to an anchor, the closest fitting event, unless the caller names one. Facts are
 * gathered from the anchor, the marked kind, the other events and the gold and win trends; they
 * pick one category, from which the title and the base of the score follow. The anchor may be
 * null, and then the kind and the trends still carry the result. Once all scenes have metadata,
 * deaths in the same area are linked.
 */
#include "commands/postgame/scenes/scene_metadata.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view monster_kill = "ELITE_MONSTER_KILL";
constexpr double shutdown_bounty = 500;

double number_of(const Json& value) { return value.as_f64().value_or(0); }
bool is_event(const Json& event, std::string_view type) { return event["type"].as_text() == type; }

// Nobody has the empty slot.
bool has_slot(const Json& value, std::string_view slot) { return !slot.empty() && value.as_text() == slot; }

bool is_same_area_death(const Json& a, const Json& b, std::string_view focus_slot) {
    // The gap in time keeps a death from being matched with itself or with a second mark of it.
    // Deaths at 300 and 330 seconds count when their places are at most 1000 apart; if a place
    // isn't known, they don't.
    constexpr double apart_seconds = 20, same_area = 1000;
    return has_slot(a["victim_slot"], focus_slot) && has_slot(b["victim_slot"], focus_slot) &&
           std::abs(event_time(a) - event_time(b)) >= apart_seconds && are_within(a, b, same_area);
}

// How the match turned around a moment
struct TrendSwing {
    bool hit = false;
    // Signed: above zero when the series rose. It is filled in even when the change stays below
    // the threshold, so hit has to be asked first.
    double change = 0;
};
TrendSwing trend_swing(std::span<const Json> series, double time, std::string_view key, double threshold) {
    constexpr double longest_step = 90;
    TrendSwing swing;
    for (std::size_t i = 1; i < series.size(); ++i) {
        const double from = event_time(series[i - 1]), to = event_time(series[i]);
        // The moment has to lie within the step, ends included. Steps that don't go forward or
        // last longer than 90 seconds are passed over, since their change says little about one
        // moment.
        if (from >= to || to - from > longest_step || time < from || time > to) continue;
        const double change = number_of(series[i][key]) - number_of(series[i - 1][key]);
        // A moment on a point shared by two steps sees both. The bigger change wins, and the later
        // one if they are equal. Going from 200 at 600 seconds to -1500 at 660 is a change of
        // -1700, which reaches the threshold of 1500 used for gold.
        if (std::abs(change) >= std::abs(swing.change)) swing = {std::abs(change) >= threshold, change};
    }
    return swing;
}

const Json& closest_event(const SceneContext& context, double time, auto fits) {
    constexpr double reach = 3;
    // One lasting null value, so that a valid reference can be returned even when nothing fits.
    static const Json none{};
    const Json* closest = &none;
    double distance = reach;
    for (const Json& event : context.events) {
        const double away = std::abs(event_time(event) - time);
        // Of two events equally far away the first in the list stays. The caller's test runs last,
        // only on an event that would become the closest.
        if (away > reach || (!closest->is_null() && away >= distance) || !fits(event)) continue;
        closest = &event;
        distance = away;
    }
    return *closest;
}

const Json& closest_anchor(const SceneContext& context, double time, std::string_view kind) {
    return closest_event(context, time, [&](const Json& event) {
        // A marked objective, death or kill accepts only its own sort of event, so a kill that
        // lies closer can't take the place of a marked death. Other kinds take the closest of all
        // the sorts listed at the end.
        if (kind == "objective") return is_event(event, monster_kill);
        const bool died = has_slot(event["victim_slot"], context.focus_slot);
        const bool killed = has_slot(event["actor_slot"], context.focus_slot);
        if (kind == "death") return died;
        if (kind == "kill") return killed;
        return died || killed || is_allied_shutdown_death(event) || is_event(event, monster_kill);
    });
}

struct SceneFacts {
    bool focus_death = false, focus_kill = false, objective = false, objective_setup = false, allied_shutdown = false;
    bool repeat_death = false, teamfight = false;
    double bounty = 0, kills_in_a_row = 0;
    std::string_view monster;
    TrendSwing gold, win;

    bool is_swing() const { return gold.hit || win.hit; }
};

SceneFacts facts_of(const SceneContext& context, double time, std::string_view kind, const Json& anchor) {
    constexpr double row_seconds = 10, setup_seconds = 40, fight_seconds = 12, fight_area = 1800;
    constexpr double gold_swing = 1500, win_swing = 0.1;
    const std::string_view slot = context.focus_slot, team = text_of(anchor["team"]);
    SceneFacts facts;
    // The marked kind counts even without an anchor, so a recorded death stays a death when no
    // official event is within reach.
    facts.focus_death = has_slot(anchor["victim_slot"], slot) || kind == "death";
    facts.focus_kill = has_slot(anchor["actor_slot"], slot) || kind == "kill";
    facts.objective = is_event(anchor, monster_kill) || kind == "objective";
    // The player's own death goes first and isn't counted as an ally's as well.
    facts.allied_shutdown = !facts.focus_death && is_allied_shutdown_death(anchor);
    facts.bounty = number_of(anchor["raw"]["shutdownBounty"]);
    facts.monster = text_of(anchor["raw"]["monsterType"]);
    int kills_nearby = 0, kills_in_fight = 0;
    for (const Json& event : context.events) {
        const double later = event_time(event) - time;
        // A kill sets up an objective when the same team takes a monster 0 to 40 seconds later.
        // After a kill at 600 seconds, a monster at 630 counts, but one at 595 or 645 doesn't.
        if (is_event(event, monster_kill) && facts.focus_kill && !team.empty() && event["team"].as_text() == team)
            facts.objective_setup |= later >= 0 && later <= setup_seconds;
        // Looks through the whole match in both directions, so the first of two deaths in an area
        // counts as a repeat just like the second.
        if (facts.focus_death) facts.repeat_death |= is_same_area_death(event, anchor, slot);
        if (!is_champion_kill(event)) continue;
        // The anchor is counted too if it is his kill, so 2 means one more within 10 seconds of
        // the moment.
        kills_nearby += has_slot(event["actor_slot"], slot) && std::abs(later) <= row_seconds;
        // The anchor's place is needed as well. Without it no kill is counted here, and only the
        // marked kind can still make a teamfight.
        kills_in_fight += std::abs(later) <= fight_seconds && are_within(event, anchor, fight_area);
    }
    facts.kills_in_a_row = std::max<double>(number_of(anchor["raw"]["multiKillLength"]), kills_nearby);
    // More than 2 means three champion kills, with the anchor among them if it is one.
    facts.teamfight = kills_in_fight > 2 || kind == "teamfight";
    facts.gold = trend_swing(context.gold_trend, time, "diff", gold_swing);
    facts.win = trend_swing(context.win_trend, time, "p", win_swing);
    return facts;
}

// The texts are views, which holds because category_of fills them with string literals.
struct SceneCategory {
    std::string_view code, label, tone, title;
    std::uint32_t priority;
};

// The service goes by the code, tone and title. No page shows these words: pages name a scene by its event, in the
// player's language.
SceneCategory category_of(const SceneFacts& facts, const Json& anchor) {
    // The first match wins, so the order of the tests decides and not the priorities. A death with
    // a bounty of 700 in a teamfight is a shutdown death. Without the bounty, and if it is no
    // repeat, it is tagged as a teamfight, and only the facts still tell that the player died.
    if (facts.bounty >= shutdown_bounty && facts.focus_death)
        return {"shutdown_death", "高额终结", "bad", "送出终结金", 260};
    if (facts.allied_shutdown) return {"allied_shutdown_death", "队友高额终结", "turning", "队友送出终结金", 250};
    if (facts.repeat_death) return {"repeat_death", "同区再阵亡", "bad", "同区再阵亡", 225};
    if (facts.focus_kill && facts.kills_in_a_row >= 2) return {"multikill", "连续击杀", "good", "拿下连续击杀", 240};
    if (facts.objective_setup) return {"objective_setup", "资源前击杀", "good", "资源前击杀", 235};
    // SeenObjectives compares these codes, so a dragon and a herald a few seconds apart aren't
    // taken for the same objective.
    if (facts.objective) {
        if (facts.monster == "BARON_NASHOR") return {"baron", "男爵争夺", "objective", "男爵争夺", 220};
        if (facts.monster == "RIFTHERALD") return {"herald", "峡谷先锋", "objective", "峡谷先锋", 180};
        if (facts.monster == "DRAGON") return {"dragon", "小龙争夺", "objective", "小龙争夺", 180};
        return {"objective", "史诗资源", "objective", "史诗资源争夺", 180};
    }
    if (facts.teamfight) return {"teamfight", "团战交锋", "turning", "团战交锋", 165};
    if (facts.focus_death) return {"death", "阵亡", "bad", "本次阵亡", 195};
    if (facts.focus_kill) return {"kill", "击杀", "good", "本次击杀", 130};
    if (facts.gold.hit) return {"gold_swing", "经济转折", "turning", "全队经济变化", 150};
    if (facts.win.hit) return {"win_swing", "局势转折", "turning", "局面大幅变化", 150};
    if (is_event(anchor, "BUILDING_KILL")) return {"structure", "推塔", "objective", "防御建筑告破", 70};
    return {"event", "交锋", "neutral", "本局交锋", 0};
}

std::string title_of(const SceneCategory& category, const SceneFacts& facts, const Json& anchor) {
    // This code and the next come only with a bounty of at least 500, so there is a number to
    // show: 700 gives 送出 700g 终结.
    if (category.code == "shutdown_death") return fmt::format("送出 {}g 终结", rounded_i64(facts.bounty));
    if (category.code == "allied_shutdown_death") return fmt::format("队友送出 {}g 终结", rounded_i64(facts.bounty));
    const std::string_view victim = text_of(anchor["victim_champion_zh"]);
    // Without a known victim the category's own title is used.
    if (one_of(category.code, {"kill", "multikill", "objective_setup"}) && !victim.empty())
        return fmt::format("击杀{}", victim);
    if (category.code == "dragon" && facts.teamfight) return "小龙团交锋";
    return std::string(category.title);
}

Json buckets_of(const SceneCategory& category, const SceneFacts& facts) {
    Json buckets = Json::array();
    // A scene can be in several buckets. A death in a teamfight goes under turning and death, but
    // not under highlight, which takes his kills and the teamfights where the anchor isn't his
    // death.
    if (facts.is_swing() || facts.teamfight || one_of(category.code, {"shutdown_death", "allied_shutdown_death"}))
        buckets.push("turning");
    if (facts.focus_kill || (facts.teamfight && !facts.focus_death)) buckets.push("highlight");
    if (facts.focus_death) buckets.push("death");
    if (facts.objective_setup || facts.objective) buckets.push("objective");
    return buckets;
}

Json metric_of(const SceneFacts& facts) {
    const auto metric = [](const char* kind, double value) { return Json::object({{"kind", kind}, {"value", value}}); };
    // One number at most: the bounty comes before gold, and gold before win chance. The swings
    // keep their sign, so a falling series gives a negative value.
    if (facts.bounty >= shutdown_bounty && (facts.focus_death || facts.allied_shutdown))
        return metric("shutdown_gold", facts.bounty);
    if (facts.gold.hit) return metric("team_gold_swing", facts.gold.change);
    return facts.win.hit ? metric("win_chance_swing", facts.win.change) : Json();
}

std::string_view part_in(const Json& event, std::string_view slot) {
    if (has_slot(event["actor_slot"], slot)) return "actor";
    if (has_slot(event["victim_slot"], slot)) return "victim";
    // takes_part also accepts the actor and the victim, but those have returned above, so what is
    // left is an assist.
    return takes_part(event, slot) ? "helper" : "";
}

// What happened, for the player's own pages. A recording also marks kills that he only helped with, and a whole fight
// is more than one event.
Json shown_event(const SceneContext& context, double time, std::string_view kind, const Json& anchor) {
    const auto helped = [&](const Json& event) {
        return is_champion_kill(event) && part_in(event, context.focus_slot) == "helper";
    };
    // For a marked kill, closest_anchor accepts only events with the player as actor. When there
    // is none, he may have assisted, and the search is repeated for such a kill. What it finds is
    // only shown; the facts and the score don't use it.
    const Json& event = kind == "kill" && anchor.is_null() ? closest_event(context, time, helped) : anchor;
    if (event.is_null() || kind == "teamfight") return {};
    const Json& raw = event["raw"];
    return Json::object({{"team", event["team"]},
                         {"actor_slot", event["actor_slot"]},
                         {"victim_slot", event["victim_slot"]},
                         {"taken", is_event(event, monster_kill) ? raw["monsterType"] : raw["buildingType"]},
                         {"part", part_in(event, context.focus_slot)}});
}

// Of all others, the closest in time among those that come after the first one; null when he didn't die there twice
const SceneMetadata* same_area_death(std::span<const SceneMetadata> scenes, std::size_t index,
                                     std::string_view focus_slot) {
    // Names a victim only when the scene's event was the player's death. Otherwise no other scene
    // matches it, and the result is null.
    const Json& death = scenes[index].focus_death;
    const SceneMetadata* closest = nullptr;
    const auto away = [&](const SceneMetadata& scene) {
        return std::abs(event_time(scene.focus_death) - event_time(death));
    };
    for (const SceneMetadata& other : scenes)
        if (&other != &scenes[index] && is_same_area_death(death, other.focus_death, focus_slot) &&
            (!closest || away(other) < away(*closest)))
            closest = &other;
    return closest;
}

}

bool is_allied_shutdown_death(const Json& event) {
    // Allied is told by the victim's slot, which has to begin with A.
    return is_champion_kill(event) && text_of(event["victim_slot"]).starts_with('A') &&
           number_of(event["raw"]["shutdownBounty"]) >= shutdown_bounty;
}

bool takes_part(const Json& event, std::string_view slot) {
    // An empty slot takes part in nothing, because has_slot refuses it.
    return has_slot(event["actor_slot"], slot) || has_slot(event["victim_slot"], slot) ||
           std::ranges::any_of(event["assist_slots"].items(),
                               [&](const Json& helper) { return has_slot(helper, slot); });
}

SceneMetadata scene_metadata(const SceneContext& context, double time, std::string_view kind, const Json* anchor) {
    constexpr std::uint32_t death_priority = 195, swing_bonus = 75;
    const Json& event = anchor ? *anchor : closest_anchor(context, time, kind);
    const SceneFacts facts = facts_of(context, time, kind, event);
    const SceneCategory category = category_of(facts, event);
    SceneMetadata result;
    result.fields = Json::object({
        {"short_title", title_of(category, facts, event)},
        {"tag_code", category.code},
        {"tag_label", category.label},
        {"tag_tone", category.tone},
        {"filter_buckets", buckets_of(category, facts)},
        {"sub_metric", metric_of(facts)},
        {"highlight_candidate", facts.is_swing() || facts.focus_death || facts.focus_kill || facts.objective ||
                                    facts.teamfight || facts.allied_shutdown},
    });
    // Kept only when the event itself names the player as victim. A death known just from the
    // marked kind has no event to compare, so it isn't linked with others.
    if (has_slot(event["victim_slot"], context.focus_slot)) result.focus_death = event;
    // A death doesn't score below 195: one tagged as a teamfight is raised from 165, while a
    // shutdown death keeps its 260. A swing adds 75 on top, which makes 270 and 335.
    result.score = facts.focus_death ? std::max(category.priority, death_priority) : category.priority;
    if (facts.is_swing()) result.score += swing_bonus;
    // Set after the bonus, so the priority on the scene equals the score that rank_of sorts by.
    result.fields.set("priority", result.score);
    result.fields.set("anchor", shown_event(context, time, kind, event));
    return result;
}

void attach_scene_metadata(std::span<Json> scenes, std::span<const SceneMetadata> metadata,
                           std::string_view focus_slot) {
    // The metadata needs an element for each scene at the same index. A scene that isn't an object
    // is passed over without shifting the rest.
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        if (!scenes[i].is_object()) continue;
        for (const auto& [key, value] : metadata[i].fields.members()) scenes[i].set(key, value);
        const SceneMetadata* other = same_area_death(metadata, i, focus_slot);
        if (!other) continue;
        const std::size_t found = static_cast<std::size_t>(other - metadata.data());
        // The group takes its id from whichever of the two scenes comes first in the list. If the
        // scenes at 2 and 5 are each other's closest, both get the id of the one at 2 as their
        // group, and each names the other in other_scene_id.
        const Json id = std::as_const(scenes[found])["scene_id"];
        scenes[i].set("compare_group", Json::object({
                                           {"kind", "same_area_death"},
                                           {"id", found < i ? id : std::as_const(scenes[i])["scene_id"]},
                                           {"other_scene_id", id},
                                       }));
    }
}

}
