/*
 * Finds the first card whose vendor and device numbers can be read from the system's device files,
 * and makes a hash that tells its driver from another. A file that can't be read counts as empty
 * text, so the search goes on past gaps in the numbering, and the less important numbers become 0.
 */
#include "platform/recorder/linux/graphics_card.hpp"
#include <sys/utsname.h>
#include <charconv>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::recorder {

namespace {

std::string line_of(const fs::path& file) { return std::string(trim(read_file(file, 4096).value_or(""))); }

std::optional<std::uint32_t> number_of(const fs::path& file) {
    const std::string text = line_of(file);  // "0x10de"
    std::uint32_t number = 0;
    if (!text.starts_with("0x")) return {};
    // The prefix is skipped because from_chars doesn't take one: "10de" gives 4318. Text without
    // digits or beyond 32 bits gives nothing.
    const auto [end, error] = std::from_chars(text.data() + 2, text.data() + text.size(), number, 16);
    return error == std::errc() ? std::optional(number) : std::nullopt;
}

// Half of a driver belongs to the kernel, and the other half is a library that programs load.
std::uint64_t driver_version(const fs::path& device) {
    utsname kernel{};
    ::uname(&kernel);
    std::string version = std::string(kernel.release) + " " + line_of(device / "driver" / "module" / "version");
    // Replacing a library's file changes the time of its folder. A folder that doesn't exist adds
    // nothing.
    for (const char* folder : {"/usr/lib/x86_64-linux-gnu/dri", "/usr/lib64/dri", "/usr/lib/dri"}) {
        std::error_code none;
        const auto replaced = fs::last_write_time(folder, none);
        if (!none) version += fmt::format(" {}", replaced.time_since_epoch().count());
    }
    return siphash_1_3(version);
}

}

std::optional<GraphicsCard> find_graphics_card(const fs::path& cards) {
    for (int number = 0; number < 8; ++number) {
        const fs::path device = cards / fmt::format("card{}", number) / "device";
        const auto vendor = number_of(device / "vendor"), model = number_of(device / "device");
        if (!vendor || !model) continue;
        // The two share one number: board 0x1234 and maker 0x5678 give 0x12345678.
        const std::uint32_t maker = number_of(device / "subsystem_vendor").value_or(0),
                            board = number_of(device / "subsystem_device").value_or(0);
        return GraphicsCard{{*vendor, *model, board << 16 | maker, number_of(device / "revision").value_or(0)},
                            driver_version(device)};
    }
    return {};
}

}
