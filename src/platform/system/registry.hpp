#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

// Small values that belong to the user or the machine rather than to one version of this program, under the key names
// of the Windows registry. Here they lie in a file: $TARNIVEL_REGISTRY, else "tarnivel-registry.json" in the roaming
// folder. Letter case of keys and names doesn't matter. An empty name is the key's default value.
namespace tarnivel {

enum class RegistryRoot { current_user, local_machine };
enum class RegistryText { plain, expandable };  // two types: a reader of plain texts doesn't see the other

struct RegistryKey {
    RegistryRoot root;
    std::string_view path;  // "Software\Microsoft\Windows\CurrentVersion\Run"
};

// Nothing when there is no such value or it has another type; an error when the store can't be read.
Result<std::optional<std::string>> read_registry_text(RegistryKey key, std::string_view name,
                                                      RegistryText type = RegistryText::plain);
Result<std::optional<std::uint32_t>> read_registry_number(RegistryKey key, std::string_view name);

Result<> write_registry_text(RegistryKey key, std::string_view name, std::string_view value,
                             RegistryText type = RegistryText::plain);
Result<> write_registry_number(RegistryKey key, std::string_view name, std::uint32_t value);
Result<> delete_registry_value(RegistryKey key, std::string_view name);  // fine when there was none

}
