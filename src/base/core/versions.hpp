#pragma once
#include <compare>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

// A semantic version. Numbers may have any length; leading zeros are refused.
struct SemanticVersion {
    std::string major, minor, patch;
    std::vector<std::string> pre_release;
    std::string build;

    static std::optional<SemanticVersion> parse(std::string_view text);
    std::string text() const;

    // By precedence; where that is equal, the build metadata decides, so that the order is total.
    std::strong_ordering operator<=>(const SemanticVersion& other) const;
    bool operator==(const SemanticVersion& other) const = default;
    std::strong_ordering compare_precedence(const SemanticVersion& other) const;  // build metadata left out
};

// The same with an error: the context, then "not a version: ..."
Result<SemanticVersion> parse_version(std::string_view context, std::string_view text);

}
