/*
 * Runs the status stage tick by tick and checks what it decides to show, clear, note and record.
 * Match keeps one CoachLiveState between calls, so a test can see how an earlier tick affects the
 * next. judge() goes through the whole judgement, while deliver() starts from a ready decision and
 * tests the last step alone. The last test builds the real services and runs the pipeline once
 * from end to end.
 */
#include "coach/runtime/status/status_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/context/job_queue.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/status/status_delivery.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// One match seen tick by tick
struct Match {
    Json snapshot = Json::object(), context = Json::object();
    CoachLiveState state;
    StatusConditions conditions{
        .in_game = true, .status_lights = true, .live_bubbles = true, .requests_are_ready = true, .map_id = 11};
    std::string_view role = "JUNGLE";
    std::uint64_t now = 1'000'000;

    // Game time 600 and the match id 7 are the same on every tick and come back in the expected
    // texts, the time as 600000 ms.
    TickView tick() const {
        return {read_match_with_lanes(snapshot, context), context, match_role_named(role), 600, now, "7"};
    }

    StatusOutcome judge() { return judge_status(state, tick(), conditions, StatusInputs()); }
    // With a status that the authority has chosen
    StatusOutcome deliver(const Json& decision) {
        StatusOutcome outcome;
        const Json nothing;
        deliver_status(state, tick(), conditions, {std::make_shared<const Json>(decision), nothing, nothing}, outcome);
        return outcome;
    }
};

// Keeps the order of the clears, which ElementsAre checks too.
std::vector<std::string_view> reasons(const StatusOutcome& outcome) {
    std::vector<std::string_view> found;
    for (const StatusClear& clear : outcome.clears) found.push_back(clear.reason);
    return found;
}

// The first tick has no earlier visibility to differ from, so only the missing candidate is
// reported. Switching the lights off adds one clear in front of it, and the next tick with them
// still off doesn't repeat that.
TEST(StatusRuntime, AChangeOfVisibilityIsToldOnce) {
    Match match;
    EXPECT_THAT(reasons(match.judge()), ElementsAre("no_status_candidate"));
    match.conditions.status_lights = false;
    EXPECT_THAT(reasons(match.judge()), ElementsAre("status_visibility_changed", "no_status_candidate"));
    EXPECT_THAT(reasons(match.judge()), ElementsAre("no_status_candidate"));
}

TEST(StatusRuntime, WithoutARoleOrAliveNothingIsJudged) {
    Match dead;
    // The jungle caches are filled first, since otherwise finding them empty after the death would
    // prove nothing.
    dead.state.jungle.live.emplace();
    dead.state.jungle.caches.objective_lanes = {"dragon:600", {{"mid", "supported", dead.now}}};
    dead.snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"},
                               "allPlayers": [{"riotId": "Me#1", "team": "ORDER", "isDead": true}]})");
    EXPECT_THAT(reasons(dead.judge()), ElementsAre("native_status_unavailable"));
    EXPECT_FALSE(dead.state.jungle.live);
    // Death also leaves a mark for the respawn, so the state isn't simply wiped.
    EXPECT_TRUE(dead.state.lanes.opportunity.respawn_pending);
    EXPECT_THAT(dead.state.jungle.caches.objective_lanes.seen, IsEmpty());

    Match unknown;
    unknown.role = "";
    EXPECT_THAT(reasons(unknown.judge()), ElementsAre("native_status_unavailable"));
    Match not_ready;
    not_ready.conditions.requests_are_ready = false;
    EXPECT_THAT(reasons(not_ready.judge()), ElementsAre("native_status_unavailable"));
    // When the reminder rules own the lights, the stage sends no clear at all, as it would put out
    // a light that isn't its own.
    Match by_rules;
    by_rules.conditions.lights_in_rules = true;
    EXPECT_THAT(reasons(by_rules.judge()), IsEmpty());
}

TEST(StatusRuntime, AnotherPictureStartsAnew) {
    Match match;
    match.judge();
    const std::string before = match.state.status.epoch_key;
    std::stop_source request;
    // Copies of a stop_source share one stop state, so the local request shows whether the stored
    // one was stopped.
    match.state.pending_requests.push_back(request);
    match.state.status_authority.surface_key = "shown";
    const std::uint64_t revision = match.state.status_authority.revision;

    // A source generation that differs from the first tick's opens a new epoch: requests made for
    // the old picture are stopped and the authority's revision goes up by one.
    judge_status(match.state, match.tick(), match.conditions,
                 StatusInputs{.visual_evidence = parsed(R"({"sourceGeneration": 2})")});
    EXPECT_NE(match.state.status.epoch_key, before);
    EXPECT_TRUE(request.stop_requested());
    EXPECT_EQ(match.state.status_authority.revision, revision + 1);
}

// The timers come even outside a game, marked as unavailable and with an empty list, so a reader
// gets a complete document.
TEST(StatusRuntime, ReturnTimersAreToldEveryTick) {
    Match match;
    match.conditions.in_game = false;
    EXPECT_EQ(
        match.judge().lane_return_timers.to_text(),
        R"({"available":false,"gameId":"7","observedAtMs":1000000,"schemaVersion":"coach_lane_return_timers_v1","timers":[]})");
    // in_game is still false here, yet smooth mode is the one reason given.
    match.conditions.smooth_mode = true;
    EXPECT_THAT(reasons(match.judge()), ElementsAre("smooth_mode"));
}

// The expiry is a point in time and not a duration, so callers add it to the start time.
Json gank(std::uint64_t expires, std::string_view key = "gank:top") {
    return parsed(fmt::format(
        R"({{"priorityKey": "{}", "statusBubble": {{"stateKey": "gank_window_go_top", "copyId": "gank_window_go.top",
             "evidence": {{"actionDecision": {{"expiresAtMs": {}}}}}}}}})",
        key, expires));
}

// The same key is held back for a while after it was shown: a is hidden 600 ms later and shown at
// 1300. A new key comes at once, like b at 1400, but b is hidden at 1500 and returns at 2600, 1200
// ms after it was shown. A later expiry doesn't shorten the wait. At 13000 a gank that expires at
// 13000 is already over.
TEST(StatusDelivery, TheSameGankIsShownAgainOnlyAfterAWhile) {
    Match match;
    const std::uint64_t start = match.now;
    struct Case {
        std::uint64_t after, expires;
        const char* key;
        bool is_shown;
    };
    const Case cases[] = {
        {0, 5000, "a", true},     {600, 5000, "a", false}, {1300, 5000, "a", true},   {1400, 5000, "b", true},
        {1500, 9000, "b", false}, {2600, 9000, "b", true}, {8000, 12'000, "b", true}, {13'000, 13'000, "b", false},
    };
    // The rows share one match, so each depends on those before it and their order matters.
    for (const Case& c : cases) {
        match.now = start + c.after;
        EXPECT_EQ(!match.deliver(gank(start + c.expires, c.key)).status_to_show.is_null(), c.is_shown) << c.after;
    }
    EXPECT_EQ(match.state.status.last_gank_light->lane, "top");

    // Another kind of status clears the gank light and is remembered as the last light, but the
    // last gank's lane stays known.
    const StatusOutcome other = match.deliver(parsed(R"({"statusBubble": {"stateKey": "low_health"}})"));
    EXPECT_THAT(reasons(other), ElementsAre("non_gank_jungle_status"));
    EXPECT_EQ(match.state.shown.last_light->action, "survival");
    EXPECT_EQ(match.state.status.last_gank_light->lane, "top");
}

// The recall is handed out as a note while the overlay gets a clear. The note comes once per
// decision and revision: it is missing on the second call and returns when the revision goes from
// 3 to 4. Lights owned by the rules suppress the clear but not the note.
TEST(StatusDelivery, AnUnconfirmedTextIsNotedButNotShown) {
    Match match;
    match.role = "TOP";
    match.state.status_authority.revision = 3;
    const Json decision = parsed(R"({"statusBubble": {"copyId": "top_status.recall.prepare.top.v1"}})");
    StatusOutcome outcome = match.deliver(decision);
    EXPECT_EQ(outcome.note, decision);
    EXPECT_THAT(reasons(outcome), ElementsAre("no_status_candidate"));
    EXPECT_TRUE(match.deliver(decision).note.is_null()) << "the same again";
    match.state.status_authority.revision = 4;
    match.conditions.lights_in_rules = true;
    outcome = match.deliver(decision);
    EXPECT_FALSE(outcome.note.is_null());
    EXPECT_THAT(reasons(outcome), IsEmpty());
}

// A jungler's tick leaves a record even when nothing was decided. The same tick in another role
// leaves none.
TEST(StatusDelivery, AJunglersTicksAreRecorded) {
    Match match;
    match.snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"},
        "allPlayers": [{"riotId": "Me#1", "team": "ORDER", "isDead": false}]})");
    EXPECT_EQ(
        match.deliver({}).events.at(0).to_text(),
        R"({"currentCall":null,"event":null,"gameTimeMs":600000,"observedAtMs":1000000,"schemaVersion":"jungle_call_tick_v1","selfAlive":true})");
    match.role = "MID";
    EXPECT_THAT(match.deliver({}).events, IsEmpty());
}

// A reminder takes over if it is enabled, has a light, asks for the gank call and applies to the
// role. Each counterexample breaks one of these. A rule without roles applies to the jungler, but
// an empty list of roles fits nobody.
TEST(StatusConditions, AReminderMayOwnTheLightsOfJungleCalls) {
    auto rules = [](std::string_view rule) { return Json::array({parsed(rule)}); };
    const char* owning = R"({"enabled": true, "light": {}, "conditions": [{"kind": "jungle_call", "call": "gank"}]})";
    EXPECT_TRUE(jungle_call_lights_in_rules(MatchRole::jungle, rules(owning)));
    EXPECT_FALSE(jungle_call_lights_in_rules(MatchRole::top, rules(owning)));
    for (const char* other :
         {R"({"enabled": false, "light": {}, "conditions": [{"kind": "jungle_call", "call": "gank"}]})",
          R"({"enabled": true, "conditions": [{"kind": "jungle_call", "call": "gank"}]})",
          R"({"enabled": true, "light": {}, "roles": [], "conditions": [{"kind": "jungle_call", "call": "gank"}]})",
          R"({"enabled": true, "light": {}, "conditions": [{"kind": "jungle_call", "call": "objective_go"}]})"})
        EXPECT_FALSE(jungle_call_lights_in_rules(MatchRole::jungle, rules(other))) << other;
}

TEST(StatusRuntime, TheStageRunsOnARealMatch) {
    Application application{ApplicationOptions()};
    application.managed().manage(std::make_shared<ReminderRuntime>());
    bridge::BridgeState bridge;
    bridge.inner.lock()->raw_gameflow_phase = "InProgress";
    // The draft says TOP while the tick below says JUNGLE, so the epoch key shows which of the two
    // was used.
    bridge.area<bridge::DraftChoices>().lock()->draft_focus_role = "TOP";
    settings::Settings settings("", settings::SettingsDocument(Json::object()));
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    test::ScriptedHttp http;
    live_client::LiveClientPoll poll(http, bridge, settings);
    sidecar::SidecarManager sidecar(context, http);
    backend::Service backend(http, settings);
    CoachJobQueue jobs(tasks);
    const CoachServices services{context, sidecar, poll, backend, jobs};

    GuardedLiveState live;
    const Json snapshot = parsed(
        R"({"activePlayer": {"summonerName": "Me"}, "allPlayers": [{"summonerName": "Me", "team": "ORDER", "championName": "Vi"}]})");
    const Json client_context = Json::object();
    run_status_pipeline(services, live,
                        {read_live_match(snapshot), client_context, MatchRole::jungle, 600, 1'000'000, "7"}, {}, true);
    tasks.stop_all();  // the jobs end before their queue

    const auto state = live.lock();
    // No picture was handed in, so the one count of enemy sightings made on this tick is booked as
    // stale.
    EXPECT_EQ(state->status.input_counts[static_cast<std::size_t>(SightingSituation::stale)], 1u);
    EXPECT_EQ(state->status.epoch_key, "7:0:JUNGLE:vi:null:null") << "the corrected lane, not the drafted one";
    EXPECT_EQ(state->status.lights_visible, false) << "the official reminders have lights of their own for a jungler";
}

}
}
