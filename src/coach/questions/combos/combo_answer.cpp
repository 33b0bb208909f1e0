#include "coach/questions/combos/combo_answer.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/combat_values.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_advice.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/combos/combo_words.hpp"
#include "coach/questions/combos/damage_telling.hpp"
#include "coach/questions/combos/fight_telling.hpp"
#include "coach/questions/combos/plain_words.hpp"

namespace tarnivel::coach {

namespace {

Json combo_answer_json(const QuestionInputs& in, std::string_view line, std::string_view caption, Json evidence) {
    evidence.set("snapshotId", in.snapshot_id);
    return Json::object({{"kind", in.plan["family"]},
                         {"voiceLine", line},
                         {"caption", caption},
                         {"evidence", std::move(evidence)},
                         {"targetRef", in.plan["targetRef"]}});
}

// An answer that says why there is no figure. The caption may have more room for it.
Json refusal(const QuestionInputs& in, const std::string& key, std::string_view source, std::string_view reason) {
    Json evidence = Json::object({{"source", source}, {"available", false}, {"reason", reason}});
    return combo_answer_json(in, native_text(in.locale, key), native_text(in.locale, key + ".caption"),
                             std::move(evidence));
}
constexpr std::string_view no_figures = "assassin_combo_unavailable", no_variant = "combo_reference_variants";

class ComboAnswer {
public:
    ComboAnswer(const QuestionInputs& in, Json answer)
        : in_(in), answer_(std::move(answer)), is_fight_(in.plan["family"] == Json("fight_assessment")) {}

    Json answer() {
        Json told = as_if_alive();
        const LivePlayer* enemy = planned_enemy(in_.plan, in_.context.match());
        if (enemy && enemy->dead == true)
            tell_dead(told, *enemy);
        else if (in_.context.match().own_dead() == true)
            tell_once_back(told);
        return told;
    }

private:
    Json as_if_alive() {
        const auto question = combo_question(in_.context.match(), in_.plan);
        if (!question) return without_figures();
        if (const auto why = obstacle(*question)) return *why;
        const auto analysis = analyze_combo(question->fight(), question->variants.has_value());
        if (!analysis) return without_figures();

        const ReckonedCombo combo{*question, *analysis, enemy_defenses(question->enemy), in_.locale};
        ComboTelling telling = tell_combo(combo);
        telling.beside = hit_condition(combo);
        if (question->wants("killLineRequested")) tell_kill_line(telling, combo);
        is_fight_ ? tell_fight(telling, combo, in_, answer_) : finish_damage_answer(telling, combo);
        Json told = finished(std::move(telling));
        const bool is_back_healthy = question->enemy.dead == true && in_.plan["asksWhether"] == Json(true);
        if (const auto kills = kills_healthy(combo);
            kills && (is_back_healthy || in_.plan["isAtFullHealth"] == Json(true)))
            told.set("affirms", *kills);
        return told;
    }

    // Whether it kills from full health; nothing where what isn't counted may decide that
    static std::optional<bool> kills_healthy(const ReckonedCombo& combo) {
        constexpr double uncounted = 1.5;
        const ScenarioAnalysis& analysis = combo.analysis;
        const double health = combo.question.target.target.health;
        if (analysis.kill_line.is_whole() || analysis.kill_line_with_ignite.is_whole() || analysis.total >= health)
            return true;
        const double most = analysis.total * (combo.precision_key() == "approx" ? 1 : uncounted);
        return most < health ? std::optional(false) : std::nullopt;
    }

    std::optional<Json> obstacle(const ComboQuestion& question) const {
        if (question.wants("enemyLineUnsupported"))
            return refusal(in_, "combos.no_enemy_line", no_figures, "enemy_kill_line_unavailable");
        if (question.wants("enemySpecificUnsupported"))
            return refusal(in_, "combos.no_enemy_ability", no_figures, "enemy_individual_skill_unavailable");
        if (question.actions.empty()) return refusal(in_, "combos.no_match", no_variant, "no_matching_candidate");
        const bool wants_other = question.intent["variantOffset"].as_u64().value_or(0) > 0;
        const bool has_other = question.variants && question.variants->candidates.size() > 1;
        if (!question.is_explicit && wants_other && !has_other)
            return refusal(in_, "combos.no_other", no_variant, "no_alternative_candidate");
        return {};
    }

    // Why what he names deals nothing: he hasn't learned it, or it is a shield or the like. Else nothing
    std::string_view harmless_because() const {
        const LiveMatch& match = in_.context.match();
        const Json& spells = spell_catalog()["champions"][match.own_champion()];
        const std::vector<std::string> named = texts_of(in_.plan["_assassinIntent"]["sequence"]);
        const auto are_all = [&](const auto& is_harmless) {
            return !named.empty() && std::ranges::all_of(named, is_harmless);
        };
        if (are_all([&](std::string_view slot) { return match.own.rank(slot) == std::uint64_t{0}; }))
            return "not_learned";
        const Json none("no_direct_damage");
        return are_all([&](std::string_view slot) { return spells[slot]["damageStatus"] == none; }) ? "no_damage" : "";
    }

    Json without_figures() {
        if (!is_fight_) {
            if (const std::string_view why = harmless_because(); !why.empty())
                return refusal(in_, fmt::format("combos.{}", why), no_figures, why);
            const bool is_over = is_overestimated(in_.context.match().own_champion());
            return refusal(in_, is_over ? "combos.calibrating" : "combos.incomplete", no_figures,
                           is_over ? "reference_over" : "insufficient_inputs");
        }
        if (in_.plan["_assassinIntent"]["enemyOnly"] == Json(true)) {
            const auto told = tell_enemys_damage_unknown(in_, answer_);
            answer_.set("voiceLine", told.line);
            answer_.set("caption", told.caption);
        } else {
            for (const char* key : {"voiceLine", "caption"})
                if (const auto text = std::as_const(answer_)[key].as_text()) answer_.set(key, softened(*text));
        }
        return std::move(answer_);
    }

    Json finished(ComboTelling telling) const {
        telling.evidence.set("targetRef", in_.plan["targetRef"]);
        Json answer = combo_answer_json(in_, telling.line, fitted(telling.caption()), std::move(telling.evidence));
        answer.set("conclusion", telling.line);
        answer.set("situation", telling.beside);
        return answer;
    }
    std::string fitted(std::string_view caption) const {
        return is_english(in_.locale) ? std::string(caption) : clip_caption(caption, is_fight_ ? 200 : 160);
    }

    // The player asks while he is dead what he will deal.
    void tell_once_back(Json& told) const {
        if (!std::as_const(told)["evidence"]["total"].is_number()) return;
        const std::string line =
            native_text(in_.locale, "duel.once_back", fmt::arg("line", text_of(std::as_const(told)["voiceLine"])));
        told.set("voiceLine", line);
        told.set("conclusion", line);
    }

    // Figures hold for when he is back. Without any, that he is dead is the answer to what damage he takes.
    void tell_dead(Json& told, const LivePlayer& enemy) const {
        const auto seconds =
            enemy.respawns_in.value_or(0) >= 1 ? std::optional(rounded_i64(*enemy.respawns_in)) : std::nullopt;
        const auto total = std::as_const(told)["evidence"]["total"].as_f64().value_or(0);
        const std::string name = everyday_champion_name(enemy.champion_name, in_.locale);
        const auto say = [&](std::string_view key) {
            return std::string(native_text(in_.locale, key, fmt::arg("name", name),
                                           fmt::arg("time", timing_phrase(enemy.respawns_in.value_or(0), in_.locale)),
                                           fmt::arg("total", in_tens(total))));
        };
        const std::string_view stop = full_stop(in_.locale);
        const std::string is_dead = say(seconds ? "known.place.dead_for" : "known.place.dead");
        std::string line = is_dead, caption = is_dead + std::string(stop);
        // What he asked of one ability isn't what his combo deals.
        const bool is_combo = in_.plan["_assassinIntent"]["explicit"] != Json(true);
        if (!is_fight_ && total > 0) {
            line = is_combo ? say(seconds ? "damage.target_back" : "damage.target_dead")
                            : is_dead + say("damage.when_back");
            caption += (is_english(in_.locale) ? " " : "") + std::string(text_of(std::as_const(told)["caption"]));
        }
        // "Can I one-shot her?"
        if (const auto kills = std::as_const(told)["affirms"].as_bool()) {
            if (line != is_dead) line += say(*kills ? "damage.is_enough" : "damage.is_too_little");
            told.erase("affirms");
        }
        line += stop;
        // "Can I beat her?" is about the next time.
        if (const std::string then(text_of(std::as_const(told)["voiceLine"])); is_fight_ && !then.empty())
            line =
                then.starts_with(is_dead) ? then : line + native_text(in_.locale, "duel.then", fmt::arg("line", then));
        told.set("voiceLine", line);
        told.set("caption", fitted(caption));
        told.set("conclusion", line);
        told.set("situation", "");
        told.member("evidence").set("targetDead", true);
        told.member("evidence").set("respawnSec", seconds);
    }

    const QuestionInputs& in_;
    Json answer_;
    const bool is_fight_;
};

}

bool are_combos_answered(const CoachLiveContext& context) {
    const LiveMatch& match = context.match();
    return env_switch_or_on("TARNIVEL_ASSASSIN_COMBO_V1") && match.is_classic() && match.me() &&
           can_reckon_combos(*match.me());
}

Json answer_with_combo(const QuestionInputs& in, Json answer) {
    const std::string_view family = text_of(in.plan["family"]);
    const bool is_damage = family == "combat_budget";
    const bool is_told =
        one_of(in.plan["about"], {"dive", "group", "unknown_player", "enemys_ability"}) ||  // which is no duel
        one_of(std::as_const(answer)["stance"], {"recall", "retreat", "fight"});
    if ((!is_damage && family != "fight_assessment") || is_told) return answer;
    if (is_damage && in.plan["_assassinIntent"]["comboBrowse"] == Json(true)) return advise_combo(in);
    const bool is_target_known = in.plan["targetEvidence"].is_null() && in.plan["targetRef"].is_text();
    if (is_damage && !is_target_known) return refusal(in, "combos.who", no_figures, "opponent_unresolved");
    const bool waits = !is_damage && in.context.match().own_dead() == true;
    return waits || !in.plan["targetEvidence"].is_null() ? answer : ComboAnswer(in, std::move(answer)).answer();
}

Json refuse_unsure_target(const QuestionInputs& in) {
    return refusal(in, "combos.unsure_target", no_figures, "server_target_guard_unavailable");
}

}
