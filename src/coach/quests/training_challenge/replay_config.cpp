/*
 * Reads the replay document named by an environment variable into a challenge and a list of
 * recorded signals. Both parts are optional: a document without a known challenge or without a
 * signals file still gives a configuration. Errors from reading either file travel up to the
 * loader, which logs them and returns nothing.
 */
#include "coach/quests/training_challenge/replay_config.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/quests/training_challenge/catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::training_challenge::dev_replay"};

// An id that the catalogue doesn't know gives no challenge rather than an error. Without a role of
// its own the record takes the challenge's, so that the role check in accepted_training passes.
std::optional<TrainingReplayConfig::Challenge> read_replayed_challenge(const Json& record) {
    const TrainingChallenge* challenge =
        find_training_challenge(first_nonempty_text(record, {"challengeId", "challenge_id"}));
    if (!challenge) return {};
    const std::string_view role = first_nonempty_text(record, {"role"});
    return TrainingReplayConfig::Challenge{
        .id = challenge->id,
        .role = role.empty() ? challenge->role : std::string(role),
        .decision = std::string(
            first_nonempty_text(record, {"decision", "matchDecision", "match_decision", "bpDecision", "bp_decision"})),
        .enabled = record["enabled"].as_bool() != false};
}

Result<TrainingReplayConfig> read_replay_config(const fs::path& path) {
    const Json document = TRY(read_json(path));
    TrainingReplayConfig config{
        .challenge = read_replayed_challenge(first_present_key(document, {"trainingChallenge", "training_challenge"}))};
    const std::string_view signals = first_nonempty_text(document, {"runtimeSignals", "runtime_signals"});
    if (signals.empty()) return config;
    // The signals file is looked up beside the document, not in the working directory.
    const std::string text = TRY(read_file(path.parent_path() / signals));
    // One JSON value a line. Lines that don't parse, such as the empty one after a final line
    // break, are skipped without failing the whole.
    for (const std::string_view line : split(text, '\n'))
        if (auto signal = parse_json(line)) config.runtime_signals.push_back(*std::move(signal));
    return config;
}

}

std::optional<TrainingReplayConfig> load_training_replay_config() {
    // The variable for training challenges comes first; the second counts only when the first is
    // unset or blank.
    for (const char* name : {"TARNIVEL_TRAINING_CHALLENGE_REPLAY_CONFIG", "TARNIVEL_RUNTIME_REPLAY_CONFIG"}) {
        const std::string set = env_or(name, "");
        const std::string path(trim(set));
        if (path.empty()) continue;
        auto config = read_replay_config(path);
        if (config) return *std::move(config);
        log::warn(target, "failed to load training challenge replay config",
                  {{"err", config.error().text()}, {"path", path}});
        // A document that was named but failed ends the search, so the second variable doesn't
        // silently stand in for it.
        break;
    }
    return {};
}

}
