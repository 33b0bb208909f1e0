/*
 * Follows a coach room from its creation through the phases of a match, and through a sign-out.
 * Each step is checked from two sides: the state that the program gives its own page, and the last
 * snapshot that it sent to the scripted backend. The client's phase drives the room, and each
 * phase has to arrive before the next is set.
 */
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// The coach on the player's phone, from one match to the next.
namespace tarnivel::test {
namespace {

struct PhoneBesideTheGame : CoachedMatch {
    PhoneBesideTheGame() {
        backend.answer("GET /api/client/manifest",
                       parsed(R"({"capabilities": {"mobile_coach_room": {"enabled": true}}})"));
        backend.answer("POST /api/coach-rooms",
                       parsed(R"({"room_id": "r1", "host_secret": "h", "share_url": "https://share.example/r1"})"));
        backend.answer(put, Json::object());
        backend.answer(end, Json::object());
        client.answer(lcu::resource::gameflow_phase, "Lobby");
    }
    // Waits until the new phase stands in a snapshot, as a phase that is replaced too soon might
    // never be sent.
    void turn_to(StartedProgram& program, std::string_view phase) {
        client.update(lcu::resource::gameflow_phase, phase);
        ASSERT_TRUE(eventually([&] { return room(program)["status"] != "creating" && last_phase() == phase; }));
    }
    static Json room(StartedProgram& program) { return program.invoke("main", "coach_room_get_state")["room"]; }
    Json last_content() const {
        Json content;
        for (const ServerRequest& request : backend.seen())
            if (request.method == "PUT") content = parsed(request.body)["snapshot"];
        return content;
    }
    std::string last_phase() const { return std::string(last_content()["match"]["phase"].as_text().value_or("")); }

    // The r1 in both paths is the room_id that the backend answers with on creation.
    const std::string put = "PUT /api/coach-rooms/r1/snapshot", end = "DELETE /api/coach-rooms/r1";
    ScriptedBackend backend;
};

TEST_F(PhoneBesideTheGame, IsThereFromTheLobbyToTheEndOfTheNextMatch) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    // A match has just ended.
    client.update(lcu::resource::gameflow_phase, "InProgress");
    // The program must have heard from the client before the lobby comes, or it would know of no
    // earlier match.
    program.wait_until("main", "document.querySelector('.client').innerText !== 'Client closed'");
    client.update(lcu::resource::gameflow_phase, "Lobby");
    const Json created = program.invoke("main", "coach_room_create", parsed(R"({"payload": {}})"));
    EXPECT_EQ(created["room"]["shareUrl"], Json("https://share.example/r1"));
    // The phase doesn't change here, so the three snapshots must come from repetition alone.
    ASSERT_TRUE(backend.wait_for(put, 3)) << "nobody keeps it alive";
    EXPECT_EQ(last_content()["status"], Json("active"));

    for (const char* phase : {"ChampSelect", "InProgress", "EndOfGame"}) turn_to(program, phase);
    // The same phase in which the room was made now ends it, because a match lies between.
    client.update(lcu::resource::gameflow_phase, "Lobby");
    ASSERT_TRUE(eventually([&] { return room(program)["status"] == Json("ended"); }));
    EXPECT_EQ(last_content()["status"], Json("ended"));
    EXPECT_EQ(program.invoke("main", "coach_room_stop")["room"]["status"], Json("idle"));
    // The last snapshot has already told the backend of the end, so stopping afterwards sends no
    // request to delete.
    EXPECT_EQ(backend.times_seen(end), 0);
}

TEST_F(PhoneBesideTheGame, IsClosedWhenItsPlayerSignsOut) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    program.invoke("main", "coach_room_create", parsed(R"({"payload": {}})"));
    program.invoke("main", "auth_clear_session");
    ASSERT_TRUE(backend.wait_for(end));
    // The room is closed with the token of the session that is being cleared, and nothing may be
    // sent after that request.
    EXPECT_EQ(backend.seen().back().header("Authorization"), "Bearer t");
    EXPECT_EQ(room(program)["status"], Json("idle"));
}

}
}
