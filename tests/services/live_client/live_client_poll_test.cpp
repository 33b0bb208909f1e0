/*
 * Checks the poll that reads the running game's local data: how long a snapshot is shared, which
 * match and account it belongs to, which certificate authority is sent along, and how events
 * survive a reconnect. The Poll fixture scripts the data page, sets game 7 as the current one and
 * moves time by hand. Reconnect builds on it and plays a match as a row of answers, gaps included.
 * Tests without a fixture cover the bundled authority and the helpers that recognise a roster and
 * recent events.
 */
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/settings/account_identity.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::live_client {
namespace {

constexpr std::string_view data = "GET https://127.0.0.1:2999/liveclientdata/allgamedata";
constexpr std::string_view abilities = "GET https://127.0.0.1:2999/liveclientdata/activeplayerabilities";

struct Poll : testing::Test {
    test::TemporaryFolder folder;
    // The authority is a file in the temporary folder, so tests can rewrite it or name another.
    // The folder has to be declared first.
    test::Variable authority{"TARNIVEL_LIVE_CLIENT_CA", folder.write("ca.pem", "PEM").string()};
    ManualClock clock;
    bridge::BridgeState bridge{clock};
    settings::Settings settings{folder.path() / "settings.json", {}};
    test::ScriptedHttp http;
    // The poll is built from the three objects above it, so it must stay below them.
    LiveClientPoll poll{http, bridge, settings};

    // Only the data page is scripted. The abilities page has no answer unless a test gives one,
    // and a snapshot has to come without it.
    void SetUp() override {
        http.answer(data, parse_json(R"({"gameData":{"gameTime":12.5},"allPlayers":[]})").value());
        bridge::set_gameflow_session(bridge, parse_json(R"({"gameId":7})").value());
    }
    Result<SharedSnapshot> read() { return poll.fetch_live_client_snapshot(Scope(clock)); }
};

TEST_F(Poll, IsSharedForASecond) {
    EXPECT_FALSE(read().value()->active_player_abilities_merged);
    http.answer(abilities, parse_json(R"({"Q":1})").value());
    // A snapshot exactly one second old is still shared, so the abilities scripted since then
    // don't show. One millisecond more and the page is read again.
    clock.advance(1s);
    EXPECT_FALSE(read().value()->active_player_abilities_merged);
    clock.advance(1ms);
    EXPECT_EQ(read().value()->document.at_pointer("/activePlayerAbilities/Q"), Json(1));
    EXPECT_EQ(http.times_seen(data), 2);
    // At 101 ms the snapshot would still do for read(), but it is too old for a caller who allows
    // 100 ms, so a third request goes out.
    clock.advance(101ms);
    ASSERT_TRUE(poll.fetch_live_client_snapshot(Scope(clock), 100ms));
    EXPECT_EQ(http.times_seen(data), 3) << "who needs it fresh gets it fresh";
}

TEST_F(Poll, DoesWithoutTheAbilitiesWhenTheyNeverCome) {
    http.hold(abilities);
    const std::jthread time([&] {
        // The clock may move only once the abilities have been asked for. Moved earlier, it could
        // use up the time before the data page was read.
        EXPECT_TRUE(http.wait_for(abilities));
        clock.advance(2s);
    });
    // The clock moves as far as this scope lasts, yet the call succeeds: the data already read is
    // returned without the abilities instead of a timeout.
    const auto snapshot = poll.fetch_live_client_snapshot(Scope(clock).within(2s));
    ASSERT_TRUE(snapshot) << snapshot.error().text();
    EXPECT_FALSE((*snapshot)->active_player_abilities_merged);
}

TEST_F(Poll, NeverMixesTwoMatchesOrPlayers) {
    ASSERT_TRUE(read());
    // The clock stands still here, so age alone would let the first snapshot be shared. The
    // changed account, and then the changed game, are what force the two further requests.
    settings::set_current_account_puuid("somebody else");
    EXPECT_EQ(read().value()->identity.account, "riot:somebody else");
    bridge::set_gameflow_session(bridge, parse_json(R"({"gameId":8})").value());
    EXPECT_EQ(read().value()->identity.game, "8");
    EXPECT_EQ(http.times_seen(data), 3);
    // The account is state of the whole process, not of the fixture, so it has to be cleared for
    // the tests that follow.
    settings::set_current_account_puuid("");
}

TEST_F(Poll, TellsFailuresApart) {
    struct Case {
        const char* name;
        std::function<void(Poll&)> prepare;
        const char* expected;
    };
    // A failure names its source, kind and status, with "none" where there is no HTTP status to
    // tell. An empty object is valid JSON, yet it fails with a message of its own because gameData
    // is missing.
    const Case cases[] = {
        {"no game", [](Poll& p) { p.http.fail(data, http_failure::connect); },
         "source=liveclientdata.allgamedata kind=connect status=none"},
        {"no such page", [](Poll& p) { p.http.answer(data, Json(), 404); },
         "source=liveclientdata.allgamedata kind=http_status status=404 Not Found"},
        {"another document", [](Poll& p) { p.http.answer(data, Json::object()); }, "response missing gameData object"},
        {"no JSON", [](Poll& p) { p.http.answer(data, HttpResponse{.status = 200, .body = "hello"}); },
         "source=liveclientdata.allgamedata kind=decode status=none"},
    };
    for (const Case& c : cases) {
        c.prepare(*this);
        // Two seconds are more than the one for which a result is shared, so each case is asked
        // anew.
        clock.advance(2s);
        auto snapshot = read();
        ASSERT_FALSE(snapshot) << c.name;
        EXPECT_TRUE(snapshot.error().text().starts_with(c.expected)) << snapshot.error().text();
    }
}

TEST_F(Poll, TrustsTheGamesOwnAuthorityUnlessAnotherIsNamed) {
    // Gives the authority sent with the newest request, or the error's message if the read failed,
    // so one comparison serves both outcomes.
    const auto trusted = [&] {
        clock.advance(2s);
        const auto snapshot = read();
        return snapshot ? http.seen().back().certificates.authority : snapshot.error().message();
    };
    {
        // Unset for this block alone. Without the variable the bundled authority is used, until
        // the setting names another file.
        test::Variable none("TARNIVEL_LIVE_CLIENT_CA", std::nullopt);
        EXPECT_EQ(trusted(), resource("game/authority.pem"));
        settings.store_setting_value("liveClientAuthority", folder.write("other.pem", "other").string()).value();
        EXPECT_EQ(trusted(), "other");
    }
    // The variable is back after the block and outranks the setting, which still names other.pem.
    EXPECT_EQ(trusted(), "PEM");
    test::Variable nowhere("TARNIVEL_LIVE_CLIENT_CA", folder.path() / "nowhere");
    // A named file that can't be read stops the poll before it sends anything. It doesn't fall
    // back on the setting or the bundled authority, hence the unchanged count.
    const int asked = http.times_seen(data);
    EXPECT_EQ(trusted(), "live_client_authority_unreadable");
    EXPECT_EQ(http.times_seen(data), asked);
}

// Whoever replaces it, by mistake or not, would silence the coach or let another program pass for the game.
TEST(GamesAuthority, IsTheOneThatItsMakerPublishes) {
    // Carriage returns are taken out so that the marker below, which ends in a line feed, is found
    // with either kind of line end.
    const std::string pem = replace_all(std::string(resource("game/authority.pem")), "\r", "");
    // The six are the five dashes and the line feed that close the BEGIN line, so the text starts
    // at the first base64 character.
    const std::size_t begin = pem.find("-----\n") + 6;
    const auto bytes = from_any_base64(std::string_view(pem).substr(begin, pem.find("-----END") - begin)).value();
    // The digest is taken over the decoded bytes, so wrapping the text differently doesn't matter,
    // but another certificate does.
    EXPECT_EQ(sha256_hex(bytes), "ca8c9d325b4cdc464c6c94a585c85e91ec23d40ba5bf3ae2822b951a4a504ea3");
}

TEST_F(Poll, ReadsTheAuthorityAgainWhenItHasChanged) {
    const auto file = folder.path() / "ca.pem";
    const auto trusted = [&] {
        clock.advance(2s);
        EXPECT_TRUE(read());
        return http.seen().back().certificates.authority;
    };
    ASSERT_EQ(trusted(), "PEM");
    // The time is put back after the file is rewritten, so the content and size differ but the
    // time doesn't. That shows that the time is what decides.
    const auto written_at = std::filesystem::last_write_time(file);
    folder.write("ca.pem", "another");
    std::filesystem::last_write_time(file, written_at);
    EXPECT_EQ(trusted(), "PEM") << "nothing says that it has changed, so it isn't read";
    // Set explicitly, because two writes in quick succession might get the same time on a coarse
    // file system.
    std::filesystem::last_write_time(file, written_at + 1s);
    EXPECT_EQ(trusted(), "another");
}

// Plays a match as a series of answers. The poll remembers the events of a match, so the order of
// the calls within a test is part of what it checks.
struct Reconnect : Poll {
    static Json event(int id, const char* name, double time, const char* killer = "") {
        return Json::object({{"EventID", id}, {"EventName", name}, {"EventTime", time}, {"KillerName", killer}});
    }
    // Gives the events as "id name, " each, or the text of the error, so a test can compare either
    // with one string. The clock moves on first, or the last snapshot would be shared.
    std::string events_at(double game_time, Json events) {
        http.answer(data, Json::object({{"gameData", Json::object({{"gameTime", game_time}})},
                                        {"events", Json::object({{"Events", std::move(events)}})}}));
        clock.advance(2s);
        const auto snapshot = read();
        if (!snapshot) return snapshot.error().text();
        std::string told;
        for (const Json& each : (*snapshot)->document["events"]["Events"].items())
            told += fmt::format("{} {}, ", each["EventID"].to_text(), text_of(each["EventName"]));
        return told;
    }
    // A refused connection is what the poll sees while the game isn't running.
    void leave() {
        http.fail(data, http_failure::connect);
        clock.advance(2s);
        EXPECT_FALSE(read());
    }
    const Json start = event(0, "GameStart", 0.1), dragon = event(1, "DragonKill", 400.2, "Ann"),
               tower = event(2, "TurretKilled", 500, "Ann");
};

TEST_F(Reconnect, WhatHasHappenedStaysKnown) {
    // Known events keep their place and new ones are numbered after them: HeraldKill is told as 1
    // and comes out as 3. A later GameStart is not added again. A dragon at 400.9 is the one known
    // from 400.2, while one at 800 by the same killer is new, whatever its id.
    const struct {
        const char* name;
        Json told;
        const char* expected;
    } cases[] = {
        {"a list that begins anew", Json::array({event(0, "GameStart", 600.5), event(1, "HeraldKill", 610)}),
         "0 GameStart, 1 DragonKill, 2 TurretKilled, 3 HeraldKill, "},
        {"an empty one", Json::array(), "0 GameStart, 1 DragonKill, 2 TurretKilled, "},
        {"all of it told again",
         Json::array({start, event(1, "DragonKill", 400.9, "Ann"), event(2, "TurretKilled", 500, "Ann")}),
         "0 GameStart, 1 DragonKill, 2 TurretKilled, "},
        {"a part of it", Json::array({event(0, "TurretKilled", 500, "Ann"), event(1, "DragonKill", 800, "Ann")}),
         "0 GameStart, 1 DragonKill, 2 TurretKilled, 3 DragonKill, "},
    };
    std::int64_t game = 7;
    for (const auto& c : cases) {
        // Each case gets a game id of its own, so what the case before it left behind isn't known
        // here.
        bridge::set_gameflow_session(bridge, Json::object({{"gameId", ++game}}));
        events_at(599, Json::array({start, dragon, tower}));
        leave();
        // Game time 0 without events is told as an error. It must not wipe out what is known of
        // the match, as the reads below show.
        EXPECT_EQ(events_at(0, Json::array()), "game is loading") << c.name;
        // The second read gets the same raw list again, so merging it twice must add nothing.
        for (const double time : {820.0, 822.0}) EXPECT_EQ(events_at(time, c.told), c.expected) << c.name;
    }
}

TEST_F(Reconnect, AnotherMatchKnowsNothingOfIt) {
    events_at(600, Json::array({start, dragon}));
    // The game id is the same and the connection wasn't lost. Going back from 600 to 500 is enough
    // for the events to be forgotten.
    EXPECT_EQ(events_at(500, Json::array({start})), "0 GameStart, ") << "its clock is another one";
    events_at(600, Json::array({start, dragon}));
    leave();
    // Here the time runs on from 600 to 601, so the new game id alone has to drop the dragon.
    bridge::set_gameflow_session(bridge, parse_json(R"({"gameId":8})").value());
    EXPECT_EQ(events_at(601, Json::array({start})), "0 GameStart, ");
}

TEST(LiveMatchIdentity, KnowsARosterInAnyOrder) {
    struct Case {
        const char* players;
        std::optional<std::string> expected;
    };
    // Names are trimmed, sorted and joined with \x1f. A repeated name, a blank tag, an empty list
    // or something that isn't a list gives no signature. The literals are split because the b
    // would otherwise be read as another hex digit of the escape.
    const Case cases[] = {
        {R"([{"summonerName":" b "},{"riotIdGameName":"Foo","riotIdTagLine":"EUW"}])",
         "Foo#EUW\x1f"
         "b"},
        {R"([{"riotId":"b"},{"summonerName":"a"}])",
         "a\x1f"
         "b"},
        {R"([{"riotId":"b"},{"riotId":"b"}])", {}},
        {R"([{"riotIdGameName":"Foo","riotIdTagLine":" "}])", {}},
        {"[]", {}},
        {"{}", {}},
    };
    for (const Case& c : cases) {
        Json snapshot;
        snapshot.set("allPlayers", parse_json(c.players).value());
        EXPECT_EQ(roster_signature(snapshot), c.expected) << c.players;
    }
    const Json events =
        parse_json(R"([{"EventName":"ChampionKill","EventTime":100.0},{"EventName":"Other","EventTime":111}])").value();
    // The kill at 100 counts for 12 seconds, so 112 is in and 112.1 is out. "Other" at 111 would
    // still be in time but isn't significant, and at 99 the kill lies in the future.
    EXPECT_TRUE(has_recent_significant_event(events, 112));
    EXPECT_FALSE(has_recent_significant_event(events, 112.1));
    EXPECT_FALSE(has_recent_significant_event(events, 99));
}

}
}
