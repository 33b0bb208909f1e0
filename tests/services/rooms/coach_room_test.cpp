/*
 * Runs a CoachRoomManager against scripted answers of the service and a clock moved by hand.
 * Opening a room asks for the manifest, creates the room and sends a first snapshot; a worker then
 * sends further ones when its time has come. Forwarded events change what the next snapshot holds.
 * As the worker runs beside the test, each step waits for it to sleep or for its request to be
 * seen before going on.
 */
#include "services/rooms/coach_room/coach_room.hpp"
#include "services/bridge/gameflow.hpp"
#include "signed_in_player.hpp"

namespace tarnivel::rooms {
namespace {

// The service has rooms for phones.
struct PhoneRoom : SignedInPlayer {
    PhoneRoom() {
        http.answer("GET " + api + "/client/manifest",
                    parsed(R"({"capabilities": {"mobile_coach_room": {"enabled": true}}})"));
        http.answer("POST " + rooms, parsed(R"({"room_id": 7, "host_secret": "host", "share_url": "https://x/7"})"));
        http.answer(put, Json::object());
        http.answer(end, Json::object());
    }
    // The worker uses the manager, a member of this struct, so it has to stop before the members
    // are destroyed.
    ~PhoneRoom() override { tasks.stop_all(); }

    Json open() { return manager.create(scope, Json::object()); }
    bool is(std::string_view status) const {
        return test::eventually([&] { return manager.state()["status"].as_text() == status; });
    }
    // Counts from the beginning, so the snapshot sent by open() is the first.
    bool has_sent(int times) const { return http.wait_for(put, times); }
    // The worker waits for news or for its time.
    void pass(Duration time) {
        // Time that passes before the worker sleeps wouldn't wake it.
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(time);
    }
    HttpRequest last() const { return http.seen().back(); }

    // Members are initialised in the order they stand in, so each address has to follow the one it
    // is built from.
    const std::string api = service.first_address() + "/api", rooms = api + "/coach-rooms";
    const std::string put = "PUT " + rooms + "/7/snapshot", end = "DELETE " + rooms + "/7",
                      manifest = "GET " + api + "/client/manifest";
    CoachRoomManager manager{context, service};
};

std::string header(const HttpRequest& request, std::string_view name) {
    for (const auto& [key, value] : request.headers)
        if (key == name) return value;
    // A value that can be compared, so that a test can also expect a header to be absent.
    return "none";
}

TEST_F(PhoneRoom, IsKeptAliveAndEndsWithTheMatch) {
    const Json opened = open();
    EXPECT_EQ(opened["initialSync"], Json(true));
    EXPECT_EQ(opened["room"]["shareUrl"], Json("https://x/7"));
    const auto requests = http.seen();
    // The manifest, the new room and the first snapshot, in this order. The manifest is asked for
    // without a token, and the snapshot carries the secret that came with the room.
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_EQ(header(requests[0], "Authorization"), "none");
    EXPECT_EQ(header(requests[1], "Authorization"), "Bearer lenas-token");
    EXPECT_EQ(header(requests[2], "X-Host-Secret"), "host");
    // A second call finds the open room and reports it.
    EXPECT_EQ(open()["alreadyActive"], Json(true));

    pass(10s);
    ASSERT_TRUE(has_sent(2));
    for (const char* phase : {"ChampSelect", "InProgress", "EndOfGame", "Lobby"})
        manager.forward_event("gameflow-phase", Json(phase));
    // The worker may have begun to wait for its next turn before the end of the match was told.
    ASSERT_TRUE(test::eventually([&] {
        // Small steps, repeated until the worker has woken and sent the end. One single advance
        // could come before it sleeps.
        clock.advance(100ms);
        return manager.state()["status"].as_text() == "ended";
    }));
    EXPECT_EQ(parse_json(last().body).value()["snapshot"]["status"], Json("ended"));
    const std::size_t sent = http.seen().size();
    clock.advance(60s);
    EXPECT_EQ(manager.stop(scope)["success"], Json(true));
    // The room has ended already, so neither the minute nor the stop sends another request.
    EXPECT_EQ(http.seen().size(), sent) << "nobody is left to ask";
    EXPECT_EQ(manager.state()["status"], Json("idle"));
}

TEST_F(PhoneRoom, TriesAgainWithEverythingThatHasChangedMeanwhile) {
    open();
    // The room stays open through a refused snapshot, and the message inside detail becomes
    // lastError.
    http.answer(put, parsed(R"({"detail": {"message": "Full"}})"), 503);
    pass(10s);
    ASSERT_TRUE(is("reconnecting"));
    EXPECT_EQ(manager.state()["lastError"], Json("Full"));
    manager.forward_event("opening-brief-update", parsed(R"({"title": "Roam"})"));
    http.answer(put, Json::object());
    // One second is enough here, against the 10 s between regular snapshots. The retry builds its
    // snapshot anew, so it holds the plan that came in between.
    pass(1s);
    ASSERT_TRUE(is("active"));
    EXPECT_EQ(parse_json(last().body).value()["snapshot"]["mainline"]["title"], Json("Roam"));
    EXPECT_EQ(manager.state()["lastError"], Json(""));
}

TEST_F(PhoneRoom, SaysWhyThereIsNone) {
    // The answer carries no message, so a general text is shown.
    http.answer("POST " + rooms, Json::object(), 500);
    EXPECT_EQ(open()["error"], Json("Could not start phone sync."));
    http.fail(manifest, "connect");
    EXPECT_FALSE(manager.is_offered(scope)) << "while nobody answers";
    clock.advance(1h);
    // A manifest that doesn't mention rooms counts as offering them.
    http.answer(manifest, Json::object());
    EXPECT_TRUE(manager.is_offered(scope));
    // This address has no scripted answer. It is asked once, and the next address then decides.
    settings.commit_setting_value("apiBaseOverride", "https://silent.example").value();
    EXPECT_TRUE(manager.is_offered(scope)) << "at the next address, where a room would be begun, too";
    EXPECT_EQ(http.times_seen("GET https://silent.example/api/client/manifest"), 1);
    // A null value removes the override, so the usual address is asked again.
    settings.commit_setting_value("apiBaseOverride", Json()).value();
    http.answer(manifest, parsed(R"({"error": "not_offered"})"), 404);
    EXPECT_FALSE(manager.is_offered(scope)) << "before anybody asks for a room";
    EXPECT_EQ(open()["code"], Json("not_offered"));
    // Signs the player out, which is what open() complains of before it gets to the service.
    settings.commit_setting_value("authSession", Json()).value();
    EXPECT_EQ(open()["error"], Json("Sign in to the client before syncing to your phone."));
    EXPECT_EQ(manager.push_now(scope).error().text(), "Phone sync has not been started yet.");
}

TEST_F(PhoneRoom, IsStoppedAgainWhenTheServiceRefused) {
    open();
    // The service can't be reached, so the room stays enabled and a later stop can try again.
    http.fail(end, "connect");
    const Json refused = manager.stop(scope);
    EXPECT_EQ(refused["error"], Json("Could not stop phone sync., Please check your connection and try again."));
    EXPECT_EQ(refused["room"]["enabled"], Json(true));
    http.answer(end, Json::object());
    EXPECT_EQ(manager.stop(scope)["success"], Json(true));
    EXPECT_EQ(manager.state()["enabled"], Json(false));
}

TEST_F(PhoneRoom, IsClosedInTheNameOfWhoOpenedIt) {
    open();
    // Another player has signed in by the time the room is closed. The request to end it must
    // carry the token it was opened with.
    settings.commit_setting_value("authSession", parsed(R"({"token": "another"})")).value();
    manager.leave_with_user();
    EXPECT_EQ(manager.state()["status"], Json("idle"));
    // The state is idle at once, but the request comes from the worker, so it has to be waited
    // for.
    ASSERT_TRUE(http.wait_for(end));
    EXPECT_EQ(header(last(), "Authorization"), "Bearer lenas-token");
    manager.forward_event("opening-brief-update", parsed(R"({"title": "Roam"})"));
    clock.advance(60s);
    // The one snapshot is that of open(): news and time send nothing more after leaving.
    EXPECT_EQ(http.times_seen(put), 1);
}

}
}
