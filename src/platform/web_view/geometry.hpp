#pragma once
#include <string>

namespace tarnivel {

// Logical pixels don't depend on the monitor's scale; physical ones are the device's own. Windows are described in
// logical pixels and report where they are in physical ones.
struct LogicalPosition {
    double x = 0, y = 0;
    bool operator==(const LogicalPosition&) const = default;
};
struct LogicalSize {
    double width = 0, height = 0;
    bool operator==(const LogicalSize&) const = default;
};
struct PhysicalPosition {
    int x = 0, y = 0;
    bool operator==(const PhysicalPosition&) const = default;
};
struct PhysicalSize {
    int width = 0, height = 0;
    bool operator==(const PhysicalSize&) const = default;
};

// A part of a page, in the page's own pixels
struct PageArea {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const PageArea&) const = default;
};

}
