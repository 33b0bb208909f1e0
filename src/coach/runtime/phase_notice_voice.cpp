/*
 * Decides which reminders of a client phase may be spoken. One function lists those that are
 * ready, the other is asked about a single notice and adds checks of its length, of the voice
 * permission and of whether it was spoken before. Both need a sign-in token and judge by a Moment
 * of phase, account scope and time. Neither marks a notice as spoken.
 */
#include "coach/runtime/phase_notice_voice.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/reminders/library/notice_standing.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/reminder_phases.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// The rules are read before the live state is locked, because reading them locks it.
bool may_be_heard(const CoachServices& services, const Json& notice) {
    // A notice that says nothing of "speak" counts as one to be spoken; just an explicit false
    // rules it out.
    return notice["speak"].as_bool() != false && notice_still_stands(services, notice) &&
           role_feature_enabled(services.settings, match_role_named(text_of(notice["role"])), "liveBubbles");
}

bool is_short_enough(const Json& notice) {
    constexpr std::size_t english = 96, chinese = 48;
    const auto text = notice["text"].as_text();
    // The limits are inclusive: 96 characters pass in en-US and 97 don't; with any other locale,
    // or none, it is 48 and 49. A notice without text fails.
    return text && count_characters(*text) <= (notice["locale"].as_text() == "en-US" ? english : chinese);
}

// Phase, scope and time are read once, so that all notices of one call are judged by the same
// values.
struct Moment {
    explicit Moment(const CoachServices& services)
        : phase(session_effective_phase(bridge::current_live_game_session(services.bridge),
                                        bridge::current_gameflow_phase(services.bridge))),
          scope_key(settings::current_user_scope_key()),
          now_ms(services.bridge.clock().unix_ms_u64()) {}

    bool accepts(const ReminderEngineState& state, const Json& notice) const {
        return accept_phase_notice(state, notice, phase, scope_key, now_ms);
    }

    GamePhase phase;
    std::string scope_key;
    std::uint64_t now_ms;
};

}

Json phase_notices_for_voice(const CoachServices& services, const GuardedLiveState& live) {
    Json ready = Json::array();
    // Signed out means an empty list, not null.
    if (!settings::runtime_auth_token(services.settings)) return ready;
    const Moment moment(services);
    // Works on a list taken under a short lock, since the checks in the loop need the lock free.
    const Json notices = phase_notices_json(*live.lock()->reminders);
    for (const Json& notice : notices.items())
        if (notice["locale"].is_text() && may_be_heard(services, notice) &&
            moment.accepts(*live.lock()->reminders, notice))
            ready.push(notice);
    return ready;
}

bool phase_notice_may_speak(const CoachServices& services, const GuardedLiveState& live, const Json& notice,
                            bool is_renewal) {
    // All of this is asked before the lock below, because player_wants_to_hear gets the live state
    // itself and may_be_heard reads the rules.
    if (!settings::runtime_auth_token(services.settings) || !player_wants_to_hear(services, live, notice) ||
        !is_short_enough(notice) || !may_be_heard(services, notice))
        return false;
    const Moment moment(services);
    const auto state = live.lock();
    // A renewal is spared just the question of whether the notice was spoken. It still has to be
    // accepted, short enough and wanted.
    return moment.accepts(*state->reminders, notice) &&
           (is_renewal || phase_notice_unspoken(*state->reminders, notice));
}

}
