/*
 * Turns what happened in a tick into voice-only cards for the companion. The kind of game and the
 * settings give the flavour; then the shared memory is bound to the current account and evaluated
 * under one lock, and the resulting events are queued after it is released. Switching a voice
 * clears waiting lines from that same memory.
 */
#include "coach/runtime/companion_voice_runtime.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/runtime/guidance_delivery.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/decision_speech.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

CompanionFlavour flavour_of(const CoachServices& services, const GuardedLiveState& live, std::string_view game_key) {
    const Json preferences = settings::resolve_visual_config(services.settings);
    if (const MayhemVoice voice = voice_permission_for_game(services, live, game_key); voice.applies)
        return {.is_mayhem = true,
                .mayhem_voice = preferences["mayhemCompanionVoiceEnabled"].as_bool() == true,
                .mayhem_generation = voice.generation};
    // A Mayhem session without a permission that applies is marked as Mayhem but gets no voice
    // switched on here, and the Rift setting is not consulted.
    if (bridge::is_current_session_mayhem(services.bridge)) return {.is_mayhem = true};
    return {.rift_voice = preferences["riftCompanionVoiceEnabled"].as_bool() == true};
}

}

void bind_companion_voice_identity(CompanionVoiceMemory& memory, std::string_view account_key,
                                   std::string_view game_key, bool is_mayhem) {
    // An empty identity means that no account was bound yet, so the first one takes over the
    // memory as it is.
    if (!memory.voice_identity.empty() && memory.voice_identity != account_key) {
        // Worked out before the reset, which may wipe the very fields it is read from; they are
        // put back below.
        const bool keeps_game = !game_key.empty() && memory.game_id == game_key && memory.mayhem.active;
        if (is_mayhem || keeps_game)
            reset_companion_voice_state(memory);
        else
            memory.pending_events.clear();
        if (keeps_game) {
            memory.game_id = game_key;
            memory.mayhem.active = true;
        }
    }
    memory.voice_identity = account_key;
}

void run_companion_voice_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    const CompanionFlavour flavour = flavour_of(services, live, tick.game_key);
    const std::string account = settings::current_scope_account_key();
    std::vector<Json> events;
    {
        const auto state = live.lock();
        bind_companion_voice_identity(state->companion, account, tick.game_key, flavour.is_mayhem);
        events = evaluate_companion_voice(state->companion, tick, flavour);
    }
    // The evaluation has already moved the memory on, so events left unspoken here are not kept
    // for later. The Mayhem voice does not need the liveBubbles switch.
    if (events.empty() || (!flavour.mayhem_voice && !role_feature_enabled(services.settings, tick.role, "liveBubbles")))
        return;
    for (Json& event : events) {
        Json card = with_locale_field(services.settings, Json::object({{"show", true},
                                                                       {"displayMode", "voice_only"},
                                                                       {"trigger", "companion_voice_event"},
                                                                       {"companionVoiceDecision", std::move(event)}}));
        finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
        queue_live_guidance_job(services, live, std::move(card));
    }
}

void drop_companion_voice_lines(const bridge::ServiceContext& context, CompanionVoice voice) {
    auto* live = context.application.managed().find<GuardedLiveState>();
    if (!live) return;
    const auto state = live->lock();
    if (voice == CompanionVoice::mayhem) return rearm_companion_voice(state->companion);
    // Lines that carry a Mayhem generation belong to the other voice and stay; those without a
    // number there are removed.
    std::erase_if(state->companion.pending_events,
                  [](const auto& event) { return !event.second["mayhemIdentityGeneration"].as_u64(); });
}

}
