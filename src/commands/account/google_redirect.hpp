#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/net/loopback_server.hpp"

// How the browser comes back after a sign-in with Google: its last step leads to an address on this machine.
namespace tarnivel::commands {

namespace google {
inline constexpr std::string_view cancelled = "google_sign_in_cancelled", failed = "google_sign_in_failed",
                                  unavailable = "google_sign_in_unavailable";
}

// What a request to that address is. Whatever isn't the way back of this very sign-in is refused and changes nothing.
struct GoogleCallback {
    bool genuine = false;
    Result<std::string> code = fail(std::string(google::failed));  // Google's, to be exchanged for the user's identity
};
GoogleCallback parse_google_callback(const ServerRequest& request, std::string_view host, std::string_view state);

HttpResponse google_callback_page(std::string_view locale, bool accepted);

class GoogleRedirect {
public:
    GoogleRedirect(std::string state, std::string locale) : state_(std::move(state)), locale_(std::move(locale)) {}

    Result<> listen();
    std::string address() const;
    // Waits for the browser. When it has come, nobody listens any more.
    Result<std::string> wait_for_code(const Scope& scope);

private:
    std::string host() const;
    HttpResponse answer(const ServerRequest& request);

    const std::string state_, locale_;
    std::atomic<std::uint16_t> port_ = 0;
    Guarded<std::optional<Result<std::string>>> code_;
    Signal came_back_;
    std::unique_ptr<LoopbackServer> server_;
};

}
