#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// What local WebSocket clients tell the program. Nothing here answers with an error: bad input is logged and dropped.
namespace tarnivel::bridge {

struct InboundMessage {
    std::string type;  // trimmed
    Json data;
    std::optional<std::string> token;
    std::size_t size = 0;  // of its whole text
};

// Who a client is, the least trusted first.
enum class Sender {
    visitor,   // somebody's web page that the player lets follow the game
    program,   // names no origin; or a page of our own without its key
    own_page,  // knows this run's secret
};

// The client that a message came from.
struct InboundPeer {
    Sender sender = Sender::visitor;
    std::function<void(std::string text)> reply;
};

class InboundMessages {
public:
    // An error is logged with the message's type; nobody else hears of it.
    using Handler = std::function<Result<>(const InboundMessage&, const InboundPeer&)>;

    explicit InboundMessages(const ServiceContext& context);

    // For owners above the bridge. All are added before the server starts; a type with two handlers is a defect. Who is
    // trusted less than `least` is ignored.
    void add(std::string_view type, Handler handler, Sender least = Sender::visitor);

    // Messages of one client come one after the other, those of different clients at the same time.
    void handle_inbound_message(std::string_view text, const InboundPeer& peer) const;

private:
    struct Entry {
        Handler handler;
        Sender least;
    };
    void act_on(const InboundMessage& message, const InboundPeer& peer) const;

    ServiceContext context_;
    std::map<std::string, Entry, std::less<>> handlers_;
};

}
