#include "commands/postgame/share_card_commands.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct ShareCards : test::CommandTest {
    ShareCards() { add_share_card_commands(registry, settings); }
};

TEST_F(ShareCards, SayWhatIsWrongWithThem) {
    const std::string_view card =
        "iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAADklEQVR4nGP4z8AAQg0AD3oDfnfpf5cAAAAASUVORK5CYII=";
    const struct {
        std::string card, failure;
    } cases[] = {
        {"", "share card png is empty"},
        {"data:image/png;base64, ", "share card png is empty"},
        {"=", "share card png decode failed: "},
        {"dGV4dA==", "share card png parse failed: "},
        {"iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAAAAADRSSBWAAAAC0lEQVR4nGP4zwAAAgEBADK6K5IAAAAASUVORK5CYII=",
         "share card png color type unsupported: Grayscale"},
        {"iVBORw0KGgoAAAANSUhEUgAA6mAAAOpgCAYAAACA0nVCAAAACUlEQVR4nGMAAAABAAFe/335AAAAAElFTkSuQmCC",
         "share card png parse failed: too large"},
        {std::string(card.substr(0, 64)), "share card png frame failed: "},
        {fmt::format(" data:image/png;base64,{}\n", card), "clipboard init failed: no_display"},
    };
    for (const auto& each : cases) {
        const std::string answer = call("share_card_copy_png", Json::object({{"pngBase64", each.card}}).to_text());
        EXPECT_TRUE(answer.starts_with(each.failure)) << answer << " for " << each.card;
    }
}

}
}
