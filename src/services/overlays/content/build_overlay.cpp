#include "services/overlays/content/build_overlay.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/game/game_phase.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/build_preferences.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"build_plan_runtime"};
constexpr double usual_seconds = 8, shortest_view = 3, longest_view = 15;
constexpr double gold_lasts = 5, between_gold_views = 30, held_back_for = 3;
constexpr Duration repeats_within = 250ms;

double display_seconds(const Json& preferences) {
    return std::clamp(preferences["displaySeconds"].as_f64().value_or(usual_seconds), shortest_view, longest_view);
}

}

std::optional<BuildKey> build_key_of(std::uint32_t key) {
    if (key == 'B') return BuildKey::recall;
    if (key == 'P') return BuildKey::pin;
    return key == 27 ? std::optional(BuildKey::escape) : std::nullopt;
}

void BuildView::set_context(const std::optional<std::string>& match) {
    if (match == context_) return;
    *this = {};
    context_ = match;
}

void BuildView::hide_if(Trigger trigger) {
    if (trigger_ == trigger) visible_until_ = 0;
}

void BuildView::hold_back(double now) { suppressed_until_ = std::max(suppressed_until_, now + held_back_for); }

void BuildView::stop_gold() {
    gold_.reset();
    hide_if(Trigger::gold);
}

void BuildView::stop_recall() { hide_if(Trigger::recall); }

void BuildView::observe_gold(const draft::BuildPlanRuntime::Gold& seen, double now, double seconds) {
    if (!context_) return stop_gold();
    if (seen.refreshing) {
        gold_seen_at_ = now;
        return;
    }
    if (now - gold_seen_at_ > gold_lasts || !seen.observation) stop_gold();
    if (!seen.observation) return;

    const draft::GoldObservation& gold = *seen.observation;
    if (gold_ && (gold_->generation != gold.generation || gold_->item != gold.item)) {
        hide_if(Trigger::gold);
    } else if (gold_ && !gold_->affordable && gold.affordable && now >= suppressed_until_) {
        visible_until_ = now + seconds;
        suppressed_until_ = now + between_gold_views;
        trigger_ = Trigger::gold;
    }
    gold_ = gold;
    gold_seen_at_ = now;
}

void BuildView::show_for_recall(double now, double seconds) {
    if (!context_) return;
    visible_until_ = now + seconds;
    trigger_ = Trigger::recall;
}

void BuildView::press(BuildKey key, double now) {
    if (!context_) return;
    const bool was_pinned = pinned_, was_showing = now < visible_until_;
    visible_until_ = 0;
    if (key == BuildKey::escape) pinned_ = false;
    if (key == BuildKey::pin) pinned_ = !was_pinned && !was_showing;
    if (!pinned_) hold_back(now);
}

void BuildView::suppress(double now) {
    pinned_ = false;
    visible_until_ = 0;
    hold_back(now);
}

std::optional<std::string> BuildOverlay::match_in_front() const {
    const auto window = bridge::tracked_window(context_.bridge);
    if (!window || window->is_minimized || !window->is_foreground ||
        bridge::current_map_id(context_.bridge) != summoners_rift)
        return {};
    const auto key = plan_.preflight();
    return key ? std::optional(*key) : std::nullopt;
}

bool BuildOverlay::build_overlay_requested(bool scoreboard_held) {
    const auto match = match_in_front();
    if (!match) {
        view_.lock()->set_context({});
        return false;
    }
    const Json preferences = load_build_overlay_preferences(context_.settings);
    const auto gold = plan_.gold();
    const double now = plan_.now();
    const auto view = view_.lock();
    view->set_context(match);
    if (preferences["autoRecall"].as_bool() != true) view->stop_recall();
    if (preferences["autoGold"].as_bool() == true)
        view->observe_gold(gold, now, display_seconds(preferences));
    else
        view->stop_gold();
    return view->is_visible(scoreboard_held || preferences_.is_build_overlay_preview_active(), now);
}

void BuildOverlay::press(BuildKey key) {
    const auto match = match_in_front();
    const Json preferences = load_build_overlay_preferences(context_.settings);
    const bool shows_on_recall = preferences["autoRecall"].as_bool() == true;
    constexpr std::string_view names[] = {"b", "p", "escape"};
    if (is_playing(bridge::current_gameflow_phase(context_.bridge)))
        log_input(names[static_cast<std::size_t>(key)], !match ? "context_unavailable"
                                                        : key == BuildKey::recall && !shows_on_recall
                                                            ? "recall_disabled"
                                                            : "accepted");
    const double now = plan_.now();
    const auto view = view_.lock();
    view->set_context(match);
    if (key != BuildKey::recall)
        view->press(key, now);
    else if (shows_on_recall)
        view->show_for_recall(now, display_seconds(preferences));
}

void BuildOverlay::hold_scoreboard(bool held) {
    if (!held) view_.lock()->suppress(plan_.now());
    if (is_playing(bridge::current_gameflow_phase(context_.bridge)) &&
        bridge::game_process_in_front(context_.bridge) != 0)
        log_input(held ? "tab_down" : "tab_up", "accepted");
}

void BuildOverlay::forget() { view_.lock()->set_context({}); }

void BuildOverlay::log_input(std::string_view key, std::string_view result) {
    const TimePoint now = context_.bridge.clock().now();
    {
        const auto logged = logged_.lock();
        Logged& last = (*logged)[std::string(key)];
        if (last.result == result && now - last.at < repeats_within) return;
        last = {std::string(result), now};
    }
    log::info(target, "overlay presentation input", {{"key", key}, {"result", result}});
}

}
