#include "platform/recorder/preflight_cache.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/libav.hpp"
#include "platform/recorder/linux/graphics_card.hpp"

namespace tarnivel::recorder {

namespace {

constexpr std::size_t largest_entry = 4096;
constexpr std::array<std::string_view, 2> tuning_names = {"Tuned", "DriverDefaults"};  // by their values

std::string text_of_profile(const PreflightProfile& profile) {
    constexpr int revision = 1;  // of this layout
    return JsonWriter()
        .object()
        .member("revision", revision)
        .member("windows", profile.system)
        .member("pci", Json::Items{profile.pci[0], profile.pci[1], profile.pci[2], profile.pci[3]})
        .member("driver", profile.driver)
        .member("width", profile.width)
        .member("height", profile.height)
        .member("fps", profile.fps)
        .member("bitrate", profile.bitrate)
        .member("audio", profile.audio)
        .member("nv12", true)
        .end()
        .text();
}

std::string text_of_choice(const EncoderChoice& choice) {
    return JsonWriter()
        .object()
        .member("mode", tuning_names[static_cast<std::size_t>(choice.mode)])
        .member("name", choice.name)
        .member("nv12", choice.nv12)
        .member("corrected", choice.corrected)
        .end()
        .text();
}

std::string entry(std::string_view profile, std::string_view choice) {
    return fmt::format(R"({{"profile":{},"choice":{}}})", profile, choice);
}

}

std::optional<PreflightProfile> PreflightProfile::of(const SinkSettings& settings) {
    const auto card = find_graphics_card();
    if (!card) return {};
    return PreflightProfile{.system = ::avcodec_version(),
                            .pci = card->pci,
                            .driver = card->driver,
                            .width = settings.width,
                            .height = settings.height,
                            .fps = settings.fps,
                            .bitrate = settings.bitrate_bps,
                            .audio = settings.audio};
}

PreflightCache::PreflightCache(const std::filesystem::path& folder, const PreflightProfile& profile)
    : file_(folder / "Tarnivel" / "recording-preflight" /
            fmt::format("{:04x}-{:04x}-{}x{}-{}-{}-{:d}-1.json", profile.pci[0], profile.pci[1], profile.width,
                        profile.height, profile.fps, profile.bitrate, profile.audio)),
      profile_(text_of_profile(profile)) {}

std::optional<EncoderChoice> PreflightCache::find() const {
    const auto text = read_file(file_, largest_entry);
    if (!text) return {};
    const auto document = parse_json(*text, {.refuse_equal_keys = true});
    if (!document) return {};
    const Json& stored = (*document)["choice"];
    const auto mode = std::ranges::find(tuning_names, stored["mode"].as_text());
    if (mode == tuning_names.end()) return {};
    const EncoderChoice choice{.mode = static_cast<EncoderTuning>(mode - tuning_names.begin()),
                               .name = std::string(stored["name"].as_text().value_or("")),
                               .nv12 = stored["nv12"].as_bool().value_or(false),
                               .corrected = stored["corrected"].as_bool().value_or(false)};
    // Whatever else the file says, or says in another way, was written for something else.
    const bool fits = choice.nv12 && !trim(choice.name).empty() && is_hardware_encoder(choice.name) &&
                      *document == parse_json(entry(profile_, text_of_choice(choice))).value();
    return fits ? std::optional(choice) : std::nullopt;
}

void PreflightCache::keep(const EncoderChoice& choice) const {
    if (!is_hardware_encoder(choice.name)) return;
    const std::string text = entry(profile_, text_of_choice(choice));
    if (text.size() <= largest_entry)
        static_cast<void>(replace_file(file_, text, {.temporary_name = random_uuid() + ".tmp"}));
}

void PreflightCache::forget() const {
    std::error_code ignored;
    std::filesystem::remove(file_, ignored);
}

}
