#include "platform/system/machine.hpp"
#include <unistd.h>
#include <ctime>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/process_files.hpp"
#include "platform/system/registry.hpp"

namespace tarnivel {

std::optional<std::string> machine_identifier() {
    const RegistryKey cryptography{RegistryRoot::local_machine, "SOFTWARE\\Microsoft\\Cryptography"};
    const char* const name = "MachineGuid";
    if (auto chosen = read_registry_text(cryptography, name); chosen && *chosen) return **chosen;
    // A value of a wrong type stands for a machine without an identifier.
    if (read_registry_text(cryptography, name, RegistryText::expandable).value_or(std::nullopt)) return {};
    if (read_registry_number(cryptography, name).value_or(std::nullopt)) return {};
    for (const char* file : {"/etc/machine-id", "/var/lib/dbus/machine-id"}) {
        const std::string content = read_file(file).value_or("");
        if (const auto identifier = trim(content); !identifier.empty()) return std::string(identifier);
    }
    return {};
}

std::string machine_start() { return std::string(trim(read_file("/proc/sys/kernel/random/boot_id").value_or(""))); }

std::uint64_t running_ms() {
    timespec time{};
    ::clock_gettime(CLOCK_BOOTTIME, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * 1000 + static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
}

std::uint64_t physical_memory_bytes() {
    const long pages = ::sysconf(_SC_PHYS_PAGES), size = ::sysconf(_SC_PAGESIZE);
    return pages > 0 && size > 0 ? static_cast<std::uint64_t>(pages) * static_cast<std::uint64_t>(size) : 0;
}

std::optional<std::uint64_t> available_memory_bytes() {
    constexpr std::string_view label = "MemAvailable:";
    const auto content = read_file("/proc/meminfo");
    const std::size_t line = content ? content->find(label) : std::string::npos;
    if (line == std::string::npos) return {};
    const auto fields = split_white_space(std::string_view(*content).substr(line + label.size(), 40));
    const auto kibibytes = fields.empty() ? std::nullopt : parse_u64(fields.front());
    return kibibytes ? std::optional(*kibibytes * 1024) : std::nullopt;
}

std::optional<std::string> system_locale() {
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const std::string value = env_or(name, "");
        if (value.empty()) continue;
        // "zh_CN.UTF-8@modifier"
        std::string locale = replace_all(value.substr(0, value.find_first_of(".@")), "_", "-");
        return one_of(locale, {"C", "POSIX"}) ? std::nullopt : std::optional(std::move(locale));
    }
    return {};
}

std::optional<int> user_nation() {
    if (ascii_upper(system_locale().value_or("")).ends_with("-CN")) return nation_china;
    return {};
}

}
