#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// Records of training challenges are worded in Chinese. For English readers this puts their labels, titles and reasons
// into English, wherever they stand in the document.
void localize_lane_labels(Json& document);

}
