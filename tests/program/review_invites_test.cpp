/*
 * Plays a whole match as an invited player and checks what the program tells the invite service
 * afterwards. The fixture scripts both the game client and the service; a test starts the program
 * with a stored sign-in and ends a match. It then compares two traces: the invite requests that
 * the backend saw, in their order, and the report files in the data folder. Held answers let a
 * test look at the state between two requests.
 */
#include "base/core/atomic_file.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

constexpr const char* puuid = "a-puuid-as-long-as-real-ones-are";
constexpr std::string_view pending = "GET /api/invites/pending", completed = "POST /api/invites/completed-match",
                           evidence = "POST /api/invites/match-evidence";

struct InvitedPlayer : CoachedMatch {
    InvitedPlayer() {
        client.answer(lcu::resource::game_detail(7001), client_match(7001, puuid));
        client.answer("/lol-summoner/v1/current-summoner",
                      Json::object({{"puuid", puuid}, {"gameName", "Lena"}, {"tagLine", "EUW"}}));
        backend.admit("lena");
    }
    StartedProgram begin() {
        return start(parsed(
            R"({"clientLocale": "en-US", "authSession": {"token": "t", "user": "lena", "authorityVerified": true}})"));
    }
    void play_match(StartedProgram& program) {
        program.wait_for_main_window();
        begin_match();
        play(story_at(300));
        client.update(lcu::resource::gameflow_phase, "EndOfGame");
    }
    std::vector<std::string> asked() const {
        std::vector<std::string> paths;
        // The prefix is 13 characters long, so "/api/invites/pending" is kept as "pending";
        // requests for anything else are left out.
        for (const ServerRequest& request : backend.seen())
            if (request.path().starts_with("/api/invites/")) paths.emplace_back(request.path().substr(13));
        return paths;
    }
    int reports() const {
        int count = 0;
        std::error_code none;
        // With the error code, a missing folder gives an empty walk and a count of 0 instead of an
        // exception.
        for (const auto& file : fs::recursive_directory_iterator(profile.data_folder() / "invite_pending_v1", none))
            count += file.path().filename() == "7001.json";
        return count;
    }

    ScriptedBackend backend;
};

TEST_F(InvitedPlayer, IsReportedWithTheProofThatTheServiceWants) {
    backend.answer(pending, parsed(R"({"pending": true, "bound_at_ms": 1})"));
    // The refusal makes the program send its evidence; after that it reports the match again,
    // hence "completed-match" twice below.
    backend.answer(completed, Json::object(), 409);
    backend.hold(evidence);
    StartedProgram program = begin();
    play_match(program);
    ASSERT_TRUE(backend.wait_for(evidence));
    EXPECT_EQ(reports(), 1);
    backend.answer(completed, Json::object());
    backend.answer(evidence, Json::object());
    EXPECT_TRUE(eventually([&] { return reports() == 0; }));
    EXPECT_EQ(asked(), (std::vector<std::string>{"pending", "completed-match", "match-evidence", "completed-match"}));
}

TEST_F(InvitedPlayer, IsNotAskedForOnceSomebodyElseSignsIn) {
    backend.hold(pending);
    StartedProgram program = begin();
    play_match(program);
    ASSERT_TRUE(backend.wait_for(pending));
    backend.admit("mia");
    // The other user must be in place before the held answer is released, or the answer would
    // still reach lena's session.
    program.invoke("main", "auth_persist_session", parsed(R"({"payload": {"token": "mias", "user": "mia"}})"));
    backend.answer(pending, parsed(R"({"pending": true, "bound_at_ms": 1})"));
    EXPECT_TRUE(Scope().sleep(2s));  // for what would come
    EXPECT_EQ(asked(), std::vector<std::string>{"pending"});
    EXPECT_EQ(reports(), 1);
}

}
}
