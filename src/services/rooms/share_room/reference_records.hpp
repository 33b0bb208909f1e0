#pragma once
#include "base/core/json.hpp"

// Figures and where they come from, as friends see them. What is out of its range isn't shown.
namespace tarnivel::rooms {

Json lane_forecast_entry(const Json& lane);
Json data_context_record(const Json& context);

Json recent_game_entries(const Json& games);  // the ten last ones

}
