/*
 * Keeps one BuildPlanSession in step with the game, the backend and the overlay window. tick feeds
 * it each new document, run's loop starts a request when the session says one is due, and ask
 * brings the answer back. These steps first work out the preflight key and apply it to the
 * session, so a plan is never handled under outdated settings or for another match. The session is
 * touched only under its lock, and its news is published after the lock is released.
 */
#include "services/draft/build_plan/plan_runtime.hpp"
#include <chrono>
#include <cstdlib>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_lookup.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"build_plan_runtime"};
constexpr std::string_view build_window = "overlay-build";
constexpr Duration between_looks = 250ms, until_a_match = 10min;
constexpr std::size_t longest_reason = 80;

bool captures_shadow() {
    const char* value = std::getenv("TARNIVEL_BUILD_SHADOW_CAPTURE");
    return value && std::string_view(value) == "1";
}

// Hangs the observation on the body under a key that request_build_plan takes off again before
// sending. Nothing is added when the champion isn't one of those observed.
void add_shadow_observation(Json& picture, const Json& snapshot) {
    const auto champion = std::as_const(picture)["player"]["championId"].as_i64();
    const auto game_time = std::as_const(picture)["gameTime"].as_f64();
    Json observation = champion && game_time ? project_ability_snapshot(snapshot, *champion, *game_time) : Json();
    if (!observation.is_null()) picture.set("__shadowObservation", std::move(observation));
}

}

// Seconds since began_, the one time scale for every moment handed to the session.
double BuildPlanRuntime::now() const {
    return std::chrono::duration<double>(context_.bridge.clock().now() - began_).count();
}

// Says whether a plan may be shown at all and, if so, for whom. The cheap reasons against it are
// checked before a picture is made, and the error's code becomes the reason shown.
Result<std::string> BuildPlanRuntime::preflight() const {
    const bridge::BridgeState& state = context_.bridge;
    if (settings::read_overlay_toggles(context_.settings)["buildRecommendations"].as_bool() == false)
        return fail("feature_disabled");
    if (!is_playing(bridge::current_gameflow_phase(state))) return fail("not_in_game");
    const bridge::GameFacts game = bridge::current_game_facts(state);
    // A map of 0 isn't known yet and passes here, as does a blank mode below; project_build_plan
    // checks both again with the game's own document.
    if (bridge::is_current_session_mayhem(state) || (game.map > 0 && game.map != summoners_rift))
        return fail("unsupported_map");
    const std::string_view mode = trim(game.mode);
    if (game.queue == aram_queue || (!mode.empty() && !ascii_equal(mode, "CLASSIC"))) return fail("unsupported_mode");
    const auto token = settings::runtime_auth_token(context_.settings);
    if (!token) return fail("auth_required");

    // Another token, player, match or server address gives another key, and with it bind_to can
    // tell that the session has changed. Only the hash is handed on, not the token.
    const Json identity = Json::array(
        {*token, bridge::current_summoner(state)["puuid"], bridge::current_game_id(state), service_.first_address()});
    return sha256_hex(identity.to_text());
}

// The caller must hold the session's lock. Binding or hiding comes before expire, so that expire
// works on the session that applies now.
void BuildPlanRuntime::apply_preflight(BuildPlanSession& session, const Result<std::string>& key) const {
    session.speak(settings::client_locale_from_settings(context_.settings));
    if (key)
        session.bind_to(*key);
    else
        session.hide("hidden", key.error().cause());
    session.expire(now());
}

Json BuildPlanRuntime::version_of(const Json& snapshot, const Json& client) {
    const Json& told = client["lcuRuntime"]["gameVersion"];
    // The document and the client's word are tried together; the game's program is looked at only
    // when both are readable but neither tells a version.
    const auto version = extract_game_version(snapshot, told);
    if (!version) return told;  // the picture says what is wrong with it
    if (*version) return **version;
    return game_program_version();
}

std::optional<std::string> BuildPlanRuntime::game_program_version() {
    // Without a tracked window the process is 0 and its name empty. The lock on program_version_
    // lasts for the whole read.
    const auto window = bridge::tracked_window(context_.bridge);
    return program_version_.lock()->read(window ? window->process_id : 0, window ? window->process_name : "",
                                         context_.bridge.clock().now());
}

void BuildPlanRuntime::tick(const Json& snapshot, const Json& client) {
    const auto key = preflight();
    std::optional<Json> news;
    {
        const auto session = session_.lock();
        apply_preflight(*session, key);
        // Taken and published before the picture is made, so the window hears of a new or hidden
        // session even if this call ends at the next check.
        news = session->take_news();
    }
    publish(std::move(news));
    // Without a valid session the remembered program version is forgotten, and the next match
    // reads it afresh.
    if (!key) return program_version_.lock()->reset();

    const Json& own_entry = active_player_json(snapshot);
    const PictureContext context{.game_id = bridge::current_game_id(context_.bridge),
                                 .phase = bridge::current_gameflow_phase(context_.bridge),
                                 .version = version_of(snapshot, client),
                                 .locale = std::string(settings::client_locale_from_settings(context_.settings)),
                                 .client = client,
                                 .map_id = bridge::current_map_id(context_.bridge)};
    // Made outside the lock, since it needs nothing from the session and others may be waiting for
    // it.
    auto picture = project_build_plan(snapshot, own_entry, context, context_.bridge);
    if (picture && captures_shadow()) add_shadow_observation(*picture, snapshot);

    // One document can cause two pieces of news, such as hiding the old session and then showing
    // the new state. This holds the earlier one.
    std::optional<Json> between;
    {
        const auto session = session_.lock();
        if (picture) {
            between = session->observe(*std::move(picture), *key, now());
        } else if (const std::string& code = picture.error().cause();
                   one_of(code, {"unsupported_mode", "unsupported_map"})) {
            // A mode or map without plans hides the overlay at once. Other failures may be brief
            // gaps in the document and go through lose_sight.
            session->hide("hidden", code);
        } else {
            const Json identity = projection_identity_key(snapshot, own_entry, context, context_.bridge);
            if (code == "match_identity_conflict" || session->is_other_identity(identity)) {
                session->hide("hidden", "session_changed");
                // Must be taken before lose_sight changes the session again, or the news of the
                // hiding would be replaced.
                between = session->take_news();
            }
            session->lose_sight(code, snapshot["gameData"].is_object());
        }
        news = session->take_news();
    }
    // The earlier news goes first, so the window ends up with the latest state.
    publish(std::move(between));
    publish(std::move(news));
    // Wakes the loop in run, so a request that this document made due needn't wait for the next
    // look.
    seen_.raise();
}

void BuildPlanRuntime::run(const Scope& scope) {
    bool has_match = ask_if_due();
    while (!scope.stopping()) {
        // With a valid key it looks every 250 ms, because pauses and rechecks come due by time
        // alone; without one it sleeps up to ten minutes. A raise from tick ends either wait
        // early.
        static_cast<void>(seen_.wait(scope.within(has_match ? between_looks : until_a_match)));
        has_match = ask_if_due();
    }
}

bool BuildPlanRuntime::ask_if_due() {
    const auto key = preflight();
    std::optional<BuildPlanSession::Ask> due;
    std::optional<Json> news;
    {
        const auto session = session_.lock();
        apply_preflight(*session, key);
        // Only asked for with a valid key, so no request leaves while plans are off or the player
        // isn't in a match.
        if (key) due = session->take_request(now());
        news = session->take_news();
    }
    publish(std::move(news));
    // Started after the lock is released. The request is moved into the task, which outlives this
    // call.
    if (due)
        context_.tasks.start("build plan request",
                             [this, due = *std::move(due)](const Scope& scope) { ask(scope, due); });
    return key.has_value();
}

void BuildPlanRuntime::ask(const Scope& scope, const BuildPlanSession::Ask& ask) {
    // Can take seconds, so no lock is held meanwhile. That is why the key is worked out again
    // afterwards.
    const auto answer = request_build_plan(scope, service_, ask.body);
    if (scope.stopping()) return;
    const auto key = preflight();
    std::optional<Json> news;
    {
        const auto session = session_.lock();
        // Goes before the answer is applied: if the match or the settings changed in the meantime,
        // the session moves on first and can then turn the old answer away.
        apply_preflight(*session, key);
        if (answer)
            session->apply_response(ask.request, ask.body, *answer, now());
        else
            session->apply_failure(ask.request, answer.error().cause(), now());
        news = session->take_news();
    }
    publish(std::move(news));
}

void BuildPlanRuntime::publish(std::optional<Json> payload) {
    if (!payload) return;
    const Json& told = *payload;
    // The reason stands at the top level or, failing that, within the plan.
    const Json& reason = told["reason"].is_text() ? told["reason"] : told["plan"]["reason"];
    std::string state = fmt::format("{} {} {}", told["generation"].to_text(), text_of(told["status"]),
                                    first_characters(text_of(reason), longest_reason));
    // Logged only when generation, status or the shortened reason differs from the last time,
    // while the window still gets every payload. The lock covers just this block and is gone
    // before anything is sent.
    if (auto last = told_state_.lock(); *last != state) {
        log::info(target, "build-plan: state changed",
                  {{"generation", told["generation"]},
                   {"status", told["status"]},
                   {"reason", first_characters(text_of(reason), longest_reason)},
                   {"has_plan", told["plan"].is_object()}});
        *last = std::move(state);
    }
    // Without the window the news is dropped, not queued. A window that opens later can get the
    // whole state from build_overlay_snapshot.
    if (!context_.application.window(build_window)) return;
    payload->set("presentation", presentation_());
    bridge::emit_to_window(context_.application, build_window, "build-plan-update", *std::move(payload));
}

// Gives the current state whether or not there is news. News found on the way is still published,
// because taking it removes it from the session.
Json BuildPlanRuntime::build_overlay_snapshot() {
    const auto key = preflight();
    std::optional<Json> news;
    Json payload;
    {
        const auto session = session_.lock();
        apply_preflight(*session, key);
        news = session->take_news();
        payload = session->payload();
    }
    publish(std::move(news));
    payload.set("presentation", presentation_());
    return payload;
}

Json BuildPlanRuntime::purchase_context_for(std::string_view match_id, std::string_view role) {
    const auto key = preflight();
    if (!key) return {};
    const auto session = session_.lock();
    // Reads only and doesn't bind: if the session still belongs to another key, the answer is null
    // until tick or the loop has caught up.
    if (session->session_key() != *key) return {};
    Json context = session->purchase_context(now());
    // Match and role must both be the ones asked for, so the caller never gets purchases meant for
    // another game or lane.
    const bool is_asked_for = context["matchId"].as_text() == match_id && context["role"].as_text() == role;
    return is_asked_for ? context : Json();
}

BuildPlanRuntime::Gold BuildPlanRuntime::gold() const {
    // Both values are read under one lock, so they describe the same moment.
    const auto session = session_.lock();
    return {session->auto_gold_observation(now()), session->is_refreshing()};
}

}
