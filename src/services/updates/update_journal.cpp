#include "services/updates/update_journal.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "base/core/record_reader.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app::update_events"};
constexpr std::size_t most_events = 48;
constexpr std::string_view stage_names[] = {"desktop_update_check_result", "desktop_update_download_result",
                                            "desktop_update_installer_handoff", "desktop_update_install_result"};

std::string_view name_of(UpdateJournal::Stage stage) { return stage_names[static_cast<std::size_t>(stage)]; }

Result<UpdateJournal::Event> read_event(const Json& record) {
    RecordReader read(record);
    const std::string stage = read.text("stage");
    UpdateJournal::Event event{.current_version = read.text("current_version"),
                               .target_version = read.find_text("target_version"),
                               .code = read.text("error_code")};
    TRY(read.result());
    const auto known = std::ranges::find(stage_names, stage);
    if (known == std::end(stage_names)) return fail("unknown stage " + stage);
    event.stage = static_cast<UpdateJournal::Stage>(known - std::begin(stage_names));
    return event;
}

}

Result<UpdateJournal::Content> UpdateJournal::read_content(std::string_view text) {
    const Json record = TRY(parse_json(text, {.refuse_equal_keys = true}));
    if (!record["events"].is_array()) return fail("no events");
    Content content;
    for (const Json& event : record["events"].items()) content.events.push_back(TRY(read_event(event)));
    if (const Json& attempt = record["attempt"]; !attempt.is_null()) {
        RecordReader read(attempt);
        content.attempt = Attempt{.from = read.text("from"),
                                  .target = read.text("target"),
                                  .failures = read.u8("failures"),
                                  .awaiting_result = read.boolean("awaiting_result"),
                                  .launch_error = read.find_text("launch_error")};
        TRY(read.result());
    }
    return content;
}

std::string UpdateJournal::Content::text() const {
    JsonWriter writer;
    writer.object().key("attempt");
    if (attempt)
        writer.object()
            .member("from", attempt->from)
            .member("target", attempt->target)
            .member("failures", attempt->failures)
            .member("awaiting_result", attempt->awaiting_result)
            .member("launch_error", attempt->launch_error)
            .end();
    else
        writer.value(nullptr);
    writer.key("events").array();
    for (const Event& event : events)
        writer.object()
            .member("stage", name_of(event.stage))
            .member("current_version", event.current_version)
            .member("target_version", event.target_version)
            .member("error_code", event.code)
            .end();
    return writer.end().end().text();
}

// A damaged journal would keep every later one from being written, and with it every update.
Result<UpdateJournal::Content> UpdateJournal::load() const {
    const auto text = read_file(file_);
    if (!text && text.error().cause() == "not_found") return Content();
    if (!text) return std::unexpected(text.error());
    auto content = read_content(*text);
    if (content) return content;
    const fs::path aside = file_.parent_path() / "desktop-update-journal.damaged.json";
    log::warn(target, "update: damaged journal put aside",
              {{"error", content.error().text()}, {"path", aside.string()}});
    std::error_code failed;
    fs::rename(file_, aside, failed);
    if (failed) return fail(failed.message());
    return Content();
}

Result<> UpdateJournal::change(const std::function<void(Content&)>& change) {
    std::lock_guard lock(mutex_);
    Content content = TRY(load());
    change(content);
    return replace_file(file_, content.text());
}

void UpdateJournal::queue(Content& content, Event event) {
    if (content.events.size() >= most_events) content.events.pop_front();
    log::info(target, "desktop update event",
              {{"stage", name_of(event.stage)},
               {"current", event.current_version},
               {"target", event.target_version},
               {"code", event.code}});
    content.events.push_back(std::move(event));
}

void UpdateJournal::record(Stage stage, std::string_view code, std::optional<std::string> version) {
    const auto recorded = change([&](Content& content) {
        queue(content, {.stage = stage,
                        .current_version = std::string(program_version),
                        .target_version = std::move(version),
                        .code = std::string(code)});
    });
    if (!recorded) log::warn(target, "update: could not queue update event", {{"error", recorded.error().text()}});
    send_events();
}

Result<> UpdateJournal::check() {
    return change([](Content&) {});
}

Result<> UpdateJournal::begin_attempt(std::string_view version, std::optional<std::string> launch_error) {
    return change([&](Content& content) {
        const bool is_repeated =
            content.attempt && content.attempt->from == program_version && content.attempt->target == version;
        if (!launch_error)
            queue(content, {.stage = Stage::handoff,
                            .current_version = std::string(program_version),
                            .target_version = std::string(version),
                            .code = "ok"});
        content.attempt = Attempt{.from = std::string(program_version),
                                  .target = std::string(version),
                                  .failures = is_repeated ? content.attempt->failures : std::uint8_t{0},
                                  .awaiting_result = true,
                                  .launch_error = std::move(launch_error)};
    });
}

int UpdateJournal::failures(std::string_view version) {
    std::lock_guard lock(mutex_);
    const auto content = load();
    if (!content || !content->attempt) return 0;
    const Attempt& attempt = *content->attempt;
    return attempt.from == program_version && attempt.target == version ? attempt.failures : 0;
}

void UpdateJournal::judge_last_attempt() {
    const auto judged = change([](Content& content) {
        if (!content.attempt || !content.attempt->awaiting_result) return;
        Attempt& attempt = *content.attempt;
        const bool is_unchanged = attempt.from == program_version;
        queue(content, {.stage = Stage::install,
                        .current_version = std::string(program_version),
                        .target_version = attempt.target,
                        .code = is_unchanged ? attempt.launch_error.value_or("version_unchanged") : "ok"});
        if (!is_unchanged) return content.attempt.reset();
        attempt.awaiting_result = false;
        if (attempt.failures < 255) ++attempt.failures;
    });
    if (!judged)
        log::warn(target, "update: could not reconcile installation result", {{"error", judged.error().text()}});
    send_events();
}

// One after the other, and the first that isn't taken waits for the next time.
void UpdateJournal::send_events() {
    tasks_.start("update events", [this](const Scope& scope) {
        const auto permit = sending_.acquire(scope);
        while (permit && !scope.stopping()) {
            std::optional<Event> oldest;
            {
                std::lock_guard lock(mutex_);
                if (const auto content = load(); content && !content->events.empty()) oldest = content->events.front();
            }
            if (!oldest || !send(scope, *oldest)) return;
            const auto taken = change([&](Content& content) {
                if (!content.events.empty() && content.events.front() == *oldest) content.events.pop_front();
            });
            if (!taken) return;
        }
    });
}

Result<> UpdateJournal::send(const Scope& scope, const Event& event) {
    const Json body = Json::object({{"event", name_of(event.stage)},
                                    {"source", "desktop_client"},
                                    {"trigger", "desktop_update"},
                                    {"meta", Json::object({{"currentVersion", event.current_version},
                                                           {"targetVersion", event.target_version},
                                                           {"errorCode", event.code}})}});
    const backend::Attempt answer = service_.ask_once(scope, {.endpoint = backend::endpoint::client_events,
                                                              .body = body,
                                                              .limit = 5s,
                                                              .token = backend::Token::if_signed_in});
    return answer.is_successful() ? Result<>() : fail("not taken");
}

}
