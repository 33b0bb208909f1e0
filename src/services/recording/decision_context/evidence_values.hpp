#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Values of evidence in one form, whoever wrote them, and without what tells who somebody is
namespace tarnivel::recording {

std::string_view team_label(std::string_view text);  // "ORDER", "CHAOS", "ALLY", "ENEMY" or "UNKNOWN"
std::string semantic_token(std::string_view text);   // lower-case letters, digits and "_"; else "unknown"
std::optional<std::int64_t> rounded_integer(const Json& value);
std::uint64_t rounded_count(const Json& value);  // 0 for what is none

Json sanitize_evidence_json(const Json& value, int depth, std::size_t most_items);

// Players by their names as identity_text() gives them; a name of two players stands for none
using ActorRefs = std::map<std::string, std::string, std::less<>>;
Json actor_ref(const ActorRefs& actors, const Json& name);  // or null

}
