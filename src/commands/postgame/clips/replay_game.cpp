/*
 * Talks to the game while it plays a replay: finds out whether it is the wanted match, and puts
 * the replay back as it was. state takes a snapshot with the process it came from; check_process
 * later compares that process, and restore sends the snapshot back. Changes go through change,
 * which posts a document and believes what the game then reports, not the answer to the post.
 */
#include "commands/postgame/clips/replay_game.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"
#include "platform/system/client_processes.hpp"

namespace tarnivel::commands {

namespace {

using live_client::ReplayApi;

// As a word of its own: 7412 isn't in 74120.
bool names_game(const std::vector<std::string>& arguments, std::int64_t game_id) {
    const std::string wanted = std::to_string(game_id);
    return std::ranges::any_of(arguments, [&](const std::string& argument) {
        // Goes on one character after a miss, since the same argument may hold the number again as
        // a word of its own.
        for (std::size_t at = argument.find(wanted); at != argument.npos; at = argument.find(wanted, at + 1)) {
            const auto is_word_at = [&](std::size_t place) {
                const auto c = static_cast<unsigned char>(place < argument.size() ? argument[place] : ' ');
                return is_ascii_letter(c) || is_ascii_digit(c);
            };
            // At the start of the argument at - 1 wraps to the largest size, which is past the end
            // and counts as a space. "EUW1-7412.rofl" names 7412, because '-' and '.' are neither
            // letters nor digits.
            if (!is_word_at(at - 1) && !is_word_at(at + wanted.size())) return true;
        }
        return false;
    });
}

// A Windows program names itself by an id that may be another one on this machine, so the game is also looked for by
// its name.
bool plays(std::uint32_t process, std::int64_t game_id) {
    return names_game(process_arguments(process), game_id) ||
           std::ranges::any_of(find_processes(is_game_process_name), [&](const ProcessEntry& each) {
               return names_game(process_arguments(each.pid), game_id);
           });
}

bool is_same_view(const Json& expected, const Json& now) {
    constexpr std::string_view keys[] = {"fogOfWar", "cameraAttached", "cameraPosition", "cameraRotation", "camera"};
    const bool follows_somebody = expected["cameraAttached"].as_bool() == true;  // and goes where he goes
    return std::ranges::all_of(keys, [&](std::string_view key) {
        // What the snapshot didn't have can't be compared and is passed over, but a key that it
        // had must still be there.
        return !expected.contains(key) || (follows_somebody && key == "cameraPosition") ||
               (now.contains(key) && json_values_equivalent(expected[key], now[key]));
    });
}

bool is_same_place(const Json& expected, const Json& now) {
    const auto is_near = [&](std::string_view key, double tolerance) {
        const auto a = json_finite_f64(expected[key]), b = json_finite_f64(now[key]);
        // Two missing values agree, a missing one and a number don't. The playing time may have
        // moved on by up to half a second.
        return a && b ? std::abs(*a - *b) <= tolerance : a.has_value() == b.has_value();
    };
    return expected["paused"] == now["paused"] && is_near("time", 0.5) && is_near("speed", 0.01);
}

Json value_or(const Json& document, std::string_view key, Json usual) {
    return document.contains(key) ? document[key] : std::move(usual);
}

}

double ReplayState::length() const { return std::max(json_finite_f64(playback["length"]).value_or(0), 0.0); }

Result<std::optional<ReplayState>> ReplayGame::state(const Scope& scope) const {
    const auto process = api_.process_id(scope);
    // An absent replay is an empty result. Once the probe has succeeded, a document that can't be
    // read is an error instead.
    if (!process || !plays(*process, game_id_) || !api_.probe(scope).all()) return std::nullopt;
    return ReplayState {
        *process, TRY(api_.get(scope, ReplayApi::playback))
        , TRY(api_.get(scope, ReplayApi::render))
    };
}

Result<> ReplayGame::check_process(const Scope& scope, std::uint32_t process) const {
    const auto now = api_.process_id(scope);
    if (!now) return fail("replay_target_process_missing");
    // The process alone isn't enough: the same one has to play the same match still.
    if (now != process || !plays(*now, game_id_)) return fail("replay_target_changed");
    return {};
}

bool ReplayGame::change(const Scope& scope, std::string_view path, const Json& body, const Check& is_done) const {
    constexpr int tries = 3;
    constexpr auto pause = 250ms;
    // The first try goes out at once and the others wait 250 ms, so there are three posts and two
    // pauses at most. A sleep that returns false ends the tries early.
    for (int attempt = 0; attempt < tries && (attempt == 0 || scope.sleep(pause)); ++attempt) {
        static_cast<void>(api_.post(scope, path, body));  // what the game says afterwards counts
        const auto now = api_.get(scope, path);
        if (now && is_done(body, *now)) return true;
    }
    return false;
}

Result<> ReplayGame::stop_recording(const Scope& scope) const {
    // An answer without "recording" isn't a stop; it has to say false.
    const auto is_stopped = [](const Json&, const Json& now) { return now["recording"].as_bool() == false; };
    if (change(scope, ReplayApi::recording, Json::object({{"recording", false}}), is_stopped)) return {};
    return fail("replay_recording_stop_failed");
}

Result<> ReplayGame::restore(const Scope& scope, const ReplayState& before) const {
    const Json playback = Json::object({{"paused", value_or(before.playback, "paused", true)},
                                        {"time", value_or(before.playback, "time", 0.0)},
                                        {"speed", value_or(before.playback, "speed", 1.0)}});
    // Each counts, also when another one has failed.
    const bool is_stopped = stop_recording(scope).has_value();
    // The results are kept first and joined afterwards, because && between the calls would skip
    // those after a failure. Recording is stopped before the view and the time jump back.
    const bool is_seen = change(scope, ReplayApi::render, before.render, is_same_view);
    const bool is_placed = change(scope, ReplayApi::playback, playback, is_same_place);
    if (is_stopped && is_seen && is_placed) return {};
    return fail("replay_state_restore_failed");
}

}
