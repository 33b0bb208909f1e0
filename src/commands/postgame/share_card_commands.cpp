/*
 * Saves or copies a picture that arrives as base64 text. Both commands decode it first, so
 * unusable text fails before a dialog opens or the clipboard is touched. Saving asks for a path
 * and writes the decoded bytes unchanged, while copying has to unpack the picture and therefore
 * checks its size and colours beforehand.
 */
#include "commands/postgame/share_card_commands.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "platform/system/clipboard.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

// Bare, or as the address that a canvas gives
Result<std::string> card_from(std::string_view text) {
    constexpr std::string_view marker = "base64,";
    // Of "data:image/png;base64,..." the marker is found at 15, and 15 + 7 = 22 characters are cut
    // off. Text without the marker is decoded whole.
    if (const std::size_t at = text.find(marker); at != text.npos) text.remove_prefix(at + marker.size());
    auto png = from_base64(trim(text));
    if (!png) return fail("share card png decode failed: " + png.error().text());
    if (png->empty()) return fail("share card png is empty");
    return png;
}

Result<> check_picture(std::string_view png) {
    using Colours = PngKind::Colours;
    // Room for the unpacked picture at four bytes a point: 4096 by 4096 comes to exactly 64 MiB
    // and still passes. The 64-bit point comes into the product before the height, so that large
    // sides are not multiplied in a narrower type.
    constexpr std::uint64_t most_bytes = 64 << 20, point = 4;
    const auto kind = kind_of_png(png);
    if (!kind) return fail("share card png parse failed: " + kind.error().text());
    if (kind->width * point * kind->height > most_bytes) return fail("share card png parse failed: too large");
    if (kind->colours == Colours::rgb || kind->colours == Colours::rgba) return {};
    return fail(fmt::format("share card png color type unsupported: {}", kind->colours == Colours::grey ? "Grayscale"
                                                                         : kind->colours == Colours::palette
                                                                             ? "Indexed"
                                                                             : "GrayscaleAlpha"));
}

Result<Json> save_card(const settings::Settings& settings, const CommandCall& call) {
    const std::string png = TRY(card_from(call.text("pngBase64")));
    const std::string_view locale = settings::client_locale_from_settings(settings);
    // A name of nothing but blanks counts as none and gets the default.
    const std::string_view name = trim(call.text("fileName"));
    const auto file =
        TRY(in("wait for share card save dialog",
               ask_for_path(call.application, call.scope,
                            {.kind = FileDialog::Kind::save_file,
                             .title = std::string(native_text(locale, "share_card.title")),
                             .file_name = std::string(name.empty() ? "tarnivel-share-card.png" : name),
                             .filters = {{std::string(native_text(locale, "share_card.filter")), {"png"}}},
                             .parent = call.application.window("main").value_or(call.window)})));
    // Closing the dialog is an answer of its own, not an error; the page tells it by "canceled".
    if (!file) return Json::object({{"success", false}, {"canceled", true}});
    TRY(in("write share card " + file->string(), replace_file(*file, png)));
    return Json::object({{"success", true}, {"path", file->string()}});
}

Result<Json> copy_card(const CommandCall& call) {
    const std::string png = TRY(card_from(call.text("pngBase64")));
    // Has to come before read_png, which unpacks the points: the limit is there to stop a huge
    // picture before memory is spent on it.
    TRY(check_picture(png));
    const auto picture = read_png(png);
    if (!picture) return fail("share card png frame failed: " + picture.error().text());
    // The cause decides only how the message begins: whether the clipboard could not be opened at
    // all or the writing failed.
    if (const auto copied = copy_picture(call.scope, *picture); !copied)
        return fail(
            (copied.error().cause() == "no_display" ? "clipboard init failed: " : "clipboard image write failed: ") +
            copied.error().text());
    return Json::object({{"success", true}});
}

}

// The settings are held by reference and read at each save, so they must outlive the registered
// command.
void add_share_card_commands(CommandRegistry& registry, const settings::Settings& settings) {
    registry.add("share_card_save_png", [&settings](CommandCall& call) { return save_card(settings, call); });
    registry.add("share_card_copy_png", [](CommandCall& call) { return copy_card(call); });
}

}
