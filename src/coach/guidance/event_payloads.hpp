#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json_fields.hpp"

// What records of the coach's decisions take from the documents that it works with. Those come from several producers,
// are large, and hold what must not lie in a recording: who somebody is, secrets, pictures and places on the disk.
namespace tarnivel::coach {

// The first of the places that there is, even with a null: a member's name, or a pointer when it has a "/".
const Json& json_first_present(const Json& document, Keys places);
std::string_view json_first_present_string(const Json& document, Keys places);  // trimmed; empty for other kinds

// Null when there is none
const Json& recorded_bubble_of(const Json& document);
const Json& recorded_authority_of(const Json& document);
const Json& authority_frame_id_of(const Json& document);

std::string event_role(const Json& document, std::string_view otherwise);  // such as "JUNGLE"
Json event_status_block(const Json& document);

// At most so many levels and items, and long texts cut.
Json sanitize_payload_value(const Json& value, int depth, std::size_t most_items);

// Names of members, each also in snake_case
class PayloadKeys {
public:
    PayloadKeys(Keys camel);
    std::span<const std::string> all() const { return keys_; }

private:
    std::vector<std::string> keys_;
};
Json project_payload_keys(const Json& source, const PayloadKeys& keys, int depth);  // null when it has none of them

}
