#pragma once
#include <memory>
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// Reads this user's settings, brings older ones up to date and takes over those of an earlier installation. Never
// fails: when the file can't be read in three attempts, the run goes on with their copy and leaves the file alone. The
// next one that can read it takes over what was changed meanwhile.
std::unique_ptr<Settings> load_settings(const Scope& scope = Scope());

// Where the bytes of a damaged file are kept for which there was no copy, until the player has been told.
inline constexpr std::string_view lost_settings = "lostSettings";

Result<fs::path> settings_path();

}
