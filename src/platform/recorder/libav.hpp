/*
 * Gives the library's C objects an owner: Held releases each kind by its own function, check_av
 * turns a negative answer into a failure with the library's words, and AvOptions holds the
 * settings for a call.
 */
#pragma once
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/buffer.h>
#include <libavutil/opt.h>
}
#include <initializer_list>
#include <memory>
#include <string>
#include <utility>
#include "base/core/result.hpp"

// What belongs to the library that encodes and writes videos, held and released. Only for its own callers' sources.
namespace tarnivel::recorder {

struct ReleaseAv {
    void operator()(AVFrame* frame) const { ::av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { ::av_packet_free(&packet); }
    void operator()(AVBufferPool* pool) const { ::av_buffer_pool_uninit(&pool); }
    void operator()(AVBufferRef* buffer) const { ::av_buffer_unref(&buffer); }
    void operator()(AVCodecContext* encoder) const { ::avcodec_free_context(&encoder); }
    // The output is closed first, as freeing the context doesn't close it and would lose the
    // pointer to it.
    void operator()(AVFormatContext* file) const {
        ::avio_closep(&file->pb);
        ::avformat_free_context(file);
    }
};
template <class T>
using Held = std::unique_ptr<T, ReleaseAv>;

inline Result<> check_av(std::string_view code, int answer) {
    // Answers above zero are successes too, for some functions return a count or a size.
    if (answer >= 0) return {};
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    ::av_strerror(answer, text, sizeof text);
    return fail(std::string(code) + ":" + text);
}

class AvOptions {
public:
    AvOptions(std::initializer_list<std::pair<const char*, const char*>> values = {}) {
        for (const auto& [name, value] : values) ::av_dict_set(&values_, name, value, 0);
    }
    ~AvOptions() { ::av_dict_free(&values_); }
    AvOptions(const AvOptions&) = delete;
    // The library needs the address, because it may replace the dictionary by one of the options
    // that it didn't take.
    AVDictionary** get() { return &values_; }

private:
    AVDictionary* values_ = nullptr;
};

}
