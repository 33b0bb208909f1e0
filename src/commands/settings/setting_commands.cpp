/*
 * Registers the commands with which pages read and change settings, and the messages with which
 * other programs may change some of them. Most commands come from two small builders: one wraps a
 * read function, the other runs a save and sends its result to all windows. A failed save returns
 * before the event, so windows hear only of stored values. Messages go through the same save
 * functions as the commands, but their data is first cut down to known members.
 */
#include "commands/settings/setting_commands.hpp"
#include "base/core/text.hpp"
#include "commands/settings/message_patches.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/input/input_hook.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/draft/draft_panel_placement.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::commands {

namespace {

using settings::Settings;

// Shared by the commands and the message, so both refuse a payload that is no object in the same
// way.
Result<Json> save_auto_config(Settings& settings, Json payload) {
    return settings::update_auto_trigger_config(settings, TRY(settings::payload_object(std::move(payload))));
}

Result<Json> save_beta_coach_features(Settings& settings, const Json& payload) {
    const auto migrations = settings.read_setting_value("betaCoachFeaturesMigrations");
    // How the payload is normalized depends on whether the status lights were already migrated, so
    // that record is read first. What gets stored and announced is the normalized form, not what
    // the page sent.
    Json features = settings::normalize_beta_coach_features(payload, settings::status_lights_migrated(*migrations));
    TRY(settings.store_setting_value("betaCoachFeatures", features));
    return features;
}

// There is one mode; the pages and overlays still want to be told.
Result<Json> save_coach_mode(const bridge::ServiceContext& context) {
    // Reading takes no settings, so whatever the page sent has no influence. The value is stored
    // before anyone is told, and a failed write ends the command silently for the other windows.
    const Json config = settings::read_coach_mode_config();
    TRY(context.settings.store_setting_value("coachMode", config));
    bridge::emit_to_all(context.application, "coach-mode-update", config);
    overlays::emit_overlay_runtime_snapshot(context, "coach_mode_update");
    return Json::object({{"config", config}, {"success", true}});
}

Json set_style_preference(const bridge::ServiceContext& context, std::string_view text) {
    std::string_view style = trim(text);
    if (style.empty()) style = "balanced";
    const std::string known = to_lower(style);
    // Only three values can be stored, while the event and the answer carry the trimmed text as it
    // was given. " Lane " is stored as "lane" and announced as "Lane"; an unknown "xyz" is stored
    // as "balanced" and announced as "xyz"; empty text is "balanced" in both. The lock ends with
    // this statement, before the event goes out.
    context.bridge.area<bridge::DraftChoices>().lock()->style_preference =
        known == "lane" || known == "team" ? known : "balanced";
    bridge::emit_to_all(context.application, "set-style-preference", style);
    return Json::object({{"style", style}, {"success", true}});
}

// Taking a draft panel out of the main overlay, or putting it back, moves windows too.
Result<Json> set_toggle(const bridge::ServiceContext& context, const WebWindow& window, std::string_view id,
                        bool enabled) {
    const auto own = overlays::draft_panel_from_label(window.label());
    const auto panel = settings::standalone_draft_panel(id);
    // A window that is itself a draft panel may switch only that panel. An id that names no panel
    // leaves the second value empty, which differs too and is refused.
    if (own && own != panel) return fail("draft_panel_toggle_only");
    // From the panel's own window or the main overlay, the windows are rearranged by the overlay
    // code, whose result is the answer. The same id sent from another window, such as a settings
    // page, is handled as a plain toggle below.
    if (panel && (own || window.label() == "overlay-main"))
        return overlays::place_draft_team_panel(context, window, *panel, enabled);

    Json toggles = TRY(settings::set_overlay_toggle(context.settings, id, enabled));
    bridge::emit_to_all(context.application, "overlay-toggles-updated", toggles);
    return toggles;
}

// A change that all windows hear of when it worked.
CommandBody saves(const bridge::ServiceContext& context, const char* event, std::function<Result<Json>(Json)> save) {
    // The event name is kept as a bare pointer, so it has to outlive the handler, as string
    // literals do.
    return [context, event, save = std::move(save)](CommandCall& call) -> Result<Json> {
        // take moves the payload out of the call, which spares a copy; the payload must not be
        // read from the call afterwards.
        Json saved = TRY(save(call.take("payload")));
        bridge::emit_to_all(context.application, event, saved);
        return saved;
    };
}

input::ShortcutLearning& shortcut_learning(const bridge::ServiceContext& context) {
    // Looked up at each call, so the input hook need not exist yet when the commands are
    // registered.
    return context.application.managed().get<input::InputHook>().learning();
}

CommandBody reads(const Settings& settings, Json (*read)(const Settings&)) {
    // Keeps a reference, not a copy, so each call sees the current settings. The settings object
    // therefore has to outlive the registry.
    return [&settings, read](CommandCall&) -> Result<Json> { return read(settings); };
}

}

// The handlers outlive this call. They copy the context but refer to the settings, visuals and
// shortcuts objects themselves, which must live as long as the registry; parts itself is no longer
// needed after the return.
void add_setting_commands(CommandRegistry& registry, const SettingParts& parts) {
    const bridge::ServiceContext context = parts.context;
    Settings& settings = context.settings;
    settings::VisualSettings& visuals = parts.visuals;
    settings::ShortcutSettings& shortcuts = parts.shortcuts;

    const auto save_visuals = [&visuals](Json patch) { return visuals.apply_settings_update(std::move(patch)); };
    registry.add("settings_get_visuals", reads(settings, settings::resolve_visual_config));
    // Saving this way returns the result to the caller alone. settings_update_visuals below makes
    // the same change and also tells all windows.
    registry.add("settings_save_visuals",
                 [save_visuals](CommandCall& call) { return save_visuals(call.take("payload")); });
    registry.add("settings_update_visuals", saves(context, "update-visuals", save_visuals));

    const auto save_shortcuts = [&shortcuts](Json patch) { return shortcuts.save_shortcut_settings(std::move(patch)); };
    registry.add("settings_get_shortcuts", reads(settings, settings::read_shortcut_settings));
    registry.add("settings_describe_shortcuts", reads(settings, settings::describe_shortcuts));
    // Two names for one behaviour: both save and announce, unlike the pair for visuals above.
    for (const char* name : {"settings_save_shortcuts", "settings_update_shortcuts"})
        registry.add(name, saves(context, "shortcuts-updated", save_shortcuts));
    // Answers from a proposed set of shortcuts and sends no event to the windows.
    registry.add("settings_inspect_shortcut_conflicts", [&shortcuts](CommandCall& call) {
        return shortcuts.inspect_shortcut_conflicts(call.take("payload"));
    });

    registry.add("settings_shortcut_learning_start", [context](CommandCall& call) {
        return shortcut_learning(context).start_shortcut_learning(call["payload"]);
    });
    registry.add("settings_shortcut_learning_stop", [context](CommandCall& call) {
        return shortcut_learning(context).stop_shortcut_learning(call["payload"]);
    });

    // Read as the full configuration, while the two saving commands take a patch and announce what
    // the update returns.
    registry.add("settings_get_auto_config", reads(settings, settings::read_auto_trigger_config));
    for (const char* name : {"settings_save_auto_config", "settings_update_auto_config"})
        registry.add(name, saves(context, "auto-config-updated",
                                 [&settings](Json patch) { return save_auto_config(settings, std::move(patch)); }));

    registry.add("settings_get_beta_coach_features", reads(settings, settings::read_beta_coach_features));
    registry.add("settings_save_beta_coach_features",
                 saves(context, "beta-coach-features-updated",
                       [&settings](const Json& payload) { return save_beta_coach_features(settings, payload); }));

    registry.add("settings_get_coach_mode",
                 [](CommandCall&) -> Result<Json> { return settings::read_coach_mode_config(); });
    // The payload is not even looked at, since save_coach_mode takes its value from the program
    // itself.
    registry.add("settings_save_coach_mode", [context](CommandCall&) { return save_coach_mode(context); });
    registry.add("settings_set_style_preference", [context](CommandCall& call) -> Result<Json> {
        return set_style_preference(context, call.text("style"));
    });

    registry.add("overlay_get_toggles", reads(settings, settings::read_overlay_toggles));
    // The calling window is passed along because set_toggle decides by it what may be switched and
    // how.
    registry.add("overlay_set_toggle", [context](CommandCall& call) {
        return set_toggle(context, call.window, call.text("id"), *call["enabled"].as_bool());
    });
}

void add_setting_messages(bridge::InboundMessages& inbound, const SettingParts& parts) {
    using bridge::InboundMessage;
    using bridge::InboundPeer;
    const bridge::ServiceContext context = parts.context;

    inbound.add("UPDATE_VISUALS",
                [context, &visuals = parts.visuals](const InboundMessage& message, const InboundPeer&) -> Result<> {
                    // Filtering comes before the update, so unknown members never reach the
                    // settings. The update's error is returned to the sender's side and nothing is
                    // announced.
                    const Json config = TRY(visuals.apply_settings_update(known_visuals(message.data)));
                    // A message has two audiences: the peers connected to the local server and the
                    // program's own windows. Both get the resulting configuration and not the
                    // patch.
                    bridge::broadcast(context.bridge, {"UPDATE_VISUALS", config});
                    bridge::emit_to_all(context.application, "update-visuals", config);
                    return {};
                });
    // With a key that he presses all the time, somebody's page would open the player's microphone again and again.
    constexpr auto least = bridge::Sender::program;
    inbound.add(
        "UPDATE_SHORTCUTS",
        [context, &shortcuts = parts.shortcuts](const InboundMessage& message, const InboundPeer&) -> Result<> {
            const Json saved = TRY(shortcuts.save_shortcut_settings(known_shortcuts(message.data)));
            // Peers receive the shortcuts wrapped in the sync message, windows the saved object
            // itself, so a change in its form has to suit both.
            bridge::broadcast(context.bridge, bridge::shortcuts_sync_message(saved));
            bridge::emit_to_all(context.application, "shortcuts-updated", saved);
            return {};
        },
        least);
    inbound.add(
        "UPDATE_AUTO_CONFIG",
        [context](const InboundMessage& message, const InboundPeer&) -> Result<> {
            // After the filter this is the same path as for the commands. Only the windows are
            // told; this handler sends nothing to the peers.
            const Json config = TRY(save_auto_config(context.settings, known_auto_config(message.data)));
            bridge::emit_to_all(context.application, "auto-config-updated", config);
            return {};
        },
        least);
}

}
