/*
 * Serves prepared answers over HTTP and web sockets and lets steps change them while it runs. The
 * main thread reads the steps and applies them to the server or to the open sockets, while the
 * server calls back into the same object for requests and connections; what both sides touch is
 * locked or atomic. A write to a kept path changes the stored JSON first and then the answers made
 * from it. The port has to be said before any step number, because the reader takes the first
 * number for the port.
 */
#include <netinet/in.h>
#include <sys/socket.h>
#include <algorithm>
#include <csignal>
#include <cstring>
#include <iostream>
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"
#include "support/net/scripted_server.hpp"

// Stands in for the League client: started under its name and with its arguments, it serves the same API on one port.
// Each line on its standard input is a step to take, in JSON; on its standard output it says what it has seen (a text)
// and which step is done (a number). It ends with its input.
namespace tarnivel {
namespace {

constexpr std::string_view port_flag = "--app-port=";
constexpr std::string_view password_flag = "--remoting-auth-token=";

void sign_in_player(test::ScriptedServer& server) {
    auto get = [&](const std::string& path, const char* body) { server.answer("GET " + path, *parse_json(body)); };
    get("/lol-summoner/v1/current-summoner",
        R"({"puuid":"p-1","gameName":"Tester","tagLine":"EUW","summonerLevel":30,"summonerId":31,"accountId":41})");
    get("/lol-gameflow/v1/gameflow-phase", R"("None")");
    get("/lol-lobby-team-builder/champ-select/v1/subset-champion-list", "[]");
    get("/lol-lobby-team-builder/champ-select/v1/pickable-champion-ids", "[]");
    get("/lol-game-data/assets/v1/champions/summary.json",
        R"([{"id":266,"alias":"Aatrox","name":"Aatrox"},{"id":103,"alias":"Ahri","name":"Ahri"}])");
    get("/lol-game-data/assets/v1/champions/266.json", R"({"id":266,"alias":"Aatrox","name":"Aatrox"})");
    get("/lol-game-data/assets/v1/champions/103.json", R"({"id":103,"alias":"Ahri","name":"Ahri"})");
    get("/lol-patch/v1/game-version", R"("16.18")");
    get("/lol-game-queues/v1/queues", R"([{"id":420}])");
    get("/lol-challenges/v1/summary-player-data/local-player", "{}");
    get("/entitlements/v1/token", R"({"accessToken":"secret3"})");
    get("/lol-league-session/v1/league-session-token", R"("secret4")");
}

// Splits at the last colon, so colons within the address do no harm. What isn't a number gives 0.
std::uint16_t port_of(const std::string& peer) {
    return static_cast<std::uint16_t>(parse_u64(peer.substr(peer.rfind(':') + 1)).value_or(0));
}

// The socket itself, below the encryption.
int socket_to(std::uint16_t peer_port) {
    // The server doesn't hand out its descriptor, so the open ones are tried, from the first after
    // the three standard streams. A connection is recognised by the port at its other end; numbers
    // that aren't connected sockets fail in getpeername and are passed over.
    for (int descriptor = 3; descriptor < 1024; ++descriptor) {
        sockaddr_in address{};
        socklen_t size = sizeof(address);
        if (::getpeername(descriptor, reinterpret_cast<sockaddr*>(&address), &size) == 0 &&
            address.sin_family == AF_INET && ntohs(address.sin_port) == peer_port)
            return descriptor;
    }
    return -1;
}

class Client {
public:
    Client(std::uint16_t port, std::string_view password)
        : authorization_("Basic " + to_base64(fmt::format("riot:{}", password))),
          server_({.port = port,
                   .encrypted = true,
                   .check = [this](const ServerRequest& request) { return check(request); },
                   .web_socket = WebSocketRules{
                       .refuse = [this](const ServerRequest& request) { return refuse(request); },
                       .opened = [this](const WebSocketHandle& socket, const ServerRequest&) { return open(socket); },
                       .text = [this](const WebSocketHandle&, std::string text) { say("frame " + text); },
                       .closed = [this](const WebSocketHandle& socket, std::string_view) { forget(socket); }},
                   .unknown = {.status = 404, .body = R"({"httpStatus":404})"}}) {
        sign_in_player(server_);
    }

    std::uint16_t port() const { return server_.port(); }

    void say(const Json& what) {
        // Callbacks of the server and the loop over the steps both write here; the lock keeps
        // their lines whole. The flush matters as well: the reader waits for single lines, which
        // would otherwise stay in the buffer of a pipe.
        std::lock_guard lock(output_);
        std::cout << what.to_text() << std::endl;
    }

    // A step whose "do" is missing or unknown changes nothing but is still numbered as done, which
    // makes an empty step useful for waiting until earlier ones are through.
    void take_step(const Json& step) {
        const auto what = step["do"].as_text().value_or("");
        const auto request = step["request"].as_text().value_or("");
        if (what == "answer")
            server_.answer(request, step["body"], static_cast<int>(step["status"].as_i64().value_or(200)));
        if (what == "hold") server_.hold(request);
        if (what == "keep") {
            server_.answer(fmt::format("GET {}", request), step["body"]);
            kept_.lock()->insert_or_assign(std::string(request), step["body"]);
        }
        // Without a status this is 0, which ends the refusing.
        if (what == "refuse") refused_ = static_cast<int>(step["status"].as_i64().value_or(0));
        // Works on a copy, so the list isn't locked while sockets send or close; forget needs the
        // same lock to take a closed socket out.
        for (const auto& socket : sockets_.copy()) {
            if (what == "frame") socket->send(std::make_shared<const std::string>(step["text"].as_text().value_or("")));
            if (what == "raw") socket->send_raw(*from_base64(step["bytes"].as_text().value_or("")));
            if (what == "close") socket->close();
            if (what == "cut") cut(*socket);
        }
    }

private:
    // What is written to a resource that the client keeps is what it tells from then on. The elements of a list have
    // ids.
    void write(const ServerRequest& request) {
        // Finds what a write is aimed at. With "/a/list" kept, a PUT to "/a/list/77" isn't found
        // itself, so the path is cut to "/a/list" and the element whose id reads 77 is replaced.
        // If the shortened path isn't kept either, nothing changes. The ids are compared as JSON
        // text, so they have to be numbers: a text would carry its quotes.
        std::string path(request.path());
        Json body = parse_json(request.body).value_or(Json());
        // Held to the end, so that two writes can't mix and the counter of ids needs no lock of
        // its own.
        const auto all = kept_.lock();
        auto kept = all->find(path);
        if (kept == all->end()) {
            const std::string id = path.substr(path.rfind('/') + 1);
            path.resize(path.rfind('/'));
            kept = all->find(path);
            if (kept == all->end()) return;
            for (Json& element : kept->second.items())
                if (element["id"].to_text() == id) element = body;
        } else if (request.method == "POST") {
            // The id goes into the body before it is stored, so the list and the answer to this
            // POST both show it. The first one is 77.
            body.set("id", ++last_id_);
            kept->second.push(body);
        } else if (request.method == "PATCH") {
            for (const auto& [key, value] : body.members()) kept->second.set(key, value);
        } else
            kept->second = body;
        // The path may have been cut above, so a write to one element renews the answer for its
        // whole list; the request's own method and full path are answered with the body.
        server_.answer("GET " + path, kept->second);
        server_.answer(fmt::format("{} {}", request.method, request.path()), body);
    }

    std::optional<int> check(const ServerRequest& request) {
        // The write comes before the telling: a test that has seen the line can count on the new
        // state.
        if (request.method != "GET") write(request);
        say(fmt::format("{} {}{}{}", request.method, request.target, request.body.empty() ? "" : " ", request.body));
        return request.header("authorization") == authorization_ ? std::nullopt : std::optional(401);
    }

    // A refusal that was ordered goes before the check of the password and is told; a wrong
    // password is turned down with 401 without a word.
    std::optional<int> refuse(const ServerRequest& request) {
        if (const int status = refused_) {
            say(fmt::format("refused {}", status));
            return status;
        }
        if (request.header("authorization") != authorization_) return 401;
        if (auto protocol = request.header("sec-websocket-protocol")) say(fmt::format("subprotocol {}", *protocol));
        return {};
    }

    std::vector<std::string> open(const WebSocketHandle& socket) {
        // Listed before "connected" is told, so a frame ordered after that sight reaches this
        // socket too.
        sockets_.lock()->push_back(socket);
        say("connected");
        return {};
    }

    void forget(const WebSocketHandle& socket) {
        std::erase(*sockets_.lock(), socket);
        say("disconnected");
    }

    // Ends the connection in the middle of an encrypted record.
    static void cut(const WebSocketConnection& socket) {
        // The length is given because the bytes contain a zero, at which a view made from the bare
        // literal would end. They go straight to the socket, past the encryption, and the shutdown
        // follows before the rest of the record.
        constexpr std::string_view begun_record("\x17\x03\x03\x01\x00half", 9);
        const int descriptor = socket_to(port_of(socket.peer()));
        ::send(descriptor, begun_record.data(), begun_record.size(), MSG_NOSIGNAL);
        ::shutdown(descriptor, SHUT_RDWR);
    }

    const std::string authorization_;
    std::mutex output_;
    Guarded<std::vector<WebSocketHandle>> sockets_;
    std::atomic<int> refused_ = 0;
    Guarded<std::map<std::string, Json>> kept_;
    int last_id_ = 76;  // of what was added to a list
    // Declared last because its callbacks use all the members above: it is built after them and
    // destroyed before them.
    test::ScriptedServer server_;
};

// Like the real client, it can be found by its arguments alone. A port that was left open ("00000") is filled in there.
void show_port(char* argument, std::uint16_t port) {
    // Five digits cover every port up to 65535 and take exactly the place of "00000": port 8080
    // becomes "08080". The argument is overwritten where it stands, so it must have at least five
    // characters after the flag.
    const std::string digits = fmt::format("{:05}", port);
    std::memcpy(argument + port_flag.size(), digits.data(), digits.size());
}

int run(std::span<char*> arguments) {
    auto find = [&](std::string_view flag) {
        return std::ranges::find_if(arguments, [&](std::string_view argument) { return argument.starts_with(flag); });
    };
    const auto port = find(port_flag), password = find(password_flag);
    if (port == arguments.end() || password == arguments.end()) {
        std::cerr << "usage: " << port_flag << "PORT " << password_flag << "PASSWORD\n";
        return 2;
    }

    const auto wanted = parse_u64(std::string_view(*port).substr(port_flag.size()));
    Client client(static_cast<std::uint16_t>(wanted.value_or(0)),
                  std::string_view(*password).substr(password_flag.size()));
    // The argument is filled in before the port is said, so whoever has read the first line finds
    // the arguments complete. A port that can't be parsed also starts the server with 0, but its
    // argument stays as it is.
    if (wanted == 0) show_port(*port, client.port());
    client.say(client.port());

    std::string line;
    // The number is said after the step has been taken, and the count goes on even when a line
    // isn't valid JSON, so numbers keep matching lines.
    for (int number = 1; std::getline(std::cin, line); ++number) {
        client.take_step(parse_json(line).value_or(Json()));
        client.say(number);
    }
    return 0;
}

}
}

int main(int count, char** arguments) {
    std::signal(SIGINT, SIG_IGN);  // from the terminal it reaches whoever runs the client too, and that ends it
    return tarnivel::run({arguments, static_cast<std::size_t>(count)});
}
