/*
 * Checks how loose profile and ranked documents become uniform player data, and how long loaded
 * results are kept. The readers take numbers given as text, fall back from blank fields to others,
 * and give null or nothing where a value can't be used. The cache tests pass the time in as an
 * argument, so expiry is checked to the millisecond without waiting.
 */
#include "services/lcu/inspector/player_data.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

// A blank gameName counts as missing and displayName takes its place, trimmed. Of the two levels
// summonerLevel wins, so 7 and not 30. Without any name there is no identity, even if a tag line
// is known.
TEST(PlayerData, Identity) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"gameName":" ","displayName":" Faker ","riotIdTagline":"KR1","profileIconId":"5","level":30})",
         R"({"gameName":"Faker","tagLine":"KR1","profileIconId":5,"summonerLevel":30})"},
        {R"({"name":"A","summonerLevel":7,"level":30})",
         R"({"gameName":"A","tagLine":"","profileIconId":0,"summonerLevel":7})"},
        {R"({"tagLine":"KR1"})", "null"},
        {"null", "null"},
    };
    for (const auto& [profile, identity] : cases)
        EXPECT_EQ(build_player_identity(parsed(profile)), parsed(identity)) << profile;
}

TEST(PlayerData, RankedRows) {
    // Normal and TFT queues are left out. A blank tier gives way to ratedTier, and rank goes
    // before division, so IV and not I. 12.5 is no whole number and becomes null, while " 12 " is
    // read as 12. The second solo row adds no entry.
    const Json listed = parsed(R"({"queues":[{"queueType":"NORMAL"},{"queueType":"RANKED_TFT"},
        {"queueType":" RANKED_FLEX_SR ","tier":" ","ratedTier":"GOLD","division":"II","leaguePoints":12.5,"wins":" 12 "},
        {"queueType":"RANKED_SOLO_5x5","tier":"IRON","rank":"IV","division":"I","losses":3},
        {"queueType":"RANKED_SOLO_5x5"}]})");
    EXPECT_EQ(ranked_queue_entries(listed), parsed(R"([
        {"queueType":"RANKED_FLEX_SR","tier":"GOLD","division":"II","leaguePoints":null,"wins":12,"losses":null},
        {"queueType":"RANKED_SOLO_5x5","tier":"IRON","division":"IV","leaguePoints":null,"wins":null,"losses":3}])"));
    // With an empty list the map is read instead, where the queue's name is the key and not a
    // field.
    const Json mapped = parsed(R"({"queues":[],"queueMap":{"RANKED_SOLO_5x5":{"tier":"IRON"},"RANKED_TFT":{}}})");
    EXPECT_EQ(ranked_queue_entries(mapped)[0]["queueType"], "RANKED_SOLO_5x5");
    EXPECT_EQ(ranked_queue_entries(mapped).size(), 1u);
}

TEST(PlayerData, RankedSeason) {
    // The start is text and the end a number, and both forms must be read.
    const std::string season = R"({"currentSeasonId":9,"currentSeasonStart":"100","currentSeasonEnd":200})";
    auto document = [&](std::string_view queues, std::string_view season_queue) {
        return parsed(fmt::format(R"({{{},"seasons":{{"{}":{}}}}})", queues, season_queue, season));
    };
    const char *solo = "RANKED_SOLO_5x5", *flex = "RANKED_FLEX_SR";
    struct Case {
        const char* name;
        Json ranked;
        std::string expected;
    };
    // Unusable totals cost just the record, and the season stays. This holds for -1 and for
    // 4294967296, which is 2^32 and one more than 32 bits can hold. If solo is listed without a
    // season, flex doesn't step in for it.
    const Case cases[] = {
        {"solo", document(R"("queues":[{"queueType":"RANKED_SOLO_5x5","wins":3,"losses":2}])", solo),
         "q_420 420 from 100 3:2"},
        {"flex alone", document(R"("queueMap":{"RANKED_FLEX_SR":{"wins":-1,"losses":2}})", flex),
         "q_440 440 from 100 none"},
        {"too many wins", document(R"("queueMap":{"RANKED_SOLO_5x5":{"wins":4294967296,"losses":2}})", solo),
         "q_420 420 from 100 none"},
        {"solo without a season", document(R"("queueMap":{"RANKED_SOLO_5x5":{},"RANKED_FLEX_SR":{}})", flex), "none"},
        {"no queue", document(R"("queues":[])", solo), "none"},
    };
    auto described = [](const std::optional<RankedSeasonContext>& context) -> std::string {
        if (!context) return "none";
        const auto& record = context->rankedRecord;
        return fmt::format("{} {} from {} {}", context->queueTag, context->queueId, context->seasonStart,
                           record ? fmt::format("{}:{}", record->wins, record->losses) : "none");
    };
    for (const Case& c : cases) EXPECT_EQ(described(resolve_ranked_season_context(c.ranked)), c.expected) << c.name;
}

LoadedPlayer player(PlayerCoverage coverage) {
    return std::make_shared<PlayerLoadResult>(PlayerLoadResult{.coverage = coverage});
}

TEST(PlayerResultCache, KeepsWhatWasFoundForLonger) {
    PlayerResultCache cache;
    cache.put("found", player({.profile = true}), 1000);
    cache.put("nothing", player({}), 1000);
    // Stored at 1000, an empty result lasts 15 seconds: 15'999 still finds it, 16'000 doesn't. A
    // result with some coverage lasts 180 seconds, until 181'000.
    EXPECT_TRUE(cache.get("nothing", 15'999));
    EXPECT_FALSE(cache.get("nothing", 16'000));
    // Asking for the expired entry also removed it, so "found" is the one left.
    EXPECT_EQ(cache.size(), 1u);
    EXPECT_TRUE(cache.get("found", 180'999));
    EXPECT_FALSE(cache.get("found", 181'000));
}

TEST(PlayerResultCache, ForgetsWhoWasntLookedAtForTheLongestTime) {
    PlayerResultCache cache;
    // Fills the cache to its limit of 128, all with the same time, so that order of use and not
    // age decides who goes.
    for (int i = 0; i < 128; ++i) cache.put(std::to_string(i), player({.profile = true}), 0);
    // Looking at "0" makes it the latest used and leaves "1" as the oldest, which the next put
    // pushes out.
    EXPECT_TRUE(cache.get("0", 0));
    cache.put("new", player({}), 0);
    EXPECT_EQ(cache.size(), 128u);
    EXPECT_TRUE(cache.get("0", 0));
    EXPECT_FALSE(cache.get("1", 0));
}

}
}
