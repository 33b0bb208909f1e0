import { source } from "../../shared/source";

export type WindowMode = "fullscreen" | "windowed" | "borderless";

/** What stands between the coach and a picture of the game. */
export interface Recognition {
    /** How the game's window opens; null while no client is connected that could say it. */
    windowMode: WindowMode | null;
    /** When the player should hear that the game's full screen hides it from the coach. */
    exclusiveFullscreenNoticeKind?: "champ_select" | "postgame" | null;
    exclusiveFullscreenCaptureBlockedAtMs?: number | null;
}

export const recognition = source<Recognition>({
    ask: "settings_get_mayhem_ocr_status",
    event: "tarn:gameflow-phase",
    everyones: true,
});
