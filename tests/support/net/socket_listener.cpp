#include "support/net/socket_listener.hpp"
#include <stdexcept>
#include "support/patience.hpp"

namespace tarnivel::test {

template <class T>
static T require(Result<T> result, std::string_view what) {
    if (!result) throw std::runtime_error(fmt::format("{}: {}", what, result.error().text()));
    if constexpr (!std::is_void_v<T>) return *std::move(result);
}

static Scope patiently() { return Scope().within(patience); }

SocketListener::SocketListener(std::uint16_t port, std::string_view target, HttpHeaders headers)
    : socket_(require(WebSocketClient::connect(patiently(), {.url = fmt::format("ws://127.0.0.1:{}{}", port, target),
                                                             .headers = std::move(headers)}),
                      "connection to the local WebSocket server")) {}

Json SocketListener::next() { return require(parse_json(require(socket_->read(patiently()), "message")), "message"); }

Json SocketListener::next(std::string_view type) {
    std::string passed_over;
    try {
        for (;;) {
            Json message = next();
            if (message["type"].as_text() == type) return std::move(message.member("data"));
            passed_over.append(" ").append(message["type"].as_text().value_or("?"));
        }
    } catch (const std::exception& error) {
        throw std::runtime_error(fmt::format("no {}, only{}: {}", type, passed_over, error.what()));
    }
}

void SocketListener::send(std::string_view text) { require(socket_->write(patiently(), std::string(text)), "message"); }
void SocketListener::send(std::string_view type, const Json& data) {
    send(Json::object({{"type", type}, {"data", data}}).to_text());
}

}
