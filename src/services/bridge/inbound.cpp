#include "services/bridge/inbound.hpp"
#include <algorithm>
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::bridge {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ws_server::inbound"};

// Messages whose data goes on as it is: kept as runtime evidence, told to all clients, then to all windows. What is
// empty doesn't happen.
struct Relay {
    std::string_view type, evidence, broadcast, channel;
};
constexpr Relay relays[] = {
    {"SYNC_AI_RESULT", "", "SYNC_AI_RESULT", "ai-result"},
    {"OPENING_BRIEF_UPDATE", "opening_brief_update", "OPENING_BRIEF_UPDATE", "opening-brief-update"},
    {"RUNTIME_EVIDENCE_UPDATE", "RUNTIME_EVIDENCE_UPDATE", "RUNTIME_EVIDENCE_UPDATE", "runtime-evidence-update"},
    {"MINIMAP_RUNTIME_UPDATE", "MINIMAP_RUNTIME_UPDATE", "RUNTIME_EVIDENCE_UPDATE", "runtime-evidence-update"},
    {"JUNGLE_RUNTIME_EVIDENCE_UPDATE", "JUNGLE_RUNTIME_EVIDENCE_UPDATE", "RUNTIME_EVIDENCE_UPDATE",
     "runtime-evidence-update"},
    {"MAYHEM_OVERLAY_DATA", "", "MAYHEM_OVERLAY_DATA", "mayhem-overlay-data"},
    {"SELECT_ROLE_FOR_BP", "", "", "select-role-for-bp"},
    {"STREAM_START", "", "", "ai-stream-start"},
    {"STREAM_CHUNK", "", "", "ai-stream-chunk"},
    {"STREAM_END", "", "", "ai-stream-end"},
    {"PROXY_ANALYZE_REQUEST", "", "EXECUTE_ANALYZE", ""},
};

// The coach copies and searches what is kept as evidence again and again while a match runs.
constexpr std::size_t largest_report = 1 << 20;

Result<> relay(const ServiceContext& context, const Relay& how, const InboundMessage& message) {
    const Json& data = message.data;
    if (!how.evidence.empty()) {
        if (message.size > largest_report) return fail("too_large");
        ingest_runtime_evidence(context.bridge, data, how.evidence);
    }
    if (!how.broadcast.empty()) broadcast(context.bridge, {std::string(how.broadcast), data});
    if (!how.channel.empty()) emit_to_all(context.application, how.channel, data);
    return {};
}

// Clients keep each other up to date with types that this program doesn't know.
bool is_relayable(std::string_view type) {
    return type.starts_with("SYNC_") || type.starts_with("TRIGGER_") || type.starts_with("UPDATE_") ||
           type == "REQUEST_SYNC";
}

Result<InboundMessage> parse_message(std::string_view text) {
    Json json = TRY(parse_json(text));
    if (!json.is_object()) return fail("expected an object");
    const Json *type = std::as_const(json).find("type"), *token = std::as_const(json).find("token");
    if (type && !type->is_text()) return fail("type must be a string");
    if (token && !token->is_text() && !token->is_null()) return fail("token must be a string");

    InboundMessage message{.size = text.size()};
    if (type) message.type = trim(*type->as_text());
    if (token && token->is_text()) message.token = std::string(*token->as_text());
    if (json.contains("data")) message.data = std::move(json.member("data"));
    return message;
}

// Members in ascending order, as every record that is built as a map.
std::string reply_text(std::string_view type, Json data) {
    return Json::object({{"type", type}, {"data", std::move(data)}}).to_text();
}

}

InboundMessages::InboundMessages(const ServiceContext& context) : context_(context) {
    for (const Relay& how : relays)
        add(how.type, [context, &how](const InboundMessage& message, const InboundPeer&) {
            return relay(context, how, message);
        });
    add("REQ_LCU_PROFILE", [context](const InboundMessage&, const InboundPeer& peer) -> Result<> {
        Json summoner = current_summoner(context.bridge);
        peer.reply(reply_text("LCU_PROFILE_UPDATE", std::move(summoner)));
        return {};
    });
    add("FETCH_MAYHEM_OVERLAY", [context](const InboundMessage&, const InboundPeer& peer) -> Result<> {
        Json data = mayhem_overlay_data(context.bridge);
        peer.reply(reply_text("MAYHEM_OVERLAY_DATA", std::move(data)));
        return {};
    });
}

void InboundMessages::add(std::string_view type, Handler handler, Sender least) {
    if (!handlers_.emplace(type, Entry{std::move(handler), least}).second)
        panic(fmt::format("inbound message {} has two handlers", type));
}

void InboundMessages::handle_inbound_message(std::string_view text, const InboundPeer& peer) const {
    const auto message = parse_message(text);
    if (!message) return log::debug(target, "ignoring malformed inbound", {{"err", message.error().text()}});
    if (message->type.empty()) return;
    log::debug(target, "WS inbound", {{"kind", message->type}});
    act_on(*message, peer);
}

void InboundMessages::act_on(const InboundMessage& message, const InboundPeer& peer) const {
    const auto entry = handlers_.find(message.type);
    if (entry == handlers_.end() && is_relayable(message.type)) {
        broadcast_envelope(context_.bridge, message.type, message.data);
        emit_to_all(context_.application, "broadcast-sync",
                    Json::object({{"type", message.type}, {"data", message.data}}));
        return;
    }
    // Who may not send it mustn't learn that it exists.
    const bool is_handled = entry != handlers_.end() && peer.sender >= entry->second.least;
    if (!is_handled) return log::debug(target, "WS inbound (unhandled)", {{"kind", message.type}});
    if (auto done = entry->second.handler(message, peer); !done)
        log::warn(target, message.type + " handle failed", {{"err", done.error().text()}});
}

}
