#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What a player wants of a video that joins scenes of his match.
namespace tarnivel::recording {

inline constexpr double crossfade_seconds = 0.25;
inline constexpr double shortest_clip = 1, longest_clip = 60;  // seconds

struct Seconds {
    double before = 0, after = 0;
};
inline constexpr Seconds around_moment{3, 2}, around_fight{6, 3};

// Shares of the picture's width and height. At first where the game has its chat.
struct PicturePart {
    double x = 0.02, y = 0.56, width = 0.27, height = 0.26;
};

struct MontageOptions {
    struct SceneWindow {
        std::string scene;
        double start = 0, end = 0;  // by the game's clock
    };
    std::vector<std::string> scenes;  // their ids, in the order of the video
    bool full_fight = false;
    bool portrait = false;
    bool blur_chat = false;
    bool crossfade = false;
    bool mute = false;
    bool show_caption = true;
    std::optional<double> seconds_before, seconds_after;
    std::vector<SceneWindow> windows;
    PicturePart chat;
};

Result<MontageOptions> read_montage_options(const Json& options);  // a failure names the member

// Within the picture, and large enough to be blurred
PicturePart fitted(PicturePart part);

Json montage_option_presets();  // for the page that offers the choice

}
