#include "service/reader/reminders/reminder_reply.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/spelling.hpp"
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/as_told.hpp"
#include "service/reader/reminders/held_together.hpp"
#include "service/reader/reminders/open_draft.hpp"
#include "service/reader/reminders/players.hpp"
#include "service/reader/reminders/reminder_answer.hpp"
#include "service/reader/reminders/reminder_reader.hpp"
#include "service/reader/reminders/usual_words.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::size_t longest_text = 200;

std::string shortened(std::string_view text) { return std::string(first_characters(text, longest_text)); }

Json result(std::string_view kind) {
    return Json::object({{"schemaVersion", "coach_reminder_parse_v2"}, {"kind", kind}});
}

// "把「回家」改成我到六级提醒我打架": he wants to hear what it becomes, and not its name.
std::string_view without_old_name(std::string_view said) {
    for (const auto& [begin, turn] : {std::pair("把", "改成"), {"change ", " to "}}) {
        if (!ascii_lower(said).starts_with(begin)) continue;
        // `Change "Time to recall" to …`: that word may stand in the name, too.
        const std::size_t name = std::string_view(begin).size();
        std::size_t end = said.npos;
        for (const auto& [open, close] : {std::pair("\"", "\""), {"“", "”"}, {"「", "」"}})
            if (said.substr(name).starts_with(open)) end = said.find(close, name + 1);
        const std::size_t at = said.find(turn, end == said.npos ? name : end);
        if (at == said.npos) continue;
        const std::string_view wish = said.substr(at + std::string_view(turn).size());
        if (wish.contains("提醒") || wish.starts_with("remind")) return wish;
    }
    return said;
}

// "At 6 before minute 10": that isn't what has happened.
bool is_circumstance(std::string_view phrase) {
    return phrase.starts_with("开局") || phrase.starts_with("每隔") || phrase.starts_with("对局时间不到") ||
           phrase.contains("阵容") || phrase.contains("等级小于");
}

class Reply {
public:
    Reply(const Json& request, std::string_view said, const Json& reading)
        : said_(said),
          match_(request["match"]),
          is_playing_(text_of(request["mode"]) == "in_game"),
          has_draft_(request["context"].is_object()),
          is_in_editor_(!is_playing_ && request["multiResultEnabled"] == Json(true)),
          reading_(reading),
          language_(language_of(said)),
          is_replaced_(reading["isReplaced"] == Json(true)) {
        add_note(text_of(reading["message"]));
    }

    Json answer() {
        const Json& draft = reading_["spec"];
        if (draft["conditions"].items().empty()) return unknowable();
        for (const Json& phrase : draft["conditions"].items())
            if (!add(std::string(text_of(phrase)))) return unknowable();
        phrases_.insert(phrases_.end(), beside_.begin(), beside_.end());
        if (text_of(draft["operator"]) != "or") hold_together(phrases_, draft["maxPerGame"].as_u64() == 1);
        Json missing = reading_["missing"];
        if (is_playing_ && fill_usual_numbers(missing)) missing = Json();

        Json spec = draft;
        spec.set("conditions", texts(phrases_));
        if (phrases_.size() > 1 && draft["operator"].is_null()) spec.set("operator", "and");
        spec.set("text", shortened(words_to_hear(text_of(draft["text"]))));
        if (is_for_match_) spec.set("sessionOnly", true);  // that moment means nothing in the next match
        if (!missing.is_null()) return with_open_numbers(std::move(spec), std::move(missing));
        if (is_playing_ && (is_doubtful_ || is_replaced_)) return with_draft("clarify", std::move(spec));
        // Beside an open draft the answer has no place for notes. Without it, the same words get them.
        const bool may_have_notes = is_in_editor_ && !has_draft_;
        if (is_replaced_ && !may_have_notes) {
            Json asked = told(told_together(notes_.front(), note(is_in_editor_ ? "say_again" : "not_set")));
            if (has_draft_) asked.set("draftDisposition", "replace_unsaved");
            return asked;
        }
        if (notes_.empty() || !may_have_notes) return with_draft("composed", std::move(spec));
        // Only this form has a place for what he has to know.
        return Json::object(
            {{"schemaVersion", "coach_reminder_parse_v3"},
             {"kind", "branches"},
             {"branches", Json::array({Json::object({{"kind", "composed"}, {"spec", std::move(spec)}})})},
             {"notes", texts(notes_)}});
    }

private:
    static Json texts(const std::vector<std::string>& all) {
        Json made = Json::array();
        for (const std::string& text : all) made.push(text);
        return made;
    }

    std::string note(std::string_view why) const {
        return std::string(text_of(reminder_table()["refusals"][why][language_]));
    }

    // While he plays nobody reads why, but he finds his words again after the match.
    Json unknowable() const {
        if (is_playing_)
            return with_draft(
                "clarify", Json::object({{"conditions", Json::array({fmt::format("暂不支持：{}", shortened(said_))})},
                                         {"text", shortened(text_of(reading_["spec"]["text"]))},
                                         {"sessionOnly", true}}));
        return told(notes_.empty() ? note("unseen") : notes_.back());
    }

    static Json told(std::string_view why) {
        Json answer = result("clarify");
        answer.set("reason", "self_check_failed");
        answer.set("message", shortened(why));
        return answer;
    }

    Json with_draft(std::string_view kind, Json spec) const {
        Json made = result(kind);
        made.set("spec", std::move(spec));
        if (has_draft_ && !is_playing_) made.set("draftDisposition", "replace_unsaved");
        return made;
    }

    Json with_open_numbers(Json spec, Json missing) const {
        Json made = with_draft("clarify", std::move(spec));
        if (!is_playing_) made.set("missing", std::move(missing));
        return made;
    }

    // "也许：A｜B" is most likely A. False where nobody can tell whom it is about.
    bool add(std::string phrase) {
        std::string_view all = phrase;
        const bool is_doubtful = take_start(all, perhaps);
        const std::size_t end = all.find(either);
        std::string likeliest(all.substr(0, end));
        if (is_about_absent_champion(likeliest, match_)) return add_note(note("absent")), false;
        if (std::string_view rest = likeliest; take_start(rest, "从现在起")) likeliest = from_now(rest);
        const std::string named = likeliest;
        Settled settled = settle_players(std::move(likeliest), {said_, text_of(reading_["spec"]["text"]), match_});
        add_note(note(settled.why));
        is_doubtful_ |= is_doubtful;
        is_replaced_ |= !settled.why.empty();
        if (settled.phrases.empty()) return false;
        // "Their mid is missing" is told of whom he has named.
        events_.push_back(settled.why.empty() ? named : settled.phrases.front());
        phrases_.push_back(settled.phrases.front());
        beside_.insert(beside_.end(), settled.phrases.begin() + 1, settled.phrases.end());
        if (end != all.npos) add_note(other_moment(all.substr(end + either.size())));
        return true;
    }

    std::string from_now(std::string_view later) {
        const auto time = match_["gameTimeSec"].as_f64();
        is_doubtful_ |= !time;
        is_for_match_ |= time.has_value();
        return fmt::format("开局{:.0f}秒", parse_f64(later.substr(0, later.find("秒"))).value_or(0) + time.value_or(0));
    }

    // "If you mean “Baron is up”, say it in other words."
    std::string other_moment(std::string_view others) const {
        const std::string words = usual_words(others.substr(0, others.find(either)), language_);
        return words.empty() || words.contains('{') ? "" : replace_all(note("or_else"), "{words}", words);
    }

    void add_note(std::string_view text) {
        const auto has_it = [&](const std::string& note) { return note.contains(text); };
        if (std::ranges::none_of(notes_, has_it) && !text.empty()) notes_.push_back(shortened(text));
    }

    // False where none is usual: nobody knows which minute he means.
    bool fill_usual_numbers(const Json& missing) {
        for (std::size_t i = 0; i < missing.size(); ++i) {
            std::string& phrase = phrases_[missing[i]["conditionIndex"].as_u64().value_or(0)];
            const auto suggested = missing[i]["suggestions"].items();
            if (suggested.empty() || phrase.starts_with("开局")) return false;
            // Who didn't say how often is told as seldom as is usual.
            const Json& usual = phrase.starts_with("每隔") ? suggested.back() : suggested.front();
            phrase = replace_all(std::move(phrase), fmt::format("{{missing_{}}}", static_cast<char>('a' + i)),
                                 usual.to_text());
        }
        return true;
    }

    std::string words_to_hear(std::string_view text) const {
        const auto event = std::ranges::find_if_not(events_, is_circumstance);
        const std::string& moment = event == events_.end() ? events_.front() : *event;
        if (std::string figure = told_figure(text, moment, language_); !figure.empty()) return figure;
        if (!text.empty()) return as_told(std::string(text), said_);
        const bool is_any = phrases_.size() > 1 && text_of(reading_["spec"]["operator"]) == "or";
        const std::string words = is_any ? "" : usual_words(moment, language_);
        return words.empty() ? note("unnamed") : words;
    }

    const std::string_view said_;
    const Json& match_;
    const bool is_playing_, has_draft_, is_in_editor_;
    const Json& reading_;
    const std::string_view language_;
    std::vector<std::string> phrases_, beside_, events_, notes_;
    bool is_replaced_, is_doubtful_ = false, is_for_match_ = false;
};

}

std::optional<Json> reply_to_reminder(const Json& request) {
    const std::string whole = in_simplified_characters(text_of(request["text"])), said(without_old_name(whole));
    if (auto completed = completed_draft(request, said)) return completed;
    const auto reading = read_reminder(Json::object({{"text", said}, {"mode", request["mode"]}}));
    if (reading) return Reply(request, said, *reading).answer();
    return asks_for_reminder(said) ? std::nullopt : std::optional(result("not_reminder"));
}

}
