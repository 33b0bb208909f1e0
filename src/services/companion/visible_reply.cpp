#include "services/companion/visible_reply.hpp"
#include <fmt/ranges.h>
#include "services/companion/patch_fields.hpp"
#include "services/companion/session_state.hpp"

namespace tarnivel::companion {

namespace {

// The first of the keys that holds a text decides. Its words are separated by single spaces.
std::string clean(const Json& value, Keys keys, std::size_t longest) {
    const std::string text = fmt::format("{}", fmt::join(split_white_space(json_first_string(value, keys)), " "));
    return std::string(first_characters(text, longest));
}

std::string or_else(std::string text, std::string_view otherwise) {
    return text.empty() ? std::string(otherwise) : text;
}

bool is_canonical_uuid(std::string_view text) {
    if (text.size() != 36) return false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool is_dash = i == 8 || i == 13 || i == 18 || i == 23;
        if (is_dash ? text[i] != '-'
                    : std::string_view("0123456789abcdefABCDEF").find(text[i]) == std::string_view::npos)
            return false;
    }
    return true;
}

bool is_started_by_user(const Json& content, std::string_view route) {
    if (route != "persona_trigger") return route == "text_turn";
    const Json& event = first_present_key(content, {"runtimeEvent", "runtime_event"});
    return clean(event, {"event"}, 80) == "owned_persona_invocation" ||
           clean(event, {"source"}, 80) == "user_persona_command";
}

// The service tells so when it has looked at a picture of the screen. The picture itself never comes back.
Json visual_receipt(const Json& reply) {
    constexpr std::string_view schema = "tarnivel_companion_visual_reply_receipt_v1";
    const Json& receipt = first_present_key(reply, {"visualReceipt", "visual_receipt"});
    const std::string owner = clean(receipt, {"owner"}, 96), surface = clean(receipt, {"surface"}, 48);
    if (first_present_key(receipt, {"contentIncluded", "content_included"}).as_bool() != false ||
        clean(receipt, {"schemaVersion", "schema_version"}, 96) != schema ||
        owner.substr(0, owner.find('.')) != "companion_visual_reply_receipt" || receipt["used"].as_bool() != true ||
        !one_of(surface, {"main_screen", "second_window"}))
        return {};
    return Json::object({{"schemaVersion", schema}, {"used", true}, {"surface", surface}});
}

}

std::optional<VisibleReply> build_visible_reply(const Json& document, const SessionState& session) {
    const ReplyDownlink downlink(document);
    const Json &item = downlink.item, &reply = downlink.reply, &content = item["content"];
    if (reply["visible"].as_bool() != true || !session.reply_active || !session.reply.is_being_given()) return {};
    std::string text = clean(reply, {"text"}, 1200);
    if (text.empty() || downlink.turn_id.empty() || downlink.turn_id != session.reply.turn_id) return {};

    const Json& conversation = read_patch_object(item, {"conversation"});
    const Keys conversation_id = {"conversationId", "conversation_id"};
    const auto generation =
        first_of({{conversation, {"generation", "conversationGeneration", "conversation_generation"}},
                  {item, {"conversationGeneration", "conversation_generation"}}},
                 read_patch_u64);
    const Json& task =
        first_present_key(first_present_key(content, {"replyPlan", "reply_plan"}), {"taskAct", "task_act"});
    const std::string route = clean(content, {"sourceRoute", "source_route"}, 48);
    Json shown = Json::object(
        {{"schemaVersion", "tarnivel_companion_session_visible_reply_v1"},
         {"itemId", downlink.turn_id},
         {"sourceItemId", clean(item, {"sourceItemId", "source_item_id"}, 120)},
         {"semanticFrameHash", clean(task, {"semanticFrameHash", "semantic_frame_hash"}, 64)},
         {"sessionId", or_else(clean(item, {"sessionId", "session_id"}, 120), session.id)},
         {"personaSlot", or_else(clean(item, {"personaSlot", "persona_slot"}, 48), session.persona)},
         {"text", std::move(text)},
         {"speechAct", clean(reply, {"speechAct", "speech_act"}, 80)},
         {"factClaim", first_present_key(reply, {"factClaim", "fact_claim"}).as_bool().value_or(false)},
         {"conversationId", or_else(clean(conversation, conversation_id, 120), clean(item, conversation_id, 120))},
         {"conversationGeneration", generation.value_or(0)},
         {"sourceRoute", route},
         {"userInitiated", is_started_by_user(content, route)},
         {"appliedAtMs", session.reply.last_change.at_ms}});
    const Json& trace = content["latency_trace"]["traceId"];
    if (is_canonical_uuid(text_of(trace))) shown.set("latencyTraceId", trace);
    if (Json receipt = visual_receipt(reply); !receipt.is_null()) shown.set("visualReceipt", std::move(receipt));
    return VisibleReply{std::string(downlink.turn_id), std::move(shown)};
}

Json VisibleReply::shown_by(std::string_view surface) const {
    Json shown = document;
    shown.set("presentationSurface", surface);
    return shown;
}

bool PendingReply::Held::is(std::string_view item_id) const { return reply && reply->item_id == trim(item_id); }

void PendingReply::set(VisibleReply reply) { *held_.lock() = {.reply = std::move(reply)}; }
bool PendingReply::exists() const { return held_.lock()->reply.has_value(); }
bool PendingReply::is(std::string_view item_id) const { return held_.lock()->is(item_id); }

std::optional<VisibleReply> PendingReply::to_display() const {
    const auto held = held_.lock();
    return held->acknowledged ? std::nullopt : held->reply;
}

bool PendingReply::acknowledge(std::string_view item_id) {
    const auto held = held_.lock();
    if (!held->is(item_id)) return false;
    held->acknowledged = true;
    return true;
}

bool PendingReply::clear(std::string_view item_id) {
    const auto held = held_.lock();
    if (!trim(item_id).empty() && !held->is(item_id)) return false;
    return std::exchange(*held, {}).reply.has_value();
}

}
