#pragma once
#include <optional>
#include "services/bridge/service_context.hpp"
#include "services/recording/documents/live_client_sample.hpp"

namespace tarnivel::recording {

// What shaped the coach at this moment beside the game's own data: "recording_replay_context_v1"
Json build_replay_context_record(const bridge::ServiceContext& context, std::optional<std::int64_t> game_id,
                                 const SampleEvidence& evidence);

// Archives stay on the disk for long and are shared: whatever may be a secret or a chat is left out.
Json sanitize_archive_value(const Json& value);

Json reduce_cached_runtime(const Json& evidence);  // to what is known of the enemy jungler; null when it is no object

}
