/*
 * Asks the service's addresses in turn until an answer counts, and remembers what the service says
 * it doesn't offer. `ask` and `ask_once` first have find_road settle token, language, limits and
 * addresses; `send` then makes one request and reports it as an Attempt. `ask` goes on while the
 * judge returns nothing, `ask_once` stops after the first address. Refused endpoints gather in a
 * locked set that calls share: find_road fails questions for them before anything is sent, unless
 * they insist, until start_afresh empties it.
 */
#include "services/backend/service.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::backend {

namespace {

constexpr log::Target target{"tarnivel_app_lib::backend"};
constexpr std::string_view api = "/api";

std::vector<std::string> bases_of(const settings::Settings& settings, Addresses addresses,
                                  std::string_view first_base = "") {
    return addresses == Addresses::of_run
               ? settings::runtime_api_bases(settings)
               : settings::candidate_api_bases(Json::object({{"apiBase", first_base}}), settings);
}

// Fills the braces in order, whatever name stands in them: "/api/voice-rooms/{room}/{change}" with
// "r1" and "x" first gives "/api/voice-rooms/r1", leaving "/{change}", and ends as
// "/api/voice-rooms/r1/x". Needs one part for each pair of braces.
std::string filled(std::string_view pattern, const std::vector<std::string>& parts) {
    std::string path;
    for (const std::string& part : parts) {
        const std::size_t open = pattern.find('{'), close = pattern.find('}');
        path.append(pattern.substr(0, open)).append(encode_segment(part));
        pattern.remove_prefix(close + 1);
    }
    return path.append(pattern);
}

std::string query_text(const Question& question) {
    std::string text;
    for (const auto& [key, value] : question.query)
        text += fmt::format("{}{}={}", text.empty() ? '?' : '&', encode_segment(key), encode_segment(value));
    return text;
}

std::vector<std::string> urls_of(const Endpoint& endpoint, const std::string& path, const std::string& query,
                                 const std::vector<std::string>& bases) {
    std::vector<std::string> urls;
    for (const std::string& base : bases) {
        urls.push_back(base + path + query);
        // Cuts by length, so such an endpoint's path must begin with "/api": "/api/analyze"
        // becomes "/analyze". Both forms at one base come before the next base.
        if (endpoint.also_without_api) urls.push_back(base + path.substr(api.size()) + query);
    }
    return urls;
}

bool is_on_this_machine(std::string_view address) {
    const auto url = Url::parse(address);
    return url && url->is_loopback();
}

bool says_not_offered(const HttpResponse& response) {
    constexpr int not_found = 404;
    if (response.status != not_found) return false;
    const auto answer = parse_json(response.body);
    return answer && (*answer)["error"].as_text() == not_offered;
}

bool is_not_offered(const Attempt& attempt) { return attempt.error && attempt.error->cause() == not_offered; }

// Nothing sends `ask` to the next address. A success ends the question even when its body can't be
// read: the result then holds that error.
std::optional<Result<Json>> judge_attempt(std::string_view name, const Attempt& attempt) {
    if (attempt.is_successful()) return attempt.json();
    if (attempt.status != 0)
        log::warn(target, fmt::format("{} returned non-success", name),
                  {{"status", attempt.status},
                   {"url", attempt.url},
                   {"code", attempt.refusal_code()},
                   {"payload_bytes", attempt.payload_bytes},
                   {"stage_latency_ms", attempt.latency_ms}});
    else
        log::warn(target, fmt::format("{} request failed", name),
                  {{"err", attempt.error->text()},
                   {"url", attempt.url},
                   {"payload_bytes", attempt.payload_bytes},
                   {"stage_latency_ms", attempt.latency_ms}});
    return {};
}

}

// A question as every address gets it, and where it goes
struct Service::Road {
    // The endpoint's address in memory is its key in `not_offered_`, so this refers to the
    // constant itself; a copy would be a different key.
    const Endpoint& endpoint;
    std::vector<std::string> urls;
    HttpRequest request;
    std::optional<Duration> local_limit;
    std::string token;
};

Result<Json> Attempt::json() const {
    if (error) return std::unexpected(*error);
    return is_successful() ? parse_json(body) : fail(fmt::format("status {}", status));
}

std::string Attempt::refusal_code() const {
    constexpr std::size_t longest = 64;
    const auto is_code = [](std::string_view text) {
        return text.size() <= longest && std::ranges::all_of(text, [](char c) {
                   return is_ascii_letter(c) || is_ascii_digit(c) || c == '_' || c == '-';
               });
    };
    // Named, since the pointers below reach into it. A text with spaces or over 64 characters is
    // passed over and the search goes on: {"error": "try later", "code": "busy"} gives "busy".
    const Json answer = parse_json(body).value_or(Json());
    for (const Json* code : {&answer["error"], &answer["code"], &answer["error"]["code"], &answer["detail"]["code"]})
        if (const auto text = code->as_text(); text && is_code(*text)) return std::string(*text);
    return "";
}

bool is_news(const Error& failure) { return failure.cause() != not_offered && failure.cause() != unavailable; }

// Moves token, address, headers and content out of the question, so a question can go through here
// just once; `before` and `judge` stay for `ask`.
Result<Service::Road> Service::find_road(const Scope& scope, Question& question) const {
    TRY(scope.check());
    const Endpoint& endpoint = question.endpoint;
    if (!question.insists && lacks(endpoint)) return fail(std::string(not_offered));
    Road road{.endpoint = endpoint, .local_limit = question.local_limit, .token = std::move(question.on_behalf_of)};
    // A token named by the question wins over the one in the settings. With none at all, `needed`
    // fails, while `if_signed_in` goes on without the header.
    if (question.token != Token::none && road.token.empty())
        road.token = settings::runtime_auth_token(settings_).value_or("");
    if (question.token == Token::needed && road.token.empty()) return fail(std::string(missing_token));

    // `at` is taken whole: neither parts nor query are added to it. Otherwise `base` replaces the
    // list of bases, yet still gives two addresses where the endpoint is also asked without
    // "/api".
    if (question.at.empty())
        road.urls = urls_of(endpoint, filled(endpoint.path, question.parts), query_text(question),
                            question.base.empty() ? bases_of(settings_, question.addresses, question.first_base)
                                                  : std::vector{question.base});
    else
        road.urls = {std::move(question.at)};
    // The size is checked because resizing an empty list would create an empty address.
    if (question.only_first_address && road.urls.size() > 1) road.urls.resize(1);

    HttpRequest& request = road.request;
    request.method = endpoint.method;
    request.headers = std::move(question.headers);
    request.limits = {.connect = question.connect_limit,
                      .total = question.limit,
                      .idle = question.idle_limit,
                      .body = endpoint.longest_answer};
    request.body = std::move(question.content);
    request.redirects = question.redirects;
    if (!road.token.empty()) request.headers.emplace_back("Authorization", "Bearer " + road.token);
    const std::string_view locale = settings::client_locale_from_settings(settings_);
    if (question.tells_language) request.headers.emplace_back("Accept-Language", locale);
    if (question.body) {
        // Set before the body is written out. One that isn't an object, such as a list, has no
        // place for it and relies on the header.
        if (question.tells_language && question.body->is_object()) question.body->set("locale", locale);
        request.json(*question.body);
    }
    return road;
}

std::vector<std::string> Service::addresses(const Endpoint& endpoint, std::string_view first_base) const {
    return urls_of(endpoint, std::string(endpoint.path), "", bases(first_base));
}

std::vector<std::string> Service::bases(std::string_view first_base) const {
    return bases_of(settings_, Addresses::of_session, first_base);
}

std::string Service::first_address(Addresses addresses) const {
    const auto all = bases_of(settings_, addresses);
    return all.empty() ? "" : all.front();
}

bool Service::lacks(const Endpoint& endpoint) const { return not_offered_.lock()->contains(&endpoint); }

void Service::remember_refusal(const Endpoint& endpoint) {
    // `second` is false when it was in the set before: several refusals at once leave one line in
    // the log.
    if (!not_offered_.lock()->insert(&endpoint).second) return;
    log::info(target, "the service doesn't have this; it isn't asked again before the next match",
              {{"question", endpoint.name}, {"path", endpoint.path}});
}

Attempt Service::send(const Scope& scope, const Road& road, HttpRequest request, std::string url) {
    request.url = url;
    // Changes this copy of the request alone: the next address has the full limit again.
    if (road.local_limit && is_on_this_machine(url)) request.limits.total = *road.local_limit;
    Attempt attempt{
        .url = std::move(url), .started_at_ms = scope.clock().unix_ms_u64(), .payload_bytes = request.body.size()};
    // Notes the status with the head, so that an answer whose body fails keeps it beside the
    // error. Refers to `attempt`, so it mustn't run after this function.
    request.answered = [&](const HttpResponse& head) -> Result<> {
        attempt.status = head.status;
        return {};
    };
    auto response = http_.send(scope, std::move(request));
    attempt.latency_ms = ms_since(attempt.started_at_ms, scope.clock().unix_ms_u64());
    if (response) {
        // Has to come before the body is moved out below.
        if (says_not_offered(*response)) {
            attempt.error = Error(std::string(not_offered));
            remember_refusal(road.endpoint);
        }
        attempt.status = response->status;
        attempt.headers = std::move(response->headers);
        attempt.body = std::move(response->body);
        // What a server sends back of a question must not bring the token into the log.
        if (!attempt.is_successful() && !road.token.empty())
            attempt.body = replace_all(repair_utf8(attempt.body), road.token, "...");
    } else {
        attempt.error = std::move(response).error();
    }
    return attempt;
}

Result<Json> Service::ask(const Scope& parent, Question question) {
    Cancellable running(parent);
    // Declared after `running`, hence destroyed before it, so it can't reach a dead one. If the
    // stop was requested already, it runs right here, and the check in find_road ends the
    // question.
    const std::stop_callback forward(question.cancelled, [&] { running.cancel(); });
    const Scope& scope = running.scope();
    Road road = TRY(find_road(scope, question));

    for (std::string& url : road.urls) {
        if (question.before) TRY(question.before(url));
        const Attempt attempt = send(scope, road, road.request, std::move(url));
        // A cancelled request comes back as a failed attempt; without this check it would be
        // judged like an address that doesn't answer, and the next one asked.
        TRY(scope.check());
        if (is_not_offered(attempt)) return fail(std::string(not_offered));
        auto outcome = question.judge ? question.judge(attempt) : judge_attempt(road.endpoint.name, attempt);
        if (outcome) return *std::move(outcome);
    }
    return fail(std::string(unavailable));
}

Attempt Service::ask_once(const Scope& parent, Question question) {
    Cancellable running(parent);
    const std::stop_callback forward(question.cancelled, [&] { running.cancel(); });
    const Scope& scope = running.scope();
    auto road = find_road(scope, question);
    if (!road) return {.error = std::move(road).error()};
    if (road->urls.empty()) return {.error = Error(std::string(unavailable))};
    // The request may be moved out of the road, since just one is sent: `send` reads endpoint,
    // local limit and token from there, not the request.
    return send(scope, *road, std::move(road->request), std::move(road->urls.front()));
}

}
