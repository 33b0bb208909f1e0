#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/urls.hpp"

namespace tarnivel {

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;
std::optional<std::string_view> find_header(const HttpHeaders& headers, std::string_view name);  // in any case
Result<> check_headers(const HttpHeaders& headers);  // fails where a line break would begin another header

// Whose certificates a server may show.
struct CertificateRule {
    enum class Kind {
        system,     // those that the machine trusts
        only,       // those of `authority` alone
        unchecked,  // any; for servers on this machine, refused for others
    };
    Kind kind = Kind::system;
    std::string authority;  // PEM
    // For `only`, and a server on this machine whose maker had this machine alone in mind: one name for all of them may
    // stand in place of the address, and signatures may be as old as SHA-1. The chain is checked all the same.
    std::string local_name;
};

struct HttpLimits {
    Duration connect = 10s;
    Duration total = 30s;          // from the start to the last byte of the body, redirects included
    std::optional<Duration> idle;  // without a single byte; whole seconds
    std::size_t body = 64 << 20;
};

struct HttpResponse;

struct HttpRequest {
    std::string method = "GET";
    std::string url;
    HttpHeaders headers;
    std::string body;
    HttpLimits limits;
    CertificateRule certificates;
    bool system_proxy = true;  // never for this machine itself
    bool decoded = true;       // asks for compression and undoes it
    bool http_1 = false;       // HTTP/1.1 alone: a large file then has a connection of its own
    int redirects = 0;         // how many are followed
    // Asked before each hop, the first address included. Its error is the request's.
    std::function<Result<>(const Url&)> allow;
    // Gets the answer's head, before anything of its body is handed over; an error ends the request.
    std::function<Result<>(const HttpResponse&)> answered;
    // Gets the body of a successful answer in pieces, on the caller's thread; then the response has none.
    std::function<Result<>(std::string_view)> receive;

    // Sent as JSON.
    HttpRequest& json(const Json& content);

    bool follows(int status) const;  // such an answer leads elsewhere, and this request goes there
};

struct HttpResponse {
    int status = 0;
    HttpHeaders headers;
    std::string body;
    std::string url;  // the last address

    bool ok() const { return status >= 200 && status < 300; }
    std::optional<std::string_view> header(std::string_view name) const;  // in any case
};

// Why no answer came; the innermost text of the error, beside `cancelled`. A status is an answer, not a failure.
namespace http_failure {
inline constexpr std::string_view timeout = timed_out;  // the request's limit or the scope's
inline constexpr std::string_view connect = "connect";
inline constexpr std::string_view tls = "tls";
inline constexpr std::string_view decode = "decode";
inline constexpr std::string_view too_large = "too_large";
inline constexpr std::string_view redirect = "redirect";
inline constexpr std::string_view broken = "broken";  // the connection ended within the answer
}

class HttpClient {
public:
    virtual ~HttpClient() = default;

    // Returns within moments of the scope's end. Errors never name headers or bodies.
    Result<HttpResponse> send(const Scope& scope, HttpRequest request);

    // Anything but a status from 200 to 299 fails with "status" and the number; a body that isn't JSON with "decode".
    Result<Json> get_json(const Scope& scope, HttpRequest request);

protected:
    // One request and its answer, on a road that has been checked; redirects come back as they are. The request may be
    // needed for some moments longer than the call takes.
    virtual Result<HttpResponse> exchange(const Scope& scope, std::shared_ptr<const HttpRequest> request) = 0;
};

std::optional<int> status_of(const Error& error);  // of "status 404"

// All requests of the program run on the one thread of this client. On this machine it speaks to the player's own
// programs alone; where another user listens, it finds nobody ("connect").
std::unique_ptr<HttpClient> make_http_client();

std::string reason_phrase(int status);  // "Not Found"; "<unknown status code>"

}
