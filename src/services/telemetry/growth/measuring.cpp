/*
 * Runs the measurements of a match one after another into a single Measurements, and finds the
 * item prices of a patch.
 */
#include "services/telemetry/growth/measuring.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::telemetry {

const Json& growth_item_prices(const std::optional<GamePatch>& patch) {
    // Loaded once and kept, so the references returned stay valid.
    static const Json prices = json_resource("game/growth_item_prices.json");
    return prices["versions"][patch ? fmt::format("{}.{}", patch->first, patch->second) : std::string()];
}

Measurements measure_growth(const MatchFacts& match, const Json& item_prices) {
    constexpr std::int64_t shortest_ms = 150'000;
    Measurements out(match.role);
    // Under 2.5 minutes, or without a team, the result stays empty.
    if (!match.own_team || match.duration_ms < shortest_ms) return out;
    measure_lane(match, out);
    measure_fights(match, out);
    measure_wards(match, out);
    measure_risks(match, out);
    measure_seen_jungler(match, out);
    measure_purchases(match, item_prices, out);
    return out;
}

}
