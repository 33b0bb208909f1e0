#pragma once
#include <webkit2/webkit2.h>

namespace tarnivel {

// Before the toolkit begins. On a machine without a graphics card it and the web engine would load all that one needs
// into this process, only to find out that there is none. Pages can still be put together of layers.
void do_without_graphics_stack();
void share_late_graphics(WebKitWebContext* context);  // for pages in a sandbox

// What has gone from a transparent page stays on the screen, unless the page is put together of layers. Without a
// graphics card the processor does that, which costs much of it and of the memory. So there, only overlays that a
// compositor blends with the game are made so; all other pages are drawn as one picture.
bool needs_layers(bool is_overlay);
void use_layers(WebKitSettings* settings, bool on);

}
