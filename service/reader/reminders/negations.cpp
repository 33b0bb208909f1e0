#include "service/reader/reminders/negations.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/left_out.hpp"

namespace tarnivel::reader {

namespace {

bool says_nothing(const Word& word) { return means_any(word, {"stop", "polite", "particle"}); }

// "Don't let me" holds for the rest of its clause, in which Chinese says the moment first.
const Word* forbidding(Part before, const Word& deed) {
    // "别让我打架赶紧撤": what he is to do at once isn't forbidden.
    const auto is_urged = [](const Word& word) { return reads(word, {"赶紧", "赶快"}); };
    if (std::ranges::any_of(before, is_urged) || is_urged(deed)) return nullptr;
    const Word* next = &deed;
    for (std::size_t at = before.size(); at-- > 0; next = &before[at]) {
        if (is_set_apart(before[at], *next) || before[at].text.starts_with("忘"))
            return nullptr;  // "别让我又忘了 | 买眼"
        if (before[at].as("forbid")) return &before[at];
        if (means_any(before[at], {"stop", "ask", "clause"})) return nullptr;
    }
    return nullptr;
}

// "Stop me", "拦着我": with nothing after it, it forbids what was said before.
bool forbids_all(Part after) {
    const auto found = first_of(after, {"forbid"});
    return found != after.end() && std::all_of(found + 1, after.end(), says_nothing);
}

// "别在大龙刷新之前让我 | 回家"
bool is_parted_no(Part before) {
    return before.size() > 2 && reads(before.back(), {"让我", "叫我"}) &&
           reads(before.front(), {"别", "不要", "别在", "不要在"}) &&
           (before.front().text.ends_with("在") || before[1].text.starts_with("在"));
}

// "我再单带你就骂我": what he'd be told off for doing again.
bool threatens(Part before, Part after) {
    return before.size() > 1 && before.back().text == "再" && before[before.size() - 2].as("self") && !after.empty() &&
           (after.front().text.starts_with("你") || after.front().text.starts_with("就"));
}

bool says_little(const Word& word) {
    return reads(word, {"ever", "even", "to", "go", "try", "要", "再", "去", "又", "老", "老是", "总", "总是", "乱",
                        "瞎", "硬", "随便", "轻易"});
}

// "No | jungle farming", "别 | 一个人带线": how, where or what of
bool describes_deed(const Word& word) {
    return !tells_when(word) &&
           !means_any(word, {"no", "stop", "ask", "told", "then", "joint", "please", "clause", "when", "forbid"});
}

// "After baron no farming", "we're not allowed to split", but "he has no flash"
bool is_order(const Word& no, const Word& before) {
    if (ascii_equal(no.text, "never") && before.as("self")) return false;  // his habit
    // "When they're grouped and I'm not, tell me"
    if (ascii_equal(no.text, "not") && means_any(before, {"self", "copula", "him"})) return false;
    return is_ascii(no.text) && (!ascii_equal(no.text, "no") ||
                                 !means_any(before, {"copula", "carry", "when", "clause", "not", "buy", "enough"}));
}

bool is_plain_no(const Word& word) { return reads(word, {"别", "不要", "千万别", "不许", "不准", "别再", "不要再"}); }

// "Never ever | dive", "少 | 打架". In "血少 | 打架" it belongs to what stands before, and "I never ward" is his habit.
const Word* refusing(Part before) {
    constexpr int most_described = 3;
    for (int described = 0; !before.empty() && !before.back().as("no"); before = before.first(before.size() - 1))
        if (!says_little(before.back()) && (!describes_deed(before.back()) || ++described > most_described))
            return nullptr;
    if (before.empty()) return nullptr;
    const Word& no = before.back();
    // "问问我要 | 不要 | 去下路": he asks whether.
    constexpr std::string_view chinese_no = "不";
    const bool is_question = before.size() > 1 && no.text.starts_with(chinese_no) &&
                             no.text.size() > chinese_no.size() &&
                             before[before.size() - 2].text.ends_with(no.text.substr(chinese_no.size()));
    if (is_question) return nullptr;
    if (before.size() == 1 || is_plain_no(no) || no.as("no")->value == "own") return &no;
    const Word& last = before[before.size() - 2];
    const bool begins = means_any(last, {"stop", "ask", "told", "then", "joint", "please"});
    return begins || is_set_apart(last, no) || is_order(no, last) ? &no : nullptr;
}

// "I go back to farming", "我想单挑": what he does or wants to do, without himself
std::string_view without_himself(std::string_view deed) {
    const auto take_one = [&](Words beginnings) {
        const std::string said = ascii_lower(deed);
        const auto found =
            std::ranges::find_if(beginnings, [&](std::string_view each) { return said.starts_with(each); });
        if (found != beginnings.end()) deed.remove_prefix(found->size());
        return found != beginnings.end();
    };
    if (!starts_with_any(deed, {"我们", "我方", "我家", "我队"}) && take_one({"i ", "我"}))
        take_one({"want to ", "wanna ", "try to ", "想要", "想"});
    return deed;
}

// "Don't let me | not ward", "别让我太久 | 不回城": he says no twice, and both count. In "拦着我 | 别打架" they are
// one.
bool is_second_no(Part sentence, Part::iterator word) {
    return word != sentence.end() && word->as("no") && !is_plain_no(*word) &&
           forbidding({sentence.begin(), word}, *word);
}

std::string joined(std::string_view no, std::string_view deed) {
    deed = without_himself(trim(deed));
    return deed.empty() ? "" : fmt::format("{}{}{}", no, is_ascii(no) ? " " : "", deed);
}

}

std::string_view with_second_no(Part sentence, std::string_view wanted) {
    const auto first =
        std::ranges::find_if(sentence, [&](const Word& word) { return word.text.data() >= wanted.data(); });
    if (wanted.empty() || first == sentence.begin() || !is_second_no(sentence, first - 1)) return wanted;
    return between((first - 1)->text.data(), wanted.end());
}

std::string with_its_no(Part sentence, std::string_view wanted) {
    wanted = with_second_no(sentence, wanted);
    const auto first =
        std::ranges::find_if(sentence, [&](const Word& word) { return word.text.data() >= wanted.data(); });
    const bool is_twice = is_second_no(sentence, first);
    const auto last =
        std::find_if(first, sentence.end(), [&](const Word& word) { return word.text.data() >= wanted.end(); });
    const Part before(sentence.begin(), first), inside(first, last), after(last, sentence.end());

    for (const Word& word : inside)  // "then don't let me fight"
        if (const Meaning* no = word.as("forbid"))
            return std::string(between(wanted.data(), word.text.data())) +
                   joined(no->value, between(word.text.end(), wanted.end()));
    if (!before.empty() && before.back().as("forbid") && before.back().text.end() >= wanted.end()) return {};
    if (inside.empty() || (means_any(inside.front(), {"no"}) && !is_twice)) return std::string(wanted);
    // The reader may have found "let me fight", which is half of it, or "check" for "face check": in English all that
    // follows is forbidden, where Chinese says the moment first.
    if (const Word* no = forbidding(before, inside.front())) {
        const char* begin = is_ascii(wanted) ? no->text.end() : std::max(wanted.data(), no->text.end());
        return joined(no->as("forbid")->value, between(begin, wanted.end()));
    }
    if (forbids_all(after) || threatens(before, after) || is_parted_no(before))
        return joined(is_ascii(wanted) ? "don't" : "别", wanted);
    const Word* no = refusing(before);
    return std::string(no ? between(no->text.data(), wanted.end()) : wanted);
}

namespace {

std::string lower_text(Part sentence) {
    if (sentence.empty()) return {};
    return ascii_lower(trim(between(sentence.front().text.data(), sentence.back().text.end())));
}

// "十分钟以前别烦我"
bool wants_peace(Part sentence) {
    return has_any(lower_text(sentence), {"dont bother me", "don't bother me", "don’t bother me", "leave me alone",
                                          "别烦我", "不要烦我", "别打扰我", "不要打扰我"});
}

// "取消小龙提醒", "delete the one about herald", "make it every 5 minutes instead", but "turn off chat before it
// starts"
bool changes_another(Part sentence) {
    const std::string said = lower_text(sentence);
    const auto says = [&](Words parts) { return has_any(said, parts); };
    if (starts_with_any(said, {"make it ", "make that "})) return says({" instead", " rather than"});
    if (starts_with_any(said, {"remove ", "delete ", "cancel ", "disable ", "turn off ", "change ", "get rid of "}))
        return says({" reminder", " the one ", " that one ", " one about ", " ones", "everything", " alert"}) ||
               said.ends_with(" one");
    // "这条龙打完提醒我换成扫描" is a new one.
    const bool is_dragon = says({"这条龙", "那条龙", "这条小龙", "那条小龙"}), is_request = said.contains("的提醒我");
    const bool is_about_one = said.ends_with("提醒") || (!is_dragon && says({"那条", "这条"})) ||
                              (!is_request && said.contains("的提醒")) || says({"那个提醒", "所有提醒"});
    return is_about_one && says({"取消", "关掉", "关了", "删", "去掉", "改成", "改到", "改为", "，改", "换成"});
}

}

bool wants_silence(Part sentence) {
    if (changes_another(sentence)) return true;
    // "During fights be quiet", but "when I tilt tell me to shut up"
    // "死了别安慰我 直接 | 报 | 复活时间"
    const bool asks = std::ranges::any_of(sentence, [](const Word& word) {
        return word.as("ask") || reads(word, {"报", "只报", "直接报"});
    });
    if ((says_any(sentence, {"hush"}) || wants_peace(sentence)) && !asks) return true;
    // "别在我六级的时候提醒我"
    const bool is_around = sentence.size() > 2 && reads(sentence[0], {"别", "不要"}) && sentence[1].text == "在" &&
                           sentence.back().as("ask");
    if (is_around) return true;
    // "Don't tell me to back unless I've got 1300" orders it for then.
    if (std::ranges::any_of(sentence, [](const Word& word) { return reads(word, {"unless", "除非"}); })) return false;
    for (std::size_t at = 1; at < sentence.size(); ++at) {
        std::size_t no = at - 1;
        while (no > 0 && !sentence[no].as("no") && says_little(sentence[no])) --no;  // "别老提醒我"
        // "Remind me | not to shout" is what he wants to hear.
        const bool is_heard = no > 0 && sentence[no - 1].as("ask");
        // "对面血比我 | 少 | 提醒我打"
        if (sentence[no].text == "少" && says_any(sentence.first(no), {"than"})) continue;
        if (sentence[at].as("ask") && sentence[no].as("no") && !is_heard && refusing(sentence.first(at))) return true;
    }
    return false;
}

}
