/*
 * Reworks a finished damage answer in two steps on the same ComboTelling. shorten_caption keeps
 * the long caption in the evidence and rebuilds the details from kill line, costliest misses,
 * assumptions and kept sentences. If the player named an ability that misses, tell_missed then
 * puts that result first, or replaces line and caption where he also asked for a kill line or
 * ignite. Both work from evidence and analysis that must be complete before finish_damage_answer
 * is called.
 */
#include "coach/questions/combos/damage_telling.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/combo/skill_impact.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

class DamageTelling {
public:
    DamageTelling(ComboTelling& telling, const ReckonedCombo& combo)
        : told_(telling), combo_(combo), analysis_(combo.analysis), locale_(combo.locale) {}

    void shorten_caption() {
        // Must come before details is cleared below, since caption() is made from opening and
        // details.
        told_.evidence.set("captionDetail", told_.caption());
        std::vector<std::string> parts;
        if (std::string kills = kill_line(); !kills.empty()) parts.push_back(std::move(kills));
        std::vector<SkillImpact> impacts;
        for (const SlotLoss* loss : reviewed_losses(analysis_)) impacts.push_back({loss->slot, loss->damage_without});
        // At most two lines, and reviewed_losses has the costliest first, so these are the two
        // worst misses.
        for (std::string& line : skill_impact_lines(impacts, is_english(locale_), 2)) parts.push_back(std::move(line));
        told_.details.clear();
        if (!parts.empty()) {
            std::string sentence = join(parts, is_english(locale_) ? "; " : "，") + std::string(full_stop(locale_));
            // Only the first byte is replaced. The text can't be empty here because the full stop
            // was added. For Chinese this is one byte of a longer character, which has to come
            // through unchanged.
            sentence.replace(0, 1, ascii_upper(sentence.substr(0, 1)));
            add(sentence);
        }
        add(assumption());
        for (const std::string& sentence : told_.kept) add(sentence);
    }

    // Cases are decided in order: ability not in the combo, no further wish, ability that can't
    // miss, and last a miss together with a wish for ignite or a kill line. The last one replaces
    // line and opening and drops the details, because these were told for the combo with every
    // hit.
    void tell_missed(std::string_view slot) {
        const std::int64_t total = in_tens(analysis_.total);
        const auto found = std::ranges::find(analysis_.losses, slot, &SlotLoss::slot);
        const bool is_known = found != analysis_.losses.end(), is_reviewed = is_known && found->is_missable;
        const bool asks_more = combo_.question.wants("killLineRequested") || combo_.question.wants("igniteRequested");
        const auto say_missed = [&](const char* key) {
            // The 0 is a filler for an ability without a loss entry; the end iterator must not be
            // read.
            return say(key, fmt::arg("skill", slot), fmt::arg("total", total),
                       fmt::arg("left", is_known ? in_tens(found->damage_without) : 0));
        };
        told_.evidence.set("missedSlot", slot);
        if (!combo_.question.has(slot)) return put_first(say_missed("missed.not_used"));
        const bool never_misses = surely_hits(combo_.question.champion, slot);
        if (!asks_more)
            return put_first(say_missed(never_misses  ? "missed.never_in_all"
                                        : is_reviewed ? "missed.left"
                                                      : "missed.unreviewed"));
        if (never_misses) return say_it_cannot(say_missed("missed.never"));

        std::string text = say_missed(is_reviewed ? "missed.left_only" : "missed.unreviewed_only");
        if (combo_.question.wants("igniteRequested"))
            text +=
                is_reviewed && analysis_.ignite
                    ? say("missed.with_ignite", fmt::arg("total", in_tens(found->damage_without + *analysis_.ignite)))
                    : say("missed.ignite_uncertain");
        if (combo_.question.wants("killLineRequested")) {
            text += say("missed.line_uncertain");
            // Overwrites a threshold stored earlier under this key, which was reckoned with the
            // missed ability included.
            told_.evidence.set("killLine",
                               Json::object({{"available", false}, {"reason", "missed_skill_threshold_unavailable"}}));
        }
        told_.line = told_.opening = text + std::string(full_stop(locale_));
        told_.details.clear();
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }
    std::string_view gap() const { return is_english(locale_) ? " " : ""; }
    void add(std::string_view sentence) {
        if (!sentence.empty()) told_.details += std::string(gap()) + std::string(sentence);
    }
    // The spoken line is replaced, while the caption keeps its old opening behind the new
    // sentence.
    void put_first(const std::string& sentence) {
        told_.line = sentence;
        told_.opening = sentence + std::string(gap()) + told_.opening;
    }
    // The ability can't miss, so the old answer still holds and the sentence goes in front of it.
    // For the spoken line the whole old text is tried first, then the text without its
    // "missed.ready" start. If both are too long, the line stays unchanged and the remark stands
    // in the caption alone.
    void say_it_cannot(const std::string& sentence) {
        told_.opening = sentence + std::string(gap()) + told_.opening;
        const std::string ready = say("missed.ready");
        const std::string_view line = told_.line;
        const std::string shorter(line.starts_with(ready) ? line.substr(ready.size()) : line);
        for (const std::string& rest : {told_.line, shorter}) {
            const std::string both = sentence + std::string(gap()) + rest;
            // Compared with the limit directly rather than by SpokenLine::fits, since the old line
            // already ends with its full stop.
            if (count_characters(both) > longest_line(locale_)) continue;
            told_.line = both;
            return;
        }
    }

    bool has_presentation() const { return std::as_const(told_.evidence)["killLinePresentation"].is_object(); }
    // Depends on killLinePresentation in the evidence. Marked as unavailable, it yields the
    // reason. Where it is missing, the total with ignite is told if there is one, otherwise
    // nothing.
    std::string kill_line() const {
        const Json& presentation = std::as_const(told_.evidence)["killLinePresentation"];
        if (presentation["available"] == Json(false))
            return say(presentation["reason"] == Json("unmodeled_damage_delay") ? "damage.delayed" : "damage.no_line");
        if (!has_presentation())
            return analysis_.ignite
                       ? say("damage.with_ignite", fmt::arg("total", in_tens(analysis_.total + *analysis_.ignite)))
                       : std::string();
        const KillLine &plain = analysis_.kill_line, &ignited = analysis_.kill_line_with_ignite;
        const std::int64_t health = tens_below(plain.health), with_ignite = tens_below(ignited.health);
        // The first match wins, from the strongest statement to the weakest. Thresholds are
        // compared after rounding down: 842 and 848 both give 840, so one line is told; 842 and
        // 955 give 840 and 950, so both are.
        const char* key = plain.is_whole()                           ? "damage.kills"
                          : ignited.is_whole() && plain.kills()      ? "damage.kills_with_ignite"
                          : ignited.is_whole()                       ? "damage.kills_only_with_ignite"
                          : !plain.kills()                           ? "damage.line_only_with_ignite"
                          : ignited.kills() && with_ignite != health ? "damage.both_lines"
                                                                     : "damage.line";
        return say(key, fmt::arg("health", health), fmt::arg("ignited", with_ignite));
    }

    std::string assumption() const {
        const ComboCoverage& coverage = analysis_.coverage;
        const bool has_caveats = !coverage.left_out.empty() || !coverage.unverified.empty();
        const bool kills = analysis_.kill_line.is_whole();
        // That his health is unknown matters only where a threshold was told; a combo that kills
        // from full health doesn't need the remark.
        const bool asks_for_line =
            std::as_const(told_.evidence)["killLinePresentation"]["available"] == Json(true) && !kills;
        return say("damage.assumes", fmt::arg("caveats", has_caveats ? say("damage.caveats") : ""),
                   fmt::arg("health", asks_for_line ? say("damage.health_unknown") : ""));
    }

    ComboTelling& told_;
    const ReckonedCombo& combo_;
    const ScenarioAnalysis& analysis_;
    const std::string_view locale_;
};

}

// The pointers lead into analysis.losses, so the analysis must outlive the result. Equal losses
// keep their order, as the sort is stable.
std::vector<const SlotLoss*> reviewed_losses(const ScenarioAnalysis& analysis) {
    std::vector<const SlotLoss*> found;
    for (const SlotLoss& loss : analysis.losses)
        if (loss.is_missable) found.push_back(&loss);
    std::ranges::stable_sort(found, std::greater{}, [](const SlotLoss* loss) { return loss->loss; });
    return found;
}

// The order matters: tell_missed may clear the details, and shorten_caption would fill them again.
// It would also store the sentence about the miss as part of the long caption.
void finish_damage_answer(ComboTelling& telling, const ReckonedCombo& combo) {
    DamageTelling told(telling, combo);
    told.shorten_caption();
    if (const auto missed = combo.question.intent["missedSlot"].as_text()) told.tell_missed(*missed);
}

}
