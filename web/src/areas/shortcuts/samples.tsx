import { clickOn, find, type Samples } from "../../../gallery/sample";

const address = "/settings/shortcuts";
const change = clickOn("[aria-pressed=false].shortcut");
const press = (keyCode: number) => ({
    "tarn:shortcut-learning-key-event": { sessionId: "shortcut:toggle", eventType: "keydown", keyCode },
});
const combos = {
    toggle: "Home",
    hideCurrentGuidance: "Ctrl+H",
    skipCoachVoiceLine: "Ctrl+Space",
    mouseMode: "",
    tabHold: "Ctrl+Shift+Tilde",
    voiceRoomPushToTalk: "X",
    toggleSmoothMode: "Ctrl+J",
    refresh: "Ctrl+T",
    companionInvokeChat: "Alt+B",
    companionViviro: "Ctrl+Alt+M",
    vedividavAvar: "Ctrl+Alt+L",
};
const answers = {
    settings_describe_shortcuts: Object.fromEntries(Object.entries(combos).map(([id, combo]) => [id, { combo, idle: false }])),
    settings_shortcut_learning_start: {},
    settings_shortcut_learning_stop: {},
};
const taken = { valid: false, conflicts: [{ combo: "F8", shortcutIds: ["companionVoicePushToTalk", "toggle"] }], invalidShortcutIds: [] };

export default {
    shortcuts: { address, everyScale: true, answers, after: () => find(".shortcut") },
    "during champion select": {
        address: "/", // where the window turns as it begins
        answers: { ...answers, overlay_get_runtime_snapshot: { rawPhase: "ChampSelect" }, overlay_get_mouse_policy: { ignored: true }, player_inspector_set_active: null },
        after: async () => {
            location.hash = address;
            await find(".shortcut");
        },
    },
    "with a companion": {
        address,
        answers: { ...answers, companion_get_native_window_state: { enabled: true } },
        after: () => find(".shortcut"),
    },
    "a new one is pressed": { address, answers, after: change },
    "half of it": { address, answers, events: press(162), after: change },
    "used for something else": {
        address,
        answers: { ...answers, settings_inspect_shortcut_conflicts: taken },
        events: press(119),
        after: async () => {
            await change();
            await find(".failed");
        },
    },
} satisfies Samples;
