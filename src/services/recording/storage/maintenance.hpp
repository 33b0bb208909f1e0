#pragma once
#include <string_view>
#include "base/core/json.hpp"

// Keeps recordings within the room that they may take.
namespace tarnivel::recording {

Json automatic_maintenance_options();  // as the user's preferences say

// Deletes what is old and what is too much, but nothing of the named recording. May take seconds.
Json run_storage_maintenance(const Json& options, std::string_view spared_session);

}
