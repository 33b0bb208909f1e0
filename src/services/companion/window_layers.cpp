/*
 * Decides for the companion's visible windows whether they belong above everything or below the
 * game, moves them there and reports what came of it. apply_companion_window_layers first reads a
 * Wish out of the record; put_in_layers then sorts its layers and hands them one after another to
 * a LayerPass, which adds up the results in its LayerReport. The anchor has to come first, because
 * a panel that belongs below the game is placed below the anchor's window. A step that fails is
 * logged and counted, and the pass goes on with the next window.
 */
#include "services/companion/window_layers.hpp"
#include <algorithm>
#include <set>
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/native_desktop.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::window_layer"};

// Good for one pass: the report adds up, and anchor_ is learned on the way, so another pass needs
// a new object.
class LayerPass {
public:
    LayerPass(CompanionDesktop& desktop, std::optional<WindowId> game) : desktop_(desktop), game_(game) {}

    // below_game is asked before always_on_top, so a layer that has both goes below the game but
    // still counts in on_top. A missing window counts as a target, too.
    void put(const WantedLayer& wanted) {
        report.targets += 1;
        report.on_top += wanted.always_on_top ? 1 : 0;
        if (desktop_.visibility(wanted.label) == CompanionDesktop::Visibility::missing)
            report.missing.push_back(wanted.label);
        else if (wanted.below_game)
            put_below(wanted);
        else
            put_on_top(wanted);
    }

    LayerReport report;

private:
    void put_on_top(const WantedLayer& wanted) {
        // Asking first keeps a window that is right already from being set again.
        if (desktop_.is_always_on_top(wanted.label) == wanted.always_on_top) {
            report.unchanged += 1;
        } else if (auto put = desktop_.set_always_on_top(wanted.label, wanted.always_on_top); put) {
            report.applied += 1;
        } else {
            log::warn(target, "companion window layer executor failed",
                      {{"label", wanted.label},
                       {"desired_always_on_top", wanted.always_on_top},
                       {"err", put.error().text()}});
            report.failed.push_back(wanted.label);
        }
    }

    // The anchor goes below the game, a panel below the anchor. anchor_ stays empty until the
    // anchor has been placed there, so when the anchor is missing, belongs on top or fell back,
    // the panels have nothing to go below and just give up their place on top.
    void put_below(const WantedLayer& wanted) {
        const auto other = wanted.is_anchor ? game_ : anchor_;
        if (!other) return take_from_top(wanted.label);
        if (auto placed = place_below(wanted.label, *other); !placed) {
            log::warn(target, "companion below-fullscreen placement failed; using non-topmost fallback",
                      {{"label", wanted.label}, {"error", placed.error().text()}});
            return take_from_top(wanted.label);
        }
        (wanted.is_anchor ? report.below_game : report.below_anchor) += 1;
        if (wanted.is_anchor) anchor_ = desktop_.native_handle(wanted.label);
    }

    Result<> place_below(const std::string& label, WindowId other) {
        // The handle comes from the record, and its window may have closed since then.
        if (!desktop_.exists(other)) return fail("companion_insert_after_hwnd_stale");
        if (!desktop_.native_handle(label)) return fail("companion_surface_hwnd_unavailable");
        // The order counts: while it is on top, nothing keeps it below.
        TRY(in("companion_insert_after_hwnd_failed", desktop_.stay_below(label, other)));
        return in("companion_surface_topmost_clear_failed", clear_on_top(label));
    }

    // Which is asked for about once a second during a match.
    Result<> clear_on_top(const std::string& label) {
        return desktop_.is_always_on_top(label) ? desktop_.set_always_on_top(label, false) : Result<>();
    }

    // A window that wasn't on top counts as a fallback, too, since clear_on_top then succeeds
    // without doing anything.
    void take_from_top(const std::string& label) {
        if (auto taken = clear_on_top(label); !taken) {
            log::warn(target, "companion below-fullscreen fallback failed",
                      {{"label", label}, {"err", taken.error().text()}});
            report.failed.push_back(label);
        } else {
            report.fallbacks.push_back(label);
        }
    }

    CompanionDesktop& desktop_;
    const std::optional<WindowId> game_;
    std::optional<WindowId> anchor_;
};

// What the record wants
struct Wish {
    std::vector<WantedLayer> layers;
    std::optional<WindowId> game;
    LayerMode figure = LayerMode::hidden;
};
// A panel that has the keyboard, or is about to get it, lies above the game: the player must see what he types, and
// then what the answer is.
bool is_in_use(const CompanionDesktop& desktop, const RuntimeRecord& record, const ShellSurface& surface) {
    // The figure keeps its layer even when it has the keyboard.
    if (surface.is_anchor) return false;
    return surface.key == "menu_panel" || desktop.is_focused(surface.label) ||
           (surface.key == "input_panel" &&
            (record.shell.input_focus().is_recovering() || record.shell.is_only_read()));
}

Wish wish_of(const RuntimeRecord& record, const CompanionDesktop& desktop) {
    Wish wish{.figure = record.shell.anchor().layer};
    for (const ShellSurface& surface : record.shell.surfaces()) {
        if (!surface.visible || !is_companion_surface_label(surface.label)) continue;
        // Overrides the record in both ways: it sets always_on_top and clears below_game.
        const bool comes_up = is_in_use(desktop, record, surface);
        wish.layers.push_back({.label = surface.label,
                               .is_anchor = surface.is_anchor,
                               .always_on_top = surface.always_on_top || comes_up,
                               .below_game = surface.layer == LayerMode::below_fullscreen && !comes_up});
    }
    if (const auto& game = effective_capture_target(record.presence)) wish.game = game->id;
    return wish;
}

}

LayerReport put_in_layers(CompanionDesktop& desktop, std::vector<WantedLayer> wanted, std::optional<WindowId> game) {
    // false sorts before true, so the anchor comes first and the others follow by label: panels
    // "a" and "b" with an anchor "z" are put as z, a, b.
    std::ranges::stable_sort(wanted, {},
                             [](const WantedLayer& layer) { return std::pair(!layer.is_anchor, layer.label); });
    LayerPass pass(desktop, game);
    // Of two layers with the same label the first one after sorting counts, so an anchor wins over
    // a panel. The views point into wanted, which mustn't change from here on.
    std::set<std::string_view> seen;
    for (const WantedLayer& layer : wanted)
        if (seen.insert(layer.label).second) pass.put(layer);
    return std::move(pass.report);
}

// The worst result decides. Two windows unchanged, one below the game and one fallback make
// "partial"; without the fallback it is "applied". Placing a window below counts each time, even
// if it was there before.
std::string_view LayerReport::status() const {
    if (targets == 0) return "idle";
    if (!failed.empty()) return "failed";
    if (!missing.empty() || !fallbacks.empty()) return "partial";
    return applied + below_game + below_anchor == 0 ? "unchanged" : "applied";
}

// A window that fell back still has its layer here, since the list of fallbacks isn't asked.
bool has_layer(const Json& result, std::string_view label) {
    for (const char* list : {"failedLabels", "missingLabels"})
        for (const Json& other : result[list].items())
            if (other.as_text() == label) return false;
    return true;
}

// Gives an empty value when there is no NativeDesktop, and then the record isn't touched either.
Json apply_companion_window_layers(const bridge::ServiceContext& context, std::string_view reason) {
    auto* const desktop = context.application.managed().find<NativeDesktop>();
    return desktop ? apply_companion_window_layers(*desktop, companion_runtime_store(context.bridge), reason) : Json();
}

Json apply_companion_window_layers(CompanionDesktop& desktop, RuntimeStore& store, std::string_view reason) {
    // The wish is a copy, so the windows are moved after the read has ended.
    Wish wish = store.read([&](const RuntimeRecord& record) { return wish_of(record, desktop); });
    const bool knows_game = wish.game.has_value();
    const LayerReport report = put_in_layers(desktop, std::move(wish.layers), wish.game);
    // The record keeps in which layer each window belongs. What came of that is only in this answer.
    store_patch_session_transport(store, Json::object({{"channel", "presence_window_layer"}}));
    return Json::object({{"schemaVersion", "tarnivel_companion_window_layer_executor_v1"},
                         {"status", report.status()},
                         {"reason", reason},
                         {"layerMode", to_text(wish.figure)},
                         {"targetCount", report.targets},
                         {"desiredTopmostCount", report.on_top},
                         {"appliedCount", report.applied},
                         {"unchangedCount", report.unchanged},
                         {"missingCount", report.missing.size()},
                         {"failedCount", report.failed.size()},
                         {"placedBelowForegroundCount", report.below_game},
                         {"placedBelowAnchorCount", report.below_anchor},
                         {"belowFullscreenFallbackCount", report.fallbacks.size()},
                         {"belowFullscreenFallbackLabels", report.fallbacks},
                         {"foregroundWindowHandleAvailable", knows_game},
                         {"missingLabels", report.missing},
                         {"failedLabels", report.failed},
                         {"updatedAtMs", store.now_ms()}});
}

}
