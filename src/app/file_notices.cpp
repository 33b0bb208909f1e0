/*
 * Tells the player about trouble with his files at two points of the start. The folder check runs
 * before settings or log exist and so relies on stderr and a plain message box; the notice of lost
 * settings comes later, as a task, with a dialog in the player's language.
 */
#include "app/file_notices.hpp"
#include <cstdio>
#include "base/core/native_texts.hpp"
#include "platform/system/file_trouble.hpp"
#include "platform/system/message_box.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/settings_load.hpp"

namespace tarnivel::app {

// Returns true without a word if no trouble is found. Otherwise the answer is false whatever
// becomes of the message box, and run() then ends with exit code 1.
bool can_use_data_folder(const std::filesystem::path& folder) {
    const auto trouble = find_folder_trouble(folder);
    if (!trouble) return true;
    // In both languages: the settings that hold the player's choice lie in that folder.
    const auto text_for = [&](std::string_view locale) {
        return native_text(locale, "files.no_start", fmt::arg("file", trouble->folder.string()),
                           fmt::arg("remedy", trouble->remedy));
    };
    const std::string text = text_for("en-US") + "\n\n" + text_for("zh-CN");
    std::fprintf(stderr, "%s\n", text.c_str());
    static_cast<void>(
        show_message_box(Scope(), {.kind = MessageBox::Kind::error, .caption = "Tarnivel", .text = text}));
    return false;
}

void tell_of_lost_settings(const bridge::ServiceContext& context) {
    context.tasks.start("lost settings", [context](Scope&) {
        settings::Settings& settings = context.settings;
        // The entry is both the reason for the notice and the memory of it: without it the task
        // ends here, and erasing it below makes the notice appear once.
        const auto lost = settings.read_setting_value(settings::lost_settings);
        if (!lost) return;
        const std::string_view locale = settings::client_locale_from_settings(settings);
        // A view into the text held by lost, which therefore has to stay alive until the message
        // is formatted. An entry that isn't text gives an empty name, and the notice still
        // appears.
        const std::string_view file = lost->as_text().value_or("");
        show_dialog(context.application,
                    MessageDialog{.kind = MessageDialog::Kind::warning,
                                  .title = "Tarnivel",
                                  .text = native_text(locale, "files.settings_lost", fmt::arg("file", file)),
                                  .buttons = {std::string(native_text(locale, "files.seen"))}},
                    [](std::optional<std::size_t>) {});
        // Should this run write nothing more, the next start tells it again.
        const auto forget = [](settings::SettingsDocument& document) -> Result<> {
            document.erase(settings::lost_settings);
            return {};
        };
        static_cast<void>(settings.change_settings(forget, settings::Settings::Unwritten::kept));
    });
}

}
