#pragma once
#include "base/game/live_match.hpp"
#include "support/parsed.hpp"

namespace tarnivel {

// The match that a document of the game tells, which a test has written itself
inline LiveMatch live_match(std::string_view document) {
    return read_live_match(std::make_shared<const Json>(parsed(document)));
}
LiveMatch live_match(const std::same_as<Json> auto& document) {
    return read_live_match(std::make_shared<const Json>(document));
}

}
