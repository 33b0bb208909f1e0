#pragma once
#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Everybody's names in one match. A text leaves this machine only when none of them is in it, in whatever letters.
class PlayerNames {
public:
    void add(const Json& player);  // as the game, or the official record, tells him

    // The text, if a review may have it: without a name, a place on this machine or a credential
    std::optional<std::string_view> safe_text(const Json& value, std::size_t most_characters) const;

private:
    std::set<std::string, std::less<>> known_;  // as they are written
    std::set<std::string, std::less<>> lower_;
};

}
