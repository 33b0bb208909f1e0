#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/json.hpp"
#include "coach/context/status_copy_table.hpp"

// The wording of statuses: one table, whose rows are named by keys such as
// "role_status.recall.prepare.{role}.{lane}.v1". They are looked up with their braces.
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

const StatusCopyRow* find_status_copy_entry(std::string_view key);  // null when the table has no such row
// The situation and the options in one text, as they stand in the table; both empty when there is no such row.
std::pair<std::string_view, std::string> status_copy_texts(std::string_view key);
// The key of one of a row's variants; empty when there is none.
std::string_view lookup_status_label(std::string_view base_key, int variant);

std::string render_status_copy_text(std::string_view text, const StatusCopyContext& context);
// None when the table has no such row.
std::optional<StatusCopy> lookup_status_copy(std::string_view key, const StatusCopyContext& context);
// The situation and the options in one text, filled in; both empty when there is no such row.
std::pair<std::string, std::string> status_copy_title_items(std::string_view key, const StatusCopyContext& context);

void fill_status_copy(const StatusCopy& copy, Json& bubble);
// Leaves the bubble as it is when there is no such row.
void apply_status_copy(Json& bubble, std::string_view key, const StatusCopyContext& context);
// The bubble and the coach note of a whole status; null when there is no such row.
Json compose_status_bubble_copy(Json status, std::string_view key, const StatusCopyContext& context);

// Whether a filled-in key is one of those that say what must be looked at first. Such a status is kept, but not shown.
bool is_unconfirmed_copy(std::string_view copy_id);

}
