/*
 * Runs a shared draft room against scripted HTTP answers and a clock that moves only when told.
 * Opening the room posts its options. After that a background task sends the draft held by the
 * bridge as snapshots, and what the service answers shows up in the room's state. The waiting
 * helpers move the clock 100 ms at a time, so a test must wait or advance the clock before it can
 * expect timed work.
 */
#include "services/rooms/share_room/share_room.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/player_inspector.hpp"
#include "signed_in_player.hpp"

namespace tarnivel::rooms {
namespace {

// The service has rooms for drafts.
struct DraftRoom : SignedInPlayer {
    DraftRoom() {
        http.answer(post, parsed(R"({"room_id": "a b/c", "host_secret": "host", "share_url": "https://x/7"})"));
        http.answer(put, Json::object());
        http.answer(end, Json::object());
    }
    // The room is destroyed before the base's task pool, so its tasks have to stop while it still
    // exists.
    ~DraftRoom() override { tasks.stop_all(); }

    Json open(const Json& options = {}) { return room.create(scope, options); }
    bool wait_until(const std::function<bool()>& test) { return SignedInPlayer::wait_until(100ms, test); }
    bool has_sent(int times) {
        return wait_until([&] { return http.times_seen(put) >= times; });
    }
    bool is(std::string_view status) {
        return wait_until([&] { return room.state()["status"].as_text() == status; });
    }
    void change_draft(std::string_view champion) {
        bridge.area<bridge::DraftChoices>().lock()->algo_result =
            Json::object({{"top_picks", Json::array({champion})}});
    }

    const std::string rooms = service.first_address() + "/api/share-rooms/bp";
    // The snapshot request is a POST as well, since put is built from post. The slash and space in
    // the id "a b/c" must arrive escaped, or the path would get another segment.
    const std::string post = "POST " + rooms, put = post + "/a%20b%2Fc/snapshot",
                      end = "DELETE " + rooms + "/a%20b%2Fc";
    ShareRoom room{context, service};
};

TEST(DraftRoomOptions, StayWithinWhatServicesTake) {
    struct Case {
        const char* options;
        int seconds;
    };
    // Times are held between 300 and 7200 seconds, and numbers in text count. A fraction gives the
    // default of 1800. A null ttlSeconds counts as given, so the 600 beside it is not used.
    const Case cases[] = {{"null", 1800},
                          {R"({"ttlSeconds": 60})", 300},
                          {R"({"ttlSeconds": "9000"})", 7200},
                          {R"({"ttlSeconds": 12.5})", 1800},
                          {R"({"ttlSeconds": null, "ttl_seconds": 600})", 1800}};
    for (const Case& c : cases)
        EXPECT_EQ(share_room_create_body(parsed(c.options))["ttl_seconds"], Json(c.seconds)) << c.options;
    EXPECT_EQ(share_room_create_body(
                  parsed(R"({"roomName": " Scrims ", "accessPassword": "pw", "scoutVisibility": " Anonymous "})")),
              parsed(R"({"access_password": "pw", "mode": "bp_room", "room_name": "Scrims",
                         "scout_visibility": "anonymous", "ttl_seconds": 1800})"));
}

TEST_F(DraftRoom, SendsWhatHasChangedOnceItRests) {
    EXPECT_EQ(open()["room"]["enabled"], Json(true));
    EXPECT_EQ(open()["already_active"], Json(true));
    ASSERT_TRUE(has_sent(1));
    ASSERT_TRUE(is("active"));
    // Five seconds pass on the manual clock, in which an unchanged draft must not be sent again.
    for (int i = 0; i < 50; ++i) clock.advance(100ms);
    EXPECT_EQ(http.times_seen(put), 1) << "nothing has changed";
    change_draft("Zed");
    ASSERT_TRUE(has_sent(2));
    EXPECT_THAT(http.seen().back().body, testing::HasSubstr("Zed"));
    ASSERT_TRUE(is("active"));
    EXPECT_EQ(room.push(scope, "manual_push")["skipped"], Json("payload_unchanged"));

    http.answer(put, parsed(R"({"detail": "Busy"})"), 503);
    change_draft("Lux");
    ASSERT_TRUE(is("error"));
    EXPECT_EQ(room.state()["last_error"], Json("Busy"));
    // The draft is not touched again here, so the room must repeat the refused snapshot by itself
    // to become active.
    http.answer(put, parsed(R"({"viewer_count": 3})"));
    ASSERT_TRUE(is("active"));
    EXPECT_EQ(room.state()["viewer_count"], Json(3));
    EXPECT_EQ(room.stop(scope), parsed(R"({"stopped": true, "success": true})"));
    EXPECT_EQ(room.stop(scope), parsed(R"({"stopped": false, "success": true})"));
}

TEST_F(DraftRoom, ThatIsOverStaysOver) {
    http.answer(put, parsed(R"({"status": "ended"})"));
    open();
    ASSERT_TRUE(is("ended"));
    http.answer(post, parsed(R"({"error": "Full"})"), 503);
    const Json refused = open();
    EXPECT_EQ(refused["error"], Json("Full"));
    EXPECT_EQ(room.state()["enabled"], Json(false));
    // A room that has ended does not count as already active, so opening creates another one as
    // soon as the service allows it.
    http.answer(post, parsed(R"({"room_id": "new", "host_secret": "host", "share_url": "https://x/8"})"));
    EXPECT_EQ(open()["room"]["room_id"], Json("new"));
}

TEST_F(DraftRoom, EndsWhenItsTimeIsUp) {
    // The service gives the end in seconds while the clock counts milliseconds. With 30 seconds
    // left, it takes about 300 waiting steps to get there.
    http.answer(post, Json::object({{"room_id", "a b/c"},
                                    {"host_secret", "host"},
                                    {"share_url", "https://x/7"},
                                    {"expires_at", clock.unix_ms() / 1000 + 30}}));
    open();
    EXPECT_TRUE(bridge::is_player_inspector_active(bridge));
    ASSERT_TRUE(is("expired"));
    EXPECT_TRUE(wait_until([&] { return !bridge::is_player_inspector_active(bridge); }));
    EXPECT_EQ(room.push(scope, "manual_push")["skipped"], Json("room_inactive"));
}

TEST_F(DraftRoom, IsClosedInTheNameOfWhoOpenedIt) {
    open();
    ASSERT_TRUE(has_sent(1));
    room.renew_token("lenas-next-token");
    // The settings now hold another player's token. The closing request must carry the one last
    // given to the room, or it would be made in the wrong name.
    settings.commit_setting_value("authSession", parsed(R"({"token": "another"})")).value();
    room.leave_with_user();
    EXPECT_EQ(room.state()["status"], Json("idle"));
    ASSERT_TRUE(http.wait_for(end));
    EXPECT_THAT(http.seen().back().headers,
                testing::Contains(testing::Pair("Authorization", "Bearer lenas-next-token")));
    change_draft("Zed");
    for (int i = 0; i < 50; ++i) clock.advance(100ms);
    EXPECT_EQ(http.times_seen(put), 1);
}

}
}
