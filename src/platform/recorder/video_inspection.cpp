/*
 * Decodes the first pictures of a video and samples each on a coarse grid. An Inspector serves one
 * run: packets go from the container to the decoder, decoded frames to add(), and reports gather
 * in found_ until enough are there or the file ends. Errors from opening and decoding come back as
 * hexadecimal codes, while a read error just ends the reading. measure_frame() needs no decoder,
 * so it can judge a picture from elsewhere too.
 */
#include "platform/recorder/video_inspection.hpp"
#include <algorithm>
#include <array>
#include <memory>
#include <optional>
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace tarnivel::recorder {

namespace {

// The columns must stay three times the band width: measure_frame() uses column / band_width as an
// index into three counters.
constexpr std::size_t grid_rows = 108, grid_columns = 192, band_width = 64;
constexpr std::uint64_t zero_filled_from = 90;
constexpr std::uint32_t unusable = 0x80004005;

template <auto release>
struct Release {
    template <class T>
    void operator()(T* held) const {
        // FFmpeg's release functions take the address of a pointer and set it to null. Here that
        // is the local copy, which is enough, as the unique_ptr is letting go of its own.
        release(&held);
    }
};
using Container = std::unique_ptr<AVFormatContext, Release<avformat_close_input>>;
using Decoder = std::unique_ptr<AVCodecContext, Release<avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Release<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Release<av_frame_free>>;

std::unexpected<Error> failure(std::uint32_t code = unusable) { return fail(fmt::format("0x{:08X}", code)); }
// FFmpeg answers errors with negative numbers, which are shown as their 32 bits: -22 becomes
// "0xFFFFFFEA".
Result<> checked(int answer) {
    if (answer < 0) return failure(static_cast<std::uint32_t>(answer));
    return {};
}

// Integer conversion to red, green and blue in 256ths; the 128 rounds. With luma 81, blue 90 and
// red 240, y is 19498 and the sums are 65306, 2 and -110, which give 255, 0 and 0: pure red.
std::array<int, 3> colour(int luma, int blue, int red) {
    const int y = 298 * (luma - 16) + 128, u = blue - 128, v = red - 128;
    const auto channel = [](int sum) { return sum <= 255 ? 0 : std::min(sum >> 8, 255); };
    return {channel(y + 409 * v), channel(y - 100 * u - 208 * v), channel(y + 516 * u)};
}

// The band's number is also the index of the channel that must be bright (above 150); the other
// two may reach 99 at most.
bool shows_band(const std::array<int, 3>& colours, std::size_t band) {
    for (std::size_t channel = 0; channel < colours.size(); ++channel)
        if (channel == band ? colours[channel] <= 150 : colours[channel] > 99) return false;
    return true;
}

// Copies no pixels: the planes point into the frame, so they hold only as long as its buffers do.
// An unsupported size or pixel format gives an empty result, which add() turns into a failure.
std::optional<DecodedPicture> picture_of(const AVFrame& frame) {
    const auto plane = [&](int index, std::size_t step = 1, int offset = 0) {
        return PicturePlane{frame.data[index] + offset, frame.linesize[index], step};
    };
    DecodedPicture picture{.width = static_cast<std::uint32_t>(frame.width),
                           .height = static_cast<std::uint32_t>(frame.height)};
    if (frame.width < 2 || frame.width > 8192 || frame.height < 2 || frame.height > 4320) return {};
    picture.luma = plane(0);
    if (frame.format == AV_PIX_FMT_YUV420P || frame.format == AV_PIX_FMT_YUVJ420P) {
        picture.blue = plane(1);
        picture.red = plane(2);
    } else if (frame.format == AV_PIX_FMT_NV12) {
        // NV12 keeps both colours in one plane, blue and red in turn, so each steps by two bytes
        // and red starts one byte later.
        picture.blue = plane(1, 2);
        picture.red = plane(1, 2, 1);
    } else {
        return {};
    }
    return picture;
}

class Inspector {
public:
    explicit Inspector(std::size_t wanted) : wanted_(wanted) {}

    Result<VideoInspection> run(const std::filesystem::path& file) {
        TRY(open(file));
        while (!done() && av_read_frame(container_.get(), packet_.get()) >= 0) {
            const bool ours = packet_->stream_index == stream_->index;
            const int sent = ours ? avcodec_send_packet(decoder_.get(), packet_.get()) : 0;
            // Released before the answer is checked, so that the packet is empty on every way out
            // and ready for the next read.
            av_packet_unref(packet_.get());
            TRY(checked(sent));
            // Emptying the decoder after each packet leaves it ready to accept the next one.
            if (ours) TRY(take_frames());
        }
        // A null packet tells the decoder that the file is over, and it hands out the pictures it
        // still held back for reordering.
        if (!done() && avcodec_send_packet(decoder_.get(), nullptr) >= 0) TRY(take_frames());
        // Also reached when no frames were wanted: done() is then true from the start.
        if (found_.frames.empty()) return failure();
        return std::move(found_);
    }

private:
    bool done() const { return found_.frames.size() >= wanted_; }

    Result<> open(const std::filesystem::path& file) {
        AVFormatContext* opened = nullptr;
        // A path isn't an address, whatever stands in it.
        TRY(checked(avformat_open_input(&opened, ("file:" + file.string()).c_str(), nullptr, nullptr)));
        // A failed avformat_open_input() leaves nothing to free, so ownership begins only here.
        container_.reset(opened);
        const AVCodec* codec = nullptr;
        // The answer is a stream's index or a negative error, also when no decoder exists for the
        // stream; it must be checked before it is used as an index.
        const int index = av_find_best_stream(opened, AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0);
        TRY(checked(index));
        stream_ = opened->streams[index];
        decoder_.reset(avcodec_alloc_context3(codec));
        TRY(checked(avcodec_parameters_to_context(decoder_.get(), stream_->codecpar)));
        // Decoding with several frame threads would delay the first pictures.
        decoder_->thread_count = 1;
        decoder_->flags |= AV_CODEC_FLAG_OUTPUT_CORRUPT;  // what is broken is to be seen, not left out
        return checked(avcodec_open2(decoder_.get(), codec, nullptr));
    }

    Result<> take_frames() {
        while (!done()) {
            const int answer = avcodec_receive_frame(decoder_.get(), frame_.get());
            // Neither is a failure: the decoder wants another packet, or has been emptied after
            // the null one.
            if (answer == AVERROR(EAGAIN) || answer == AVERROR_EOF) return {};
            TRY(checked(answer));
            TRY(add(*frame_));
        }
        return {};
    }

    Result<> add(const AVFrame& frame) {
        // To units of 100 ns: 3000 in a time base of 1/90000 becomes 333333.
        const std::int64_t time = av_rescale_q(frame.best_effort_timestamp, stream_->time_base, {1, 10'000'000});
        // Keeps the timestamps strictly rising. A frame that is skipped here doesn't count towards
        // the wanted number.
        if (!found_.frames.empty() && time <= found_.frames.back().timestamp) return {};
        const auto picture = picture_of(frame);
        if (!picture) return failure();
        FrameReport report = measure_frame(*picture);
        report.timestamp = time;
        report.corrupted = (frame.flags & AV_FRAME_FLAG_CORRUPT) || frame.decode_error_flags;
        found_.frames.push_back(report);
        found_.width = picture->width;
        found_.height = picture->height;
        return {};
    }

    const std::size_t wanted_;
    Container container_;
    const AVStream* stream_ = nullptr;
    Decoder decoder_;
    const Packet packet_{av_packet_alloc()};
    // Used again for each picture: avcodec_receive_frame() drops the old contents first, so add()
    // must finish measuring before the next call.
    const Frame frame_{av_frame_alloc()};
    VideoInspection found_;
};

}

std::size_t VideoInspection::corrupted_frames() const {
    return static_cast<std::size_t>(std::ranges::count(frames, true, &FrameReport::corrupted));
}
std::size_t VideoInspection::zero_filled_frames() const {
    return static_cast<std::size_t>(
        std::ranges::count_if(frames, [](const auto& frame) { return frame.zero_share >= zero_filled_from; }));
}

// Takes 192 by 108 samples whatever the size, so the cost stays the same for large pictures.
FrameReport measure_frame(const DecodedPicture& picture) {
    std::array<std::size_t, 3> matching{};
    std::size_t zero_filled = 0;
    for (std::size_t row = 0; row < grid_rows; ++row)
        for (std::size_t column = 0; column < grid_columns; ++column) {
            // In a picture of 1920 by 1080, column 100 and row 54 read luma at (1000, 540) and the
            // colours at (500, 270); the column lies in band 1, which must be green. The last
            // column and row still fall inside the picture.
            const std::size_t x = column * picture.width / grid_columns, y = row * picture.height / grid_rows;
            const std::size_t colour_row = row * picture.height / (2 * grid_rows);
            const int luma = picture.luma.at(x, y), blue = picture.blue.at(x / 2, colour_row),
                      red = picture.red.at(x / 2, colour_row);
            const std::size_t band = column / band_width;
            matching[band] += shows_band(colour(luma, blue, red), band);
            // Memory full of zeros has low colours as well as low luma. Ordinary black doesn't
            // count, as its colours lie near 128.
            zero_filled += std::max({luma, blue, red}) < 33;
        }
    // 5184 of a band's 6912 samples; each band needs more than that, which leaves room for blurred
    // edges.
    constexpr std::size_t most_of_band = grid_rows * band_width * 3 / 4;
    // Whole per cent, rounded down: 18663 of the 20736 samples are needed to reach 90.
    return {.zero_share = zero_filled * 100 / (grid_rows * grid_columns),
            .bands_matched = std::ranges::all_of(matching, [](std::size_t count) { return count > most_of_band; })};
}

Result<VideoInspection> inspect_video_frames(const std::filesystem::path& file, std::size_t wanted) {
    return Inspector(wanted).run(file);
}

// A file with fewer than eight frames can pass too, but one without a readable frame fails. The
// coloured bands play no part here.
bool run_decode_check(const std::filesystem::path& file) {
    constexpr std::size_t looked_at = 8;
    const auto found = inspect_video_frames(file, looked_at);
    return found && !found->corrupted_frames() && !found->zero_filled_frames();
}

}
