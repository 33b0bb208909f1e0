/*
 * Counts who shared the player's team over a span of matches. For each match the player's own row
 * gives the team; the others of that team are added up by puuid in a map, with names and icons
 * taken from the identity first and from the participant second. The sums then become JSON rows,
 * sorted and cut to the number shown.
 */
#include "services/match_history/duo_partners.hpp"
#include <algorithm>
#include <map>
#include "base/game/match_fields.hpp"
#include "base/game/match_order.hpp"
#include "base/game/match_record.hpp"
#include "services/bridge/champion_catalog.hpp"

namespace tarnivel::match_history {

namespace {

constexpr std::size_t shown_partners = 5;
constexpr std::string_view unnamed = "队友";

// Who a participant is stands in an identity beside the list, or in the participant himself.
const Json& identity_of(const Json& match, const Json& participant) {
    // Static because a reference is returned: a local value would be gone when the caller reads
    // it.
    static const Json none;
    const std::int64_t id = lenient_i64(participant["participantId"]);
    // An id below 1 matches no identity, so participants without a usable id aren't given the
    // first identity that lacks one too.
    for (const Json& identity : match["participantIdentities"].items())
        if (id >= 1 && lenient_i64(identity["participantId"]) == id) return identity["player"];
    return none;
}

std::string champion_name(const bridge::BridgeState& state, const Json& participant) {
    const std::int64_t id = lenient_i64(participant["championId"]);
    if (id < 1) return {};
    const auto champion = bridge::champion_entry_for_id(state, id);
    const std::string_view name = champion ? trim(champion->name) : "";
    return name.empty() ? fmt::format("Champion {}", id) : std::string(name);
}

std::string_view partner_name(const Json& identity, const Json& participant) {
    // The first name that isn't blank wins, in this order.
    for (const Json& name : JsonValues{identity["gameName"], participant["riotIdGameName"], identity["summonerName"],
                                       participant["summonerName"]})
        if (const std::string_view text = json_trimmed_string(name); !text.empty()) return text;
    return unnamed;
}

std::int64_t icon_of(const Json& identity, const Json& participant) {
    // The first record that has either member decides, even when its value is 0; the participant
    // is looked at only when the identity has neither.
    for (const Json& record : JsonValues{identity, participant})
        if (const Json* icon = first_member(record, {"profileIcon", "profileIconId"})) return lenient_i64(*icon);
    return 0;
}

struct Partner {
    std::string name, champion;
    std::int64_t icon = 0, games = 0, wins = 0;

    Json to_json(const std::string& puuid) const {
        // Games is at least 1 here, because a partner is counted as soon as he is put in the map.
        // With 3 wins in 7 games the text is "42.9%".
        const double rate = static_cast<double>(wins) / static_cast<double>(games) * 100;
        return Json::object({{"id", puuid},
                             {"name", name},
                             {"profileIconId", icon},
                             {"champion", champion},
                             {"games", games},
                             {"wins", wins},
                             {"winRate", fmt::format("{:.1f}%", rate)}});
    }
};

}

Json compute_duo_partners(const bridge::BridgeState& state, std::span<const Json> matches, std::string_view puuid) {
    std::map<std::string, Partner, std::less<>> partners;
    for (const Json& match : matches) {
        // Without a puuid, or when the player isn't found in the match, team stays 0 and the match
        // is skipped.
        const Json* player = trim(puuid).empty() ? nullptr : find_match_participant(match, puuid);
        const std::int64_t team = player ? lenient_i64((*player)["teamId"]) : 0;
        if (team < 1) continue;
        for (const Json& other : match["participants"].items()) {
            // The player's own row is told apart by its address, not by comparing ids.
            if (&other == player || lenient_i64(other["teamId"]) != team) continue;
            const Json& identity = identity_of(match, other);
            std::string_view id = json_trimmed_string(identity["puuid"]);
            if (id.empty()) id = json_trimmed_string(other["puuid"]);
            if (id.empty()) continue;
            Partner& partner = partners[std::string(id)];
            // Name and champion are overwritten by each further match, so the last one in the span
            // decides them. An icon is replaced only by another above zero.
            partner.name = partner_name(identity, other);
            partner.champion = champion_name(state, other);
            if (const std::int64_t icon = icon_of(identity, other); icon > 0) partner.icon = icon;
            partner.games += 1;
            partner.wins += json_bool_lenient(stat_or_own(other, "win"));
        }
    }
    Json::Items found;
    for (const auto& [id, partner] : partners) found.push_back(partner.to_json(id));
    // The map yields rows in order of puuid, and the stable sort keeps that order among rows it
    // holds equal.
    std::ranges::stable_sort(found, most_games_first);
    found.resize(std::min(found.size(), shown_partners));
    return found;
}

}
