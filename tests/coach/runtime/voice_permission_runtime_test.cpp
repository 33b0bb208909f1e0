/*
 * Checks when a line may be shown, begin to be spoken, go on, or hold without a voice.
 * `SpeakingCoach` prepares a status line that passes every check, with settings, live state and
 * envelope agreeing with each other. Each test then spoils one part of that agreement and reads
 * the resulting refusal, or lets the clock run out. The last two tests cover the loading phase of
 * a game and the games that have the mayhem voice.
 */
#include "coach/runtime/voice_permission_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {
namespace {

constexpr const char* voice_on = R"({"activeVisualConfig": {"coachVoiceEnabled": true}})";

// A status whose call to act is the one that is shown: its whole way to "yes" is built.
Json status_line(std::uint64_t expires) {
    // Doubled braces are literal ones for `fmt::format`; the single `{}` near the end takes
    // `expires`.
    return parsed(fmt::format(
        R"({{"voiceContext": {{"gameId": "7", "role": "MID", "planId": "p"}},
             "statusBubble": {{"evidence": {{"actionDecision": {{"epoch": "e", "revision": 1, "role": "MID", "expiresAtMs": {}}}}}}}}})",
        expires));
}

// The plan and role in `voice_plan` must equal "planId" and "role" in the line, and the live state
// must hold that line as its last payload. With either missing, the tests would meet a refusal
// before the one they are after.
struct SpeakingCoach : RunningCoach {
    explicit SpeakingCoach(const char* document = voice_on) : RunningCoach(document), line(status_line(later())) {
        const auto state = live.lock();
        state->voice_plan = {"MID", "p"};
        state->status_authority.last_payload = line;
    }
    // The line lives for 3000 ms, so advancing the clock by 3 s lands exactly on its expiry.
    std::uint64_t later() const { return clock.unix_ms_u64() + 3000; }
    bool asks(const Json& envelope) { return line_may_begin(services, live, envelope); }
    // No refusal becomes "shown", so that tables can list the permitted case beside the reasons.
    std::string surface(const Json& envelope) { return refusal_to_show(services, live, envelope).value_or("shown"); }

    Json line;
};

TEST(VoicePermission, AskingChangesNothing) {
    SpeakingCoach coach;
    EXPECT_EQ(coach.surface(coach.line), "shown");
    EXPECT_TRUE(coach.asks(coach.line)) << "the overlay asks again after the card was delivered";
    EXPECT_TRUE(line_may_go_on(coach.services, coach.live, coach.line));
    // The time now equals `expiresAtMs`, and that already counts as expired: the last valid moment
    // is one millisecond earlier.
    coach.clock.advance(3s);
    EXPECT_FALSE(coach.asks(coach.line));
    EXPECT_EQ(coach.surface(coach.line), "source_invalid");
}

TEST(VoicePermission, WithoutAVoiceALineHoldsAsLongAsItIsTrue) {
    SpeakingCoach coach;
    EXPECT_FALSE(holds_unheard(coach.services, coach.live, coach.line)) << "it can be heard";
    // Switching the voice off swaps the two answers: the line may no longer begin aloud, but it
    // now holds unheard. Expiry ends that as well, so `holds_unheard` is true only for a line that
    // is both silent and still valid.
    coach.settings.store_setting_value("activeVisualConfig", parsed(R"({"coachVoiceEnabled": false})")).value();
    EXPECT_FALSE(coach.asks(coach.line));
    EXPECT_TRUE(holds_unheard(coach.services, coach.live, coach.line));
    coach.clock.advance(3s);
    EXPECT_FALSE(holds_unheard(coach.services, coach.live, coach.line));
}

TEST(VoicePermission, TheFirstObstacleIsNamed) {
    struct Case {
        const char* reason;
        std::function<void(SpeakingCoach&)> change;
    };
    // Each row spoils one thing in an otherwise permitted line. The game id must match in type
    // too: the number 7 is refused just like the text "8". The phases "EndOfGame" and "GameStart"
    // both count as having no match, while " Reconnect " passes in spite of the spaces around it.
    const Case cases[] = {
        {"match_context_unavailable", [](auto& c) { c.bridge.inner.lock()->raw_gameflow_phase = "EndOfGame"; }},
        {"match_context_unavailable", [](auto& c) { c.bridge.inner.lock()->raw_gameflow_phase = "GameStart"; }},
        {"match_changed", [](auto& c) { c.line.member("voiceContext").set("gameId", 7); }},
        {"match_changed", [](auto& c) { c.line.member("voiceContext").set("gameId", "8"); }},
        {"match_changed", [](auto& c) { c.bridge.inner.lock()->gameflow_session = {}; }},
        {"voice_disabled",
         [](auto& c) {
             c.settings.store_setting_value("activeVisualConfig", parsed(R"({"coachVoiceEnabled": false})")).value();
         }},
        {"auth_required", [](auto& c) { c.settings.store_setting_value("authSession", {}).value(); }},
        {"coach_surface_unavailable",
         [](auto& c) {
             // Only bubbles for MID are switched off, which is the role of the prepared line.
             c.settings
                 .store_setting_value("betaCoachFeatures", parsed(R"({"roles": {"MID": {"liveBubbles": false}}})"))
                 .value();
         }},
        {"source_changed",
         [](auto& c) { c.line.set("coachNoticeDecision", parsed(R"({"jungleCall": {"call": "gank"}})")); }},
        {"source_invalid", [](auto& c) { c.live.lock()->voice_plan.plan_id = "q"; }},
        {"source_invalid", [](auto& c) { c.line.set("countdownDecision", Json::object()); }},
        {"source_invalid", [](auto& c) { c.line.set("coachNoticeDecision", parsed(R"({"speak": false})")); }},
        {"shown", [](auto& c) { c.bridge.inner.lock()->raw_gameflow_phase = " Reconnect "; }},
    };
    for (const Case& c : cases) {
        SpeakingCoach coach;
        c.change(coach);
        EXPECT_EQ(coach.surface(coach.line), c.reason);
        // Showing and speaking have to agree here: a line may begin exactly in the row that
        // expects "shown".
        EXPECT_EQ(coach.asks(coach.line), std::string_view(c.reason) == "shown") << c.reason;
    }
}

TEST(VoicePermission, TheCompanionSpeaksWithItsOwnVoice) {
    // A refusal by the voice settings, or a later one
    auto refused_by = [](const char* visuals, std::int64_t queue, const char* event) {
        // The line is refused either way, and the reason tells how far it got: "voice_disabled"
        // means that the voice check stopped it, "source_invalid" that it passed the voice check
        // and failed afterwards.
        SpeakingCoach coach(visuals);
        coach.bridge.inner.lock()->queue_id = queue;
        coach.line.set("companionVoiceDecision", parsed(event));
        return coach.surface(coach.line);
    };
    const char* both = R"({"aiFeaturePolicy": {"mayhemCompanionV2": true},
                           "activeVisualConfig": {"mayhemCompanionVoiceEnabled": true, "riftCompanionVoiceEnabled": true}})";
    // The generation is read while the test runs, because an event counts only if it carries the
    // current number. A literal would tie the test to whatever ran before it.
    const std::string now = std::to_string(settings::account_binding_generation());
    const std::string current = R"({"mayhemIdentityGeneration": )" + now + "}";
    EXPECT_EQ(refused_by(both, 2400, current.c_str()), "source_invalid");
    EXPECT_EQ(refused_by(both, 2400, R"({"mayhemIdentityGeneration": 987654})"), "voice_disabled");
    EXPECT_EQ(refused_by(both, 2400, "{}"), "voice_disabled");
    // In queue 420 the rule is reversed: an event with a generation is refused by the voice check
    // and one without it passes. The last row shows that the coach's own voice setting doesn't
    // switch on the companion's.
    EXPECT_EQ(refused_by(both, 420, current.c_str()), "voice_disabled");
    EXPECT_EQ(refused_by(both, 420, "{}"), "source_invalid");
    EXPECT_EQ(refused_by(voice_on, 420, "{}"), "voice_disabled");
}

TEST(VoicePermission, WhatIsDeniedIsLoggedWithItsReason) {
    SpeakingCoach coach;
    // `speak` is false, so the denial is logged with that step and with the event and rule taken
    // from the decision.
    coach.line.set("coachNoticeDecision",
                   parsed(R"({"kind": "lineup", "speak": false, "eventKey": "notice:1", "ruleId": "r"})"));
    EXPECT_FALSE(coach.asks(coach.line));
    EXPECT_EQ(coach.log.count("coach notice voice lease denied step=speak_false event_key=notice:1 rule_id=r"), 1);
    // The coach notice is still on the line, yet the denial is now logged for the live question,
    // with its own step and event key.
    coach.line.set("liveQuestionDecision", parsed(R"({"eventKey": "live-question:1"})"));
    EXPECT_FALSE(coach.asks(coach.line));
    EXPECT_EQ(coach.log.count("live question voice lease denied step=speech_shape event_key=live-question:1"), 1);
    EXPECT_FALSE(coach.asks(Json())) << "no envelope at all";
}

TEST(VoicePermission, TheGameLoadsUntilItsClockRuns) {
    GameClock clock;
    // A time of 0 means that game 7 was seen but its clock hasn't started. That is loading in the
    // phases `game_start` and `in_progress`, but not in `reconnect`, and not for game 8, which
    // this clock knows nothing of.
    observe_game_clock(clock, 7, 0);
    EXPECT_TRUE(game_still_loading(clock, GamePhase::game_start, 7));
    EXPECT_TRUE(game_still_loading(clock, GamePhase::in_progress, 7));
    EXPECT_FALSE(game_still_loading(clock, GamePhase::reconnect, 7));
    EXPECT_FALSE(game_still_loading(clock, GamePhase::in_progress, 8));
    EXPECT_FALSE(game_still_loading({}, GamePhase::in_progress, {}));
    observe_game_clock(clock, 7, 0.02);
    EXPECT_FALSE(game_still_loading(clock, GamePhase::in_progress, 7));
    // A later 0 for the same game doesn't bring the loading phase back; only another game does, as
    // game 8 shows even with no time at all.
    observe_game_clock(clock, 7, 0);
    EXPECT_FALSE(game_still_loading(clock, GamePhase::in_progress, 7)) << "once it ran, it runs";
    observe_game_clock(clock, 8, {});
    EXPECT_TRUE(game_still_loading(clock, GamePhase::in_progress, 8));
}

TEST(VoicePermission, WhichGamesHaveTheMayhemVoice) {
    struct Case {
        std::int64_t queue;
        const char* mode;
        bool remembered, offered;
        std::string_view game_key;
        bool applies;
    };
    // Queue 2400 or the mode "kiwi" is enough when the feature is offered and there is a game key.
    // Any other mode needs a remembered companion, and only for its own game: remembered under
    // "7", it applies to "7" and not to "8".
    const Case cases[] = {
        {2400, "", false, true, "7", true},      {0, "kiwi", false, true, "7", true},
        {0, "CLASSIC", true, true, "7", true},   {0, "CLASSIC", true, true, "8", false},
        {2400, "", false, true, "", false},      {2400, "", false, false, "7", false},
        {0, "CLASSIC", false, true, "7", false},
    };
    for (const Case& c : cases) {
        RunningCoach coach(c.offered ? R"({"aiFeaturePolicy": {"mayhemCompanionV2": true}})" : "{}");
        coach.bridge.inner.lock()->queue_id = c.queue;
        coach.bridge.inner.lock()->game_mode = c.mode;
        if (c.remembered) {
            // The block releases the lock before `voice_permission_for_game` is called below,
            // which is handed the same `live`.
            const auto live = coach.live.lock();
            live->companion.game_id = "7";
            live->companion.mayhem.active = true;
            live->companion.mayhem_generation = settings::account_binding_generation();
        }
        EXPECT_EQ(voice_permission_for_game(coach.services, coach.live, c.game_key).applies, c.applies)
            << c.queue << c.mode << c.game_key;
    }
}

}
}
