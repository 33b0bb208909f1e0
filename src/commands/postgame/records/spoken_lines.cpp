/*
 * Gathers what was said and shown in one match into a single list in the order of game time.
 * Building the object sorts out the events of the match, indexes receipts and questions, and notes
 * which receipts belong to reminders; listing then goes through the same events and adds the
 * archived narration. Every text passes the check of the player names before it is listed. The
 * indexes hold only pointers and views into the events, so these must outlive the object. The
 * finished list is moved out, so it can be made only once.
 */
#include "commands/postgame/records/spoken_lines.hpp"
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/speech/narration_words.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::commands {

namespace {

using recording::sample_integer;
using recording::sample_number;

constexpr std::size_t longest_line = 400, longest_name = 80, longest_narration = 1200;

// Records by their id. Where two of one id differ, nobody knows which of them is true.
class RecordsById {
public:
    // The first record of an id stays, and a later one with the same content changes nothing. One
    // with other content turns the entry into null, and it stays null even if a third record
    // agrees with the first.
    void add(const Json& id, const Json& record, const char* content) {
        const std::string_view key = text_of(id);
        if (key.empty()) return;
        const auto [known, is_new] = records_.try_emplace(key, &record);
        if (!is_new && known->second && (*known->second)[content] != record[content]) known->second = nullptr;
    }
    const Json* find(std::string_view id) const {
        const auto found = records_.find(id);
        return found == records_.end() ? nullptr : found->second;
    }

private:
    std::map<std::string_view, const Json*> records_;
};

// "1750000000000:notice:r1:1:fire-7", fired as "fire-7", was spoken as "notice:r1:1". Empty for an id of another form.
std::string_view receipt_of_reminder(const Json& start) {
    // Only a view that is cut from both sides, so the result points into the event. An id like
    // "1:fire-7" has nothing between its time and its end and gives an empty result.
    std::string_view id = text_of(start["startId"]);
    const std::string end = fmt::format(":{}", text_of(start["fireId"]));
    const std::size_t colon = id.find(':');
    if (colon == std::string_view::npos || !start["fireId"].is_text()) return {};
    id.remove_prefix(colon + 1);
    return id.ends_with(end) ? id.substr(0, id.size() - end.size()) : std::string_view();
}

std::string_view kind_of(std::string_view receipt_id, std::string_view source) {
    const auto is_from = [&](std::string_view word) { return source.find(word) != std::string_view::npos; };
    // The order decides: what answers a live question is a question, even if its source would also
    // fit a word further down.
    if (receipt_id.starts_with("live-question:") || is_from("live_question")) return "question";
    if (source == "coach_information") return "reminder";
    return is_from("resource") ? "resource" : "voice";
}

class SpokenLines {
public:
    explicit SpokenLines(const SpokenSources& sources) : sources_(sources) {
        for (const Json& event : sources.events) {
            if (sample_integer(event["gameId"]) != sources.game_id) continue;
            events_.push_back(&event);
            const Json& receipt = event["receipt"];
            // Only the start of a line is indexed, so other phases of the same receipt can't
            // contradict it.
            if (is_a(event, "coach_voice_receipt_v1") && receipt["phase"].as_text() == "started")
                receipts_.add(receipt["receiptId"], receipt, "text");
            if (is_a(event, "review_client_question_v1")) questions_.add(event["eventKey"], event, "question");
        }
        // Needs all receipts, since a reminder may stand before its receipt in the events. Marking
        // them now keeps add_line from listing the same words again, even where the receipt comes
        // first. One whose text is refused isn't marked, as it gives no reminder line.
        for (const Json* event : events_)
            if (const Json* receipt = reminder_receipt(*event); receipt && safe((*receipt)["text"], longest_line))
                told_.insert(text_of((*receipt)["receiptId"]));
    }

    Json list() {
        constexpr std::size_t most_lines = 500;
        for (const Json* event : events_) {
            if (is_a(*event, "match_state_display_notice_v1")) add_notice((*event)["notice"]);
            if (const Json* receipt = reminder_receipt(*event)) add_reminder((*event)["start"], *receipt);
            if (is_a(*event, "coach_voice_receipt_v1")) add_line((*event)["receipt"]);
        }
        // Comes after the events, so at the same time and with the same text the line from the
        // events is the one that stays.
        add_narration();
        const auto time = [](const Json& line) { return line["gameTimeMs"].as_i64(); };
        // Has to come before the next step, which compares neighbours alone. Lines of the same
        // time keep the order in which they were added.
        std::ranges::stable_sort(lines_, {}, time);
        const auto repeated = std::ranges::unique(
            lines_, [&](const Json& a, const Json& b) { return time(a) == time(b) && a["text"] == b["text"]; });
        lines_.erase(repeated.begin(), repeated.end());
        // Cut after sorting, so the earliest lines are kept.
        if (lines_.size() > most_lines) lines_.resize(most_lines);
        return std::move(lines_);
    }

private:
    static bool is_a(const Json& event, std::string_view schema) { return event["schemaVersion"].as_text() == schema; }
    std::optional<std::string_view> safe(const Json& text, std::size_t longest) const {
        return sources_.names.safe_text(text, longest);
    }

    // What was heard of a reminder; none unless it was spoken for sure
    const Json* reminder_receipt(const Json& event) const {
        const Json& start = event["start"];
        if (!is_a(event, "coach_reminder_started_v1") || start["validated"].as_bool() != true ||
            start["outputMode"].as_text() != "audio" || !sample_number(start["gameTime"]))
            return nullptr;
        // An id of another form gives an empty key, which is never indexed, so it finds nothing.
        return receipts_.find(receipt_of_reminder(start));
    }

    // None when the text may not leave
    Json* add(std::int64_t time_ms, std::string_view kind, const Json& text, std::size_t longest = longest_line) {
        if (!safe(text, longest)) return nullptr;
        // The caller may complete the line through the returned pointer, but only before another
        // line is added.
        lines_.push_back(Json::object({{"gameTimeMs", time_ms}, {"kind", kind}, {"text", text}}));
        return &lines_.back();
    }
    static std::optional<std::int64_t> ms_of(const Json& seconds) {
        const auto time = sample_number(seconds);
        // The records hold seconds, the list whole milliseconds: 754.25 becomes 754250.
        return time ? std::optional(rounded_i64(*time * 1000)) : std::nullopt;
    }

    void add_notice(const Json& notice) {
        if (const auto time = ms_of(notice["gameTime"])) add(*time, "match_state", notice["text"]);
    }

    void add_reminder(const Json& start, const Json& receipt) {
        // The time can be taken unchecked, because reminder_receipt has already refused a start
        // without a numeric one. A refused name leaves the line without it, while a refused text
        // drops the whole line.
        Json* line = add(*ms_of(start["gameTime"]), "reminder", receipt["text"]);
        if (const auto name = safe(start["rule"]["name"], longest_name); line && name) line->set("name", *name);
    }

    void add_line(const Json& receipt) {
        const std::string_view id = text_of(receipt["receiptId"]);
        // A receipt that contradicts another of its id isn't found here and is left out, as is one
        // that was already told.
        if (receipt["phase"].as_text() != "started" || receipt["playbackMode"].as_text() != "audio" ||
            !receipts_.find(id) || told_.contains(id))
            return;
        const auto heard = sample_integer(receipt["atMs"]);
        // The receipt has the time of the recording's clock, not of the game. Where that can't be
        // converted, the line has no place in the list.
        const auto time = heard ? sources_.clock.game_time_at(*heard) : std::nullopt;
        if (!time) return;
        const std::string_view kind = kind_of(id, text_of(receipt["source"]));
        Json* line = add(*time, kind, receipt["text"]);
        if (!line) return;
        // Marked only once the line is listed, so an earlier refusal doesn't block a later record
        // of the same receipt.
        told_.insert(id);
        // A question is found by its event key, which has to equal the id of the receipt that
        // answers it.
        const Json* question = kind == "question" ? questions_.find(id) : nullptr;
        if (question && safe((*question)["question"], longest_line)) line->set("question", (*question)["question"]);
    }

    // What was explained in parts, each when it was spoken
    void add_narration() {
        const Json& archive = sources_.archive;
        if (sample_integer(archive["gameId"]) != sources_.game_id) return;
        for (const Json& event : archive["voiceEvents"].items()) {
            const auto time = ms_of(event["gameTime"]);
            const auto part = event["partIndex"].as_u64();
            if (event["source"].as_text() != "mainline" || event["kind"].as_text() != "playing" ||
                event["review"].as_bool() == true || !time || !part)
                continue;
            const Json& paragraph = record_by_id(archive["queue"]["paragraphs"], event["paragraphId"]);
            // The wording made for the voice goes first, and the written text is used only where
            // there is none.
            const Json& spoken = paragraph["voiceText"].is_text() ? paragraph["voiceText"] : paragraph["text"];
            const auto text = safe(spoken, longest_narration);
            const auto parts = text ? coach::split_narration_words(*text) : std::vector<std::string>();
            // Parts count from 0, so of a paragraph in three parts the index 2 is the last and 3
            // is skipped. The index fits only as long as the text is split here just as it was for
            // speaking.
            if (*part < parts.size()) add(*time, "voice", parts[*part], longest_narration);
        }
    }

    const SpokenSources& sources_;
    std::vector<const Json*> events_;  // of this match
    RecordsById receipts_, questions_;
    std::set<std::string_view> told_;  // receipts whose line is listed, or will be as a reminder
    Json::Items lines_;
};

}

Json coach_said(const SpokenSources& sources) { return SpokenLines(sources).list(); }

// Takes the first delivered plan whose text passes the name check and gives at most its first
// three parts. The result is an empty Json, not an empty list, when the archive is of another
// match or has no such plan.
Json delivered_plan(const SpokenSources& sources) {
    constexpr std::size_t most_parts = 3;
    if (sample_integer(sources.archive["gameId"]) != sources.game_id) return {};
    for (const Json& event : sources.archive["events"].items()) {
        if (event["paragraphId"].as_text() != "voice-plan" || event["event"].as_text() != "delivered") continue;
        const auto text = sources.names.safe_text(event["text"], longest_narration);
        // A refused text doesn't end the search, since the plan may have been delivered again
        // later.
        if (!text) continue;
        auto parts = coach::split_narration_words(*text);
        if (parts.size() > most_parts) parts.resize(most_parts);
        return parts;
    }
    return {};
}

}
