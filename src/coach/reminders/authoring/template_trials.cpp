/*
 * Offers a ready-made reminder as a preview that the player can accept for the present match.
 * template_trial_request turns his sentence into a request, and start_template_trial builds the
 * rule and leaves it in the state as a pending dialogue, together with the list to save. Nothing
 * is saved here. end_other_trials takes the offer away once the match is another one.
 */
#include "coach/reminders/authoring/template_trials.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/rule_definition.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"

namespace tarnivel::coach {

Json template_trial_request(std::string_view sentence) {
    sentence = normalize_phrase(sentence);
    if (!take_start(sentence, "本局试用")) return {};
    // take_start has cut the opening words off, so what remains must be the whole name, with or
    // without quotation marks.
    const std::string_view name = unquoted_whole(normalize_phrase(sentence));
    for (const Json& each : builtin_reminder_templates().items())
        if (name == text_of(each["nameZh"]) || name == text_of(each["nameEn"]))
            return Json::object({{"op", "reminders_template"},
                                 {"templateId", each["id"]},
                                 {"templateVersion", each["version"]},
                                 {"locale", "zh-CN"}});
    return {};
}

// Two lists play a part: the rules in force tell whether the reminder is there already, while the
// rules of the turn are the ones it is added to.
Result<Json> start_template_trial(AuthoringState& state, const AuthoringTurn& turn, const Json& rules_in_force,
                                  std::string_view match_session) {
    constexpr std::uint64_t offer_ms = 30'000;
    const Json& request = turn.request;
    TemplateChoice choice{.id = text_of(request["templateId"]),
                          .version = request["templateVersion"].as_u64().value_or(0),
                          .locale = request["locale"].as_text().value_or("zh-CN")};
    // Stands in for the sentence in the dialogue. The same request again within repeated_ms gets
    // the offer that is already open, with its old id and expiry; another version or language
    // makes another key and so a new offer.
    const std::string key = fmt::format("template:{}:{}:{}", choice.id, choice.version, choice.locale);
    if (is_live(state.dialogue, turn) && state.dialogue->sentence == key &&
        ms_since(state.dialogue->created_at_ms, turn.now_ms) < repeated_ms)
        return state.dialogue->payload;

    // From here on the former dialogue is gone, even if the template can't be made or is already
    // present.
    state.dialogue.reset();
    state.last_reply.reset();
    // The counter keeps ids apart that are made in the same millisecond: at 1000 with counter 7
    // the rule is "trial-1000-7" and the offer "trial-offer-1000-7".
    const std::uint64_t number = ++state.counter;
    const std::string rule_id = fmt::format("trial-{}-{}", turn.now_ms, number);
    choice.rule_id = rule_id;
    Json rule = TRY(template_rule(choice));
    // The reminder may have been added in the other language, so both wordings are compared with
    // each rule in force.
    for (const char* locale : {"zh-CN", "en-US"}) {
        TemplateChoice translated = choice;
        translated.locale = locale;
        const Json same = TRY(template_rule(translated));
        if (std::ranges::any_of(rules_in_force.items(),
                                [&](const Json& each) { return same_rule_content(each, same); }))
            return told("unchanged", "trial_present");
    }
    rule.set("sessionOnly", true);
    Json rules = *turn.rules;
    // A copy goes into the list, because the preview below still needs the rule.
    rules.push(rule);

    LocalReminderRequest draft;
    draft.text = text_of(std::as_const(rule)["text"]);
    draft.cooldown = 30;
    draft.delay = 0;
    draft.session_only = true;
    PendingDialogue dialogue = new_dialogue(turn, std::move(draft), key);
    dialogue.id = fmt::format("trial-offer-{}-{}", turn.now_ms, number);
    dialogue.expires_at_ms = turn.now_ms + offer_ms;
    // The list is made ready now, before the offer is shown. If it can't be normalised, the error
    // goes back and no dialogue is left open.
    dialogue.rules_to_save = std::make_shared<const Json>(TRY(normalize_reminder_rules(std::move(rules))));
    dialogue.payload = told("preview", "trial_offer");
    dialogue.payload.set("templateTrial", true);
    dialogue.payload.set("trialSessionId", match_session);
    dialogue.payload.set("previewId", dialogue.id);
    dialogue.payload.set("expiresAtMs", dialogue.expires_at_ms);
    dialogue.payload.set("preview", Json::object({{"action", "create"}, {"rule", std::move(rule)}}));
    // The payload has to be complete before this, since the answer is read from the stored
    // dialogue.
    state.dialogue = std::move(dialogue);
    return state.dialogue->payload;
}

void end_other_trials(AuthoringState& state, std::optional<std::string_view> match_session) {
    // Other dialogues are left alone. Without a match the session is empty, which differs from the
    // id in the offer, so the offer ends then too.
    if (is_template_trial(state.dialogue) && state.dialogue->payload["trialSessionId"].as_text() != match_session)
        state.dialogue.reset();
}

}
