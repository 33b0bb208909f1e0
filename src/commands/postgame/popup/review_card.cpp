/*
 * Keeps the state of the card that follows a match and decides when a review is started, shown,
 * stored or dropped. follow notices the end of a match and starts a background task, which takes a
 * stored review or has a new one made; results come back through publish, and send hands them to
 * the pages. All of them share state_, whose lock is held only to read or change the state and is
 * let go before sending, reporting or starting a run, since several of these steps lock it again.
 * Records carry an accountKey, and one that isn't of the signed-in account is not shown.
 */
#include "commands/postgame/popup/review_card.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "commands/postgame/popup/debrief_records.hpp"
#include "commands/postgame/popup/debrief_run.hpp"
#include "commands/postgame/stage_reports.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/match_store/review_cache.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;
constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};

// Wider than the phases with results: the card may also stay while the player is back in the lobby
// or the client tells of no phase.
bool may_show_card(GamePhase phase) {
    return has_match_results(phase) || one_of(phase, {GamePhase::unknown, GamePhase::none, GamePhase::lobby});
}

std::int64_t game_of(const Json& record) { return timeline_json_int(record["gameId"]); }

// The match that the client is in, or has just left
std::int64_t last_game_id(const bridge::BridgeState& state) {
    if (const auto id = bridge::current_game_id(state)) return *id;
    return state.inner.lock()->gameflow_game_id.value_or(0);
}

// A queue below 1 isn't known and passes, leaving the decision to the map and the mode.
bool is_reviewed_queue(std::int64_t queue) { return queue < 1 || is_usual_queue(queue); }

// Reviews are for Summoner's Rift against people.
bool can_be_reviewed(const bridge::BridgeState& state) {
    constexpr std::int64_t howling_abyss = 12;
    const bridge::GameFacts match = bridge::game_facts_of(bridge::current_gameflow_session(state));
    // Both sources of the queue have to agree to a review: a session with queue 0 passes its own
    // test, but an unsuitable queue in the current game facts still rules the match out.
    return !bridge::is_current_session_mayhem(state) && match.map != howling_abyss &&
           !ascii_equal(match.mode, "KIWI") && is_reviewed_queue(match.queue) &&
           is_reviewed_queue(bridge::current_game_facts(state).queue);
}

// Only en-US has a mark in the name: match 42 is kept as 42.en-US.json or as 42.json. Other
// locales would share the plain name, so a reader has to check the locale inside the record, as
// stored_debrief does.
Result<fs::path> card_file(std::int64_t game_id, std::string_view locale) {
    return TRY(app_data_dir())
    / "postgame_popup_cache" / fmt::format("{}{}.json", game_id, locale == "en-US" ? ".en-US" : "");
}

// Files the record under its own locale, not under that of the settings, which may have changed
// meanwhile. A failed write is logged and costs no more than the stored copy.
void keep(std::int64_t game_id, const Json& record) {
    const auto file = card_file(game_id, settings::requested_locale(record).value_or("zh-CN"));
    if (const auto written = file ? replace_json(*file, record) : std::unexpected(file.error()); !written)
        log::warn(target, "postgame popup: cache write failed",
                  {{"game_id", game_id}, {"err", written.error().text()}});
}

// The unbound account owns nothing, so a record that was marked with it can't be shown to whoever
// isn't identified yet.
bool is_of(const Json& record, std::string_view account) {
    return account != settings::unbound_account && record["accountKey"].as_text() == account;
}

}

// A snapshot. The run keeps this account, token and locale to its end, even if the settings
// change, which is why publish and send compare with the present ones again.
ReviewCard::Run ReviewCard::current_run(std::int64_t game_id) const {
    return {.game_id = game_id,
            .account = review_account(context_),
            .token = settings::runtime_auth_token(context_.settings).value_or(""),
            .locale = std::string(settings::client_locale_from_settings(context_.settings))};
}

void ReviewCard::report(std::string event, std::string trigger, Json details) const {
    report_stage(context_.tasks, service_, {std::move(event), std::move(trigger), std::move(details)});
}

void ReviewCard::follow(GamePhase phase, bool is_allowed, bool is_wanted) {
    if (is_allowed && has_match_results(phase)) begin(phase);
    Json record;
    // The order of the two conditions matters: while the card isn't wanted, is_new isn't touched,
    // and a later call can still send the record. The copy lets the lock go before send.
    if (const auto state = state_.lock(); is_wanted && std::exchange(state->is_new, false)) record = state->record;
    if (!record.is_null()) send(record);
}

void ReviewCard::begin(GamePhase phase) {
    // A client that has just been found tells of the match before it says who has played it.
    if (review_account(context_) == settings::unbound_account) return;
    const std::int64_t game_id = last_game_id(context_.bridge);
    // Each match is begun once, however often its phase is seen. The mark is set before the check
    // for a suitable match, so one that is skipped is logged once only. The return for an unbound
    // account comes earlier and leaves no mark, so such a match gets its chance later.
    if (game_id < 1 || !state_.lock()->begun.insert(game_id).second) return;
    if (!can_be_reviewed(context_.bridge)) {
        const bridge::GameFacts match = bridge::current_game_facts(context_.bridge);
        log::info(target, "postgame popup: skipping automatic debrief, queue is not supported for post-game review",
                  {{"phase", game_phase_label(phase)},
                   {"queue_id", match.queue},
                   {"map_id", match.map},
                   {"game_mode", match.mode}});
        return;
    }
    start(current_run(game_id), phase);
}

// With a phase, this is the automatic start after a match, which looks for a stored review first.
// Without one, it is a new try after a sign-in, which goes straight to the request and doesn't
// report the match a second time.
void ReviewCard::start(Run run, std::optional<GamePhase> ended_in) {
    {
        // The state is set before the task exists, because take_stored and publish compare the
        // match with shown. Taking the match out of dismissed lets a new run show its card even if
        // an earlier one was closed.
        const auto state = state_.lock();
        state->dismissed.erase(run.game_id);
        state->pending = state->shown = run.game_id;
        state->record = {};
    }
    // The task holds this as a bare pointer, so the card has to outlive it; the run itself is
    // moved into the task.
    context_.tasks.start("review after the match", [this, run = std::move(run), ended_in](Scope& scope) {
        if (ended_in && take_stored(run)) return;
        if (ended_in) {
            log::info(target, "postgame popup: starting automatic debrief",
                      {{"game_id", run.game_id}, {"phase", game_phase_label(*ended_in)}});
            report("postgame_match_detected", "lcu_terminal_phase",
                   Json::object({{"stage", "match_detected"},
                                 {"flow", "automatic_debrief"},
                                 {"tier", "debrief"},
                                 {"phase", game_phase_label(*ended_in)},
                                 {"game_id_authority", "lcu_gameflow_session"}}));
        }
        if (run.token.empty()) return publish(run, localized_record(sign_in_record(run.game_id), run.locale));
        const auto player = ReviewRequestContext::make(run.account, run.game_id, run.token);
        if (!player) return;
        // The callbacks refer to locals of this task. That holds because run_debrief uses them
        // only until it returns, while player and run are still there.
        const DebriefRun debrief{
            .context = context_,
            .reviews = reviews_,
            .player = *player,
            .locale = run.locale,
            .publish =
                [&](Json record) {
                    if (player->is_current(context_)) publish(run, std::move(record));
                },
            .report = [&](const char* event, Json details) { report(event, "automatic_debrief", std::move(details)); }};
        if (const auto ended = run_debrief(scope, debrief); !ended && !scope.stopping())
            log::warn(target, "postgame popup: debrief analysis failed",
                      {{"game_id", run.game_id}, {"error", ended.error().text()}});
    });
}

// The card as it was shown, or the review as the service made it
std::optional<Json> ReviewCard::stored_debrief(const Run& run, std::string_view locale) const {
    // Nothing is taken by its file name or key alone: account, match and locale must also agree
    // within the record.
    const auto fits = [&](const Json& record) {
        return is_of(record, run.account) && game_of(record) == run.game_id &&
               settings::requested_locale_matches(record, locale);
    };
    if (const auto file = card_file(run.game_id, locale))
        if (auto record = read_json(*file); record && fits(*record) && is_usable_debrief(*record))
            return *std::move(record);
    // The second source holds the service's answer, not a card, so the card is built again from
    // its data. debrief_record isn't given the account, hence the accountKey set by hand; without
    // it is_of would refuse the record.
    const auto entry = match_store::read_review_cache(run.account, run.game_id, "debrief", "chat", locale);
    if (!entry || !*entry || !fits(**entry) || (**entry)["data"]["success"].as_bool() != true) return {};
    Json record = localized_record(debrief_record(run.game_id, (**entry)["data"]), locale);
    record.set("accountKey", run.account);
    return is_usable_debrief(record) ? std::optional(std::move(record)) : std::nullopt;
}

// True means that no review has to be requested, not that a card will appear.
bool ReviewCard::take_stored(const Run& run) {
    auto record = stored_debrief(run, run.locale);
    // A review that exists only in the other language isn't made again. For a run in en-US, one
    // stored in zh-CN leads to a record that says so, and the reverse.
    if (!record && stored_debrief(run, run.locale == "en-US" ? "zh-CN" : "en-US")) {
        record = other_language_record(run.game_id, run.locale);
        record->set("accountKey", run.account);
    }
    if (!record) return false;
    log::info(target, "postgame popup: restored cached debrief", {{"game_id", run.game_id}});
    const auto state = state_.lock();
    if (state->shown != run.game_id) return true;  // he has closed it, or is in the next match
    state->pending.reset();
    state->record = *std::move(record);
    // Nothing is sent from here; the mark leaves it to follow or answer_ready.
    state->is_new = true;
    return true;
}

void ReviewCard::publish(const Run& run, Json record) {
    record.set("accountKey", run.account);
    // The account may have changed during the run. Its record is then neither shown nor stored.
    if (!is_of(record, review_account(context_, run.account))) return;
    const bool is_loading = std::as_const(record)["loading"].as_bool() == true;
    bool is_for_card = false;
    {
        const auto state = state_.lock();
        // A closed match is dropped altogether, before the record can reach the card, the voice or
        // the file.
        if (state->dismissed.contains(run.game_id)) return;
        // A slow service may answer when the next match is over, too, and the card is about that one.
        is_for_card = state->shown.value_or(run.game_id) == run.game_id;
        // With match 42 on the card, a late review of 41 leaves the state alone and isn't shown,
        // but is still stored below. If no match is set as shown, the arriving one takes the
        // place.
        if (is_for_card) {
            state->shown = run.game_id;
            state->pending = is_loading ? std::optional(run.game_id) : std::nullopt;
            // A loading record only marks the match as pending; the stored record stays null, so
            // is_ready doesn't hold yet.
            state->record = is_loading ? Json() : record;
            state->is_new = false;
        }
    }
    if (is_loading) return;
    if (is_for_card) show(run, record);
    // Stored even if it wasn't for the card, so that a later look finds it. Sign-in and error
    // cards don't pass the test for a readable review and aren't kept.
    if (is_usable_debrief(record)) keep(run.game_id, record);
}

void ReviewCard::show(const Run& run, const Json& record) {
    const Json shown = send(record);
    // A null answer means that send found the record not to be of the present account. The mark
    // makes follow try again once the player is known. publish has let its lock go before this, as
    // the state is locked anew here.
    if (shown.is_null()) state_.lock()->is_new = true;  // the client hasn't said yet who plays
    if (auto* voice = context_.application.managed().find<coach::PostgameVoice>())
        voice->announce_postgame_voice(run.account, shown);
}

Json ReviewCard::send(const Json& record) {
    const std::string account = review_account(context_);
    if (!is_of(record, account)) return {};
    const std::string_view locale = settings::client_locale_from_settings(context_.settings);
    const std::int64_t game_id = game_of(record);
    // The language is judged at the time of sending. If the player has switched since the review
    // was made, the pages get a note about the other language instead, and the match figures,
    // which that note doesn't get from the record by itself, are copied over below. The stored
    // record stays as it was.
    Json shown = settings::requested_locale_matches(record, locale) ? record : other_language_record(game_id, locale);
    shown.set("match", record["match"]);
    shown.set("smoothModeUsed", settings::smooth_mode_recorded_for_match(context_.settings, account, game_id));
    bridge::emit_to_all(context_.application, "postgame-popup-data", shown);
    return shown;
}

// Doesn't look at is_new: a record that has been sent already still counts as ready while the
// phase allows the card.
bool ReviewCard::is_ready(GamePhase phase) const {
    if (!may_show_card(phase)) return false;
    const auto state = state_.lock();
    return !state->record.is_null() && is_of(state->record, settings::current_account_key());
}

void ReviewCard::retry_after_sign_in() {
    const std::string account = review_account(context_);
    std::int64_t game_id = 0;
    {
        const auto state = state_.lock();
        const Json& record = state->record;
        // Only a card that asks for a sign-in is tried again, only for the same account, and not
        // while a run is pending, which would give two runs for one match.
        if (state->pending || record["promptLogin"].as_bool() != true || !is_of(record, account)) return;
        game_id = state->shown.value_or(0);
    }
    if (game_id < 1) return;
    // An overlay that the player hid by hand would stay hidden, and the result of the new try with
    // it.
    context_.bridge.area<overlays::OverlayState>().lock()->manually_hidden_overlays.erase("overlay-postgame");
    log::info(target, "postgame popup: retrying pending debrief after auth token sync", {{"game_id", game_id}});
    // Takes a new snapshot, so the run has the token of now rather than the one whose lack led to
    // the sign-in card. The lock has ended by then, as start takes it itself.
    start(current_run(game_id), {});
}

void ReviewCard::answer_ready() {
    Json record;
    std::string_view outcome;
    {
        const auto state = state_.lock();
        record = state->record;
        // The record is sent from here, so the mark goes; otherwise follow would send the same one
        // again.
        state->is_new = false;
        // Reported once for each match, however often the page says that it is ready. outcome
        // points at literals and therefore stays valid after the lock and the record's changes.
        if (state->shown.value_or(0) > 0 && state->reported.insert(*state->shown).second)
            outcome = std::as_const(record)["success"].as_bool() == true       ? "ready"
                      : std::as_const(record)["promptLogin"].as_bool() == true ? "login_required"
                                                                               : "generation_failed";
    }
    if (!record.is_null() && may_show_card(bridge::current_gameflow_phase(context_.bridge))) send(record);
    if (!outcome.empty())
        report("postgame_entry_shown", "postgame_popup_ready",
               Json::object({{"stage", "entry_shown"},
                             {"flow", "automatic_debrief"},
                             {"entry", "postgame_popup"},
                             {"tier", "debrief"},
                             {"outcome", outcome}}));
}

void ReviewCard::report_action(std::string_view action) {
    report("postgame_entry_action", "postgame_popup_action",
           Json::object({{"stage", "entry_action"},
                         {"flow", "automatic_debrief"},
                         {"entry", "postgame_popup"},
                         {"tier", "debrief"},
                         {"action", action}}));
}

void ReviewCard::dismiss(std::int64_t game_id) {
    {
        const auto state = state_.lock();
        // Remembered even if the match isn't on the card, so that an answer still under way is
        // dropped by publish.
        if (game_id > 0) state->dismissed.insert(game_id);
        // An id below 1 closes whatever is shown. A real id closes only its own card: dismissing
        // 41 while 42 is shown leaves 42 and its pending run alone.
        if (game_id < 1 || state->shown == game_id) {
            state->shown.reset();
            state->record = {};
        }
        if (game_id < 1 || state->pending == game_id) state->pending.reset();
    }
    // What he has closed isn't read to him any more. A line that has begun goes on.
    if (auto* voice = context_.application.managed().find<coach::PostgameVoice>())
        voice->mark_postgame_voice_consumed(voice->postgame_voice_snapshot());
}

// Besides account, phase and sign-in, the match must be both the client's last and one that begin
// has taken up, so a match from the history doesn't count.
bool ReviewCard::is_active(std::string_view account, std::int64_t game_id) const {
    return game_id > 0 && account == review_account(context_) &&
           may_show_card(bridge::current_gameflow_phase(context_.bridge)) && last_game_id(context_.bridge) == game_id &&
           settings::is_runtime_authenticated(context_.settings) && state_.lock()->begun.contains(game_id);
}

// Gives a hash only if the record held now is of this match, account and language and can be read;
// each mismatch gives nothing. A record without a locale counts as zh-CN, the same default that
// keep uses.
std::optional<std::string> ReviewCard::shown_text_hash(std::string_view account, std::int64_t game_id,
                                                       std::string_view locale) const {
    if (!may_show_card(bridge::current_gameflow_phase(context_.bridge))) return {};
    const auto state = state_.lock();
    const Json& record = state->record;
    if (game_of(record) != game_id || state->dismissed.contains(game_id) || !is_of(record, account) ||
        settings::requested_locale(record).value_or("zh-CN") != locale || !is_usable_debrief(record))
        return {};
    // Both views point into the record, so the lock must last until the hash is made. The
    // narrative body goes before the raw answer, and outer blanks are cut first, so they don't
    // change the hash.
    const std::string_view body = text_of(record["narrative_review"]["body"]);
    const std::string_view text = trim(body.empty() ? text_of(record["raw_answer"]) : body);
    return text.empty() ? std::nullopt : std::optional(sha256_hex(text));
}

}
