/*
 * Reads reminder commands by fixed phrases and keeps the outcome in a LocalReminderRequest.
 * parse_local_request takes off the action, separates the reminder from its settings, and divides
 * the reminder at "提醒我" into conditions and text. Conditions stay as words, and the logic between
 * them may stay open. A setting that can't be used leaves an entry in `issues`, which a later
 * usable value of the same setting removes. Edit commands and answers to questions change the same
 * request through the same readers, so a value is judged alike whether it comes at once or later.
 */
#include "coach/reminders/authoring/reminder_request.hpp"
#include <algorithm>
#include "base/core/patterns.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"

namespace tarnivel::coach {

namespace {

struct Parts {
    // Views into the text that was split, which must outlive them. segments_of also relies on
    // neighbours lying in the same text.
    std::vector<std::string_view> texts, separators;  // one separator fewer
};

// Cuts a text at words that stand neither in quotes nor in parentheses: what is quoted is the player's text.
Parts split_top_level(std::string_view text, Words separators) {
    constexpr PhraseWord quotes[] = {{"\"", "\""}, {"“", "”"}, {"「", "」"}};
    Parts parts;
    int depth = 0;
    std::size_t start = 0, at = 0;
    while (at < text.size()) {
        std::string_view rest = text.substr(at);
        // Jumps behind the closing quote; an unclosed one reaches to the end of the text. In a"b"c
        // the quote opens at 1, three bytes remain after it and the closing mark is at 1 of those,
        // so the next position is 5 - 3 + 1 + 1 = 4, the c.
        if (const auto closing = take_meaning(quotes, rest)) {
            const std::size_t end = rest.find(*closing);
            at = end == rest.npos ? text.size() : text.size() - rest.size() + end + closing->size();
            continue;
        }
        if (rest.starts_with("(") || rest.starts_with("（")) ++depth;
        // A stray closing parenthesis must not push the depth below 0, or the next opening one
        // would only bring it back to 0 and its content would be split.
        if (rest.starts_with(")") || rest.starts_with("）")) depth = std::max(0, depth - 1);
        // The first word that fits wins, so callers list a longer word before its own beginning:
        // "或者" before "或", else "者" would stay with the next part.
        const auto separator =
            std::ranges::find_if(separators, [&](std::string_view word) { return rest.starts_with(word); });
        if (depth > 0 || separator == separators.end()) {
            // Goes on by a whole character, so that no comparison starts in the middle of its
            // bytes.
            at += first_characters(rest, 1).size();
            continue;
        }
        parts.texts.push_back(text.substr(start, at - start));
        parts.separators.push_back(rest.substr(0, separator->size()));
        start = at += separator->size();
    }
    parts.texts.push_back(text.substr(start));
    return parts;
}

// "A并且B" needs both and "A或者B" one of them. A comma leaves it open, as does a mixture.
std::optional<std::string_view> logic_of(const std::vector<std::string_view>& connectors) {
    const auto are_all = [&](Words words) {
        return std::ranges::all_of(connectors, [&](std::string_view each) { return one_of(each, words); });
    };
    // Without connectors this holds too, so a single condition gets "and" and no question about
    // logic is needed.
    if (are_all({"并且", "而且", "同时", "且"})) return "and";
    return are_all({"或者", "或是", "或"}) ? std::optional<std::string_view>("or") : std::nullopt;
}

// Replaces conditions and logic together, since the old connectors say nothing about the new
// phrases. Quoted or bracketed connectors don't separate.
void read_conditions(LocalReminderRequest& request, std::string_view text) {
    const Parts parts = split_top_level(text, {"并且", "而且", "同时", "或者", "或是", "且", "或", "，", ","});
    request.conditions.clear();
    for (std::string_view phrase : parts.texts) request.conditions.emplace_back(condition_phrase_core(phrase));
    request.logic = logic_of(parts.separators);
}

// Serves cooldown and delay alike. `key` becomes a key of `issues` as a view, so it must be a
// literal or live as long as the request.
void read_duration(LocalReminderRequest& request, std::string_view key, std::optional<std::uint64_t>& seconds,
                   std::string_view text, std::int64_t most) {
    // The caller has removed the name of the setting, so "冷却两分钟" and "冷却改为两分钟" are the same from
    // here on.
    take_start(text, "改为");
    const auto given = read_seconds(text);
    request.issues.erase(key);
    // A readable value above the limit is kept along with its issue: 4000 seconds of cooldown stay
    // in the request and are flagged against 3600. So `issues` must be looked at before the value
    // is used. An unreadable value leaves none.
    seconds = given ? std::optional<std::uint64_t>(*given) : std::nullopt;
    if (!given || *given > most) request.issues[key] = authoring_text(fmt::format("{}_range", key));
}

// "冷却两分钟", "延迟五秒", "命名为「检查视野」"
void apply_setting(LocalReminderRequest& request, std::string_view text) {
    constexpr std::int64_t longest_cooldown = 3600, longest_delay = 600;
    if (take_start(text, "冷却") || take_start(text, "至少间隔"))
        return read_duration(request, "cooldown", request.cooldown, text, longest_cooldown);
    if (take_start(text, "延迟")) return read_duration(request, "delay", request.delay, text, longest_delay);
    if (!take_start(text, "命名为") && !take_start(text, "名称改为")) {
        // What is no known setting is noted as "other". answer_setting depends on this entry to
        // tell that an answer didn't fit.
        request.issues["other"] = authoring_text("settings_apart");
        return;
    }
    const std::string_view name = unquoted_whole(trim(text));
    request.issues.erase("name");
    // A bad name leaves the earlier one in place and only adds the issue.
    if (name.empty() || count_characters(name) > longest_reminder_name)
        request.issues["name"] = authoring_text("name_range");
    else
        request.name = name;
}

bool begins_setting(std::string_view text) {
    return std::ranges::any_of(Words{"冷却", "延迟", "至少间隔", "命名为"},
                               [&](std::string_view word) { return trim(text).starts_with(word); });
}

// The reminder itself, then its settings. A comma only begins a setting when one follows.
std::vector<std::string_view> segments_of(std::string_view description) {
    // In "我到六级，有大招提醒我打架，冷却两分钟" the first comma belongs to the reminder and the second begins a
    // setting, which gives two segments. A semicolon separates in any case.
    const Parts parts = split_top_level(description, {"；", ";", "，", ","});
    std::vector<std::string_view> segments{parts.texts.front()};
    for (std::size_t i = 1; i < parts.texts.size(); ++i) {
        const std::string_view part = parts.texts[i];
        if (one_of(parts.separators[i - 1], {"；", ";"}) || begins_setting(part))
            segments.push_back(part);
        else  // the separator lies between the two
            segments.back() = {segments.back().data(), static_cast<std::size_t>(part.end() - segments.back().begin())};
    }
    return segments;
}

// The name may stand after or before "提醒": "删除提醒「检查视野」" and "删除「检查视野」提醒" mean the same. Without a
// quoted name "提醒" must be there, and the target stays open. Other words after the quotes make it
// no deletion.
std::optional<LocalReminderRequest> parse_deletion(LocalReminderRequest request, std::string_view text) {
    const bool is_about_reminder = take_start(text, "提醒");
    request.action = "delete";
    if (const auto quoted = unquote(trim(text))) {
        if (!quoted->second.empty() && quoted->second != "提醒") return {};
        request.target_name = quoted->first;
        return request;
    }
    return is_about_reminder ? std::optional(std::move(request)) : std::nullopt;
}

std::optional<std::string_view> answered_logic(std::string_view answer) {
    constexpr PhraseWord words[] = {{"全部满足", "and"}, {"同时满足", "and"}, {"全部", "and"}, {"并且", "and"},
                                    {"任意满足", "or"},  {"任一满足", "or"},  {"任意", "or"},  {"或者", "or"}};
    return meaning_of(words, answer);
}

bool answer_condition(LocalReminderRequest& request, std::size_t place, std::string_view answer) {
    // The first condition of a request that has none. An open logic is settled as "and", since
    // there is nothing to combine yet.
    if (request.conditions.empty() && place == 0) {
        if (!parse_condition_phrase(answer)) return false;
        request.conditions.emplace_back(answer);
        if (!request.logic) request.logic = "and";
        return true;
    }
    if (place >= request.conditions.size()) return false;
    std::string& phrase = request.conditions[place];
    // The answer is tried alone first and replaces the phrase; only if it means nothing by itself
    // is it appended to what was said before. If neither can be read, the phrase stays as it was.
    const std::string completed = std::string(condition_phrase_core(phrase)) + std::string(answer);
    if (parse_condition_phrase(answer))
        phrase = answer;
    else if (parse_condition_phrase(completed))
        phrase = completed;
    else
        return false;
    return true;
}

// With no candidates the question was for a name, and the answer must be one quoted name with
// nothing after it. Otherwise it picks from the list, counting from 1: "第二条" is candidates[1].
bool answer_target(LocalReminderRequest& request, const std::vector<std::string>& candidates, std::string_view answer) {
    if (candidates.empty()) {
        const auto quoted = unquote(answer);
        if (!quoted || !quoted->second.empty()) return false;
        request.target_name = quoted->first;
        return true;
    }
    const auto number = take_start(answer, "第") && take_end(answer, "条") ? read_count(answer) : std::nullopt;
    if (!number || *number < 1 || static_cast<std::size_t>(*number) > candidates.size()) return false;
    request.chosen_target = candidates[static_cast<std::size_t>(*number) - 1];
    return true;
}

bool answer_setting(LocalReminderRequest& request, std::string_view answer) {
    // Works on a copy, because apply_setting writes an issue even when it doesn't know the
    // setting. An old "other" is removed first, or it would look like a failure of this answer. A
    // known setting with a bad value still counts as answered and keeps its own issue.
    LocalReminderRequest changed = request;
    changed.issues.erase("other");
    apply_setting(changed, answer);
    if (changed.issues.contains("other")) return false;
    request = std::move(changed);
    return true;
}

// The proposals that the program makes itself about how often a reminder may speak
bool apply_limit(LocalReminderRequest& request, std::string_view sentence) {
    static const Pattern limit("(?:改成每 ([0-9]+) 秒最多说一次|Change to at most once every ([0-9]+) seconds)");
    constexpr std::int64_t longest = 3600;
    if (one_of(sentence, {"改成不限次数", "Change to no limit"})) {
        request.issues.erase("cooldown");
        // No limit is a cooldown of 0, which is different from no cooldown given.
        request.cooldown = 0;
        return true;
    }
    const auto found = limit.match(sentence);
    if (found.empty()) return false;
    // Only the group of the language that matched is filled.
    const auto seconds = read_digits(found[1].empty() ? found[2] : found[1]);
    request.issues.erase("cooldown");
    request.cooldown.reset();
    // From 1 to 3600. Here 0 isn't a way to say "no limit", and unlike in read_duration a value
    // out of range is dropped.
    if (seconds.value_or(0) >= 1 && *seconds <= longest)
        request.cooldown = *seconds;
    else
        request.issues["cooldown"] = authoring_text("cooldown_range");
    return true;
}

}

std::string_view slot_name(const MissingSlot& slot) {
    constexpr std::string_view names[] = {"speech", "operator", "conditions", "target", "options"};
    // The names must stand in the order of MissingSlot::Kind, whose value is the index.
    return names[static_cast<std::size_t>(slot.kind)];
}

// The prefixes are taken off in a fixed order: match only, then deletion or "把", then creation. In
// "我到六级提醒我检查位置；冷却两分钟" the semicolon gives two segments, "提醒我" divides the first into "我到六级" and
// "检查位置", and the second sets a cooldown of 120 seconds.
std::optional<LocalReminderRequest> parse_local_request(std::string_view sentence) {
    LocalReminderRequest request;
    sentence = trim(sentence);
    if (take_start(sentence, "仅本局") || take_start(sentence, "本局")) request.session_only = true;
    const bool is_for_match = take_start(sentence, "创建本局提醒");
    request.session_only |= is_for_match;
    if (take_start(sentence, "删除")) return parse_deletion(std::move(request), sentence);
    if (take_start(sentence, "把")) {
        // A change must name its reminder in quotes; what follows "改成" is then read like a new
        // reminder.
        const auto named = unquote(trim(sentence));
        if (!named) return {};
        request.action = "update";
        request.target_name = named->first;
        sentence = named->second;
        if (!take_start(sentence, "改成")) return {};
    }
    sentence = trim(sentence);
    const bool is_creation = take_start(sentence, "创建提醒") || take_start(sentence, "添加提醒") ||
                             take_start(sentence, "设置提醒") || is_for_match;
    const std::vector<std::string_view> segments = segments_of(sentence);
    const Parts main = split_top_level(segments.front(), {"提醒我"});
    const std::string_view when = normalize_phrase(main.texts.front());
    // A second "提醒我" outside quotes leaves unclear where the text ends, so the player is to quote
    // it. The part after the first one is still taken as the text for now.
    if (main.texts.size() > 2) request.issues["text"] = authoring_text("quote_text");
    // Without words of creation, a sentence needs a condition and "提醒我" to count, so "我到六级" alone
    // is nothing. A change may lack "提醒我", but not the condition.
    if (!is_creation && (when.empty() || (main.texts.size() == 1 && request.action != "update"))) return {};
    if (main.texts.size() > 1) request.text = unquoted_whole(trim(main.texts[1]));
    read_conditions(request, when);
    for (std::size_t i = 1; i < segments.size(); ++i) apply_setting(request, trim(segments[i]));
    return request;
}

void change_named_reminder(LocalReminderRequest& answer, std::string_view sentence) {
    constexpr std::string_view change = "change ";
    // Lowering ASCII letters keeps the length, so the size of `change` also fits the original
    // sentence.
    if (!ascii_lower(sentence).starts_with(change)) return;
    const auto named = unquote(trim(sentence.substr(change.size())));
    if (!named || !named->second.starts_with("to ")) return;
    answer.action = "update";
    answer.target_name = named->first;
}

bool apply_edit_command(LocalReminderRequest& request, std::string_view sentence) {
    constexpr PhraseWord logic_commands[] = {{"改成全部满足", "and"}, {"全部满足", "and"}, {"同时满足", "and"},
                                             {"改成任意满足", "or"},  {"任意满足", "or"},  {"任一满足", "or"}};
    std::string_view rest = sentence;
    if (take_start(rest, "内容改为")) {
        request.issues.erase("text");
        request.text = unquoted_whole(trim(rest));
        return true;
    }
    if (take_start(rest, "条件改为")) {
        read_conditions(request, trim(rest));
        return true;
    }
    if (take_start(rest, "再加条件") || take_start(rest, "再加一个条件")) {
        request.conditions.emplace_back(trim(rest));
        // How the added condition joins the others isn't said, so an earlier "and" or "or" no
        // longer holds.
        request.logic.reset();
        return true;
    }
    if (const auto logic = meaning_of(logic_commands, sentence)) {
        request.logic = *logic;
        return true;
    }
    if (apply_limit(request, sentence)) return true;
    // apply_setting gets the whole sentence, since it takes off the setting's name itself. The
    // command counts as applied even when its value is bad; the issue tells so.
    for (std::string_view setting : {"冷却改为", "延迟改为", "名称改为"}) {
        if (!sentence.starts_with(setting)) continue;
        apply_setting(request, sentence);
        return true;
    }
    return false;
}

bool apply_missing_answer(LocalReminderRequest& request, const MissingSlot& slot, std::string_view answer) {
    switch (slot.kind) {
        case MissingSlot::Kind::text:
            // An answer that ends in a question mark is taken for a question in return, not for
            // the words to be said.
            if (answer.empty() || count_characters(answer) > longest_reminder_text || answer.ends_with("?") ||
                answer.ends_with("？"))
                return false;
            request.text = answer;
            return true;
        case MissingSlot::Kind::condition_logic:
            if (const auto logic = answered_logic(answer)) {
                request.logic = *logic;
                return true;
            }
            return false;
        case MissingSlot::Kind::condition:
            return answer_condition(request, slot.condition, answer);
        case MissingSlot::Kind::target:
            return answer_target(request, slot.candidates, answer);
        case MissingSlot::Kind::other:
            return answer_setting(request, answer);
    }
    return false;
}

bool has_edit_command(std::string_view sentence) {
    return std::ranges::any_of(
        Words{"内容改为", "条件改为", "再加条件", "再加一个条件", "冷却改为", "延迟改为", "名称改为"},
        [&](std::string_view command) { return sentence.contains(command); });
}

}
