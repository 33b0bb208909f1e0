/*
 * Sends the enemy line-up to the backend from a background task and hands a ready answer to the
 * flash timers. Each tick describes the request it wants, and begin_attempt decides under the live
 * lock whether one is due. The task asks without holding that lock, so match, user or line-up may
 * change meanwhile. The answer is therefore checked against the services and then against the
 * request stored in RuneReferenceState before the timers get it. An attempt that fails is closed
 * as not done, which leaves room for a later one.
 */
#include "coach/runtime/rune_reference_runtime.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::rune_reference_runtime"};
constexpr std::uint8_t most_attempts = 3;
constexpr std::uint64_t between_attempts_ms = 30'000;

// A copy of what was asked, carried by the task, so that its answer can be compared with the state
// as it is on arrival.
struct RuneRequest {
    std::string game_key, scope_hash;
    Json assignments;
    std::uint64_t generation = 0;
};

// Returns the request to send, stamped with the current generation, or nothing when none is due.
// Call it with the live lock held, because it checks and claims the attempt in one go.
std::optional<RuneRequest> begin_attempt(RuneReferenceState& state, RuneRequest wanted, std::uint64_t now_ms) {
    // A change in any of the three starts afresh: the attempts are back at zero, and a request
    // still under way loses its claim through the new generation.
    if (state.game_key != wanted.game_key || state.scope_hash != wanted.scope_hash ||
        state.assignments != wanted.assignments) {
        reset_rune_reference_state(state);
        state.game_key = wanted.game_key;
        state.scope_hash = wanted.scope_hash;
        state.assignments = wanted.assignments;
    }
    if (state.done || state.in_flight || state.attempts >= most_attempts ||
        pause_lasts(state.next_attempt_at_ms, now_ms, between_attempts_ms))
        return {};
    // Claimed before the task starts, so that the next tick doesn't send a second request. The
    // pause counts from the start of the attempt: one begun at 100000 ms sets the next to 130000.
    state.in_flight = true;
    ++state.attempts;
    state.next_attempt_at_ms = now_ms + between_attempts_ms;
    wanted.generation = state.generation;
    return wanted;
}

// False when the answer comes too late for what the state is about now.
bool complete_rune_reference(RuneReferenceState& state, const RuneRequest& request, bool is_ready) {
    // The generation tells apart two requests with equal contents when a reset came between them,
    // for instance when the line-up changed and changed back.
    if (state.generation != request.generation || state.game_key != request.game_key ||
        state.scope_hash != request.scope_hash || state.assignments != request.assignments)
        return false;
    state.in_flight = false;
    // An answer that isn't ready frees the state without finishing it, so that the remaining
    // attempts can still be used.
    state.done = is_ready;
    return true;
}

// Fewer references than enemies are accepted, even none, but not more than a team has players.
bool is_reference(const Json& answer) {
    return answer["schemaVersion"].as_text() == "champion_rune_reference_v1" &&
           answer["source"].as_text() == "ranked_most_picked_rune_page" && answer["references"].is_array() &&
           answer["references"].size() <= team_size;
}

// Gives a verdict on one attempt, or nothing when the attempt settles nothing. The order matters:
// an answer that is too large is final whatever its status, while a body that couldn't be read
// counts only after a successful status.
std::optional<Result<Json>> judge(const backend::Attempt& attempt) {
    if (attempt.error && attempt.error->cause() == http_failure::too_large) return fail("rune_reference_too_large");
    if (!attempt.is_successful()) return {};
    if (attempt.error) return fail("rune_reference_body");
    auto answer = attempt.json();
    return answer && is_reference(*answer) ? std::move(answer) : fail("rune_reference_shape");
}

Result<Json> ask_backend(const Scope& scope, const CoachServices& services, const Json& assignments) {
    auto answer = services.backend.ask(scope, {.endpoint = backend::endpoint::rune_reference,
                                               .body = Json::object({{"assignments", assignments}}),
                                               .limit = 8s,
                                               .addresses = backend::Addresses::of_session,
                                               .judge = judge});
    if (!answer && answer.error().cause() == backend::unavailable) return fail("rune_reference_backend_unavailable");
    return answer;
}

// Asks the services rather than the live state, because sign-out or the end of the match may not
// have reached the state through a tick yet.
bool is_current(const CoachServices& services, const RuneRequest& request) {
    return settings::is_runtime_authenticated(services.settings) &&
           settings::auth_token_scope_hash(services.settings) == request.scope_hash &&
           bridge::current_game_id_text(services.bridge) == request.game_key &&
           is_loading_or_playing(bridge::current_gameflow_phase(services.bridge));
}

Result<> fetch_rune_reference(const Scope& scope, const CoachServices& services, GuardedLiveState& live,
                              const RuneRequest& request) {
    const Json answer = TRY(ask_backend(scope, services, request.assignments));
    const bool is_ready = answer["ready"].as_bool() == true;
    bool is_taken = is_current(services, request);
    // The state is marked done before the timers have accepted the answer. If they refuse it, the
    // error returned below makes run_request complete the same request again as not done.
    if (is_taken) is_taken = complete_rune_reference(live.lock()->runes, request, is_ready);
    // The timers have a lock of their own, so that the live state must be free by now.
    if (is_taken && is_ready) is_taken = store_flash_rune_references(request.game_key, request.assignments, answer);
    return is_taken ? Result<>() : fail("stale_rune_reference");
}

void run_request(const Scope& scope, const CoachServices& services, GuardedLiveState& live,
                 const RuneRequest& request) {
    // Whatever ends the task, a later tick may try again.
    AtExit failed([&] { complete_rune_reference(live.lock()->runes, request, false); });
    const auto fetched = fetch_rune_reference(scope, services, live, request);
    // Success includes an answer that wasn't ready: complete_rune_reference has freed the state by
    // then, so the guard has nothing left to do.
    if (fetched) return failed.disarm();
    log::debug(target, "common rune reference unavailable", {{"reason", fetched.error().cause()}});
}

}

// Everything returns to its default except the generation, which must go on growing. Starting it
// again at zero would let an old answer match a new request.
void reset_rune_reference_state(RuneReferenceState& state) { state = {.generation = state.generation + 1}; }

void run_rune_reference_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    if (!tick.match.is_classic() || tick.game_key.empty() || !settings::is_runtime_authenticated(services.settings))
        return;
    Json enemies = role_keyed_champions(tick.client_context["enemyLaneAssignments"]);
    // An incomplete line-up isn't worth one of the few attempts, so nothing is sent until each
    // role has its champion.
    if (enemies.size() != team_size) return;

    RuneRequest wanted{.game_key = std::string(tick.game_key),
                       .scope_hash = settings::auth_token_scope_hash(services.settings),
                       .assignments = std::move(enemies)};
    // The lock lasts for this statement, which leaves the live state free for the timers and the
    // task below.
    auto request = begin_attempt(live.lock()->runes, std::move(wanted), tick.now_ms);
    if (!request) return;
    // What the timers know of other champions no longer counts.
    store_flash_rune_references(request->game_key, request->assignments, Json::object({{"references", Json::array()}}));
    // The task owns its request but refers to the live state, which must outlive it.
    services.tasks.start("rune reference", [services, &live, request = *std::move(request)](Scope& scope) {
        run_request(scope, services, live, request);
    });
}

}
