/*
 * Checks what a page reports about the coach's teaching and adds it to the match's archive in
 * memory; saving is left to the caller. append_teaching_event chooses the handler by the report's
 * "event". Paragraph events take their text from the stored queue, not from the report. A pause is
 * kept twice: as separate start and end entries in "events", and as one record in "pauses" that
 * begin_pause opens and end_pause completes. For both kinds an eventId that is already known is
 * the sign of a repeated report, which succeeds without adding anything.
 */
#include "coach/speech/teaching_events.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/speech/narration_receipts.hpp"
#include "coach/speech/teaching_fields.hpp"

namespace tarnivel::coach {

namespace {

// Paragraph and pause events share one array, so both count towards this.
constexpr std::size_t most_events = 2048;

bool is_id(const Json& value, std::size_t longest) {
    return !text_of(value).empty() && text_of(value).size() <= longest;
}

bool knows_event(const Json& archive, const Json& report) {
    return std::ranges::any_of(archive["events"].items(),
                               [&](const Json& known) { return known["eventId"] == report["eventId"]; });
}

Result<> append_paragraph_event(Json& archive, const Json& report) {
    constexpr std::size_t longest_id = 120, longest_detail = 240;
    const Json &id = report["eventId"], &events = std::as_const(archive)["events"];
    const bool loads = is_of_loading_screen(report);
    // A report from the loading screen has no time to check. Any other needs one from 0 up to, but
    // not including, 14,400 seconds.
    if (!loads && !reported_game_time(report["gameTime"])) return fail("teaching_time_invalid");
    // The paragraph must be in the queue stored last; its text and source are copied from there.
    const Json& paragraph = record_by_id(std::as_const(archive)["queue"]["paragraphs"], report["paragraphId"]);
    if (!report["paragraphId"].is_text() || paragraph.is_null()) return fail("teaching_paragraph_invalid");
    if (!events.is_array()) return fail("teaching_events_invalid");
    if (events.size() >= most_events) return fail("teaching_events_full");
    if (!id.is_text() || text_of(id).size() > longest_id) return fail("teaching_event_id_invalid");
    if (knows_event(archive, report)) return {};

    // The text is copied, so the timeline still shows it after another queue has taken the place
    // of this one. A paragraph without a source counts as "reviewed_lane", and the page's detail
    // is cut to 240 characters.
    Json event = Json::object({{"eventId", id},
                               {"event", report["event"]},
                               {"gameTime", report["gameTime"]},
                               {"level", report["level"]},
                               {"paragraphId", report["paragraphId"]},
                               {"text", paragraph["text"]},
                               {"source", paragraph["source"].is_text() ? paragraph["source"] : Json("reviewed_lane")},
                               {"detail", first_characters(text_of(report["detail"]), longest_detail)}});
    // event_line needs this mark to write the loading label in place of a time.
    if (loads) event.set("moment", "loading");
    if (report["event"].as_text() == "delivered") event.set("late", false);
    if (paragraph.contains("voiceText")) event.set("voiceText", paragraph["voiceText"]);
    archive.member("events").push(std::move(event));
    return {};
}

// The place of the open pause that the report ends
std::optional<std::size_t> open_pause(const Json& archive, const Json& report) {
    const auto pauses = archive["pauses"].items();
    const auto found = std::ranges::find_if(pauses, [&](const Json& pause) {
        // A pause is open while its endAtMs is null. The end must repeat the four values of the
        // start: a pause begun at 1000 is ended by a report with startAtMs 1000 and, say, atMs
        // 4500.
        return pause["endAtMs"].is_null() &&
               std::ranges::all_of(std::initializer_list<const char*>{"pauseId", "reason", "cardId", "startAtMs"},
                                   [&](const char* key) { return pause[key] == report[key]; });
    });
    if (found == pauses.end()) return {};
    // A position instead of a pointer, because this reads a const archive and end_pause needs the
    // record to change it.
    return static_cast<std::size_t>(found - pauses.begin());
}

// Called after append_pause_event has checked the ids, the reason and the times.
Result<> begin_pause(Json& archive, const Json& report) {
    const Json &card = std::as_const(archive)["queue"]["cardId"], &pauses = std::as_const(archive)["pauses"];
    // At the start both times are the same moment. The stored one is what open_pause later
    // compares with the startAtMs of the end.
    if (report["startAtMs"] != report["atMs"]) return fail("teaching_pause_time_invalid");
    if (card != report["cardId"]) return fail("teaching_card_invalid");
    // A new archive has no "pauses", so null is fine and the first pause creates the array.
    if (!pauses.is_null() && !pauses.is_array()) return fail("teaching_pauses_invalid");
    // An id is used once in a match, also after its pause has ended.
    if (std::ranges::any_of(pauses.items(), [&](const Json& pause) { return pause["pauseId"] == report["pauseId"]; }))
        return fail("teaching_pause_id_invalid");
    // The three null members mark the pause as open until end_pause fills them.
    archive.member("pauses").push(Json::object({{"pauseId", report["pauseId"]},
                                                {"reason", report["reason"]},
                                                {"cardId", report["cardId"]},
                                                {"startAtMs", report["atMs"]},
                                                {"startGameTime", report["gameTime"]},
                                                {"endAtMs", {}},
                                                {"endGameTime", {}},
                                                {"durationMs", {}}}));
    return {};
}

// Reads atMs and gameTime without looking whether they are there, so it may run only after
// append_pause_event has checked them.
Result<> end_pause(Json& archive, const Json& report) {
    // Four hours, as long as the limit of 14,400 seconds in reported_game_time.
    constexpr std::uint64_t longest_ms = 14'400'000;
    const auto place = open_pause(archive, report);
    if (!place) return fail("teaching_pause_not_open");
    Json& pause = archive.member("pauses").item(*place);
    const auto began = std::as_const(pause)["startAtMs"].as_u64();
    const std::uint64_t ended = *report["atMs"].as_u64();
    // Neither clock may run backwards over a pause, though both may stand still. From 1000 to 4500
    // gives a durationMs of 3500; an end at 900 is refused before anything is changed.
    if (!began || ended < *began || ended - *began > longest_ms ||
        std::as_const(pause)["startGameTime"].as_f64().value_or(0) > *report["gameTime"].as_f64())
        return fail("teaching_pause_time_invalid");
    pause.set("endAtMs", ended);
    pause.set("endGameTime", report["gameTime"]);
    pause.set("durationMs", ended - *began);
    return {};
}

Result<> append_pause_event(Json& archive, const Json& report) {
    constexpr std::size_t longest_pause_id = 120, longest_event_id = 160;
    const Json& events = std::as_const(archive)["events"];
    if (!one_of(report["reason"], {"expanded", "manual", "review"})) return fail("teaching_pause_reason_invalid");
    if (!is_id(report["pauseId"], longest_pause_id)) return fail("teaching_pause_id_invalid");
    if (!is_id(report["eventId"], longest_event_id)) return fail("teaching_event_id_invalid");
    if (!reported_time_ms(report["atMs"])) return fail("teaching_pause_time_invalid");
    if (!reported_game_time(report["gameTime"])) return fail("teaching_time_invalid");
    if (!report["cardId"].is_text()) return fail("teaching_card_invalid");
    if (!events.is_array()) return fail("teaching_events_invalid");
    // Has to come before the pause is touched: on a repeated report begin_pause would refuse the
    // known pauseId, and end_pause would find no open pause. It also comes before the limit, so a
    // repeat is accepted when the archive is full.
    if (knows_event(archive, report)) return {};
    if (events.size() >= most_events) return fail("teaching_events_full");

    // The pause record changes first, and a refusal there leaves "events" as it was. Nothing below
    // refuses the report, so the two stay in step.
    TRY(report["event"].as_text() == "pause_start" ? begin_pause(archive, report) : end_pause(archive, report));
    Json event = Json::object();
    // Only these members are copied; anything else in the report is dropped.
    for (const char* key : {"eventId", "event", "pauseId", "reason", "cardId", "atMs", "gameTime"})
        event.set(key, report[key]);
    archive.member("events").push(std::move(event));
    return {};
}

}

// The archive is left as it was when a paragraph or pause report is refused, as their checks come
// before their changes.
Result<> append_teaching_event(Json& archive, const Json& report) {
    const Json& event = report["event"];
    if (one_of(event, {"start", "resume", "delivered", "skipped", "expired", "requeued"}))
        return append_paragraph_event(archive, report);
    if (one_of(event, {"pause_start", "pause_end"})) return append_pause_event(archive, report);
    if (event.as_text() == "voice") return append_voice_event(archive, report);
    return fail("teaching_event_invalid");
}

// Compares the identity of the pause only. The end may still be refused for its times by
// end_pause.
bool pause_end_matches_open_pause(const Json& archive, const Json& report) {
    return report["event"].as_text() == "pause_end" && open_pause(archive, report);
}

std::optional<std::string> format_teaching_pause_line(const Json& event) {
    using Names = std::initializer_list<std::pair<std::string_view, std::string_view>>;
    // An empty name stands for an unknown code. The views point to string literals, so they
    // outlive the list passed in.
    const auto name_of = [](const Json& code, Names names) {
        const auto* found =
            std::ranges::find(names, text_of(code), &std::pair<std::string_view, std::string_view>::first);
        return found == names.end() ? std::string_view() : found->second;
    };
    const std::string_view what = name_of(event["event"], {{"pause_start", "暂停开始"}, {"pause_end", "暂停结束"}});
    const std::string_view why =
        name_of(event["reason"], {{"manual", "手动暂停"}, {"review", "回看"}, {"expanded", "展开"}});
    // Both the event and the reason must be known. Otherwise there is no pause line, and the
    // timeline writes the event in its ordinary form.
    if (what.empty() || why.empty()) return {};
    return fmt::format("- **{} {} · {}**（{}，atMs={}）\n", minutes_and_seconds(event["gameTime"]), what, why,
                       text_of(event["pauseId"]), event["atMs"].to_text());
}

}
