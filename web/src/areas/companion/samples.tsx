import { clickOn, find, type Samples } from "../../../gallery/sample";

const state = (visible: boolean) => ({
    companion_get_native_window_state: { success: true, enabled: true, visible, anchorPresentation: { mode: "compact" } },
});
const address = "/settings/companion";

export default {
    shown: { address, answers: state(true), after: () => find(".row"), everyScale: true },
    hidden: { address, answers: state(false), after: () => find(".row") },
    "signed out": {
        address,
        answers: { ...state(false), companion_open_native_window: { success: false, reason: "auth_required" } },
        after: async () => {
            await clickOn(".switch")();
            await find(".failed");
        },
    },
    "back in its corner": {
        address,
        answers: { ...state(true), companion_reset_native_window_bounds: { success: true } },
        after: clickOn(".row > .button"),
    },
} satisfies Samples;
