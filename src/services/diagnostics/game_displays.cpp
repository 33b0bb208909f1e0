#include "services/diagnostics/game_displays.hpp"
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/system_resources.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::size_t most_matches = 5;
constexpr int most_probes = 6;
constexpr std::string_view probed[] = {"windowMode", "exclusiveFullscreen", "monitorRefreshHz", "monitorGpu",
                                       "displays"};

Json compact_match(const Json& match) {
    return Json::object({{"observedAtUnixMs", match["observedAtUnixMs"]},
                         {"windowMode", kept_word(match["windowMode"], {"fullscreen", "windowed", "borderless"})},
                         {"exclusiveFullscreen", kept_flag(match["exclusiveFullscreen"])},
                         {"frameCapFps", nullptr},  // nobody can tell it
                         {"monitorRefreshHz", kept_count_between(match["monitorRefreshHz"], 2, 1000)},
                         {"monitorGpu", kept_device_name(match["monitorGpu"])},
                         {"displays", compact_displays(match["displays"])}});
}

}

void GameDisplays::observe(const SamplingMoment& moment, const Probe& probe) {
    if (!is_playing(moment.phase)) {
        in_game_ = false;
        game_id_.reset();
        return;
    }
    const bool is_another = game_id_ && moment.game_id && *game_id_ != *moment.game_id;
    if (!in_game_ || is_another) {
        if (matches_.size() == most_matches) matches_.pop_front();
        matches_.push_back(Json::object({{"observedAtUnixMs", moment.unix_ms}}));
        probes_ = 0;
    }
    in_game_ = true;
    if (moment.game_id) game_id_ = moment.game_id;

    Json& match = matches_.back();
    const auto is_unknown = [&](std::string_view field) { return std::as_const(match)[field].is_null(); };
    if (probes_ == most_probes || std::ranges::none_of(probed, is_unknown)) return;
    ++probes_;
    const Json found = probe();
    for (const std::string_view field : probed)
        if (is_unknown(field)) match.set(field, found[field]);
}

Json GameDisplays::snapshot() const {
    return project_game_display_observations(
        Json::object({{"recent", Json(Json::Items(matches_.begin(), matches_.end()))}}));
}

Json project_game_display_observations(const Json& value) {
    if (!value.is_object()) return {};
    const auto matches = value["recent"].items();
    Json kept = Json::array();
    for (const Json& match : matches.last(std::min(matches.size(), most_matches)))
        if (match["observedAtUnixMs"].as_u64()) kept.push(compact_match(match));
    return Json::object({{"schemaVersion", "game_display_observations_v1"}, {"recent", std::move(kept)}});
}

}
