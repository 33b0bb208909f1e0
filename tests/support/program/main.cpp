#include <iostream>
#include "app/asset_table.hpp"
#include "app/front_end_pages.hpp"
#include "support/program/page_door.hpp"

// The program as tests start it: with a door to its pages.
int main() {
    using namespace tarnivel;
    ApplicationOptions options{.name = "Tarnivel", .pages = app::serve_front_end(app::front_end())};
    options.access = [](std::string_view, const Caller&) { return Result<>(); };
    Application application(std::move(options));
    std::optional<test::PageDoor> door;
    const auto code = application.run([&]() -> Result<> {
        TRY(application.create_window({.label = "main", .page = "launcher.html"}));
        door.emplace(application);
        return {};
    });
    return code.value_or(1);
}
