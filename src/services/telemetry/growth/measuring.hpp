#pragma once
#include "services/telemetry/growth/match_facts.hpp"

// What a finished match tells of how well the player does, and what it doesn't tell
namespace tarnivel::telemetry {

// Prices and parts of items in one version of the game: {"3031": [3450, 1, [1038, 1018]]}; the second says whether it
// counts as bought. Null for versions that nobody has them of.
const Json& growth_item_prices(const std::optional<GamePatch>& patch);

Measurements measure_growth(const MatchFacts& match, const Json& item_prices);

// Its parts
void measure_lane(const MatchFacts& match, Measurements& out);
void measure_fights(const MatchFacts& match, Measurements& out);
void measure_jungler(const MatchFacts& match, Measurements& out);
void measure_wards(const MatchFacts& match, Measurements& out);
void measure_risks(const MatchFacts& match, Measurements& out);
void measure_seen_jungler(const MatchFacts& match, Measurements& out);
void measure_purchases(const MatchFacts& match, const Json& item_prices, Measurements& out);

// Minions at 10:00 by what was seen before and after; none where that is too far apart
std::optional<double> minions_seen_at_ten(const MatchFacts& match, std::int64_t participant);

}
