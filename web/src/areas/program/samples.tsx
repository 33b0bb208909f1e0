import { clickOn, find, refused, type Samples } from "../../../gallery/sample";

const address = "/settings/program";
const saveLogs = clickOn(".settings-rows .row:last-child .button");
const ask = clickOn(".settings-rows .row:nth-last-child(2) .button");

const update = (type: string, more = {}) => ({
    address,
    answers: { runtime_get_update_status: { type, version: "2.4.8", ...more } },
    after: () => find(".row"),
});
const answered = (command: string, from: string, answer: unknown) => {
    const before = update(from);
    return { ...before, answers: { ...before.answers, [command]: answer }, after: ask };
};

export default {
    "no updates": update("unsupported"),
    "nobody has looked for updates": update("idle"),
    "an update": { ...update("available", { body: "Lights for junglers.\nThe coach speaks more clearly." }), everyScale: true },
    "an update of what sees matches": update("available", { updateKind: "component", body: "Sees wards." }),
    "an update during a match": answered("runtime_install_update", "available", {
        success: true,
        deferred: true,
        status: { type: "available", version: "2.4.8" },
    }),
    "downloading": update("downloading", { downloaded: 31e6, contentLength: 124e6 }),
    "downloading without a size": update("downloading", { downloaded: 31e6, contentLength: null }),
    "downloaded": update("downloaded"),
    "installing": update("installing"),
    "what sees matches is installed": update("component-installed"),
    "an update that failed": update("error", { message: "connect" }),
    "an update that can't be installed": answered(
        "runtime_restart_app",
        "downloaded",
        refused("pending_update_manifest_behind: prepared=2.4.8, available=2.4.7"),
    ),
    "a restart during a match": answered("runtime_restart_app", "downloaded", refused("update_deferred_during_match")),
    "looked for updates": answered("runtime_check_for_updates", "idle", { success: false, error: "updater_check_failed", status: { type: "error" } }),
    "logs saved": {
        address,
        answers: { runtime_export_client_logs: { success: true, path: "/home/lena/Documents/tarnivel-client-logs-1798095185.txt" } },
        after: saveLogs,
    },
    "logs not saved": { address, answers: { runtime_export_client_logs: refused("client_log_export_failed") }, after: saveLogs },
} satisfies Samples;
