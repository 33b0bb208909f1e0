/*
 * Turns the bounds of the client's window into logical pixels, picks the table row for a window of
 * about that size and stretches its numbers to the real one.
 */
#include "services/mayhem/hero_slot_strip.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::mayhem {

namespace {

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
    // A size that isn't listed takes the 1600x900 row: a window of 1440x810 is 0.9 of it each way,
    // so the strip begins 438 * 0.9, about 394 pixels, from its left edge.
    return found == std::end(profiles) ? profiles[0] : *found;
}

}

std::optional<MayhemHeroSlotStrip> mayhem_hero_slot_strip(const Bounds& client, double scale) {
    // Written this way round so that NaN becomes 1 as well, like zero and negative scales.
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

}
