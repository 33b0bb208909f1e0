#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

bool json_is_present(const Json& value) {
    switch (value.kind()) {
        case Json::Kind::null:
            return false;
        case Json::Kind::text:
            return !trim(*value.as_text()).empty();
        case Json::Kind::array:
        case Json::Kind::object:
            return !value.empty();
        default:
            return true;
    }
}

const Json* first_object_field(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* found = value.find(key); found && found->is_object() && !found->empty()) return found;
    return nullptr;
}

const Json* first_member(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* found = value.find(key)) return found;
    return nullptr;
}

std::optional<std::int64_t> json_i64_or_text(const Json& value) {
    if (auto text = value.as_text()) return parse_i64(trim(*text));
    return value.as_i64();
}

std::string lenient_text(const Json& value) {
    if (auto text = value.as_text()) return std::string(trim(*text));
    return value.is_number() || value.as_bool() ? value.to_text() : std::string();
}

}
