/*
 * Holds the top-level settings as a sorted map of shared, immutable values. Changing a key swaps
 * the pointer in this one map, so copies and values read earlier keep what they had.
 */
#include "services/settings/settings_document.hpp"

namespace tarnivel::settings {

SettingsDocument::SettingsDocument(Json document) {
    if (!document.is_object()) return;
    for (const Json::Member& member : document.members())
        members_.emplace_hint(members_.end(), member.key, std::make_shared<const Json>(member.value));
}

SettingValue SettingsDocument::read(std::string_view key) const {
    const auto found = members_.find(key);
    return found == members_.end() ? SettingValue() : SettingValue(found->second);
}

const Json& SettingsDocument::operator[](std::string_view key) const& {
    // Static, because the reference that is returned must outlive the call.
    static const Json null;
    const auto found = members_.find(key);
    return found == members_.end() ? null : *found->second;
}

void SettingsDocument::set(std::string_view key, Json value) {
    members_.insert_or_assign(std::string(key), std::make_shared<const Json>(std::move(value)));
}

void SettingsDocument::erase(std::string_view key) {
    if (const auto found = members_.find(key); found != members_.end()) members_.erase(found);
}

Json SettingsDocument::to_json() const {
    Json::Members members;
    members.reserve(members_.size());
    for (const auto& [key, value] : members_) members.push_back({key, *value});
    return Json::object_from(std::move(members));
}

// Writes the shared values straight out, without the copy that `to_json` makes. Keys come out
// sorted.
std::string SettingsDocument::to_pretty_text() const {
    JsonWriter writer(JsonWriter::Style::pretty);
    writer.object();
    for (const auto& [key, value] : members_) writer.member(key, *value);
    return writer.end().text();
}

}
