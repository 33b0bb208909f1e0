#pragma once
#include <cmath>
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

// Between plain values and those of documents that don't keep to one kind
namespace tarnivel {

// A number, or a text that holds one
inline std::optional<double> json_f64_or_text(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_f64(trim(*text)) : value.as_f64();
}

// An integer, also as a float without a fraction
inline std::optional<std::int64_t> json_whole(const Json& value) {
    if (const auto whole = value.as_i64()) return whole;
    const auto number = value.as_f64();
    return number && *number == std::trunc(*number) ? std::optional(rounded_i64(*number)) : std::nullopt;
}

// For records that have a null where there is no text
inline Json text_or_null(std::string_view text) { return text.empty() ? Json() : Json(text); }

}
