#pragma once
#include <string_view>
#include "services/settings/settings.hpp"

// The language of the program's own texts: exactly "zh-CN", the default, or "en-US".
namespace tarnivel::settings {

std::optional<std::string_view> normalize_client_locale(std::string_view text);
std::string_view client_locale_from_settings(const Settings& settings);

// Whoever hasn't chosen a language has his system's, where that is set: Chinese, or else English.
void adopt_system_locale(Settings& settings);

// What pages are told: the locale, and whether the user has chosen one.
Json client_locale_payload(const Settings& settings);

// The locale that a document was made for: the one that it names, or the default when it names none. Nothing when it
// names an unknown one, or two.
std::optional<std::string_view> requested_locale(const Json& payload);
bool requested_locale_matches(const Json& payload, std::string_view locale);

}
