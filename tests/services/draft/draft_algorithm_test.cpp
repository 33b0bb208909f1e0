/*
 * Makes passes of DraftAlgorithm against a scripted backend and League client. A pass reads the
 * draft from the bridge, asks the realtime route if the question is new, and leaves the answer in
 * DraftChoices; a full line-up may also bring a question for a team plan, which runs beside the
 * passes. The tests change the draft, the clock or the answers between passes, then count requests
 * and read the result. Whatever happens beside a pass has to be waited for.
 */
#include "services/draft/draft_algorithm.hpp"
#include <gmock/gmock.h>
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/draft/draft_runtimes.hpp"
#include "services/lcu/client_data.hpp"
#include "services/settings/release_channel.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"

namespace tarnivel::draft {
namespace {

// The result holds what lies inside data and dashboard, so top_picks is found at its top.
constexpr const char* advice = R"({"data":{"dashboard":{"top_picks":[{"hero":{"key":"Garen"}}],
    "match_forecast":{"lanes":{"TOP":{"wr":0.48}}}}}})";

class DraftAlgorithmTest : public testing::Test {
protected:
    // Signs in, names the summoner and sets up a draft with champion 103 in the middle lane, so
    // that the first pass has something to ask.
    DraftAlgorithmTest() {
        around.settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        lcu::set_current_summoner(around.bridge, parsed(R"({"puuid":"me"})"));
        draft(R"([{"cellId":0,"championId":103,"assignedPosition":"middle"}])");
    }
    // The algorithm is declared after the link and so destroyed before it; tasks that still ran
    // then could outlive what they use.
    ~DraftAlgorithmTest() override { around.tasks.stop_all(); }

    // The local player sits in cell 0, so a test decides by that member what he plays.
    void draft(const std::string& team, const std::string& enemies = "[]") {
        bridge::set_gameflow_phase(around.bridge, "ChampSelect", "ws");
        lcu::store_champ_select_session(
            around.bridge, parsed(fmt::format(R"({{"queueId":420,"localPlayerCellId":0,"myTeam":{},"theirTeam":{},
                                                  "timer":{{"phase":"BAN_PICK"}}}})",
                                              team, enemies)));
    }
    static std::string address(const char* path) {
        return fmt::format("POST {}{}", settings::compiled_api_base_url(), path);
    }
    void pass() { algorithm.pass(around.scope); }
    // Beside it, others ask the League client.
    Json last_question() const {
        // Takes the latest POST to whichever route, so after a question for a plan it would be
        // that one.
        Json question;
        for (const HttpRequest& request : around.http.seen())
            if (request.method == "POST") question = parsed(request.body);
        return question;
    }
    // Counts the first realtime address alone; the other addresses that a failing pass tries do
    // not add to it.
    int asked() const { return around.http.times_seen(realtime); }
    Json result() const { return around.bridge.area<bridge::DraftChoices>().lock()->algo_result; }

    const std::string realtime = address("/api/algo/realtime"), strategy = address("/api/algo/lineup-strategy");
    lcu::ScriptedLink around;
    // Members are built in the order in which they stand here: the context comes from the link,
    // and the algorithm needs both.
    const bridge::ServiceContext context = around.context();
    DraftAlgorithm algorithm{context, around.link, around.service, {}};
};

TEST_F(DraftAlgorithmTest, AsksOnceForEachDraft) {
    around.http.answer(realtime, parsed(advice));
    pass();
    EXPECT_EQ(result()["top_picks"][0]["hero"]["key"], "Garen");
    EXPECT_EQ(result()["_role"], "MID");
    pass();
    EXPECT_EQ(asked(), 1);
    // The style is part of the question, so changing it makes the same draft worth asking about
    // again.
    around.bridge.area<bridge::DraftChoices>().lock()->style_preference = "aggressive";
    pass();
    EXPECT_EQ(asked(), 2);

    const Json body = last_question();
    EXPECT_EQ(body["myHero"], "103");
    EXPECT_EQ(body["stylePreference"], "aggressive");
    EXPECT_EQ(body["context"]["queueId"], 420);
}

// Shared drafts name the analysis that they belong to by it.
TEST_F(DraftAlgorithmTest, KnowsWhatThePlayerPlaysAlsoBetweenQuestions) {
    around.http.answer(realtime, parsed(advice));
    around.answer("/lol-champion-mastery/v1/me/champion-mastery", R"([{"championId":103,"championPoints":5}])");
    const auto is_known = [&] { return around.bridge.area<LineupProfile>().lock()->is_known; };
    // The mastery is fetched beside the passes, so it takes several until the profile is known.
    EXPECT_TRUE(around.wait_until([&] {
        pass();
        return is_known();
    }));
    const int before = asked();
    // After 300 seconds the profile is due again. The old one has to stay known meanwhile, and
    // looking it up must not cause another question about the draft.
    around.clock.advance(300s);
    pass();
    EXPECT_TRUE(is_known()) << "it is looked up again";
    EXPECT_EQ(asked(), before);
    draft(R"([{"cellId":0}])");
    pass();
    EXPECT_TRUE(is_known()) << "there is nothing to ask";
    bridge::set_gameflow_phase(around.bridge, "Lobby", "ws");
    lcu::store_champ_select_session(around.bridge, {});
    pass();
    EXPECT_FALSE(is_known());
}

TEST_F(DraftAlgorithmTest, LeavesARefusingBackendAlone) {
    for (const char* path : {"/api/algo/realtime", "/algo/realtime", "/api/analyze", "/analyze"})
        around.http.answer(address(path), Json(), 401);
    pass();
    EXPECT_EQ(result()["error"], true);
    // One pass tries the four addresses in turn, and together they count as one failure. The next
    // try comes after 30 seconds, here 29 and 1.
    EXPECT_EQ(result()["attempts"].size(), 4u);
    around.clock.advance(29s);
    pass();
    EXPECT_EQ(asked(), 1);
    around.clock.advance(1s);
    pass();
    EXPECT_EQ(asked(), 2);
}

TEST_F(DraftAlgorithmTest, AnAnswerToAnEarlierDraftIsOfNoUse) {
    around.http.hold(realtime);
    TaskPool tasks(around.clock);
    const Task looking = tasks.start("look", [&](const Scope&) { pass(); });
    ASSERT_TRUE(around.http.wait_for(realtime));
    // Nobody releases the held answer, so the pass has to end by itself once the draft is another.
    draft(R"([{"cellId":0,"championId":1,"assignedPosition":"middle"}])");
    EXPECT_TRUE(around.wait_until([&] { return !looking.running(); }));
    EXPECT_TRUE(result()["top_picks"].is_null());

    around.http.answer(realtime, parsed(advice));
    pass();
    EXPECT_EQ(last_question()["myHero"], "1");
}

// Five members in consecutive cells with consecutive champions: team(5, 11) has the cells 5 to 9
// and the champions 11 to 15.
std::string team(int first_cell, int first_champion) {
    Json members = Json::array();
    for (int i = 0; i < 5; ++i)
        members.push(Json::object({{"cellId", first_cell + i}, {"championId", first_champion + i}}));
    return members.to_text();
}

TEST_F(DraftAlgorithmTest, APlanBelongsToItsLineup) {
    const auto plan = [](const char* line) {
        return parsed(fmt::format(R"({{"team_strategy":{{"lineup_coach":{{"headline":"{}"}}}}}})", line));
    };
    const auto headline = [&] { return result()["team_strategy"]["lineup_coach"]["headline"]; };
    around.http.answer(realtime, parsed(advice));
    around.http.answer(strategy, plan("A"));
    draft(team(0, 1), team(5, 11));
    pass();
    EXPECT_TRUE(around.wait_until([&] { return headline() == "A"; }));

    // The next line-up brings its own plan, and the result after it none.
    Json with_plan = parsed(advice);
    // The realtime answer now carries plan B itself, so no question for a plan is needed.
    with_plan.member("data").member("dashboard").set("team_strategy", plan("B")["team_strategy"]);
    around.http.answer(realtime, with_plan);
    draft(team(0, 2), team(5, 11));
    pass();
    around.http.answer(realtime, parsed(advice));
    // Another style forces a new realtime question for the same line-up. Its answer has no plan,
    // and B must survive it.
    around.bridge.area<bridge::DraftChoices>().lock()->style_preference = "safe";
    pass();
    EXPECT_EQ(headline(), "B");
    EXPECT_EQ(around.http.times_seen(strategy), 1);
}

// The plan's question ends by itself, perhaps after the rest has stopped.
TEST_F(DraftAlgorithmTest, TheProgramMayEndWhileAPlanIsMissed) {
    around.http.answer(realtime, parsed(advice));
    for (const char* path : {"/api/algo/lineup-strategy", "/algo/lineup-strategy"})
        around.http.answer(address(path), Json(), 500);
    draft(team(0, 1), team(5, 11));
    const auto is_followed = [&] { return std::ranges::count(around.tasks.running(), "draft algorithm") > 0; };
    std::atomic<bool> is_missed = false;
    // Holds up the message with the fallback until the draft algorithm's task has ended, so that
    // the plan's question is sure to outlast it.
    bridge::register_ws_client(around.bridge, {.send = [&](const std::shared_ptr<const std::string>& message) {
                                   is_missed = is_missed || message->contains("rule_fallback");
                                   while (is_missed && is_followed()) std::this_thread::yield();
                                   return true;
                               }});
    // start_draft_algorithm gets only the context, so the link and the service are lent to the
    // application beforehand.
    around.application.managed().lend(around.link);
    around.application.managed().lend(around.service);
    start_draft_algorithm(context, {});
    EXPECT_TRUE(around.wait_until([&] { return is_missed.load(); }));
    // Ends the draft algorithm, which lets the held message go. It has to happen here, while the
    // locals that the sender refers to still exist.
    around.tasks.stop_all();
}

TEST_F(DraftAlgorithmTest, LeavesTheLastRatingToTheReview) {
    // Sees the draft first, so that the next pass has one to leave. At the end of a game, leaving
    // it must keep the grade.
    pass();
    bridge::store_quest_progress(around.bridge, parsed(R"({"grade":"A"})"));
    lcu::store_champ_select_session(around.bridge, {});
    bridge::set_gameflow_phase(around.bridge, "EndOfGame", "ws");
    pass();
    EXPECT_EQ(bridge::cached_quest_progress(around.bridge)["grade"], "A");
}

TEST_F(DraftAlgorithmTest, ForgetsTheDraftWhenItIsOver) {
    around.http.answer(realtime, parsed(advice));
    pass();
    lcu::store_champ_select_session(around.bridge, {});
    bridge::set_gameflow_phase(around.bridge, "GameStart", "ws");
    // Counts beforehand, as the message may have gone out earlier. Two passes without a draft add
    // just one.
    const int told = around.count("ALGO_RESULT null");
    pass();
    pass();
    EXPECT_EQ(around.count("ALGO_RESULT null"), told + 1);
    EXPECT_TRUE(result().is_null());
}

}
}
