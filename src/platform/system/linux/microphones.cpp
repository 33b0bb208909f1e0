#include "platform/system/microphones.hpp"
#include "platform/system/linux/sound_server.hpp"

namespace tarnivel {

namespace {

constexpr std::uint32_t samples_at_once = 512;  // 32 ms

std::string text_or_empty(const char* text) { return text ? text : ""; }

void take_default(pa_context*, const pa_server_info* server, void* list) {
    if (server) static_cast<MicrophoneList*>(list)->default_id = text_or_empty(server->default_source_name);
}

void take_source(pa_context*, const pa_source_info* source, int, void* list) {
    if (!source) return;
    // What a loudspeaker plays can be recorded as well, but nobody speaks there.
    if (text_or_empty(pa_proplist_gets(source->proplist, PA_PROP_DEVICE_CLASS)) == "monitor") return;
    static_cast<MicrophoneList*>(list)->microphones.push_back(
        {.id = source->name,
         .name = text_or_empty(source->description),
         .cancels_echo = text_or_empty(source->driver) == "module-echo-cancel.c"});
}

class Recording : public MicrophoneRecording {
public:
    explicit Recording(MicrophoneListener listener) : listener_(std::move(listener)) {}

    Result<> open(const std::string& id) {
        TRY(server_.connect());
        constexpr pa_sample_spec form{.format = PA_SAMPLE_FLOAT32NE, .rate = microphone_sample_rate, .channels = 1};
        pa_buffer_attr buffer;
        std::memset(&buffer, 0xff, sizeof buffer);  // as the server likes
        buffer.fragsize = samples_at_once * sizeof(float);
        stream_.reset(pa_stream_new(server_.context(), "Voice input", &form, nullptr));
        pa_stream_set_read_callback(stream_.get(), take_samples, this);
        // Moved to another device, it would go on under the wrong name.
        constexpr auto flags = static_cast<pa_stream_flags_t>(PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE);
        if (pa_stream_connect_record(stream_.get(), id.c_str(), &buffer, flags) < 0)
            return fail("microphone_unavailable");
        TRY(server_.wait([this] { return pa_stream_get_state(stream_.get()) != PA_STREAM_CREATING; }));
        if (!is_open()) return fail("microphone_unavailable");
        tasks_.start("microphone", [this](const Scope& scope) {
            server_.serve(scope, [this] { return is_open(); });
            if (!scope.stopping()) listener_.lost();
        });
        return {};
    }

private:
    bool is_open() const { return pa_stream_get_state(stream_.get()) == PA_STREAM_READY; }

    static void take_samples(pa_stream* stream, std::size_t, void* recording) {
        const void* data = nullptr;
        std::size_t size = 0;
        while (pa_stream_peek(stream, &data, &size) >= 0 && size > 0) {
            const std::size_t count = size / sizeof(float);
            const auto& heard = static_cast<Recording*>(recording)->listener_.heard;
            if (data)
                heard({static_cast<const float*>(data), count});
            else  // the server has lost some
                heard(std::vector<float>(count));
            pa_stream_drop(stream);
        }
    }

    const MicrophoneListener listener_;
    SoundServer server_;
    HeldSound<pa_stream> stream_;
    TaskPool tasks_;
};

}

Result<MicrophoneList> list_microphones() {
    SoundServer server;
    TRY(server.connect());
    MicrophoneList list;
    TRY(server.wait(HeldSound<pa_operation>(pa_context_get_server_info(server.context(), take_default, &list))));
    TRY(server.wait(HeldSound<pa_operation>(pa_context_get_source_info_list(server.context(), take_source, &list))));
    if (std::ranges::find(list.microphones, list.default_id, &Microphone::id) == list.microphones.end())
        list.default_id.clear();
    return list;
}

Result<std::unique_ptr<MicrophoneRecording>> record_microphone(const std::string& id, MicrophoneListener listener) {
    auto recording = std::make_unique<Recording>(std::move(listener));
    TRY(recording->open(id));
    return recording;
}

}
