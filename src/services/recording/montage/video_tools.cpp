/*
 * Finds an ffmpeg and ffprobe that can do the work, and runs them. The folder that belongs to the
 * program is searched first, then those in PATH, and the first pair that passes can_render is
 * taken. Short questions go through told_by, which collects the output; VideoTools::run instead
 * watches a long ffmpeg job and can give it up between two looks.
 */
#include "services/recording/montage/video_tools.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/fonts.hpp"
#include "platform/system/process_load.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;

// What a program says of itself; nothing when it doesn't work.
std::string told_by(const Scope& scope, const fs::path& program, std::vector<std::string> arguments) {
    // This limit holds for describe too, which asks ffprobe through here.
    constexpr Duration patience = 10s;
    auto said = run_program(scope.within(patience), {.path = program, .arguments = std::move(arguments)});
    return said && said->exit_code == 0 ? std::move(said->output) : "";
}

// Its lists have the name as the second word of a line.
bool lists(std::string_view list, Words names) {
    return std::ranges::all_of(names, [&](std::string_view name) {
        // An encoder line such as "V....D libx264 H.264 encoder" has the name as words[1]. Whole
        // words are compared, so a name that merely occurs in a description doesn't count.
        return std::ranges::any_of(split(list, '\n'), [&](std::string_view line) {
            const auto words = split_white_space(line);
            return words.size() > 1 && words[1] == name;
        });
    });
}

bool can_render(const Scope& scope, const VideoTools& tools) {
    std::error_code none;
    // The files are looked for first, so that no program is started in a folder that lacks one of
    // them.
    return fs::is_regular_file(tools.ffmpeg, none) && fs::is_regular_file(tools.ffprobe, none) &&
           lists(told_by(scope, tools.ffmpeg, {"-hide_banner", "-filters"}),
                 {"boxblur", "drawtext", "xfade", "acrossfade"}) &&
           lists(told_by(scope, tools.ffmpeg, {"-hide_banner", "-encoders"}), {"libx264", "aac"}) &&
           !told_by(scope, tools.ffprobe, {"-version"}).empty();
}

std::vector<fs::path> folders_to_search() {
    std::vector<fs::path> folders;
    if (const auto program = executable_path())
        folders.push_back(program->parent_path() / "resources" / "vendor" / "ffmpeg");
    const std::string installed = env_or("PATH", "");
    // Relative entries are passed over, since what they mean depends on the current folder.
    for (const std::string_view folder : split(installed, ':'))
        if (fs::path(folder).is_absolute()) folders.emplace_back(folder);
    return folders;
}

}

Result<VideoTools> find_video_tools(const Scope& scope) {
    for (const fs::path& folder : folders_to_search()) {
        VideoTools tools{folder / "ffmpeg", folder / "ffprobe", {}};
        if (!can_render(scope, tools)) continue;
        const auto font = chinese_font();
        // The font doesn't depend on the folder, so looking at further folders would not help.
        if (!font) return fail("montage_font_unavailable");
        tools.font = *font;
        return tools;
    }
    return fail("montage_ffmpeg_unavailable");
}

Result<Json> VideoTools::describe(const Scope& scope, const fs::path& video) const {
    const auto description = parse_json(
        told_by(scope, ffprobe,
                {"-v", "error", "-protocol_whitelist", "file", "-f", "mov", "-show_entries",
                 "format=duration:stream=codec_type,codec_name,width,height", "-of", "json", "-i", video.string()}));
    // When ffprobe fails, told_by gives an empty text, which is no JSON and so ends here as well.
    if (!description) return fail("montage_probe_failed");
    return *description;
}

Result<> VideoTools::run(const Scope& scope, const fs::path& folder, std::vector<std::string> arguments,
                         const std::function<bool()>& go_on) const {
    constexpr Duration between_looks = 200ms;
    auto running =
        ChildProcess::start_unconnected({.path = ffmpeg, .arguments = std::move(arguments), .folder = folder});
    if (!running) return fail("not_started");
    // Work at normal priority is better than none, so a refusal is ignored.
    static_cast<void>(lower_priority(running->process()));
    // Begins as a failure so that the loop is entered, and `go_on` is asked once before the first
    // wait.
    Result<int> ended = fail(std::string(timed_out));
    while (!ended) {
        if (!go_on() || !scope.check()) return fail(std::string(cancelled));
        // Without an exit code after 200 ms the result stays a failure, and the loop asks again
        // whether to go on.
        ended = running->wait(scope.within(between_looks));
    }
    if (*ended != 0) return fail("failed");
    return {};
}

}
