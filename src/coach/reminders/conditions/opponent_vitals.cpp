/*
 * Reads the lane opponent's health off the screen evidence by ruling out everybody else it could
 * belong to. The receipt must first be recent and usable, then both players must be found on the
 * minimap; their distance and the other enemies' positions decide whether the single enemy health
 * bar may be taken as his. Failing early leaves is_usable false, while failing at the bar still
 * reports the distance.
 */
#include "coach/reminders/conditions/opponent_vitals.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t fresh_ms = 1500;
// An enemy at 2100 is too far away to be read as the opponent, yet near enough to make the bar
// ambiguous.
constexpr double close_distance = 1800, alone_distance = 2500;

bool is_recent(const Json& at_ms, std::uint64_t now_ms) {
    const auto at = at_ms.as_u64();
    // The order matters: a stamp later than now would wrap around in the unsigned subtraction.
    return at && *at <= now_ms && now_ms - *at <= fresh_ms;
}

bool is_trusted(const Json& receipt, std::uint64_t now_ms) {
    const Json& captured = receipt["sourceCapturedAtMs"];
    // Absent fields pass here: a capture time counts when it is an integer, `usable` fails when it
    // is false, and a missing frame age is taken as 0. The observation time is required.
    return is_recent(receipt["observedAtMs"], now_ms) && !receipt.contains("minimapPositionReceipt") &&
           (!captured.is_integer() || is_recent(captured, now_ms)) &&
           receipt["availability"]["usable"].as_bool() != false &&
           receipt["map_position_evidence"]["frame_age_ms"].as_u64().value_or(0) <= fresh_ms;
}

const Json* only_entry(std::span<const Json> entries, std::string_view team, const LivePlayer& player) {
    const Json* found = nullptr;
    for (const Json& entry : entries) {
        if (text_of(entry["team"]) != team || !player.is_champion(icon_champion_key(entry))) continue;
        // std::exchange hands back the earlier find, so a second fitting entry gives null instead
        // of an arbitrary choice.
        if (std::exchange(found, &entry)) return nullptr;
    }
    return found;
}

// The only enemy's health bar, when nothing says that it is somebody else's
std::optional<double> only_health(const Json& estimates) {
    const Json* found = nullptr;
    for (const Json& estimate : estimates.items())
        if (text_of(estimate["team"]) == "enemy" && std::exchange(found, &estimate)) return {};
    // The expected champion isn't known here, so a bar that names any champion at all is refused.
    if (!found || (*found)["confidence"].as_f64().value_or(0) < evidence::surely_seen ||
        !champion_identity_from_json(*found).empty() || !text_of((*found)["level_identity"]["champion"]).empty())
        return {};
    const auto ratio = (*found)["hp_ratio"].as_f64();
    return ratio && *ratio >= 0 && *ratio <= 1 ? std::optional(*ratio * 100) : std::nullopt;
}

}

OpponentVitals opponent_vitals_evidence(const ConditionContext& context) {
    const Json& receipt = context.pass.receipt;
    const LivePlayer &me = context.player.me, *opponent = context.pass.match.enemy_in(context.pass.role);
    const Json* positions = evidence::minimap_positions_array(receipt);
    if (!is_trusted(receipt, context.pass.now_ms) || me.dead != false || !opponent || opponent->dead != false ||
        !positions)
        return {};
    const auto entries = positions->items();
    const Json *own = only_entry(entries, "ally", me), *other = only_entry(entries, "enemy", *opponent);
    const auto from = own ? evidence::usable_minimap_position(*own) : std::nullopt,
               to = other ? evidence::usable_minimap_position(*other) : std::nullopt;
    if (!from || !to) return {};

    OpponentVitals vitals{.is_usable = true, .distance = distance(*from, *to)};
    // Comparing addresses works because `other` points into these same entries. Distances are
    // taken from the player, and an enemy without a usable position counts as near, since he could
    // be anywhere.
    const bool is_alone = std::ranges::all_of(entries, [&](const Json& entry) {
        if (&entry == other || text_of(entry["team"]) != "enemy") return true;
        const auto at = evidence::usable_minimap_position(entry);
        return at && distance(*at, *from) > alone_distance;
    });
    if (vitals.distance <= close_distance && is_alone)
        vitals.health_percent = only_health(receipt["hero_health_estimates"]);
    return vitals;
}

}
