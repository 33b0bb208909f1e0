#pragma once
#include <string>
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"

namespace tarnivel {

// The quality goes from 1 to 100, and is kept within that; from 90 on, colours stay as sharp as brightness. Fails with
// the encoder's words.
Result<std::string> encode_jpeg(const BgrFrame& frame, int quality);

}
