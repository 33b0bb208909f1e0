#include "coach/questions/combos/combo_telling.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/combo/skill_impact.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/combos/combo_caption.hpp"
#include "coach/questions/combos/combo_words.hpp"
#include "coach/questions/combos/plain_words.hpp"

namespace tarnivel::coach {

namespace {

// How much it deals, from which health that kills, and one condition
class ComboLine {
public:
    explicit ComboLine(const ReckonedCombo& combo) : combo_(combo), analysis_(combo.analysis), locale_(combo.locale) {}

    std::string text() const {
        const std::string_view next = is_english(locale_) ? ". " : "；";
        const std::string note = this->note();
        const std::size_t note_room = note.empty() ? 0 : count_characters(note) + next.size();
        SpokenLine line(locale_, begin_sentence(damage_words(combo_), locale_));
        line.add(begin_sentence(kill_words(combo_, WithIgnite::unless_needed), locale_), next, note_room);
        for (const std::string& condition : {note, best_variant(), greatest_loss()})
            if (line.add(condition)) break;
        return line.ended();
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    // That damage depends on the enemy's health is no news to who hears from which health it kills.
    std::string note() const {
        std::string note = combo_.scenario_note();
        return note == say("required.r_by_health") ? "" : note;
    }

    std::string best_variant() const {
        constexpr double worth_telling = 0.1;
        const VariantGain* best = nullptr;
        for (const VariantGain& variant : analysis_.variants)
            if (variant.gain > worth_telling * analysis_.total && (!best || variant.gain >= best->gain))
                best = &variant;
        if (!best) return {};
        return say("combos.variant", fmt::arg("condition", combo_.condition_label(best->condition)),
                   fmt::arg("damage", in_tens(best->damage)));
    }
    std::string greatest_loss() const {
        constexpr double worth_telling = 0.25,
                         nothing = 5;  // of a single ability nothing is left, which goes without saying
        const SlotLoss* greatest = nullptr;
        for (const SlotLoss& loss : analysis_.losses)
            if (loss.is_missable && loss.loss > worth_telling * analysis_.total && loss.damage_without >= nothing &&
                (!greatest || loss.loss >= greatest->loss))
                greatest = &loss;
        if (!greatest) return {};
        const SkillImpact impact{greatest->slot, greatest->damage_without};
        return skill_impact_lines({&impact, 1}, is_english(locale_), 1).front();
    }

    const ReckonedCombo& combo_;
    const ScenarioAnalysis& analysis_;
    const std::string_view locale_;
};

}

ComboTelling tell_combo(const ReckonedCombo& combo) {
    ComboTelling telling = combo_caption(combo);
    telling.line = ComboLine(combo).text();
    return telling;
}

}
