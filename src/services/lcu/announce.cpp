#include "services/lcu/announce.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::lcu {

void emit(ClientLink& link, std::string_view channel, Json payload) {
    bridge::emit_to_all(link.application, channel, std::move(payload));
}

void emit_champ_select_session(ClientLink& link, const Json& session) {
    emit(link, "champ-select-session", session);
    emit(link, "champ-select", session);
}

void publish_lcu_update(ClientLink& link) {
    std::lock_guard in_order(link.publishing);
    Json payload = bridge::lcu_update_payload(link.bridge);
    if (!payload.is_object() || payload.empty()) return;
    emit(link, "lcu-update", payload);
    bridge::broadcast_envelope(link.bridge, "LCU_UPDATE", std::move(payload));
}

}
