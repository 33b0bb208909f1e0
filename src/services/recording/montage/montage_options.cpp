/*
 * Reads a player's choices for a montage from JSON and offers the page the values to choose from.
 * Mistakes are collected by the reader while the options are filled in, and reported at the end,
 * so a half-valid set never gets out. The presets come partly from the same constants that
 * planning uses when the player chose nothing.
 */
#include "services/recording/montage/montage_options.hpp"
#include <algorithm>
#include "base/core/record_reader.hpp"

namespace tarnivel::recording {

namespace {

Json whole(Seconds seconds) {
    return Json::array({static_cast<std::int64_t>(seconds.before), static_cast<std::int64_t>(seconds.after)});
}

std::optional<PicturePart> picture_part(const Json& numbers) {
    const auto x = numbers[0].as_f64(), y = numbers[1].as_f64(), width = numbers[2].as_f64(),
               height = numbers[3].as_f64();
    if (!numbers.is_array() || numbers.size() != 4 || !x || !y || !width || !height) return {};
    return fitted({*x, *y, *width, *height});
}

}

// The position is settled first and leaves at least 0.06 on either axis, so the size always has a
// valid range. An x of 0.98 with a width of 0.27 becomes 0.94 and 0.06.
PicturePart fitted(PicturePart part) {
    constexpr double least = 0.06;
    const double x = std::clamp(part.x, 0.0, 1 - least), y = std::clamp(part.y, 0.0, 1 - least);
    return {x, y, std::clamp(part.width, least, 1 - x), std::clamp(part.height, least, 1 - y)};
}

Result<MontageOptions> read_montage_options(const Json& options) {
    RecordReader read(options);
    MontageOptions wanted{.scenes = read.texts("sceneIds"),
                          .full_fight = read.boolean("fullFight"),
                          .portrait = read.boolean("portrait"),
                          .blur_chat = read.boolean("blurChat"),
                          .crossfade = read.boolean("crossfade"),
                          .mute = read.boolean("mute"),
                          .show_caption = read.find_boolean("showCaption").value_or(true),
                          .seconds_before = read.find_f64("padBeforeSec"),
                          .seconds_after = read.find_f64("padAfterSec"),
                          .windows = {},
                          .chat = {}};
    // A missing or null box keeps the default part; anything else has to be an array of four
    // numbers. Numbers out of range aren't refused but moved into the picture.
    if (const Json* chat = read.find("blurChatBox"); chat && !chat->is_null()) {
        const auto part = picture_part(*chat);
        if (!part) read.refuse("blurChatBox");
        wanted.chat = part.value_or(PicturePart());
    }
    if (const Json* windows = read.find("clipWindows")) {
        if (!windows->is_array()) read.refuse("clipWindows");
        for (const Json& each : windows->items()) {
            RecordReader window(each);
            wanted.windows.push_back({window.text("sceneId"), window.f64("startSec"), window.f64("endSec")});
            // Each window has a reader of its own, so its mistake ends the reading here, ahead of
            // those the outer reader has collected. Whether start and end make sense is decided
            // only when the clip is planned.
            TRY(window.result());
        }
    }
    TRY(read.result());
    return wanted;
}

Json montage_option_presets() {
    const PicturePart chat;
    return Json::object(
        {{"blur", Json::array({chat.x, chat.y, chat.width, chat.height})},
         {"compact", whole(around_moment)},
         {"fullFight", whole(around_fight)},
         {"crossfadeSec", crossfade_seconds},
         {"padPresets",
          Json::object({{"compact", whole({5, 3})}, {"standard", whole({10, 5})}, {"wide", whole({15, 8})}})},
         {"maxClipSec", longest_clip}});
}

}
