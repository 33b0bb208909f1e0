#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Readers for the JSON files in which earlier releases kept matches. The files themselves are never changed.
namespace tarnivel::match_store {

Result<Json> read_json_document(const std::filesystem::path& path);  // with or without a byte-order mark

std::vector<std::filesystem::path> list_json_files(const std::filesystem::path& folder);
// With all folders below, each once, also where links lead in a circle.
std::vector<std::filesystem::path> list_json_files_recursive(const std::filesystem::path& folder);

// "riot:" before a bare puuid; the fallback for an empty text.
std::string normalize_account_key(std::string_view text, std::string_view fallback);

// A cached match or timeline with what the file says of it. Its id stands in the file, in the document or in the name.
struct CachedDocument {
    std::int64_t game_id = 0;
    std::string account_key;  // empty when the file names none
    std::string source;
    Json document;  // an object, or null when there is none
};
CachedDocument cached_document(Json file, const std::filesystem::path& path);

}
