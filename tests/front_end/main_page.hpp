/*
 * Opens the main page with enough prepared answers for it to start, and puts link and go before
 * each test's script. told_first is read at the moment look is called, so a test sets it
 * beforehand.
 */
#pragma once
#include "front_end_page.hpp"

namespace tarnivel::test {

// The main window, English, while the League client is closed
class MainPage : public FrontEndPage {
protected:
    MainPage() {
        answer("settings_get_client_locale", Json::object({{"locale", "en-US"}, {"configured", true}}));
        answer("runtime_get_app_version", "2.4.7");
        answer("runtime_get_lcu_diagnostic", Json::object({{"status", "waiting"}}));
        answer("runtime_mark_main_ready", Json());
    }
    // go waits for a link before clicking it, because the page may not have drawn its links when
    // the script begins.
    Json look(const std::string& script) {
        return FrontEndPage::look(
            {.label = "main", .size = {1440, 900}, .decorated = false, .transparent = true, .scripts = {told_first}},
            R"(const link = (address) => find(`a[href="#${address}"]`);
                                     const go = async (address) => {
                                         await until(() => link(address));
                                         link(address).click();
                                     };)" +
                script);
    }
    std::string told_first;  // by the program, before the page's own scripts
};

}
