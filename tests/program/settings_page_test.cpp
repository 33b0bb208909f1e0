#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/program/started_program.hpp"

// The settings as a player goes through them.
namespace tarnivel::test {
namespace {

TEST(SettingsPage, FindsASettingByItsNameInTheOtherLanguage) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    program.evaluate("main",
                     "tarnivel.invoke('settings_set_client_locale', { locale: 'en-US' }), "
                     "location.hash = '/settings', true");
    program.wait_until("main",
                       "document.documentElement.lang === 'en-US' && document.querySelector('[type=search]') !== null");
    program.evaluate("main", R"((() => {
        const field = document.querySelector("[type=search]");
        field.value = "音量";
        field.dispatchEvent(new Event("input", { bubbles: true }));
    })(), true)");
    // The rows of all groups come one after the other, and the others must not show what they have.
    program.wait_until("main", "document.querySelector('.row') !== null && !document.querySelector('.loading')");
    const Json shown = program.evaluate("main",
                                        "[...document.querySelectorAll('.settings-group:has(.row) :is(h2, .row > "
                                        "span)')].map((each) => each.innerText)");
    EXPECT_EQ(shown, Json::array({"Coach", "Volume"})) << shown.to_text();

    program.evaluate("main", R"((() => {
        const slider = document.querySelector(".row .slider");
        slider.value = 80;
        slider.dispatchEvent(new Event("change", { bubbles: true }));
    })(), true)");
    program.wait_until("main",
                       "tarnivel.invoke('settings_get_visuals').then((v) => window.seen = v.volume), "
                       "window.seen === 80");
    const Json stored = read_json(profile.data_folder() / "settings.json").value();
    EXPECT_EQ(stored["activeVisualConfig"]["volume"], Json(80));
}

}
}
