/*
 * Opens the gallery page in a web window and lets a script inside the page check its samples, once
 * for each pairing of locale and scale. The script hands each sample's picture to the keep_picture
 * command, gathers the faults and sends them as one list through finish, which is what run gives
 * back. A test passes when that list is empty, and otherwise prints it. The overlays are checked
 * apart from this, by a call of the page's own that needs neither locale nor pictures.
 */
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include "base/core/atomic_file.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::test {
namespace {

// web/gallery shows each page and component in all its states. What is wrong with one is said by its own page: script
// errors, and texts that don't fit. Pictures of all stay in the build folder, for people.
class GalleryPages : public PageTest {
protected:
    GalleryPages() : PageTest(2 * 1440, 2 * 900) {  // a picture shows no more of a page than the screen does
        other_pages = [](const SchemeRequest& request, SchemeResponder responder) {
            // "localhost/" has ten characters, so what is left is the path below the root, perhaps
            // with a query.
            std::string path = request.url.substr(request.url.find("localhost/") + 10);
            // Without a query find gives npos, and the smaller value keeps the whole path.
            // "gallery/index.html?test" is cut to "gallery/index.html".
            path.resize(std::min(path.find('?'), path.size()));
            auto file = read_file(root / path);
            if (!file) return responder.answer(SchemeResponse::text(404, file.error().text()));
            responder.answer(
                {.headers = {{"Content-Type", std::string(content_type_of(path))}}, .body = std::move(*file)});
        };
    }
    inline static const fs::path root = TN_GALLERY;
};

// At 100 percent all samples are drawn, else those that ask for it.
struct Part {
    const char* name;
    // Both the zoom of the page and the size of its window follow from this.
    int percent;
    // A sample is taken if its place in the list, divided by every, leaves first: 2 and 1 take
    // places 1, 3, 5. The defaults take all, as any place % 1 is 0.
    int every = 1, first = 0;  // of them
};

class Gallery : public GalleryPages, public testing::WithParamInterface<std::tuple<const char*, Part>> {
protected:
    Gallery() {
        fs::create_directories(pictures);
        commands["keep_picture"] = [](Invocation invocation) {
            // The picture may come after this handler has returned, and both the callback and the
            // failure path below need the invocation, so they share it.
            auto asked = std::make_shared<Invocation>(std::move(invocation));
            const Result<> begun = asked->window().take_picture([asked](const Result<std::string>& png) {
                const std::string name(asked->arguments()["name"].as_text().value());
                const Result<> kept = png ? replace_file(pictures / (name + ".png"), *png, {.flushes = false})
                                          : std::unexpected(png.error());
                if (kept) return asked->resolve({});
                asked->reject(kept.error().text());
            });
            // No picture was begun, so the script is told here, or it would wait for its answer.
            if (!begun) asked->reject(begun.error().text());
        };
    }

    // What is wrong, as a list of lines
    Json faults(const char* locale, const Part& part) {
        const int percent = part.percent;
        // Page loading may end before window.gallery exists, hence the polling. Halves are split
        // by place before names are filtered by their beginning, so a sample stays in its half
        // whatever beginning is asked for. A sample "a/b c" in zh-CN at 50 percent is kept as
        // "a-b-c.zh-CN.50", and at 100 percent without the number. A picture that fails becomes a
        // fault and the loop goes on. The closing null makes the script's value a plain one
        // instead of a promise.
        const std::string script = R"((async () => {
            const faults = [];
            while (!window.gallery) await new Promise((soon) => setTimeout(soon, 5));
            const all = percent === 100 ? gallery.names : gallery.namesAtEveryScale;
            for (const name of all.filter((_, place) => place % every === first)) {
                if (!name.startsWith(begin)) continue;
                for (const fault of await gallery.check(name, locale)) faults.push(`${name}: ${fault}`);
                const file = `${name.replace(/[^a-z0-9]+/gi, "-")}.${locale}${percent === 100 ? "" : `.${percent}`}`;
                await tarnivel.invoke("keep_picture", { name: file }).catch((error) => faults.push(`${name}: ${error}`));
            }
            await tarnivel.invoke("finish", faults);
        })(); null)";
        return run([&] {
            // Size and zoom grow together, so the page has 1440 by 900 of its own pixels to lay
            // out at each scale: 720 by 450 at 50 percent, 2880 by 1800 at 200, which fills the
            // test's screen.
            open({.label = "main",
                  .page = "gallery/index.html?test",
                  .size = {14.4 * percent, 9.0 * percent},
                  .decorated = false,
                  .on_event = [&](const WebWindow& window, WindowEvent& event) {
                      if (event.kind != WindowEvent::Kind::load_finished) return;
                      // Zoomed before the script starts, so that the texts are measured at the
                      // scale under test.
                      window.set_zoom(percent / 100.0).value();
                      // These assignments go before the script, which reads them as globals. The
                      // values stand between single quotes unescaped, so none may hold a quote
                      // itself.
                      const std::string wanted =
                          fmt::format("locale = '{}', percent = {}, every = {}, first = {}, begin = '{}';", locale,
                                      percent, part.every, part.first, samples ? samples : "");
                      std::ignore = window.evaluate(wanted + script);
                  }});
        });
    }

    // Who works on one area can have its samples alone.
    inline static const char* const samples = std::getenv("TARNIVEL_SAMPLES");
    // Needs root, which is defined earlier and therefore initialised earlier.
    inline static const fs::path pictures = root / "pictures";
};

TEST_P(Gallery, EverySampleIsWhole) {
    const auto& [locale, part] = GetParam();
    const Json found = faults(locale, part);
    EXPECT_EQ(found, Json::array({})) << found.to_text();
}

// They lie beside whatever else the player does until the next match.
TEST_F(GalleryPages, OverlaysDrawNothingOnceNobodySeesThem) {
    // A rejected promise also ends the run: its error arrives as a string, which never equals the
    // empty array, so the test fails with that text.
    const Json found = run([&] {
        open({.label = "main",
              .page = "gallery/index.html?test",
              .on_event = [](const WebWindow& window, WindowEvent& event) {
                  if (event.kind == WindowEvent::Kind::load_finished)
                      std::ignore = window.evaluate(
                          "gallery.restless().then((found) => tarnivel.invoke('finish', found), "
                          "(error) => tarnivel.invoke('finish', String(error))); null");
              }});
    });
    EXPECT_EQ(found, Json::array({})) << found.to_text();
}

// Two locales by four parts make eight tests. The two halves at 100 percent together cover each
// place once.
INSTANTIATE_TEST_SUITE_P(In, Gallery,
                         testing::Combine(testing::Values("zh-CN", "en-US"),
                                          testing::Values(Part{"HalfAt100Percent", 100, 2, 0},
                                                          Part{"OtherHalfAt100Percent", 100, 2, 1},
                                                          Part{"At50Percent", 50}, Part{"At200Percent", 200})),
                         [](const auto& shown) {
                             // The locale is a plain pointer, so without the string_view == would
                             // compare addresses.
                             const bool is_chinese = std::get<0>(shown.param) == std::string_view("zh-CN");
                             return fmt::format("{}{}", is_chinese ? "Chinese" : "English",
                                                std::get<1>(shown.param).name);
                         });

}
}
