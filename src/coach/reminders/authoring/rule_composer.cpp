/*
 * Puts a player's request into the list of rules, or comes back with one question when something
 * is still open. compose_rule_change first settles the place in the list, then has open_question
 * look for gaps and read_conditions turn the phrases into conditions, and last writes the rule and
 * normalises the whole list. A deletion leaves before the gaps are looked at. The order matters:
 * with_request reads the logic without a check, because open_question lets nothing through that
 * lacks it. The work is done on a copy, so the caller's list stays as it was.
 */
#include "coach/reminders/authoring/rule_composer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"

namespace tarnivel::coach {

namespace {

using Kind = MissingSlot::Kind;
using Question = std::optional<Clarification>;

Clarification ask(std::string_view text, MissingSlot missing) { return {authoring_text(text), std::move(missing)}; }
// The slot keeps the place counted from 0, the player reads it counted from 1: place 0 is shown as
// 1.
Clarification ask_about(std::string_view text, std::size_t condition) {
    return {authoring_text(text, fmt::arg("n", condition + 1)), {Kind::condition, condition}};
}

// A chosen id decides alone, whatever name was said with it. A request with neither id nor name
// means no rule.
bool is_meant(const LocalReminderRequest& request, const Json& rule) {
    if (request.chosen_target) return rule["id"].as_text() == *request.chosen_target;
    return request.target_name &&
           (rule["name"].as_text() == *request.target_name || rule["text"].as_text() == *request.target_name);
}

// The rule to change, by its place
std::variant<std::size_t, Clarification> find_target(const LocalReminderRequest& request, const Json& rules) {
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < rules.size(); ++i)
        if (is_meant(request, rules[i])) places.push_back(i);
    // Only a single match is taken. None and several both lead to a question, but only the second
    // kind has choices.
    if (places.size() == 1) return places.front();
    Clarification question = ask(places.empty() ? "target_missing" : "target_unclear", {Kind::target});
    for (const std::size_t place : places) {
        const Json& rule = rules[place];
        const std::size_t n = question.choices.size() + 1;
        question.choices.push_back(
            {authoring_text("nth_text", fmt::arg("n", n), fmt::arg("item", text_of(rule["text"]))),
             authoring_text("nth", fmt::arg("n", n))});
        // Choices and candidates grow together, so the choice shown as number 2 belongs to the id
        // at index 1.
        question.missing.candidates.emplace_back(text_of(rule["id"]));
    }
    return question;
}

// A reminder that isn't spoken can do without words when it lights up or sounds.
bool has_enough_text(const LocalReminderRequest& request) {
    // Text that is too long counts as not enough, so the player is asked for it again.
    if (!request.text.empty()) return count_characters(request.text) <= longest_reminder_text;
    const bool is_noticed = !request.light.is_null() || !request.capsule.is_null() || request.more.contains("sound");
    // Speech must be switched off expressly. While the request leaves it open, a light or a sound
    // can't take the place of words.
    return request.speak == false && is_noticed;
}

// Gives the first gap only, so that the player gets one question at a time. When nothing comes
// back, there is a text or a silent signal, at least one condition, no more than
// most_reminder_conditions, and a logic.
Question open_question(const LocalReminderRequest& request) {
    if (!request.issues.empty()) return Clarification{request.issues.begin()->second, {}};
    const auto pending = std::ranges::find_if(request.conditions, gold_direction_pending);
    if (pending != request.conditions.end())
        return ask("ask_gold_direction",
                   {Kind::condition, static_cast<std::size_t>(pending - request.conditions.begin())});
    if (!has_enough_text(request)) return ask("ask_text", {Kind::text});
    if (request.conditions.empty()) return ask("ask_condition", {Kind::condition});
    if (request.conditions.size() > most_reminder_conditions) return ask("too_many_conditions", {});
    if (request.logic) return {};
    Clarification question = ask("ask_logic", {Kind::condition_logic});
    for (const char* answer : {"all", "any"})
        question.choices.push_back({authoring_text(answer), authoring_text(answer)});
    return question;
}

// Where the phrase names both players of the bottom lane, the player chooses one.
Clarification ask_about_unclear(std::string_view phrase, std::size_t place) {
    Clarification question = ask_about("condition_unclear", place);
    for (const auto& [player, meant] : split_bottom_lane_subject(phrase)) question.choices.push_back({player, meant});
    return question;
}

// In the order in which they were said, each once
std::variant<Json, Clarification> read_conditions(const std::vector<std::string>& phrases) {
    Json conditions = Json::array();
    for (std::size_t i = 0; i < phrases.size(); ++i) {
        const auto condition = parse_condition_phrase(phrases[i]);
        // The question names the place among the phrases, not among the conditions kept so far.
        // With the same phrase twice and an unreadable third, one condition is kept, yet he is
        // asked about number 3.
        if (!condition) return ask_about_unclear(phrases[i], i);
        if (!is_valid_condition({}, *condition)) return ask_about("condition_out_of_range", i);
        // Conditions are compared as parsed, so two wordings of the same thing count once.
        const auto known = std::as_const(conditions).items();
        if (std::ranges::find(known, *condition) == known.end()) conditions.push(*condition);
    }
    // "Before minute 10" alone names no moment to speak at, so a condition of another kind is
    // needed. An empty list would land here too, but open_question has stopped it already.
    const bool is_only_time = std::ranges::all_of(std::as_const(conditions).items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::before_time;
    });
    if (is_only_time) return ask("only_time", {Kind::condition});
    return conditions;
}

// Starting values for a rule that isn't there yet. with_request runs after this, so a name,
// cooldown or delay from the request replaces them.
Json new_rule(const LocalReminderRequest& request, std::string_view id) {
    const std::string name = request.text.empty() ? authoring_text("light_name")
                                                  : std::string(first_characters(request.text, longest_reminder_name));
    return Json::object({{"id", id}, {"enabled", true}, {"cooldownSec", 30}, {"delaySec", 0}, {"name", name}});
}

// What the player says takes the place of all situations that a reminder had, and of a lesson.
Json with_request(Json rule, const LocalReminderRequest& request, Json conditions) {
    for (const char* key : {"branches", "unsupportedBranches", "conditionLogic", "championBook", "teachingOrigin",
                            "teachingCardSource", "bookIndependent"})
        rule.erase(key);
    rule.set("text", request.text);
    set_if_any(rule, "speak", request.speak);
    if (!request.light.is_null()) rule.set("light", request.light);
    if (!request.capsule.is_null()) rule.set("capsule", request.capsule);
    // Comes after speech, light and capsule but before logic and conditions: a key in here can
    // replace the former, not the latter.
    for (const auto& [key, value] : request.more.members()) rule.set(key, value);
    rule.set("op", *request.logic);
    rule.set("conditions", std::move(conditions));
    // This line only switches it on. A request without it leaves the value that the rule had.
    if (request.session_only) rule.set("sessionOnly", true);
    set_if_any(rule, "name", request.name);
    set_if_any(rule, "cooldownSec", request.cooldown);
    set_if_any(rule, "delaySec", request.delay);
    return rule;
}

}

ComposeOutcome compose_rule_change(const LocalReminderRequest& request, const Json& rules, std::string_view new_id) {
    Json changed = rules.is_array() ? rules : Json::array();
    // One past the end stands for a new rule; find_target replaces it by a place within the list.
    std::size_t place = changed.size();
    if (request.action != "create") {
        auto target = find_target(request, changed);
        if (auto* question = std::get_if<Clarification>(&target)) return std::move(*question);
        place = std::get<std::size_t>(target);
    }
    if (request.action == "delete") {
        // The rule is moved out first and its emptied place erased after, as the answer has to
        // carry the rule that goes.
        Json::Items left = changed.take_items();
        Json removed = std::move(left[place]);
        left.erase(left.begin() + static_cast<std::ptrdiff_t>(place));
        return RuleChange{std::move(removed), std::move(left)};
    }
    if (auto question = open_question(request)) return *std::move(question);
    auto conditions = read_conditions(request.conditions);
    if (auto* question = std::get_if<Clarification>(&conditions)) return std::move(*question);

    // Must be known before the push, which makes place a valid index and changes the size.
    const bool is_new = place == changed.size();
    if (is_new) changed.push(new_rule(request, new_id));
    Json& rule = changed.item(place);
    rule = with_request(std::move(rule), request, std::get<Json>(std::move(conditions)));
    auto normal = normalize_reminder_rules(std::move(changed));
    if (!normal) return ask("cannot_be_saved", {});
    // Read from the normalised list, so that the answer shows what will be stored. This counts on
    // the rule having kept its place there. The copy has to be made before the list is moved into
    // the answer.
    Json made = std::as_const(*normal)[place];
    return RuleChange{std::move(made), *std::move(normal)};
}

}
