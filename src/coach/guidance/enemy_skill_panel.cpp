/*
 * Describes the enemy in the player's own role, with level, items and estimated cooldowns, or says
 * that no such panel is available. build_enemy_skill_panel makes one from a single tick and falls
 * back to build_enemy_skill_context when something needed is missing. merge_enemy_skill_context
 * then decides between the previous panel and the new one, by the time of the game.
 */
#include "coach/guidance/enemy_skill_panel.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "enemy_skill_context_v1";

// The one enemy with the player's role; none when there are several or nobody, or the match is of another kind.
const LivePlayer* lane_opponent(const TickView& tick) {
    const bool is_usual = !tick.game_key.empty() && tick.match.is_classic() && tick.match.game_time;
    return is_usual ? tick.match.enemy_in(tick.role) : nullptr;
}

// Null means that the items aren't known, an empty list that the player has none.
Json items_of(const LivePlayer& player) {
    if (!player.items) return {};
    Json items = Json::array();
    for (const LiveItem& item : *player.items) items.push(Json::object({{"id", item.id}, {"count", item.count}}));
    return items;
}

// A panel that isn't available matches nothing, not even another of its kind.
bool are_about_the_same(const Json& a, const Json& b) {
    return a["available"].as_bool() == true && b["available"].as_bool() == true && a["gameId"] == b["gameId"] &&
           a["role"] == b["role"] && a["championKey"] == b["championKey"];
}

}

Json build_enemy_skill_panel(const TickView& tick, std::optional<std::string_view> patch) {
    const LivePlayer* opponent = lane_opponent(tick);
    // An unknown level becomes 0 and so fails the range check below, like a missing opponent.
    const std::uint64_t level = opponent ? opponent->level.value_or(0) : 0;
    if (!opponent || opponent->champion.empty() || level < 1 || level > 18)
        return build_enemy_skill_context(tick.now_ms);
    return Json::object({{"schemaVersion", schema},
                         {"available", true},
                         {"gameId", tick.game_key},
                         {"role", match_role_label(tick.role)},
                         {"championKey", opponent->champion},
                         {"championName", opponent->champion_name},
                         {"level", level},
                         {"gameTime", tick.match.game_time},
                         {"patch", patch},
                         {"items", items_of(*opponent)},
                         {"skillEstimates", estimate_skill_cooldowns(*opponent, tick.match, are_skills_of(patch))},
                         {"observedAbilityHaste", nullptr},  // the game tells only the player's own
                         {"observedAtMs", tick.now_ms},
                         {"grantsActionPermission", false},
                         {"source", "official_live_client"}});
}

// It has no game time, so in a merge it replaces an earlier panel at once and the old opponent
// doesn't linger.
Json build_enemy_skill_context(std::uint64_t now_ms) {
    return Json::object(
        {{"schemaVersion", schema}, {"available", false}, {"observedAtMs", now_ms}, {"grantsActionPermission", false}});
}

// Keeps the panel from going back in time for the same opponent. If the previous one is of second
// 600, a new one of 599.5 is dropped. Another game, role or champion, or a panel without a time,
// is taken over as it is.
Json merge_enemy_skill_context(const Json& previous, Json next) {
    const auto before = previous["gameTime"].as_f64(), now = std::as_const(next)["gameTime"].as_f64();
    if (!before || !now || !are_about_the_same(previous, next)) return next;
    if (*before > *now) return previous;
    // The game's clock hasn't moved, so nothing newer was observed: the new content is used, but
    // with the time at which this moment was first seen.
    if (*before == *now) next.set("observedAtMs", previous["observedAtMs"]);
    return next;
}

}
