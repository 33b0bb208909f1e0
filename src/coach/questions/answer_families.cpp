#include "coach/questions/answer_families.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/facts/self_position.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/abyss_questions.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/fights/known_places.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/named_together.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/recall_answer.hpp"
#include "coach/questions/said_state.hpp"
#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include "coach/questions/strategy/decisions.hpp"

namespace tarnivel::coach {

namespace {

Result<Json> answer_ability_budget(const QuestionInputs& in) {
    AbilityAnswer answer = reckon_abilities(in.plan, in.context.match(), in.locale);
    Json result = families::answer_json(text_of(in.plan["family"]), answer.voice_line,
                                        finish_caption(answer.caption, in.locale), std::move(answer.facts));
    if (answer.situation.empty()) return result;
    result.set("conclusion", answer.voice_line);
    result.set("situation", answer.situation);
    return result;
}

// What the coach knows anyway
Result<Json> answer_flash_state(const QuestionInputs& in) {
    return families::written(answer_flash(in.context, in.facts, in.plan, in.locale, in.now_ms), "flash_state");
}
// How long a friend needs to the lane that is named, or to the player
std::optional<std::uint64_t> seconds_for_friend(const QuestionInputs& in) {
    const FightQuestion question{in.context, in.facts, in.plan, in.locale, in.now_ms};
    const KnownPlaces places(question);
    for (const Json& player : in.facts["players"].items())
        if (player["id"] == in.plan["targetRef"] && is_other_ally(player))
            return travel_seconds(places.of(player), places.destination() ? places.destination() : places.self(),
                                  question.move_speed());
    return {};
}
Result<Json> answer_place(const QuestionInputs& in) {
    const bool is_about_life = in.plan["about"].as_text() == "respawn" || !families::is_on_rift(in.context);
    const auto answer = is_about_life ? answer_respawn : answer_whereabouts;
    LiveAnswer place = answer(in.facts, text_of(in.plan["targetRef"]), in.locale);
    if (!families::is_on_rift(in.context)) place.situation.clear();  // all are in one lane
    if (in.plan["wish"] == Json("next") && families::is_on_rift(in.context))
        if (std::string goal = strategy::likely_goal({in.context, in.facts, in.plan, in.locale}); !goal.empty())
            return families::written(answer_with_second(std::move(place), std::move(goal)), "whereabouts");
    if (const auto way = is_about_life ? std::nullopt : seconds_for_friend(in))
        place = answer_with_detail(std::move(place),
                                   native_text(in.locale, "known.place.way",
                                               fmt::arg("time", timing_phrase(static_cast<double>(*way), in.locale))));
    return families::written(place, "whereabouts");
}

Result<Json> answer_scores(const QuestionInputs& in) {
    return families::written(answer_scoreboard({in.context, in.facts, in.plan, in.locale}), "scoreboard");
}

// Whoever says that he is nearly dead, or out of mana, isn't sent to fight by what the match knows of the others.
std::optional<LiveAnswer> answer_to_weak(const QuestionInputs& in) {
    constexpr double soon = 60;
    const std::string_view family = text_of(in.plan["family"]);
    const bool is_own_fight =
        one_of(family, {"fight_assessment", "participation_brief", "mana_budget"}) ||
        (family == "objective_fight" &&
         families::is_there_within(in.context, in.plan["objective"].as_text().value_or("next"), soon));
    if (!is_own_fight || !families::is_on_rift(in.context) || !says_he_is_weak(in.plan, in.context.match()) ||
        in.plan["isOfOthers"] == Json(true) || in.context.match().own_dead() == true ||
        answer_at_home(in.context, in.locale))
        return {};
    if (auto here = answer_fight_here(in.context, in.locale)) return here;
    return plain_answer(
        family, "recall",
        std::string(native_text(in.locale, families::is_too_low(in) ? "join.low" : "push.recall.no_mana")), in.locale);
}

struct Family {
    std::string_view name;
    Result<Json> (*answer)(const QuestionInputs&);
    bool is_for_any_map = false;  // and not for Summoner's Rift alone
};
constexpr Family all_families[] = {
    {"objective_timer", families::answer_timer},
    {"objective_fight", families::answer_fight_for_objective},
    {"push_wave", families::answer_push},
    {"combat_budget", answer_ability_budget},
    {"mana_budget", answer_ability_budget, true},
    {"gank_risk", families::answer_gank},
    {"fight_assessment", families::answer_fight, true},
    {"participation_brief", families::answer_participation},
    {"team_plan", families::answer_plan},
    {"flash_state", answer_flash_state, true},
    {"whereabouts", answer_place, true},
    {"next_item", families::answer_purchase, true},
    {"scoreboard", answer_scores, true},
};

const Family* family_of(std::string_view name) {
    const auto* found = std::ranges::find(all_families, name, &Family::name);
    return found == std::end(all_families) ? nullptr : found;
}

// "Where are Corki and Rell?" gets an answer for each.
Result<Json> answer_for_each(const QuestionInputs& in, const Family& family, const std::vector<Json>& plans) {
    Json whole;
    std::vector<std::string> lines;
    for (const Json& plan : plans) {
        Json answer =
            TRY(family.answer({in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms}));
        lines.emplace_back(text_of(std::as_const(answer)["voiceLine"]));
        if (whole.is_null()) whole = std::move(answer);
    }
    const std::string line = join(lines, in.locale == "en-US" ? " " : "");
    for (const char* key : {"voiceLine", "conclusion", "caption"}) whole.set(key, line);
    whole.set("situation", "");
    return whole;
}

}

Result<Json> answer_question(const QuestionInputs& inputs) {
    if (inputs.plan["options"].size() > 1) return families::answer_choice(inputs);
    const Family* family = family_of(text_of(inputs.plan["family"]));
    if (!family) return std::unexpected(families::invalid());
    if (const auto plans = plans_for_each(inputs.plan); !plans.empty()) return answer_for_each(inputs, *family, plans);
    const auto say = [&](std::string_view key) {
        return families::written(
            plain_answer(family->name, "unknown", std::string(native_text(inputs.locale, key)), inputs.locale),
            family->name);
    };
    if (inputs.plan["about"] == Json("unknown_player")) return say("answer.unknown_player");
    if (const auto weak = answer_to_weak(inputs)) return families::written(*weak, family->name);
    if (inputs.context.match().map == GameMap::abyss)
        if (const auto answer = answer_on_abyss(inputs)) return families::written(*answer, family->name);
    const bool is_worded = family->name == "team_plan" && inputs.plan["voiceLine"].is_text();  // by the service
    if (families::is_on_rift(inputs.context) || family->is_for_any_map || is_worded) return family->answer(inputs);
    return say("answer.other_map");
}

namespace {

// "Dragon in 79 seconds", "Garen has Flash": whoever asked for something else hears at once that this is another thing.
// A verdict, "don't push", could be taken for an answer to it.
bool tells_its_topic(const Json& plan) {
    if (plan["family"] == Json("next_item")) return plan["item"].is_text();  // "Guinsoo's Rageblade costs 3000"
    if (plan["family"] != Json("scoreboard"))
        return one_of(plan["family"], {"objective_timer", "flash_state", "whereabouts"});
    return !one_of(plan["about"], {"lead", "strongest", "weakest", "lanes", "comparison", "trait", "scaling", "spike"});
}

}

Json tell_what_was_understood(const QuestionInputs& in, Json answer) {
    // "Do I beat her at level 3?" is answered for the present, and said so.
    if (in.plan["isAboutOtherTime"] == Json(true)) {
        for (const char* key : {"voiceLine", "conclusion"})
            if (const auto line = std::as_const(answer)[key].as_text())
                answer.set(key, native_text(in.locale, "answer.right_now", fmt::arg("line", *line)));
        return answer;
    }
    const bool is_in_doubt =
        in.plan["isDoubtful"] == Json(true) || (in.plan["isLikely"] == Json(true) && !tells_its_topic(in.plan));
    if (!is_in_doubt) return answer;
    const std::string family = fmt::format("understood.{}", text_of(in.plan["family"]));
    const std::string topic = fmt::format("{}.{}", family, text_of(in.plan["about"]));
    auto special = find_native_text(in.locale, fmt::format("{}.{}", topic, text_of(in.plan["wish"])));
    if (!special) special = find_native_text(in.locale, topic);
    const std::string_view subject = special ? *special : native_text(in.locale, family);
    for (const char* key : {"voiceLine", "conclusion"})
        if (const auto line = std::as_const(answer)[key].as_text())
            answer.set(key,
                       native_text(in.locale, "understood", fmt::arg("subject", subject), fmt::arg("line", *line)));
    return answer;
}

Json name_assumed_target(const QuestionInputs& in, Json answer) {
    const bool is_about_himself = one_of(std::as_const(answer)["stance"], {"recall", "retreat"});
    if (in.plan["isTargetAssumed"] != Json(true) || in.plan["about"] == Json("group") || is_about_himself)
        return answer;
    const LivePlayer* target = planned_enemy(in.plan, in.context.match());
    if (!target) return answer;
    const bool is_place = in.plan["family"] == Json("whereabouts");
    const std::string name = everyday_champion_name(target->champion_name, in.locale);
    for (const char* key : {"voiceLine", "conclusion"}) {
        const auto line = std::as_const(answer)[key].as_text();
        if (!line || (!is_place && line->contains(name))) continue;
        answer.set(key, native_text(in.locale, is_place ? "answer.of_opponent" : "answer.about", fmt::arg("name", name),
                                    fmt::arg("line", *line)));
    }
    return answer;
}

}
