#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// Keeps recordings within the room that they may take.
namespace tarnivel::recording {

std::uint64_t recording_storage_quota_bytes();

Json automatic_maintenance_options();  // as the user's preferences say

// Deletes what is old and what is too much, but nothing of the named recording. May take seconds. The options are
// {retentionDays, maxBytes, dryRun, includeTelemetry}; with `dryRun` it only says what it would do.
Json run_storage_maintenance(const Json& options, std::string_view spared_session);

}
