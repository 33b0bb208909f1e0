#include "services/settings/client_locale.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/machine.hpp"
#include "services/settings/stand_in.hpp"

namespace tarnivel::settings {

namespace {
constexpr std::string_view chinese = "zh-CN";
constexpr std::string_view english = "en-US";

std::optional<std::string_view> stored_locale(const Settings& settings) {
    const auto value = settings.read_setting_value("clientLocale");
    const auto text = value->as_text();
    return text ? normalize_client_locale(*text) : std::nullopt;
}
}

std::optional<std::string_view> normalize_client_locale(std::string_view text) {
    if (text == chinese) return chinese;
    if (text == english) return english;
    return {};
}

std::string_view client_locale_from_settings(const Settings& settings) {
    return stored_locale(settings).value_or(chinese);
}

void adopt_system_locale(Settings& settings) {
    const auto system = stored_locale(settings) ? std::nullopt : system_locale();
    if (!system) return;
    const std::string_view locale = ascii_lower(*system).starts_with("zh") ? chinese : english;
    // It is nobody's choice: where these settings only stand in for his own, it doesn't take the place of the one
    // there.
    const auto adopt = [&](SettingsDocument& document) -> Result<> {
        document.set("clientLocale", locale);
        take_as_given(document, "clientLocale");
        return {};
    };
    if (const auto stored = settings.change_settings(adopt, Settings::Unwritten::kept); !stored)
        log::warn({"tarnivel_app_lib"}, "the system's language couldn't be stored", {{"error", stored.error().text()}});
}

Json client_locale_payload(const Settings& settings) {
    const auto stored = stored_locale(settings);
    return Json::object({{"locale", stored.value_or(chinese)}, {"configured", stored.has_value()}});
}

std::optional<std::string_view> requested_locale(const Json& payload) {
    std::optional<std::string_view> found;
    for (const char* pointer : {"/locale", "/data/locale", "/data/data/locale", "/data/data/data/locale"}) {
        const Json& value = payload.at_pointer(pointer);
        if (value.is_null()) continue;
        const auto locale = normalize_client_locale(value.as_text().value_or(""));
        if (!locale || (found && *found != *locale)) return {};
        found = locale;
    }
    return found.value_or(chinese);
}

bool requested_locale_matches(const Json& payload, std::string_view locale) {
    const auto requested = requested_locale(payload);
    return requested && *requested == locale;
}

}
