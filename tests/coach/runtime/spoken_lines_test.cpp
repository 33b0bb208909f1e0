/*
 * Covers lines on their way to being spoken or shown: whose memory the companion keeps, which
 * waiting lines go when a voice is switched, when lineup cues are swept, how a deadline gets into
 * a card, and which queued cards reach the windows. The waiting state is written directly into the
 * memory or the live state before the function under test runs. Delivery goes through jobs, so
 * that test reads news(), which waits for them.
 */
#include <gmock/gmock.h>
#include "coach/runtime/companion_voice_runtime.hpp"
#include "coach/runtime/guidance_delivery.hpp"
#include "coach/runtime/lane_return_timers.hpp"
#include "coach/runtime/lineup_cues_runtime.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CompanionVoice, TheMemoryBelongsToOneAccount) {
    struct Case {
        const char* name;
        const char *bound, *game;
        bool was_mayhem, is_mayhem;
        bool keeps_lines, keeps_game, keeps_spoken;
    };
    // The memory is bound to account a in each case. A change of account on the same Rift match
    // clears just the waiting lines. Once Mayhem is involved, before or now, the spoken state goes
    // too. In the fifth case game 7 was already a Mayhem match, so game_id and the active flag
    // stay while the lines and initialised are cleared.
    const Case cases[] = {
        {"the same account", "a", "7", true, true, true, true, true},
        {"nobody before", "", "7", false, true, true, true, true},
        {"another one on the Rift: only the waiting lines go", "b", "7", false, false, false, true, true},
        {"another one in a Mayhem match", "b", "7", false, true, false, false, false},
        {"the same Mayhem match goes on", "b", "7", true, false, false, true, false},
        {"another match", "b", "8", true, true, false, false, false},
    };
    for (const Case& c : cases) {
        CompanionVoiceMemory memory{.game_id = "7",
                                    .voice_identity = c.bound,
                                    .pending_events = {{"event", Json()}},
                                    .initialised = true,
                                    .mayhem = {.active = c.was_mayhem}};
        bind_companion_voice_identity(memory, "a", c.game, c.is_mayhem);
        EXPECT_EQ(memory.voice_identity, "a");
        EXPECT_EQ(!memory.pending_events.empty(), c.keeps_lines) << c.name;
        EXPECT_EQ(memory.game_id == "7", c.keeps_game) << c.name;
        EXPECT_EQ(memory.initialised, c.keeps_spoken) << c.name;
        // The flag goes with the game: where the game is kept the flag stays as it was, and where
        // the game is dropped it must end up off.
        EXPECT_EQ(memory.mayhem.active, c.keeps_game && c.was_mayhem) << c.name;
    }
}

TEST(CompanionVoice, ASwitchedVoiceDropsItsOwnLines) {
    RunningCoach coach;
    const bridge::ServiceContext context = coach.services;
    // No live state is managed yet, so the call has to come back without finding one.
    drop_companion_voice_lines(context, CompanionVoice::rift);  // without a coach

    // The deleter does nothing because live is a member of coach.
    coach.application.managed().manage(std::shared_ptr<GuardedLiveState>(&coach.live, [](auto*) {}));
    coach.live.lock()->companion = {
        .mayhem_generation = 1,
        .pending_events = {{"mayhem", parsed(R"({"mayhemIdentityGeneration": 1})")}, {"rift", Json()}},
        .initialised = true};
    // The line with a mayhemIdentityGeneration survives when the rift voice is dropped. Dropping
    // the mayhem voice removes it and also sets rearm.
    drop_companion_voice_lines(context, CompanionVoice::rift);
    EXPECT_EQ(coach.live.lock()->companion.pending_events.count("mayhem"), 1u);
    EXPECT_EQ(coach.live.lock()->companion.pending_events.size(), 1u);
    EXPECT_FALSE(coach.live.lock()->companion.rearm);
    drop_companion_voice_lines(context, CompanionVoice::mayhem);
    EXPECT_THAT(coach.live.lock()->companion.pending_events, IsEmpty());
    EXPECT_TRUE(coach.live.lock()->companion.rearm);
}

TEST(LineupCues, WithoutAVoiceWhatWaitedIsOver) {
    const std::string with_voice = R"({"activeVisualConfig": {"coachVoiceEnabled": true}})";
    struct Case {
        const char* name;
        std::function<void(RunningCoach&)> change;
        bool swept;
    };
    const Case cases[] = {
        {"a match with a voice", [](auto&) {}, false},
        {"another map", [](auto& c) { c.bridge.inner.lock()->map_id = 12; }, true},
        {"signed out", [](auto& c) { c.settings.store_setting_value("authSession", {}).value(); }, true},
        {"voice off",
         [](auto& c) {
             c.settings.store_setting_value("activeVisualConfig", parsed(R"({"coachVoiceEnabled": false})")).value();
         },
         true},
    };
    for (const Case& c : cases) {
        RunningCoach coach(with_voice);
        // A sweep finishes the armed cue by moving it to done_cues, but the unarmed one stays
        // pending, which leaves one entry instead of two.
        coach.live.lock()->notices.lineup.pending_cues = {{"armed", {.armed_at_ms = 5}}, {"unarmed", {}}};
        c.change(coach);
        run_lineup_cues_runtime(coach.services, coach.live, coach.tick());
        const auto state = coach.live.lock();
        EXPECT_EQ(state->notices.lineup.done_cues.contains("armed"), c.swept) << c.name;
        EXPECT_EQ(state->notices.lineup.pending_cues.size(), c.swept ? 1u : 2u) << c.name;
    }
}

TEST(LineupCues, ADeadlineIsForLinesThatAreSpoken) {
    Json silent = parsed(R"({"speech": {"enabled": false}})");
    const Json before = silent;
    limit_speech_start(silent, 9);
    EXPECT_EQ(silent, before);
    Json spoken = parsed(R"({"speech": {"enabled": true}})");
    // The deadline goes into speech, and tts then carries the same content. The silent card above
    // got neither.
    limit_speech_start(spoken, 9);
    EXPECT_EQ(spoken.to_text(),
              R"({"speech":{"enabled":true,"startBeforeMs":9},"tts":{"enabled":true,"startBeforeMs":9}})");
}

TEST(GuidanceDelivery, OnlyWhatStillHoldsIsShown) {
    RunningCoach coach(R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
    const std::uint64_t later = coach.clock.unix_ms_u64() + 3000;
    // Doubled braces stand for single ones in the format string; the one plain pair takes the
    // expiry, 3000 ms ahead.
    const Json card = parsed(fmt::format(R"({{"voiceContext": {{"gameId": "7", "role": "MID", "planId": ""}},
        "statusBubble": {{"evidence": {{"actionDecision": {{"revision": 1, "expiresAtMs": {}}}}}}}}})",
                                         later));
    // The live state is made to agree with the card: the same role in the voice plan, and the card
    // itself as the last status payload.
    coach.live.lock()->voice_plan.role = "MID";
    coach.live.lock()->status_authority.last_payload = card;

    queue_live_guidance_job(coach.services, coach.live, card);
    const std::string text = card.to_text();
    EXPECT_THAT(coach.news(), ElementsAre("live-guidance-update " + text));

    // A notice that its owner doesn't know any more
    queue_notice_job(coach.services, coach.live, coach.tick(), {NoticeCard::Kind::ward, card});
    // news() waits for the jobs, so an empty answer means that the notice was held back and not
    // merely late.
    EXPECT_THAT(coach.news(), IsEmpty());
    coach.settings.store_setting_value("disabledSystemReminders", Json::array({"returns"})).value();
    queue_notice_job(coach.services, coach.live, coach.tick(), {NoticeCard::Kind::lane_return, card});
    EXPECT_THAT(coach.news(), IsEmpty());
}

TEST(LaneReturnTimers, WithoutAMatchThereAreNone) {
    RunningCoach coach;
    const Json timers = lane_return_timers_payload(coach.services, coach.live);
    // The match id is told even without a match, and timers is an empty array rather than null.
    EXPECT_EQ(timers["gameId"], "7");
    EXPECT_EQ(timers["available"], false);
    EXPECT_EQ(timers["timers"], Json::array());
}

}
}
