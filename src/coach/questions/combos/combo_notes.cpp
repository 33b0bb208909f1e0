#include "base/core/json_fields.hpp"
#include "coach/questions/combos/combo_telling.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

// The model's own notes are Chinese; those that an English answer has words for
constexpr std::pair<std::string_view, std::string_view> notes_in_english[] = {
    {"假设人形", "starting in human form"},
    {"假设人形起手", "starting in human form"},
    {"Q剑锋命中", "Q edge must hit"},
    {"W牵引命中", "W pull must hit"},
    {"通碧Q命中", "Calibrum Q must hit"},
    {"R只算初段", "only R's first hit is counted"},
    {"W蓄满后引爆", "W must fully charge before triggering"},
    {"踩夹后接普攻", "attack after the trap triggers"},
    {"重复施法需冷却", "repeat casts require cooldown"},
    {"R随对方血量变化", "R varies with hypothetical health"},
    {"W蓄满，R随血量变化", "W fully charged; R varies with health"},
};

std::string model_note(const ComboCombat& combat, bool in_english) {
    for (const std::string_view note : combat.conditions) {
        if (!in_english) return std::string(note);
        for (const auto& [chinese, english] : notes_in_english)
            if (note == chinese) return std::string(english);
    }
    return {};
}

}

std::string ReckonedCombo::precision_key() const {
    const ComboCoverage& coverage = analysis.coverage;
    if (coverage.grade == "untested" || !coverage.unverified.empty()) return "partial";
    return coverage.grade == "under" || !coverage.left_out.empty() ? "at_least" : "approx";
}

std::string ReckonedCombo::scenario_note() const {
    const bool in_english = is_english(locale);
    if (const auto assumption = combo_assumption(question.champion, question.actions, in_english))
        return std::string(*assumption);
    const std::string note = model_note(analysis.base, in_english);
    return note.empty() ? defenses.short_note(locale) : note;
}

std::string ReckonedCombo::condition_label(std::string_view key) const {
    constexpr std::uint64_t heartsteel = 3084;
    const std::string_view champion = question.champion;
    std::string of_champion;
    if ((key == "isolated" && one_of(champion, {"kaisa", "mordekaiser", "masteryi"})) ||
        (key == "max_distance" && one_of(champion, {"hecarim", "fizz"})))
        of_champion = fmt::format("_{}", champion);
    if (key == "charged" && champion == "vi" && question.has("Q") && CarriedItems(question.player).has(heartsteel))
        of_champion = "_heartsteel";
    return std::string(native_text(locale, fmt::format("condition.{}{}", key, of_champion)));
}

}
