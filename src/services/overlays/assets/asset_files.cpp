/*
 * Finds files below a folder and answers with them, whole or in part. The three functions that
 * serve files first pass the request path through file_beneath, so nothing is opened before its
 * real place is known. For recordings, asked_part turns the "Range" header and the file's size
 * into a Part, and that one value then decides the status, the bytes read and the length headers.
 * Failures become 403 or 404 in refusal, except in open_recording, which hands them to its caller.
 */
#include "services/overlays/assets/asset_files.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::overlays::asset_protocol"};

// The first caps a part that was asked for, the second a file that is read into memory as a whole.
constexpr std::uint64_t longest_part = 8 << 20;
constexpr std::uint64_t longest_whole = 64 << 20;

// Only the exact text "forbidden" gives 403. Any other error, a failed read among them, is a 404
// to the page, and the log keeps the real reason.
SchemeResponse refusal(const Error& error, std::string_view path) {
    log::warn(log_target, "tarn-overlay: file not served", {{"path", path}, {"error", error.text()}});
    if (error.text() == "forbidden") return SchemeResponse::text(403, "forbidden");
    return SchemeResponse::text(404, fmt::format("not found: {}", path));
}

// The digit check comes first, so a sign or a blank makes the text no number, whatever parse_u64
// would take.
std::optional<std::uint64_t> number(std::string_view digits) {
    return std::ranges::all_of(digits, is_ascii_digit) ? parse_u64(digits) : std::nullopt;
}

// What a "Range" header asks for: 200 for the whole, 206 for a part, 416 for what isn't there
struct Part {
    int status = 200;
    std::uint64_t start = 0, size = 0;
};

// For "bytes=-500" and a file of 2000 bytes this gives start 1500 and size 500. A count above the
// file's size gives the whole file, still as 206. When `longest` cuts the size, the start moves up
// with it, so the part still ends at the file's end.
Part last_bytes(std::string_view count, std::uint64_t file_size, std::uint64_t longest) {
    const auto wanted = number(count);
    if (!wanted || *wanted == 0) return {.size = file_size};
    if (file_size == 0) return {.status = 416};
    const std::uint64_t size = std::min({*wanted, file_size, longest});
    return {206, file_size - size, size};
}

// Headers that make no sense are as good as none.
Part asked_part(std::string_view range, std::uint64_t file_size, std::uint64_t longest) {
    constexpr std::string_view unit = "bytes=";
    const Part whole{.size = file_size};
    const auto dash = range.find('-');
    // Several ranges in one header, told by the comma, are answered with the whole file. The dash
    // is sure to come after the unit, since "bytes=" has none, so the subtraction below can't
    // wrap.
    if (!range.starts_with(unit) || range.contains(',') || dash == range.npos) return whole;
    const std::string_view first = range.substr(unit.size(), dash - unit.size()), last = range.substr(dash + 1);
    if (first.empty()) return last_bytes(last, file_size, longest);

    const auto start = number(first), end = last.empty() ? std::optional(file_size) : number(last);
    if (!start || !end) return whole;
    // An empty file always ends here, so `file_size - 1` below can't wrap around.
    if (*start >= file_size) return {.status = 416};
    if (*end < *start) return whole;
    // "bytes=0-" on a file of 20 MiB with a limit of 8 MiB gives start 0 and size 8388608; the
    // reader learns from "Content-Range" that more follows. The end is cut to the last byte before
    // 1 is added, so a huge end can't overflow.
    return {206, *start, std::min(std::min(*end, file_size - 1) - *start + 1, longest)};
}

// A 206 part has at least one byte, so the last position never falls before the first.
std::string range_text(const Part& part, std::uint64_t file_size) {
    if (part.status == 416) return fmt::format("bytes */{}", file_size);
    return fmt::format("bytes {}-{}/{}", part.start, part.start + part.size - 1, file_size);
}

Result<std::string> read_part(FileReader& file, const Part& part) {
    std::string data(part.size, '\0');
    TRY(file.skip_to(part.start));
    // The size was taken earlier, and the headers promise that many bytes, so a short read fails
    // instead of giving a body padded with zeros.
    if (TRY(file.read(data.data(), data.size())) != data.size()) return fail("the file has become shorter");
    return data;
}

}

bool is_inner_path(std::string_view path) {
    // The length 3 is given because the literal holds a zero byte, at which the view would
    // otherwise end. The colon keeps out Windows drives, the backslash its other separator.
    if (path.find_first_of(std::string_view("\\:\0", 3)) != path.npos) return false;
    return std::ranges::none_of(split(path, '/'),
                                [](std::string_view part) { return part.empty() || part == "." || part == ".."; });
}

Result<fs::path> file_beneath(const fs::path& folder, std::string_view path) {
    if (!is_inner_path(path)) return fail("forbidden");
    std::error_code error;
    // Both paths are made canonical so that they can be compared part by part, even when the
    // folder itself is reached through a link. By parts, "/data/ab" isn't taken to lie in
    // "/data/a", as it would be by characters.
    const fs::path whole_folder = fs::canonical(folder, error);
    if (error) return fail("not_found");
    const fs::path file = fs::canonical(whole_folder / path, error);
    if (error) return fail("not_found");
    if (std::ranges::mismatch(whole_folder, file).in1 != whole_folder.end()) return fail("forbidden");
    if (!fs::is_regular_file(file, error)) return fail("not_found");
    return file;
}

SchemeResponse serve_file(const fs::path& folder, std::string_view path) {
    const auto file = file_beneath(folder, path);
    if (!file) return refusal(file.error(), path);
    auto data = read_file(*file, longest_whole);
    if (!data) return refusal(data.error(), path);
    return {.headers = {{"Content-Type", std::string(content_type_of(file->native()))},
                        {"Content-Security-Policy", "default-src 'none'; style-src 'unsafe-inline'; sandbox"}},
            .body = std::move(*data)};
}

SchemeResponse serve_recording(const fs::path& folder, std::string_view path, bool is_head, std::string_view range) {
    const auto found = file_beneath(folder, path);
    if (!found) return refusal(found.error(), path);
    auto file = FileReader::open(*found);
    const auto file_size = file ? file->size() : std::unexpected(file.error());
    if (!file_size) return refusal(file_size.error(), path);

    // HEAD ignores the range and tells the size of the whole file, without a body.
    const Part part = is_head ? Part{.size = *file_size} : asked_part(range, *file_size, longest_part);
    SchemeResponse response{.status = part.status, .headers = {{"Accept-Ranges", "bytes"}}};
    if (part.status == 416) {
        response.headers.emplace_back("Content-Range", range_text(part, *file_size));
        return response;
    }
    // Only whole files can come here with such a size, because parts are already cut to
    // longest_part.
    if (!is_head && part.status == 200 && part.size > longest_whole) {
        log::warn(log_target, "tarn-overlay: large recording asset GET requires a byte range",
                  {{"file", path}, {"file_bytes", *file_size}});
        response.status = 503;
        response.headers.emplace_back("Retry-After", "1");
        return response;
    }
    if (!is_head) {
        auto data = read_part(*file, part);
        if (!data) return refusal(data.error(), path);
        response.body = std::move(*data);
    }
    response.headers.emplace_back("Content-Type", std::string(content_type_of(found->native())));
    response.headers.emplace_back("Content-Length", std::to_string(part.size));
    if (part.status == 206) response.headers.emplace_back("Content-Range", range_text(part, *file_size));
    return response;
}

Result<FileAnswer> open_recording(const fs::path& folder, std::string_view path, std::string_view range) {
    const fs::path found = TRY(file_beneath(folder, path));
    FileReader file = TRY(FileReader::open(found));
    const std::uint64_t file_size = TRY(file.size());
    // With the file's size as the limit, no part is cut short. For a 416 the start and size stay
    // 0, and the caller gets the open file with nothing to send from it.
    const Part part = asked_part(range, file_size, file_size);
    // The file is moved into the answer already standing at the first byte to send.
    TRY(file.skip_to(part.start));
    FileAnswer answer{.status = part.status, .file = std::move(file), .size = part.size};
    answer.headers = {{"Accept-Ranges", "bytes"}, {"Content-Type", std::string(content_type_of(found.native()))}};
    if (part.status != 200) answer.headers.emplace_back("Content-Range", range_text(part, file_size));
    return answer;
}

}
