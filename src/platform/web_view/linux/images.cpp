/*
 * Decodes a whole picture held in memory by one write to a pixbuf loader, which owns the result,
 * so the caller gets a further reference.
 */
#include "platform/web_view/linux/images.hpp"

namespace tarnivel {

Ref<GdkPixbuf> read_image(std::string_view data) {
    if (data.empty()) return nullptr;
    auto loader = Ref<GdkPixbufLoader>::take(gdk_pixbuf_loader_new());
    bool read = gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(data.data()), data.size(), nullptr);
    if (!gdk_pixbuf_loader_close(loader, nullptr) || !read) return nullptr;
    return Ref<GdkPixbuf>::to(gdk_pixbuf_loader_get_pixbuf(loader));
}

}
