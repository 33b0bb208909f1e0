#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The wording of statuses: one table, whose rows are named by keys such as
// "role_status.recall.prepare.{role}.{lane}.v1".
namespace tarnivel::coach {

// What fills a row's placeholders; each may be empty.
struct StatusCopyContext {
    std::string_view role, lane, objective, action;
};

struct StatusCopy {
    std::string copy_id;
    std::string label;
    std::vector<std::string> options;
};

// None when the table has no such row.
std::optional<StatusCopy> lookup_status_copy(std::string_view key, const StatusCopyContext& context);
// The key of one of a row's variants; empty when there is none.
std::string_view lookup_status_label(std::string_view base_key, int variant);

void fill_status_copy(const StatusCopy& copy, Json& bubble);
// Leaves the bubble as it is when there is no such row.
void apply_status_copy(Json& bubble, std::string_view key, const StatusCopyContext& context);
// The bubble and the coach note of a whole status; null when there is no such row.
Json compose_status_bubble_copy(Json status, std::string_view key, const StatusCopyContext& context);

// Whether a text is one of those that aren't yet confirmed for display. Its status is kept, but not shown.
bool is_unconfirmed_copy(std::string_view copy_id);

}
