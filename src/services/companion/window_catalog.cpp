#include "services/companion/window_catalog.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::array<std::string_view, 5> thumbnail_texts{"not_requested", "pending", "ready", "failed", "unavailable"};

CatalogWindow own_surface(std::string_view key, std::string_view kind, std::uint64_t now_ms) {
    return {.key = std::string(key),
            .kind = std::string(kind),
            .window_id = fmt::format("companion:{}", key),
            .title = std::string(key),
            .process_name = "tarnivel-companion",
            .thumbnail = ThumbnailState::unavailable,
            .updated_at_ms = now_ms};
}

CatalogWindow::Game game_of(const CatalogWindow& window, const GameCatalog& games) {
    const auto match = window.is_on_desktop() ? games.find(window.process_name) : std::nullopt;
    if (!match) return {};
    return {true, match->game.game_key, match->game.display_name, match->rule.role, match->game.visual_supported};
}

bool is_same_window(const CatalogWindow& a, const CatalogWindow& b) {
    return a.is_on_desktop() && a.window_id == b.window_id && a.native_handle == b.native_handle && a.process_id != 0 &&
           a.thread_id != 0 && a.process_id == b.process_id && a.thread_id == b.thread_id && !a.instance_id.empty();
}

}

std::string_view to_text(ThumbnailState state) { return thumbnail_texts[static_cast<std::size_t>(state)]; }

ThumbnailState parse_thumbnail_state(std::string_view text) {
    const std::string wanted = ascii_lower(trim(text));
    for (const auto state : {ThumbnailState::ready, ThumbnailState::failed, ThumbnailState::unavailable})
        if (wanted == to_text(state)) return state;
    return ThumbnailState::pending;
}

WindowCatalog::WindowCatalog(std::uint64_t now_ms)
    : windows_{own_surface("desktop_pet", "desktop_pet", now_ms), own_surface("main_screen", "screen_share", now_ms),
               own_surface("second_window", "batch_capture", now_ms)},
      lane_{.updated_at_ms = now_ms},
      last_scan_{.at_ms = now_ms} {}

const CatalogWindow* WindowCatalog::find(std::string_view name) const {
    for (const CatalogWindow& window : windows_)
        if (window.answers_to(name)) return &window;
    return nullptr;
}

void WindowCatalog::adopt(CatalogWindow& listed) {
    for (const CatalogWindow& known : windows_) {
        if (!is_same_window(known, listed)) continue;
        listed.instance_id = known.instance_id;
        listed.thumbnail = known.thumbnail;
        listed.thumbnail_ref = known.thumbnail_ref;
        listed.thumbnail_at_ms = known.thumbnail_at_ms;
        return;
    }
    listed.instance_id = std::to_string(++instances_);
}

void WindowCatalog::refresh(std::vector<CatalogWindow> listed, const GameCatalog& games, Change change) {
    for (CatalogWindow& window : listed) adopt(window);
    for (const CatalogWindow& window : windows_)
        if (!window.is_on_desktop()) listed.push_back(window);

    const CatalogWindow* const last = find(lane_.last_window_id);
    const auto is_last = [&](const CatalogWindow& window) {
        return window.window_id == last->window_id && window.kind == last->kind &&
               window.instance_id == last->instance_id;
    };
    if (!last || std::ranges::none_of(listed, is_last)) {
        lane_.last_window_id.clear();
        lane_.last_ref.clear();
        lane_.last_state = ThumbnailState::not_requested;
        lane_.last_at_ms.reset();
    }

    windows_ = std::move(listed);
    last_scan_at_ms_ = change.now_ms;
    revision_ += 1;
    last_scan_ = last_change_by(change);
    settle_lane("metadata_refresh", "", change.now_ms);
    mark_games(games, change.now_ms);
}

void WindowCatalog::mark_games(const GameCatalog& games, std::uint64_t now_ms) {
    for (CatalogWindow& window : windows_) {
        CatalogWindow::Game game = game_of(window, games);
        if (game == window.game) continue;
        window.game = std::move(game);
        window.updated_at_ms = now_ms;
    }
    std::ranges::stable_sort(windows_, {}, [](const CatalogWindow& window) {
        return std::pair(!window.is_on_desktop(), !window.game.is_candidate);
    });
    last_scan_.at_ms = now_ms;
}

void WindowCatalog::set_active(std::string_view name, bool active, std::uint64_t now_ms) {
    const auto window = std::ranges::find_if(windows_, [&](const auto& known) { return known.answers_to(name); });
    if (window == windows_.end()) return;
    window->active = active;
    window->updated_at_ms = last_scan_.at_ms = now_ms;
}

void WindowCatalog::note_thumbnail(std::string_view name, ThumbnailState state, std::string_view reference,
                                   std::uint64_t now_ms) {
    const auto window = std::ranges::find_if(windows_, [&](const auto& known) { return known.answers_to(name); });
    if (window == windows_.end()) return;
    window->thumbnail = state;
    window->thumbnail_ref = state == ThumbnailState::ready ? trim(reference) : "";
    window->thumbnail_at_ms = last_thumbnail_at_ms_ = now_ms;
    window->updated_at_ms = last_scan_.at_ms = now_ms;
    thumbnail_changes_ += 1;

    lane_.last_window_id = window->window_id;
    lane_.last_state = state;
    lane_.last_ref = window->thumbnail_ref;
    lane_.last_at_ms = now_ms;
    settle_lane("thumbnail_delta",
                state == ThumbnailState::failed        ? "thumbnail_delta_failed"
                : state == ThumbnailState::unavailable ? "thumbnail_unavailable"
                                                       : "",
                now_ms);
}

std::uint32_t WindowCatalog::count(ThumbnailState state) const {
    return static_cast<std::uint32_t>(std::ranges::count(windows_, state, &CatalogWindow::thumbnail));
}

void WindowCatalog::settle_lane(std::string_view otherwise, std::string_view error, std::uint64_t now_ms) {
    using enum ThumbnailState;
    lane_.status = otherwise;
    for (const auto state : {unavailable, failed, ready, pending})
        if (count(state) > 0) lane_.status = to_text(state);
    lane_.last_error = error;
    lane_.updated_at_ms = now_ms;
}

Json CatalogWindow::to_json() const {
    return Json::object({{"key", key},
                         {"kind", kind},
                         {"active", active},
                         {"windowId", window_id},
                         {"nativeHandle", native_handle},
                         {"title", title},
                         {"processId", process_id},
                         {"threadId", thread_id},
                         {"instanceId", instance_id},
                         {"processName", process_name},
                         {"path", path},
                         {"iconAvailable", has_icon},
                         {"isGameCandidate", game.is_candidate},
                         {"gameKey", game.key},
                         {"gameDisplayName", game.display_name},
                         {"gameProcessRole", game.process_role},
                         {"gameVisualSupported", game.visual_supported},
                         {"width", width},
                         {"height", height},
                         {"thumbnailState", to_text(thumbnail)},
                         {"thumbnailDataRef", thumbnail_ref},
                         {"lastThumbnailAtMs", thumbnail_at_ms},
                         {"updatedAtMs", updated_at_ms}});
}

Json WindowCatalog::lane_json() const {
    // Nothing has been counted before the first look.
    const auto counted = [&](ThumbnailState state) { return lane_.status == "idle" ? 0 : count(state); };
    return Json::object({{"schemaVersion", "tarnivel_companion_window_thumbnail_lane_v1"},
                         {"status", lane_.status},
                         {"pendingCount", counted(ThumbnailState::pending)},
                         {"readyCount", counted(ThumbnailState::ready)},
                         {"failedCount", counted(ThumbnailState::failed)},
                         {"unavailableCount", counted(ThumbnailState::unavailable)},
                         {"lastWindowId", lane_.last_window_id},
                         {"lastState", to_text(lane_.last_state)},
                         {"lastDataRef", lane_.last_ref},
                         {"lastError", lane_.last_error},
                         {"lastDeltaAtMs", lane_.last_at_ms},
                         {"sequence", thumbnail_changes_},
                         {"updatedAtMs", lane_.updated_at_ms}});
}

Json WindowCatalog::to_json() const {
    Json windows = Json::array();
    for (const CatalogWindow& window : windows_) windows.push(window.to_json());
    return Json::object({{"schemaVersion", "tarnivel_companion_window_catalog_v1"},
                         {"windows", std::move(windows)},
                         {"metadataReady", revision_ > 0},
                         {"thumbnailLaneReady", revision_ > 0},
                         {"thumbnailLane", lane_json()},
                         {"lastMetadataScanAtMs", last_scan_at_ms_},
                         {"rosterRevision", revision_},
                         {"lastThumbnailDeltaAtMs", last_thumbnail_at_ms_},
                         {"thumbnailDeltaSequence", thumbnail_changes_},
                         {"lastScanReason", last_scan_.reason},
                         {"updatedAtMs", last_scan_.at_ms}});
}

}
