#include "commands/settings/client_install_commands.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/bridge/bridge.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/install_candidates.hpp"
#include "services/mayhem/game_window_mode.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;
using lcu::LcuRegionConfig;

// What the page leaves out stays as it is; a path of null or nothing is taken back.
LcuRegionConfig changed_config(LcuRegionConfig config, const Json& payload) {
    if (const Json* mode = first_member(payload, {"mode", "lcuRegionMode"}))
        config.mode = lcu::normalize_lcu_region_mode(*mode);
    if (const Json* path = first_member(payload, {"pathOverride", "lcuInstallPathOverride"}))
        config.path_override = lcu::normalize_install_path(path->as_text().value_or(""));
    return config;
}

Result<Json> save_region_mode(const bridge::ServiceContext& context, Json given) {
    const Json payload = TRY(settings::payload_object(std::move(given)));
    LcuRegionConfig before, config;
    TRY(context.settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        before = lcu::read_lcu_region_config(document);
        config = changed_config(before, payload);
        document.set("lcuRegionMode", config.mode);
        document.set("lcuInstallPathOverride", config.path_override);
        return {};
    }));

    const bool changed = config != before;
    auto* link = context.application.managed().find<lcu::ClientLink>();
    if (changed && link) link->selection.lock()->forget_choice();
    const Json saved = config.to_json();
    bridge::emit_to_all(context.application, "lcu-region-mode-updated", saved);
    const bool reconnect = payload["reconnect"].as_bool() == true && lcu::redetect_lcu_client(context.application);

    Json answer = saved;
    answer.set("success", true);
    answer.set("changed", changed);
    answer.set("reconnectTriggered", reconnect);
    answer.set("config", saved);
    return answer;
}

// The folder in which the picker opens; none when it isn't there.
fs::path start_folder(std::string path, const settings::Settings& settings) {
    if (path.empty()) path = lcu::read_lcu_region_config(settings.document()).path_override;
    const auto native = native_path(path.empty() ? "C:\\" : path);
    std::error_code failed;
    if (!native || !fs::exists(*native, failed)) return {};
    return fs::is_directory(*native, failed) ? *native : native->parent_path();
}

Result<Json> pick_install_path(const bridge::ServiceContext& context, const CommandCall& call) {
    const auto answer = [](bool success, bool canceled, std::string_view path, std::string_view normal) {
        return Json::object({{"success", success}, {"canceled", canceled}, {"path", path}, {"normalizedPath", normal}});
    };
    const std::string wanted = lcu::normalize_install_path(call["payload"]["defaultPath"].as_text().value_or(""));
    const auto picked =
        TRY(ask_for_path(call.application, call.scope,
                         {.kind = FileDialog::Kind::open_folder,
                          .title = std::string(native_text(settings::client_locale_from_settings(context.settings),
                                                           "install_folder.title")),
                          .start_folder = start_folder(wanted, context.settings),
                          .parent = call.window}));
    if (!picked) return answer(true, true, "", "");

    // The settings speak of drives, as the game does.
    const std::string path = lcu::normalize_install_path(drive_path(*picked).value_or(""));
    if (!path.empty()) return answer(true, false, path, path);
    Json refused = answer(false, false, repair_utf8(picked->string()), "");
    refused.set("error", "invalid_lcu_install_path");
    return refused;
}

Json list_install_candidates(const bridge::ServiceContext& context) {
    Json candidates = Json::array();
    for (const lcu::InstallCandidate& found : lcu::scan_lcu_install_candidates(context.settings, context.bridge))
        candidates.push(found.to_json(candidates.size() == 0));
    return Json::object({{"success", true}, {"candidates", std::move(candidates)}});
}

}

void add_client_install_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("settings_get_lcu_region_mode", [context](CommandCall&) -> Result<Json> {
        return lcu::read_lcu_region_config(context.settings.document()).to_json();
    });
    registry.add("settings_save_lcu_region_mode",
                 [context](CommandCall& call) { return save_region_mode(context, call.take("payload")); });
    registry.add("settings_pick_lcu_install_path",
                 [context](CommandCall& call) { return pick_install_path(context, call); });
    registry.add("settings_list_lcu_install_candidates",
                 [context](CommandCall&) -> Result<Json> { return list_install_candidates(context); });
    registry.add("settings_set_game_window_mode", [context](CommandCall& call) {
        return mayhem::set_game_window_mode(context, call["payload"]["mode"].as_text().value_or(""));
    });
}

}
