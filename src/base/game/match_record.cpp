/*
 * Flattens one player's part of a match into a record with the same keys whatever source the
 * details came from. It finds the participant, reads his figures from several possible places and
 * names, and then relates them to sums over his team. An unknown figure stays null instead of
 * becoming 0, so that a share is never worked out from a guess. The small readers at the end give
 * the ids of matches from records, list entries and requests.
 */
#include "base/game/match_record.hpp"
#include <algorithm>
#include <numeric>
#include "base/game/challenge_statistics.hpp"

namespace tarnivel {

namespace {

using Number = std::optional<double>;

// --- The player ---

// The places from 1 to 6. Ids that no augment has are dropped.
Json collect_augment_ids(const Json& participant) {
    // A list under the participant's own "augmentIds" goes before the one in his statistics. Where
    // the chosen value is no list, the six numbered fields are read instead. The order stays and
    // gaps close: 12, 0, 2000000, 15 gives 12, 15.
    constexpr std::size_t places = 6;
    constexpr std::int64_t largest_id = 1'000'000;
    const Json& own = participant["augmentIds"];
    const Json& listed = participant.contains("augmentIds") ? own : statistics_of(participant)["augmentIds"];
    Json ids = Json::array();
    for (std::size_t place = 0; place < places; ++place) {
        const Json& value =
            listed.is_array() ? listed[place] : stat_or_own(participant, "playerAugment" + std::to_string(place + 1));
        if (const std::int64_t id = json_i64_or_zero(value); id >= 1 && id <= largest_id) ids.push(id);
    }
    return ids;
}

// The position that the game assigned; older details only have what the client guessed.
Json participant_position_value(const Json& participant, std::string_view guess) {
    // The order is by name first and by place second: "teamPosition" in the statistics goes before
    // "individualPosition" of the participant himself. A key that is there ends the search, even
    // with an empty value. The lane and the role therefore come out the same when the game
    // assigned a position, and differ only by the guess.
    for (std::string_view key : {"teamPosition", "individualPosition", "position"}) {
        if (const Json* found = participant.find(key)) return *found;
        if (const Json* found = participant["stats"].find(key)) return *found;
    }
    if (const Json* found = participant.find(guess)) return *found;
    if (const Json* found = participant["stats"].find(guess)) return *found;
    return participant["timeline"][guess];
}

// --- The team ---

std::int64_t team_of(const Json& record) { return lenient_i64(participant_stat(record, "teamId")); }

struct TeamSums {
    double kills = 0, damage = 0;
};

// The player himself is part of the sums, as his share needs it. A figure that can't be read adds
// 0.
TeamSums team_sums(const Json& detail, std::int64_t team) {
    TeamSums sums;
    for (const Json& participant : detail["participants"].items()) {
        if (team_of(participant) != team) continue;
        sums.kills += json_finite_f64(stat_or_own(participant, "kills")).value_or(0);
        sums.damage += json_finite_f64(stat_or_own(participant, "totalDamageDealtToChampions")).value_or(0);
    }
    return sums;
}

// Tries the team's "objectives" first, then an object of that name in the team itself, then the
// flat alternatives in their order. A count of 0 is a known count and ends the search.
Number team_objective_count(const Json& team, std::string_view name, Keys alternatives) {
    const Json* nested = team["objectives"].find(name);
    if (!nested || !nested->contains("kills")) nested = team.find(name);
    if (nested)
        if (auto count = json_finite_f64((*nested)["kills"])) return count;
    for (std::string_view key : alternatives)
        if (auto count = json_finite_f64(stat_or_own(team, key))) return count;
    return {};
}

// Of those that are known
Number sum(std::initializer_list<Number> numbers) {
    // Starts as nothing, not as 0, to tell "none taken" from "not known": nothing, 2, nothing and
    // 1 give 3, while four unknown numbers give nothing.
    Number total;
    for (const Number& number : numbers)
        if (number) total = total.value_or(0) + *number;
    return total;
}

// Null instead of a division by zero, as for a team without kills.
Json share(double part, double whole) { return whole > 0 ? Json(part / whole) : Json(); }

// A ratio that the source tells goes before the one worked out here. One that is there but can't
// be read as a number leads to the calculation too.
Json objective_participation(const Json& participant, Number own, Number of_team) {
    constexpr std::string_view key = "objectiveParticipation";
    const Json* told = statistics_of(participant).find(key);
    if (!told) told = participant.find(key);
    if (!told) told = find_challenge_value(participant, key);
    // 65 becomes 0.65. Exactly 1 stays and means all of them, so a ratio and a percentage are told
    // apart by being above 1.
    if (const Number ratio = told ? json_finite_f64(*told) : Number())
        return *ratio > 1 ? *ratio / 100 : *ratio;  // some sources tell it in percent
    return own && of_team ? share(*own, *of_team) : Json();
}

}

Json build_participant_record(const Json& detail, std::string_view puuid) {
    // Full details have these figures inside their participants; one of them at the top marks a
    // record that is flat already. The puuid isn't compared in that case.
    if (first_member(detail, {"championId", "kills", "totalDamageDealtToChampions"})) return detail;
    const Json* found = find_match_participant(detail, puuid);
    // With a single participant there is no one to confuse him with, so he is taken even when the
    // puuid doesn't lead to him.
    if (!found && names_one_player(detail)) found = &detail["participants"][0];
    if (!found) return {};
    const Json& participant = *found;
    const Json& stats = statistics_of(participant);
    const auto metric = [&](Keys keys) { return first_participant_metric(participant, keys); };

    const std::int64_t team_id = team_of(participant);
    const auto teams = detail["teams"].items();
    // The same reader serves participants and teams, since both have a "teamId". Where no team
    // fits, its objectives are unknown and not 0.
    const auto team = std::ranges::find(teams, team_id, team_of);
    const auto of_team = [&](std::string_view name, Keys alternatives) {
        return team == teams.end() ? Number() : team_objective_count(*team, name, alternatives);
    };
    const Number dragons = metric({"dragonTakedowns", "dragonKills"}),
                 barons = metric({"baronTakedowns", "baronKills"});
    const Number heralds = metric({"riftHeraldTakedowns", "riftHeraldKills"});
    const Number towers = metric({"turretTakedowns", "turretKills", "towersKilled"});
    // The same four kinds as in the player's own sum below, so that the participation compares
    // like with like.
    const Number team_objectives =
        sum({of_team("dragon", {"dragonKills", "dragonsKilled"}), of_team("baron", {"baronKills", "baronsKilled"}),
             of_team("riftHerald", {"riftHeraldKills", "heraldKills", "riftHeraldsKilled"}),
             of_team("tower", {"towerKills", "towersKilled", "turretKills"})});

    // One true value is enough, in the statistics or in the participant himself. First blood thus
    // counts for the kill and for the assist.
    const auto any_true = [&](Keys keys) {
        return std::ranges::any_of(
            keys, [&](auto key) { return json_bool_lenient(stats[key]) || json_bool_lenient(participant[key]); });
    };
    // The team's kills and damage and the two shares start as null and are filled in further down,
    // so the keys exist even where the team is missing.
    Json record = Json::object({
        {"augmentIds", collect_augment_ids(participant)},
        {"baronsParticipated", barons},
        {"challengeStats", build_challenge_stats(participant)},
        {"controlWardsBought",
         metric({"visionWardsBoughtInGame", "controlWardsBought", "controlWardsPlaced", "detectorWardsPlaced"})},
        {"damageShare", {}},
        {"dragonsParticipated", dragons},
        {"firstBloodParticipation", any_true({"firstBloodKill", "firstBloodAssist"})},
        {"heraldsParticipated", heralds},
        {"killParticipation", {}},
        {"lane", participant_position_value(participant, "lane")},
        {"objectiveParticipation",
         objective_participation(participant, sum({dragons, barons, heralds, towers}), team_objectives)},
        {"participantId", participant["participantId"]},
        {"role", participant_position_value(participant, "role")},
        {"spell1Id", first_present_key(participant, {"spell1Id", "summoner1Id"})},
        {"spell2Id", first_present_key(participant, {"spell2Id", "summoner2Id"})},
        {"teamDamage", {}},
        {"teamKills", {}},
        {"teamObjectives", team_objectives},
        {"towersParticipated", towers},
        {"wardsKilled", metric({"wardsKilled", "wardTakedowns"})},
        {"wardsPlaced", metric({"wardsPlaced", "stealthWardsPlaced"})},
    });
    // Copied under their own names without conversion, so a text stays a text.
    for (std::string_view key : {"championId",
                                 "championName",
                                 "teamId",
                                 "win",
                                 "kills",
                                 "deaths",
                                 "assists",
                                 "totalMinionsKilled",
                                 "neutralMinionsKilled",
                                 "totalDamageDealtToChampions",
                                 "totalDamageTaken",
                                 "item0",
                                 "item1",
                                 "item2",
                                 "item3",
                                 "item4",
                                 "item5",
                                 "item6",
                                 "goldEarned",
                                 "visionScore"})
        record.set(key, stat_or_own(participant, key));

    // A row of the client's history has the player alone. Sums over him would make every share his own.
    if (!names_one_player(detail)) {
        const TeamSums sums = team_sums(detail, team_id);
        const auto own = [&](std::string_view key) { return json_finite_f64(stats[key]).value_or(0); };
        record.set("teamKills", sums.kills);
        record.set("teamDamage", sums.damage);
        // Kills and assists both count as taking part: 5 kills and 7 assists among 20 team kills
        // give 0.6.
        record.set("killParticipation", share(own("kills") + own("assists"), sums.kills));
        record.set("damageShare", share(own("totalDamageDealtToChampions"), sums.damage));
    }
    return record;
}

// The pointer leads into the details and holds only as long as they do.
const Json* find_match_participant(const Json& detail, std::string_view puuid) {
    puuid = trim(puuid);
    const auto participants = detail["participants"].items();
    const auto is_player = [&](const Json& value) { return ascii_equal(json_trimmed_string(value), puuid); };
    const auto find = [&](auto matches) -> const Json* {
        const auto found = std::ranges::find_if(participants, matches);
        return found == participants.end() ? nullptr : &*found;
    };

    // Some details keep the puuid in a table of identities, apart from the figures. The
    // participant's id links the two, and once it is found it decides alone: if no participant has
    // it, the puuids of the participants aren't tried.
    std::int64_t id = 0;
    for (const Json& identity : detail["participantIdentities"].items()) {
        if (!is_player(identity["player"]["puuid"])) continue;
        id = lenient_i64(identity["participantId"]);
        break;
    }
    if (id >= 1) return find([&](const Json& each) { return lenient_i64(each["participantId"]) == id; });
    return puuid.empty() ? nullptr : find([&](const Json& each) { return is_player(each["puuid"]); });
}

bool names_one_player(const Json& detail) { return detail["participants"].size() == 1; }

// The metadata is asked only where the record has no "gameId" key at all; one that can't be read
// doesn't lead there.
std::int64_t match_game_id(const Json& record) {
    const Json* own = record.find("gameId");
    return lenient_i64(own ? *own : record["metadata"]["gameId"]);
}

std::int64_t listed_game_id(const Json& entry) { return lenient_i64(first_present_key(entry, {"gameId", "game_id"})); }

// Takes the first argument as a bare id, or else as an object that names it.
std::int64_t request_game_id(std::span<const Json> arguments) {
    if (arguments.empty()) return 0;
    const Json& request = arguments.front();
    if (const std::int64_t id = lenient_i64(request); id >= 1) return id;
    return lenient_i64(first_present_key(request, {"gameId", "game_id", "id"}));
}

}
