/*
 * Copies settings, but replaces each value under a reminder key with counts. A Summary walks such
 * a value to any depth, so it needs no knowledge of how reminders are nested.
 */
#include "services/diagnostics/reminder_summary.hpp"
#include <algorithm>
#include <map>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/settings/stand_in.hpp"

namespace tarnivel::diagnostics {

namespace {

// In older versions' documents a kind may be any text.
bool is_kind(std::string_view text) {
    constexpr std::size_t longest = 40;
    return !text.empty() && text.size() <= longest &&
           std::ranges::all_of(text, [](char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '_'; });
}

class Summary {
public:
    // An object counts as a reminder if its "conditions" is an array, even an empty one. With
    // conditions of the kinds "gold" and "my words" it adds one reminder, one "gold" and one
    // "other", so free text never becomes a key of the result.
    void add(const Json& value) {
        for (const Json& item : value.items()) add(item);
        const auto conditions = value["conditions"].items();
        if (value["conditions"].is_array()) ++reminders_;
        for (const Json& condition : conditions) {
            const std::string_view kind = text_of(condition["kind"]);
            ++conditions_[std::string(is_kind(kind) ? kind : "other")];
        }
        for (const auto& [key, member] : value.members()) add(member);
    }
    Json record() const {
        Json kinds = Json::object();
        for (const auto& [kind, count] : conditions_) kinds.set(kind, count);
        return Json::object({{"reminders", reminders_}, {"conditions", std::move(kinds)}});
    }

private:
    std::uint64_t reminders_ = 0;
    std::map<std::string, std::uint64_t> conditions_;
};

bool holds_reminders(std::string_view key) { return key.starts_with("coach") && key.contains("Reminder"); }

}

Json with_reminders_summed_up(const Json& settings) {
    Json::Members members;
    for (const auto& [key, value] : settings.members()) {
        if (!holds_reminders(key)) {
            // This one member holds settings in turn, so its reminders have to be summed up as
            // well.
            members.push_back({key, key == settings::stand_in_began ? with_reminders_summed_up(value) : value});
            continue;
        }
        Summary summary;
        summary.add(value);
        members.push_back({key, summary.record()});
    }
    return Json::object_from(std::move(members));
}

}
