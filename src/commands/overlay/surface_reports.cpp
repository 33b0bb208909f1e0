#include "commands/overlay/surface_reports.hpp"
#include <algorithm>
#include "base/core/record_reader.hpp"
#include "services/overlays/workspace_reports.hpp"

namespace tarnivel::commands {

namespace {

constexpr auto either_form = RecordReader::Form::object_or_array;

// A page that says more than is understood here means something else by what it says.
void refuse_others(RecordReader& read, const Json& record, std::initializer_list<std::string_view> known) {
    for (const auto& [name, value] : record.members())
        if (std::ranges::find(known, name) == known.end()) read.refuse(name);
}

template <std::size_t count>
std::array<double, count> read_numbers(RecordReader& read, std::string_view name) {
    const Json& list = read.value(name);
    std::array<double, count> numbers{};
    for (std::size_t i = 0; i < count; ++i) {
        const auto number = list[i].as_f64();
        if (!number || list.size() != count) {
            read.refuse(name);
            return {};
        }
        numbers[i] = *number;
    }
    return numbers;
}

Result<overlays::WorkspaceSurfaceReport::Surface> read_surface(const Json& record) {
    RecordReader read(record, either_form);
    refuse_others(read, record, {"id", "rect", "scale"});
    overlays::WorkspaceSurfaceReport::Surface surface{.id = read.text("id"), .rect = read_numbers<4>(read, "rect")};
    const auto scale = read.value("scale").as_f64();
    if (!scale) read.refuse("scale");
    TRY(read.result());
    surface.scale = *scale;
    return surface;
}

Result<overlays::WorkspaceSurfaceReport> read_report(const Json& record) {
    RecordReader read(record, either_form);
    refuse_others(read, record, {"session", "epoch", "sequence", "viewport", "surfaces", "renewOnly"});
    overlays::WorkspaceSurfaceReport report{.session = read.text("session"),
                                            .epoch = read.u64("epoch"),
                                            .sequence = read.u64("sequence"),
                                            .viewport = read_numbers<2>(read, "viewport")};
    const Json& surfaces = read.value("surfaces");
    if (!surfaces.is_array()) read.refuse("surfaces");
    if (const Json* found = read.find("renewOnly")) {
        const auto renew_only = found->as_bool();
        if (!renew_only) read.refuse("renewOnly");
        report.renew_only = renew_only.value_or(false);
    }
    TRY(read.result());
    for (const Json& surface : surfaces.items()) report.surfaces.push_back(TRY(read_surface(surface)));
    return report;
}

}

void add_surface_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("overlay_report_workspace_surfaces", [context](CommandCall& call) -> Result<Json> {
        return TRY(overlays::apply_workspace_surfaces(context, call.window, TRY(read_report(call["payload"]))));
    });
}

}
