#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

// Between plain values and those of documents that don't keep to one kind
namespace tarnivel {

// A number, or a text that holds one
inline std::optional<double> json_f64_or_text(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_f64(trim(*text)) : value.as_f64();
}

// For records that have a null where there is no text
inline Json text_or_null(std::string_view text) { return text.empty() ? Json() : Json(text); }

}
