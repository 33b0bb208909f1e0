#pragma once
#include <filesystem>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// The main window's page makes the clips: it draws the reminder over the match's pictures as it was seen, mixes in what
// was heard, and hands back a file.
namespace tarnivel::recording {

struct Recorder;

// "next" gives the newest moment that waits for its clip as {scope, item, pack}, without those whose ids are in `skip`;
// "current" whether the one with this `id` still waits; "finish" takes its `video`, in `format` and with these
// `tracks`. Null when there is nothing to do, or when this isn't the time for it. The caller holds moments_lock().
Result<Json> run_moment_export_action(const Recorder& recorder, std::span<const std::filesystem::path> roots,
                                      std::string_view owner, std::string_view action, const Json& request);

}
