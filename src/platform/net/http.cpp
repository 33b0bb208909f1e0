/*
 * Sends a request hop by hop: each address is checked, one exchange is made, and a redirect
 * becomes the next request until an answer stands or the redirects run out. The exchange itself is
 * virtual; the rules around it are here, with one deadline for all hops. JSON requests are built
 * on the same path, and the status that they fail with is read back from the error's text, so
 * writer and reader share one prefix.
 */
#include "platform/net/http.hpp"
#include <curl/urlapi.h>
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view status_cause = "status ";

// Runs before every hop, so a redirect can't lead to another scheme, or take a request with
// unchecked certificates off this machine. The caller's own rule is asked last, when everything
// else has held.
Result<> check(const HttpRequest& request) {
    const Url url = TRY(in("request", Url::parse(request.url)));
    if (url.scheme != "http" && url.scheme != "https") return fail("request: not an HTTP address");
    const CertificateRule& rule = request.certificates;
    if ((rule.kind == CertificateRule::Kind::unchecked || !rule.local_name.empty()) && !url.is_loopback())
        return fail("request: certificates may stay unchecked only on this machine");
    const bool is_method =
        std::ranges::all_of(ascii_lower(request.method), [](char c) { return c >= 'a' && c <= 'z'; });
    // An empty method passes the test for letters, since that holds for no characters at all;
    // hence the second condition.
    if (!is_method || request.method.empty()) return fail("request: no such method");
    TRY(check_headers(request.headers));
    return request.allow ? request.allow(url) : Result<>();
}

// Where a redirect leads, if anywhere.
std::optional<std::string> next_address(const std::string& from, const HttpResponse& answer) {
    const auto location = answer.header("location");
    if (!location) return {};
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> address(curl_url(), curl_url_cleanup);
    char* text = nullptr;
    if (curl_url_set(address.get(), CURLUPART_URL, from.c_str(), 0) != CURLUE_OK ||
        curl_url_set(address.get(), CURLUPART_URL, std::string(*location).c_str(), CURLU_URLENCODE) != CURLUE_OK ||
        curl_url_get(address.get(), CURLUPART_URL, &text, 0) != CURLUE_OK)
        return {};
    // The text belongs to curl, so it is copied before it is freed.
    std::string next(text);
    curl_free(text);
    return next;
}

// The request for the next hop. What names the user doesn't go to another origin.
void follow(HttpRequest& request, int status, std::string address) {
    const auto from = Url::parse(request.url), to = Url::parse(address);
    auto drop = [&](std::initializer_list<std::string_view> names) {
        std::erase_if(request.headers, [&](const auto& header) {
            return std::ranges::any_of(names, [&](std::string_view name) { return ascii_equal(header.first, name); });
        });
    };
    // An address that can't be parsed counts as another origin.
    if (!from || !to || from->origin() != to->origin()) drop({"Authorization", "Cookie"});
    // Only 301, 302, 303, 307 and 308 get here, so "up to 302" means the first two. They turn a
    // POST into a GET, 303 turns everything but HEAD into one, and 307 and 308 repeat the method
    // and the body as they were.
    if ((status == 303 && request.method != "HEAD") || (status <= 302 && request.method == "POST")) {
        request.method = "GET";
        request.body.clear();
        drop({"Content-Type"});
    }
    request.url = std::move(address);
}

}

Result<> check_headers(const HttpHeaders& headers) {
    // The length is given because the zero byte counts too; without it the view would end before
    // that byte.
    constexpr std::string_view line_ends("\r\n\0", 3);
    for (const auto& [name, value] : headers)
        if (name.find_first_of(line_ends) != name.npos || value.find_first_of(line_ends) != value.npos)
            return fail("request: line break in a header");
    return {};
}

Result<HttpResponse> HttpClient::send(const Scope& scope, HttpRequest first) {
    // Fixed once for the whole chain: with 30 s in all and 12 s spent on the first hop, the second
    // gets 18 s.
    const TimePoint deadline = std::chrono::steady_clock::now() + first.limits.total;
    auto request = std::make_shared<HttpRequest>(std::move(first));
    for (int hops = 0;; ++hops) {
        TRY(scope.check());
        TRY(check(*request));
        // At least a millisecond, so that a hop that begins after the deadline doesn't get a limit
        // of zero or less.
        request->limits.total = std::max<Duration>(deadline - std::chrono::steady_clock::now(), 1ms);
        HttpResponse response = TRY(exchange(scope, request));
        // A request that allows no redirects gets a 302 back as its answer, not as an error.
        if (!request->follows(response.status)) return response;
        auto next = next_address(request->url, response);
        if (!next) {  // it leads nowhere, so it is the answer
            if (request->answered) TRY(request->answered(response));
            return response;
        }
        // With two redirects allowed, hops 0 and 1 lead on, and a third redirect, at hop 2, fails.
        if (hops >= request->redirects) return fail(std::string(http_failure::redirect));
        // A copy, since the exchange that has just returned may still be using the old request for
        // some moments.
        request = std::make_shared<HttpRequest>(*request);
        follow(*request, response.status, *std::move(next));
    }
}

Result<Json> HttpClient::get_json(const Scope& scope, HttpRequest request) {
    const HttpResponse response = TRY(send(scope, std::move(request)));
    if (!response.ok()) return fail(fmt::format("{}{}", status_cause, response.status));
    auto value = parse_json(response.body);
    // The parser's text goes around "decode", which stays the innermost one, where callers look
    // for the cause.
    if (!value) return std::unexpected(Error(std::string(http_failure::decode)).in(value.error().text()));
    return value;
}

// "status 404" gives 404. Another cause, or one without a number after the prefix, gives nothing.
std::optional<int> status_of(const Error& error) {
    const std::string_view cause = error.cause();
    if (!cause.starts_with(status_cause)) return {};
    const auto status = parse_i64(cause.substr(status_cause.size()));
    return status ? std::optional(static_cast<int>(*status)) : std::nullopt;
}

HttpRequest& HttpRequest::json(const Json& content) {
    body = content.to_text();
    headers.emplace_back("Content-Type", "application/json");
    return *this;
}

// Statuses such as 300 and 304 aren't in the list and come back as answers, even with a location.
bool HttpRequest::follows(int status) const {
    constexpr std::array redirects_to{301, 302, 303, 307, 308};
    return redirects > 0 && std::ranges::find(redirects_to, status) != redirects_to.end();
}

// The first of several equal names wins. The view points into the headers, so it holds only while
// they exist unchanged.
std::optional<std::string_view> find_header(const HttpHeaders& headers, std::string_view name) {
    for (const auto& [key, value] : headers)
        if (ascii_equal(key, name)) return value;
    return {};
}

std::optional<std::string_view> HttpResponse::header(std::string_view name) const { return find_header(headers, name); }

std::string reason_phrase(int status) {
    // Built once, at the first call, and only read after that.
    static const std::map<int, const char*> phrases{{200, "OK"},
                                                    {201, "Created"},
                                                    {202, "Accepted"},
                                                    {204, "No Content"},
                                                    {206, "Partial Content"},
                                                    {301, "Moved Permanently"},
                                                    {302, "Found"},
                                                    {303, "See Other"},
                                                    {304, "Not Modified"},
                                                    {307, "Temporary Redirect"},
                                                    {308, "Permanent Redirect"},
                                                    {400, "Bad Request"},
                                                    {401, "Unauthorized"},
                                                    {402, "Payment Required"},
                                                    {403, "Forbidden"},
                                                    {404, "Not Found"},
                                                    {405, "Method Not Allowed"},
                                                    {406, "Not Acceptable"},
                                                    {408, "Request Timeout"},
                                                    {409, "Conflict"},
                                                    {410, "Gone"},
                                                    {411, "Length Required"},
                                                    {412, "Precondition Failed"},
                                                    {413, "Payload Too Large"},
                                                    {415, "Unsupported Media Type"},
                                                    {416, "Range Not Satisfiable"},
                                                    {418, "I'm a teapot"},
                                                    {422, "Unprocessable Entity"},
                                                    {423, "Locked"},
                                                    {429, "Too Many Requests"},
                                                    {500, "Internal Server Error"},
                                                    {501, "Not Implemented"},
                                                    {502, "Bad Gateway"},
                                                    {503, "Service Unavailable"},
                                                    {504, "Gateway Timeout"}};
    auto found = phrases.find(status);
    return found == phrases.end() ? "<unknown status code>" : found->second;
}

}
