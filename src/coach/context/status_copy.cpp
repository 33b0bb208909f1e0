#include "coach/context/status_copy.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::optional<StatusCopy> lookup_status_copy(std::string_view, const StatusCopyContext&) {
    return missing<"coach: wording of statuses">();
}

std::string_view lookup_status_label(std::string_view, int) {
    return missing<"coach: wording of statuses", std::string_view>();
}

void fill_status_copy(const StatusCopy&, Json&) { missing<"coach: wording of statuses">(); }

void apply_status_copy(Json& bubble, std::string_view key, const StatusCopyContext& context) {
    if (auto copy = lookup_status_copy(key, context)) fill_status_copy(*copy, bubble);
}

Json compose_status_bubble_copy(Json, std::string_view, const StatusCopyContext&) {
    return missing<"coach: wording of statuses", Json>();
}

}
