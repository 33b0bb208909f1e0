#include "service/reader/reminders/reminder_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/reminder_reader.hpp"

namespace tarnivel::reader {

namespace {

// What the player is told with the question whether that is what he means
std::string doubt_about(const Conditions& conditions, std::string_view language) {
    const Json& texts = reminder_table()["refusals"];
    const std::string_view why = conditions.refusal.empty() ? conditions.why : conditions.refusal;
    std::string told(text_of(texts[why][language]));
    const std::string& left_out = conditions.left_out.words;
    if (left_out.empty()) return told;
    if (conditions.refusal.empty()) told = told_together(text_of(texts["left_out"][language]), told);
    constexpr std::size_t longest = 40;
    const bool is_long = count_characters(left_out) > longest;
    const std::string words = clip_text(left_out, longest) + (is_long ? "…" : "");
    return replace_all(std::move(told), "{words}", words);
}

// Whether it comes at another moment than he said, or also at others: a remark on it changes nothing.
bool is_replaced(const Conditions& conditions) {
    const auto remarks = split_white_space(text_of(reminder_table()["remarks"]));
    const bool is_remark = std::ranges::find(remarks, conditions.why) != remarks.end();
    return !conditions.left_out.words.empty() || (!is_remark && reminder_table()["refusals"].contains(conditions.why));
}

}

std::string told_together(std::string_view one, std::string_view other) {
    return fmt::format("{}{}{}", one, other.empty() || one.ends_with("。") ? "" : " ", other);
}

std::string capitalized(std::string_view text) {
    return text.empty() ? "" : ascii_upper(text.substr(0, 1)) + std::string(text.substr(1));
}

Json refusal(std::string_view why, std::string_view said) {
    return Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                         {"kind", "clarify"},
                         {"reason", "self_check_failed"},
                         {"message", reminder_table()["refusals"][why][language_of(said)]}});
}

Json answer_with(const Wish& wish, std::string_view said) {
    const auto& [kind, conditions, text, settings, has_own_text, sureness, evidence] = wish;
    // He may choose another moment for what he wants to hear.
    const bool is_without_moment = one_of(conditions.refusal, {"unseen", "turned"}) && has_own_text;
    std::string doubt = doubt_about(conditions, language_of(said));
    if (!conditions.refusal.empty() && !is_without_moment) {
        Json refused = refusal(conditions.refusal, said);
        refused.set("message", std::move(doubt));
        return refused;
    }
    const bool is_open = !conditions.missing.items().empty();
    Json reminder = Json::object({{"conditions", is_without_moment ? Json::array() : conditions.phrases},
                                  {"operator", conditions.joined.empty() ? Json() : Json(conditions.joined)},
                                  {"text", capitalized(text)},
                                  {"sessionOnly", settings.is_for_match}});
    if (settings.cooldown) reminder.set("cooldown", static_cast<std::uint64_t>(*settings.cooldown));
    if (settings.delay && !is_without_moment) reminder.set("delay", static_cast<std::uint64_t>(*settings.delay));
    if (settings.most > 0) reminder.set("maxPerGame", settings.most);
    Json answer = Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                                {"kind", is_open ? "clarify" : "composed"},
                                {"spec", std::move(reminder)}});
    if (is_open) answer.set("missing", conditions.missing);
    if (!has_own_text) answer.set("defaultFields", Json::array({"text"}));
    if (!doubt.empty()) answer.set("message", std::move(doubt));
    if (is_replaced(conditions)) answer.set("isReplaced", true);
    return answer;
}

}
