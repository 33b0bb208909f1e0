#include "coach/voice/voice_tick.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/voice_health.hpp"
#include "coach/voice/flash/flash_timers.hpp"

namespace tarnivel::coach {

void publish_coach_voice_tick(const VoiceWindows& windows, const TickView& tick, bool game_is_in_front,
                              std::optional<MayhemIdentity> mayhem) {
    constexpr std::string_view overlay = "overlay-main", why = "player_busy";
    VoiceTick news = update_voice_health_state(*coach_voice_state().lock(), tick.game_key, tick.match, tick.now_ms,
                                               game_is_in_front);

    if (news.interrupted)
        windows.tell(news.interrupted->label, "voice-playback-interrupt",
                     Json::object({{"token", news.interrupted->token}, {"reason", why}}));
    windows.tell_all("coach-flash-timers-update", refresh_flash_timers(tick));
    if (mayhem) {
        news.health_state.set("mayhemRole", mayhem->role);
        news.health_state.set("mayhemIdentityGeneration", mayhem->generation);
    }
    const Json& health = news.health_state;
    windows.tell(overlay, "coach-voice-health-state", health);
    if (health["busy"].as_bool() == true)
        windows.tell(overlay, "coach-voice-cancel",
                     Json::object({{"reason", why}, {"ordinaryOnly", true}, {"dead", health["dead"]}}));
}

void mark_tick_narration(std::string_view game_id, std::uint64_t now_ms) {
    const auto state = coach_voice_state().lock();
    state->tick_narration_game_id = game_id;
    state->tick_narration_at_ms = now_ms;
}

}
