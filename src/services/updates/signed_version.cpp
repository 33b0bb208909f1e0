#include "services/updates/signed_version.hpp"
#include <algorithm>
#include <string>
#include "base/core/text.hpp"

namespace tarnivel::updates {

namespace {

// "1.2.3", also out of "1.2.3.0" and "1.2.3-beta.20270110.1"; empty where the text begins with something else.
std::string_view release_at(std::string_view text) {
    std::size_t end = 0;
    for (int part = 0; part < 3; ++part) {
        if (part > 0 && (end >= text.size() || text[end++] != '.')) return {};
        const std::size_t begin = end;
        while (end < text.size() && is_ascii_digit(text[end])) ++end;
        if (end == begin) return {};
    }
    return text.substr(0, end);
}

// "Tarnivel_1.2.3-beta.20270110.1_x64-setup.exe" names the whole version, "-x64" and "-setup" are no part of one.
std::string_view version_in(std::string_view text) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_ascii_digit(text[at]) || (at > 0 && (is_ascii_digit(text[at - 1]) || text[at - 1] == '.'))) continue;
        const std::string_view release = release_at(text.substr(at));
        if (release.empty()) continue;
        constexpr std::string_view beta = "-beta";
        std::size_t end = at + release.size();
        if (text.substr(end).starts_with(beta)) {
            end += beta.size();
            while (end + 1 < text.size() && text[end] == '.' && is_ascii_digit(text[end + 1]))
                end = std::min(text.find_first_not_of("0123456789", end + 1), text.size());
        }
        return text.substr(at, end - at);
    }
    return {};
}

// Windows programs describe themselves in UTF-16: the key, its end, and the value at the next multiple of four bytes.
std::string described_version(std::string_view installer) {
    constexpr std::string_view name = "ProductVersion";
    std::string key;
    for (const char letter : name) key.append({letter, '\0'});
    const std::size_t found = installer.find(key);
    if (found == installer.npos) return {};
    std::size_t at = found + key.size();
    while (at + 1 < installer.size() && installer[at] == '\0') at += 2;
    std::string version;
    for (; at + 1 < installer.size() && installer[at] != '\0' && installer[at + 1] == '\0'; at += 2)
        version += installer[at];
    return version;
}

Result<> differs(std::string_view named, std::string_view offered) {
    return fail(fmt::format("signature is that of version {}, not of {}", named, offered));
}

}

Result<> check_signed_version(std::string_view installer, std::string_view trusted_comment, std::string_view offered) {
    if (const auto named = version_in(trusted_comment); !named.empty() && named != offered)
        return differs(named, offered);
    // Its numbers alone: Windows has no place for a beta's.
    const std::string described = described_version(installer);
    if (const auto named = release_at(described); !named.empty() && named != release_at(offered))
        return differs(named, offered);
    return {};
}

}
