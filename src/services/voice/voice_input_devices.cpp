/*
 * Lists the microphones under keys made from their ids, and turns such a key into a recording.
 * Opening a stream resolves the key, and resolving reads the list anew, so a choice rests on the
 * devices of that moment and not on a stored list. The fingerprint travels with both the list and
 * the chosen target, which lets a holder of either compare them.
 */
#include "services/voice/voice_input_devices.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::voice {

namespace {

// Cut before the conversion to hex, so a digest has 24 characters. With "microphone_" before it a
// key has 35, well within the 80 that normalize_device_key keeps.
constexpr std::size_t digest_bytes = 12;

std::string short_digest(std::string_view data) { return to_hex(digest(Digest::sha256, data).substr(0, digest_bytes)); }

// Runs of white space become one space, so "  USB   Mic " is shown as "USB Mic". A blank name gets
// a number instead: the place in the source's own list, counted from 1 before sorting.
std::string label_of(std::string_view name, std::size_t number) {
    constexpr std::size_t longest = 120;
    const auto words = split_white_space(name);
    if (words.empty()) return voice_text("microphone_by_number", fmt::arg("number", number));
    return std::string(first_characters(fmt::format("{}", fmt::join(words, " ")), longest));
}

// Depends on the order of the devices, so it must be taken after sorting. The zero byte after each
// key keeps neighbours apart. Labels don't enter it; a renamed device changes it only by moving to
// another place.
std::string fingerprint_of(const VoiceInputDevices& devices) {
    std::string keys = devices.default_key + '\0';
    for (const VoiceInputDevice& device : devices.devices) keys += device.key + '\0';
    return short_digest(keys);
}

Json descriptor(std::string_view key, std::string_view label, bool is_default, bool is_available) {
    return Json::object({{"key", key}, {"label", label}, {"systemDefault", is_default}, {"available", is_available}});
}

}

std::string normalize_device_key(std::string_view key) {
    constexpr std::size_t longest = 80;
    // Trimmed first, so that leading white space doesn't use up the limit.
    const std::string_view asked = first_characters(trim(key), longest);
    return std::string(asked.empty() ? default_device_key : asked);
}

VoiceInputDevices read_voice_input_devices(const SoundSource& source) {
    VoiceInputDevices found;
    if (const auto list = source.list()) {
        for (const Microphone& microphone : list->microphones) {
            const std::string key = "microphone_" + short_digest(microphone.id);
            // Where the default id matches no listed microphone, default_key stays empty.
            if (microphone.id == list->default_id) found.default_key = key;
            found.devices.push_back({.key = key,
                                     .label = label_of(microphone.name, found.devices.size() + 1),
                                     .id = microphone.id,
                                     .cancels_echo = microphone.cancels_echo});
        }
        if (found.devices.empty()) found.error = no_microphone();
    } else {
        found.error = list.error().cause() == "no_sound_server" ? no_microphone() : voice_text("list_unreadable");
    }
    // False sorts before true, which puts the default first. The key decides between equal labels,
    // so two devices of the same name keep their order whatever order the source lists them in.
    std::ranges::sort(found.devices, {}, [&](const VoiceInputDevice& device) {
        return std::tuple(device.key != found.default_key, std::string_view(device.label),
                          std::string_view(device.key));
    });
    found.fingerprint = fingerprint_of(found);
    return found;
}

// The first entry stands for the system's choice and is available only while there is a default.
// The device behind it follows under its own key, also marked as default: two microphones give
// three entries.
Json VoiceInputDevices::to_json() const {
    Json list =
        Json::array({descriptor(default_device_key, voice_text("default_microphone"), true, !default_key.empty())});
    for (const VoiceInputDevice& device : devices)
        list.push(descriptor(device.key, device.label, device.key == default_key, true));
    return Json::object({{"schemaVersion", "tarnivel_companion_voice_input_device_catalog_v1"},
                         {"systemDefaultKey", default_device_key},
                         {"systemDefaultDeviceKey", default_key},
                         {"fingerprint", fingerprint},
                         {"devices", std::move(list)},
                         {"error", error}});
}

Result<> VoiceInputDevices::check_available() const {
    if (devices.empty()) return fail(error);
    return {};
}

// A key that isn't found leads to the default device with fallback_used set. Asking for the
// default takes the same path without the mark, since nothing was replaced.
Result<CaptureTarget> resolve_capture_target(const SoundSource& source, std::string_view key) {
    const VoiceInputDevices found = read_voice_input_devices(source);
    const std::string asked = normalize_device_key(key);
    const bool takes_default = asked == default_device_key;
    auto device = takes_default ? found.devices.end() : std::ranges::find(found.devices, asked, &VoiceInputDevice::key);
    const bool is_missing = device == found.devices.end();
    if (is_missing) device = std::ranges::find(found.devices, found.default_key, &VoiceInputDevice::key);
    // The list can hold devices and still have no default. Then error is empty, and the text for a
    // missing microphone takes its place.
    if (device == found.devices.end()) return fail(found.error.empty() ? no_microphone() : found.error);
    return CaptureTarget{*device, found.fingerprint, is_missing && !takes_default};
}

Result<VoiceInputStream> open_voice_input_stream(const SoundSource& source, std::string_view key,
                                                 MicrophoneListener listener) {
    CaptureTarget target = TRY(resolve_capture_target(source, key));
    // Must come before target is moved into the result, because the id is read from it.
    auto recording = source.record(target.device.id, std::move(listener));
    if (!recording) return fail(voice_text("not_capturing"));
    return VoiceInputStream{std::move(target), *std::move(recording)};
}

// Ids that differ only after their 128th character become the same.
std::string voice_id(std::string_view given) {
    constexpr std::size_t longest = 128;
    return std::string(first_characters(trim(given), longest));
}

}
