#include "services/companion/anchor_window.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/companion/window_answers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::window"};
constexpr std::string_view expanded_key = "companion-pet-expanded-v1";
constexpr std::string_view presentation_schema = "tarnivel_companion_anchor_presentation_v1";
constexpr std::string_view in_progress = "anchor_presentation_transition_in_progress";

LogicalSize size_of(const LogicalRect& rect) { return {rect.width, rect.height}; }

Json presentation_json(AnchorPresentationMode mode) {
    return Json::object({{"schemaVersion", presentation_schema}, {"mode", to_text(mode)}});
}

LogicalRect fit_figure(AnchorPresentationMode mode, const LogicalRect& rect, const LogicalRect& area,
                       LogicalSize large) {
    return mode == AnchorPresentationMode::character ? fit_large_figure(rect, area, large)
                                                     : fit_small_figure(rect, area);
}

AnchorPresentationMode mode_of(const LogicalRect& rect) {
    return is_small_figure(rect) ? AnchorPresentationMode::compact : AnchorPresentationMode::character;
}

// Where it can be seen while the monitor is gone on which the player has left it; nothing while that is there.
std::optional<LogicalRect> stand_in(const Monitors& monitors, const std::optional<LogicalRect>& left,
                                    const LogicalRect& now) {
    if (!left || overlays::monitor_rect_overlapping(monitors, *left)) return {};
    return fit_figure(mode_of(now), default_small_bounds(monitors), first_figure_area(monitors), size_of(now));
}

}

void AnchorWindow::recall_form() {
    const auto left = parts_.memories.cached_window_memory(pet);
    if (left && mode_of(*left) == AnchorPresentationMode::character)
        store_anchor_presentation(parts_.store, AnchorPresentationMode::character, size_of(*left), "player_returns");
}

Result<Json> AnchorWindow::open(std::string_view persona) {
    const auto source = companion_native_window_switch();
    if (!source) return companion_native_window_disabled_result();
    const auto asked = normalize_persona_slot(persona);
    if (parts_.desktop.visibility(pet) != CompanionDesktop::Visibility::missing) return show_again(asked, *source);
    return create(asked ? *asked : persona_from_environment().value_or("viviro"), *source);
}

Result<Json> AnchorWindow::show_again(std::optional<std::string_view> persona, std::string_view source) {
    TRY(in("show existing companion native window", parts_.desktop.show(pet)));
    TRY(parts_.pointer.take_everything("open_restore"));
    store_shell_anchor_visibility(parts_.store, true);
    store_session_set_phase(parts_.store, SessionPhase::idle, "native_window_opened");
    parts_.has_appeared("native_window_opened");
    static_cast<void>(parts_.desktop.announce_showing(pet));
    parts_.panels.follow_figure("position restore failed");

    Json answer = window_answer(true, source);
    answer.set("reused", true);
    answer.set("personaSynced", persona.has_value());
    if (!persona) return answer;
    store_session_set_persona_slot(parts_.store, *persona);
    static_cast<void>(parts_.desktop.tell(pet, "companion-native-persona", Json::object({{"persona", *persona}})));
    answer.set("persona", *persona);
    return answer;
}

Result<Json> AnchorWindow::create(std::string_view persona, std::string_view source) {
    const Monitors monitors = parts_.desktop.monitors();
    const auto left = left_at(pet, monitors);
    LogicalRect place = initial_pet_window_bounds(monitors, left);
    if (anchor_presentation(parts_.store).mode == AnchorPresentationMode::compact && !is_small_figure(place))
        place = fit_small_figure(place, figure_area(monitors, place));
    const LogicalRect expanded = expanded_pet_window_bounds(monitors, left_at(expanded_key, monitors), place);

    if (auto made = parts_.desktop.create(*find_surface(pet), persona, place,
                                          {.moved = [this] { follow_player(); }, .left = [] {}});
        !made) {
        // Somebody else was quicker, such as the tray and a page at the same moment.
        if (parts_.desktop.visibility(pet) != CompanionDesktop::Visibility::missing) return show_again({}, source);
        return std::unexpected(std::move(made).error().in("failed to build companion native window"));
    }
    if (auto activated = activate(place); !activated) {
        const bool hidden = parts_.desktop.hide(pet).has_value(), closed = parts_.desktop.close(pet).has_value();
        log::warn(target, "companion native window post-build activation rolled back",
                  {{"error", activated.error().text()}, {"hidden", hidden}, {"closed", closed}});
        return std::unexpected(activated.error());
    }
    if (!stand_in(monitors, left, place)) remember(place, expanded);
    const AnchorPresentationMode mode = mode_of(place);
    store_anchor_presentation(parts_.store, mode, size_of(expanded), "native_window_opened");
    store_shell_anchor_visibility(parts_.store, true);
    store_session_set_persona_slot(parts_.store, persona);
    store_session_set_phase(parts_.store, SessionPhase::idle, "native_window_opened");
    parts_.has_appeared("native_window_opened");

    Json answer = window_answer(true, source);
    answer.set("reused", false);
    answer.set("persona", persona);
    answer.set("personaSynced", true);
    answer.set("anchorPresentation", presentation_json(mode));
    answer.set("bounds", overlays::rect_json(place));
    return answer;
}

Result<> AnchorWindow::activate(const LogicalRect& place) {
    TRY(parts_.pointer.take_everything("open_restore"));
    TRY(put(place));
    return in("show companion native window", parts_.desktop.show(pet));
}

// The limits of the form that it leaves would keep it from the other one's size.
Result<> AnchorWindow::put(const LogicalRect& place) {
    CompanionDesktop& desktop = parts_.desktop;
    const auto now = desktop.placement(pet);
    if (now && size_of(now->rect) != size_of(place)) parts_.pointer.grows_or_shrinks();
    TRY(in("clear companion anchor minimum size", desktop.set_minimum_size(pet, {})));
    TRY(in("position companion anchor presentation", desktop.move(pet, {place.x, place.y})));
    TRY(in("resize companion anchor presentation", desktop.resize(pet, size_of(place))));
    TRY(in("restore companion anchor minimum size", desktop.set_minimum_size(pet, least_figure_size(place))));
    return in("apply companion anchor focus policy", desktop.set_takes_focus(pet, !is_small_figure(place)));
}

void AnchorWindow::remember(const LogicalRect& place, const LogicalRect& expanded) {
    const Monitors monitors = parts_.desktop.monitors();
    const LogicalRect area = figure_area(monitors, place);
    *stand_.lock() = {place, area, desktop_scale(monitors)};
    parts_.memories.remember_window_geometry_with_viewport(pet, place, area);
    parts_.memories.remember_window_geometry_with_viewport(expanded_key, expanded, area);
}

std::optional<LogicalRect> AnchorWindow::left_at(std::string_view key, const Monitors& monitors) const {
    return figure_left_at(parts_.memories, key, monitors);
}

// When pages grow or shrink, so does the figure's window, away from its upper left corner.
bool AnchorWindow::keep_corner(const LogicalRect& now, const Monitors& monitors) {
    const Stand before = stand_.copy();
    if (before.scale == 0 || before.scale == desktop_scale(monitors)) return false;
    const LogicalRect area = figure_area(monitors, now);
    const LogicalRect place =
        overlays::at_whole_pixels(overlays::kept_inside(overlays::carried_over(before.place, before.area, area), area));
    const AnchorPresentation large = anchor_presentation(parts_.store);
    remember(place, fit_large_figure(place, area, {large.expanded_width, large.expanded_height}));
    if (auto moved = put(place); !moved)
        log::warn(target, "companion didn't keep its corner", {{"error", moved.error().text()}});
    parts_.panels.follow_figure_soon();
    return true;
}

void AnchorWindow::follow_monitors() {
    const auto window = parts_.desktop.placement(pet);
    const auto then = parts_.memories.reference_viewport(pet);
    const Monitors monitors = parts_.desktop.monitors();
    if (!window || !then || monitors.empty() || keep_corner(window->rect, monitors)) return;
    if (overlays::rects_nearly_equal(figure_area(monitors, window->rect), *then)) return;
    if (changes_itself_.exchange(true)) return;
    const AtExit done([&] { changes_itself_ = false; });

    const auto left = left_at(pet, monitors);
    const auto instead = stand_in(monitors, left, window->rect);
    if (instead && overlays::rects_nearly_equal(*instead, window->rect)) return;
    const LogicalRect at = initial_pet_window_bounds(monitors, left), area = figure_area(monitors, at),
                      place = instead.value_or(fit_figure(mode_of(window->rect), at, area, size_of(window->rect)));
    if (auto moved = put(place); !moved)
        log::warn(target, "companion didn't follow its monitor", {{"error", moved.error().text()}});
    const AnchorPresentation large = anchor_presentation(parts_.store);
    if (!instead) remember(place, fit_large_figure(place, area, {large.expanded_width, large.expanded_height}));
    parts_.panels.follow_figure_soon();
}

void AnchorWindow::follow_player() {
    if (changes_itself_) return;
    const auto window = parts_.desktop.placement(pet);
    if (!window) return;
    const AnchorPresentation now = anchor_presentation(parts_.store);
    const LogicalRect& place = window->rect;
    const Monitors monitors = parts_.desktop.monitors();
    if (keep_corner(place, monitors)) return;
    const auto instead = stand_in(monitors, left_at(pet, monitors), place);
    const bool is_large = now.mode == AnchorPresentationMode::character;
    if (!instead || !overlays::rects_nearly_equal(*instead, place))
        remember(place, is_large ? place
                                 : fit_large_figure(place, figure_area(monitors, place),
                                                    {now.expanded_width, now.expanded_height}));
    parts_.panels.follow_figure_soon();
}

Result<Json> AnchorWindow::reset() {
    const auto source = companion_native_window_switch();
    if (!source) return companion_native_window_disabled_result();
    Json answer = window_answer(false, *source);
    answer.set("reset", false);
    answer.set("reason", in_progress);
    if (changes_itself_.exchange(true)) return answer;
    const AtExit done([&] { changes_itself_ = false; });

    const Monitors monitors = parts_.desktop.monitors();
    const AnchorPresentationMode mode = anchor_presentation(parts_.store).mode;
    const LogicalRect expanded = default_pet_character_bounds(monitors);
    const LogicalRect place = fit_figure(mode, expanded, first_figure_area(monitors), size_of(expanded));
    if (parts_.desktop.visibility(pet) == CompanionDesktop::Visibility::missing) {
        remember(place, expanded);
        answer = TRY(open(""));
    } else {
        TRY(in("reset companion native window bounds", put(place)));
        TRY(in("show reset companion native window", parts_.desktop.show(pet)));
        TRY(parts_.pointer.take_everything("reset_restore"));
        remember(place, expanded);
        store_anchor_presentation(parts_.store, mode, size_of(expanded), "native_window_bounds_reset");
        store_shell_anchor_visibility(parts_.store, true);
        parts_.has_appeared("native_window_bounds_reset");
        static_cast<void>(parts_.desktop.announce_showing(pet));
        parts_.panels.follow_figure("position sync failed after reset");
        parts_.panels.resume_typing("native_window_bounds_reset");
        answer = window_answer(true, *source);
        answer.set("reused", true);
        answer.set("anchorPresentation", presentation_json(mode));
    }
    answer.set("reset", true);
    answer.set("bounds", overlays::rect_json(place));
    return answer;
}

Json AnchorWindow::set_presentation(std::string_view wanted, std::string_view reason) {
    const auto source = companion_native_window_switch();
    if (!source) return companion_native_window_disabled_result();
    Json answer = window_answer(false, *source);
    answer.set("schemaVersion", presentation_schema);
    const auto because = [&](std::string_view why) {
        answer.set("reason", why);
        return answer;
    };
    const auto mode = parse_anchor_presentation_mode(wanted);
    if (!mode) return because("invalid_anchor_presentation_mode");
    if (parts_.desktop.visibility(pet) == CompanionDesktop::Visibility::missing) return because("not_open");
    if (changes_itself_.exchange(true)) return because(in_progress);
    const AtExit done([&] { changes_itself_ = false; });
    const auto window = parts_.desktop.placement(pet);
    if (!window) return because("anchor_bounds_unavailable");

    const LogicalRect& now = window->rect;
    const Monitors monitors = parts_.desktop.monitors();
    const AnchorPresentationMode before = anchor_presentation(parts_.store).mode;
    const bool is_large = before == AnchorPresentationMode::character && !is_small_figure(now);
    const LogicalSize large =
        size_of(is_large ? now : expanded_pet_window_bounds(monitors, left_at(expanded_key, monitors), now));
    const LogicalRect area = figure_area(monitors, now);
    const LogicalRect place = fit_figure(*mode, now, area, large);
    const LogicalRect expanded = fit_large_figure(place, area, large);

    if (auto moved = put(place); !moved) {
        const bool rolled_back = put(now).has_value();
        log::warn(target, "companion anchor presentation transition failed",
                  {{"error", moved.error().text()},
                   {"previous_mode", to_text(before)},
                   {"mode", to_text(*mode)},
                   {"rolled_back", rolled_back}});
        answer.set("mode", to_text(before));
        answer.set("requestedMode", to_text(*mode));
        answer.set("rolledBack", rolled_back);
        return because("native_anchor_transition_failed");
    }
    const std::string_view given = trim(reason), why = given.empty() ? "renderer_anchor_presentation" : given;
    remember(place, expanded);
    store_anchor_presentation(parts_.store, *mode, size_of(expanded), why);
    parts_.panels.follow_figure_soon();
    answer.set("success", true);
    answer.set("mode", to_text(*mode));
    answer.set("previousMode", to_text(before));
    answer.set("changed", *mode != before || place != now);
    answer.set("bounds", overlays::rect_json(place));
    answer.set("expandedBounds", overlays::rect_json(expanded));
    return because(why);
}

}
