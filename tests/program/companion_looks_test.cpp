#include <gmock/gmock.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "support/made_look.hpp"
#include "support/patience.hpp"
#include "support/program/companion_desktop.hpp"

// The companion wears what the player gives it, and never loses it.
namespace tarnivel::test {
namespace {

class CompanionLooks : public CompanionDesktop {
protected:
    void start(std::vector<std::pair<std::string, std::string>> more = {}) {
        more.emplace_back("TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1");
        more.emplace_back("TARNIVEL_COMPANION_PET_PACKAGE_INSTALL_ENABLED", "1");
        CompanionDesktop::start(std::move(more));
    }
    Json invoke(std::string_view command, const Json& arguments = Json::object()) {
        return program->invoke("main", command, arguments);
    }
    // As soon as it is there
    void click(std::string_view selector) {
        program->wait_until("main",
                            fmt::format("((found) => found && (found.click(), true))(document.querySelector({}))",
                                        Json(selector).to_text()));
    }
    // In the window that "Add a look…" opens
    void choose_file(std::string_view content) {
        program->wait_until("main", "!!document.querySelector('.long-choice .button')");
        program->evaluate("main", fmt::format(R"((() => {{
            const chosen = new DataTransfer();
            chosen.items.add(new File([Uint8Array.from(atob("{}"), (c) => c.charCodeAt(0))], "look.zip"));
            const field = document.querySelector("input[type=file]");
            field.files = chosen.files;
            field.dispatchEvent(new Event("change", {{bubbles: true}}));
            return true;
        }})())",
                                              to_base64(content)));
    }
    void wait_for_text(std::string_view selector, std::string_view text) {
        program->wait_until("main", fmt::format("document.querySelector({})?.textContent.includes({})",
                                                Json(selector).to_text(), Json(text).to_text()));
    }
};

std::string packed_owl(std::string_view version, std::string_view picture = {}) {
    const TemporaryFolder folder;
    fs::copy(source_folder() / "looks/night-owl", folder.path() / "owl");
    if (!picture.empty()) replace_file(folder.path() / "owl/idle.png", picture).value();
    const fs::path manifest = folder.path() / "owl/manifest.json", zip = folder.path() / "owl.zip";
    replace_file(manifest, replace_all(read_file(manifest).value(), "1.0.0", version)).value();
    run_program(Scope(), {source_folder() / "scripts/pack-look", {folder.path() / "owl", zip}}).value();
    return read_file(zip).value();
}

TEST_F(CompanionLooks, TheOwlIsAddedChosenRemovedAndRestored) {
    const std::vector<std::pair<std::string, std::string>> by_itself{
        {"TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN", "1"}, {"TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED", "1"}};
    start(by_itself);
    // Between its eyes the owl is light, and the figure's own face dark.
    constexpr int face_x = 1838 + 32, face_y = 958 + 34, beside_x = 1838 + 1, beside_y = 958 + 62;
    const auto wears_owl = [&] { return (display.colour_at(face_x, face_y) >> 16) > 200; };
    const auto is_there = [&] { return display.colour_at(face_x, face_y) != display.colour_at(beside_x, beside_y); };
    EXPECT_TRUE(eventually(is_there));
    EXPECT_FALSE(wears_owl());

    program->evaluate("main", "location.hash = '#/settings/companion', true");
    choose_file(packed_owl("1.0.0"));
    click("dialog .main");
    click(".long-choice > div:nth-child(2) > [role=radio]");
    EXPECT_TRUE(eventually(wears_owl));

    display.move_pointer(face_x, face_y);
    EXPECT_TRUE(eventually([&] { return invoke("companion_get_pointer_policy")["pointerIgnored"] == Json(false); }))
        << "where it is painted, it takes the pointer";

    program.reset();
    start(by_itself);
    EXPECT_TRUE(eventually(wears_owl)) << "after a restart, too";

    program->evaluate("main", "location.hash = '#/settings/companion', true");
    choose_file(packed_owl("1.1.0"));
    wait_for_text("dialog", "Update");
    click("dialog .main");
    wait_for_text(".long-choice [aria-checked=true]", "Night Owl 1.1.0");

    click("[aria-label='Remove: Night Owl 1.1.0']");
    click("dialog .main");
    EXPECT_TRUE(eventually([&] { return is_there() && !wears_owl(); }));
    click(".removed-looks > button[aria-expanded=false]");
    click("[aria-label='Restore: Night Owl 1.1.0']");
    program->wait_until("main", "!!document.querySelector(\"[aria-label='Remove: Night Owl 1.1.0']\")");
}

TEST_F(CompanionLooks, OnlyFinishedPicturesOfAUsualSizeAreWorn) {
    start();
    program->evaluate("main", "location.hash = '#/settings/companion', true");
    choose_file(packed_owl("1.0.0", "<svg xmlns='http://www.w3.org/2000/svg'/>"));
    click("dialog .main");
    wait_for_text(".failed", "PNG, JPEG, GIF or WebP");
    // Some fifty bytes that would take a gigabyte
    choose_file(packed_owl("1.0.0", from_base64("iVBORw0KGgoAAAANSUhEUgAANrAAADawCAYAAAA=").value()));
    click("dialog .main");
    wait_for_text(".failed", "too large");
}

// Of what the list says, and of what lies on the disk
void expect_whole(const Json& look) {
    const Json index = read_json(std::string(*look["indexPath"].as_text())).value();
    EXPECT_EQ(look["missingInstalledAssetCount"], Json(0));
    for (const Json& asset : index["assets"].items())
        EXPECT_EQ(file_sha256_hex(std::string(*asset["localPath"].as_text())).value(), asset["sha256"].as_text());
}

TEST_F(CompanionLooks, AnUpdateThatIsCutShortLeavesWholeOnes) {
    start();
    ASSERT_EQ(invoke("companion_install_pet_package", Json::object({{"payload", MadeLook().payload()}}))["success"],
              Json(true));
    const auto changes = fmt::format(R"(window.updates = 0, (async () => {{
        const change = async (command, args) => {{
            const answer = await tarnivel.invoke(command, args);
            if (!answer.success) throw answer.reason;
        }};
        const older = {{packageSegment: "mochi@1.0.0"}};
        const newer = {{packageSegment: "mochi@1.1.0", confirmationPhrase: "卸载 Mochi 1.1.0"}};
        for (;; window.updates++) {{
            await change("companion_set_active_pet_package", older);
            await tarnivel.invoke("companion_uninstall_pet_package", {{payload: newer}}); // of the last time
            await change("companion_update_pet_package", {{payload: {}}});
        }}
    }})().catch((error) => (window.failed = error)), true)",
                                     MadeLook::version("1.1.0").update_from("mochi@1.0.0").to_text());
    for (int time = 0; time < 10; ++time) {
        program->evaluate("main", changes);
        program->wait_until("main", "window.updates > 0 || window.failed");
        ASSERT_EQ(program->evaluate("main", "window.failed ?? null"), Json());
        std::this_thread::sleep_for(std::chrono::microseconds(random_below(30'000)));  // any moment
        program->process().end().value();
        program.reset();

        start();
        const Json list = invoke("companion_list_installed_pet_packages");
        EXPECT_EQ(list["warnings"], Json::array());
        EXPECT_GT(list["packageCount"].as_i64(), 0);
        for (const Json& look : list["packages"].items()) expect_whole(look);
        const Json worn = invoke("companion_get_active_pet_package");
        EXPECT_EQ(worn["active"], Json(true)) << worn.to_text();
    }
}

}
}
