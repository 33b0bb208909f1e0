#include <algorithm>
#include <cmath>
#include "platform/ocr/model_files.hpp"
#include "platform/ocr/resample.hpp"
#include "platform/ocr/result_cache.hpp"
#include "platform/ocr/text_boxes.hpp"

namespace tarnivel {

namespace {

constexpr int longest_side = 960, side_step = 32;

int network_side(float side) {
    const int whole = static_cast<int>(std::round(side));
    return std::clamp((whole + side_step - 1) / side_step * side_step, side_step, longest_side);
}

ImageInput network_input(const BgrFrame& frame) {
    const float scale = std::min(longest_side / static_cast<float>(std::max(frame.width, frame.height)), 1.F);
    const int width = network_side(scale * static_cast<float>(frame.width));
    return {.width = width,
            .height = network_side(scale * static_cast<float>(frame.height)),
            .content_width = width,
            .mean = {103.53F, 116.28F, 123.675F},
            .scale = {1 / 57.375F, 1 / 57.12F, 1 / 58.395F}};
}

// The network marks the middle of a line. Cut out that tightly, letters are misread and the spaces between words lost.
Bounds with_whole_letters(const Bounds& line, const BgrFrame& frame) {
    constexpr double margin = 0.35;  // of the height: from 0.3 to 0.4 every word is read apart
    const int more = static_cast<int>(std::lround(margin * line.height));
    return common_part({line.x - more, line.y - more, line.width + 2 * more, line.height + 2 * more},
                       {0, 0, frame.width, frame.height});
}

class NetworkDetector : public TextDetector {
public:
    explicit NetworkDetector(InferenceModel model) : model_(std::move(model)) {}

    Result<TextDetection> detect_text_boxes(const BgrFrame& frame) override {
        TRY(check_picture(frame, "detector width and height must be positive", "detector "));
        Stopwatch total;
        if (auto known = last_.find(frame)) {
            const double ms = total.lap_ms();
            return TextDetection{.boxes = std::move(*known), .preprocess_ms = ms, .total_ms = ms};
        }
        auto found = detect(frame);
        if (!found) {
            last_.clear();
            return found;
        }
        last_.insert(frame, found->boxes);
        found->total_ms = total.lap_ms();
        return found;
    }

private:
    Result<TextDetection> detect(const BgrFrame& frame) {
        TextDetection found;
        Stopwatch watch;
        fill_image_tensor(input_, frame, network_input(frame));
        found.preprocess_ms = watch.lap_ms();
        const Tensor map = TRY(model_.run(input_));
        found.inference_ms = watch.lap_ms();
        found.boxes = TRY(find_text_boxes(map, frame.width, frame.height));
        for (TextBox& box : found.boxes) box.place = with_whole_letters(box.place, frame);
        found.postprocess_ms = watch.lap_ms();
        return found;
    }

    InferenceModel model_;
    Tensor input_;
    ResultCache<std::vector<TextBox>> last_{1, 4 << 20};
};

}

Result<std::unique_ptr<TextDetector>> create_text_detector(const std::filesystem::path& model) {
    return std::make_unique<NetworkDetector>(TRY(InferenceModel::from_buffer(TRY(read_model_file(model)))));
}

}
