/*
 * Joins the events of an earlier reading of a match with those of a newer one whose list has
 * started over. It first looks whether the new list merely goes on from the old, or whether the
 * clock points to another match, and changes nothing in these cases. Otherwise the known events
 * come first and the new ones follow. Only the newer document is written to.
 */
#include "services/live_client/event_list.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::live_client {

namespace {

constexpr double longest_step_back = 30;  // a clock that goes back further is another match's

bool happens_once(std::string_view name) {
    return one_of(name, {"GameStart", "MinionsSpawning", "FirstBrick", "FirstBlood"});
}

// The same thing told twice: its number and the fraction of its second may differ.
bool is_same(const Json& event, const Json& other) {
    const std::string_view name = text_of(event["EventName"]);
    if (name != text_of(other["EventName"])) return false;
    if (happens_once(name)) return true;
    // Times of 100.2 and 101 can be the same event, 100 and 101.5 can't. Without a time on both
    // sides they count as different.
    const auto at = event["EventTime"].as_f64(), other_at = other["EventTime"].as_f64();
    // Equal sizes are needed because the loop sees only the members of one side; an extra member
    // of the other would go unnoticed.
    return at && other_at && std::abs(*at - *other_at) <= 1 && event.size() == other.size() &&
           std::ranges::all_of(event.members(), [&](const Json::Member& member) {
               return one_of(member.key, {"EventID", "EventTime"}) || member.value == other[member.key];
           });
}

// Compares a single position: with 5 known events, told[4] must match the fifth. The known list
// mustn't be empty, which the caller checks first.
bool goes_on(std::span<const Json> known, std::span<const Json> told) {
    return told.size() >= known.size() && is_same(known.back(), told[known.size() - 1]);
}

}

void continue_events(const Json& before, Json& document) {
    const auto known = snapshot_events(before), told = snapshot_events(document);
    // With a last time of 600, a new clock at 580 is still the same match, as 610 isn't below 600;
    // at 500 it is another's.
    const double last_time = snapshot_game_time(before).value_or(0);
    if (known.empty() || goes_on(known, told) ||
        snapshot_game_time(document).value_or(0) + longest_step_back < last_time)
        return;

    Json::Items all(known.begin(), known.end());
    std::int64_t number = 0;
    // Numbering goes on from the highest known id, not from the count: after a 7 the first added
    // event gets 8.
    for (const Json& event : known) number = std::max(number, event["EventID"].as_i64().value_or(0));
    for (const Json& event : told) {
        if (std::ranges::any_of(known, [&](const Json& other) { return is_same(event, other); })) continue;
        all.push_back(event);
        all.back().set("EventID", ++number);
    }
    document.member("events").set("Events", std::move(all));
}

}
