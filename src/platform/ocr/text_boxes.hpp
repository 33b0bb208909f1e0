#pragma once
#include "platform/ocr/inference.hpp"
#include "platform/ocr/text_recognition.hpp"

namespace tarnivel {

// The lines of text in a picture of that size, from a map of it that says how likely each place belongs to one.
Result<std::vector<TextBox>> find_text_boxes(const Tensor& map, int width, int height);

}
