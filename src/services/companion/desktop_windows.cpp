#include "services/companion/desktop_windows.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/companion/presence_state.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view excluded_processes[] = {
    // Our own
    "tarnivel", "tarnivel-app",
    // The system's
    "system", "idle", "registry", "applicationframehost", "runtimebroker", "systemsettings", "searchhost",
    "textinputhost", "searchapp", "startmenuexperiencehost", "lockapp", "shellexperiencehost", "sihost", "nvcontainer",
    "nvidia", "nvcplui", "nvdisplay.container", "nvsphelper64", "csrss", "dwm", "gamebar", "gamebarftserver",
    "explorer", "taskmgr", "widgets", "widgetservice", "securityhealthsystray", "ctfmon", "nahimicservice",
    "nahimic companion", "nahimicsvc64", "nahimic3", "nahimicux", "armourycrate.usersessionhelper",
    "armourycrate.service", "armourycrate.controlinterface", "asuslinknear", "asuslinkremote", "asusoptimization",
    "asusoptimizationstartuptask", "asusswitch", "asussoftwaremanager", "atkexcomsvc", "atkexcmd",
    "acpowernotification", "dtsapo4service", "dtshellhlnk", "hpseuhostlauncher", "hpsystemeventutilityhost",
    "hpcaslnotification", "hp.omen.omeninstallmonitor", "omencommandcenterbackground", "omeninstallmonitor",
    "omenoverlay", "omencap", "lenovovantageservice", "lenovoutility", "imcontrollerservice", "mcpmanagementservice",
    "fnhotkeyutility", "livelywallpapersystem", "dell.coreservices.client", "dell.analytics", "dellinstrumentation",
    "dell.digitaldelivery", "dell.supportassist.remediation", "supportassistagent", "supportassistremediation",
    "alienwarecommandcenter", "awcc.service", "awcc.backgroundserver", "awccstartuporchestrator",
    "gigabyteupdateservice", "aoruslcdpanelservice", "aorusaiagent", "msicentralserver", "msi.center.server",
    "msi companion service", "dragoncenter", "predatorsense", "acerquickaccess", "acercarecenter", "ravcpl64",
    "rtkaui64", "wavessvc64", "wavesmaxxaudio service application"};

constexpr std::string_view excluded_titles[] = {
    "microsoft text input application", "battery meter",  "network flyout", "settings", "设置",
    "nvidia geforce overlay",           "program manager"};

std::string process_name_stem(std::string_view name) {
    std::string stem = to_lower(trim(name));
    if (stem.ends_with(".exe")) stem.resize(stem.size() - 4);
    return stem;
}

// A helper window of web views, which nobody ever sees
bool is_web_view_helper(std::string_view stem, std::string_view title) {
    if (stem != "msedgewebview2" || !title.starts_with("wv_") || title.size() == 3) return false;
    return std::ranges::all_of(title.substr(3), [](char c) { return is_ascii_digit(static_cast<unsigned char>(c)); });
}

}

bool is_excluded_window(std::string_view process_name, std::string_view title) {
    const std::string stem = process_name_stem(process_name), shown = to_lower(trim(title));
    return stem.empty() || shown.empty() ||
           std::ranges::find(excluded_processes, stem) != std::end(excluded_processes) ||
           is_web_view_helper(stem, trim(title)) ||
           std::ranges::find(excluded_titles, shown) != std::end(excluded_titles);
}

std::vector<CatalogWindow> list_catalog_windows(std::uint64_t now_ms) {
    std::vector<CatalogWindow> found;
    const auto in_front = active_window();
    for (DesktopWindow& window : list_windows().value_or(std::vector<DesktopWindow>())) {
        const Bounds& place = window.with_frame;
        if (!window.drawn || window.minimized || window.belongs_to_desktop || place.width < 2 || place.height < 2)
            continue;
        if (window.pid == 0 || window.pid == own_process_id()) continue;
        const auto path = process_image_path(window.pid);
        if (!path || is_excluded_window(path->filename().string(), window.title)) continue;

        std::string handle = handle_text(window.id), id = "window:" + handle;
        found.push_back({.key = id,
                         .kind = "window_source",
                         .window_id = std::move(id),
                         .native_handle = std::move(handle),
                         .title = std::move(window.title),
                         .process_id = window.pid,
                         .thread_id = window.pid,  // a window belongs to its whole program here
                         .process_name = path->filename(),
                         .path = *path,
                         .active = in_front == window.id,
                         .has_icon = window.has_icon,
                         .width = place.width,
                         .height = place.height,
                         .updated_at_ms = now_ms});
    }
    return found;
}

}
