#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// Which package the companion wears; without one, its own figure. The file only names the package: what can't be worn
// any more is found when it is read.
namespace tarnivel::pets {

namespace fs = std::filesystem;

fs::path selection_path(const fs::path& root);

Result<Json> get_active_pet_package(const fs::path& root);
std::optional<std::string> read_active_pet_segment(const fs::path& root);

// Without a segment it wears its own figure again. Answers with "success" false what can't be worn.
Result<Json> write_active_pet_selection(std::string_view segment, const fs::path& root, std::uint64_t now_ms);

// When it is this package. Says whether there was a selection to clear.
Result<bool> clear_selection_of(std::string_view segment, const fs::path& root);

}
