#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {

std::string to_hex(std::string_view data);
Result<std::string> from_hex(std::string_view text);
bool is_hex(std::string_view text, std::size_t length);        // so many digits, in either case
bool is_lower_hex(std::string_view text, std::size_t length);  // as digests are written

enum class Base64 { standard, url_safe };
std::string to_base64(std::string_view data, Base64 alphabet = Base64::standard, bool padded = true);
// Strict: the alphabet's characters and correct padding alone (none where `padded` is false).
Result<std::string> from_base64(std::string_view text, Base64 alphabet = Base64::standard, bool padded = true);
// Lenient: either alphabet, padding or none, white space skipped.
Result<std::string> from_any_base64(std::string_view text);

// Each fails with "too_large" beyond the limit, and with "corrupt" on damaged or cut data.
std::string gzip(std::string_view data, int level = 6);
Result<std::string> gunzip(std::string_view data, std::size_t limit);
std::string deflate(std::string_view data, int level = 6);  // zlib's wrapping
Result<std::string> inflate(std::string_view data, std::size_t limit);
Result<std::string> inflate_raw(std::string_view data, std::size_t limit);
std::string zstd(std::string_view data, int level = 3);
Result<std::string> unzstd(std::string_view data, std::size_t limit);
std::string brotli(std::string_view data, int quality = 9);
Result<std::string> unbrotli(std::string_view data, std::size_t limit);

}
