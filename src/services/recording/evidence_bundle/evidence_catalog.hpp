#pragma once
#include "base/core/json.hpp"

namespace tarnivel::recording {

// The samples that a bundle holds, 320 at most: first what its episodes refer to, in turn, then some of each kind.
Json::Items bound_evidence_catalog(Json::Items samples, const Json::Items& episodes);

}
