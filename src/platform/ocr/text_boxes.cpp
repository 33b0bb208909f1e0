#include "platform/ocr/text_boxes.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel {

namespace {

constexpr float least_probability = 0.35F;
constexpr int least_pixels = 4;
constexpr int least_width = 24, least_height = 8;  // of a line that anybody could read
constexpr std::size_t most_boxes = 12;

struct MapSize {
    int width = 0, height = 0;
};

// Models of this kind differ in where they put the dimension of the one class.
std::optional<MapSize> map_size(const Tensor& map) {
    const auto& shape = map.shape;
    const std::size_t count = shape.size();
    const auto size = [&](std::size_t height, std::size_t width) -> std::optional<MapSize> {
        if (shape[height] < 1 || shape[width] < 1) return {};
        return MapSize{static_cast<int>(shape[width]), static_cast<int>(shape[height])};
    };
    if (count >= 4 && shape[0] == 1) {
        if (const auto found = shape[1] == 1 ? size(2, 3) : std::nullopt) return found;
        if (const auto found = shape[3] == 1 ? size(1, 2) : std::nullopt) return found;
    }
    if (const auto found = count >= 2 ? size(count - 2, count - 1) : std::nullopt) return found;
    const auto side = static_cast<std::size_t>(std::lround(std::sqrt(static_cast<double>(map.values.size()))));
    if (side == 0 || side * side != map.values.size()) return {};
    return MapSize{static_cast<int>(side), static_cast<int>(side)};
}

// Pixels that touch and are likely text
struct Component {
    int left = 0, top = 0, right = 0, bottom = 0;  // these pixels included
    int pixels = 0;
    float sum = 0;
};

class ComponentSearch {
public:
    ComponentSearch(std::span<const float> map, MapSize size) : map_(map), size_(size), seen_(map.size()) {}

    std::vector<Component> all() {
        std::vector<Component> found;
        for (int y = 0; y < size_.height; ++y)
            for (int x = 0; x < size_.width; ++x)
                if (take(x, y)) found.push_back(grow(x, y));
        return found;
    }

private:
    // Once for each pixel of text
    bool take(int x, int y) {
        if (x < 0 || y < 0 || x >= size_.width || y >= size_.height) return false;
        const std::size_t at = index(x, y);
        if (seen_[at] || map_[at] < least_probability) return false;
        seen_[at] = true;
        waiting_.emplace_back(x, y);
        return true;
    }

    Component grow(int first_x, int first_y) {
        Component component{first_x, first_y, first_x, first_y};
        for (std::size_t next = 0; next < waiting_.size(); ++next) {
            const auto [x, y] = waiting_[next];
            component.left = std::min(component.left, x);
            component.right = std::max(component.right, x);
            component.top = std::min(component.top, y);
            component.bottom = std::max(component.bottom, y);
            component.pixels += 1;
            component.sum += map_[index(x, y)];
            take(x - 1, y);
            take(x + 1, y);
            take(x, y - 1);
            take(x, y + 1);
        }
        waiting_.clear();
        return component;
    }

    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(size_.width) + static_cast<std::size_t>(x);
    }

    std::span<const float> map_;
    MapSize size_;
    std::vector<bool> seen_;
    std::vector<std::pair<int, int>> waiting_;
};

// The model marks the middle of a line; the letters reach further.
TextBox box_of(const Component& found, MapSize map, int width, int height) {
    const float across = static_cast<float>(width) / static_cast<float>(map.width),
                down = static_cast<float>(height) / static_cast<float>(map.height);
    const auto before = [](int at, float scale) {
        return static_cast<int>(std::max(std::floor(static_cast<float>(at) * scale), 0.F));
    };
    const auto behind = [](int at, float scale, int end) {
        return static_cast<int>(std::min(std::ceil(static_cast<float>(at) * scale), static_cast<float>(end)));
    };
    const int x = before(found.left - 2, across), y = before(found.top - 1, down);
    return {.place = {x, y, std::max(behind(found.right + 3, across, width) - x, 1),
                      std::max(behind(found.bottom + 2, down, height) - y, 1)},
            .score = found.sum / static_cast<float>(found.pixels)};
}

bool is_one_line(const Bounds& a, const Bounds& b) {
    constexpr float least_overlap = 0.45F;
    constexpr int gap = 25;
    const int common = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
    const Bounds& left = a.x <= b.x ? a : b;
    return static_cast<float>(common) / static_cast<float>(std::min(a.height, b.height)) >= least_overlap &&
           std::max(a.x, b.x) - (left.x + left.width) < gap;
}

TextBox joined(const TextBox& a, const TextBox& b) {
    const auto area = [](const Bounds& place) {
        return static_cast<float>(place.width) * static_cast<float>(place.height);
    };
    const int x = std::min(a.place.x, b.place.x), y = std::min(a.place.y, b.place.y);
    return {.place = {x, y, std::max(a.place.x + a.place.width, b.place.x + b.place.width) - x,
                      std::max(a.place.y + a.place.height, b.place.y + b.place.height) - y},
            .score = (a.score * area(a.place) + b.score * area(b.place)) / (area(a.place) + area(b.place))};
}

void sort_for_reading(std::vector<TextBox>& boxes) {
    std::ranges::stable_sort(boxes, {}, [](const TextBox& box) { return std::pair(box.place.y, box.place.x); });
}

}

Result<std::vector<TextBox>> find_text_boxes(const Tensor& map, int width, int height) {
    const std::size_t count = map.values.size();
    const auto size = map_size(map);
    if (!size)
        return fail(fmt::format("Unexpected recognizer model output: unsupported detector output shape {} len {}",
                                shape_text(map.shape), count));
    const std::size_t pixels = static_cast<std::size_t>(size->width) * static_cast<std::size_t>(size->height);
    if (count < pixels)
        return fail(
            fmt::format("Unexpected recognizer model output: detector output length {} is smaller than map {}x{}",
                        count, size->width, size->height));

    std::vector<TextBox> boxes;
    for (const Component& component : ComponentSearch(std::span(map.values).first(pixels), *size).all()) {
        if (component.pixels < least_pixels) continue;
        const TextBox box = box_of(component, *size, width, height);
        if (box.place.width >= least_width && box.place.height >= least_height) boxes.push_back(box);
    }
    sort_for_reading(boxes);

    std::vector<TextBox> lines;
    for (const TextBox& box : boxes) {
        const auto line =
            std::ranges::find_if(lines, [&](const TextBox& each) { return is_one_line(each.place, box.place); });
        if (line == lines.end())
            lines.push_back(box);
        else
            *line = joined(*line, box);
    }
    std::ranges::stable_sort(lines, std::greater(), &TextBox::score);
    if (lines.size() > most_boxes) lines.resize(most_boxes);
    sort_for_reading(lines);
    return lines;
}

}
