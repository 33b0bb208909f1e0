#include "services/settings/referral.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/machine.hpp"

namespace tarnivel::settings {

namespace fs = std::filesystem;

namespace {

// Never to be changed: the digests of all releases must compare equal.
constexpr std::string_view proof_prefix = "tarnivel-referral-device-v1:";

constexpr std::size_t max_file_size = 64 * 1024;

bool is_ascii_letter_or_digit(char c) { return is_ascii_digit(c) || is_ascii_letter(c); }

bool is_referral_code(std::string_view text) {
    return text.size() >= 2 && text.size() <= 32 && is_ascii_letter_or_digit(text.front()) &&
           std::ranges::all_of(text, [](char c) { return is_ascii_letter_or_digit(c) || c == '-' || c == '_'; });
}

}

ReferralDeviceProof referral_device_proof(const Json& current_summoner) {
    ReferralDeviceProof proof;
    const std::string_view puuid = trim(current_summoner["puuid"].as_text().value_or(""));
    if (puuid.find_first_not_of("0-") != puuid.npos) proof.puuid = puuid;
    const std::string machine = to_lower(trim(machine_identifier().value_or("")));
    if (!machine.empty()) proof.machine_guid_hash = sha256_hex(std::string(proof_prefix) + machine);
    return proof;
}

Json ReferralDeviceProof::to_json() const {
    return Json::object({{"puuid", puuid}, {"machine_guid_hash", machine_guid_hash}});
}

Result<fs::path> install_ref_path() {
    return TRY(executable_path())
    .replace_filename("install_ref.txt");
}

std::string read_install_ref(const fs::path& file) {
    const std::string content = read_file(file, max_file_size).value_or("");
    if (!is_utf8(content)) return {};
    std::string_view line = std::string_view(content).substr(0, content.find('\n'));
    if (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    line = trim(line);
    return is_referral_code(line) ? ascii_lower(line) : std::string();
}

void consume_install_ref(const fs::path& file) {
    std::error_code ignored;
    fs::remove(file, ignored);
}

}
