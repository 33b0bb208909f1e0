#include "app/file_notices.hpp"
#include <cstdio>
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "platform/system/file_trouble.hpp"
#include "platform/system/message_box.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/settings_load.hpp"

namespace tarnivel::app {

namespace {

constexpr log::Target target{"tarnivel_app_lib::file_notices"};
constexpr std::string_view told_key = "toldFileTrouble";

std::string text_for(std::string_view locale, std::string_view key, const FileTrouble& trouble) {
    return native_text(locale, key, fmt::arg("file", trouble.file.string()), fmt::arg("remedy", trouble.remedy));
}

void show(const bridge::ServiceContext& context, std::string_view locale, std::string text) {
    show_dialog(context.application,
                MessageDialog{.kind = MessageDialog::Kind::warning,
                              .title = "Tarnivel",
                              .text = std::move(text),
                              .buttons = {std::string(native_text(locale, "files.seen"))}},
                [](std::optional<std::size_t>) {});
}

// Fails only where the next start will tell it again.
void remember(settings::Settings& settings, std::string_view key, const Json& value) {
    static_cast<void>(settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        if (document[key] == value) return {};
        if (value.is_null())
            document.erase(key);
        else
            document.set(key, value);
        return {};
    }));
}

}

bool can_use_data_folder(const std::filesystem::path& folder) {
    const auto trouble = find_folder_trouble(folder);
    if (!trouble) return true;
    // In both languages: the settings that hold the player's choice lie in that folder.
    const std::string text =
        text_for("en-US", "files.no_start", *trouble) + "\n\n" + text_for("zh-CN", "files.no_start", *trouble);
    std::fprintf(stderr, "%s\n", text.c_str());
    static_cast<void>(
        show_message_box(Scope(), {.kind = MessageBox::Kind::error, .caption = "Tarnivel", .text = text}));
    return false;
}

void tell_of_file_trouble(const bridge::ServiceContext& context) {
    context.tasks.start("file trouble", [context](Scope&) {
        settings::Settings& settings = context.settings;
        const std::string_view locale = settings::client_locale_from_settings(settings);
        if (const auto lost = settings.read_setting_value(settings::lost_settings)) {
            show(context, locale,
                 text_for(locale, "files.settings_lost", {std::string(lost->as_text().value_or("")), {}}));
            remember(settings, settings::lost_settings, Json());
        }
        const auto data = app_data_dir();
        const auto trouble = data ? find_file_trouble(*data) : std::nullopt;
        const Json told = trouble ? Json(trouble->file.string()) : Json();
        if (*settings.read_setting_value(told_key) == told) return;
        if (trouble) {
            log::warn(target, "a file of the player's can't be used", {{"file", trouble->file.string()}});
            show(context, locale, text_for(locale, "files.unusable", *trouble));
        }
        remember(settings, told_key, told);
    });
}

}
