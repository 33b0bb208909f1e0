/*
 * Works out how many skill points the player has left from his level and the ranks he has, then
 * holds those ranks against a usual level order. Doubt about the game, the role, the champion or
 * the ranks gives null, and so does having no point to spend. Doubt about the order alone only
 * makes the plan "unavailable": the unspent points are still reported, without a recommended slot.
 */
#include "coach/facts/own_skill_upgrade.hpp"
#include <algorithm>
#include <array>
#include <numeric>
#include "base/core/json_fields.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roles.hpp"
#include "coach/context/game_key.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::array<std::string_view, 4> slots = {"Q", "W", "E", "R"};
constexpr std::uint64_t most_levels = 18, most_ranks = 6;
constexpr std::string_view aphelios = "523";  // has no points to spend
using Ranks = std::array<std::uint64_t, 4>;

// Champions who begin with one rank that costs no point
struct FreeRank {
    std::string_view champion_id;
    std::size_t slot;
};
// Places in slots, and so in Ranks too; the three lists must keep the same order.
constexpr std::size_t w = 1, r = 3;
constexpr FreeRank free_ranks[] = {{"76", r}, {"126", r}, {"43", r}, {"60", r}, {"350", w}};
constexpr std::string_view jayce = "126";  // whose ultimate never grows

std::optional<Ranks> ranks_of(const OwnState& own) {
    Ranks ranks{};
    for (std::size_t i = 0; i < slots.size(); ++i) {
        // One rank that is unknown or too high spoils the whole set, since the sum of points would
        // be wrong.
        if (!own.ranks[i] || *own.ranks[i] > most_ranks) return {};
        ranks[i] = *own.ranks[i];
    }
    return ranks;
}

// The order must be for this very game, role, champion and patch, and be marked as an estimate
// that permits no action. A patch that can't be read on the game's side fails as well.
bool is_order_for(const Json& opening, const Json& context, const Json& champion, const Json& game_version) {
    const Json &order = opening["ownSkillOrder"], &role = context["role"];
    const auto patch = game_patch_version({}, game_version);
    return text_of(opening["schemaVersion"]) == "opening_advisor_v1" &&
           opening["grantsActionPermission"].as_bool() == false && opening["nativeGameId"] == context["gameId"] &&
           opening["nativeRole"] == role && order["role"] == role && order["estimated"].as_bool() == true &&
           text_of(order["source"]) == "existing_ranked_statistical_level_order" && patch &&
           patch == game_patch_version({}, order["patch"]) &&
           normalize_champion_key(text_of(order["champion"])) == normalize_champion_key(text_of(champion["key"]));
}

// Whether a level order can say what comes after so many points
bool is_valid_level_order(const Json& order, std::uint64_t points) {
    // One entry must be left after the points already spent, because order[points] is the
    // recommendation. With 18 entries 17 points are the most.
    return order.is_array() && order.size() <= most_levels && points < order.size() &&
           std::ranges::all_of(order.items(), [](const Json& slot) {
               return slot.is_text() && std::ranges::find(slots, text_of(slot)) != slots.end();
           });
}

// Needs an order that is_valid_level_order has passed: an unknown slot would index past the ranks.
// Q, W, E, Q with 3 points gives {1, 1, 1, 0}.
Ranks ranks_after(const Json& order, std::uint64_t points) {
    Ranks ranks{};
    for (const Json& slot : order.items().first(points))
        ++ranks[static_cast<std::size_t>(std::ranges::find(slots, text_of(slot)) - slots.begin())];
    return ranks;
}

}

Json own_skill_upgrade(const Json& context, const LiveMatch& match, const Json& opening, const Json& game_version) {
    const std::string_view game_id = text_of(context["gameId"]), role = text_of(context["role"]);
    const Json& champion = skills_of_champion(match.own_champion());
    const std::string_view champion_id = text_of(champion["id"]);
    // Without the player or his level this is 0, which the check below turns away.
    const std::uint64_t level = match.me() ? match.me()->level.value_or(0) : 0;
    const auto ranks = ranks_of(match.own);
    if (context["fresh"].as_bool() != true || !names_a_game(game_id) || !is_match_role_label(role) ||
        champion_id.empty() || champion_id == aphelios || level < 1 || level > most_levels || !ranks)
        return {};

    Ranks paid = *ranks;
    const auto free = std::ranges::find(free_ranks, champion_id, &FreeRank::champion_id);
    const bool has_free_rank = free != std::end(free_ranks);
    // The free rank is taken off before counting. Champion 76 at level 3 with ranks 1, 1, 0, 1 has
    // paid for 2 and has one point left. If the free rank isn't there, the ranks can't be right,
    // and the wrapped number is never used.
    if (has_free_rank && paid[free->slot]-- == 0) return {};
    if (champion_id == jayce && (*ranks)[r] != 1) return {};
    const std::uint64_t points = std::accumulate(paid.begin(), paid.end(), std::uint64_t{0});
    // Also keeps level - points below from wrapping round.
    if (points >= level) return {};

    const Json& order = opening["ownSkillOrder"]["levelOrder"];
    const bool has_order =
        is_order_for(opening, context, champion, game_version) && is_valid_level_order(order, points);
    // Compares how many ranks each slot has, not the sequence they were taken in: W, Q, E is still
    // aligned with Q, W, E.
    const bool is_aligned = has_order && ranks_after(order, points) == paid;
    // The ranks include the free one, the allocated points don't. The opportunity key stays the
    // same until the game, role, champion, level or number of points changes.
    return Json::object({{"schemaVersion", "own_skill_upgrade_v1"},
                         {"championKey", champion["key"]},
                         {"championId", champion_id},
                         {"level", level},
                         {"ranks", Json::array({(*ranks)[0], (*ranks)[1], (*ranks)[2], (*ranks)[3]})},
                         {"allocatedPoints", points},
                         {"unspentPoints", level - points},
                         {"freePoints", has_free_rank ? 1 : 0},
                         {"planStatus", is_aligned  ? "aligned"
                                        : has_order ? "deviated"
                                                    : "unavailable"},
                         {"recommendedSlot", is_aligned ? order[points] : Json()},
                         {"statisticalReference", true},
                         {"opportunityKey", fmt::format("{}:{}:{}:{}:{}", game_id, role, champion_id, level, points)},
                         {"automaticSpeech", false},
                         {"grantsActionPermission", false}});
}

}
