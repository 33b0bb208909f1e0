#include "coach/reminders/authoring/rule_composer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/reminder_reader.hpp"
#include "coach/reminders/authoring/open_phrases.hpp"
#include "coach/reminders/authoring/usual_words.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"

namespace tarnivel::coach {

namespace {

using Kind = MissingSlot::Kind;
using Question = std::optional<Clarification>;

Clarification ask(std::string_view text, MissingSlot missing) { return {authoring_text(text), std::move(missing)}; }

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
    if (places.size() == 1) return places.front();
    Clarification question = ask(places.empty() ? "target_missing" : "target_unclear", {Kind::target});
    for (const std::size_t place : places) {
        const Json& rule = rules[place];
        const std::size_t n = question.choices.size() + 1;
        question.choices.push_back(
            {authoring_text("nth_text", fmt::arg("n", n), fmt::arg("item", text_of(rule["text"]))),
             authoring_text("nth", fmt::arg("n", n))});
        question.missing.candidates.emplace_back(text_of(rule["id"]));
    }
    return question;
}

// A reminder that isn't spoken can do without words when it lights up or sounds.
bool has_enough_text(const LocalReminderRequest& request) {
    if (request.has_usual_text) return true;
    if (!request.text.empty()) return count_characters(request.text) <= longest_reminder_text;
    const bool is_noticed = !request.light.is_null() || !request.capsule.is_null() || request.more.contains("sound");
    return request.speak == false && is_noticed;
}

// "对位装备经济差500金（领先或落后待确认）"
std::vector<ClarifyChoice> gold_directions(std::string_view phrase) {
    const bool is_team = take_start(phrase, "全队装备经济差");
    if (!is_team) take_start(phrase, "对位装备经济差");
    const std::string_view gold = phrase.substr(0, phrase.find("金"));
    std::vector<ClarifyChoice> choices;
    for (std::string_view direction : {"领先", "落后"}) {
        const std::string meant = is_team ? fmt::format("我方全队装备价值{}敌方至少{}金", direction, gold)
                                          : fmt::format("对位装备价值{}至少{}金", direction, gold);
        choices.push_back({meant, meant});
    }
    return choices;
}

std::string shown_text(const LocalReminderRequest& request) {
    return with_placeholder_names(request.text, request.locale == "en-US");
}

// Where nobody can know when it is, he names another moment.
Clarification ask_for_near_moment(const LocalReminderRequest& request, std::string_view doubt = {}) {
    return {with_doubt(doubt, authoring_text("ask_near", fmt::arg("speech", shown_text(request)))), {Kind::condition}};
}

Question open_question(const LocalReminderRequest& request) {
    if (!request.issues.empty()) return Clarification{request.issues.begin()->second, {}};
    const auto plain = [](std::string_view phrase) {
        take_start(phrase, sentences::perhaps);
        return phrase;
    };
    const auto pending = std::ranges::find_if(
        request.conditions, [&](std::string_view phrase) { return gold_direction_pending(plain(phrase)); });
    if (pending != request.conditions.end()) {
        Clarification question = ask("ask_gold_direction",
                                     {Kind::condition, static_cast<std::size_t>(pending - request.conditions.begin())});
        question.choices = gold_directions(plain(*pending));
        return question;
    }
    if (!has_enough_text(request)) return ask("ask_text", {Kind::text});
    if (request.conditions.empty())
        return request.doubt.empty() ? ask("ask_condition", {Kind::condition}) : ask_for_near_moment(request);
    if (request.conditions.size() > most_reminder_conditions) return ask("too_many_conditions", {});
    if (request.logic) return {};
    Clarification question = ask("ask_logic", {Kind::condition_logic});
    for (const char* answer : {"all", "any"})
        question.choices.push_back({authoring_text(answer), authoring_text(answer)});
    return question;
}

Clarification ask_about_phrase(const LocalReminderRequest& request, std::size_t place) {
    std::string_view phrase = request.conditions[place];
    const auto offer = [&](std::string message, const std::vector<PlayerPhrase>& choices) {
        Clarification question{std::move(message), {Kind::condition, place}};
        for (const auto& [label, meant] : choices) question.choices.push_back({label, meant});
        return question;
    };
    if (const auto open = what_is_open(phrase); !open.choices.empty()) {
        const bool are_moments = open.choices.front().player == open.choices.front().phrase;
        if (are_moments && !request.has_usual_text)
            return offer(authoring_text("ask_when_to_say", fmt::arg("speech", shown_text(request))), open.choices);
        std::string message = authoring_text(open.question);
        // "Whose?" may have to be asked of each.
        if (request.conditions.size() > 1)
            message = authoring_text("of_condition", fmt::arg("n", place + 1), fmt::arg("message", message));
        return offer(std::move(message), open.choices);
    }
    // The program's own phrase for it is Chinese.
    const bool is_readable = request.locale != "en-US" || language_of(phrase) == "en";
    const bool is_own_wording = !take_start(phrase, sentences::perhaps) && is_readable;
    if (const auto number = time_or_level(phrase)) {
        constexpr std::int64_t minute = 60;
        return offer(authoring_text("ask_time_or_level"),
                     {{authoring_text("minute", fmt::arg("n", *number)), fmt::format("开局{}秒", *number * minute)},
                      {authoring_text("level", fmt::arg("n", *number)), fmt::format("我到{}级", *number)}});
    }
    if (parse_condition_phrase(phrase))
        return offer(authoring_text("condition_out_of_range", fmt::arg("n", place + 1)), {});
    const std::string unclear = is_own_wording ? authoring_text("condition_unclear", fmt::arg("item", phrase))
                                               : authoring_text("moment_unknown");
    return request.conditions.size() == 1 ? ask_for_near_moment(request, unclear) : offer(unclear, {});
}

// "也许：A" is shown, with the doubt about it. Of "也许：A｜B" the player chooses.
std::string likeliest_phrase(const std::string& phrase) {
    if (can_be_held(phrase)) return phrase;
    const auto open = what_is_open(phrase);
    return open.choices.size() == 1 ? open.choices.front().phrase : phrase;
}

// In the order in which they were said, each once
std::variant<Json, Clarification> read_conditions(const LocalReminderRequest& request) {
    const std::vector<std::string>& phrases = request.conditions;
    Json conditions = Json::array();
    for (std::size_t i = 0; i < phrases.size(); ++i) {
        const auto condition = parse_condition_phrase(likeliest_phrase(phrases[i]));
        if (!condition || !is_valid_condition({}, *condition)) return ask_about_phrase(request, i);
        const auto known = std::as_const(conditions).items();
        if (std::ranges::find(known, *condition) == known.end()) conditions.push(*condition);
    }
    const bool is_only_time = std::ranges::all_of(std::as_const(conditions).items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::before_time;
    });
    if (is_only_time) return ask("only_time", {Kind::condition});
    return conditions;
}

// Who plays is known from the first second on, so it never becomes true: that is told once, at the start.
bool is_only_lineup(const Json& conditions) {
    return std::ranges::all_of(
        conditions.items(), [](const Json& condition) { return condition_kind(condition) == ConditionKind::roster; });
}

// "On my first back", once a match
bool is_first_back(const Json& conditions, const LocalReminderRequest& request) {
    return conditions.size() == 1 && condition_kind(conditions[0]) == ConditionKind::base_area &&
           text_of(conditions[0]["team"]) == "my" && request.more["maxPerGame"].as_u64() == 1;
}

// All five of a team are dead.
Json wiped_out(std::string_view team) {
    return Json::object({{"kind", "respawn_within"},
                         {"team", team},
                         {"position", "any"},
                         {"compare", "lte"},
                         {"count", 5},
                         {"value", 60}});
}

// Beside other conditions it counts who is dead or alive, and not the second in which he dies or respawns: two hardly
// ever share it. Who has left his lane is watched together with the death that follows.
void take_lives_as_states(Json& conditions) {
    const auto all = std::as_const(conditions).items();
    const bool is_roam =
        std::ranges::any_of(all, [](const Json& condition) { return text_of(condition["mode"]) == "roam"; });
    if (all.size() < 2 || is_roam) return;
    for (Json& condition : conditions.items()) {
        if (text_of(condition["event"]) == "Ace")
            condition = wiped_out(text_of(condition["byTeam"]) == "enemy" ? "my" : "enemy");
        if (condition_kind(condition) == ConditionKind::respawn) {
            condition.set("kind", "life_state");
            condition.set("dead", false);
        }
        if (condition_kind(condition) != ConditionKind::death) continue;
        condition.set("kind", "stat");
        condition.set("metric", "isDead");
        condition.set("value", 1);
    }
}

// People pass the pits all through the match: it's told only while the monster is there. Beside another moment of a
// monster that one tells when, and this one may be gone by then: "after we take Baron, if they're at his pit".
std::optional<Json> monster_of_pit(const Json& conditions) {
    const auto pit = std::ranges::find_if(conditions.items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::enemy_sighted_area &&
               one_of(text_of(condition["area"]), {"baron", "dragon"});
    });
    const bool tells_when = std::ranges::any_of(conditions.items(), [](const Json& condition) {
        return one_of(condition_kind(condition),
                      {ConditionKind::objective_state, ConditionKind::objective_spawn, ConditionKind::event});
    });
    if (pit == conditions.items().end() || tells_when) return {};
    const std::string_view area = text_of((*pit)["area"]);
    Json monster = own_condition("objective_state");
    monster.set("objective", area);
    monster.set("state", "up");
    if (area == "dragon") monster.set("orElder", true);
    return monster;
}

Json new_rule(const LocalReminderRequest& request, std::string_view id) {
    const std::string name = request.text.empty() ? authoring_text("light_name")
                                                  : std::string(first_characters(request.text, longest_reminder_name));
    return Json::object({{"id", id}, {"enabled", true}, {"cooldownSec", 30}, {"delaySec", 0}, {"name", name}});
}

Json with_request(Json rule, const LocalReminderRequest& request, Json conditions) {
    rule.set("text", request.text);
    set_if_any(rule, "speak", request.speak);
    if (!request.light.is_null()) rule.set("light", request.light);
    if (!request.capsule.is_null()) rule.set("capsule", request.capsule);
    for (const auto& [key, value] : request.more.members()) rule.set(key, value);
    rule.set("op", *request.logic);
    rule.set("conditions", std::move(conditions));
    if (request.session_only) rule.set("sessionOnly", true);
    set_if_any(rule, "name", request.name);
    set_if_any(rule, "cooldownSec", request.cooldown);
    set_if_any(rule, "delaySec", request.delay);
    return rule;
}

}

std::string with_doubt(std::string_view doubt, std::string message) {
    return doubt.empty() ? std::move(message)
                         : authoring_text("with_doubt", fmt::arg("doubt", doubt), fmt::arg("message", message));
}

bool is_doubtful(const LocalReminderRequest& request) {
    return std::ranges::any_of(request.conditions,
                               [](const std::string& phrase) { return phrase.starts_with(sentences::perhaps); });
}

ComposeOutcome compose_rule_change(LocalReminderRequest request, const Json& rules, std::string_view new_id) {
    Json changed = rules.is_array() ? rules : Json::array();
    std::size_t place = changed.size();
    if (request.action != "create") {
        auto target = find_target(request, changed);
        if (auto* question = std::get_if<Clarification>(&target)) return std::move(*question);
        place = std::get<std::size_t>(target);
    }
    if (request.action == "delete") {
        Json::Items left = changed.take_items();
        Json removed = std::move(left[place]);
        left.erase(left.begin() + static_cast<std::ptrdiff_t>(place));
        return RuleChange{std::move(removed), std::move(left)};
    }
    if (auto question = open_question(request)) return *std::move(question);
    auto conditions = read_conditions(request);
    if (auto* question = std::get_if<Clarification>(&conditions)) return std::move(*question);

    const bool is_one_event = request.logic == "and" || std::get<Json>(conditions).size() == 1;
    if (request.has_usual_text) {
        const UsualMoment moment{std::get<Json>(conditions), !is_one_event, request.delay.value_or(0)};
        request.text =
            usual_words(moment, request.locale).value_or(std::string(native_text(request.locale, "usual.unnamed")));
    }
    if (is_one_event && is_only_lineup(std::get<Json>(conditions))) {
        std::get<Json>(conditions).push(own_condition("opening_once"));
        request.logic = "and";
    }
    if (is_first_back(std::get<Json>(conditions), request)) {
        constexpr std::uint64_t has_left = 120;  // the match begins in base, too
        Json later = own_condition("at_time");
        later.set("value", has_left);
        std::get<Json>(conditions).push(std::move(later));
        request.logic = "and";
    }
    if (auto monster = is_one_event ? monster_of_pit(std::get<Json>(conditions)) : std::nullopt) {
        std::get<Json>(conditions).push(*std::move(monster));
        request.logic = "and";
    }
    if (request.logic == "and") take_lives_as_states(std::get<Json>(conditions));
    const bool is_new = place == changed.size();
    if (is_new) changed.push(new_rule(request, new_id));
    Json& rule = changed.item(place);
    rule = with_request(std::move(rule), request, std::get<Json>(std::move(conditions)));
    auto normal = normalize_reminder_rules(std::move(changed));
    if (!normal) return ask("cannot_be_saved", {});
    Json made = std::as_const(*normal)[place];
    return RuleChange{std::move(made), *std::move(normal)};
}

}
