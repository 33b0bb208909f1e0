/*
 * Decides when a draft panel may work in a window of its own and brings it its content. Requests
 * enter through overlay_draft_panel_state, which picks a handler by "kind"; the handlers know the
 * panel by the label of the calling window, not by the request. The main overlay's page publishes
 * a view, which is stored whole and sent in parts to the panel windows that are open. A page that
 * loads later reads its part from the store, built by the same function.
 */
#include "services/overlays/draft/draft_panels.hpp"
#include <algorithm>
#include "base/core/record_reader.hpp"
#include "base/game/training_policy.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/settings/overlay_toggles.hpp"

namespace tarnivel::overlays {

namespace {

// They also index draft_panel_pin_keys and travel as plain ints, so a new order has to be made in
// those tables too.
enum { bp, summary, challenge, team };  // in the order of their labels
// The team's panel is left out, as build_draft_panel_view has no content for it and read refuses
// its window.
constexpr int with_view[] = {bp, summary, challenge};
constexpr std::string_view roles[] = {"", "TOP", "MID", "ADC", "JUNGLE", "SUPPORT"};

// A query that fails counts as hidden, so the checks that rest on this refuse.
bool is_visible(const WebWindow& window) { return window.is_visible().value_or(false); }

Result<> require_rift_draft(const bridge::ServiceContext& context) {
    if (!draft_overlays_eligible(context.settings, context.bridge)) return fail("rift_draft_only");
    return {};
}

Result<int> own_panel(const WebWindow& caller) {
    const auto panel = draft_panel_from_label(caller.label());
    if (!panel) return fail("draft_panel_window_only");
    return *panel;
}

// The fields are read first and the reader is asked once, at the end, whether they were sound.
// Only normalizedAlgo is looked up with find, so without it the view keeps its default.
Result<DraftView> read_view(const Json& published) {
    RecordReader read(published);
    DraftView view{.session_key = read.text("sessionKey"), .is_light_theme = read.boolean("isLightTheme")};
    if (const Json* algo = read.find("normalizedAlgo")) view.normalized_algo = *algo;
    view.bp = read.value("bp");
    view.challenge = read.value("challenge");
    TRY(read.result());
    return view;
}

Result<Json> publish(const bridge::ServiceContext& context, DraftPanelProjectionStore& store, const WebWindow& caller,
                     DraftView view) {
    if (caller.label() != "overlay-main") return fail("overlay_main_only");
    TRY(require_rift_draft(context));
    // An empty key is refused by itself, so it can't pass by being equal to an empty current id.
    if (view.session_key.empty() || view.session_key != bridge::current_draft_session_id(context.bridge))
        return fail("draft_panel_session_changed");

    // Taken from the bridge at the time of sending, not from the published view; read does the
    // same.
    const Json challenge_state = bridge::draft_challenge_state(context.bridge);
    std::vector<std::pair<std::string_view, Json>> views;
    // A panel without a window is passed over here; its page fetches the view with "read" once it
    // is there.
    for (const int panel : with_view) {
        const std::string_view label = draft_panel_labels[static_cast<std::size_t>(panel)];
        if (draft_panel_enabled(context.settings, panel) && context.application.window(label))
            views.emplace_back(label, build_draft_panel_view(view, panel, challenge_state));
    }
    // The parts must be built before this, as the view is moved away. They are sent after it, so a
    // page that reads on the event finds the new view.
    store.replace(std::move(view));
    for (auto& [label, panel_view] : views)
        bridge::emit_to_window(context.application, label, "overlay-draft-panel-view", std::move(panel_view));
    return Json();
}

Result<Json> read(const bridge::ServiceContext& context, const DraftPanelProjectionStore& store,
                  const WebWindow& caller) {
    const auto panel = draft_panel_from_label(caller.label());
    if (!panel || *panel == team) return fail("draft_projection_window_only");
    TRY(require_active_draft_panel(context, caller, *panel));
    // The current session is passed, not the published one, so a view left from an earlier draft
    // comes back as null.
    return store.panel_view(bridge::current_draft_session_id(context.bridge), *panel,
                            bridge::draft_challenge_state(context.bridge));
}

Result<Json> browse_role(const bridge::ServiceContext& context, const WebWindow& caller, std::string role) {
    // The label must be that of the bp panel; the other panels' windows fail here before their
    // role is looked at.
    TRY(require_active_draft_panel(context, caller, bp));
    if (!is_visible(caller) || std::ranges::find(roles, role) == std::end(roles))
        return fail("invalid_bp_role_request");
    bridge::emit_to_overlay_main(context.application, "overlay-draft-panel-browse-role", std::move(role));
    return Json();
}

Json pin_answer(bool pinned) { return Json::object({{"pinned", pinned}}); }

// Unlike set_pin, this doesn't need the window to be visible, so a page can ask before it is
// shown.
Result<Json> read_pin(const bridge::ServiceContext& context, const WebWindow& caller) {
    const int panel = TRY(own_panel(caller));
    TRY(require_active_draft_panel(context, caller, panel));
    return pin_answer(draft_panel_pinned(context.settings, panel));
}

Result<Json> set_pin(const bridge::ServiceContext& context, const WebWindow& caller, bool pinned) {
    const int panel = TRY(own_panel(caller));
    TRY(ensure_draft_panel_window(context, caller));
    // Must be read before the commit, as it is what a failure goes back to.
    const bool before = draft_panel_pinned(context.settings, panel);
    const std::string_view key = draft_panel_pin_keys[static_cast<std::size_t>(panel)];
    auto& factory = context.application.managed().get<WindowFactory>();
    // If the commit fails, the window hasn't been touched yet. If the window fails after it, both
    // are put back as far as possible and the window's error is returned.
    TRY(context.settings.commit_setting_value(key, pinned));
    if (auto applied = factory.set_overlay_topmost(caller, pinned); !applied) {
        // The setting says what the window does.
        static_cast<void>(context.settings.commit_setting_value(key, before));
        static_cast<void>(factory.set_overlay_topmost(caller, before));
        return std::unexpected(std::move(applied).error());
    }
    return pin_answer(pinned);
}

}

// The summary gets normalizedAlgo alone, bp gets normalizedAlgo and bp, and challenge gets its own
// part with the match decision. Session key and theme go with each of them.
Json build_draft_panel_view(const DraftView& view, int panel, const Json& challenge_state) {
    if (panel == team) return {};
    Json content;
    if (panel == bp || panel == summary) content.set("normalizedAlgo", view.normalized_algo);
    if (panel == bp) content.set("bp", view.bp);
    if (panel == challenge) {
        content.set("challenge", view.challenge);
        content.set("matchDecision", challenge_state);
    }
    Json shown = Json::object({{"sessionKey", view.session_key}, {"isLightTheme", view.is_light_theme}});
    shown.set("content", std::move(content));
    return shown;
}

// The lock is held until the part is built, so a replace can't change the view halfway.
Json DraftPanelProjectionStore::panel_view(std::string_view session_key, int panel, const Json& challenge_state) const {
    const auto view = view_.lock();
    if (!*view || (*view)->session_key != session_key) return {};
    return build_draft_panel_view(**view, panel, challenge_state);
}

bool draft_panel_enabled(const settings::Settings& settings, int panel) {
    const auto toggles = settings.read_setting_value("overlayToggles");
    // The panel's own toggle must be true, while "bp" only must not be false. With the summary's
    // toggle on and "bp" unset the summary is enabled; with "bp" false it isn't, but the team's
    // panel still is.
    if (toggles[settings::draft_panel_toggle(panel)].as_bool() != true) return false;
    if (panel == team) return true;
    return toggles["bp"].as_bool() != false && (panel != challenge || training_challenges_offered());
}

Result<> require_active_draft_panel(const bridge::ServiceContext& context, const WebWindow& caller, int panel) {
    TRY(require_rift_draft(context));
    // The lock ends with this statement, before the settings are read.
    const bool hidden = context.bridge.area<OverlayState>().lock()->manually_hidden_overlays.contains(caller.label());
    // A label that names no panel gives an empty optional, which equals no panel number.
    if (draft_panel_from_label(caller.label()) != panel || hidden || !draft_panel_enabled(context.settings, panel))
        return fail("draft_panel_inactive");
    return {};
}

Result<> ensure_draft_panel_window(const bridge::ServiceContext& context, const WebWindow& caller) {
    const auto panel = draft_panel_from_label(caller.label());
    // Windows that aren't draft panels pass unchecked; the command itself has to judge them.
    if (!panel) return {};
    TRY(require_active_draft_panel(context, caller, *panel));
    if (!is_visible(caller)) return fail("draft_panel_inactive");
    return {};
}

Result<Json> overlay_draft_panel_state(const bridge::ServiceContext& context, const WebWindow& caller,
                                       const Json& request) {
    auto& store = context.application.managed().get<DraftPanelProjectionStore>();
    RecordReader asked(request);
    const std::string kind = asked.text("kind");
    if (kind == "read") return read(context, store, caller);
    if (kind == "readPin") return read_pin(context, caller);
    if (kind == "publish") return publish(context, store, caller, TRY(read_view(asked.value("view"))));
    if (kind == "browseRole") {
        std::string role = asked.text("role");
        TRY(asked.result());
        return browse_role(context, caller, std::move(role));
    }
    if (kind == "setPin") {
        const bool pinned = asked.boolean("pinned");
        TRY(asked.result());
        return set_pin(context, caller, pinned);
    }
    // An unknown kind is made an error of the reader, so that result() has one to return.
    asked.refuse("kind");
    return std::unexpected(asked.result().error());
}

}
