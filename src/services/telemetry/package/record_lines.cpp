#include "services/telemetry/package/record_lines.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::telemetry {

namespace {
constexpr std::size_t longest_line = 8 << 20, piece = 256 << 10;  // with its end
constexpr int most_lines = 50'000;
}

Result<RecordLines> RecordLines::open(const std::filesystem::path& folder, std::string_view name, MayGoOn may_go_on) {
    const std::filesystem::path path = folder / name;
    if (!recording::file_within_directory(folder, path)) return fail("recording_unavailable");
    return RecordLines(TRY(in("recording_unavailable", FileReader::open(path))), std::move(may_go_on));
}

Result<bool> RecordLines::read_more() {
    buffer_.erase(0, begin_);
    searched_ -= begin_;
    begin_ = 0;
    const std::size_t held = buffer_.size();
    buffer_.resize(held + piece);
    const std::size_t read = TRY(in("recording_unavailable", file_.read(buffer_.data() + held, piece)));
    buffer_.resize(held + read);
    return read > 0;
}

Result<std::optional<std::string_view>> RecordLines::next_line() {
    std::size_t end = 0;
    while ((end = buffer_.find('\n', searched_)) == buffer_.npos) {
        searched_ = buffer_.size();
        if (buffer_.size() - begin_ >= longest_line) return fail("recording_row_invalid");
        if (TRY(read_more())) continue;
        if (buffer_.empty()) return std::nullopt;
        return fail("recording_row_invalid");
    }
    const std::string_view line = std::string_view(buffer_).substr(begin_, end + 1 - begin_);
    if (line.size() > longest_line) return fail("recording_row_invalid");
    begin_ = searched_ = end + 1;
    return line;
}

Result<std::optional<RecordLines::Row>> RecordLines::next() {
    const auto line = TRY(next_line());
    if (!line) return std::nullopt;
    auto record = parse_json(*line);
    if (!record || !record->is_object()) return fail("recording_row_invalid");
    if (++count_ > most_lines) return fail("recording_too_many_rows");
    if (!may_go_on_()) return fail(std::string(cancelled_package));
    const std::uint64_t offset = std::exchange(offset_, offset_ + line->size());
    return Row{*std::move(record), offset};
}

}
