#include "base/core/runtime_log.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cstdio>
#include <system_error>
#include <utility>
#include "base/core/clock.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

std::string file_line(const log::Event& event) { return utc_text(event.unix_ms) + " " + log::one_line(event); }

class FilteredSink : public log::Sink {
public:
    explicit FilteredSink(LogFilter filter) : filter_(std::move(filter)) {}
    log::Level most_verbose() const override { return filter_.most_verbose(); }
    bool takes(log::Level level, std::string_view target) const override { return filter_.takes(level, target); }

private:
    LogFilter filter_;
};

class LogFiles : public FilteredSink {
public:
    LogFiles(LogFilter filter, LogRouting routing) : FilteredSink(std::move(filter)), routing_(std::move(routing)) {}
    void write(const log::Event& event) override {
        // There is nowhere left to report a failure to; the next line tries again.
        static_cast<void>(routing_.select_log_writer(event.target).write(file_line(event)));
    }

private:
    LogRouting routing_;
};

class StandardOutput : public FilteredSink {
public:
    using FilteredSink::FilteredSink;
    void write(const log::Event& event) override {
        const std::string line = file_line(event) + '\n';
        std::fwrite(line.data(), 1, line.size(), stdout);
        std::fflush(stdout);
    }
};

fs::path copy_path(const fs::path& folder, std::string_view name, int copy) {
    return folder / (std::string(name) + (copy == 0 ? "" : "." + std::to_string(copy)));
}

}

void install_runtime_log(const Result<fs::path>& app_data_dir) {
    auto filter = LogFilter::parse(env_or("TARNIVEL_LOG", "info"));
    if (!filter) filter = LogFilter::parse("info");
    if (auto routing = LogRouting::open(app_data_dir))
        log::set_sink(std::make_shared<LogFiles>(std::move(*filter), std::move(*routing)));
    else
        log::set_sink(std::make_shared<StandardOutput>(std::move(*filter)));
}

// --- Routing ---

bool is_in_module(std::string_view target, std::string_view module) {
    if (!target.starts_with(module)) return false;
    const std::string_view rest = target.substr(module.size());
    return rest.empty() || rest.starts_with("::");
}

LogSlot route_log_target(std::string_view target) {
    struct Route {
        std::string_view module;
        LogSlot slot;
        bool with_submodules = true;
    };
    static constexpr Route routes[] = {
        {"mayhem_capture", LogSlot::capture},
        {"mayhem_recognizer", LogSlot::capture},
        {"tarnivel_ocr_diagnostic", LogSlot::capture, false},
        {"tarnivel_skill_panel", LogSlot::overlay, false},
        {"tarnivel_renderer", LogSlot::overlay, false},
        {"tarnivel_viewport", LogSlot::overlay, false},
        {"overlay_tracker", LogSlot::overlay},
        {"tarnivel_app_lib::client_diagnostics::webview_failures", LogSlot::overlay},
        {"tarnivel_app_lib::lcu", LogSlot::connection},
        {"tarnivel_app_lib::ws_server", LogSlot::connection},
        {"tarnivel_app_lib::runtime_auth", LogSlot::connection},
        {"tarnivel_app_lib::mayhem", LogSlot::capture},
        {"tarnivel_app_lib::mayhem_ocr", LogSlot::capture},
        {"tarnivel_app_lib::mayhem_lifecycle", LogSlot::capture},
        {"tarnivel_app_lib::overlays", LogSlot::overlay},
        {"tarnivel_app_lib::input_hook", LogSlot::overlay},
    };
    for (const Route& route : routes)
        if (route.with_submodules ? is_in_module(target, route.module) : target == route.module) return route.slot;
    return LogSlot::application;
}

Result<LogRouting> LogRouting::open(const Result<fs::path>& app_data_dir) {
    if (!app_data_dir) return fail("app data dir unavailable");
    const fs::path folder = *app_data_dir / "logs";
    LogRouting routing;
    routing.files_.fill(TRY(RotatingLogFile::open(folder, log_files[0])));
    for (std::size_t slot = 1; slot < log_files.size(); ++slot) {
        auto file = RotatingLogFile::open(folder, log_files[slot]);
        if (file)
            routing.files_[slot] = std::move(*file);
        else
            static_cast<void>(routing.files_[0]->write(
                fmt::format("log category unavailable: {}; using {}", file.error().text(), log_files[0].name)));
    }
    return routing;
}

// --- Files ---

Result<std::shared_ptr<RotatingLogFile>> RotatingLogFile::open(fs::path folder, const LogFileRow& row) {
    const fs::path path = folder / row.name;
    std::error_code error;
    const auto size = fs::file_size(path, error);
    // When this fails the file grows on, until a later line makes room.
    if (!error && row.size_limit != 0 && size >= row.size_limit)
        static_cast<void>(rotate_log_files(folder, row.name, row.copies));
    std::shared_ptr<RotatingLogFile> log(new RotatingLogFile(std::move(folder), row));
    log->file_ = TRY(LineFile::open(path));
    return log;
}

Result<> RotatingLogFile::write(std::string_view line) {
    std::lock_guard lock(mutex_);
    if (!file_) file_ = TRY(LineFile::open(folder_ / row_.name));
    const std::uint64_t size = file_->size();
    if (row_.size_limit != 0 && size != 0 && size + line.size() + 1 > row_.size_limit) TRY(start_new_file());
    return file_->append(line);
}

// The old file becomes the first copy. If it can't, its content goes, or the log would grow without end.
Result<> RotatingLogFile::start_new_file() {
    file_.reset();
    const fs::path path = folder_ / row_.name;
    if (!rotate_log_files(folder_, row_.name, row_.copies)) {
        std::error_code ignored;
        fs::resize_file(path, 0, ignored);
    }
    file_ = TRY(LineFile::open(path));
    return {};
}

Result<> rotate_log_files(const fs::path& folder, std::string_view name, int copies) {
    std::error_code error;
    const auto remove = [&](int copy) {
        fs::remove(copy_path(folder, name, copy), error);
        return !error;
    };
    if (!remove(copies)) return fail(error.message());
    for (int copy = copies; copy >= 1; --copy) {
        const fs::path from = copy_path(folder, name, copy - 1);
        if (!fs::exists(from, error)) continue;
        fs::rename(from, copy_path(folder, name, copy), error);
        if (error) return fail(error.message());
    }
    return {};
}

// --- Filter ---

std::optional<LogFilter> LogFilter::parse(std::string_view directives) {
    static constexpr log::Level levels[] = {log::Level::error, log::Level::warn, log::Level::info, log::Level::debug,
                                            log::Level::trace};
    LogFilter filter;
    for (std::string_view directive : split(directives, ',')) {
        const std::size_t equals = directive.rfind('=');
        const std::string_view name = trim(equals == directive.npos ? directive : directive.substr(equals + 1));
        const auto level = std::ranges::find_if(levels, [&](log::Level l) { return ascii_equal(name, level_name(l)); });
        if (level == std::end(levels)) return {};
        const std::string_view target = equals == directive.npos ? "" : trim(directive.substr(0, equals));
        filter.areas_.push_back({std::string(target), *level});
    }
    std::ranges::stable_sort(filter.areas_, std::greater{}, [](const Area& area) { return area.target.size(); });
    return filter;
}

bool LogFilter::takes(log::Level level, std::string_view target) const {
    for (const Area& area : areas_)
        if (area.target.empty() || is_in_module(target, area.target)) return level <= area.level;
    return level <= log::Level::error;
}

log::Level LogFilter::most_verbose() const { return std::ranges::max(areas_, {}, &Area::level).level; }

}
