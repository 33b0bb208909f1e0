#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"
#include "platform/capture/frame.hpp"

namespace tarnivel::test {

// A picture with a text in it, such as a name above a head. Colours are 0xRRGGBB.
struct DrawnText {
    std::string text;
    int width = 160, height = 24;
    int x = 6, y = 2;  // the text's corner
    double size = 15;  // of its letters, in pixels
    std::uint32_t colour = 0xF0F0F0, background = 0x301818;
};
BgrFrame draw_text(const DrawnText& text);

// The name above this hero's head, as the sidecar sends it
Json drawn_nameplate(std::string_view hero, const std::string& name);

// Puts a picture into another one, which must have room for it.
void put_picture(BgrFrame& onto, const BgrFrame& picture, int x, int y);

}
