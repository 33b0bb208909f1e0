/*
 * Finds out whose Flash a click has called by comparing the chat before it with the chat after it.
 * A press has a picture taken at once; the click that follows reads it, then looks at the chat up
 * to twice more and reports who is newly named. If the chat gives nothing to go by, the clicked
 * row decides. Clicks that came meanwhile join the one at hand, and those left without a name
 * return to `backlog_`, which is served before the queue.
 */
#include "services/overlays/scoreboard/scoreboard_reader.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "services/overlays/scoreboard/flash_calls.hpp"

namespace tarnivel::overlays {

// One click, and those that came while it was dealt with
struct ScoreboardReader::Click {
    WindowId window = 0;
    // Asked once when the click is taken, so that both looks at the chat are judged by the same
    // roster.
    ScoreboardScene::Match match;
    // Only events with a `click` get in here, which is why it is used below without a check.
    std::vector<ScoreboardPointerEvent> clicks;
    Lines lines_before;
    ScoreboardScene::Picture picture;  // the last one
    // `was_read` holds for an empty chat too, `had_lines` only once there was text in it.
    bool was_read = false, had_lines = false;

    // Means something only after `read_after` has put a picture in.
    int radius() const { return scoreboard_click_tolerance(picture.client, picture.hud); }
};

void ScoreboardReader::run(const Scope& scope) {
    while (true) {
        const auto event = next_event(scope);
        if (event) {
            event->click ? take_click(scope, *event) : take_press(scope, *event);
        } else if (event.error().cause() == timed_out && !scope.stopping()) {
            // After half a minute without an event both are far past the ages `take_click`
            // accepts, so nothing usable is lost.
            before_click_.reset();
            last_read_.reset();
            marks_.prune_flash_marks(scope.clock().now());
        } else {
            return;
        }
    }
}

Result<ScoreboardPointerEvent> ScoreboardReader::next_event(const Scope& scope) {
    if (backlog_.empty()) return events_.pop(scope.within(30s));
    const ScoreboardPointerEvent event = backlog_.front();
    backlog_.pop_front();
    return event;
}

void ScoreboardReader::take_press(const Scope& scope, const ScoreboardPointerEvent& event) {
    const TimePoint now = scope.clock().now();
    // A second press this soon keeps the first picture: the game may have answered by now, and its
    // line would then pass for an old one.
    if (before_click_ && before_click_->window == event.game_window && now - before_click_->at < 120ms) return;
    // Only the picture is taken here; reading it waits for the click, so a press that never
    // becomes one costs no reading.
    if (auto picture = scene_.capture_scoreboard_region(event.game_window))
        before_click_ = {now, event.game_window, *std::move(picture)};
}

void ScoreboardReader::take_click(const Scope& scope, const ScoreboardPointerEvent& event) {
    const TimePoint now = scope.clock().now();
    // Taken out before any return, so that a picture serves one click at most.
    const auto before = std::exchange(before_click_, std::nullopt);
    if (marks_.is_recent_flash_mark(event.game_window, *event.click, event.pressed_at, now)) return;
    Click click{.window = event.game_window, .match = scene_.match(), .clicks = {event}};
    if (click.match.enemies.empty()) return;

    const auto is_fresh = [&](const auto& slot, Duration longest) {
        return slot && slot->window == event.game_window && now - slot->at <= longest;
    };
    const auto lines =
        is_fresh(before, 2s) ? scene_.read_scoreboard_chat_lines(before->picture.chat) : std::optional<Lines>();
    click.was_read = lines.has_value();
    // The press's own picture comes first, then what the last click read if that is recent, else
    // nothing. With nothing, `find_flash_calls_in_chat` looks only at the last lines.
    click.lines_before = lines ? *lines : is_fresh(last_read_, 2500ms) ? last_read_->lines : Lines();
    note_lines(click, click.lines_before);
    process_click(scope, std::move(click));
}

void ScoreboardReader::process_click(const Scope& scope, Click click) {
    // The game needs a moment to write its line. The second look, half a second after the start,
    // is for one that came late or was misread.
    for (const Duration wait : {220ms, 280ms})
        if (read_after(scope, click, wait)) return;
    // Marked although nobody was named, so that clicking the same place again doesn't start all
    // this over.
    for (const auto& each : click.clicks)
        marks_.record_flash_mark(click.window, *each.click, click.radius(), scope.clock().now());
    // The row decides only when no picture had text. Even then, an empty chat that could be read
    // counts as "no call" if text was seen earlier in the same window and game.
    if (!click.had_lines && !(click.was_read && readable_ == std::pair(click.window, click.match.game_id)))
        report_rows(click);
}

// True when nothing more is to be done: the chat has named somebody, or the game has gone.
bool ScoreboardReader::read_after(const Scope& scope, Click& click, Duration wait) {
    if (!scope.sleep(wait)) return true;
    // Noted before the picture is taken, because a click pressed later can't have its answer in
    // it.
    const TimePoint now = scope.clock().now();
    auto picture = scene_.capture_scoreboard_region(click.window);
    if (!picture) return true;
    click.picture = *std::move(picture);
    // Has to follow the new picture, which `radius` is worked out from.
    absorb_waiting(click, now);
    const auto lines = scene_.read_scoreboard_chat_lines(click.picture.chat);
    if (!lines) return false;
    note_lines(click, *lines);
    // Kept as the lines before for a next click whose press left no picture that can be read.
    last_read_ = {now, click.window, *lines};
    const auto named = find_flash_calls_in_chat(click.lines_before, *lines, click.match.enemies, click.clicks.size());
    click.was_read = true;
    if (named.empty()) return false;
    report_matches(scope, click, named);
    return true;
}

void ScoreboardReader::note_lines(Click& click, const Lines& lines) {
    if (lines.empty()) return;
    readable_ = {click.window, click.match.game_id};
    click.had_lines = true;
}

// Clicks that came meanwhile are answered by the same chat.
void ScoreboardReader::absorb_waiting(Click& click, TimePoint until) {
    constexpr std::size_t most_clicks = 5;
    while (auto event = events_.take()) backlog_.push_back(*event);
    // Events of another window or pressed later stay in their order. The others leave the backlog:
    // new clicks join, while presses, repeats and clicks beyond the fifth are dropped.
    std::erase_if(backlog_, [&](const ScoreboardPointerEvent& event) {
        if (event.game_window != click.window || event.pressed_at > until) return false;
        const bool is_new = event.click && std::ranges::none_of(click.clicks, [&](const auto& known) {
                                return lies_near(*known.click, *event.click, click.radius());
                            });
        if (is_new && click.clicks.size() < most_clicks) click.clicks.push_back(event);
        return true;
    });
}

void ScoreboardReader::report_matches(const Scope& scope, Click& click,
                                      const std::vector<ScoreboardRosterEntry>& named) {
    const auto& [client, hud, chat] = click.picture;
    const std::size_t count = std::min(click.clicks.size(), named.size());
    const TimePoint now = scope.clock().now();
    // Names come in the order of the lines, so the newest stand last: with A, B, C named and two
    // clicks, the first click gets B and the second C.
    auto match = named.end() - static_cast<std::ptrdiff_t>(count);
    if (click.clicks.size() == 1) {
        // The chat names several: the one whose row was clicked, else the last.
        const Point point = *click.clicks[0].click;
        const auto row = scoreboard_row_at(client, hud, point.x, point.y);
        const auto* clicked = row ? enemy_in_row(click.match.enemies, *row) : nullptr;
        const auto same = std::ranges::find_if(
            named, [&](const auto& each) { return clicked && ascii_equal(each.champion, clicked->champion); });
        if (same != named.end()) match = same;
    }
    for (std::size_t i = 0; i < count; ++i, ++match) {
        const Point point = *click.clicks[i].click;
        scene_.flash_used(
            {match->position, match->champion, scoreboard_anchor_point(client, point.x, point.y), "chat_ocr"});
        marks_.record_flash_mark(click.window, point, click.radius(), now);
    }
    // These are older than what waits, so they go to the front. `named` is never empty here, so at
    // least one click is settled and the list gets shorter each time.
    backlog_.insert(backlog_.begin(), click.clicks.begin() + static_cast<std::ptrdiff_t>(count), click.clicks.end());
}

void ScoreboardReader::report_rows(const Click& click) {
    const auto& [client, hud, chat] = click.picture;
    for (const auto& each : click.clicks) {
        const auto row = scoreboard_row_at(client, hud, each.click->x, each.click->y);
        const auto* enemy = row ? enemy_in_row(click.match.enemies, *row) : nullptr;
        // A row alone says less than the chat, so here `has_flash` must be true, and a click
        // beside the rows reports nothing.
        if (enemy && enemy->has_flash == true)
            scene_.flash_used({enemy->position, enemy->champion,
                               scoreboard_anchor_point(client, each.click->x, each.click->y), "coordinate_fallback"});
    }
}

}
