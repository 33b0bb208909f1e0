/*
 * Reads environment variables as text or as switches; a word that is_switched_on doesn't know
 * counts as off.
 */
#include "base/core/env_flags.hpp"
#include <cstdlib>
#include "base/core/text.hpp"

namespace tarnivel {

std::optional<std::string> env(const char* name) {
    const char* value = std::getenv(name);
    if (value == nullptr) return {};
    return value;
}

std::string env_or(const char* name, std::string_view fallback) { return env(name).value_or(std::string(fallback)); }

bool is_switched_on(std::string_view value) {
    const std::string_view word = trim(value);
    for (std::string_view on : {"1", "on", "yes", "true"})
        if (ascii_equal(word, on)) return true;
    return false;
}

bool env_switch(const char* name) { return is_switched_on(env_or(name, "")); }
// Only an unset variable takes the fallback: one set to "maybe" is off.
bool env_switch_or_on(const char* name) { return is_switched_on(env_or(name, "on")); }

std::size_t most_upload_bytes() { return env_switch_or_on("TARNIVEL_LARGE_UPLOADS_ENABLED") ? 32u << 20 : 8u << 20; }

// The view points at the caller's own name, which must outlive it, as a string literal does.
std::optional<std::string_view> first_switched_on(std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (env_switch(name)) return name;
    return {};
}

}
