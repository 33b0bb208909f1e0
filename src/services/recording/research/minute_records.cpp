/*
 * Sums up a match minute by minute as its records stream in. count opens the minute and tallies
 * the record, then add_state may compare that sample's state with the last one of the same minute,
 * and take hands over all minutes and leaves the object empty for reuse. Records should arrive in
 * order of time, because the first and last entries follow the order of calls. The source name is
 * held as a view, so its text must outlive the object.
 */
#include "services/recording/research/minute_records.hpp"
#include <algorithm>

namespace tarnivel::recording {

namespace {

// Keeps a small part of a sample, as each minute stores two of these whole. changes_between reads
// its result, so a field compared there must be copied here.
Json state_snapshot(const Json& shown) {
    const Json& self = shown["self_state"];
    Json players = Json::array();
    for (const Json& player : shown["players"].items()) {
        Json entry = Json::object();
        for (const char* key : {"player_ref", "champion", "level", "is_dead", "scores"}) entry.set(key, player[key]);
        players.push(std::move(entry));
    }
    return Json::object({{"self_state", Json::object({{"level", self["level"]},
                                                      {"current_gold", self["current_gold"]},
                                                      {"health_ratio", self["health"]["ratio"]},
                                                      {"resource_ratio", self["resource"]["ratio"]}})},
                         {"players", std::move(players)},
                         {"player_perspective_positions", shown["player_perspective_positions"]},
                         {"lane_pressure", shown["lane_pressure"]}});
}

// Pairs players by player_ref, not by position. A player missing from the earlier state, or a
// value that is null on either side, yields no change: it is unknown, not altered. A kill more is
// told as field "scores/kills", from 2 to 3.
Json changes_between(const Json& before, const Json& now) {
    Json changes = Json::array();
    const auto earlier = before["players"].items();
    for (const Json& player : now["players"].items()) {
        const Json& who = player["player_ref"];
        const auto same = std::ranges::find_if(earlier, [&](const Json& other) { return other["player_ref"] == who; });
        if (same == earlier.end()) continue;
        for (const std::string_view field :
             {"/level", "/is_dead", "/scores/kills", "/scores/deaths", "/scores/assists"}) {
            const Json &from = same->at_pointer(field), &to = player.at_pointer(field);
            if (!from.is_null() && !to.is_null() && from != to)
                changes.push(
                    Json::object({{"player_ref", who}, {"field", field.substr(1)}, {"from", from}, {"to", to}}));
        }
    }
    return changes;
}

}

void MinuteRecords::count(std::uint64_t time_ms) {
    // Integer division rounds down to the minute: 125000 becomes 120000.
    const std::uint64_t start = time_ms / minute_ms * minute_ms;
    auto [found, is_new] = minutes_.try_emplace(start);
    Json& minute = found->second;
    if (is_new)
        minute = Json::object({{"start_ms", start},
                               {"end_ms", start + minute_ms},
                               {"source_counts", Json::object({{source_, 0}})},
                               {"first_time_ms", time_ms},
                               {"state_changes", Json::array()}});
    Json& count = minute.member("source_counts").member(source_);
    count = count.as_u64().value_or(0) + 1;
    minute.set("last_time_ms", time_ms);
}

// Call count with the same time first: at() throws for a minute that isn't open yet.
void MinuteRecords::add_state(std::uint64_t time_ms, const Json& shown) {
    constexpr std::size_t most_changes = 20;
    Json& minute = minutes_.at(time_ms / minute_ms * minute_ms);
    Json state = state_snapshot(shown);
    if (const Json* last = std::as_const(minute).find("last_state")) {
        Json changes = changes_between(*last, state);
        // After 20 entries further changes only set the truncated flag. last_state still moves on,
        // so the minute's end stays right.
        if (std::as_const(changes).empty()) {
        } else if (std::as_const(minute)["state_changes"].size() >= most_changes) {
            minute.set("state_changes_truncated", true);
        } else {
            minute.member("state_changes")
                .push(Json::object({{"game_time_ms", time_ms}, {"changes", std::move(changes)}}));
        }
    } else {
        // Each minute starts afresh, so a change between the last sample of one and the first of
        // the next is not listed.
        minute.set("first_state", state);
    }
    minute.set("last_state", std::move(state));
}

Json MinuteRecords::take() {
    Json::Items minutes;
    for (auto& [start, minute] : minutes_) minutes.push_back(std::move(minute));
    minutes_.clear();
    return minutes;
}

}
