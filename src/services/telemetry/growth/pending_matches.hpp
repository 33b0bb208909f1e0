#pragma once
#include <vector>
#include "services/settings/settings.hpp"

// Matches that the service hasn't been told of completely. They are kept for a day, also when the program ends.
namespace tarnivel::telemetry {

std::vector<Json> growth_pending_entries(const settings::Settings& settings, std::string_view scope_key,
                                         std::uint64_t now_s);
// In the place of an older one of this match. Null removes it.
void store_growth_pending_entry(settings::Settings& settings, std::string_view scope_key, std::int64_t game_id,
                                Json entry, std::uint64_t now_s);

}
