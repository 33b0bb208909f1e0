/*
 * Builds the JSON cards for tips, statuses and the clearing of a status. Tips and statuses first
 * go through build_card for their common fields, then their own builder adds to the card or
 * replaces fields, so the order of the calls to set matters. A clear card is written in one piece
 * from a StatusClear. The key lists given to the lookups are in order of preference, and many
 * values are stored under a camelCase and a snake_case name.
 */
#include "coach/guidance/guidance_card.hpp"
#include "base/core/json_spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

namespace {

using Texts = std::initializer_list<std::pair<std::string_view, Keys>>;

// Sets each listed key even when the source has none of the names, so the card has the same keys
// whatever the document brought.
void set_texts(Json& card, const Json& from, Texts texts) {
    for (const auto& [key, sources] : texts) card.set(key, json_first_string(from, sources));
}

// What stands in for speech and tts when a status brings neither, and in each clear card.
Json silence() { return Json::object({{"enabled", false}}); }

// What tips and statuses have in common
Json build_card(const Json& from, std::uint64_t now_ms) {
    // The source ends up in the card twice: as one of three fixed words, and as it was given. A
    // document whose only source field is "source" with "postgame_ai" gets guidanceSource "ai" and
    // guidanceSourceRaw "postgame_ai".
    const std::string_view source = json_first_string(from, {"guidanceSource", "guidance_source", "source"});
    Json card = Json::object({
        {"locale", payload_locale(from)},
        {"guidanceSource", normalize_guidance_source(source)},
        {"mainlinePhase", first_present_key(from, {"mainlinePhase", "mainline_phase"})},
        {"shouldDisplay", present_or(from, {"shouldDisplay", "should_display"}, true)},
        {"updatedAt", now_ms},
        {"show", true},
    });
    set_texts(card, from,
              {{"title", {"title"}},
               {"primaryTip", {"primaryTip", "primary_tip", "text"}},
               {"riskTip", {"riskTip", "risk_tip"}},
               {"secondaryTip", {"secondaryTip", "secondary_tip"}},
               {"statusTone", {"statusTone", "status_tone"}},
               {"status_tone", {"statusTone", "status_tone"}},
               {"rankTier", {"rankTier", "rank_tier"}},
               {"priorityKey", {"priorityKey", "priority_key"}},
               {"triggerLabel", {"triggerLabel", "trigger_label"}},
               {"urgency", {"urgency"}},
               {"guidanceSourceRaw", {"guidanceSourceRaw", "guidance_source", "guidanceSource", "source"}},
               {"generationMode", {"generationMode", "generation_mode"}}});
    // Both spellings are filled by the same lookup, so they agree even if the document has only
    // one of them or has two that differ.
    for (const char* key : {"statusBubble", "status_bubble"})
        card.set(key, first_present_key(from, {"statusBubble", "status_bubble"}));
    copy_both_spellings(card, from, "gameTime", "game_time");
    copy_both_spellings(card, from, "runtimeAuthority", "runtime_authority");
    return card;
}

// The given variant and mode count only where the document has neither spelling. Tips pass null
// for both, as they have no usual display of their own.
void set_display(Json& card, const Json& from, const Json& variant, const Json& mode) {
    for (const char* key : {"bubbleVariant", "bubble_variant"})
        card.set(key, present_or(from, {"bubbleVariant", "bubble_variant"}, variant));
    for (const char* key : {"displayMode", "display_mode"})
        card.set(key, present_or(from, {"displayMode", "display_mode"}, mode));
}

// What only a tip has
void add_advice(Json& card, const Json& tip) {
    // Each key looks for its own spelling first, then for the other spelling, then for the other
    // field. With only voiceLine "b" all four become "b"; with coachVoice "a" as well, both coach
    // keys become "a" and both voice keys stay "b".
    set_texts(card, tip,
              {{"coachVoice", {"coachVoice", "coach_voice", "voiceLine", "voice_line"}},
               {"coach_voice", {"coach_voice", "coachVoice", "voiceLine", "voice_line"}},
               {"voiceLine", {"voiceLine", "voice_line", "coachVoice", "coach_voice"}},
               {"voice_line", {"voice_line", "voiceLine", "coachVoice", "coach_voice"}},
               {"aiUnavailableReason", {"aiUnavailableReason", "ai_unavailable_reason"}}});
    for (const auto& [camel, snake] :
         {std::pair("nodeBubble", "node_bubble"), std::pair("adcNodeBubble", "adc_node_bubble"),
          std::pair("strategyDecision", "strategy_decision"), std::pair("speech", "tts")})
        copy_both_spellings(card, tip, camel, snake);
    // These are read under either spelling but stored only under the camelCase one.
    for (const auto& [key, snake] :
         {std::pair("knowledgeSource", "knowledge_source"), std::pair("knowledgeRoute", "knowledge_route"),
          std::pair("liveTrigger", "live_trigger"), std::pair("liveDecision", "live_decision"),
          std::pair("adcRuntimeSignalAdapter", "adc_runtime_signal_adapter"), std::pair("coachNote", "coach_note"),
          std::pair("aiStatus", "ai_status"), std::pair("aiUsage", "ai_usage")})
        card.set(key, first_present_key(tip, {key, snake}));
    for (const char* key : {"voiceOpportunityKey", "reminderDecision", "supportDecisionPilot", "alternatives"})
        card.set(key, tip[key]);
}

// Only while it is still true
Json current_estimate(const Json& estimate, std::uint64_t now_ms) {
    // A missing expiry counts as 0 and so as over. With expiresAtMs 5000 the estimate is kept at
    // 4999 and is null at 5000.
    return estimate["expiresAtMs"].as_u64().value_or(0) > now_ms ? estimate : Json();
}

}

Json build_tip_card(const Json& tip, std::string_view trigger, std::uint64_t now_ms) {
    constexpr std::int64_t usual_priority = 8, high_priority = 4;
    constexpr int usual_duration_ms = 8000, long_duration_ms = 10'000, most_cards = 3;
    const std::int64_t priority = tip["priority"].as_i64().value_or(usual_priority);
    // The tip's own trigger must replace the caller's before the card is filled, because the
    // trigger field and the fallback priority key below both use it.
    if (json_is_present(tip["trigger"]) && tip["trigger"].is_text()) trigger = text_of(tip["trigger"]);

    Json card = build_card(tip, now_ms);
    set_display(card, tip, {}, {});
    add_advice(card, tip);
    card.set("trigger", trigger);
    card.set("priority", priority);
    card.set("maxCards", present_or(tip, {"maxCards", "max_cards"}, most_cards));
    // Without a duration of its own, a tip with a priority below 4 gets 8000 ms and one from 4 up
    // gets 10000 ms, so a tip without a priority, which counts as 8, gets 10000 ms.
    card.set("displayDurationMs", present_or(tip, {"displayDurationMs", "display_duration_ms"},
                                             priority < high_priority ? usual_duration_ms : long_duration_ms));
    // A tip without a key gets one from its trigger and text: trigger "wave" and text "Push mid"
    // give "wave:Push mid". The same advice for the same trigger thus has the same key each time.
    if (text_of(std::as_const(card)["priorityKey"]).empty())
        card.set("priorityKey",
                 fmt::format("{}:{}", trigger, text_of(first_present_key(tip, {"text", "primaryTip", "primary_tip"}))));
    // Comes after build_card on purpose of order: a locale named by the tip replaces the one that
    // was narrowed to "en-US" or "zh-CN" there. Both keys are left alone when the tip has null.
    for (const char* key : {"displayStartedAt", "locale"})
        if (!tip[key].is_null()) card.set(key, tip[key]);
    return card;
}

// Unlike a tip, a status has no computed duration: the field is copied as it is. It counts as
// priority 9 and one card unless it says otherwise.
Json build_status_card(const Json& status, std::uint64_t now_ms) {
    constexpr int usual_priority = 9;
    Json card = build_card(status, now_ms);
    set_display(card, status, "status_signal", "status_only");
    copy_both_spellings(card, status, "coachNote", "coach_note");
    card.set("trigger", json_first_string(status, {"trigger"}));
    card.set("priority", present_or(status, {"priority"}, usual_priority));
    card.set("maxCards", present_or(status, {"maxCards", "max_cards"}, 1));
    card.set("displayDurationMs", status["displayDurationMs"]);
    // speech and tts stand in for each other, each preferring its own name, and only a status with
    // neither is silent.
    card.set("speech", present_or(status, {"speech", "tts"}, silence()));
    card.set("tts", present_or(status, {"tts", "speech"}, silence()));
    return card;
}

Json build_status_clear_card(const StatusClear& clear, std::uint64_t now_ms) {
    constexpr std::string_view name = "状态灯", signal = "status_signal", source = "runtime_status_clear";
    // The priority key holds the role only if normalize_role knows it. Otherwise it is
    // "status_clear:" followed by the reason alone, so no unknown text gets into the key.
    const auto role = normalize_role(clear.role);
    return Json::object({
        {"title", name},
        {"primaryTip", ""},
        {"riskTip", ""},
        {"secondaryTip", ""},
        {"bubbleVariant", signal},
        {"bubble_variant", signal},
        {"displayMode", "status_only"},
        {"display_mode", "status_only"},
        {"statusTone", ""},
        {"status_tone", ""},
        {"trigger", signal},
        {"triggerLabel", name},
        {"guidanceSource", source},
        {"guidanceSourceRaw", source},
        {"generationMode", "local_runtime_status"},
        {"urgency", "quiet"},
        {"priority", 0},
        {"priorityKey",
         role ? fmt::format("status_clear:{}:{}", *role, clear.reason) : fmt::format("status_clear:{}", clear.reason)},
        {"displayDurationMs", 0},
        {"speech", silence()},
        {"tts", silence()},
        {"show", false},
        {"shouldDisplay", false},
        {"statusClearReason", clear.reason},
        {"status_clear_reason", clear.reason},
        {"gameTime", clear.game_time},
        {"game_time", clear.game_time},
        {"updatedAt", now_ms},
        {"statusVersion", clear.status_version},
        {"positionEstimate", current_estimate(clear.position_estimate, now_ms)},
    });
}

// Only an explicit word stops a tip: suppressed being true, or one of the two display flags being
// false. A missing flag or one that isn't a boolean reads as no value, which differs from both, so
// a tip that says nothing is shown.
bool should_display_tip(const Json& tip) {
    return tip["suppressed"].as_bool() != true &&
           first_present_key(tip, {"shouldDisplay", "should_display"}).as_bool() != false &&
           first_present_key(tip, {"liveDecision", "live_decision"})["should_display"].as_bool() != false;
}

// Only the exact text "en-US" selects English; a missing locale or another one, such as "en-GB",
// gives "zh-CN".
std::string_view payload_locale(const Json& payload) {
    return payload["locale"].as_text() == "en-US" ? "en-US" : "zh-CN";
}

// Case and outer spaces don't matter: " AI_Mainline " gives "ai". Empty and unknown texts give
// "rule". The results are literals, so the view stays valid after the local string is gone.
std::string_view normalize_guidance_source(std::string_view text) {
    const std::string source = ascii_lower(trim(text));
    if (source == "ai_strategy") return "ai_strategy";
    return one_of(source, {"ai", "ai_mainline", "postgame_ai"}) ? "ai" : "rule";
}

}
