/*
 * Turns one reading of the augment offer into an evidence record with facts, or into a record that
 * says why there are none. The cards are first reduced to matches with distinct slots, then the
 * panel is judged with the number of those matches, and facts are written when the verdict is
 * ready. The verdict also decides whether the panel's own status and count are repeated in the
 * record. Nothing is kept between calls: the caller hands in the panel and the present time, and
 * the source health is derived from the same record.
 */
#include "services/companion/mayhem_evidence.hpp"
#include <algorithm>
#include <array>
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/companion/patch_fields.hpp"
#include "services/companion/visual_evidence.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view ocr_source = "mayhem_ocr", augments_serve = "status_or_explanation_only";
// Slots run from 0 to 2. The same number bounds the index into the array of taken slots and the
// recognized count of a ready panel.
constexpr std::uint64_t offered_augments = 3;

// A missing or unreadable number becomes 3 through value_or and falls out together with slots that
// are too high, so the dereference further down has a value.
std::optional<std::uint64_t> offered_slot(const Json& card) {
    const Json* const said = first_member(card, {"slotIndex", "offeredIndex"});
    const auto slot = said ? said->as_u64() : std::nullopt;
    if (slot.value_or(offered_augments) >= offered_augments) return {};
    // A readable offeredIndex has to agree: slotIndex 1 with offeredIndex 2 gives no slot, while
    // slotIndex 1 alone gives 1.
    return card["offeredIndex"].as_u64().value_or(*slot) == *slot ? slot : std::nullopt;
}

// An unreadable id or confidence becomes 0, which the test below refuses: ids start at 1, and
// confidence runs from 0.4 to 1 with both ends included.
std::optional<MatchedAugment> read_augment(const Json& card, std::uint64_t slot) {
    constexpr double least_confidence = 0.4;
    const std::string_view key = trim(text_of(card["matchedKey"])), name = trim(text_of(card["matchedName"]));
    const std::int64_t id = card["matchedId"].as_i64().value_or(0);
    const double confidence = card["confidence"].as_f64().value_or(0);
    if (id < 1 || !is_plain_key(key, 80) || name.empty() || count_characters(name) > 80 ||
        has_control_character(name) || confidence < least_confidence || confidence > 1)
        return {};
    return MatchedAugment{slot, id, std::string(key), std::string(name), confidence};
}

// Whether the cards of a panel can be relied on
struct Verdict {
    std::string_view status = "unavailable", reason;
    bool is_running = true;       // whoever reads the cards
    bool is_of_its_time = false;  // only then does the panel say anything about the screen
};

// The first reason that applies wins. Until the time of the panel has been accepted,
// is_of_its_time stays false and the record repeats neither its status nor its count.
Verdict judge_panel(const Json& panel, std::size_t matched, std::uint64_t now_ms) {
    constexpr std::uint64_t lasts_ms = 1500;
    if (!panel.is_object()) return {.reason = "ocr_state_unavailable", .is_running = false};
    if (panel["schemaVersion"].as_text() != "mayhem_ocr_detections_v2")
        return {.reason = "source_schema_mismatch", .is_running = false};
    const auto updated_ms = panel["updatedAt"].as_u64();
    if (!updated_ms) return {.reason = "source_time_missing"};
    // Has to come before the age test: the times are unsigned, so a later updatedAt would wrap to
    // a huge age and be reported as stale.
    if (*updated_ms > now_ms) return {.reason = "source_time_in_future"};

    const std::string_view shown = trim(text_of(panel["panelStatus"]));
    if (shown == "hidden") return {.reason = "panel_hidden", .is_of_its_time = true};
    if (shown != "visible") return {.reason = "panel_status_invalid", .is_of_its_time = true};
    // With updatedAt 10000 the panel still counts at 11500 and is stale at 11501. Its status and
    // count still reach the record, but no facts do.
    if (now_ms - *updated_ms > lasts_ms) return {.reason = "source_observation_stale", .is_of_its_time = true};
    const std::uint64_t recognized = panel["recognizedCount"].as_u64().value_or(0);
    // Ready means 2 <= matched <= recognized <= 3. Two matches of three recognized cards pass; a
    // missing recognizedCount is taken as 0 and degrades the panel.
    if (matched < 2 || matched > recognized || recognized > offered_augments)
        return {.status = "degraded", .reason = "insufficient_catalog_matches", .is_of_its_time = true};
    return {.status = "ready", .is_of_its_time = true};
}

Json augment_fact(const MatchedAugment& augment, const std::string& evidence_id) {
    return Json::object({{"factId", fmt::format("{}:augment_choice:{}", evidence_id, augment.slot)},
                         {"kind", "augment_choice"},
                         {"source", ocr_source},
                         {"scope", Json::object({{"mode", "aram_mayhem"},
                                                 {"panel", "augment_choice"},
                                                 {"slotIndex", augment.slot},
                                                 {"offeredIndex", augment.slot}})},
                         {"confidence", augment.confidence},
                         {"reliability", "soft"},
                         {"value", Json::object({{"augmentId", augment.id},
                                                 {"augmentKey", augment.key},
                                                 {"augmentName", augment.name},
                                                 {"matchState", "matched"}})},
                         {"decisionUse", augments_serve},
                         {"taskProgressEligible", false}});
}

}

std::vector<MatchedAugment> parse_matched_augment_slots(const Json& slots) {
    constexpr std::size_t most_cards = 12;
    std::array<bool, offered_augments> taken{};
    std::vector<MatchedAugment> augments;
    // The limit applies before cards are filtered, so a matched card in thirteenth place isn't
    // read even if the twelve before it were unmatched.
    for (const Json& card : slots.items().first(std::min(slots.items().size(), most_cards))) {
        const auto slot = card["matchState"].as_text() == "matched" ? offered_slot(card) : std::nullopt;
        // The slot is claimed before the details of the card are checked. If read_augment then
        // refuses the first matched card for slot 1, a later card for slot 1 is still skipped.
        if (!slot || std::exchange(taken[*slot], true)) continue;
        if (auto augment = read_augment(card, *slot)) augments.push_back(*std::move(augment));
    }
    std::ranges::sort(augments, {}, &MatchedAugment::slot);
    return augments;
}

Json mayhem_ocr_visual_evidence(const Json& panel, std::uint64_t now_ms) {
    const auto augments = parse_matched_augment_slots(panel["slots"]);
    // Counts distinct slots, not cards: two matched cards that both name slot 0 are one match and
    // can't make the panel ready.
    const Verdict verdict = judge_panel(panel, augments.size(), now_ms);
    const bool is_ready = verdict.status == "ready";
    const auto updated_ms = panel["updatedAt"].as_u64();
    // An updatedAt of 5000 with a ready verdict gives "mayhem_ocr:5000:ready". As the status is
    // part of the id, the same frame gets another id once it is stale.
    const std::string frame = updated_ms ? fmt::to_string(*updated_ms) : "unknown",
                      id = fmt::format("{}:{}:{}", ocr_source, frame, verdict.status);
    const std::string_view shown = verdict.is_of_its_time ? trim(text_of(panel["panelStatus"])) : "unavailable";
    Json facts = Json::array();
    if (is_ready)
        for (const MatchedAugment& augment : augments) facts.push(augment_fact(augment, id));
    // Braced members are evaluated in their order, so both sizes are read before facts is moved
    // out; they have to stay above it. They count facts, hence a degraded panel with one matched
    // card reports 0.
    return Json::object(
        {{"schemaVersion", "tarnivel_visual_evidence_v1"},
         {"evidenceId", id},
         {"source", ocr_source},
         {"sourceStatus", shown},
         {"sourceFrameId", "mayhem-ocr-" + frame},
         {"observedAtMs", updated_ms},
         {"generatedAtMs", now_ms},
         {"ageMs", updated_ms ? Json(ms_since(*updated_ms, now_ms)) : Json()},
         {"panelStatus", shown},
         {"recognizedCount", verdict.is_of_its_time ? panel["recognizedCount"].as_u64().value_or(0) : 0},
         {"matchedCount", facts.size()},
         {"availability", Json::object({{"status", verdict.status},
                                        {"reason", is_ready ? Json() : Json(verdict.reason)},
                                        {"sourceAvailable", verdict.is_running},
                                        {"qualityAccepted", is_ready},
                                        {"usable", is_ready}})},
         {"factCount", facts.size()},
         {"facts", std::move(facts)},
         {"policy", Json::object({{"decisionUse", augments_serve},
                                  {"taskProgressEligible", false},
                                  {"rawPromptAllowed", false},
                                  {"rawMediaStored", false}})}});
}

Json mayhem_ocr_source_health(const Json& panel, std::uint64_t now_ms) {
    return source_health_from_visual_evidence(mayhem_ocr_visual_evidence(panel, now_ms), now_ms);
}

}
