#include "services/recording/files/recording_addresses.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::recording {

namespace {

// The path within the data folder's recordings, links followed.
std::optional<std::string> path_in(const fs::path& data_folder, const fs::path& path) {
    std::error_code no_root, no_file;
    const fs::path root = fs::canonical(data_folder / "data" / "raw", no_root);
    const fs::path file = fs::canonical(data_folder / path, no_file);  // an absolute path stays as it is
    if (no_root || no_file || !lies_within(file, root)) return {};
    return "data/raw/" + file.lexically_relative(root).generic_string();
}

}

std::optional<std::string> overlay_url_for_recording_path(std::string_view path) {
    const std::string_view wanted = trim(path);
    if (wanted.empty()) return {};
    std::size_t number = 0;
    for (const fs::path& folder : settings::app_data_dir_candidates()) {
        if (const auto found = path_in(folder, wanted)) {
            const std::string root = number ? fmt::format("recording-root/{}", number) : "recording";
            return fmt::format("http://tarn-overlay.localhost/{}/{}", root, percent_encode_url_path(*found));
        }
        ++number;
    }
    return missing<"recording: folders that the user chose", std::optional<std::string>>();
}

std::string percent_encode_url_path(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        const bool plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                           is_ascii_digit(static_cast<unsigned char>(c)) || std::string_view("-./:_~").contains(c);
        encoded += plain ? std::string(1, c) : fmt::format("%{:02X}", static_cast<unsigned char>(c));
    }
    return encoded;
}

bool is_safe_recording_relative_path(std::string_view path) {
    if (!path.starts_with("data/raw/") || path.find_first_of(std::string_view("\\:\0", 3)) != path.npos) return false;
    if (std::ranges::any_of(split(path, '/'), [](std::string_view part) { return one_of(part, {"", ".", ".."}); }))
        return false;
    return one_of(ascii_lower(fs::path(path).extension().string()),
                  {".mp4", ".png", ".jpg", ".webm", ".jpeg", ".webp"});
}

}
