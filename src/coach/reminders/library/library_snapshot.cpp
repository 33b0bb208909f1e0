/*
 * Gathers what the interface shows about reminders into one JSON object: the library, the session,
 * temporary rules, conflicts, templates and packs. The session is copied under its lock, and the
 * later steps change only that copy and a JSON form of the library. Their order matters, since
 * reasons are corrected by their stored wording before they are put into English. A library that
 * can't be loaded, or conflicts that can't be worked out, fail the whole snapshot.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/library/conflict_list.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/library_command.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/review_identity.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"
#include "coach/reminders/rules/stored_texts.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/session/collection.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// Nobody can have heard a lesson whose time came while the coach had no voice.
void blame_voice(Json& session) {
    // The last match comes first, because the next line returns when this session has no cards of
    // its own.
    if (session.contains("lastMatch")) blame_voice(session.member("lastMatch"));
    if (!session.contains("teachingCards")) return;
    for (Json& card : session.member("teachingCards").items())
        for (Json& sentence : card.member("sentences").items())
            if (std::as_const(sentence)["reason"].as_text() == stored_text("not_acknowledged"))
                sentence.set("reason", stored_text("voice_off"));
}

// A text without an English counterpart stays as it is, for example a name the player chose.
void translate(Json& record, std::string_view key) {
    const std::string_view english = native_text_in_english(stored_texts, text_of(std::as_const(record)[key]));
    if (!english.empty()) record.set(key, english);
}

void translate_session(Json& session) {
    // A draft's reason goes through authoring_message instead of the stored texts; if that has no
    // message for it, it is kept.
    for (Json& draft : session.member("failedDrafts").items())
        if (const auto reason = authoring_message(text_of(std::as_const(draft)["reason"])))
            draft.set("reason", *reason);
    if (session.contains("lastMatch")) translate_session(session.member("lastMatch"));
    if (!session.contains("teachingCards")) return;
    for (Json& card : session.member("teachingCards").items()) {
        translate(card, "matchFallback");
        for (Json& sentence : card.member("sentences").items()) translate(sentence, "reason");
    }
}

// Deck names alone are translated; the rules inside keep their wording.
void translate_library(Json& library) {
    for (Json& deck : library.member("decks").items()) translate(deck, "name");
}

// What a match's reminders are reviewed by is recorded for players who are signed in.
bool can_review_matches(const bridge::ServiceContext& context) {
    return settings::runtime_auth_token(context.settings) && recording::telemetry_collection_allowed(context.settings);
}

void ask_for_review(const bridge::ServiceContext& context) {
    if (!can_review_matches(context)) return;
    // The lock is a temporary that ends with this statement, so the review is started without
    // holding the session.
    auto request = session_review_payload(*lock_reminder_session(context), context.bridge.clock().unix_ms_u64());
    if (request) context.application.managed().get<ReminderRuntime>().review_match(*std::move(request));
}

// What is going on beside the session's own record
void add_moment(Json& session, const bridge::ServiceContext& context) {
    const bool in_game = is_playing(bridge::current_gameflow_phase(context.bridge));
    session.set("inGame", in_game);
    // This can only take the review away: when reviews are allowed, the session's own value
    // stands.
    if (!can_review_matches(context)) session.set("postgameReview", false);
    if (!in_game) return;
    const auto match = context.application.managed().get<ReminderRuntime>().match.lock();
    // The runtime may still remember an earlier match, so its champion is shown only if the game
    // ids agree and the champion is known.
    if (match->game_id == bridge::current_game_id_text(context.bridge) && !match->own_champion.empty())
        session.set("currentChampionBook", match->own_champion);
}

}

Result<Json> reminder_library_snapshot(const bridge::ServiceContext& context) {
    const SharedLibrary library = TRY(current_reminder_library(context));
    const auto& settings = context.settings;
    // Takes the session lock itself, so it must stay outside the block below that holds it.
    ask_for_review(context);
    Json session, temporary_rules;
    {
        const auto locked = lock_reminder_session(context);
        // Marked before the copy is made, so that the snapshot already shows the started game. The
        // block ends the lock before add_moment takes the one of the match.
        mark_session_game_started(*locked, primary_applied_deck_id(*library));
        session = reminder_session_snapshot(*locked);
        temporary_rules = session_rules_with_base(*locked, Json::array());
    }
    add_moment(session, context);
    // Must come before the translation: it recognises a reason by its stored text, which the
    // English one would no longer equal.
    if (!settings::coach_voice_enabled(settings)) blame_voice(session);
    Json shown = reminder_library_json(*library);
    // The stored list may hold sources of several accounts. The current player's own are added at
    // the end.
    shown.erase("reviewSources");
    if (settings::client_locale_from_settings(settings) == "en-US") {
        translate_session(session);
        translate_library(shown);
    }
    // Works on the library itself, not on the translated copy.
    const Json conflicts =
        TRY(find_deck_conflicts(*library, Json::object(), settings::read_disabled_system_reminders(settings)));

    // The copies are moved in here, so nothing below may read shown, session or temporary_rules.
    Json snapshot = Json::object({{"library", std::move(shown)},
                                  {"session", std::move(session)},
                                  {"temporaryRules", std::move(temporary_rules)},
                                  {"packConflicts", conflicts["conflicts"]},
                                  {"templates", builtin_reminder_templates()},
                                  {"officialPacks", official_reminder_packs()},
                                  {"templateTrialAvailable", reminder_runtime_active(context)},
                                  {"legacyBackupChanged", legacy_reminders_changed(settings, *library)}});
    // Without an identity, or without sources of its own, the snapshot has no reviewSources key at
    // all rather than an empty list.
    if (const auto identity = review_identity(settings))
        if (auto sources = review_source_entries(*library, identity->account_key, identity->user_scope_key);
            !sources.empty())
            snapshot.set("reviewSources", std::move(sources));
    return snapshot;
}

}
