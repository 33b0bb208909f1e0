#pragma once
#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

struct NotBuilt {
    operator Error() const { return Error("not_available"); }
};

}

// The honest nothing: as a Result always the error "not_available", as an optional no value.
template <>
class std::unexpected<tarnivel::NotBuilt> {
public:
    tarnivel::NotBuilt error() const { return {}; }
    template <class T>
    operator std::optional<T>() const {
        return std::nullopt;
    }
};

namespace tarnivel {

// Everything in this program that is declared but not built yet, in the order of its names.
std::vector<std::string_view> missing_functions();

namespace detail {
template <std::size_t N>
struct MissingName {
    char text[N];
    constexpr MissingName(const char (&name)[N]) {
        for (std::size_t i = 0; i < N; ++i) text[i] = name[i];
    }
};
bool register_missing(std::string_view name);
template <MissingName name>
struct MissingPlace {
    static inline const bool registered = register_missing(name.text);
};
}

// The body of a function that hasn't been built: return missing<"area: what">(). A function that returns a plain
// value names its type as well: return missing<"area: what", Json>(). One without a result has it as a statement.
template <detail::MissingName name, class T = std::unexpected<NotBuilt>>
T missing() {
    static_cast<void>(detail::MissingPlace<name>::registered);
    return T{};
}

}
