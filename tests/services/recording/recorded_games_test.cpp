/*
 * Tests the history of recorded games as it is listed and queried for the current account and
 * user. The fixture writes recordings that consist of a folder with a manifest, and reads them
 * back through the list or through a query for a window of one game. Ownership, order, the limit
 * of forty, links and the bounds of a query are checked in turn. The last test covers the parsing
 * of research requests, which needs no recording.
 */
#include "services/recording/history/recorded_games.hpp"
#include <gmock/gmock.h>
#include "base/core/file_times.hpp"
#include "services/recording/research/research_request.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/storage/stored_recordings.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;

struct RecordedGames : RunningRecorder {
    // Makes a recording from a manifest alone. The current account and user are filled in where
    // the caller hasn't given others, which is how a test writes somebody else's recording. The id
    // and the start given as arguments replace any in the further fields.
    fs::path write(std::string_view name, std::int64_t game, std::uint64_t started, Json more = Json::object()) {
        const fs::path recording = root() / fmt::format("{}{}", name, session_suffix);
        fs::create_directories(recording);
        more.set("gameId", game);
        more.set("startedAtUnixMs", started);
        for (const auto& [key, value] : {std::pair("accountKey", account), {"userScopeKey", user}})
            if (!std::as_const(more).contains(key)) more.set(key, value);
        replace_json(recording / session_files::manifest, more).value();
        return recording;
    }
    std::vector<std::string> listed() const {
        std::vector<std::string> ids;
        const Json history = list_live_history(account, user);
        for (const Json& match : history["matches"].items()) ids.emplace_back(text_of(match["id"]));
        return ids;
    }
    // Gives "found" or the cause of the failure, so that a query's outcome can be compared as one
    // word.
    std::string window_of(const char* query) const {
        const auto window = read_live_history_window(Scope(), account, user, parsed(query));
        return window ? "found" : std::string(window.error().cause());
    }

    // The base class is constructed before these members, so they hold the account and the user
    // that are current once it is set up.
    const std::string account = settings::current_account_key(), user = settings::current_user_scope_key();
};

TEST_F(RecordedGames, AreTheOwnOnesNewestFirst) {
    EXPECT_EQ(
        list_live_history(account, user),
        parsed(R"({"success": true, "schemaVersion": "client_live_history_v1", "matches": [], "limited": false})"));
    write("game_7001_telemetry_5", 7001, 50);
    // These 4000 entries of 110 letters or more make a manifest of over 440,000 bytes, and such a
    // recording must be listed like any other.
    Json samples = Json::array();
    for (int i = 0; i < 4000; ++i)
        samples.push(fmt::format("a sample's place, and more than a hundred letters {:0>60}", i));
    write("game_7002", 7002, 90, Json::object({{"sampleFiles", samples}}));
    // A second part of game 7002, which must not give the match a second entry.
    write("game_7002_resume_9", 7002, 70);
    // The folder's name holds no game id here, so 7004 has to come from the manifest. For
    // game_7006 it is the other way round: the name looks right, but the manifest says -1 and the
    // recording isn't listed.
    write("session_12", 7004, 60);
    write("game_7003", 7003, 95, Json::object({{"userScopeKey", "tarnivel:other"}}));
    write("game_7005", 7005, 99, Json::object({{"accountKey", "riot:unbound"}}));
    write("game_7006", -1, 99);
    // By their starts, 7002 comes before 7004 with 60 and 7001 with 50. The games of another user
    // or an unbound account are missing, although they began later.
    EXPECT_THAT(listed(), ElementsAre("7002", "7004", "7001"));

    for (const char* game : {"7001", "7002", "7004"})
        EXPECT_EQ(
            window_of(
                fmt::format(R"({{"gameId": {}, "kind": "overview", "startMs": 0, "endMs": 86400000}})", game).c_str()),
            "found");
    // Another user's game gets the same answer as one that doesn't exist.
    EXPECT_EQ(window_of(R"({"gameId": 7003, "kind": "overview", "startMs": 0, "endMs": 1})"), "history_not_found");
}

TEST_F(RecordedGames, AreTheLatestForty) {
    const auto now = fs::file_time_type::clock::now();
    const auto record = [&](std::string_view name, std::int64_t game, int hours_ago) {
        const auto ended = now - std::chrono::hours(hours_ago);
        // The folder's time is set after the manifest is written, because writing into the folder
        // would change it again. The start lies a minute before the end.
        fs::last_write_time(write(name, game, unix_ms_of(ended) - 60'000), ended);
    };
    const auto is_limited = [&] { return list_live_history(account, user)["limited"]; };
    // Game 7001 ended 99 hours ago and game 7040 60 hours ago. Two parts for each make 80 folders
    // but 40 matches, just what the list can hold.
    for (int i = 1; i <= 40; ++i)
        for (const char* part : {"", "_resume_1"}) record(fmt::format("game_{}{}", 7000 + i, part), 7000 + i, 100 - i);
    EXPECT_EQ(is_limited(), Json(false)) << "each match counts once";
    // One that lasted long was written last, and yet began before all others.
    record("game_7050", 7050, 500);
    // By its folder's time this would be the newest, by its start it is the oldest. As the
    // forty-first match it makes the list limited, and it is itself the one left out.
    fs::last_write_time(root() / fmt::format("game_7050{}", session_suffix), now);
    EXPECT_EQ(is_limited(), Json(true));
    const auto latest = listed();
    ASSERT_EQ(latest.size(), 40u);
    EXPECT_EQ(latest.front(), "7040");
    EXPECT_EQ(latest.back(), "7001");
}

TEST_F(RecordedGames, AreFoundThroughALinkAboveThem) {
    write("game_7001", 7001, 50);
    const fs::path raw = root(), moved = raw.parent_path().parent_path() / "moved";
    fs::rename(raw.parent_path(), moved);
    // The old path stays valid but now leads through a link, so the root is reached only by
    // following it.
    fs::create_directory_symlink(moved, raw.parent_path());
    EXPECT_THAT(listed(), ElementsAre("7001"));
    fs::create_directory_symlink(moved / raw.filename() / fmt::format("game_7001{}", session_suffix),
                                 raw / fmt::format("game_7001_b{}", session_suffix));
    EXPECT_THAT(listed(), ElementsAre("7001")) << "a link among them isn't followed";
}

TEST_F(RecordedGames, AreAskedForNoMoreThanTheyCanAnswer) {
    // An unfit form, such as a game id as text, an extra field or a visual kind, is told apart
    // from unfit values, such as an unknown kind or too long a span. Events may span 180000 ms,
    // three minutes, and an overview 86400000 ms, a day. The one valid query gets as far as the
    // search and finds nothing, since no game is written here.
    const std::pair<const char*, const char*> cases[] = {
        {R"([])", "history_query_invalid"},
        {R"({"gameId": "7001", "kind": "events", "startMs": 0, "endMs": 1})", "history_query_invalid"},
        {R"({"gameId": 7001, "kind": "events", "startMs": 0, "endMs": 1, "limit": 3})", "history_query_invalid"},
        {R"({"gameId": 7001, "kind": "visual_window", "startMs": 0, "endMs": 1})", "history_query_invalid"},
        {R"({"gameId": 7001, "kind": "all", "startMs": 0, "endMs": 1})", "review_query_invalid"},
        {R"({"gameId": 7001, "kind": "events", "startMs": 0, "endMs": 180001})", "review_query_invalid"},
        {R"({"gameId": 7001, "kind": "events", "startMs": 0, "endMs": 180000})", "history_not_found"},
        {R"({"gameId": 7001, "kind": "overview", "startMs": 0, "endMs": 86400001})", "review_query_invalid"},
        {R"({"gameId": 7001, "kind": "events", "endMs": 1})", "review_query_invalid"}};
    for (const auto& [query, failure] : cases) EXPECT_EQ(window_of(query), failure) << query;
}

TEST(ResearchRequests, MustBeWellFormed) {
    const Json good = parsed(R"({"gameId": "+7001", "accountKey": "riot:p-1",
        "query": {"query_id": "a.b:c-1", "kind": "coach_notes", "start_ms": 5, "end_ms": 9, "limit": null}})");
    EXPECT_EQ(parse_review_request(good).value().game_id, 7001);
    // Each row spoils one place of the good request. A game id may be text with a plus sign, as
    // "+7001" shows, but not a fraction, a negative number or text with a space. The limit may be
    // null, but neither 0 nor 513.
    const std::tuple<const char*, Json, const char*> faults[] = {
        {"/gameId", 12.0, "review_game_id_invalid"},
        {"/gameId", "-7", "review_game_id_invalid"},
        {"/gameId", " 7", "review_game_id_invalid"},
        {"/gameId", "+-7", "review_game_id_invalid"},
        {"/accountKey", "riot:unbound", "review_query_invalid"},
        {"/accountKey", "riot:" + std::string(176, 'a'), "review_query_invalid"},
        {"/query/query_id", "a/b", "review_query_invalid"},
        {"/query/query_id", std::string(129, 'a'), "review_query_invalid"},
        {"/query/start_ms", 10, "review_query_invalid"},
        {"/query/limit", 513, "review_query_invalid"},
        {"/query/limit", 0, "review_query_invalid"},
        {"/query/other", 1, "review_query_invalid"},
        {"/other", 1, "review_query_invalid"}};
    for (const auto& [place, value, failure] : faults) {
        const auto request = parse_review_request(changed_at(good, place, value));
        EXPECT_EQ(request ? "" : request.error().cause(), failure) << place;
    }
    std::string reason;
    // The length is counted in characters: 240 of these take 720 bytes in UTF-8 and pass, while
    // one more is refused.
    for (int i = 0; i < 240; ++i) reason += "中";
    EXPECT_TRUE(parse_review_request(changed_at(good, "/query/reason", reason)));
    EXPECT_FALSE(parse_review_request(changed_at(good, "/query/reason", reason + "中")));
}

}
}
