/*
 * Reads, saves and runs commands on the player's reminders, and limits what windows other than the
 * main one may do. Their requests are checked before anything is changed: some actions are refused
 * outright, others only when they touch branched rules, or light reminders while a match loads or
 * runs. What passes goes to the reminder library, except the two trials on past matches, which are
 * answered on their own.
 */
#include "coach/voice/reminder_operations.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminder_review/pack_trial.hpp"
#include "coach/reminder_review/practice_trial.hpp"
#include "coach/reminders/library/library_command.hpp"
#include "coach/reminders/library/pack_import.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "coach/speech/reminder_surface_guard.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::coach {

namespace {

// The causes of refusal: an action that this window can't do, a change to branched rules, and a
// change to light reminders during a match.
constexpr const char *not_here = "voice_surface_unavailable", *branches = "multi_reminder_client_only",
                     *lights = "ingame_light_reminder";

bool match_runs(const VoiceCall& call) {
    return is_loading_or_playing(bridge::current_gameflow_phase(call.context.bridge));
}

Result<> check_overlay_rules(const VoiceCall& call, const Json& before, const Json& rules) {
    // Branches are refused at any time, lights only while a match loads or runs, and branches are
    // looked at first.
    if (rules_change_touches_branches(before, rules)) return fail(branches);
    if (match_runs(call) && rules_change_touches_light(before, rules)) return fail(lights);
    return {};
}

Result<> check_overlay_action(const VoiceCall& call) {
    const Json& request = call.payload;
    const Json& action = request["action"];
    if (one_of(action, {"edit_teaching_card", "delete_teaching_card", "set_teaching_card_book",
                        "set_teaching_card_enabled", "set_champion_book_enabled", "set_builtin_teaching_enabled",
                        "import_creator_pack", "backtest_review_practice"}) ||
        request.contains("reviewSource"))
        return fail(not_here);
    // The change is measured between the two lists in the request itself.
    if (text_of(action) == "save_rules") return check_overlay_rules(call, request["expectedRules"], request["rules"]);
    // Actions not named in this function pass without a check.
    if (!one_of(action, {"delete", "import_pack", "import_official_pack", "move_rule"})) return {};

    const bool has_code = text_of(action) == "import_pack" && request["code"].is_text();
    // The code is unpacked here because its rules aren't in the library yet, and the comparison
    // below starts from that library. A code that can't be decoded ends the request with the
    // decoder's error.
    if (has_code && has_branched_rules(TRY(decode_pack_code(request)))) return fail(branches);
    const Json library = reminder_library_json(*TRY(current_reminder_library(call.context)));
    if (library_action_touches_branches(library, request)) return fail(branches);
    if (match_runs(call) && library_action_touches_light(library, request)) return fail(lights);
    return {};
}

}

Result<Json> read_edited_reminders(const VoiceCall& call) {
    // The library itself isn't used; this only passes on the error when there is none to read,
    // before the rules are given out.
    TRY(current_reminder_library(call.context));
    return edited_reminder_rules(call.context);
}

Result<Json> save_edited_reminders(const VoiceCall& call) {
    const Json& rules = call.payload["rules"];
    // Measured against the rules as they are now, not against `expectedRules`, which the caller
    // may leave out.
    if (call.is_from_overlay()) TRY(check_overlay_rules(call, edited_reminder_rules(call.context), rules));
    const Json* expected = call.payload.find("expectedRules");
    return replace_reminder_rules(call.context, rules, expected ? std::optional(*expected) : std::nullopt);
}

Result<Json> run_reminder_library(const VoiceCall& call) {
    // Has to come before the trials below, since it also refuses `backtest_review_practice` to the
    // other windows.
    if (!call.is_from_main()) TRY(check_overlay_action(call));
    if (text_of(call.payload["action"]) == "backtest_pack")
        return try_pack_on_last_matches(call.context.settings, call.payload, call.scope);
    if (text_of(call.payload["action"]) == "backtest_review_practice")
        return try_rule_on_match(call.context.settings, call.payload, call.scope);
    // A copy, since the payload can't be changed. A request with `reviewSource` gets this far only
    // from the main window, as the check above refuses it to the rest, so the mark can be set
    // without asking again.
    Json request = call.payload;
    // Only our own page can say from which review a rule comes.
    if (request.contains("reviewSource")) request.set("_clientDraft", true);
    return reminder_library_command(call.context, request);
}

}
