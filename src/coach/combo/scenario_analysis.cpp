/*
 * Reckons a combo once as it is and then again under changed assumptions, to show how far its
 * damage depends on them. The plain result comes first, since the gains from conditions and the
 * losses from missed abilities are measured against its total. Conditions that may hold together
 * also give an upper figure. Last come the healths up to which the combo kills, with and without
 * ignite. A table of champions whose abilities were looked through decides which misses are tried.
 */
#include "coach/combo/scenario_analysis.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/combat_stats.hpp"
#include "coach/combo/combo_evaluation.hpp"
#include "coach/combo/scenario_conditions.hpp"

namespace tarnivel::coach {

namespace {

// Which abilities can be dodged, of the champions that somebody has looked through
struct MissableSlots {
    std::string_view slots;
    Words champions;
};
// The slots that can miss, by champion. The empty entry says that none of them can, which differs
// from a champion who isn't listed: for him missable_slots gives nothing, and each slot counts as
// open.
const MissableSlots missable[] = {
    {"Q", {"vi", "quinn", "karma", "jayce", "twistedfate", "blitzcrank"}},
    {"W", {"elise", "kaisa"}},
    {"E", {"jax", "garen"}},
    {"R", {"warwick", "monkeyking"}},
    {"QE", {"zoe", "zed", "sylas", "naafiri", "leesin", "jarvaniv", "nautilus", "mordekaiser"}},
    {"ER", {"fizz", "nasus", "viktor", "kassadin"}},
    {"WE", {"sett", "rengar", "khazix", "camille"}},
    {"QR", {"diana", "anivia", "qiyana", "evelynn"}},
    {"QW", {"kayn", "viego", "fiora", "morgana", "chogath"}},
    {"WR", {"talon", "xinzhao"}},
    {"QER", {"zyra", "pyke", "neeko", "urgot", "akali", "thresh", "illaoi", "pantheon"}},
    {"QWE", {"lillia", "syndra", "nidalee", "lissandra"}},
    {"WER", {"irelia", "leblanc", "vladimir"}},
    {"QWR", {"yone", "riven", "brand", "graves", "hecarim"}},
    {"QWER", {"vex", "zac", "gnar", "swain", "xerath", "kennen", "orianna"}},
    {"", {"vayne", "masteryi"}},
};
std::optional<std::string_view> missable_slots(std::string_view champion) {
    for (const auto& [slots, champions] : missable)
        if (one_of(champion, champions)) return slots;
    return {};
}

// Serves for one run: found_ is filled there, extended by the steps below and moved out at the
// end. The fight is held by reference and has to outlive the object.
class Analysis {
public:
    explicit Analysis(const ComboFight& fight)
        : fight_(fight), plain_(new_combo_scenario(fight.target.target.health)) {}

    std::optional<ScenarioAnalysis> run(bool is_from_examples) {
        ComboCoverage coverage = combo_coverage(fight_.champion, fight_.actions, fight_.attacker, fight_.own);
        if (coverage.grade == "over") return {};
        auto base = evaluate_combo(fight_, plain_);
        // The comparison is negated so that a damage that isn't a number fails too; infinity needs
        // the second test.
        if (!base || !(base->target->dealt.total() > 0) || !std::isfinite(base->target->dealt.total())) return {};
        const double total = base->target->dealt.total();
        // Copied before base is moved into the result below, after which it can't be read.
        const DamageParts dealt = base->target->dealt;
        found_.emplace(ScenarioAnalysis{.base = *std::move(base),
                                        .total = total,
                                        .ignite = {},
                                        .variants = {},
                                        .losses = {},
                                        .coverage = std::move(coverage),
                                        .kill_line = {},
                                        .kill_line_with_ignite = {},
                                        .upper = dealt});
        if (is_from_examples) add_code("reference:variant_sequence_unverified");
        add_notes();
        // Conditions and misses compare with found_->total, and the kill lines read
        // found_->ignite, so these steps need the result in place and ignite set before the last
        // one.
        try_conditions();
        try_misses();
        if (fight_.attacker.has_spell(SummonerSpell::ignite) == true)
            found_->ignite = ignite_damage(fight_.stats.level);
        find_kill_lines();
        return std::move(found_);
    }

private:
    void add_code(std::string_view code) {
        auto& codes = found_->coverage.unverified;
        if (std::ranges::find(codes, code) == codes.end()) codes.emplace_back(code);
    }
    void add_notes() {
        auto& notes = found_->coverage.left_out;
        for (const std::string& note : found_->base.left_out) {
            if (!is_general_note(note)) notes.push_back(note);
            // Recognized by the wording of the note itself. Whoever rewords it where it is written
            // has to change it here as well, or the code is lost.
            if (note.contains("按一次较高伤害")) add_code("item:spellblade_priority_unverified");
            if (note.contains("征服者换算")) add_code("rune:conqueror_adaptive_and_prior_stacks");
        }
        add_note_codes(found_->coverage, found_->base.left_out);
        // Sorted first, as unique drops only equal notes that are neighbours.
        std::ranges::sort(notes);
        notes.erase(std::ranges::unique(notes).begin(), notes.end());
    }

    std::optional<DamageParts> damage(const ComboScenario& scenario) const {
        const auto combat = evaluate_combo(fight_, scenario);
        return combat ? std::optional(combat->target->dealt) : std::nullopt;
    }

    // Each condition is tried alone on a fresh copy of the plain scenario, so a gain belongs to
    // that one condition. The general ones are gathered in a second scenario besides, for the
    // upper figure. Those of a champion stay out of it, as they may exclude each other, like the
    // blue and the red card.
    void try_conditions() {
        ComboScenario all = plain_;
        const auto attempt = [&](std::string_view condition) {
            ComboScenario scenario = plain_;
            apply_scenario_condition(scenario, condition);
            if (const auto dealt = damage(scenario))
                found_->variants.push_back({condition, dealt->total(), dealt->total() - found_->total});
        };
        for (const std::string_view condition : general_conditions(fight_)) {
            attempt(condition);
            apply_scenario_condition(all, condition);
        }
        for (const std::string_view condition : champion_conditions(fight_)) attempt(condition);
        // Without a general condition, or when the evaluation fails, the plain damage stays as the
        // upper figure.
        if (all.conditions.any()) found_->upper = damage(all).value_or(found_->upper);
    }

    void try_misses() {
        const auto reviewed = missable_slots(fight_.champion);
        for (const char* slot : {"Q", "W", "E", "R"}) {
            // Slots known to hit are left out. For a champion nobody has looked through, each slot
            // that was cast is tried, and the entry is marked as not missable.
            if (fight_.count(slot) == 0 || (reviewed && !reviewed->contains(slot))) continue;
            ComboScenario scenario = plain_;
            scenario.missed = slot_missed_list(fight_.actions, slot, fight_.champion);
            const auto dealt = damage(scenario);
            // With 900 in all and 600 without Q, the loss is 300. A miss that changes nothing
            // isn't listed.
            if (dealt && dealt->total() < found_->total)
                found_->losses.push_back({slot, dealt->total(), found_->total - dealt->total(), reviewed.has_value()});
        }
    }

    void find_kill_lines() {
        // Set ahead of the early return, as the default would be invalid. The line with ignite
        // also keeps this status when the attacker has no ignite.
        found_->kill_line.status = found_->kill_line_with_ignite.status = KillLine::Status::none;
        // Theirs execute below a health of their own.
        if (one_of(fight_.champion, {"urgot", "pyke"}) && fight_.count("R") > 0) return;
        // Both lines share these results, since they start from the same 40 healths. Ignite is
        // added outside of the store, which therefore holds the combo's damage alone.
        ScenarioDamage known(combo_damage(fight_, plain_));
        const auto line = [&](double ignite) {
            // At 1000 health the margin asks for 1050: a combo of 980 falls short, but with 100
            // from ignite it is a kill.
            return find_kill_line(plain_.target_health, kill_margin, [&](double health) {
                const auto dealt = known(health);
                return dealt ? std::optional(*dealt + ignite) : std::nullopt;
            });
        };
        found_->kill_line = line(0);
        if (found_->ignite) found_->kill_line_with_ignite = line(*found_->ignite);
    }

    const ComboFight& fight_;
    const ComboScenario plain_;
    std::optional<ScenarioAnalysis> found_;
};

}

std::optional<ScenarioAnalysis> analyze_combo(const ComboFight& fight, bool is_from_examples) {
    return Analysis(fight).run(is_from_examples);
}

bool surely_hits(std::string_view champion, std::string_view slot) {
    const auto reviewed = missable_slots(champion);
    return reviewed && !reviewed->contains(slot);
}

}
