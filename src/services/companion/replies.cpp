#include "services/companion/replies.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"

namespace tarnivel::companion {

std::optional<VisibleReply> store_apply_reply_downlink(RuntimeStore& store, const Json& document) {
    return store.change([&](RuntimeRecord& record, std::uint64_t now_ms) -> std::optional<VisibleReply> {
        SessionState& session = record.session;
        const SessionPhase before = session.phase;
        if (!session.apply_reply(document, now_ms)) return {};
        if (record.rails.is_blocked() && session.suppress_reply({record.rails.reason(), now_ms}))
            session.phase = before;
        return build_visible_reply(document, session);
    });
}

bool store_interrupt_reply(RuntimeStore& store, std::string_view reply_id, std::string_view reason) {
    return store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        const bool ended = record.session.interrupt_reply(reply_id, {reason, now_ms});
        if (ended) record.activity.note_output_end({reason, now_ms});
        return ended;
    });
}

void store_reply_playback_drained(RuntimeStore& store, std::string_view reply_id, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        if (record.session.finish_reply_playback(reply_id, {reason, now_ms}))
            record.activity.note_output_end({reason, now_ms});
    });
}

ReplyState::PersonaEnd store_persona_session_ended(RuntimeStore& store, std::string_view persona_session,
                                                   std::string_view reply_id, std::string_view reason) {
    return store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        return record.session.end_persona_session(persona_session, reply_id, {reason, now_ms});
    });
}

bool interrupt_reply_playback(Application& application, RuntimeStore& store, std::string_view reply_id,
                              const Interruption& interruption) {
    const std::string_view id = trim(reply_id);
    const auto [is_last, is_active] = store.read([&](const RuntimeRecord& record) {
        return std::pair(!id.empty() && record.session.reply.turn_id == id, record.session.reply_active);
    });
    // It may be silent already, while its page doesn't know that yet.
    if (!is_last || (is_active && !store_interrupt_reply(store, id, interruption.reason))) return false;
    bridge::emit_if_open(application, "companion-reply", "tarnivel-companion-reply-playback-interrupt",
                         Json::object({{"schemaVersion", "tarnivel_companion_reply_playback_interrupt_v1"},
                                       {"itemId", id},
                                       {"turn", interruption.turn},
                                       {"reason", interruption.reason}}));
    return true;
}

}
