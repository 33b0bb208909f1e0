/*
 * Reads the sample files and the event files of one match into a ReviewedMatch. The constructor of
 * the reader does the work: samples are decoded into frames on several threads, events are read
 * one after another, and then both are sorted and repeated moments dropped. A bad row ends its
 * file but keeps what came before it, and the two flags for completeness record that something was
 * lost. The result is moved out at the end, so it can be taken once.
 */
#include "coach/reminder_review/reviewed_match.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/parallel.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/replay/recorded_rows.hpp"

namespace tarnivel::coach {

namespace {

// The limits on frames and events hold for the whole match, not for one file; a line may have
// 8,388,608 bytes.
constexpr std::size_t most_frames = 12'000, most_events = 20'000, longest_line = 8 << 20;

using recording::StoredRow;

// Rows point into the file's text, which stays where it is.
struct RecordedFile {
    explicit RecordedFile(const fs::path& file) : content(read_file(file)) {
        if (!content) return;
        rows = recording::stored_rows(*content);
        // A blank row would fail to parse and so end the file early.
        std::erase_if(rows, [](const StoredRow& row) { return trim(row.text).empty(); });
    }
    const Result<std::string> content;
    std::vector<StoredRow> rows;
};

class Reader {
public:
    Reader(const recording::ReminderSources& sources, std::string_view account, const Scope& scope)
        : game_id_(sources.game_id), account_(account), scope_(scope) {
        match_.game_id = std::to_string(sources.game_id);
        // Without a sample file there is nothing that could be complete.
        match_.complete = !sources.live_client_sample_paths.empty();
        // Where a file is damaged, the others still tell of the match: its samples go on in another after a crash.
        for (const fs::path& file : sources.live_client_sample_paths) {
            if (!read_samples(file)) match_.complete = false;
            if (!scope_.check()) return;
        }
        match_.events_complete = !sources.runtime_decision_event_paths.empty();
        for (const fs::path& file : sources.runtime_decision_event_paths)
            if (!read_events(file)) match_.events_complete = false;
        put_in_order();
    }

    ReviewedMatch take() { return std::move(match_); }

private:
    // The scope is asked at each row, so a stop takes effect within a file. A row without a game
    // id fails like one of another match.
    Result<Json> parse(const StoredRow& row) const {
        TRY(scope_.check());
        if (row.text.size() > longest_line) return fail("too long");
        Json line = TRY(parse_json(row.text));
        if (std::as_const(line)["gameId"].as_i64() != game_id_) return fail("another match");
        return line;
    }

    // Of what only a replay of the whole coach needs, nothing is looked up.
    Result<std::optional<ReviewFrame>> read_frame(const StoredRow& row, recording::ContextAnchorSource& source) const {
        const Json line = TRY(parse(row));
        // A row that names no account passes as the player's own.
        if (line["accountKey"].as_text().value_or(account_) != account_) return fail("another account");
        Json sample = TRY(recording::decode_sample_for_review(line));
        // The settings are kept beside the client's data because the role may be read from them.
        if (std::as_const(sample)["replayContextRef"].is_object()) {
            Json wanted = Json::object();
            for (const char* field : {"lcu", "settings"})
                if (const Json* reference = std::as_const(sample)["replayContextRef"].find(field))
                    wanted.set(field, *reference);
            sample.set("replayContextRef", std::move(wanted));
        }
        TRY(source.expand_replay_context_ref(sample, row.offset, recording::decode_stored_sample_row));
        return review_frame_from_row(std::move(sample));
    }

    // False when it ended early
    bool read_samples(const fs::path& path) {
        RecordedFile file(path);
        if (!file.content) return false;
        // The room is what earlier files have left: after 11,000 rows it is 1,000, and a file of
        // 1,500 is cut to 1,000 and reported as ended early. The minimum keeps the unsigned
        // subtraction from wrapping.
        const std::size_t room = most_frames - std::min<std::size_t>(match_.rows, most_frames);
        const bool fits = file.rows.size() <= room;
        if (!fits) file.rows.resize(room);

        constexpr std::size_t most_threads = 4;
        // One slot for each row lets the threads write without a lock and keeps the order of the
        // file. Slots that no thread reaches keep their failure.
        std::vector<Result<std::optional<ReviewFrame>>> read(file.rows.size(), fail("not read"));
        // Each range has a source of its own, so the threads share none, and stops at its first
        // bad row.
        in_parallel(file.rows.size(), most_threads, [&](std::size_t begin, std::size_t end) {
            recording::ContextAnchorSource source(path);
            for (std::size_t i = begin; i < end; ++i)
                if (read[i] = read_frame(file.rows[i], source); !read[i]) return;
        });
        for (auto& frame : read) {
            // Other ranges may have read rows beyond the bad one; stopping here in the order of
            // the file discards them, so the result doesn't depend on how the rows were divided.
            if (!frame) return false;
            ++match_.rows;
            if (*frame)
                match_.frames.push_back(**std::move(frame));
            else
                ++match_.useless_rows;
        }
        return fits;
    }

    bool read_events(const fs::path& path) {
        const RecordedFile file(path);
        if (!file.content) return false;
        for (const StoredRow& row : file.rows) {
            auto event = parse(row);
            // What was gathered before this row stays in the match; the limit counts jungle events
            // alone.
            if (!event || match_.jungle_events.size() > most_events) return false;
            if (text_of(std::as_const(*event)["schemaVersion"]) == "coach_reminder_started_v1")
                match_.reminder_starts.push_back(std::as_const(*event)["start"]);
            if (is_jungle_event(*event)) match_.jungle_events.push_back(*std::move(event));
        }
        return true;
    }

    // Either a call to the jungler, or a status decision for that role that got as far as being
    // evaluated.
    static bool is_jungle_event(const Json& event) {
        return text_of(event["schemaVersion"]) == "jungle_call_event_v1" ||
               (text_of(event["eventKind"]) == "status_decision" && text_of(event["deliveryStatus"]) == "evaluated" &&
                text_of(event["role"]) == "JUNGLE");
    }

    void put_in_order() {
        // Events without a time go last, and those of equal time keep the order in which they were
        // read.
        std::ranges::stable_sort(match_.jungle_events, {}, [](const Json& event) {
            return event["gameTimeMs"].as_u64().value_or(std::numeric_limits<std::uint64_t>::max());
        });
        // Of one moment the frame that saw most counts.
        std::ranges::stable_sort(match_.frames, {}, [](const ReviewFrame& frame) {
            // False sorts before true, so a frame with a sight comes before one without; among
            // equals the negated clock puts the latest first.
            return std::tuple(frame.game_time, frame.seen->is_null(), -double(frame.observed_at_ms));
        });
        const auto is_same_moment = [](const ReviewFrame& kept, const ReviewFrame& next) {
            return next.game_time - kept.game_time < 0.001;
        };
        // The first of a group stays, which is why the sort above must come before: of two frames
        // at 600 seconds, the one with a sight is kept.
        const auto repeated = std::ranges::unique(match_.frames, is_same_moment);
        match_.frames.erase(repeated.begin(), repeated.end());
    }

    const std::int64_t game_id_;
    const std::string_view account_;
    const Scope& scope_;
    ReviewedMatch match_;
};

}

ReviewedMatch read_reviewed_match(const recording::ReminderSources& sources, std::string_view account,
                                  const Scope& scope) {
    return Reader(sources, account, scope).take();
}

}
