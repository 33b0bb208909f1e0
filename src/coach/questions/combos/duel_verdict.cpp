/*
 * Weighs the figures of two combos against each other and words the outcome in a short line. The
 * grades from trust_in travel in DuelFigures and decide how much duel_verdict may claim; a claim
 * without enough trust keeps its default, so the wording leaves it out. DuelStory then brings
 * figures and verdict together for duel_line. It holds them by reference, so both must outlive
 * that call.
 */
#include "coach/questions/combos/duel_verdict.hpp"
#include <algorithm>
#include <cmath>
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view conqueror_code = "rune:conqueror_adaptive_and_prior_stacks";

// Clamped before the cast, since converting a double beyond int's range is undefined. A ratio of
// 1.3 gives 13 and ends as 10.
int whole_tenths(double tenths) { return static_cast<int>(std::clamp(tenths, 0.0, 10.0)); }

class DuelLine {
public:
    DuelLine(const DuelStory& story, std::string_view locale) : story_(story), locale_(locale) {}

    std::optional<std::string> text() const {
        // An empty text means there is nothing to say on that point. The order of the three
        // depends on what is most pressing: a deadly enemy, then a question about killing, then
        // the trade.
        const std::string lead = this->lead(), trade = this->trade(), &kills = story_.kill_line;
        std::string first, second;
        if (story_.verdict.nearly_kills) {
            first = lead;
            second = kills;
        } else if (story_.is_about_killing) {
            first = kills.empty() ? lead : kills;
            second = lead;
        } else {
            first = !trade.empty() ? trade : !lead.empty() ? lead : kills;
            second = kills;
        }
        if (first.empty()) return {};
        SpokenLine line(locale_, first);
        // Both can be the same text, for instance the lead when the kill line is empty, and it
        // must not be said twice.
        if (second != first) line.add(second);
        return line.fits(0) ? std::optional(line.ended()) : std::nullopt;
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    std::string lead() const {
        const DuelVerdict& verdict = story_.verdict;
        if (verdict.nearly_kills) {
            if (story_.figures.key_spell && verdict.is_won_after_dodge)
                return say("exchange.dodge", fmt::arg("skill", *story_.figures.key_spell));
            return say(verdict.kills_now ? "exchange.deadly" : "exchange.nearly_deadly");
        }
        if (verdict.edge == DuelVerdict::Edge::unknown) return {};
        // Indexed by Edge, so the order must match the enum. Edge::unknown has no entry here and
        // has to return before this.
        constexpr const char* edges[] = {"exchange.ours", "exchange.even", "exchange.theirs"};
        return say("exchange.verdict", fmt::arg("edge", say(edges[static_cast<int>(verdict.edge)])),
                   fmt::arg("ours", tenths(verdict.our_tenths)), fmt::arg("theirs", tenths(verdict.their_tenths)));
    }
    std::string tenths(int count) const {
        return is_english(locale_) ? fmt::format("{}%", count * 10) : tenths_in_words(count);
    }

    std::string trade() const {
        if (!story_.trade) return {};
        const DuelTrade& trade = *story_.trade;
        const std::string text =
            say(trade.is_approximate ? "exchange.trade_approximate" : "exchange.trade", fmt::arg("ours", trade.ours),
                fmt::arg("our_damage", in_tens(trade.our_damage)), fmt::arg("theirs", trade.theirs),
                fmt::arg("their_damage", in_tens(trade.their_damage)));
        // The advice goes first and the trade is joined to it, which is why its own full stop is
        // taken off.
        if (story_.cooldown_advice.empty()) return text;
        SpokenLine line(locale_, without_full_stop(story_.cooldown_advice));
        line.add(text);
        return line.text;
    }

    const DuelStory& story_;
    const std::string_view locale_;
};

}

Trust trust_in(const ComboCoverage& coverage) {
    // Unrecognised grades end as none. An unverified code other than the one above also gives
    // none, whatever the grade, while that one alone merely lowers full to with_caveats.
    const Trust graded = coverage.grade == "matched" ? Trust::full
                         : coverage.grade == "under" ? Trust::with_caveats
                         : coverage.grade == "over"  ? Trust::reads_high
                                                     : Trust::none;
    const auto is_other = [](const std::string& code) { return code != conqueror_code; };
    if (std::ranges::any_of(coverage.unverified, is_other)) return Trust::none;
    const bool has_caveats = !coverage.unverified.empty() || !coverage.left_out.empty();
    return graded == Trust::full && has_caveats ? Trust::with_caveats : graded;
}

std::optional<DuelVerdict> duel_verdict(const DuelFigures& f) {
    // NaN would slip through the comparisons below as false and reach the integer cast, so one bad
    // figure voids the whole verdict.
    for (const double value : {f.our_ratio, f.their_ratio, f.their_now, f.their_all_in, f.our_health, f.key_spell_gain})
        if (!std::isfinite(value)) return {};
    if (f.our_health <= 0) return {};
    constexpr double nearly = 0.9, survivable = 0.7, clear_lead = 0.15;
    DuelVerdict verdict;
    // Relies on the order of Trust: full and with_caveats pass. Figures that read high could warn
    // of a death that isn't coming.
    if (f.theirs <= Trust::with_caveats) {
        verdict.nearly_kills = f.their_now >= nearly * f.our_health;
        // With 1000 health, an all-in of 1100 and a key spell adding 450, 650 remains, within the
        // 700 that counts as survivable.
        verdict.is_won_after_dodge = verdict.nearly_kills && f.is_enemy_trusted() && f.key_spell &&
                                     survivable * f.our_health >= std::max(f.their_all_in - f.key_spell_gain, 0.0);
    }
    if (f.ours == Trust::full && f.is_enemy_trusted()) {
        // Leads under 0.15 either way count as even: 0.62 against 0.50 is even, 0.70 against 0.50
        // is ours.
        const double lead = f.our_ratio - f.their_ratio;
        verdict.edge = lead >= clear_lead    ? DuelVerdict::Edge::ours
                       : lead <= -clear_lead ? DuelVerdict::Edge::theirs
                                             : DuelVerdict::Edge::even;
    }
    verdict.kills_now = f.their_now >= f.our_health;
    // Rounded against the player on both sides: 0.68 of ours becomes 6 tenths, 0.61 of theirs
    // becomes 7.
    verdict.our_tenths = whole_tenths(std::floor(f.our_ratio * 10));
    verdict.their_tenths = whole_tenths(std::ceil(f.their_ratio * 10));
    return verdict;
}

std::optional<std::string> duel_line(const DuelStory& story, std::string_view locale) {
    return DuelLine(story, locale).text();
}

}
