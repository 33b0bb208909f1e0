/*
 * Writes the ffmpeg arguments that cut, dress and join the clips. Each clip becomes one or two
 * inputs and a chain of filters ending in a numbered label, [v0] for its picture and [a0] for its
 * sound; join then links these labels into one. Labels, input numbers and lengths depend on each
 * other, so clips have to be added in order and before joining. File names are relative, so ffmpeg
 * must run in the folder that holds the captions and the font.
 */
#include "services/recording/montage/montage_script.hpp"
#include <fmt/ranges.h>
#include <cmath>

namespace tarnivel::recording {

namespace {

constexpr PictureSize landscape{1280, 720}, portrait{720, 1280};
// A width of 720 at 16:9 would give 405 lines, but yuv420p needs even sizes.
constexpr PictureSize portrait_picture{720, 404};  // the match's own, in the middle of the portrait page

class ScriptWriter {
public:
    ScriptWriter(const MontageOptions& options, bool has_sound) : options_(options), has_sound_(has_sound) {}

    // The order matters to ffmpeg: options for an input stand before its "-i", those for the
    // output before the file's name. The script is moved out at the end, so a writer serves for
    // one call.
    MontageScript write(std::span<const MontageClip> clips) {
        add({"-hide_banner", "-loglevel", "error", "-nostdin", "-filter_complex_threads", "1", "-progress",
             progress_file});
        for (const MontageClip& clip : clips) add_clip(clip);
        join();
        add({"-filter_complex", fmt::format("{}", fmt::join(graph_, ";")), "-map", picture_});
        if (has_sound_)
            add({"-map", sound_, "-c:a", "aac"});
        else
            add({"-an"});
        add({"-map_metadata", "-1", "-map_chapters", "-1", "-c:v", "libx264", "-preset", "veryfast", "-crf", "21",
             "-pix_fmt", "yuv420p", "-movflags", "+faststart", montage_file});
        return std::move(script_);
    }

private:
    void add(std::initializer_list<std::string> arguments) {
        script_.arguments.insert(script_.arguments.end(), arguments);
    }

    // Sound and picture are read apart. Together, each clip would end in still picture, for the recording comes in
    // pieces of two seconds; and with a decoder for each core, twelve clips would take gigabytes.
    void add_clip(const MontageClip& clip) {
        constexpr double frames = 30;
        // Rounded down to whole frames, so that the planned length is one the video can have: 4.99
        // seconds hold 149 frames and become 4.966667. Offsets of crossfades and the final test of
        // the length build on it.
        const double length = std::floor((clip.end - clip.start) * frames) / frames;
        const auto read_from = [&](std::initializer_list<std::string> only) {
            add(only);
            add({"-protocol_whitelist", "file", "-f", "mov", "-ss", fmt::format("{:.6f}", clip.start), "-t",
                 fmt::format("{:.6f}", length), "-i", clip.film.string()});
            // The number by which the graph names this input. With sound, clip 0 has inputs 0 and
            // 1 and clip 1 has 2 and 3; without it, the numbers equal those of the clips.
            return inputs_++;
        };
        const std::size_t i = lengths_.size();
        lengths_.push_back(length);
        script_.length += length;
        add_picture(i, read_from({"-an", "-threads", "1"}));
        if (has_sound_)
            graph_.push_back(
                fmt::format("[{}:a:0]aresample=48000,aformat=channel_layouts=stereo,asetpts=PTS-STARTPTS[a{}]",
                            read_from({"-vn"}), i));
    }

    void add_picture(std::size_t i, std::size_t input) {
        const auto [width, height] = options_.portrait ? portrait_picture : landscape;
        // Films may differ in size, rate and time base, but joining needs them alike, so all are
        // brought to one form and start at 0. A film of 1440x1080 becomes 960x720 with 160 black
        // columns on either side.
        graph_.push_back(
            fmt::format("[{0}:v]scale={2}:{3}:force_original_aspect_ratio=decrease,"
                        "pad={2}:{3}:(ow-iw)/2:(oh-ih)/2:black,setsar=1,fps=30,format=yuv420p,"
                        "settb=AVTB,setpts=PTS-STARTPTS[base{1}]",
                        input, i, width, height));
        std::string shown = fmt::format("[base{}]", i);
        if (options_.blur_chat) shown = blur_chat(i, shown);
        // The page is added after the blur, because the chat's box is given in shares of the
        // match's picture and not of the portrait page. The caption follows, so it can stand on
        // the black above.
        const std::string page =
            options_.portrait ? fmt::format("pad={}:{}:0:(oh-ih)/2:black,", portrait.width, portrait.height) : "";
        graph_.push_back(fmt::format("{}{}{}[v{}]", shown, page, caption(i), i));
    }

    // Colours have half as many points, so a low chat box takes less blur of them.
    std::string blur_chat(std::size_t i, std::string_view picture) {
        const auto& [x, y, width, height] = options_.chat;
        graph_.push_back(
            fmt::format("{1}split[clean{0}][area{0}];[area{0}]crop=iw*{2:.4f}:ih*{3:.4f}:iw*{4:.4f}:"
                        "ih*{5:.4f},boxblur=10:2:min(10\\,min(cw\\,ch)/2)[blur{0}]",
                        i, picture, width, height, x, y));
        // Ends in a comma and without a label, so it must be followed by another filter. That is
        // why caption gives "null" when there is nothing to write.
        return fmt::format("[clean{0}][blur{0}]overlay=main_w*{1:.4f}:main_h*{2:.4f},", i, x, y);
    }

    std::string caption(std::size_t i) const {
        if (!options_.show_caption) return "null";
        const std::string_view ground =
            options_.portrait ? "" : "drawbox=x=16:y=16:w=min(420\\,iw*0.36):h=40:color=black@0.65:t=fill,";
        // The text comes from a file and isn't expanded, so its characters need no escaping in the
        // graph. On a portrait page, y is (1280 - 404) / 2 - 64 = 374, just above the picture.
        return fmt::format("{}drawtext=fontfile={}:textfile={}:expansion=none:fontcolor=white:fontsize=24:x=28:y={}",
                           ground, caption_font, caption_file(i),
                           options_.portrait ? fmt::format("(h-{})/2-64", portrait_picture.height) : "24");
    }

    void join() {
        // A single clip is already the whole video, so its own labels are the end of the graph.
        picture_ = "[v0]";
        sound_ = "[a0]";
        if (lengths_.size() < 2) return;
        if (options_.crossfade)
            crossfade();
        else
            concatenate();
    }

    void crossfade() {
        double shown = lengths_[0];
        for (std::size_t k = 1; k < lengths_.size(); ++k) {
            // The offset counts from the start of what is joined so far. Clips of 5, 4 and 6
            // seconds fade at 4.75 and 8.5 and end at 14.5, which is their sum less two fades.
            shown -= crossfade_seconds;
            graph_.push_back(fmt::format("{}[v{}]xfade=transition=fade:duration={}:offset={:.6f}[fadev{}]", picture_, k,
                                         crossfade_seconds, shown, k));
            picture_ = fmt::format("[fadev{}]", k);
            if (has_sound_)
                graph_.push_back(fmt::format("{}[a{}]acrossfade=d={}[fadea{}]", sound_, k, crossfade_seconds, k));
            sound_ = fmt::format("[fadea{}]", k);
            shown += lengths_[k];
        }
        // Replaces the plain sum from add_clip, which would be too long by the overlaps.
        script_.length = shown;
    }

    void concatenate() {
        std::string inputs;
        // concat expects picture and sound of one clip side by side, then those of the next:
        // [v0][a0][v1][a1].
        for (std::size_t i = 0; i < lengths_.size(); ++i)
            inputs += has_sound_ ? fmt::format("[v{0}][a{0}]", i) : fmt::format("[v{}]", i);
        graph_.push_back(fmt::format("{}concat=n={}:v=1:a={}[joined]{}", inputs, lengths_.size(), has_sound_ ? 1 : 0,
                                     has_sound_ ? "[joined_audio]" : ""));
        picture_ = "[joined]";
        sound_ = "[joined_audio]";
    }

    const MontageOptions& options_;
    const bool has_sound_;
    MontageScript script_;
    std::size_t inputs_ = 0;
    std::vector<double> lengths_;
    std::vector<std::string> graph_;
    std::string picture_, sound_;  // where the graph ends
};

}

std::string caption_file(std::size_t clip) { return fmt::format("caption-{}.txt", clip); }

// The finished video is tested against this size, so it has to agree with the page that
// add_picture makes.
PictureSize montage_size(const MontageOptions& options) { return options.portrait ? portrait : landscape; }

MontageScript montage_script(std::span<const MontageClip> clips, const MontageOptions& options, bool has_sound) {
    return ScriptWriter(options, has_sound).write(clips);
}

}
