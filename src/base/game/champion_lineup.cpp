#include "base/game/champion_lineup.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel {

namespace {

const Json& lineup_table() {
    static const Json table = json_resource("game/champion_lineup_tags.json");
    return table;
}

// What every player knows of champions and the reviewed table doesn't have
const Json& said_of_champions() {
    static const Json table = json_resource("game/champion_strengths.json");
    return table;
}

bool is_listed(const LivePlayer& player, const Json& champions) {
    return std::ranges::any_of(champions.items(),
                               [&](const Json& name) { return ascii_equal(text_of(name), player.champion); });
}

bool has_tag(const LivePlayer& player, std::string_view tag) {
    const auto tags = champion_lineup_facts(player)["tags"].items();
    return std::ranges::find(tags, Json(tag)) != tags.end();
}

bool holds_enemies(const LivePlayer& player) {
    return std::ranges::any_of(ability_slots, [&](const char* slot) { return !champion_hold(player, slot).empty(); });
}

}

const Json& champion_lineup_facts(const LivePlayer& player) {
    static const Json none;
    static const auto champions = [] {
        std::map<std::string, const Json*, std::less<>> found;
        for (const auto& [key, facts] : lineup_table()["champions"].members())
            if (std::string known = champion_key_from_alias(key); !known.empty())
                found.emplace(std::move(known), &facts);
        return found;
    }();
    const auto found = champions.find(player.champion);
    return found == champions.end() ? none : *found->second;
}

const Json& champion_lineup_tags() { return lineup_table()["tags"]; }
const Json& champion_damage_shares() { return lineup_table()["thresholds"]; }

std::optional<bool> champion_has_tag(const LivePlayer& player, std::string_view tag) {
    const Json& facts = champion_lineup_facts(player);
    if (has_tag(player, tag)) return true;
    const bool is_complete = champion_lineup_tags()[tag]["complete"] == Json(true) || facts["reviewed"] == Json(true);
    return facts["tags"].is_array() && is_complete ? std::optional(false) : std::nullopt;
}

bool champion_can(const LivePlayer& player, std::string_view tag) {
    return has_tag(player, tag) || is_listed(player, said_of_champions()["can"][tag]) ||
           (tag == "peel" && has_tag(player, "disengage")) || (tag == "cc" && holds_enemies(player));
}

bool champion_cannot(const LivePlayer& player, std::string_view tag) {
    const Json& facts = champion_lineup_facts(player);
    if (!facts["tags"].is_array() || champion_can(player, tag)) return false;
    return champion_lineup_tags()[tag]["complete"] == Json(true) || facts["reviewed"] == Json(true) ||
           (tag == "cc" && is_listed(player, said_of_champions()["holds_nobody"])) ||
           (tag == "mobile" && champion_dashes(player) == "");
}

std::optional<bool> champion_trait(std::string_view champion_key, std::string_view role, std::string_view trait) {
    static const Json table = json_resource("game/champion_traits.json");
    if (!one_of(trait, {"aoe", "catch", "disengage", "engage", "global", "hard_engage", "poke", "push", "scaling",
                        "split", "teamfight", "wave"}))
        return {};
    const Json& profile = table["profiles"][ascii_lower(champion_key)];
    if (profile.is_null()) return {};
    const Json* in_role = profile["traits_by_role"].find(ascii_lower(role));
    const auto traits = (in_role ? *in_role : profile["traits"]).items();
    return std::ranges::find(traits, Json(trait)) != traits.end();
}

std::optional<int> champion_phase_strength(const LivePlayer& player, int phase) {
    const Json& facts = champion_lineup_facts(player);
    const Json& in_role = facts["phasesByRole"][match_role_label(player.role)];
    const auto strength = (in_role.is_array() ? in_role : facts["phases"])[phase].as_i64();
    return strength ? std::optional(static_cast<int>(*strength)) : std::nullopt;
}

std::optional<int> champion_usual_strength(const LivePlayer& player, int phase) {
    constexpr std::string_view phases[] = {"early", "mid", "late"};
    if (const auto strength = champion_phase_strength(player, phase)) return strength;
    if (champion_lineup_facts(player).is_null()) return {};
    const Json &strong = said_of_champions()["strong"][phases[phase]],
               &weak = said_of_champions()["weak"][phases[phase]];
    return is_listed(player, strong) ? 1 : is_listed(player, weak) ? -1 : 0;
}

std::optional<std::string> champion_dashes(const LivePlayer& player) {
    std::string slots;
    const Json& dashes = said_of_champions()["dashes"];
    for (const char* slot : ability_slots)
        if (is_listed(player, dashes[slot])) slots += slot;
    return slots.empty() && !is_listed(player, dashes["none"]) ? std::nullopt : std::optional(slots);
}

bool is_for_friends(const LivePlayer& player, std::string_view slot) {
    return is_listed(player, said_of_champions()["for_friends"][slot]);
}

std::string_view champion_hold(const LivePlayer& player, std::string_view slot) {
    for (const Json& effect : spell_catalog()["champions"][player.champion][slot]["effects"].items())
        if (one_of(effect, {"stun", "root", "knockup", "knockback", "pull", "fear", "charm", "suppress", "taunt",
                            "sleep", "polymorph", "berserk"}))
            return text_of(effect);
    for (const auto& [name, by_slot] : said_of_champions()["holds"].members())
        if (ascii_equal(name, player.champion)) return text_of(by_slot[slot]);
    return {};
}

std::string_view ability_that(const LivePlayer& player, std::string_view effect) {
    const std::string dashes = effect == "dash" ? champion_dashes(player).value_or("") : "";
    for (const std::string_view slot : ability_slots) {
        const auto effects = spell_catalog()["champions"][player.champion][slot]["effects"].items();
        if (dashes.contains(slot) || champion_hold(player, slot) == effect ||
            std::ranges::find(effects, Json(effect)) != effects.end())
            return slot;
    }
    return {};
}

bool lies_on_the_ground(const LivePlayer& player, std::string_view slot) {
    return is_listed(player, said_of_champions()["lies_on_the_ground"][slot]);
}
bool lies_unseen(const LivePlayer& player, std::string_view slot) {
    return is_listed(player, said_of_champions()["lies_unseen"][slot]);
}

std::optional<bool> can_dodge_ultimate(const LivePlayer& player) {
    const Json& said = said_of_champions();
    if (is_listed(player, said["ultimates_to_dodge"])) return true;
    return is_listed(player, said["ultimates_that_lock_on"]) ? std::optional(false) : std::nullopt;
}

bool hits_many_with_ultimate(const LivePlayer& player) {
    return is_listed(player, said_of_champions()["ultimates_that_hit_many"]);
}

bool is_tank(const LivePlayer& player) {
    const auto tags = combat_values()["champions"][player.champion]["tags"].items();
    return !tags.empty() && tags.front() == Json("Tank");
}

bool stands_in_front(const LivePlayer& player) {
    return player.role != MatchRole::adc &&
           std::ranges::any_of(combat_values()["champions"][player.champion]["tags"].items(), [](const Json& tag) {
               return one_of(tag, {"Tank", "Fighter"});
           });
}

bool heals_much(const LivePlayer& player) { return is_listed(player, said_of_champions()["healers"]); }

std::optional<int> game_phase_index(double game_time) {
    constexpr double mid_game = 900, late_game = 1500;
    if (!std::isfinite(game_time) || game_time < 0) return {};
    return (game_time >= mid_game) + (game_time >= late_game);
}

}
