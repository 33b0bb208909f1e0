#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/game_catalog.hpp"
#include "services/companion/record_change.hpp"

// What the companion can show or watch: the windows on the user's desktop, and three surfaces of its own. A part of its
// record. Times are Unix milliseconds.
namespace tarnivel::companion {

// Of a small picture of it
enum class ThumbnailState : std::uint8_t { not_requested, pending, ready, failed, unavailable };
std::string_view to_text(ThumbnailState state);
ThumbnailState parse_thumbnail_state(std::string_view text);  // pending for what it doesn't know

struct CatalogWindow {
    struct Game {
        bool is_candidate = false;
        std::string key, display_name, process_role;
        bool visual_supported = false;
        bool operator==(const Game&) const = default;
    };

    std::string key;
    std::string kind;       // "window_source" for one of the desktop
    std::string window_id;  // also what pages ask for it by
    std::string native_handle;
    std::string title;
    std::uint32_t process_id = 0, thread_id = 0;
    std::string instance_id;  // stays with the window; another one that gets its handle has another
    std::string process_name, path;
    bool active = false, has_icon = false;
    Game game = {};
    int width = 0, height = 0;
    ThumbnailState thumbnail = ThumbnailState::pending;
    std::string thumbnail_ref;
    std::optional<std::uint64_t> thumbnail_at_ms;
    std::uint64_t updated_at_ms = 0;

    bool is_on_desktop() const { return kind == "window_source"; }
    bool answers_to(std::string_view name) const { return window_id == name || key == name; }
    Json to_json() const;
};

class WindowCatalog {
public:
    explicit WindowCatalog(std::uint64_t now_ms);

    void refresh(std::vector<CatalogWindow> listed, const GameCatalog& games, Change change);
    void mark_games(const GameCatalog& games, std::uint64_t now_ms);
    void set_active(std::string_view name, bool active, std::uint64_t now_ms);

    // Only a ready one has a reference. A window that isn't there changes nothing.
    void note_thumbnail(std::string_view name, ThumbnailState state, std::string_view reference, std::uint64_t now_ms);

    const CatalogWindow* find(std::string_view name) const;
    const std::vector<CatalogWindow>& windows() const { return windows_; }  // the desktop's first, and games before all
    Json to_json() const;

private:
    // How far the thumbnails are, and which was the last to change
    struct Lane {
        std::string status = "idle";
        std::string last_window_id, last_ref, last_error;
        ThumbnailState last_state = ThumbnailState::not_requested;
        std::optional<std::uint64_t> last_at_ms;
        std::uint64_t updated_at_ms = 0;
    };

    std::uint32_t count(ThumbnailState state) const;
    void settle_lane(std::string_view otherwise, std::string_view error, std::uint64_t now_ms);
    void adopt(CatalogWindow& listed);
    Json lane_json() const;

    std::vector<CatalogWindow> windows_;
    Lane lane_;
    std::optional<std::uint64_t> last_scan_at_ms_, last_thumbnail_at_ms_;
    std::uint64_t revision_ = 0, thumbnail_changes_ = 0, instances_ = 0;
    LastChange last_scan_;  // its time is that of the last change
};

}
