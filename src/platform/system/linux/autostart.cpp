#include "platform/system/autostart.hpp"
#include <glib.h>
#include <memory>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"

// One file for each program, as all desktops read them.
namespace tarnivel {

namespace {

struct Free {
    void operator()(GKeyFile* entry) const { g_key_file_free(entry); }
    void operator()(char* text) const { g_free(text); }
    void operator()(char** texts) const { g_strfreev(texts); }
};
using Entry = std::unique_ptr<GKeyFile, Free>;
using Text = std::unique_ptr<char, Free>;

constexpr const char* group = G_KEY_FILE_DESKTOP_GROUP;

fs::path entry_path(std::string_view identifier) {
    return config_folder() / "autostart" / fmt::format("{}.desktop", identifier);
}

// Some desktops look for the program before they make "%%" a percent sign again, and find none. As an argument of
// another program it does no harm.
constexpr std::string_view detour = "nice -n 0";

std::string quoted(const std::string& word) {
    std::string text = "\"";
    for (const char c : word) {
        if (std::string_view("\"`$\\").contains(c)) text += '\\';
        text += c;
        if (c == '%') text += c;
    }
    return text + '"';
}

std::string command_text(const std::vector<fs::path>& command) {
    std::string text(command.front().string().contains('%') ? detour : "");
    for (const fs::path& word : command) text += (text.empty() ? "" : " ") + quoted(word);
    return text;
}

std::optional<fs::path> program_of(const char* command) {
    int count = 0;
    char** words = nullptr;
    if (!command) return {};
    if (!g_shell_parse_argv(command, &count, &words, nullptr)) return {};
    const std::unique_ptr<char*, Free> owned(words);
    const fs::path last = replace_all(words[count - 1], "%%", "%");
    if (!last.is_absolute()) return {};
    return last;
}

}

Result<std::optional<fs::path>> autostart_program(std::string_view identifier) {
    const auto content = read_file(entry_path(identifier));
    if (!content && content.error().cause() == "not_found") return std::nullopt;
    const std::string text = TRY(content);

    const Entry entry(g_key_file_new());
    if (!g_key_file_load_from_data(entry.get(), text.data(), text.size(), G_KEY_FILE_NONE, nullptr))
        return std::nullopt;
    if (g_key_file_get_boolean(entry.get(), group, G_KEY_FILE_DESKTOP_KEY_HIDDEN, nullptr)) return std::nullopt;
    const Text command(g_key_file_get_string(entry.get(), group, G_KEY_FILE_DESKTOP_KEY_EXEC, nullptr));
    return program_of(command.get());
}

Result<> add_autostart(std::string_view identifier, const std::string& title, const std::vector<fs::path>& command) {
    const Entry entry(g_key_file_new());
    g_key_file_set_string(entry.get(), group, G_KEY_FILE_DESKTOP_KEY_TYPE, G_KEY_FILE_DESKTOP_TYPE_APPLICATION);
    g_key_file_set_string(entry.get(), group, G_KEY_FILE_DESKTOP_KEY_NAME, title.c_str());
    g_key_file_set_string(entry.get(), group, G_KEY_FILE_DESKTOP_KEY_EXEC, command_text(command).c_str());
    std::size_t size = 0;
    const Text text(g_key_file_to_data(entry.get(), &size, nullptr));
    return replace_file(entry_path(identifier), {text.get(), size});
}

Result<> remove_autostart(std::string_view identifier) {
    std::error_code failed;
    fs::remove(entry_path(identifier), failed);
    if (failed) return fail(failed.message());
    return {};
}

}
