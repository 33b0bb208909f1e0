/*
 * Checks how the end of a match is told to the invitation service, from the change of phase to the
 * answer that settles it. follow_phase keeps a report on disk and starts a task, which asks
 * whether an invitation is pending, tells the completed match and adds evidence if the service
 * wants it. A report stays until an answer settles it, and check_next takes it up again later. The
 * HTTP side is scripted and the clock is moved by hand, so the tests compare the exact requests
 * and the reports that are left.
 */
#include "services/telemetry/review_invites/review_invites.hpp"
#include <gmock/gmock.h>
#include "services/lcu/client_data.hpp"
#include "services/telemetry/review_invites/match_reports.hpp"
#include "support/client_matches.hpp"
#include "support/net/scripted_http.hpp"
#include "support/patience.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;

constexpr const char* puuid = "lenas-own-long-puuid-0001";

struct ReviewInvitesTest : testing::Test, TelemetryPlayer {
    // The account in the settings and the one in the game client are the same here, and a match is
    // at its end; without either, no report is kept.
    ReviewInvitesTest() {
        settings::set_current_account_puuid(puuid);
        lcu::set_current_summoner(bridge, Json::object({{"puuid", puuid}}));
        sign_in("lenas-token");
        play(7001);
        http.answer(pending, parsed(R"({"pending": true, "bound_at_ms": 1})"));
    }
    // The tasks work with members of this class, so they have to end before those are destroyed.
    ~ReviewInvitesTest() override { tasks.stop_all(); }

    void sign_in(std::string_view token) {
        store("authSession", Json::object({{"token", token}, {"user", "Lena"}, {"authorityVerified", true}}));
    }
    void play(int game) {
        bridge::set_gameflow_session(
            bridge, Json::object({{"gameData", Json::object({{"gameId", game}})}, {"phase", "EndOfGame"}}));
    }
    void end_match(std::string_view phase = "EndOfGame") {
        invites.follow_phase(game_phase_named(phase));
        finish();
    }
    void come_back() {
        invites.check_next();
        finish();
    }
    // The short sleep lets the tasks run, and the steps of 500 ms let their waits pass. The test's
    // clock is therefore later afterwards, which matters where rests are measured.
    void finish() {
        while (!tasks.running().empty()) {
            std::this_thread::sleep_for(1ms);
            clock.advance(500ms);
        }
    }
    // What was asked since the last time, in its order
    std::vector<std::string> asked() {
        std::vector<std::string> paths;
        const auto seen = http.seen();
        for (; read_ < seen.size(); ++read_) paths.push_back(seen[read_].url.substr(seen[read_].url.rfind('/') + 1));
        return paths;
    }
    std::vector<std::int64_t> reports() const {
        return MatchReports::of(*telemetry_identity_scope(settings)).value().list();
    }
    static std::string path(std::string_view method, std::string_view name) {
        return fmt::format("{} https://api-cn.tarnivel.invalid/__beta/api/invites/{}", method, name);
    }

    const std::string pending = path("GET", "pending"), completed = path("POST", "completed-match"),
                      evidence = path("POST", "match-evidence");
    test::ScriptedHttp http;
    backend::Service service{http, settings};
    Json match = test::client_match(7001, puuid);
    // The match is fetched only for the evidence. From then on the completed match is accepted,
    // which lets the second attempt in "with a proof" succeed.
    ReviewInvites invites{context, service, [this](const Scope&, std::int64_t) -> Result<Json> {
                              http.answer(completed, Json::object());  // once it has the proof
                              return match;
                          }};

private:
    std::size_t read_ = 0;
};

using Paths = std::vector<std::string>;
using Games = std::vector<std::int64_t>;

TEST_F(ReviewInvitesTest, TellOfAMatchUntilItIsSettled) {
    const Json refused = parsed(R"({"detail": {"code": "INVITE_INELIGIBLE"}})");
    struct Case {
        const char* name;
        std::function<void()> change;
        Paths asked;
        bool is_settled = true;
    };
    // 409 asks for evidence, while a 400 with INVITE_INELIGIBLE settles the match at either step.
    // With an account bound after the match, no evidence is sent and the report is closed. The
    // last case has to stay last: it leaves an unverified session and an open report behind.
    const Case cases[] = {
        {"taken at once", [&] { http.answer(completed, Json::object()); }, {"pending", "completed-match"}},
        {"not invited", [&] { http.answer(pending, parsed(R"({"pending": false})")); }, {"pending"}},
        {"not for this match", [&] { http.answer(completed, refused, 400); }, {"pending", "completed-match"}},
        {"with a proof",
         [&] { http.answer(completed, Json(), 409); },
         {"pending", "completed-match", "match-evidence", "completed-match"}},
        {"the proof is refused",
         [&] {
             http.answer(completed, Json(), 409);
             http.answer(evidence, refused, 400);
         },
         {"pending", "completed-match", "match-evidence"}},
        {"played before the account was his",
         [&] {
             http.answer(completed, Json(), 409);
             http.answer(pending, parsed(R"({"pending": true, "bound_at_ms": 1900000000000})"));
         },
         {"pending", "completed-match"}},
        {"nobody knows the token's user",
         [&] { store("authSession", parsed(R"({"token": "t", "user": "Lena"})")); },
         {},
         false},
    };
    for (const Case& c : cases) {
        // Answers stay in force until they are replaced, so each round sets these two again before
        // the case changes them.
        http.answer(pending, parsed(R"({"pending": true, "bound_at_ms": 1750000000000})"));
        http.answer(evidence, Json::object());
        c.change();
        end_match();
        EXPECT_EQ(asked(), c.asked) << c.name;
        EXPECT_EQ(reports(), c.is_settled ? Games{} : Games{7001}) << c.name;
    }
    const auto seen = http.seen();
    const HttpRequest& proof =
        *std::ranges::find_if(seen, [](const HttpRequest& request) { return request.url.ends_with("match-evidence"); });
    const Json sent = parsed(proof.body);
    EXPECT_EQ(sent["puuid"], puuid);
    EXPECT_EQ(sent["game_duration"], 1800);
    EXPECT_EQ(sent["participant_puuids"].size(), 10u);
    EXPECT_EQ(find_header(proof.headers, "Authorization"), "Bearer lenas-token");
}

TEST_F(ReviewInvitesTest, AreForTheEndOfTheOwnMatchAlone) {
    end_match("InProgress");
    end_match("TerminatedInError");
    // The client now has another player than the settings, so even a proper end of a match leaves
    // no report.
    lcu::set_current_summoner(bridge, Json::object({{"puuid", "somebody else's long puuid"}}));
    end_match();
    EXPECT_EQ(reports(), Games{});
    EXPECT_EQ(asked(), Paths{});
}

TEST_F(ReviewInvitesTest, RestWhenItDoesNotWork) {
    http.answer(pending, Json(), 500);
    end_match();
    // A failing service is asked repeatedly within one run. Then nothing more is asked for five
    // minutes, be it for an old report or a new end of a match: 4 minutes are too short, and 61
    // seconds later it is tried again.
    EXPECT_EQ(asked().size(), 12u);
    come_back();
    clock.advance(4min);
    end_match();
    EXPECT_EQ(asked(), Paths{});
    clock.advance(61s);
    // INVITE_DISABLED isn't repeated within the run, and the rest after it lasts longer: nothing
    // after 29 minutes, a new try 61 seconds later. The report outlives both rests.
    http.answer(pending, parsed(R"({"detail": {"code": "INVITE_DISABLED"}})"), 503);
    come_back();
    EXPECT_EQ(asked(), Paths{"pending"});
    clock.advance(29min);
    come_back();
    EXPECT_EQ(asked(), Paths{});
    EXPECT_EQ(reports(), Games{7001});
    clock.advance(61s);
    http.answer(pending, parsed(R"({"pending": false})"));
    come_back();
    EXPECT_EQ(reports(), Games{});
}

TEST_F(ReviewInvitesTest, EndWhenSomebodyElseComes) {
    match = Json();  // nothing proves it
    struct Case {
        const char* name;
        std::function<void()> change;
    };
    const Case cases[] = {{"another token", [&] { sign_in("a new token"); }},
                          {"another account", [] { settings::set_current_account_puuid("p-2"); }},
                          {"signed out", [&] { store("authSession", Json()); }}};
    for (const Case& c : cases) {
        settings::set_current_account_puuid(puuid);
        sign_in("lenas-token");
        // The request hangs at the service while the account changes, so the answer arrives for
        // somebody who is no longer there.
        http.hold(pending);
        invites.follow_phase(GamePhase::end_of_game);
        // asked() gives each request only once. One that was already made is counted here, as the
        // wait below wouldn't see it again.
        const int before = static_cast<int>(asked().size());
        ASSERT_TRUE(test::eventually([&] { return !asked().empty() || before > 0; })) << c.name;
        c.change();
        // This answer would settle the match if it were still accepted. The report has to remain,
        // and no further request may follow.
        http.answer(pending, parsed(R"({"pending": false})"));
        finish();
        EXPECT_EQ(asked(), Paths{}) << c.name;
        // reports() reads the scope of the current account, so the first one has to be back before
        // it is called.
        settings::set_current_account_puuid(puuid);
        sign_in("lenas-token");
        EXPECT_EQ(reports(), Games{7001}) << c.name;
    }
}

TEST_F(ReviewInvitesTest, TakeTurns) {
    const auto kept = MatchReports::of(*telemetry_identity_scope(settings)).value();
    for (const int game : {12, 5, 9}) kept.keep(game).value();
    const fs::path stored = kept.key();
    const std::string sound = read_file(stored / "5.json").value();
    EXPECT_EQ(sound, fmt::format(R"({{"version":1,"user_scope":"{}","puuid":"{}","game_id":5}})", user, puuid));
    // A sound report under another number, one of another account and one that is cut off: none of
    // them may be told or listed.
    replace_file(stored / "6.json", sound).value();
    replace_file(stored / "7.json", replace_all(replace_all(sound, ":5}", ":7}"), puuid, "p-2")).value();
    replace_file(stored / "8.json", "{").value();

    http.answer(completed, Json(), 500);
    std::vector<std::int64_t> told;
    for (int i = 0; i < 4; ++i) {
        come_back();
        told.push_back(*parsed(http.seen().back().body)["game_id"].as_i64());
        clock.advance(5min);
    }
    // Each run takes the next higher number after the last one and begins again at the lowest, so
    // a match that keeps failing doesn't hold up the others. Five minutes between the runs let the
    // rest after a failure pass.
    EXPECT_THAT(told, ElementsAre(5, 9, 12, 5));
    EXPECT_EQ(reports(), (Games{5, 9, 12}));
}

}
}
