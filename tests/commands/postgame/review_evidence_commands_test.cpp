/*
 * Tests who may read the recorded evidence of a match, and what they get. The commands are called
 * through the registry as a client would call them, and answer either with JSON or with the cause
 * of the refusal as plain text. Other tests use ReviewReaders and ReviewAccess directly, to change
 * the player or the user while a read is going on or after access was given.
 */
#include "commands/postgame/review_evidence_commands.hpp"
#include <gtest/gtest.h>
#include <thread>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "commands/postgame/review_readers.hpp"
#include "commands/postgame/reviewing_player.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::commands {
namespace {

struct ReviewEvidence : test::ReviewingPlayer {
    ReviewEvidence() { add_review_evidence_commands(registry, context); }
    // Lays the changes over a request that is valid for p-1, so each refusal comes from the one
    // field that was changed.
    std::string ask(std::string_view changes = "{}") {
        const Json request = changed(parsed(R"({"gameId": 7001, "accountKey": "riot:p-1",
            "query": {"query_id": "q", "kind": "events", "start_ms": 0, "end_ms": 9000}})"),
                                     changes);
        return call("postgame_query_evidence", Json::object({{"request", request}}).to_text());
    }
};

TEST_F(ReviewEvidence, IsForThePlayerWhoIsThere) {
    connect("p-1");
    auto recording = record();
    recording.add_sample(60);
    // The event's 5000 lies within the 0 to 9000 that ask() queries.
    recording.add(recording::session_files::decision_events,
                  Json::object({{"schemaVersion", "runtime_decision_event_v1"}, {"gameTime", 5000}}));
    EXPECT_EQ(parsed(call("postgame_get_recorded_matches"))["matches"][0]["telemetryOnly"], Json(true));
    EXPECT_EQ(parsed(ask())["evidence"][0]["game_time_ms"], Json(5000));
    EXPECT_EQ(ask(R"({"accountKey": "riot:p-2"})"), "review_account_binding_changed");
    EXPECT_EQ(ask(R"({"gameId": 0})"), "review_game_id_invalid");
    EXPECT_EQ(ask(R"({"other": 0})"), "review_query_invalid");
    {
        // Holds only until the closing brace, as the later calls are refused for other reasons. It
        // turns off the questions, not the list of recorded matches.
        const test::Variable off("TARNIVEL_REVIEW_RESEARCH_ENABLED", "no");
        EXPECT_EQ(ask(), "review_research_disabled");
        EXPECT_TRUE(call("postgame_get_recorded_matches").starts_with("{"));
    }
    // Changes only the player the client reports. The request still names p-1, and so does the
    // binding made by connect(), yet it is refused.
    lcu::set_current_summoner(state, Json::object({{"puuid", "p-2"}}));
    EXPECT_EQ(ask(), "review_account_binding_changed") << "the client has another one, whom nothing is bound to yet";
    sign_in("");
    EXPECT_EQ(ask(), "auth_required");
    EXPECT_EQ(call("postgame_get_recorded_matches"), "auth_required");
}

TEST_F(ReviewEvidence, IsThereWithoutAClientToo) {
    record().add_sample(60);
    match_store::remember_last_connected_account(tasks, settings::current_user_scope_key(),
                                                 parsed(R"({"puuid": "p-1"})"));
    settings::set_current_account_puuid("");
    const auto listed = [&] { return parsed(call("postgame_get_recorded_matches"))["matches"].size(); };
    // The account is remembered through the task queue, so the list may be refused for a while
    // before the remembered player is found.
    EXPECT_TRUE(test::eventually([&] { return call("postgame_get_recorded_matches").starts_with("{"); }));
    EXPECT_EQ(listed(), 1u);
    // A client that is there but names no player is worse than no client: the remembered account
    // may not stand in for him.
    connect("");
    EXPECT_EQ(call("postgame_get_recorded_matches"), "review_account_binding_changed") << "whose client is it?";
}

TEST_F(ReviewEvidence, NothingIsLeftToWhoComesMeanwhile) {
    connect("p-1");
    ReviewReaders readers;
    const auto player = [&] { return review_scope_for_current_account(context); };
    // Runs one read during which something happens, and gives back its answer or the cause of
    // refusal. The read itself always succeeds, so a refusal shows that the player is checked
    // again after it.
    const auto while_read = [&](auto happens) {
        const auto answer = readers.run(Scope(), player, [&](const ReviewScope&) -> Result<Json> {
            happens();
            return Json("of the first");
        });
        return answer ? answer->to_text() : std::string(answer.error().cause());
    };
    EXPECT_EQ(while_read([] {}), R"("of the first")");
    EXPECT_EQ(while_read([&] { sign_in("mia"); }), "review_user_binding_changed");
    EXPECT_EQ(while_read([&] { sign_in(""); }), "auth_required");
    sign_in("lena");

    std::string waited;
    Signal asked;
    std::thread third;
    // Two reads, one inside the other, take up all the places. A further one without patience is
    // told so at once, and its empty reader is never called.
    while_read([&] {
        while_read([&] {
            const Scope no_patience = Scope().within(0s);
            EXPECT_EQ(readers.run(no_patience, player, {}).error().cause(), "review_local_worker_busy");
            third = std::thread([&] {
                const auto told = [&] {
                    // Raised when told() is left, so player() has already answered with lena by
                    // then. Only after that may the user change, or the third reader would start
                    // out as mia and notice no change.
                    const AtExit tell([&] { asked.raise(); });
                    return player();
                };
                waited = readers.run(Scope(), told, {}).error().cause();
            });
            EXPECT_TRUE(asked.wait(Scope().within(test::patience)));
            sign_in("mia");
        });
    });
    // Joined only after both reads have returned, since the third waits for one of their places.
    // waited is read after the join, when no other thread writes it.
    third.join();
    EXPECT_EQ(waited, "review_user_binding_changed") << "who waited for his turn reads nothing";
}

TEST_F(ReviewEvidence, AQuestionAboutASceneTakesItsVideoAlong) {
    connect("p-1");
    auto recording = record();
    test::make_recorded_video(recording.folder / "scenes" / recording::playback_file_name, 40);
    recording.add_scene("objective", 620);
    // The video's 40 seconds start at game time 600, so they reach to 640 and cover the scene at
    // 620.
    recording.finish_with_video(600);
    const auto ask_for = [&](std::string_view changes) {
        // The spaces around the scene's id are cut off, and "x" among the event times is passed
        // over.
        const Json request = changed(parsed(R"({"purpose": "scene_review_clip", "sceneReviewConsent": true,
            "gameId": 7001, "accountKey": "riot:p-1", "sceneId": " scene_1 ", "officialEventTimes": [607, "x"]})"),
                                     changes);
        return call("postgame_prepare_visual_window", Json::object({{"request", request}}).to_text());
    };
    const Json answer = parsed(ask_for("{}"));
    const Json& clip = answer["videoClip"];
    EXPECT_EQ(answer["clipId"], Json("recorded-scene_1"));
    // 604 is 3 seconds before the event at 607, and 624 is 4 seconds after the scene's 620. That
    // makes the 20 seconds which the clip itself is measured to have below.
    EXPECT_EQ(clip["startGameTimeSec"], Json(604.0)) << "with what led to it";
    EXPECT_EQ(clip["endGameTimeSec"], Json(624.0));
    constexpr std::string_view address = "data:video/mp4;base64,";
    ASSERT_TRUE(text_of(clip["dataUrl"]).starts_with(address));
    const std::string video = from_base64(text_of(clip["dataUrl"]).substr(address.size())).value();
    // The hash is that of the decoded video, not of its base64 text.
    EXPECT_EQ(clip["sha256"], Json(sha256_hex(video)));
    const auto found = recorder::validate_playback_mp4(folder.write("clip.mp4", video));
    ASSERT_TRUE(found) << found.error().text();
    EXPECT_NEAR(found->duration_seconds, 20, 0.2);

    // Consent has to be the boolean true; the text "true" isn't enough.
    EXPECT_EQ(ask_for(R"({"sceneReviewConsent": "true"})"), "review_visual_consent_required");
    EXPECT_EQ(ask_for(R"({"accountKey": "riot:p-2"})"), "review_user_binding_changed");
    EXPECT_EQ(ask_for(R"({"sceneId": "baron"})"), "visual_scene_unavailable");
    EXPECT_EQ(ask_for(R"({"gameId": 7002})"), "montage_recording_unavailable");
    EXPECT_EQ(ask_for(R"({"purpose": "other"})"), "review_query_invalid");
    const test::Variable off("TARNIVEL_REVIEW_VISUAL_SCAN_ENABLED", "0");
    // The same request as before now has another cause, so the switch is checked before the
    // purpose.
    EXPECT_EQ(ask_for(R"({"purpose": "other"})"), "review_visual_scan_disabled");
}

TEST_F(ReviewEvidence, AReviewBelongsToOneMatchOfOnePlayer) {
    // An account needs the prefix "riot:" and a real id after it, the game id can't be 0 and the
    // last argument can't be empty.
    EXPECT_FALSE(ReviewRequestContext::make("riot:", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:unbound", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("p-1", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:p-1", 0, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:p-1", 7, ""));
    EXPECT_EQ(review_access_for_game(context, 7001).error().cause(), "auth_required") << "nobody has played yet";
    connect("p-1");
    const ReviewAccess access = review_access_for_game(context, 7001).value();
    EXPECT_TRUE(access.context.is_for(7001, "p-1"));
    EXPECT_FALSE(access.context.is_for(7002, "p-1"));
    // Player ids are compared with upper and lower case kept apart.
    EXPECT_FALSE(access.context.is_for(7001, "P-1"));
    EXPECT_TRUE(access.context.is_current(context));
    // A client without a named player doesn't end an access already given, but no new one is given
    // until he is known.
    connect("");
    EXPECT_TRUE(access.context.is_current(context)) << "the client has just been started";
    EXPECT_EQ(review_access_for_game(context, 7001).error().cause(), "auth_required");
    connect("p-2");
    EXPECT_FALSE(access.context.is_current(context));
    connect("p-1");
    // p-1 is back, yet another user has signed in, and an access belongs to both the player and
    // the user.
    sign_in("mia");
    EXPECT_FALSE(access.context.is_current(context));
}

}
}
