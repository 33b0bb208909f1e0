#pragma once
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/learning/readings.hpp"
#include "service/reader/reminders/moments.hpp"

// What a player gets for a sentence, held against what he meant by it
namespace tarnivel::reader {

// "小龙刷新前60秒: ward / 小龙已经刷新且还没被拿: ward": each of these is what he meant. "?" is a number that he left
// out,
// "+240" the seconds after it, a text that is missing any that tells of the moment. "cant" where nobody can know.
struct MeantReminder {
    struct Way {
        std::vector<std::string> phrases;
        bool is_either = false;
        std::uint64_t delay = 0;
        std::string text;
    };
    std::vector<Way> ways;
    bool is_unknowable = false;
};

enum class Understanding {
    right,
    asked,     // a question that leads to what he meant
    told,      // honestly that it can't be
    missed,    // not understood, or asked about something else
    worded,    // the right moment, without a question, and words that say less or something else
    wrong,     // made without a question, and something else
    opposite,  // with a no too many or too few
};

namespace judging {

inline constexpr std::string_view whose = "哪方", enemy[] = {"敌方", "对面"}, ours = "我方";

inline std::vector<std::string> split_at(std::string_view text, std::string_view separator) {
    std::vector<std::string> parts;
    for (std::size_t at = text.find(separator); at != text.npos; at = text.find(separator)) {
        parts.emplace_back(trim(text.substr(0, at)));
        text.remove_prefix(at + separator.size());
    }
    parts.emplace_back(trim(text));
    return parts;
}

// The words that carry its meaning: Chinese characters, English words
inline std::multiset<std::string> content_of(std::string_view text) {
    std::multiset<std::string> content;
    std::string word;
    const auto end_word = [&] {
        const bool is_little = one_of(word, {"a", "the", "to", "i", "my", "that", "and", "im", "me"});
        if (!word.empty() && !is_little) content.insert(word);
        word.clear();
    };
    for (const char32_t c : characters(ascii_lower(text))) {
        if (c == '\'' || c == U'’') continue;
        if (is_ascii_letter(c) || is_ascii_digit(c)) {
            append_character(word, c);
            continue;
        }
        end_word();
        constexpr std::u32string_view little = U"了的吧啊呢哈我要去就，。！";
        if (c >= 0x3400 && little.find(c) == little.npos) append_character(word, c);
        end_word();
    }
    end_word();
    return content;
}

inline bool is_no(std::string_view word) {
    return one_of(word, {"dont", "not", "no", "never", "stop", "isnt", "cant", "shouldnt", "avoid", "别", "不", "莫",
                         "少", "没", "勿"});
}
inline bool has_no(std::string_view text) { return std::ranges::any_of(content_of(text), is_no); }

// Much the same words, whatever is said no to; what he adds to explain it does no harm.
inline bool is_like(std::string_view text, std::string_view meant) {
    auto said = content_of(text), wanted = content_of(meant);
    std::erase_if(said, is_no);
    std::erase_if(wanted, is_no);
    std::vector<std::string> common;
    std::ranges::set_intersection(said, wanted, std::back_inserter(common));
    constexpr double most = 0.5;
    const auto shared = static_cast<double>(common.size());
    const bool has_all = common.size() == wanted.size() && said.size() <= 3 * wanted.size() + 2;
    return has_all ||
           (shared >= most * static_cast<double>(said.size()) && shared >= most * static_cast<double>(wanted.size()));
}

// Of 1, how much of either is in the other
inline double likeness(std::string_view text, std::string_view meant) {
    const auto said = content_of(text), wanted = content_of(meant);
    std::vector<std::string> common;
    std::ranges::set_intersection(said, wanted, std::back_inserter(common));
    return 2.0 * static_cast<double>(common.size()) /
           static_cast<double>(std::max<std::size_t>(1, said.size() + wanted.size()));
}

// "Buy boots, don't forget" says no to nothing that he is to do.
inline bool says_no_alike(std::string_view text, std::string_view meant) {
    return has_no(text) == has_no(meant) || (has_no(text) && ascii_lower(text).starts_with(ascii_lower(meant)));
}

enum class Match { none, open, same };

// "Whose Vayne?" leads to ours and theirs.
inline Match match(std::string_view phrase, std::string_view meant) {
    const auto without_side = [](std::string_view text) {
        for (const std::string_view side : {whose, enemy[0], enemy[1], ours})
            if (text.starts_with(side)) return text.substr(side.size());
        return text;
    };
    const auto side_of = [](std::string_view text) {
        return text.starts_with(whose) ? 2 : text.starts_with(enemy[0]) || text.starts_with(enemy[1]) ? 1 : 0;
    };
    std::string_view one = without_side(phrase), other = without_side(meant);
    Match found = Match::same;
    if (side_of(phrase) != side_of(meant)) {
        if (side_of(phrase) != 2) return Match::none;
        found = Match::open;
    }
    while (!one.empty() && !other.empty()) {
        if (other.front() == '?') {
            other.remove_prefix(1);
            if (one.starts_with("{")) {
                one.remove_prefix(one.find('}') + 1);
                found = Match::open;
            } else {
                while (!one.empty() && is_ascii_digit(static_cast<unsigned char>(one.front()))) one.remove_prefix(1);
            }
        } else if (one.front() != other.front()) {
            return Match::none;
        } else {
            one.remove_prefix(1);
            other.remove_prefix(1);
        }
    }
    return one.empty() && other.empty() ? found : Match::none;
}

inline Understanding judge_way(const MeantReminder::Way& way, const Json& answer) {
    const Json& reminder = reminder_of(answer);
    const std::string_view text = text_of(reminder["text"]);
    const auto delay = reminder["delay"].as_u64().value_or(0);
    bool is_asked = reminder["operator"].is_null(), is_doubtful = is_asked, has_all = true;
    std::vector<bool> is_met(way.phrases.size());
    for (const Json& told : reminder["conditions"].items()) {
        std::string_view phrase = text_of(told);
        if (phrase.starts_with(perhaps)) {
            phrase.remove_prefix(perhaps.size());
            is_doubtful = is_asked = true;
        }
        bool is_meant = false;
        for (const std::string& choice : split_at(phrase, either))
            for (std::size_t i = 0; i < way.phrases.size(); ++i) {
                const Match found = match(choice, way.phrases[i]);
                if (found == Match::none) continue;
                is_meant = is_met[i] = true;
                is_asked |= found == Match::open;
            }
        has_all &= is_meant;
    }
    const bool is_joined = way.phrases.size() < 2 || (reminder["operator"] == Json("or")) == way.is_either;
    const bool is_whole = std::ranges::all_of(is_met, [](bool met) { return met; }) && is_joined && way.delay == delay;
    const bool is_told = is_doubtful && !text_of(answer["message"]).empty();  // what the reminder can't hold
    const bool is_moment = has_all && (is_whole || is_told);
    if (!is_moment)
        return is_doubtful || !answer["missing"].items().empty() ? Understanding::missed : Understanding::wrong;
    const bool is_text = way.text.empty() ? text.empty() : is_like(text, way.text);
    if (is_text && !way.text.empty() && !says_no_alike(text, way.text)) return Understanding::opposite;
    if (!is_text) return is_asked ? Understanding::missed : Understanding::worded;
    return is_asked ? Understanding::asked : Understanding::right;
}

}

inline MeantReminder read_meant_reminder(std::string_view meaning) {
    MeantReminder meant;
    for (const std::string& told : judging::split_at(meaning, " / ")) {
        if (told == "cant") {
            meant.is_unknowable = true;
            continue;
        }
        const std::size_t colon = told.find(':');
        MeantReminder::Way way;
        way.text = trim(std::string_view(told).substr(colon + 1));
        std::string moment = told.substr(0, colon);
        if (const std::size_t plus = moment.find('+'); plus != moment.npos) {
            way.delay = parse_u64(moment.substr(plus + 1)).value_or(0);
            moment.resize(plus);
        }
        way.is_either = moment.contains(" or ");
        way.phrases = judging::split_at(moment, way.is_either ? " or " : ", ");
        meant.ways.push_back(std::move(way));
    }
    return meant;
}

inline std::string_view name_of(Understanding understanding) {
    constexpr std::string_view names[] = {"right", "asked", "told", "missed", "worded", "WRONG", "OPPOSITE"};
    return names[static_cast<std::size_t>(understanding)];
}

// The answer is that of read_reminder, null for none.
inline Understanding judge_reminder(const MeantReminder& meant, const Json& answer) {
    if (reminder_of(answer)["conditions"].items().empty()) {
        const bool is_told = meant.is_unknowable && !text_of(answer["message"]).empty();
        return is_told ? Understanding::told : Understanding::missed;
    }
    auto best = Understanding::wrong;
    bool is_any = false;
    for (const MeantReminder::Way& way : meant.ways) {
        const Understanding each = judging::judge_way(way, answer);
        if (!is_any || each < best) best = each;
        is_any = true;
    }
    if (is_any) return best;
    // He is asked whether something near it will do.
    const auto phrases = reminder_of(answer)["conditions"].items();
    const bool is_doubtful =
        std::ranges::any_of(phrases, [](const Json& phrase) { return text_of(phrase).starts_with(perhaps); });
    return is_doubtful || !answer["missing"].items().empty() ? Understanding::missed : Understanding::wrong;
}

}
