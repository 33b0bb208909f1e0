#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/loopback_server.hpp"

namespace tarnivel::test {

// A server on this machine that answers what the test says, such as the program's backend. A request is named like
// "GET /path"; without a query the name holds for all queries.
class ScriptedServer {
public:
    struct Start {
        std::uint16_t port = 0;  // any that is free
        bool encrypted = false;  // with local_certificate()
        // Hears of every request first; a status refuses it.
        std::function<std::optional<int>(const ServerRequest&)> check;
        std::optional<WebSocketRules> web_socket;
        HttpResponse unknown{.status = 404};  // for what nobody has scripted
        // An address that leads to this server. Names of requests leave it out; of others they have the whole address.
        std::string base;
    };
    explicit ScriptedServer(Start start);
    ScriptedServer() : ScriptedServer(Start()) {}

    std::uint16_t port() const { return server_->port(); }
    std::string url(std::string_view path = "") const;

    void answer(std::string_view request, HttpResponse response);
    void answer(std::string_view request, const Json& body, int status = 200);
    // What is answered depends on the JSON that was sent.
    using Answer = std::function<Json(const Json& body)>;
    void answer_with(std::string_view request, Answer answer);
    void hold(std::string_view request);  // no answer, until there is another one

    std::vector<ServerRequest> seen() const;
    int times_seen(std::string_view request) const;
    bool wait_for(std::string_view request, int times = 1) const;  // false when it doesn't come

private:
    void receive(ServerRequest request, HttpReply reply);
    int count(std::string_view request) const;

    const bool encrypted_;
    const std::function<std::optional<int>(const ServerRequest&)> check_;
    const HttpResponse unknown_;
    const std::string base_;
    mutable std::mutex mutex_;
    mutable std::condition_variable_any changed_;
    std::map<std::string, std::optional<HttpResponse>, std::less<>> answers_;  // nothing: held
    std::map<std::string, Answer, std::less<>> makers_;
    std::vector<std::pair<std::string, HttpReply>> waiting_;
    std::vector<ServerRequest> seen_;
    std::unique_ptr<LoopbackServer> server_;
};

}
