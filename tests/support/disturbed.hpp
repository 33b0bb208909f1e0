/*
 * Spoils one place of a JSON document, found by a random walk from the top, to test readers of
 * foreign data.
 */
#pragma once
#include <random>
#include "base/core/json.hpp"

namespace tarnivel {

// Puts something else somewhere into a document, as if it came from a stranger.
inline void disturb(Json& value, std::minstd_rand& chance) {
    const Json strange[] = {{}, -1, 0, 1e300, "", "top", true, Json::array(), Json::array({1, 2, 3}), Json::object()};
    const auto size = std::as_const(value).size();
    // What has nothing inside is always replaced, which ends the walk; anything else in one of
    // four cases.
    if (size == 0 || chance() % 4 == 0) {
        value = strange[chance() % std::size(strange)];
    } else if (value.is_array()) {
        disturb(value.item(chance() % size), chance);
    } else {
        auto member = std::as_const(value).members().begin();
        for (auto steps = chance() % size; steps > 0; --steps) ++member;
        const std::string key((*member).key);
        disturb(value.member(key), chance);
    }
}

}
