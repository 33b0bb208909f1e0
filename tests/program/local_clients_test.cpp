/*
 * Starts the whole program on a profile and display of its own and talks to its WebSocket endpoint
 * on port 29150 as other programs and web pages would. The tests read the greeting in order, send
 * changes through one client and look for them in other clients and in settings.json. They also
 * compare what a client may do without a key, with the key from ws-client.key, and with the key
 * given to the program's own page. A client connects only after main_ready, because the endpoint
 * has to be there first.
 */
#include <gmock/gmock.h>
#include <csignal>
#include "base/core/atomic_file.hpp"
#include "platform/net/web_socket.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {
namespace {

using Client = std::unique_ptr<WebSocketClient>;

// The key travels in the address, the origin in a header. The result is handed back unchecked,
// since some tests want the refusal and its text.
Result<Client> connect(HttpHeaders headers = {}, const std::string& key = "") {
    return WebSocketClient::connect(Scope(),
                                    {.url = "ws://127.0.0.1:29150/?key=" + key, .headers = std::move(headers)});
}

// A read that fails or outlasts patience gives the bare word nothing. That isn't JSON and equals
// no expected message, so silence shows up as a failed comparison.
std::string next(const Client& client) { return client->read(Scope().within(patience)).value_or("nothing"); }

// Passes over messages of other types, and these are gone for later calls on the same client. When
// next gives up, its text doesn't parse and a JSON string takes its place; as that is no object,
// the loop ends there.
Json next_of(const Client& client, std::string_view type) {
    for (;;) {
        Json message = parse_json(next(client)).value_or(Json("nothing"));
        if (!message.is_object() || message["type"].as_text() == type) return message;
    }
}

// ASSERT_TRUE leaves only this function when it fails; the calling test goes on.
void write(const Client& client, std::string text) { ASSERT_TRUE(client->write(Scope(), std::move(text))); }

Json settings_file(const Profile& profile) {
    return parse_json(read_file(profile.data_folder() / "settings.json").value()).value();
}

TEST(LocalClients, AreToldThatThereIsNoLeagueClient) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}});
    program.wait_for("main_ready");

    const Client client = connect().value();
    // The greeting is read with next and not with next_of, so that a message out of order or in
    // between fails the test.
    EXPECT_EQ(next(client), R"({"type":"STATUS","data":"waiting"})");
    const Json diagnostic = parse_json(next(client)).value();
    EXPECT_EQ(diagnostic["type"], Json("LCU_DIAGNOSTIC"));
    EXPECT_EQ(next(client), R"({"type":"SHORTCUTS_SYNC","data":{}})");
    EXPECT_EQ(next(client), R"({"type":"LCU_UPDATE","data":{"lcuTransportAvailable":false,)"
                            R"("lcuTransportEverReady":false,"lcuTransportGeneration":0}})");

    // The diagnostic in the greeting may come before the search for the League client has a
    // result. Its status is null then, and later diagnostics are read until one has a status.
    Json found = diagnostic["data"];
    while (found["status"].is_null()) found = next_of(client, "LCU_DIAGNOSTIC")["data"];
    EXPECT_EQ(found["status"], Json("not_detected"));
    EXPECT_EQ(found["reason"], Json("no_lcu_process_detected"));
}

TEST(LocalClients, ChangeSettingsAndTalkToEachOther) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}});
    program.wait_for("main_ready");
    const Client sender = connect().value(), other = connect().value();
    next_of(other, "LCU_UPDATE");  // greeted: from here on it hears everything

    // The first message has a string where an object belongs. Each client must get volume 40 in
    // the first UPDATE_VISUALS that reaches it, so the string must not have been passed on.
    write(sender, R"({"type":"UPDATE_VISUALS","data":"x"})");
    write(sender, R"({"type":"UPDATE_VISUALS","data":{"volume":40}})");
    for (const Client* client : {&sender, &other})
        EXPECT_EQ(next_of(*client, "UPDATE_VISUALS")["data"]["volume"], Json(40));
    // Read right after the broadcast, without waiting: the file has to be written before the
    // clients are told.
    EXPECT_EQ(settings_file(profile)["activeVisualConfig"]["volume"], Json(40));

    write(sender, R"({"type":"UPDATE_SHORTCUTS","data":{"refresh":"Ctrl+Alt+R"}})");
    EXPECT_EQ(next_of(other, "SHORTCUTS_SYNC")["data"]["refresh"], Json("Ctrl+Alt+R"));
    // A client that connects only now finds the new shortcut in its greeting, so the change was
    // kept and not merely passed on.
    EXPECT_EQ(next_of(connect().value(), "SHORTCUTS_SYNC")["data"]["refresh"], Json("Ctrl+Alt+R"));

    // The note comes last on the same connection and serves as a marker: once it has arrived, the
    // three messages before it have had their turn. The type in small letters must not set the
    // volume to 1, and the broken JSON must not end the connection. The spaces around SYNC_NOTE
    // are gone when it is passed on.
    write(sender, R"({"type":"update_visuals","data":{"volume":1}})");
    write(sender, R"({"type":"ASK_FOR_TOKEN"})");
    write(sender, "{");
    write(sender, R"({"type":" SYNC_NOTE ","data":1})");
    for (const Client* client : {&sender, &other})
        EXPECT_EQ(next_of(*client, "SYNC_NOTE").to_text(), R"({"data":1,"type":"SYNC_NOTE"})");
    EXPECT_EQ(settings_file(profile)["activeVisualConfig"]["volume"], Json(40));

    const HttpHeaders foreign{{"Origin", "https://example.com"}};
    EXPECT_EQ(connect(foreign).error().text(), "status 403");

    // A page that may follow the game may make the coach quieter, but not open the microphone or stop a recording.
    const Client visitor = connect(foreign, read_file(profile.data_folder() / "ws-client.key").value()).value();
    const Json before = settings_file(profile);
    // The harmless change of volume is sent last. When the other client hears of it, the two
    // forbidden changes have been dealt with, and the file can be compared with its state from
    // before.
    write(visitor, R"({"type":"UPDATE_SHORTCUTS","data":{"companionVoicePushToTalk":"RBtn"}})");
    write(visitor, R"({"type":"UPDATE_AUTO_CONFIG","data":{"recordingEnabled":false}})");
    write(visitor, R"({"type":"UPDATE_VISUALS","data":{"volume":30}})");
    EXPECT_EQ(next_of(other, "UPDATE_VISUALS")["data"]["volume"], Json(30));
    const Json after = settings_file(profile);
    for (const char* key : {"activeShortcuts", "autoTriggerConfig"}) EXPECT_EQ(after[key], before[key]) << key;
}

// The program's own pages get their key before their scripts run. The one in the player's file, which he may hand to
// somebody's page, doesn't open his account.
TEST(LocalClients, OfThisProgramAloneMayAskForTheToken) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}});
    program.wait_for("main_ready");
    program.evaluate("main", "window.tarnivel.invoke('auth_sync_token_to_runtime', {token: 'token-1'}), true");
    // The page keeps only the answer with the token, in window.told. Setting the handlers after
    // the constructor misses nothing, since a socket's events are delivered only after the running
    // script has returned.
    program.evaluate("main", R"js((() => {
        const socket = new WebSocket(`ws://127.0.0.1:29150/?key=${window.__TARN_APP_BOOTSTRAP__.wsClientKey}`);
        socket.onopen = () => socket.send('{"type":"ASK_FOR_TOKEN"}');
        socket.onmessage = ({data}) => { if (data.includes("BROADCAST_TOKEN")) window.told = data; };
        return true;
    })())js");
    EXPECT_EQ(program.wait_until("main", "window.told"), Json(R"({"token":"token-1","type":"BROADCAST_TOKEN"})"));

    const Client visitor = connect({}, read_file(profile.data_folder() / "ws-client.key").value()).value();
    write(visitor, R"({"type":"BROADCAST_TOKEN","token":"token-2"})");
    write(visitor, R"({"type":"ASK_FOR_TOKEN"})");
    // Marks the end of the answers. Everything up to the note is searched for either token, so the
    // test needn't wait for a silence.
    write(visitor, R"({"type":"SYNC_NOTE"})");
    for (std::string text; !text.contains("SYNC_NOTE");) {
        text = next(visitor);
        ASSERT_NE(text, "nothing");
        EXPECT_FALSE(text.contains("token-")) << text;
    }
    // The visitor's token-2 must not have replaced the token in the session either.
    program.evaluate("main", "tarnivel.invoke('auth_read_session').then(({token}) => window.kept = token), true");
    EXPECT_EQ(program.wait_until("main", "window.kept"), Json("token-1"));
}

// A crash leaves web processes behind that are busy for a moment longer. They must not keep the port from the next
// start.
TEST(LocalClients, AreServedAtOnceWhenTheProgramComesBackFromACrash) {
    Profile profile;
    Display display;
    std::vector<ProcessHandle> left;
    {
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        for (const ProcessEntry& process : list_processes())
            if (process.name.starts_with("WebKit")) left.push_back(ProcessHandle::open(process.pid).value());
        // A stopped process runs no code, so it can't notice the end of the program and leave.
        // What it holds open stays open during the second start.
        for (const ProcessHandle& process : left) ::kill(static_cast<pid_t>(process.pid()), SIGSTOP);
    }
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    EXPECT_EQ(next(connect().value()), R"({"type":"STATUS","data":"waiting"})");
    // If no web process had been found, the start above would have proved nothing.
    EXPECT_FALSE(left.empty());
    for (const ProcessHandle& process : left) process.end().value();
}

TEST(LocalClients, AreGreetedInSafeModeToo) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_GAME_SAFE_MODE", "1"}}});
    program.wait_for("main_ready");
    EXPECT_EQ(next(connect().value()), R"({"type":"STATUS","data":"waiting"})");
    const fs::path key = profile.data_folder() / "ws-client.key";
    EXPECT_EQ(fs::status(key).permissions(), fs::perms(0600));
    // Without the key each origin is refused, with it each is let in. Browsers send the origin
    // null for pages such as sandboxed frames, and a page from another port of the same machine
    // counts as foreign too.
    for (const char* origin : {"https://example.com", "null", "http://localhost:3000"}) {
        EXPECT_EQ(connect({{"Origin", origin}}).error().text(), "status 403") << origin;
        EXPECT_TRUE(connect({{"Origin", origin}}, read_file(key).value())) << origin;
    }
}

}
}
