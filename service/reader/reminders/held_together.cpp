#include "service/reader/reminders/held_together.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

namespace {

bool is_lineup(std::string_view phrase) { return phrase.contains("阵容") || phrase.ends_with("的英雄"); }

bool is_news(std::string_view phrase) { return has_any(phrase, {"刷新", "拿下", "被击杀", "摧毁", "发生", "团灭"}); }

// Who is dead or alive, and not the second in which he dies or comes back
std::string as_state(const std::string& phrase) {
    if (one_of(phrase, {"我方被团灭", "敌方打出团灭"})) return "我方至少5人60秒内复活";
    if (one_of(phrase, {"对方被我方团灭", "我方打出团灭"})) return "敌方至少5人60秒内复活";
    if (!phrase.ends_with("阵亡") && !phrase.ends_with("复活")) return phrase;
    const std::string_view subject =
        std::string_view(phrase).substr(0, phrase.size() - std::string_view("阵亡").size());
    if (phrase.ends_with("阵亡")) return fmt::format("{}死亡", subject);
    return !subject.ends_with("内") ? fmt::format("{}存活", subject) : phrase;
}

}

void hold_together(std::vector<std::string>& phrases, bool is_once) {
    constexpr std::size_t most = 6;
    const auto any = [&](auto is_it) { return std::ranges::any_of(phrases, is_it); };
    // Two hardly ever die within the same second. Who has left his lane is watched together with the death that
    // follows.
    const bool is_roam = any([](std::string_view phrase) { return phrase.contains("游走或消失"); });
    if (phrases.size() > 1 && !is_roam) std::ranges::transform(phrases, phrases.begin(), as_state);
    if (phrases.size() == most) return;
    // Who plays is known from the first second on: that is told once, at the start.
    if (std::ranges::all_of(phrases, is_lineup)) phrases.emplace_back("开局说一次");
    // The match begins in base, too.
    if (is_once && phrases == std::vector<std::string>{"我在我方高地"}) phrases.emplace_back("开局120秒");
    // People pass the pits all through the match: it's told only while the monster is there.
    for (const char* monster : {"大龙", "小龙"})
        if (!any(is_news) &&
            any([&](std::string_view phrase) { return phrase.contains(fmt::format("在{}附近露过头", monster)); }))
            phrases.push_back(fmt::format("{}已经刷新且还没被拿", monster));
}

}
