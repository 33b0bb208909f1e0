/*
 * Builds the list of expected words from a fixed vocabulary and the names of the champions in the
 * current match. Nothing comes back when the match is out of date or does not show exactly two
 * known teams. The fixed words go in first, so the champions share what room they leave.
 */
#include "coach/voice/hot_words.hpp"
#include <algorithm>
#include <ranges>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view always[] = {"Flash",  "闪现", "top",  "jungle", "mid",  "ADC",    "support",
                                       "上单",   "打野", "中单", "下路",   "辅助", "多打少", "少打多",
                                       "远古龙", "团灭", "经济", "领先",   "落后", "复活"};

// In the order of their ids; none unless two teams play.
std::set<std::int64_t> champions_of(const LiveMatch& match) {
    std::set<std::int64_t> ids;
    std::set<Team> teams;
    for (const LivePlayer& player : match.players) {
        if (player.team != Team::unknown) teams.insert(player.team);
        if (player.champion_id) ids.insert(*player.champion_id);
    }
    return teams.size() == 2 ? ids : std::set<std::int64_t>();
}

// What the recogniser can take
class WordList {
public:
    // The count of words so far equals the commas needed before the new one: with "top" and "mid"
    // held, "ADC" makes 6 + 2 + 3 = 11 bytes. A word that doesn't fit is passed over, and a
    // shorter one may still get in later. Only views are kept, so the words must live until text()
    // is called.
    void add(std::string_view word) {
        constexpr std::size_t most = 64, longest = 767;
        const bool is_known =
            std::ranges::any_of(words_, [&](std::string_view other) { return ascii_equal(other, word); });
        if (word.empty() || word.find_first_of(",\n\r") != word.npos || is_known || words_.size() == most ||
            size_ + words_.size() + word.size() > longest)
            return;
        words_.push_back(word);
        size_ += word.size();
    }
    std::string text() const { return fmt::format("{}", fmt::join(words_, ",")); }

private:
    std::vector<std::string_view> words_;
    std::size_t size_ = 0;
};

}

std::string build_asr_hotwords(const FlashTimerState& timers, std::uint64_t now_ms) {
    constexpr std::size_t most_champions = 10;
    if (!timers.is_fresh(now_ms)) return {};
    const std::set<std::int64_t> champions = champions_of(timers.match().game);
    if (champions.empty()) return {};

    WordList words;
    std::ranges::for_each(always, [&](std::string_view word) { words.add(word); });
    for (const std::int64_t id : champions | std::views::take(most_champions)) {
        const Json& champion = champion_localization_catalog()["champions"][std::to_string(id)];
        for (const Json* name :
             {&champion["names"]["en-US"], &champion["commonNames"]["zh-CN"], &champion["titles"]["zh-CN"]})
            words.add(text_of(*name));
    }
    return words.text();
}

}
