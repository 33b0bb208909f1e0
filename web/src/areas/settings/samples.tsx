import { clickOn, find, refused, type Samples } from "../../../gallery/sample";

const search = (word: string) => async () => {
    const field = await find<HTMLInputElement>("[type=search]");
    field.value = word;
    field.dispatchEvent(new Event("input", { bubbles: true }));
};

const group = { everyScale: true, after: () => find(".row") };

export default {
    program: { address: "/settings", ...group },
    "too small a screen": {
        address: "/settings/program",
        after: () => find(".row"),
        answers: { window_get_display_scale: { userScalePercent: 150, actualScalePercent: 85, autoFitted: true } },
    },
    coach: { address: "/settings/coach", ...group },
    "coach, further down": { address: "/settings/coach", after: async () => (await find(".row:last-child")).scrollIntoView() },
    reminders: { address: "/settings/reminders", ...group },
    overlays: {
        address: "/settings/overlays",
        ...group,
        answers: {
            settings_get_visuals: {
                overlaySurfaceVisuals: { "status-light": { visible: false }, "coach-timers": { scale: 1.5 } },
            },
        },
    },
    data: { address: "/settings/data", ...group },
    testers: {
        address: "/settings/testers",
        ...group,
        answers: { settings_get_debug_tools_state: { allowed: true, debugModeEnabled: true, questRawCaptureEnabled: false } },
    },
    "before clearing": { address: "/settings/data", after: clickOn(".row .button") },
    cleared: {
        address: "/settings/data",
        answers: { settings_clear_local_app_cache: { success: true, mayhemCache: { removedBytes: 48e6 }, matchDetailCache: { removedBytes: 2e6 } } },
        after: async () => {
            await clickOn(".row .button")();
            await clickOn("dialog .danger")();
        },
    },
    "windows that can't be put back": {
        address: "/settings/program",
        answers: { overlay_reset_main_window_bounds: refused("set overlay-main reset position: timed_out") },
        after: clickOn(".row > .button"),
    },
    "found in the other language": { address: "/settings", after: search("音量") },
    "found in this language": { address: "/settings", after: search("volume") },
    "nothing found": { address: "/settings", after: search("zzz") },
} satisfies Samples;
