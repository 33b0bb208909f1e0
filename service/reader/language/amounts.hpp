#pragma once
#include <optional>
#include <span>
#include "service/reader/language/spelling.hpp"

namespace tarnivel::reader {

// A number at the beginning of these pieces: "1.3k", "一千三", "twenty five", "half a"
struct Amount {
    double value = 0;
    std::size_t pieces = 0;
};
std::optional<Amount> read_amount(std::span<const Piece> pieces);

}
