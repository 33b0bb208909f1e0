/*
 * Hands out a lesson's paragraphs part by part for speaking, and later tests whether a part handed
 * out may still be spoken. A request is checked against the session, the card, the paragraph and
 * the signal before its text is split and a record is made. That record is also kept in the
 * delivery state, and both later tests compare against the kept copy, so a newer part takes the
 * place of the one before. Line-up paragraphs follow their own path: they depend on a pending
 * delivery for the game, not on the role's setting.
 */
#include "coach/advice/teaching_narration.hpp"
#include <algorithm>
#include <atomic>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/advice/teaching_paragraphs.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/speech/narration_words.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "mainline_narration_v1";

bool is_lineup(const Json& paragraph) { return paragraph["id"].as_text() == lineup_paragraph_id; }

// With reminders of its own, the lesson is theirs to tell.
bool is_told_by_reminders(const Json& queue, const Json& paragraph) {
    return queue["reminderDelivery"].as_bool() == true && !is_lineup(paragraph) &&
           paragraph["source"].as_text() != "admin_match_supplement";
}

// The setting is looked up for the role that is passed in, so a caller decides whether the
// moment's role or a record's role counts.
bool role_wants_lessons(const NarrationMoment& moment, std::string_view role) {
    return role_feature_enabled(moment.settings, match_role_named(role), "openingMainline");
}

bool is_same_card(const Json& a, const Json& b) { return a["cardId"] == b["cardId"] && a["revision"] == b["revision"]; }

bool is_loading(const Json& record) { return record["loading"].as_bool() == true; }

// Refers to the paragraph inside the teaching queue, so it must not outlive that queue.
// narration_record() relies on index being below parts.size().
struct Part {
    const Json& paragraph;
    std::uint64_t index = 0;
    std::vector<std::string> parts;
};

// Only a level paragraph marked speakBefore gets 50; everything else, line-ups included, gets 35.
std::uint64_t narration_priority(const Json& paragraph) {
    const bool is_pressing = paragraph["kind"].as_text() == "level" && paragraph["speakBefore"].as_bool() == true;
    return is_pressing ? 50 : 35;
}

Json narration_record(const TeachingState& teaching, const Part& part, const NarrationMoment& moment) {
    constexpr std::uint64_t ms_for_character = 250, ms_to_wait = 90'000;
    // Shared by all calls, so that two records made in the same millisecond still get different
    // ids.
    static std::atomic<std::uint64_t> next_number = 0;
    const std::string& text = part.parts[part.index];
    const bool is_last = part.index + 1 == part.parts.size();
    // The time grows with the text: 40 characters give 40 * 250 + 90,000 = 100,000 ms from now.
    const std::uint64_t until = moment.now_ms + ms_for_character * count_characters(text) + ms_to_wait;
    return Json::object(
        {{"schemaVersion", schema},
         {"nativeId", fmt::format("{}:{}", moment.now_ms, next_number++)},
         {"scope", moment.session_key},
         {"generation", moment.generation},
         {"cardId", teaching.signal_queue["cardId"]},
         {"revision", teaching.signal_queue["revision"]},
         {"paragraph", part.paragraph},
         {"loading", is_loading(teaching.last_signal)},
         {"partIndex", part.index},
         {"partCount", part.parts.size()},
         {"text", text},
         {"nextPartText", is_last ? Json() : Json(part.parts[part.index + 1])},
         {"voiceContext", Json::object({{"gameId", moment.game_id}, {"role", moment.role}})},
         {"speech", Json::object({{"priority", narration_priority(part.paragraph)},
                                  {"generatedAtMs", moment.now_ms},
                                  {"expiresAtMs", until},
                                  {"locale", settings::client_locale_from_settings(moment.settings)}})}});
}

// What both tests of a record ask. Only the newest one can hold.
bool is_current_record(const TeachingState& teaching, const LineupDelivery& delivery, const Json& record,
                       const NarrationMoment& moment) {
    // A record without a numeric expiry counts as expired, and one that expires exactly now does
    // too. The whole record must match the kept one, so changing a single field makes it fail.
    return record["schemaVersion"].as_text() == schema && record["scope"].as_text() == moment.session_key &&
           record["speech"]["expiresAtMs"].as_u64().value_or(0) > moment.now_ms && teaching.has_signal() &&
           json_values_equivalent(delivery.last_narration_record, record) &&
           record["generation"].as_u64() == moment.generation && is_same_card(record, teaching.signal_queue);
}

bool is_handed_lineup(const LineupDelivery& delivery, const Json& record) {
    // The game is read from the record itself; an id that isn't a number means that it doesn't
    // hold.
    const auto game_id = parse_i64(text_of(record["voiceContext"]["gameId"]));
    return game_id && lineup_pending_matches(delivery, *game_id, record["paragraph"]);
}

}

// A plain queue is one without voice texts, so its "text" is spoken instead; a line-up is read
// from "voiceText" in either case. The limit is counted in characters after trimming, and a text
// beyond it is refused whole, not cut.
Result<std::vector<std::string>> split_paragraph_narration(const Json& paragraph, bool is_plain_queue) {
    constexpr std::size_t longest = 8000;
    const bool is_read_text = is_plain_queue && !is_lineup(paragraph);
    const std::string_view text = trim(text_of(paragraph[is_read_text ? "text" : "voiceText"]));
    if (text.empty() || count_characters(text) > longest) return fail("narration_unavailable");
    return split_narration_words(text);
}

// Goes from the general to the particular: session and signal, then card and paragraph, then
// eligibility and settings, and last the part. Nothing in the delivery state is changed here until
// every check has passed, so a refusal leaves the last record in force.
Result<Json> narrate_part(const TeachingState& teaching, LineupDelivery& delivery, const Json& request,
                          const NarrationMoment& moment) {
    const auto outdated = [] { return fail("narration_source_changed"); };
    const auto unavailable = [] { return fail("narration_unavailable"); };
    const auto expired = [] { return fail("narration_expired"); };

    if (teaching.narration_session_key != moment.session_key) return outdated();
    if (!teaching.has_signal()) return unavailable();
    const Json& queue = teaching.signal_queue;
    if (!teaching.signal_is_fresh(moment.now_ms) || !is_same_card(request, queue)) return outdated();
    const Json& paragraphs = queue["paragraphs"];
    const Json& paragraph = record_by_id(paragraphs, request["paragraphId"]);
    if (paragraph.is_null()) return outdated();
    if (is_told_by_reminders(queue, paragraph)) return fail("narration_uses_reminder_engine");
    if (!paragraph_eligible(paragraph, paragraphs, teaching.last_signal)) return expired();

    // A missing or unreadable game id becomes 0 and is refused like any other id below 1.
    const std::int64_t game_id = parse_i64(moment.game_id).value_or(0);
    if (game_id < 1) return unavailable();
    if (is_lineup(paragraph)) {
        if (!lineup_pending_matches(delivery, game_id, paragraph)) return outdated();
    } else if (!role_wants_lessons(moment, moment.role)) {
        return fail("narration_disabled");
    }
    std::vector<std::string> parts = TRY(split_paragraph_narration(paragraph, queue_lacks_voice_text(paragraphs)));
    // A request without a part index means the first part.
    const Part part{paragraph, request["partIndex"].as_u64().value_or(0), std::move(parts)};
    if (is_lineup(paragraph) && !lineup_part_continues(delivery, game_id, part.index, request, paragraph))
        return expired();
    // Keeps the index within the parts before narration_record() reads from them. With three
    // parts, index 2 is the last and 3 is refused.
    if (part.index >= part.parts.size()) return expired();

    Json record = narration_record(teaching, part, moment);
    // Kept before it is returned, since narration_holds() accepts only a record equal to this one.
    delivery.last_narration_record = record;
    // Set with the first part alone, once nothing can refuse it any more.
    if (is_lineup(paragraph) && part.index == 0) delivery.lineup_spoken_game_id = game_id;
    return record;
}

// Asks again, with the signal as it is now, what narrate_part() asked when it made the record. A
// record from the loading screen fails here as soon as the signal is no longer loading, and the
// other way round.
bool narration_holds(const TeachingState& teaching, const LineupDelivery& delivery, const Json& record,
                     const NarrationMoment& moment) {
    const Json& paragraph = record["paragraph"];
    if (!is_current_record(teaching, delivery, record, moment) ||
        is_told_by_reminders(teaching.signal_queue, paragraph) ||
        is_loading(record) != is_loading(teaching.last_signal) || !teaching.signal_is_fresh(moment.now_ms))
        return false;
    // The role comes from the record, so it is the lesson's own role that must still want lessons,
    // even when the moment names another.
    const bool is_wanted = is_lineup(paragraph) ? is_handed_lineup(delivery, record)
                                                : role_wants_lessons(moment, text_of(record["voiceContext"]["role"]));
    const Json& paragraphs = teaching.signal_queue["paragraphs"];
    // The paragraph must still stand in the queue unchanged; the same id with another text isn't
    // enough.
    return is_wanted && std::ranges::any_of(paragraphs.items(), [&](const Json& each) {
               return json_values_equivalent(each, paragraph) &&
                      paragraph_eligible(each, paragraphs, teaching.last_signal) &&
                      split_paragraph_narration(each, queue_lacks_voice_text(paragraphs));
           });
}

// Leaves out the eligibility, the age of the signal and its loading state. Once the game runs,
// paragraph_eligible() refuses the line-up, and a narration begun before would otherwise be cut
// off in the middle.
bool loading_narration_holds(const TeachingState& teaching, const LineupDelivery& delivery, const Json& record,
                             const NarrationMoment& moment) {
    const Json& paragraph = record["paragraph"];
    return is_loading(record) && is_lineup(paragraph) && is_current_record(teaching, delivery, record, moment) &&
           is_handed_lineup(delivery, record) &&
           std::ranges::any_of(teaching.signal_queue["paragraphs"].items(),
                               [&](const Json& each) { return json_values_equivalent(each, paragraph); });
}

}
