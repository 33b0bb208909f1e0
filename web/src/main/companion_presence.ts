import { call } from "../shared/call";
import type { CompanionWindow } from "../shared/companion";
import { dressCompanion, lookWantedEvent } from "../shared/companion_look";
import { native } from "../shared/native";

/** What the companion's figure needs of this page: its look, and that somebody looks for games that fill the screen. */
export const lookAfterCompanion = async () => {
    const { enabled } = await call<CompanionWindow>("companion_get_native_window_state");
    if (!enabled) return;
    await native.listen(lookWantedEvent, () => void dressCompanion().catch(reportError));
    await dressCompanion(); // it may have asked before
    await call("companion_presence_native_worker_start", { refreshWindowCatalog: false, reason: "main_page" });
};
