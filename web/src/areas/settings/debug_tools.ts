import { source } from "../../shared/source";

/** What only testers may switch; saving takes the whole record. */
export interface DebugTools {
    allowed: boolean;
    debugModeEnabled: boolean;
    minimapDebugOverlayEnabled: boolean;
    lcuProbeEnabled: boolean;
    questRawCaptureEnabled: boolean;
}

export const debugTools = source<DebugTools>({ ask: "settings_get_debug_tools_state", event: "tarn:auth-session-updated" });
