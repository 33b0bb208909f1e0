#pragma once
#include <cstdint>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "platform/capture/region.hpp"
#include "services/bridge/service_context.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/mayhem/game_window_mode.hpp"

// That the game's fullscreen mode hides it from the program is told once a match, until the player has read it or wants
// to hear no more of it.
namespace tarnivel::mayhem {

// Notices that captures of the game have been failing for ten seconds, for no other reason than its fullscreen mode.
class FullscreenBlockDetector {
public:
    void reset() { *this = {}; }
    // True when that is new and stored: the player will be told once the match is over.
    bool note_capture_blocked(const bridge::ServiceContext& context, CaptureStatus failure, bool has_screen_to_itself);

private:
    std::optional<TimePoint> first_blocked_at_;
    bool notified_ = false;
};

// The game can be captured again: in that match, or in any.
void clear_fullscreen_block(settings::Settings& settings, std::optional<std::int64_t> game_id = {});

// The next match may tell it again.
void release_fullscreen_notice(const bridge::ServiceContext& context, const lcu::PhaseReport& report);

// When the screen was hidden, and which notice to show now: "postgame", "champ_select" or null.
struct NoticeMoment {
    GamePhase phase{};  // as the client names it
    bool in_game = false;
    std::optional<GameWindowMode> window_mode;
};
Json fullscreen_notice_status(const settings::Settings& settings, const NoticeMoment& moment);

// The player has read the notice about that moment. False when it is out of date or can't be stored.
struct NoticeReceipt {
    std::string_view kind;
    std::uint64_t blocked_at_ms = 0;
    bool suppress = false;  // and wants no more of them
};
bool acknowledge_fullscreen_notice(settings::Settings& settings, const NoticeReceipt& receipt);

}
