#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel::settings {
class Settings;
}

// Moments of reminders belong to one user on one League account. Nothing is kept of them until that user has agreed.
namespace tarnivel::recording {

struct Recorder;

std::optional<std::string> moments_owner_key(const settings::Settings& settings);  // of who is there now
std::string moments_owner_digest(std::string_view account, std::string_view user_scope);

struct MomentsConsent {
    bool enabled = false;
    std::uint64_t since = 0;  // Unix milliseconds

    bool covers_session(std::uint64_t started_at_ms) const { return enabled && since <= started_at_ms; }
    bool operator==(const MomentsConsent&) const = default;
};
MomentsConsent moments_consent_since(const settings::Settings& settings, std::string_view owner);

std::string moments_consent_setting(std::string_view owner);  // when he agreed, in Unix milliseconds; 0 once he doesn't
std::string moments_intro_setting(std::string_view owner);    // true once he was told of them

// Clips are made and stored only while this owner is there, and nothing is played, recorded or ending.
bool moment_export_allowed(const Recorder& recorder, std::string_view owner);

}
