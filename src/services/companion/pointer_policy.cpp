#include "services/companion/pointer_policy.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

template <class Area>
std::vector<Bounds> areas(const std::vector<InteractiveRegion>& regions, Area area) {
    std::vector<Bounds> found;
    std::ranges::transform(regions, std::back_inserter(found), area);
    return found;
}

}

Result<> PointerPolicy::take_everything(std::string_view reason) {
    const auto state = state_.lock();
    TRY(in("restore companion native window pointer events", desktop_.set_click_through(pet, false)));
    state->mode = Mode::everything;
    state->forced = false;
    state->last_reason = reason;
    return {};
}

void PointerPolicy::forget(std::string_view reason) {
    const auto state = state_.lock();
    state->mode = Mode::everything;
    state->forced = false;
    state->last_reason = reason;
}

Result<> PointerPolicy::let_everything_through() {
    const auto state = state_.lock();
    TRY(in("set companion native window pointer policy", desktop_.set_click_through(pet, true)));
    state->mode = Mode::nothing;
    state->forced = false;
    state->last_reason = "whole_window_click_through_enabled";
    return {};
}

Result<> PointerPolicy::take_regions() {
    TRY(take_everything("region_mode_prime"));
    const auto state = state_.lock();
    state->mode = Mode::regions;
    state->last_reason = "region_mode_enabled";
    return apply(*state);
}

Result<> PointerPolicy::update(Regions reported) {
    const auto state = state_.lock();
    state->regions = sanitize_interactive_regions(std::move(reported.regions));
    state->forced = reported.force_interactive;
    std::optional<std::vector<Bounds>> visible;
    if (!state->regions.empty()) visible = areas(state->regions, visible_area);
    static_cast<void>(desktop_.set_visible_areas(pet, std::move(visible)));

    if (desktop_.visibility(pet) != CompanionDesktop::Visibility::missing)
        TRY(in("force companion native window interactive", apply(*state)));
    if (state->forced && state->mode == Mode::nothing) state->mode = Mode::everything;
    const std::string_view reason = trim(reported.reason);
    state->last_reason = !reason.empty() ? reason : state->forced ? "regions_force_interactive" : "regions_updated";
    return {};
}

void PointerPolicy::hold(std::string_view reason) {
    const auto state = state_.lock();
    if (state->mode == Mode::nothing) state->mode = Mode::everything;
    state->forced = true;
    if (!reason.empty()) state->last_reason = reason;
    static_cast<void>(apply(*state));
}

void PointerPolicy::grows_or_shrinks() {
    const auto state = state_.lock();
    state->regions.clear();
    static_cast<void>(desktop_.set_visible_areas(pet, {}));
    static_cast<void>(apply(*state));
}

Result<> PointerPolicy::apply(const State& state) {
    if (state.mode == Mode::nothing && !state.forced) return desktop_.set_click_through(pet, true);
    if (state.mode != Mode::regions || state.forced || state.regions.empty())
        return desktop_.set_click_through(pet, false);
    return desktop_.set_clickable_areas(pet, areas(state.regions, clickable_area));
}

// The display itself sends clicks past the regions, so what the pointer would meet is only looked up for who asks.
bool PointerPolicy::lets_pointer_through(State& state) {
    if (state.mode != Mode::regions) return false;
    const auto decide = [&](bool through, std::string_view reason) {
        state.last_reason = reason;
        return through;
    };
    if (state.forced) return decide(false, "force_interactive");
    if (state.regions.empty()) return decide(false, "no_regions");
    const auto pointer = desktop_.pointer();
    if (!pointer) return decide(false, "cursor_unavailable");
    const auto window = desktop_.placement(pet);
    if (!window) return decide(false, "window_position_unavailable");
    const LogicalPosition point{pointer->x - window->rect.x, pointer->y - window->rect.y};
    const bool is_inside =
        std::ranges::any_of(state.regions, [&](const InteractiveRegion& region) { return takes_click(region, point); });
    return decide(!is_inside, is_inside ? "cursor_inside_region" : "cursor_outside_regions");
}

void PointerPolicy::add_to(Json& result) {
    const auto state = state_.lock();
    const bool whole = state->mode == Mode::nothing, regions = state->mode == Mode::regions;
    const bool through = lets_pointer_through(*state);
    result.set("clickThroughCapable", true);
    result.set("clickThroughEnabled", whole || through);
    result.set("wholeWindowClickThroughEnabled", whole);
    result.set("regionHitTestCapable", true);
    result.set("regionHitTestEnabled", regions);
    result.set("pointerIgnored", whole || through);
    result.set("regionCount", state->regions.size());
    result.set("lastSwitchReason", state->last_reason);
    result.set("hitTestMode", regions ? "region-rect-gated" : whole ? "whole-window-click-through" : "interactive");
}

}
