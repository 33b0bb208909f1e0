#pragma once
#include <cstdint>
#include <deque>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::updates {

// How each update went, kept until the makers' service has heard of it; and the one installation that was begun, so
// that the next start knows what became of it. Nothing of it is kept in memory: the installer ends the program.
class UpdateJournal {
public:
    UpdateJournal(const std::filesystem::path& data_folder, backend::Service& service, TaskPool& tasks)
        : file_(data_folder / "desktop-update-journal.json"), service_(service), tasks_(tasks) {}

    enum class Stage { check, download, handoff, install };
    struct Event {
        Stage stage;
        std::string current_version;
        std::optional<std::string> target_version;
        std::string code;  // "ok", or why not
        bool operator==(const Event&) const = default;
    };
    void record(Stage stage, std::string_view code, std::optional<std::string> version = {});

    // Whether an attempt could be recorded now. A damaged file is put aside.
    Result<> check();

    // Before the program leaves to an installer; with an error, when that couldn't be started.
    Result<> begin_attempt(std::string_view target, std::optional<std::string> launch_error = {});
    // How often this version was to take the place of the running one, and didn't.
    int failures(std::string_view target);
    void judge_last_attempt();  // once, when the program starts

private:
    struct Attempt {
        std::string from, target;
        std::uint8_t failures = 0;
        bool awaiting_result = false;
        std::optional<std::string> launch_error;
    };
    struct Content {
        std::optional<Attempt> attempt;
        std::deque<Event> events;  // oldest first
        std::string text() const;
    };
    static Result<Content> read_content(std::string_view text);
    static void queue(Content& content, Event event);

    Result<Content> load() const;
    Result<> change(const std::function<void(Content&)>& change);
    void send_events();
    Result<> send(const Scope& scope, const Event& event);

    const std::filesystem::path file_;
    backend::Service& service_;
    TaskPool& tasks_;
    std::mutex mutex_;  // from reading the file until it is written
    Semaphore sending_{1};
};

}
