/*
 * Chooses the wording that explains why an action waits, from the names of the gates that are
 * blocked and of those that are missing. Blocked gates go first: the missing ones are looked at
 * only when nothing is blocked. For recall and readiness the choice is a variant number, which
 * lookup_status_label() turns into a key if the table has that row; for a trade the key comes
 * straight from the lists here, without a look at the table.
 */
#include "coach/context/status_variants.hpp"
#include <algorithm>
#include "coach/context/status_copy.hpp"

namespace tarnivel::coach {

namespace {

bool has(GateNames gates, std::string_view gate) { return std::ranges::find(gates, gate) != gates.end(); }

// In the order of their weight
constexpr TradeCopyKey blocked_trades[] = {
    {"self_health", "trade_copy.{role}.short_trade.blocked.self_health.{lane}"},
    {"self_resource", "trade_copy.{role}.short_trade.blocked.self_resource.{lane}"},
    {"no_uncovered_threat", "trade_copy.{role}.short_trade.blocked.no_uncovered_threat.{lane}"},
    {"enemy_jungler_likely_near", "trade_copy.{role}.short_trade.blocked.enemy_jungler_likely_near.{lane}"},
    {"nearby_enemies_outnumber", "trade_copy.{role}.short_trade.blocked.nearby_enemies_outnumber.{lane}"},
    {"deep_outnumbered", "trade_copy.{role}.short_trade.blocked.deep_outnumbered.{lane}"},
    {"level_not_worse", "trade_copy.{role}.short_trade.blocked.level_not_worse.{lane}"},
    {"equipment_economy", "trade_copy.{role}.short_trade.blocked.equipment_economy.{lane}"},
    {"wave_not_worse", "trade_copy.{role}.short_trade.blocked.wave_not_worse.{lane}"},
    {"wave_hp_mass", "trade_copy.{role}.short_trade.blocked.wave_hp_mass.{lane}"},
    {"positive_trade_advantage", "trade_copy.{role}.short_trade.blocked.positive_trade_advantage.{lane}"},
    {"trade_advantage", "trade_copy.{role}.short_trade.blocked.trade_advantage.{lane}"}};
// Not the same order as for blocked trades: there self_health comes first, here equipment_economy
// goes before it. Some gates, such as wave_hp_mass, are in the blocked list only, so they give no
// key when they are merely missing.
constexpr TradeCopyKey unsure_trades[] = {
    {"nearby_entrance_visibility", "trade_copy.{role}.short_trade.missing.nearby_entrance_visibility.{lane}"},
    {"opponent_identity", "trade_copy.{role}.short_trade.missing.opponent_identity.{lane}"},
    {"opponent_health", "trade_copy.{role}.short_trade.missing.opponent_health.{lane}"},
    {"equipment_economy", "trade_copy.{role}.short_trade.missing.equipment_economy.{lane}"},
    {"wave_not_worse", "trade_copy.{role}.short_trade.missing.wave_not_worse.{lane}"},
    {"self_health", "trade_copy.{role}.short_trade.missing.self_health.{lane}"},
    {"self_resource", "trade_copy.{role}.short_trade.missing.self_resource.{lane}"},
    {"level_not_worse", "trade_copy.{role}.short_trade.missing.level_not_worse.{lane}"},
    {"positive_trade_advantage", "trade_copy.{role}.short_trade.missing.positive_trade_advantage.{lane}"},
    {"trade_advantage", "trade_copy.{role}.short_trade.missing.trade_advantage.{lane}"},
    {"enemy_jungle_side_unconfirmed", "trade_copy.{role}.short_trade.missing.enemy_jungle_side_unconfirmed.{lane}"}};

// Walks the list and not the caller's gates, so the order in which gates are passed doesn't
// matter: trade_advantage and self_health, both blocked, give self_health. The result is copied
// from the constants and doesn't depend on the caller's names.
std::optional<TradeCopyKey> first_of(std::span<const TradeCopyKey> order, GateNames gates) {
    const auto found = std::ranges::find_if(order, [&](const TradeCopyKey& each) { return has(gates, each.gate); });
    return found == order.end() ? std::nullopt : std::optional(*found);
}

}

std::string_view recall_variant_key(std::string_view base_key, GateNames blocked, GateNames missing) {
    // 0 and 2 are for something blocked, 1 and 3 for nothing blocked. With self_health blocked and
    // wave_can_leave missing the result is 2. Two empty lists give 3.
    const int variant = has(blocked, "wave_can_leave")   ? 0
                        : !blocked.empty()               ? 2
                        : has(missing, "wave_can_leave") ? 1
                                                         : 3;
    return lookup_status_label(base_key, variant);
}

std::string_view readiness_variant_key(std::string_view base_key, GateNames blocked, GateNames missing) {
    // Stays 8 when nothing is blocked and no missing gate is one of those named below, so also for
    // two empty lists. 0 to 3 mean blocked, 4 to 8 not: local_numbers blocked and self_health
    // missing give 2, not 4. The numbers must agree with the ".v" segments of the table's keys.
    int variant = 8;
    if (!blocked.empty())
        variant = has(blocked, "self_health")     ? 0
                  : has(blocked, "self_resource") ? 1
                  : has(blocked, "local_numbers") ? 2
                                                  : 3;
    else if (has(missing, "self_health"))
        variant = 4;
    else if (has(missing, "self_resource"))
        variant = 5;
    else if (has(missing, "nearby_team_ready") || has(missing, "nearby_allies_ready"))
        variant = 6;
    else if (has(missing, "local_numbers"))
        variant = 7;
    return lookup_status_label(base_key, variant);
}

// A blocked gate that isn't in the list gives none, even if a missing gate would have had a key.
std::optional<TradeCopyKey> trade_copy_key(GateNames blocked, GateNames missing) {
    return blocked.empty() ? first_of(unsure_trades, missing) : first_of(blocked_trades, blocked);
}

}
