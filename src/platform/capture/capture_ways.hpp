#pragma once
#include "platform/capture/region.hpp"

namespace tarnivel {

// The ways to a picture of a window's region, by the names that attempts are reported under.
namespace ways {
inline constexpr std::string_view own_picture = "wgc_window";  // the window's own picture
inline constexpr std::string_view visible_picture = "bitblt_client_dc", part_of_screen = "bitblt_screen_dc";
inline constexpr std::string_view print_window = "print_window";
}

class CaptureWays {
public:
    virtual ~CaptureWays() = default;
    virtual bool has_own_pictures() = 0;  // whether own_picture is worth an attempt

    // The region lies within the window's content. What is known about the picture goes into the report.
    virtual Captured<BgrFrame> capture(std::string_view way, const CaptureTarget& target, const ClientRegion& region,
                                       CaptureReport& report) = 0;
};

}
