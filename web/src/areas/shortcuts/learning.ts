import { call } from "../../shared/call";
import { native } from "../../shared/native";
import { Combination } from "./keys";

interface KeyNews {
    sessionId: string;
    eventType: "keydown" | "keyup";
    keyCode: number;
}

/**
 * Hears the player press a new combination. The program tells every key, also those that never reach a page, and no
 * shortcut works meanwhile; it ends that by itself when he turns to another window. `end` gets null when he gives up.
 */
export const learn = (name: string, begun: (modifiers: string[]) => void, end: (combination: string | null) => void) => {
    const payload = { sessionId: `shortcut:${name}` };
    const combination = new Combination();
    const hear = ({ sessionId, eventType, keyCode }: KeyNews) => {
        if (sessionId !== payload.sessionId) return;
        const complete = eventType === "keydown" ? combination.press(keyCode) : combination.release(keyCode);
        if (complete === undefined) begun(combination.begun());
        else end(complete);
    };
    // The keys mean nothing else to this page.
    const keep = (event: KeyboardEvent) => {
        event.preventDefault();
        event.stopImmediatePropagation();
        if (event.type === "keydown" && event.key === "Escape") end(null);
    };
    const leave = () => end(null);
    addEventListener("keydown", keep, true);
    addEventListener("keyup", keep, true);
    addEventListener("blur", leave);
    const listening = native.listen<KeyNews>("tarn:shortcut-learning-key-event", hear);
    const learning = listening.then(() => call("settings_shortcut_learning_start", { payload }));
    learning.catch((failure) => (reportError(failure), end(null)));

    return () => {
        removeEventListener("blur", leave);
        // The program may tell of a key before the page gets it.
        setTimeout(() => {
            removeEventListener("keydown", keep, true);
            removeEventListener("keyup", keep, true);
        }, 300);
        listening.then((stop) => stop()).catch(() => {});
        learning.then(() => call("settings_shortcut_learning_stop", { payload })).catch(() => {});
    };
};
