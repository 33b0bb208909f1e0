#pragma once
#include "plugin/arguments.hpp"

// What the installer finds in this library by name. Each takes all of its arguments from the stack, whatever they are,
// so that those of others stay where they belong; none reports an error.
extern "C" {

#pragma GCC visibility push(default)
using InstallerCall = void(void* installer, int text_size, char16_t* variables,
                           tarnivel::installer::Argument** arguments, void* more);

InstallerCall ResizeFrame;    // a window, its width, its height and the size of its round corners
InstallerCall StyleButton;    // a button and its look, as control_type() knows it
InstallerCall StyleLogo;      // a window and the file of the picture that it shows
InstallerCall StyleOptions;   // the page, the toggle and all that OptionsWindows names
InstallerCall UpdateOptions;  // the page, and 1 when its panel may move
#pragma GCC visibility pop
}
