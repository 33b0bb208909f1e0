/*
 * Answers requests to a loopback server as the test has scripted them, and records what came. Each
 * request goes through receive(), which replies at once or puts the reply into waiting_ until
 * answer() releases it. Fixed answers and functions that make answers lie in two maps under one
 * mutex, together with the record. Replies are sent after the mutex is released.
 */
#include "support/net/scripted_server.hpp"
#include <algorithm>
#include <stdexcept>
#include "support/certificates.hpp"
#include "support/net/request_names.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

static std::string name_of(const ServerRequest& request) { return request.method + " " + request.target; }

ScriptedServer::ScriptedServer(Start start)
    : encrypted_(start.encrypted),
      check_(std::move(start.check)),
      unknown_(std::move(start.unknown)),
      base_(std::move(start.base)) {
    // The handlers use this object's members. server_ is declared last, so it is destroyed first,
    // while they still exist.
    LoopbackServerOptions options{
        .port = start.port,
        .http_later = [this](const ServerRequest& request, HttpReply reply) { receive(request, std::move(reply)); },
        .web_socket = std::move(start.web_socket)};
    if (encrypted_) options.tls = ServerIdentity{local_certificate().certificate, local_certificate().key};
    auto started = LoopbackServer::start(std::move(options));
    if (!started) throw std::runtime_error(fmt::format("port {}: {}", start.port, started.error().text()));
    server_ = *std::move(started);
}

std::string ScriptedServer::url(std::string_view path) const {
    return fmt::format("{}://127.0.0.1:{}{}", encrypted_ ? "https" : "http", port(), path);
}

void ScriptedServer::answer(std::string_view request, HttpResponse response) {
    std::vector<std::pair<std::string, HttpReply>> answered;
    {
        std::lock_guard lock(mutex_);
        // Moves the held requests of this name to the back, from where they are taken out. "GET
        // /a" releases "GET /a?x=1" too, but "GET /a?x=1" releases only itself.
        const auto others =
            std::ranges::partition(waiting_, [&](const auto& waiting) { return !is_named(waiting.first, request); });
        std::ranges::move(others, std::back_inserter(answered));
        waiting_.erase(others.begin(), others.end());
        answers_.insert_or_assign(std::string(request), response);
    }
    // Outside the lock, as whatever a reply sets off may need mutex_ again.
    for (const auto& [name, reply] : answered) reply(response);
}

void ScriptedServer::answer(std::string_view request, const Json& body, int status) {
    answer(request, {.status = status, .headers = {{"Content-Type", "application/json"}}, .body = body.to_text()});
}

// The function runs while mutex_ is held, so it must not call this server's methods that lock it.
void ScriptedServer::answer_with(std::string_view request, Answer answer) {
    std::lock_guard lock(mutex_);
    makers_.insert_or_assign(std::string(request), std::move(answer));
}

void ScriptedServer::hold(std::string_view request) {
    std::lock_guard lock(mutex_);
    answers_.insert_or_assign(std::string(request), std::nullopt);
}

// Takes a copy of the request, since its target may be rewritten. The first that applies decides:
// a refusal by check_, a hold, a function, a fixed answer, and at last unknown_.
void ScriptedServer::receive(ServerRequest request, HttpReply reply) {
    if (!base_.empty()) {
        request.target.insert(0, fmt::format("https://{}", request.header("host").value_or("")));
        // The scheme and Host now stand before the target. Where they match base_, it is cut off
        // again and "/x" remains. The slash in the comparison keeps out a longer host that merely
        // begins like base_.
        if (request.target.starts_with(base_ + "/")) request.target.erase(0, base_.size());
    }
    // Runs without the lock and before the request is recorded, so the check may ask times_seen()
    // and won't find this one yet.
    const auto refused = check_ ? check_(request) : std::nullopt;
    HttpResponse response = refused ? HttpResponse{.status = *refused} : unknown_;
    {
        std::lock_guard lock(mutex_);
        // Refused requests are recorded as well, with the rewritten target.
        seen_.push_back(request);
        changed_.notify_all();
        const auto* answer = refused ? nullptr : find_by_name(answers_, name_of(request));
        if (answer && !*answer) {
            waiting_.emplace_back(name_of(request), std::move(reply));
            return;
        }
        if (answer) response = **answer;
        // A function wins over a fixed answer of the same request. A body that isn't JSON reaches
        // it as an empty Json().
        if (const auto* maker = refused ? nullptr : find_by_name(makers_, name_of(request)))
            response = {.status = 200,
                        .headers = {{"Content-Type", "application/json"}},
                        .body = (*maker)(parse_json(request.body).value_or(Json())).to_text()};
    }
    reply(std::move(response));
}

std::vector<ServerRequest> ScriptedServer::seen() const {
    std::lock_guard lock(mutex_);
    return seen_;
}
int ScriptedServer::times_seen(std::string_view request) const {
    std::lock_guard lock(mutex_);
    return count(request);
}
// Requests from before the call count too, so it returns at once when enough have come.
bool ScriptedServer::wait_for(std::string_view request, int times) const {
    std::unique_lock lock(mutex_);
    return Scope().within(patience).wait(lock, changed_, [&] { return count(request) >= times; }).has_value();
}
// The caller holds mutex_.
int ScriptedServer::count(std::string_view request) const {
    return static_cast<int>(
        std::ranges::count_if(seen_, [&](const ServerRequest& one) { return is_named(name_of(one), request); }));
}

}
