/*
 * Connects to a WebSocket server on this machine and reads its messages as JSON. All reading goes
 * through read(), which turns a failed read or a text that isn't JSON into an exception. The
 * methods differ in what they pass over and in how long one time limit lasts.
 */
#include "support/net/socket_listener.hpp"
#include <set>
#include <stdexcept>
#include "support/patience.hpp"

namespace tarnivel::test {

// Unwraps a result or throws with its error. For Result<void> there is nothing to return, hence
// the `if constexpr`.
template <class T>
static T require(Result<T> result, std::string_view what) {
    if (!result) throw std::runtime_error(fmt::format("{}: {}", what, result.error().text()));
    if constexpr (!std::is_void_v<T>) return *std::move(result);
}

static Scope patiently() { return Scope().within(patience); }

// Connects at once, so the server has to be listening already.
SocketListener::SocketListener(std::uint16_t port, std::string_view target, HttpHeaders headers)
    : socket_(require(WebSocketClient::connect(patiently(), {.url = fmt::format("ws://127.0.0.1:{}{}", port, target),
                                                             .headers = std::move(headers)}),
                      "connection to the local WebSocket server")) {}

Json SocketListener::next() { return read(patiently()); }

Json SocketListener::read(const Scope& limit) {
    return require(parse_json(require(socket_->read(limit), "message")), "message");
}

Json SocketListener::next(std::string_view type, const std::function<bool(const Json&)>& is_wanted) {
    // One limit for the whole search. A steady stream of other messages can't prolong it.
    const Scope limit = patiently();
    std::set<std::string> passed_over;
    try {
        for (;;) {
            Json message = read(limit);
            if (message["type"].as_text() == type && (!is_wanted || is_wanted(std::as_const(message)["data"])))
                return std::move(message.member("data"));
            // A set, so the error names each type once, however often it came. A message without a
            // type shows as "?".
            passed_over.emplace(message["type"].as_text().value_or("?"));
        }
    } catch (const std::exception& error) {
        throw std::runtime_error(fmt::format("no {}, only {}: {}", type, fmt::join(passed_over, " "), error.what()));
    }
}

// Asks for the profile and collects until the update comes. With A and B under way it returns
// those two; the update itself is left out.
std::vector<Json> SocketListener::until_now() {
    const Scope limit = patiently();
    std::vector<Json> found;
    send("REQ_LCU_PROFILE", {});  // its answer comes behind them
    for (Json message = read(limit); message["type"].as_text() != "LCU_PROFILE_UPDATE"; message = read(limit))
        found.push_back(std::move(message));
    return found;
}

void SocketListener::send(std::string_view text) { require(socket_->write(patiently(), std::string(text)), "message"); }
void SocketListener::send(std::string_view type, const Json& data) {
    send(Json::object({{"type", type}, {"data", data}}).to_text());
}

}
