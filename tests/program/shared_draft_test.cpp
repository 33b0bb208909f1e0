/*
 * Shares a champion select through a scripted backend and checks what leaves the machine. The
 * client's session goes into the program, the program opens a room and sends snapshots to it, and
 * the test reads the bodies that the backend has received. Signing out has to close the room
 * again.
 */
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// The player's champion select, for friends who have its link.
namespace tarnivel::test {
namespace {

struct SharedDraft : CoachedMatch {
    SharedDraft() {
        backend.answer(post,
                       parsed(R"({"room_id": "r1", "host_secret": "h", "share_url": "https://share.example/r1"})"));
        backend.answer(put, Json::object());
        backend.answer(end, Json::object());
        client.answer("/lol-summoner/v1/current-summoner",
                      parsed(R"({"puuid": "lenas-own", "gameName": "Lena", "tagLine": "EUW", "summonerId": 31})"));
    }
    // Goes through all requests and keeps the last that fits, or null if there is none. Looking at
    // the end of the path tells the opening of a room from its snapshots, whose paths begin alike.
    Json last_body(std::string_view path_end) const {
        Json body;
        for (const ServerRequest& request : backend.seen())
            if (request.method == "POST" && request.path().ends_with(path_end)) body = parsed(request.body);
        return body;
    }
    Json asked_for() const { return last_body("/share-rooms/bp"); }
    Json last_sent() const { return last_body("/snapshot"); }

    // The later two are built from "r1", the room_id in the answer to the first, so they are only
    // met if the program uses the id it was given. The first must be declared before the second,
    // which is made from it.
    const std::string post = "POST /api/share-rooms/bp", put = post + "/r1/snapshot",
                      end = "DELETE /api/share-rooms/bp/r1";
    ScriptedBackend backend;
};

TEST_F(SharedDraft, ShowsFriendsTheDraftButNoHiddenAlly) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    // The session is there before the phase that makes it count.
    client.update(lcu::resource::champ_select_session,
                  parsed(R"({"gameId": 7001, "queueId": 420, "localPlayerCellId": 0,
        "theirTeam": [], "actions": [],
        "myTeam": [{"cellId": 0, "championId": 86, "assignedPosition": "top", "puuid": "lenas-own", "gameName": "Lena"},
                   {"cellId": 1, "championId": 103, "assignedPosition": "middle", "puuid": "mias-own", "gameName": "Mia",
                    "tagLine": "EUW", "nameVisibilityType": "VISIBLE"}]})"));
    client.update(lcu::resource::gameflow_phase, "ChampSelect");
    // The request differs from what was typed: " Scrims " loses its spaces, and 60 seconds are
    // raised to 300.
    const Json created = program.invoke("main", "share_room_create_bp", parsed(R"({"payload":
        {"roomName": " Scrims ", "accessPassword": "pw", "ttlSeconds": 60}})"));
    EXPECT_EQ(created["room"]["enabled"], Json(true));
    ASSERT_TRUE(backend.wait_for(put));
    EXPECT_EQ(asked_for(), parsed(R"({"access_password": "pw", "mode": "bp_room", "room_name": "Scrims",
                                      "scout_visibility": "full", "ttl_seconds": 300})"));
    // Snapshots may go out before the analysis has any players, so the first one needn't do.
    ASSERT_TRUE(eventually([&] { return !last_sent()["analysis"]["scout"]["players"].empty(); }));
    const Json sent = last_sent();
    // The hidden ally still counts, so there are two. Cell 1 becomes "ally-1", without an
    // identity, although the client calls the name visible.
    EXPECT_EQ(sent["snapshot"]["ally_visible_count"], Json(2));
    const Json& ally = sent["analysis"]["scout"]["players"]["ally-1"];
    EXPECT_EQ(ally["status"], Json("hidden"));
    EXPECT_FALSE(ally.contains("identity"));
    // Searches the whole text, so that neither name nor id can slip through in some other field.
    EXPECT_THAT(sent.to_text(),
                testing::Not(testing::AnyOf(testing::HasSubstr("Mia"), testing::HasSubstr("mias-own"))));

    program.invoke("main", "auth_clear_session");
    ASSERT_TRUE(backend.wait_for(end));
    // The room is closed with the token of the session that is being cleared, so that must happen
    // before the token is forgotten.
    EXPECT_EQ(backend.seen().back().header("Authorization"), "Bearer t");
    EXPECT_EQ(program.invoke("main", "share_room_get_state")["room"]["status"], Json("idle"));
}

}
}
