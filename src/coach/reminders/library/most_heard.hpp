#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

struct HeardReminder {
    std::string text;  // its name, else what it says; placeholders as they stand there
    std::uint64_t times = 0;
};

// The one that rang most in this match, as long as the session remembers it; none when nothing rang
std::optional<HeardReminder> most_heard_reminder(const bridge::ServiceContext& context, std::string_view game_id);

}
