/*
 * Turns a question about combo damage or a fight into a voice line, a caption and the evidence for
 * them. answer_with_combo picks the path: it hands back the answer it was given, passes browsing
 * on to advise_combo, refuses with a reason, or leaves the work to ComboAnswer. ComboAnswer
 * reckons the figures as if nobody were dead and then rewrites the texts for a dead enemy or a
 * dead player. The plan must already hold the combo intent, since the player's wishes are read
 * from it.
 */
#include "coach/questions/combos/combo_answer.hpp"
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_advice.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/combos/combo_words.hpp"
#include "coach/questions/combos/damage_telling.hpp"
#include "coach/questions/combos/fight_telling.hpp"
#include "coach/speech/decision_copy.hpp"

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
    // There is no total in this evidence, and by that tell_once_back and tell_dead know an answer
    // without figures.
    Json evidence = Json::object({{"source", source}, {"available", false}, {"reason", reason}});
    return combo_answer_json(in, native_text(in.locale, key), native_text(in.locale, key + ".caption"),
                             std::move(evidence));
}
constexpr std::string_view no_figures = "assassin_combo_unavailable", no_variant = "combo_reference_variants";

// Serves one question: without_figures moves answer_ out, so answer() can't be called a second
// time.
class ComboAnswer {
public:
    ComboAnswer(const QuestionInputs& in, Json answer)
        : in_(in), answer_(std::move(answer)), is_fight_(in.plan["family"] == Json("fight_assessment")) {}

    Json answer() {
        Json told = as_if_alive();
        const LivePlayer* enemy = planned_enemy(in_.plan, in_.context.match());
        // The enemy's death goes first, so when both are dead only his is told. A death that isn't
        // known for certain changes nothing.
        if (enemy && enemy->dead == true)
            tell_dead(told, *enemy);
        else if (in_.context.match().own_dead() == true)
            tell_once_back(told);
        return told;
    }

private:
    // A question that can't be put together and an analysis that fails both end in
    // without_figures. An obstacle has a refusal of its own and is looked for before anything is
    // analysed.
    Json as_if_alive() {
        const auto question = combo_question(in_.context.match(), in_.plan);
        if (!question) return without_figures();
        if (const auto why = obstacle(*question)) return *why;
        const auto analysis = analyze_combo(question->fight(), question->variants.has_value());
        if (!analysis) return without_figures();

        const ReckonedCombo combo{*question, *analysis, enemy_defenses(question->enemy), in_.locale};
        ComboTelling telling = tell_combo(combo);
        if (question->wants("killLineRequested")) tell_kill_line(telling, combo);
        is_fight_ ? tell_fight(telling, combo, in_, answer_) : finish_damage_answer(telling, combo);
        return finished(std::move(telling));
    }

    // Empty when nothing stands in the way. The wishes about the enemy come first because no combo
    // of the player's could answer them.
    std::optional<Json> obstacle(const ComboQuestion& question) const {
        if (question.wants("enemyLineUnsupported"))
            return refusal(in_, "combos.no_enemy_line", no_figures, "enemy_kill_line_unavailable");
        if (question.wants("enemySpecificUnsupported"))
            return refusal(in_, "combos.no_enemy_ability", no_figures, "enemy_individual_skill_unavailable");
        if (question.actions.empty()) return refusal(in_, "combos.no_match", no_variant, "no_matching_candidate");
        // With an offset of 1 and a single candidate there is no other combo to tell, so it is
        // refused; with two candidates it goes on. A sequence that the player named himself is
        // exempt.
        const bool wants_other = question.intent["variantOffset"].as_u64().value_or(0) > 0;
        const bool has_other = question.variants && question.variants->candidates.size() > 1;
        if (!question.is_explicit && wants_other && !has_other)
            return refusal(in_, "combos.no_other", no_variant, "no_alternative_candidate");
        return {};
    }

    // A damage question is refused here, while a fight keeps the family's own answer, either with
    // the enemy's damage told as unknown or with its texts softened.
    Json without_figures() {
        if (!is_fight_) {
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
        // Taken before the evidence is moved out of the telling. Only a fight's caption is clipped
        // at this point.
        const std::string caption = telling.caption();
        return combo_answer_json(in_, telling.line, is_fight_ ? fitted(caption) : caption, std::move(telling.evidence));
    }
    // English captions are never clipped. The limit of 160 is for damage answers, which come here
    // only from tell_dead.
    std::string fitted(std::string_view caption) const {
        return is_english(in_.locale) ? std::string(caption) : clip_caption(caption, is_fight_ ? 200 : 160);
    }

    // What the player asks while he is dead is what he will deal. The caption says so even where the line has no room.
    void tell_once_back(Json& told) const {
        // Without a total there is nothing that he could deal once he is back, so a refusal stays
        // as it is.
        if (!std::as_const(told)["evidence"]["total"].is_number()) return;
        const auto once_back = [&](const char* key) {
            return std::string(
                native_text(in_.locale, "duel.once_back", fmt::arg("line", text_of(std::as_const(told)[key]))));
        };
        told.set("caption", once_back("caption"));
        const std::string line = once_back("voiceLine");
        // The longer line replaces the old one only if it can still be spoken; otherwise just the
        // caption says that he is dead.
        if (count_characters(line) <= longest_spoken_answer) told.set("voiceLine", line);
    }

    // Figures hold for when he is back. Without any, that he is dead is the answer.
    void tell_dead(Json& told, const LivePlayer& enemy) const {
        // An empty respawn time compares as less than 0.0, so unknown and elapsed times both leave
        // this empty and the texts without seconds are chosen.
        const auto seconds = enemy.respawns_in > 0.0 ? std::optional(rounded_i64(*enemy.respawns_in)) : std::nullopt;
        const auto total = std::as_const(told)["evidence"]["total"].as_f64().value_or(0);
        const auto say = [&](std::string_view key) {
            return std::string(native_text(in_.locale, key, fmt::arg("seconds", seconds.value_or(0)),
                                           fmt::arg("total", in_tens(total))));
        };
        // The caption copies this line before the line may be replaced below. A damage answer with
        // figures so speaks of the damage, while its caption first tells of the death and then
        // goes on with the old caption.
        std::string line = say(seconds ? "duel.target_back" : "duel.target_dead"), caption = line;
        if (!is_fight_ && total > 0) {
            line = say(seconds ? "damage.target_back" : "damage.target_dead");
            caption += (is_english(in_.locale) ? " " : "") + std::string(text_of(std::as_const(told)["caption"]));
        }
        told.set("voiceLine", line);
        told.set("caption", fitted(caption));
        told.member("evidence").set("targetDead", true);
        told.member("evidence").set("respawnSec", seconds);
    }

    // Held by reference, so the inputs must outlive this object.
    const QuestionInputs& in_;
    Json answer_;
    const bool is_fight_;
};

}

bool are_combos_answered(const CoachLiveContext& context) {
    const LiveMatch& match = context.match();
    // me() is tested before it is dereferenced; a match without a known player has no combos.
    return env_switch_or_on("TARNIVEL_ASSASSIN_COMBO_V1") && match.is_classic() && match.me() &&
           can_reckon_combos(*match.me());
}

Json answer_with_combo(const QuestionInputs& in, Json answer) {
    const std::string_view family = text_of(in.plan["family"]);
    const bool is_damage = family == "combat_budget";
    if (!is_damage && family != "fight_assessment") return answer;
    // A state that isn't known counts as alive, here as in ComboAnswer.
    const bool is_dead = in.context.match().own_dead() == true,
               browses = is_damage && in.plan["_assassinIntent"]["comboBrowse"] == Json(true);
    // Browsing needs no target, so it leaves before the target is looked at.
    if (browses && !is_dead) return advise_combo(in);
    // Any targetEvidence means that the target is still open, even if a targetRef is there too.
    const bool is_target_known = in.plan["targetEvidence"].is_null() && in.plan["targetRef"].is_text();
    if (is_damage && !is_target_known) return refusal(in, "combos.who", no_figures, "opponent_unresolved");
    // While the player is dead, browsing and fights keep the answer they came with. A plain damage
    // question is still reckoned, and tell_once_back then words it for his return.
    const bool waits = is_dead && (browses || !is_damage);
    return waits || !in.plan["targetEvidence"].is_null() ? answer : ComboAnswer(in, std::move(answer)).answer();
}

Json refuse_unsure_target(const QuestionInputs& in) {
    return refusal(in, "combos.unsure_target", no_figures, "server_target_guard_unavailable");
}

}
