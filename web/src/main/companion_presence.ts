import { call } from "../shared/call";
import type { CompanionWindow } from "../shared/companion";

/** The companion's figure steps behind games that fill the screen only while somebody looks for them. */
export const letCompanionStepAside = async () => {
    const { enabled } = await call<CompanionWindow>("companion_get_native_window_state");
    if (enabled) await call("companion_presence_native_worker_start", { refreshWindowCatalog: false, reason: "main_page" });
};
