/*
 * Reads and updates the reminder preferences. An update is checked as a whole first, then stored
 * in a single change, and finally announced both to the reminder rules and to all windows. A
 * change of density also moves the execution epoch forward, before the new value is stored. A lock
 * in the update command keeps these steps together, so two updates cannot mix.
 */
#include "commands/settings/reminder_preferences.hpp"
#include <algorithm>
#include <mutex>
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "services/bridge/bridge.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::commands {

namespace {

// The members that take a boolean; reminderDensity and disabledSystemReminders have their own
// checks.
constexpr std::string_view switches[] = {"reminderLightEnabled", "laneRecallLightEnabled", "reminderMultiEnabled"};
constexpr std::string_view densities[] = {"quiet", "standard", "detailed"};

// The reminders in their canonical order; nothing when the list names an unknown one, or one twice.
std::optional<Json> read_system_reminders(const Json& list) {
    const auto given = list.items();
    if (!list.is_array()) return {};
    Json::Items known;
    // Going through the known ids gives the canonical order, and an id counts only if it was given
    // exactly once. With known ids a, b, c, the list b, a becomes a, b.
    for (const std::string_view id : settings::system_reminder_ids())
        if (std::ranges::count(given, Json(id)) == 1) known.emplace_back(id);
    // Unknown or repeated ids make the sizes differ: a, x keeps one of two, and a, a keeps none of
    // two. An empty list passes and disables nothing.
    if (known.size() != given.size()) return {};
    return known;
}

std::optional<Json> read_preference(const Json::Member& given) {
    const auto& [key, value] = given;
    if (key == "disabledSystemReminders") return read_system_reminders(value);
    // A density that is not text is looked up as an empty string and refused. For a switch the
    // test is whether the value is a boolean at all, so false fits too. Any other key fails.
    const bool fits = key == "reminderDensity"
                          ? std::ranges::find(densities, value.as_text().value_or("")) != std::end(densities)
                          : std::ranges::find(switches, key) != std::end(switches) && value.as_bool();
    return fits ? std::optional(value) : std::nullopt;
}

Result<Json> update_reminder_preferences(const bridge::ServiceContext& context, const Json& payload) {
    if (!payload.is_object()) return fail("invalid_reminder_preferences");
    std::vector<std::pair<std::string, Json>> changes;
    // The whole payload is checked before anything is touched, so one bad member leaves the
    // settings as they were.
    for (const Json::Member& given : payload.members()) {
        auto value = read_preference(given);
        if (!value) return fail("invalid_reminder_preferences");
        changes.emplace_back(given.key, std::move(*value));
    }

    settings::Settings& settings = context.settings;
    const Json* density = payload.find("reminderDensity");
    // Sending the density already in force does not advance the epoch. If advancing fails, nothing
    // is stored.
    if (density && *density != settings::read_reminder_preferences(settings)["reminderDensity"])
        TRY(coach::advance_reminder_execution_epoch(context));
    if (!changes.empty())
        TRY(settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
            // All members go into one change. The values are moved out, so this function can do
            // its work only once.
            for (auto& [key, value] : changes) document.set(key, std::move(value));
            return {};
        }));

    // Read again after the change, so the answer holds all preferences and not only those that
    // were sent. An empty payload also gets here and is announced without a write.
    Json preferences = settings::read_reminder_preferences(settings);
    coach::publish_reminder_rules_changed(context);
    bridge::emit_to_all(context.application, "reminder-preferences-updated", preferences);
    return preferences;
}

}

void add_reminder_preference_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("settings_get_reminder_preferences", [context](CommandCall&) -> Result<Json> {
        return settings::read_reminder_preferences(context.settings);
    });
    // One change after the other, each with its new rules.
    const auto updating = std::make_shared<std::mutex>();
    registry.add("settings_update_reminder_preferences", [context, updating](CommandCall& call) {
        // Held until the events are out, so windows hear of updates in the order they were stored.
        // The mutex is shared through a pointer because a handler may be copied and a mutex may
        // not.
        const std::lock_guard one(*updating);
        return update_reminder_preferences(context, call["payload"]);
    });
}

}
