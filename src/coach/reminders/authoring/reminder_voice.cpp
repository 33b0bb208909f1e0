/*
 * Carries out the reminder requests that reach the application and answers what a pending parse is
 * about. handle_reminder_voice_op takes the locks, describes the moment as an AuthoringTurn, ends
 * trials that don't belong to it and lets take_turn choose between recovery, a template trial and
 * ordinary authoring. A draft that failed during a match is recorded in the session, from which
 * recover_draft can later open it again. The reply is translated last, so the steps before it work
 * with the untranslated one.
 */
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "coach/reminders/authoring/rule_destination.hpp"
#include "coach/reminders/authoring/template_trials.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

// Joins the scope of the login with the current game. When either changes, reminder_parse_question
// no longer hands out a parse begun under the old key.
std::string session_key_of(const bridge::ServiceContext& context) {
    return fmt::format("{}:{}", settings::auth_token_scope_hash(context.settings),
                       bridge::current_game_id_text(context.bridge));
}

// Holds the session lock only while the id is read, and returns a string of its own.
std::string session_id_of(const bridge::ServiceContext& context) { return session_id(*lock_reminder_session(context)); }

// After the match the player finishes what couldn't be understood while he played.
Result<Json> recover_draft(const bridge::ServiceContext& context, AuthoringState& state, const AuthoringTurn& turn) {
    const Json failed = TRY(find_failed_draft(*lock_reminder_session(context), text_of(turn.request["sessionId"]),
                                              text_of(turn.request["failedId"])));
    // When the stored reading doesn't pass the check, the dialogue starts from an empty request
    // and the original text.
    LocalReminderRequest draft = parse_rule_reading(failed["spec"]).value_or(LocalReminderRequest());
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
    // A spoken command can also ask for a template trial. It is then turned into such a request
    // and goes the same way as "reminders_template", with the rest of the turn unchanged;
    // otherwise it is read as ordinary authoring.
    if (op == "reminders_command")
        if (const Json trial = template_trial_request(text_of(turn.request["text"])); !trial.is_null()) {
            const AuthoringTurn asked{trial, turn.session_key, turn.rules, turn.now_ms, turn.in_game, turn.match_runs};
            return try_template(context, state, asked);
        }

    // Most lines are about something else, so a library that can't be read only matters to what would change it.
    auto destination = RuleDestination::of(context, turn.request);
    // A destination that failed to open shows its error only when a save is tried. The old rules
    // go along with the new ones, so the destination can compare them.
    auto reply = run_reminder_authoring(state, turn, [&](const SharedRules& rules) -> Result<> {
        return destination ? destination->save(*rules, *turn.rules) : std::unexpected(destination.error());
    });
    // This one error becomes a normal reply that the player can be told; others are passed on as
    // errors.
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
    // The command lock comes first, then the talk state, and both are held to the end, so two
    // commands can't work from the same old library. The session lock is taken briefly inside
    // them; new code should keep this order.
    const std::lock_guard one(runtime->library_command_lock);
    const auto state = talk->state.lock();
    const std::string session_key = session_key_of(context);
    const bool match_runs = reminder_runtime_active(context);
    const AuthoringTurn turn{.request = request,
                             .session_key = session_key,
                             .rules = std::make_shared<const Json>(library_rules_without_context(context)),
                             .now_ms = context.bridge.clock().unix_ms_u64(),
                             .in_game = match_runs && request["voiceAuthoring"].as_bool() == true,
                             .match_runs = match_runs};
    // Comes before the turn, so that a trial left from another session can't mix with it. Outside
    // a match there is no session whose trials could stay.
    end_other_trials(*state, match_runs ? std::optional(session_id_of(context)) : std::nullopt);
    Json reply = TRY(take_turn(context, *state, turn));
    // Drafts are recorded only while a match runs. If the turn itself fails, TRY has already
    // returned and nothing is recorded.
    if (match_runs && reply.contains("failedDraft"))
        record_failed_draft(*lock_reminder_session(context), std::as_const(reply)["failedDraft"]);
    return settings::client_locale_from_settings(context.settings) == "en-US"
               ? localize_authoring_reply(std::move(reply))
               : std::move(reply);
}

std::optional<Json> reminder_parse_question(const bridge::ServiceContext& context, std::string_view ticket) {
    auto* talk = context.application.managed().find<ReminderTalk>();
    if (!talk) return {};
    const std::string session_key = session_key_of(context);
    const auto state = talk->state.lock();
    const auto& parse = state->parse;
    // The ticket alone isn't enough: the parse must also belong to the present session key. An
    // outdated ticket gets nothing, the same as when no parse is pending.
    if (!parse || parse->ticket != ticket || parse->session_key != session_key) return {};
    return Json::object({{"text", parse->sentence},
                         {"context", parse->context},
                         {"pendingQuestion", parse->question},
                         {"mode", parse->in_game ? "in_game" : "settings"}});
}

// Walks through lists and objects and builds each object anew. Only texts under the listed keys
// are translated; a text directly in a list stays as it is.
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
        // These are copied whole, so a "title" or "label" inside a rule, draft or preview keeps
        // its words. Without this the recursion would translate them as well.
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
