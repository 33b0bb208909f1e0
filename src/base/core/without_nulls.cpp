/*
 * Removes an object's null members in two passes, copying their keys first so that nothing is
 * erased during the iteration.
 */
#include "base/core/without_nulls.hpp"
#include <string>
#include <utility>
#include <vector>

namespace tarnivel {

Json without_nulls(Json object) {
    std::vector<std::string> nulls;
    for (const Json::Member& member : std::as_const(object).members())
        if (member.value.is_null()) nulls.push_back(member.key);
    for (const std::string& key : nulls) object.erase(key);
    return object;
}

}
