/*
 * Composes the spoken line of a combo answer within the length that SpokenLine allows. The header
 * with the damage comes first, in a wording short enough to leave room for the ignite clause and
 * the scenario note. After it come ignite, note, best variant and greatest loss, and each is left
 * out if it no longer fits. tell_combo takes caption and evidence from combo_caption and puts this
 * line in.
 */
#include "coach/questions/combos/combo_telling.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "coach/combo/skill_impact.hpp"
#include "coach/questions/combos/combo_caption.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

bool is_spell_action(std::string_view action) { return one_of(action, {"Q", "W", "E", "R"}); }

class ComboLine {
public:
    explicit ComboLine(const ReckonedCombo& combo)
        : combo_(combo), question_(combo.question), analysis_(combo.analysis), locale_(combo.locale) {}

    // Note and ignite are made first because the header's wording depends on their length. In
    // English a note of 20 characters and an ignite clause of 25 reserve 22 + 27 = 49, so the
    // header suits with up to 110 - 1 - 49 = 60. Ignite is added with the note's room still
    // reserved: if both don't fit, the note is preferred.
    std::string text() const {
        const std::string note = combo_.scenario_note(), ignite = ignite_piece();
        const std::size_t note_room = note.empty() ? 0 : count_characters(note) + (is_english(locale_) ? 2 : 1);
        const std::size_t ignite_room = ignite.empty() ? 0 : count_characters(ignite) + (is_english(locale_) ? 2 : 1);
        SpokenLine line(locale_, header(note_room + ignite_room));
        line.add(ignite, is_english(locale_) ? "; " : "，", note_room);
        line.add(note);
        line.add(best_variant());
        line.add(greatest_loss());
        return line.ended();
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    // The fullest one that leaves room for the rest
    std::string header(std::size_t reserve) const {
        const std::string version =
            question_.is_data_current ? "" : say("combos.version", fmt::arg("version", combo_data_version()));
        // The notes are matched by their Chinese wording, "not learned", whatever the locale of
        // the answer. Rewording those notes would turn this off without an error.
        const bool lacks_spell = std::ranges::any_of(analysis_.base.left_out, [](const std::string& note) {
            return note.contains("未学习") || note.contains("未学或");
        });
        const bool has_spell = std::ranges::any_of(question_.actions, is_spell_action);
        const auto with_figure = [&](std::string_view key, std::string_view prefix) {
            const std::string precision = combo_.precision_key();
            return say(key, fmt::arg("version", prefix), fmt::arg("skills", skills()),
                       fmt::arg("precision", say("combos.precision." + precision)), fmt::arg("unit", combo_.unit()),
                       fmt::arg("total", in_tens(analysis_.total)));
        };
        const std::string_view compact = !has_spell    ? "combos.header.landed"
                                         : lacks_spell ? "combos.header.learned"
                                                       : "combos.header.ready";
        // The compact wording is also the first choice where an ability isn't learned, and in
        // Chinese where the player named no actions. Then the first two attempts below are the
        // same text.
        const bool is_compact = lacks_spell || (!question_.is_explicit && !is_english(locale_));
        const std::string full = with_figure(is_compact  ? compact
                                             : has_spell ? "combos.header.stated"
                                                         : "combos.header.attacks",
                                             version);
        const auto suits = [&](std::string_view text) { return SpokenLine(locale_, std::string(text)).fits(reserve); };
        if (suits(full)) return full;
        std::string shorter = with_figure(compact, version);
        // A compact text can turn out no shorter than the full one in some language; then the full
        // one stays.
        if (count_characters(shorter) >= count_characters(full)) shorter = full;
        if (suits(shorter) || version.empty()) return shorter;
        // The version remark goes last, and only if that shortens the text. This result isn't
        // checked against the reserve: the header is spoken in any case, and the pieces after it
        // give way.
        const std::string shortest = with_figure(compact, "");
        return count_characters(shortest) < count_characters(shorter) ? shortest : shorter;
    }
    std::string skills() const {
        if (!question_.is_explicit) return say("combos.full");
        std::vector<std::string> named;
        // Each ability and the basic attack is named once, in the order of first use, and other
        // actions are passed over: Q, AA, W, AA, ITEM gives Q, AA, W.
        for (const std::string& action : question_.actions)
            if ((is_spell_action(action) || action == "AA") && std::ranges::find(named, action) == named.end())
                named.push_back(action);
        return listed_actions(named, locale_);
    }

    std::string ignite_piece() const {
        // The sum is rounded, not its parts: 634 and 83 make 717, told as 720, beside a header
        // that says 630. Without an ignite figure, ignite is mentioned only if the player asked
        // for it.
        if (analysis_.ignite)
            return say("combos.with_ignite", fmt::arg("total", in_tens(analysis_.total + *analysis_.ignite)));
        if (!question_.wants("igniteRequested")) return {};
        return say(question_.player.has_spell(SummonerSpell::ignite) ? "combos.no_ignite" : "combos.ignite_unknown");
    }

    std::string best_variant() const {
        constexpr double worth_telling = 0.1;
        const VariantGain* best = nullptr;
        // The gain must be more than a tenth of the total: above 80 for a combo of 800. Of equal
        // gains the later one wins, because of >=.
        for (const VariantGain& variant : analysis_.variants)
            if (variant.gain > worth_telling * analysis_.total && (!best || variant.gain >= best->gain))
                best = &variant;
        if (!best) return {};
        return say("combos.variant", fmt::arg("condition", combo_.condition_label(best->condition)),
                   fmt::arg("damage", in_tens(best->damage)));
    }
    std::string greatest_loss() const {
        constexpr double worth_telling = 0.25;
        const SlotLoss* greatest = nullptr;
        // Only losses marked as missable count, and only above a quarter of the total: more than
        // 200 of 800. Equal losses go to the later slot.
        for (const SlotLoss& loss : analysis_.losses)
            if (loss.is_missable && loss.loss > worth_telling * analysis_.total &&
                (!greatest || loss.loss >= greatest->loss))
                greatest = &loss;
        if (!greatest) return {};
        const SkillImpact impact{greatest->slot, greatest->damage_without};
        // front() needs at least one line back for the single impact that is handed over.
        return skill_impact_lines({&impact, 1}, is_english(locale_), 1).front();
    }

    // References into the caller's data, so a ComboLine must not outlive the ReckonedCombo it was
    // made from.
    const ReckonedCombo& combo_;
    const ComboQuestion& question_;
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
