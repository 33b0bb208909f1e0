#include "platform/recorder/encoder_preflight.hpp"
#include <algorithm>
#include <list>
#include "base/core/async.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/linux/graphics_card.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "platform/recorder/picture_order.hpp"
#include "platform/recorder/video_inspection.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel::recorder {

namespace {

constexpr std::uint32_t most_pictures = 12, fewest_pictures = 4;

// One encoder with one tuning, and the video that it made; gone with this
struct Attempt {
    ~Attempt() {
        std::error_code ignored;
        std::filesystem::remove(file, ignored);
    }

    std::string_view encoder;
    EncoderTuning tuning{};
    std::filesystem::path file = temporary_folder() / fmt::format("tn-preflight-{}.mp4", ascii_upper(random_uuid()));
};

bool is_valid_geometry(const SinkSettings& settings) {
    const auto [width, height] = std::pair(settings.width, settings.height);
    return settings.fps >= 1 && settings.fps <= 240 && width % 2 == 0 && height % 2 == 0 && width >= 16 &&
           width <= 8192 && height >= 16 && height <= 4320;
}

// A red, a green and a blue band side by side
std::vector<std::uint8_t> test_picture(std::uint32_t width, std::uint32_t height) {
    constexpr std::uint8_t bright = 238, dark = 32;
    std::vector<std::uint8_t> pixels;
    pixels.reserve(std::size_t{4} * width * height);
    for (std::uint32_t x = 0; x < width; ++x) {
        const std::uint32_t band = 3 * x / width;
        for (const std::uint32_t channel : {2, 1, 0}) pixels.push_back(channel == band ? bright : dark);
        pixels.push_back(255);
    }
    const std::size_t row = pixels.size();
    for (std::uint32_t y = 1; y < height; ++y)
        pixels.insert(pixels.end(), pixels.begin(), pixels.begin() + static_cast<std::ptrdiff_t>(row));
    return pixels;
}

// How many pictures the encoder took
Result<std::uint32_t> feed(Mp4Sink& sink, const SinkSettings& settings) {
    constexpr Duration longest = 750ms, while_busy = 2ms;
    constexpr std::int64_t second = 10'000'000, silence_time = second / 50;
    const std::vector<std::int16_t> silence(audio_rate / 50 * audio_channels);
    const auto pixels = test_picture(settings.width, settings.height);
    const DisplayPicture picture{static_cast<int>(settings.width), static_cast<int>(settings.height), pixels};
    const Scope limit = Scope().within(longest);
    std::uint32_t taken = 0;
    for (std::int64_t sound = 0; taken < most_pictures && limit.check();) {
        if (!TRY(sink.write_video_frame(picture, taken * (second / settings.fps)))) {
            static_cast<void>(limit.sleep(while_busy));
            continue;
        }
        ++taken;
        for (; sink.has_audio_stream() && sound < taken * (second / settings.fps); sound += silence_time)
            TRY(sink.write_audio_samples(silence, sound));
    }
    return taken;
}

Result<EncoderChoice> try_encoder(const SinkSettings& settings) {
    const auto sink = TRY(Mp4Sink::create(settings));
    const std::uint32_t taken = TRY(feed(*sink, settings));
    TRY(sink->finalize());
    if (taken < fewest_pictures || TRY(validate_playback_mp4(settings.file)).video_sample_count < fewest_pictures)
        return fail("probe_not_enough_frames");

    const auto is_clean = [&] { return check_probe_colours(settings.file, settings.width, settings.height); };
    const bool clean = is_clean();
    if (!clean && !(TRY(fix_picture_order(settings.file)) && is_clean())) return fail("probe_color_decode_failed");
    return EncoderChoice{.mode = settings.tuning, .name = sink->encoder_name(), .corrected = !clean};
}

// Tries all encoders that this machine may have. `copy` gets the video of the one that was chosen.
Result<EncoderChoice> run_encoder_preflight(const SinkSettings& settings, const std::filesystem::path& copy = {}) {
    std::list<Attempt> attempts;
    const auto choice = TRY(choose_encoder(video_encoder_candidates(), [&](std::string_view encoder, auto tuning) {
        const Attempt& attempt = attempts.emplace_back(encoder, tuning);
        if (!is_valid_geometry(settings)) return Result<EncoderChoice>(fail("invalid_probe_geometry"));
        SinkSettings trial = settings;
        trial.file = attempt.file;
        trial.encoder = encoder;
        trial.tuning = tuning;
        // On the processor, whose time is the game's, an encoder does the same at every size.
        if (copy.empty() && !is_hardware_encoder(encoder)) {
            trial.width = std::min(trial.width, 320U);
            trial.height = std::min(trial.height, 180U);
        }
        return try_encoder(trial);
    }));
    if (copy.empty()) return choice;
    const auto chosen = std::ranges::find_if(attempts, [&](const Attempt& attempt) {
        return attempt.encoder == choice.name && attempt.tuning == choice.mode;
    });
    std::error_code failed;
    std::filesystem::copy_file(chosen->file, copy, std::filesystem::copy_options::overwrite_existing, failed);
    if (failed) return fail("probe_copy:" + failed.message());
    return choice;
}

Result<std::unique_ptr<Mp4Sink>> sink_for(SinkSettings settings, const EncoderChoice& choice) {
    settings.encoder = choice.name;
    settings.tuning = choice.mode;
    return Mp4Sink::create(settings);
}

}

Result<EncoderChoice> choose_encoder(std::span<const std::string_view> encoders, const EncoderTrial& trial) {
    std::vector<std::string> failures;
    for (const std::string_view encoder : encoders) {
        std::optional<EncoderChoice> corrected;
        for (const EncoderTuning tuning : {EncoderTuning::tuned, EncoderTuning::driver_defaults}) {
            auto choice = trial(encoder, tuning);
            if (!choice)
                failures.push_back(choice.error().text());
            else if (!choice->corrected)
                return choice;
            else
                corrected = std::move(*choice);
        }
        if (corrected) return *corrected;
    }
    return fail("video_preflight_failed:" + join(failures, " | "));
}

bool check_probe_colours(const std::filesystem::path& file, std::uint32_t width, std::uint32_t height) {
    constexpr std::uint64_t mostly_empty = 90;  // per cent
    const auto seen = inspect_video_frames(file, most_pictures);
    return seen && seen->width == width && seen->height == height && seen->frames.size() >= fewest_pictures &&
           std::ranges::all_of(seen->frames, [](const FrameReport& frame) {
               return !frame.corrupted && frame.bands_matched && frame.zero_share < mostly_empty;
           });
}

ProbeResult run_probe_command(const ProbeRequest& request) {
    ProbeResult result;
    if (const auto card = find_graphics_card()) result.adapter_name = card->name();
    const auto tried = [&]() -> Result<> {
        const EncoderChoice choice = TRY(run_encoder_preflight({.width = request.width,
                                                                .height = request.height,
                                                                .fps = request.fps,
                                                                .bitrate_bps = request.bitrate_bps,
                                                                .audio = request.with_audio},
                                                               request.output_path));
        const PlaybackMp4Summary video = TRY(validate_playback_mp4(request.output_path));
        result.ok = true;
        result.reason = choice.corrected ? "ok_corrected_poc" : "ok";
        result.hardware_encoder_name = choice.name;
        result.supports_nv12_vp = choice.nv12;
        result.supports_fragmented_mp4 = video.fragmented;
        result.audio_aac_ready = video.has_audio_samples;
        result.video_sample_count = video.video_sample_count;
        result.audio_sample_count = video.audio_sample_count;
        return {};
    }();
    if (!tried) result.reason = tried.error().text();
    return result;
}

Result<ReadySink> run_cached_preflight(const SinkSettings& settings) {
    std::optional<PreflightCache> cache;
    if (const auto profile = PreflightProfile::of(settings)) cache.emplace(cache_folder(), *profile);
    if (const auto known = cache ? cache->find() : std::nullopt) {
        if (auto sink = sink_for(settings, *known)) return ReadySink{std::move(*sink), cache};
        cache->forget();
    }
    const EncoderChoice choice = TRY(run_encoder_preflight(settings));
    auto sink = TRY(sink_for(settings, choice));
    if (cache) cache->keep(choice);
    return ReadySink{std::move(sink), cache};
}

}
