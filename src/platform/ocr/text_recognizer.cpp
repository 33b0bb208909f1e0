#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"
#include "platform/ocr/model_files.hpp"
#include "platform/ocr/resample.hpp"
#include "platform/ocr/result_cache.hpp"
#include "platform/ocr/text_decoding.hpp"

namespace tarnivel {

namespace {

constexpr int network_height = 48, least_width = 320, most_width = 2048;

// Short lines share one width, and the rest of it is grey.
ImageInput network_input(const BgrFrame& line) {
    constexpr float middle = 127.5F, grey = 127;
    const float width = std::ceil(static_cast<float>(line.width) / static_cast<float>(line.height) * network_height);
    const int content = static_cast<int>(std::clamp(width, 1.F, static_cast<float>(most_width)));
    return {.width = std::max(content, least_width),
            .height = network_height,
            .content_width = content,
            .fill = grey,
            .pixel_centre = 0.5F,
            .whole_samples = true,
            .mean = {middle, middle, middle},
            .scale = {1 / middle, 1 / middle, 1 / middle}};
}

class NetworkRecognizer : public TextRecognizer {
public:
    NetworkRecognizer(InferenceModel model, std::vector<std::string> characters)
        : model_(std::move(model)), characters_(std::move(characters)) {}

    Result<RecognizedText> recognize_text(const BgrFrame& line) override {
        TRY(check_picture(line, "width and height must both be positive", ""));
        Stopwatch total;
        if (auto known = last_.find(line)) {
            known->preprocess_ms = known->total_ms = total.lap_ms();
            known->inference_ms = known->decode_ms = 0;
            return *std::move(known);
        }
        auto read = recognize(line);
        if (!read) {
            last_.clear();
            return read;
        }
        last_.insert(line, *read);
        read->total_ms = total.lap_ms();
        return read;
    }

private:
    Result<RecognizedText> recognize(const BgrFrame& line) {
        Stopwatch watch;
        fill_image_tensor(input_, line, network_input(line));
        const double preprocess_ms = watch.lap_ms();
        const Tensor scores = TRY(model_.run(input_));
        const double inference_ms = watch.lap_ms();
        RecognizedText read = TRY(decode_text(scores, characters_));
        read.preprocess_ms = preprocess_ms;
        read.inference_ms = inference_ms;
        read.decode_ms = watch.lap_ms();
        return read;
    }

    InferenceModel model_;
    const std::vector<std::string> characters_;
    Tensor input_;
    ResultCache<RecognizedText> last_{8, 2 << 20};
};

}

Result<std::unique_ptr<TextRecognizer>> create_text_recognizer(const std::filesystem::path& model,
                                                               const std::filesystem::path& characters) {
    const std::string network = TRY(read_model_file(model))
    , list = TRY(read_model_file(characters));
    if (!is_utf8(list)) return fail("stream did not contain valid UTF-8");
    return std::make_unique<NetworkRecognizer>(TRY(InferenceModel::from_buffer(network)), character_list(list));
}

}
