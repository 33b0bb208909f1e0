#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The training challenges' profile of each user and account. The caller names the user under whom it read the profile:
// whoever signs in meanwhile keeps his own.
namespace tarnivel::match_store {

Result<std::optional<Json>> load_training_challenge_profile_row(std::string_view user_scope_key,
                                                                std::string_view account_key);

// What is to be stored in place of it, or none to leave it as it is
using ProfileUpdate = std::function<Result<std::optional<Json>>(const std::optional<Json>& stored)>;

// Reads it and stores the next one before anybody else can change it.
Result<> update_training_challenge_profile(std::string_view user_scope_key, std::string_view account_key,
                                           const ProfileUpdate& next);

// Gives a profile from before there were users to the first one who asks. False when there is no account, or when it
// was given away already.
Result<bool> claim_legacy_training_profile(std::string_view user_scope_key, std::string_view account_key,
                                           const Json& profile);

}
