#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "platform/system/graphics_adapters.hpp"

// Videos are made and read by a program of its own, which lies beside this one. The libraries for them take memory and
// time to load, and are needed only while a match is recorded.
namespace tarnivel::recorder {

// Its only argument, or its first one. With the first of them this program becomes the recorder.
inline constexpr std::string_view worker_switch = "--tarnivel-recorder-worker", encoders_switch = "--usable-encoders",
                                  decode_switch = "--decodes", adapters_switch = "--graphics-adapters";

// Makes this process the recorder, with the same arguments. Returns the exit code if that is impossible.
int become_recorder(char** arguments);

// Those of video_encoder_candidates() that their drivers let us use. Asked until there is an answer.
std::vector<std::string> usable_video_encoders();

// What draws on this machine. Asked once; drivers take as much memory as the libraries for videos.
std::vector<GraphicsAdapter> installed_graphics_adapters();

// Whether a few frames of a finished video come out whole.
bool decodes_well(const std::filesystem::path& file);

}
