/*
 * Puts the line-up overview at the head of a teaching queue and judges whether a part of it may be
 * spoken. The paragraph made here bears a fixed id, kind and voiceOnly mark, and the two checks
 * below hold a paragraph that comes back against those marks and against what LineupDelivery has
 * noted. The checks only read the delivery: their caller must have noted what was handed out and
 * what was told last.
 */
#include "coach/advice/lineup_overview.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/advice/teaching_paragraphs.hpp"

namespace tarnivel::coach {

namespace {

Json overview_paragraph(std::string_view text) {
    constexpr const char* stage = "阵容打法";
    return Json::object({{"id", lineup_paragraph_id},
                         {"kind", "overview"},
                         {"stage", stage},
                         {"stageDisplay", Json::object({{"zh", stage}, {"en", "Team strategy"}})},
                         {"text", text},
                         {"voiceText", text},
                         {"voiceOnly", true}});
}

}

// Blank text gives the queue back as it came, and so does a queue whose "paragraphs" is no array.
// A null queue becomes a card of its own, with a revision cut from the hash of the text: the same
// text gives the same 12 digits again.
Json add_lineup_overview_paragraph(Json teaching_queue, std::string_view text) {
    constexpr std::size_t revision_digits = 12;
    if (trim(text).empty()) return teaching_queue;
    if (teaching_queue.is_null())
        return Json::object({{"cardId", lineup_paragraph_id},
                             {"revision", sha256_hex(text).substr(0, revision_digits)},
                             {"paragraphs", Json::array({overview_paragraph(text)})}});
    if (!std::as_const(teaching_queue)["paragraphs"].is_array()) return teaching_queue;
    Json::Items paragraphs = teaching_queue.member("paragraphs").take_items();
    // An overview put in earlier goes first, so a second call replaces it and the lesson never
    // holds two. The lesson keeps its own cardId and revision.
    std::erase_if(paragraphs, [](const Json& paragraph) { return paragraph["id"].as_text() == lineup_paragraph_id; });
    paragraphs.insert(paragraphs.begin(), overview_paragraph(text));
    teaching_queue.set("paragraphs", std::move(paragraphs));
    return teaching_queue;
}

// Both text and voiceText must equal the pending text, as overview_paragraph() fills them from one
// string. An empty pending text matches nothing.
bool lineup_pending_matches(const LineupDelivery& delivery, std::int64_t game_id, const Json& paragraph) {
    const auto& pending = delivery.pending_lineup;
    return pending && pending->game_id == game_id && !pending->text.empty() &&
           paragraph["id"].as_text() == lineup_paragraph_id && paragraph["kind"].as_text() == "overview" &&
           paragraph["voiceOnly"].as_bool() == true && paragraph["text"].as_text() == pending->text &&
           paragraph["voiceText"].as_text() == pending->text;
}

bool lineup_part_continues(const LineupDelivery& delivery, std::int64_t game_id, std::uint64_t part_index,
                           const Json& request, const Json& paragraph) {
    // Also the way in when no match has been noted yet, since an empty optional differs from any
    // id: the telling can begin at part 0 only.
    if (delivery.lineup_spoken_game_id != game_id) return part_index == 0;
    const Json& last = delivery.last_narration_record;
    const auto last_index = last["partIndex"].as_u64();
    // After part 3 the page may have 3 again or go on to 4, but not 2 or 5. It must also name the
    // nativeId of the last record, and an empty one doesn't count even if both sides agree on it.
    return last_index && (part_index == *last_index || part_index == *last_index + 1) &&
           last["paragraph"] == paragraph && request["cardId"] == last["cardId"] &&
           request["revision"] == last["revision"] && !text_of(last["nativeId"]).empty() &&
           request["resumeNativeId"] == last["nativeId"];
}

}
