/*
 * Fetches the opening's lesson, and later a supplement to it, in background tasks and puts them
 * into the shared teaching state. A lesson is requested, checked, archived, checked again, stored
 * and then told. The supplement waits until both laners' runes and spells are known; an accepted
 * one is merged into the delivered lesson, archived and told again. Since the lock isn't held
 * during requests or archiving, each result is compared with the session, account and game it was
 * asked for.
 */
#include "coach/runtime/advice/opening_teaching.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/advice/teaching_request.hpp"
#include "coach/backend/mainline_session.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/teaching_signal.hpp"
#include "coach/runtime/advice/mainline_stage.hpp"
#include "coach/runtime/advice/plan_acceptance.hpp"
#include "coach/runtime/advice/teaching_delivery.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// In what situation a lesson was asked for. Its answer is used only if that still holds.
struct Asked {
    // Reads account, asker and clock at once, so it has to be built when the request is made, not
    // when the answer is there.
    Asked(const CoachServices& services, std::uint64_t asked_in, MatchRole asked_role)
        : session(asked_in),
          role(asked_role),
          account(settings::current_scope_account_key()),
          by(services),
          at_ms(services.bridge.clock().unix_ms_u64()) {}

    // The number of the mainline session; once it is no longer current, the answer is dropped.
    std::uint64_t session;
    MatchRole role;
    // Compared with the account at the time of the answer, and also the one under which the lesson
    // is archived.
    std::string account;
    TeachingAsker by;
    // For the elapsed time in the log.
    std::uint64_t at_ms;
};

// Why the answer can't be used any more; nothing when it can. With the live state's lock held.
std::string_view refusal(const CoachServices& services, const MainlineMemory& mainline, const Asked& asked,
                         const PreparedLesson& lesson, const std::optional<std::string>& identity) {
    // The first reason that applies is returned. Each is a literal, so the view stays valid after
    // the lock is released.
    if (!mainline.is_current(asked.session)) return "generation_changed";
    if (settings::current_scope_account_key() != asked.account) return "archive_changed";
    if (lesson.asker.game_id != asked.by.game_id) return "game_changed";
    // The identity comes from a client context fetched after the reply, so a change made while the
    // lesson was under way shows here.
    if (identity != mainline.identity) return "input_changed";
    if (!settings::is_runtime_authenticated(services.settings)) return "auth_required";
    if (!role_feature_enabled(services.settings, asked.role, "openingMainline")) return "feature_disabled";
    if (!is_loading_or_playing(lesson.phase)) return "phase_changed";
    return {};
}

// What is known of the match-up stays where the lesson doesn't tell of it.
Json opening_facts_of(const Json& response, const Json& before, std::string_view game_key, std::string_view role) {
    const Json& advisor = response["openingAdvisor"];
    Json facts = advisor.is_object() ? advisor : Json::object();
    // The earlier match-up is kept only for the same game, so that one from the last game isn't
    // carried over.
    if (text_of(advisor["matchup"]).empty() && before["nativeGameId"].as_text() == game_key &&
        before.contains("matchup"))
        facts.set("matchup", before["matchup"]);
    // Set last, so that these two win over fields of the same name in the response. The role is
    // what mainline_narration.cpp reads for its feature check.
    facts.set("nativeGameId", game_key);
    facts.set("nativeRole", role);
    return facts;
}

// Before it is told: of a lesson that the record doesn't have, nothing can be reported.
void keep_lesson(const Asked& asked, const Json& queue) {
    // Without a game id there is nothing to file the lesson under. A failed write is only logged,
    // and the lesson is told all the same.
    if (!asked.by.game_id) return;
    if (const auto kept = archive_teaching_queue({*asked.by.game_id, asked.account}, queue); !kept)
        log::warn(target, "teaching archive unavailable", {{"error", kept.error().text()}});
}

Result<> ask_for_lesson(CoachRuntime& coach, const Scope& scope, const Json& payload, const Asked& asked) {
    const CoachServices& services = coach.services;
    const TeachingReply reply = TRY(request_teaching(services, scope, payload));
    // Fetched after the lesson has arrived, because the check needs the client as it is now.
    const Json context = TRY(current_client_context(services, scope));
    const auto identity = mainline_session_auth(services, context);
    PreparedLesson lesson(services, asked.by, reply.queue, reply.response, context);
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    std::string_view refused;
    {
        const auto state = coach.live.lock();
        // A first check, so that a lesson already out of date isn't archived.
        refused = refusal(services, state->tick.mainline, asked, lesson, identity);
    }
    if (refused.empty()) keep_lesson(asked, reply.queue);
    Json delivered;
    if (refused.empty()) {
        const auto state = coach.live.lock();
        MainlineMemory& mainline = state->tick.mainline;
        // Archiving ran without the lock, so everything may have changed since the first check.
        // This one and the writes below share one lock, which leaves no gap between them.
        refused = refusal(services, mainline, asked, lesson, identity);
        if (refused.empty()) {
            // The lesson is moved away here, after the last check that reads it.
            delivered = build_teaching_delivery_queue(services, *state, std::move(lesson));
            mainline.teaching.delivered_teaching_queue = delivered;
            mainline.teaching.pending_opening_brief = {};
            mainline.opening_facts =
                opening_facts_of(reply.response, mainline.opening_facts, game_key, match_role_label(asked.role));
        }
    }
    // Either check may have refused. The log gets the exact reason, while the caller gets one
    // common error.
    if (!refused.empty()) {
        reply.log_outcome("admission_rejected", refused);
        return fail("stale_teaching_response");
    }
    // Called after the lock is released, with the copy made under it.
    deliver_opening_brief(coach, asked.session, delivered);
    reply.log_outcome("admitted");
    log::info(target, "offline mainline teaching ready",
              {{"generation", asked.session}, {"elapsed_ms", ms_since(asked.at_ms, coach.now_ms())}});
    return {};
}

void log_failure(const std::string& reason) {
    // Turns error texts into the outcome names used in the log: stale_teaching_response becomes
    // admission_rejected, and a text not listed becomes other_failure. The text itself goes to the
    // debug log only.
    constexpr std::pair<std::string_view, std::string_view> outcomes[] = {
        {"invalid_teaching_queue", "invalid_queue"},
        {"stale_teaching_response", "admission_rejected"},
        {"invalid_teaching_response", "invalid_source"},
        {"teaching_backend_unavailable", "backend_unavailable"}};
    const auto* known = std::ranges::find(outcomes, reason, &std::pair<std::string_view, std::string_view>::first);
    const std::string_view outcome = known == std::end(outcomes) ? "other_failure" : known->second;
    log::info(target, "overlay teaching outcome", {{"endpoint", "mainline_teaching"}, {"result", outcome}});
    log::debug(target, "offline mainline teaching request unavailable", {{"reason", reason}});
}

Result<> ask_for_supplement(CoachRuntime& coach, const Scope& scope, Json payload, const Asked& asked,
                            const TaughtMatch& match) {
    const CoachServices& services = coach.services;
    const auto stale = [] { return fail("stale_supplement_response"); };
    const Json response = TRY(request_supplement(services, scope, std::move(payload)));
    // The wait for the backend may have outlasted the game or the account, and a supplement for
    // another match must not be filed under this one.
    if (bridge::current_game_id(services.bridge) != match.game_id ||
        settings::current_scope_account_key() != match.account ||
        !settings::is_runtime_authenticated(services.settings))
        return stale();
    std::optional<Json> queue;
    {
        const auto state = coach.live.lock();
        if (!state->tick.mainline.is_current(asked.session)) return stale();
        // Copied, so that merging and archiving can go on without the lock.
        queue = state->tick.mainline.teaching.delivered_teaching_queue;
    }
    if (!queue) return fail("teaching_queue_missing");
    // The response is archived whatever its status. One that isn't accepted ends the work here
    // without an error, and the lesson stays as it was.
    TRY(archive_teaching_supplement(match, response));
    if (response["status"].as_text() != "accepted") return {};

    const Json merged = TRY(merge_supplement(std::move(*queue), response, match.game_id));
    TRY(archive_teaching_queue(match, merged));
    {
        const auto state = coach.live.lock();
        // Checked again because the lock was free while the merged lesson was archived.
        if (!state->tick.mainline.is_current(asked.session)) return stale();
        TeachingState& teaching = state->tick.mainline.teaching;
        // Both queues get the merged lesson: the delivered one, and the one from which
        // mainline_narration.cpp makes its cards.
        teaching.delivered_teaching_queue = teaching.signal_queue = merged;
    }
    deliver_opening_brief(coach, asked.session, merged);
    return {};
}

// Unset, empty and 0 count as off; any other value, even false, counts as on.
bool is_set(const char* name) { return !one_of(env_or(name, ""), {"", "0"}); }

bool is_two(const Json& spells) { return spells.is_array() && spells.size() == 2; }

// How both stand, once their runes and spells are known; else null.
Json lane_facts(const TickView& tick) {
    Json signal = build_mainline_teaching_signal(tick.match, tick.game_time);
    const Json& facts = signal;
    // A keystone of 0 counts as unknown. Both players need a keystone and exactly two spells,
    // otherwise the result is null.
    const bool is_complete = facts["selfKeystone"].as_u64().value_or(0) != 0 &&
                             facts["opponentKeystone"].as_u64().value_or(0) != 0 &&
                             is_two(facts["selfSummonerSpells"]) && is_two(facts["opponentSummonerSpells"]);
    return is_complete ? std::move(signal) : Json();
}

}

void start_opening_request(CoachRuntime& coach, const TickView& tick, std::uint64_t session) {
    const CoachServices& services = coach.services;
    // The backend is asked first, so the gate isn't consulted for a lesson that can't be had.
    if (services.backend.lacks(backend::endpoint::teaching) ||
        !opening_request_gate(coach.live.lock()->tick.mainline.teaching, coach.now_ms()))
        return;
    // Payload and Asked are made while the task is being set up, so they describe the moment of
    // asking even if the task runs later.
    coach.services.tasks.start("opening teaching", [&coach, payload = mainline_payload(coach, tick, "opening"),
                                                    asked = Asked(coach.services, session, tick.role)](Scope& scope) {
        const AtExit settle([&] {
            const auto state = coach.live.lock();
            MainlineMemory& mainline = state->tick.mainline;
            // Cleared on success and failure alike, or else the request would stay pending. In a
            // newer session the flag belongs to that session's own request and is left alone.
            if (mainline.is_current(asked.session)) mainline.teaching.request_pending = false;
        });
        if (const auto taught = ask_for_lesson(coach, scope, payload, asked); !taught)
            log_failure(taught.error().text());
    });
}

void start_supplement_request(CoachRuntime& coach, const TickView& tick, std::uint64_t session) {
    const CoachServices& services = coach.services;
    const GamePhase phase = bridge::current_gameflow_phase(services.bridge);
    const bool is_replayed = is_set("TARNIVEL_LCU_MOCK") || is_set("TARNIVEL_REPLAY_FORCE_INGAME");
    const auto game_id = positive(bridge::current_game_id(services.bridge));
    // Asked for only in a game being played, with a positive id, and not while either of the two
    // switches above is on.
    if (!is_playing(phase) || is_replayed || !game_id) return;
    {
        const auto state = coach.live.lock();
        const MainlineMemory& mainline = state->tick.mainline;
        // The block ends the lock before the facts are gathered.
        if (mainline.teaching.supplement_requested ||
            admin_supplement_unwanted(mainline.teaching.delivered_teaching_queue))
            return;
    }
    const Json facts = lane_facts(tick);
    // Returns before the request is marked, so a later tick tries again once runes and spells are
    // known.
    if (facts.is_null()) return;
    // Marked before the task starts, so the next tick doesn't start a second one. A failure below
    // doesn't take the mark back.
    coach.live.lock()->tick.mainline.teaching.supplement_requested = true;

    // The opening's usual payload, with the observed facts, the game and its phase added to the
    // context.
    Json payload = mainline_payload(coach, tick, "opening");
    Json& context = payload.member("context");
    context.set("mainlineTeachingConditionsVersion", 2);
    context.set("mainlineTeachingFacts", facts);
    context.set("mainlineGameId", *game_id);
    context.set("mainlineGamePhase", game_phase_label(phase));
    const Asked asked(services, session, tick.role);
    const TaughtMatch match{*game_id, asked.account};
    services.tasks.start(
        "lesson's supplement", [&coach, payload = std::move(payload), facts, asked, match](Scope& scope) mutable {
            const Json request = Json::object({{"status", "requested"}, {"observed", facts}});
            // The request is put on record before it is made; if that fails, the backend isn't
            // asked.
            if (const auto noted = archive_teaching_supplement(match, request); !noted) {
                log::warn(target, "admin match supplement not asked for", {{"error", noted.error().text()}});
                return;
            }
            const auto added = ask_for_supplement(coach, scope, std::move(payload), asked, match);
            if (added) return;
            // Also reached when the answer came too late or couldn't be merged, so the archive
            // learns that the request came to nothing.
            const Json failure = Json::object(
                {{"status", "unavailable"}, {"errors", Json::array({"request_failed"})}, {"paragraph", nullptr}});
            // The result is dropped on purpose: the warning below reports the failure in any case.
            static_cast<void>(archive_teaching_supplement(match, failure));
            log::warn(target, "admin match supplement unavailable", {{"error", added.error().text()}});
        });
}

}
