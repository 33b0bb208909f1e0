#include "coach/questions/scoreboard/pace.hpp"
#include <algorithm>
#include <array>
#include "base/core/numbers.hpp"
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach::scores {

namespace {

constexpr double first_wave = 90;  // before it nobody earns anything

LiveAnswer with_pace(const ScoreQuestion& question, double missing, double gathered, LiveAnswer answer) {
    constexpr double minute = 60, early = 180;  // when nobody can tell yet
    constexpr double far = 25;                  // until when a match may be over
    if (question.context.game_time < early || gathered <= 0 || missing <= 0) return answer;
    const double minutes = missing * (question.context.game_time - first_wave) / gathered / minute;
    if (minutes > far) return answer;
    return answer_with_second(
        std::move(answer),
        question.text("score.pace", fmt::arg("minutes", std::max<std::int64_t>(rounded_i64(minutes), 1))));
}

}

LiveAnswer with_time_to_level(const ScoreQuestion& question, const LivePlayer& player, std::uint64_t level,
                              LiveAnswer answer) {
    // The experience that each level takes, from the first on
    constexpr std::array<double, 18> takes{0,    280,  660,  1140, 1720,  2400,  3180,  4060,  5040,
                                           6120, 7300, 8580, 9960, 11440, 13020, 14700, 16480, 18360};
    const std::uint64_t now = player.level.value_or(0);
    if (now == 0 || now >= level || level > takes.size()) return answer;
    // Nobody sees how far he is on the way to the next one.
    const double gathered = (takes[now - 1] + takes[now]) / 2;
    return with_pace(question, takes[level - 1] - gathered, gathered, std::move(answer));
}

LiveAnswer with_time_to_earn(const ScoreQuestion& question, std::int64_t gold, LiveAnswer answer) {
    constexpr std::int64_t at_start = 500;
    const LiveMatch& match = question.match();
    const auto items = match.me() ? items_worth(item_prices_of(match), *match.me()) : std::nullopt;
    if (!items || !match.own.gold) return answer;
    return with_pace(question, static_cast<double>(gold), static_cast<double>(*items - at_start) + *match.own.gold,
                     std::move(answer));
}

}
