#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::commands {

struct ArgumentEntry {
    std::string key;
    std::string type;  // "text", "u64", "list of i64", "enum DraftPanel", "record SurfaceReport", ...
    bool optional = false;
};
std::vector<ArgumentEntry> read_argument_entries(const Json& list);  // [["key", "type"], ["other", "type?"], ...]

// The value as the type has it, or what is wrong with it. Records that stand in resources/commands/records.json are
// read to their last member: pages may also write them as a list of their members' values, and what nobody knows is
// left out. Others need only be objects.
Result<Json> read_argument(Json value, std::string_view type);

}
