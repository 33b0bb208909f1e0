/*
 * Finds the recorder program beside the running one, then either replaces this process with it or
 * runs it as a child and reads what it prints. The questions share ask_recorder(), which allows 20
 * seconds and takes an exit code other than 0 as a failure. Answers about encoders and adapters
 * are kept for the rest of the process, while a decode check runs the program at each call.
 */
#include "platform/recorder/recorder_program.hpp"
#include <unistd.h>
#include "base/core/text.hpp"
#include "platform/recorder/linux/worker_process.hpp"
#include "platform/recorder/messages.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel::recorder {

namespace {

constexpr Duration most_for_answer = 20s;  // a driver may take its time

Result<std::filesystem::path> recorder_program() {
    return TRY(executable_path())
    .parent_path() / "tarnivel_recorder";
}

// Fails unless it ends in good order.
Result<std::string> ask_recorder(std::vector<std::string> arguments) {
    auto answer = TRY(run_program(Scope().within(most_for_answer), {
        .path = TRY(recorder_program())
        , .arguments = std::move(arguments)
    }));
    if (answer.exit_code != 0) return fail(fmt::format("recorder ended with {}", answer.exit_code));
    return std::move(answer.output);
}

}

int become_recorder(char** arguments) {
    const auto program = recorder_program();
    // execv() returns only when it has failed, and errno must be read before another call can
    // change it.
    if (program) ::execv(program->c_str(), arguments);
    const std::string why = program ? std::strerror(errno) : program.error().text();
    write_output_line(write_event(Fatal{"recorder_program_missing", why}).value());
    return 1;
}

std::vector<std::string> usable_video_encoders() {
    static Guarded<std::optional<std::vector<std::string>>> known;
    // The lock is held while the recorder runs, so a second caller waits for that answer instead
    // of starting another run. A failure leaves `known` unset, and the next call asks again.
    const auto encoders = known.lock();
    if (*encoders) return **encoders;
    const auto answer = ask_recorder({std::string(encoders_switch)});
    if (!answer) return {};
    const auto names = split_white_space(*answer);
    return encoders->emplace(names.begin(), names.end());
}

std::vector<GraphicsAdapter> installed_graphics_adapters() {
    // A failure is kept as well: no card, no answer or unreadable JSON each give an empty list,
    // which stays until the process ends.
    static const std::vector<GraphicsAdapter> installed = [] {
        std::vector<GraphicsAdapter> found;
        const auto answer = has_graphics_card() ? ask_recorder({std::string(adapters_switch)}) : fail("no_card");
        const Json adapters = answer ? parse_json(*answer).value_or(Json()) : Json();
        for (const Json& adapter : adapters.items())
            found.push_back({.dedicated_bytes = adapter["dedicatedBytes"].as_u64().value_or(0),
                             .unified_memory = adapter["unifiedMemory"].as_bool().value_or(false),
                             .name = std::string(adapter["name"].as_text().value_or(""))});
        return found;
    }();
    return installed;
}

bool decodes_well(const std::filesystem::path& file) {
    return ask_recorder({std::string(decode_switch), file.string()}).has_value();
}

}
