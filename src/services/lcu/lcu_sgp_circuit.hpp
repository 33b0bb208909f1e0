#pragma once
#include <string_view>

// The match history services get a rest when they keep failing: after three failures in a row nobody asks them for a
// minute. All kinds of requests share this, and tell here how they went.
namespace tarnivel::lcu {

struct ClientLink;

bool sgp_circuit_open(const ClientLink& link);  // true: don't ask now
void record_sgp_failure(ClientLink& link, std::string_view scope, std::string_view error);
void reset_sgp_circuit(ClientLink& link);  // after an answer

// What a request that isn't sent fails with.
inline constexpr std::string_view sgp_circuit_open_error = "sgp_circuit_open";

}
