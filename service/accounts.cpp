#include "service/accounts.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::service {

namespace {

constexpr std::size_t longest_name = 64, token_bytes = 32;

bool is_name(std::string_view text) {
    const auto is_control = [](char32_t c) { return c < 0x20 || c == 0x7f; };
    return !text.empty() && is_utf8(text) && count_characters(text) <= longest_name &&
           std::ranges::none_of(characters(text), is_control);
}

}

Result<Accounts::Admission> Accounts::sign_in(std::string_view name) {
    name = trim(name);
    if (!is_name(name)) return fail("invalid_identifier");
    const std::string key = to_lower(name);  // as the program tells its players apart

    std::lock_guard lock(mutex_);
    Json accounts = TRY(read());
    Admission admission{std::string(accounts[key]["name"].as_text().value_or(name)),
                        to_base64(random_bytes(token_bytes), Base64::url_safe, false)};
    accounts.set(key, Json::object({{"name", admission.name}, {"tokenSha256", sha256_hex(admission.token)}}));
    TRY(replace_json(file_, accounts, {.only_owner = true}));
    return admission;
}

std::optional<std::string> Accounts::name_of(std::string_view token) const {
    std::lock_guard lock(mutex_);
    const Json accounts = read().value_or(Json()), digest = sha256_hex(token);
    for (const auto& [key, record] : accounts.members())
        if (record["tokenSha256"] == digest) return std::string(record["name"].as_text().value_or(key));
    return {};
}

// Read each time: it is small, and another copy of this service may have written it. A damaged one holds nothing that
// signing in again doesn't bring back.
Result<Json> Accounts::read() const {
    const auto content = read_file(file_);
    if (!content && content.error().cause() != "not_found") return std::unexpected(content.error());
    return parse_json(content.value_or("")).value_or(Json::object());
}

}
