/*
 * Samples the machine, the program's windows and the game, and offers the results as snapshots.
 * watch_machine() makes one MachineWatch and registers for each area a sampler, which runs one
 * method of it, and a reader, which copies the latest result. The methods share state without
 * locks: the list of displays is filled by the resources pass or by a look at the game, whichever
 * comes first, and each look at the game renews it. Just the finished JSON passes to the readers,
 * under a lock of its own.
 */
#include "services/diagnostics/machine_watch.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "platform/system/monitors.hpp"
#include "platform/system/windows.hpp"
#include "platform/web_view/application.hpp"
#include "services/diagnostics/environment_context.hpp"
#include "services/diagnostics/game_displays.hpp"
#include "services/diagnostics/overlay_visibility.hpp"
#include "services/diagnostics/processor_use.hpp"
#include "services/diagnostics/reported_windows.hpp"
#include "services/diagnostics/system_resources.hpp"

namespace tarnivel::diagnostics {

namespace {

// Nothing when a window can't be asked yet.
std::optional<OverlayVisibleArea> overlay_visible_area(const Application& application) {
    // Starts as a known 0. One shown window that can't be measured turns pixels into unknown for
    // good, as a sum of the others would be too small; the windows are still counted.
    OverlayVisibleArea seen{.pixels = 0};
    for (const WebWindow& window : application.windows()) {
        if (reported_overlay(window.label()).empty()) continue;
        if (!window.native_handle()) return {};
        if (!window.is_visible().value_or(false)) continue;
        ++seen.windows;
        auto areas = window.visible_areas().value_or(std::nullopt);
        const auto size = window.inner_size();
        if (!areas || !size) seen.pixels.reset();
        if (!seen.pixels) continue;
        // The areas are scaled before they go to visible_pixels() together with the inner size,
        // which is used as it is. Fractions are cut, so 101 at a scale of 1.5 becomes 151.
        const double scale = window.scale().value_or(1);
        for (Bounds& area : *areas)
            for (int* length : {&area.x, &area.y, &area.width, &area.height})
                *length = static_cast<int>(*length * scale);
        *seen.pixels += visible_pixels(*areas, size->width, size->height);
    }
    return seen;
}

std::optional<std::vector<WebViewProcess>> web_view_processes(const Application& application) {
    // Without a main window the answer is unknown, which differs from an empty list.
    if (!application.window("main")) return {};
    std::vector<WebViewProcess> found;
    const auto is_one = [](std::string_view name) {
        return one_of(name, {"WebKitWebProcess", "WebKitNetworkProcess"});
    };
    for (const ProcessEntry& process : find_own_descendants(is_one)) {
        const bool draws = process.name == "WebKitWebProcess";
        found.push_back({.pid = process.pid,
                         .kind = draws ? WebViewProcess::Kind::renderer : WebViewProcess::Kind::utility,
                         .times = process_times(process.pid)});
    }
    return found;
}

// All that is looked at belongs to the thread of the checkpoints; others see finished copies.
class MachineWatch {
public:
    MachineWatch(const Application& application, MachinePorts ports)
        : application_(application), ports_(std::move(ports)) {}

    Json performance(const SamplingMoment& moment) {
        program_.record(moment.unix_ms, moment.now, process_times(own_process_id()));
        // Without a sidecar this passes an empty optional, so the history is told of that pass as
        // well.
        sidecar_.record(moment.unix_ms, moment.now, ports_.sidecar_process().and_then(process_times));
        return process_performance(program_, sidecar_);
    }
    Json overlays(const SamplingMoment& moment) {
        overlays_.record(moment.unix_ms, overlay_visible_area(application_));
        return overlays_.snapshot();
    }
    Json resources(const SamplingMoment& moment) {
        if (machine_.is_null()) look_at_machine();
        // Null when not yet read or when list_monitors() failed, so a failure is tried again in
        // the next pass.
        if (displays_.is_null()) look_at_displays();
        return system_resources(machine_, displays_, web_views_.record(moment.now, web_view_processes(application_)));
    }
    Json proxies(const SamplingMoment& moment) {
        proxies_.observe(moment);
        return proxies_.snapshot();
    }
    Json phases(const SamplingMoment& moment) {
        phases_.observe(moment);
        return phases_.snapshot();
    }
    Json game_displays(const SamplingMoment& moment) {
        // look_at_game() goes over as a function, so its work is done only if observe() calls it.
        game_displays_.observe(moment, [this] { return look_at_game(); });
        return game_displays_.snapshot();
    }

private:
    void look_at_machine() {
        const auto adapters = recorder::installed_graphics_adapters();
        machine_ = machine_resources(adapters);
        // There is one, and its driver doesn't tell which.
        if (adapters.empty() && has_graphics_card()) machine_.set("gpus", nullptr);
    }

    std::vector<Monitor> look_at_displays() {
        auto monitors = list_monitors();
        displays_ = monitors ? display_list(*monitors) : Json();
        return std::move(monitors).value_or(std::vector<Monitor>());
    }

    Json look_at_game() {
        // Has to come first, as it renews displays_, which the next line puts into the result.
        const auto monitors = look_at_displays();
        Json seen = Json::object({{"windowMode", ports_.game_window_mode()}, {"displays", displays_}});
        const auto window = ports_.game_window();
        if (!window) return seen;
        // The question names no window, so the answer is put down to the game only while its
        // window is in front.
        if (window->is_foreground) seen.set("exclusiveFullscreen", is_d3d_fullscreen_active());
        if (!monitors.empty()) seen.set("monitorRefreshHz", monitor_for(monitors, window->bounds).refresh_hz);
        // With several, nobody tells which of them draws on a monitor.
        const auto adapters = recorder::installed_graphics_adapters();
        if (adapters.size() == 1) seen.set("monitorGpu", adapters.front().name);
        return seen;
    }

    const Application& application_;
    const MachinePorts ports_;
    ProcessorHistory program_, sidecar_;
    OverlayVisibilityMinutes overlays_;
    WebViewProcessorUse web_views_;
    ProxyContext proxies_;
    GameflowObservations phases_;
    GameDisplays game_displays_;
    Json machine_, displays_;
};

}

void watch_machine(Snapshots& snapshots, const Application& application, MachinePorts ports) {
    // Each sampler holds the watch, which so outlives this call; application is kept as a
    // reference and has to live as long as the samplers.
    const auto watch = std::make_shared<MachineWatch>(application, std::move(ports));
    const auto add = [&](std::string_view area, Json (MachineWatch::*look)(const SamplingMoment&)) {
        const auto latest = std::make_shared<Guarded<Json>>();
        snapshots.add_sampler(area, [watch, latest, look](const SamplingMoment& moment) {
            // The look is done before the lock is taken, and the old result is freed after the
            // lock is let go, so a reader waits for no more than a swap.
            Json found = (*watch.*look)(moment);
            std::swap(*latest->lock(), found);
        });
        // Before the first pass there is no result yet, and the reader gets the empty Json.
        snapshots.add(area, [latest] { return latest->copy(); });
    };
    add("processPerformance", &MachineWatch::performance);
    add("overlayVisibilityMinutes", &MachineWatch::overlays);
    add("systemResources", &MachineWatch::resources);
    add("proxyContext", &MachineWatch::proxies);
    add("gameflowObservations", &MachineWatch::phases);
    add("gameDisplayObservations", &MachineWatch::game_displays);
}

}
