import { source } from "./source";

/** The companion's figure on the player's desktop. */
export interface CompanionWindow {
    /** Off, there is no companion, and nothing speaks of it. */
    enabled: boolean;
    visible: boolean;
    anchorPresentation: { mode: "compact" | "character" };
}

/** He can also show and hide it from the tray. */
export const companionWindow = source<CompanionWindow>({
    ask: "companion_get_native_window_state",
    every: 2000,
    running: ({ enabled }) => enabled,
    everyones: true,
});
