/*
 * Judges whether the player may join a teamfight by matching the fight with the decision shown in
 * the status bubble, and checks how an episode is written into question context and taskbar. The
 * starting decision fits baron_fight and the fixed clock, so each altered field shows what breaks
 * the match or changes the advice.
 */
#include "coach/advice/teamfight_trigger.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now_ms = 100'000;
// An age of 1500 ms is the oldest that still counts; the last check makes the fight one
// millisecond older and gets unknown.
const TeamfightEpisode baron_fight{.episode_id = "tf_ahri_1",
                                   .trigger_type = "fight_started",
                                   .area = "baron",
                                   .observed_at_ms = now_ms - 1500,
                                   .game_time_sec = 1300};

std::string readiness(const char* changes, const TeamfightEpisode& episode = baron_fight) {
    // The objective has odd case, spaces and a suffix so that matching must look past them to find
    // baron.
    const Json decision = changed(parsed(R"({"schemaVersion":"status_action_decision_v1","epoch":"e","revision":3,
        "issuedAtMs":99000,"observedAtMs":99000,"expiresAtMs":102000,"gameTime":1300.25,"expiresAtGameTime":1303,
        "targetObjective":" BARON :soon","action":"follow_fight","verdict":"go"})"),
                                  changes);
    const Json status =
        Json::object({{"statusBubble",
                       Json::object({{"short", "go"}, {"evidence", Json::object({{"actionDecision", decision}})}})}});
    Json taskbar = Json::object();
    // The judgement is written into the taskbar under two spellings, which must stay equal.
    evaluate_teamfight_trigger(episode, taskbar, status, now_ms);
    EXPECT_EQ(taskbar["trigger"]["fight_readiness"], taskbar["trigger"]["fightReadiness"]);
    return std::string(*taskbar["trigger"]["fightReadiness"]["status"].as_text());
}

TEST(TeamfightTrigger, ThePlayerMayActWhenStatusAndFightBelongTogether) {
    // A decision that expires exactly now is over, and one issued in the future does not count.
    // Its game time may differ from the fight's by 0.25 seconds, not by 0.26. When it matches,
    // prepare means watch, but wait_for_team if the team is the only blocked gate or the limiting
    // cause names the allies; a second blocked gate alone turns it back to watch.
    const std::pair<const char*, const char*> cases[] = {
        {"{}", "can_take"},
        {R"({"targetObjective":"纳什男爵"})", "can_take"},
        {R"({"targetObjective":"dragon"})", "unknown"},
        {R"({"expiresAtMs":102001})", "unknown"},
        {R"({"expiresAtMs":100000})", "unknown"},
        {R"({"gameTime":1300.26})", "unknown"},
        {R"({"gameTime":null})", "unknown"},
        {R"({"issuedAtMs":100001})", "unknown"},
        {R"({"action":"back_off"})", "unknown"},
        {R"({"action":"farm"})", "unknown"},
        {R"({"verdict":"danger"})", "do_not_take"},
        {R"({"verdict":"stable"})", "watch"},
        {R"({"verdict":"prepare"})", "watch"},
        {R"({"verdict":"prepare","blockedGates":["nearby_team_ready"]})", "wait_for_team"},
        {R"({"verdict":"prepare","blockedGates":["nearby_team_ready","vision"]})", "watch"},
        {R"({"verdict":"prepare","blockedGates":["carry_alive_near","vision"],"limitingCause":"nearby_allies_ready"})",
         "wait_for_team"},
    };
    for (const auto& [changes, expected] : cases) EXPECT_EQ(readiness(changes), expected) << changes;
    TeamfightEpisode old = baron_fight;
    old.observed_at_ms -= 1;
    EXPECT_EQ(readiness("{}", old), "unknown");
}

TEST(TeamfightTrigger, AnEpisodeStandsInQuestionAndAnswer) {
    Json context = parsed(R"({"teamfightContext":{"kept":1}})"), taskbar = Json::object();
    // The context comes in with the camel case key only. Its old content must survive beside the
    // new evidence and be readable under both spellings.
    build_teamfight_context(baron_fight, context);
    EXPECT_EQ(context["teamfight_context"]["kept"], Json(1));
    EXPECT_EQ(context["teamfightContext"]["localEvidence"]["area"], Json("baron"));
    teamfight_episode(baron_fight, taskbar);
    EXPECT_EQ(taskbar["episode_id"], Json("tf_ahri_1"));
    EXPECT_EQ(taskbar["trigger"]["gameTimeSec"], Json(1300.0));
}

}
}
