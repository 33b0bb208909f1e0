/*
 * Turns the verdict and the scored factors into a line to speak and a longer one to show. compose
 * picks a reason, up to two supporting points and one action, and drops an action that the others
 * already contain. The spoken line is then cut down in steps, while the caption sheds supporting
 * points. Lines holds references to the caller's data and changes none of it, and the result owns
 * its strings.
 */
#include "coach/questions/duels/strength_lines.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

// Has to match the limit that compare uses for the verdict, or the reason could argue for another
// outcome than the one announced.
constexpr int clear = 2;  // from this total on one side has the better of it

// These two speak of the champions in general rather than of this match, so they give way to
// concrete factors of the same weight.
bool is_general(const StrengthFactor& factor) { return one_of(factor.kind, {"phase", "matchup_prior"}); }

// The one that says most for that side
const StrengthFactor* strongest(const std::vector<StrengthFactor>& factors, int sign) {
    const StrengthFactor* best = nullptr;
    // Compares weight first, then whether the factor is concrete: an Ignite at 1 beats a phase at
    // 1. Full ties keep the earlier factor, as only a higher rank replaces the best.
    const auto rank = [](const StrengthFactor& factor) {
        return std::pair(std::abs(factor.score), !is_general(factor));
    };
    for (const StrengthFactor& factor : factors)
        if (factor.score * sign > 0 && (!best || rank(factor) > rank(*best))) best = &factor;
    return best;
}

// The level that one of them is about to reach, or has just reached, and that decides
std::optional<std::int64_t> decisive_level(std::int64_t own, std::int64_t other) {
    constexpr std::int64_t ultimate = 6;
    const bool are_close = std::abs(own - other) < 2;
    // Goes upward, so the nearest of these levels wins. At 2 against 2 it gives 3, at 4 against 5
    // it gives 6. With a gap of two or more levels nothing is found here.
    for (const std::int64_t level : {2, 3, 6})
        if (are_close && (level == own + 1 || level == other + 1)) return level;
    // Covers a wider lead across level 6, such as 9 against 4. The reverse, 4 against 9, gives
    // nothing.
    return own >= ultimate && other < ultimate ? std::optional(ultimate) : std::nullopt;
}

bool is_short_advice(std::string_view text, std::string_view locale) {
    // Advice with one of these phrases is refused, which includes wording that gives its own
    // verdict on who is stronger and could contradict the computed one.
    constexpr std::string_view cautions[] = {
        "躲控制", "先躲", "小心",   "注意",          "别让他先手", "关键控制",  "开局计划",
        "你强",   "他强", "差不多", "dodge control", "be careful", "watch out", "don't let them engage"};
    // The English phrases are in lower case, so the text is lowered to catch "Be careful" as well.
    const std::string lower = to_lower(text);
    // Counts characters, not bytes, as a Chinese character takes several bytes in UTF-8.
    const std::size_t most = locale == "en-US" ? 80 : 12;
    return !text.empty() && count_characters(text) <= most &&
           std::ranges::none_of(text, [](char c) { return is_ascii_digit(static_cast<unsigned char>(c)); }) &&
           std::ranges::none_of(cautions, [&](std::string_view caution) { return lower.contains(caution); });
}

class Lines {
public:
    // lesson_ is a view of text inside the facts, so the facts have to live as long as this
    // object.
    Lines(std::string_view verdict, const std::vector<StrengthFactor>& factors, int total, const DuelSides& sides,
          const Json& plan, std::string_view locale)
        : verdict_(verdict),
          factors_(factors),
          total_(total),
          s_(sides),
          plan_(plan),
          locale_(locale),
          lesson_(text_of(sides.facts["matchStatic"]["matchupTeaching"])) {}

    SpokenAndShown compose() const {
        const std::string reason = find_reason();
        std::vector<std::string> support = supporting(reason);
        Action action = find_action();
        // Keeps one point from being made twice, for example when the Flash factor has already
        // given the text that the action would repeat. Each string contains an empty action, which
        // then simply stays empty.
        const bool was_said =
            reason.contains(action.text) ||
            std::ranges::any_of(support, [&](const std::string& text) { return text.contains(action.text); });
        if (was_said) action = {};
        return {spoken(reason, action), caption(reason, std::move(support), action.text)};
    }

private:
    // The flag tells spoken that the context may have a shorter wording for this action.
    struct Action {
        std::string text;
        bool is_by_cooldown = false;
    };

    bool is_english() const { return locale_ == "en-US"; }
    std::string_view comma() const { return native_text(locale_, "duel.comma"); }
    std::string of_language(const Json& texts) const { return std::string(text_of(texts[is_english() ? "en" : "zh"])); }

    std::string find_reason() const {
        const StrengthFactor *ours = strongest(factors_, 1), *theirs = strongest(factors_, -1);
        const auto text = [&](const StrengthFactor* factor) { return factor ? factor->text(locale_) : std::string(); };
        // A total of 2 or more needs at least one factor above 0, so ours isn't null here, and
        // likewise for theirs below.
        if (total_ >= clear) return text(ours);
        if (total_ <= -clear) return text(theirs);
        // Even, with points on both sides: the enemy's strongest is named first and the player's
        // follows it.
        if (ours && theirs)
            return native_text(locale_, "duel.but", fmt::arg("one", text(theirs)), fmt::arg("other", text(ours)));
        // Even, with points on one side at most: level and equipment are named in this order, even
        // at score 0.
        std::vector<std::string> known;
        for (std::string_view kind : {"level", "equipment"})
            if (const auto found = std::ranges::find(factors_, kind, &StrengthFactor::kind); found != factors_.end())
                known.push_back(found->text(locale_));
        if (!known.empty()) return join(known, comma());
        const auto general = std::ranges::find_if(factors_, is_general);
        if (general == factors_.end()) return {};
        return general->score < 0 ? however(general->text(locale_)) : general->text(locale_);
    }

    std::string however(const std::string& reason) const {
        return native_text(locale_, "duel.however", fmt::arg("reason", reason));
    }

    std::vector<std::string> supporting(const std::string& reason) const {
        constexpr std::size_t most = 2;
        std::vector<const StrengthFactor*> others;
        // Searching the reason's text also catches both halves of a "but" sentence, so neither
        // half returns as support.
        for (const StrengthFactor& factor : factors_)
            if (factor.score != 0 && !reason.contains(factor.text(locale_))) others.push_back(&factor);
        // Sorted by weight with ties in the order of collection. The last entry is the weakest,
        // which is what caption relies on when it drops one.
        std::ranges::stable_sort(others, std::greater(),
                                 [](const StrengthFactor* factor) { return std::abs(factor->score); });
        if (others.size() > most) others.resize(most);
        std::vector<std::string> texts;
        for (const StrengthFactor* factor : others) {
            // Under a clear verdict a point for the other side is introduced as an exception. An
            // even verdict has no side to contradict, so its points stay plain.
            const bool is_against = std::abs(total_) >= clear && (factor->score > 0) != (total_ > 0);
            texts.push_back(is_against ? however(factor->text(locale_)) : factor->text(locale_));
        }
        return texts;
    }

    // Who is ahead, or plays with a jungler, needs no way to trade.
    bool needs_no_trade() const {
        const auto is_jungler = [](const Json& player) { return ascii_equal(text_of(player["role"]), "JUNGLE"); };
        // Only an explicit false for cooldownAllowed blocks the trade; a missing value doesn't.
        return total_ >= clear || s_.context["cooldownAllowed"].as_bool() == false || is_jungler(s_.own) ||
               is_jungler(s_.target);
    }

    // Removes closing stops, one byte for "." and three for "。" in UTF-8, since sentences adds its
    // own. Advice that isn't short enough comes back empty, and find_action moves on.
    std::string lesson_key() const {
        std::string_view key = trim(text_of(plan_["matchupKey"]));
        while (key.ends_with(".") || key.ends_with("。")) key.remove_suffix(key.ends_with(".") ? 1 : 3);
        return is_short_advice(key, locale_) ? std::string(key) : "";
    }

    std::string level_advice(std::int64_t level) const {
        const std::int64_t own = s_.own_level(), other = s_.target_level();
        // At 6 against 5 the player has got there first, and at 5 against 5 it is a race. At 4
        // against 5 the enemy is the one close to 6, and a total from -1 to 1 then suggests a
        // single trade.
        const std::string_view key = own >= level && other < level ? "duel.reached_first"
                                     : own == level - 1            ? "duel.race"
                                     : std::abs(total_) >= clear   ? "duel.back_off"
                                                                   : "duel.trade_once";
        return native_text(locale_, key, fmt::arg("level", level));
    }

    // The first source with something to say wins: card, lesson, decisive level, cooldown, then
    // the enemy's missing Flash or an Ignite edge.
    Action find_action() const {
        const Json &card = s_.context["cardAction"], &trade = s_.context["cooldownAction"];
        const bool is_blocked = needs_no_trade(), has_lesson = s_.context["teachingApplies"].as_bool() == true;
        if (std::string text = of_language(card); !is_blocked && !text.empty()) return {std::move(text)};
        // The lesson is used only where there is no card at all, so a blocked card doesn't let it
        // in. The block itself doesn't apply to the lesson.
        if (card.is_null() && has_lesson && s_.facts["matchStatic"]["matchupTeaching"].is_text())
            if (std::string key = lesson_key(); !key.empty()) return {std::move(key)};
        if (const auto level = decisive_level(s_.own_level(), s_.target_level())) return {level_advice(*level)};
        // The cooldown is left out as soon as the context or the facts hold a lesson.
        if (std::string text = of_language(trade); !is_blocked && !has_lesson && trim(lesson_).empty() && !text.empty())
            return {std::move(text), true};
        // Advice to go for the kill needs that mode and a total no worse than -1, so it never
        // follows a "weak" verdict.
        if (s_.mode != "kill" || total_ < -1) return {};
        if (s_.context["flashDown"].as_bool() == true) return {std::string(native_text(locale_, "duel.flash"))};
        // Both sides must be known: an enemy whose spells are unknown gives no edge.
        const bool has_edge = has_ignite(s_.own) == true && has_ignite(s_.target) == false;
        return {has_edge ? std::string(native_text(locale_, "duel.ignite.ours")) : ""};
    }

    // Ends each piece with the locale's stop and skips those that trim_sentence_piece rejects, so
    // callers can pass parts that may be empty.
    std::string sentences(std::initializer_list<std::string_view> parts) const {
        const std::string_view stop = is_english() ? "." : "。", gap = is_english() ? " " : "";
        std::string line;
        for (const std::string_view part : parts) {
            const auto piece = trim_sentence_piece(part, locale_);
            if (!piece) continue;
            if (!line.empty()) line += gap;
            line += *piece;
            line += stop;
        }
        return line;
    }

    std::string caption(const std::string& reason, std::vector<std::string> support, const std::string& action) const {
        constexpr std::size_t longest = 60;
        for (;;) {
            std::string line = sentences({verdict_, reason, join(support, comma()), action});
            // English captions are never shortened. A Chinese one loses its weakest support until
            // it has at most 60 characters, and is returned even if longer once none is left.
            if (is_english() || support.empty() || count_characters(line) <= longest) return line;
            support.pop_back();
        }
    }

    // First the reason has to go, then the action.
    std::string spoken(const std::string& reason, const Action& action) const {
        const std::size_t longest = is_english() ? 110 : 36;
        const auto is_too_long = [&](const std::string& line) { return count_characters(line) > longest; };
        std::string line = sentences({verdict_, reason, action.text});
        std::string to_do = action.text;
        // A shorter cooldown wording is tried before anything is dropped, so the reason may
        // survive. Without one the full wording stays.
        if (is_too_long(line) && action.is_by_cooldown) {
            const Json& shorter = s_.context["cooldownAction"][is_english() ? "shortEn" : "shortZh"];
            to_do = shorter.as_text().value_or(to_do);
            line = sentences({verdict_, reason, to_do});
        }
        if (is_too_long(line)) line = sentences({verdict_, to_do});
        // The verdict alone is the last resort and goes out whatever its length.
        return is_too_long(line) ? sentences({verdict_}) : line;
    }

    // Apart from the total these are views and references, so compose has to run while the
    // caller's values exist.
    const std::string_view verdict_;
    const std::vector<StrengthFactor>& factors_;
    const int total_;
    const DuelSides& s_;
    const Json& plan_;
    const std::string_view locale_, lesson_;
};

}

SpokenAndShown strength_lines(std::string_view verdict, const std::vector<StrengthFactor>& factors, int total,
                              const DuelSides& sides, const Json& plan, std::string_view locale) {
    // The temporary lives until compose has returned, and the strings it hands back are
    // independent of it.
    return Lines(verdict, factors, total, sides, plan, locale).compose();
}

}
