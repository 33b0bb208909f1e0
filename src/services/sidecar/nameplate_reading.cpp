/*
 * Turns small pictures of names into champions, in a background task that handles one frame at a
 * time. A job is dropped if its frame is the latest one read or another is still being read;
 * otherwise the task checks it against its roster, decodes the pictures, recognises their text and
 * looks that up among the match's names. The result replaces the latest one under a lock, while
 * the recognizer and the time of the last attempt to make it are guarded by the single permit.
 */
#include "services/sidecar/nameplate_reading.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr Duration retry_after = 30s;
// The longest text fits the largest picture: 260 by 40 pixels of 3 bytes are 31,200 bytes, which
// base64 turns into 41,600 characters.
constexpr std::size_t most_crops = 5, longest_base64 = 41'600;
constexpr double least_confidence = 0.88;

std::optional<std::uint32_t> pixels_of(const Json& value) {
    const auto pixels = value.as_u64();
    return pixels && *pixels <= UINT32_MAX ? std::optional(static_cast<std::uint32_t>(*pixels)) : std::nullopt;
}

bool can_be_name(std::uint32_t width, std::uint32_t height) {
    return width >= 6 && width <= 260 && height >= 4 && height <= 40;
}

// The length is checked before decoding, so an oversized text costs no work. Afterwards the bytes
// must match the stated size exactly, 3 for each pixel.
std::optional<BgrFrame> decode_crop(std::string_view text, std::uint32_t width, std::uint32_t height) {
    if (text.size() > longest_base64) return {};
    const auto pixels = from_base64(text);
    if (!pixels || pixels->size() != std::size_t{3} * width * height) return {};
    return BgrFrame{static_cast<int>(width), static_cast<int>(height), {pixels->begin(), pixels->end()}};
}

// The one champion whom the name can mean. A part of a longer name could also be that one, cut off.
std::string champion_by_name(std::string_view name, const NameplateLevelRoster& roster) {
    const auto found = roster.names.find(name);
    if (found == roster.names.end() || found->second.size() != 1 || !*found->second.begin()) return {};
    const auto& champion = *found->second.begin();
    // If "ann" was read and another player is called "joanna", the picture may show a piece of
    // that longer name, so nothing is returned. An unknown champion behind the longer name also
    // counts as a different one.
    for (const auto& [other, champions] : roster.names)
        if (other.contains(name) && std::ranges::any_of(champions, [&](const auto& key) { return key != champion; }))
            return {};
    return *champion;
}

std::string match_nameplate_text(const BgrFrame& crop, const NameplateLevelRoster& roster, TextRecognizer& recognizer) {
    const auto read = recognizer.recognize_text(crop);
    // Put as a negated range so that a confidence that is NaN fails too.
    if (!read || !(read->confidence >= least_confidence && read->confidence <= 1)) return {};
    const auto name = normalize_nameplate_name(read->text);
    return name ? champion_by_name(*name, roster) : std::string();
}

// Light letters become dark ones on a light ground.
void invert_contrast(BgrFrame& crop) {
    constexpr int dark = 100, light = 228;
    // The darkest channel decides, so saturated colours count as ground: 100 or less becomes 255,
    // 164 becomes 127, and 228 or more becomes 0. The result stays within a byte.
    for (std::size_t i = 0; i + 2 < crop.pixels.size(); i += 3) {
        const auto pixel = std::span(crop.pixels).subspan(i, 3);
        const int least = std::ranges::min(pixel);
        const int value = least >= light ? 0 : 255 - 2 * std::max(least - dark, 0);
        std::ranges::fill(pixel, static_cast<std::uint8_t>(value));
    }
}

}

// The second attempt runs only if the first names no champion. The crop is taken by value because
// it is inverted in place.
std::string recognize_nameplate_crop(BgrFrame crop, const NameplateLevelRoster& roster, TextRecognizer& recognizer) {
    std::string champion = match_nameplate_text(crop, roster, recognizer);
    if (!champion.empty()) return champion;
    invert_contrast(crop);
    return match_nameplate_text(crop, roster, recognizer);
}

void NameplateReader::start(TaskPool& tasks, Job job) {
    // A frame whose reading gave no result isn't remembered here, so it can be started again.
    if (const auto latest = latest_.lock(); *latest && (*latest)->frame_key == job.frame_key) return;
    auto permit = turn_.try_acquire();
    if (!permit) return;
    // The closure holds the permit, so the turn lasts as long as the task's function does. It also
    // holds a plain `this`, so the reader has to outlive the task.
    tasks.start("nameplates", [this, job = std::move(job),
                               turn = std::make_shared<Semaphore::Permit>(*std::move(permit))](const Scope& scope) {
        // The lock is taken after the slow work, so `latest` doesn't wait for a recognition. A
        // refused job overwrites the earlier result with nothing.
        auto recognition = recognize_enemy_nameplates(job, scope.clock().now());
        *latest_.lock() = std::move(recognition);
    });
}

bool NameplateReader::has_recognizer(TimePoint now) {
    if (recognizer_) return true;
    if (last_attempt_ && now - *last_attempt_ < retry_after) return false;
    // Noted before the attempt, so that a failure also starts the 30 seconds of waiting.
    last_attempt_ = now;
    if (auto made = make_recognizer_()) recognizer_ = *std::move(made);
    return recognizer_ != nullptr;
}

std::optional<NameplateRecognition> NameplateReader::recognize_enemy_nameplates(const Job& job, TimePoint now) {
    const auto crops = job.crops.items();
    // Places 4 and 5 are where `nameplate_frame_key` puts the context and the game. The recognizer
    // comes last, so a job that is refused anyway doesn't cause one to be made.
    if (job.frame_key[4] != Json(job.roster.context_id) || job.frame_key[5] != Json(job.roster.game_id) ||
        crops.empty() || crops.size() > most_crops || !has_recognizer(now))
        return {};

    NameplateRecognition recognition{.frame_key = job.frame_key};
    // These views point into the job's crops, which outlive the loop.
    std::set<std::string_view> ids;
    for (const Json& crop : crops) {
        // What no sidecar writes says that nothing of it can be trusted; a damaged picture only tells of itself.
        const auto id = crop["id"].as_text();
        const auto width = pixels_of(crop["width"]), height = pixels_of(crop["height"]);
        if (!id || !ids.insert(*id).second || !width || !height) return {};
        if (!can_be_name(*width, *height)) continue;
        const auto text = crop["bgr"].as_text();
        if (!text) return {};
        auto picture = decode_crop(*text, *width, *height);
        if (!picture) continue;
        std::string champion = recognize_nameplate_crop(*std::move(picture), job.roster, *recognizer_);
        if (!champion.empty()) recognition.champion_by_hero_id.emplace(*id, std::move(champion));
    }
    // Even without any champion this is a result, and it keeps the same frame from being read
    // again.
    return recognition;
}

}
