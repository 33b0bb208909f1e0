/*
 * Turns commands and events into JSON text and back. Writing names the message under "cmd" or
 * "event" by its place in the variant, and reading looks that name up to create the alternative at
 * the same place. Both then hand the message to its members(), which calls Writing or Reading for
 * each key, so the two directions use the same names. Tags, routes and the texts of enumerations
 * are found by position, so their order has to follow that of the types.
 */
#include "platform/recorder/messages.hpp"
#include <array>
#include <limits>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

namespace tarnivel::recorder {

namespace {

struct Route {
    std::string_view text, display_name, backend;
};
// A route's value is its place here, so this table and CaptureRouteMode have to keep the same
// order: the value 1 is written as "dda_client_roi".
constexpr Route routes[] = {
    {"wgc_window_borderless", "WgcWindowBorderless", "windows_graphics_capture_game_window"},
    {"dda_client_roi", "DdaClientRoi", "dxgi_desktop_duplication_game_client"},
    {"wgc_window_compat", "WgcWindowCompat", "windows_graphics_capture_game_window_compat"},
};

// The texts of each enumeration, in the order of its values
constexpr auto texts_of(CaptureRouteMode) { return std::array{routes[0].text, routes[1].text, routes[2].text}; }
constexpr auto texts_of(AudioCapturePreference) { return std::to_array<std::string_view>({"game_audio", "disabled"}); }
// Only the order links a text to its value, so a value added in the middle needs its text at the
// same place.
constexpr auto texts_of(AudioCaptureBackend) {
    return std::to_array<std::string_view>({"wasapi_process_loopback", "wasapi_system_loopback", "disabled"});
}

// Each message names its members once, for writing and for reading.
template <class Given, class Record>
concept Is = std::same_as<std::remove_const_t<Given>, Record>;

// Is drops const, so one function takes both the constant message that is written and the fresh
// one that is read into. A new field has to be named here, or it is neither sent nor filled.
void members(auto& of, Is<StartRequest> auto& m) {
    of("sessionId", m.session_id);
    of("targetHwnd", m.target_hwnd);
    of("targetPid", m.target_pid);
    of("monitorHandle", m.monitor_handle);
    of("outputPath", m.output_path);
    of("outputWidth", m.output_width);
    of("outputHeight", m.output_height);
    of("fps", m.fps);
    of("bitrateBps", m.bitrate_bps);
    of("preferredRoutes", m.preferred_routes);
    of("audioPreference", m.audio_preference);
    of("firstFrameTimeoutMs", m.first_frame_timeout_ms);
}
// These four have the same single member, so only the tag tells them apart.
template <class Message>
requires(Is<Message, Pause> || Is<Message, Resume> || Is<Message, Paused> || Is<Message, Resumed>)  //
    void members(auto& of, Message& m) {
    of("ack_id", m.ack_id);
}
void members(auto& of, Is<RequestSnapshot> auto& m) {
    of("request_id", m.request_id);
    of("png_path", m.png_path);
}
// Only the tag is written for it.
void members(auto&, Is<Stop> auto&) {}
// The keys of the start command, the probe and its result are in camel case, while the other
// messages use underscores. Both ends have to spell them exactly so.
void members(auto& of, Is<ProbeRequest> auto& m) {
    of("outputPath", m.output_path);
    of("width", m.width);
    of("height", m.height);
    of("fps", m.fps);
    of("bitrateBps", m.bitrate_bps);
    of("withAudio", m.with_audio);
}
void members(auto& of, Is<Started> auto& m) {
    of("capture_backend", m.capture_backend);
    of("route", m.route);
    of("encoder_name", m.encoder_name);
    of("adapter_name", m.adapter_name);
    of("audio_backend", m.audio_backend);
    of("audio_warning", m.audio_warning);
    of("width", m.width);
    of("height", m.height);
    of("fps", m.fps);
    of("bitrate_bps", m.bitrate_bps);
    of("fallback_reason", m.fallback_reason);
}
void members(auto& of, Is<FirstFrame> auto& m) {
    of("observed_at_unix_ms", m.observed_at_unix_ms);
    of("first_qpc_100ns", m.first_qpc_100ns);
    of("source_width", m.source_width);
    of("source_height", m.source_height);
}
void members(auto& of, Is<Progress> auto& m) {
    of("frame_count", m.frame_count);
    of("dropped_frames", m.dropped_frames);
    of("last_media_sec", m.last_media_sec);
    of("last_qpc_100ns", m.last_qpc_100ns);
    of("source_width", m.source_width);
    of("source_height", m.source_height);
    of("audio_packets", m.audio_packets);
    of("audio_backend", m.audio_backend);
    of("audio_warning", m.audio_warning);
    of("capture_backend", m.capture_backend);
    of("route", m.route);
    of("fallback_reason", m.fallback_reason);
}
void members(auto& of, Is<Interruption> auto& m) {
    of("kind", m.kind);
    of("observed_at_unix_ms", m.observed_at_unix_ms);
    of("width", m.width);
    of("height", m.height);
    of("reason", m.reason);
}
void members(auto& of, Is<Recovered> auto& m) {
    of("observed_at_unix_ms", m.observed_at_unix_ms);
    of("width", m.width);
    of("height", m.height);
}
void members(auto& of, Is<RouteChanged> auto& m) {
    of("capture_backend", m.capture_backend);
    of("route", m.route);
    of("fallback_reason", m.fallback_reason);
}
void members(auto& of, Is<SnapshotReady> auto& m) {
    of("request_id", m.request_id);
    of("png_path", m.png_path);
    of("width", m.width);
    of("height", m.height);
    of("source_capture_qpc_100ns", m.source_capture_qpc_100ns);
    of("captured_at_unix_ms", m.captured_at_unix_ms);
}
void members(auto& of, Is<SnapshotSkipped> auto& m) {
    of("request_id", m.request_id);
    of("reason", m.reason);
}
void members(auto& of, Is<Stopped> auto& m) {
    of("frame_count", m.frame_count);
    of("dropped_frames", m.dropped_frames);
    of("audio_packets", m.audio_packets);
    of("has_audio", m.has_audio);
    of("audio_warning", m.audio_warning);
    of("reason", m.reason);
    of("source_closed_unexpectedly", m.source_closed_unexpectedly);
}
void members(auto& of, Is<ProbeResult> auto& m) {
    of("ok", m.ok);
    of("reason", m.reason);
    of("hardwareEncoderName", m.hardware_encoder_name);
    of("adapterName", m.adapter_name);
    of("supportsNv12Vp", m.supports_nv12_vp);
    of("supportsFragmentedMp4", m.supports_fragmented_mp4);
    of("audioAacReady", m.audio_aac_ready);
    of("videoSampleCount", m.video_sample_count);
    of("audioSampleCount", m.audio_sample_count);
}
void members(auto& of, Is<Fatal> auto& m) {
    of("code", m.code);
    of("detail", m.detail);
}

constexpr std::string_view command_tags[] = {"start", "pause", "resume", "request_snapshot", "stop", "probe"};
constexpr std::string_view event_tags[] = {
    "started", "first_frame",    "progress",         "interruption", "recovered",       "route_changed", "paused",
    "resumed", "snapshot_ready", "snapshot_skipped", "stopped",      "probe_completed", "fatal"};
// These compare the counts only. Two tags in exchanged places would still compile, and one message
// would be read as another.
static_assert(std::size(command_tags) == std::variant_size_v<HostCommand>);
static_assert(std::size(event_tags) == std::variant_size_v<WorkerEvent>);

struct Writing {
    JsonWriter& writer;
    // Once false it stays false, as a good path later on doesn't make up for a bad one.
    bool is_unicode = true;

    template <class T>
    void operator()(std::string_view key, const T& value) {
        writer.member(key, json_of(value));
    }

    template <class T>
    Json json_of(const T& value) {
        if constexpr (std::is_enum_v<T>) {
            return texts_of(value)[static_cast<std::size_t>(value)];
        } else if constexpr (std::same_as<T, std::filesystem::path>) {
            // A file name on Linux may hold bytes that aren't UTF-8, which JSON text can't carry.
            // The null that takes its place never gets out, for write() then refuses the whole
            // message.
            is_unicode = is_unicode && is_utf8(value.native());
            return is_unicode ? Json(value.native()) : Json();
        } else if constexpr (std::same_as<T, std::vector<CaptureRouteMode>>) {
            Json list = Json::array();
            for (const CaptureRouteMode route : value) list.push(json_of(route));
            return list;
        } else {
            return value;
        }
    }
};

struct Reading {
    const Json& document;
    // Reading goes on after a failure, so this ends as the last bad member: with both fps and
    // bitrateBps wrong in a start command, the failure names bitrateBps.
    std::string_view failed = {};  // the member that can't be read

    template <class T>
    void operator()(std::string_view key, T& value) {
        if (!read(document[key], value)) failed = key;
    }

    template <class T>
    static bool read(const Json& json, std::optional<T>& value) {
        // Null leaves the optional as it was. Anything else must be readable as the inner type, so
        // a wrong value isn't taken for an absent one.
        return json.is_null() || read(json, value.emplace());
    }
    static bool read(const Json& json, std::vector<CaptureRouteMode>& values) {
        // One unreadable item fails the whole list. An empty array is accepted, but a value that
        // isn't an array is not.
        for (const Json& item : json.items())
            if (!read(item, values.emplace_back())) return false;
        return json.is_array();
    }
    template <class T>
    static bool read(const Json& json, T& value) {
        if constexpr (std::is_enum_v<T>) {
            constexpr auto texts = texts_of(T{});
            const auto found = std::ranges::find(texts, json.as_text());
            // The place of the text is the value: "disabled" is 1 as an audio preference. An
            // unknown text gives a number past the last value, but the false that follows makes
            // read_as() drop the message.
            value = static_cast<T>(found - texts.begin());
            return found != texts.end();
        } else if constexpr (std::same_as<T, bool>) {
            return take(json.as_bool(), value);
        } else if constexpr (std::same_as<T, double>) {
            return take(json.as_f64(), value);
        } else if constexpr (std::same_as<T, std::int64_t>) {
            return take(json.as_i64(), value);
        } else if constexpr (std::unsigned_integral<T>) {
            // The limit is checked before the number is narrowed: 4294967296 fails for a member of
            // 32 bits instead of becoming 0. An empty optional compares as less than every number,
            // so what isn't an unsigned number passes here and is refused by take().
            return json.as_u64() <= std::numeric_limits<T>::max() && take(json.as_u64(), value);
        } else {
            return take(json.as_text(), value);
        }
    }
    template <class T>
    static bool take(const auto& read, T& value) {
        // With nothing to take, the value stays as it was.
        if (read) value = static_cast<T>(*read);
        return read.has_value();
    }
};

template <class Message>
Result<std::string> write(std::string_view tag, std::span<const std::string_view> tags, const Message& message) {
    JsonWriter writer;
    // The variant's index chooses the tag, so index 4 of a command is written as "stop".
    writer.object().member(tag, tags[message.index()]);
    Writing writing{writer};
    std::visit([&](const auto& content) { members(writing, content); }, message);
    // This is known only after all members have been visited, and the text is then given up as a
    // whole.
    if (!writing.is_unicode) return fail("path contains invalid UTF-8 characters");
    return writer.end().text();
}

// Turns an index known only at run time into a type, by calling itself with the next index until
// it meets the wanted one: "resume" stops at 2. An unknown tag comes as the count of alternatives,
// so it runs past them all and ends in the failure.
template <class Message, std::size_t index = 0>
Result<Message> read_as(std::size_t wanted, const Json& document) {
    if constexpr (index < std::variant_size_v<Message>) {
        if (index != wanted) return read_as<Message, index + 1>(wanted, document);
        std::variant_alternative_t<index, Message> content;
        Reading reading{document};
        members(reading, content);
        // A message with an unreadable member is dropped whole, so callers never see one that is
        // half filled.
        if (!reading.failed.empty()) return fail("invalid member " + std::string(reading.failed));
        return content;
    } else {
        return fail("unknown message");
    }
}

template <class Message>
Result<Message> read(std::string_view tag, std::span<const std::string_view> tags, std::string_view line) {
    // A key that is given twice is refused, since it would be unclear which value counts. Keys
    // that no member asks for are ignored.
    const Json document = TRY(parse_json(line, {.refuse_equal_keys = true}));
    // Without a known tag this is the end, whose distance from the beginning is the number of tags
    // and fits no alternative.
    const auto found = std::ranges::find(tags, document[tag].as_text());
    return read_as<Message>(static_cast<std::size_t>(found - tags.begin()), document);
}

}

// The route has to be one of the enumeration's values, as it is used as an index.
std::string_view route_display_name(CaptureRouteMode route) {
    return routes[static_cast<std::size_t>(route)].display_name;
}
std::string_view capture_backend_name(CaptureRouteMode route) {
    return routes[static_cast<std::size_t>(route)].backend;
}

// No command has a member "event" and no event has one named "cmd", so a line that is read as the
// wrong kind fails as an unknown message.
Result<std::string> write_command(const HostCommand& command) { return write("cmd", command_tags, command); }
Result<HostCommand> read_command(std::string_view line) { return read<HostCommand>("cmd", command_tags, line); }
Result<std::string> write_event(const WorkerEvent& event) { return write("event", event_tags, event); }
Result<WorkerEvent> read_event(std::string_view line) { return read<WorkerEvent>("event", event_tags, line); }

}
