#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/file_streams.hpp"
#include "base/core/json.hpp"

namespace tarnivel::telemetry {

inline constexpr std::string_view cancelled_package = "game_telemetry_cancelled";

// Whether a package may go on being made; asked for every line.
using MayGoOn = std::function<bool()>;

// The lines of one file of a recording, one after the other. Whoever has written them: a file with a line that is too
// long or has no end is refused, and so is one with too many.
class RecordLines {
public:
    static Result<RecordLines> open(const std::filesystem::path& folder, std::string_view name, MayGoOn may_go_on);

    struct Row {
        Json record;               // an object
        std::uint64_t offset = 0;  // where its line begins in the file
    };
    Result<std::optional<Row>> next();  // nothing at the end

private:
    RecordLines(FileReader file, MayGoOn may_go_on) : file_(std::move(file)), may_go_on_(std::move(may_go_on)) {}
    Result<std::optional<std::string_view>> next_line();  // with its end
    Result<bool> read_more();

    FileReader file_;
    MayGoOn may_go_on_;
    std::string buffer_;
    std::size_t begin_ = 0, searched_ = 0;  // in the buffer: the next line, and up to where it has no end
    std::uint64_t offset_ = 0;
    int count_ = 0;
};

}
