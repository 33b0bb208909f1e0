#pragma once
#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace tarnivel::recorder {

// The first graphics card of this machine, and what tells its driver from a later one
struct GraphicsCard {
    std::array<std::uint32_t, 4> pci{};  // vendor, device, subsystem, revision
    std::uint64_t driver = 0;
    std::string name() const { return fmt::format("{:04x}:{:04x}", pci[0], pci[1]); }
};
std::optional<GraphicsCard> find_graphics_card(const std::filesystem::path& cards = "/sys/class/drm");

}
