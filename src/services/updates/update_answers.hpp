#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "services/updates/offered_update.hpp"

// What pages are told about the program's own updates: a `status`, which is also the payload of the event
// "update-status", or an answer that holds one.
namespace tarnivel::updates {

Json update_status(std::string_view type, std::string_view message, const UpdaterConfig& config);
Json idle_status(const std::optional<UpdaterConfig>& config);

Json unavailable_answer();
Json failed_answer(std::string_view code, std::string_view detail, const UpdaterConfig& config);
Json not_available_answer(const UpdaterConfig& config);
Json available_answer(const OfferedUpdate& update, const UpdaterConfig& config);

// Of an installer that waits for a restart
Json staged_status(const Json& record);

}
