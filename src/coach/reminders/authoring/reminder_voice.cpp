#include "coach/reminders/authoring/reminder_voice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "coach/reminders/authoring/rule_destination.hpp"
#include "coach/reminders/authoring/template_trials.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/match_clock.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

namespace {

std::string session_key_of(const bridge::ServiceContext& context) {
    return fmt::format("{}:{}", settings::auth_token_scope_hash(context.settings),
                       bridge::current_game_id_text(context.bridge));
}

std::string session_id_of(const bridge::ServiceContext& context) { return session_id(*lock_reminder_session(context)); }

// Whether the minimap is seen in a match, as far as that can be told outside one
bool watches_map(const bridge::ServiceContext& context) {
    const auto* sidecar = context.application.managed().find<sidecar::SidecarManager>();
    return !sidecar || one_of(sidecar->health_payload()["status"], {"running", "idle", "starting"});
}

bool is_for_aram(std::string_view text) {
    constexpr std::string_view places[] = {"in aram",   "aram:",         "aram only", "(aram)",   "playing aram",
                                           "in mayhem", "howling abyss", "大乱斗里",  "大乱斗中", "在大乱斗",
                                           "大乱斗时",  "大乱斗的时候",  "大乱斗死",  "嚎哭深渊"};
    const std::string lower = to_lower(text);  // but not "no more aram mid" or "去打大乱斗"
    return std::ranges::any_of(places, [&](std::string_view place) { return lower.contains(place); });
}

// The text that says why a reminder won't ring; none where it can
std::optional<std::string_view> why_silent(const Json& rule, std::string_view order,
                                           const bridge::ServiceContext& context) {
    const bool plays_aram = reminder_runtime_active(context) && bridge::is_current_session_mayhem(context.bridge);
    if (plays_aram || is_for_aram(order)) return "authoring.silent_in_aram";
    if (waits_for_map(rule) && !watches_map(context)) return "authoring.map_unwatched";
    return {};
}

// A reminder that can't ring isn't shown without a word about it.
Json with_silence_told(Json reply, std::string_view order, const bridge::ServiceContext& context) {
    const Json& told = reply;
    const Json& rule = told.contains("appliedRule") ? told["appliedRule"] : told["preview"]["rule"];
    const auto why = rule.is_object() ? why_silent(rule, order, context) : std::nullopt;
    if (!why) return reply;
    const std::string_view locale = settings::client_locale_from_settings(context.settings);
    const std::string_view message = text_of(told["message"]), silence = native_text(locale, *why);
    reply.set("message", told.contains("preview") ? with_doubt(silence, std::string(message))
                                                  : fmt::format("{} {}", message, silence));
    return reply;
}

// After the match the player finishes what couldn't be understood while he played.
Result<Json> recover_draft(const bridge::ServiceContext& context, AuthoringState& state, const AuthoringTurn& turn) {
    const Json failed = TRY(find_failed_draft(*lock_reminder_session(context), text_of(turn.request["sessionId"]),
                                              text_of(turn.request["failedId"])));
    LocalReminderRequest draft = parse_rule_reading(failed["spec"]).value_or(LocalReminderRequest());
    draft.has_usual_text = draft.text.empty() && draft.speak != false;
    return build_reminder_preview(state, new_dialogue(turn, std::move(draft), text_of(failed["originalText"])),
                                  turn.now_ms);
}

Result<Json> try_template(const bridge::ServiceContext& context, AuthoringState& state, const AuthoringTurn& turn) {
    if (!turn.match_runs) return told("expired", "trial_needs_match");
    return start_template_trial(state, turn, *load_game_reminder_rules(context), session_id_of(context));
}

Result<Json> take_turn(const bridge::ServiceContext& context, AuthoringState& state, const AuthoringTurn& turn) {
    const std::string_view op = text_of(turn.request["op"]);
    if (op == "reminders_recover") return recover_draft(context, state, turn);
    if (op == "reminders_template") return try_template(context, state, turn);
    if (op == "reminders_command")
        if (const Json trial = template_trial_request(text_of(turn.request["text"])); !trial.is_null()) {
            const AuthoringTurn asked{trial, turn.session_key, turn.rules, turn.now_ms, turn.in_game, turn.match_runs};
            return try_template(context, state, asked);
        }

    // Most lines are about something else, so a library that can't be read only matters to what would change it.
    auto destination = RuleDestination::of(context, turn.request);
    auto reply = run_reminder_authoring(state, turn, [&](const SharedRules& rules) -> Result<> {
        return destination ? destination->save(*rules, *turn.rules) : std::unexpected(destination.error());
    });
    if (!reply && reply.error().text() == "ingame_light_reminder") return told("unsupported", "light_in_client");
    if (reply && destination) destination->tell(*reply);
    return reply;
}

}

Result<Json> handle_reminder_voice_op(const bridge::ServiceContext& context, const Json& request) {
    auto& managed = context.application.managed();
    auto* runtime = managed.find<ReminderRuntime>();
    auto* talk = managed.find<ReminderTalk>();
    if (!runtime || !talk) return fail("runtime_unavailable");
    const std::lock_guard one(runtime->library_command_lock);
    const auto state = talk->state.lock();
    const std::string session_key = session_key_of(context);
    const bool match_runs = reminder_runtime_active(context);
    const AuthoringTurn turn{.request = request,
                             .session_key = session_key,
                             .rules = std::make_shared<const Json>(library_rules_without_context(context)),
                             .now_ms = context.bridge.clock().unix_ms_u64(),
                             .in_game = match_runs && request["voiceAuthoring"].as_bool() == true,
                             .match_runs = match_runs,
                             .teams = match_runs ? bridge::lcu_update_payload(context.bridge) : Json(),
                             .game_time = match_runs ? bridge::match_clock(context.bridge) : std::nullopt};
    end_other_trials(*state, match_runs ? std::optional(session_id_of(context)) : std::nullopt);
    const std::string order(state->parse ? std::string_view(state->parse->sentence) : text_of(request["text"]));
    Json reply = TRY(take_turn(context, *state, turn));
    if (match_runs && reply.contains("failedDraft"))
        record_failed_draft(*lock_reminder_session(context), std::as_const(reply)["failedDraft"]);
    if (settings::client_locale_from_settings(context.settings) == "en-US")
        reply = localize_authoring_reply(std::move(reply));
    return with_silence_told(std::move(reply), order, context);
}

std::optional<Json> reminder_parse_question(const bridge::ServiceContext& context, std::string_view ticket) {
    auto* talk = context.application.managed().find<ReminderTalk>();
    if (!talk) return {};
    const std::string session_key = session_key_of(context);
    const auto state = talk->state.lock();
    const auto& parse = state->parse;
    if (!parse || parse->ticket != ticket || parse->session_key != session_key) return {};
    return Json::object({{"text", parse->sentence},
                         {"context", parse->context},
                         {"pendingQuestion", parse->question},
                         {"mode", parse->in_game ? "in_game" : "settings"}});
}

Json localize_authoring_reply(Json reply) {
    if (reply.is_array()) {
        for (Json& item : reply.items()) item = localize_authoring_reply(std::move(item));
        return reply;
    }
    if (!reply.is_object()) return reply;
    Json localized = Json::object();
    for (const auto& [key, value] : std::as_const(reply).members()) {
        const bool is_text =
            value.is_text() && one_of(key, {"message", "question", "title", "label", "reason", "timing"});
        if (one_of(key, {"appliedRule", "pendingRule", "failedDraft", "preview", "partial"}))
            localized.set(key, value);
        else if (is_text)
            localized.set(key, authoring_message(text_of(value)).value_or(std::string(text_of(value))));
        else
            localized.set(key, localize_authoring_reply(value));
    }
    return localized;
}

}
