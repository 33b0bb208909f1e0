#pragma once
#include "platform/capture/frame.hpp"
#include "platform/ocr/inference.hpp"

namespace tarnivel {

// How a network wants its picture.
struct ImageInput {
    int width = 0, height = 0;
    int content_width = 0;              // what the picture takes of the width
    float fill = 0;                     // a sample of the rest
    float pixel_centre = 0;             // 0.5 where a pixel means its middle, 0 where it means its corner
    bool whole_samples = false;         // rounded, as if the smaller picture had been made first
    float mean[3] = {}, scale[3] = {};  // each sample becomes (sample - mean) * scale, blue first
};

// The picture in the size that a network takes, one colour after the other, into a tensor that is used again and again.
void fill_image_tensor(Tensor& tensor, const BgrFrame& picture, const ImageInput& input);

}
