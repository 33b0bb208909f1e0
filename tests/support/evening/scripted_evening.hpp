#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/sidecar/scripted_sidecar.hpp"

namespace tarnivel::test {

// All that the program finds beside itself on an evening with matches: a League client in its lobby, games, a sidecar
// and a backend that only seem to be there. On a machine of one's own (support/own_machine.hpp).
class ScriptedEvening {
public:
    // No display: the one of $DISPLAY. The game's window stands there, while it doesn't fill the screen.
    explicit ScriptedEvening(std::string_view locale, std::string display = {}, Bounds place = {160, 90, 1600, 900});

    // Leads the program to them.
    std::vector<std::pair<std::string, std::string>> environment() const;

    void show_draft(int steps = draft_length);      // how champion select stands after so many of them
    void show_select(Json session, Json gameflow);  // of another match than the usual
    void begin_match() { begin_match(story_session(), story_at(0)); }
    void begin_match(Json session, Json told_by_game);             // another one than the usual story
    void play_to(double game_time) { tell(story_at(game_time)); }  // until story_length
    void tell(Json by_game) { game_->show(std::move(by_game)); }
    void see_on_minimap(Json champions);
    ScriptedGameWindow& window() { return *window_; }
    void fill_screen(bool on);  // the game's window; else it leaves room around itself
    void close_game() { window_.reset(); }
    void tell_result();
    void tell_result(const Json& detail, const Json& timeline);  // of another match than the usual
    void review_with(std::string_view locale, Json debrief) {    // what the backend writes of a match
        backend_.answer("POST /api/review/analyze",
                        Json::object({{"locale", locale}, {"data", Json::object({{"debrief", std::move(debrief)}})}}));
    }
    void return_to_lobby();

private:
    const std::string display_;
    const Bounds place_;
    TemporaryFolder folder_;
    ScriptedBackend backend_{{.status = 404, .body = R"({"error": "not_offered"})"}};  // all that it isn't made for
    ScriptedSidecar sidecar_;
    ScriptedLeagueClient client_;
    std::unique_ptr<ScriptedGame> game_;
    std::unique_ptr<ScriptedGameWindow> window_;
    std::int64_t match_ = 0;
};

// The setting of a player who has switched on videos of his matches, without sound
Json videos_in(const std::filesystem::path& parent);

}
