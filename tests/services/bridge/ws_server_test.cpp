/*
 * Runs the WebSocket server on a real local port and talks to it through real clients. A
 * connection is judged by its Origin and the key in its address, gets a greeting with the known
 * state, and from then on its messages are answered, broadcast to clients, sent to the windows or
 * dropped. The tests read clients up to a marker answer instead of waiting for silence, so
 * "nothing was sent" can be checked without a delay. State, events and handlers are shared with
 * the server's threads, and what is read in a test has to be preceded by such a marker or by a
 * wait.
 */
#include "services/bridge/ws_server.hpp"
#include <gmock/gmock.h>
#include "platform/net/web_socket.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/settings/settings.hpp"
#include "support/captured.hpp"
#include "support/net/raw_socket.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::bridge {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The server with real sockets; what goes to the windows is heard at the tap.
struct WsServerTest : testing::Test {
    BridgeState state;
    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    // Guarded, since the tap is called while the server handles messages, away from the test's
    // thread.
    Guarded<std::vector<std::string>> events;
    Application application{{}};
    TaskPool tasks;
    ServiceContext context{application, state, settings, tasks};
    InboundMessages inbound{context};
    const WsKeys keys{.own_pages = "own-key", .visitors = "key-1"};
    // Declared last and so destroyed first, while the state, the handlers and the keys that it was
    // started with still exist.
    std::unique_ptr<WsServer> server;

    void SetUp() override {
        application.managed().manage(
            std::make_shared<AllWindowEventTap>(AllWindowEventTap{[this](std::string_view channel, const Json& first) {
                events.lock()->push_back(fmt::format("{} {}", channel, first.to_text()));
            }}));
        // Port 0 lets the system choose a free one; the clients ask the server for the real
        // number.
        server = WsServer::start(state, inbound, keys, 0).value();
    }

    using Client = std::unique_ptr<WebSocketClient>;
    // Without headers there is no Origin at all, as with a program that isn't a browser. That is
    // different from an empty Origin, which counts as foreign.
    Result<Client> connect(HttpHeaders headers = {}, std::string_view path = "/") {
        return WebSocketClient::connect(
            Scope(), {.url = fmt::format("ws://127.0.0.1:{}{}", server->port(), path), .headers = std::move(headers)});
    }
    static std::string next(const Client& client) {
        // A timeout and a closed connection both give "nothing", which no server message equals,
        // so callers can compare texts without checking for errors.
        return client->read(Scope().within(test::patience)).value_or("nothing");
    }
    static void write(const Client& client, std::string text) { ASSERT_TRUE(client->write(Scope(), std::move(text))); }
    // All that the client gets up to its own sign.
    static std::vector<std::string> told(const Client& client) {
        // The request is answered to this client alone, and the answer has null data as long as
        // the state holds no summoner. Messages to one client keep their order, so whatever was
        // sent to it earlier comes out before the sign. A test that sets current_summoner can't
        // use this.
        write(client, R"({"type":"REQ_LCU_PROFILE"})");
        std::vector<std::string> texts;
        for (std::string text = next(client); text != R"({"data":null,"type":"LCU_PROFILE_UPDATE"})";
             text = next(client)) {
            // Without this a dead connection would keep the loop going for ever. The text matches
            // no expectation, so the test fails.
            if (text == "nothing") return {"no answer"};
            texts.push_back(std::move(text));
        }
        return texts;
    }
    // Reads the greeting away, so that the next told() gives only what was caused after it.
    Client greeted(std::string_view path = "/") {
        auto client = connect({}, path).value();
        told(client);
        return client;
    }
    // Empties the list under the same lock that it reads it with, so an event can't slip in
    // between and each case sees its own.
    std::vector<std::string> take_events() { return std::exchange(*events.lock(), {}); }
};

TEST_F(WsServerTest, GreetsWithWhatIsKnown) {
    EXPECT_THAT(
        told(connect().value()),
        ElementsAre(R"({"type":"STATUS","data":"waiting"})", R"({"type":"LCU_DIAGNOSTIC","data":{"connected":true}})",
                    R"({"type":"SHORTCUTS_SYNC","data":{}})", testing::HasSubstr(R"({"type":"LCU_UPDATE","data":{)")));
    {
        auto inner = state.inner.lock();
        inner->lcu_connected = true;
        inner->champ_select_session = parsed(R"({"gameId":7})");
        // The phase is stored raw, blank included, and is still announced. An empty array of
        // overlay data counts as known too and is sent.
        inner->raw_gameflow_phase = " ChampSelect";
        inner->mayhem_overlay_data = parsed("[]");
    }
    std::vector<std::string> types;
    for (const std::string& text : told(connect().value())) types.emplace_back(*parsed(text)["type"].as_text());
    EXPECT_THAT(types, ElementsAre("STATUS", "LCU_DIAGNOSTIC", "SHORTCUTS_SYNC", "CHAMP_SELECT", "GAMEFLOW_PHASE",
                                   "MAYHEM_OVERLAY_DATA", "LCU_UPDATE"));
}

// Also one of this machine: who serves it now doesn't tell who wrote it.
TEST_F(WsServerTest, LetsAPageOfAnotherOriginInWithTheKeyAlone) {
    // Near misses of the program's own origins: the right scheme with another host, the right host
    // as the mere start of a longer one, and the right host under another scheme. An empty Origin
    // and "null" are foreign as well.
    const char* const others[] = {"https://example.com",
                                  "null",
                                  "",
                                  "http://localhost:3000",
                                  "http://127.0.0.1",
                                  "file://",
                                  "tarnivel://example",
                                  "tarnivel://localhost.example.com",
                                  "http://[::1]:29150",
                                  "chrome-extension://localhost"};
    for (const char* origin : others)
        for (const char* path : {"/", "/?key=", "/?key=key-2", "/key-1"}) {
            const auto refused = connect({{"Origin", origin}}, path);
            EXPECT_EQ(refused ? "let in" : refused.error().text(), "status 403") << origin << path;
        }
    // A refused connection must not leave an entry behind, or broadcasts would go to a client that
    // was never let in.
    EXPECT_TRUE(state.area<WsClients>().lock()->connected.empty());
    for (const char* origin : others)
        for (const char* path : {"/?key=key-1", "/?key=own-key"})
            EXPECT_TRUE(connect({{"Origin", origin}}, path)) << origin << path;
    for (const char* origin : {"tarnivel://localhost", "tarn-overlay://localhost"})
        EXPECT_TRUE(connect({{"Origin", origin}})) << origin;
}

TEST_F(WsServerTest, PassesMessagesOn) {
    struct Case {
        const char* sent;
        std::vector<std::string> told;    // to every client
        std::vector<std::string> events;  // to the windows
    };
    // The type is trimmed, but must be in capitals and a text; data that is left out becomes null,
    // and a token may be null but not a number. Some types are renamed on the way:
    // MINIMAP_RUNTIME_UPDATE reaches the clients as RUNTIME_EVIDENCE_UPDATE, and the windows get
    // its data alone on a channel of its own. 1.0 must not turn into 1. Cases with two empty lists
    // are dropped silently.
    const Case cases[] = {
        {R"({"type":" SYNC_NOTE ","data":1})",
         {R"({"data":1,"type":"SYNC_NOTE"})"},
         {R"(broadcast-sync {"data":1,"type":"SYNC_NOTE"})"}},
        {R"({"type":"UPDATE_OF_TOMORROW"})",
         {R"({"data":null,"type":"UPDATE_OF_TOMORROW"})"},
         {R"(broadcast-sync {"data":null,"type":"UPDATE_OF_TOMORROW"})"}},
        {R"({"type":"REQUEST_SYNC","token":null})",
         {R"({"data":null,"type":"REQUEST_SYNC"})"},
         {R"(broadcast-sync {"data":null,"type":"REQUEST_SYNC"})"}},
        {R"({"type":"MINIMAP_RUNTIME_UPDATE","data":{"a":1}})",
         {R"({"type":"RUNTIME_EVIDENCE_UPDATE","data":{"a":1}})"},
         {R"(runtime-evidence-update {"a":1})"}},
        {R"({"type":"PROXY_ANALYZE_REQUEST","data":[1.0]})", {R"({"type":"EXECUTE_ANALYZE","data":[1.0]})"}, {}},
        {R"({"type":"STREAM_CHUNK","data":"x","more":1})", {}, {R"(ai-stream-chunk "x")"}},
        {R"({"type":"SELECT_ROLE_FOR_BP","data":"mid"})", {}, {R"(select-role-for-bp "mid")"}},
        {R"({"type":"  ","data":1})", {}, {}},
        {R"({"type":"sync_note","data":1})", {}, {}},
        {R"({"type":"SYNC_NOTE"} trailing)", {}, {}},
        {R"({"type":1,"data":1})", {}, {}},
        {R"({"type":"SYNC_NOTE","token":1})", {}, {}},
        {R"("SYNC_NOTE")", {}, {}},
        {"{", {}, {}},
    };
    // Both clients last through all cases: the sender hears its own broadcasts too, and a
    // malformed message doesn't cost it the connection.
    const Client sender = greeted(), other = greeted();
    for (const Case& c : cases) {
        write(sender, c.sent);
        // The sender's sign comes after its message has been handled, so by then the broadcast to
        // the other client and the event for the windows are on their way or done.
        EXPECT_EQ(told(sender), c.told) << c.sent;
        EXPECT_EQ(told(other), c.told) << c.sent;
        EXPECT_EQ(take_events(), c.events) << c.sent;
    }
}

TEST_F(WsServerTest, TakesNoReportThatWouldHoldTheCoachUp) {
    const Client client = greeted();
    for (const char* type : {"RUNTIME_EVIDENCE_UPDATE", "MINIMAP_RUNTIME_UPDATE", "JUNGLE_RUNTIME_EVIDENCE_UPDATE",
                             "OPENING_BRIEF_UPDATE"})
        write(client,
              Json::object({{"type", type},
                            {"data", Json::object({{"enemyDepth", std::string(2 << 20, 'x')}, {"targetLane", "top"}})}})
                  .to_text());
    EXPECT_THAT(told(client), IsEmpty());
    EXPECT_THAT(take_events(), IsEmpty());
    EXPECT_TRUE(fresh_runtime_evidence(state, 10'000).is_null());
}

TEST_F(WsServerTest, AnswersOnlyWhoAsks) {
    // Set before the clients connect, so the greeting already brings it to both and greeted()
    // reads it away; what follows can only come from the request.
    state.inner.lock()->mayhem_overlay_data = parsed(R"({"a":1})");
    const Client sender = greeted(), other = greeted();
    write(sender, R"({"type":"FETCH_MAYHEM_OVERLAY"})");
    EXPECT_THAT(told(sender), ElementsAre(R"({"data":{"a":1},"type":"MAYHEM_OVERLAY_DATA"})"));
    EXPECT_THAT(told(other), IsEmpty());
}

// The player may hand the visitors' key to a page of somebody he hardly knows.
TEST_F(WsServerTest, KeepsSomeMessagesForTheProgramsOwnPages) {
    // The handler is added while no server is running that could be reading the table. The new
    // server may get another port, which connect() asks for each time.
    server.reset();
    inbound.add(
        "ASK",
        [](const InboundMessage& message, const InboundPeer& peer) -> Result<> {
            peer.reply("secret " + message.token.value_or(""));
            // Fails after it has replied, to show that the reply still arrives and the error goes
            // to the log.
            return fail("told");
        },
        Sender::own_page);
    server = WsServer::start(state, inbound, keys, 0).value();

    const test::CapturedLog log;
    const Client trusted = greeted("/any/path?key=own-key");
    // The first path has neither key nor Origin and so is let in, but that alone doesn't make it
    // one of the program's own pages. The last has the right key in the wrong place.
    for (const char* path : {"/", "/?key=", "/?key=key-1", "/own-key"}) {
        const Client stranger = greeted(path);
        write(stranger, R"({"type":"ASK","token":"t1"})");
        EXPECT_THAT(told(stranger), IsEmpty()) << path;
        // Only the trusted client may get this. It is sent once per round, and reading it there
        // each time keeps the next round's expectation at a single message.
        broadcast_to_authenticated(state, {"TOKEN", 1});
        EXPECT_THAT(told(stranger), IsEmpty()) << path;
        EXPECT_THAT(told(trusted), ElementsAre(R"({"type":"TOKEN","data":1})")) << path;
    }
    write(trusted, R"({"type":"ASK","token":"t1"})");
    EXPECT_THAT(told(trusted), ElementsAre("secret t1"));
    // One for each of the four strangers: to them the message looks like a kind that nobody
    // handles. The trusted client's request accounts for the one failure, and neither keys nor
    // tokens may appear in the log.
    EXPECT_EQ(log.count("WS inbound (unhandled) kind=ASK"), 4);
    EXPECT_EQ(log.count("ASK handle failed err=told"), 1);
    EXPECT_EQ(log.count("key-1") + log.count("own-key") + log.count("t1"), 0);
}

TEST_F(WsServerTest, TellsAVisitorFromAProgram) {
    server.reset();
    Guarded<std::vector<Sender>> senders;
    // Registered without a minimum sender, so visitors get through to it as well and every case
    // can be recorded.
    inbound.add("HELLO", [&](const InboundMessage&, const InboundPeer& peer) -> Result<> {
        senders.lock()->push_back(peer.sender);
        return {};
    });
    server = WsServer::start(state, inbound, keys, 0).value();
    const HttpHeaders foreign{{"Origin", "https://example.com"}}, own{{"Origin", "tarnivel://localhost"}};
    const struct {
        HttpHeaders headers;
        const char* path;
        // The own key decides before the origin is looked at. The visitors' key makes a visitor
        // only of a foreign page; a client without an Origin stays a program with it.
        Sender expected;
    } cases[] = {{foreign, "/?key=key-1", Sender::visitor},
                 {foreign, "/?key=own-key", Sender::own_page},
                 {own, "/", Sender::program},
                 {own, "/?key=own-key", Sender::own_page},
                 {{}, "/", Sender::program},
                 {{}, "/?key=key-1", Sender::program}};
    for (const auto& [headers, path, expected] : cases) {
        const Client client = connect(headers, path).value();
        write(client, R"({"type":"HELLO"})");
        // Waits until HELLO has been handled; without it the list might still be empty when it is
        // compared.
        told(client);
        EXPECT_THAT(senders.copy(), ElementsAre(expected)) << headers.size() << path;
        senders.lock()->clear();
    }
}

TEST_F(WsServerTest, ForgetsClientsThatGo) {
    Client client = greeted();
    const Client other = greeted();
    EXPECT_EQ(state.area<WsClients>().lock()->connected.size(), 2u);
    client.reset();
    // The server notices the closed connection on its own thread, a moment later. Stopping the
    // server, further down, has removed its clients by the time it returns, so no wait is needed
    // there.
    EXPECT_TRUE(test::eventually([&] { return state.area<WsClients>().lock()->connected.size() == 1; }));
    EXPECT_THAT(told(other), IsEmpty());
    server.reset();
    EXPECT_TRUE(state.area<WsClients>().lock()->connected.empty());
    // With the server gone and nobody connected, a broadcast has to be a plain no-op.
    broadcast(state, {"STATUS", "connected"});
}

TEST_F(WsServerTest, LosesNothingWhileAClientConnects) {
    std::jthread changes([this](const std::stop_token& stop) {
        for (int i = 1; !stop.stop_requested(); ++i) {
            // The state is changed before the broadcast. The other way round, a client that
            // connects between the two would miss the broadcast and get the old value in its
            // snapshot, a gap that the test would take for a loss. The jthread stops and joins by
            // itself when the test returns, even from a failed assertion.
            state.inner.lock()->current_summoner = i;
            broadcast(state, {"LCU_PROFILE_UPDATE", i});
        }
    });
    for (int round = 0; round < 20; ++round) {
        const Client client = connect().value();
        std::int64_t known = 0;
        for (int i = 0; i < 50; ++i) {
            // Read one by one, since told() needs a null profile as its sign and here the profile
            // is a number.
            const Json message = parsed(next(client));
            if (message["type"].as_text() != "LCU_PROFILE_UPDATE") continue;
            // The snapshot may already hold what is told again after it.
            const auto value = message["data"].as_i64().value();
            // The first value may be any, as the thread is already running. After 7, another 7 or
            // an 8 is fine, but a 9 means that 8 was lost.
            ASSERT_TRUE(known == 0 || value <= known + 1) << value << " after " << known;
            // The maximum, so that a repeated older value doesn't lower the mark for the next
            // comparison.
            known = std::max(known, value);
        }
    }
}

// One client that never reads; all others get everything, and no broadcast waits.
TEST_F(WsServerTest, ServesManyClientsBesideOneThatNeverReads) {
    constexpr int count = 200, broadcasts = 10;
    std::vector<Client> clients;
    for (int i = 0; i < count; ++i) clients.push_back(greeted());
    test::RawSocket stalled(server->port());
    // Asks for the upgrade and then leaves everything unread, so its share piles up on the
    // server's side.
    stalled.ask_for_web_socket();
    const std::string filling(50'000, 'x');
    // Ten messages of 50,000 letters for 200 clients are some 100 MB, and none of the clients
    // reads until the loop is over. If a broadcast waited for its receivers, the loop wouldn't
    // end.
    for (int i = 0; i < broadcasts; ++i) broadcast(state, {"FILL", Json::array({i, filling})});
    // The number in front of the filling shows that each client gets all ten, in the order in
    // which they were sent.
    for (const Client& client : clients)
        for (int i = 0; i < broadcasts; ++i) ASSERT_EQ(parsed(next(client))["data"][0].as_i64(), i);
}

TEST_F(WsServerTest, TellsWhenItsPortIsTaken) {
    // The fixture's server still holds this port. The failure comes back as a result with the
    // system's own text, and the first server isn't touched.
    const auto second = WsServer::start(state, inbound, keys, server->port());
    ASSERT_FALSE(second);
    EXPECT_EQ(second.error().text(), "Address already in use");
}

}
}
