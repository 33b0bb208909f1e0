#pragma once
#include "base/core/result.hpp"
#include "services/companion/game_catalog.hpp"

namespace tarnivel::companion {

// A catalogue that a page brings, from its record CompanionGameCatalogInput. Fails with a short code for the first
// thing that is wrong with it.
Result<SharedGameCatalog> build_game_catalog(const Json& input, std::uint64_t now_ms);

}
