#include "platform/system/registry.hpp"
#include <fcntl.h>
#include <sys/file.h>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/journal.hpp"

// The store: {"HKEY_CURRENT_USER\\software\\...": {"name": {"type": "REG_SZ", "value": "..."}}}, keys and names in
// lower case.
namespace tarnivel {

namespace {

constexpr const char* number_type = "REG_DWORD";

const char* name_of(RegistryText type) { return type == RegistryText::plain ? "REG_SZ" : "REG_EXPAND_SZ"; }

Result<fs::path> store_path() {
    if (auto path = env("TARNIVEL_REGISTRY"); path && !path->empty()) return fs::path(*path);
    return TRY(roaming_folder())
    / "tarnivel-registry.json";
}

std::string full_path(RegistryKey key) {
    const char* root = key.root == RegistryRoot::current_user ? "HKEY_CURRENT_USER\\" : "HKEY_LOCAL_MACHINE\\";
    return root + to_lower(key.path);
}

Result<Json> read_store(const fs::path& path) {
    auto store = read_json(path);
    if (!store && store.error().cause() == "not_found") return Json();
    return in("reading registry values", std::move(store));
}

Result<Json> read_value(RegistryKey key, std::string_view name, std::string_view type) {
    const Json store = TRY(read_store(TRY(store_path())));
    const Json& value = store[full_path(key)][to_lower(name)];
    return value["type"].as_text() == type ? value["value"] : Json();
}

// Several programs write here, so the whole change happens under a lock of its own file.
Result<> change_store(const std::function<void(Json& store)>& change) {
    const fs::path path = TRY(store_path());
    std::error_code error;
    fs::create_directories(path.parent_path(), error);
    const OpenFile lock(::open((path.string() + ".lock").c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0600));
    if (lock.descriptor() < 0 || ::flock(lock.descriptor(), LOCK_EX) != 0)
        return in("locking registry values", Result<>(file_failure()));

    Json store = TRY(read_store(path));
    change(store);
    return in("writing registry values", replace_json(path, store, {.only_owner = true}));
}

Result<> write_value(RegistryKey key, std::string_view name, const char* type, Json value) {
    journal::write("registry_write",
                   Json::object({{"key", full_path(key)}, {"name", name}, {"type", type}, {"value", value}}));
    return change_store([&](Json& store) {
        Json& stored = store.member(full_path(key)).member(to_lower(name));
        stored.set("type", type);
        stored.set("value", std::move(value));
    });
}

}

Result<std::optional<std::string>> read_registry_text(RegistryKey key, std::string_view name, RegistryText type) {
    const Json value = TRY(read_value(key, name, name_of(type)));
    if (auto text = value.as_text()) return std::string(*text);
    return std::nullopt;
}

Result<std::optional<std::uint32_t>> read_registry_number(RegistryKey key, std::string_view name) {
    const auto value = TRY(read_value(key, name, number_type))
    .as_u64();
    if (!value || *value > UINT32_MAX) return std::nullopt;
    return static_cast<std::uint32_t>(*value);
}

Result<> write_registry_text(RegistryKey key, std::string_view name, std::string_view value, RegistryText type) {
    return write_value(key, name, name_of(type), value);
}

Result<> write_registry_number(RegistryKey key, std::string_view name, std::uint32_t value) {
    return write_value(key, name, number_type, value);
}

Result<> delete_registry_value(RegistryKey key, std::string_view name) {
    journal::write("registry_delete", Json::object({{"key", full_path(key)}, {"name", name}}));
    return change_store([&](Json& store) { store.member(full_path(key)).erase(to_lower(name)); });
}

}
