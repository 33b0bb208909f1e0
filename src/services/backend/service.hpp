#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/backend/endpoints.hpp"
#include "services/settings/settings.hpp"

// The makers' service, or whatever answers in its place. Who asks says what and for how long, and what an answer is
// worth; where it goes, on whose behalf, in which language and how long the answer may be is known here alone:
//
//     const auto plan = services.backend.ask(
//         scope, {.endpoint = backend::endpoint::quest_plan, .body = context, .limit = 20s, .tells_language = true});
//
// What a service doesn't have isn't asked for again in the same match. How soon one is asked again that didn't answer,
// who asks knows himself.
namespace tarnivel::backend {

// Why there is no answer; compare with error.cause(), beside `not_offered`, `cancelled` and what is wrong with an
// answer that was to count.
inline constexpr std::string_view missing_token = "missing_auth_token", unavailable = "backend_unavailable";

// What became of a question at one address
struct Attempt {
    std::string url;
    int status = 0;  // 0: no answer came, and the error says why
    HttpHeaders headers;
    std::string body;            // of a refusal in readable form, without the token
    std::optional<Error> error;  // a successful answer may have one, too: its body couldn't be read
    std::uint64_t started_at_ms = 0, latency_ms = 0;
    std::size_t payload_bytes = 0;

    bool is_successful() const { return status >= 200 && status < 300; }
    Result<Json> json() const;         // of a successful one; any other fails with its error or "status 503"
    std::string refusal_code() const;  // for the log: all else in a refusal may repeat what the player asked
};

using Query = std::vector<std::pair<std::string, std::string>>;
enum class Token { needed, if_signed_in, none };
enum class Addresses {
    of_run,      // this run's, then the build's
    of_session,  // the one where the player signed in comes before those
};

struct Question {
    const Endpoint& endpoint;
    std::vector<std::string> parts = {};  // for what stands in braces in the path
    Query query = {};
    std::optional<Json> body = {};
    std::string content = {};                  // or as it is sent, for what must be packed; the headers say how
    HttpHeaders headers = {};                  // beside those for token and language
    Duration limit = 30s;                      // for each address
    Duration connect_limit = 10s;              // as part of it
    std::optional<Duration> idle_limit = {};   // without a single byte
    std::optional<Duration> local_limit = {};  // for a service on this machine, which answers soon or not at all
    std::stop_token cancelled = {};            // ends the question at once

    Token token = Token::needed;
    std::string on_behalf_of = {};  // this token, where somebody else may have signed in meanwhile
    Addresses addresses = Addresses::of_run;
    std::string first_base = {};  // with `of_session`: comes before all others, if the token may go there
    bool only_first_address = false;
    std::string base = {};        // one of `bases` in place of all these, for what stays where it was begun
    std::string at = {};          // one of `addresses`, perhaps with a query, in place of all these
    bool tells_language = false;  // in a header, and as the body's `locale`
    int redirects = 0;

    bool insists = false;  // asked in any case: the player's own click, or another try of the same question

    // Before each address. An error ends the question.
    std::function<Result<>(const std::string& url)> before = {};
    // What an answer is worth; nothing leads to the next address. Does the logging, too. Without it, the first
    // successful answer counts.
    std::function<std::optional<Result<Json>>(const Attempt&)> judge = {};
};

class Service {
public:
    Service(HttpClient& http, const settings::Settings& settings) : http_(http), settings_(settings) {}

    // The answer's JSON, or what the judge made of it.
    Result<Json> ask(const Scope& scope, Question question);
    // At the first address alone, for who reads the answer himself. Where none came, the error is one of the above, or
    // one of http_failure.
    Attempt ask_once(const Scope& scope, Question question);

    // Where the session's questions go, for who tries several ways at each.
    std::vector<std::string> addresses(const Endpoint& endpoint, std::string_view first_base) const;

    // The same for who makes something there, and asks for it at that place alone from then on.
    std::vector<std::string> bases(std::string_view first_base) const;

    // Where questions go first: what one service answered may not hold for another.
    std::string first_address(Addresses addresses = Addresses::of_run) const;
    bool lacks(const Endpoint& endpoint) const;  // it has said so in this match
    // For another match or another player: what wasn't offered may be asked for again.
    void start_afresh() { not_offered_.lock()->clear(); }

private:
    struct Road;
    Result<Road> find_road(const Scope& scope, Question& question) const;
    Attempt send(const Scope& scope, const Road& road, HttpRequest request, std::string url);
    void remember_refusal(const Endpoint& endpoint);

    HttpClient& http_;
    const settings::Settings& settings_;
    Guarded<std::set<const Endpoint*>> not_offered_;
};

// Whether a failure is worth a line in the log: what the service doesn't have, and that nobody answers, has been told
// by then.
bool is_news(const Error& failure);

}
