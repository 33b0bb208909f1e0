/*
 * Appends candidate frames as JSON lines to one file per recording and keeps that file within a
 * byte budget. An answer goes through follow_source first, which settles whether the cursor still
 * fits the sidecar's numbering, and then through take, which passes valid frames to append. When a
 * line doesn't fit, thin_out doubles the stride and rewrites the file without the lines that fall
 * out of it. The count of written bytes must match the file's size, or writing fails.
 */
#include "services/recording/minimap/candidate_writer.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/minimap/candidate_frame.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

MinimapCandidateWriter::MinimapCandidateWriter(std::string session_id, const fs::path& session_folder,
                                               std::uintmax_t byte_budget)
    : session_id_(std::move(session_id)),
      path_(session_folder / session_files::minimap_candidates),
      byte_budget_(byte_budget) {}

bool MinimapCandidateWriter::follow_source(const Json& answer) {
    const std::string_view instance = text_of(answer["sourceInstanceId"]);
    const auto epoch = answer["bufferEpoch"].as_u64();
    if (!is_hex(instance, 32) || !epoch) return false;
    // The instance and the epoch together name one numbering of frames; if either changes, the
    // source counts as new.
    std::string key = fmt::format("{}:{}", instance, *epoch);
    const bool is_new = key != source_key_;
    if (is_new) ++source_epoch_;
    source_key_ = std::move(key);
    // With the cursor at 0 nothing can have been missed. Otherwise a new source, or a latest
    // number below the cursor, means that counting has restarted: the cursor goes back to 0 and
    // the answer isn't used.
    if (cursor_ == 0 || (!is_new && answer["latestSequence"].as_u64().value_or(0) >= cursor_)) return true;
    cursor_ = 0;
    return false;
}

void MinimapCandidateWriter::take(Json answer, std::uint64_t session_started_at_ms, std::uint64_t now_ms) {
    const std::uint64_t latest = std::as_const(answer)["latestSequence"].as_u64().value_or(0),
                        dropped = std::as_const(answer)["dropped"].as_u64().value_or(0);
    for (Json& frame : answer.member("frames").items()) {
        const auto sequence = std::as_const(frame)["sequence"].as_u64();
        if (!sequence || *sequence <= cursor_ || *sequence > latest) continue;
        if (check_minimap_candidate_frame(frame, session_started_at_ms, now_ms) && !append(std::move(frame), dropped))
            return;
        // A frame that fails the check is passed over for good, while one that append couldn't
        // write returns above, before the cursor moves.
        cursor_ = *sequence;
    }
}

Result<> MinimapCandidateWriter::append(Json frame, std::uint64_t dropped) {
    ++frame_counter_;
    // Counting starts at 1: a stride of 2 keeps 1, 3, 5 and a stride of 4 keeps 1, 5, 9. As the
    // stride only doubles, a number once left out stays out.
    if (!is_kept(frame_counter_)) return {};
    if (!frame.is_object()) return fail("candidate_frame_invalid");
    frame.set("recordingIndex", frame_counter_);
    frame.set("sourceEpoch", source_epoch_);
    frame.set("sourceDropped", dropped);
    const std::string line = frame.to_text();
    const std::size_t size = line.size() + 1;
    // A line larger than the whole budget is left out as if written; thinning could make no room
    // for it.
    if (size > byte_budget_) return {};
    while (bytes_written_ + size > byte_budget_) {
        TRY(thin_out());
        // The doubled stride may leave out this very frame.
        if (!is_kept(frame_counter_)) return {};
    }
    return write(line);
}

Result<> MinimapCandidateWriter::write(std::string_view line) {
    if (!owned_) {
        TRY(create_file(path_, std::string(line) + "\n", {.only_owner = true, .make_folders = false}));
    } else {
        // A size other than the one counted means that something else has changed the file.
        if (!is_plain_file(path_) || size_so_far(path_) != bytes_written_) return fail("candidate_file_changed");
        TRY(append_line(path_, line));
    }
    owned_ = true;
    bytes_written_ += line.size() + 1;
    return {};
}

Result<> MinimapCandidateWriter::thin_out() {
    // One more doubling would wrap to 0, and is_kept divides by the stride.
    if (stride_ >= std::uint64_t{1} << 63) return fail("candidate_stride_overflow");
    stride_ *= 2;
    if (!owned_ || !is_plain_file(path_)) return fail("candidate_file_not_owned");
    const std::string content = TRY(read_file(path_));
    if (content.size() != bytes_written_ || content.size() > byte_budget_) return fail("candidate_file_changed");
    std::string kept;
    kept.reserve(content.size() / 2);
    for (std::string_view line : split(content, '\n')) {
        if (line.empty()) continue;
        const std::uint64_t number = TRY(parse_json(line))
        ["recordingIndex"].as_u64().value_or(0);
        // A missing number reads as 0 as well, and the subtraction in is_kept would wrap on it.
        if (number == 0) return fail("candidate_index_invalid");
        if (is_kept(number)) kept.append(line).append("\n");
    }
    TRY(replace_file(path_, kept,
                     {.only_owner = true,
                      .make_folders = false,
                      .temporary_name = fmt::format(".p16-candidates-{}-{}.tmp", own_process_id(), frame_counter_),
                      .before_replacing = [&]() -> Result<> {
                          if (!is_plain_file(path_)) return fail("candidate_file_not_regular");
                          return {};
                      }}));
    // Set only once the file has been replaced, so that after a failure the count still fits the
    // old file.
    bytes_written_ = kept.size();
    return {};
}

}
