/*
 * Brings a line into one plain form, turns away what isn't a report, and rewrites the many ways of
 * saying that Flash is gone into a few phrases that report_subject.cpp looks for.
 * normalize_report_text evens out characters, case and spaces; rewrite_report_text builds on it
 * and replaces phrase after phrase in a fixed order, with is_excluded_report in the middle. The
 * small functions at the end compare terms by whole words in English and by characters in Chinese.
 */
#include "coach/voice/flash/report_text.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::coach {

namespace {

// Whatever is rewritten ends in phrases like these two, which must remain among the markers of
// report_subject.cpp.
constexpr std::string_view no_flash = "没闪", on_cooldown = "flash on cooldown";

// The longer word goes first: with "闪" first, "交了闪现" would turn into "没闪现" instead of "没闪".
const Words flash_in_chinese{"闪现", "闪"};

// Each replacement works on what the one before has left, so the order within and between these tables matters.
const Words own_opponents{"my lane opponent", "my opponent"};
const Words own_opponents_zh{"我的对线对手", "我的对手", "我对线的对手"};
// These hold "not" or "doesn't", which is_excluded_report refuses, so they must be replaced before
// it looks.
const Words lacks_flash{"does not have a flash", "doesn't have a flash", "does not have flash",
                        "doesn't have flash",    "has not got flash",    "hasn't got flash"};
const Words unavailable{"flash is not available", "flash isn't available"};
const Words still_cooling{"还在冷却", "还在cd", "正在cd"};

// The empty entry covers a state that follows Flash directly.
const Words adverbs{"刚刚", "刚才", "已经", "正在", "现在", "目前", "刚", "也", "又", ""};
// "用掉" is replaced before "用掉了", so "闪现用掉了" becomes "没闪了"; the "了" left over is a particle that
// report_subject.cpp skips.
const Words states{"交掉了", "交掉",   "用掉", "不在了", "不在", "还没转好", "还没好", "cd中",
                   "cd了",   "用掉了", "交了", "用了",   "没了", "在冷却",   "冷却中", "冷却了"};
const Words casts{"交掉了", "用掉了", "交了一个", "交出了", "放了", "按了", "交了个",
                  "交掉",   "用掉",   "交了",     "用了",   "交过", "用过", "用"};

// One replacement can open the way for a later one: "flash just went on cooldown" becomes "flash
// went on cooldown", then "flash on cooldown". The space at the end keeps the next word apart.
const Words auxiliaries{"flash has already been ",
                        "flash has just been ",
                        "flash has been ",
                        "flash is currently ",
                        "flash is still ",
                        "flash still ",
                        "flash just ",
                        "flash is now ",
                        "flash was just ",
                        "flash just went ",
                        "flash went ",
                        "flash has just gone ",
                        "flash has gone ",
                        "flash is ",
                        "flash was "};
const Words cast_verbs{"used", "burned", "burnt", "popped", "blew", "spent"};
const Words determiners{"their own", "his own", "her own", "their", "his", "her", "the", "a"};
const Words late_adverbs{"刚刚", "刚才", "已经", "刚", "也", "又"};

// Plurals stand before singulars, or "flash back in 5 minutes" would end up as "flash on
// cooldowns", which is no marker.
const Words durations{"5 minutes", "5 minute", "five minutes", "five minute", "5 mins", "5 min", "300 seconds"};
const Words cooldowns{"cooldown", "cd"}, before_duration{"", "on ", "on a "};
const Words durations_zh{"五分钟", "5分钟", "300秒", "三百秒"};
const Words after_duration_zh{"后转好", "后好", "后回来", "后恢复", "后能用", "后才能用", "冷却", "cd"};
const Words before_duration_zh{"", "进入"}, waiting_zh{"冷却", "还有", "还要", "要等"};

// Found anywhere in the line, since Chinese has no spaces to mark off words. Most are denials,
// doubts, questions or words for the own side.
const Words excluding{"不是",     "并非",     "没说",   "别记", "别记录", "不要记", "不用记", "还有闪", "闪现还在",
                      "闪现好了", "闪现转好", "我方",   "己方", "友方",   "队友",   "我们",   "咱们",   "我家",
                      "自家",     "咱家",     "我的",   "自己", "为什么", "为何",   "怎么办", "如果",   "假如",
                      "是不是",   "是否",     "有没有", "有没", "吗",     "么",     "呢",     "吧",     "了没",
                      "对不对",   "什么时候", "多久",   "几秒", "?",      "？",     "好像",   "可能",   "也许",
                      "应该",     "大概",     "似乎",   "假设", "要是",   "没有交", "没交",   "没用闪", "没有用",
                      "未交",     "未用",     "谁",     "哪",   "几个"};
// Sought as whole words, so that "our" isn't found in "four".
const Words excluding_words{"our",     "ours",     "my",       "mine",    "ally",  "allied",   "teammate",  "if",
                            "why",     "not",      "can't",    "cannot",  "won't", "wouldn't", "shouldn't", "didn't",
                            "don't",   "doesn't",  "hasn't",   "haven't", "isn't", "wasn't",   "never",     "maybe",
                            "perhaps", "probably", "possibly", "could",   "would", "should",   "whether"};
const Words has_flash{"has flash",       "have flash",         "flash is up", "flash up",
                      "flash available", "flash is available", "flash ready", "flash is ready"};
// These count at the start of a line, after any request, so "zed is" isn't taken for a question.
const Words questions{"who ", "which ", "any ", "does ", "do ",   "did ", "is ",   "are ",
                      "has ", "have ",  "can ", "what ", "when ", "how ", "where "};
// Of requests that begin alike the longer must come first: "帮我记录" before "帮我记录一下" would leave "一下"
// in front of the name.
const Words requests{"请帮我记录一下", "请帮我记一下",   "请帮我记下",  "帮我记录一下",  "帮我记一下",   "帮我记下",
                     "帮我记录",       "帮我记",         "请记录",      "请记下",        "记录一下",     "记一下",
                     "记下",           "please record ", "please log ", "please track ", "please time ", "record ",
                     "log ",           "track ",         "time ",       "please "};

void replace(std::string& text, std::string_view from, std::string_view to) {
    text = replace_all(std::move(text), from, to);
}
void replace(std::string& text, Words phrases, std::string_view to) {
    for (const std::string_view phrase : phrases) replace(text, phrase, to);
}

// The recogniser ends its sentences as a writer would. A question mark stays: it makes the line no report.
std::string_view without_full_stop(std::string_view line) {
    // Marks and spaces may alternate at the end, as in "no flash. !", so this repeats until a
    // round takes nothing off.
    for (std::string_view before; before != line;) {
        before = line = trim_end(line);
        for (const std::string_view mark : {"。", ".", "！", "!"})
            if (line.ends_with(mark)) line.remove_suffix(mark.size());
    }
    return line;
}

char32_t plain_character(char32_t c) {
    constexpr char32_t wide_begin = 0xFF01, wide_end = 0xFF5E, wide_offset = 0xFEE0;
    constexpr std::u32string_view spaces = U",，-\u2010\u2011\u2013\u2014", apostrophes = U"\u2018\u2019\u02BC";
    // Spaces are tested first because the wide comma also lies in the range below and would come
    // out as a plain comma.
    if (spaces.contains(c)) return ' ';
    // Wide forms lie at a fixed distance from ASCII: U+FF21, a wide A, becomes U+0041.
    if (c >= wide_begin && c <= wide_end) return c - wide_offset;
    // The tables spell "can't" and the like with a straight apostrophe, so curly ones must become
    // that.
    return apostrophes.contains(c) ? '\'' : c;
}

bool is_chinese(char32_t c) { return c >= 0x3400 && c <= 0x9FFF; }

std::string with_single_spaces(const std::vector<std::string_view>& words) {
    return fmt::format("{}", fmt::join(words, " "));
}

// Runs before is_excluded_report, which would refuse these harmless phrases: "my opponent" for its
// "my", and "闪现还在冷却" for its "闪现还在".
void name_opponent_and_state(std::string& text) {
    replace(text, own_opponents, "lane opponent");
    replace(text, own_opponents_zh, "对线对手");
    replace(text, lacks_flash, "has no flash");
    replace(text, unavailable, "flash unavailable");
    for (const std::string_view flash : flash_in_chinese)
        for (const std::string_view state : still_cooling) replace(text, fmt::format("{}{}", flash, state), no_flash);
}

void unite_chinese_casts(std::string& text) {
    for (const std::string_view flash : flash_in_chinese) {
        for (const std::string_view adverb : adverbs)
            for (const std::string_view state : states) {
                const std::string phrase = fmt::format("{}{}{}", flash, adverb, state);
                // The form with "把" must go first. Otherwise "中单把闪现交了" would become "中单把没闪", with
                // "把" stuck to the name.
                replace(text, "把" + phrase, no_flash);
                replace(text, phrase, no_flash);
            }
        for (const std::string_view cast : casts) replace(text, fmt::format("{}{}", cast, flash), no_flash);
    }
}

// "zed's flash has just been used" becomes "zed flash used", and "zed burned his own flash"
// becomes "zed burned flash". The auxiliaries come after the possessive and the timer are gone.
void unite_english_casts(std::string& text) {
    replace(text, "'s ", " ");
    replace(text, "flash timer ", "flash ");
    replace(text, auxiliaries, "flash ");
    for (const std::string_view verb : cast_verbs)
        for (const std::string_view determiner : determiners)
            replace(text, fmt::format("{} {} flash", verb, determiner), fmt::format("{} flash", verb));
}

// A wait is recognised by the full 300 seconds in its various spellings: "flash on a 5 minute
// cooldown" becomes "flash on cooldown", and "闪现五分钟后好" becomes "没闪". Other numbers stay as they
// are.
void unite_durations(std::string& text) {
    for (const std::string_view duration : durations) {
        replace(text, fmt::format("flash back in {}", duration), on_cooldown);
        replace(text, fmt::format("flash will be back in {}", duration), on_cooldown);
        for (const std::string_view cooldown : cooldowns)
            for (const std::string_view before : before_duration)
                replace(text, fmt::format("flash {}{} {}", before, duration, cooldown), on_cooldown);
    }
    for (const std::string_view flash : flash_in_chinese)
        for (const std::string_view duration : durations_zh) {
            for (const std::string_view after : after_duration_zh)
                for (const std::string_view before : before_duration_zh)
                    replace(text, fmt::format("{}{}{}{}", flash, before, duration, after), no_flash);
            for (const std::string_view waiting : waiting_zh)
                replace(text, fmt::format("{}{}{}", flash, waiting, duration), no_flash);
        }
}

}

std::string normalize_report_text(std::string_view line) {
    std::string plain;
    for (const char32_t c : characters(without_full_stop(line))) append_character(plain, plain_character(c));
    const std::string lower = to_lower(plain);
    // Splitting and joining leaves no space at either end, so the look at both neighbours below
    // stays within the text. "对面 zed 没闪" becomes "对面zed没闪", while "enemy mid" keeps its space.
    const std::vector<char32_t> all = characters(with_single_spaces(split_white_space(lower)));
    std::string text;
    for (std::size_t at = 0; at < all.size(); ++at)
        if (all[at] != ' ' || !(is_chinese(all[at - 1]) || is_chinese(all[at + 1]))) append_character(text, all[at]);
    return text;
}

std::optional<std::string> rewrite_report_text(std::string_view line) {
    const std::string normal = normalize_report_text(line);
    // The words are views into normal, which must live until they are joined again.
    auto words = split_white_space(normal);
    std::ranges::replace(words, std::string_view("flashes"), std::string_view("flash"));
    std::string text = with_single_spaces(words);
    name_opponent_and_state(text);
    // This must come before the casts are united: "没用闪" would become "没没闪", which contains a
    // marker and turns a denial into a report.
    if (is_excluded_report(text)) return {};

    unite_chinese_casts(text);
    unite_english_casts(text);
    // An adverb still here stood before no known state. Without it "闪现刚冷却五分钟" reads "闪现冷却五分钟",
    // which unite_durations knows.
    for (const std::string_view adverb : late_adverbs) replace(text, fmt::format("闪现{}", adverb), "闪现");
    unite_durations(text);
    return text;
}

// Expects normalised text, as the tables hold lower case and plain characters. Requests are taken
// off just for the test of the opening word, so "please record who flashed" is seen as a question.
bool is_excluded_report(std::string_view text) {
    const auto holds = [&](std::string_view phrase) { return text.contains(phrase); };
    const auto holds_word = [&](std::string_view word) { return find_word(text, word) != text.npos; };
    const std::string_view said = strip_request_prefixes(text);
    return std::ranges::any_of(excluding, holds) || std::ranges::any_of(excluding_words, holds_word) ||
           std::ranges::any_of(has_flash, holds) ||
           std::ranges::any_of(questions, [&](std::string_view opener) { return said.starts_with(opener); });
}

// Repeats because requests may be stacked. No prefix in the table is empty, so each round shortens
// the text.
std::string_view strip_request_prefixes(std::string_view text) {
    while (true) {
        const auto* const request =
            std::ranges::find_if(requests, [&](std::string_view prefix) { return text.starts_with(prefix); });
        if (request == requests.end()) return text;
        text = trim(text.substr(request->size()));
    }
}

// An English term must stand as a word of its own; a Chinese one may stand anywhere.
std::size_t find_term(std::string_view text, std::string_view term, std::size_t from) {
    return is_ascii(term) ? find_word(text, term, from) : text.find(term, from);
}

bool starts_with_term(std::string_view text, std::string_view term) {
    // Refusing the empty term matters to callers that strip terms in a loop, which would otherwise
    // go on forever.
    if (term.empty() || !text.starts_with(term)) return false;
    // The word must end where the term does: "topaz" doesn't start with "top".
    return !is_ascii(term) || find_word(text, term) == 0;
}

}
