#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::settings {

// One top-level value as it was when it was read. Nothing is copied, and later changes don't touch it. Keep it in a
// variable while you look into it; from a temporary one you get copies, because what it holds may end with it:
//   const auto config = settings.read_setting_value("activeVisualConfig");
//   if (config["smoothModeEnabled"].as_bool().value_or(false)) ...
class SettingValue {
public:
    SettingValue() = default;
    explicit SettingValue(std::shared_ptr<const Json> value) : value_(std::move(value)) {}

    explicit operator bool() const { return value_ != nullptr; }  // the key is there, if only as null

    const Json& operator*() const& { return get(); }  // null when the key is absent
    const Json* operator->() const& { return &get(); }
    const Json& operator[](std::string_view key) const& { return get()[key]; }

    Json operator*() const&& { return get(); }
    const Json* operator->() const&& = delete;
    Json operator[](std::string_view key) const&& { return get()[key]; }

private:
    static inline const Json null;
    const Json& get() const { return value_ ? *value_ : null; }
    std::shared_ptr<const Json> value_;
};

// All settings: top-level keys and their values. Copies share the values, so that a copy costs little however large
// some of them are.
class SettingsDocument {
public:
    SettingsDocument() = default;
    explicit SettingsDocument(Json document);  // anything but an object counts as an empty one

    SettingValue read(std::string_view key) const;
    const Json& operator[](std::string_view key) const&;  // null when the key is absent
    Json operator[](std::string_view key) const&& { return static_cast<const SettingsDocument&>(*this)[key]; }
    bool contains(std::string_view key) const { return members_.contains(key); }

    void set(std::string_view key, Json value);
    void erase(std::string_view key);

    Json to_json() const;
    std::string to_pretty_text() const;

    // True when no key was set or erased since one was copied from the other.
    bool same_values(const SettingsDocument& other) const { return members_ == other.members_; }

private:
    std::map<std::string, std::shared_ptr<const Json>, std::less<>> members_;
};

}
