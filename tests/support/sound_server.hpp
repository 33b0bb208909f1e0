#pragma once
#include <gtest/gtest.h>
#include <sstream>
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// A sound server of the test's own, which this process and those it starts talk to. Its microphones hear what is hummed
// in the room.
class SoundServer {
public:
    SoundServer() { start(); }

    // Another one takes its place.
    void restart() {
        server_.reset();
        std::filesystem::remove(socket_);
        start();
    }

    // Both give back what ends them.
    std::string plug_in(const std::string& id, const std::string& name) const {
        return load({"module-remap-source", "master=room.monitor", "source_name=" + id,
                     "source_properties=device.description=" + name});
    }
    std::string hum(int hertz) const {
        EXPECT_TRUE(eventually([&] { return !is_ahead(); }));
        return load({"module-sine", "sink=room", "frequency=" + std::to_string(hertz)});
    }
    std::string plug_in_output(const std::string& id) const { return load({"module-null-sink", "sink_name=" + id}); }
    void end(const std::string& started) const { ask({"unload-module", started}); }

    // What programs play goes to this output from now on.
    void play_on(const std::string& output) const {
        for (const std::string& player : streams("sink-inputs"))
            ask({"move-sink-input", player.substr(0, player.find('\t')), output});
    }

    std::size_t recordings() const { return streams("source-outputs").size(); }
    // Programs that are to be heard
    std::size_t players() const { return streams("sink-inputs").size(); }

private:
    void start() {
        // Without a constant listener the room would pass its sound on every two seconds.
        server_ = ChildProcess::start(
                      {.path = "pulseaudio",
                       .arguments = {"-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
                                     "--disable-shm=yes", "--log-level=error", "-L",
                                     "module-native-protocol-unix auth-anonymous=1 socket=" + socket_, "-L",
                                     "module-null-sink sink_name=room", "-L", "module-null-sink sink_name=nowhere",
                                     "-L", "module-loopback source=room.monitor sink=nowhere latency_msec=20"},
                       .environment = {{"HOME", folder_.path()}, {"PULSE_RUNTIME_PATH", folder_.path()}}})
                      .value();
        EXPECT_TRUE(eventually([&] { return std::filesystem::exists(socket_); }));
    }

    // A new room has made its first two seconds of silence at once, and passes nothing on until they are over.
    static bool is_ahead() {
        std::istringstream sinks(ask({"list", "sinks"}));
        std::string word;
        long microseconds = 0;
        while (sinks >> word)
            if (word == "Latency:" && sinks >> microseconds && microseconds > 100'000) return true;
        return false;
    }

    // Those of programs: what leads a microphone's sound on is one as well.
    static std::vector<std::string> streams(const char* kind) {
        std::istringstream listed(ask({"list", "short", kind}));
        std::vector<std::string> found;
        for (std::string line; std::getline(listed, line);)
            if (line.contains("protocol-native")) found.push_back(line);
        return found;
    }
    std::string load(std::vector<std::string> module) const {
        module.insert(module.begin(), "load-module");
        return std::string(trim(ask(std::move(module))));
    }
    static std::string ask(std::vector<std::string> question) {
        auto answer = run_program(Scope().within(patience), {.path = "pactl", .arguments = std::move(question)});
        EXPECT_TRUE(answer && answer->exit_code == 0);
        return answer ? answer->output : "";
    }

    const TemporaryFolder folder_;
    const std::string socket_ = folder_.path() / "native";
    const Variable address_{"PULSE_SERVER", "unix:" + socket_};
    std::optional<ChildProcess> server_;
};

}
