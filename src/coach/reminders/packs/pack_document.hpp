#pragma once
#include <string_view>
#include "base/core/json.hpp"

// A reminder pack is one document: its name, for whom it is, and its rules without anything that belongs to a player's
// own library.
namespace tarnivel::coach {

inline constexpr std::size_t longest_pack_name = 40;  // characters; a plan's own may be longer

// Checks the whole document and gives it back with its rules in their normal form. What passes loads and runs here.
// Fails with a code, after "pack_rule_3:" when it belongs to the third rule.
Result<Json> check_pack_document(const Json& document);

Json export_pack_entry(const Json& rule);     // a stored rule in the form that packs have
Json export_pack_entries(const Json& rules);  // without those that hold for one match only

bool is_creator_pack_id(std::string_view id);

}
