/*
 * Finds an account's player in a match and adds up gank profiles over many matches.
 * GankGrowthTotals::add picks the player's row from a profile and counts it under his position,
 * and summary gives the totals with a short list of single matches. A row with a bad count is left
 * out whole, so the number of matches fits the sums beside it.
 */
#include "base/game/ganks/gank_summary.hpp"
#include <algorithm>
#include <numeric>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel {

namespace {

// What no match could hold comes from a damaged profile.
std::optional<std::int64_t> small_count(const Json& value) {
    constexpr std::int64_t most = 1000;
    const auto count = value.as_i64();
    // 1000 still passes; 1001 and -1 count as missing.
    return count && *count >= 0 && *count <= most ? count : std::nullopt;
}

std::optional<LaneCounts> lane_counts(const Json& lanes) {
    LaneCounts counts{};
    for (std::size_t i = 0; i < counts.size(); ++i) {
        const auto count = small_count(lanes[gank_lanes[i]]);
        // One bad lane spoils all three, since a partial sum would look like a real one.
        if (!count) return {};
        counts[i] = *count;
    }
    return counts;
}

}

bool gank_match_qualifies(const Json& detail) {
    const Json& match = unwrapped_match(detail);
    // A map that is told settles the matter; the queue is asked only without one.
    if (const auto map = positive(match["mapId"].as_i64())) return map == summoners_rift;
    return is_usual_queue(match["queueId"].as_i64().value_or(0));
}

std::optional<std::int64_t> find_account_participant_id(const Json& detail, std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty() || puuid == "unbound") return {};
    const Json& match = unwrapped_match(detail);
    // A set, because the same id may stand in both lists below and must count once. Two different
    // ids leave the answer open.
    std::set<std::int64_t> ids;
    const auto add = [&](const Json& player, const Json& own) {
        const auto id = positive(player["participantId"].as_i64());
        if (id && own["puuid"] == puuid) ids.insert(*id);
    };
    // Identities keep the puuid one level deeper, under "player"; participants carry it
    // themselves.
    for (const Json& identity : match["participantIdentities"].items()) add(identity, identity["player"]);
    for (const Json& participant : match["participants"].items()) add(participant, participant);
    return ids.size() == 1 ? std::optional(*ids.begin()) : std::nullopt;
}

bool matches_participant_id(const Json& row, std::int64_t participant_id) {
    return row["participantId"].as_i64() == participant_id;
}

void GankGrowthTotals::add(std::int64_t participant_id, const Json& profile) {
    if (profile["schemaVersion"] != gank_profile_schema) return;
    const auto rows = profile["participantRows"].items();
    const auto is_his = [&](const Json& row) { return matches_participant_id(row, participant_id); };
    // No row or two rows for him means that the profile can't be relied on for this player.
    if (std::ranges::count_if(rows, is_his) != 1) return;
    const Json& row = *std::ranges::find_if(rows, is_his);
    if (row["position"] == "JUNGLE") return add_jungler(row);

    // The pairs hold references, so counting below changes the members themselves. A position
    // outside this list, such as "UNKNOWN", adds nothing.
    const std::pair<const char*, Laner&> laners[] = {
        {"TOP", top_}, {"MIDDLE", mid_}, {"BOTTOM", adc_}, {"UTILITY", support_}};
    for (const auto& [position, laner] : laners) {
        if (row["position"] != position) continue;
        const auto deaths = lane_counts(row["gankedDeathsByLane"]);
        // Leaves before the match is counted, so that deaths per match stay right.
        if (!deaths) return;
        ++laner.matches;
        for (const std::int64_t in_lane : *deaths) laner.deaths += in_lane;
        add_recent(position, *deaths);
    }
}

void GankGrowthTotals::add_jungler(const Json& row) {
    const auto ganks = lane_counts(row["ganksSucceededByLane"]);
    const auto early = small_count(row["earlyGanksSucceeded"]), counters = small_count(row["counterGanksSucceeded"]);
    // All counts are checked before the first total changes.
    if (!ganks || !early || !counters) return;
    ++jungle_.matches;
    // Adds 1 for a match with any early gank, however many there were: 3 early ganks still make
    // one early match.
    jungle_.early_matches += *early > 0;
    jungle_.counters += *counters;
    for (std::size_t i = 0; i < ganks->size(); ++i) jungle_.ganks[i] += (*ganks)[i];
    add_recent("JUNGLE", *ganks);
}

// What a match tells by itself: how often he was caught in it, or caught others as a jungler
void GankGrowthTotals::add_recent(std::string_view position, const LaneCounts& counts) {
    constexpr std::size_t most = 40;
    const std::int64_t sum = std::accumulate(counts.begin(), counts.end(), std::int64_t{});
    // The first 40 stay and later ones are dropped, so matches must be added newest first. Lanes
    // of {1, 0, 2} are kept as a count of 3.
    if (recent_.size() < most) recent_.push_back(Json::object({{"position", position}, {"count", sum}}));
}

Json GankGrowthTotals::summary() const {
    const auto laner = [](const Laner& totals) {
        return Json::object({{"matches", totals.matches}, {"deaths", totals.deaths}});
    };
    return Json::object({{"top", laner(top_)},
                         {"mid", laner(mid_)},
                         {"adc", laner(adc_)},
                         {"support", laner(support_)},
                         {"jungle", Json::object({{"matches", jungle_.matches},
                                                  {"top", jungle_.ganks[0]},
                                                  {"mid", jungle_.ganks[1]},
                                                  {"bot", jungle_.ganks[2]},
                                                  {"earlyMatches", jungle_.early_matches},
                                                  {"counters", jungle_.counters}})},
                         {"recent", recent_}});
}

}
