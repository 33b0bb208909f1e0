#include "commands/companion/reply_commands.hpp"
#include "base/core/text.hpp"
#include "services/companion/companion_panels.hpp"
#include "services/companion/replies.hpp"

namespace tarnivel::commands {

namespace {

using companion::RuntimeStore;

Json apply_downlink(RuntimeStore& store, const CommandCall& call) {
    const auto reply = companion::store_apply_reply_downlink(store, call["payload"]);
    std::string_view surface;
    if (reply) surface = call.application.managed().get<companion::CompanionPanels>().reply.present(*reply);
    Json snapshot = store.to_json();
    if (reply) snapshot.set("visibleReplyPresentationSurface", surface);
    return snapshot;
}

Json interrupt_playback(RuntimeStore& store, const CommandCall& call) {
    const std::string_view item = first_characters(trim(call.text("itemId")), 120);
    const std::string_view reason =
        first_characters(companion::trim_or(call.text("reason"), "user_text_turn_started"), 80);
    const bool interrupted =
        companion::interrupt_reply_playback(call.application, store, item, {.turn = "", .reason = reason});
    return Json::object({{"schemaVersion", "tarnivel_companion_reply_playback_interrupt_apply_v1"},
                         {"interrupted", interrupted},
                         {"itemId", item},
                         {"snapshot", store.to_json()}});
}

Json end_persona_session(RuntimeStore& store, const CommandCall& call) {
    using enum companion::ReplyState::PersonaEnd;
    const std::string_view session = trim(call.text("personaSessionId")), item = trim(call.text("itemId"));
    const auto outcome = companion::store_persona_session_ended(store, session, item, call.text("reason"));
    return Json::object({{"schemaVersion", "tarnivel_companion_persona_session_end_apply_v1"},
                         {"matched", outcome == applied || outcome == already_applied},
                         {"applied", outcome == applied},
                         {"alreadyApplied", outcome == already_applied},
                         {"status", to_text(outcome)},
                         {"personaSessionId", session},
                         {"sourceReplyItemId", item},
                         {"snapshot", store.to_json()}});
}

}

void add_reply_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    registry.add("companion_session_apply_reply_downlink",
                 [&store](CommandCall& call) { return apply_downlink(store, call); });
    registry.add("companion_session_interrupt_reply", [&store](CommandCall& call) {
        companion::store_interrupt_reply(store, call.text("itemId"), call.text("reason"));
        return store.to_json();
    });
    registry.add("companion_session_interrupt_reply_playback",
                 [&store](CommandCall& call) { return interrupt_playback(store, call); });
    registry.add("companion_session_mark_reply_playback_drained", [&store](CommandCall& call) {
        companion::store_reply_playback_drained(store, call.text("itemId"), call.text("reason"));
        return store.to_json();
    });
    registry.add("companion_session_mark_persona_session_ended",
                 [&store](CommandCall& call) { return end_persona_session(store, call); });
    registry.add("companion_session_claim_visible_reply", [&store](CommandCall&) {
        const auto reply = store.pending_reply().to_display();
        return reply ? reply->shown_by("reply_panel") : Json();
    });
    registry.add("companion_session_ack_visible_reply", [&store](CommandCall& call) {
        const std::string_view item = call.text("itemId");
        return Json::object(
            {{"success", true}, {"acknowledged", store.pending_reply().acknowledge(item)}, {"itemId", item}});
    });
}

}
