/*
 * Holds the checks and replies that the question answers share. A QuestionMoment keeps the game,
 * connection and settings from the start, and its two checks compare them with the present after
 * the slow work. Other functions work out the deadline, read the match and wrap a decision in a
 * card for speech. The replies to pages have one shape, in which enabled and answered tell the
 * cases apart.
 */
#include "coach/runtime/questions/question_moment.hpp"
#include <limits>
#include "base/core/json_fields.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/speech/decision_speech.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::coach {

QuestionMoment QuestionMoment::now(const CoachServices& services) {
    return {.game_key = bridge::current_game_id_text(services.bridge),
            .connection = services.bridge.inner.lock()->connection_generation,
            .visual_settings = settings::visual_settings_generation(),
            .is_smooth = settings::smooth_mode_enabled(services.settings)};
}

bool QuestionMoment::is_same_game(const CoachServices& services) const {
    // Two empty keys are equal as well, so a caller has to rule out the time outside a match
    // itself.
    return bridge::current_game_id_text(services.bridge) == game_key;
}

bool QuestionMoment::has_same_settings(const CoachServices& services) const {
    return settings::visual_settings_generation() == visual_settings &&
           settings::smooth_mode_enabled(services.settings) == is_smooth;
}

bool are_questions_answered(const CoachServices& services) {
    // A missing or non-boolean setting counts as off.
    return settings::resolve_visual_config(services.settings)["liveQuestionAnswersEnabled"].as_bool() == true;
}

std::string_view question_locale(const CoachServices& services) {
    return settings::client_locale_from_settings(services.settings);
}

std::uint64_t question_deadline_ms(const Json& request, std::uint64_t now_ms) {
    constexpr std::uint64_t longest_ms = 5000;
    const std::uint64_t started = request["questionStartedAtMs"].as_u64().value_or(0);
    // At 100'000, a start of 98'000 gives the deadline 103'000. A start that is missing, 0 or
    // later than now is replaced by now, which gives 105'000.
    const std::uint64_t from = started >= 1 && started <= now_ms ? started : now_ms;
    // Near the top of the range the sum would wrap to a tiny deadline, so it stays at the maximum.
    return from > std::numeric_limits<std::uint64_t>::max() - longest_ms ? std::numeric_limits<std::uint64_t>::max()
                                                                         : from + longest_ms;
}

Result<live_client::SharedSnapshot> read_match_for_question(const CoachServices& services, const Scope& scope,
                                                            const std::string& game_key) {
    // Kept from before the fetch, which may take two seconds. If the fetch fails and the account
    // or game has changed, or the game isn't being played now, the question is stale; otherwise
    // the game just couldn't be read.
    const std::uint64_t account = settings::account_binding_generation();
    auto snapshot = services.live_client.fetch_live_client_snapshot(scope.within(2s));
    if (snapshot) return snapshot;
    const bool is_current = settings::account_binding_generation() == account &&
                            bridge::current_game_id_text(services.bridge) == game_key &&
                            is_playing(bridge::current_gameflow_phase(services.bridge));
    return fail(std::string(is_current ? no_live_client : question_stale));
}

Result<Json> speakable_answer(const CoachServices& services, Json decision) {
    // Copied out before the decision moves into the card; both are needed after that.
    const std::string game(text_of(decision["gameId"])), role(text_of(decision["role"]));
    Json card = with_locale_field(services.settings, Json::object({{"show", true},
                                                                   {"displayMode", "voice_only"},
                                                                   {"trigger", "live_question_answer"},
                                                                   {"liveQuestionDecision", std::move(decision)}}));
    finalize_decision_speech(card, game, role, services.bridge.clock().unix_ms_u64());
    if (std::as_const(card)["speech"]["enabled"].as_bool() != true) return fail(std::string(speech_unavailable));
    return card;
}

Json not_answered(std::string_view reason) {
    return Json::object({{"enabled", true}, {"answered", false}, {"reason", reason}});
}

Json answers_are_off() { return Json::object({{"enabled", false}, {"answered", false}, {"reason", "disabled"}}); }

Json answered(Json card, Json answer) {
    return Json::object(
        {{"enabled", true}, {"answered", true}, {"entry", std::move(card)}, {"answer", std::move(answer)}});
}

}
