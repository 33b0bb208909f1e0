#pragma once
#include <gdk-pixbuf/gdk-pixbuf.h>
#include <string_view>
#include "platform/web_view/linux/gobject.hpp"

namespace tarnivel {

// None when there is no image or it can't be read.
Ref<GdkPixbuf> read_image(std::string_view data);

}
