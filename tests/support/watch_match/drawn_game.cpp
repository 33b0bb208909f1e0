/*
 * Draws one moment of a match with Cairo and Pango and returns it as BGR pixels. GamePicture first
 * collects what the game tells and whom the minimap shows, then paints from back to front: land,
 * minions, champions, the player's own panel, minimap and score. Later shapes cover earlier ones,
 * so the order of the calls in draw matters. Map positions pass through a place function, which
 * lets the same road code serve both the large view and the minimap.
 */
#include "support/watch_match/drawn_game.hpp"
#include <pango/pangocairo.h>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/structures.hpp"

namespace tarnivel::test {

namespace {

// Written as 0xRRGGBB, the way colour_in takes them apart.
constexpr std::uint32_t forest = 0x24382A, trees = 0x1B2C20, undergrowth = 0x2E4A33, lane_ground = 0x7A6C4C,
                        water = 0x2D6472, stone = 0x5A6068, own = 0x5FD35F, ally = 0x4F9BE8, enemy = 0xE05A4F,
                        mana = 0x3F7FE0, panel = 0x10161C, frame_line = 0x8A7440, pale = 0xE8E4D8;
// In map units, with y growing upwards, from the upper left of the map to the lower right. The
// place functions turn y over for the canvas.
constexpr MapPoint river[] = {{1900, 12900}, {5007, 10471}, {7400, 7400}, {9866, 4414}, {12900, 1900}};

// A champion keeps its colour in the world, on the minimap and in the panel. Numbers that differ
// by a multiple of eight share one: 3 and 11 both get the fourth colour. Items and abilities are
// coloured here too.
std::uint32_t colour_of(std::int64_t champion) {
    constexpr std::uint32_t colours[] = {0xB5533C, 0x3C7FB5, 0x8E5BB0, 0x3F9C7A,
                                         0xC08A3E, 0x5468C4, 0xB0487F, 0x6F8F3A};
    return colours[static_cast<std::size_t>(champion) % std::size(colours)];
}

// Owns a Cairo surface and the context that draws on it. Members are initialised in the order of
// their declaration, so surface_ has to stay before drawing_, which is made from it.
class Canvas {
public:
    Canvas(int width, int height)
        : width_(width),
          height_(height),
          surface_(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height)),
          drawing_(cairo_create(surface_)) {}
    ~Canvas() {
        cairo_destroy(drawing_);
        cairo_surface_destroy(surface_);
    }
    // A copy would release the same surface and context a second time.
    Canvas(const Canvas&) = delete;

    void box(double x, double y, double width, double height, std::uint32_t colour, double opacity = 1) {
        colour_in(colour, opacity);
        cairo_rectangle(drawing_, x, y, width, height);
        cairo_fill(drawing_);
    }
    // x and y are the centre. The fill preserves the path so that the edge can be stroked along
    // it. Half of the line lies outside the radius: 32 with a line of 4 reaches 34 pixels.
    void disc(double x, double y, double radius, std::uint32_t colour, std::uint32_t edge, double line = 2) {
        cairo_new_path(drawing_);  // writing a text leaves a beginning
        cairo_arc(drawing_, x, y, radius, 0, 2 * std::numbers::pi);
        colour_in(colour, 1);
        cairo_fill_preserve(drawing_);
        colour_in(edge, 1);
        cairo_set_line_width(drawing_, line);
        cairo_stroke(drawing_);
    }
    // Joins the points with straight lines, rounded at the bends and ends. The width is in pixels,
    // so callers scale it from map units first. On an empty path the first cairo_line_to only sets
    // the starting point, hence the new path.
    template <class Points, class Place>
    void road(const Points& points, const Place& place, double width, std::uint32_t colour) {
        cairo_new_path(drawing_);
        for (const MapPoint& point : points) {
            const auto [x, y] = place(point);
            cairo_line_to(drawing_, x, y);
        }
        colour_in(colour, 1);
        cairo_set_line_width(drawing_, width);
        cairo_set_line_join(drawing_, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_cap(drawing_, CAIRO_LINE_CAP_ROUND);
        cairo_stroke(drawing_);
    }
    // Around its place, or from there on
    enum class From { middle, left };
    // y is the vertical middle in either case; only the meaning of x changes. The layout is
    // measured before it is drawn because Pango places it by its upper left corner.
    void text(std::string_view text, double x, double y, double size, std::uint32_t colour, From from = From::middle) {
        PangoLayout* layout = pango_cairo_create_layout(drawing_);
        PangoFontDescription* font = pango_font_description_from_string("Sans Bold");
        pango_font_description_set_absolute_size(font, size * PANGO_SCALE);
        pango_layout_set_font_description(layout, font);
        // The length is passed along because a string_view need not end in a null character.
        pango_layout_set_text(layout, text.data(), static_cast<int>(text.size()));
        int wide = 0, high = 0;
        pango_layout_get_pixel_size(layout, &wide, &high);
        cairo_move_to(drawing_, from == From::middle ? x - wide / 2.0 : x, y - high / 2.0);
        colour_in(colour, 1);
        pango_cairo_show_layout(drawing_, layout);
        pango_font_description_free(font);
        g_object_unref(layout);
    }
    // Lays a dark rim of one pixel around the bar first. The share is clamped, so 1.2 fills the
    // whole width and -0.1 none of it.
    void bar(double x, double y, double width, double height, double filled, std::uint32_t colour) {
        box(x - 1, y - 1, width + 2, height + 2, 0x0A0D10);
        box(x, y, width * std::clamp(filled, 0.0, 1.0), height, colour);
    }

    // The flush makes Cairo finish before its memory is read. RGB24 takes four bytes a pixel, on a
    // little-endian machine blue, green, red and an unused one, so copying three and stepping over
    // four gives packed BGR. Rows are found by the stride, which may be longer than their pixels.
    BgrFrame picture() {
        cairo_surface_flush(surface_);
        BgrFrame frame{.width = width_, .height = height_, .pixels = {}};
        frame.pixels.resize(static_cast<std::size_t>(width_ * height_) * 3);
        auto* to = frame.pixels.data();
        for (int y = 0; y < height_; ++y) {
            const unsigned char* from =
                cairo_image_surface_get_data(surface_) + y * cairo_image_surface_get_stride(surface_);
            for (int x = 0; x < width_; ++x, from += 4) to = std::copy_n(from, 3, to);
        }
        return frame;
    }

private:
    // Cairo wants each part between 0 and 1: 0x7A6C4C gives 122, 108 and 76, each divided by 255.
    void colour_in(std::uint32_t colour, double opacity) {
        cairo_set_source_rgba(drawing_, (colour >> 16 & 255) / 255.0, (colour >> 8 & 255) / 255.0,
                              (colour & 255) / 255.0, opacity);
    }

    const int width_, height_;
    cairo_surface_t* const surface_;
    cairo_t* const drawing_;
};

// Holds one moment of the match as one player sees it. The constructor fills seen_ and fallen_,
// and the drawing methods only read them. The seat is kept by reference and must outlive the
// picture.
class GamePicture {
public:
    GamePicture(const Seat& seat, double time, int width, int height)
        : seat_(seat),
          time_(time),
          width_(width),
          height_(height),
          canvas_(width, height),
          told_(told_by_game(seat, time)) {
        const Json icons = seen_on_minimap(seat, time);
        for (const Json& icon : icons.items()) seen_.emplace_back(text_of(icon["champion"]));
        // An event without text under either key is passed over, and so is a name that cannot be
        // parsed. The comparison with 'I' is true for InhibKilled and false for TurretKilled.
        for (const Json& event : std::as_const(told_)["events"]["Events"].items())
            for (const char* key : {"TurretKilled", "InhibKilled"})
                if (const auto name = event[key].as_text())
                    if (const auto fallen = parse_structure_name(*name, key[0] == 'I')) fallen_.push_back(*fallen);
    }

    BgrFrame draw() {
        // The camera follows the player's champion, which puts him in the middle of the picture.
        const MapPoint camera = seat_.match.place_of(seat_.player, time_);
        constexpr double units_a_pixel = 2.1;
        // A point 210 units to the right of the camera and 210 above it lands 100 pixels right of
        // the middle and 100 above it. The y part is subtracted because the canvas counts
        // downwards.
        const auto in_world = [&](MapPoint at) {
            return std::pair(width_ / 2.0 + (at.x - camera.x) / units_a_pixel,
                             height_ / 2.0 - (at.y - camera.y) / units_a_pixel);
        };
        draw_land(in_world, 1 / units_a_pixel);
        for (const char* lane : {"top", "mid", "bot"}) draw_wave(lane, in_world);
        for (const OfficialPlayer& player : seat_.match.players())
            if (is_seen(player)) draw_champion(player, in_world);
        draw_own_state();
        draw_minimap();
        draw_score();
        return canvas_.picture();
    }

private:
    bool is_ally(std::string_view team) const { return team == seat_.match.player(seat_.player).team; }
    // Decides for the world and the minimap alike, by looking for the champion's key among the
    // minimap's icons. Each champion of the match must be known to champion_key_by_id, whose
    // result is dereferenced at once.
    bool is_seen(const OfficialPlayer& player) const {
        return std::ranges::find(seen_, *champion_key_by_id(player.champion)) != seen_.end();
    }

    // Here scale is pixels a map unit, so sizes below are given in map units: a lane of 850
    // becomes about 405 pixels wide.
    template <class Place>
    void draw_land(const Place& place, double scale) {
        canvas_.box(0, 0, width_, height_, forest);
        // A fixed seed gives the same trees in every frame; otherwise the forest would flicker
        // while the match runs.
        std::minstd_rand place_of_trees(7);  // always the same
        const auto anywhere = [&] { return place_of_trees() % 14820 * 1.0; };
        for (int n = 0; n < 1400; ++n) {
            // Both numbers are taken before the check below, so leaving out a tree beyond the edge
            // doesn't shift those after it. Braces also guarantee that x is taken before y.
            const MapPoint at{anywhere(), anywhere()};
            const auto [x, y] = place(at);
            if (x > -80 && x < width_ + 80 && y > -80 && y < height_ + 80)
                canvas_.disc(x, y, (110 + n % 5 * 45) * scale, n % 3 ? trees : undergrowth, trees, 1);
        }
        // The river comes before the lanes, so that they cross over it.
        canvas_.road(river, place, 1150 * scale, water);
        for (const char* lane : {"top", "mid", "bot"}) canvas_.road(lane_path(lane), place, 850 * scale, lane_ground);
        for (const char* team : {"ORDER", "CHAOS"}) {
            const auto [x, y] = place(team_fountain(team));
            canvas_.disc(x, y, 1900 * scale, stone, is_ally(team) ? ally : enemy, 60 * scale);
        }
        for (const StructurePoint& each : team_lane_structure_points()) {
            // Team, lane and tier must all agree with a fallen structure before this one is left
            // out.
            const bool has_fallen = std::ranges::any_of(fallen_, [&](const Structure& one) {
                return one.team == each.team && one.lane == each.lane && one.tier == each.tier;
            });
            const auto [x, y] = place(each.at);
            if (!has_fallen) canvas_.disc(x, y, 130 * scale, 0x9AA0A8, is_ally(each.team) ? ally : enemy, 36 * scale);
        }
    }

    // Where both laners meet, or in the middle of the lane
    template <class Place>
    void draw_wave(std::string_view lane, const Place& place) {
        constexpr double minions_meet = 90;
        if (time_ < minions_meet) return;
        const auto path = lane_path(lane);
        const MapPoint middle = path[path.size() / 2];
        // Two groups of six face each other, and n and n + 6 mirror one another around the middle:
        // 4 stands at -260, -130 and 10 at +260, +130. Both get the same sway, so their distance
        // stays the same.
        for (int n = 0; n < 12; ++n) {
            const int side = n < 6 ? -1 : 1;
            const double sway = 260 * std::sin(time_ / 23 + n % 6);
            const MapPoint at{middle.x + side * (170 + n % 3 * 90) + sway,
                              middle.y + side * (130 + n % 2 * 110) + sway};
            const auto [x, y] = place(at);
            // The negative side is ORDER's. For a player of CHAOS both halves of the comparison
            // turn out false on the positive side, which makes that side his allies.
            const std::uint32_t colour = (side < 0) == is_ally("ORDER") ? ally : enemy;
            canvas_.disc(x, y, 11, 0x3A3F46, colour);
            // The health shown is made up from the time and moves between 0.35 and 0.95.
            canvas_.bar(x - 13, y - 21, 26, 3, 0.35 + 0.6 * std::abs(std::sin(n + time_ / 7)), colour);
        }
    }

    // The disc carries the first character of the localized name in place of a portrait. A
    // champion without such a name is drawn with empty texts.
    template <class Place>
    void draw_champion(const OfficialPlayer& player, const Place& place) {
        const auto [x, y] = place(seat_.match.place_of(player.id, time_));
        const std::uint32_t colour = player.id == seat_.player ? own : is_ally(player.team) ? ally : enemy;
        canvas_.disc(x, y, 32, colour_of(player.champion), colour, 4);
        const std::string name(champion_localized_name(player.champion, seat_.locale).value_or(""));
        canvas_.text(first_characters(name, 1), x, y, 30, pale);
        canvas_.bar(x - 46, y - 66, 92, 10, seat_.match.health_of(player.id, time_), colour);
        const auto level = seat_.match.standing_of(player.id, time_).level;
        canvas_.box(x - 66, y - 70, 19, 18, panel);
        canvas_.text(std::to_string(level), x - 56.5, y - 61, 13, pale);
        canvas_.text(name, x, y - 82, 14, pale);
    }

    // The panel starts 118 pixels above the lower edge and is 120 high, so its bottom runs out of
    // the picture.
    void draw_own_state() {
        const Json& told = std::as_const(told_)["activePlayer"];
        const auto standing = seat_.match.standing_of(seat_.player, time_);
        const double wide = 620, x = width_ / 2.0 - wide / 2, y = height_ - 118;
        canvas_.box(x - 2, y - 2, wide + 4, 122, frame_line);
        canvas_.box(x, y, wide, 120, panel);
        const OfficialPlayer& self = seat_.match.player(seat_.player);
        canvas_.disc(x + 58, y + 58, 44, colour_of(self.champion), frame_line, 3);
        canvas_.text(first_characters(champion_localized_name(self.champion, seat_.locale).value_or(""), 1), x + 58,
                     y + 56, 40, pale);
        canvas_.text(std::to_string(standing.level), x + 92, y + 92, 17, pale);
        for (std::size_t i = 0; i < standing.abilities.size(); ++i) {
            // Boxes of 52 pixels every 62 leave gaps of 10.
            const double at = x + 126 + 62 * static_cast<double>(i);
            const bool learnt = standing.abilities[i] > 0;
            canvas_.box(at, y + 10, 52, 52, learnt ? colour_of(self.champion + static_cast<int>(i) + 1) : 0x2A3138);
            // There are letters for four abilities: a fifth would get an empty text, and a sixth
            // would make substr throw.
            canvas_.text(std::string_view("QWER").substr(i, 1), at + 26, y + 36, 22, learnt ? pale : 0x6A7078);
        }
        const Json& stats = told["championStats"];
        // A missing amount counts as 0, and the whole is at least 1, so a champion without a
        // resource gets an empty bar instead of a division by zero.
        const auto filled = [&](const char* now, const char* most, double at, std::uint32_t colour) {
            const double amount = stats[now].as_f64().value_or(0),
                         whole = std::max(1.0, stats[most].as_f64().value_or(1));
            canvas_.bar(x + 126, at, 238, 16, amount / whole, colour);
            canvas_.text(fmt::format("{:.0f} / {:.0f}", amount, whole), x + 245, at + 8, 12, pale);
        };
        filled("currentHealth", "maxHealth", y + 72, own);
        filled("resourceValue", "resourceMax", y + 94, mana);
        // Six places in two rows of three: slot 4 is in the second column of the second row, 46
        // pixels right and 46 down from the first. Each entry takes one place, whatever its count,
        // and those after the sixth are left out.
        int slot = 0;
        for (const auto& [id, count] : standing.items) {
            if (slot == 6) break;
            canvas_.box(x + 384 + slot % 3 * 46, y + 12 + slot / 3 * 46, 40, 40, colour_of(id));
            ++slot;
        }
        // Goes on from where the items stopped, so the remaining places are drawn empty.
        for (; slot < 6; ++slot) canvas_.box(x + 384 + slot % 3 * 46, y + 12 + slot / 3 * 46, 40, 40, 0x1C232A);
        // Rounded down, so that 1299.9 reads 1299 and not gold that he doesn't have yet.
        canvas_.text(fmt::format("{:.0f}", std::floor(standing.gold)), x + 572, y + 36, 20, 0xE6C25A);
        // While he waits to respawn, the seconds are written over the portrait's letter. Rounding
        // up keeps a 1 there until the wait is over.
        if (const double back = seat_.match.respawns_in(seat_.player, time_); back > 0)
            canvas_.text(fmt::format("{:.0f}", std::ceil(back)), x + 58, y + 56, 54, enemy);
    }

    // A square in the lower right corner, 27% of the height: 292 pixels at a height of 1080, with
    // 8 left free at the edges.
    void draw_minimap() {
        const double size = std::round(height_ * 0.27), x = width_ - size - 8, y = height_ - size - 8;
        canvas_.box(x - 3, y - 3, size + 6, size + 6, frame_line);
        canvas_.box(x, y, size, size, forest);
        const double scale = size / map_extent;
        // The map's origin is the lower left corner of the square, hence y + size before
        // subtracting.
        const auto place = [&](MapPoint at) { return std::pair(x + at.x * scale, y + size - at.y * scale); };
        canvas_.road(river, place, 900 * scale, water);
        for (const char* lane : {"top", "mid", "bot"}) canvas_.road(lane_path(lane), place, 520 * scale, lane_ground);
        for (const StructurePoint& each : team_lane_structure_points()) {
            const auto [at_x, at_y] = place(each.at);
            canvas_.box(at_x - 2, at_y - 2, 5, 5, is_ally(each.team) ? ally : enemy);
        }
        for (const OfficialPlayer& player : seat_.match.players()) {
            if (!is_seen(player)) continue;
            const auto [at_x, at_y] = place(seat_.match.place_of(player.id, time_));
            canvas_.disc(at_x, at_y, 9, colour_of(player.champion),
                         player.id == seat_.player ? own
                         : is_ally(player.team)    ? ally
                                                   : enemy,
                         2.5);
        }
    }

    void draw_score() {
        const auto standing = seat_.match.standing_of(seat_.player, time_);
        canvas_.box(width_ - 330, 0, 330, 34, panel, 0.85);
        // The clock is cut to whole seconds: 742.8 gives 12:22.
        canvas_.text(
            fmt::format("{}/{}/{}     {}     {}:{:02}", standing.kills, standing.deaths, standing.assists,
                        static_cast<int>(standing.creeps), static_cast<int>(time_) / 60, static_cast<int>(time_) % 60),
            width_ - 165, 17, 17, pale);
    }

    const Seat& seat_;
    const double time_;
    const int width_, height_;
    Canvas canvas_;
    const Json told_;
    std::vector<std::string> seen_;
    std::vector<Structure> fallen_;
};

}

BgrFrame draw_game(const Seat& seat, double time, int width, int height) {
    return GamePicture(seat, time, width, height).draw();
}

}
