#include "support/league_client/scripted_league_client.hpp"
#include <algorithm>
#include <stdexcept>
#include "base/core/codecs.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

namespace fs = std::filesystem;

// The system knows a program by the name of its file: a link of another name will do, unless it crosses disks.
static fs::path program_named(const fs::path& folder, const std::string& name) {
    std::error_code failed;
    fs::create_hard_link(TN_SCRIPTED_LEAGUE_CLIENT, folder / name, failed);
    if (failed) fs::copy_file(TN_SCRIPTED_LEAGUE_CLIENT, folder / name);
    return folder / name;
}

// What its shop sells, as far as prices go
static Json shop_items() {
    Json items = Json::array();
    const Json known = json_resource("game/item_prices.json");
    // The ids are keys, and so texts, in the resource; they are turned into numbers here, and a
    // key that isn't one would break this.
    for (const auto& [id, price] : known["prices"].members())
        items.push(Json::object({{"id", *parse_i64(id)}, {"price", price}, {"priceTotal", price}}));
    return items;
}

ScriptedLeagueClient::ScriptedLeagueClient(Start start) : password_(start.password) {
    Program program{.path = program_named(folder_.path(), start.name),
                    .arguments = {"--app-port=" + start.port, "--remoting-auth-token=" + start.password,
                                  "--region=" + start.region, "--rso_platform_id=" + start.platform,
                                  "--riotclient-app-port=50124", "--riotclient-auth-token=secret2"}};
    auto started = ChildProcess::start(start.of_another_user ? as_another_user(std::move(program)) : program);
    if (!started) throw std::runtime_error(started.error().text());
    process_ = *std::move(started);
    // The listener must run before the wait below, since it alone reads the port that the wait is
    // for.
    tasks_.start("scripted League client", [this](Scope& scope) { listen(scope); });
    if (!wait([this] { return last_number_ > 0; }))
        throw std::runtime_error("the scripted League client doesn't start");
    {
        std::lock_guard lock(mutex_);
        // The port came as the first number. It is replaced by 0 because step waits for a number
        // at least as large as its own: with 50000 left there, step 1 would seem done at once.
        port_ = static_cast<std::uint16_t>(std::exchange(last_number_, 0));
    }
    answer("/lol-game-data/assets/v1/items.json", shop_items());
}

ScriptedLeagueClient::~ScriptedLeagueClient() {
    // The process ends first, which ends its output and with it the listener's reading; then the
    // task is stopped, before the members that it uses are destroyed.
    static_cast<void>(process_->process().end());
    tasks_.stop_all();
}

void ScriptedLeagueClient::write_lockfile(std::optional<std::uint32_t> owner) const {
    folder_.write("lockfile", fmt::format("LeagueClient:{}:{}:{}:https", owner.value_or(pid()), port_, password_));
}

void ScriptedLeagueClient::answer(std::string_view path, Json body, int status, std::string_view method) {
    step(Json::object({{"do", "answer"},
                       {"request", fmt::format("{} {}", method, path)},
                       {"status", status},
                       {"body", std::move(body)}}));
}

void ScriptedLeagueClient::hold(std::string_view path) {
    step(Json::object({{"do", "hold"}, {"request", fmt::format("GET {}", path)}}));
}

void ScriptedLeagueClient::keep(std::string_view path, Json body) {
    step(Json::object({{"do", "keep"}, {"request", path}, {"body", std::move(body)}}));
}

void ScriptedLeagueClient::update(std::string_view path, Json data) {
    // In this order, a program that fetches the resource on hearing the event gets the new state.
    // The data is copied here and moved afterwards.
    answer(path, data);
    send_event(path, std::move(data));
}

void ScriptedLeagueClient::remove(std::string_view path) {
    answer(path, Json::object({{"httpStatus", 404}}), 404);
    send_event(path, {}, "Delete");
}

void ScriptedLeagueClient::send_event(std::string_view uri, Json data, std::string_view type) {
    const Json event = Json::object({{"data", std::move(data)}, {"eventType", type}, {"uri", uri}});
    send_frame(Json::array({8, "OnJsonApiEvent", event}).to_text());
}

void ScriptedLeagueClient::send_frame(std::string_view text) { step(Json::object({{"do", "frame"}, {"text", text}})); }

void ScriptedLeagueClient::send_half_a_frame() {
    // The length is given because of the zero byte: four bytes of header and ten of text.
    constexpr std::string_view begun_text("\x81\x7e\x10\x00[8,\"OnJson", 14);  // 4,096 bytes are to come
    step(Json::object({{"do", "raw"}, {"bytes", to_base64(begun_text)}}));
}

void ScriptedLeagueClient::refuse_connections(int status) {
    step(Json::object({{"do", "refuse"}, {"status", status}}));
}
void ScriptedLeagueClient::close_connections() { step(Json::object({{"do", "close"}})); }
void ScriptedLeagueClient::cut_connections() { step(Json::object({{"do", "cut"}})); }

std::vector<std::string> ScriptedLeagueClient::seen() {
    step(Json::object());  // what it saw before this has been told once the step is done
    std::lock_guard lock(mutex_);
    return seen_;
}

int ScriptedLeagueClient::times_seen(std::string_view what) {
    return static_cast<int>(std::ranges::count(seen(), what));
}

bool ScriptedLeagueClient::wait_for(std::string_view what, int times) const {
    return wait([&] { return std::ranges::count(seen_, what) >= times; });
}

void ScriptedLeagueClient::step(Json step) {
    // The process numbers the lines by itself, from 1, so counting and writing must happen
    // together: two threads that swapped places in between would wait for each other's number. The
    // lock on what was seen is a different one, as the listener needs it during the wait.
    std::lock_guard one_by_one(stepping_);
    const std::int64_t number = ++steps_;
    const auto written = process_->write(Scope().within(patience), step.to_text() + "\n");
    if (!written || !wait([&] { return last_number_ >= number; }))
        throw std::runtime_error("the scripted League client doesn't take the step " + step.to_text());
}

void ScriptedLeagueClient::listen(const Scope& scope) {
    std::string text;
    for (;;) {
        const auto more = process_->read_output(scope);
        // Reading ends on a failure and also on empty output.
        if (!more || more->empty()) return;
        text += *more;
        // A read may end within a line. After "12\n\"conn" the 12 is handled and erased, and the
        // rest waits for the next read to complete it.
        for (std::size_t end; (end = text.find('\n')) != std::string::npos; text.erase(0, end + 1)) {
            const Json line = parse_json(std::string_view(text).substr(0, end)).value_or(Json());
            std::lock_guard lock(mutex_);
            // Numbers report progress and texts are sights; a line that is neither is dropped.
            if (auto number = line.as_i64()) last_number_ = *number;
            if (auto sight = line.as_text()) seen_.emplace_back(*sight);
        }
        changed_.notify_all();
    }
}

bool ScriptedLeagueClient::wait(const std::function<bool()>& test) const {
    // The test is run with the lock held, so it may read the shared members directly but must not
    // lock again. Running out of patience gives false.
    std::unique_lock lock(mutex_);
    return Scope().within(patience).wait(lock, changed_, test).has_value();
}

}
