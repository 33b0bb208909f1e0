#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "platform/net/http.hpp"

// The Mayhem mode's questions to the backend, and the places that hold one of each kind.
namespace tarnivel::mayhem {

struct MayhemRequestError {
    std::string_view
        kind;  // "timeout", "transport", "http_status", "response_body", "response_decode", "cancelled" ...
    std::optional<int> status;
    bool retryable = false;
};
template <class T>
using Answered = std::expected<T, MayhemRequestError>;

struct MayhemRequest {
    std::string url;
    std::string token;         // empty: without one
    std::optional<Json> body;  // posted; without one the request is a GET
    Duration timeout;
};
Answered<Json> send_mayhem_request(const Scope& scope, HttpClient& http, const MayhemRequest& request);

// Makes up to 1 + retries attempts, with growing pauses, until one succeeds or fails for good.
Answered<Json> with_retries(const Scope& scope, int retries, const std::function<Answered<Json>()>& attempt);

// For what changes seldom: two attempts, each with all the time it needs.
Answered<Json> fetch_static_with_retry(const Scope& scope, HttpClient& http, std::string url, std::string token,
                                       std::optional<Json> body = {});

// At most one task of a kind, named by what it is for: the same again isn't begun, another one takes its place. An
// ended task keeps its name, so that its answer isn't asked for twice.
class MayhemTaskSlot {
public:
    MayhemTaskSlot(TaskPool& tasks, std::string name) : tasks_(tasks), name_(std::move(name)) {}

    bool start(std::string key, std::function<void(Scope&)> body);  // false when it is this one already
    bool abort();                                                   // false when there was none
    bool detach();                                                  // lets it run on, by itself

    // Also forget what the task was to deliver, if there was one.
    void abort_and_clear(std::string& companion);
    void detach_and_clear(std::string& companion);

private:
    TaskPool& tasks_;
    std::string name_, key_;
    Task task_;
};

}
