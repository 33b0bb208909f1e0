/*
 * Joins the scoreboard on the screen to the reader of clicks. Showing or hiding it stores its
 * region in the bridge's state, and while it is shown the rows are sent to the main overlay's
 * page. Pointer events take another path: they go into one bounded queue, which a single worker
 * empties through `ScoreboardReader`, with `GameOnScreen` giving it pictures, chat lines and the
 * roster and passing its reports on to the coach's timers. Events submitted before the worker is
 * started are dropped.
 */
#include "services/overlays/scoreboard/scoreboard_clicks.hpp"
#include <atomic>
#include "platform/capture/capture.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/game_hud_regions.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/scoreboard/chat_reader.hpp"
#include "services/overlays/scoreboard/enemy_flash_timers.hpp"
#include "services/overlays/scoreboard/scoreboard_layout.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::size_t most_waiting = 24;

// One queue for the whole program, made at the first call, so that those who submit and the worker
// meet in it.
Queue<ScoreboardPointerEvent>& waiting_events() {
    static Queue<ScoreboardPointerEvent> events(most_waiting);
    return events;
}
// Set when the worker is started; it keeps events from piling up while nobody takes them.
std::atomic<bool> is_read = false;

// An area of the bridge's state
struct ShownScoreboard {
    // Empty while the scoreboard is hidden, or when no played game or place was found for it.
    std::optional<ScoreboardRegion> region;
};

struct PlayedGame {
    WindowId window;
    Bounds client;  // what it draws in
};

// While a signed-in player is in it
std::optional<PlayedGame> played_game(const bridge::ServiceContext& context) {
    if (!settings::is_runtime_authenticated(context.settings) ||
        !is_loading_or_playing(bridge::current_gameflow_phase(context.bridge)) ||
        bridge::game_process_in_front(context.bridge) == 0)
        return {};
    const auto game = bridge::tracked_window(context.bridge);
    if (!game) return {};
    const auto window = parse_window_handle(game->handle);
    return window ? std::optional(PlayedGame{parse_handle_text(game->handle), window->client}) : std::nullopt;
}

Json scoreboard_rows(const bridge::ServiceContext& context, const Bounds& client) {
    const auto overlay = context.application.window(main_overlay);
    // The rows are told relative to the overlay's corner, so without its place there is nothing to
    // tell.
    const auto place = overlay ? window_outer_bounds(*overlay) : std::nullopt;
    if (!place) return {};
    return scoreboard_flash_hud_geometry(client, *place, overlay->scale().value_or(1),
                                         lcu::read_game_hud_settings(context.bridge));
}

// The running game on this desktop
class GameOnScreen : public ScoreboardScene {
public:
    explicit GameOnScreen(const bridge::ServiceContext& context) : context_(context), chat_(context.bridge.clock()) {}

    std::optional<Picture> capture_scoreboard_region(WindowId game_window) override {
        const auto tracked = bridge::tracked_window(context_.bridge);
        // Checked anew for each picture, because the reader also comes here some time after the
        // click. By then the player may have gone to another window, and what that shows must not
        // be read as chat.
        if (!tracked || !tracked->is_foreground || tracked->is_minimized || !game_window_is_foreground(*tracked) ||
            parse_handle_text(tracked->handle) != game_window)
            return {};
        const auto window = parse_window_handle(tracked->handle);
        if (!window) return {};
        const lcu::GameHudSettings hud = lcu::read_game_hud_settings(context_.bridge);
        const auto region = lcu::chat_capture_region(window->client, hud);
        if (!region) return {};
        auto chat = capture_window_frame(tracked->handle, *region);
        if (!chat) return {};
        // The window's place and the HUD settings go along with the picture, so that rows worked
        // out later belong to the same moment.
        return Picture{window->client, hud, *std::move(chat)};
    }

    std::optional<std::vector<std::string>> read_scoreboard_chat_lines(const BgrFrame& chat) override {
        return chat_.read_scoreboard_chat_lines(chat);
    }

    Match match() override {
        // Without timers, sign-in or a running game the match has no enemies, and the reader then
        // drops the click. Loading isn't enough here, though `played_game` accepts it for showing
        // the rows.
        const auto* timers = context_.application.managed().find<EnemyFlashTimers>();
        if (!timers || !settings::is_runtime_authenticated(context_.settings) ||
            !is_playing(bridge::current_gameflow_phase(context_.bridge)))
            return {};
        const EnemyFlashTimers::Match now = timers->match();
        return {bridge::current_game_id(context_.bridge),
                build_scoreboard_roster(read_live_match(*now.snapshot), now.enemy_lanes)};
    }

    void flash_used(const FlashReport& report) override {
        if (auto* timers = context_.application.managed().find<EnemyFlashTimers>())
            timers->handle_scoreboard_click_flash(report);
    }

private:
    const bridge::ServiceContext context_;
    ChatReader chat_;
};

}

std::optional<ScoreboardRegion> active_scoreboard_flash_region(const bridge::BridgeState& state) {
    return state.area<ShownScoreboard>().lock()->region;
}

void watch_scoreboard(const bridge::ServiceContext& context, bool shown) {
    std::optional<ScoreboardRegion> region;
    const auto game = shown ? played_game(context) : std::nullopt;
    if (game)
        if (const auto place = lcu::scoreboard_flash_geometry(game->client))
            region = ScoreboardRegion{bridge::current_game_id(context.bridge), game->window, *place};
    // Stored in either case, so that letting go of the key also clears the region.
    context.bridge.area<ShownScoreboard>().lock()->region = region;
    // The page hears only of rows that are there; hiding the scoreboard sends it nothing.
    const Json rows = region ? scoreboard_rows(context, game->client) : Json();
    if (!rows.is_null()) bridge::emit_to_overlay_main(context.application, "scoreboard-flash-geometry", rows);
}

// Doesn't look at the stored region, so it answers whether or not the scoreboard is shown.
Json read_scoreboard_flash_geometry(const bridge::ServiceContext& context) {
    const auto game = played_game(context);
    return game ? scoreboard_rows(context, game->client) : Json();
}

void submit_scoreboard_pointer_event(const ScoreboardPointerEvent& event) {
    if (is_read) waiting_events().offer(event);
}

void start_scoreboard_flash_worker(const bridge::ServiceContext& context) {
    // The exchange lets only the first call through, even when two come at once.
    if (is_read.exchange(true)) return;
    // The context is captured as a copy, because the task goes on after this call has returned.
    // The scene is made inside the task and outlives the reader that works on it.
    context.tasks.start("scoreboard-flash-ocr", [context](Scope& scope) {
        GameOnScreen game(context);
        ScoreboardReader(game, waiting_events()).run(scope);
    });
}

}
