/*
 * Turns the two teams of a match context into flat player entries and finds such entries again by
 * participant number. match_context_roster makes the list, and a MatchRoster is an index of
 * pointers into a list like it; label and team both look players up through player.
 */
#include "commands/postgame/payload/match_roster.hpp"
#include <fmt/format.h>
#include "base/core/json_conversions.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/payload/review_labels.hpp"

namespace tarnivel::commands {

namespace {

// name prefers riotId and falls back to summonerName. Without a focus slot nobody is marked, not
// even a row whose own slot is empty.
Json roster_entry(const Json& row, std::string_view side, std::string_view focus_slot) {
    const std::string_view slot = json_trimmed_string(row["slot"]);
    const std::string_view riot_id = json_trimmed_string(row["riotId"]);
    const std::string_view summoner = json_trimmed_string(row["summonerName"]);
    return Json::object({
        {"champion", row["championKey"]},
        {"championId", row["championId"]},
        {"identity_id", fmt::format("{}_{}_{}", review_labels::client, side, slot)},
        {"is_focus_player", !focus_slot.empty() && slot == focus_slot},
        {"name", riot_id.empty() ? summoner : riot_id},
        {"participantId", row["participantId"]},
        {"puuid", row["puuid"]},
        {"riotId", text_or_null(riot_id)},
        {"role", row["role"]},
        {"slot", slot},
        {"source_of_truth", Json::array({review_labels::roster})},
        {"summonerName", text_or_null(summoner)},
        {"team", ascii_upper(side)},
    });
}

}

Json::Items match_context_roster(const Json& context) {
    const std::string_view focus_slot = json_trimmed_string(context["focus"]["slot"]);
    Json::Items players;
    for (const char* side : {"ally", "enemy"})
        for (const Json& row : context["teams"][side].items()) players.push_back(roster_entry(row, side, focus_slot));
    return players;
}

// Stores addresses, so the list must not grow or be reordered while the roster is in use. Numbers
// below 1 are skipped, and of two entries with the same number the later one wins.
MatchRoster::MatchRoster(const Json::Items& players) {
    for (const Json& player : players)
        if (const std::int64_t id = timeline_json_int(player["participantId"]); id > 0)
            players_.insert_or_assign(id, &player);
}

const Json& MatchRoster::player(std::int64_t participant) const {
    // Static, because the returned reference has to outlive the call.
    static const Json none;
    const auto found = players_.find(participant);
    return found == players_.end() ? none : *found->second;
}

std::string MatchRoster::label(std::int64_t participant) const {
    if (participant < 1) return "unknown";
    const Json& entry = player(participant);
    const std::string_view slot = json_trimmed_string(entry["slot"]), champion = json_trimmed_string(entry["champion"]);
    // Covers both a number missing from the roster and an entry with neither slot nor champion.
    if (slot.empty() && champion.empty()) return fmt::format("P{}", participant);
    return fmt::format("{}{}{}", slot, slot.empty() || champion.empty() ? "" : " ", champion);
}

std::string_view MatchRoster::team(std::int64_t participant) const { return text_of(player(participant)["team"]); }

}
