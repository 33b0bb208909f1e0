#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <variant>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// Which onboarding tips the user has seen, shared by all builds of the program. A reset begins a new generation, so
// that a mark which was on its way meanwhile does no harm.
namespace tarnivel::settings {

struct ReadTips {
    std::optional<std::vector<std::string>> legacy_keys;  // from before this store; taken over until the first reset
};
struct MarkTip {
    std::string key;  // "draft.panel.v2"
    std::int64_t generation = 0;
};
struct ResetTips {};
using OnboardingRequest = std::variant<ReadTips, MarkTip, ResetTips>;

struct OnboardingState {
    std::int64_t generation = 0;
    std::vector<std::string> keys;  // sorted

    void write(JsonWriter& writer) const;  // as one object
};

Result<OnboardingRequest> parse_onboarding_request(const Json& payload);  // "onboarding_invalid_request"
Result<std::filesystem::path> onboarding_store_path();

// Blocks. Fails with "onboarding_invalid_request" or "onboarding_storage_unavailable".
Result<OnboardingState> onboarding_store_request(const std::filesystem::path& database,
                                                 const OnboardingRequest& request);

}
