import { source } from "./source";

/** What each action waits for. `idle`: nothing answers to it, so that its keys are free to take. */
export const shortcuts = source<Record<string, { combo: string; idle: boolean }>>({
    ask: "settings_describe_shortcuts",
    event: "tarn:shortcuts-updated",
    everyones: true,
});
