#include "commands/settings/launch_on_startup.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/registry.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;

constexpr RegistryKey run_key{RegistryRoot::current_user, R"(Software\Microsoft\Windows\CurrentVersion\Run)"};
constexpr std::size_t longest_path = 258;  // in the units of UTF-16; with the quotes it must fit a command line

template <class T>
Result<T> or_code(std::string_view code, Result<T> result) {
    if (!result) return fail(fmt::format("{}:{}", code, result.error().text()));
    return result;
}

Result<std::optional<std::string>> read_text(RegistryKey key, std::string_view name) {
    return or_code("login_startup_read_failed", read_registry_text(key, name));
}

std::string_view strip_wrapping_quotes(std::string_view text) {
    text = trim(text);
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"') return text.substr(1, text.size() - 2);
    return text;
}

bool same_executable_file(const fs::path& a, const fs::path& b) {
    if (!a.is_absolute() || !b.is_absolute()) return false;
    std::error_code missing_a, missing_b;
    const fs::path real_a = fs::canonical(a, missing_a), real_b = fs::canonical(b, missing_b);
    return !missing_a && !missing_b && ascii_equal(real_a.string(), real_b.string());
}

Result<bool> is_installed(std::string_view product, const fs::path& executable) {
    if (product.empty() || product.find_first_of(std::string_view("\\\0", 2)) != product.npos) return false;
    const std::string uninstall = fmt::format(R"(Software\Microsoft\Windows\CurrentVersion\Uninstall\{})", product);
    for (const RegistryRoot root : {RegistryRoot::current_user, RegistryRoot::local_machine}) {
        const auto location = TRY(read_text({root, uninstall}, "InstallLocation"));
        const auto binary = location ? TRY(read_text({root, uninstall}, "MainBinaryName")) : std::nullopt;
        if (!binary || binary->empty() || fs::path(*binary).filename() != *binary) continue;
        if (same_executable_file(fs::path(strip_wrapping_quotes(*location)) / *binary, executable)) return true;
    }
    return false;
}

Result<bool> run_entry_matches(std::string_view product, const fs::path& executable) {
    const auto entry = TRY(read_text(run_key, product));
    return entry && same_executable_file(strip_wrapping_quotes(*entry), executable);
}

std::size_t utf16_length(std::string_view text) {
    std::size_t length = 0;
    for (const char32_t character : characters(text)) length += character > 0xFFFF ? 2 : 1;
    return length;
}

Result<> write_run_entry(std::string_view product, const fs::path& executable) {
    const std::string path = executable.string();
    if (!executable.is_absolute() || path.find('"') != path.npos) return fail("login_startup_invalid_executable");
    if (utf16_length(path) > longest_path) return fail("login_startup_path_too_long");
    return or_code("login_startup_write_failed", write_registry_text(run_key, product, fmt::format("\"{}\"", path)));
}

Result<fs::path> own_executable() {
    auto path = executable_path();
    if (!path) return fail("login_startup_executable_unavailable");
    return *std::move(path);
}

}

Result<std::optional<bool>> launches_on_startup(std::string_view product, const fs::path& executable) {
    if (!TRY(is_installed(product, executable))) return std::nullopt;
    return TRY(run_entry_matches(product, executable));
}

Result<bool> set_launch_on_startup(std::string_view product, const fs::path& executable, bool enabled) {
    if (!TRY(is_installed(product, executable))) return fail("login_startup_unavailable");
    if (enabled)
        TRY(write_run_entry(product, executable));
    else
        TRY(or_code("login_startup_write_failed", delete_registry_value(run_key, product)));
    if (TRY(run_entry_matches(product, executable)) != enabled) return fail("login_startup_save_unconfirmed");
    return enabled;
}

void add_launch_on_startup_commands(CommandRegistry& registry) {
    registry.add("settings_get_launch_on_startup", [](CommandCall& call) -> Result<Json> {
        return TRY(launches_on_startup(call.application.options().name, TRY(own_executable())));
    });
    registry.add("settings_set_launch_on_startup", [](CommandCall& call) -> Result<Json> {
        return TRY(
            set_launch_on_startup(call.application.options().name, TRY(own_executable()), *call["enabled"].as_bool()));
    });
}

}
