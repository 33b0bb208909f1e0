/*
 * Holds what is collected of each reminder under one budget of bytes that all of them share. A
 * reminder has to be added before a rule, a frame or a sound can be kept for it, and what a page
 * hands over goes into a moment that is still being taken. Accepted data is charged to the budget
 * and never given back, so a full store stays full.
 */
#include "services/recording/moments/live_moments.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::recording {

namespace {

// The audio limit counts characters of base64, which makes about 180000 bytes once decoded.
constexpr std::size_t most_collected = 48, most_frames = 58, longest_id = 128, longest_audio = 240'000;
constexpr std::uint64_t most_bytes = 16'777'216;
constexpr std::uint64_t taking_ms = 26'000;  // after the delivery
constexpr std::string_view webm_signature = "\x1A\x45\xDF\xA3";

}

std::optional<LiveMomentKey> live_moment_key(const Json& record) {
    const std::string_view fire = text_of(record["fireId"]), rule = text_of(record["ruleId"]);
    if (fire.empty() || rule.empty() || fire.size() > longest_id || rule.size() > longest_id) return {};
    return LiveMomentKey{std::string(fire), std::string(rule)};
}

const LiveAudio* LiveMoment::audio_of(bool speech) const {
    const auto found = std::ranges::find(audio, speech, &LiveAudio::speech);
    return found == audio.end() ? nullptr : &*found;
}

// Unsigned, so it would wrap if more than the limit were ever charged. Whoever adds to the count
// has to compare with this first.
std::uint64_t LiveMoments::room() const { return most_bytes - bytes_; }

bool LiveMoments::add(const LiveMomentKey& key, const Json& delivery, std::uint64_t now_ms) {
    if (moments_.size() >= most_collected || room() == 0) return false;
    const auto [entry, is_new] = moments_.try_emplace(key);
    if (is_new) {
        entry->second.delivered_at_ms = now_ms;
        entry->second.sound = delivery["sound"].is_text();
        // Anything but a plain false counts as spoken, also when the field is missing. A sound has
        // to be named.
        entry->second.spoken = delivery["speak"].as_bool() != false;
    }
    return is_new;
}

void LiveMoments::keep_rule(const LiveMomentKey& key, const Json& rule) {
    const auto found = moments_.find(key);
    if (found != moments_.end() && found->second.rule.is_null()) found->second.rule = rule;
}

const LiveMoment* LiveMoments::find(const LiveMomentKey& key) const {
    const auto found = moments_.find(key);
    return found == moments_.end() ? nullptr : &found->second;
}

LiveMoment* LiveMoments::taking(const LiveMomentKey& key, std::uint64_t now_ms) {
    const auto found = moments_.find(key);
    // Exactly 26 seconds after the delivery is still in time.
    if (found == moments_.end() || room() == 0 || ms_since(found->second.delivered_at_ms, now_ms) > taking_ms)
        return nullptr;
    return &found->second;
}

bool LiveMoments::confirm_frame(LiveMoment& moment, const Json& payload, std::uint64_t now_ms) {
    constexpr std::uint64_t oldest = 500;
    // The pending frame is taken out whatever the checks say, so it can be confirmed once, and a
    // refused one is lost.
    const std::optional<LiveFrame> frame = std::exchange(moment.pending, std::nullopt);
    if (!frame || payload["tick"].as_u64() != frame->time_ms || ms_since(frame->time_ms, now_ms) > oldest ||
        frame->image->size() > room())
        return false;
    // A repeated frame keeps the older time of its picture and shares the image, so it costs
    // nothing. A picture taken at 5000 is charged with its frame at 5000, but not with the
    // repetition at 5300.
    if (frame->sampled == frame->time_ms) bytes_ += frame->image->size();
    moment.frames.push_back(*frame);
    return true;
}

bool LiveMoments::add_audio(LiveMoment& moment, const Json& payload, std::uint64_t now_ms) {
    constexpr std::uint64_t shortest = 40, longest = 12'500;
    const std::string_view data = text_of(payload["audio"]);
    const auto elapsed = payload["elapsed"].as_u64();
    const auto speech = payload["speech"].as_bool();
    const double volume = payload["volume"].as_f64().value_or(0);
    // The page tells how long ago the sound began: 1500 at a time of 20000 means a start at 18500.
    // Elapsed is compared with the present time before the subtraction, which would wrap
    // otherwise. The negated range also refuses a volume that is not a number. A moment takes one
    // sound and one spoken line at most, and only what its delivery announced.
    if (!elapsed || *elapsed < shortest || *elapsed > longest || *elapsed > now_ms ||
        now_ms - *elapsed < moment.delivered_at_ms || !(volume > 0 && volume <= 1) || !speech ||
        !(*speech ? moment.spoken : moment.sound) || moment.audio_of(*speech) || data.size() > longest_audio ||
        data.size() > room())
        return false;
    // Decoded after the length was checked, which bounds the work. This only tests the signature;
    // the text is what is stored and charged.
    const auto decoded = from_base64(data);
    if (!decoded || !decoded->starts_with(webm_signature)) return false;
    moment.audio.push_back({std::string(data), now_ms - *elapsed, volume, *speech});
    bytes_ += data.size();
    return true;
}

bool takes_frame(const LiveMoment& moment, std::uint64_t now_ms) {
    constexpr std::uint64_t shortest_pause = 120;
    // The test for an empty list has to come first, since back() needs a frame.
    return moment.frames.size() < most_frames &&
           (moment.frames.empty() || ms_since(moment.frames.back().time_ms, now_ms) >= shortest_pause);
}

std::optional<LiveFrame> repeated_frame(const LiveMoment& moment, const GameRect& rect, std::uint64_t sampled,
                                        std::uint64_t now_ms) {
    constexpr std::uint64_t oldest_frame = 420, oldest_picture = 1399;
    if (moment.frames.empty()) return {};
    const LiveFrame& last = moment.frames.back();
    // Two ages are checked because each repetition renews the frame's time but not the picture's.
    // A picture of 5000 may be repeated at 5400, 5800 and 6200; at 6600 the last frame is 400 old,
    // but the picture is 1600 old and is refused.
    if (last.sampled != sampled || last.rect != rect || ms_since(last.time_ms, now_ms) > oldest_frame ||
        ms_since(last.sampled, now_ms) > oldest_picture)
        return {};
    return LiveFrame{last.image, now_ms, rect, sampled};
}

}
