#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/result.hpp"
#include "platform/web_view/web_window.hpp"

namespace tarnivel {

class Application;

struct FileDialog {
    enum class Kind { open_file, open_folder, save_file };
    struct Filter {
        std::string name;
        std::vector<std::string> extensions;  // "png", without the point
    };
    Kind kind = Kind::open_file;
    std::string title;
    std::filesystem::path start_folder;
    std::string file_name;  // suggested for saving
    std::vector<Filter> filters;
    WebWindow parent;  // stays behind the dialog; may be none
};

// Shows the dialog and returns at once. The answer comes on the user-interface thread: no path when it was cancelled.
using PathAnswer = std::function<void(std::optional<std::filesystem::path>)>;
void show_dialog(Application& application, FileDialog dialog, PathAnswer answered);

// For tasks: waits for the answer. When the scope ends first the dialog is closed.
Result<std::optional<std::filesystem::path>> ask_for_path(Application& application, const Scope& scope,
                                                          FileDialog dialog);

struct MessageDialog {
    enum class Kind { info, warning, error, question };
    Kind kind = Kind::info;
    std::string title;
    std::string text;
    std::vector<std::string> buttons;  // from left to right; the last one is the default
    WebWindow parent;
};

// The index of the chosen button; none when the dialog was closed.
using ButtonAnswer = std::function<void(std::optional<std::size_t>)>;
void show_dialog(Application& application, MessageDialog dialog, ButtonAnswer answered);

}
