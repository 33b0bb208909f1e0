#include "services/settings/runtime_load_policy.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"

namespace tarnivel::settings {

namespace {
constexpr log::Target target{"tarnivel_app_lib::runtime_load_policy"};
constexpr const char* history_key = "smoothModeMatchHistory";
constexpr std::size_t max_history = 64;
constexpr std::size_t max_timeline = 100;
}

bool smooth_mode_enabled(const Settings& settings) {
    auto visuals = settings.read_setting_value("activeVisualConfig");
    if (!visuals) visuals = settings.read_setting_value("visuals");
    return visuals["smoothModeEnabled"].as_bool().value_or(false);
}

std::string smooth_mode_match_key(std::string_view account_key, std::int64_t game_id) {
    return sha256_hex(std::string(account_key) + ":" + std::to_string(game_id));
}

bool smooth_mode_history_contains(const Settings& settings, std::string_view match_key) {
    const auto history = settings.read_setting_value(history_key);
    return std::ranges::any_of(history->items(), [&](const Json& key) { return key.as_text() == match_key; });
}

bool smooth_mode_recorded_for_match(const Settings& settings, std::string_view account_key, std::int64_t game_id) {
    return game_id >= 1 && smooth_mode_history_contains(settings, smooth_mode_match_key(account_key, game_id));
}

bool RuntimeLoadPolicy::evaluate_smooth_mode(std::optional<double> game_time_sec) {
    const auto match = current_match_();
    if (!match) {
        const auto state = state_.lock();
        state->active = false;
        state->game_time_sec.reset();
        return false;
    }
    const auto game_id = match->game_id.value_or(0) > 0 ? match->game_id : std::nullopt;
    const std::string match_key = game_id ? smooth_mode_match_key(match->account_key, *game_id) : "";
    const bool in_history = game_id && smooth_mode_history_contains(settings_, match_key);
    const bool wanted = in_history || smooth_mode_enabled(settings_);
    bool decided = false;
    {
        const auto state = state_.lock();
        const bool is_other_match = state->game_id && game_id && state->game_id != game_id;
        if (!state->active || is_other_match) {
            state->game_id = game_id;
            state->game_time_sec.reset();
            state->decided = wanted;
        } else {
            if (!state->game_id) state->game_id = game_id;
            state->decided |= wanted;
        }
        state->active = true;
        if (game_time_sec && std::isfinite(*game_time_sec) && *game_time_sec >= 0) state->game_time_sec = game_time_sec;
        decided = state->decided;
    }
    if (decided && game_id && !in_history) remember(match_key);
    return decided;
}

// In memory first: a disk that can't be written must not be tried again at every tick.
void RuntimeLoadPolicy::remember(const std::string& match_key) {
    const std::lock_guard one_at_a_time(remembering_);
    if (smooth_mode_history_contains(settings_, match_key)) return;
    Json history = *settings_.read_setting_value(history_key);
    Json::Items keys = history.take_items();
    keys.emplace_back(match_key);
    if (keys.size() > max_history) keys.erase(keys.begin(), keys.end() - max_history);
    if (auto stored = settings_.store_setting_value(history_key, std::move(keys)); !stored)
        log::warn(target, "smooth mode match history could not be persisted", {{"error", stored.error().text()}});
}

void RuntimeLoadPolicy::record_smooth_mode_change(bool enabled, std::string_view source) {
    evaluate_smooth_mode();
    const auto state = state_.lock();
    state->timeline.push_back(Json::object({{"observedAtUnixMs", clock_.unix_ms_u64()},
                                            {"gameTimeSec", state->active ? state->game_time_sec : std::nullopt},
                                            {"enabled", enabled},
                                            {"source", source}}));
    if (state->timeline.size() > max_timeline) state->timeline.pop_front();
}

Json RuntimeLoadPolicy::smooth_mode_timeline_snapshot() const {
    const auto state = state_.lock();
    return Json::object({{"schemaVersion", "smooth_mode_timeline_v1"},
                         {"recent", Json::Items(state->timeline.begin(), state->timeline.end())}});
}

}
