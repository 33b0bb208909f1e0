#pragma once
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "platform/net/http.hpp"

// Requests to the backend's coach: all of them go the same way. What a caller does:
//
// 1. Under the live state's lock, before it starts a task: mark the kind as in flight and take a ticket for it, a
//    QuestPlanTicket or a registration of MainlineRequests.
// 2. In the task, with no lock held: send_coach_request(), with the ticket's stop token as `cancelled`.
// 3. Under the lock again: use the answer only if the ticket is still the current one, for the match may have moved on.
namespace tarnivel::coach {

// What became of the request at one address
struct CoachAttempt {
    std::string url;
    int status = 0;              // 0: no answer came, and the error says why
    std::string body;            // of a failed request in readable form, without the token
    std::optional<Error> error;  // a successful answer may have one, too: its body couldn't be read
    std::uint64_t started_at_ms = 0, latency_ms = 0;
    std::size_t payload_bytes = 0;

    bool is_successful() const { return status >= 200 && status < 300; }
    std::string_view logged_body() const;  // its beginning
};

struct CoachRequest {
    std::string_view name;           // "quest plan": the warnings begin with it
    std::vector<std::string> paths;  // "/api/coach/quest-plan"; in their order, at one base after the other
    Duration limit = 0s;             // for each address
    Json payload;                    // gets the player's language as its `locale`
    std::stop_token cancelled = {};  // ends the request at once

    // For requests that are unlike the others:
    bool only_first_address = false, tells_locale = true;
    // Before each address. An error ends the request.
    std::function<Result<>(const std::string& url)> before = {};
    // What the answer is worth; nothing leads to the next address. Does the logging, too.
    std::function<std::optional<Result<Json>>(const CoachAttempt&)> judge = {};
};

// The answer's JSON, or what the judge made of it. Fails with "missing_auth_token" when nobody is signed in,
// "backend_unavailable" when no address gave an answer, `cancelled`, or what is wrong with the answer's JSON.
Result<Json> send_coach_request(const CoachServices& services, const Scope& scope, CoachRequest request);

// How an answer is judged where the request doesn't say otherwise: failures are logged and lead to the next address.
std::optional<Result<Json>> judge_coach_attempt(std::string_view name, const CoachAttempt& attempt);

// Where requests go; the first of them is the one that this run prefers.
std::vector<std::string> coach_backend_urls(const settings::Settings& settings, const std::vector<std::string>& paths);

}
