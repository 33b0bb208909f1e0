#include "support/client_link/running_link.hpp"
#include <algorithm>
#include <stdexcept>
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/event_dispatch.hpp"
#include "support/patience.hpp"

namespace tarnivel::lcu {

void Told::add(std::string line) {
    {
        std::lock_guard lock(mutex_);
        lines_.push_back(std::move(line));
    }
    changed_.notify_all();
}

std::vector<std::string> Told::lines() const {
    std::lock_guard lock(mutex_);
    return lines_;
}

bool Told::wait_briefly() const {
    std::unique_lock lock(mutex_);
    return changed_.wait_for(lock, 10ms, [&, before = lines_.size()] { return lines_.size() > before; });
}

LinkSurroundings::LinkSurroundings() {
    application.managed().manage(
        std::make_shared<bridge::AllWindowEventTap>([this](std::string_view channel, const Json& argument) {
            told.add(fmt::format("tarn:{} {}", channel, argument.to_text()));
        }));
    bridge::register_ws_client(
        bridge, {.send = [this](std::shared_ptr<const std::string> text) {
            const Json message = *parse_json(*text);
            told.add(fmt::format("{} {}", *message["type"].as_text(), message["data"].to_text()));
            return true;
        }});
}

bool LinkSurroundings::wait_until(const std::function<bool()>& test) {
    for (const Scope limit = Scope().within(test::patience); !test();) {
        if (!limit.check()) return false;
        // While it has nothing to say it waits for the time to pass.
        if (!told.wait_briefly()) clock.advance(200ms);
    }
    return true;
}

Json LinkSurroundings::next(std::string_view type, const std::function<bool(const Json&)>& test) {
    Json found;
    const bool there = wait_until([&] {
        const auto lines = told.lines();
        for (; place < lines.size(); ++place) {
            const std::string_view line = lines[place];
            const std::size_t space = line.find(' ');
            if (line.substr(0, space) != type) continue;
            found = *parse_json(line.substr(space + 1));
            if (test && !test(found)) continue;
            ++place;
            return true;
        }
        return false;
    });
    if (!there)
        throw std::runtime_error(fmt::format("nothing more came of {}; so far:\n{}", type, join(told.lines(), "\n")));
    return found;
}

Json LinkSurroundings::next(std::string_view type, const Json& content) {
    return next(type, [&](const Json& found) { return found == content; });
}

void LinkSurroundings::sign_in_tester() {
    const Json session = Json::object(
        {{"authorityVerified", true}, {"authoritySource", "server_users_me"}, {"debugToolsAllowed", true}});
    settings.commit_setting_value("authSession", session).value();
}

int LinkSurroundings::count(std::string_view part) const {
    return static_cast<int>(
        std::ranges::count_if(told.lines(), [&](const std::string& line) { return line.contains(part); }));
}

ScriptedLink::ScriptedLink() : ScriptedLink(std::make_unique<test::ScriptedHttp>()) {}

ScriptedLink::ScriptedLink(std::unique_ptr<test::ScriptedHttp> client)
    : http(*client), link(context(), std::move(client)) {
    bridge::set_current_lcu_connection(bridge, connection);
    bridge::set_lcu_transport_available(bridge, connection, true);
    for (const std::string_view path : {resource::champ_select_session, resource::team_builder_session})
        answer(path, "{}", 404);
}

std::string ScriptedLink::address(std::string_view path) const {
    return fmt::format("GET {}{}", lcu_base_url(connection), path);
}

void ScriptedLink::answer(std::string_view path, std::string_view body, int status) {
    http.answer(address(path), {.status = status, .body = std::string(body)});
}

void ScriptedLink::send_event(std::string_view uri, std::string_view data, std::string_view type) {
    dispatch_lcu_ws_event(
        link, fmt::format(R"([8,"OnJsonApiEvent",{{"data":{},"eventType":"{}","uri":"{}"}}])", data, type, uri));
}

std::vector<std::string> ScriptedLink::news() {
    wait_until([&] { return tasks.running().empty(); });
    const auto lines = told.lines();
    std::vector<std::string> fresh(lines.begin() + static_cast<std::ptrdiff_t>(place), lines.end());
    place = lines.size();
    for (std::string& line : fresh)
        for (const char* told_at_length : {"LCU_UPDATE", "tarn:lcu-update", "tarn:player-inspector"})
            if (line.starts_with(told_at_length)) line.resize(line.find(' '));
    return fresh;
}

}
