#pragma once
#include <cstddef>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel {

std::optional<std::string> env(const char* name);  // nothing when unset
std::string env_or(const char* name, std::string_view fallback);

// "1", "on", "yes" or "true", trimmed and without regard to ASCII case.
bool is_switched_on(std::string_view value);
bool env_switch(const char* name);
bool env_switch_or_on(const char* name);  // also on when it isn't set at all

// What the service takes in one piece: 32 MiB, or 8 where TARNIVEL_LARGE_UPLOADS_ENABLED is switched off.
std::size_t most_upload_bytes();

// The first of the variables that is switched on.
std::optional<std::string_view> first_switched_on(std::initializer_list<const char*> names);

}
