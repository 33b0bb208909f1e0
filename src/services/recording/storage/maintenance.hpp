#pragma once
#include <cstdint>
#include <mutex>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

// Keeps recordings within the room that they may take.
namespace tarnivel::recording {

std::uint64_t recording_storage_quota_bytes();

// Held by whoever changes recordings that have ended: clean-up, and who finishes interrupted ones. From before it looks
// which there are until the last is done, which may take long.
std::mutex& ended_recordings_lock();

Json automatic_maintenance_options();  // as the user's preferences say

// Deletes what is old and what is too much, but nothing of the named recording. May take seconds. The options are
// {retentionDays, maxBytes, dryRun, includeTelemetry}; with `dryRun` it only says what it would do. Once the scope is
// stopping, no further recording is touched.
Json run_storage_maintenance(const Json& options, std::string_view spared_session, const Scope& scope = Scope());

}
