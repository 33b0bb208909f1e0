#pragma once
#include <string>
#include <string_view>
#include <utility>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

// The first of the members that is there at all, even over a null
inline Json member_or(const Json& record, Keys keys, Json otherwise = {}) {
    const Json* found = first_member(record, keys);
    return found ? *found : std::move(otherwise);
}

// Records of tasks have up to a hundred members, most of them under two names: they are put in order once, at the end.
class TwinRecord {
public:
    void set(std::string_view key, Json value) { members_.push_back({std::string(key), std::move(value)}); }
    void set(std::string_view camel, std::string_view snake, Json value) {
        set(camel, value);
        set(snake, std::move(value));
    }
    Json json() { return Json::object_from(std::move(members_)); }

private:
    Json::Members members_;
};

}
