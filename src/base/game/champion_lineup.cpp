/*
 * Answers what a champion brings to a team from two tables: the lineup table, asked by player, and
 * the traits table, asked by key and role. The answers keep "no" apart from "not known", and
 * callers must not merge the two.
 */
#include "base/game/champion_lineup.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel {

namespace {

const Json& lineup_table() {
    static const Json table = json_resource("game/champion_lineup_tags.json");
    return table;
}

}

const Json& champion_lineup_facts(const LivePlayer& player) {
    static const Json none;
    // Maps each known key to its facts inside the static table, so the pointers stay valid. If two
    // spellings lead to one key, the first stays.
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
    const auto tags = facts["tags"].items();
    if (std::ranges::find(tags, Json(tag)) != tags.end()) return true;
    // A listed tag is a yes at once. Its absence is a no only if the tag's list is complete or the
    // champion was reviewed; otherwise it may just not have been entered.
    const bool is_complete = champion_lineup_tags()[tag]["complete"] == Json(true) || facts["reviewed"] == Json(true);
    return facts["tags"].is_array() && is_complete ? std::optional(false) : std::nullopt;
}

std::optional<bool> champion_trait(std::string_view champion_key, std::string_view role, std::string_view trait) {
    static const Json table = json_resource("game/champion_traits.json");
    // A word outside this list gives nothing, so that a misspelt trait isn't answered with no.
    if (!one_of(trait, {"aoe", "catch", "disengage", "engage", "global", "hard_engage", "poke", "push", "scaling",
                        "split", "teamfight", "wave"}))
        return {};
    const Json& profile = table["profiles"][ascii_lower(champion_key)];
    if (profile.is_null()) return {};
    // A list for the role replaces the general one; they are not joined.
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

std::optional<int> game_phase_index(double game_time) {
    constexpr double mid_game = 900, late_game = 1500;
    if (!std::isfinite(game_time) || game_time < 0) return {};
    // Adds two comparisons: 899 seconds give 0, 900 give 1 and 1500 give 2.
    return (game_time >= mid_game) + (game_time >= late_game);
}

}
