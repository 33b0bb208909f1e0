/*
 * Reads the two kinds of surface report that a page sends and hands them to the overlays, which
 * apply them to the calling window. Both share one envelope, read by a template, and differ in
 * what each surface holds. Wrong fields are noted in a RecordReader while reading goes on with
 * placeholder values, so a record counts only once its read.result() has passed.
 */
#include "commands/overlay/surface_reports.hpp"
#include "base/core/record_reader.hpp"
#include "services/overlays/pointer/passive_pointer.hpp"
#include "services/overlays/windows/workspace_reports.hpp"

namespace tarnivel::commands {

namespace {

constexpr auto either_form = RecordReader::Form::object_or_array;

// The length must match exactly, and each item must be a number: for a count of 4, both [1, 2, 3]
// and [1, 2, null, 4] give nothing.
template <std::size_t count>
std::optional<std::array<double, count>> numbers_of(const Json& list) {
    std::array<double, count> numbers{};
    if (list.size() != count) return {};
    for (std::size_t i = 0; i < count; ++i) {
        const auto number = list[i].as_f64();
        if (!number) return {};
        numbers[i] = *number;
    }
    return numbers;
}

// The zeros returned for a bad list are only placeholders; the caller must ask read.result()
// before it uses them.
template <std::size_t count>
std::array<double, count> read_numbers(RecordReader& read, std::string_view name) {
    const auto numbers = numbers_of<count>(read.value(name));
    if (!numbers) read.refuse(name);
    return numbers.value_or(std::array<double, count>{});
}

using WorkspaceSurface = overlays::WorkspaceSurfaceReport::Surface;
using PassiveSurface = overlays::PassiveSurfaceReport::Surface;

// Fills the surface in place, so after a failure it may be half filled. read_report drops the
// whole report in that case.
Result<> read_surface(const Json& record, WorkspaceSurface& surface) {
    RecordReader read(record, either_form);
    read.refuse_others({"id", "rect", "scale"});
    surface.id = read.text("id");
    surface.rect = read_numbers<4>(read, "rect");
    const auto scale = read.value("scale").as_f64();
    if (!scale) read.refuse("scale");
    surface.scale = scale.value_or(0);
    return read.result();
}

// A missing switch is off; one that is there but isn't a boolean is refused rather than taken for
// off.
bool read_switch(RecordReader& read, std::string_view name) {
    const Json* found = read.find(name);
    if (found && !found->as_bool()) read.refuse(name);
    return found && found->as_bool().value_or(false);
}

// The list may be missing, which gives no rectangles. One bad rectangle refuses the whole field;
// the zero rectangle put in its place only lets the loop go on.
std::vector<overlays::PassiveSurfaceReport::Rect> read_rects(RecordReader& read, std::string_view name) {
    std::vector<overlays::PassiveSurfaceReport::Rect> rects;
    const Json* found = read.find(name);
    if (found && !found->is_array()) read.refuse(name);
    if (!found) return rects;
    for (const Json& item : found->items()) {
        const auto rect = numbers_of<4>(item);
        if (!rect) read.refuse(name);
        rects.push_back(rect.value_or(overlays::PassiveSurfaceReport::Rect{}));
    }
    return rects;
}

Result<> read_surface(const Json& record, PassiveSurface& surface) {
    RecordReader read(record, either_form);
    read.refuse_others({"id", "rect", "drag", "workspace", "actions", "dragActions"});
    surface.id = read.text("id");
    surface.rect = read_numbers<4>(read, "rect");
    surface.drag = read_switch(read, "drag");
    surface.workspace = read.find_text("workspace");
    surface.actions = read_rects(read, "actions");
    surface.drag_actions = read_rects(read, "dragActions");
    return read.result();
}

// The type of report picks the overload of read_surface, through the element type of its
// `surfaces`. A new kind of report needs the same envelope fields and an overload for its
// surfaces.
template <class Report>
Result<Report> read_report(const Json& record) {
    RecordReader read(record, either_form);
    read.refuse_others({"session", "epoch", "sequence", "viewport", "surfaces", "renewOnly"});
    Report report{.session = read.text("session"),
                  .epoch = read.u64("epoch"),
                  .sequence = read.u64("sequence"),
                  .viewport = read_numbers<2>(read, "viewport")};
    const Json& surfaces = read.value("surfaces");
    if (!surfaces.is_array()) read.refuse("surfaces");
    report.renew_only = read_switch(read, "renewOnly");
    // The envelope is settled before the surfaces are walked, so from here on `surfaces` is known
    // to be a list.
    TRY(read.result());
    // Each surface is created in the report and then filled. The first faulty one fails the
    // report, so a report is never applied in part.
    for (const Json& surface : surfaces.items()) TRY(read_surface(surface, report.surfaces.emplace_back()));
    return report;
}

}

void add_surface_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("overlay_report_workspace_surfaces", [context](CommandCall& call) -> Result<Json> {
        const auto report = TRY(read_report<overlays::WorkspaceSurfaceReport>(call["payload"]));
        return TRY(overlays::apply_workspace_surfaces(context, call.window, report));
    });
    registry.add("overlay_report_passive_surfaces", [context](CommandCall& call) -> Result<Json> {
        const auto report = TRY(read_report<overlays::PassiveSurfaceReport>(call["payload"]));
        return TRY(overlays::apply_passive_surfaces(context, call.window, report));
    });
}

}
