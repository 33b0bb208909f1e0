/*
 * Looks up a player in a roster and expects an index, or nothing when two entries fit or the names
 * contradict each other.
 */
#include "base/game/participant_match.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(ParticipantMatch, AnswersOnlyWhenOneCanBeMeant) {
    const Json roster = parsed(R"([
        {"riotId": "Lux Fan#EUW", "summonerName": "Lux Fan"},
        {"riotId": "Twin#EUW", "summonerName": "Twin", "puuid": "p2"},
        {"riotId": "Twin#NA1", "summonerName": "Twin"},
        {"summonerName": "Alone"}])");
    // Case and spaces don't matter in a Riot id. A puuid outweighs the name, and Lux Fan with
    // another tag is refused although the summoner name fits.
    const std::tuple<const char*, std::optional<std::size_t>> cases[] = {
        {R"({"riotId": " luxfan#euw"})", 0},
        {R"({"gameName": "alone"})", 3},
        {R"({"puuid": "p2", "gameName": "whatever"})", 1},
        {R"({"puuid": "p9", "gameName": "Alone"})", std::nullopt},  // the roster has puuids, and not this one
        {R"({"summonerName": "Twin"})", std::nullopt},
        {R"({"summonerName": "Lux Fan", "riotId": "Lux Fan#NA1"})", std::nullopt},
        {R"({"summonerName": 7})", std::nullopt},
        {R"({})", std::nullopt}};
    for (const auto& [player, expected] : cases)
        EXPECT_EQ(match_participant(roster.items(), parsed(player)), expected) << player;
    EXPECT_FALSE(match_participant({}, parsed(R"({"riotId": "A#B"})")));
    // The name Me fits, but the Riot ids differ, and that is enough to refuse.
    const Json names = parsed(R"([{"summonerName": "Me", "riotId": "Other#EUW"}])");
    EXPECT_FALSE(match_participant(names.items(), parsed(R"({"puuid": "x", "gameName": "Me", "riotId": "Me#EUW"})")));
}

}
}
