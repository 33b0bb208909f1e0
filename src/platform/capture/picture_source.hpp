#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include "base/core/result.hpp"
#include "platform/system/bounds.hpp"
#include "platform/system/windows.hpp"

// Pictures straight from the display, as often as one asks. They come through memory that is shared with it.
namespace tarnivel {

// Four bytes a pixel, blue first, the last one without a meaning; no gaps between the rows.
struct DisplayPicture {
    int width = 0, height = 0;
    std::span<const std::uint8_t> pixels;
};

inline constexpr std::string_view nothing_shown = "the window shows nothing";

// For one thread at a time.
class PictureSource {
public:
    virtual ~PictureSource() = default;

    // What all of it shows now, or a part that must lie within it. The pixels hold until the next picture is taken.
    // Fails with `nothing_shown` while there is nothing to see, as of a minimised window or one that has gone.
    virtual Result<DisplayPicture> take(const std::optional<Bounds>& part = {}) = 0;

    virtual bool has_ended() const = 0;  // the last try found that there is no such window any more
};

// The content of a window as its program draws it, whole beneath other windows, and through changes of its size. While
// the source lives, the display copies each frame that the program draws: hold it only while pictures are taken.
Result<std::unique_ptr<PictureSource>> own_pictures_of(WindowId window);
bool has_own_pictures();  // whether this display can give them

// The same content as the screen has it. What lies over it is seen too, or black where no compositor runs.
Result<std::unique_ptr<PictureSource>> visible_pictures_of(WindowId window);
bool is_composited();  // a compositor keeps each window's content

Result<std::unique_ptr<PictureSource>> pictures_of_screen();

}
