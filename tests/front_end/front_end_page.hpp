#pragma once
#include "app/asset_table.hpp"
#include "app/command_authority.hpp"
#include "app/front_end_pages.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::test {

// One of the program's own pages as the program shows it: from the asset table, and with what its window may do.
class FrontEndPage : public PageTest {
protected:
    FrontEndPage() {
        other_pages = app::serve_front_end(app::front_end());
        access = [this](std::string_view command, const Caller& caller) {
            return command == "finish" || command == "has_told"
                       ? Result<>()
                       : authority_.check(command, caller.window, caller.own_page);
        };
    }

    void answer(std::string command, Json value) {
        commands[std::move(command)] = [value](Invocation invocation) { invocation.resolve(value); };
    }

    // Runs the script in the loaded page; it ends the run by calling finish(value).
    Json look(WindowOptions options, const std::string& script) {
        options.on_event = [script](const WebWindow& window, WindowEvent& event) {
            if (event.kind == WindowEvent::Kind::load_finished)
                std::ignore = window.evaluate(
                    R"((async () => {
                        const finish = (value) => tarnivel.invoke("finish", value);
                        const find = (selector) => document.querySelector(selector);
                        const text = (selector) => find(selector)?.innerText;
                        const shown = (selector) => find(selector)?.checkVisibility() ?? false;
                        const until = async (test) => {
                            while (!test()) await new Promise((soon) => setTimeout(soon, 5));
                        };
                        try {)" +
                    script + R"(} catch (error) { finish(String(error)); } })(); null)");
        };
        return run([&] { open(std::move(options)); });
    }

private:
    app::CommandAuthority authority_;
};

}
