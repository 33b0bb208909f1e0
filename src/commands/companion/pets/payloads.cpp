/*
 * Turns the JSON that pages send into typed records for installing, updating, disabling, removing
 * and restoring packages. Each read function makes a RecordReader, takes its fields and asks
 * result() before it returns the record, so a refused field fails the whole. Only the form is
 * looked at: whether a segment is safe or a phrase is the right one isn't decided here.
 */
#include "commands/companion/pets/payloads.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"

namespace tarnivel::pets {

namespace {

// Of a list of values only those at its end may be missing that have a usual value.
RecordReader reader_of(const Json& record, std::size_t needed) {
    RecordReader read(record, RecordReader::Form::object_or_array);
    if (record.is_array() && record.size() < needed) read.refuse("length");
    return read;
}

// A missing flag is false, but one that is there and no boolean is refused.
bool flag_if_any(RecordReader& read, std::string_view name) {
    const Json* found = read.find(name);
    if (found && !found->as_bool()) read.refuse(name);
    return found && found->as_bool() == true;
}

Result<InstallFile> read_install_file(const Json& record) {
    RecordReader read = reader_of(record, 4);
    InstallFile file{.path = read.text("sourcePath"), .size = read.u64("sizeBytes"), .sha256 = read.text("sha256")};
    const auto base64 = read.value("base64").as_text();
    if (!base64) read.refuse("base64");
    // A view and no copy, so the record must outlive the file.
    file.base64 = base64.value_or("");
    file.is_manifest = flag_if_any(read, "manifest");
    file.is_asset = flag_if_any(read, "asset");
    TRY(read.result());
    return file;
}

std::string trimmed(std::string_view text) { return std::string(trim(text)); }

}

Result<InstallPayload> InstallPayload::read(const Json& payload) {
    // Five of six values: only files may be missing from a list.
    RecordReader read = reader_of(payload, 5);
    // Braces are evaluated from left to right, and a list has only this order to tell its values
    // apart. Moving a field would read the wrong value.
    InstallPayload package{.schema_version = read.text("schemaVersion"),
                           .manifest = read.value("manifest"),
                           .confirmation_phrase = trimmed(read.text("confirmationPhrase")),
                           .install_directory = read.find_text("installDirectory"),
                           .manifest_target_path = read.find_text("manifestTargetPath")};
    if (const Json* files = read.find("files")) {
        if (!files->is_array()) read.refuse("files");
        // A bad file ends the reading at once, ahead of what result() would say.
        for (const Json& file : files->items()) package.files.push_back(TRY(read_install_file(file)));
    }
    TRY(read.result());
    return package;
}

Result<UpdatePayload> UpdatePayload::read(const Json& payload) {
    RecordReader read = reader_of(payload, 5);
    UpdatePayload update{.schema_version = read.text("schemaVersion"),
                         .source_segment = trimmed(read.text("sourcePackageSegment")),
                         .confirmation_phrase = trimmed(read.text("confirmationPhrase")),
                         .activate = read.find_boolean("activate").value_or(false)};
    // Kept as a reference: the views in the files would be left dangling by a local copy.
    const Json& package = read.value("installPayload");
    // Asked before the inner package is read, so errors of the update itself come first.
    TRY(read.result());
    update.package = TRY(InstallPayload::read(package));
    return update;
}

Result<NamedPackage> NamedPackage::read(const Json& payload, std::string_view segment_key) {
    RecordReader read = reader_of(payload, 2);
    NamedPackage named{trimmed(read.text(segment_key)), trimmed(read.text("confirmationPhrase"))};
    TRY(read.result());
    return named;
}

Result<PolicyPayload> PolicyPayload::read(const Json& payload) {
    // A list needs all four values, though an object may go without a reason.
    RecordReader read = reader_of(payload, 4);
    PolicyPayload policy{.segment = trimmed(read.text("packageSegment")),
                         .disabled = read.boolean("disabled"),
                         .confirmation_phrase = trimmed(read.text("confirmationPhrase")),
                         .reason = trimmed(read.find_text("reason").value_or(""))};
    TRY(read.result());
    return policy;
}

}
