#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"

namespace tarnivel::draft {

// The version of the game's own program, for when neither the game nor its client tells it. Read at most once in half a
// minute.
class GameProgramVersion {
public:
    std::optional<std::string> read(std::uint32_t process, std::string_view process_name, TimePoint now);
    void reset() { *this = {}; }

private:
    struct Program {
        std::uint32_t process = 0;
        std::filesystem::path path;
        std::uintmax_t size = 0;
        std::filesystem::file_time_type written;
        bool operator==(const Program&) const = default;
    };
    static std::optional<Program> look_at(std::uint32_t process);

    std::optional<Program> program_;
    std::optional<std::string> version_;
    TimePoint holds_until_{};
    std::uint32_t process_ = 0;
};

}
