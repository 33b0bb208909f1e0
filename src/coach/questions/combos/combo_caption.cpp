/*
 * Builds the written side of a combo answer: an opening with the damage, details that say what the
 * figures rest on, and the evidence as JSON. ComboCaption takes a reckoned combo and appends one
 * group of sentences after another to the same details, so the order of the calls in tell() is the
 * order in which the player reads them. The evidence is drawn from the same analysis, but it also
 * keeps what the sentences leave out, such as skills whose miss isn't told. Nothing is reckoned
 * anew here except sums and ranges over the analysis.
 */
#include "coach/questions/combos/combo_caption.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/combo/profile_values.hpp"
#include "coach/questions/combos/combo_record.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

// The key of what isn't counted, in a player's words. The model tells it in codes.
std::string caveat_of(std::string_view code) {
    // Has to come before the split at the colon, which would leave "reference" and end in the
    // general text for skills.
    if (code.starts_with("reference:alternate_scenario")) return "caveat.other_case";
    // A code without a colon is taken whole. So "jinx:" with anything after it gives
    // "caveat.jinx", and a name that isn't in the list gives "caveat.skill".
    const std::string_view whose = code.substr(0, code.find(':'));
    const bool has_own = one_of(whose, {"ezreal", "jinx", "lulu", "sylas", "jhin", "lucian", "kaisa", "aphelios",
                                        "windbrothers", "item", "rune"});
    return fmt::format("caveat.{}", has_own ? whose : "skill");
}
std::vector<std::string> caveats_of(const ComboCoverage& coverage, std::string_view locale) {
    std::vector<std::string> told;
    const auto tell = [&](std::string_view text) {
        // Several codes lead to the same text, so each text is told once, at the place where it
        // first came up.
        if (std::ranges::find(told, text) == told.end()) told.emplace_back(text);
    };
    // Entries about items (装备) and runes (符文) become one general text each in the player's
    // language. Other entries are told as they stand, in the language they were written in.
    for (const std::string& text : coverage.left_out)
        tell(text.starts_with("装备")                                ? native_text(locale, "caveat.items_left_out")
             : text.starts_with("符文") || text.contains("符文资料") ? native_text(locale, "caveat.runes_left_out")
                                                                     : std::string_view(text));
    for (const std::string& code : coverage.unverified) tell(native_text(locale, caveat_of(code)));
    return told;
}

// The model's assumptions, without those about ranges that aren't told
std::vector<std::string> told_assumptions(const ComboCombat& combat) {
    std::vector<std::string> told;
    for (std::string_view text : combat.assumptions) {
        // Differently worded assumptions about the enemy's current health become one fixed
        // sentence, and the search for duplicates below then keeps it once.
        if (text.contains("对手当前生命") || text.contains("目标当前生命"))
            text = native_text("zh-CN", "caveat.assumed_health");
        // Looks for words such as upper limit, lower limit and range, since the caption tells one
        // figure and no range.
        const bool is_about_ranges =
            text.contains("上限") || text.contains("下限") || text.contains("给范围") || text.starts_with("高值");
        if (!is_about_ranges && std::ranges::find(told, text) == told.end()) told.emplace_back(text);
    }
    return told;
}

Json kill_line_json(const KillLine& line) {
    return Json::object(
        {{"health", line.health}, {"ratio", line.ratio}, {"nonMonotone", line.status == KillLine::Status::not_alone}});
}
// Empty if the combo kills neither alone nor with ignite. If it kills only with ignite, the
// combo's own three fields are there but empty, so a reader finds the same keys in both cases.
Json kill_lines_json(const ScenarioAnalysis& analysis) {
    if (!analysis.kill_line.kills() && !analysis.kill_line_with_ignite.kills()) return {};
    Json told = analysis.kill_line.kills() ? kill_line_json(analysis.kill_line)
                                           : Json::object({{"health", {}}, {"ratio", {}}, {"nonMonotone", {}}});
    told.set("marginRatio", kill_margin);
    told.set("withIgnite",
             analysis.kill_line_with_ignite.kills() ? kill_line_json(analysis.kill_line_with_ignite) : Json());
    return told;
}

// Several hits that are told as one
bool has_grouped_hits(const ComboQuestion& question, std::string_view label) {
    // Akali's E counts as grouped unless the sequence names it exactly twice: "E Q" has one E that
    // stands for its hits, while in "E Q E" each E is told by itself.
    return (question.champion == "talon" && label == "W") ||
           (question.champion == "akali" && label == "E" && std::ranges::count(question.actions, "E") != 2);
}

// The action must have dealt damage, as it is dereferenced unchecked; evidence() skips those that
// haven't.
Json event_json(const CombatAction& action, bool has_grouped_hits) {
    const DamageParts& dealt = *action.dealt;
    const Weakening& then = action.weakening;
    // The fields want a range, but an event has one value, so both ends are the same: 120 becomes
    // [120, 120].
    const auto twice = [](double value) { return Json::array({value, value}); };
    return Json::object({{"source", action.label},
                         {"delivery", action.timing == CombatAction::Timing::at_once ? "action" : "delayed"},
                         {"physicalRange", twice(dealt.physical)},
                         {"magicRange", twice(dealt.magic)},
                         {"trueRange", twice(dealt.pure)},
                         {"actionIndex", action.position},
                         {"resolutionIndex", action.order},
                         {"armorScale", then.armor},
                         {"magicResistScaleByDamageBound", twice(then.magic_resist)},
                         {"bonusFlatArmorPenHigh", then.penetration},
                         {"rawPhysicalRange", twice(action.expected.physical)},
                         {"rawMagicRange", twice(action.expected.magic)},
                         {"coupApplied", action.coup_de_grace},
                         {"conquerorBonusAD", action.conqueror_attack_damage},
                         {"conquerorBonusAP", action.conqueror_ability_power},
                         {"groupedStages", has_grouped_hits},
                         {"missingHealthScale", action.missing_health_scale}});
}

// Keeps references into the reckoned combo, which must outlive it, and gives its telling away in
// tell(), so it serves for one call.
class ComboCaption {
public:
    explicit ComboCaption(const ReckonedCombo& combo)
        : combo_(combo), question_(combo.question), analysis_(combo.analysis), locale_(combo.locale) {}

    ComboTelling tell() {
        told_.opening = opening();
        say("combos.assumes", fmt::arg("armor", whole(armor())), fmt::arg("magic_resist", whole(magic_resist())));
        if (const std::string note = combo_.defenses.long_note(locale_); !note.empty()) told_.details += " " + note;
        tell_variants();
        if (const std::string note = combo_.written_note(); !note.empty()) told_.details += " " + note;
        // The assumptions exist only as Chinese sentences, so an English caption goes without
        // them.
        if (const auto assumptions = told_assumptions(analysis_.base); !assumptions.empty() && !is_english(locale_))
            say("combos.conditions", fmt::arg("conditions", join(assumptions, "；")));
        tell_champion();
        tell_stats();
        tell_ignite();
        tell_scenarios();
        tell_caveats();
        told_.evidence = evidence();
        return std::move(told_);
    }

private:
    template <class... Parts>
    void say(std::string_view key, const Parts&... parts) {
        // Adds no space of its own, so the text under the key has to bring any that it needs.
        // Notes that come from elsewhere get theirs where they are added.
        told_.details += native_text(locale_, key, parts...);
    }
    // The details show base and bonus together: 40 and 60 are told as 100.
    double armor() const { return question_.target.target.armor + question_.target.target.bonus_armor; }
    double magic_resist() const {
        return question_.target.target.magic_resist + question_.target.target.bonus_magic_resist;
    }

    std::string opening() const {
        // The three parts go through whole and the total through in_tens, so the parts as told
        // need not add up to the total as told.
        const DamageParts& dealt = analysis_.base.target->dealt;
        const std::string precision = combo_.precision_key();
        return std::string(native_text(locale_, "combos.opening", fmt::arg("target", question_.enemy.champion_name),
                                       fmt::arg("combo", arrows_between(question_.actions, locale_)),
                                       fmt::arg("precision", native_text(locale_, "combos.precision." + precision)),
                                       fmt::arg("unit", combo_.unit()), fmt::arg("total", in_tens(analysis_.total)),
                                       fmt::arg("physical", whole(dealt.physical)),
                                       fmt::arg("magic", whole(dealt.magic)), fmt::arg("true", whole(dealt.pure))));
    }

    void tell_variants() {
        // A sequence that wasn't chosen from reference combos has nothing to say here.
        if (!question_.variants) return;
        const ComboVariants& variants = *question_.variants;
        // Other categories, such as "any", get no sentence.
        if (one_of(variants.category, {"no_auto", "skills", "short"})) say("combos.filter." + variants.category);
        if (variants.candidates.size() > 1) say("combos.others", fmt::arg("count", variants.candidates.size()));
        if (variants.unlearned_r_removed) say("combos.r_removed");
        // The selected index is used unchecked and must lie within the candidates. A combo meant
        // for level 6 is marked as such for a player of level 5, and one without a level is never
        // marked.
        const auto& level = variants.candidates[variants.selected].level;
        if (level && question_.stats.level < *level) say("combos.of_higher_level");
    }

    void tell_champion() {
        const std::string_view champion = question_.champion;
        // True if at least one of the actions is in the sequence.
        const auto uses = [&](Words actions) {
            return std::ranges::any_of(actions, [&](std::string_view action) { return question_.has(action); });
        };
        // The execute threshold is found by its exact name among the adjusted values, so a change
        // of that name in the model would silently drop the sentence.
        if (champion == "pyke")
            for (const auto& [what, value] : analysis_.base.adjusted)
                if (what == "派克R模拟斩杀阈值") {
                    say("combos.execute", fmt::arg("health", whole(value)));
                    break;
                }
        // For these champions the sentence with the target's health is told only if the sequence
        // has one of the listed actions. Brand is left out of the one about the player's own bonus
        // health.
        if ((champion == "chogath" && uses({"E", "R"})) || (champion == "zac" && uses({"Q", "W"})) ||
            (champion == "brand" && uses({"Q", "W", "E", "R"}))) {
            say("combos.target_health", fmt::arg("health", whole(question_.target.target.health)));
            if (const auto bonus = own_stats().bonus_health; bonus && champion != "brand")
                say("combos.own_bonus_health", fmt::arg("health", whole(*bonus)));
        }
        if (const auto mana = own_mana(); mana && champion == "kassadin" && uses({"R"}))
            say("combos.own_mana", fmt::arg("mana", whole(*mana)));
        // An unknown rank gives no shots, so the rank is dereferenced below only when there is
        // one.
        const auto rank = action_rank(question_.match.own, "R");
        if (const auto shots = rank ? rank_value(combo_profile(champion)["R"], "maxShots", *rank) : std::nullopt;
            shots && champion == "xerath" && uses({"R"}))
            say("combos.shots", fmt::arg("rank", *rank), fmt::arg("most", whole(*shots)),
                fmt::arg("count", std::ranges::count(analysis_.base.actions, "R", &CombatAction::label)));
        if (combo_.has_charged_heartsteel()) say("combos.heartsteel");
        // Compares the whole text, which says that casting again needs the cooldown to be over.
        // The model's wording and this one must stay the same.
        const auto repeats = [](std::string_view text) { return text == "重复施法需冷却完成"; };
        if (std::ranges::any_of(analysis_.base.assumptions, repeats)) say("combos.repeats");
    }
    SelfStats own_stats() const { return combo_self_stats(question_.match.own, question_.player, question_.champion); }
    std::optional<double> own_mana() const { return maximum_mana(question_.match.own); }

    void tell_stats() {
        // The share is the part of the resistance that remains: 0.7 is told as 30 percent
        // penetration.
        const auto percent = [](const Penetration& penetration) { return whole((1 - penetration.share) * 100); };
        // Attack damage and ability power share a sentence with the armor penetration, so they go
        // untold when that is unknown.
        if (const auto& armor = question_.target.armor)
            say("combos.own_stats", fmt::arg("ad", whole(question_.stats.attack_damage)),
                fmt::arg("ap", whole(question_.stats.ability_power)), fmt::arg("percent", percent(*armor)),
                fmt::arg("flat", whole(armor->flat)));
        if (const auto& magic = question_.target.magic)
            say("combos.magic_penetration", fmt::arg("percent", percent(*magic)), fmt::arg("flat", whole(magic->flat)));
    }

    void tell_ignite() {
        // A known ignite damage is told even if nobody asked. Without one, only a player who asked
        // hears about it, and only a certain "no" says that he hasn't got it; an unknown spell
        // gets the other sentence.
        if (analysis_.ignite)
            say("combos.ignite_in_all", fmt::arg("total", in_tens(analysis_.total + *analysis_.ignite)),
                fmt::arg("version", combo_data_version()));
        else if (question_.wants("igniteRequested"))
            say(has_ignite() == false ? "combos.no_ignite_sentence" : "combos.ignite_unknown_sentence");
    }
    std::optional<bool> has_ignite() const { return question_.player.has_spell(SummonerSpell::ignite); }

    void tell_scenarios() {
        constexpr double noticeable = 0.01;
        for (const VariantGain& variant : analysis_.variants) {
            // These two can also lower the damage, so a loss is told as well if it is above 0.01:
            // a gain of -40 is told and one of -0.005 isn't. For other conditions only a gain is
            // worth a sentence.
            const bool is_other_form = one_of(variant.condition, {"r_edge", "darkin_form"});
            if (variant.gain > 0 || (is_other_form && std::abs(variant.gain) > noticeable))
                say("combos.variant_sentence", fmt::arg("condition", combo_.condition_label(variant.condition)),
                    fmt::arg("damage", in_tens(variant.damage)));
        }
        for (const SlotLoss& loss : analysis_.losses)
            if (loss.is_missable)
                say("combos.missed_sentence", fmt::arg("skill", loss.slot),
                    fmt::arg("damage", in_tens(loss.damage_without)));
    }

    void tell_caveats() {
        const ComboCoverage& coverage = analysis_.coverage;
        if (!coverage.left_out.empty() || !coverage.unverified.empty())
            say("combos.left_out", fmt::arg("what", join(caveats_of(coverage, locale_), "、")));
        // When the data isn't current, its version goes both into the details and into the kept
        // sentences.
        if (question_.is_data_current) return;
        told_.kept.emplace_back(native_text(locale_, "combos.of_version", fmt::arg("version", combo_data_version())));
        told_.details += " " + told_.kept.back();
    }

    Json evidence() const {
        const ComboCombat& base = analysis_.base;
        const DamageParts &dealt = base.target->dealt, &upper = analysis_.upper;
        // The upper case isn't taken to be the greater one, so both ends are sorted.
        double low = std::min(analysis_.total, upper.total()), high = std::max(analysis_.total, upper.total());
        Json conditionals = Json::array(), impact = Json::array(), events = Json::array(), hits = Json::array(),
             adjusted = Json::object();
        for (const VariantGain& variant : analysis_.variants) {
            // Only these two conditions widen the range. With a total of 900, an upper case of 950
            // and r_edge at 860 it becomes [860, 950]; other conditions appear just as
            // conditionals.
            if (one_of(variant.condition, {"r_edge", "darkin_form"})) {
                low = std::min(low, variant.damage);
                high = std::max(high, variant.damage);
            }
            conditionals.push(
                Json::object({{"grant", variant.condition}, {"total", variant.damage}, {"delta", variant.gain}}));
        }
        for (const SlotLoss& loss : analysis_.losses)
            impact.push(Json::object({{"slot", loss.slot},
                                      {"totalIfMissed", loss.damage_without},
                                      {"delta", loss.loss},
                                      {"targetingReviewed", loss.is_missable}}));
        for (const CombatAction& action : base.actions)
            if (action.dealt) {
                hits.push(action.label);
                events.push(event_json(action, has_grouped_hits(question_, action.label)));
            }
        for (const auto& [what, value] : base.adjusted) adjusted.set(what, value);
        const auto range = [](auto least, auto most) { return Json::array({least, most}); };
        const std::int64_t least = rounded_i64(low), most = rounded_i64(high);

        Json told = combo_record(combo_);
        told.set("scenario", Json::object({{"startHealth", question_.target.target.health},
                                           {"startHealthBasis", "estimated_max"},
                                           {"grants", Json::array()}}));
        told.set("total", analysis_.total);
        told.set("totalRange", range(least, most));
        told.set("igniteDamage", analysis_.ignite);
        const std::int64_t ignite = rounded_i64(analysis_.ignite.value_or(0));
        // Ignite moves both ends: [860, 950] with 110 becomes [970, 1060]. The addition saturates,
        // so extreme figures can't overflow.
        told.set("totalWithIgniteRange",
                 analysis_.ignite ? range(saturating_add(least, ignite), saturating_add(most, ignite)) : Json());
        // These go from the base case to the upper one as they are, neither sorted nor rounded,
        // unlike totalRange.
        told.set("physicalRange", range(dealt.physical, upper.physical));
        told.set("magicRange", range(dealt.magic, upper.magic));
        told.set("trueRange", range(dealt.pure, upper.pure));
        told.set("hits", std::move(hits));
        told.set("conditions", conditions());
        told.set("modeledStatChanges", std::move(adjusted));
        told.set("damageEvents", std::move(events));
        told.set("conditionals", std::move(conditionals));
        told.set("skillImpact", std::move(impact));
        told.set("killLine", kill_lines_json(analysis_));
        told.set("grade", analysis_.coverage.grade);
        told.set("slotStatus", analysis_.coverage.slot_status);
        // The same list stands under both keys.
        for (const char* key : {"unmodeled", "missing"}) told.set(key, analysis_.coverage.left_out);
        told.set("modelCaveats", analysis_.coverage.unverified);
        // Needs at least one kind whenever a champion is set. The two flags state that the figures
        // don't count on this defense.
        if (!combo_.defenses.champion.empty())
            told.set("opponentSurvival", Json::object({{"kind", combo_.defenses.kinds.front()},
                                                       {"availabilityKnown", false},
                                                       {"amountModeled", false}}));
        if (question_.variants) told.set("referenceCandidates", question_.variants->notes());
        return told;
    }

    // What every combo takes for granted comes first.
    Json conditions() const {
        Json told = Json::array({"技能和已算装备效果可用并命中", "目标按估算满血且无护盾治疗"});
        for (const std::string& assumption : told_assumptions(analysis_.base)) told.push(assumption);
        return told;
    }

    const ReckonedCombo& combo_;
    const ComboQuestion& question_;
    const ScenarioAnalysis& analysis_;
    const std::string_view locale_;
    ComboTelling told_;
};

}

ComboTelling combo_caption(const ReckonedCombo& combo) { return ComboCaption(combo).tell(); }

}
