/*
 * Runs the tray icon and its menu, through which the player shows the main window, changes its
 * scale, handles the companion and exits. The whole menu is computed from the current settings and
 * window flags; set_up creates the tray from it, and sync later copies its texts, check marks and
 * availability onto the existing entries. A chosen entry comes back as an id, which decides the
 * action. The ids therefore link the menu, sync and the handler and must agree in all three.
 * Opening and resetting the companion run as tasks of their own.
 */
#include "commands/program/system_tray.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::window"};
constexpr std::string_view scale_prefix = "tarnivel-tray-scale-";

void warn(std::string_view message, const Result<>& result) {
    if (!result) log::warn(target, message, {{"error", result.error().text()}});
}

}

// Derives the companion's two entries from its flags. A companion that exists but is hidden offers
// "restore"; if it isn't available either, that entry is disabled. One that is visible but not
// available can be hidden, but not reset.
CompanionTrayState companion_tray_state(const companion::CompanionWindows::TrayFlags& figure) {
    return {.toggle = !figure.exists   ? "tray.companion_show"
                      : figure.visible ? "tray.companion_hide"
                                       : "tray.companion_restore",
            .toggle_enabled = figure.available || figure.visible,  // whoever sees it can always hide it
            .reset_enabled = figure.available && figure.exists,
            .hides = figure.visible};
}

// Names the real percentage beside the preset when fitting has changed it. With 125 chosen and 110
// in effect, the entry for 125 shows both numbers and the one for 100 just its own. If 125 is in
// effect as well, the plain text is used.
std::string scale_preset_label(std::string_view locale, unsigned preset, unsigned user_percent,
                               const DisplayScaleInfo& info) {
    const bool fitted = preset == user_percent && info.auto_fitted && info.percent != preset;
    return fitted ? native_text(locale, "tray.scale_fitted", preset, info.percent)
                  : native_text(locale, "tray.scale", preset);
}

// Reads the scale through scale_, so set_up has to store that pointer before it calls this.
std::vector<TrayItem> SystemTray::menu() const {
    const std::string_view locale = settings::client_locale_from_settings(settings_);
    const DisplayScaleSetting setting = read_display_scale_setting(settings_);
    const DisplayScaleInfo info = scale_->current_info();
    auto item = [&](std::string id, std::string_view key) {
        return TrayItem{.id = std::move(id), .text = std::string(native_text(locale, key))};
    };
    const TrayItem separator{.kind = TrayItem::Kind::separator};

    TrayItem scales = item("tarnivel-tray-display-scale", "tray.display_scale");
    scales.kind = TrayItem::Kind::submenu;
    TrayItem auto_fit = item("tarnivel-tray-scale-auto-fit", "tray.auto_fit");
    auto_fit.kind = TrayItem::Kind::check;
    auto_fit.checked = setting.auto_fit;
    scales.items = {auto_fit, separator};
    // The id ends in the percentage, which chosen reads back out of it. The check mark follows the
    // player's setting, not the percentage that fitting has put in effect.
    for (unsigned preset : scale_presets)
        scales.items.push_back({.kind = TrayItem::Kind::check,
                                .id = fmt::format("{}{}", scale_prefix, preset),
                                .text = scale_preset_label(locale, preset, setting.percent, info),
                                .checked = preset == setting.percent});

    const CompanionTrayState state = companion_tray_state(companion_windows().tray_flags());
    TrayItem companion = item("tarnivel-tray-companion-toggle", state.toggle),
             companion_reset = item("tarnivel-tray-companion-reset", "tray.companion_reset");
    companion.enabled = state.toggle_enabled;
    companion_reset.enabled = state.reset_enabled;

    return {item("tarnivel-tray-show", "tray.show"),
            separator,
            scales,
            item("tarnivel-tray-scale-optimize", "tray.optimize"),
            item("tarnivel-tray-reset-position", "tray.reset_position"),
            separator,
            companion,
            companion_reset,
            separator,
            item("tarnivel-tray-exit", "tray.exit")};
}

Result<> SystemTray::set_up(MainWindowScale& scale) {
    // Kept as a pointer, so the given scale must live as long as the tray is used. It is stored
    // first because menu() needs it in the next statement.
    scale_ = &scale;
    tray_ = TRY(Tray::create(application_, {.tooltip = "Tarnivel",
                                            .menu = menu(),
                                            .chosen = [this](const std::string& id) { chosen(id); },
                                            .clicked = [this] { restore_window("window: tray icon restore failed"); },
                                            .menu_opening = [this] { sync(); },
                                            .shown =
                                                [this](bool there) {
                                                    windows_.tray_available = there;
                                                    log::info(target, there ? "window: system tray initialized"
                                                                            : "window: system tray has gone");
                                                }}));
    return {};
}

// Updates entries by their id and neither adds nor removes any, so it relies on menu() returning
// the same ids each time. Before the tray exists it does nothing. A failed update is logged and
// the rest still go through.
void SystemTray::sync() {
    if (!tray_) return;
    // A lambda can't call itself by name, so it is handed itself as the first argument to go down
    // into submenus.
    const auto update = [&](const auto& self, const std::vector<TrayItem>& items) -> void {
        for (const TrayItem& item : items) {
            if (item.kind == TrayItem::Kind::separator) continue;
            warn("window: tray language sync failed", tray_->set_text(item.id, item.text));
            if (item.kind == TrayItem::Kind::check)
                warn("window: tray scale preset check sync failed", tray_->set_checked(item.id, item.checked));
            if (item.kind == TrayItem::Kind::item)
                warn("window: tray availability sync failed", tray_->set_enabled(item.id, item.enabled));
            self(self, item.items);
        }
    };
    update(update, menu());
}

void SystemTray::restore_window(std::string_view failure) {
    if (auto restored = windows_.restore_main_window_from_tray(); !restored)
        log::warn(target, failure, {{"err", restored.error().text()}});
}

void SystemTray::chosen(const std::string& id) {
    const bool launcher = windows_.is_launcher_active();
    if (id == "tarnivel-tray-exit") {
        // The launcher decides by itself whether it may be closed.
        if (!launcher) return exit_.request_app_exit("tray_exit");
        if (auto window = application_.window("launcher")) static_cast<void>(window->close());
        return;
    }
    // While the launcher is active, every entry but exit merely brings the window back. Scale and
    // companion stay untouched until the launcher is done.
    if (id == "tarnivel-tray-show" || launcher) return restore_window("window: tray show action failed");

    auto apply = [&](DisplayScaleSetting setting, std::string_view failure) {
        if (auto applied = scale_->apply_display_scale(setting); !applied) {
            log::warn(target, failure, {{"err", applied.error().text()}, {"percent", setting.percent}});
            // After a failure the menu is set back to the setting that is really in force.
            sync();
        }
    };
    const DisplayScaleSetting setting = read_display_scale_setting(settings_);
    if (id == "tarnivel-tray-scale-auto-fit") {
        // Switches fitting and keeps the chosen percentage, while optimizing below sets 100 with
        // fitting on, whatever was set before.
        apply({setting.percent, !setting.auto_fit}, "window: tray auto-fit toggle failed");
    } else if (id == "tarnivel-tray-scale-optimize") {
        apply({100, true}, "window: tray display scale optimize failed");
    } else if (id == "tarnivel-tray-reset-position") {
        if (auto reset = scale_->reset_main_window_bounds(); !reset)
            log::warn(target, "window: tray reset position failed", {{"err", reset.error().text()}});
        sync();
    } else if (id == "tarnivel-tray-companion-toggle") {
        toggle_companion();
    } else if (id == "tarnivel-tray-companion-reset") {
        tasks_.start("companion reset from tray", [this](const Scope&) { reset_companion(); });
    } else if (id.starts_with(scale_prefix)) {
        const auto percent = parse_u64(std::string_view(id).substr(scale_prefix.size()));
        // The limit is checked before the cast. With a 32-bit unsigned, 4294967396 would otherwise
        // shrink to 100 and pass as a preset.
        if (percent && *percent <= 200 && is_scale_preset(static_cast<unsigned>(*percent)))
            apply({static_cast<unsigned>(*percent), setting.auto_fit}, "window: tray display scale selection failed");
    }
}

companion::CompanionWindows& SystemTray::companion_windows() const {
    return application_.managed().get<companion::CompanionWindows>();
}

void SystemTray::toggle_companion() {
    // The flags are read again, so the action fits the companion as it is now and not the text the
    // menu last showed.
    const CompanionTrayState state = companion_tray_state(companion_windows().tray_flags());
    if (state.hides) {
        if (auto hidden = companion_windows().hide(); !hidden)
            log::warn(target, "window: tray companion hide failed", {{"error", hidden.error().text()}});
    } else if (state.toggle_enabled) {
        // Opening runs as a task, so the sync below may come before it has finished;
        // open_companion therefore syncs once more at its end.
        tasks_.start("companion from tray", [this](const Scope&) { open_companion(); });
    }
    sync();
}

void SystemTray::open_companion() {
    const auto opened = companion_windows().open();
    if (!opened)
        log::warn(target, "window: tray companion open failed", {{"error", opened.error().text()}});
    else if ((*opened)["success"].as_bool() == false)
        explain_refusal(text_of((*opened)["reason"]));
    else
        log::info(target, "window: tray companion opened");
    sync();
}

// Brings the main window forward and tells the player why the companion stays closed. The two
// reasons about signing in get their own text, any other gets the general one. The dialog has
// nothing to decide, so its answer is ignored.
void SystemTray::explain_refusal(std::string_view reason) {
    static_cast<void>(windows_.restore_main_window_from_tray());
    const bool signed_out = one_of(reason, {"auth_changed", "auth_required"});
    const std::string_view locale = settings::client_locale_from_settings(settings_);
    show_dialog(application_,
                MessageDialog{.title = "Tarnivel",
                              .text = std::string(
                                  native_text(locale, signed_out ? "companion.sign_in_first" : "companion.not_now"))},
                [](std::optional<std::size_t>) {});
}

// Runs inside the task that chosen starts, and syncs after success and failure alike, as a reset
// may change what the entries offer.
void SystemTray::reset_companion() {
    if (auto reset = companion_windows().reset(); !reset)
        log::warn(target, "window: tray companion reset action failed", {{"err", reset.error().text()}});
    else
        log::info(target, "window: tray companion reset handled", {{"payload", *reset}});
    sync();
}

}
