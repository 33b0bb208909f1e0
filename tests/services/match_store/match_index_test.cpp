/*
 * Stores match history pages and single summaries for an account, then reads them back as a list,
 * by game id or as recent matches. Pages add to what is stored, so the tests store twice and look
 * at which side won. The winner depends on the source, on how full a summary is and on whether the
 * caller lets it overwrite. Some tests change rows through SQL between the calls, to damage them
 * or to make them look old.
 */
#include "services/match_store/match_index.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

constexpr const char* account = "riot:p-1";

// Both arguments go into the text unescaped, so matches must be JSON already. The doubled braces
// are fmt's way to write one.
Json page_of(std::string_view source, std::string_view matches) {
    return parsed(fmt::format(R"({{"source":"{}","matches":{}}})", source, matches));
}

std::string text_of_list(const Json& page) {
    std::string text;
    for (const Json& match : page["matches"].items())
        text += fmt::format("{}{}", text.empty() ? "" : " ", match["gameId"].to_text());
    return text;
}

// The list is ordered by creation time, newest first, whichever spelling the keys have: times 10,
// 30, 20 and none give the games 2, 3, 1, 4. The second page has no source, so "lcu" stays,
// trimmed of its spaces, while its rank replaces "gold". A negative sync time isn't taken over.
TEST(MatchIndex, APageComesBackAsTheWholeList) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(read_local_match_index(account).value());
    ASSERT_TRUE(
        store_match_history_page(account, parsed(R"({"source":" lcu ","lastSyncTime":-5,"rank":"gold","matches":[
        {"gameId":1,"gameCreation":10},{"game_id":"2","game_creation":"30"},{"gameId":3,"gameCreation":20}]})")));
    ASSERT_TRUE(store_match_history_page(account, parsed(R"({"rank":"silver","matches":[{"gameId":4}]})")));
    Json list = read_local_match_index(account).value().value();
    EXPECT_EQ(list["matches"].size(), 4u);
    EXPECT_EQ(list["matches"][0]["game_id"], "2");
    EXPECT_EQ(list["matches"][3]["gameId"], 4);
    EXPECT_GT(list["lastSyncTime"].as_i64().value_or(0), 0);
    list.erase("matches");
    list.erase("lastSyncTime");
    EXPECT_EQ(list.to_text(),
              R"({"duoPartners":[],"puuid":"p-1","rank":"silver","scannedMatches":4,"source":"lcu","version":"1"})");
}

// A gameId that is present but 0 or null isn't made good by game_id. The valid match in front of
// the bad one must not be stored either, hence the empty index at the end.
TEST(MatchIndex, APageWithAMatchThatHasNoIdIsRefusedWhole) {
    const test::MatchDataFolder data;
    for (const char* match : {R"({"gameId":0,"game_id":5})", R"({"gameId":null,"game_id":5})", "{}", "7"}) {
        const auto stored =
            store_match_history_page(account, page_of("lcu", fmt::format(R"([{{"gameId":1}},{}])", match)));
        EXPECT_EQ(stored.error().text(), "match index row missing game id") << match;
    }
    EXPECT_FALSE(read_local_match_index(account).value());
}

// The same match from two sources. What the list shows, its source, its time and queue, and its coverage.
TEST(MatchIndex, WhatTheMatchHistoryServiceTellsIsKept) {
    const std::string players = "[0,1,2,3,4,5,6,7,8,9]";
    // Ten participants with ten identities make a summary full here; the others in the table have
    // neither.
    const std::string whole = R"("participants":)" + players + R"(,"participantIdentities":)" + players;
    struct Case {
        const char* name;
        const char* first_source;
        std::string first;
        const char* second_source;
        std::string second;
        // The note of the summary that is shown, then primary source, creation time, queue and
        // coverage.
        const char* expected;
    };
    // The summary and the columns are settled separately. In the first case the service's summary
    // "a" stays although the client's is fuller, but time 2 and queue 420 come from the second
    // store. In the second case the service wins with less, and coverage stays 1. Between two
    // equally full ones of other sources, the later is shown. "SGP-eu" counts as the service too,
    // so neither case nor suffix matters.
    const Case cases[] = {
        {"a fuller one from the client", "sgp", "", "lcu", whole, "a sgp 2 420 1"},
        {"a poorer one from the service", "lcu", whole, "SGP-eu", "", "b SGP-eu 2 420 1"},
        {"a poorer one from the client", "lcu", whole, "lcu", "", "a lcu 2 420 1"},
        {"as full a one", "other", "", "lcu", "", "b other 2 420 0.35"},
        {"a newer one from the service", "sgp", whole, "sgp", "", "b sgp 2 420 1"},
    };
    for (const Case& c : cases) {
        // A new folder for each case, since game 7 would otherwise still have the summary of the
        // case before.
        const test::MatchDataFolder data;
        const auto store = [](const char* source, const char* own, const std::string& more) {
            return store_match_history_page(account, page_of(source, fmt::format(R"([{{"gameId":7,{}{}{}}}])", own,
                                                                                 more.empty() ? "" : ",", more)));
        };
        ASSERT_TRUE(store(c.first_source, R"("note":"a","gameCreation":1,"queueId":400)", c.first));
        ASSERT_TRUE(store(c.second_source, R"("note":"b","gameCreation":2,"queueId":420)", c.second));
        const Json summary = read_match_summary(account, 7).value().value();
        std::string row;
        ASSERT_TRUE(open_match_data_hub()->each(
            "SELECT primary_source, game_creation, queue_id, coverage FROM match_index", {}, [&](const SqlRow& found) {
                row = fmt::format("{} {} {} {} {}", text_of(summary["note"]), *found.text(0), *found.integer(1),
                                  *found.integer(2), *found.real(3));
                return true;
            }));
        EXPECT_EQ(row, c.expected) << c.name;
    }
}

// A refresh takes its time, and the player looks at matches meanwhile.
TEST(MatchIndex, AListThatWasAskedForAgainCompletesWhatWasStoredMeanwhile) {
    const test::MatchDataFolder data;
    const auto renew = [](std::int64_t synced, const std::vector<ToldMatch>& told) {
        return renew_match_history(account, Json::object({{"source", "lcu"}, {"lastSyncTime", synced}}), told);
    };
    ASSERT_TRUE(store_match_summary(account, "lcu", parsed(R"({"gameId":1,"kills":5,"teamKills":20})")));
    ASSERT_TRUE(store_match_summary(account, "lcu", parsed(R"({"gameId":2,"kills":5,"teamKills":20})")));
    // The first match may overwrite: kills becomes 6 and teamKills, which it doesn't mention,
    // stays. The second is marked false and may just fill gaps: kills stays 5 and lane is added.
    // The third has no id and is passed over without failing the call.
    ASSERT_TRUE(renew(100, {{parsed(R"({"gameId":1,"kills":6})")},
                            {parsed(R"({"gameId":2,"kills":6,"lane":"MID"})"), false},
                            {parsed(R"({"kills":6})")}}));
    EXPECT_EQ(read_match_summary(account, 1).value(), parsed(R"({"gameId":1,"kills":6,"teamKills":20})"));
    EXPECT_EQ(read_match_summary(account, 2).value(), parsed(R"({"gameId":2,"kills":5,"lane":"MID","teamKills":20})"));

    // A new match is added, but a sync time of 0 must not set back the 100 stored before.
    ASSERT_TRUE(renew(0, {{parsed(R"({"gameId":3})")}}));
    const Json list = read_local_match_index(account).value().value();
    EXPECT_EQ(list["matches"].size(), 3u);
    EXPECT_EQ(list["lastSyncTime"], 100) << "a quick look that ended late";
}

TEST(MatchIndex, OneDamagedMatchCostsOnlyItself) {
    const test::MatchDataFolder data;
    ASSERT_TRUE(store_match_history_page(account, page_of("lcu", R"([{"gameId":1,"gameCreation":1,"queueId":420},
        {"gameId":2,"gameCreation":2,"queueId":420},{"gameId":3,"gameCreation":3,"queueId":450}])")));
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE match_index SET summary_blob = x'0011' WHERE game_id = 2"));
    // What is stored beside the matches is made unreadable as well, and the list must still come
    // back.
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE derived_products SET data_blob = x'0011'"));
    EXPECT_EQ(text_of_list(read_local_match_index(account).value().value()), "3 1");
    // Match 1 is what remains: 2 is damaged and 3 belongs to queue 450.
    EXPECT_EQ(list_recent_match_summaries(account, 100).value().size(), 1u);
    // An error, not an empty result: the match is stored but can't be read.
    EXPECT_FALSE(read_match_summary(account, 2));
    EXPECT_TRUE(read_match_summary(account, 1).value());

    // Others are completed all the same, and the match itself can be stored again.
    const Json additions[] = {parsed(R"({"gameId":2,"more":1})"), parsed(R"({"gameId":3,"more":1})")};
    // The damaged match 2 is among those to complete, and it must neither fail the call nor keep
    // match 3 from getting its addition.
    ASSERT_TRUE(complete_match_summaries(account, additions));
    EXPECT_EQ(read_match_summary(account, 3).value().value()["more"], 1);
    // Storing doesn't need the old summary to be readable, so this is how a damaged match
    // recovers.
    ASSERT_TRUE(store_match_summary(account, "lcu", parsed(R"({"gameId":2,"again":1})")));
    EXPECT_EQ(read_match_summary(account, 2).value().value()["again"], 1);
}

TEST(MatchIndex, RecentMatchesAreThoseOfTheUsualMap) {
    const test::MatchDataFolder data;
    Json matches = Json::array();
    for (int i = 1; i <= 50; ++i) matches.push(Json::object({{"gameId", i}, {"gameCreation", i}, {"queueId", 420}}));
    matches.push(parsed(R"({"gameId":60,"gameCreation":60,"queueId":450})"));
    matches.push(parsed(R"({"gameId":61,"gameCreation":0,"queueId":420})"));
    ASSERT_TRUE(store_match_history_page(account, Json::object({{"matches", matches}})));
    // The second argument is a bound that is itself left out, and at most 40 matches come back,
    // newest first: with 50 these are 49 down to 10.
    const auto recent = list_recent_match_summaries(account, 50).value();
    ASSERT_EQ(recent.size(), 40u);
    EXPECT_EQ(recent.front()["gameId"], 49);
    // Nothing lies below 1, and match 61 with its creation time of 0 doesn't slip in either.
    EXPECT_TRUE(list_recent_match_summaries(account, 1).value().empty());
}

TEST(MatchIndex, AnyAccountsMatchIsARealOnesIfThereIsOne) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(read_match_summary_any_account(7).value());
    ASSERT_TRUE(store_match_history_page(account, page_of("lcu", R"([{"gameId":7,"note":"mine"}])")));
    ASSERT_TRUE(store_match_history_page(legacy_unbound_account, page_of("lcu", R"([{"gameId":7,"note":"old"}])")));
    // The real account's row is made the older one, so it can't win by being newest. It has to be
    // preferred because the other belongs to the unbound account.
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE match_index SET cached_at = 1 WHERE account_key = ?", {account}));
    EXPECT_EQ(read_match_summary_any_account(7).value().value()["note"], "mine");
}

}
}
