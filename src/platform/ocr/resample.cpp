#include "platform/ocr/resample.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel {

namespace {

// Between which two source pixels an output pixel lies
struct Between {
    int first = 0, second = 0;
    float share = 0;  // of the second
};

std::vector<Between> spread(int from, int to, float centre) {
    const float step = static_cast<float>(from) / static_cast<float>(to);
    std::vector<Between> places(static_cast<std::size_t>(to));
    for (int i = 0; i < to; ++i) {
        const float at =
            std::clamp((static_cast<float>(i) + centre) * step - centre, 0.F, static_cast<float>(from - 1));
        const int first = static_cast<int>(at);
        places[static_cast<std::size_t>(i)] = {first, std::min(first + 1, from - 1), at - static_cast<float>(first)};
    }
    return places;
}

}

void fill_image_tensor(Tensor& tensor, const BgrFrame& picture, const ImageInput& input) {
    const auto width = static_cast<std::size_t>(input.width), area = width * static_cast<std::size_t>(input.height);
    tensor.shape = {1, 3, input.height, input.width};
    tensor.values.resize(3 * area);
    const auto columns = spread(picture.width, input.content_width, input.pixel_centre);
    const auto rows = spread(picture.height, input.height, input.pixel_centre);
    const auto row_at = [&](int y) {
        return picture.pixels.data() +
               std::size_t{3} * static_cast<std::size_t>(y) * static_cast<std::size_t>(picture.width);
    };
    for (std::size_t colour = 0; colour < 3; ++colour) {
        const float mean = input.mean[colour], scale = input.scale[colour];
        float* out = tensor.values.data() + colour * area;
        for (const Between& row : rows) {
            const std::uint8_t *const upper = row_at(row.first) + colour, *const lower = row_at(row.second) + colour;
            for (const Between& column : columns) {
                const int left = 3 * column.first, right = 3 * column.second;
                const auto mix = [&](const std::uint8_t* line) {
                    const auto first = static_cast<float>(line[left]);
                    return first + (static_cast<float>(line[right]) - first) * column.share;
                };
                const float top = mix(upper);
                const float sample = top + (mix(lower) - top) * row.share;
                *out++ = ((input.whole_samples ? std::round(sample) : sample) - mean) * scale;
            }
            out = std::fill_n(out, width - columns.size(), (input.fill - mean) * scale);
        }
    }
}

}
