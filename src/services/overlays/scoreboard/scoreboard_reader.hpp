#pragma once
#include <deque>
#include <optional>
#include <string>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "platform/capture/frame.hpp"
#include "services/overlays/scoreboard/flash_marks.hpp"
#include "services/overlays/scoreboard/scoreboard_layout.hpp"
#include "services/overlays/scoreboard/scoreboard_roster.hpp"

namespace tarnivel::overlays {

// An enemy has used Flash.
struct FlashReport {
    std::string_view role;  // empty when it isn't known
    std::string champion;
    std::optional<std::pair<double, double>> click;  // as a part of the game's width and height
    std::string_view source;                         // "chat_ocr" or "coordinate_fallback"
};

// What the reader sees and tells
class ScoreboardScene {
public:
    virtual ~ScoreboardScene() = default;

    struct Picture {
        Bounds client;
        lcu::GameHudSettings hud;
        BgrFrame chat;
    };
    virtual std::optional<Picture> capture_scoreboard_region(WindowId game_window) = 0;
    virtual std::optional<std::vector<std::string>> read_scoreboard_chat_lines(const BgrFrame& chat) = 0;

    struct Match {
        std::optional<std::int64_t> game_id;
        std::vector<ScoreboardRosterEntry> enemies;
    };
    virtual Match match() = 0;  // without enemies while none is played
    virtual void flash_used(const FlashReport& report) = 0;
};

// When the player clicks an enemy's spell on the scoreboard, the game says so in the chat a moment later. The chat as
// it was before the click tells what is new; where no chat can be read at all, the row that was clicked must do.
class ScoreboardReader {
public:
    ScoreboardReader(ScoreboardScene& scene, Queue<ScoreboardPointerEvent>& events) : scene_(scene), events_(events) {}

    void run(const Scope& scope);  // until it ends

private:
    using Point = ScoreboardPointerEvent::Point;
    using Lines = std::vector<std::string>;
    struct TimedPicture {
        TimePoint at;
        WindowId window = 0;
        ScoreboardScene::Picture picture;
    };
    struct TimedLines {
        TimePoint at;
        WindowId window = 0;
        Lines lines;
    };
    struct Click;

    Result<ScoreboardPointerEvent> next_event(const Scope& scope);
    void take_press(const Scope& scope, const ScoreboardPointerEvent& event);
    void take_click(const Scope& scope, const ScoreboardPointerEvent& event);
    void process_click(const Scope& scope, Click click);
    bool read_after(const Scope& scope, Click& click, Duration wait);
    void absorb_waiting(Click& click, TimePoint until);
    void report_matches(const Scope& scope, Click& click, const std::vector<ScoreboardRosterEntry>& named);
    void report_rows(const Click& click);
    void note_lines(Click& click, const Lines& lines);

    ScoreboardScene& scene_;
    Queue<ScoreboardPointerEvent>& events_;
    std::deque<ScoreboardPointerEvent> backlog_;  // taken from the queue and not yet dealt with
    std::optional<TimedPicture> before_click_;
    std::optional<TimedLines> last_read_;
    // Where and in which match the chat could be read: there it goes before the rows.
    std::optional<std::pair<WindowId, std::optional<std::int64_t>>> readable_;
    FlashMarks marks_;
};

}
