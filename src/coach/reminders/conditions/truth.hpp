#pragma once
#include <cstdint>
#include <optional>

namespace tarnivel::coach {

// What can't be known is not the same as what isn't so: it neither fires a rule nor lets it fire again.
enum class Truth : std::uint8_t { no, yes, unknown };

inline Truth truth_of(std::optional<bool> value) { return !value ? Truth::unknown : *value ? Truth::yes : Truth::no; }

}
