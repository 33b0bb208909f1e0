#include "services/telemetry/package/sample_rows.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/roles.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::telemetry {

namespace {

using recording::session_files::samples;

constexpr std::size_t all_players = 10;
constexpr const char* lcu = "lcu";

// As much of a sample as the survey looks at. The rest is checked, but never built.
const JsonSelection& surveyed_part() {
    const auto whole = JsonSelection::whole();
    const auto part = [](const char* key, JsonSelection::Pointer inner) {
        return JsonSelection::members({{key, std::move(inner)}});
    };
    static const auto selection = JsonSelection::members(
        {{"allGameData", JsonSelection::members({{"allPlayers", whole}, {"gameData", part("gameTime", whole)}})},
         {"replayContext", part(lcu, part("matchContext", part("focus", part("role", whole))))},
         {"replayContextRef", part(lcu, whole)}});
    return *selection;
}

class Survey {
public:
    Survey(std::uint64_t game_id, double duration_sec) : game_id_(game_id), latest_time_(duration_sec + 5) {}

    Result<> look_at(const Json& sample) {
        if (sample["gameId"].as_u64() != game_id_) return fail("recording_identity_invalid");
        const Json& game = sample["allGameData"];
        look_at_time(game["gameData"]["gameTime"].as_f64());
        look_at_role(text_of(sample["replayContext"][lcu]["matchContext"]["focus"]["role"]));
        ++found_.rows;
        return look_at_players(game["allPlayers"]);
    }

    Result<SampleSurvey> result() {
        if (found_.rows == 0) return fail("manifest_invalid");
        if (!has_players_) return fail(std::move(no_players_));
        if (roles_differ_) found_.role.clear();
        return std::move(found_);
    }

private:
    void look_at_time(std::optional<double> time) {
        const bool is_time = time && *time >= 0;
        found_.is_irregular |= !is_time || *time < last_time_ || *time > latest_time_;
        if (is_time) last_time_ = *time;
    }

    void look_at_role(std::string_view role) {
        if (!is_match_role_label(role)) return;
        if (found_.role.empty()) found_.role = role;
        roles_differ_ |= found_.role != role;
    }

    Result<> look_at_players(const Json& players) {
        const auto is_no_player = [](const Json& player) {
            return !player.is_object() || player["isBot"].as_bool() == true;
        };
        if ((!players.is_null() && !players.is_array()) || players.size() > all_players ||
            std::ranges::any_of(players.items(), is_no_player))
            return fail("roster_invalid");
        found_.is_irregular |=
            players.size() < all_players ||
            std::ranges::any_of(players.items(), [](const Json& one) { return one["isBot"].as_bool() != false; });
        if (has_players_ || players.size() != all_players) return {};
        if (auto map = IdentityMap::build(players)) {
            found_.players = *std::move(map);
            has_players_ = true;
        } else {
            no_players_ = map.error().text();
        }
        return {};
    }

    const std::uint64_t game_id_;
    const double latest_time_;
    SampleSurvey found_;
    double last_time_ = 0;
    bool roles_differ_ = false, has_players_ = false;
    std::string no_players_ = "identity_roster_invalid";
};

}

Result<SampleSurvey> survey_samples(const std::filesystem::path& recording, std::uint64_t game_id,
                                    double match_duration_sec, const MayGoOn& may_go_on) {
    RecordLines lines = TRY(RecordLines::open(recording, samples, may_go_on));
    recording::ContextAnchorSource source(recording / samples);
    const auto decode = [](const Json& stored) { return recording::decode_part_of_sample(stored, surveyed_part()); };
    Survey survey(game_id, match_duration_sec);
    while (const auto row = TRY(lines.next())) {
        Json sample = TRY(decode(row->record));
        TRY(source.expand_replay_context_ref(sample, row->offset, decode));
        TRY(survey.look_at(sample));
    }
    return survey.result();
}

Result<std::uint64_t> write_samples(const std::filesystem::path& recording, std::uint64_t game_id, Redaction& redaction,
                                    PackageArchive& archive, const MayGoOn& may_go_on) {
    RecordLines lines = TRY(RecordLines::open(recording, samples, may_go_on));
    recording::ContextAnchorSource source(recording / samples);
    recording::ReplayContextDedupState written;
    TRY(archive.start(samples));
    std::uint64_t count = 0;
    for (; const auto row = TRY(lines.next()); ++count) {
        const Json sample = TRY(recording::decode_recording_sample(source, row->record, row->offset));
        if (sample["gameId"].as_u64() != game_id) return fail("recording_identity_invalid");
        auto [kept, has_losses] = TRY(redaction.redact(sample));
        if (has_losses) kept.set("privacyFieldsRedacted", true);

        // What shaped the coach is the same for minutes: as in the recording, it stands where it has changed.
        auto changes = TRY(recording::dedupe_replay_context(written, kept));
        const std::string line = kept.to_text() + "\n";
        const std::uint64_t place = archive.entry_size();
        TRY(archive.write_row(line));
        recording::commit_replay_context_dedup(written, std::move(changes), place, line);
    }
    return count;
}

}
