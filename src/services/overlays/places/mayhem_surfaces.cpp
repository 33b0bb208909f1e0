#include "services/overlays/places/mayhem_surfaces.hpp"
#include <algorithm>
#include <cmath>
#include "services/bridge/draft_session.hpp"
#include "services/bridge/game_window.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double least_width = 200, least_height = 120;

// The League client's window sizes, and where each has the row.
struct ClientProfile {
    double width, height, left, top, strip, row, unit;
};
constexpr ClientProfile profiles[] = {{1600, 900, 438, 73, 722, 32, 18},  {1024, 576, 280, 47, 462, 22, 11},
                                      {1280, 720, 350, 58, 578, 26, 14},  {1920, 1080, 526, 88, 866, 38, 22},
                                      {2048, 1152, 561, 94, 924, 41, 23}, {2560, 1440, 701, 117, 1155, 42, 24}};
constexpr double same_size = 40;

const ClientProfile& profile_for(double width, double height) {
    const auto fits = [&](const ClientProfile& profile) {
        return std::abs(profile.width - width) <= same_size && std::abs(profile.height - height) <= same_size;
    };
    const auto found = std::ranges::find_if(profiles, fits);
    return found == std::end(profiles) ? profiles[0] : *found;
}

bool offers_augments(const Json& data) {
    return data["presentation"].as_text() == "overlay_mayhem_augments" && !data["currentAugments"].items().empty();
}

std::optional<LogicalRect> rect_of(const Json& value) {
    const auto x = value["x"].as_f64(), y = value["y"].as_f64();
    const auto width = value["width"].as_f64(), height = value["height"].as_f64();
    if (!x || !y || !width || !height || !(*width > 0) || !(*height > 0)) return {};
    return LogicalRect{std::round(*x), std::round(*y), std::round(*width), std::round(*height)};
}

}

bool mayhem_overlay_should_show(const Json& data) {
    const Json& runtime = data["runtime"];
    return offers_augments(data) && runtime["panelVisible"].as_bool() != false &&
           runtime["panelStatus"].as_text() != "hidden";
}

std::optional<Bounds> stored_mayhem_overlay_position(const Json& data) {
    if (data["presentation"].as_text() != "overlay_mayhem_augments") return {};
    const auto rect = rect_of(data.at_pointer("/runtime/debug/overlayPhysicalBounds"));
    constexpr double limit = std::numeric_limits<int>::max();
    if (!rect || std::abs(rect->x) > limit || std::abs(rect->y) > limit || rect->width < 1 || rect->height < 1 ||
        rect->width > limit || rect->height > limit)
        return {};
    return Bounds{int(rect->x), int(rect->y), int(rect->width), int(rect->height)};
}

std::optional<LogicalRect> mayhem_overlay_ingame_rect(const bridge::BridgeState& state, const Monitors& monitors) {
    if (game_window_state(state) == GameWindowState::minimized) return {};
    const Json data = bridge::mayhem_overlay_data(state);
    if (!offers_augments(data)) return {};
    auto rect = rect_of(data.at_pointer("/runtime/debug/overlayBounds"));
    if (!rect) return {};
    rect->width = std::max(rect->width, least_width);
    rect->height = std::max(rect->height, least_height);
    return monitor_rect_overlapping(monitors, *rect);
}

bool mayhem_augment_latch(bool latched, bool in_live_mayhem_game, GameWindowState window, bool wants_to_show) {
    if (!in_live_mayhem_game || window == GameWindowState::minimized) return false;
    return latched || (window == GameWindowState::usable && wants_to_show);
}

std::optional<MayhemHeroSlotStrip> mayhem_hero_slot_strip(const Bounds& client, double scale) {
    if (!(scale > 0)) scale = 1;
    const double width = client.width / scale, height = client.height / scale;
    if (width < 128 || height < 64) return {};
    const ClientProfile& profile = profile_for(width, height);
    const double across = width / profile.width, down = height / profile.height;
    return MayhemHeroSlotStrip{
        std::round(client.x / scale + profile.left * across), std::round(client.y / scale + profile.top * down),
        std::max(200.0, std::round(profile.strip * across)), std::round(std::clamp(down * profile.row, 20.0, 42.0)),
        std::round(std::clamp(across * profile.unit, 10.0, 24.0))};
}

std::optional<LogicalRect> mayhem_draft_rail_rect(const bridge::BridgeState& state, const Monitors& monitors) {
    const auto window = bridge::followed_league_client(state);
    if (!window) return {};
    const auto strip = mayhem_hero_slot_strip(window->bounds, scale_at_rect(monitors, window->bounds));
    if (!strip) return {};
    return LogicalRect{strip->left, strip->top, strip->width, strip->height};
}

}
