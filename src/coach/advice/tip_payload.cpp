#include "coach/advice/tip_payload.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "base/core/text.hpp"
#include "coach/guidance/guidance_card.hpp"

namespace tarnivel::coach {

namespace {

// The whole text, the object in the middle of prose, or the prose itself.
Json read_answer(std::string_view answer) {
    auto document = parse_json_in_prose(answer);
    return document ? *std::move(document) : Json::object({{"text", trim(answer)}});
}

}

bool status_bubble_text(const Json& payload) {
    auto filled = [&](const char* key) { return payload[key].is_text() && json_is_present(payload[key]); };
    auto says = [&](Keys keys, std::string_view expected) {
        for (std::string_view key : keys)
            if (auto text = payload[key].as_text()) return *text == expected;
        return false;
    };
    constexpr std::array texts{"text", "primaryTip", "primary_tip", "riskTip", "risk_tip"};
    return std::ranges::any_of(texts, filled) || payload["statusBubble"].is_object() ||
           payload["status_bubble"].is_object() || says({"bubbleVariant", "bubble_variant"}, "status_signal") ||
           says({"displayMode", "display_mode"}, "status_only");
}

std::optional<Json> build_realtime_tip_payload(std::string_view answer, std::string_view trigger,
                                               std::uint64_t now_ms) {
    const Json root = read_answer(answer);
    for (const Json* candidate : {&root, &root["tip"], &root["data"], &root["payload"]}) {
        if (!candidate->is_object()) continue;
        const Json* found = first_member(*candidate, {"liveDecision", "live_decision"});
        const Json decision = found ? *found : Json();
        const bool suppressed = !should_display_tip(*candidate);
        if (!suppressed && !status_bubble_text(*candidate)) continue;

        Json payload = *candidate;
        payload.set("trigger", decision["trigger"].as_text().value_or(trigger));
        payload.set("updatedAt", now_ms);
        if (suppressed) {
            payload.set("suppressed", true);
            payload.set("shouldDisplay", false);
            const Json* reason = decision.find("suppressed_reason");
            payload.set("suppressedReason", reason ? *reason : Json("no_actionable_decision"));
        }
        return payload;
    }
    return {};
}

}
