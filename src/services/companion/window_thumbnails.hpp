#pragma once
#include "services/companion/screen_store.hpp"

namespace tarnivel::companion {

// A small picture of a window for the list in which the user chooses one, or its program's icon when there is none.
struct ThumbnailRequest {
    std::string_view window_id, native_handle, instance_id;  // empty: any
    int jpeg_quality = 60;
};
Json capture_window_thumbnail(RuntimeStore& store, const ScreenCamera& camera, const ThumbnailRequest& request);

}
