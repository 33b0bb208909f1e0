/*
 * Answers a page's library request by its `action`. Snapshot, export and conflict requests are
 * answered first, without the command lock. All others take the runtime's `library_command_lock`,
 * read the current library into a `Command` and go to the handler that the table names, or to
 * `change_library`. Most handlers edit through `Command::change`, which commits a changed copy,
 * and then answer with a snapshot read afterwards. Handlers that also touch the session or the
 * settings check first and mark the session last, so a failure leaves no mark behind.
 */
#include "coach/reminders/library/library_command.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/library/conflict_list.hpp"
#include "coach/reminders/library/library_actions.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/pack_export.hpp"
#include "coach/reminders/library/pack_import.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/library/recommendations.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/rule_saving.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// Made for one request and used while the command lock is held. `library` stays what was read
// before the command, even after a commit, so the new state has to come from `next_snapshot`.
struct Command {
    const bridge::ServiceContext& context;
    const Json& request;
    const SharedLibrary library;

    // Changes a copy of the library and stores it.
    template <class Edit>
    auto change(Edit edit) const -> decltype(edit(std::declval<ReminderLibrary&>())) {
        // The edit gets a copy, so a failing edit or a failing commit leaves `*library` untouched.
        // A failed `outcome` is handed back without a commit. The commit also gets the library
        // that the copy was made from.
        ReminderLibrary changed = *library;
        auto outcome = edit(changed);
        if (outcome) TRY(commit_reminder_library(context, std::move(changed), *library));
        return outcome;
    }

    Result<Json> next_snapshot() const { return reminder_library_snapshot(context); }
    // Publishes before it reads the answer. Commands that publish nothing answer with
    // `next_snapshot` alone.
    Result<Json> announced() const {
        publish_reminder_rules_changed(context);
        return next_snapshot();
    }
    Branches branches() const {
        return settings::reminder_multi_enabled(context.settings) ? Branches::allowed : Branches::paused;
    }
};

// Packs

Result<> admit_branches(const Command& command) {
    // The pack code is decoded here only while branches are paused; a code that can't be read then
    // fails with the decoder's error. With branches allowed this step costs nothing.
    if (command.branches() == Branches::paused && has_branched_rules(TRY(decode_pack_code(command.request))))
        return fail("multi_reminder_paused");
    return {};
}

// `renew_pack` asks this twice, before the edit and at its end.
Result<> check_no_match_runs(const Command& command) {
    if (is_playing(bridge::current_gameflow_phase(command.context.bridge))) return fail("pack_update_in_game");
    return {};
}

Result<Json> install_official_pack(const Command& command) {
    // This action is exempt from the common revision check and brings its own under another name.
    // Without `expectedLibraryRevision` nothing is compared; a value that is no whole number
    // counts as a mismatch.
    const Json* expected = command.request.find("expectedLibraryRevision");
    if (expected && expected->as_u64() != command.library->revision) return fail("reminders_changed");
    const InstalledPack pack =
        TRY(command.change([&](ReminderLibrary& library) { return import_official_pack(library, command.request); }));
    Json snapshot = TRY(command.next_snapshot());
    snapshot.set("importedDeckId", pack.deck_id);
    snapshot.set("alreadyPresent", pack.was_present);
    return snapshot;
}

Result<Json> take_over_pack(const Command& command) {
    TRY(admit_branches(command));
    const std::string deck_id =
        TRY(command.change([&](ReminderLibrary& library) { return import_pack(library, command.request); }));
    // It may have taken the place of one that is in force.
    Json snapshot = TRY(command.announced());
    snapshot.set("importedDeckId", deck_id);
    return snapshot;
}

Result<Json> renew_pack(const Command& command) {
    TRY(admit_branches(command));
    TRY(check_no_match_runs(command));
    // A match may begin while the pack is being updated, so the phase is asked again as the last
    // step of the edit. Failing there makes `change` skip the commit, and the updated copy is
    // dropped.
    TRY(command.change([&](ReminderLibrary& library) -> Result<> {
        TRY(update_pack(library, command.request));
        return check_no_match_runs(command);
    }));
    return command.announced();
}

// Doesn't call `admit_branches`: the import itself is told whether branches are paused.
Result<Json> take_over_creator_pack(const Command& command) {
    TRY(command.change(
        [&](ReminderLibrary& library) { return import_creator_pack(library, command.request, command.branches()); }));
    return command.announced();
}

// Rules

Result<Json> take_template(const Command& command) {
    const Json& request = command.request;
    const DeckId deck = TRY(deck_argument(request));
    // A request without a usable version asks for version 0, and one without a locale for `zh-CN`.
    const TemplateChoice choice{.id = text_of(request["templateId"]),
                                .version = request["templateVersion"].as_u64().value_or(0),
                                .rule_id = text_of(request["ruleId"]),
                                .locale = request["locale"].as_text().value_or("zh-CN")};
    const InstalledTemplate installed =
        TRY(command.change([&](ReminderLibrary& library) { return install_template(library, deck, choice); }));
    return Json::object({{"installedRuleId", installed.rule_id},
                         {"alreadyPresent", installed.was_present},
                         {"snapshot", TRY(command.announced())}});
}

Result<Json> move_rule(const Command& command) {
    const DeckId from = TRY(deck_argument(command.request, "fromDeckId"))
    , to = TRY(deck_argument(command.request));
    const auto rule = command.request["ruleId"].as_text();
    if (!rule) return fail("reminder_source_missing");
    TRY(command.change([&](ReminderLibrary& library) { return move_rule_between_decks(library, from, to, *rule); }));
    // Follows the commit, so a move that failed doesn't change which deck the session has noted
    // for the rule.
    set_saved_rule_deck(*lock_reminder_session(command.context), *rule, std::optional<std::string>(to));
    return command.announced();
}

// Doesn't go through `change`: `save_edited_rules` gets the context and the library as read, and
// the announcement waits until it has succeeded.
Result<Json> save_rules(const Command& command) {
    TRY(save_edited_rules(command.context, *command.library, command.request));
    return command.announced();
}

// After a match

Result<Json> batch_save(const Command& command) {
    Json saved = TRY(batch_save_session_reminders(command.context, command.library, command.request));
    // Read after the batch is saved, so the snapshot in the answer already shows its rules.
    saved.set("snapshot", TRY(command.announced()));
    return saved;
}

// Changes the session and not the library, hence no announcement. The request must still name the
// current revision, as the dispatcher checks that beforehand.
Result<Json> remove_failed(const Command& command) {
    TRY(remove_failed_draft(*lock_reminder_session(command.context), text_of(command.request["sessionId"]),
                            text_of(command.request["failedId"])));
    return command.next_snapshot();
}

// What the player was shown, if it still is what the review recommends
Result<Json> shown_recommendation(const Command& command) {
    const Json& request = command.request;
    const auto id = request["recommendationId"].as_text();
    if (!id) return fail("reminder_recommendation_expired");
    Json recommendation =
        TRY(session_recommendation_state(*lock_reminder_session(command.context), text_of(request["sessionId"]), *id));
    // `ruleVersion` is the rule's whole JSON text, not a number. If the player saw a rule with a
    // cooldown of 30 and it now says 20, the texts differ and the request fails; so does one
    // without the field.
    if (request["ruleVersion"].as_text() != std::as_const(recommendation)["rule"].to_text())
        return fail("reminders_changed");
    return recommendation;
}

// Only his own, and only until he goes on to the next match
Result<ReviewIdentity> reviewed_player(const Command& command) {
    // Fails both when the settings give no player and when the match's end phase is over.
    auto player = review_identity(command.context.settings);
    if (!player || !is_end_of_match(command.context)) return fail("reminder_session_expired");
    return *std::move(player);
}

Result<Json> dismiss_shown_recommendation(const Command& command) {
    TRY(shown_recommendation(command));
    const ReviewIdentity player = TRY(reviewed_player(command));
    const std::uint64_t now_ms = command.context.bridge.clock().unix_ms_u64();
    // The new value is made from the document that is being changed, not from one read earlier. It
    // is stored before the session forgets the recommendation: if storing fails, the
    // recommendation is still there to be dismissed again.
    TRY(command.context.settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        document.set(dismissed_recommendations_key,
                     with_recommendation_dismissed(document[dismissed_recommendations_key], player, now_ms));
        return {};
    }));
    dismiss_recommendation(*lock_reminder_session(command.context));
    return command.next_snapshot();
}

Result<Json> save_recommendation(const Command& command) {
    const Json recommendation = TRY(shown_recommendation(command));
    TRY(reviewed_player(command));
    const DeckId deck = TRY(deck_argument(command.request));
    const auto answer = [](const std::string& rule_id, bool was_present, Json snapshot) {
        return Json::object(
            {{"savedRuleId", rule_id}, {"alreadyPresent", was_present}, {"snapshot", std::move(snapshot)}});
    };
    // Makes a repeated request harmless. If the rule was saved to deck "a", asking for "a" again
    // gives the same rule id with `alreadyPresent` set and commits nothing, while asking for "b"
    // fails.
    if (const auto saved = recommendation["savedRuleId"].as_text()) {
        if (recommendation["savedDeckId"] != command.request["deckId"]) return fail("reminders_changed");
        return answer(std::string(*saved), true, TRY(command.next_snapshot()));
    }
    const auto saved = TRY(command.change([&](ReminderLibrary& library) -> Result<SavedRecommendation> {
        auto outcome = save_recommended_rule(library, deck, recommendation["rule"]);
        // The player may go on to the next match while the rule is being saved. Asked inside the
        // edit, this failure keeps `change` from committing the copy.
        TRY(reviewed_player(command));
        return outcome;
    }));
    // Comes after the commit, so a failed save isn't marked as saved. From here on a repeated
    // request is answered by the branch above.
    mark_recommendation_saved(*lock_reminder_session(command.context), text_of(recommendation["id"]),
                              std::optional<std::string>(deck), saved.rule_id);
    return answer(saved.rule_id, saved.was_present, TRY(command.announced()));
}

// Takes all actions that the table doesn't name, unknown ones too; what to do with those is up to
// `apply_library_action`.
Result<Json> change_library(const Command& command) {
    TRY(command.change([&](ReminderLibrary& library) { return apply_library_action(library, command.request); }));
    return command.announced();
}

// One row of the dispatch table. A new handler needs a row there, or its action ends up in
// `change_library`.
struct NamedCommand {
    std::string_view name;
    Result<Json> (*run)(const Command& command);
};
constexpr NamedCommand commands[] = {
    {"import_official_pack", install_official_pack},
    {"import_creator_pack", take_over_creator_pack},
    {"import_pack", take_over_pack},
    {"update_pack", renew_pack},
    {"install_template", take_template},
    {"move_rule", move_rule},
    {"save_rules", save_rules},
    {"batch_save", batch_save},
    {"remove_failed", remove_failed},
    {"save_recommendation", save_recommendation},
    {"dismiss_recommendation", dismiss_shown_recommendation},
};

}

Result<Json> reminder_library_command(const bridge::ServiceContext& context, const Json& request) {
    // 4 << 20 is 4 × 1,048,576 = 4,194,304. A snapshot request is answered before its size is
    // measured.
    constexpr std::size_t largest_request = 4 << 20;
    const std::string_view action = text_of(request["action"]);
    if (action == "snapshot") return reminder_library_snapshot(context);
    if (json_text_size(request) > largest_request) return fail("invalid_reminder_library_action");
    if (action == "export_pack") return export_pack(*TRY(current_reminder_library(context)), request);
    if (action == "pack_conflicts")
        return find_deck_conflicts(*TRY(current_reminder_library(context)), request,
                                   settings::read_disabled_system_reminders(context.settings));

    auto* runtime = context.application.managed().find<ReminderRuntime>();
    if (!runtime) return fail("runtime_unavailable");
    // Held from reading the library to the end of the handler. Without it two commands could both
    // read revision 7, both pass the revision check and both commit a change of the same state.
    const std::lock_guard one(runtime->library_command_lock);
    // The field is refused with other actions instead of being silently ignored.
    if (request.contains("reviewSource") && action != "save_rules") return fail("invalid_review_reminder_source");
    const Command command { context, request, TRY(current_reminder_library(context)) };
    // What the player saw; a pack of the program's own names its own revision there.
    if (action != "import_official_pack" && request["expectedRevision"].as_u64() != command.library->revision)
        return fail("reminders_changed");
    const auto named = std::ranges::find(commands, action, &NamedCommand::name);
    return named == std::end(commands) ? change_library(command) : named->run(command);
}

}
