/*
 * Takes a voice room from its creation through heartbeats and renewal to its end, with scripted
 * answers in place of the service. Heartbeats run in a background task that moves on as the
 * waiting helper advances the clock by 500 ms a step. The tests set the answer for a request first
 * and then wait for the room's state to follow, so the order of these lines matters.
 */
#include "services/rooms/voice_room/voice_room.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/voice/voice_input.hpp"
#include "signed_in_player.hpp"

namespace tarnivel::rooms {
namespace {

// The service has rooms for what she says.
struct RoomForLines : SignedInPlayer {
    RoomForLines() {
        open_next("v1");
        http.answer("GET " + rooms + "/blocked-terms", parsed(R"({"terms": ["a", 7]})"));
    }
    // Tasks must stop before the room and the voice input are destroyed, which happens ahead of
    // the base's task pool.
    ~RoomForLines() override { tasks.stop_all(); }

    // Only the answer to the creating request is replaced. Heartbeats of an earlier id keep their
    // own answers, so two rooms can be told apart.
    void open_next(std::string_view id) {
        http.answer("POST " + rooms,
                    Json::object({{"room_id", id}, {"host_secret", "h"}, {"share_url", "https://x/v"}}));
        http.answer(heartbeat(id), Json::object());
        http.answer(fmt::format("DELETE {}/{}", rooms, id), Json::object());
    }
    std::string heartbeat(std::string_view id) const { return fmt::format("POST {}/{}/heartbeat", rooms, id); }
    bool wait_until(const std::function<bool()>& test) { return SignedInPlayer::wait_until(500ms, test); }
    bool is(std::string_view status) {
        return wait_until([&] { return room.state()["status"].as_text() == status; });
    }

    // Comes before voice and room so that the variable already points to the temporary folder when
    // they are built.
    const test::Variable data{"APPDATA", folder.path()};
    const std::string rooms = service.first_address() + "/api/voice-rooms";
    voice::VoiceInput voice{context, {.companion = [] { return voice::CompanionListening{.is_listening = true}; }}};
    VoiceRoom room{context, service, voice};
};

TEST_F(RoomForLines, IsReachedAgainOrEnds) {
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    // A failed connection leaves the room open and trying again, whereas the later 410 with
    // ROOM_EXPIRED ends it.
    http.fail(heartbeat("v1"), "connect");
    ASSERT_TRUE(is("reconnecting"));
    EXPECT_EQ(room.state()["lastError"], Json("Connection lost. Reconnecting..."));
    http.answer(heartbeat("v1"), parsed(R"({"viewer_count": 2})"));
    ASSERT_TRUE(is("active"));
    EXPECT_EQ(room.state()["viewerCount"], Json(2));
    EXPECT_EQ(room.state()["blockedTermsVersion"], Json("")) << "one of them is no text";
    http.answer(heartbeat("v1"), parsed(R"({"detail": {"code": "ROOM_EXPIRED"}})"), 410);
    EXPECT_TRUE(is("idle"));
}

TEST_F(RoomForLines, IsNotEndedByALateAnswerAboutTheOneBefore) {
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    // The first room's heartbeat stays unanswered while that room is stopped and v2 is started.
    // Its 404 then arrives late and must not be taken for news about v2.
    http.hold(heartbeat("v1"));
    ASSERT_TRUE(wait_until([&] { return http.times_seen(heartbeat("v1")) == 1; }));
    EXPECT_EQ(room.control(scope, "stop").value()["success"], Json(true));
    open_next("v2");
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    http.answer(heartbeat("v1"), parsed(R"({"detail": {"code": "ROOM_NOT_FOUND"}})"), 404);
    // A second heartbeat of v2 shows that the new room carries on after that answer.
    ASSERT_TRUE(wait_until([&] { return http.times_seen(heartbeat("v2")) >= 2; }));
    EXPECT_EQ(room.state()["room"], Json("v2"));
    room.leave("another-token");
    EXPECT_TRUE(http.wait_for(fmt::format("DELETE {}/v2", rooms)));
    EXPECT_EQ(room.state()["status"], Json("idle"));
}

TEST_F(RoomForLines, KnowsItsWordsUntilAnotherPlayerComes) {
    http.answer("GET " + rooms + "/blocked-terms", parsed(R"({"terms": ["xyz"], "version": "2"})"));
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    const auto knows = [&](std::string_view version) { return room.state()["blockedTermsVersion"] == Json(version); };
    ASSERT_TRUE(test::eventually([&] { return knows("2"); }));
    EXPECT_EQ(room.control(scope, "stop").value()["success"], Json(true));
    EXPECT_EQ(room.state()["status"], Json("idle"));
    EXPECT_TRUE(knows("2"));
    // Stopping a room keeps the list of terms, but leaving with another token clears it.
    room.leave("another-token");
    EXPECT_TRUE(knows(""));
}

TEST_F(RoomForLines, SaysOnlyForAMomentWhatBecameOfALine) {
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    room.hold(parsed(R"({"down": true})"));
    const auto has_error = [&] { return room.state()["lastError"] != Json(""); };
    // This wait does not move the clock, because the message goes away once time passes and could
    // be missed.
    ASSERT_TRUE(test::eventually(has_error)) << "the companion has the microphone";
    EXPECT_TRUE(wait_until([&] { return !has_error(); })) << "the room is reached as before";
}

TEST_F(RoomForLines, SaysWhyThereIsNone) {
    // A refusal by the service is still a value, with a sentence for the known code. Stopping
    // where there is no room is an error of the call itself.
    http.answer("POST " + rooms, parsed(R"({"detail": {"code": "VOICE_ROOM_BANNED"}})"), 403);
    EXPECT_EQ(room.start(scope, "").value()["error"], Json("Voice rooms cannot be created right now."));
    http.answer("POST " + rooms, parsed(R"({"error": "not_offered"})"), 404);
    EXPECT_EQ(room.start(scope, "").value()["code"], Json("not_offered"));
    EXPECT_EQ(room.control(scope, "stop").error().text(), "voice_room_missing");
}

TEST_F(RoomForLines, SaysWhyItsLinkStaysAsItIs) {
    ASSERT_TRUE(room.start(scope, "Friends").has_value());
    http.answer(fmt::format("POST {}/v1/renew", rooms), parsed(R"({"detail": {"code": "ROOM_EXPIRED"}})"), 410);
    const Json answer = room.control(scope, "renew").value();
    EXPECT_EQ(answer["success"], Json(false));
    EXPECT_EQ(answer["error"], Json("This room has ended."));
}

}
}
